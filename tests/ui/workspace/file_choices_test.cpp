#include "ui/workspace/file_choices.h"

#include <algorithm>
#include <gtest/gtest.h>

TEST(FileChoices, OfferAllTogetherAndEachKind)
{
    struct Case {
        void (*offer)(CVX_FileDialogParams&);
        const wchar_t* pattern;
        std::vector<size_t> filters; // that let such files through
    };
    const Case cases[] = {
        {SetProjectFilters, L"*.vtel5", {0, 1}},  {SetProjectFilters, L"*.*", {6}},
        {SetReadableFilters, L"*.vtel4", {0, 3}}, {SetImageFilters, L"*.jpeg", {0, 3}},
        {SetFontFilters, L"*.opf", {0, 3}},       {SetProjectFilter, L"*.vtel5", {0}},
        {SetExportFilters, L"*.tif", {5}},        {SetExportFilters, L"*.*", {}},
    };
    for (const Case& expected : cases) {
        CVX_FileDialogParams params;
        expected.offer(params);
        const std::vector<FileFilter>& filters = params.filters.GetFilters();
        std::vector<size_t> found;
        for (size_t i = 0; i < filters.size(); i++) {
            if (std::ranges::count(filters[i].patterns, expected.pattern))
                found.push_back(i);
        }
        EXPECT_EQ(found, expected.filters) << &expected - cases;
    }
}
