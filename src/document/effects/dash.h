// The dashed outline that is cut in the place of an object with a dash style.
#pragma once

#include "document/objects/group.h"

class CVX_VornObjectDash : public CVX_VornObjectShape {
public:
    CVX_VornObjectDash() : CVX_VornObjectShape(CVX_VornObjectType::Dash) {}
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectDash>(); }

    bool BuildFromSource(CVX_VornObject& source); // false when it has no dash style
};
