#include "cutting/jobs/material_groups.h"

#include "cutting/catalogue/cutter.h"
#include "cutting/jobs/cut_object_set.h"
#include "document/objects/reorder.h"
#include "document/project/project.h"
#include "platform/system/text.h"

namespace {

using Node = CVX_VornCutMaterialGroup;

bool IsNameBefore(const std::wstring& a, const std::wstring& b)
{
    const auto lower = [](wchar_t letter) { return ToLower(letter); };
    return std::ranges::lexicographical_compare(a, b, {}, lower, lower);
}

const CVX_VornCutMaterialPreset& PresetOf(const CVX_VornObject& object, CVX_VornCutter& cutter)
{
    if (const CVX_VornCutMaterialPreset* own = object.PeekCutMaterialPreset())
        return *own;
    const CVX_VornCutMaterialPresetManager& presets = cutter.GetMaterialPresetManager();
    return CutDrawTypeOf(object) == CutDrawType::Draw ? presets.custom_draw : presets.custom_cut;
}

void Adopt(Node& group, std::unique_ptr<Node> leaf)
{
    leaf->parent = &group;
    group.children.push_back(std::move(leaf));
}

} // namespace

void CVX_VornCutMaterialGroup::AddObject(CVX_VornObject& leaf_object)
{
    auto leaf = std::make_unique<Node>();
    leaf->object = &leaf_object;
    if (const CVX_VornCutMaterialPreset* own = leaf_object.PeekCutMaterialPreset())
        leaf->preset = *own;
    Adopt(*this, std::move(leaf));
}

void CVX_VornCutMaterialGroup::CollectObjects(ObjectLinks& out) const
{
    for (const auto& child : children)
        child->CollectObjects(out);
    if (object)
        out.push_back(object);
}

void CVX_VornCutMaterialGroup::SetEnabled(bool on)
{
    enabled = on;
    for (const auto& child : children)
        child->SetEnabled(on);
}

void CVX_VornCutMaterialGroup::ApplyPreset(const CVX_VornCutMaterialPreset* to)
{
    if (to)
        preset = *to;
    else
        preset.name.clear();
    if (object)
        object->SetCutMaterialPreset(to);
    for (const auto& child : children)
        child->ApplyPreset(to);
}

void CUT_MATERIAL_PRESET_GROUPS::Build(const ObjectLinks& objects, CVX_VornCutter& cutter)
{
    Clear();
    Node* image_group = nullptr;
    ObjectLinks color_keys;
    for (CVX_VornObject* object : objects) {
        if (object->GetType() == CVX_VornObjectType::Image) {
            if (!image_group)
                image_group = &InsertSorted(std::make_unique<Node>());
            image_group->images = true;
            image_group->AddObject(*object);
        } else if (CutDrawTypeOf(*object) == CutDrawType::ColorLayerKeyCut) {
            color_keys.push_back(object);
        } else {
            NeedGroup(PresetOf(*object, cutter), HolderOf(*object)).AddObject(*object);
        }
    }
    std::ranges::stable_partition(groups_, [](const auto& group) { return group->preset.type != PresetType::Draw; });
    for (const auto& group : groups_) {
        for (CVX_VornObject* object : color_keys)
            group->AddObject(*object);
    }
}

Node* CUT_MATERIAL_PRESET_GROUPS::FindGroup(const CVX_VornCutMaterialPreset& preset, int32_t holder) const
{
    for (const auto& group : groups_) {
        if (!group->images && group->holder == holder && group->preset.name == preset.name)
            return group.get();
    }
    return nullptr;
}

bool CUT_MATERIAL_PRESET_GROUPS::Move(int from, int to)
{
    return MoveVectorItem(groups_, from, to);
}

Node* CUT_MATERIAL_PRESET_GROUPS::Regroup(Node& node)
{
    std::unique_ptr<Node> taken = Remove(node);
    if (!taken)
        return nullptr;
    if (node.object) {
        Node& group = NeedGroup(node.preset, HolderOf(*node.object));
        Adopt(group, std::move(taken));
        return &group;
    }
    Node* group = FindGroup(node.preset, node.holder);
    if (!group)
        return &InsertSorted(std::move(taken));
    for (std::unique_ptr<Node>& leaf : node.children)
        Adopt(*group, std::move(leaf));
    return group;
}

Node& CUT_MATERIAL_PRESET_GROUPS::InsertSorted(std::unique_ptr<Node> group)
{
    const auto place = std::ranges::find_if(
        groups_, [&](const auto& other) { return IsNameBefore(group->preset.name, other->preset.name); });
    return **groups_.insert(place, std::move(group));
}

Node& CUT_MATERIAL_PRESET_GROUPS::NeedGroup(const CVX_VornCutMaterialPreset& preset, int32_t holder)
{
    if (Node* found = FindGroup(preset, holder))
        return *found;
    auto group = std::make_unique<Node>();
    group->preset = preset;
    group->holder = holder;
    return InsertSorted(std::move(group));
}

std::unique_ptr<Node> CUT_MATERIAL_PRESET_GROUPS::Remove(Node& node)
{
    std::vector<std::unique_ptr<Node>>& siblings = node.parent ? node.parent->children : groups_;
    const auto place = std::ranges::find(siblings, &node, &std::unique_ptr<Node>::get);
    if (place == siblings.end())
        return nullptr;
    std::unique_ptr<Node> taken = std::move(*place);
    siblings.erase(place);
    if (Node* parent = std::exchange(node.parent, nullptr); parent && parent->children.empty())
        Remove(*parent);
    return taken;
}
