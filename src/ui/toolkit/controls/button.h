// Buttons: push buttons, buttons with a menu, buttons that stay down, check boxes, radio buttons, frames.
#pragma once

#include "foundation/event.h"
#include "platform/system/resource.h"
#include "ui/toolkit/control.h"
#include "ui/toolkit/menu.h"

// The icon that a button shows, for as long as this lives.
class CVX_IconHolder {
public:
    CVX_IconHolder() = default;
    ~CVX_IconHolder() { DestroyIcon(icon_); }
    CVX_IconHolder(const CVX_IconHolder&) = delete;
    CVX_IconHolder& operator=(const CVX_IconHolder&) = delete;

    // From the program's resources; 0: the size that it was drawn for. False, and no icon, when it is missing.
    bool Show(CVX_Window button, IconId id, int size = 0);

private:
    HICON icon_ = nullptr;
    IconId id_{};
};

class CVX_ControlButton : public CVX_Control {
public:
    bool SetIconById(IconId icon_id) { return icon_.Show(GetWindow(), icon_id); }

protected:
    Kind GetKind() const override { return {WC_BUTTON, WS_TABSTOP}; }

private:
    CVX_IconHolder icon_;
};

// Does something by itself as soon as it is pressed; the dialog hears nothing of the press.
class ActingButton : public CVX_Control {
protected:
    virtual void OnPress() = 0;
    void SetPicture(HBITMAP picture); // its face; it must stay until there is another

    Kind GetKind() const override { return {WC_BUTTON, WS_TABSTOP}; }
    bool OnAttach() override;
    std::optional<LRESULT> OnMessage(UINT message, WPARAM first, LPARAM second) override;
};

class CVX_ControlButtonMenu : public ActingButton {
public:
    void SetMenu(const CVX_Menu& menu, bool use_first_sub_menu = false); // the owner keeps it
    bool SetIcon(IconId icon_id) { return icon_.Show(GetWindow(), icon_id, 16); }
    void ShowMenu();

    TVX_Event<CVX_ControlButtonMenu*> opening_event; // the owner may still fill the menu and check items
    TVX_Event<unsigned long> command_event;          // what was chosen, 0: nothing

protected:
    void OnPress() override { ShowMenu(); }

private:
    HMENU menu_ = nullptr;
    bool use_first_sub_menu_ = false;
    CVX_IconHolder icon_;
};

// What can be on or off.
class CheckableControl : public CVX_Control {
public:
    bool SetIcon(IconId icon_id) { return icon_.Show(GetWindow(), icon_id, 16); }

    void SetMixed(); // neither; for check boxes with three states
    bool IsMixed() const;

private:
    CVX_IconHolder icon_;
};

// Stays down until it is pressed again. Only a template's toggle button is one; Create makes a push button.
class CVX_ControlButtonSticky : public CheckableControl {
protected:
    Kind GetKind() const override { return {WC_BUTTON, WS_TABSTOP}; }
};

class CVX_ControlCheckBox : public CheckableControl {
protected:
    Kind GetKind() const override { return {WC_BUTTON, WS_TABSTOP | BS_AUTOCHECKBOX}; }
};

class CVX_ControlRadioButton : public CheckableControl {
protected:
    Kind GetKind() const override { return {WC_BUTTON, BS_RADIOBUTTON}; }
};

class CVX_ControlGroupBox : public CVX_Control {
protected:
    Kind GetKind() const override { return {WC_BUTTON, BS_GROUPBOX}; }
};
