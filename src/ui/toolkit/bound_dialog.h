// A dialog whose items are bound to settings: each shows its value, and the value follows the item at once.
#pragma once

#include "foundation/color.h"
#include "ui/toolkit/control_anchors.h"
#include "ui/toolkit/controls/tab.h"
#include "ui/toolkit/controls/tooltips.h"
#include "ui/toolkit/dialog.h"
#include "ui/toolkit/value_box.h"

#include <list>
#include <map>

// The settings must live as long as the dialog.
//
//     void BindControls() override
//     {
//         Number(Copies, copies_).Arrows({1, 99, 1}).Positive();
//         Check(Collate, collate_, [this] { EnableItems({Sorted}, collate_); });
//         Choice(Order, order_, {Forwards, Backwards});
//     }
class BoundDialog : public CVX_Dialog {
protected:
    using Handler = std::function<void()>;

    // By the user, in any bound item; after the item's own handler.
    virtual void OnSettingChanged(ItemId /*id*/) {}

    void DataToControls() override; // all bound items show their settings
    bool ControlsToData() override; // takes what is still being typed; a box that is wrong gets the focus

    // ---- Binding ----

    ValueBox& Number(ItemId id, double& value, int decimals);
    ValueBox& Number(ItemId id, int& value);
    ValueBox& Value(ItemId id, ValueBox::Binding value, MeasureUnit unit, double factor, int decimals);
    static ValueBox::Binding Bind(double& value);

    void Check(ItemId id, bool& value, Handler on_change = {}); // check boxes and toggles
    void Color(ItemId id, CVX_VornColor& color, Handler on_change = {});
    void Text(ItemId id, std::wstring& text, Handler on_change = {});
    void Button(ItemId id, Handler on_press, IconId icon_id = {}, TextId tip_id = {});
    template<class Index> // an int, or an enum that counts from 0
    void Choice(ItemId id, Index& index, const std::vector<TextId>& text_ids, Handler on_change = {})
    {
        BindChoice(
            id, text_ids, [&index] { return static_cast<int>(index); },
            [&index](int chosen) { index = static_cast<Index>(chosen); }, std::move(on_change));
    }

    struct Mode {
        ItemId id;
        IconId icon_id;
    };
    void Modes(const std::vector<Mode>& toggles, int& index); // one of them is down

    // ---- Items ----

    // Of the dialog's one tab control. Its items are bound and found like the dialog's own.
    CVX_Dialog& AddPage(ItemId tab_id, DialogId template_id, TextId title_id);
    CVX_Window Item(ItemId id) { return HolderOf(id).Item(id); }
    void FocusItem(ItemId id);   // shows its page
    void ShowSetting(ItemId id); // after the dialog itself has changed it
    void ShowItems(std::initializer_list<ItemId> ids, bool shown);
    void EnableItems(std::initializer_list<ItemId> ids, bool enabled);
    // In a resizable dialog; and how much of the dialog's growth counts.
    void Anchor(std::initializer_list<ItemId> ids, Flags<anchor::Kind> kind, double factor_x = 1, double factor_y = 1);

    void OnInitDialog() override;
    bool OnCommand(ItemId id, Notice notice) override;
    bool OnValueChanged(int value, CVX_Control& control) override;
    bool OnSlide(SliderMove move, CVX_Control& control) override;
    void OnSize(int width, int height) override;

    CVX_ControlTab tab_; // once it has a page
    ControlAnchors anchors_;

private:
    class TabPage;
    struct BoundItem {
        std::unique_ptr<CVX_Control> control;
        Notice notice = Notice::Clicked;
        Handler show, read; // none for buttons
        Handler on_change;
    };

    template<class Control>
    Control& AddItem(ItemId id, Notice notice, Handler on_change);
    void BindChoice(ItemId id, const std::vector<TextId>& text_ids, std::function<int()> get,
                    std::function<void(int)> set, Handler on_change);
    CVX_Dialog& HolderOf(ItemId id);

    std::vector<std::unique_ptr<CVX_Dialog>> pages_;
    std::list<ValueBox> boxes_;
    std::map<int, BoundItem> items_;
    Tooltips tooltips_;
    SIZE first_size_;
};
