// Moving, sizing, turning, mirroring, lining up and spreading what is selected.
#include "document/effects/object_utils.h"
#include "document/objects/object_list.h"
#include "document/objects/object_tree.h"
#include "document/project/page.h"

namespace {

constexpr double K = InternalUnitsFactor;
constexpr TransformFlags Stored = StoreMatrix | OnPage;

} // namespace

// Interactive transforms

void CVX_VornSelection::CommitTopLevel(TransformFlags flags)
{
    for (CVX_VornObject* top : GetTopObjects(objects_))
        top->ApplyIdentity(flags);
}

void CVX_VornSelection::UpdateTopLevelKinds()
{
    for (CVX_VornObject* top : GetTopObjects(objects_))
        top->PushMatrixToChildren();
}

void CVX_VornSelection::SaveMatrices()
{
    UpdateTopLevelKinds();
    transform_in_progress = true;
    for (CVX_VornObject* object : objects_)
        object->SaveMatrix();
}

void CVX_VornSelection::RestoreMatrices()
{
    for (CVX_VornObject* object : objects_)
        object->RestoreMatrix();
}

// An object inside a group is recorded with the whole group: redoing its change needs the matrices of what it lies in.
void CVX_VornSelection::AddTransformUndoItems(CVX_UndoRecorder& undo)
{
    RebuildEffects(); // whoever has moved the objects: the effects are made where those are seen
    SetEditState(EditState::Unchanged);
    std::unordered_set<const CVX_VornObject*> above_selected;
    ObjectLinks changed;
    for (CVX_VornObject* object : objects_) {
        CVX_VornObject* group = OutermostGroup(*object);
        if (!group || !above_selected.contains(group))
            changed.push_back(group ? group : object);
        for (const CVX_VornObject* above = object->GetParent(); above; above = above->GetParent())
            above_selected.insert(above);
    }
    // What is neither selected nor below something selected didn't move since the matrices were saved.
    const auto save_others = [&](const auto& self, CVX_VornObject& object) -> void {
        if (members_.contains(&object))
            return;
        if (!above_selected.contains(&object)) {
            object.SaveMatrix();
            return;
        }
        object.SetSavedMatrix(object.GetMatrix());
        for (const ObjectPtr& child : object.Children())
            self(self, *child);
    };
    for (CVX_VornObject* object : changed) {
        save_others(save_others, *object);
        undo.ObjectTransformed(*object);
    }
    transform_in_progress = false;
}

// What lies in turned or scaled groups can only move in page coordinates when those have handed their matrices down.
void CVX_VornSelection::PrepareTransform()
{
    if (!transform_in_progress)
        CommitTopLevel(0);
}

// Moving

void CVX_VornSelection::MoveBy(double dx, double dy)
{
    PrepareTransform();
    if (dx == 0 && dy == 0)
        return;
    for (CVX_VornObject* object : objects_) {
        object->Translate(dx, dy, Stored);
        object->RefreshBounds();
    }
}

bool CVX_VornSelection::MoveTo(double x, double y)
{
    const Bounds bounds = GetBounds();
    MoveBy(x - bounds.left / K, y - bounds.top / K);
    return true;
}

void CVX_VornSelection::SetLeft(double x)
{
    MoveBy(x - GetBounds().left / K, 0);
}

void CVX_VornSelection::SetTop(double y)
{
    MoveBy(0, y - GetBounds().top / K);
}

void CVX_VornSelection::MoveLeft(double distance)
{
    MoveBy(-distance, 0);
}

void CVX_VornSelection::MoveRight(double distance)
{
    MoveBy(distance, 0);
}

void CVX_VornSelection::MoveUp(double distance)
{
    MoveBy(0, -distance);
}

void CVX_VornSelection::MoveDown(double distance)
{
    MoveBy(0, distance);
}

bool CVX_VornSelection::SendToPage(CVX_VornPage* target, bool copy, CVX_UndoRecorder* undo)
{
    if (!target || !page_ || objects_.empty())
        return false;
    CVX_VornObjectList list;
    list.CopySelection(this);
    if (!copy)
        page_->DeleteSelected(nullptr, undo); // first: the copies may go to the page that they come from
    list.PasteToPage(target, false, undo, nullptr);
    return true;
}

// Sizing and turning

