#include "formats/svg/object_builder.h"

#include "document/objects/group.h"
#include "document/objects/object_tree.h"
#include "document/style/gradient.h"
#include "document/style/line_style.h"
#include "formats/import/shape_builder.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "platform/system/text.h"

#include <numbers>

using namespace vxsvgparser;

namespace {

// How many of the unit make an inch; nothing for units without a size of their own
std::optional<double> GetPerInch(Unit unit)
{
    switch (unit) {
    case Unit::Cm: return 2.54;
    case Unit::In: return 1;
    case Unit::Mm: return 25.4;
    case Unit::Pt: return 72;
    case Unit::Pc: return 6;
    default: return std::nullopt;
    }
}

// Whether the cover is one white rectangle around all that it covers. Programs clip drawings to their page like this,
// and what clips others, too.
bool HidesNothing(const CVX_VornObject& cover, const CVX_VornObject& covered, bool is_in_clip,
                  std::span<const FilteredObject> filtered)
{
    CVX_Matrix3x3 matrix = cover.GetMatrix();
    const CVX_VornObject* shape = &cover;
    while (shape->IsContainer() && shape->Children().size() == 1 && !GetClip(*shape)) {
        shape = shape->GetChild(0);
        matrix = CVX_Matrix3x3::Product(shape->GetMatrix(), matrix);
    }
    if (!shape->Children().empty() || shape->Path().Subpaths().size() != 1 ||
        (ValueOf(*shape, &CVX_VornObject::GetFillType) != FillType::Color && !is_in_clip) ||
        (covered.GetClipMode() == ClipMode::Mask &&
         (ValueOf(*shape, &CVX_VornObject::GetFillOpacity) < 1 ||
          ValueOf(*shape, &CVX_VornObject::GetFillColor).ToColorRef() != 0xFFFFFF)))
        return false;

    const auto& points = shape->Path().Subpaths()[0]->Points();
    const Bounds box = MapBounds(matrix, shape->Path().Subpaths()[0]->GetBounds());
    const auto is_corner = [&](const CVX_VornPathPoint* point) {
        const Point at = matrix.Map(point->Position());
        return AreNear(at, {box.left, at.y}, 1e-6) != AreNear(at, {box.right, at.y}, 1e-6) &&
               AreNear(at, {at.x, box.top}, 1e-6) != AreNear(at, {at.x, box.bottom}, 1e-6);
    };
    const auto crosses = [&](const CVX_VornPathPoint* point, const CVX_VornPathPoint* next) {
        const Point way = matrix.Map(next->Position()) - matrix.Map(point->Position());
        return std::min(std::abs(way.x), std::abs(way.y)) > 1e-6;
    };
    std::vector<std::pair<CVX_VornObject*, Bounds>> ink;
    const double on_each_side = 0.5; // of a line's width: one along the edge of a page lies within that
    for (const ObjectPtr& child : covered.Children())
        CollectInk(*child, {}, ink, on_each_side);
    for (const FilteredObject& filter : filtered) { // a shadow reaches beyond its shape
        CVX_Matrix3x3 outer;
        for (const CVX_VornObject* object = filter.object; object && object != &covered; object = object->GetParent())
            outer.Concat(object->GetMatrix());
        ink.emplace_back(filter.object, MapBounds(outer, filter.region));
    }
    const double rounded = 1e-3 * std::max(box.Width(), box.Height());
    const Bounds around = {box.left - rounded, box.top - rounded, box.right + rounded, box.bottom + rounded};
    return points.size() == 5 && std::ranges::all_of(points, is_corner) &&
           std::ranges::adjacent_find(points, crosses) == points.end() &&
           std::ranges::all_of(ink, [&around](const auto& part) { return around.Contains(part.second); });
}

// What a viewport of that size shows, in the coordinates of its content
std::optional<Bounds> GetView(const std::optional<CVX_SvgViewBox>& seen, Point size)
{
    const std::optional<CVX_Matrix3x3> back =
        InverseOf(seen && seen->width > 0 && seen->height > 0 ? FitInto(*seen, size) : CVX_Matrix3x3());
    return back ? std::optional(MapBounds(*back, {0, 0, size.x, size.y})) : std::nullopt;
}

// Strokes may reach a little beyond, as those of many icons do.
void ClipToView(CVX_VornObject& group, const Bounds& view)
{
    const double reach = std::max(view.Width(), view.Height()) / 100;
    if (Bounds{view.left - reach, view.top - reach, view.right + reach, view.bottom + reach}.Contains(
            GetOwnBounds(group)))
        return;
    group.AddChild(MakeWhiteArea(LookPart::MaskArea, view, 1));
    group.SetClipMode(ClipMode::Path);
}

CVX_Matrix3x3 TransformAbout(Point origin, const CVX_Matrix3x3& matrix)
{
    return CVX_Matrix3x3::Product(CVX_Matrix3x3::Product(Translation(-origin), matrix), Translation(origin));
}

// ".12.6": dash and gap in points
CVX_VornLineStyle ParsePerforation(std::string_view fields)
{
    CVX_VornLineStyle style;
    for (const int i : {0, 1}) {
        double points = 0;
        size_t end = 1;
        for (; fields.starts_with('.') && end < fields.size() && fields[end] >= '0' && fields[end] <= '9'; ++end)
            points = std::min(points * 10 + (fields[end] - '0'), 1e9);
        if (points == 0)
            return {.lengths = {4, 4}};
        style.lengths[i] = std::floor(points * 96 / 72 + 0.5);
        fields.remove_prefix(end);
    }
    return style;
}

// An id may end in what is to be done with the shape. Returns the shape's name.
std::string_view ApplySuffix(CVX_VornObject& shape, std::string_view id)
{
    static constexpr std::pair<std::string_view, CutDrawType> types[] = {
        {".DRAW", CutDrawType::Draw}, {".P2CP", CutDrawType::PrintCutPrint}, {".P2CC", CutDrawType::PrintCutCut}};
    size_t at = 0;
    const auto holds = [&](std::string_view suffix) { return (at = id.find(suffix)) != std::string_view::npos; };
    if (holds(".SCORE")) {
        SetDashStyle(shape, {.lengths = {4, 4}});
        return id.substr(0, at);
    }
    for (const auto& [suffix, type] : types) {
        if (holds(suffix)) {
            shape.SetCutDrawType(type);
            return id.substr(0, at);
        }
    }
    if (constexpr std::string_view perforation = ".PERF"; holds(perforation)) {
        SetDashStyle(shape, ParsePerforation(id.substr(at + perforation.size())));
        return id.substr(0, at);
    }
    if (holds(".REGMARKS"))
        shape.tag = SvgObjectBuilder::RegMarksTag;
    return id;
}

// Whether it has two nodes; the one that closes it doesn't count.
bool LeadsSomewhere(const std::unique_ptr<CVX_VornSubpath>& subpath)
{
    int missing = subpath->closed ? 3 : 2;
    return std::ranges::any_of(subpath->Points(),
                               [&](const CVX_VornPathPoint* point) { return !point->IsControl() && --missing == 0; });
}

// Drawings have frames around them that are there for other programs only. A machine would cut them.
bool IsPainted(const CVX_VornObject& shape)
{
    return (shape.HasStroke() && ValueOf(shape, &CVX_VornObject::GetStrokeOpacity) > 0) || ShowsFill(shape);
}

// With the directions in which the line comes and goes on; none at the ends
struct LineNode {
    Point at, to = {}, from = {};
};

std::vector<LineNode> ListNodes(const CVX_VornSubpath& contour)
{
    const auto direction = [](Point node, std::initializer_list<Point> next) {
        const auto* other = std::ranges::find_if(next, [&](Point point) { return point != node; });
        return other == next.end() ? Point() : Normalized(*other - node);
    };
    std::vector<LineNode> nodes;
    for (const PathSegment& segment : contour.Segments()) {
        const Point from = segment.start->Position(), to = segment.end->Position();
        const CVX_BezierSegment curve = segment.IsCurve() ? segment.Bezier() : CVX_BezierSegment{from, from, to, to};
        if (nodes.empty())
            nodes.push_back({from});
        nodes.back().from = direction(curve.start, {curve.control1, curve.control2, curve.end});
        nodes.push_back({to, -direction(curve.end, {curve.control2, curve.control1, curve.start})});
    }
    return nodes;
}

} // namespace

