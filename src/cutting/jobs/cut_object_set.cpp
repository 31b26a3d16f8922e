#include "cutting/jobs/cut_object_set.h"

#include "cutting/catalogue/tool_data.h"
#include "cutting/jobs/color_groups.h"
#include "document/effects/clipping.h"
#include "document/effects/effect_settings.h"
#include "document/objects/object_containers.h"
#include "document/objects/object_extras.h"
#include "document/objects/object_tree.h"
#include "document/project/page.h"
#include "operations/clusters.h"
#include "operations/crop.h"
#include "operations/seen_paths.h"
#include "platform/system/cancel.h"

namespace {

bool HasType(const CVX_VornObject& object, CutDrawType wanted)
{
    return CutDrawTypeOf(object) == wanted;
}

bool IsWelded(const CVX_VornObject& object)
{
    bool weld = false;
    object.IsWeld(weld);
    return weld;
}

bool LookAlike(const CVX_VornObject& a, const CVX_VornObject& b)
{
    const auto share = [both = std::array{&a, &b}]<class Value>(Agreement (CVX_VornObject::*getter)(Value&) const) {
        Value value{};
        return CommonValue(both, getter, value) != Agreement::Differ;
    };
    using Object = CVX_VornObject;
    return share(&Object::GetFillType) && share(&Object::GetFillColor) && share(&Object::GetFillOpacity) &&
           share(&Object::GetGradient) && share(&Object::GetPatternFill) && share(&Object::GetStrokeType) &&
           share(&Object::GetStrokeColor) && share(&Object::GetStrokeOpacity) && share(&Object::GetStrokeWidth) &&
           share(&Object::GetBlendMode) && a.GetDashStyle() == b.GetDashStyle();
}

bool HaveSameLineFill(const CVX_VornObject& a, const CVX_VornObject& b)
{
    const CVX_LineFillSettings *fill = a.GetLineFillSettings(), *other = b.GetLineFillSettings();
    return fill && other ? *fill == *other : fill == other;
}

// Only what goes onto one sheet with one tool becomes one outline; in a picture, what looks alike.
bool MayBecomeOne(const CVX_VornObject& a, const CVX_VornObject& b, const CVX_VornCutPrepareOptions& options)
{
    const auto share = [&](auto get) { return get(a) == get(b); };
    if ((options.selection_only && !share(std::mem_fn(&CVX_VornObject::IsSelected))) || !HaveSameLineFill(a, b))
        return false;
    if (!options.dash)
        return share(CutDrawTypeOf) && LookAlike(a, b);
    const auto get_action = [](const CVX_VornObject& object) { // the blade cuts alike what is printed and what isn't
        const CutDrawType type = CutDrawTypeOf(object);
        return type == CutDrawType::PrintCutCut ? CutDrawType::Cut : type;
    };
    const auto get_holder = [&](const CVX_VornObject& object) {
        return HolderOf(object) < options.holders ? HolderOf(object) : 0;
    };
    const auto get_material = [](const CVX_VornObject& object) {
        const CVX_VornCutMaterialPreset* preset = object.PeekCutMaterialPreset();
        return preset ? preset->name : std::wstring();
    };
    const bool each_pen = options.each_pen && CutDrawTypeOf(a) == CutDrawType::Draw;
    return share(get_action) && share(get_holder) && (!options.each_color || HaveSameColor(a, b, options.by_stroke)) &&
           (!options.each_material || share(get_material)) && (!each_pen || HaveSameColor(a, b, true));
}

} // namespace

CutDrawType CutDrawTypeOf(const CVX_VornObject& object)
{
    CutDrawType type = CutDrawType::Cut;
    object.GetCutDrawType(type);
    return type;
}

int32_t HolderOf(const CVX_VornObject& object)
{
    int32_t holder = 0;
    object.GetTool(holder);
    return holder;
}

ObjectLinks GetCutLines(CVX_VornObject& prepared)
{
    if (!prepared.IsContainer())
        return {&prepared};
    ObjectLinks lines;
    prepared.CollectLeaves(lines, 0);
    std::erase_if(lines, [](const CVX_VornObject* line) { return !line->CanBeCut(); });
    return lines;
}

Bounds GetCutBounds(const ObjectLinks& prepared)
{
    std::optional<Bounds> all;
    for (CVX_VornObject* object : prepared) {
        for (const CVX_VornObject* line : GetCutLines(*object)) {
            const bool has_stones = line->GetRhinestoneSettings(); // they lie astride its outline
            const Bounds& bounds = has_stones ? line->GetEffectivePath().outlineBounds : line->GetBounds();
            if (bounds.Width() == 0 && bounds.Height() == 0)
                continue;
            all = all.value_or(bounds);
            all->Include(bounds);
        }
    }
    return all.value_or(Bounds());
}

