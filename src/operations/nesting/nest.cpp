#include "operations/nesting/nest.h"

#include "document/effects/growth.h"
#include "document/objects/object_tree.h"
#include "document/text/text.h"
#include "geometry/hull.h"
#include "geometry/plane.h"
#include "geometry/units.h"
#include "operations/grouping.h"
#include "operations/hull.h"
#include "operations/nesting/no_fit_polygons.h"
#include "operations/nesting/placement.h"
#include "operations/results.h"
#include "operations/seen_paths.h"
#include "operations/tracing/picture_outlines.h"
#include "platform/system/cancel.h"
#include "platform/system/parallel.h"

#include <numeric>

using Polygon = ClipperLib::Path;

namespace {

constexpr double K = InternalUnitsFactor;

// A polygon of few corners, and how far what it stands for reaches beyond it. Wherever they lie, equal parts have equal
// ones: they count from the corner of the part.
struct Outline {
    Polygon polygon;
    double excess = 0;
    Point origin{};
};

ShapePtr CopyContours(CVX_VornObject& object)
{
    auto copy = std::make_unique<CVX_VornObjectShape>();
    std::vector<ObjectPtr> made;
    const auto append = [&](const auto& self, CVX_VornObject& member) -> void {
        if (member.GetClipMode() != ClipMode::None) {
            for (const CVX_VornObject* path : GetSeenPaths(member, made))
                AppendShownContours(*path, copy->Path());
            return;
        }
        for (const ObjectPtr& child : member.Children())
            self(self, *child);
        if (const ObjectPtr outline = MakePictureOutline(member))
            self(self, *outline);
        else if (!member.GetGuidePath())
            AppendShownContours(member, copy->Path());
    };
    append(append, object);
    copy->SetFillType(FillType::None);
    copy->SetStrokeColor(CVX_VornColor::FromColorRef(0));
    return copy;
}

// How far the contours reach beyond the polygon. Nowhere on a line is that more than in its middle and half the line's
// length, so most lines need no closer look.
double MeasureExcess(const CVX_VornObject& shape, const Polygon& polygon)
{
    constexpr double shortest = 0.5, most_pieces = 4000;
    std::vector<Point> corners;
    std::ranges::transform(polygon, std::back_inserter(corners), FromPolygonPoint);
    double excess = 0;
    const auto measure = [&](Point point, double reach) { // negative within the polygon
        const bool is_inside = PointInPolygon(point, corners);
        double distance = INFINITY;
        for (size_t i = 0; i < corners.size() && (is_inside || distance + reach > excess); ++i)
            distance = std::min(distance, DistancePointToSegment(point, corners[i], corners[(i + 1) % corners.size()]));
        excess = std::max(excess, is_inside ? 0 : distance);
        return is_inside ? -distance : distance;
    };
    const auto measure_line = [&](const auto& self, Point from, Point to, double tolerance) -> void {
        const double half = Distance(from, to) / 2;
        const Point middle = (from + to) * 0.5;
        if (!(half > tolerance && measure(middle, half) + half > excess + tolerance) || IsCancelled())
            return;
        self(self, from, middle, tolerance);
        self(self, middle, to, tolerance);
    };
    for (const auto& contour : shape.Path().Subpaths()) {
        const std::unique_ptr<CVX_VornSubpath> flat = contour->FlattenToSubpath(1, 1, false);
        const CVX_VornPathPoint* last = nullptr;
        for (const CVX_VornPathPoint* point : flat ? flat->Points() : contour->Points()) {
            if (IsCancelled())
                return excess;
            measure(point->Position(), 0);
            if (const double length = last ? Distance(last->Position(), point->Position()) : 0; length > 2 * shortest)
                measure_line(measure_line, last->Position(), point->Position(),
                             std::max(shortest, length / most_pieces));
            last = point;
        }
    }
    return excess;
}

Outline MakeOutline(const CVX_VornObject& part, int32_t threshold)
{
    if (!HasContours(part))
        return {};
    const Point origin = {part.GetBounds().left, part.GetBounds().top};
    CVX_VornObjectShape shape;
    shape.Path().AppendCopy(&part.Path(), BakePositions);
    shape.Path().Translate(-origin);
    shape.UpdateBoundsFromPath();
    CVX_VornObjectUtilsHull hull;
    hull.AddObject(&shape);
    const int largest_gap =
        static_cast<int>(std::min(1e9, (shape.GetBounds().Width() + shape.GetBounds().Height()) / 1000));
    hull.Concavity = std::max(std::clamp(120 - threshold, 20, 90), largest_gap);
    std::vector<Point> corners;
    if (const ShapePtr around = threshold < 20 ? hull.ConvexHull() : hull.ConcaveHull())
        std::ranges::transform(around->Path().Subpaths().front()->Points(), std::back_inserter(corners),
                               &CVX_VornPathPoint::Position);

    Polygon polygon;
    std::ranges::transform(SimplifyPolyline(corners, 0.5), std::back_inserter(polygon), ToPolygonPoint);
    polygon = GetLargestPolygon(Simplify({polygon}, ClipperLib::pftNonZero));
    if (polygon.empty()) { // a straight line
        const Bounds box = shape.GetBounds();
        for (const Point corner : {Point{box.left, box.top},
                                   {box.right + 0.1, box.top},
                                   {box.right + 0.1, box.bottom + 0.1},
                                   {box.left, box.bottom + 0.1}})
            polygon.push_back(ToPolygonPoint(corner));
    }
    return {polygon, MeasureExcess(shape, polygon), origin};
}

Polygon WithSpacing(const Outline& outline, double spacing)
{
    const double distance = outline.excess + std::clamp(K * spacing / 2, 0.0, 1e5);
    if (distance == 0)
        return outline.polygon;
    ClipperLib::Paths grown = Grow({{outline.polygon}, {}}, distance * CLIP_SCALE, OffsetJoin::Miter, 10);
    ClipperLib::CleanPolygons(grown);
    return GetLargestPolygon(grown);
}

Polygon MakeBin(CVX_VornObject* shape, const CVX_NestSettings& settings)
{
    if (!shape) {
        const auto [right, bottom] =
            ToPolygonPoint({K * std::max(settings.AreaWidth, 0.0), K * std::max(settings.AreaHeight, 0.0)});
        constexpr int slack = 8; // what the rounding of parts adds up to, where they fill the area exactly
        return {{0, 0}, {right + slack, 0}, {right + slack, bottom + slack}, {0, bottom + slack}};
    }
    Polygon bin = GetLargestPolygon(Simplify(ObjectToPolygons(*shape, {}).closed, ClipperLib::pftNonZero));
    ClipperLib::CleanPolygon(bin, 0.05 * CLIP_SCALE);
    const Bounds box = GetPolygonBounds(bin);
    return MovePolygon(bin, {-ClipperLib::cInt(box.left), -ClipperLib::cInt(box.top)});
}

// The letters of such a text would become other objects when it is ungrouped.
bool StaysWhole(const CVX_VornObject& object)
{
    const auto* text = dynamic_cast<const CVX_VornObjectGroupText*>(&object);
    return GetTextOfGroupPath(object) ||
           (text && (text->GetLayoutKind() == TextLayout::Arched || text->GetLayoutKind() == TextLayout::OnPath));
}

bool IsBareShapeInFolder(const CVX_VornObject& object)
{
    FillType fill = FillType::None;
    return !object.IsContainer() && object.GetLayerDepth() > 0 && object.GetFillType(fill) == Agreement::Same &&
           fill == FillType::None;
}

// Whether the shape lies in one of the contours
bool Enclose(const ClipperLib::Paths& contours, CVX_VornObject& shape)
{
    const auto polygons = ObjectToPolygons(shape, {});
    return std::ranges::any_of(contours, [&](const Polygon& edge) {
        const auto lies_inside = [&](const Polygon& polygon) {
            return std::ranges::all_of(polygon,
                                       [&](auto point) { return ClipperLib::PointInPolygon(point, edge) == 1; });
        };
        return std::ranges::all_of(polygons.closed, lies_inside) && std::ranges::all_of(polygons.open, lies_inside);
    });
}

// What lies within the outer contours of a shape, its holes too
ClipperLib::Paths FillOutline(CVX_VornObject& shape)
{
    ClipperLib::Paths polygons = ObjectToPolygons(shape, {}).closed;
    for (Polygon& polygon : polygons) {
        if (!ClipperLib::Orientation(polygon))
            ClipperLib::ReversePath(polygon);
    }
    return Simplify(polygons, ClipperLib::pftNonZero);
}

bool CoversMostOf(const ClipperLib::Paths& area, const ClipperLib::Paths& polygons)
{
    constexpr double most = 0.95; // a traced line may run through the rim
    const auto measure = [](const ClipperLib::Paths& paths) {
        return std::abs(std::transform_reduce(paths.begin(), paths.end(), 0.0, std::plus(), ClipperLib::Area));
    };
    const ClipperLib::Paths seen = Simplify(polygons, ClipperLib::pftNonZero);
    return measure(ClipPolygons(ClipperLib::ctIntersection, {seen, {}}, area).closed) >= most * measure(seen);
}

size_t CountOuterContours(const CVX_VornPathList& path)
{
    path.ClassifyNesting();
    return std::ranges::count_if(path.Subpaths(),
                                 [](const auto& contour) { return contour->nestingRole != NestingRole::Inner; });
}

// A shape for each outer contour, with the holes in it
std::vector<ObjectPtr> SplitIntoIslands(const CVX_VornObject& object)
{
    const ShapePtr whole = MakePlainShape(object);
    const CVX_VornPathList& path = whole->Path();
    path.ClassifyNesting();
    std::vector<const CVX_VornSubpath*> edges;
    std::vector<ObjectPtr> islands;
    const auto append = [&](size_t contour, CVX_VornObject& island) {
        island.Path().AppendCopyAt(&path, contour, BakePositions);
        island.UpdateBoundsFromPath();
    };
    for (const bool inner : {false, true}) {
        for (size_t i = 0; i < path.Subpaths().size(); ++i) {
            CVX_VornSubpath& contour = *path.Subpaths()[i];
            if ((contour.nestingRole == NestingRole::Inner) != inner)
                continue;
            if (!inner) {
                edges.push_back(&contour);
                islands.push_back(std::make_unique<CVX_VornObjectShape>());
                PassOnProperties(object, *islands.back(), CopyLookAndName | CopyCutPreset);
                append(i, *islands.back());
                continue;
            }
            const auto edge = std::ranges::find_if(
                edges, [&](const CVX_VornSubpath* outer) { return outer->ContainsSubpath(contour); });
            if (edge != edges.end())
                append(i, *islands[edge - edges.begin()]);
        }
    }
    return islands;
}

void Move(CVX_VornObject& object, const CVX_Matrix3x3& matrix)
{
    if (!IsIdentityMatrix(object.GetAncestorMatrix()))
        object.CommitTopLevel(0);
    object.TransformGeometry(matrix, StoreMatrix);
    object.RebuildEffects();
}

} // namespace

