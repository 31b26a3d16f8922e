// Gives the selected objects, and new ones, the fill and stroke of the object over which the button is released; from a
// picture the color that is seen there.
#include "document/objects/object_tree.h"
#include "document/pictures/image_object.h"
#include "document/style/default_style.h"
#include "foundation/settings/preferences.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "resources/strings/tools.h"
#include "ui/tools/drag_tool.h"
#include "ui/tools/tool_makers.h"

#include <cairo.h>

namespace {

void TakeFillFromObject(const CVX_VornObject& source, EditScope& edit)
{
    FillType type = FillType::Keep;
    if (source.GetFillType(type) == Agreement::Empty || type == FillType::Keep)
        return;
    CVX_VornSelection& selection = edit.Selection();
    CVX_VornDefaultStyle& style = GetDefaultStyle();
    selection.AddSimpleAppearanceUndoItems(*edit.Undo(), CVX_UndoRecorder::Property::Fill);
    const CVX_VornPatternFill* pattern = nullptr;
    const CVX_VornGradient* gradient = nullptr;
    source.GetPatternFill(pattern);
    source.GetGradient(gradient);
    if (type == FillType::Color) {
        source.GetFillColor(style.fill_color);
        for (CVX_VornObject* object : selection.Objects())
            object->SetFillColor(style.fill_color);
    } else if (type == FillType::Pattern && pattern) {
        selection.SetPatternFill(pattern);
        style.SetPatternFill(pattern);
    } else if (type == FillType::Gradient && gradient) {
        selection.SetGradient(gradient);
        *style.gradient = *gradient;
    }
    selection.SetFillType(type);
    style.fill_type = type;
}

void TakeStrokeFromObject(const CVX_VornObject& source, EditScope& edit)
{
    StrokeType type = StrokeType::Keep;
    if (source.GetStrokeType(type) == Agreement::Empty || type == StrokeType::Keep)
        return;
    CVX_VornSelection& selection = edit.Selection();
    CVX_VornDefaultStyle& style = GetDefaultStyle();
    selection.AddSimpleAppearanceUndoItems(*edit.Undo(), CVX_UndoRecorder::Property::Stroke);
    const CVX_VornPen* pen = nullptr;
    source.GetPen(pen);
    selection.SetStrokeType(type); // which chooses a pen
    if (type == StrokeType::Color) {
        source.GetStrokeColor(style.stroke_color);
        for (CVX_VornObject* object : selection.Objects())
            object->SetStrokeColor(style.stroke_color);
    } else if (type == StrokeType::Pen && pen) {
        selection.SetPen(pen);
        style.SetPen(pen);
    }
    style.stroke_type = type;
}

class CVX_VornToolUI_EyeDropper : public DragTool {
public:
    explicit CVX_VornToolUI_EyeDropper(CVX_VornControlMatUI& canvas) : DragTool(canvas, DragMode::EyeDropper) {}

    void Cancel() override {}
    bool ShowsSelectionFrame() const override { return true; }

private:
    void StartDrag() override { TrackDrag(Drag().start); }

    void TrackDrag(Point at) override
    {
        Drag().current = at;
        ShowSample(FindObject());
    }

    void FinishDrag() override
    {
        ShowSample(nullptr);
        const CVX_VornObject* found = FindObject();
        if (!found)
            return;
        const ObjectPtr source = found->Clone(); // it may be among the selected ones
        const DropperSample sample = GetPreferences().dropper_sample;
        EditScope edit(Workspace(), text::FillStroke, Record::Items);
        if (sample != DropperSample::Stroke)
            TakeFillFromObject(*source, edit);
        if (sample == DropperSample::Stroke || (sample == DropperSample::StrokeAndFill && found != &seen_))
            TakeStrokeFromObject(*source, edit);
        Workspace().RefreshPropertySections();
    }

    // Of a group, the member that is seen there
    const CVX_VornObject* FindObject()
    {
        const Point at = Drag().current;
        const auto find_in = [&](CVX_VornObject& whole) {
            return whole.PickChild(at.x, at.y, nullptr, 0, 0, PickOnPath);
        };
        const auto is_group = [](const CVX_VornObject& object) {
            return object.GetType() == CVX_VornObjectType::Group && !GetClip(object);
        };
        CVX_VornObject* found = nullptr;
        for (CVX_VornObject* next = find_in(Page()->Root()); next; next = is_group(*next) ? find_in(*next) : nullptr)
            found = next;
        const CVX_VornObject* inside = found && GetClip(*found) ? find_in(*found) : found;
        if (!dynamic_cast<const CVX_VornObjectImage*>(inside))
            return found;
        TakeColorSeen(*found, at);
        return &seen_;
    }

    void TakeColorSeen(CVX_VornObject& picture, Point at)
    {
        CVX_GraphicsContext pixel;
        pixel.Create(1, 1, SurfaceKind::Picture);
        pixel.FillAll(0xFFFFFF); // which a transparent picture lets through
        const Point corner = at * InternalUnitsFactor - Point{0.5, 0.5};
        cairo_translate(pixel.Cairo(), -corner.x, -corner.y);
        picture.Draw(pixel, DrawFills);
        if (const std::unique_ptr<CVX_Image> image = pixel.CreateImage()) {
            const uint8_t* bgr = image->Row(0);
            const CVX_VornColor color = CVX_VornColor::FromColorRef(RGB(bgr[2], bgr[1], bgr[0]));
            seen_.SetFillColor(color);
            seen_.SetStrokeColor(color);
        }
        seen_.SetFillType(FillType::Color);
        seen_.SetStrokeType(StrokeType::Color);
    }

    void ShowSample(const CVX_VornObject* object) const
    {
        if (canvas_.on_sample)
            canvas_.on_sample(object);
    }

    CVX_VornObjectShape seen_; // stands for the place in a picture
};

} // namespace

ToolPtr MakeEyeDropperTool(CVX_VornControlMatUI& canvas)
{
    return std::make_unique<CVX_VornToolUI_EyeDropper>(canvas);
}
