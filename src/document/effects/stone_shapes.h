// The shapes that rhinestones can have.
#pragma once

#include "document/objects/object.h"

#include <functional>

// Objects in the order of their files, whose names they have.
class CVX_RhinestoneShapeSet {
public:
    using ImportFile = std::function<ObjectPtr(const CVX_FilePath& svg)>; // none when it can't be read

    void LoadFolder(const CVX_FilePath& folder, const ImportFile& import_file);
    const CVX_VornObject* FindShape(std::wstring_view name) const; // else the first; none in an empty set

    std::vector<ObjectPtr> shapes;
};

CVX_RhinestoneShapeSet& GetStoneShapes();
