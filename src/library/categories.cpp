/*
 * Holds the fixed list of content categories and translates a stored name into a position in it.
 * GetContentCategories hands out the whole list, and FindContentCategory gives an index into that
 * same list, so a result of one can be used with the other. Position 0 is the prompt and doubles
 * as the answer for an unknown name.
 */
#include "library/categories.h"

#include <algorithm>

namespace {

// The prompt has to stay first, because FindContentCategory returns 0 for a name it doesn't find.
// The names are what gets stored, so after a change of spelling the old name would lead to the
// prompt. The order isn't strictly alphabetical ("Seasons" stands before "School"), which rules
// out a binary search.
constexpr std::wstring_view Categories[] = {L"<Select a Category>",
                                            L"Alphabets",
                                            L"Anatomy",
                                            L"Animals",
                                            L"Architecture",
                                            L"Baby",
                                            L"Birthday",
                                            L"Boxes & Bags",
                                            L"Borders & Frames",
                                            L"Cards",
                                            L"Celebration",
                                            L"Christmas",
                                            L"Clothing",
                                            L"Computer",
                                            L"Easter",
                                            L"Fabric",
                                            L"Fantasy",
                                            L"Flowers",
                                            L"Food",
                                            L"Garden",
                                            L"Geography",
                                            L"Graduation",
                                            L"Halloween",
                                            L"History",
                                            L"Holidays",
                                            L"Household",
                                            L"Kids",
                                            L"Kitchen",
                                            L"Love",
                                            L"Miscellaneous",
                                            L"Music",
                                            L"Nature",
                                            L"Objects",
                                            L"Office",
                                            L"People",
                                            L"Phrases",
                                            L"Places",
                                            L"Religion",
                                            L"Reptiles & Bugs",
                                            L"Seasons",
                                            L"School",
                                            L"Sci Fi",
                                            L"Shapes",
                                            L"Sports",
                                            L"Stencils",
                                            L"Swirls & Flourishes",
                                            L"Tools",
                                            L"Transportation",
                                            L"Valentine",
                                            L"Weather",
                                            L"Wedding"};

} // namespace

std::span<const std::wstring_view> GetContentCategories()
{
    // The span refers to the constant array itself, so it stays valid for the whole run and nobody
    // has to free it.
    return Categories;
}

int FindContentCategory(std::wstring_view name)
{
    // The comparison is exact, including case: "animals" is not found and gives 0.
    const auto found = std::ranges::find(Categories, name);
    // The distance from the start is the index. "Animals" follows the prompt, "Alphabets" and
    // "Anatomy", so it gives 3.
    return found == std::end(Categories) ? 0 : static_cast<int>(found - Categories);
}