bool IsOf(CVX_SvgReference reference, CVX_SvgElementType type)
{
    return reference && *reference && (*reference)->type == type;
}

Bounds GetOwnBounds(const CVX_VornObject& object)
{
    std::optional<Bounds> box;
    const auto include = [&](const Bounds& part) { box ? box->Include(part) : void(box = part); };
    for (const auto& subpath : object.Path().Subpaths())
        include(subpath->GetBounds());
    for (const ObjectPtr& child : object.Children()) {
        const bool is_image = child->GetType() == CVX_VornObjectType::Image;
        include(is_image ? child->GetBounds() : MapBounds(child->GetMatrix(), GetOwnBounds(*child)));
    }
    return box.value_or(Bounds());
}

Bounds GetStoredBounds(const CVX_VornObject& object)
{
    return MapBounds(object.GetMatrix(), GetOwnBounds(object));
}

CVX_Matrix3x3 ToBox(const Bounds& box)
{
    return {box.Width(), 0, 0, 0, box.Height(), 0, box.left, box.top, 1};
}

SvgObjectBuilder::SvgObjectBuilder(double units_per_inch) : units_per_inch_(units_per_inch) {}

CVX_Matrix3x3 SvgObjectBuilder::GetPlacement() const
{
    CVX_Matrix3x3 placement = root_matrix_;
    placement.Scale(InternalUnitsFactor / units_per_inch_, InternalUnitsFactor / units_per_inch_);
    return placement;
}

