/*
 * Checks dash patterns and pens, and that both are found again after being stored. Line styles are
 * normalized into a count and lengths, kept in a list and saved to the folder set on it. Pens live
 * in sets, which a library loads from a folder and searches, either for one exact pen or for the
 * nearest color.
 */
#include "document/style/line_style.h"
#include "document/style/pen.h"
#include "testing/disk.h"

#include <gtest/gtest.h>

namespace {

// Lengths that are not given are 0, and Normalize ends the pattern at the first one that is not
// positive.
CVX_VornLineStyle MakeStyle(std::array<double, 10> lengths, bool custom = true)
{
    CVX_VornLineStyle style;
    style.lengths = lengths;
    style.stroke_custom = custom;
    style.Normalize();
    return style;
}

std::unique_ptr<CVX_VornPen> MakePen(uint32_t color, const wchar_t* name)
{
    auto pen = std::make_unique<CVX_VornPen>();
    pen->color = CVX_VornColor::FromColorRef(color);
    pen->name = name;
    return pen;
}

} // namespace

TEST(LineStyles, PatternsEndAtTheFirstLengthThatIsNone)
{
    const CVX_VornLineStyle odd = MakeStyle({5, 0, 7});
    EXPECT_EQ(odd.stroke_sz, 2);
    // A dash without a gap gets a gap of its own length, so 5 becomes 5, 5.
    EXPECT_EQ(odd.lengths[1], 5);
    EXPECT_EQ(MakeStyle({6, 3, -1, 4}).stroke_sz, 2);
    EXPECT_EQ(MakeStyle({}).stroke_sz, 0);
    EXPECT_EQ(MakeStyle({1, 2, 3, 4, 5, 6, 7, 8, 9, 10}).stroke_sz, 10);
}

TEST(LineStyles, UserStylesAreStoredOnce)
{
    const TemporaryFolder folder;
    CVX_VornLineStyleList list;
    list.folder = CVX_FilePath(folder.Path());
    list.AddBuiltInStyles();
    const size_t built_in = list.GetStyles().size();
    EXPECT_FALSE(list.Load()); // no file yet
    // Normalizing leaves 6, 6 and drops the 3 behind the zero.
    CVX_VornLineStyle* mine = list.Add(std::make_unique<CVX_VornLineStyle>(MakeStyle({6, 6, 0, 3})));
    ASSERT_TRUE(list.Save());

    CVX_VornLineStyleList next;
    next.folder = list.folder;
    next.AddBuiltInStyles();
    EXPECT_TRUE(next.Load());
    // Loading a second time must not add the style again.
    EXPECT_TRUE(next.Load());
    ASSERT_EQ(next.GetStyles().size(), built_in + 1);
    EXPECT_TRUE(next.GetStyles().back()->Equals(*mine));
    // The lengths match the stored style as well, but that one is custom; the flag is part of the
    // comparison.
    EXPECT_EQ(next.FindEqual(MakeStyle({6, 6}, false)), next.GetStyles()[1]); // the built-in one
}

TEST(LineStyles, PreviewOfTinyDashesEnds)
{
    HDC dc = CreateCompatibleDC();
    HBITMAP bitmap = CreateDIBSection(60, 10);
    HBITMAP old = SelectObject(dc, bitmap);
    // At this length 60 pixels would take some 6e13 dashes, so drawing them one by one would not
    // come to an end. The test passes by returning.
    MakeStyle({1e-12, 1e-12}).DrawPreview(dc, {0, 0, 60, 10});
    MakeStyle({}).DrawPreview(dc, {0, 0, 60, 10});
    // GDI does not delete a bitmap while it is selected into a device context, so the old one goes
    // back first.
    SelectObject(dc, old);
    DeleteObject(bitmap);
    DeleteDC(dc);
}

// Documents name a pen by its set, name and color of three bytes. It must be found again after its set was in a file.
TEST(Pens, AreFoundAgainInLoadedSets)
{
    const TemporaryFolder folder;
    CVX_VornPenSet set;
    set.name = L"Standard";
    set.AddPen(MakePen(0x336599, L"Brown"));
    const CVX_FilePath file(folder.Path(L"a.pens"));
    ASSERT_TRUE(set.Save(&file));

    CVX_VornPenLibrary library;
    library.LoadFolder(CVX_FilePath(folder.Path()));
    const CVX_VornPenSet* first = library.default_set;
    library.LoadFolder(CVX_FilePath(folder.Path())); // takes the place of the first
    ASSERT_EQ(library.sets.size(), 1u);
    // The default must follow to the new set, or it would point to one that the library no longer
    // holds.
    EXPECT_EQ(library.default_set, library.sets.front().get());
    EXPECT_NE(library.default_set, first);
    // The pen made for the search lives until the end of this statement, which is long enough
    // since the result points into the set.
    const CVX_VornPen* found = library.default_set->FindPen(*MakePen(0x336599, L"Brown"));
    ASSERT_TRUE(found);
    EXPECT_EQ(found->set_name, L"Standard");
    EXPECT_EQ(found->set_number, library.default_set->number);
    // One step in a single color byte or a different case in the name makes it another pen.
    EXPECT_FALSE(library.default_set->FindPen(*MakePen(0x336598, L"Brown")));
    EXPECT_FALSE(library.default_set->FindPen(*MakePen(0x336599, L"brown")));
}

TEST(Pens, NearestOfAllSets)
{
    CVX_VornPenLibrary library;
    EXPECT_FALSE(library.FindNearestPen(CVX_VornColor()));
    for (const uint32_t color : {0x0000FFu, 0x00FF00u}) {
        library.sets.push_back(std::make_unique<CVX_VornPenSet>());
        library.sets.back()->AddPen(MakePen(color, L"a"));
    }
    // 0x00EE11 has red 0x11 and green 0xEE, so pure green is nearest. Channels of a color run from
    // 0 to 1.
    EXPECT_EQ(library.FindNearestPen(CVX_VornColor::FromColorRef(0x00EE11))->color.green, 1);
    // Black is equally far from red and green, and the first set wins.
    EXPECT_EQ(library.FindNearestPen(CVX_VornColor())->color.red, 1); // both are as far
    library.other.AddPen(MakePen(0x00EE11, L"b"));
    EXPECT_EQ(library.FindNearestPen(CVX_VornColor::FromColorRef(0x00EE11))->name, L"b");
    // The pen in other is just one step of red away, yet green from a set is chosen: other serves
    // exact matches only.
    EXPECT_EQ(library.FindNearestPen(CVX_VornColor::FromColorRef(0x00EE12))->name, L"a");
}
