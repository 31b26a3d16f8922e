/*
 * Checks which file dialog filters for pictures accept "*.jpeg" files.
 */
#include "ui/workspace/file_choices.h"

#include <algorithm>
#include <gtest/gtest.h>

TEST(FileChoices, OfferAllPicturesTogetherAndEachKind)
{
    CVX_FileDialogParams params;
    SetImageFilters(params);
    std::vector<size_t> found; // that let such files through
    const std::vector<FileFilter>& filters = params.filters.GetFilters();
    for (size_t i = 0; i < filters.size(); i++) {
        // Exactly two filters may match: the first, for all pictures together, and the one at
        // index 3.
        if (std::ranges::count(filters[i].patterns, L"*.jpeg"))
            found.push_back(i);
    }
    EXPECT_EQ(found, std::vector<size_t>({0, 3}));
}
