// What a cut does with objects, and the states that they are in.
#include "cutting/catalogue/material_preset.h"
#include "cutting/catalogue/tool_data.h"
#include "document/effects/dash.h"
#include "document/objects/object_containers.h"
#include "document/objects/object_extras.h"

namespace {

// Stores a value that isn't part of the look: a change counts, but marks nothing.
template<class Value>
void Store(Value& held, Value value)
{
    if (held == value)
        return;
    held = value;
    ++ObjectChangeCounter;
}

} // namespace

// Cutting

Agreement CVX_VornObject::GetCutDrawType(CutDrawType& out) const
{
    if (IsContainer())
        return CommonValue(children_, &CVX_VornObject::GetCutDrawType, out);
    out = cutdraw_type_;
    return Agreement::Same;
}

void CVX_VornObject::SetCutDrawType(CutDrawType type)
{
    if (type == CutDrawType::Keep)
        return;
    if (IsContainer()) {
        PassToCut(*this, [&](CVX_VornObject& child) { child.SetCutDrawType(type); });
        return;
    }
    Store(cutdraw_type_, type);
    ToEffects(*this, AllStyledEffects, [&](CVX_VornObject& effect) { effect.SetCutDrawType(type); });
}

void CVX_VornObject::SetCutIfDraw()
{
    if (IsContainer())
        PassToCut(*this, &CVX_VornObject::SetCutIfDraw);
    else if (cutdraw_type_ == CutDrawType::Draw)
        SetCutDrawType(CutDrawType::Cut);
}

void CVX_VornObject::SetDrawIfNotDraw()
{
    SetCutDrawType(CutDrawType::Draw);
}

Agreement CVX_VornObject::GetTool(int32_t& out) const
{
    if (IsContainer())
        return CommonValue(children_, &CVX_VornObject::GetTool, out);
    out = holder_;
    return Agreement::Same;
}

void CVX_VornObject::SetTool(int32_t holder)
{
    if (IsContainer())
        PassToCut(*this, [&](CVX_VornObject& child) { child.SetTool(holder); });
    else
        Store(holder_, std::max(holder, 0));
}

Agreement CVX_VornObject::IsWeld(bool& out) const
{
    if (IsContainer())
        return CommonValue(children_, &CVX_VornObject::IsWeld, out);
    out = weld_;
    return Agreement::Same;
}

void CVX_VornObject::SetWeld(bool weld)
{
    if (IsContainer())
        PassToCut(*this, [&](CVX_VornObject& child) { child.SetWeld(weld); });
    else
        Store(weld_, weld);
}

// Material presets. A group has one of its own, which its children get too.

const CVX_VornCutMaterialPreset* CVX_VornObject::PeekCutMaterialPreset() const
{
    return extras_ ? extras_->cut_preset.get() : nullptr;
}

Agreement CVX_VornObject::GetCutMaterialPreset(CVX_VornCutMaterialPreset& out) const
{
    if (const CVX_VornCutMaterialPreset* own = PeekCutMaterialPreset()) {
        out.CopyFrom(*own);
        return Agreement::Same;
    }
    out.name = L"";
    if (!IsContainer() || children_.empty())
        return Agreement::Empty;

    const Agreement first = children_.front()->GetCutMaterialPreset(out);
    if (first == Agreement::Differ)
        return first;
    for (const ObjectPtr& child : children_ | std::views::drop(1)) {
        CVX_VornCutMaterialPreset preset;
        const Agreement agreement = child->GetCutMaterialPreset(preset);
        if (agreement != first || (first == Agreement::Same && !preset.IsSame(out)))
            return Agreement::Differ;
    }
    return first;
}

bool CVX_VornObject::SetCutMaterialPreset(const CVX_VornCutMaterialPreset* preset)
{
    PassToCut(*this, [&](CVX_VornObject& child) { return child.SetCutMaterialPreset(preset); });
    if (HasNoMatrix())
        return true;
    if (!preset) {
        if (extras_ && extras_->cut_preset) {
            extras_->cut_preset.reset();
            MarkModified();
        }
        return true;
    }
    std::unique_ptr<CVX_VornCutMaterialPreset>& held = NeedExtras().cut_preset;
    if (!held || !held->IsSame(*preset))
        MarkModified();
    if (preset->type == PresetType::Cut)
        SetCutIfDraw();
    else if (preset->type == PresetType::Draw)
        SetDrawIfNotDraw();
    if (!held)
        held = std::make_unique<CVX_VornCutMaterialPreset>();
    held->CopyFrom(*preset);
    return true;
}

