// A button that shows a colour and lets the user pick another one.
#pragma once

#include "foundation/color.h"
#include "foundation/hook.h"
#include "ui/toolkit/controls/button.h"

#include <functional>

// Lets the user change the colour; true when he did. app/wiring.cpp puts the colour picker here.
inline Hook<bool(CVX_Window parent, CVX_VornColor& color)> PickColor{"PickColor"};

// After each picker the dialog gets the button's command, also when the colour is the old one.
class CVX_ControlColorButton : public ActingButton {
public:
    ~CVX_ControlColorButton() override;

    void SetColor(const CVX_VornColor& color);
    const CVX_VornColor& GetColor() const { return color_; }

protected:
    Kind GetKind() const override { return {WC_BUTTON, WS_TABSTOP | BS_BITMAP}; }
    bool OnAttach() override;
    void OnPress() override;
    std::optional<LRESULT> OnMessage(UINT message, WPARAM first, LPARAM second) override;

private:
    void ShowSwatch();

    CVX_VornColor color_;
    HBITMAP swatch_ = nullptr;
};
