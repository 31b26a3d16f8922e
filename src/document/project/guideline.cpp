#include "document/project/guideline.h"

#include <algorithm>

CVX_VornGuidelineList::Guidelines& CVX_VornGuidelineList::ListOf(const CVX_VornGuideline& guideline)
{
    return guideline.kind == GuidelineKind::Horizontal ? horizontal_ : vertical_;
}

bool CVX_VornGuidelineList::Add(std::unique_ptr<CVX_VornGuideline>&& guideline)
{
    if (!guideline)
        return false;
    Guidelines& list = ListOf(*guideline);
    const bool is_there = std::ranges::any_of(list, [&](const auto& other) {
        return other->kind == guideline->kind && other->x == guideline->x && other->y == guideline->y;
    });
    if (is_there)
        return false;
    list.push_back(std::move(guideline));
    return true;
}

bool CVX_VornGuidelineList::Remove(const CVX_VornGuideline* guideline)
{
    if (!guideline)
        return false;
    return std::erase_if(ListOf(*guideline), [&](const auto& other) { return other.get() == guideline; }) > 0;
}
