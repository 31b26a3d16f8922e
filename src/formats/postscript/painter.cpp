#include "formats/postscript/painter.h"

#include "document/objects/group.h"
#include "document/pictures/image_object.h"
#include "document/style/gradient.h"
#include "formats/import/shape_builder.h"
#include "formats/postscript/context.h"
#include "imaging/image.h"

#include <algorithm>

namespace postscript {

namespace {

using Gradient = CVX_PostscriptParser_Gradient;

constexpr int32_t DeepestClips = 64;  // further ones are left out: everything that walks the tree recurses
constexpr double FarthestPlace = 5e7; // in points, some 18 km
constexpr size_t ObjectBytes = 800, ContourBytes = 300, NodeBytes = 64; // roughly, in the document

bool IsInReach(Point point)
{
    return AreNear(point, {}, FarthestPlace);
}

CVX_VornColor ToColor(const RgbColor& color)
{
    return CVX_VornColor::FromColorRef(ToByte(color.red) | ToByte(color.green) << 8 | ToByte(color.blue) << 16);
}

// Without a last move, which leads nowhere
std::span<const Path::Node> GetPaintedNodes(const Path& path)
{
    std::span<const Path::Node> nodes = path.nodes;
    if (!nodes.empty() && nodes.back().step == Path::Step::Move)
        nodes = nodes.first(nodes.size() - 1);
    if (!std::ranges::all_of(nodes, IsInReach, &Path::Node::place))
        return {};
    return nodes;
}

bool MakeRoom(Context& context, std::span<const Path::Node> nodes)
{
    const size_t contours = std::ranges::count(nodes, Path::Step::Move, &Path::Node::step);
    context.heap.CountKept(ObjectBytes + contours * ContourBytes + nodes.size() * NodeBytes);
    return context.Spend(10 + nodes.size());
}

CVX_VornObject& AddBareShape(CVX_VornObject& group)
{
    CVX_VornObject& shape = ShapeBuilder{.current_group = &group}.OnBeginShape();
    shape.SetFillType(FillType::None);
    shape.SetStrokeType(StrokeType::None);
    return shape;
}

void AddContours(CVX_VornObject& shape, std::span<const Path::Node> nodes)
{
    ShapeBuilder builder = {.current_shape = &shape};
    for (size_t i = 0; i < nodes.size(); ++i) {
        const Point a = nodes[i].place;
        if (nodes[i].step == Path::Step::Move) {
            builder.OnMoveTo(a.x, a.y);
        } else if (nodes[i].step == Path::Step::Line) {
            builder.OnLineTo(a.x, a.y);
        } else {
            const Point b = nodes[++i].place, c = nodes[++i].place;
            builder.OnCurveTo(a.x, a.y, b.x, b.y, c.x, c.y);
        }
    }
    builder.OnEndPath();
}

void FillWithColor(CVX_VornObject& shape, const RgbColor& color)
{
    shape.SetFillType(FillType::Color);
    shape.SetFillColor(ToColor(color));
}

void FillWithGradient(Context& context, CVX_VornObject& shape, const Gradient& from)
{
    CVX_VornGradient gradient;
    gradient.kind = from.shape == Gradient::Shape::Radial ? GradientKind::Radial : GradientKind::Linear;
    for (const auto& [offset, color] : from.stops)
        gradient.SetStop(offset > 0 ? float(std::min(offset, 1.0)) : 0, ToColor(color), 1);
    gradient.FitToRect(shape.GetBounds());
    if (from.shape != Gradient::Shape::None && IsInReach(from.start) && IsInReach(from.end) &&
        IsInReach({from.start_radius, from.end_radius}))
        gradient.SetCircles(from.start.x, from.start.y, from.start_radius, from.end.x, from.end.y, from.end_radius);
    shape.SetFillType(FillType::Gradient);
    shape.SetGradient(&gradient);
    context.heap.CountKept(sizeof gradient + gradient.stops.size() * sizeof(GradientStop));
    context.Spend(from.stops.size() * from.stops.size() / 16);
}

void SetPen(CVX_VornObject& shape, const GraphicsState& state)
{
    constexpr double UnitsPerPoint = InternalUnitsFactor / 72;
    const double width = state.line_width * GetMeanScale(state.matrix) * UnitsPerPoint;
    shape.SetStrokeWidth(std::clamp(width, 0.01, FarthestPlace)); // 0 is the thinnest line
    shape.SetStrokeCap(StrokeCap(std::clamp(state.line_cap, 0, 2)));
    shape.SetStrokeJoin(StrokeJoin(std::clamp(state.line_join, 0, 2)));
    shape.SetMiterLimit(state.miter_limit);
    std::vector<double> dashes = state.dashes;
    for (double& length : dashes)
        length *= GetMeanScale(state.matrix) * UnitsPerPoint;
    SetDashes(shape, dashes);
}

} // namespace

uint8_t ToByte(double component)
{
    return component > 0 ? static_cast<uint8_t>(std::min(component, 1.0) * 255) : 0;
}

Painter::Painter() : root_(std::make_unique<CVX_VornObjectGroup>()) {}

Painter::~Painter() = default;

CVX_VornObject& Painter::GetTargetGroup(int32_t clip)
{
    if (clip < 0)
        return *root_;
    if (!clips_[clip].group) {
        auto group = std::make_unique<CVX_VornObjectGroup>();
        group->name = L"<clipped>";
        clips_[clip].group = group.get();
        GetTargetGroup(clips_[clip].outer).AddChild(std::move(group));
    }
    return *clips_[clip].group;
}

void Painter::OnPaintPath(Context& context, const Paint& paint)
{
    GraphicsState& state = context.State();
    const std::span<const Path::Node> nodes = GetPaintedNodes(state.path);
    if (nodes.empty() || !MakeRoom(context, nodes))
        return;
    const bool continues = state.compound_count > 1 && compound_shape_;
    CVX_VornObject& shape = continues ? *compound_shape_ : AddBareShape(GetTargetGroup(state.clip));
    compound_shape_ = state.compound_count > 0 ? &shape : nullptr;
    state.compound_count += state.compound_count > 0;

    AddContours(shape, nodes);
    if (paint.fills)
        shape.SetFillRule(paint.is_even_odd ? FillRule::EvenOdd : FillRule::Winding);
    if (paint.gradient)
        FillWithGradient(context, shape, *paint.gradient);
    else if (paint.fills)
        FillWithColor(shape, state.fill_color);
    if (paint.strokes) {
        shape.SetStrokeType(StrokeType::Color);
        shape.SetStrokeColor(ToColor(state.stroke_color));
        SetPen(shape, state);
        DrawDots(shape);
        const Gradient* gradient = state.pattern ? &state.pattern->gradient : nullptr;
        if (gradient && gradient->shape != Gradient::Shape::None && !gradient->stops.empty()) {
            shape.SetStrokeColor(ToColor(gradient->stops[gradient->stops.size() / 2].color));
            ObjectPtr line = MakeMaskedLine(shape, shape.GetBounds(), 1);
            FillWithGradient(context, *line->GetChild(0), *gradient);
            context.heap.CountKept(4 * ObjectBytes + nodes.size() * NodeBytes);
            CVX_VornObject& group = *shape.GetParent();
            group.AddChild(GroupTogether(group.TakeChild(&shape), std::move(line)));
        }
    } else {
        CloseArea(shape);
    }
}

void Painter::OnClipPath(Context& context, bool is_even_odd)
{
    GraphicsState& state = context.State();
    const std::span<const Path::Node> nodes = GetPaintedNodes(state.path);
    const int32_t depth = state.clip < 0 ? 1 : clips_[state.clip].depth + 1;
    if (nodes.empty() || depth > DeepestClips || !MakeRoom(context, nodes))
        return;
    context.heap.CountKept(2 * ObjectBytes);
    auto mask = std::make_unique<CVX_VornObjectGroupFolder>();
    mask->name = L"<ClipMask>";
    CVX_VornObject& shape = AddBareShape(*mask);
    AddContours(shape, nodes);
    FillWithColor(shape, {1, 1, 1});
    shape.SetFillRule(is_even_odd ? FillRule::EvenOdd : FillRule::Winding);
    mask->SetCutDrawType(CutDrawType::PrintCutPrint);
    clips_.push_back({state.clip, depth, std::move(mask)});
    state.clip = static_cast<int32_t>(clips_.size() - 1);
}

void Painter::OnShadingFill(Context& context, const Gradient& gradient)
{
    const int32_t clip = context.State().clip;
    if (clip < 0 || !MakeRoom(context, {}))
        return;
    context.heap.CountKept(ContourBytes + 5 * NodeBytes);
    CVX_VornObject& shape = AddBareShape(GetTargetGroup(clip));
    shape.Path().AddRectangle(clips_[clip].mask->GetBounds());
    FillWithGradient(context, shape, gradient);
}

void Painter::OnImage(Context& context, const CVX_Image& picture, const std::optional<CVX_Matrix3x3>& to_pixels)
{
    const GraphicsState& state = context.State();
    auto image = std::make_unique<CVX_VornObjectImage>();
    if (!image->SetPicture(picture, WriteSideFiles))
        return;
    const double width = picture.width, height = picture.height;
    CVX_Matrix3x3 placement = InverseOf(to_pixels.value_or(CVX_Matrix3x3{width, 0, 0, 0, -height, 0, 0, height, 1}))
                                  .value_or(CVX_Matrix3x3());
    placement.Concat(state.matrix);
    for (const Point corner : {Point{0, 0}, {width, 0}, {0, height}}) {
        if (!IsInReach(placement.Map(corner)))
            return;
    }
    image->TransformGeometry(placement, StoreMatrix);
    GetTargetGroup(state.clip).AddChild(std::move(image));
}

ObjectPtr Painter::Finish()
{
    for (Clip& clip : clips_) {
        if (!clip.group)
            continue;
        clip.group->AddChild(std::move(clip.mask));
        clip.group->SetClipMode(ClipMode::Path);
    }
    JoinOutlines(*root_);
    return root_->Children().empty() ? nullptr : std::move(root_);
}

} // namespace postscript
