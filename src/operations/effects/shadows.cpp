#include "operations/effects/shadows.h"

#include "document/effects/offset.h"
#include "document/project/selection.h"
#include "geometry/units.h"
#include "operations/boolean.h"
#include "operations/results.h"
#include "operations/seen_paths.h"
#include "operations/sweeping.h"
#include "platform/system/cancel.h"

static constexpr double K = InternalUnitsFactor;

// Drop shadow

bool CVX_VornFxDropShadow::Prepare(const CVX_VornSelection& selection)
{
    united_.reset();
    inset_outline_.reset();
    outlines_.clear();
    std::vector<ObjectPtr> clipped;
    for (const CVX_VornObject* path : GetSeenPaths(selection.Objects(), clipped))
        outlines_.push_back(MakePlainShape(*path));
    return CVX_VornFx::Prepare(selection);
}

bool CVX_VornFxDropShadow::Apply()
{
    if (!united_) {
        ObjectLinks outlines;
        for (const ShapePtr& outline : outlines_)
            outlines.push_back(outline.get());
        ShapePtr all =
            outlines.size() == 1 ? MakePlainShape(*outlines.front()) : UnionObjectList(outlines, {.CloseFilled = true});
        if (all) {
            united_ = std::make_unique<CVX_VornObjectShape>(); // with nothing of the first one's look
            united_->Path().TakeSubpaths(all->Path());
        }
    }
    if (IsCancelled())
        united_.reset();
    if (!united_)
        return false;
    CutOutShadow();
    RemoveCrumbs(*shadow_);
    ShowLinesAsLines();
    return true;
}

void CVX_VornFxDropShadow::ShowLinesAsLines()
{
    ObjectLinks outlines;
    for (const ShapePtr& outline : outlines_)
        outlines.push_back(outline.get());
    auto* shape = dynamic_cast<CVX_VornObjectShape*>(shadow_.get());
    if (!shape)
        return;
    std::ignore = shadow_.release();
    shadow_ = SplitOffLines(ShapePtr(shape), outlines);
    if (CVX_VornObject& last = shadow_->Children().empty() ? *shadow_ : *shadow_->Children().back(); !last.HasFill())
        last.SetStrokeColor(settings.color);
}

void CVX_VornFxDropShadow::CutOutShadow()
{
    shadow_ = united_->Clone();
    shadow_->Translate(settings.x_offset, settings.y_offset, StoreMatrix);
    if (settings.remove_foreground && !settings.preview_mode) {
        if (ShapePtr seen = ClipObjectPair(*united_, *shadow_, ClipOperation::SecondMinusFirst))
            shadow_ = std::move(seen);
    }
    shadow_->SetFillColor(settings.color);
    if (!(settings.inset > 0))
        return;

    if (std::exchange(last_inset_, settings.inset) != settings.inset || !inset_outline_) {
        CVX_OffsetRequest request;
        request.Distance = K * settings.inset;
        request.MiterLimit = 8;
        inset_outline_ = OffsetObjectToShape(*united_, request);
        inset_outline_->order = shadow_->order + 1;
    }
    CVX_VornObjectUtilsBoolOp gap;
    gap.AddObjects({shadow_.get(), inset_outline_.get()});
    if (ObjectPtr rest = gap.SubtractFront(PiecesInGroup | FlagIf(!settings.preview_mode, RefitCurves)))
        shadow_ = std::move(rest);
}

ObjectPtr CVX_VornFxDropShadow::CreateResultGroup() const
{
    return shadow_ ? shadow_->Clone() : nullptr;
}

// Cast shadow

bool CVX_VornFxCastShadow::Prepare(const CVX_VornSelection& selection)
{
    CVX_VornFx::Prepare(selection);
    captures_.clear();
    for (CVX_VornObject* path : GetSeenPaths(selection.Objects(), clipped_))
        CaptureObject(*path);
    return true;
}

PointMapping CVX_VornFxCastShadow::MakeMapping()
{
    return [box = box_, lamp = settings](Point point) {
        const double middle = box.Center().x, horizon = box.bottom + box.Height();
        const Point light = {middle + K * lamp.light_x, box.Height() + K * lamp.light_y};
        const double reach = GetMagnification(light.y, point.y - box.bottom); // of the ray, to the ground
        const double across = light.x + reach * (point.x - light.x), depth = K * lamp.light_z * (reach - 1);
        const double seen = box.Height() > 0 ? GetMagnification(1.4 * box.Height(), depth) : 1;
        return Point{middle + (across - middle) * seen, horizon - horizon * seen};
    };
}

ObjectPtr CVX_VornFxCastShadow::CreateResultGroup() const
{
    ObjectPtr shadow = Centered(CVX_VornFx::CreateResultGroup());
    const auto is_closed = [](const auto& contour) { return contour->closed; };
    for (size_t i = 0; i < shadow->Children().size(); i++) {
        CVX_VornObject& part = *shadow->Children()[i];
        const bool is_line = i < captures_.size() && !captures_[i].source->HasFill() &&
                             std::ranges::none_of(part.Path().Subpaths(), is_closed);
        part.SetFillType(is_line ? FillType::None : FillType::Color);
        part.SetStrokeType(is_line ? StrokeType::Color : StrokeType::None);
        part.SetFillColor(settings.color);
        part.SetStrokeColor(settings.color);
    }
    return shadow;
}

// Extrusion

ShapePtr BuildExtrusion(const ObjectLinks& objects, const CVX_VornFxExtrudeSettings& settings)
{
    const Point offset = Point{settings.x_offset, settings.y_offset} * K;
    const Point vanishing_point = GetObjectsBoundsRect(objects).value_or(Bounds()).Center() + offset;
    const auto push_back = [&](ClipperLib::IntPoint corner) {
        const Point point = FromPolygonPoint(corner);
        return ToPolygonPoint(settings.use_perspective
                                  ? (point + settings.depth * vanishing_point) / (1 + settings.depth)
                                  : point + settings.depth * offset);
    };

    std::vector<ObjectPtr> clipped;
    const Polygons front = UnionObjectsToPolygons(GetSeenPaths(objects, clipped), {}, true);

    ClipperLib::Paths edges = front.closed, faces = front.closed;
    for (ClipperLib::Path& edge : edges)
        edge.push_back(edge.front());
    Append(front.open, edges);
    for (const ClipperLib::Path& edge : edges) {
        ClipperLib::Path moved(edge.size());
        std::ranges::transform(edge, moved.begin(), push_back);
        AppendSweptStrips(edge, moved, faces);
    }

    Polygons solid = {Simplify(faces, ClipperLib::pftNonZero), {}};
    if (settings.remove_foreground)
        solid = ClipPolygons(ClipperLib::ctDifference, solid, front.closed);
    constexpr double Crumb = 0.25 * CLIP_SCALE * CLIP_SCALE; // what rounding leaves between faces
    ClipperLib::CleanPolygons(solid.closed);
    std::erase_if(solid.closed,
                  [](const ClipperLib::Path& polygon) { return std::abs(ClipperLib::Area(polygon)) < Crumb; });
    if (solid.IsEmpty())
        return nullptr;
    ShapePtr shape = BuildShapeFromPolygons(solid, true);
    shape->SetFillType(settings.outline_only ? FillType::None : FillType::Color);
    shape->SetFillColor(settings.color);
    shape->SetStrokeColor(settings.color);
    return shape;
}
