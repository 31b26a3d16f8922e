// The points along an object's outline where the cutter perforates.
#pragma once

#include "document/objects/group.h"

class CVX_VornObjectPierce : public CVX_VornObjectShape {
public:
    CVX_VornObjectPierce() : CVX_VornObjectShape(CVX_VornObjectType::Pierce) {}
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectPierce>(); }

    bool BuildFromOwner(CVX_VornObject& owner, double spacing); // in user units; false unless it is positive

    double spacing = 0;

protected:
    void CopyOwnFields(const CVX_VornObject& source, CloneFlags flags) override;
};

std::unique_ptr<CVX_VornObjectPierce> MakePierceObject(double spacing, CVX_VornObject& object); // none when it fails

bool IsPerforation(const CVX_VornPathList& path); // also one that has become a plain path
