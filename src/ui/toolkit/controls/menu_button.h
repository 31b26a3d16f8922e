// The small button with an arrow at the end of a row of tabs or of a header. It opens a menu, or reports the press.
#pragma once

#include "resources/icons.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/program_icon.h"

#include <functional>

// For a button item of a template.
class CVX_VornMenuButton : public ActingButton {
public:
    void SetMenu(const CVX_Menu& menu, bool use_first_sub_menu = false); // the owner keeps it
    void Click();

    std::function<bool()> before_click;         // true: that was all
    TVX_Event<CVX_VornMenuButton*> click_event; // without a menu
    TVX_Event<unsigned long> command_event;     // what was chosen, 0: nothing

protected:
    void OnPress() override;
    std::optional<LRESULT> OnMessage(UINT message, WPARAM first, LPARAM second) override;

private:
    void DrawItem(HDC dc) const;

    ProgramIcon icon_{icon::MenuButton}, hot_icon_{icon::MenuButtonHot};
    HMENU menu_ = nullptr;
    bool hot_ = false;
};

// The ground of this button and of the tabs beside it: a lighter upper half.
void FillTwoTone(HDC dc, const CVX_Rect& area, int upper_gray = 150, int lower_gray = 135);