void CVX_VornObject::UpdateCutMaterialPreset(const CVX_VornCutMaterialPreset& old_preset,
                                             const CVX_VornCutMaterialPreset& preset)
{
    PassToCut(*this, [&](CVX_VornObject& child) { child.UpdateCutMaterialPreset(old_preset, preset); });
    if (extras_ && extras_->cut_preset && extras_->cut_preset->IsSame(old_preset))
        extras_->cut_preset->CopyFrom(preset);
}

// Tool settings of a job

CVX_VornCutterSettingsToolData* CVX_VornObject::GetToolData() const
{
    return extras_ ? extras_->tool_data.get() : nullptr;
}

void CVX_VornObject::SetToolData(std::unique_ptr<CVX_VornCutterSettingsToolData> data)
{
    if (HasNoMatrix()) {
        for (const ObjectPtr& child : children_)
            child->SetToolData(data ? std::make_unique<CVX_VornCutterSettingsToolData>(*data) : nullptr);
    } else if (data || extras_) {
        NeedExtras().tool_data = std::move(data);
    }
}

void CVX_VornObject::ClearToolData()
{
    if (extras_)
        extras_->tool_data.reset();
    PassOn(*this, &CVX_VornObject::ClearToolData);
}

// Selected, visible, locked. The root is none of it: its layers are.

bool CVX_VornObject::IsSelected() const
{
    const CVX_VornObject* source = GetSourceObject();
    return source ? source->IsSelected() : selected_ && type_ != CVX_VornObjectType::Root;
}

void CVX_VornObject::SetSelected(bool selected, bool recurse)
{
    selected_ = selected;
    if (effects_ && effects_->dash)
        effects_->dash->SetSelected(selected, false);
    if (effects_ && effects_->lattice)
        effects_->lattice->SetSelected(selected, false);
    if (recurse)
        PassOn(*this, [&](CVX_VornObject& child) { child.SetSelected(selected, true); });
}

void CVX_VornObject::ShowOrHide(bool visible)
{
    if (type_ == CVX_VornObjectType::Root || visible == visible_)
        return;
    Store(visible_, visible);
    for (CVX_VornObject* object = this; object; object = object->parent_)
        object->thumbnail_dirty_ = true;
}

void CVX_VornObject::SetVisible(bool visible)
{
    ShowOrHide(visible);
    PassOn(*this, [&](CVX_VornObject& child) { child.SetVisible(visible); });
}

void CVX_VornObject::ToggleVisible()
{
    ShowOrHide(!visible_);
    PassOn(*this, &CVX_VornObject::ToggleVisible);
}

void CVX_VornObject::SetLocked(bool locked)
{
    if (type_ != CVX_VornObjectType::Root)
        Store(locked_, locked);
    PassOn(*this, [&](CVX_VornObject& child) { child.SetLocked(locked); });
}

void CVX_VornObject::ToggleLocked()
{
    if (type_ != CVX_VornObjectType::Root)
        Store(locked_, !locked_);
    PassOn(*this, &CVX_VornObject::ToggleLocked);
}

void CVX_VornObject::SetEditStateRecursive(EditState state)
{
    edit_state_ = state;
    PassOn(*this, [&](CVX_VornObject& child) { child.SetEditStateRecursive(state); });
}

// How it is painted

void CVX_VornObject::SetClipMode(ClipMode mode)
{
    if (clip_mode_ != mode)
        MarkBoundsStale();
    Store(clip_mode_, mode);
}

Agreement CVX_VornObject::GetFillRule(FillRule& out) const
{
    if (IsContainer())
        return CommonValue(*this, &CVX_VornObject::GetFillRule, out);
    out = fill_rule_;
    return Agreement::Same;
}

void CVX_VornObject::SetFillRule(FillRule rule)
{
    if (IsContainer()) {
        PassToMembers(*this, [&](CVX_VornObject& child) { child.SetFillRule(rule); });
        return;
    }
    if (rule == fill_rule_)
        return;
    Store(fill_rule_, rule);
    if (HasShadowStyle(*this) || GetGeneratedChild()) { // made from the area, which is another one now
        edit_state_ = EditState::Resized;
        RebuildShadow();
    }
}

Agreement CVX_VornObject::GetBlendMode(BlendMode& out) const
{
    if (IsContainer())
        return CommonValue(*this, &CVX_VornObject::GetBlendMode, out);
    out = blend_mode_;
    return Agreement::Same;
}

void CVX_VornObject::SetBlendMode(BlendMode mode)
{
    if (IsContainer())
        PassToMembers(*this, [&](CVX_VornObject& child) { child.SetBlendMode(mode); });
    else
        Store(blend_mode_, mode);
}
