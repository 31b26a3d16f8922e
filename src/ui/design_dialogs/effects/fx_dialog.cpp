/*
 * Carries an effect on outlines from the selection to a preview and, on OK, to the page. The
 * effect is prepared once at the start; each preview applies it and shows a group of results,
 * while Apply computes again and only then begins an edit. HasOutlines guards the way in, and
 * InsertBehindSelection adds an object to an edit that is already open.
 */
#include "ui/design_dialogs/effects/fx_dialog.h"

#include "document/objects/object_tree.h"
#include "operations/results.h"
#include "resources/dialogs/effects.h"
#include "resources/strings/effects.h"
#include "ui/toolkit/message_box.h"

#include <algorithm>

namespace {

using enum dialog::drop_shadow::Item; // of all of them

} // namespace

bool HasOutlines(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornObjectUtilsBase selected;
    selected.AddObjects(workspace.GetSelection()->Objects());
    // An empty selection passes without a message; Apply later leaves the page alone for it.
    if (workspace.GetSelection()->IsEmpty() ||
        std::ranges::any_of(selected.ForEachSource(),
                            [](const CVX_VornObject* object) { return HasContours(*object); }))
        return true;
    ShowErrorMessageById(workspace, text::Error, text::ThisWorksOnOutlinesAndA);
    return false;
}

void CVX_VornFxDialog::OnInitDialog()
{
    GetEffect().Prepare(Selection());
    Check(AutoPreview, AutoPreviewOfEffects);
    Button(UpdatePreviewButton, [this] { UpdatePreview(); });
    DesignDialog::OnInitDialog();
    // Called by hand for the first preview, which would otherwise wait for a change. The effect
    // must be prepared by then.
    OnSettingChanged(AutoPreview);
}

void CVX_VornFxDialog::OnSettingChanged(ItemId)
{
    if (AutoPreviewOfEffects)
        RequestPreview();
}

void CVX_VornFxDialog::Preview()
{
    ObjectPtr results;
    const bool finished = Compute([&] {
        if (GetEffect().Apply())
            results = GetEffect().CreateResultGroup();
    });
    canvas_preview_.Show(finished ? std::move(results) : nullptr, TemporaryList::Upper);
}

bool CVX_VornFxDialog::Apply()
{
    CVX_VornFx& effect = GetEffect();
    // An effect that moves nothing lets OK close the dialog without an undo step.
    if (effect.MovesNothing())
        return true;
    bool applied = false;
    const auto compute = [&] {
        applied = effect.Apply();
        effect.FitResultCurves();
        effect.FinishResults();
    };
    // All computing comes before the edit, so Cancel or a failure leaves the page as it was and
    // the dialog open.
    if (!workspace_.WorkOnDocuments(compute, *this) || !applied)
        return false;
    if (Selection().IsEmpty())
        return true;
    EditScope& edit = Edit(GetText(), Record::Page);
    Selection().CommitTopLevel(BakePoints);
    Selection().Clear();
    effect.CommitToDocument();
    edit.MarkChanged();
    return true;
}

bool InsertBehindSelection(EditScope& edit, ObjectPtr object)
{
    edit.Page().NumberObjects();
    CVX_VornObject* first = FindFirstInOrder(edit.Selection().Objects());
    // The reference is taken before the object is moved away, because the undo needs it
    // afterwards. When the insertion fails, neither undo nor edit hears of it.
    CVX_VornObject& added = *object;
    if (!InsertBehind(std::move(object), first ? first : &edit.Page().Root()))
        return false;
    edit.Undo()->ObjectAdded(added);
    edit.MarkChanged();
    return true;
}
