// Finding and selecting objects of a page.
#include "document/project/page.h"

namespace {

// What a click or "select all" may select, back to front: folders stand for what lies in them.
void CollectSelectable(const CVX_VornObject& container, ObjectLinks& out)
{
    for (const ObjectPtr& child : container.Children()) {
        if (!child->IsVisible() || child->IsLocked())
            continue;
        if (child->GetType() == CVX_VornObjectType::Folder)
            CollectSelectable(*child, out);
        else
            out.push_back(child.get());
    }
}

} // namespace

CVX_VornObject* CVX_VornPage::HitTest(double x, double y, double tolerance_x, double tolerance_y) const
{
    return root_->PickChild(x, y, nullptr, tolerance_x, tolerance_y, 0);
}

void CVX_VornPage::SelectAll(bool select)
{
    selection.Clear();
    if (!select)
        return;
    ObjectLinks objects;
    CollectSelectable(*root_, objects);
    std::ranges::reverse(objects); // the front one first, as by a rubber band: a group made of them looks the same
    for (CVX_VornObject* object : objects)
        selection.AddObject(object);
}

int CVX_VornPage::SelectAlongLine(double x0, double y0, double x1, double y1)
{
    if (selection.IsEmpty())
        return root_->SelectCrossingLine(x0, y0, x1, y1, &selection);
    selection.KeepOnly([&](const CVX_VornObject& object) { return object.IsCrossedByLine(x0, y0, x1, y1); });
    return static_cast<int>(selection.Objects().size());
}

int CVX_VornPage::SelectObjectsInRect(double x, double y, double width, double height)
{
    root_->SelectInRectForNodes(x, y, width, height, &selection, TouchingCounts);
    int count = 0;
    for (const CVX_VornObject* object : selection.Objects())
        count += object->GetType() == CVX_VornObjectType::Folder ? object->CountObjects() : 1;
    return count;
}

CVX_VornObject* CVX_VornPage::SelectNextObject(int direction)
{
    ObjectLinks candidates;
    CollectSelectable(*root_, candidates);
    const bool forward = direction >= 1;
    ptrdiff_t next = forward ? 0 : std::ssize(candidates) - 1;
    if (!selection.IsEmpty()) {
        const CVX_VornObject* from = selection.Objects().front();
        const auto holds = [&](const CVX_VornObject* object) {
            return object == from || object->ContainsObjectBelow(from);
        };
        const auto current = std::ranges::find_if(candidates, holds);
        if (current == candidates.end())
            return nullptr;
        next = current - candidates.begin() + (forward ? 1 : -1);
    }
    if (next < 0 || next >= std::ssize(candidates))
        return nullptr;
    selection.Clear();
    selection.AddObject(candidates[next]);
    return candidates[next];
}
