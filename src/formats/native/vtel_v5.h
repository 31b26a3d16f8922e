// The current version of the document format, and the next one, which is only read.
#pragma once

#include "formats/native/vtel.h"

// As CVX_VornVtel has it
class CVX_VornVtelV5 : public CVX_VornVtel {};

// Knows one more tool
class CVX_VornVtelV6 : public CVX_VornVtelV5 {
public:
    bool ReadSettings(CVX_VornProject& project, const CVX_XmlElement& element) override;
};
