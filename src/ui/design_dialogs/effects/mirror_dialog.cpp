// Makes the selection symmetrical: the mirror image of one half takes the place of the other.
#include "document/objects/group.h"
#include "document/objects/object_tree.h"
#include "geometry/units.h"
#include "operations/knife.h"
#include "resources/dialogs/effects.h"
#include "resources/icons.h"
#include "resources/strings/bars.h"
#include "resources/strings/effects.h"
#include "ui/design_dialogs/effect_dialogs.h"
#include "ui/design_dialogs/effects/fx_dialog.h"
#include "ui/design_dialogs/previews/scrollable_preview.h"

#include <algorithm>

namespace {

// Shows the selection in one pane with a draggable axis and the mirrored result in a second pane.
// The number boxes, the mode list and the drag all work on the same axis and mode, which the input
// pane reads when it paints. Preview mirrors clones and shows them; Apply sends the selected
// objects themselves through the same Mirror step, once an edit is open. The axis is kept in
// inches while object bounds are in internal units, so values are converted wherever the two meet.
bool IsAxisUpright(MirrorMode mode)
{
    return mode == MirrorMode::LeftToRight || mode == MirrorMode::RightToLeft;
}

// The selection, with the side shaded that will be replaced. The user drags the axis.
class CVX_VornControlSymmetricalMirrorObjectPreviewScrollable : public CVX_VornControlObjectPreviewScrollable {
public:
    explicit CVX_VornControlSymmetricalMirrorObjectPreviewScrollable(const MirrorMode& mode)
        : CVX_VornControlObjectPreviewScrollable(L"WNDCLASS_VORN_SYMMETRICALOBJECT_PREVIEW_SCROLLABLE"), mode_(mode)
    {
    }

    // An axis on the outer edge of the kept side moves well away from the objects, so that it doesn't graze them.
    Point GetMirrorCenter() const
    {
        // In inches. With LeftToRight, objects from 2 to 6 and the axis at 2, the centre becomes
        // -8; with RightToLeft and the axis at 6 it becomes 16.
        constexpr double away = 10;
        const auto [low, high] = GetCorners();
        const bool keeps_low = mode_ == MirrorMode::LeftToRight || mode_ == MirrorMode::TopToBottom;
        const Point edge = keeps_low ? low : high;
        // An exact comparison is enough after a drag to the end, because OnMouseMove clamps to
        // these same corner values.
        const bool grazes = IsAxisUpright(mode_) ? axis.x == edge.x : axis.y == edge.y;
        const double shift = !grazes ? 0 : keeps_low ? -away : away;
        return axis + (IsAxisUpright(mode_) ? Point{shift, 0} : Point{0, shift});
    }

    // Both coordinates are kept although a mode uses just one, so the other survives a change of
    // mode.
    Point axis; // in inches
    std::function<void()> on_axis_dragged;

private:
    struct Press {
        POINT pixel;
        // Keeps the axis from jumping to the pointer: with the axis at 3 and a press at 3.5 this
        // is 0.5, and moving on to 4 puts the axis at 3.5.
        Point grab; // from the axis to the pointer
        bool drags = false;
    };

    std::pair<Point, Point> GetCorners() const
    {
        const Bounds& bounds = GetObjectsBounds();
        return {Point{bounds.left, bounds.top} / InternalUnitsFactor,
                Point{bounds.right, bounds.bottom} / InternalUnitsFactor};
    }
    Point PixelToInches(int x, int y) const { return PixelToDocument({x, y}) / InternalUnitsFactor; }

    void DrawOverlay(CVX_GraphicsContext& context) override
    {
        const PreviewFit fit = GetFit();
        // The translation is added before scaling, so it is in document units: 200 with a
        // translation of 100 and a scale of 0.5 lands on pixel 150.
        const Point pixel = (axis * InternalUnitsFactor + fit.translation) * fit.scale;
        Bounds shade = {0, 0, double(context.Width()), double(context.Height())};
        // An axis scrolled out of view must not turn the rectangle inside out. At pixel 900 in a
        // view 600 wide, LeftToRight gets a shade of width 0; at pixel -40 it shades the whole
        // view.
        const double x = std::clamp(pixel.x, 0.0, shade.right), y = std::clamp(pixel.y, 0.0, shade.bottom);
        switch (mode_) {
        case MirrorMode::LeftToRight: shade.left = x; break;
        case MirrorMode::RightToLeft: shade.right = x; break;
        case MirrorMode::TopToBottom: shade.top = y; break;
        case MirrorMode::BottomToTop: shade.bottom = y; break;
        }
        context.SetSourceRgba(theme::Gray(0), 0.9);
        context.AddRectangle({shade.left, shade.top}, shade.Width(), shade.Height());
        context.Fill();
    }

    void OnLButtonDown(int x, int y, UINT) override
    {
        // With the capture, moves outside the window still arrive. The press ends in
        // OnCaptureLost, so also when another window takes the capture.
        SetCapture();
        press_ = Press{{x, y}, PixelToInches(x, y) - axis};
    }

