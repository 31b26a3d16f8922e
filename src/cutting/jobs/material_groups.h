// The objects of a cut by their material preset and holder, so that each material is cut with its own values.
#pragma once

#include "cutting/catalogue/material_preset.h"
#include "document/objects/object.h"

class CVX_VornCutter;

// A row of the material list: a group, or one of its leaves, which stands for an object.
struct CVX_VornCutMaterialGroup {
    void AddObject(CVX_VornObject& leaf_object);
    void CollectObjects(ObjectLinks& out) const;
    void SetEnabled(bool on);                              // with its leaves
    void ApplyPreset(const CVX_VornCutMaterialPreset* to); // to its leaves and objects too; Regroup follows

    CVX_VornCutMaterialPreset preset; // without a name for a leaf whose object has none
    int32_t holder = 0;               // of a group: its objects are meant for it
    bool images = false;
    bool enabled = true, expanded = false;
    CVX_VornObject* object = nullptr;           // of a leaf
    CVX_VornCutMaterialGroup* parent = nullptr; // likewise
    std::vector<std::unique_ptr<CVX_VornCutMaterialGroup>> children;
};

// Groups stand in cutting order: at first by name, those that draw last. Color keys are in every group.
class CUT_MATERIAL_PRESET_GROUPS {
public:
    using Node = CVX_VornCutMaterialGroup;

    // Those without a preset go by the cutter's custom ones.
    void Build(const ObjectLinks& objects, CVX_VornCutter& cutter);
    void Clear() { groups_.clear(); }

    const std::vector<std::unique_ptr<Node>>& GetGroups() const { return groups_; }
    Node* FindGroup(const CVX_VornCutMaterialPreset& preset, int32_t holder) const;
    bool Move(int from, int to); // in front of the group at `to`; false when there is none at `from`

    // Puts a node whose preset changed where it now belongs, and returns that group. Groups that are left without
    // leaves are deleted, the node too when it is one.
    Node* Regroup(Node& node);

private:
    Node& InsertSorted(std::unique_ptr<Node> group);
    Node& NeedGroup(const CVX_VornCutMaterialPreset& preset, int32_t holder);
    std::unique_ptr<Node> Remove(Node& node);

    std::vector<std::unique_ptr<Node>> groups_;
};
