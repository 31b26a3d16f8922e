// The guide lines that users drag out of the rulers onto a page.
#pragma once

#include "foundation/color.h"
#include "foundation/wide_buffer.h"

#include <cstdint>
#include <memory>
#include <vector>

enum class GuidelineKind : int32_t { Horizontal = 0, Vertical = 1 };

struct CVX_VornGuideline {
    CVX_VornGuideline() { color.SetRgb(0, 0, 1); }

    double GetPosition() const { return kind == GuidelineKind::Horizontal ? y : x; }

    GuidelineKind kind = GuidelineKind::Horizontal;
    double x = 0, y = 0; // where it was dropped, in user units
    double a = 0;        // stored, without a meaning
    CVX_VornColor color;
    CVX_WideBuffer name;
    bool locked = false;
    bool visible = true;
};

class CVX_VornGuidelineList {
public:
    using Guidelines = std::vector<std::unique_ptr<CVX_VornGuideline>>;

    const Guidelines& Horizontal() const { return horizontal_; }
    const Guidelines& Vertical() const { return vertical_; }

    bool Add(std::unique_ptr<CVX_VornGuideline>&& guideline); // taken unless the list has one at its place
    bool Remove(const CVX_VornGuideline* guideline);          // and deletes it
    void RemoveAllHorizontal() { horizontal_.clear(); }
    void RemoveAllVertical() { vertical_.clear(); }

private:
    Guidelines& ListOf(const CVX_VornGuideline& guideline);

    Guidelines horizontal_, vertical_;
};
