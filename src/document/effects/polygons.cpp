#include "document/effects/polygons.h"

#include "document/effects/growth.h"
#include "document/effects/line_clipping.h"
#include "document/objects/object_tree.h"
#include "geometry/box_tree.h"
#include "geometry/plane.h"
#include "platform/system/cancel.h"
#include "platform/system/parallel.h"

#include <map>
#include <numeric>

using namespace ClipperLib;

namespace {

ClipperLib::Path SubpathToPolygon(const CVX_VornSubpath& subpath)
{
    std::vector<Point> points;
    subpath.FlattenByLength(points, GetFlatteningStep(subpath, 0.4), CLIP_SCALE);
    ClipperLib::Path polygon;
    for (const Point point : points) {
        if (!std::isfinite(point.x) || !std::isfinite(point.y))
            continue;
        const IntPoint corner = ToPolygonPoint(point / CLIP_SCALE);
        if (polygon.empty() || polygon.back() != corner)
            polygon.push_back(corner);
    }
    while (subpath.closed && !polygon.empty() && polygon.front() == polygon.back())
        polygon.pop_back();
    return polygon;
}

void AppendPolygonAsSubpath(const ClipperLib::Path& polygon, CVX_VornPathList& path, bool close)
{
    if (polygon.empty())
        return;
    std::vector<Point> nodes;
    nodes.reserve(polygon.size() + 1);
    for (const IntPoint corner : polygon)
        nodes.push_back(FromPolygonPoint(corner));
    if (close)
        nodes.push_back(nodes.front());
    auto subpath = std::make_unique<CVX_VornSubpath>();
    subpath->ReplacePoints(nodes);
    subpath->closed = close;
    path.AddSubpath(std::move(subpath));
}

Polygons ContoursToPolygons(const std::vector<const CVX_VornSubpath*>& contours)
{
    Polygons polygons;
    for (const CVX_VornSubpath* contour : contours) {
        if (ClipperLib::Path polygon = SubpathToPolygon(*contour); !polygon.empty())
            (contour->closed ? polygons.closed : polygons.open).push_back(std::move(polygon));
    }
    return polygons;
}

// The closed contours, enlarged
Paths PathToPolygons(const CVX_VornPathList& path, double scale)
{
    Paths polygons;
    for (const auto& contour : path.Subpaths()) {
        const std::unique_ptr<CVX_VornSubpath> scaled = contour->Clone();
        scaled->TransformBake({scale, 0, 0, 0, scale, 0, 0, 0, 1});
        Append(ContoursToPolygons({scaled.get()}).closed, polygons);
    }
    return polygons;
}

using Corners = std::vector<std::pair<cInt, cInt>>;

// Where it starts and which way it turns makes no difference. The sign tells the latter.
std::pair<Corners, int> Normalize(const ClipperLib::Path& polygon)
{
    Corners corners;
    for (const IntPoint corner : polygon)
        corners.emplace_back(corner.X, corner.Y);
    std::ranges::rotate(corners, std::ranges::min_element(corners));
    Corners backward = corners;
    std::reverse(backward.begin() + !backward.empty(), backward.end());
    return backward < corners ? std::pair(backward, -1) : std::pair(corners, 1);
}

// Each edge of equal contours meets all the others, which takes the square of their number. So only as many stay as the
// area needs.
Paths DropEqual(const Paths& closed, PolyFillType rule)
{
    if (closed.size() < 2)
        return closed;
    struct Group {
        const ClipperLib::Path* polygons[2] = {}; // one for each direction
        int winding = 0, count = 0;
    };
    std::map<Corners, Group> groups;
    for (const ClipperLib::Path& polygon : closed) {
        const auto& [corners, direction] = Normalize(polygon);
        Group& group = groups[corners];
        group.polygons[direction > 0] = &polygon;
        group.winding += direction;
        ++group.count;
    }
    if (groups.size() == closed.size())
        return closed;

    Paths kept;
    for (const auto& [corners, group] : groups) {
        const int others = static_cast<int>(closed.size()) - group.count;
        const int needed = rule == pftEvenOdd ? group.count % 2 : std::min(std::abs(group.winding), 1 + others);
        kept.insert(kept.end(), needed, *group.polygons[group.winding > 0]);
    }
    return kept;
}

// A few polygons may cross each other a million times. When the user cancels meanwhile, nothing comes of it.
Paths Clip(ClipType type, const Paths& closed, PolyFillType rule, const Paths& clip, PolyFillType clip_rule)
{
    constexpr size_t worth_a_thread = 1000; // corners, which may cross each other a quarter of a million times
    const auto count = [](size_t corners, const ClipperLib::Path& polygon) { return corners + polygon.size(); };
    const size_t corners = std::accumulate(closed.begin(), closed.end(), size_t{}, count);
    const auto clipper = std::make_shared<Clipper>();
    const auto result = std::make_shared<Paths>();
    clipper->AddPaths(DropEqual(closed, rule), ptSubject, true);
    clipper->AddPaths(DropEqual(clip, clip_rule), ptClip, true);
    const auto execute = [=] { clipper->Execute(type, *result, rule, clip_rule); };
    const bool is_small = std::accumulate(clip.begin(), clip.end(), corners, count) < worth_a_thread;
    const bool is_done = is_small ? (execute(), true) : CallOrLeave(execute);
    return is_done && !IsCancelled() ? std::move(*result) : Paths();
}

double LengthOf(const Paths& closed)
{
    double length = 0;
    for (const ClipperLib::Path& polygon : closed) {
        IntPoint before = polygon.back();
        for (const IntPoint corner : polygon) {
            length += Length({double(corner.X - before.X), double(corner.Y - before.Y)});
            before = corner;
        }
    }
    return length;
}

// A hole that is thinner than any blade cuts, between areas that meet. Which way next to nothing turns is chance.
bool IsSlit(const ClipperLib::Path& polygon)
{
    const double thinnest = Orientation(polygon) ? 1 : 0.002 * InternalUnitsFactor * CLIP_SCALE;
    return polygon.size() < 3 || 2 * std::abs(Area(polygon)) < thinnest * LengthOf({polygon});
}

// Slits that reach the outline in a corner are part of it.
void CutOffSlits(ClipperLib::Path& polygon)
{
    const auto order = [](IntPoint a, IntPoint b) { return std::pair(a.X, a.Y) < std::pair(b.X, b.Y); };
    std::map<IntPoint, size_t, decltype(order)> places;
    for (const IntPoint corner : polygon)
        places.emplace(corner, 0);
    if (places.size() == polygon.size())
        return;
    std::ranges::rotate(polygon, std::ranges::find(polygon, places.begin()->first)); // which lies in no slit
    polygon.push_back(polygon.front());
    ClipperLib::Path kept;
    for (const IntPoint corner : polygon) {
        size_t& place = places[corner];
        if (place < kept.size() && kept[place] == corner && IsSlit({kept.begin() + place, kept.end()}))
            kept.resize(place);
        place = kept.size();
        kept.push_back(corner);
    }
    kept.pop_back();
    polygon = std::move(kept);
}

void DropSlits(Paths& areas)
{
    std::ranges::for_each(areas, CutOffSlits);
    std::erase_if(areas, IsSlit);
}

Point ToPoint(IntPoint corner)
{
    return {double(corner.X), double(corner.Y)};
}

// Rounding leaves gaps between areas that meet, smaller than a machine's step. There each edge takes the corners beside
// it, so that a union finds the same edge on both sides. False when nothing has moved.
bool CloseGaps(Paths& areas)
{
    constexpr double reach = 4, diagonal = 1.5 * reach; // a hundredth of a millimeter in x and in y
    std::vector<IntPoint> corners;
    std::vector<BoxTree::Item> places;
    for (const ClipperLib::Path& polygon : areas) {
        for (const IntPoint corner : polygon) {
            places.push_back({Bounds::Of(ToPoint(corner)), corners.size()});
            corners.push_back(corner);
        }
    }
    const BoxTree tree(places);
    std::vector<size_t> near;
    std::vector<bool> stays(corners.size(), true); // and stands for those next to it
    for (size_t i = 0; i < corners.size() && !IsCancelled(); ++i) {
        if (!stays[i])
            continue;
        tree.FindOverlapping(Grown(places[i].box, reach), near);
        for (const size_t other : near)
            stays[other] = other == i;
    }

    const auto join = [&](const ClipperLib::Path& polygon) {
        ClipperLib::Path joined;
        std::vector<size_t> beside;
        for (size_t i = 0; i < polygon.size() && !IsCancelled(); ++i) {
            const Point from = ToPoint(polygon[i]), to = ToPoint(polygon[(i + 1) % polygon.size()]);
            tree.FindOverlapping(Grown(Bounds::Of(from, to), reach), beside);
            std::erase_if(beside, [&](size_t corner) {
                return !stays[corner] || DistancePointToSegment(ToPoint(corners[corner]), from, to) > diagonal;
            });
            std::ranges::sort(beside, {}, [&](size_t corner) { return Dot(ToPoint(corners[corner]), to - from); });
            for (const size_t corner : beside) {
                if (joined.empty() || joined.back() != corners[corner])
                    joined.push_back(corners[corner]);
            }
        }
        if (joined.size() > 1 && joined.front() == joined.back())
            joined.pop_back();
        return joined;
    };
    const Paths before = areas;
    ForEachInParallel(areas.size(), [&](size_t i) { areas[i] = join(before[i]); });
    return areas != before;
}

struct UnitedArea {
    Paths polygons;
    Bounds box;
};

// What lies beside the other half stays as it is.
Paths JoinHalves(Paths halves[2])
{
    Paths near, far;
    for (const int i : {0, 1}) {
        const Bounds other = BoxOf(halves[1 - i]);
        for (const ClipperLib::Path& polygon : halves[i])
            (BoxOf({&polygon, 1}).Overlaps(other) ? near : far).push_back(polygon);
    }
    Append(Simplify(near, pftNonZero), far);
    return far;
}

// Neighbors first: all at once would cross each other again and again, and nobody could cancel it.
Paths Unite(std::span<UnitedArea> areas)
{
    constexpr size_t at_once = 10'000, worth_threads = 200'000;
    size_t corners = 0;
    Bounds around = areas.front().box;
    for (const UnitedArea& area : areas) {
        around.Include(area.box);
        for (const ClipperLib::Path& polygon : area.polygons)
            corners += polygon.size();
    }
    if (IsCancelled())
        return {};
    if (areas.size() == 1 || corners < at_once) {
        Paths all;
        for (const UnitedArea& area : areas)
            Append(area.polygons, all);
        return Simplify(all, pftNonZero);
    }
    const auto [first, second] = SplitInHalves(areas, around);
    Paths halves[2];
    ForEachInParallel(
        2, [&](size_t i) { halves[i] = Unite(i == 0 ? first : second); }, corners < worth_threads ? 1 : 2);
    return IsCancelled() ? Paths() : JoinHalves(halves);
}

bool HasWindingRule(const CVX_VornObject& object)
{
    FillRule rule = FillRule::EvenOdd;
    object.GetFillRule(rule);
    return rule == FillRule::Winding;
}

} // namespace