struct CVX_VornObjectUtilsNest::Part {
    CVX_VornObject* source;
    CVX_VornObject* leaf; // that it lies in, or itself
    ShapePtr copy;
    Outline outline;
    bool unplaced = false;
    bool is_cut = source->CanBeCut();
    ObjectLinks companions{};        // objects of their own, which move with it
    ObjectPtr piece{};               // the source, while it isn't in the design
    CVX_VornObject* whole = nullptr; // which the piece is to stand for, with others
    ClipperLib::Paths area{};        // within its outer contours, once that was asked for
};

CVX_VornObjectUtilsNest::CVX_VornObjectUtilsNest() = default;
CVX_VornObjectUtilsNest::~CVX_VornObjectUtilsNest() = default;

void CVX_VornObjectUtilsNest::Reset()
{
    CVX_VornObjectUtilsBase::Reset();
    parts_.clear();
}

void CVX_VornObjectUtilsNest::CollectParts(CVX_VornObject& object, CVX_VornObject& leaf,
                                           const CVX_NestSettings& settings)
{
    if (!object.IsVisible() || object.IsLocked())
        return;
    if (settings.Ungroup && object.IsContainer() && !StaysWhole(object)) {
        for (const ObjectPtr& child : object.Children())
            CollectParts(*child, leaf, settings);
        return;
    }
    ShapePtr copy = CopyContours(object);
    const bool may_be_blank = object.IsContainer() || object.GetType() == CVX_VornObjectType::Glyph;
    if (HasContours(*copy) || !may_be_blank)
        parts_.push_back({&object, &leaf, std::move(copy), {}});
}

