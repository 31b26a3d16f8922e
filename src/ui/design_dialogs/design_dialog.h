// The base of the modal dialogs that work on the design, and where they open.
#pragma once

#include "ui/design_dialogs/preview_objects.h"
#include "ui/toolkit/bound_dialog.h"
#include "ui/toolkit/timer.h"
#include "ui/workspace/edit_scope.h"
#include "ui/workspace/lengths.h"
#include "ui/workspace/workspace.h"

// Of all effects on outlines and pictures; not saved
inline bool AutoPreviewOfEffects = false;

// On the screen: right or left of objects on the mat, or where it covers least of them.
POINT FindPlaceBeside(const Bounds& objects, const CVX_VornControlMatUI& canvas, const CVX_Dialog& dialog);

// A subclass binds its items to its settings in BindControls, and does its work in Apply. Every way out but OK is
// Cancel: previews go, and an edit that was begun is taken back.
//
//     void BindControls() override
//     {
//         Length(Gap, gap_).Arrows({0, 10, 0.1}).Positive();
//         Check(Weld, weld_);
//         Button(ShowPreview, [this] { UpdatePreview(); });
//     }
class DesignDialog : public BoundDialog {
public:
    DesignDialog(CVX_VornWorkspaceUI& workspace, DialogId template_id); // the tools finish what they are at
    int Run(CVX_Window owner = {}); // over the main window by default; IDOK or IDCANCEL

protected:
    // ---- What a subclass does ----

    virtual bool Apply() { return true; } // OK, when all values are good. False: the dialog stays open
    virtual void OnCancel() {}            // before previews and edit are taken back
    virtual void Preview() {}             // from the settings as they are

    // In the project's units, with three decimals.
    ValueBox& Length(ItemId id, double& inches);
    ValueBox& Length(ItemId id, ValueBox::Binding inches);

    // ---- Previews and the document ----

    // Once no input is waiting, so that what is out of date already is skipped. What the user does next comes first.
    void RequestPreview();
    void CancelPreview(); // that was requested
    void UpdatePreview(); // now, when all values are good

    // What a preview is made of, as far as it reads the document alone. Where it takes long, there is a window with
    // Cancel; false after that.
    bool Compute(const std::function<void()>& work);

    // The dialog's one undo step, begun by the first call: call it before each change of the document. OK commits it
    // when something has changed.
    EditScope& Edit(TextId name_id, Record record);
    EditScope& Edit(std::wstring_view name, Record record);
    // Computes what it does to the selected objects, in an edit with Record::Appearance; false after Cancel, without
    // edit.
    bool ComputeChange(const std::function<void(CVX_VornSelection&)>& change);

    CVX_VornPage& Page() const { return *workspace_.GetCurrentPage(); }
    CVX_VornSelection& Selection() const { return *workspace_.GetSelection(); }

    bool OnCommand(ItemId id, Notice notice) override;
    bool OnClose() override;
    bool OnShowWindow(bool shown) override;

    CVX_VornWorkspaceUI& workspace_;
    PreviewObjects canvas_preview_;

private:
    void Finish(int result);
    void OnPreviewDue();

    const DialogId template_id_;
    POINT first_place_;
    std::optional<EditScope> edit_;
    bool makes_way_ = false; // to what the user does: nobody asked for this preview
    Timer preview_timer_{*this, [this] { OnPreviewDue(); }};
};
