// The nodes that the node tool has chosen on the paths of selected objects.
#pragma once

#include "document/objects/object.h"

#include <optional>
#include <set>
#include <unordered_set>

struct CVX_SelectedNode {
    CVX_VornObject* object = nullptr;
    CVX_VornSubpath* contour = nullptr;
    CVX_VornPathPoint* node = nullptr;
    CVX_VornPathPoint* handle = nullptr; // the control point of the node that was pressed instead
    uint32_t index = 0;                  // the node's place in the contour, when it was last seen

    friend auto operator<=>(const CVX_SelectedNode&, const CVX_SelectedNode&) = default;
};

// Flags of AddNode
enum class AddNodeFlag : uint32_t {
    ToggleNode = 1,
    NodesOnly = 2, // refuses control points
};
using enum AddNodeFlag;
using AddNodeFlags = Flags<AddNodeFlag>;

// Where a closed contour ends on its beginning, its last node stands for both. Nodes that others deleted are dropped
// before anything is done with them.
class CVX_VornNodeSelection : public CVX_ObjectObserver {
public:
    const std::vector<CVX_SelectedNode>& Nodes() const { return nodes_; } // in the order in which they were chosen
    bool IsEmpty() const { return nodes_.empty(); }

    // Choosing
    void AddNode(CVX_VornObject& object, CVX_VornPathPoint& point, CVX_VornSubpath& contour, AddNodeFlags flags);
    void AddNodes(const std::vector<CVX_SelectedNode>& nodes); // those that aren't chosen yet
    void Clear();
    void RemoveObjects(const ObjectLinks& objects); // with everything below them
    void DropPressedPoints();                       // whole nodes move from now on
    void RemoveDuplicates();
    void SetActiveSegment(CVX_VornObject* object, const CVX_PathHit* segment); // without a segment there is none
    CVX_VornObject* GetSegmentObject() const { return segment_object_; }
    CVX_PathHit* GetActiveSegment(); // none when its path was replaced

    // Before an edit, which gets their objects: nodes are moved where they are seen, and on outlines that are stored.
    ObjectLinks PrepareEdit();

    // Editing. Each says how many nodes changed.
    int MoveBy(double dx, double dy); // in user units
    int MakeSelectedCorners();        // whose handles move on their own
    int ConvertSelectedNodes(NodeMode mode);
    // Gives the objects that have no contour left, and the contours that changed. Nothing is chosen afterwards.
    int DeleteSelected(ObjectLinks& out_objects, std::set<CVX_VornSubpath*>& out_contours);

    void OnObjectDeleted(const CVX_VornObject& object) override;

private:
    void ForgetDeletedNodes();

    std::vector<CVX_SelectedNode> nodes_;
    std::unordered_set<const CVX_VornObject*> objects_; // of nodes and segment, and maybe others
    CVX_VornObject* segment_object_ = nullptr;
    std::optional<CVX_PathHit> segment_;
};