void CVX_VornObjectUtilsNest::AddHole(Part& part, CVX_VornObject& hole)
{
    AppendShownContours(hole, part.copy->Path());
    part.companions.push_back(&hole);
}

// Both are packed as one.
void CVX_VornObjectUtilsNest::Join(Part& part, Part& other)
{
    part.copy->Path().AppendCopy(&other.copy->Path(), BakePositions);
    part.copy->UpdateBoundsFromPath();
    part.area.clear();
    part.companions.push_back(other.source);
    part.companions.insert(part.companions.end(), other.companions.begin(), other.companions.end());
    other.copy = nullptr;
}

// Technical drawings come as a folder of bare contours, in which a hole is a shape like the part around it.
void CVX_VornObjectUtilsNest::KeepHolesInParts()
{
    std::vector<Part*> bare;
    for (Part& part : parts_) {
        if (IsBareShapeInFolder(*part.source))
            bare.push_back(&part);
    }
    std::ranges::stable_sort(bare, std::greater(), [](const Part* part) { return part->copy->GetBounds().Width(); });
    for (auto outer = bare.begin(); outer != bare.end(); ++outer) {
        Part& part = **outer;
        if (!part.copy)
            continue;
        const Bounds box = part.copy->GetBounds();
        const ClipperLib::Paths edges = ObjectToPolygons(*part.copy, {}).closed;
        for (Part* inner : std::span(outer + 1, bare.end())) {
            if (inner->copy && inner->source->GetParent() == part.source->GetParent() &&
                box.Contains(inner->copy->GetBounds()) && Enclose(edges, *inner->copy)) {
                AddHole(part, *inner->source);
                inner->copy = nullptr;
            }
        }
    }
    std::erase_if(parts_, [](const Part& part) { return !part.copy; });
}

