// Whatever the user does with a control may end the dialog and delete it, with the control itself.
#include "resources/dialogs/main_window.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/color_button.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/edit_box_measure.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/toolkit/controls/scroll_bar.h"
#include "ui/toolkit/controls/slider.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/toolkit/controls/tab.h"
#include "ui/toolkit/drawn_control.h"
#include "ui/toolkit/fixture.h"
#include "ui/toolkit/menu.h"

#include <memory>

using LifetimeTest = ToolkitTest;

namespace {

template<class ControlKind>
struct Made : ControlKind { // kinds that otherwise come from templates
    explicit Made(const wchar_t* window_class) : kind{window_class, WS_TABSTOP} {}
    CVX_Control::Kind GetKind() const override { return kind; }
    const CVX_Control::Kind kind;
};

struct Canvas : DrawnControl {
    explicit Canvas(void (*press)()) : DrawnControl(L"WNDCLASS_TEST_PAD"), on_press(press) {}
    void OnLButtonDown(int, int, UINT) override { on_press(); }
    void (*const on_press)();
};

struct ShortLived : CVX_Dialog {
    static inline std::unique_ptr<ShortLived> open;
    static inline bool filled;
    static void End()
    {
        if (filled)
            open.reset();
    }

    CVX_ControlButton button;
    CVX_ControlCheckBox check;
    CVX_ControlEditBox edit;
    CVX_ControlEditBoxMeasure measure;
    Made<CVX_ControlDropList> drop_list{WC_COMBOBOX};
    CVX_Menu menu;
    CVX_ControlButtonMenu menu_button;
    CVX_ControlColorButton color_button;
    CVX_ControlStaticLink link;
    Made<CVX_ControlListView> list{WC_LISTVIEW};
    CVX_ControlScrollBar scroll_bar;
    CVX_ControlSlider slider;
    Made<CVX_ControlStepper> stepper{UPDOWN_CLASS};
    Made<CVX_ControlTab> tab{WC_TABCONTROL};
    Canvas canvas{End};

    void InitControls() override
    {
        button.Create(*this, ItemId(11), {0, 0, 60, 20}, L"End");
        check.Create(*this, ItemId(12), {0, 20, 60, 40}, L"End");
        edit.Create(*this, ItemId(13), {0, 40, 60, 60}, L"5");
        edit.SetInputFilter(InputFilter::Integer);
        edit.AddLittleArrows(0, 10, 1);
        edit.change_event.AddHandler([](CVX_ControlEditBox*) { End(); });
        measure.Create(*this, ItemId(14), {0, 60, 60, 80});
        measure.SetInputFilter(InputFilter::Decimal);
        measure.ReportTo(*this);
        measure.SetValue(5, 0, 2);
        measure.AddLittleArrows(0, 10, 1);
        drop_list.Create(*this, ItemId(15), {0, 80, 60, 100});
        drop_list.AddString(L"a");
        drop_list.AddString(L"b");
        menu.CreateEmpty();
        menu.AppendItem(ItemId(77), L"End");
        menu_button.Create(*this, ItemId(16), {0, 100, 60, 120});
        menu_button.SetMenu(menu);
        menu_button.command_event.AddHandler([](unsigned long) { End(); });
        color_button.Create(*this, ItemId(17), {0, 120, 60, 140});
        link.Create(*this, ItemId(18), {0, 140, 60, 160}, L"End");
        link.click_event.AddHandler([](CVX_ControlStaticLink*) { End(); });
        list.Create(*this, ItemId(19), {100, 0, 200, 100});
        list.delete_key_event.AddHandler([](long) { End(); });
        scroll_bar.CreateInWindow(GetWindow(), ItemId(20), {200, 0, 215, 100});
        scroll_bar.SetRange(100);
        scroll_bar.position_event.AddHandler([](long) { End(); });
        slider.Create(*this, ItemId(21), {100, 100, 200, 120});
        stepper.Create(*this, ItemId(22), {200, 100, 216, 124});
        tab.Create(*this, ItemId(23), {100, 130, 200, 200});
        tab.AddPage(nullptr, L"a");
        tab.AddPage(nullptr, L"b");
        tab.selection_event.AddHandler([](CVX_ControlTab&) { End(); });
        canvas.Create(*this, ItemId(24), {0, 160, 60, 200});
    }
    bool OnCommand(ItemId, Notice notice) override
    {
        if (notice != Notice::Clicked && notice != Notice::Chosen)
            return false;
        End();
        return true;
    }
    bool OnValueChanged(int, CVX_Control&) override
    {
        End();
        return true;
    }
    bool OnStep(ItemId, int) override
    {
        End();
        return true;
    }
    bool OnSlide(SliderMove, CVX_Control&) override
    {
        End();
        return true;
    }
};

} // namespace

