// Version 4 has the elements of the current version, but for those that came with that.
#pragma once

#include "formats/legacy/dialects.h"
#include "formats/legacy/older_vtel.h"

class CVX_VornVtelV4 : public CVX_VornVtelOlder {
public:
    CVX_VornVtelV4() : CVX_VornVtelOlder(Version4) {}
};