bool IsForBlade(const CVX_VornObject& object)
{
    const CutDrawType type = CutDrawTypeOf(object);
    return type != CutDrawType::Draw && type != CutDrawType::PrintCutPrint && type != CutDrawType::Creasing;
}

// Sources

void CVX_VornCutObjectSet::AddObjects(const ObjectLinks& objects)
{
    const bool had_sources = !sources_.empty();
    sources_.insert(sources_.begin(), objects.begin(), objects.end());
    if (had_sources)
        sources_.erase(std::unique(sources_.begin(), sources_.end()), sources_.end());
}

void CVX_VornCutObjectSet::AddDocumentObjects(CVX_VornPage& page)
{
    ObjectLinks objects;
    page.Root().CollectCuttable(objects);
    AddObjects(objects);
}

void CVX_VornCutObjectSet::AddDocumentObjectsWithImages(CVX_VornPage& page)
{
    AddDocumentObjects(page);
    ObjectLinks images;
    page.Root().CollectImages(images);
    images_.insert(images_.begin(), images.begin(), images.end());
}

void CVX_VornCutObjectSet::Clear()
{
    *this = {};
}

// Preparing

void CVX_VornCutObjectSet::Prepare(const CVX_VornCutPrepareOptions& options)
{
    prepared_.clear();
    dash_objects_.clear();
    clip_results_.clear();
    weld_results_.clear();
    shown_copies_.clear();
    shown_.clear();
    for (CVX_VornObject* source : sources_) {
        source->ClearStandIns();
        if (options.dash && GetClip(*source) && source->CanBeCut())
            AppendSeenParts(*source, shown_, shown_copies_);
        else
            shown_.push_back(source);
    }

    if (options.weld) {
        Weld(options);
    } else {
        for (CVX_VornObject* source : shown_)
            KeepUnwelded(*source);
    }
    if (options.clip)
        ClipToMat(options.area);
    if (options.dash)
        ApplyDashes();
    TakeStandIns(options.dash);
}

void CVX_VornCutObjectSet::Weld(const CVX_VornCutPrepareOptions& options)
{
    struct Candidates { // that may become one, which is drawn where its last part lies
        ObjectLinks parts;
        std::vector<Bounds> places; // side by side they are searched much faster
        bool covers_others = false;
    };
    std::vector<Candidates> candidates;
    for (CVX_VornObject* source : shown_) {
        if (IsCancelled())
            return;
        // A picture has no outline to add, and would vanish in the union; holes for stones and stitches would suffer.
        const bool is_welded = IsWelded(*source) && source->GetType() != CVX_VornObjectType::Image &&
                               !source->GetRhinestoneSettings() && !source->GetPierceSettings();
        auto found = std::ranges::find_if(candidates, [&](const Candidates& below) {
            return is_welded && !below.covers_others && MayBecomeOne(*source, *below.parts.back(), options);
        });
        const Bounds& place = source->GetBounds();
        if (is_welded) {
            if (found == candidates.end())
                found = candidates.emplace(found);
            found->parts.push_back(source);
            found->places.push_back(place);
        } else {
            KeepUnwelded(*source);
        }
        for (auto below = candidates.begin(); below != candidates.end() && !options.dash; ++below) {
            if (below != found && !below->covers_others)
                below->covers_others =
                    std::ranges::any_of(below->places, [&](const Bounds& part) { return part.Overlaps(place); });
        }
    }
    std::vector<CVX_ObjectCluster> clusters;
    for (const Candidates& each : candidates)
        std::ranges::move(FindIntersectingShapes(each.parts), std::back_inserter(clusters));
    for (const CVX_ObjectCluster& cluster : clusters) {
        if (IsCancelled())
            return;
        CVX_VornObject& first = *cluster.Objects.front();
        CVX_ClipParams params = {.FitCurves = options.simplify};
        const CVX_LineFillSettings* line_fill = first.GetLineFillSettings();
        if (line_fill) // all have the same
            params.PathListFlags = ShadowPath;
        ObjectPtr united = UnionObjectList(cluster.Objects, params);
        if (!united && options.dash)
            united = OutlineOverlaps(first);
        if (!united || united->CountPoints(true) == 0) {
            for (CVX_VornObject* member : cluster.Objects)
                KeepUnwelded(*member);
            continue;
        }
        first.CopyToolSettingsTo(*united);
        united->SetCutDrawType(CutDrawTypeOf(first)); // after the preset, which has a say in it
        united->SetWeld(false);
        // Else a fold line on a card would perforate its outline.
        if (!std::ranges::all_of(cluster.Objects, &CVX_VornObject::HasDash))
            united->SetDashStyle(nullptr, false);
        if (line_fill)
            united->SetLineFillSettings(line_fill, true);
        first.GetStandIns().weld_result = weld_results_.emplace_back(std::move(united)).get();
    }
}

