#include "document/effects/offset.h"

#include "document/effects/polygons.h"
#include "platform/system/cancel.h"

#include <map>

struct CVX_VornObjectUtilsOffset::Preview {
    CVX_VornObject* object;
    Polygons polygons;
    ShapePtr outline;
};

CVX_VornObjectUtilsOffset::CVX_VornObjectUtilsOffset() = default;
CVX_VornObjectUtilsOffset::~CVX_VornObjectUtilsOffset() = default;

void CVX_VornObjectUtilsOffset::OnSourcesChanged()
{
    united_.reset();
    ClearPreviews();
}

// Pictures have no outline.
ObjectLinks CVX_VornObjectUtilsOffset::CollectOutlined(CollectFlags flags) const
{
    ObjectLinks objects = CollectPaths(flags);
    std::erase_if(objects, [](const CVX_VornObject* object) { return object->GetType() == CVX_VornObjectType::Image; });
    return objects;
}

ShapePtr CVX_VornObjectUtilsOffset::CreateOffset(const CVX_OffsetRequest& request, CollectFlags flags)
{
    if (!united_)
        united_ = std::make_unique<Polygons>(UnionObjectsToPolygons(CollectOutlined(flags), request, false));
    ShapePtr outline = OffsetPolygonsToShape(*united_, request);
    if (!IsCancelled())
        return outline;
    united_.reset(); // perhaps it isn't whole
    return nullptr;
}

// Previews

void CVX_VornObjectUtilsOffset::BuildPreviews(const CVX_OffsetRequest& request)
{
    if (previews_.empty()) {
        CVX_ClipParams outlines;
        outlines.PathListFlags = ShadowPath;
        for (CVX_VornObject* object : CollectOutlined(0))
            previews_.push_back({object, UnionObjectsToPolygons({object}, outlines, false), nullptr});
    }
    for (Preview& preview : previews_) {
        preview.outline = OffsetPolygonsToShape(preview.polygons, request);
        preview.outline->SetFillType(FillType::None);
        preview.outline->SetStrokeColor(CVX_VornColor::FromColorRef(0));
    }
    if (IsCancelled())
        ClearPreviews();
}

ObjectLinks CVX_VornObjectUtilsOffset::GetPreviews() const
{
    ObjectLinks outlines;
    for (const Preview& preview : previews_)
        outlines.push_back(preview.outline.get());
    return outlines;
}

void CVX_VornObjectUtilsOffset::ClearPreviews()
{
    previews_.clear();
}

// The outlines are in page coordinates, and take what shadows and blackouts add into account already.
ObjectLinks CVX_VornObjectUtilsOffset::CommitPreviews()
{
    std::map<CVX_VornObject*, std::unique_ptr<CVX_VornObjectGroup>> texts; // and what takes their places
    for (const Preview& preview : previews_) {
        CVX_VornObject& object = *preview.object;
        CVX_VornObject* parent = object.GetParent();
        if (object.GetType() == CVX_VornObjectType::Glyph && parent && parent->GetType() == CVX_VornObjectType::Text) {
            std::unique_ptr<CVX_VornObjectGroup>& group = texts[parent];
            if (!group) {
                group = std::make_unique<CVX_VornObjectGroup>();
                parent->CopyProperties(*group, CopyNames | CopyVisibility);
            }
            auto letter = std::make_unique<CVX_VornObjectShape>();
            letter->Path().AppendCopy(&preview.outline->Path());
            object.CopyProperties(*letter, CopyEverything & ~(CopyShadow | CopyObjectStyle));
            group->AddChild(std::move(letter));
            continue;
        }
        object.CommitTopLevel(0);
        object.ApplyIdentity(BakePoints);
        object.SetStyle(ObjectStyle::Normal, true);
        object.Path().Clear();
        object.Path().AppendCopy(&preview.outline->Path());
        object.Path().UpdateBoundsAndNotify();
        object.RebuildEffects();
        object.MarkModified();
    }
    ObjectLinks successors = Sources();
    for (auto& [text, group] : texts) {
        CVX_VornObject* parent = text->GetParent(); // a path without its text wouldn't be seen
        CVX_VornObject* whole = parent && parent->GetType() == CVX_VornObjectType::GroupPath ? parent : text;
        const auto goes = [&](const CVX_VornObject* source) {
            return source == whole || whole->ContainsObjectBelow(source);
        };
        std::ranges::replace_if(successors, goes, static_cast<CVX_VornObject*>(group.get()));
        ReplaceObject(*whole, std::move(group));
    }
    Reset();
    return successors;
}

ShapePtr CVX_VornObjectUtilsOffset::OffsetObject(const CVX_VornObject& object, const CVX_OffsetRequest& request)
{
    // Computed in the size in which it is seen, or the outline of a small shape that was enlarged would be coarse.
    const double scale = GetLargestScale(object.GetWorldMatrix());
    if (!(scale > 0))
        return nullptr;
    CVX_VornObjectShape original;
    FillRule rule = FillRule::EvenOdd;
    object.GetFillRule(rule);
    original.SetFillRule(rule);
    if (!object.HasFill())
        original.SetFillType(FillType::None);
    for (const auto& contour : object.Path().Subpaths())
        original.Path().AddSubpath(contour->CloneFromOriginal());
    original.Path().TransformBake({scale, 0, 0, 0, scale, 0, 0, 0, 1});
    CVX_OffsetRequest scaled = request;
    scaled.Distance *= scale;
    ShapePtr outline = OffsetObjectToShape(original, scaled);
    outline->Path().TransformBake({1 / scale, 0, 0, 0, 1 / scale, 0, 0, 0, 1});
    return outline->Path().Subpaths().empty() ? nullptr : std::move(outline);
}
