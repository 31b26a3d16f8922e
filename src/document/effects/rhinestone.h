// The stones laid along an object's outline, or over its area.
#pragma once

#include "document/effects/effect_settings.h"
#include "document/objects/group.h"

#include <optional>

class CVX_VornObjectRhinestone : public CVX_VornObjectShape {
public:
    CVX_VornObjectRhinestone() : CVX_VornObjectShape(CVX_VornObjectType::Rhinestones) {}
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectRhinestone>(); }

    bool BuildFromOwner(CVX_VornObject& owner, const CVX_RhinestoneSettings& settings); // false without any stone

    CVX_RhinestoneSettings settings;
    std::vector<Point> stones; // their centers, in internal units

protected:
    void CopyOwnFields(const CVX_VornObject& source, CloneFlags flags) override;
};
