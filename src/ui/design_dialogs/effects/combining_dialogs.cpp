// The effects that make one new object of several selected ones, by the order in which those lie.
#include "operations/merge.h"
#include "operations/object_on_path.h"
#include "resources/dialogs/effects.h"
#include "resources/strings/design.h"
#include "resources/strings/main_window.h"
#include "ui/design_dialogs/effect_dialogs.h"
#include "ui/design_dialogs/effects/fx_dialog.h"

namespace {

constexpr ValueBox::Steps millimeter_steps = {-20, 200, 1}, centimeter_steps = {-20, 20, 0.1};

// The sources are gathered once, when the dialog is made. Subclasses build a result from them
// without touching the page, and PlaceResult then puts it in place of the sources that are to go.
class CombiningDialog : public DesignDialog {
protected:
    CombiningDialog(CVX_VornWorkspaceUI& workspace, DialogId template_id)
        : DesignDialog(workspace, template_id), sources_(Selection().ObjectsInOrder())
    {
        // Objects without any paths can't take part, so sources_ may be shorter than the
        // selection, and its first entry need not be the hindmost selected object.
        std::erase_if(sources_, [](CVX_VornObject* object) { return CollectPathBearingObjects(*object).empty(); });
    }

    void PlaceResult(ObjectPtr result, const ObjectLinks& removed)
    {
        EditScope& edit = Edit(GetText(), Record::Items);
        // The selection is emptied before objects are deleted, so that it doesn't go on pointing
        // to them. Deleting and adding share one undo, which makes the replacement a single step
        // named after the dialog's title.
        Selection().Clear();
        for (CVX_VornObject* object : GetReplaceable(removed))
            Page().DeleteObject(object, &workspace_.GetFontLibrary(), edit.Undo());
        Page().AddObject(std::move(result), true, edit.Undo());
        edit.MarkChanged();
    }

    ObjectLinks sources_; // from back to front
};

class CVX_VornKnockoutDialog : public CombiningDialog {
public:
    explicit CVX_VornKnockoutDialog(CVX_VornWorkspaceUI& workspace)
        : CombiningDialog(workspace, dialog::knockout::Template)
    {
    }

private:
    using enum dialog::knockout::Item;

    void BindControls() override
    {
        Length(Gap, gap_).Arrows({-10, 99, 0.05}, millimeter_steps, centimeter_steps);
        Button(PreviewButton, [this] { UpdatePreview(); });
    }

    // Preview and Apply both build from here, so OK makes its object from the same sources and gap
    // as the preview.
    ObjectPtr Build() const
    {
        CVX_VornObjectUtilsKnockout knockout;
        knockout.AddObjects(sources_);
        return knockout.MakeKnockout(gap_);
    }

    void Preview() override
    {
        ObjectPtr result;
        const bool finished = workspace_.WorkOnDocuments([&] { result = Build(); }, *this);
        // Unfinished work passes on nullptr, so a result that was only partly made is not shown.
        canvas_preview_.Show(finished ? std::move(result) : nullptr, TemporaryList::Upper);
    }

    bool Apply() override
    {
        ObjectPtr result;
        if (!workspace_.WorkOnDocuments([&] { result = Build(); }, *this))
            return false;
        // Finished work without a result begins no edit and lets the dialog close. Only unfinished
        // work keeps it open.
        if (result)
            PlaceResult(std::move(result), sources_);
        return true;
    }

    double gap_ = 0;
};

// The hindmost object is the path.
class CVX_VornObjectOnPathDialog : public CombiningDialog {
public:
    explicit CVX_VornObjectOnPathDialog(CVX_VornWorkspaceUI& workspace)
        : CombiningDialog(workspace, dialog::object_on_path::Template)
    {
    }

private:
    using enum dialog::object_on_path::Item;

    void BindControls() override
    {
        Choice(Repeat, settings_.RepeatMode, {text::Count, text::FillPathLength},
               [this] { ShowItems({Count}, settings_.RepeatMode == CVX_ObjectOnPathSettings::Repeat::Count); });
        Number(Count, settings_.Count).Arrows({0, 100, 1});
        Choice(Alignment, settings_.Alignment, {text::Top, text::Middle, text::Bottom});
        Choice(Crop, settings_.Crop, {text::None, text::Outside, text::Inside});
        const auto bind_length = [this](ItemId id, double& length) {
            Length(id, length).Arrows({-99, 99, 0.05}, millimeter_steps, centimeter_steps);
        };
        bind_length(StartOffset, settings_.StartOffset);
        bind_length(Spacing, settings_.Spacing);
        bind_length(Offset, settings_.Offset);
        Check(Follow, settings_.FollowOrientation);
        Check(Stretch, settings_.StretchToLength);
        Check(Warp, settings_.WarpToPath);
        Check(Weld, settings_.Weld);
        Check(Reverse, settings_.ReversePath);
        Check(RemovePath, remove_path_);
        Check(RemoveOriginals, remove_originals_);
        Check(AutoPreview, auto_preview_);
        Button(PreviewButton, [this] { UpdatePreview(); });
    }

    void OnSettingChanged(ItemId id) override
    {
        // These two settings don't enter Build; they only decide in Apply what is deleted, so a
        // new preview would look the same.
        if (auto_preview_ && id != RemovePath && id != RemoveOriginals)
            RequestPreview();
    }

    ObjectPtr Build() const
    {
        CVX_VornObjectUtilsObjectOnPath placing;
        placing.AddObjects(sources_);
        return placing.PlaceOnPath(settings_);
    }

    void Preview() override
    {
        // The old preview goes first, so after Cancel or without a result none is left that no
        // longer fits the settings.
        canvas_preview_.Clear();
        ObjectPtr result;
        if (Compute([&] { result = Build(); }) && result) {
            // The path still belongs to the page and is only linked, while the result is handed
            // over to the preview.
            canvas_preview_.AddLink(sources_.front(), TemporaryList::Upper);
            canvas_preview_.Add(std::move(result), TemporaryList::Upper);
        }
    }

    bool Apply() override
    {
        ObjectPtr result;
        if (!workspace_.WorkOnDocuments([&] { result = Build(); }, *this) || !result)
            return false;
        // The path is the first source and the originals are the rest, so the range starts at 0 or
        // 1 and stops at the end or at 1. For a path with objects A and B, removing just the path
        // gives the path, removing just the originals gives A and B, and removing neither gives
        // the empty range from 1 to 1.
        PlaceResult(std::move(result), {sources_.begin() + (remove_path_ ? 0 : 1),
                                        remove_originals_ ? sources_.end() : sources_.begin() + 1});
        return true;
    }

    CVX_ObjectOnPathSettings settings_;
    bool remove_path_ = false, remove_originals_ = true, auto_preview_ = false;
};

} // namespace

void OnKnockout(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornKnockoutDialog(workspace).Run();
}

void OnObjectOnPath(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornObjectOnPathDialog(workspace).Run();
}
