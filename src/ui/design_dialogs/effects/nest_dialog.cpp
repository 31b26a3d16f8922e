// Packs the objects of the page into an area. The layout is shown in the dialog, and worked out on a worker.
#include "document/objects/object_tree.h"
#include "geometry/units.h"
#include "imaging/gdi_font.h"
#include "operations/nesting/nest.h"
#include "resources/dialogs/effects.h"
#include "resources/icons.h"
#include "resources/strings/bars.h"
#include "resources/strings/design.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/design_dialogs/effect_dialogs.h"
#include "ui/design_dialogs/previews/scrollable_preview.h"
#include "ui/toolkit/message_box.h"
#include "ui/toolkit/progress_hud.h"

namespace {

// At least so much, and easy to count with: 1, 2, 5, 10, 20...
int GetRoundStep(double least)
{
    // Finds the largest power of ten up to the wanted value, then tries 1, 2 and 5 times that. For
    // 37 the candidates are 10, 20 and 50, giving 50; for 70 none is enough and 100 is returned.
    // Anything up to 1 gives 1.
    int decade = 1;
    while (decade * 10 <= least)
        decade *= 10;
    for (const int step : {decade, 2 * decade, 5 * decade}) {
        if (step >= least)
            return step;
    }
    return 10 * decade;
}

// The mat with rulers in the project's units
class CVX_VornControlFxNestPreview : public CVX_VornControlObjectPreviewScrollable {
public:
    explicit CVX_VornControlFxNestPreview(const CVX_VornProject& project)
        : CVX_VornControlObjectPreviewScrollable(L"WNDCLASS_CONTROLVORNNEST")
    {
        double width = 0, height = 0;
        project.GetDisplayedMatSize(width, height);
        mat_ = {0, 0, width * inch, height * inch};
        // The length of one project unit in internal units. With a factor of 2.54 units to the
        // inch, it is inch / 2.54.
        unit_ = inch / UnitFactor(project.mat_units);
        border_ = 20;
    }

    void ZoomToMat() { ZoomTo(mat_); }

private:
    static constexpr double inch = InternalUnitsFactor;

    // Takes in objects that lie off the mat as well as the mat itself.
    Bounds GetExtent() const override
    {
        Bounds extent = mat_;
        extent.Include(GetObjectsBounds());
        return extent;
    }

    void DrawGround(CVX_GraphicsContext& context) override
    {
        context.FillAll(theme::Gray(0x77));
        DrawFitted(context, GetFit(), [&] { context.FillRectF(mat_, PreviewPaper); });
    }

    // Draws the rulers in pixels over the picture, so their bands and digits keep their size at
    // any zoom.
    void DrawOverlay(CVX_GraphicsContext& context) override
    {
        constexpr int band = 16, tick = 4, room_for_number = 20;
        constexpr COLORREF ground = theme::Gray(0xDD), ink = theme::Gray(0);
        const int width = context.Width(), height = context.Height();
        const PreviewFit fit = GetFit();
        // The product is the number of pixels to a unit. At 8 pixels, 20 / 8 = 2.5 is rounded up
        // to a step of 5, which puts the numbers 40 pixels apart.
        const int step = GetRoundStep(room_for_number / (fit.scale * unit_));
        CVX_GdiFont font;
        font.SetSize(8);
        context.SelectFont(font);
        context.FillRect({0, 0, width, band}, ground);
        context.FillRect({0, 0, band, height}, ground);
        for (int i = 0; i * unit_ <= mat_.right; i += step) {
            // The same mapping as for the objects, translation first and then scale, so that the
            // ticks stay in line with the picture.
            const auto x = static_cast<int>((i * unit_ + fit.translation.x) * fit.scale);
            context.FillRect({x, band - tick, x + 1, band}, ink);
            context.SetSourceRgb(ink);
            context.DrawText(std::to_wstring(i), {x - band, 0, x + band, 10}, TextAlignment::Center);
        }
        for (int i = 0; i * unit_ <= mat_.bottom; i += step) {
            const auto y = static_cast<int>((i * unit_ + fit.translation.y) * fit.scale);
            context.FillRect({band - tick, y, band, y + 1}, ink);
            context.SetSourceRgb(ink);
            const std::wstring number = std::to_wstring(i);
            const bool is_long = number.size() > 2; // it goes above its line
            // Short numbers are centred on the tick and end at pixel 11, just before it starts at
            // 12. Longer ones need the room up to the band's edge, so they move above the tick to
            // avoid crossing it.
            context.DrawText(number, {0, y - 4, is_long ? band - 1 : 11, is_long ? y - 1 : y + 4},
                             TextAlignment::Right);
        }
        // Painted after both rulers, because numbers scrolled towards the corner would otherwise
        // show in it. The border lines come last for the same reason.
        context.FillRect({0, 0, band, band}, ground);
        context.FillRect({0, band, width, band + 1}, ink);
        context.FillRect({band, 0, band + 1, height}, ink);
    }

