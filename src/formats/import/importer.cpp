#include "formats/import/importer.h"

#include "geometry/box_tree.h"

namespace {

void Absorb(CVX_VornObject& outer, ObjectPtr inner)
{
    for (const auto& subpath : inner->Path().Subpaths())
        outer.Path().AddSubpath(subpath->Clone(BakePositions));
    outer.OnPathChanged();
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
    std::vector<ObjectPtr> children = group->DetachAllChildren(); // null once absorbed
    std::vector<BoxTree::Item> shapes;
    for (size_t index = 0; index < children.size(); ++index) {
        if (children[index]->GetType() != CVX_VornObjectType::Image && !children[index]->IsContainer())
            shapes.push_back({children[index]->GetBounds(), index});
    }
    const BoxTree tree(shapes);
    std::vector<size_t> near;
    for (const BoxTree::Item& item : shapes) {
        ObjectPtr& shape = children[item.id];
        if (!shape)
            continue;
        tree.FindOverlapping(item.box, near);
        std::ranges::sort(near);
        for (const size_t index : near) {
            ObjectPtr& other = children[index];
            if (!shape || !other || other == shape)
                continue;
            if (shape->BoundsContain(other.get()))
                Absorb(*shape, std::move(other));
            else if (other->BoundsContain(shape.get()))
                Absorb(*other, std::move(shape));
        }
    }
    for (ObjectPtr& child : children)
        group->AddChild(std::move(child));
    return true;
}
