// The effects that have a few plain values.
#include "operations/effects/distortions.h"
#include "resources/dialogs/effects.h"
#include "ui/design_dialogs/effect_dialogs.h"
#include "ui/design_dialogs/effects/fx_dialog.h"

#include <cmath>

namespace {

// size_steps starts above zero because the boxes that use it take only positive values.
constexpr ValueBox::Steps angle_steps = {-360, 360, 1}, size_steps = {0.01, 100, 1};

// The sign is kept: 450 becomes 90, -450 becomes -90, and a full 360 becomes 0.
double WithoutWholeTurns(double degrees)
{
    return std::fmod(degrees, 360);
}

// The boxes are bound to settings_, which refers to the settings inside the effect itself. A new
// value therefore needs no copying before the effect is applied again; the other dialogs here work
// the same way.
class CVX_VornFxDialog_BarrelDistortion
    : public FxDialogOf<CVX_VornFxBarrelDistortion, dialog::barrel_distortion::Template> {
    using FxDialogOf::FxDialogOf;
    using enum dialog::barrel_distortion::Item;

    void BindControls() override
    {
        settings_.Threshold = 50; // so that the first preview shows what it does
        // Arrows alone doesn't limit what is typed, so Within repeats the range for the value
        // itself.
        Number(Threshold, settings_.Threshold).Arrows({-100, 100, 1}).Within(-100, 100).Restoring();
    }
};

class CVX_VornFxDialog_RandomEdge : public FxDialogOf<CVX_VornFxRandomEdge, dialog::random_edge::Template> {
    using FxDialogOf::FxDialogOf;
    using enum dialog::random_edge::Item;

    // NotNegative lets a typed zero through, though the arrows stop at 0.01.
    void BindControls() override { Number(Threshold, settings_.Threshold, 1).Arrows({0.01, 100, 0.1}).NotNegative(); }
};

using CVX_VornFxDialog_SphericalMap = FxDialogOf<CVX_VornFxSphericalMap, dialog::spherical_map::Template>;

class CVX_VornFxDialog_Perspective : public FxDialogOf<CVX_VornFxPerspective, dialog::perspective::Template> {
    using FxDialogOf::FxDialogOf;
    using enum dialog::perspective::Item;

    void BindControls() override
    {
        // These boxes go through Value instead of Length so that they can pass MeasureUnit::None.
        // The factor and the three decimals are those that Length uses.
        const double factor = UnitFactor(workspace_.GetUnits());
        Value(X, Bind(settings_.X), MeasureUnit::None, factor, 3).Arrows(angle_steps);
        Value(Y, Bind(settings_.Y), MeasureUnit::None, factor, 3).Arrows(angle_steps);
        Value(Z, Bind(settings_.Z), MeasureUnit::None, factor, 3).Arrows(angle_steps);
    }
};

class CVX_VornFxDialog_TitleCrawl : public FxDialogOf<CVX_VornFxTitleCrawl, dialog::title_crawl::Template> {
    using FxDialogOf::FxDialogOf;
    using enum dialog::title_crawl::Item;

    void BindControls() override
    {
        // The rule brings an angle back within one turn, so 725 ends up as 5. The height must be
        // above zero, whereas an angle may be zero or negative.
        Number(Angle, settings_.Angle, 1).Arrows(angle_steps).Rule(WithoutWholeTurns);
        Length(Height, settings_.Height).Arrows(size_steps).Positive();
    }
};

class CVX_VornFxDialog_TunaCan : public FxDialogOf<CVX_VornFxTunaCan, dialog::canned::Template> {
    using FxDialogOf::FxDialogOf;
    using enum dialog::canned::Item;

    void BindControls() override
    {
        // The arrows already stay within one turn, so the rule matters for typed angles: -370
        // becomes -10.
        Number(Angle, settings_.Angle, 1).Arrows(angle_steps).Rule(WithoutWholeTurns);
        Length(Diameter, settings_.Diameter).Arrows(size_steps).Positive();
    }
};

class CVX_VornFxDialog_Wave : public FxDialogOf<CVX_VornFxWave, dialog::wave::Template> {
    using FxDialogOf::FxDialogOf;
    using enum dialog::wave::Item;

    void BindControls() override
    {
        // Half a cycle replaces the value the effect starts with, and holds until the user enters
        // another.
        settings_.Cycles = 0.5;
        Number(Cycles, settings_.Cycles, 1).Arrows({0.01, 100, 0.1}).NotNegative();
        // The amplitude has no rule about its sign, so unlike the cycles it may go below zero.
        Number(Amplitude, settings_.Amplitude, 1).Arrows({-100, 100, 0.1});
    }
};

class CVX_VornFxDialog_3dRotate : public FxDialogOf<CVX_VornFx3dRotate, dialog::rotate_3d::Template> {
    using FxDialogOf::FxDialogOf;
    using enum dialog::rotate_3d::Item;

    void BindControls() override
    {
        // Each angle has a box and a slider over the same number, with one range for arrows and
        // slider. NormalizeEffectAngle is the rule here, not WithoutWholeTurns.
        const auto bind_angle = [this](ItemId box, ItemId slider, double& angle) {
            Number(box, angle, 0).Arrows({-360, 360, 10}).Slider(slider, -360, 360).Rule(NormalizeEffectAngle);
        };
        bind_angle(X, XSlider, settings_.X);
        bind_angle(Y, YSlider, settings_.Y);
        bind_angle(Z, ZSlider, settings_.Z);
        Number(Perspective, settings_.Perspective, 1)
            .Decimals(0)
            .Arrows({0, 100, 5})
            .Slider(PerspectiveSlider, 0, 100)
            .Within(0, 100);
    }
};

} // namespace

// This Run asks HasOutlines first, so with only pictures selected a message appears and no dialog.
// Its result can be dropped, since on OK the page has been changed before Run returns.
void OnBarrelDistortion(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornFxDialog_BarrelDistortion(workspace).Run();
}

void OnRandomEdge(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornFxDialog_RandomEdge(workspace).Run();
}

void OnSphericalMap(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornFxDialog_SphericalMap(workspace).Run();
}

void OnPerspective(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornFxDialog_Perspective(workspace).Run();
}

void OnTitleCrawl(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornFxDialog_TitleCrawl(workspace).Run();
}

void OnCanned(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornFxDialog_TunaCan(workspace).Run();
}

void OnWave(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornFxDialog_Wave(workspace).Run();
}

void On3dRotate(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornFxDialog_3dRotate(workspace).Run();
}