// The tree

CVX_VornObject& SvgObjectBuilder::Begin(ObjectPtr object, const std::wstring& name)
{
    object->name = name;
    object->look_part = FindLookPart(name);
    StyleLevel inherited = frames_.empty() ? StyleLevel() : frames_.back().style;
    inherited.opacity = 1;
    return *frames_.emplace_back(std::move(object), inherited, filtered_.size()).object;
}

SvgObjectBuilder::Frame SvgObjectBuilder::End()
{
    Frame frame = std::move(frames_.back());
    frames_.pop_back();
    if (frame.origin) {
        const Bounds box = GetStoredBounds(*frame.object);
        const Point at = {box.left + frame.origin->x * box.Width(), box.top + frame.origin->y * box.Height()};
        frame.matrix = TransformAbout(at, frame.matrix);
    }
    if (!IsIdentityMatrix(frame.matrix))
        frame.object->SetMatrix(frame.matrix, StoreMatrix | SkipPath);
    return frame;
}

// Pictures lie in an element of their own.
CVX_VornObject& SvgObjectBuilder::GetGroup() const
{
    return *std::find_if(frames_.rbegin(), frames_.rend(), [](const Frame& frame) {
                return frame.object->IsContainer();
            })->object;
}

void SvgObjectBuilder::OnBeginGroup(std::string_view id)
{
    ObjectPtr group = frames_.empty() ? ObjectPtr(std::make_unique<CVX_VornObjectGroupFolder>())
                                      : std::make_unique<CVX_VornObjectGroup>();
    Begin(std::move(group), FromUtf8(id));
}

