// What the selected objects have in common, and setting it on all of them.
#include "cutting/catalogue/material_preset.h"
#include "document/objects/object_containers.h"
#include "document/objects/object_tree.h"
#include "document/project/selection.h"

namespace {

// As CommonValue, but what objects that differ report is the code that leaves them so.
template<class Code>
Agreement CommonCode(const ObjectLinks& objects, Agreement (CVX_VornObject::*getter)(Code&) const, Code& out, Code keep)
{
    const Agreement agreement = CommonValue(objects, getter, out);
    if (agreement == Agreement::Differ)
        out = keep;
    return agreement;
}

// As CommonValue, but nothing is given out when the objects differ.
Agreement CommonNumber(const ObjectLinks& objects, Agreement (CVX_VornObject::*getter)(double&) const, double& out)
{
    double value = out;
    const Agreement agreement = CommonValue(objects, getter, value);
    if (agreement == Agreement::Same)
        out = value;
    return agreement;
}

// Of pens, gradients and patterns: the first one that there is. Objects without one agree with each other.
template<class Held>
Agreement CommonHeld(const ObjectLinks& objects, Agreement (CVX_VornObject::*getter)(const Held*&) const,
                     const Held*& out, bool ignore_later_missing)
{
    out = nullptr;
    bool differs = false;
    for (size_t i = 0; i < objects.size(); ++i) {
        const Held* held = nullptr;
        differs |= (objects[i]->*getter)(held) == Agreement::Differ;
        if (i > 0 && (held || !ignore_later_missing))
            differs |= !IsSameValue(held, out);
        if (!out)
            out = held;
    }
    if (objects.empty())
        return Agreement::Empty;
    return differs ? Agreement::Differ : Agreement::Same;
}

// Of effect settings: what the first object has.
template<class Settings>
Agreement CommonSettings(const ObjectLinks& objects, const Settings* (CVX_VornObject::*getter)() const, Settings& out)
{
    if (objects.empty())
        return Agreement::Empty;
    const Settings* first = (objects.front()->*getter)();
    if (first)
        out = *first;
    for (const CVX_VornObject* object : objects) {
        const Settings* own = (object->*getter)();
        if (!own != !first || (own && *own != *first))
            return Agreement::Differ;
    }
    return Agreement::Same;
}

} // namespace

// Fill and stroke

Agreement CVX_VornSelection::GetCommonFillType(FillType& out) const
{
    return CommonCode(objects_, &CVX_VornObject::GetFillType, out, FillType::Keep);
}

Agreement CVX_VornSelection::GetCommonStrokeType(StrokeType& out) const
{
    return CommonCode(objects_, &CVX_VornObject::GetStrokeType, out, StrokeType::Keep);
}

Agreement CVX_VornSelection::GetCommonFillColor(CVX_VornColor& out) const
{
    return CommonValue(objects_, &CVX_VornObject::GetFillColor, out);
}

Agreement CVX_VornSelection::GetCommonStrokeColor(CVX_VornColor& out) const
{
    return CommonValue(objects_, &CVX_VornObject::GetStrokeColor, out);
}

Agreement CVX_VornSelection::GetCommonFillOpacity(double& out) const
{
    return CommonNumber(objects_, &CVX_VornObject::GetFillOpacity, out);
}

Agreement CVX_VornSelection::GetCommonStrokeOpacity(double& out) const
{
    return CommonNumber(objects_, &CVX_VornObject::GetStrokeOpacity, out);
}

Agreement CVX_VornSelection::GetCommonPen(const CVX_VornPen*& out) const
{
    return CommonHeld(objects_, &CVX_VornObject::GetPen, out, false);
}

Agreement CVX_VornSelection::GetCommonGradient(const CVX_VornGradient*& out) const
{
    return CommonHeld(objects_, &CVX_VornObject::GetGradient, out, false);
}

Agreement CVX_VornSelection::GetCommonPatternFill(const CVX_VornPatternFill*& out) const
{
    return CommonHeld(objects_, &CVX_VornObject::GetPatternFill, out, true);
}

CVX_VornLineStyle* CVX_VornSelection::GetCommonDashStyle() const
{
    CVX_VornLineStyle* common = objects_.empty() ? nullptr : objects_.front()->GetDashStyle();
    for (const CVX_VornObject* object : objects_) {
        if (object->GetDashStyle() != common)
            return nullptr;
    }
    return common;
}

// Shadows and effects

Agreement CVX_VornSelection::GetCommonStyle(ObjectStyle& out) const
{
    return CommonValue(objects_, &CVX_VornObject::GetStyle, out);
}

Agreement CVX_VornSelection::GetCommonShadowType(ShadowType& out) const
{
    return CommonCode(objects_, &CVX_VornObject::GetShadowType, out, ShadowType::Keep);
}

Agreement CVX_VornSelection::GetCommonShadowSize(double& out) const
{
    return CommonValue(objects_, &CVX_VornObject::GetShadowSize, out);
}

Agreement CVX_VornSelection::GetCommonShadowParam(double& out) const
{
    return CommonValue(objects_, &CVX_VornObject::GetShadowParam, out);
}

Agreement CVX_VornSelection::GetCommonLatticeSettings(CVX_LatticeSettings& out) const
{
    return CommonSettings(objects_, &CVX_VornObject::GetLatticeSettings, out);
}