bool CVX_VornObjectUtilsNest::IsAround(Part& outer, const Part& inner)
{
    if (outer.area.empty())
        outer.area = FillOutline(*outer.copy);
    const auto polygons = ObjectToPolygons(*inner.copy, {});
    return polygons.closed.empty() ? Enclose(outer.area, *inner.copy) : CoversMostOf(outer.area, polygons.closed);
}

// What is printed may end inside the line, or bleed far beyond it.
bool CVX_VornObjectUtilsNest::BelongTogether(Part& line, Part& picture)
{
    return line.is_cut && line.copy->GetBounds().Overlaps(picture.copy->GetBounds()) &&
           (IsAround(line, picture) || IsAround(picture, line));
}

// The line around a selected picture counts as selected too, and so does all else that lies in it; or the other way
// round.
void CVX_VornObjectUtilsNest::KeepSelectedParts()
{
    std::vector<Part*> chosen, rest;
    for (Part& part : parts_) {
        const bool is_selected =
            part.source->IsSelected() || std::ranges::any_of(part.companions, &CVX_VornObject::IsSelected);
        (is_selected ? chosen : rest).push_back(&part);
    }
    for (size_t i = 0; i < chosen.size(); ++i) {
        const auto belongs_to_it = [&, part = chosen[i]](Part* other) {
            return part->is_cut != other->is_cut &&
                   (part->is_cut ? BelongTogether(*part, *other) : BelongTogether(*other, *part));
        };
        const auto found = std::ranges::stable_partition(rest, std::not_fn(belongs_to_it));
        chosen.insert(chosen.end(), found.begin(), found.end());
        rest.erase(found.begin(), found.end());
    }
    for (Part* part : rest)
        part->copy = nullptr;
    std::erase_if(parts_, [](const Part& part) { return !part.copy; });
}