double GetFlatteningStep(const CVX_VornSubpath& contour, double usual)
{
    constexpr double most = 250'000;
    double length = 0; // or a little more
    for (const CVX_VornPathPoint* point : contour.Points())
        length += point->Next() ? Distance(point->Position(), point->Next()->Position()) : 0;
    return std::max(usual, length / most);
}

Bounds BoxOf(std::span<const ClipperLib::Path> polygons)
{
    std::optional<Bounds> box;
    for (const ClipperLib::Path& polygon : polygons) {
        for (const IntPoint corner : polygon) {
            const Point point{double(corner.X), double(corner.Y)};
            box ? box->Include(point) : void(box = Bounds::Of(point));
        }
    }
    return box.value_or(Bounds());
}

Polygons FlattenOutlines(CVX_VornObject& object, const CVX_ClipParams& params)
{
    const CVX_VornPathList& path = object.GetEffectPathList(params.PathListFlags);
    return ContoursToPolygons(GetShownContours(object, path, params.SkipInnerSubpaths));
}

static Polygons ContoursToArea(const CVX_VornObject& object, const std::vector<const CVX_VornSubpath*>& contours,
                               const CVX_ClipParams& params)
{
    Polygons polygons = ContoursToPolygons(contours);
    if (params.CloseFilled && object.HasFill()) {
        const auto flat = std::ranges::partition(
            polygons.open, [](const ClipperLib::Path& line) { return std::abs(Area(line)) > CLIP_SCALE * CLIP_SCALE; });
        polygons.closed.insert(polygons.closed.end(), polygons.open.begin(), flat.begin());
        polygons.open.erase(polygons.open.begin(), flat.begin()); // what encloses nothing is a line
    }
    if (HasWindingRule(object))
        polygons.closed = Simplify(polygons.closed, pftNonZero);
    return polygons;
}

