#include "formats/import/shape_builder.h"

#include "document/objects/group.h"
#include "document/objects/object_tree.h"
#include "document/pictures/image_object.h"
#include "document/pictures/pattern_fill.h"
#include "imaging/image.h"

#include <utility>

CVX_VornObject& ShapeBuilder::OnBeginShape()
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    current_shape = shape.get();
    current_group->AddChild(std::move(shape));
    return *current_shape;
}

void ShapeBuilder::DropEmptyShape()
{
    if (current_shape && current_shape->Path().Subpaths().empty())
        std::exchange(current_shape, nullptr)->DetachFromParent();
}

void ShapeBuilder::OnMoveTo(double x, double y)
{
    if (current_shape)
        current_shape->Path().MoveTo(Point{x, y} * scale, Ending::DetectClosed);
}

void ShapeBuilder::OnLineTo(double x, double y)
{
    if (current_shape)
        current_shape->Path().LineTo(Point{x, y} * scale);
}

void ShapeBuilder::OnCurveTo(double x1, double y1, double x2, double y2, double x3, double y3)
{
    OnCurveTo({x1, y1}, {x2, y2}, {x3, y3});
}

void ShapeBuilder::OnCurveTo(Point control1, Point control2, Point to)
{
    if (current_shape)
        current_shape->Path().CurveTo(control1 * scale, control2 * scale, to * scale);
}

void ShapeBuilder::OnAddCircle(double radius, double cx, double cy)
{
    if (!current_shape)
        return;
    auto circle = std::make_unique<CVX_VornSubpath>();
    circle->AddEllipse(Point{cx, cy} * scale, radius * scale, radius * scale);
    circle->Close();
    current_shape->Path().AddSubpath(std::move(circle));
    current_shape->OnPathChanged();
}

void ShapeBuilder::OnEndPath(Ending ending)
{
    if (current_shape)
        current_shape->Path().EndSubpath(ending);
}

void ShapeBuilder::OnAddImage(const CVX_Image& picture, const Bounds& rectangle)
{
    auto image = std::make_unique<CVX_VornObjectImage>();
    image->name = Format(L"%s_%d.png", base_name, ++picture_count);
    image->SetLibrary(image->name.GetText());
    current_shape = nullptr;
    if (!image->SetPicture(picture, WriteSideFiles))
        return;
    current_shape = image.get();
    current_group->AddChild(std::move(image));
    Place(*current_shape, rectangle);
}

void ShapeBuilder::Place(CVX_VornObject& object, const Bounds& rectangle)
{
    const bool kept_proportions = object.GetKeepAspectRatio(); // as the user likes new objects
    object.SetKeepAspectRatio(false);
    object.SetSize(rectangle.Width(), rectangle.Height());
    object.SetPosition(rectangle.left, rectangle.top);
    object.SetKeepAspectRatio(kept_proportions);
}

void ShapeBuilder::OnSetGradient(const CVX_Image& picture)
{
    ++picture_count;
    CVX_VornPatternFill fill;
    if (current_shape && fill.SetFromPicture(picture) && current_shape->SetPatternFill(&fill))
        current_shape->SetFillType(FillType::Pattern);
}

static bool EnclosesArea(const CVX_VornSubpath& contour)
{
    const auto& points = contour.Points();
    const auto nodes = std::ranges::count_if(points, [](const auto* point) { return !point->IsControl(); });
    return nodes > (contour.closed ? 3 : 2) || nodes < std::ssize(points);
}

bool ShowsFill(const CVX_VornObject& shape)
{
    return shape.HasFill() && ValueOf(shape, &CVX_VornObject::GetFillOpacity) > 0 &&
           std::ranges::any_of(shape.GetOutlinePath().Subpaths(),
                               [](const auto& contour) { return EnclosesArea(*contour); });
}

void CloseArea(CVX_VornObject& shape)
{
    const auto& contours = shape.Path().Subpaths();
    for (size_t i = contours.size(); i-- > 0;) {
        if (!EnclosesArea(*contours[i]))
            shape.Path().RemoveAt(i);
    }
    shape.ClosePaths();
}

static bool IsOutlineOf(const CVX_VornObject& line, const CVX_VornObject& area)
{
    const auto is_near = [](const CVX_VornPathPoint* a, const CVX_VornPathPoint* b) {
        return a->IsControl() == b->IsControl() && AreNear(a->Position(), b->Position(), 0.01);
    };
    const auto is_same = [&](const auto& a, const auto& b) {
        return a->closed && b->closed && std::ranges::equal(a->Points(), b->Points(), is_near);
    };
    return area.GetType() == CVX_VornObjectType::Shape && area.HasFill() && !area.HasStroke() &&
           line.GetType() == CVX_VornObjectType::Shape && line.HasStroke() && !line.HasFill() && !line.GetDashStyle() &&
           ValueOf(area, &CVX_VornObject::GetBlendMode) == ValueOf(line, &CVX_VornObject::GetBlendMode) &&
           std::ranges::equal(area.Path().Subpaths(), line.Path().Subpaths(), is_same);
}

