#include "ui/main_window/dialogs/layout_dialogs.h"

#include "foundation/settings/preferences.h"
#include "resources/dialogs/main_window.h"
#include "resources/strings/main_window.h"
#include "ui/main_window/layouts.h"
#include "ui/main_window/main_window.h"
#include "ui/toolkit/controls/edit_box.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/toolkit/message_box.h"

namespace {

class LayoutNameDialog : public CVX_Dialog {
public:
    LayoutNameDialog(ItemId box_item, std::wstring& name) : box_item_(box_item), name_(name) {}

protected:
    virtual bool MayTakeUsedName() = 0; // tells or asks the user

    void BindControls() override { box_.Attach(box_item_, *this); }
    void DataToControls() override { box_.SetText(name_); }
    bool ControlsToData() override
    {
        const std::wstring name = box_.GetText();
        if (name.empty()) {
            ShowErrorMessageById(*this, text::Error, text::PleaseEnterANameForYour);
            return false;
        }
        if (GetPreferences().FindWorkspaceLayout(name) && !MayTakeUsedName())
            return false;
        name_ = name;
        return true;
    }

private:
    const ItemId box_item_;
    std::wstring& name_;
    CVX_ControlEditBox box_;
};

class CVX_VornSaveWorkspaceDialog : public LayoutNameDialog {
public:
    explicit CVX_VornSaveWorkspaceDialog(std::wstring& name) : LayoutNameDialog(dialog::save_workspace::Name, name) {}

protected:
    bool MayTakeUsedName() override
    {
        return ShowMessageBoxById({*this, MB_YESNO | MB_ICONWARNING}, text::Error,
                                  text::AWorkspaceWithThatNameAlready) == IDYES;
    }
};

class CVX_VornRenameWorkspaceDialog : public LayoutNameDialog {
public:
    explicit CVX_VornRenameWorkspaceDialog(std::wstring& name) : LayoutNameDialog(dialog::rename_workspace::Name, name)
    {
    }

protected:
    bool MayTakeUsedName() override
    {
        ShowErrorMessageById(*this, text::Error, text::AWorkspaceWithThatNameAlready);
        return false;
    }
};

class CVX_VornManageWorkspaceDialog : public CVX_Dialog {
protected:
    using enum dialog::manage_workspaces::Item;

    void BindControls() override { list_.Attach(List, *this); }
    void InitControls() override { list_.AddColumnById(text::Name, 320); }
    void DataToControls() override
    {
        list_.DeleteAllItems();
        for (const CVX_VornWorkspaceLayout& layout : GetPreferences().workspace_layouts)
            list_.InsertItem({.index = list_.GetItemCount(), .text = layout.name});
        EnableButtons();
    }

    void OnRowChanged(ItemId, RowChange, int) override { EnableButtons(); }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (const int index = list_.GetSelectedIndex(); index >= 0 && id == Rename)
            RenameLayout(index);
        else if (index >= 0 && id == Delete)
            DeleteLayout(index);
        return CVX_Dialog::OnCommand(id, notice);
    }

private:
    void EnableButtons()
    {
        for (const ItemId button : {Rename, Delete})
            Item(button).Enable(list_.GetSelectedIndex() >= 0);
    }

    void RenameLayout(int index)
    {
        if (CVX_VornRenameWorkspaceDialog(GetPreferences().workspace_layouts[index].name)
                .DoModal(dialog::rename_workspace::Template, *this) != IDOK)
            return;
        DataToControls();
        list_.SelectItem(index);
        EnableButtons();
    }

    void DeleteLayout(int index)
    {
        auto& layouts = GetPreferences().workspace_layouts;
        if (ShowMessageBoxById({*this, MB_YESNOCANCEL | MB_ICONWARNING}, text::DeleteWorkspace,
                               text::AreYouSureYouWantToDelete, layouts[index].name) != IDYES)
            return;
        layouts.erase(layouts.begin() + index);
        if (int32_t& current = GetPreferences().current_workspace; current == first_saved_layout + index)
            current = advanced_layout;
        else if (current > first_saved_layout + index)
            current--;
        DataToControls();
    }

    CVX_ControlListView list_;
};

} // namespace

void OnSaveWorkspace(MainWindow& window)
{
    CVX_VornWorkspaceLayout layout;
    if (CVX_VornSaveWorkspaceDialog(layout.name).DoModal(dialog::save_workspace::Template, window) != IDOK)
        return;
    FillLayoutRecord(window, layout);
    CVX_VornPreferences& preferences = GetPreferences();
    if (CVX_VornWorkspaceLayout* saved = preferences.FindWorkspaceLayout(layout.name)) {
        *saved = layout;
    } else {
        preferences.current_workspace = first_saved_layout + static_cast<int>(preferences.workspace_layouts.size());
        preferences.workspace_layouts.push_back(layout);
    }
    window.Notify(Change::Preferences);
}

void OnManageWorkspaces(MainWindow& window)
{
    CVX_VornManageWorkspaceDialog().DoModal(dialog::manage_workspaces::Template, window);
    window.Notify(Change::Preferences);
}
