// The effects that fit the selection to curves, and whose values depend on each other.
#include "operations/effects/warps.h"
#include "resources/dialogs/effects.h"
#include "resources/strings/design.h"
#include "resources/strings/effects.h"
#include "resources/strings/main_window.h"
#include "ui/design_dialogs/effect_dialogs.h"
#include "ui/design_dialogs/effects/fx_dialog.h"

#include <cmath>
#include <numbers>

namespace {

constexpr ValueBox::Steps size_steps = {0.01, 100, 0.25}, offset_steps = {-100, 100, 0.1};

class CVX_VornFxDialog_Arch : public FxDialogOf<CVX_VornFxArch, dialog::arch::Template> {
    using FxDialogOf::FxDialogOf;
    using enum dialog::arch::Item;

    void BindControls() override
    {
        Length(XDiameter, settings_.x_diameter).Arrows(size_steps).Positive();
        Length(YDiameter, settings_.y_diameter).Arrows(size_steps).Positive();
        Length(StartOffset, settings_.start_offset).Arrows({-100, 100, 0.25});
        Choice(Position, settings_.text_position, {text::Top, text::Bottom, text::Left, text::Right});
        Choice(Align, settings_.align, {text::Outside, text::Inside});
    }
};

class CVX_VornFxDialog_Bulge : public FxDialogOf<CVX_VornFxBulge, dialog::bulge::Template> {
    using FxDialogOf::FxDialogOf;
    using Coupling = CVX_VornFxBulgeSettings::Coupling;
    using enum dialog::bulge::Item;

    void BindControls() override
    {
        const auto couple = [this] { CoupleEdges(); };
        const auto bind_edge = [&](ItemId offset, ItemId curve, CVX_VornFxBulgeSettings::Edge& edge) {
            Length(offset, edge.offset).Decimals(1).Arrows(offset_steps).OnChange(couple);
            Number(curve, edge.curve, 0).Arrows({0, 100, 5}).OnChange(couple);
        };
        Choice(TopBottom, settings_.top_bottom, {text::Separately, text::Together, text::Opposite}, couple);
        bind_edge(TopOffset, TopCurve, settings_.top);
        bind_edge(BottomOffset, BottomCurve, settings_.bottom);
        Choice(LeftRight, settings_.left_right, {text::Separately, text::Together, text::Opposite}, couple);
        bind_edge(LeftOffset, LeftCurve, settings_.left);
        bind_edge(RightOffset, RightCurve, settings_.right);
    }

    void CoupleEdges()
    {
        settings_.CoupleEdges();
        ShowFollower(settings_.top_bottom, BottomOffset, BottomCurve);
        ShowFollower(settings_.left_right, RightOffset, RightCurve);
    }

    void ShowFollower(Coupling coupling, ItemId offset, ItemId curve)
    {
        EnableItems({offset, curve}, coupling == Coupling::Separately);
        if (coupling == Coupling::Separately)
            return;
        ShowSetting(offset);
        ShowSetting(curve);
    }
};

class CVX_VornFxDialog_BridgeWarp : public FxDialogOf<CVX_VornFxBridgeWarp, dialog::bridge_warp::Template> {
    using FxDialogOf::FxDialogOf;
    using enum dialog::bridge_warp::Item;

    void BindControls() override
    {
        const auto follow_top = [this] { FollowTop(); };
        settings_.bottom_offset = settings_.height / 4;
        Check(Straight, settings_.straight, follow_top);
        Check(Sync, settings_.sync, follow_top);
        Length(TopOffset, settings_.top_offset).Decimals(2).Arrows(offset_steps).OnChange(follow_top);
        Length(BottomOffset, settings_.bottom_offset).Decimals(2).Arrows(offset_steps).OnChange([this] {
            if (!settings_.sync)
                return;
            effect_.SyncTopOffset();
            ShowSetting(TopOffset);
        });
        Length(Width, settings_.width).Decimals(2).Arrows(offset_steps).Positive().Restoring();
        Length(Height, settings_.height).Decimals(2).Arrows(offset_steps).Positive().Restoring();
    }