    Bounds mat_;
    double unit_ = inch;
};

// Two flags decide how much work a run needs: Configure is repeated only when is_configured_ is
// false, and Apply takes over the last layout unless needs_run_ is set.
class CVX_VornFxDialog_Nest : public DesignDialog {
public:
    // A current project is required, as it is dereferenced here. The area starts out as the
    // displayed cut area, and the page's objects are handed to the engine once, before any run.
    explicit CVX_VornFxDialog_Nest(CVX_VornWorkspaceUI& workspace)
        : DesignDialog(workspace, dialog::nest::Template), preview_(*workspace.GetCurrentProject())
    {
        const Bounds reach = workspace.GetCurrentProject()->GetDisplayedCutArea();
        settings_.AreaCorner = {reach.left, reach.top};
        settings_.AreaWidth = reach.Width();
        settings_.AreaHeight = reach.Height();
        engine_.AddPageObjects(Page());
    }

private:
    using enum dialog::nest::Item;

    void BindControls() override
    {
        constexpr ValueBox::Steps steps = {0.01, 100, 0.1};
        // Zero or a negative size becomes a tenth of a displayed unit. With a factor of 2.54 that
        // is 0.1 / 2.54, about 0.039.
        const auto at_least_a_little = [least = 0.1 / UnitFactor(workspace_.GetUnits())](double size) {
            return size > 0 ? size : least;
        };
        Length(AreaWidth, settings_.AreaWidth).Arrows(steps).Rule(at_least_a_little);
        Length(AreaHeight, settings_.AreaHeight).Arrows(steps).Rule(at_least_a_little);
        Length(Spacing, settings_.Spacing).Arrows(steps).Clamped(0, HUGE_VAL);
        Number(MaxRotations, settings_.MaxRotations).Arrows({0, 100, 1}).ClampedToArrows();
        Number(FitThreshold, settings_.FitThreshold).Arrows({0, 100, 1}).ClampedToArrows();
        // This and the next setting call for a new Configure. The others, such as the spacing, are
        // passed to NestObjects in each run and leave the configuration valid.
        Check(Ungroup, settings_.Ungroup, [this] { is_configured_ = false; });
        Check(SelectionOnly, settings_.SelectionOnly, [this] { is_configured_ = false; });
        Button(UpdatePreviewButton, [this] { UpdatePreview(); });

        Button(
            ZoomIn, [this] { preview_.ZoomIn(); }, icon::ZoomIn, text::ZoomIn);
        Button(
            ZoomOut, [this] { preview_.ZoomOut(); }, icon::ZoomOut, text::ZoomOut);
        Button(
            ZoomToObjects, [this] { preview_.ZoomToObjects(); }, icon::ZoomSelection, text::ZoomToDesign);
        Button(
            ZoomToMat, [this] { preview_.ZoomToMat(); }, icon::FitToWindow, text::ZoomToMat);
        preview_.Attach(Picture, *this);
        preview_.AttachBars(*this, VerticalBar, HorizontalBar);
        // Until the first run, the preview shows the page as it is.
        preview_.ReplaceObjects(ChildrenOf(Page().Root()));
        preview_.ZoomToMat();
    }

    void OnSettingChanged(ItemId) override { needs_run_ = true; }

    // False when the user has stopped it.
    bool RunNest()
    {
        // The engine is used inside the computation and its results are read after it has ended.
        const bool is_whole = Compute([this] {
            if (!is_configured_)
                engine_.Configure(settings_);
            engine_.NestObjects(settings_);
        });
        // A stopped run leaves both flags asking for work, so the next one starts again from
        // Configure rather than from a half-finished state.
        needs_run_ = !is_whole;
        is_configured_ = is_whole;
        // After a stop the page's own objects are shown, not a partial layout.
        preview_.ReplaceObjects(is_whole ? engine_.GetDisplayList() : ChildrenOf(Page().Root()));
        // Objects that found no room don't make the run fail: the user is told, and Apply still
        // goes on with the rest.
        if (is_whole && engine_.CountUnplaced() > 0)
            ShowErrorMessageById(*this, text::Error, text::UnableToFitAllShapesWithin);
        return is_whole;
    }

    void Preview() override { RunNest(); }

    bool Apply() override
    {
        // A layout that is already up to date in the preview is used as it stands. If the user
        // stops a new run, this returns before the edit is opened, so the page is unchanged.
        if (needs_run_ && !RunNest())
            return false;
        // The preview lets go of the engine's display list before the placements are applied.
        preview_.ReplaceObjects({});
        Edit(text::Nest, Record::Page);
        Selection().Clear();
        // What found no room ends up selected, so that the user can see it and move it.
        for (CVX_VornObject* unplaced : engine_.ApplyPlacements())
            Selection().AddObject(unplaced);
        workspace_.UpdateTextObjects();
        return true;
    }

    CVX_NestSettings settings_;
    CVX_VornObjectUtilsNest engine_;
    CVX_VornControlFxNestPreview preview_;
    // A changed spacing sets needs_run_ alone, so both flags can be true at once.
    bool is_configured_ = false, needs_run_ = true;
};

} // namespace

void OnNest(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornFxDialog_Nest(workspace).Run();
}