Polygons ObjectToPolygons(CVX_VornObject& object, const CVX_ClipParams& params)
{
    const CVX_VornPathList& path = object.GetEffectPathList(params.PathListFlags);
    return ContoursToArea(object, GetShownContours(object, path, params.SkipInnerSubpaths), params);
}

Polygons CloseNearlyClosed(Polygons polygons, bool is_filled)
{
    constexpr double nothing = 0.5; // which is also where a contour that is drawn closes
    const auto measure = [](const ClipperLib::IntPoint& a, const ClipperLib::IntPoint& b) {
        return Distance(FromPolygonPoint(a), FromPolygonPoint(b));
    };
    const auto lines = std::ranges::partition(polygons.open, [&](const ClipperLib::Path& line) {
        double length = 0;
        for (size_t i = 1; i < line.size(); i++)
            length += measure(line[i - 1], line[i]);
        return line.size() > 2 && measure(line.front(), line.back()) < (is_filled ? length / 100 : nothing);
    });
    polygons.closed.insert(polygons.closed.end(), polygons.open.begin(), lines.begin());
    polygons.open.erase(polygons.open.begin(), lines.begin());
    return polygons;
}

// What has been united enlarged, as smooth curves
static void ReplaceByUnited(CVX_VornPathList& path, Paths united, double scale)
{
    CleanPolygons(united);
    path.Clear();
    for (const ClipperLib::Path& polygon : united)
        AppendPolygonAsSubpath(polygon, path, true);
    CVX_VornSweepSet::Build(path, 0.2);
    path.TransformBake({1 / scale, 0, 0, 0, 1 / scale, 0, 0, 0, 1});
}

