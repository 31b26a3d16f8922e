// Moving, rotating and scaling by typed values.
#include "foundation/settings/preferences.h"
#include "geometry/units.h"
#include "resources/dialogs/objects_and_pages.h"
#include "resources/strings/design.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/design_dialogs/objects/object_dialogs.h"

#include <cmath>

namespace {

constexpr double K = InternalUnitsFactor;

// Each try starts from the objects as they were when the dialog opened.
class TransformDialog : public DesignDialog {
protected:
    TransformDialog(CVX_VornWorkspaceUI& workspace, DialogId template_id, TextId step_name_id)
        : DesignDialog(workspace, template_id), step_name_id_(step_name_id)
    {
    }

    virtual bool ChangesAnything() const = 0;
    virtual void Transform() = 0;
    virtual void Remember() = 0;         // for the next time
    virtual void Complete(EditScope&) {} // what only OK does

    void Preview() override
    {
        Step();
        if (std::exchange(is_tried_, true))
            Selection().RestoreMatrices();
        else
            Selection().SaveMatrices();
        Transform();
        Selection().RebuildEffects();
        Remember();
        workspace_.RedrawChanges();
        workspace_.NotifyPropertiesSection();
    }

    bool Apply() override
    {
        Remember();
        if (Selection().IsEmpty() || !ChangesAnything()) {
            OnCancel();
            return true;
        }
        Preview();
        Selection().AddTransformUndoItems(*Step().Undo()); // first, so that undoing stays on this page
        Complete(Step());
        return true;
    }

    void OnCancel() override
    {
        if (!is_tried_)
            return;
        Selection().RestoreMatrices();
        Selection().RebuildEffects();
        Selection().transform_in_progress = false;
        Step().Discard();
        workspace_.RedrawChanges();
        workspace_.RefreshProperties();
    }

    CVX_VornPreferences& preferences_ = GetPreferences();

private:
    EditScope& Step() { return Edit(step_name_id_, Record::Items); }

    const TextId step_name_id_;
    bool is_tried_ = false;
};

class CVX_VornObjectMoveDialog : public TransformDialog {
public:
    explicit CVX_VornObjectMoveDialog(CVX_VornWorkspaceUI& workspace)
        : TransformDialog(workspace, dialog::move::Template, text::MoveObject)
    {
    }

private:
    using enum dialog::move::Item;
    enum { Absolute, Relative };

    void BindControls() override
    {
        const Bounds bounds = Selection().GetBounds();
        start_ = {bounds.left / K, bounds.top / K};
        typed_ = GetRest();
        Choice(Mode, mode_, {text::AbsolutePosition, text::RelativePosition}, [this] {
            const Point before = start_ - GetRest(); // in the other mode
            if (typed_.x == before.x)
                typed_.x = GetRest().x;
            if (typed_.y == before.y)
                typed_.y = GetRest().y;
            ShowSetting(X);
            ShowSetting(Y);
        });
        for (ValueBox* box : {&Length(X, typed_.x), &Length(Y, typed_.y)})
            box->Arrows({-1000, 1000, 0.25}, {-1000, 1000, 1}, {-1000, 1000, 0.5});
        Item(X).Focus();
        Button(Try, [this] { UpdatePreview(); });
    }

    Point GetRest() const { return mode_ == Relative ? Point() : start_; } // what moves nothing
    Point GetTarget() const { return mode_ == Relative ? start_ + typed_ : typed_; }
    bool ChangesAnything() const override { return GetTarget() != start_; }
    void Transform() override { Selection().MoveTo(GetTarget().x, GetTarget().y); }
    void Remember() override { preferences_.move_mode = mode_; }

    int mode_ = preferences_.move_mode;
    Point start_, typed_;
};

class CVX_VornObjectRotateDialog : public TransformDialog {
public:
    explicit CVX_VornObjectRotateDialog(CVX_VornWorkspaceUI& workspace)
        : TransformDialog(workspace, dialog::rotate::Template, text::RotateObject)
    {
    }

private:
    using enum dialog::rotate::Item;

    void BindControls() override
    {
        Choice(Mode, mode_, {text::Angle, text::Skew});
        Number(Angle, angle_, 2).Arrows({-360, 360, 5});
        Number(SkewAngle, skew_angle_, 2).Arrows({-360, 360, 5});
        Button(Try, [this] { UpdatePreview(); });
        Item(Angle).Focus();
        OnSettingChanged(Mode);
    }

    void OnSettingChanged(ItemId) override { ShowItems({SkewAngle}, mode_ != RotateType::Angle); }

    bool ChangesAnything() const override { return angle_ != 0 || (mode_ != RotateType::Angle && skew_angle_ != 0); }

    void Transform() override
    {
        Point center;
        Selection().GetCenter(center.x, center.y);
        Selection().SetPivot(center.x, center.y);
        if (mode_ != RotateType::Angle)
            return Selection().Rotate(-angle_, -skew_angle_);
        Selection().RotateAboutCenter(-angle_);
        skew_angle_ = angle_;
        ShowSetting(SkewAngle);
    }

    void Remember() override
    {
        preferences_.rotate_mode = static_cast<int>(mode_);
        preferences_.rotate_angle = angle_;
        preferences_.skew_angle = skew_angle_;
    }

    void Complete(EditScope& edit) override
    {
        for (CVX_VornObject* object : edit.Selection().Objects()) {
            if (object->GetRotateType() != mode_)
                edit.Undo()->AppearanceChanges(*object);
            object->SetRotateType(mode_);
        }
    }

