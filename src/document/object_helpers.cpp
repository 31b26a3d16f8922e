#include "document/object_helpers.h"

#include "document/rhinestone.h"

std::optional<CVX_Matrix3x3> InverseOf(const CVX_Matrix3x3& matrix)
{
    const double determinant = Determinant(matrix);
    const double largest =
        std::max({std::abs(matrix.m00), std::abs(matrix.m01), std::abs(matrix.m10), std::abs(matrix.m11)});
    if (!std::isfinite(determinant) || determinant == 0 || std::abs(determinant) < 1e-12 * largest * largest)
        return std::nullopt;
    CVX_Matrix3x3 inverse = {matrix.m11 / determinant,  -matrix.m01 / determinant, 0,
                             -matrix.m10 / determinant, matrix.m00 / determinant,  0};
    const Point origin = -inverse.Map({matrix.m20, matrix.m21});
    inverse.m20 = origin.x;
    inverse.m21 = origin.y;
    return inverse;
}

CVX_VornObject* FindObjectById(CVX_VornObject& object, int32_t id)
{
    if (object.GetId() == id)
        return &object;
    for (const ObjectPtr& child : object.Children()) {
        if (CVX_VornObject* found = FindObjectById(*child, id))
            return found;
    }
    return nullptr;
}

CVX_VornObject* GetTopLevelObject(CVX_VornObject* object)
{
    while (object->GetParent() && object->GetParent()->GetType() != CVX_VornObjectType::Root)
        object = object->GetParent();
    return object;
}

CVX_VornObject* FindFirstInOrder(const ObjectLinks& objects)
{
    if (objects.empty())
        return nullptr;
    CVX_VornObject* first = *std::ranges::min_element(objects, {}, &CVX_VornObject::order);
    const auto is_grouped = [](const CVX_VornObject& object) {
        const CVX_VornObject* parent = object.GetParent();
        return parent && parent->GetType() != CVX_VornObjectType::Folder &&
               parent->GetType() != CVX_VornObjectType::Root;
    };
    while (is_grouped(*first))
        first = first->GetParent();
    return first;
}

bool InsertBehind(ObjectPtr&& object, CVX_VornObject* reference)
{
    if (!reference)
        return false;
    if (reference->GetType() == CVX_VornObjectType::Root)
        return reference->InsertChild(std::move(object), 0);
    CVX_VornObject* parent = reference->GetParent();
    return parent && parent->InsertChild(std::move(object), parent->IndexOfChild(reference));
}

bool HasMaskedGroup(const CVX_VornObject& object)
{
    return object.GetClipMode() == ClipMode::Mask ||
           std::ranges::any_of(object.Children(), [](const ObjectPtr& child) { return HasMaskedGroup(*child); });
}

int CountObjectStones(const CVX_VornObject& object)
{
    if (object.HasChildGeometry() || object.GetType() == CVX_VornObjectType::Text) {
        int count = 0;
        for (const ObjectPtr& child : object.Children())
            count += CountObjectStones(*child);
        return count;
    }
    const auto* rhinestones = static_cast<const CVX_VornObjectRhinestone*>(object.GetEffectChild(RhinestonePath));
    return rhinestones ? static_cast<int>(rhinestones->stones.size()) : 0;
}