static bool IsRectangle(const CVX_VornSubpath& contour)
{
    const Bounds& box = contour.outlineBounds;
    const auto is_edge = [&box](Point from, Point to) {
        const auto both_at = [](double a, double b, double edge) { return AreNear({a, b}, {edge, edge}, 1); };
        return both_at(from.x, to.x, box.left) || both_at(from.x, to.x, box.right) || both_at(from.y, to.y, box.top) ||
               both_at(from.y, to.y, box.bottom);
    };
    for (const PathSegment& segment : contour.Segments()) {
        if (segment.IsCurve() || !is_edge(segment.start->Position(), segment.end->Position()))
            return false;
    }
    return is_edge(contour.LastPoint()->Position(), contour.FirstPoint()->Position()); // closed or not
}

static bool HasPictures(const CVX_VornObject& object)
{
    return object.GetType() == CVX_VornObjectType::Image ||
           std::ranges::any_of(GetMembers(object), [](const ObjectPtr& member) { return HasPictures(*member); });
}

void DropIdleClips(CVX_VornObject& group, Bounds drawing)
{
    for (const ObjectPtr& child : group.Children()) {
        if (child->IsContainer())
            DropIdleClips(*child, drawing);
    }
    if (group.GetClipMode() != ClipMode::Path)
        return;
    const CVX_VornObject* clip = GetClip(group);
    const auto& contours = clip->GetChild(0)->Path().Subpaths();
    const Bounds frame = Grown(clip->GetBounds(), 1); // many are written in whole points
    const auto lies_within = [&](const ObjectPtr& member) { return frame.Contains(member->GetBounds()); };
    if (contours.size() == 1 && IsRectangle(*contours[0]) && (frame.Contains(drawing) || HasPictures(group)) &&
        std::ranges::all_of(GetMembers(group), lies_within))
        group.RemoveChild(clip);
}

void JoinOutlines(CVX_VornObject& group)
{
    const std::span<const ObjectPtr> members = GetMembers(group);
    for (const ObjectPtr& member : members) {
        if (member->IsContainer())
            JoinOutlines(*member);
    }
    size_t above = 0;
    group.RemoveChildren([&](const CVX_VornObject& area) {
        if (++above >= members.size() || !IsOutlineOf(*members[above], area))
            return false;
        area.CopyProperties(*members[above], CopyFill);
        return true;
    });
}

void DrawDots(CVX_VornObject& shape)
{
    const double length = ValueOf(shape, &CVX_VornObject::GetStrokeWidth) / 100;
    if (!shape.HasStroke() || !(length > 0) || ValueOf(shape, &CVX_VornObject::GetStrokeCap) == StrokeCap::Butt)
        return;
    CVX_VornPathList& path = shape.Path();
    for (size_t i = path.Subpaths().size(); i-- > 0;) {
        const CVX_VornSubpath& contour = *path.Subpaths()[i];
        const auto& points = contour.Points();
        const Point at = contour.FirstPoint()->Position();
        const auto is_there = [at](const CVX_VornPathPoint* point) { return point->Position() == at; };
        if ((points.size() < 2 && !contour.closed) || !std::ranges::all_of(points, is_there))
            continue;
        path.RemoveAt(i);
        path.MoveTo({at.x - length / 2, at.y});
        path.LineTo({at.x + length / 2, at.y});
        path.EndSubpath();
    }
}

void SetDashes(CVX_VornObject& shape, std::span<const double> lengths)
{
    if (std::ranges::none_of(lengths, [](double length) { return length > 0; }))
        return;
    CVX_VornLineStyle style;
    const size_t count = lengths.size() * (1 + lengths.size() % 2); // dashes become gaps the second time
    for (size_t i = 0; i < std::min(count, style.lengths.size()); ++i)
        style.lengths[i] = std::clamp(std::round(lengths[i % lengths.size()] * 100) / 100, 1.0, 1e8);
    SetDashStyle(shape, style);
}

void SetDashStyle(CVX_VornObject& shape, CVX_VornLineStyle style)
{
    style.stroke_custom = false;
    CVX_VornLineStyle* listed = GetLineStyleList().FindStored(style);
    style.stroke_custom = true;
    shape.SetDashStyle(listed ? listed : GetLineStyleList().FindStored(style), false);
}