void SvgObjectBuilder::OnEndGroup()
{
    Frame frame = End();
    if (frame.object->Children().empty())
        return;
    if (std::ranges::none_of(frame.object->Children(), &CVX_VornObject::IsVisible)) {
        const bool is_for_machines = frames_.empty() && hides_unpainted_; // nothing but lines without a look
        frame.object->SetVisible(is_for_machines);
    } else if (frames_.empty() && hides_lines_) {
        left_out |= LeftOut::Looks;
    }
    if (frame.view)
        ClipToView(*frame.object, *frame.view);
    if (frame.style.opacity <= 0)
        frame.object->SetVisible(false);
    if (frame.style.opacity < 1 && frame.style.role != Role::Clip)
        FadeGroup(*frame.object, frame.style.opacity);
    KeepFilter(frame);
    if (!frames_.empty()) {
        GetGroup().AddChild(std::move(frame.object));
    } else if (frame.object->GetType() == CVX_VornObjectType::Folder) {
        root_ = std::move(frame.object);
        root_matrix_ = frame.matrix;
    } else { // the outermost element is clipped
        root_ = std::make_unique<CVX_VornObjectGroupFolder>();
        root_->name = L"<svg>";
        root_->AddChild(std::move(frame.object));
    }
}

void SvgObjectBuilder::OnBeginElement(std::string_view id)
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    const std::string_view name = ApplySuffix(*shape, id);
    Begin(std::move(shape), FromUtf8(name));
}

void SvgObjectBuilder::OnEndElement()
{
    EndContour();
    CVX_VornObject& shape = *frames_.back().object;
    const StyleLevel& style = frames_.back().style;
    SetStroke(shape, style);
    DrawDots(shape);
    if (std::ranges::none_of(shape.Path().Subpaths(), LeadsSomewhere)) {
        frames_.pop_back();
        return;
    }
    shape.SetVisible(style.is_visible);
    SetFill(shape, style);
    if (style.role == Role::Drawn && shape.HasStroke() && !ShowsFill(shape))
        shape.SetFillType(FillType::None); // nobody would see it, but things are cut by the color of their fill
    if (style.role == Role::Drawn && style.is_visible && !keeps_unpainted_ && !IsPainted(shape)) {
        const Bounds box = GetOwnBounds(shape);
        const bool is_page = AreNear({box.Width(), box.Height()}, style.viewport, 1e-3); // icons have that around them
        hides_lines_ |= !shape.HasFill() && !shape.HasStroke() && !is_page;
        hides_unpainted_ = true;
        shape.SetVisible(false);
    }
    if (style.role == Role::Drawn && shape.HasFill() && !shape.HasStroke())
        CloseArea(shape);
    SetDashes(shape, style);
    shape.SetFillRule(style.role == Role::Clip ? style.clip_rule : style.fill_rule);
    shape.SetBlendMode(style.blend_mode);
    ObjectPtr gradient_line = MakeGradientLine(shape, style);
    ObjectPtr edge = gradient_line ? nullptr : PutStrokeBelow(shape, style);
    Frame frame = End();
    KeepFilter(frame);
    if (CVX_VornGradient* gradient = frame.object->EditGradient())
        gradient->Transform(frame.matrix, StoreMatrix);
    if (gradient_line) {
        gradient_line->SetMatrix(frame.matrix, StoreMatrix | SkipPath);
        frame.object = GroupTogether(std::move(frame.object), std::move(gradient_line));
    }
    if (edge) {
        edge->SetMatrix(frame.matrix, StoreMatrix | SkipPath);
        frame.object = GroupTogether(std::move(edge), std::move(frame.object));
    }
    GetGroup().AddChild(std::move(frame.object));
}

void SvgObjectBuilder::OnBeginCoveredGroup(std::string_view id, ClipMode mode)
{
    const wchar_t* suffix = mode == ClipMode::Path ? L"<clipped>" : L"<masked>";
    Begin(std::make_unique<CVX_VornObjectGroup>(), FromUtf8(id) + suffix).SetClipMode(mode);
}

