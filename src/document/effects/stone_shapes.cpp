#include "document/effects/stone_shapes.h"

#include "foundation/file_path.h"

#include <algorithm>

void CVX_RhinestoneShapeSet::LoadFolder(const CVX_FilePath& folder, const ImportFile& import_file)
{
    CVX_FilePathList files = ListFilesOfKind(folder, L"svg");
    std::ranges::sort(files, CompareFileNamesLess); // the first is the usual stone, on every disk
    for (const CVX_FilePath& file : files) {
        ObjectPtr shape = import_file(file);
        if (!shape)
            continue;
        if (shape->Children().size() == 1)
            shape = shape->DetachChild(shape->GetChild(0));
        shape->name = file.GetFileName();
        shapes.push_back(std::move(shape));
    }
}

const CVX_VornObject* CVX_RhinestoneShapeSet::FindShape(std::wstring_view name) const
{
    const auto found = std::ranges::find_if(shapes, [&](const ObjectPtr& shape) { return shape->name == name; });
    if (found != shapes.end())
        return found->get();
    return shapes.empty() ? nullptr : shapes.front().get();
}

CVX_RhinestoneShapeSet& GetStoneShapes()
{
    static CVX_RhinestoneShapeSet set;
    return set;
}
