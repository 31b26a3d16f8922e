#include "ui/design_dialogs/pages/page_dialogs.h"

#include "resources/dialogs/objects_and_pages.h"
#include "resources/strings/design.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/message_box.h"
#include "undo/project_action.h"
#include "undo/undo_items.h"

namespace {

class CVX_VornPageDialog : public DesignDialog {
public:
    // Without a page it adds one.
    CVX_VornPageDialog(CVX_VornWorkspaceUI& workspace, CVX_VornPage* page)
        : DesignDialog(workspace, dialog::page_properties::Template), page_(page)
    {
    }

private:
    using enum dialog::page_properties::Item;

    void BindControls() override
    {
        name_ = (page_ ? page_->GetName() : Page().GetProject().GetDefaultPageName()).ToStdString();
        color_ = page_ ? page_->GetColor() : CVX_VornColor::FromColorRef(0xFFFFFF);
        Text(Name, name_);
        Color(PageColor, color_);
    }

    bool Apply() override
    {
        if (name_.empty()) {
            ShowErrorMessageById(*this, text::Error, text::PleaseEnterANameForThe);
            return false;
        }
        CVX_VornProject& project = Page().GetProject();
        if (!page_) {
            EditScope& edit = Edit(text::AddPage, Record::Items);
            page_ = &project.AddPage(std::make_unique<CVX_VornPage>(project));
            project.SetCurrentPage(page_);
            NameAndColorPage();
            edit.Undo()->PageAdded(*page_);
            edit.MarkChanged();
        } else if (page_->GetName().ToStdString() != name_ || !page_->GetColor().Equals(color_)) {
            EditScope& edit = Edit(text::PageProperties, Record::Items);
            edit.Action()->AddItem(std::make_unique<CVX_UndoActionItem_Vorn_EditPage>(*page_));
            NameAndColorPage();
            edit.MarkChanged();
        }
        workspace_.OnPagesChanged();
        return true;
    }

    void NameAndColorPage()
    {
        page_->SetName(CVX_WideBuffer(name_));
        page_->SetColor(color_);
    }

    CVX_VornPage* page_;
    std::wstring name_;
    CVX_VornColor color_;
};

class CVX_VornSendLayerDialog : public DesignDialog {
public:
    explicit CVX_VornSendLayerDialog(CVX_VornWorkspaceUI& workspace)
        : DesignDialog(workspace, dialog::send_layer_to_page::Template)
    {
    }

private:
    using enum dialog::send_layer_to_page::Item;

    void BindControls() override
    {
        const ObjectLinks& objects = Selection().Objects();
        Item(Layer).SetText(objects.size() == 1 ? objects.front()->name.ToStdString() : L"-----");
        list_.Attach(Targets, *this);
        for (const auto& page : Page().GetProject().Pages()) {
            if (page.get() == &Page())
                continue;
            list_.AddString(page->GetName().ToStdString());
            targets_.push_back(page.get());
        }
        list_.SetCurSel(0);
    }

    bool Apply() override
    {
        EditScope& edit = Edit(text::SendLayerToPage, Record::Items);
        if (Selection().SendToPage(targets_[list_.GetCurSel()], false, edit.Undo()))
            edit.MarkChanged();
        return true;
    }

    CVX_ControlDropList list_;
    std::vector<CVX_VornPage*> targets_;
};

} // namespace

bool OnAddPage(CVX_VornWorkspaceUI& workspace)
{
    return CVX_VornPageDialog(workspace, nullptr).Run() == IDOK;
}

void OnPageProperties(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornPageDialog(workspace, workspace.GetCurrentPage()).Run();
}

void OnSendLayerToPage(CVX_VornWorkspaceUI& workspace)
{
    if (workspace.GetCurrentProject()->Pages().size() >= 2)
        CVX_VornSendLayerDialog(workspace).Run();
}
