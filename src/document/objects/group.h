// The plain shape, and what holds other objects: groups, the folders that are the layers of a page, and its root.
#pragma once

#include "document/objects/object.h"

class CVX_VornObjectShape : public CVX_VornObject {
public:
    CVX_VornObjectShape() : CVX_VornObjectShape(CVX_VornObjectType::Shape) {}
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectShape>(); }

protected:
    using CVX_VornObject::CVX_VornObject;
};

// How containers answer for their children stands with each operation of CVX_VornObject.
class CVX_VornObjectGroup_Base : public CVX_VornObject {
protected:
    using CVX_VornObject::CVX_VornObject;
};

// One object for the user: selected, moved and styled as a whole. With a clip mode, the last child clips or masks the
// others.
class CVX_VornObjectGroup : public CVX_VornObjectGroup_Base {
public:
    CVX_VornObjectGroup() : CVX_VornObjectGroup(CVX_VornObjectType::Group) {}
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectGroup>(); }

    std::vector<int32_t> member_ids; // copied along; no reader fills them

protected:
    using CVX_VornObjectGroup_Base::CVX_VornObjectGroup_Base;
    void CopyOwnFields(const CVX_VornObject& source, CloneFlags flags) override;
};

// Orders objects without being one itself: it has no matrix, and clicks find what lies in it.
class CVX_VornObjectGroupFolder : public CVX_VornObjectGroup_Base {
public:
    CVX_VornObjectGroupFolder() : CVX_VornObjectGroup_Base(CVX_VornObjectType::Folder) {}
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectGroupFolder>(); }

    std::unique_ptr<CVX_VornObjectGroup> ToGroup(); // takes over the children
};

// Its children are the layers. It has no matrix either, is never selected, and always visible and unlocked.
class CVX_VornObjectRoot : public CVX_VornObject {
public:
    CVX_VornObjectRoot() : CVX_VornObject(CVX_VornObjectType::Root) {}
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectRoot>(); }
};
