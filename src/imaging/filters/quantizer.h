// Reduces a picture to few colors, for tracing it in layers.
#pragma once

#include "imaging/filters/filter.h"

class CVX_ImageFilterQuantize2 : public CVX_ImageFilter {
public:
    CVX_ImageFilterQuantize2() : CVX_ImageFilter(L"Quantize") {}
    std::unique_ptr<CVX_ImageFilter> Clone() const override { return std::make_unique<CVX_ImageFilterQuantize2>(); }

    // From 24 or 32 bits. Makes the target: 24 bits, and a palette from dark to light. Where that has fewer colors than
    // were asked for, pixels may be black too. False leaves the target as it was.
    bool ApplyTo(const CVX_Image& source, CVX_Image& target) const;

    int colors = 5; // at most; 1 to 256
};
