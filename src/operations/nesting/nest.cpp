#include "operations/nesting/nest.h"

#include "document/effects/growth.h"
#include "document/objects/object_tree.h"
#include "document/text/text.h"
#include "geometry/hull.h"
#include "geometry/nesting.h"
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

#include <map>
#include <numeric>
#include <unordered_set>

using Polygon = ClipperLib::Path;

namespace {

constexpr double K = InternalUnitsFactor;
constexpr int slack = 8; // what the rounding of parts adds up to, where they fill an area exactly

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
        if (GetClip(member)) {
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
        return {{0, 0}, {right + slack, 0}, {right + slack, bottom + slack}, {0, bottom + slack}};
    }
    Polygon bin = GetLargestPolygon(Simplify(ObjectToPolygons(*shape, {}).closed, ClipperLib::pftNonZero));
    ClipperLib::CleanPolygon(bin, 0.05 * CLIP_SCALE);
    const Bounds box = GetPolygonBounds(bin);
    return MovePolygon(bin, {-ClipperLib::cInt(box.left), -ClipperLib::cInt(box.top)});
}

bool Covers(const Polygon& polygon, const Polygon& bin)
{
    const Point middle = GetPolygonBounds(bin).Center();
    return std::ranges::all_of(bin, [&](ClipperLib::IntPoint corner) {
        const Point inside = middle + (Point{double(corner.X), double(corner.Y)} - middle) * 0.99;
        return ClipperLib::PointInPolygon({std::llround(inside.x), std::llround(inside.y)}, polygon) != 0;
    });
}

// Of the bin, what lies within the same edge of the sheet as most parts. The holes there are taken.
void StayOn(CVX_VornObject& sheet, Point corner, const ClipperLib::Paths& parts, Polygon& bin, ClipperLib::Paths& taken)
{
    ClipperLib::Paths edges = Simplify(ObjectToPolygons(sheet, {}).closed);
    ClipperLib::CleanPolygons(edges); // a curve has thousands of corners
    for (Polygon& edge : edges) {
        edge = MovePolygon(edge, ToPolygonPoint(Point() - corner));
        if (!ClipperLib::Orientation(edge))
            ClipperLib::ReversePath(edge);
    }
    std::ranges::sort(edges, {}, ClipperLib::Area);
    const auto edge = std::ranges::find_if(edges, [&](const Polygon& each) {
        return 2 * std::ranges::count_if(parts, [&](const Polygon& part) { return Covers(each, part); }) >
               std::ssize(parts);
    });
    if (edge == edges.end())
        return;
    const ClipperLib::Paths reach = Grow({{*edge}, {}}, slack / 2, OffsetJoin::Miter, 2);
    bin = GetLargestPolygon(ClipPolygons(ClipperLib::ctIntersection, {{bin}, {}}, reach).closed);
    taken.insert(taken.end(), edges.begin(), edge);
}

// The letters of such a text would become other objects when it is ungrouped.
bool StaysWhole(const CVX_VornObject& object)
{
    const auto* text = dynamic_cast<const CVX_VornObjectGroupText*>(&object);
    return GetTextOfGroupPath(object) ||
           (text && (text->GetLayoutKind() == TextLayout::Arched || text->GetLayoutKind() == TextLayout::OnPath));
}

// Without its rim, on which a traced line may run
ShapePtr MakeCoreOf(CVX_VornObject& printed)
{
    constexpr double rim = 0.03;
    const double width = std::min(printed.GetBounds().Width(), printed.GetBounds().Height());
    const ClipperLib::Paths area = Simplify(ObjectToPolygons(printed, {}).closed);
    const ClipperLib::Paths core = Grow({area, {}}, -rim * width * CLIP_SCALE, OffsetJoin::Miter, 10);
    return core.empty() ? nullptr : BuildShapeFromPolygons({core, {}}, false);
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
    struct Member {
        CVX_VornObject* source;
        CVX_VornObject* leaf; // that it lies in, or itself
    };
    std::vector<Member> members; // which move together
    ShapePtr copy;
    Outline outline{};
    bool unplaced = false;
    bool is_cut = members.front().source->CanBeCut();
    bool is_sheet = false; // which the others are to fill
};