    void FollowTop()
    {
        if (!settings_.sync)
            return;
        effect_.SyncBottomOffset();
        ShowSetting(BottomOffset);
    }
};

class CVX_VornFxDialog_Wrapper : public FxDialogOf<CVX_VornFxWrapper, dialog::wrapper::Template> {
    using FxDialogOf::FxDialogOf;
    using enum dialog::wrapper::Item;
    enum class RimMeasure { Diameter, Radius, Circumference };
    enum class SideMeasure { Slant, Vertical };

    void BindControls() override
    {
        settings_ = remembered;
        Choice(TopMeasure, top_measure_, {text::TopDiameter, text::TopRadius, text::TopCircumference},
               [this] { ShowSetting(TopSize); });
        BindRim(TopSize, top_measure_, settings_.top_diameter);
        Choice(BottomMeasure, bottom_measure_, {text::BottomDiameter, text::BottomRadius, text::BottomCircumference},
               [this] { ShowSetting(BottomSize); });
        BindRim(BottomSize, bottom_measure_, settings_.bottom_diameter);
        Choice(HeightMeasure, side_measure_, {text::SlantHeight, text::VerticalHeight},
               [this] { ShowSetting(Height); });
        Length(Height, {[this] { return GetConeHeight(); }, [this](double height) { SetConeHeight(height); }})
            .Arrows(size_steps)
            .Positive()
            .Required();
        Check(AddTemplate, settings_.add_template);
        Length(XOffset, settings_.x_offset).Arrows(offset_steps);
        Length(YOffset, settings_.y_offset).Arrows(offset_steps);
        BindScale(XScale, settings_.x_scale, YScale, settings_.y_scale);
        BindScale(YScale, settings_.y_scale, XScale, settings_.x_scale);
        Check(KeepProportions, settings_.keep_proportions);
    }

    bool ControlsToData() override
    {
        if (!FxDialogOf::ControlsToData())
            return false;
        remembered = settings_;
        return true;
    }

    static double PerDiameter(RimMeasure measure)
    {
        return measure == RimMeasure::Radius ? 0.5 : measure == RimMeasure::Circumference ? std::numbers::pi : 1;
    }

    // The height that is shown stays when a rim changes, also the vertical one.
    void BindRim(ItemId id, const RimMeasure& measure, double& diameter)
    {
        const auto set = [&, this](double size) {
            const double height = GetConeHeight();
            diameter = size / PerDiameter(measure);
            if (height > 0)
                SetConeHeight(height);
            else
                ShowSetting(Height);
        };
        Length(id, {[&] { return diameter * PerDiameter(measure); }, set}).Arrows(size_steps).Positive().Required();
    }

    void BindScale(ItemId id, double& scale, ItemId other_id, double& other)
    {
        Value(id, Bind(scale), MeasureUnit::Percent, 100, 0)
            .Arrows({0, 300, 5})
            .Positive()
            .OnChange([&, this, other_id] {
                if (!settings_.keep_proportions)
                    return;
                other = scale;
                ShowSetting(other_id);
            });
    }

    double GetSidestep() const // of the side from rim to rim, when the height is the vertical one
    {
        return side_measure_ == SideMeasure::Slant ? 0 : (settings_.top_diameter - settings_.bottom_diameter) / 2;
    }
    double GetConeHeight() const // 0 when the side is too short to join the rims
    {
        return std::sqrt(std::max(std::pow(settings_.slant_height, 2) - std::pow(GetSidestep(), 2), 0.0));
    }
    void SetConeHeight(double height) { settings_.slant_height = std::hypot(height, GetSidestep()); }

    static inline CVX_VornFxWrapperSettings remembered; // while the program runs
    RimMeasure top_measure_ = RimMeasure::Diameter, bottom_measure_ = RimMeasure::Diameter;
    SideMeasure side_measure_ = SideMeasure::Slant;
};

} // namespace

void OnArch(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornFxDialog_Arch(workspace).Run();
}

void OnBulge(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornFxDialog_Bulge(workspace).Run();
}

void OnBridgeWarp(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornFxDialog_BridgeWarp(workspace).Run();
}

void OnWrapper(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornFxDialog_Wrapper(workspace).Run();
}