// Objects that are to be welded are neither clipped nor dashed, so the flag goes for a while.
void CVX_VornCutObjectSet::KeepUnwelded(CVX_VornObject& source)
{
    if (!IsWelded(source))
        return;
    ObjectLinks leaves;
    source.CollectLeaves(leaves, 0);
    std::ranges::copy_if(leaves, std::back_inserter(to_weld_again_), [](auto* leaf) { return IsWelded(*leaf); });
    source.SetWeld(false);
}

void CVX_VornCutObjectSet::ClipToMat(const Bounds& area)
{
    ObjectLinks crossing;
    for (CVX_VornObject* source : shown_)
        source->MarkIfOutsideRect(area.left, area.right, area.top, area.bottom, crossing);
    for (const ObjectPtr& result : weld_results_)
        result->MarkIfOutsideRect(area.left, area.right, area.top, area.bottom, crossing);

    constexpr double K = InternalUnitsFactor;
    const Bounds mat = {area.left * K, area.top * K, area.right * K, area.bottom * K};
    for (CVX_VornObject* object : crossing) {
        if (IsCancelled())
            return;
        ObjectPtr part = CropToRect(*object, mat, CropMode::Outline);
        if (part->CountPoints(true) == 0)
            continue;
        object->GetStandIns().clipped_copy = clip_results_.emplace_back(std::move(part)).get();
    }
}

void CVX_VornCutObjectSet::ApplyDashes()
{
    for (const ObjectPtr& result : weld_results_)
        result->BuildDash();
    for (const ObjectPtr& result : clip_results_)
        result->BuildDash();
    for (CVX_VornObject* source : shown_)
        source->BuildDash();
}

// The links to what was made end here: jobs ask a prepared object for its part in their tile, or else for itself.
void CVX_VornCutObjectSet::TakeStandIns(bool dashes)
{
    for (CVX_VornObject* source : shown_) {
        CVX_VornObject* object = source->GetCutObjectForJob(FlagIf(dashes, TakeDash), nullptr);
        if (object && !dashes && object->GetType() == CVX_VornObjectType::Dash) // from before
            object = object->GetSourceObject();
        if (!object || object->IsOutsideArea()) // a union beside the mat
            continue;
        if (object != source && object->GetType() == CVX_VornObjectType::Dash) {
            dash_objects_.emplace_back(object);
            object->SetSourceObject(nullptr); // it is selected or not as of now, like the others
        }
        object->order = source->order;
        prepared_.push_back(object);
    }
    for (CVX_VornObject* object : std::exchange(to_weld_again_, {}))
        object->SetWeld(true);
    for (CVX_VornObject* source : shown_)
        source->ClearStandIns();
    for (CVX_VornObject* object : prepared_) {
        if (IsWelded(*object)) // without a substitute it would not be cut
            object->GetStandIns().weld_substitute = object;
    }
}

// Collecting

static bool HasSelected(const CVX_VornObject& object) // of a cropped group one member may be
{
    return object.IsSelected() ||
           std::ranges::any_of(object.Children(), [](const ObjectPtr& child) { return HasSelected(*child); });
}

void CVX_VornCutObjectSet::CollectVisibleObjects(ObjectLinks& out, OutputFlags flags) const
{
    const auto is_left_out = [flags](const CVX_VornObject& object) {
        return (flags.Has(OutputFlag::NoImages) && object.GetType() == CVX_VornObjectType::Image) ||
               (flags.Has(OutputFlag::NoPrintCutPrint) && HasType(object, CutDrawType::PrintCutPrint)) ||
               (flags.Has(OutputFlag::NoPrintCutCut) && HasType(object, CutDrawType::PrintCutCut));
    };
    for (CVX_VornObject* object : prepared_) {
        if (!object->IsVisible() || (flags.Has(OutputFlag::SelectedOnly) && !HasSelected(*object)))
            continue;
        if (GetClip(*object) || !is_left_out(*object))
            out.push_back(object);
    }
}

void CVX_VornCutObjectSet::CollectVisibleWithImages(ObjectLinks& out) const
{
    std::ranges::copy_if(prepared_, std::back_inserter(out), [](const CVX_VornObject* object) {
        return object->IsVisible() && !HasType(*object, CutDrawType::PrintCutPrint);
    });
    std::ranges::copy_if(images_, std::back_inserter(out), &CVX_VornObject::IsVisible);
}