// One line may have been drawn around several stickers. Where each has a contour of its own, each is packed by itself.
void CVX_VornObjectUtilsNest::SplitCommonOutlines()
{
    std::vector<Part*> pictures;
    for (Part& part : parts_) {
        if (!part.is_cut)
            pictures.push_back(&part);
    }
    std::vector<std::pair<size_t, std::vector<Part>>> splits;
    for (size_t i = 0; i < parts_.size() && pictures.size() > 1; ++i) {
        Part& part = parts_[i];
        if (part.source != part.leaf || part.source->IsContainer() || !part.is_cut)
            continue;
        const size_t edges = CountOuterContours(part.copy->Path());
        if (edges < 2 || edges > pictures.size())
            continue;
        std::vector<Part> pieces;
        for (ObjectPtr& island : SplitIntoIslands(*part.source)) {
            CVX_VornObject* source = island.get();
            pieces.push_back({source, source, CopyContours(*source), {}});
            pieces.back().piece = std::move(island);
            pieces.back().whole = part.source;
        }
        for (CVX_VornObject* hole : part.companions) {
            const ShapePtr contours = CopyContours(*hole);
            const auto piece = std::ranges::find_if(
                pieces, [&](const Part& each) { return Enclose(ObjectToPolygons(*each.copy, {}).closed, *contours); });
            if (piece != pieces.end())
                AddHole(*piece, *hole);
        }
        const auto holds_picture = [&](Part& piece) {
            return std::ranges::any_of(pictures, [&](Part* picture) { return BelongTogether(piece, *picture); });
        };
        const auto is_divided = [&](Part* picture) {
            const auto has_it = [&](Part& line) { return BelongTogether(line, *picture); };
            return has_it(part) && std::ranges::count_if(pieces, has_it) != 1;
        };
        if (std::ranges::all_of(pieces, holds_picture) && std::ranges::none_of(pictures, is_divided))
            splits.emplace_back(i, std::move(pieces));
    }
    for (auto& [index, pieces] : splits) {
        parts_[index].copy = nullptr;
        std::ranges::move(pieces, std::back_inserter(parts_));
    }
    std::erase_if(parts_, [](const Part& part) { return !part.copy; });
}

// A sticker is often what is printed and, beside it, the line that is cut around that, or several within it.
void CVX_VornObjectUtilsNest::KeepPicturesInOutlines()
{
    for (Part& picture : parts_) {
        if (picture.is_cut || IsCancelled())
            continue;
        Part* outline = nullptr;
        std::vector<Part*> lines;
        for (Part& part : parts_) {
            if (!part.copy || !part.is_cut || !part.copy->GetBounds().Overlaps(picture.copy->GetBounds()))
                continue;
            if (IsAround(picture, part))
                lines.push_back(&part);
            else if ((!outline || part.copy->GetBounds().Width() < outline->copy->GetBounds().Width()) &&
                     IsAround(part, picture))
                outline = &part;
        }
        if (outline)
            lines.insert(lines.begin(), outline);
        if (lines.empty())
            continue;
        const auto is_piece = [](const Part* line) { return line->piece != nullptr; };
        const auto piece = std::ranges::find_if(lines, is_piece);
        Part& sticker = piece != lines.end() ? **piece : *lines.front();
        for (Part* line : lines) {
            if (line != &sticker && !is_piece(line))
                Join(sticker, *line);
        }
        Join(sticker, picture);
    }
    std::erase_if(parts_, [](const Part& part) { return !part.copy; });
}

