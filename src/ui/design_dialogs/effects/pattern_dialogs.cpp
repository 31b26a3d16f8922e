// Pierced outlines, and areas filled with lines or with a lattice.
#include "document/effects/object_utils.h"
#include "foundation/settings/preferences.h"
#include "geometry/units.h"
#include "resources/dialogs/effects.h"
#include "resources/strings/design.h"
#include "ui/design_dialogs/effect_dialogs.h"
#include "ui/design_dialogs/effects/appearance_dialog.h"
#include "ui/design_dialogs/previews/object_preview.h"

#include <cmath>

namespace {

// Three dialogs edit pierce, line fill or lattice settings and write them to a selection inside
// ComputeChange. They start from what the selected objects already have, where there is something
// to take over, and bind the controls to a local copy. The design is previewed on a button press;
// line fill can also follow changes by itself, and the lattice dialog redraws a small sample after
// each change. That sample reads the dialog's settings through a reference, so it needs no
// copying.
constexpr ValueBox::Steps spacing_steps = {0.001, 99, 0.1};

// Wraps instead of clamping, and handles negative angles too: -30 / 360 rounds down to -1, which
// gives 330. 360 becomes 0 and 725 becomes 5.
double WithinOneTurn(double degrees)
{
    return degrees - 360 * std::floor(degrees / 360);
}

class CVX_VornPierceDialog : public AppearanceDialog {
public:
    explicit CVX_VornPierceDialog(CVX_VornWorkspaceUI& workspace)
        : AppearanceDialog(workspace, dialog::pierce::Template, text::Pierce)
    {
    }

private:
    using enum dialog::pierce::Item;

    void BindControls() override
    {
        // The first selected object stands for all. The check for an empty selection comes first,
        // since front() on an empty list is undefined; without settings the default spacing stays.
        if (const double* own = Selection().IsEmpty() ? nullptr : Selection().Objects().front()->GetPierceSettings())
            shown_ = *own;
        box_ = &Length(Spacing, shown_).Arrows(spacing_steps).Positive();
        Button(PreviewButton, [this] { UpdatePreview(); });
    }

    bool ApplyToSelection() override
    {
        if (!box_->IsEdited()) // else it holds no number
            spacing_ = shown_;
        return ComputeChange([this](CVX_VornSelection& selection) { selection.SetPierceSettings(&spacing_); });
    }

    // The box is bound to shown_, while spacing_ is what gets applied. Keeping them apart lets the
    // last good spacing stand while the box is being edited.
    double spacing_ = 0.05, shown_ = spacing_;
    ValueBox* box_ = nullptr;
};

class CVX_VornLineFillDialog : public AppearanceDialog {
public:
    explicit CVX_VornLineFillDialog(CVX_VornWorkspaceUI& workspace)
        : AppearanceDialog(workspace, dialog::line_fill::Template, text::LineFill)
    {
    }

private:
    using enum dialog::line_fill::Item;

    void BindControls() override
    {
        // The settings start as those last applied, and the call may replace them with what the
        // selection has in common.
        Selection().GetCommonLineFillSettings(settings_);
        Length(Spacing, settings_.Spacing).Arrows(spacing_steps).Positive();
        Number(Angle, settings_.Angle, 0).Arrows({0, 360, 15}).Rule(WithinOneTurn);
        Number(CrossHatch, settings_.CrosshatchCount).Arrows({0, 10, 1}).ClampedToArrows();
        Check(Alternate, settings_.Alternate);
        Check(KeepOutline, settings_.KeepOriginal);
        Check(AutoPreview, auto_preview_);
        Button(PreviewButton, [this] { UpdatePreview(); });
    }

    void OnSettingChanged(ItemId id) override
    {
        if (auto_preview_ && id != Alternate) // which looks the same
            RequestPreview();
    }

    // The settings are remembered, also when the dialog is cancelled afterwards.
    bool ApplyToSelection() override
    {
        // For the next dialog in this session; the preferences below hold the same values
        // separately.
        CurrentLineFillSettings = settings_;
        auto& preferences = GetPreferences();
        preferences.linefill_spacing = settings_.Spacing;
        preferences.linefill_angle = settings_.Angle;
        preferences.linefill_crosshatch = settings_.CrosshatchCount;
        preferences.linefill_alternate = settings_.Alternate;
        preferences.linefill_original = settings_.KeepOriginal;
        return ComputeChange([this](CVX_VornSelection& selection) { selection.SetLineFillSettings(&settings_); });
    }