void SvgObjectBuilder::OnBeginCover(const CVX_SvgElement& cover)
{
    const bool clips = cover.type == CVX_SvgElementType::ClipPath;
    const Bounds covered = GetStoredBounds(*frames_.back().object);
    Begin(std::make_unique<CVX_VornObjectGroup>(), clips ? L"<ClipPath>" : L"<Mask>");
    Begin(std::make_unique<CVX_VornObjectGroup>(), FromUtf8(cover.id) + (clips ? L" <clipping>" : L" <mask>"));
    Frame& frame = frames_.back();
    frame.style = {.viewport = frame.style.viewport};
    frame.style.role = clips ? Role::Clip : cover.style.is_alpha_mask ? Role::AlphaMask : Role::Drawn;
    const auto& data = std::get<CoverData>(cover.data);
    if (data.fits_box)
        frame.matrix = ToBox(covered);
    if (clips) {
        frame.matrix.Concat(cover.transform);
        return;
    }
    const auto place = [&](CVX_SvgLength x, CVX_SvgLength y) { // shares may be written as numbers too
        return data.area_fits_box ? ToBox(covered).Map({Resolve(x, 1), Resolve(y, 1)}) : Resolve(x, y);
    };
    const Point corner = place(data.area.x, data.area.y);
    const Point size =
        place(data.area.width, data.area.height) - (data.area_fits_box ? Point{covered.left, covered.top} : Point());
    frames_[frames_.size() - 2].mask_area = Bounds::Of(corner, corner + size);
}

void SvgObjectBuilder::OnEndCover()
{
    ObjectPtr content = End().object;
    Frame outer = End();
    ObjectPtr container = std::move(outer.object);
    std::vector<std::pair<CVX_VornObject*, Bounds>> ink;
    CollectInk(*content, {}, ink);
    container->AddChild(std::move(content));
    const auto is_inside = [&outer](const auto& part) { return outer.mask_area->Contains(part.second); };
    if (outer.mask_area && !std::ranges::all_of(ink, is_inside)) {
        Bounds reach = ink.front().second;
        for (const auto& [part, box] : ink)
            reach.Include(box);
        Bounds area = *outer.mask_area;
        if (area.Overlaps(reach) && filtered_.size() == outer.first_filter) // no larger than needed: its size counts
            area = {std::max(area.left, reach.left), std::max(area.top, reach.top), std::min(area.right, reach.right),
                    std::min(area.bottom, reach.bottom)};
        container->AddChild(MakeWhiteArea(LookPart::MaskArea, area, 1));
        container->SetClipMode(ClipMode::Path);
    }
    CVX_VornObject& covered = *frames_.back().object;
    const auto filtered = std::span(filtered_).first(outer.first_filter).subspan(frames_.back().first_filter);
    if (covered.Children().empty() ||
        HidesNothing(*container, covered, frames_.back().style.role == Role::Clip, filtered)) {
        filtered_.resize(outer.first_filter); // those of the cover go with it
        covered.SetClipMode(ClipMode::None);
        covered.name = covered.name.ToStdString().substr(0, covered.name.ToStdString().rfind(L'<'));
    } else {
        covered.AddChild(std::move(container));
    }
}