void UniteOverlaps(CVX_VornPathList& path, double size)
{
    // A coarse look tells whether there is anything to do, which for most letters there isn't.
    constexpr double CoarseSize = 50, FineSize = 1000;
    constexpr double Noticeable = CoarseSize * CLIP_SCALE / 400;
    const Paths coarse = PathToPolygons(path, CoarseSize / size);
    const double length = LengthOf(coarse), hidden = length - LengthOf(Simplify(coarse, pftNonZero));
    const bool has_strokes = std::ranges::any_of(coarse, [](const ClipperLib::Path& polygon) {
        const double around = LengthOf({polygon});
        return around > Noticeable && std::abs(Area(polygon)) < around * Noticeable / 10;
    });
    if (hidden < Noticeable || hidden > length * 0.6 || has_strokes)
        return;

    const double scale = FineSize / size;
    ReplaceByUnited(path, Simplify(PathToPolygons(path, scale), pftNonZero), scale);
}

ShapePtr BuildShapeFromPolygons(const Polygons& polygons, bool fit_curves)
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    for (const ClipperLib::Path& polygon : polygons.closed)
        AppendPolygonAsSubpath(polygon, shape->Path(), true);
    for (const ClipperLib::Path& line : polygons.open)
        AppendPolygonAsSubpath(line, shape->Path(), false);
    if (fit_curves)
        CVX_VornSweepSet::Build(shape->Path(), 0.1);
    return shape;
}

Paths Simplify(const Paths& closed, PolyFillType rule)
{
    return Clip(ctUnion, closed, rule, {}, rule);
}

Paths UniteAreas(std::vector<Paths> areas)
{
    std::vector<UnitedArea> all;
    for (Paths& area : areas) {
        if (const Bounds box = BoxOf(area); !area.empty())
            all.push_back({std::move(area), box});
    }
    const Paths united = all.empty() ? Paths() : Unite(all);
    return IsCancelled() ? Paths() : united;
}

Polygons ClipPolygons(ClipType type, const Polygons& polygons, const Paths& clip, PolyFillType clip_rule)
{
    Polygons result = {Clip(type, polygons.closed, pftEvenOdd, clip, clip_rule), {}};
    if (!polygons.open.empty())
        result.open = ClipLines(polygons.open, Simplify(clip, clip_rule), type == ctIntersection);
    return result;
}

// Contours that overlap count once. Those inside others are holes, whichever way they turn, and so are those that reach
// across others which turn the other way.
static Polygons UniteContours(CVX_VornObject& object, const CVX_ClipParams& params)
{
    const CVX_VornPathList& path = object.GetEffectPathList(params.PathListFlags);
    std::vector<const CVX_VornSubpath*> contours = GetShownContours(object, path, params.SkipInnerSubpaths);
    if (contours.size() > 1)
        path.ClassifyNesting();
    const auto inner = std::ranges::stable_partition(
        contours, [](const CVX_VornSubpath* contour) { return contour->nestingRole != NestingRole::Inner; });
    Polygons outer = ContoursToArea(object, {contours.begin(), inner.begin()}, params);
    Polygons others = ContoursToArea(object, {inner.begin(), inner.end()}, params);
    Append(std::exchange(outer.open, {}), others.open);
    others = CloseNearlyClosed(std::move(others), object.HasFill());
    if (outer.closed.size() + others.closed.size() < 2)
        return {Simplify(outer.closed.empty() ? others.closed : outer.closed), others.open};
    const auto backward = std::ranges::partition(outer.closed, Orientation);
    Append(Simplify({backward.begin(), backward.end()}, pftNonZero), others.closed);
    outer.closed.erase(backward.begin(), backward.end());
    return {ClipPolygons(ctXor, {Simplify(outer.closed, pftNonZero), {}}, others.closed).closed, others.open};
}

