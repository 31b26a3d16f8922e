#include "operations/effects/shadow_layer.h"

#include "document/pictures/image_object.h"
#include "geometry/units.h"
#include "operations/blur_trace.h"
#include "operations/results.h"
#include "operations/seen_paths.h"
#include "operations/tracing/picture_outlines.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace {

// As the outline of a traced picture is, which has neither line nor cut any more once it has got a border.
bool IsCutAndNotPrinted(const CVX_VornObject& path)
{
    const auto type = ValueOf(path, &CVX_VornObject::GetCutDrawType);
    const bool has_border = type == CutDrawType::PrintCutPrint && !path.HasFill() && !path.HasStroke();
    return type == CutDrawType::PrintCutCut || has_border;
}

// All that such lines on the first path, a picture, enclose: white parts within the figure are no holes. None without
// lines. Those in front of the next picture are its own, such as those of a logo on a photograph.
ObjectPtr MakeFigureOutline(std::span<CVX_VornObject* const> paths)
{
    auto figure = std::make_unique<CVX_VornObjectShape>();
    for (const CVX_VornObject* path : paths.subspan(1)) {
        if (path->GetType() == CVX_VornObjectType::Image)
            break;
        if (IsCutAndNotPrinted(*path) && paths.front()->GetBounds().Contains(path->GetBounds().Center()))
            figure->Path().AppendCopy(&path->GetEffectivePath(), SkipInner | BakePositions);
    }
    return HasContours(*figure) ? std::move(figure) : nullptr;
}

bool IsEmpty(const ShapePtr& shape)
{
    return !shape || shape->Path().Subpaths().empty();
}

void PaintLayer(CVX_VornObject& layer, const ShadowLayerSettings& settings, int index)
{
    const CVX_VornColor &from = settings.color, &to = settings.end_color;
    const double share = static_cast<double>(index) / settings.layer_count;
    CVX_VornColor color = index == 0 ? from : CVX_VornColor();
    if (index > 0)
        color.SetRgb(std::lerp(from.red, to.red, share), std::lerp(from.green, to.green, share),
                     std::lerp(from.blue, to.blue, share));
    layer.SetFillColor(color);
    layer.SetStrokeColor(color);
    layer.SetFillType(settings.outline_only ? FillType::None : FillType::Color);
    layer.SetStrokeType(StrokeType::Color);
}

} // namespace

void ShadowLayerMaker::CollectSeen()
{
    ObjectLinks paths;
    for (CVX_VornObject* object : objects_) {
        CVX_VornObjectUtilsBase source;
        source.AddObject(object, SkipHidden | SkipLocked);
        ObjectLinks members = source.CollectPaths(SkipHidden | SkipLocked);
        RemoveHidden(*object, members);
        members = ClipPaths(*object, members, made_);
        paths.insert(paths.end(), members.begin(), members.end());
    }
    seen_.emplace();
    for (size_t i = 0; i < paths.size(); ++i) {
        const auto* picture = dynamic_cast<const CVX_VornObjectImage*>(paths[i]);
        if (!picture) {
            seen_->push_back(paths[i]);
            continue;
        }
        ObjectPtr figure = MakeFigureOutline(std::span(paths).subspan(i));
        if (ObjectPtr opaque_part = figure ? TraceOpaquePart(*picture) : nullptr)
            figure = std::move(opaque_part);
        else if (ObjectPtr outline = MakePictureOutline(*picture))
            (figure ? grounds_ : *seen_).push_back(made_.emplace_back(std::move(outline)).get());
        if (figure)
            seen_->push_back(made_.emplace_back(std::move(figure)).get());
    }
}

void ShadowLayerMaker::ChooseSources(const ShadowLayerSettings& settings)
{
    const std::tuple wanted(settings.blackout, settings.fabric, settings.print_and_cut);
    if (std::exchange(sources_for_, wanted) == wanted)
        return;
    offset_.Reset();
    if (!settings.fabric) {
        if (!seen_)
            CollectSeen();
        offset_.AddObjects(*seen_);
        if (!settings.print_and_cut)
            offset_.AddObjects(grounds_);
        return;
    }
    if (!fabric_trace_) {
        CVX_VornObjectUtilsBlurTrace tracer;
        tracer.AddObjects(objects_);
        fabric_trace_ = tracer.Trace();
    }
    if (fabric_trace_)
        offset_.AddObject(fabric_trace_.get());
}

ObjectPtr ShadowLayerMaker::BuildShadow(const ShadowLayerSettings& settings, bool fit_curves)
{
    ChooseSources(settings);
    CVX_OffsetRequest request;
    request.CloseFilled = true;
    request.JoinKind = settings.join;
    request.Distance = settings.size * InternalUnitsFactor * (settings.inset ? -1 : 1);
    request.MiterLimit = std::max(settings.miter, 0.0);
    request.FitCurves = fit_curves;
    request.SkipInnerSubpaths = settings.blackout;

    std::vector<ShapePtr> layers;
    for (ShapePtr layer = offset_.CreateOffset(request, SkipHidden | SkipLocked); !IsEmpty(layer);) {
        if (layers.empty() && settings.blackout)
            layer->Path().RemoveInnerSubpaths();
        PaintLayer(*layer, settings, static_cast<int>(layers.size()));
        layers.push_back(std::move(layer));
        if (std::ssize(layers) >= settings.layer_count)
            break;
        request.Distance *= settings.variance;
        CVX_VornObjectUtilsOffset next;
        next.AddObject(layers.back().get());
        layer = next.CreateOffset(request);
    }
    if (layers.size() < 2)
        return layers.empty() ? nullptr : std::move(layers.front());

    if (!settings.inset) // the largest lies at the bottom
        std::ranges::reverse(layers);
    auto group = std::make_unique<CVX_VornObjectGroup>();
    for (ShapePtr& layer : layers)
        group->AddChild(std::move(layer));
    return group;
}