Agreement CVX_VornSelection::GetCommonLineFillSettings(CVX_LineFillSettings& out) const
{
    return CommonSettings(objects_, &CVX_VornObject::GetLineFillSettings, out);
}

// Cutting

Agreement CVX_VornSelection::GetCommonCutDrawType(CutDrawType& out) const
{
    return CommonCode(objects_, &CVX_VornObject::GetCutDrawType, out, CutDrawType::Keep);
}

Agreement CVX_VornSelection::GetCommonTool(int32_t& out) const
{
    return CommonValue(objects_, &CVX_VornObject::GetTool, out);
}

Agreement CVX_VornSelection::GetCommonCutMaterialPreset(CVX_VornCutMaterialPreset& out) const
{
    if (objects_.empty())
        return Agreement::Empty;
    const Agreement first = objects_.front()->GetCutMaterialPreset(out);
    for (const CVX_VornObject* object : objects_) {
        CVX_VornCutMaterialPreset preset;
        const Agreement agreement = object->GetCutMaterialPreset(preset);
        if (agreement == Agreement::Differ || agreement != first || !preset.IsSame(out))
            return Agreement::Differ;
    }
    return Agreement::Same;
}

Agreement CVX_VornSelection::GetCommonClipMode(ClipMode& out) const
{
    if (objects_.empty() || !std::ranges::all_of(objects_, [](const CVX_VornObject* object) {
            return object->GetType() == CVX_VornObjectType::Group;
        }))
        return Agreement::Empty;
    const ClipMode mode = objects_.front()->GetClipMode();
    if (std::ranges::any_of(objects_, [&](const CVX_VornObject* object) { return object->GetClipMode() != mode; }))
        return Agreement::Differ;
    out = mode;
    return Agreement::Same;
}

// Setting

void CVX_VornSelection::SetFillType(FillType type)
{
    for (CVX_VornObject* object : objects_)
        object->SetFillType(type);
}

void CVX_VornSelection::SetStrokeType(StrokeType type)
{
    for (CVX_VornObject* object : objects_)
        object->SetStrokeType(type);
}

void CVX_VornSelection::SetPatternFill(const CVX_VornPatternFill* fill)
{
    for (CVX_VornObject* object : objects_)
        object->SetPatternFill(fill);
}

void CVX_VornSelection::SetPen(const CVX_VornPen* pen)
{
    for (CVX_VornObject* object : objects_)
        object->SetPen(pen);
}

void CVX_VornSelection::SetGradient(const CVX_VornGradient* gradient)
{
    const Bounds bounds = GetBounds();
    for (CVX_VornObject* object : objects_)
        object->SetGradient(gradient, &bounds);
}

void CVX_VornSelection::SetStyle(ObjectStyle style, bool rebuild)
{
    for (CVX_VornObject* object : objects_)
        object->SetStyle(style, rebuild);
}

void CVX_VornSelection::SetShadowType(ShadowType type)
{
    for (CVX_VornObject* object : objects_)
        object->SetShadowType(type, true);
}

void CVX_VornSelection::SetShadowSize(double size)
{
    for (CVX_VornObject* object : objects_)
        object->SetShadowSize(size);
}

void CVX_VornSelection::SetCutDrawType(CutDrawType type)
{
    for (CVX_VornObject* object : objects_)
        object->SetCutDrawType(type);
}

void CVX_VornSelection::SetCutMaterialPreset(const CVX_VornCutMaterialPreset* preset)
{
    for (CVX_VornObject* object : objects_)
        object->SetCutMaterialPreset(preset);
}

void CVX_VornSelection::SetLatticeSettings(const CVX_LatticeSettings* settings)
{
    for (CVX_VornObject* object : objects_)
        object->SetLatticeSettings(settings, true);
}

void CVX_VornSelection::SetLineFillSettings(const CVX_LineFillSettings* settings)
{
    for (CVX_VornObject* object : objects_)
        object->SetLineFillSettings(settings, true);
}

void CVX_VornSelection::SetPierceSettings(const double* spacing)
{
    for (CVX_VornObject* object : objects_)
        object->SetPierceSettings(spacing, true);
}

bool CVX_VornSelection::ApplyRhinestoneSettings(const CVX_RhinestoneSettings* settings, int* out_count)
{
    for (CVX_VornObject* object : objects_)
        object->SetRhinestoneSettings(settings, true);
    if (out_count) {
        *out_count = 0;
        for (const CVX_VornObject* object : objects_)
            *out_count += CountObjectStones(*object);
    }
    return true;
}

// Recording how the objects look

void CVX_VornSelection::AddAppearanceUndoItems(CVX_UndoRecorder& undo)
{
    for (CVX_VornObject* object : objects_)
        undo.AppearanceChanges(*object);
}

namespace {

void RecordWithAllBelow(CVX_VornObject& object, CVX_UndoRecorder& undo, CVX_UndoRecorder::Property property)
{
    undo.PropertyChanges(object, property);
    for (const ObjectPtr& child : object.Children())
        RecordWithAllBelow(*child, undo, property);
}

} // namespace

void CVX_VornSelection::AddSimpleAppearanceUndoItems(CVX_UndoRecorder& undo, CVX_UndoRecorder::Property property)
{
    for (CVX_VornObject* object : objects_)
        RecordWithAllBelow(*object, undo, property);
}