    // A copy, so the shared settings don't change until ApplyToSelection runs.
    CVX_LineFillSettings settings_ = CurrentLineFillSettings;
    bool auto_preview_ = false;
};

// The bars at their true size
class CVX_VornControlLatticePreview : public DrawnControl {
public:
    explicit CVX_VornControlLatticePreview(const CVX_LatticeSettings& settings)
        : DrawnControl(L"WNDCLASS_VORN_LATTICE_PREVIEW"), settings_(settings)
    {
    }

private:
    void OnPaint(HDC dc) override
    {
        constexpr COLORREF bar = RGB(136, 0, 0), bar_edge = RGB(221, 0, 0), inverse_ground = RGB(0, 0, 136);
        const SIZE size = GetSize();
        // One pixel stands for one internal unit, so the pane's size converts to inches, and the
        // grids are drawn below at scale 1.
        const double width = size.cx / InternalUnitsFactor, height = size.cy / InternalUnitsFactor;
        std::vector<ObjectPtr> grids;
        ObjectLinks links;
        for (const LatticeBar direction : {VerticalBars, HorizontalBars}) {
            if (!settings_.lines.Has(direction))
                continue;
            // grids owns the objects and links points to them. They live on the heap, so the
            // pointers hold when the vector grows. A direction that yields no grid is skipped.
            if (ObjectPtr grid = settings_.MakeGrid(0, 0, width, height, direction == VerticalBars))
                links.push_back(grids.emplace_back(std::move(grid)).get());
        }

        CVX_GraphicsContext picture;
        picture.Create(size.cx, size.cy, SurfaceKind::Window);
        // Inverse swaps the roles: the bars take the paper's colour on a coloured ground, so they
        // look like gaps.
        picture.FillAll(settings_.inverse ? inverse_ground : PreviewPaper);
        const auto fill = CVX_VornColor::FromColorRef(settings_.inverse ? PreviewPaper : bar);
        const auto stroke = CVX_VornColor::FromColorRef(bar_edge);
        // Without any grid the bounds are empty, and a default rectangle is used. Otherwise the
        // middle of the grids is moved to the middle of the pane: with a width of 200 and a centre
        // at 130, the shift is -30.
        const Point center = GetObjectsBoundsRect(links).value_or(Bounds()).Center();
        DrawFitted(picture, {1, Point{size.cx / 2.0, size.cy / 2.0} - center}, [&] {
            for (CVX_VornObject* grid : links)
                grid->Draw(picture, DrawStrokes | DrawFills | FillWithColor | StrokeWithColor, &fill, &stroke);
        });
        PresentPreview(picture, dc, [](CVX_GraphicsContext&) {});
    }

    const CVX_LatticeSettings& settings_;
};

class CVX_VornLatticeDialog : public AppearanceDialog {
public:
    explicit CVX_VornLatticeDialog(CVX_VornWorkspaceUI& workspace)
        : AppearanceDialog(workspace, dialog::lattice::Template, text::Lattice)
    {
    }

private:
    using enum dialog::lattice::Item;
    static constexpr Flags<LatticeBar> both = HorizontalBars | VerticalBars;

    void BindControls() override
    {
        Selection().GetCommonLatticeSettings(settings_);
        sample_.Attach(Sample, *this);
        // A single direction uses its flag bits as the list position, so HorizontalBars must be 1
        // and VerticalBars 2 to match the texts below. Both together would be 3, which has no
        // entry, and are mapped to 0.
        lines_index_ = settings_.lines == both ? 0 : static_cast<int>(settings_.lines.Bits());
        Choice(Lines, lines_index_, {text::Normal, text::HorizontalOnly, text::VerticalOnly}, [this] {
            settings_.lines =
                lines_index_ == 0 ? both : Flags<LatticeBar>::FromBits(static_cast<uint32_t>(lines_index_));
        });
        // The slider runs from 1 to 20 in tenths, so it covers 0.1 to 2; larger widths can be
        // typed.
        Length(Width, settings_.bar_width)
            .Arrows({0, 100, 0.2}, {0, 1000, 1}, {0, 1000, 0.5})
            .Slider(WidthSlider, 1, 20, 0.1)
            .NotNegative();
        Length(Gap, settings_.gap)
            .Arrows({0.01, 100, 0.2}, {0.01, 1000, 1}, {0.01, 1000, 0.5})
            .Slider(GapSlider, 1, 20, 0.1)
            .NotNegative();
        // The arrows may go below zero, and the rule then wraps the result into the slider's
        // range: -5 becomes 355.
        Number(Angle, settings_.angle, 0).Arrows({-360, 360, 5}).Slider(AngleSlider, 0, 359).Rule(WithinOneTurn);
        Number(Rotate, settings_.rotate, 0).Arrows({-360, 360, 5}).Slider(RotateSlider, 0, 359).Rule(WithinOneTurn);
        Check(Inverse, settings_.inverse);
        Button(PreviewButton, [this] { UpdatePreview(); });
    }

    // Redraws the sample alone; the design itself waits for the preview button.
    void OnSettingChanged(ItemId) override { sample_.Invalidate(); }
    bool ApplyToSelection() override
    {
        return ComputeChange([this](CVX_VornSelection& selection) { selection.SetLatticeSettings(&settings_); });
    }

    CVX_LatticeSettings settings_;
    int lines_index_ = 0;
    // Declared after settings_, because it keeps a reference to them.
    CVX_VornControlLatticePreview sample_{settings_};
};

} // namespace

void OnPierce(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornPierceDialog(workspace).Run();
}

void OnLineFill(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornLineFillDialog(workspace).Run();
}

void OnLattice(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornLatticeDialog(workspace).Run();
}
