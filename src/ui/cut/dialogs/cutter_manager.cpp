#include "ui/cut/dialogs/cutter_manager.h"

#include "cutting/catalogue/cutter_brand.h"
#include "cutting/catalogue/cutter_list.h"
#include "foundation/app_folders.h"
#include "foundation/settings/preferences.h"
#include "resources/dialogs/cut.h"
#include "resources/strings/cutting.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/toolkit/default_button.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/workspace.h"

#include <algorithm>

namespace {

// Changes the user's list at once; however the dialog ends, that is saved.
class CVX_VornCutterManagerDialog : public CVX_Dialog {
public:
    bool changed = false;
    const CVX_VornCutter* last_added = nullptr;

private:
    using enum dialog::manage_my_cutters::Item;

    void BindControls() override
    {
        list_.Attach(Cutters, *this);
        brands_.Attach(Brands, *this);
        models_.Attach(Models, *this);
        add_.Attach(Add, *this);
        remove_.Attach(Remove, *this);
        remove_all_.Attach(RemoveAll, *this);
    }

    void InitControls() override
    {
        brands_.AddStringById(text::Unspecified);
        for (const CVX_VornCutter* cutter : catalogue_.GetCutters())
            brands_.AddString(cutter->GetBrandName());
        brands_.SetCurSel(0);
        OnBrandSelected();
        list_.AddColumnById(text::Cutter, list_.GetClientRect().Width() - theme::ScrollBarWidth);
        RefreshCutterList();
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        switch (id) {
        case Add: AddSelectedCutter(); return true;
        case Remove: RemoveSelectedCutter(); return true;
        case RemoveAll: RemoveAllCutters(); return true;
        case Brands:
            if (notice == Notice::Chosen)
                OnBrandSelected();
            return true;
        case Models: MarkNextButton(); return true;
        default: return CVX_Dialog::OnCommand(id, notice);
        }
    }

    void OnRowChanged(ItemId id, RowChange, int) override
    {
        if (id == Cutters)
            UpdateRemoveButton();
    }

    static CVX_VornCutter* GetAt(const CVX_VornCutterList& list, int index)
    {
        return index >= 0 && index < std::ssize(list.GetCutters()) ? list.GetCutters()[index] : nullptr;
    }
    CVX_VornCutter* GetChosenBrand() const { return GetAt(catalogue_, brands_.GetCurSel() - 1); }

    void OnBrandSelected()
    {
        const CVX_VornCutter* cutter = GetChosenBrand();
        TextList names;
        if (cutter)
            cutter->FillModelList(names);
        models_.Clear();
        for (const std::wstring& name : names)
            models_.AddString(name);
        models_.SetCurSel(IsInList(cutter) ? cutter->GetModelListIndex() : 0);
        add_.Enable(cutter != nullptr);
        MarkNextButton();
    }

    bool IsInList(const CVX_VornCutter* cutter) const { return std::ranges::count(users_.GetCutters(), cutter) > 0; }

    bool IsChoiceMissing() const
    {
        const CVX_VornCutter* cutter = GetChosenBrand();
        return cutter && !(IsInList(cutter) && cutter->GetModelListIndex() == std::max(models_.GetCurSel(), 0));
    }

    void MarkNextButton() { SetDefaultButton(*this, IsChoiceMissing() ? ItemId(Add) : ItemId(IDOK)); }

    bool ControlsToData() override
    {
        if (!IsChoiceMissing())
            return true;
        const CVX_MessageBox box = {
            .owner = *this, .style = MB_YESNOCANCEL | MB_ICONQUESTION, .default_button = MB_DEFBUTTON1};
        const int answer = ShowMessageBoxById(box, text::Cutter, text::IsNotInTheListYet,
                                              GetChosenBrand()->GetBrandName() + L" " + models_.GetCurSelText());
        if (answer == IDYES)
            AddSelectedCutter();
        return answer == IDYES || answer == IDNO;
    }

    void AddSelectedCutter()
    {
        CVX_VornCutter* cutter = GetChosenBrand();
        if (!cutter)
            return;
        cutter->LoadPrefs(GetAppFolderSet().prefs); // of an earlier time; saving would overwrite them unread
        cutter->SetCurrentModel(std::max(models_.GetCurSel(), 0));
        users_.Add(cutter);
        users_.SetCurrent(cutter);
        last_added = cutter;
        OnListChanged();
    }

    void RemoveSelectedCutter()
    {
        CVX_VornCutter* cutter = GetAt(users_, list_.GetSelectedIndex());
        if (!cutter)
            return;
        if (cutter == last_added)
            last_added = nullptr;
        users_.Remove(cutter);
        ForgetChoice();
        OnListChanged();
    }

    void RemoveAllCutters()
    {
        last_added = nullptr;
        users_.Clear();
        ForgetChoice();
        OnListChanged();
    }

    // Or what was just removed would be asked about.
    void ForgetChoice()
    {
        brands_.SetCurSel(0);
        OnBrandSelected();
    }

    void OnListChanged()
    {
        changed = true;
        RefreshCutterList();
        MarkNextButton();
    }

    void RefreshCutterList()
    {
        list_.DeleteAllItems();
        for (const CVX_VornCutter* cutter : users_.GetCutters())
            list_.InsertItem({.index = list_.GetItemCount(), .text = cutter->GetBrandName()});
        UpdateRemoveButton();
        remove_all_.Enable(!users_.GetCutters().empty());
    }

    void UpdateRemoveButton() { remove_.Enable(GetAt(users_, list_.GetSelectedIndex()) != nullptr); }

    const CVX_VornCutterList& catalogue_ = *FindCutterList(CVX_VornCutterList::catalogue);
    CVX_VornCutterList& users_ = *FindCutterList(CVX_VornCutterList::user_list);
    CVX_ControlListView list_;
    CVX_ControlDropList brands_, models_;
    CVX_ControlButton add_, remove_, remove_all_;
};

} // namespace

void ShowCutterManager(CVX_VornWorkspaceUI& workspace)
{
    constexpr int32_t large_mat = 15000; // thousandths of an inch
    CVX_VornCutterManagerDialog dialog;
    dialog.DoModal(dialog::manage_my_cutters::Template, workspace);
    if (!dialog.changed)
        return;
    workspace.OnCutterChanged();
    GetPreferences().Save();
    if (dialog.last_added && dialog.last_added->brand.id == Brand::PrismCut)
        workspace.SetMatSize(large_mat, large_mat);
}