ObjectPtr MakeMaskedLine(CVX_VornObject& shape, const Bounds& box, double opacity)
{
    ObjectPtr line = shape.Clone();
    line->tag = shape.tag;
    line->SetFillType(FillType::None);
    line->SetStrokeColor(CVX_VornColor::FromColorRef(0xFFFFFF));
    line->SetStrokeOpacity(1);
    line->SetCutDrawType(CutDrawType::PrintCutPrint);
    if (ValueOf(shape, &CVX_VornObject::GetStrokeOpacity) < 1) // it would be seen through the colors
        shape.SetStrokeOpacity(0);

    const double reach = ValueOf(shape, &CVX_VornObject::GetStrokeWidth); // corners of 60°
    auto group = std::make_unique<CVX_VornObjectGroup>();
    SetLookPart(*group, LookPart::ColoredLine);
    group->AddChild(MakeWhiteArea(LookPart::MaskArea,
                                  {box.left - reach, box.top - reach, box.right + reach, box.bottom + reach}, opacity));
    group->AddChild(std::move(line));
    group->SetClipMode(ClipMode::Mask);
    group->SetVisible(shape.IsVisible());
    return group;
}

ObjectPtr GroupTogether(ObjectPtr below, ObjectPtr above)
{
    if (!above)
        return below;
    auto group = std::make_unique<CVX_VornObjectGroup>();
    group->name = below->name;
    group->AddChild(std::move(below));
    group->AddChild(std::move(above));
    return group;
}

Bounds MapBounds(const CVX_Matrix3x3& matrix, const Bounds& box)
{
    const Bounds placed = Bounds::Of(matrix.Map({box.left, box.top}), matrix.Map({box.right, box.bottom}));
    Bounds all = Bounds::Of(matrix.Map({box.right, box.top}), matrix.Map({box.left, box.bottom}));
    all.Include(placed);
    return all;
}

void CollectInk(CVX_VornObject& object, const CVX_Matrix3x3& outer,
                std::vector<std::pair<CVX_VornObject*, Bounds>>& out, double share_of_width)
{
    if (object.GetType() == CVX_VornObjectType::Image) {
        out.emplace_back(&object, MapBounds(outer, object.GetBounds()));
        return;
    }
    const CVX_Matrix3x3 matrix = CVX_Matrix3x3::Product(object.GetMatrix(), outer);
    for (const ObjectPtr& member : GetMembers(object))
        CollectInk(*member, matrix, out, share_of_width);
    if (object.IsContainer())
        return;
    std::optional<Bounds> box;
    for (const auto& subpath : object.Path().Subpaths())
        box ? box->Include(subpath->GetBounds()) : void(box = subpath->GetBounds());
    if (!box || !object.IsVisible())
        return;
    const double reach = object.HasStroke() ? ValueOf(object, &CVX_VornObject::GetStrokeWidth) * share_of_width : 0;
    out.emplace_back(&object, MapBounds(matrix, Grown(*box, reach)));
}

// True also where that takes too long to find out
static bool AnyOverlap(std::vector<std::pair<CVX_VornObject*, Bounds>>& ink)
{
    constexpr size_t most_pairs = 1'000'000;
    std::ranges::sort(ink, {}, [](const auto& part) { return part.second.left; });
    size_t pairs = 0;
    for (size_t i = 0; i < ink.size(); ++i) {
        for (size_t j = i + 1; j < ink.size() && ink[j].second.left < ink[i].second.right; ++j) {
            if (++pairs > most_pairs || ink[j].second.Overlaps(ink[i].second))
                return true;
        }
    }
    return false;
}

void FadeGroup(CVX_VornObject& group, double opacity)
{
    std::vector<std::pair<CVX_VornObject*, Bounds>> ink;
    for (const ObjectPtr& child : group.Children())
        CollectInk(*child, {}, ink);
    const bool can_mask = group.GetType() == CVX_VornObjectType::Group && !GetClip(group);
    if (can_mask && opacity > 0 && AnyOverlap(ink)) {
        Bounds area = ink.front().second;
        for (const auto& [part, box] : ink)
            area.Include(box);
        return SetGroupOpacity(group, opacity, area);
    }
    for (const auto& [part, box] : ink)
        MultiplyOpacity(*part, opacity);
}

Point MapAxisEnd(Point start, Point end, const CVX_Matrix3x3& matrix)
{
    const Point axis = end - start, from = matrix.Map(start), to = matrix.Map(end);
    const Point level = Normalized(matrix.Map(start + Point{-axis.y, axis.x}) - from);
    return to - level * Dot(level, to - from);
}