TEST_F(LifetimeTest, HandlersMayDeleteTheDialog)
{
    PickColor = [](CVX_Window, CVX_VornColor&) { return true; };
    const auto press = [](CVX_Control& control, UINT key) {
        control.Focus();
        Press(key);
    };
    const std::pair<const char*, std::function<void(ShortLived&)>> actions[] = {
        {"button", [&](ShortLived& dialog) { Click(dialog.button.GetWindow()); }},
        {"button by key", [&](ShortLived& dialog) { press(dialog.button, VK_SPACE); }},
        {"check box", [&](ShortLived& dialog) { Click(dialog.check.GetWindow()); }},
        {"edit box", [&](ShortLived& dialog) { press(dialog.edit, VK_TAB); }},
        {"another control",
         [&](ShortLived& dialog) {
             dialog.edit.Focus();
             Click(dialog.canvas.GetWindow());
         }},
        {"arrows", [&](ShortLived& dialog) { Click(dialog.edit.GetWindow(), 52, 4); }},
        {"arrows of a measure", [&](ShortLived& dialog) { Click(dialog.measure.GetWindow(), 52, 4); }},
        {"drop list", [&](ShortLived& dialog) { press(dialog.drop_list, VK_DOWN); }},
        {"menu button",
         [&](ShortLived& dialog) {
             WhenIdle([] { Press(VK_ESCAPE); });
             Click(dialog.menu_button.GetWindow());
         }},
        {"color button", [&](ShortLived& dialog) { Click(dialog.color_button.GetWindow()); }},
        {"link", [&](ShortLived& dialog) { Click(dialog.link.GetWindow()); }},
        {"list", [&](ShortLived& dialog) { press(dialog.list, VK_DELETE); }},
        {"scroll bar", [&](ShortLived& dialog) { Click(dialog.scroll_bar.GetWindow(), 7, 93); }},
        {"slider", [&](ShortLived& dialog) { press(dialog.slider, VK_RIGHT); }},
        {"stepper", [&](ShortLived& dialog) { Click(dialog.stepper.GetWindow(), 8, 3); }},
        {"tab", [&](ShortLived& dialog) { press(dialog.tab, VK_RIGHT); }},
        {"drawn control", [&](ShortLived& dialog) { Click(dialog.canvas.GetWindow()); }},
    };
    for (const auto& [name, act] : actions) {
        ShortLived::filled = false;
        ShortLived::open = std::make_unique<ShortLived>();
        ASSERT_TRUE(ShortLived::open->CreateModeless(dialog::about::Template, main_window));
        const HWND window = ShortLived::open->GetWindow();
        SetWindowPos(window, nullptr, 0, 0, 300, 300, SWP_NOMOVE | SWP_NOZORDER);
        ShowWindow(window, SW_SHOW);
        RunMessages();
        ShortLived::filled = true;
        act(*ShortLived::open);
        RunMessages();
        EXPECT_FALSE(ShortLived::open) << name;
        EXPECT_FALSE(IsWindow(window)) << name;
        ShortLived::End();
    }
    PickColor = nullptr;
}

TEST_F(LifetimeTest, ADialogThatGoesHearsNothingOfItsControls)
{
    struct : CVX_Dialog {
        std::vector<Notice> commands;
        bool OnCommand(ItemId, Notice notice) override
        {
            commands.push_back(notice);
            return true;
        }
    } dialog;
    dialog.CreateModeless(dialog::about::Template, main_window);
    ShowWindow(dialog.GetWindow(), SW_SHOW);
    {
        CVX_ControlEditBox edit;
        edit.Create(dialog, ItemId(13), {0, 40, 60, 60}, L"5");
        edit.Focus();
        dialog.commands.clear();
    }
    EXPECT_EQ(dialog.commands, std::vector<Notice>());
}