// The tile becomes a picture, so fine that a print shows no pixels.
bool SvgObjectBuilder::OnBeginTile(const CVX_SvgElement& element, const CVX_SvgPatternDef& pattern)
{
    constexpr double finest = 300 / InternalUnitsFactor, longest_side = 1000, most_pixels = 100e6;
    Frame& frame = frames_.back();
    const Bounds box = GetOwnBounds(*frame.object);
    const Point viewport = frame.style.viewport;
    const auto place = [&](size_t index, double start, double size, double whole) {
        const CVX_SvgLength length = pattern.place[index].value_or(CVX_SvgLength());
        return pattern.fits_box.value_or(true) ? start + Resolve(length, 1) * size : Resolve(length, whole);
    };
    const Point corner = {place(0, box.left, box.Width(), viewport.x), place(1, box.top, box.Height(), viewport.y)};
    const Point size = {place(2, 0, box.Width(), viewport.x), place(3, 0, box.Height(), viewport.y)};
    Tile tile = {.element = &element,
                 .place = Bounds::Of(corner, corner + size),
                 .transform = pattern.transform.value_or(CVX_Matrix3x3())};
    const double scale =
        GetMeanScale(tile.transform) * GetScaleOnPage() * InternalUnitsFactor / units_per_inch_ * finest;
    if (open_tile_ || !(size.x > 0 && size.y > 0 && scale > 0 && std::isfinite(size.x * size.y * scale)))
        return false;

    const auto count = [&](double length) { return std::clamp(std::ceil(length * scale), 1.0, longest_side); };
    const Point pixels = {count(size.x), count(size.y)};
    if (pattern.view_box && pattern.view_box->width > 0 && pattern.view_box->height > 0)
        tile.to_pixels = FitInto(*pattern.view_box, size);
    else if (pattern.content_fits_box.value_or(false))
        tile.to_pixels.Scale(box.Width(), box.Height());
    tile.to_pixels.Scale(pixels.x / size.x, pixels.y / size.y);
    const auto known = std::ranges::find_if(tiles_, [&](const Tile& other) {
        return other.element == tile.element && other.place == tile.place && other.to_pixels == tile.to_pixels;
    });
    constexpr double share_of_copy = 0.05, work_of_file = 50'000; // each shape stores the picture, each tile a file
    const double area = pixels.x * pixels.y;
    pixels_of_tiles_ += known == tiles_.end() ? area + work_of_file : area * share_of_copy;
    if (pixels_of_tiles_ > most_pixels)
        return false;
    if (known != tiles_.end()) {
        frame.pattern = known->is_drawn ? &known->fill : nullptr;
        return false;
    }
    tile.fill.width = pixels.x;
    tile.fill.height = pixels.y;
    open_tile_ = &tiles_.emplace_back(std::move(tile));
    Begin(std::make_unique<CVX_VornObjectGroup>(), L"");
    frames_.back().style = {.viewport = viewport};
    return true;
}

void SvgObjectBuilder::OnEndTile()
{
    Tile& tile = *std::exchange(open_tile_, nullptr);
    CVX_VornPatternFill& fill = tile.fill;
    const Frame frame = End();
    const ObjectPtr& content = frame.object;
    content->TransformGeometry(tile.to_pixels, StoreMatrix);
    FitLooks(*content);
    ApplyFilters(*content, frame.first_filter);
    CVX_GraphicsContext context;
    if (!context.Create(static_cast<int>(fill.width), static_cast<int>(fill.height), SurfaceKind::Picture))
        return;
    context.Clear();
    content->Draw(context, DrawStrokes | DrawFills | DrawFullPictures);
    const std::unique_ptr<CVX_Image> picture = context.CreateImage();
    if (!picture || !fill.SetFromPicture(*picture))
        return;
    tile.is_drawn = true;
    fill.origin_x = tile.place.left / InternalUnitsFactor;
    fill.origin_y = tile.place.top / InternalUnitsFactor;
    fill.tile_width = tile.place.Width() / InternalUnitsFactor;
    fill.tile_height = tile.place.Height() / InternalUnitsFactor;
    fill.Transform(tile.transform);
    frames_.back().pattern = &fill;
}