bool CVX_VornSelection::Resize(double width, double height, bool keep_proportions, bool scale_strokes)
{
    constexpr double Smallest = 0.0001; // what is thinner has no size to scale
    PrepareTransform();
    double w = 0, h = 0;
    GetSize(w, h);
    if (keep_proportions && w > Smallest && h > Smallest) {
        if (width != w)
            height = h / w * width;
        else
            width = w / h * height;
    }
    const double sx = w > Smallest ? width / w : 1;
    const double sy = h > Smallest ? height / h : 1;
    for (CVX_VornObject* object : objects_) {
        object->Scale(sx, sy, Stored);
        object->RefreshBounds();
        if (scale_strokes)
            object->ScaleStrokeWidth((sx + sy) / 2);
    }
    return true;
}

void CVX_VornSelection::SetPivot(double x, double y)
{
    for (CVX_VornObject* object : objects_)
        object->SetPivot(x, y);
}

void CVX_VornSelection::RotateAboutCenter(double angle)
{
    TurnAboutCenter(angle, angle);
}

void CVX_VornSelection::Rotate(double angle_x, double angle_y)
{
    PrepareTransform();
    if (objects_.size() == 1)
        objects_.front()->RotateAboutCenterXY(angle_x, angle_y);
    else
        TurnAboutCenter(angle_x, angle_y);
}

void CVX_VornSelection::TurnAboutCenter(double angle_x, double angle_y)
{
    PrepareTransform();
    double x = 0, y = 0;
    GetCenter(x, y);
    SetPivot(x, y);
    for (CVX_VornObject* object : objects_) {
        object->RotateAboutPivot(angle_x, angle_y, Stored);
        object->RefreshBounds();
    }
}

void CVX_VornSelection::FlipHorizontal(double x, double)
{
    UpdateTopLevelKinds();
    for (CVX_VornObject* object : objects_)
        object->FlipHorizontal(true, x);
}

void CVX_VornSelection::FlipVertical(double, double y)
{
    UpdateTopLevelKinds();
    for (CVX_VornObject* object : objects_)
        object->FlipVertical(true, y);
}

std::optional<bool> CVX_VornSelection::GetKeepAspectRatio() const
{
    const bool keep = !objects_.empty() && objects_.front()->GetKeepAspectRatio();
    for (const CVX_VornObject* object : objects_) {
        if (object->GetKeepAspectRatio() != keep)
            return std::nullopt;
    }
    return keep;
}

void CVX_VornSelection::SetKeepAspectRatio(bool keep)
{
    for (CVX_VornObject* object : objects_)
        object->SetKeepAspectRatio(keep);
}

// Lining up and spreading

namespace {

// One direction of the page: where an object starts in it, and how long it is.
struct Axis {
    double (CVX_VornObject::*start)() const;
    double (CVX_VornObject::*length)() const;

    double StartOf(const CVX_VornObject& object) const { return (object.*start)(); }
    double LengthOf(const CVX_VornObject& object) const { return (object.*length)(); }
    void Place(CVX_VornObject& object, double at) const
    {
        // An object that is there already doesn't change, whatever is lost in computing its place.
        if (std::abs(at - StartOf(object)) < 1e-9)
            return;
        const bool horizontal = start == &CVX_VornObject::GetLeft;
        object.SetPosition(horizontal ? at : object.GetLeft(), horizontal ? object.GetTop() : at);
    }
};
constexpr Axis Horizontal = {&CVX_VornObject::GetLeft, &CVX_VornObject::GetWidth};
constexpr Axis Vertical = {&CVX_VornObject::GetTop, &CVX_VornObject::GetHeight};

// Where an object begins that lies between two edges: 0 at the first, 0.5 in the middle, 1 at the second.
void Align(const ObjectLinks& objects, const Axis& axis, double from, double to, double share)
{
    for (CVX_VornObject* object : objects)
        axis.Place(*object, from + (to - from) * share - axis.LengthOf(*object) * share);
}

// What is spread, in its order on the page; nothing for fewer than three objects.
ObjectLinks ToSpread(const ObjectLinks& selected, const Axis& axis, bool leave_out)
{
    ObjectLinks objects(selected.begin() + (leave_out && !selected.empty()), selected.end());
    if (objects.size() < 3)
        return {};
    std::ranges::stable_sort(objects, {}, [&](const CVX_VornObject* object) { return axis.StartOf(*object); });
    return objects;
}

// The first object starts at the first edge and the last one ends at the second. Between them, the points that lie at
// the same share of each object are equally far apart.
void SpreadPoints(const ObjectLinks& objects, const Axis& axis, double from, double to, double share)
{
    if (objects.empty())
        return;
    const double first = from + axis.LengthOf(*objects.front()) * share;
    const double last = to - axis.LengthOf(*objects.back()) * (1 - share);
    const double step = (last - first) / static_cast<double>(objects.size() - 1);
    for (size_t i = 0; i < objects.size(); ++i)
        axis.Place(*objects[i], first + static_cast<double>(i) * step - axis.LengthOf(*objects[i]) * share);
}

void SpreadGaps(const ObjectLinks& objects, const Axis& axis, double from, double to)
{
    double lengths = 0;
    for (const CVX_VornObject* object : objects)
        lengths += axis.LengthOf(*object);
    const double gap = (to - from - lengths) / static_cast<double>(objects.size() - 1);
    for (CVX_VornObject* object : objects) {
        const double length = axis.LengthOf(*object);
        axis.Place(*object, from);
        from += length + gap;
    }
}

} // namespace