CVX_VornObjectUtilsNest::CVX_VornObjectUtilsNest() = default;
CVX_VornObjectUtilsNest::~CVX_VornObjectUtilsNest() = default;

void CVX_VornObjectUtilsNest::Reset()
{
    CVX_VornObjectUtilsBase::Reset();
    parts_.clear();
    kept_.clear();
}

void CVX_VornObjectUtilsNest::CollectParts(CVX_VornObject& object, CVX_VornObject& leaf,
                                           const CVX_NestSettings& settings)
{
    if (!object.IsVisible())
        return;
    if (settings.Ungroup && !object.IsLocked() && object.IsContainer() && !StaysWhole(object)) {
        for (const ObjectPtr& child : object.Children())
            CollectParts(*child, leaf, settings);
        return;
    }
    ShapePtr copy = CopyContours(object);
    const bool may_be_blank = object.IsContainer() || object.GetType() == CVX_VornObjectType::Glyph;
    if (HasContours(*copy) || !may_be_blank)
        parts_.push_back({{{&object, &leaf}}, std::move(copy)});
}

// A sheet or a frame
bool CVX_VornObjectUtilsNest::LiesAroundAllParts(const Part& frame) const
{
    return std::ranges::any_of(frame.copy->Path().Subpaths(), [&](const auto& outer) {
        return std::ranges::all_of(parts_, [&](const Part& part) {
            const auto& inner = part.copy->Path().Subpaths();
            return &part == &frame || inner.empty() || FindContoursAround({outer.get(), inner.front().get()})[1];
        });
    });
}

// A leftover or a card, whatever lies beside it still. A single part in another may well belong there.
bool CVX_VornObjectUtilsNest::HoldsMost(const Part& sheet, const std::vector<const Part*>& parts) const
{
    const auto lies_on_it = [&](const Part* part) {
        return Grown(sheet.copy->GetBounds(), 1).Contains(part->copy->GetBounds()) &&
               std::ranges::any_of(sheet.copy->Path().Subpaths(), [&](const auto& outer) {
                   return FindContoursAround({outer.get(), part->copy->Path().Subpaths().front().get()})[1].has_value();
               });
    };
    return 2 * std::ranges::count_if(parts, lies_on_it) > std::max<std::ptrdiff_t>(std::ssize(parts), 2);
}

// The parts around each, by their places. Without any around one of its contours a part has none.
std::vector<std::vector<size_t>> CVX_VornObjectUtilsNest::FindHolders() const
{
    std::vector<const CVX_VornSubpath*> contours;
    std::vector<size_t> owners;
    const auto add = [&](const CVX_VornObject& shape, size_t owner) {
        for (const auto& contour : shape.Path().Subpaths()) {
            contours.push_back(contour.get());
            owners.push_back(owner);
        }
    };
    std::vector<ShapePtr> cores;
    for (size_t i = 0; i < parts_.size(); ++i) {
        const Part& part = parts_[i];
        add(cores.emplace_back(part.is_cut ? nullptr : MakeCoreOf(*part.copy)) ? *cores.back() : *part.copy, i);
    }
    const size_t inner_count = contours.size(); // the others may only be around these
    for (size_t i = 0; i < parts_.size(); ++i) {
        if (cores[i])
            add(*parts_[i].copy, i);
    }

    const std::vector<std::optional<size_t>> around = FindContoursAround(contours);
    std::vector<std::vector<size_t>> holders(parts_.size());
    std::vector<bool> is_free(parts_.size());
    for (size_t i = 0; i < inner_count; ++i) {
        const size_t part = owners[i];
        const auto may_hold_it = [&](size_t other) {
            return other != part && (parts_[other].is_cut || parts_[part].is_cut);
        };
        std::optional<size_t> outer = around[i];
        while (outer && !may_hold_it(owners[*outer]))
            outer = around[*outer];
        if (outer)
            holders[part].push_back(owners[*outer]);
        else
            is_free[part] = true;
    }
    for (size_t i = 0; i < parts_.size(); ++i) {
        if (is_free[i])
            holders[i].clear();
    }
    return holders;
}

