// The base of the modal dialogs that work on the design.
#pragma once

#include "foundation/color.h"
#include "ui/design_dialogs/preview_objects.h"
#include "ui/design_dialogs/value_box.h"
#include "ui/toolkit/control_anchors.h"
#include "ui/toolkit/controls/tab.h"
#include "ui/toolkit/controls/tooltips.h"
#include "ui/workspace/edit_scope.h"
#include "ui/workspace/workspace.h"

#include <list>
#include <map>

// Of all effects on outlines and pictures; not saved
inline bool AutoPreviewOfEffects = false;

// A subclass binds its items to its settings in BindControls, and does its work in Apply. Every way out but OK is
// Cancel: previews go, and an edit that was begun is taken back.
//
//     void BindControls() override
//     {
//         Length(Gap, gap_).Arrows({0, 10, 0.1}).Positive();
//         Check(Weld, weld_);
//         Button(ShowPreview, [this] { UpdatePreview(); });
//     }
class DesignDialog : public CVX_Dialog {
public:
    DesignDialog(CVX_VornWorkspaceUI& workspace, int template_id); // the tools finish what they are at
    int Run(HWND owner = nullptr);                                 // over the main window by default; IDOK or IDCANCEL

protected:
    using Handler = std::function<void()>;

    // ---- What a subclass does ----

    virtual bool Apply() { return true; }        // OK, when all values are good. False: the dialog stays open
    virtual void OnCancel() {}                   // before previews and edit are taken back
    virtual void OnSettingChanged(int /*id*/) {} // by the user, in any bound item; after the item's own handler
    virtual void Preview() {}                    // from the settings as they are

    void DataToControls() override; // all bound items show their settings
    bool ControlsToData() override; // takes what is still being typed; a box that is wrong gets the focus

    // ---- Binding. The settings must live as long as the dialog, and follow the items at once ----

    ValueBox& Length(int id, double& inches); // in the project's units, with three decimals
    ValueBox& Length(int id, ValueBox::Binding inches);
    ValueBox& Number(int id, double& value, int decimals);
    ValueBox& Number(int id, int& value);
    ValueBox& Value(int id, ValueBox::Binding value, MeasureUnit unit, double factor, int decimals);
    static ValueBox::Binding Bind(double& value);

    void Check(int id, bool& value, Handler on_change = {}); // check boxes and toggles
    void Color(int id, CVX_VornColor& color, Handler on_change = {});
    void Text(int id, std::wstring& text, Handler on_change = {});
    void Button(int id, Handler on_press, int icon_id = 0, int tip_id = 0);
    template<class Index> // an int, or an enum that counts from 0
    void Choice(int id, Index& index, const std::vector<int>& text_ids, Handler on_change = {})
    {
        BindChoice(
            id, text_ids, [&index] { return static_cast<int>(index); },
            [&index](int chosen) { index = static_cast<Index>(chosen); }, std::move(on_change));
    }

    struct Mode {
        int id, icon_id;
    };
    void Modes(const std::vector<Mode>& toggles, int& index); // one of them is down

    // ---- Items ----

    // Of the dialog's one tab control. Its items are bound and found like the dialog's own.
    CVX_Dialog& AddPage(int tab_id, int template_id, int title_id);
    HWND FindItem(int id) { return GetDlgItem(HolderOf(id).GetWindow(), id); }
    void FocusItem(int id);   // shows its page
    void ShowSetting(int id); // after the dialog itself has changed it
    void ShowItems(std::initializer_list<int> ids, bool shown);
    void EnableItems(std::initializer_list<int> ids, bool enabled);
    void SetItemText(int id, std::wstring_view text);
    // In a resizable dialog; anchor::Kind bits, and how much of the dialog's growth counts.
    void Anchor(std::initializer_list<int> ids, unsigned kind, double factor_x = 1, double factor_y = 1);

    // ---- Previews and the document ----

    void RequestPreview(); // once no input is waiting, so that what is out of date already is skipped
    void CancelPreview();  // that was requested
    void UpdatePreview();  // now, when all values are good

    // The dialog's one undo step, begun by the first call: call it before each change of the document. OK commits it
    // when something has changed.
    EditScope& Edit(int name_id, Record record);
    EditScope& Edit(std::wstring_view name, Record record);

    CVX_VornPage& Page() const { return *workspace_.GetCurrentPage(); }
    CVX_VornSelection& Selection() const { return *workspace_.GetSelection(); }

    void OnInitDialog() override;
    bool OnCommand(int id, int notification) override;
    bool OnValueChanged(int value, CVX_Control& control) override;
    bool OnHScroll(int request, CVX_Control& control) override;
    bool OnClose() override;
    void OnSize(int width, int height) override;
    bool PreTranslateMessage(const MSG& message) override;

    CVX_VornWorkspaceUI& workspace_;
    PreviewObjects canvas_preview_;
    CVX_ControlTab tab_; // once it has a page
    ControlAnchors anchors_;

private:
    class TabPage;
    struct Item {
        std::unique_ptr<CVX_Control> control;
        int notification = BN_CLICKED;
        Handler show, read; // none for buttons
        Handler on_change;
    };

    template<class Control>
    Control& AddItem(int id, int notification, Handler on_change);
    void BindChoice(int id, const std::vector<int>& text_ids, std::function<int()> get, std::function<void(int)> set,
                    Handler on_change);
    CVX_Dialog& HolderOf(int id);
    void Finish(int result);

    const int template_id_;
    std::vector<std::unique_ptr<CVX_Dialog>> pages_;
    std::list<ValueBox> boxes_;
    std::map<int, Item> items_;
    Tooltips tooltips_;
    SIZE first_size_;
    std::optional<EditScope> edit_;
};