template<class Placing>
void CVX_VornSelection::Arrange(Placing placing)
{
    PrepareTransform();
    placing();
    RebuildEffects();
}

void CVX_VornSelection::AlignLeft(const Bounds& rectangle)
{
    Arrange([&] { Align(objects_, Horizontal, rectangle.left, rectangle.right, 0); });
}

void CVX_VornSelection::AlignRight(const Bounds& rectangle)
{
    Arrange([&] { Align(objects_, Horizontal, rectangle.left, rectangle.right, 1); });
}

void CVX_VornSelection::AlignTop(const Bounds& rectangle)
{
    Arrange([&] { Align(objects_, Vertical, rectangle.top, rectangle.bottom, 0); });
}

void CVX_VornSelection::AlignBottom(const Bounds& rectangle)
{
    Arrange([&] { Align(objects_, Vertical, rectangle.top, rectangle.bottom, 1); });
}

void CVX_VornSelection::AlignHorizontalCenter(const Bounds& rectangle)
{
    Arrange([&] { Align(objects_, Horizontal, rectangle.left, rectangle.right, 0.5); });
}

void CVX_VornSelection::AlignVerticalCenter(const Bounds& rectangle)
{
    Arrange([&] { Align(objects_, Vertical, rectangle.top, rectangle.bottom, 0.5); });
}

void CVX_VornSelection::DistributeLeft(const Bounds& rectangle, bool leave_out)
{
    Arrange([&] {
        SpreadPoints(ToSpread(objects_, Horizontal, leave_out), Horizontal, rectangle.left, rectangle.right, 0);
    });
}

void CVX_VornSelection::DistributeRight(const Bounds& rectangle, bool leave_out)
{
    Arrange([&] {
        SpreadPoints(ToSpread(objects_, Horizontal, leave_out), Horizontal, rectangle.left, rectangle.right, 1);
    });
}

void CVX_VornSelection::DistributeCenterHorizontally(const Bounds& rectangle, bool leave_out)
{
    Arrange([&] {
        SpreadPoints(ToSpread(objects_, Horizontal, leave_out), Horizontal, rectangle.left, rectangle.right, 0.5);
    });
}

void CVX_VornSelection::DistributeSpaceHorizontally(const Bounds& rectangle, bool leave_out)
{
    Arrange(
        [&] { SpreadGaps(ToSpread(objects_, Horizontal, leave_out), Horizontal, rectangle.left, rectangle.right); });
}

void CVX_VornSelection::DistributeTop(const Bounds& rectangle, bool leave_out)
{
    Arrange(
        [&] { SpreadPoints(ToSpread(objects_, Vertical, leave_out), Vertical, rectangle.top, rectangle.bottom, 0); });
}

void CVX_VornSelection::DistributeBottom(const Bounds& rectangle, bool leave_out)
{
    Arrange(
        [&] { SpreadPoints(ToSpread(objects_, Vertical, leave_out), Vertical, rectangle.top, rectangle.bottom, 1); });
}

void CVX_VornSelection::DistributeCenterVertically(const Bounds& rectangle, bool leave_out)
{
    Arrange(
        [&] { SpreadPoints(ToSpread(objects_, Vertical, leave_out), Vertical, rectangle.top, rectangle.bottom, 0.5); });
}

void CVX_VornSelection::DistributeSpaceVertically(const Bounds& rectangle, bool leave_out)
{
    Arrange([&] { SpreadGaps(ToSpread(objects_, Vertical, leave_out), Vertical, rectangle.top, rectangle.bottom); });
}