std::vector<MarkerPlace> SvgObjectBuilder::ListMarkers()
{
    constexpr size_t most = 10'000;
    const StyleLevel& style = frames_.back().style;
    const auto find = [](CVX_SvgReference reference) {
        return IsOf(reference, CVX_SvgElementType::Marker) ? *reference : nullptr;
    };
    const CVX_SvgElement *start = find(style.marker_start), *middle = find(style.marker_mid),
                         *end = find(style.marker_end);
    std::vector<MarkerPlace> places;
    if (!(start || middle || end) || style.role == Role::Clip || !style.is_visible)
        return places;
    GetPath().EndSubpath();
    const double width = Resolve(style.stroke_width, Length(style.viewport) / std::numbers::sqrt2);
    const auto get_paint = [&](CVX_SvgPaint paint) {
        if (paint.color && paint.color->is_current_color)
            paint.color = style.color;
        return paint;
    };
    const CVX_SvgPaint fill = get_paint(style.fill), stroke = get_paint(style.stroke);
    const auto& contours = GetPath().Subpaths();
    for (const auto& contour : contours) {
        const std::vector<LineNode> nodes = ListNodes(*contour);
        for (size_t i = 0; i < nodes.size(); ++i) {
            const bool is_first = i == 0 && &contour == &contours.front();
            const bool is_last = i + 1 == nodes.size() && &contour == &contours.back();
            const CVX_SvgElement* marker = is_first ? start : is_last ? end : middle;
            const auto& [at, to, from] = nodes[i];
            const Point way = to + from == Point() ? to : to + from;
            if (marker && places.size() < most)
                places.push_back(
                    {marker, at, std::atan2(way.y, way.x) * 180 / std::numbers::pi, width, is_first, fill, stroke});
            else if (marker)
                left_out |= LeftOut::Markers;
        }
    }
    return places;
}

void SvgObjectBuilder::OnBeginMarker(const MarkerPlace& place, const CVX_Matrix3x3& matrix)
{
    Begin(std::make_unique<CVX_VornObjectGroup>(), L"<marker>");
    frames_.back().style = {.marked_fill = place.fill,
                            .marked_stroke = place.stroke,
                            .role = frames_.back().style.role,
                            .viewport = frames_.back().style.viewport};
    frames_.back().matrix = matrix;
    const auto& marker = std::get<CVX_SvgMarkerDef>(place.marker->data);
    if (!place.marker->style.shows_overflow)
        frames_.back().view = GetView(marker.view_box, {marker.width.value, marker.height.value});
}

// Coordinates and style

void SvgObjectBuilder::OnTransform(const CVX_Matrix3x3& matrix, const std::optional<CVX_SvgOrigin>& origin)
{
    Frame& frame = frames_.back();
    frame.matrix = matrix;
    if (origin && origin->fits_box)
        frame.origin = Point{Resolve(origin->x, 1), Resolve(origin->y, 1)};
    else if (origin)
        frame.matrix = TransformAbout(Resolve(origin->x, origin->y), matrix);
}

void SvgObjectBuilder::OnApplyViewport(const ViewportData& viewport)
{
    keeps_unpainted_ |= viewport.is_exported;
    Frame& frame = frames_.back();
    const std::optional<CVX_SvgViewBox>& seen = viewport.view_box;
    const bool shows_box = seen && seen->width > 0 && seen->height > 0;
    CVX_SvgLength width = viewport.box.width, height = viewport.box.height;
    const bool is_root = std::ranges::none_of(
        frames_, [&](const Frame& other) { return &other != &frame && other.object->GetClipMode() == ClipMode::None; });
    if (is_root) {
        // A drawing with a size on paper keeps it, if it says what fills that. One side is enough, and tells the unit
        // of the other.
        if (width.unit == Unit::Mm && height.unit == Unit::Px)
            height.unit = Unit::Mm;
        if (shows_box && (GetPerInch(width.unit) || GetPerInch(height.unit)))
            units_per_inch_ = 96;
        if (shows_box) {
            frame.style.viewport = {seen->width, seen->height};
            if (width.unit == Unit::Percent && height.unit != Unit::Percent)
                width = {Resolve(height, 0) * seen->width / seen->height};
            else if (height.unit == Unit::Percent && width.unit != Unit::Percent)
                height = {Resolve(width, 0) * seen->height / seen->width};
        }
    }
    const Point size = Resolve(width, height), corner = Resolve(viewport.box.x, viewport.box.y);
    if (is_root && width.unit == Unit::Percent && height.unit == Unit::Percent)
        page = size / units_per_inch_;
    CVX_Matrix3x3 matrix;
    if (!(size.x > 0 && size.y > 0))
        return;
    frame.style.viewport = size;
    if (shows_box) {
        matrix = FitInto(*seen, size);
        frame.style.viewport = {seen->width, seen->height};
    }
    if (!is_root) {
        frame.view = GetView(seen, size);
        matrix.Translate(corner.x, corner.y);
    }
    matrix.Concat(frame.matrix);
    frame.matrix = matrix;
}