void CVX_VornObjectUtilsNest::Configure(const CVX_NestSettings& settings)
{
    parts_.clear();
    outline_threshold_.reset();
    for (CVX_VornObject* leaf : Leaves())
        CollectParts(*leaf, *leaf, settings);
    if (!settings.Ungroup)
        KeepHolesInParts();
    if (settings.SelectionOnly)
        KeepSelectedParts();
    SplitCommonOutlines();
    KeepPicturesInOutlines();
    bin_ = settings.BinObject ? CopyContours(*settings.BinObject) : nullptr;
}

// The matrix of a part's copy says where the part goes.
void CVX_VornObjectUtilsNest::NestObjects(const CVX_NestSettings& settings)
{
    const bool has_outlines = std::exchange(outline_threshold_, std::nullopt) == settings.FitThreshold;
    ClipperLib::Paths polygons(parts_.size());
    for (Part& part : parts_) {
        part.copy->SetMatrix({}, StoreMatrix);
        part.unplaced = false;
    }
    ForEachInParallel(parts_.size(), [&](size_t i) {
        if (!has_outlines && !IsCancelled())
            parts_[i].outline = MakeOutline(*parts_[i].copy, settings.FitThreshold);
        if (!IsCancelled())
            polygons[i] = WithSpacing(parts_[i].outline, settings.Spacing);
    });
    if (IsCancelled())
        return;
    outline_threshold_ = settings.FitThreshold;

    const auto placements = PlaceParts(MakeBin(bin_.get(), settings), polygons, settings.MaxRotations, settings.Start);
    if (IsCancelled())
        return;
    for (size_t i = 0; i < parts_.size(); ++i) {
        parts_[i].unplaced = !placements[i];
        if (const std::optional<CVX_NestPlacement>& place = placements[i]) {
            const CVX_Matrix3x3 turn = TurnAbout({}, -place->rotation, -place->rotation);
            const Point way = place->offset - turn.Map(parts_[i].outline.origin);
            parts_[i].copy->SetMatrix(CVX_Matrix3x3::Product(turn, Translation(way)), StoreMatrix);
        }
    }
}

ObjectLinks CVX_VornObjectUtilsNest::GetDisplayList() const
{
    ObjectLinks shown;
    for (const Part& part : parts_)
        shown.push_back(part.copy.get());
    return shown;
}

int CVX_VornObjectUtilsNest::CountUnplaced() const
{
    return static_cast<int>(std::ranges::count_if(parts_, &Part::unplaced));
}

void CVX_VornObjectUtilsNest::ApplyPlacements()
{
    ObjectLinks groups;
    for (const Part& part : parts_) {
        if (part.leaf != part.source && (groups.empty() || groups.back() != part.leaf))
            groups.push_back(part.leaf);
    }
    UngroupObjects(groups);

    ObjectLinks divided;
    for (Part& part : parts_) {
        if (!part.whole)
            continue;
        InsertBehind(std::move(part.piece), part.whole);
        if (!std::ranges::count(divided, part.whole))
            divided.push_back(part.whole);
    }
    for (CVX_VornObject* whole : divided)
        whole->DetachFromParent();

    for (const Part& part : parts_) {
        if (IsIdentityMatrix(part.copy->GetMatrix()))
            continue;
        CVX_VornObject* text = part.source->GetParent();
        const bool is_all_of_text = text && text->GetType() == CVX_VornObjectType::Text && text->Children().size() == 1;
        Move(is_all_of_text ? *text : *part.source, part.copy->GetMatrix());
        for (CVX_VornObject* companion : part.companions)
            Move(*companion, part.copy->GetMatrix());
    }
    Reset();
}
