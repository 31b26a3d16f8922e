#include "operations/path_conversion.h"

#include "document/effects/dash.h"
#include "document/objects/object_tree.h"
#include "operations/results.h"

ShapePtr CVX_VornObjectUtilsPath::ConvertShape(CVX_VornObject& shape)
{
    ShapePtr plain = MakePlainShape(shape);
    CVX_VornObjectDash dashes;
    if (shape.HasDash() && dashes.BuildFromSource(shape)) {
        plain->Path().Clear();
        AppendShownContours(dashes, plain->Path());
        plain->SetDashStyle(nullptr, false);
    }
    return plain;
}

ObjectPtr CVX_VornObjectUtilsPath::ConvertText(const CVX_VornObject& text, GlyphContainer container)
{
    ObjectPtr letters = std::make_unique<CVX_VornObjectGroup>();
    if (container == GlyphContainer::Folder)
        letters = std::make_unique<CVX_VornObjectGroupFolder>();
    text.CopyProperties(*letters, CopyLabels);
    for (const ObjectPtr& glyph : text.Children())
        letters->AddChild(ConvertShape(*glyph));
    return letters;
}

// Dashes that became outlines enclose nothing of the area.
static ObjectPtr WithItsArea(ShapePtr dashes, const CVX_VornObject& shape)
{
    if (!shape.HasDash() || !shape.HasFill())
        return dashes;
    ShapePtr area = MakePlainShape(shape);
    area->SetDashStyle(nullptr, false);
    area->SetStrokeType(StrokeType::None);
    area->SetCutDrawType(CutDrawType::PrintCutPrint); // the dashes alone are cut
    dashes->SetFillType(FillType::None);
    auto group = std::make_unique<CVX_VornObjectGroup>();
    shape.CopyProperties(*group, CopyLabels);
    group->AddChild(std::move(area));
    group->AddChild(std::move(dashes));
    return group;
}

CVX_VornObject* CVX_VornObjectUtilsPath::ConvertObject(CVX_VornObject& object, GlyphContainer container)
{
    ObjectPtr plain;
    if (const CVX_VornObject* text =
            object.GetType() == CVX_VornObjectType::Text ? &object : GetTextOfGroupPath(object)) {
        plain = ConvertText(*text, container);
    } else if (object.GetType() == CVX_VornObjectType::Shape) {
        plain = WithItsArea(ConvertShape(object), object);
    } else if (object.HasChildGeometry()) {
        for (CVX_VornObject* child : ChildrenOf(object))
            ConvertObject(*child, container);
    }
    CVX_VornObject* placed = plain ? PutInPlaceOf(object, std::move(plain)) : nullptr;
    return placed ? placed : &object;
}

ObjectLinks CVX_VornObjectUtilsPath::ConvertToPaths()
{
    ObjectLinks successors;
    for (CVX_VornObject* source : Sources())
        successors.push_back(ConvertObject(*source));
    Reset();
    return successors;
}

// Copies

static void CopyObject(const CVX_VornObject& object, CVX_VornObject& target, bool folders)
{
    if (const CVX_VornObject* text = GetTextOfGroupPath(object)) {
        auto letters = std::make_unique<CVX_VornObjectGroup>();
        text->CopyProperties(*letters, CopyLabels);
        CopyObject(*text, *letters, false);
        target.AddChild(std::move(letters));
    } else if (!object.Children().empty()) {
        if (folders)
            target.AddChild(std::make_unique<CVX_VornObjectGroupFolder>());
        CVX_VornObject& inner = folders ? *target.Children().back() : target;
        for (const ObjectPtr& child : object.Children())
            CopyObject(*child, inner, folders);
    } else if (HasContours(object) && !object.Path().Subpaths().empty()) {
        target.AddChild(MakePlainShape(object));
    }
}

ObjectPtr CVX_VornObjectUtilsShapeCopy::CopyShapes(const CVX_ShapeCopyOptions& options) const
{
    auto group = std::make_unique<CVX_VornObjectGroup>();
    for (const CVX_VornObject* source : Sources())
        CopyObject(*source, *group, options.folders);
    if (group->Children().size() > 1 || (options.keep_group && !group->Children().empty()))
        return group;
    return group->DetachChild(group->GetChild(0));
}