    RotateType mode_ = static_cast<RotateType>(preferences_.rotate_mode);
    double angle_ = preferences_.rotate_angle, skew_angle_ = preferences_.skew_angle;
};

class CVX_VornObjectScaleDialog : public TransformDialog {
public:
    explicit CVX_VornObjectScaleDialog(CVX_VornWorkspaceUI& workspace)
        : TransformDialog(workspace, dialog::scale::Template, text::ScaleObject)
    {
    }

private:
    using enum dialog::scale::Item;
    enum { Dimensions, Percentage };

    static double Ratio(double length, double first) { return length > 0 && first > 0 ? length / first : 1; }

    void BindControls() override
    {
        Selection().GetSize(first_size_.x, first_size_.y);
        typed_ = first_size_;
        Choice(Mode, mode_, {text::Dimensions, text::Percentage}, [this] { OnModeChanged(); });
        boxes_[0] = &Length(Width, typed_.x).OnChange([this] { Follow(&Point::y, &Point::x); });
        boxes_[1] = &Length(Height, typed_.y).OnChange([this] { Follow(&Point::x, &Point::y); });
        Check(KeepProportions, keep_proportions_);
        Check(AllPages, all_pages_);
        Check(Individually, individually_);
        Button(Try, [this] { UpdatePreview(); });
        Item(Width).Focus();
        OnModeChanged();
    }

    void OnModeChanged()
    {
        if (shown_mode_ != mode_) {
            const Point factors = GetFactors(first_size_);
            typed_ = mode_ == Percentage ? factors * 100 : Point{factors.x * first_size_.x, factors.y * first_size_.y};
            shown_mode_ = mode_;
        }
        const MatUnits units = workspace_.GetUnits();
        for (ValueBox* box : boxes_) {
            if (mode_ == Percentage)
                box->SetUnit(MeasureUnit::Percent, 1, 2).Arrows({1, 1000, 5});
            else
                box->SetUnit(MeasureUnitOf(units), UnitFactor(units), 3)
                    .Arrows({0.1, 1000, 0.25}, {0.1, 1000, 1}, {0.1, 1000, 0.5});
            box->Show();
        }
    }

    void Follow(double Point::*other, double Point::*changed)
    {
        if (!keep_proportions_ || (mode_ == Dimensions && (individually_ || first_size_.*changed <= 0)))
            return;
        typed_.*other = typed_.*changed * (mode_ == Percentage ? 1 : first_size_.*other / first_size_.*changed);
        ShowSetting(other == &Point::x ? Width : Height);
    }

    // What the boxes make of something of this size. With proportions kept the width leads, unless it stays.
    Point GetFactors(Point size) const
    {
        const Point whole = shown_mode_ == Percentage ? Point{100, 100} : size;
        const Point factors = {Ratio(typed_.x, whole.x), Ratio(typed_.y, whole.y)};
        const double common = std::abs(factors.x - 1) > 1e-9 ? factors.x : factors.y;
        return keep_proportions_ ? Point{common, common} : factors;
    }

    bool ChangesAnything() const override
    {
        const bool own_sizes = individually_ && mode_ == Dimensions && (Selection().Objects().size() > 1 || all_pages_);
        return own_sizes || Distance(GetFactors(first_size_), {1, 1}) > 1e-9;
    }

    void Transform() override
    {
        Scale(Selection());
        if (!individually_ && keep_proportions_) {
            const Point factors = GetFactors(first_size_);
            typed_ = mode_ == Percentage ? factors * 100 : first_size_ * factors.x;
            DataToControls();
        }
    }

    void Scale(CVX_VornSelection& selection) const
    {
        if (individually_) {
            for (CVX_VornObject* object : selection.Objects())
                ScaleInPlace(*object);
            return;
        }
        const Bounds bounds = selection.GetBounds();
        const Point factors = GetFactors(first_size_);
        selection.Resize(factors.x * bounds.Width() / K, factors.y * bounds.Height() / K, false,
                         preferences_.scale_stroke);
        selection.MoveTo(bounds.left / K, bounds.top / K);
    }

    void ScaleInPlace(CVX_VornObject& object) const
    {
        const Point corner = {object.GetLeft(), object.GetTop()}, size = {object.GetWidth(), object.GetHeight()};
        const Point factors = GetFactors(size);
        const bool kept = object.GetKeepAspectRatio();
        object.SetKeepAspectRatio(false);
        object.SetSize(size.x * factors.x, size.y * factors.y);
        object.SetKeepAspectRatio(kept);
        object.SetPosition(corner.x, corner.y);
    }

    void Remember() override
    {
        preferences_.scale_mode = mode_;
        preferences_.scale_keep_proportions = keep_proportions_;
    }

    void Complete(EditScope& edit) override
    {
        for (CVX_VornObject* object : edit.Selection().Objects()) {
            if (object->GetKeepAspectRatio() == keep_proportions_)
                continue;
            edit.Undo()->AppearanceChanges(*object);
            object->SetKeepAspectRatio(keep_proportions_);
            edit.MarkChanged();
        }
        for (const auto& page : Page().GetProject().Pages()) {
            if (!all_pages_ || page.get() == &Page())
                continue;
            page->SelectAll(true);
            page->selection.SaveMatrices();
            Scale(page->selection);
            page->selection.AddTransformUndoItems(*edit.Undo());
        }
    }

    int mode_ = preferences_.scale_mode, shown_mode_ = Dimensions;
    bool keep_proportions_ = preferences_.scale_keep_proportions, all_pages_ = false, individually_ = false;
    Point first_size_;
    Point typed_; // inches or percent, by the mode that is shown
    ValueBox* boxes_[2] = {};
};

} // namespace

void OnMoveObjects(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornObjectMoveDialog(workspace).Run();
}

void OnRotateObjects(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornObjectRotateDialog(workspace).Run();
}

void OnScaleObjects(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornObjectScaleDialog(workspace).Run();
}