Polygons UnionObjectsToPolygons(const ObjectLinks& objects, const CVX_ClipParams& params, bool unite_contours)
{
    std::vector<Paths> areas;
    Paths lines;
    for (CVX_VornObject* object : objects) {
        if (IsCancelled())
            return {};
        const bool unites = unite_contours && !HasWindingRule(*object);
        Polygons polygons = unites ? UniteContours(*object, params)
                                   : CloseNearlyClosed(ObjectToPolygons(*object, params), object->HasFill());
        areas.push_back(unites ? std::move(polygons.closed) : Simplify(polygons.closed));
        Append(polygons.open, lines);
    }
    Paths united = UniteAreas(std::move(areas));
    if (objects.size() > 1) {
        DropSlits(united); // first, as a corner beside its mouth would make a notch of a slit
        if (CloseGaps(united)) {
            united = Simplify(united, pftNonZero);
            DropSlits(united);
        }
    }
    return {united, ClipLines(lines, united, false)};
}

// Whether a contour runs out and back somewhere, as around a slot that is cut into an edge.
static bool HasSlot(const ClipperLib::Path& polygon, double shortest)
{
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Point tip = FromPolygonPoint(polygon[i]);
        const Point back = FromPolygonPoint(polygon[i ? i - 1 : polygon.size() - 1]) - tip;
        const Point on = FromPolygonPoint(polygon[(i + 1) % polygon.size()]) - tip;
        const auto [shorter, longer] = std::minmax({Length(back), Length(on)});
        if (shorter > shortest && Dot(back, on) > 0 && std::abs(Cross(back, on)) < longer / 50)
            return true;
    }
    return false;
}

ShapePtr OutlineOverlaps(CVX_VornObject& shape)
{
    constexpr double noticeable = 2, scale = 4; // letters of a millimeter keep their curves
    const std::vector<const CVX_VornSubpath*> contours = GetShownContours(shape, shape.GetOutlinePath());
    if (!shape.HasFill() || shape.GetGeneratedChild() || !std::ranges::all_of(contours, &CVX_VornSubpath::closed))
        return nullptr;
    auto outline = std::make_unique<CVX_VornObjectShape>();
    for (const CVX_VornSubpath* contour : contours)
        outline->Path().AddSubpath(contour->Clone(BakePositions));
    const PolyFillType rule = HasWindingRule(shape) ? pftNonZero : pftEvenOdd;
    const Paths coarse = PathToPolygons(outline->Path(), 1); // tells in a tenth of the time whether anything is hidden
    if (std::ranges::any_of(coarse, [](const ClipperLib::Path& contour) { return HasSlot(contour, noticeable); }) ||
        LengthOf(coarse) - LengthOf(Simplify(coarse, rule)) < noticeable * CLIP_SCALE)
        return nullptr;
    ReplaceByUnited(outline->Path(), Simplify(PathToPolygons(outline->Path(), scale), rule), scale);
    shape.CopyProperties(*outline, CopyFill | CopyStroke);
    return outline;
}

ShapePtr OffsetPolygonsToShape(const Polygons& polygons, const CVX_OffsetRequest& request)
{
    // The limits are for what documents may hold.
    const double distance = std::clamp(request.Distance, -1e5, 1e5) * CLIP_SCALE;
    const double miter_limit = std::clamp(request.MiterLimit, 0.0, 1000.0);
    Polygons result;
    if (request.BothSides) {
        result.closed = CoverStrokes(polygons, distance, request.JoinKind, miter_limit, request.Cap);
    } else {
        Polygons outlines = polygons;
        CleanPolygons(outlines.closed);
        result.closed = Grow(outlines, distance, request.JoinKind, miter_limit, request.Cap);
    }
    CleanPolygons(result.closed); // of steps that are too short to have a direction
    return BuildShapeFromPolygons(result, request.FitCurves);
}
