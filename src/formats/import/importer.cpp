#include "formats/import/importer.h"

namespace {

void Absorb(CVX_VornObject& outer, CVX_VornObject& inner)
{
    for (const auto& subpath : inner.Path().Subpaths())
        outer.Path().AddSubpath(subpath->Clone(BakePositions));
    outer.OnPathChanged();
    inner.GetParent()->RemoveChild(&inner);
}

} // namespace

ObjectPtr CVX_VornObjectImporter::Import(const CVX_FilePath&, ImportFlags)
{
    return nullptr;
}

ObjectPtr CVX_VornObjectImporter::ImportWithOptions(const CVX_FilePath&, int32_t, ImportFlags)
{
    return nullptr;
}

bool CVX_VornObjectImporter::CanImport(const CVX_FilePath&)
{
    return false;
}

// Absorbing changes nobody's bounds, so a shape that has found no partner needn't look again.
bool CVX_VornObjectImporter::CombineNestedShapes(CVX_VornObject* group)
{
    if (!group)
        return false;
    ObjectLinks shapes; // null once absorbed
    for (const ObjectPtr& child : group->Children()) {
        if (child->GetType() != CVX_VornObjectType::Image && !child->IsContainer())
            shapes.push_back(child.get());
    }
    for (CVX_VornObject*& shape : shapes) {
        for (CVX_VornObject*& other : shapes) {
            if (!shape)
                break;
            if (!other || other == shape)
                continue;
            if (shape->BoundsContain(other))
                Absorb(*shape, *std::exchange(other, nullptr));
            else if (other->BoundsContain(shape))
                Absorb(*other, *std::exchange(shape, nullptr));
        }
    }
    return true;
}
