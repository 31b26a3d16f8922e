#include "document/project/guideline.h"

#include <gtest/gtest.h>

TEST(Guidelines, OneOfAKindAtAPlace)
{
    const auto make = [](GuidelineKind kind, double x) {
        auto guideline = std::make_unique<CVX_VornGuideline>();
        guideline->kind = kind;
        guideline->x = x;
        return guideline;
    };
    CVX_VornGuidelineList list;
    EXPECT_TRUE(list.Add(make(GuidelineKind::Horizontal, 2)));
    EXPECT_TRUE(list.Add(make(GuidelineKind::Vertical, 2)));
    auto second = make(GuidelineKind::Horizontal, 2);
    EXPECT_FALSE(list.Add(std::move(second)));
    ASSERT_TRUE(second); // still the caller's
    EXPECT_FALSE(list.Add(nullptr));

    EXPECT_FALSE(list.Remove(second.get()));
    list.RemoveAllHorizontal();
    ASSERT_EQ(list.Vertical().size(), 1u);
    EXPECT_TRUE(list.Remove(list.Vertical().front().get()));
    EXPECT_TRUE(list.Vertical().empty());
}
