#include "geometry/units.h"
#include "operations/generators/duplicates.h"
#include "resources/dialogs/objects_and_pages.h"
#include "resources/strings/design.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/design_dialogs/objects/object_dialogs.h"
#include "ui/toolkit/message_box.h"

#include <cmath>

namespace {

// The copies are shown on the canvas, and take the place of the selected objects in the end.
class CopiesDialog : public DesignDialog {
protected:
    CopiesDialog(CVX_VornWorkspaceUI& workspace, DialogId template_id, TemporaryList list)
        : DesignDialog(workspace, template_id), list_(list)
    {
        Selection().TakeTextsAlong();
    }

    virtual TextId FindComplaint() const = 0; // the number of its text, or 0
    virtual bool Duplicate(const ObjectLinks& objects, std::vector<ObjectPtr>& copies) const = 0;

    ValueBox& Count(ItemId id, int& count)
    {
        return Number(id, count).Arrows({1, 1000, 1}).Clamped(0, 1000).Required();
    }
    void Distance(ItemId id, double& inches)
    {
        Length(id, inches).Arrows({-100, 100, 0.2}, {-400, 400, 5}, {-200, 200, 1});
    }

private:
    void OnSettingChanged(ItemId) override { RequestPreview(); }

    // None when that can't be, or was cancelled
    std::optional<std::vector<ObjectPtr>> MakeCopies()
    {
        std::vector<ObjectPtr> copies;
        TextId complaint = FindComplaint();
        bool are_made = true;
        if (complaint == 0 && !Selection().IsEmpty() &&
            !Compute([&] { are_made = Duplicate(Selection().ObjectsInOrder(), copies); }))
            return std::nullopt;
        if (!are_made)
            complaint = text::ThatWouldMakeTooManyCopies;
        if (complaint == 0)
            return copies;
        CancelPreview(); // it would complain again
        ShowErrorMessageById(*this, text::Error, complaint);
        return std::nullopt;
    }

    void Preview() override
    {
        canvas_preview_.Clear();
        for (ObjectPtr& copy : MakeCopies().value_or(std::vector<ObjectPtr>()))
            canvas_preview_.Add(std::move(copy), list_);
    }

    bool Apply() override
    {
        std::optional<std::vector<ObjectPtr>> copies = MakeCopies();
        if (!copies)
            return false;
        EditScope& edit = Edit(text::Duplicate, Record::Items);
        const ObjectLinks sources = workspace_.TakeSelection();
        ObjectLinks added;
        for (ObjectPtr& copy : *copies) {
            added.push_back(copy.get());
            Page().AddObject(std::move(copy), true, edit.Undo());
        }
        for (CVX_VornObject* source : sources)
            Page().DeleteObject(source, nullptr, edit.Undo());
        for (CVX_VornObject* copy : added)
            Selection().AddObject(copy);
        return true;
    }

    const TemporaryList list_;
};

class CVX_VornDuplicateDialog : public CopiesDialog {
public:
    explicit CVX_VornDuplicateDialog(CVX_VornWorkspaceUI& workspace)
        : CopiesDialog(workspace, dialog::duplicate::Template, TemporaryList::Top)
    {
    }

private:
    using enum dialog::duplicate::Item;

    void BindControls() override
    {
        Count(Columns, settings_.columns);
        Count(Rows, settings_.rows);
        Distance(HorizontalGap, settings_.horizontal_gap);
        Distance(VerticalGap, settings_.vertical_gap);
        Check(MakeGroup, settings_.make_group);
    }

    TextId FindComplaint() const override
    {
        return settings_.columns < 1 ? text::TheNumberOfColumnsMustBe
               : settings_.rows < 1  ? text::TheNumberOfRowsMustBe
                                     : TextId{};
    }

    bool Duplicate(const ObjectLinks& objects, std::vector<ObjectPtr>& copies) const override
    {
        return DuplicateObjects(objects, copies, settings_);
    }

    CVX_GridDuplicateSettings settings_{.horizontal_gap = 0.2, .vertical_gap = 0.2};
};

class CVX_VornRotatedDuplicateDialog : public CopiesDialog {
public:
    explicit CVX_VornRotatedDuplicateDialog(CVX_VornWorkspaceUI& workspace)
        : CopiesDialog(workspace, dialog::rotated_duplicate::Template, TemporaryList::Upper)
    {
    }

private:
    using enum dialog::rotated_duplicate::Item;

    void BindControls() override
    {
        settings_.step_given = true;
        settings_.angle_step = 10;
        settings_.pivot_offset.y = 0.75 * Selection().GetBounds().Height() / InternalUnitsFactor;
        Count(Copies, settings_.copies).OnChange([this] { SpreadEvenly(); });
        Choice(Direction, settings_.counterclockwise, {text::Clockwise, text::CounterClockwise});
        Choice(Spread, custom_angle_, {text::Evenly, text::Custom}, [this] { SpreadEvenly(); });
        Number(Angle, settings_.angle_step, 2).Arrows({1, 360, 1}).NotNegative().Rule([](double angle) {
            return angle <= 360 ? angle : angle - 360 * (std::ceil(angle / 360) - 1);
        });
        Distance(OffsetX, settings_.pivot_offset.x);
        Distance(OffsetY, settings_.pivot_offset.y);
        Check(MakeGroup, settings_.make_group);
        EnableItems({Angle}, false);
    }

    void SpreadEvenly()
    {
        EnableItems({Angle}, custom_angle_);
        if (!custom_angle_ && settings_.copies > 0)
            settings_.angle_step = std::round(360.0 / settings_.copies * 100) / 100;
        ShowSetting(Angle);
    }

    TextId FindComplaint() const override { return settings_.copies < 1 ? text::TheNumberOfCopiesMustBe : TextId{}; }

    bool Duplicate(const ObjectLinks& objects, std::vector<ObjectPtr>& copies) const override
    {
        return DuplicateObjectsRotated(objects, copies, settings_);
    }

    CVX_RotatedDuplicateSettings settings_;
    bool custom_angle_ = false;
};

} // namespace

void OnDuplicate(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornDuplicateDialog(workspace).Run();
}

void OnDuplicateRotated(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornRotatedDuplicateDialog(workspace).Run();
}