// What lies in a cut outline goes with the smallest one around it, and so does an outline in a picture that bleeds
// beyond it. Of copies that lie on each other, each goes with its own.
void CVX_VornObjectUtilsNest::JoinNestedParts()
{
    std::map<std::array<double, 5>, std::vector<size_t>> copies;
    std::vector<std::pair<const std::vector<size_t>*, size_t>> places; // among those
    for (size_t i = 0; i < parts_.size(); ++i) {
        const auto& [left, top, right, bottom] = parts_[i].copy->GetBounds();
        std::vector<size_t>& equal = copies[{left, top, right, bottom, double(parts_[i].copy->CountPoints(false))}];
        places.emplace_back(&equal, equal.size());
        equal.push_back(i);
    }

    std::vector<size_t> leaders(parts_.size());
    std::iota(leaders.begin(), leaders.end(), 0);
    const auto find_leader = [&](size_t part) {
        while (leaders[part] != part)
            part = leaders[part];
        return part;
    };
    const std::vector<std::vector<size_t>> holders = FindHolders();
    for (size_t i = 0; i < parts_.size(); ++i) {
        for (const size_t holder : holders[i]) {
            const std::vector<size_t>& equal = *places[holder].first;
            leaders[find_leader(i)] = find_leader(equal[std::min(places[i].second, equal.size() - 1)]);
        }
    }
    for (size_t i = 0; i < parts_.size(); ++i) {
        const size_t leader = find_leader(i);
        if (leader == i)
            continue;
        Part &part = parts_[i], &whole = parts_[leader];
        whole.copy->Path().AppendCopy(&part.copy->Path(), BakePositions);
        whole.members.insert(whole.members.end(), part.members.begin(), part.members.end());
        part.members.clear();
    }
    std::erase_if(parts_, [](const Part& part) { return part.members.empty(); });
}

void CVX_VornObjectUtilsNest::Configure(const CVX_NestSettings& settings)
{
    parts_.clear();
    kept_.clear();
    outline_threshold_.reset();
    for (CVX_VornObject* leaf : Leaves())
        CollectParts(*leaf, *leaf, settings);
    const auto is_locked = [](const Part& part) {
        return std::ranges::any_of(part.members, [](const auto& member) { return member.source->IsLocked(); });
    };
    const auto is_chosen = [&](const Part& part) {
        const auto is_selected = [](const auto& member) { return member.source->IsSelected(); };
        return !is_locked(part) && (!settings.SelectionOnly || std::ranges::any_of(part.members, is_selected));
    };
    const auto keep = [&](const auto& stays) {
        const auto kept = std::ranges::stable_partition(parts_, std::not_fn(stays));
        std::ranges::move(kept, std::back_inserter(kept_));
        parts_.erase(kept.begin(), kept.end());
    };
    std::vector<const Part*> chosen; // that are cut
    for (const Part& part : parts_) {
        if (is_chosen(part) && part.is_cut && HasContours(*part.copy))
            chosen.push_back(&part);
    }
    for (Part& part : parts_) {
        part.is_sheet = !is_chosen(part) &&
                        (LiesAroundAllParts(part) || ((part.is_cut || is_locked(part)) && HoldsMost(part, chosen)));
    }
    keep([](const Part& part) { return part.is_sheet; });
    JoinNestedParts();
    keep(std::not_fn(is_chosen));
    bin_ = settings.BinObject ? CopyContours(*settings.BinObject) : nullptr;
}

