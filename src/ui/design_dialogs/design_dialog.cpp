#include "ui/design_dialogs/design_dialog.h"

DesignDialog::DesignDialog(CVX_VornWorkspaceUI& workspace, DialogId template_id)
    : workspace_(workspace), canvas_preview_(workspace.GetMatUI()), template_id_(template_id)
{
    workspace.NotifyTools();
}

int DesignDialog::Run(CVX_Window owner)
{
    const int result = DoModal(template_id_, owner.HasWindow() ? owner : workspace_);
    if (edit_) // the program is ending
        edit_->Revert();
    return result == IDOK ? IDOK : IDCANCEL;
}

void DesignDialog::Finish(int result)
{
    CancelPreview();
    canvas_preview_.Clear();
    if (edit_ && result == IDOK)
        edit_->Commit();
    else if (edit_)
        edit_->Revert();
    edit_.reset();
    EndModal(result);
}

ValueBox& DesignDialog::Length(int id, ValueBox::Binding inches)
{
    const MatUnits units = workspace_.GetUnits();
    return Value(id, std::move(inches), MeasureUnitOf(units), UnitFactor(units), 3);
}

ValueBox& DesignDialog::Length(int id, double& inches)
{
    return Length(id, Bind(inches));
}

// ---- Previews and the document ----

void DesignDialog::RequestPreview()
{
    preview_timer_.Once(1); // timers come after all input
}

void DesignDialog::CancelPreview()
{
    preview_timer_.Stop();
}

void DesignDialog::UpdatePreview()
{
    if (!ControlsToData())
        return;
    CancelPreview();
    Preview();
}

EditScope& DesignDialog::Edit(TextId name_id, Record record)
{
    return Edit(ProgramText(name_id), record);
}

EditScope& DesignDialog::Edit(std::wstring_view name, Record record)
{
    return edit_ ? *edit_ : edit_.emplace(workspace_, name, record);
}

// ---- What the user does ----

bool DesignDialog::OnCommand(int id, Notice notice)
{
    if (id == IDOK && notice == Notice::Clicked) {
        if (ControlsToData() && Apply())
            Finish(IDOK);
        return true;
    }
    if (id == IDCANCEL && notice == Notice::Clicked) {
        OnCancel();
        Finish(IDCANCEL);
        return true;
    }
    return BoundDialog::OnCommand(id, notice);
}

bool DesignDialog::OnClose()
{
    return OnCommand(IDCANCEL, Notice::Clicked);
}
