#include "formats/export/cut_outlines.h"

#include "document/effects/dash.h"
#include "document/objects/object_tree.h"
#include "document/project/project.h"
#include "formats/export/exported_shapes.h"
#include "platform/system/cancel.h"

#include <unordered_map>

namespace {

void CollectShapes(CVX_VornObject& object, ObjectLinks& out)
{
    if (!object.IsVisible() || object.GetType() == CVX_VornObjectType::Image || object.GetGuidePath())
        return;
    for (const ObjectPtr& child : object.Children())
        CollectShapes(*child, out);
    if (!object.IsContainer() && object.CanBeCut())
        out.push_back(&object);
}

} // namespace

ObjectLinks CollectCutShapes(CVX_VornObject& object)
{
    ObjectLinks shapes;
    CollectShapes(object, shapes);
    return shapes;
}

std::vector<const CVX_VornSubpath*> GetCutContours(const CVX_VornObject& shape)
{
    return GetExportedContours(shape.GetEffectivePath(), shape);
}

CutOutlines::CutOutlines(const CVX_VornProject& project, CVX_VornPage& page)
{
    page.NumberObjects(); // what is made in the place of a source takes its number
    set_.AddDocumentObjects(page);
    set_.Prepare({.area = project.GetDisplayedCutArea(), .simplify_threshold = 0.1, .simplify = true});
    std::unordered_map<int32_t, const CVX_VornObject*> piece_of;
    for (const CVX_VornObject* source : set_.Sources()) {
        const CVX_VornObject* group = OutermostGroup(*source);
        piece_of[source->order] = group ? group : source;
    }

    const CVX_VornObject* piece = nullptr;
    for (CVX_VornObject* object : set_.Prepared()) {
        if (IsCancelled())
            return;
        const CVX_VornObject* last = std::exchange(piece, piece_of[object->order]);
        if (piece != last || pieces_.empty())
            pieces_.emplace_back();
        for (CVX_VornObject* shape : CollectCutShapes(*object)) {
            CVX_VornObject* dashes = shape->GetDashChild(); // in a group that clips
            pieces_.back().push_back(dashes ? dashes : shape);
        }
    }
}