void SvgObjectBuilder::OnSetStyle(const CVX_SvgElementStyle& style)
{
    OnInheritStyle(style);
    StyleLevel& level = frames_.back().style;
    level.opacity *= std::clamp(style.opacity, 0.0, 1.0);
    level.blend_mode = style.blend_mode.value_or(level.blend_mode);
    level.keeps_stroke_width = style.keeps_stroke_width;
    if (style.shows_overflow)
        frames_.back().view.reset();
    if (IsOf(style.filter, CVX_SvgElementType::Filter) && level.role != Role::Clip)
        frames_.back().filter = style.filter;
}

void SvgObjectBuilder::OnInheritStyle(const CVX_SvgElementStyle& style)
{
    StyleLevel& level = frames_.back().style;
    const auto take = [](auto& held, const auto& set) { held = set.value_or(held); };
    if (style.color && !style.color->is_current_color)
        level.color = *style.color;
    const auto take_paint = [&level](CVX_SvgPaint& held, const std::optional<CVX_SvgPaint>& set) {
        if (set)
            held = set->source == CVX_SvgPaint::Source::MarkedFill     ? level.marked_fill
                   : set->source == CVX_SvgPaint::Source::MarkedStroke ? level.marked_stroke
                                                                       : *set;
    };
    take_paint(level.fill, style.fill);
    take_paint(level.stroke, style.stroke);
    take(level.fill_opacity, style.fill_opacity);
    take(level.stroke_opacity, style.stroke_opacity);
    take(level.stroke_width, style.stroke_width);
    take(level.miter_limit, style.miter_limit);
    take(level.cap, style.line_cap);
    take(level.join, style.line_join);
    take(level.has_stroke_below, style.has_stroke_below);
    take(level.fill_rule, style.fill_rule);
    take(level.clip_rule, style.clip_rule);
    take(level.marker_start, style.marker_start);
    take(level.marker_mid, style.marker_mid);
    take(level.marker_end, style.marker_end);
    take(level.is_visible, style.is_visible);
    if (style.font_family)
        level.font_family = &*style.font_family;
    if (style.font_size)
        level.font_size = Resolve(*style.font_size, level.font_size, level.font_size) *
                          (GetPerInch(style.font_size->unit) ? 96 / units_per_inch_ : 1); // as browsers take a point
    take(level.letter_spacing, style.letter_spacing);
    take(level.is_bold, style.is_bold);
    take(level.is_italic, style.is_italic);
    take(level.text_anchor, style.text_anchor);
    if (style.dashes)
        level.dashes = &*style.dashes;
}

// Lengths in cm, mm, inches and points have their size. Others count as they stand.
double SvgObjectBuilder::Resolve(CVX_SvgLength length, double whole, double letter_size) const
{
    if (const std::optional<double> per_inch = GetPerInch(length.unit))
        return length.value / *per_inch * units_per_inch_;
    switch (length.unit) {
    case Unit::Percent: return length.value / 100 * whole;
    case Unit::Em: return length.value * letter_size;
    case Unit::Ex: return length.value * letter_size / 2;
    default: return length.value;
    }
}

// Of the innermost object; the drawing's own view counts too
double SvgObjectBuilder::GetScaleOnPage() const
{
    double scale = 1;
    for (const Frame& frame : frames_)
        scale *= GetMeanScale(frame.matrix);
    return scale > 0 ? scale : 1;
}

Point SvgObjectBuilder::Resolve(CVX_SvgLength x, CVX_SvgLength y) const
{
    const Point whole = frames_.back().style.viewport;
    return {Resolve(x, whole.x), Resolve(y, whole.y)};
}