// The matrix of a part's copy says where the part goes.
void CVX_VornObjectUtilsNest::NestObjects(const CVX_NestSettings& settings)
{
    const bool has_outlines = std::exchange(outline_threshold_, std::nullopt) == settings.FitThreshold;
    for (Part& part : parts_) {
        part.copy->SetMatrix({}, StoreMatrix);
        part.unplaced = false;
    }
    const auto make_polygons = [&](std::vector<Part>& parts) {
        ClipperLib::Paths polygons(parts.size());
        ForEachInParallel(parts.size(), [&](size_t i) {
            if (!has_outlines && !IsCancelled())
                parts[i].outline = MakeOutline(*parts[i].copy, settings.FitThreshold);
            if (!IsCancelled())
                polygons[i] = WithSpacing(parts[i].outline, settings.Spacing);
        });
        return polygons;
    };
    const ClipperLib::Paths polygons = make_polygons(parts_);
    ClipperLib::Paths taken = make_polygons(kept_);
    if (IsCancelled())
        return;
    outline_threshold_ = settings.FitThreshold;
    const Point corner = settings.AreaCorner * K;
    Polygon bin = MakeBin(bin_.get(), settings);
    for (size_t i = 0; i < kept_.size(); ++i) {
        taken[i] = MovePolygon(taken[i], ToPolygonPoint(kept_[i].outline.origin - corner));
        if (kept_[i].is_sheet || Covers(taken[i], bin))
            taken[i].clear();
    }
    ClipperLib::Paths places;
    for (const Part& part : parts_)
        places.push_back(MovePolygon(part.outline.polygon, ToPolygonPoint(part.outline.origin - corner)));
    for (const Part& sheet : kept_) {
        if (sheet.is_sheet && sheet.is_cut)
            StayOn(*sheet.copy, corner, places, bin, taken);
    }
    const auto placements = PlaceParts(bin, taken, polygons, settings.MaxRotations);
    if (IsCancelled())
        return;
    for (size_t i = 0; i < parts_.size(); ++i) {
        parts_[i].unplaced = !placements[i];
        if (const std::optional<CVX_NestPlacement>& place = placements[i]) {
            const CVX_Matrix3x3 turn = TurnAbout({}, -place->rotation, -place->rotation);
            const Point way = place->offset - turn.Map(parts_[i].outline.origin);
            parts_[i].copy->SetMatrix(CVX_Matrix3x3::Product(turn, Translation(way + corner)), StoreMatrix);
        }
    }
}

ObjectLinks CVX_VornObjectUtilsNest::GetDisplayList() const
{
    ObjectLinks shown;
    for (const std::vector<Part>* parts : {&kept_, &parts_})
        std::ranges::transform(*parts, std::back_inserter(shown), [](const Part& part) { return part.copy.get(); });
    return shown;
}

int CVX_VornObjectUtilsNest::CountUnplaced() const
{
    return static_cast<int>(std::ranges::count_if(parts_, &Part::unplaced));
}

ObjectLinks CVX_VornObjectUtilsNest::ApplyPlacements()
{
    std::unordered_set<const CVX_VornObject*> opened;
    for (const Part& part : parts_) {
        for (const auto& [source, leaf] : part.members) {
            if (leaf != source)
                opened.insert(leaf);
        }
    }
    ObjectLinks groups;
    std::ranges::copy_if(Leaves(), std::back_inserter(groups),
                         [&](const CVX_VornObject* leaf) { return opened.contains(leaf); });
    UngroupObjects(groups);

    ObjectLinks unplaced;
    for (const Part& part : parts_) {
        if (IsIdentityMatrix(part.copy->GetMatrix()) && !part.unplaced)
            continue;
        for (const auto& [source, leaf] : part.members) {
            CVX_VornObject* text = source->GetParent();
            const bool is_all_of_text =
                text && text->GetType() == CVX_VornObjectType::Text && text->Children().size() == 1;
            CVX_VornObject& object = is_all_of_text ? *text : *source;
            if (part.unplaced)
                unplaced.push_back(&object);
            else
                Move(object, part.copy->GetMatrix());
        }
    }
    Reset();
    return unplaced;
}