    void OnMouseMove(int x, int y, UINT) override
    {
        if (!press_)
            return;
        // A click with a slight tremble leaves the axis alone: from 100, pixel 102 does nothing
        // and 103 starts the drag. The flag then sticks, so going back to 101 still moves the
        // axis.
        press_->drags |= std::abs(x - press_->pixel.x) > 2 || std::abs(y - press_->pixel.y) > 2;
        if (!press_->drags)
            return;
        const auto [low, high] = GetCorners();
        const Point wanted = PixelToInches(x, y) - press_->grab;
        if (IsAxisUpright(mode_))
            axis.x = std::clamp(wanted.x, low.x, high.x);
        else
            axis.y = std::clamp(wanted.y, low.y, high.y);
        Invalidate();
        // The owner must have set this before the first drag, since calling an empty std::function
        // throws.
        on_axis_dragged();
    }

    void OnCaptureLost() override { press_.reset(); }

    // Refers to the dialog's own setting, so a new choice is seen at the next paint without being
    // passed on.
    const MirrorMode& mode_;
    std::optional<Press> press_;
};

class CVX_VornSymmetricalMirrorDialog : public DesignDialog {
public:
    explicit CVX_VornSymmetricalMirrorDialog(CVX_VornWorkspaceUI& workspace)
        : DesignDialog(workspace, dialog::symmetrical_mirror::Template)
    {
    }

private:
    using enum dialog::symmetrical_mirror::Item;

    void BindControls() override
    {
        Choice(Mode, settings_.mode, {text::LeftToRight, text::RightToLeft, text::TopToBottom, text::BottomToTop});
        Length(CenterX, input_.axis.x).Arrows({0, 100, 0.01}, {0, 1000, 1}, {0, 1000, 0.1});
        Length(CenterY, input_.axis.y).Arrows({0, 100, 0.01}, {0, 1000, 1}, {0, 1000, 0.1});
        Check(CenterLine, settings_.add_center_line);
        Button(UpdatePreviewButton, [this] { UpdatePreview(); });
        BindPreview(input_, Input, InputZoomIn, InputZoomOut, InputFit);
        BindPreview(output_, Output, OutputZoomIn, OutputZoomOut, OutputFit);
        input_.SetObjects(Selection().Objects());
        // Must follow SetObjects, which supplies the bounds. The axis starts in the middle of the
        // selection.
        input_.axis = input_.GetObjectsBounds().Center() / InternalUnitsFactor;
        // A drag changes just the coordinate across the axis, so one box is enough to refresh.
        input_.on_axis_dragged = [this] { ShowSetting(IsAxisUpright(settings_.mode) ? CenterX : CenterY); };
    }

    void BindPreview(CVX_VornControlObjectPreviewScrollable& preview, ItemId id, ItemId zoom_in, ItemId zoom_out,
                     ItemId fit)
    {
        // The button handlers below hold on to the preview by reference, so pass a member of the
        // dialog, not a local.
        preview.Attach(id, *this);
        Button(
            zoom_in, [&preview] { preview.ZoomIn(); }, icon::ZoomIn, text::ZoomIn);
        Button(
            zoom_out, [&preview] { preview.ZoomOut(); }, icon::ZoomOut, text::ZoomOut);
        Button(
            fit, [&preview] { preview.ZoomToObjects(); }, icon::ZoomSelection, text::ZoomToDesign);
    }

    // Repaints the shade alone; the output pane waits for the update button.
    void OnSettingChanged(ItemId) override { input_.Invalidate(); }

    void Mirror(const ObjectLinks& objects) const
    {
        RefreshTopObjects(objects);
        CVX_VornObjectUtilsSymmetricalMirror mirror;
        mirror.AddObjects(objects);
        mirror.Apply(input_.GetMirrorCenter(), settings_);
    }

    void Preview() override
    {
        auto copies = std::make_unique<CVX_VornObjectGroupFolder>();
        for (const CVX_VornObject* object : Selection().Objects()) {
            ObjectPtr copy = object->Clone();
            // The clone is placed in a new folder, without the parents of its source, so it takes
            // over the full world matrix to stay in the same place.
            copy->SetMatrix(object->GetWorldMatrix(), StoreMatrix);
            copy->RefreshGeometry(0);
            copy->RebuildEffects();
            copies->AddChild(std::move(copy));
        }
        Mirror(ChildrenOf(*copies));
        // The output is pointed at the new copies before the assignment below destroys the old
        // ones, so it is not left with links to deleted objects.
        output_.SetObjects(ChildrenOf(*copies));
        copies_ = std::move(copies);
    }

    bool Apply() override
    {
        // Taken as a separate list, because the selection is cleared before the objects are
        // mirrored.
        const ObjectLinks objects = Selection().Objects();
        Edit(GetText(), Record::Page).MarkChanged();
        Selection().Clear();
        Mirror(objects);
        input_.ReplaceObjects({});
        return true;
    }

    CVX_MirrorSettings settings_;
    ObjectPtr copies_; // that the output shows
    // Declared after settings_, to whose mode it binds a reference.
    CVX_VornControlSymmetricalMirrorObjectPreviewScrollable input_{settings_.mode};
    CVX_VornControlObjectPreviewScrollable output_;
};

} // namespace

void OnSymmetricalMirror(CVX_VornWorkspaceUI& workspace)
{
    if (HasOutlines(workspace))
        CVX_VornSymmetricalMirrorDialog(workspace).Run();
}
