/*
 * Checks where fonts come from and how they are told apart, cached, listed and counted. A font
 * names its source, which is the system, a file or a package, and its face is opened through a
 * shared cache when letters are needed. The library gathers fonts into views: all, the favorites
 * and those of the project. The tests rely on DejaVu Sans and Liberation Serif being installed,
 * and copy files into temporary folders to act as the user's own.
 */
#include "document/design_page.h"
#include "document/effects/contours.h"
#include "document/text/font_cache.h"
#include "document/text/font_library.h"
#include "document/text/font_package.h"
#include "platform/system/files.h"
#include "testing/disk.h"
#include "typing.h"

namespace {

struct Fonts : testing::Test {
    // A copy of an installed font, as users have them in folders of their own
    CVX_FilePath PutFont(const std::wstring& name, bool bold = false)
    {
        // The search tells which file holds the font, as UTF-8, and that file is copied under the
        // wanted name. The name decides whether a folder scan takes it up.
        const InstalledFont installed = FindInstalledFont(L"DejaVu Sans", bold, false);
        const CVX_FilePath file(folder.Path(name));
        EXPECT_TRUE(CVX_FilePath(FromUtf8(installed.file)).CopyTo(CVX_FilePath(folder.Path()), name, true));
        return file;
    }

    TemporaryFolder folder;
};

CVX_VornFont Named(const wchar_t* name, bool bold = false)
{
    CVX_VornFont font;
    font.CreateByName(name);
    font.bold = bold;
    return font;
}

std::vector<std::wstring> NamesIn(const CVX_FontList& list)
{
    std::vector<std::wstring> names;
    for (const auto& font : list)
        names.push_back(font->GetFaceName().ToStdString());
    return names;
}

} // namespace

TEST_F(Fonts, ComeFromFiles)
{
    CVX_VornFont font = Named(L"Kept");
    const CVX_FilePath no_font(folder.Path(L"text.ttf"));
    ASSERT_TRUE(no_font.WriteAll("These are no letters.", true));
    // Content that is no font and a missing file both fail, and the font must then keep its former
    // name and source.
    EXPECT_FALSE(font.CreateFromFile(no_font));
    EXPECT_FALSE(font.CreateFromFile(CVX_FilePath(folder.Path(L"missing.ttf"))));
    EXPECT_EQ(font.GetFaceName(), L"Kept");
    EXPECT_EQ(font.source, FontSource::System);

    ASSERT_TRUE(font.CreateFromFile(PutFont(L"bold.ttf", true)));
    EXPECT_EQ(font.GetFaceName(), L"DejaVu Sans Bold"); // or the files of a family could not be told apart
    EXPECT_EQ(font.source, FontSource::File);

    CVX_VornFont other;
    ASSERT_TRUE(other.CreateFromFile(PutFont(L"other.ttf", true)));
    EXPECT_EQ(font.GetFaceName(), other.GetFaceName());
    // The same face from two files is not the same font, since either file may change or vanish by
    // itself.
    EXPECT_FALSE(font.Equals(other));
    other = font;
    EXPECT_TRUE(font.Equals(other));
    other.italic = true;
    EXPECT_FALSE(font.Equals(other));
    // Italic is a matter of style, so it counts for Equals but not for SameFace. A system font of
    // the same name is another face, because the source counts.
    EXPECT_TRUE(font.SameFace(other));
    EXPECT_FALSE(font.SameFace(Named(L"DejaVu Sans Bold")));
}

TEST_F(Fonts, ComeFromPackages)
{
    CVX_VornFont font;
    // Stands in for the loader and ignores the path, so no package needs to exist. It has to stay
    // set until the outline is loaded below, and is taken away at the end so that later tests do
    // not meet it.
    LoadFontPackage = [](const CVX_FilePath&) -> std::optional<CVX_FontPackage> {
        const std::string file = FindInstalledFont(L"DejaVu Sans", false, false).file;
        return CVX_FontPackage{*ReadWholeFile(FromUtf8(file)), false, 77, L"Ada", L"Plain"};
    };
    ASSERT_TRUE(font.CreateFromPackage(CVX_FilePath(L"/library/a.vornfont")));
    const CVX_VornFont copy = font;
    EXPECT_EQ(copy.GetFaceName(), L"DejaVu Sans");
    EXPECT_EQ(copy.GetDesignId(), 77u);
    EXPECT_EQ(copy.GetArtist(), L"Ada");
    EXPECT_EQ(copy.GetCategory(), L"Plain");
    FontCache.Clear(); // the package is read again
    // With the cache empty, the copy has to know its package well enough to open it by itself.
    EXPECT_TRUE(CVX_VornObjectGlyph(L'a', copy, 1).LoadOutline());
    LoadFontPackage = nullptr;
}

TEST_F(Fonts, StayOpenInACache)
{
    FontCache.Clear();
    const CVX_FilePath first = PutFont(L"0.ttf");
    const std::shared_ptr<FontFace> in_use = FontCache.OpenFile(first);
    EXPECT_EQ(FontCache.OpenFile(first), in_use);
    // More files than the cache holds push out the first one.
    for (int i = 1; i <= 20; ++i)
        ASSERT_TRUE(FontCache.OpenFile(PutFont(Format(L"%d.ttf", i))));
    EXPECT_EQ(FontCache.GetCount(), CVX_VornFontCache::Limit);
    // Because in_use is still held, its address cannot be given to the new face, so the two
    // pointers must differ.
    EXPECT_NE(FontCache.OpenFile(first), in_use);
    // The cache only shares ownership: a face that was dropped, or cleared from it, stays usable
    // for whoever holds it.
    EXPECT_TRUE(in_use->GetLetter(L'a', false, false));
    FontCache.Clear();
    EXPECT_TRUE(in_use->GetLetter(L'b', false, false));
}

TEST_F(Fonts, AreListed)
{
    PutFont(L"a.TTF");
    PutFont(L"b.txt");
    ASSERT_TRUE(CVX_FilePath(folder.Path(L"c.otf")).WriteAll("damaged", true));
    TemporaryFolder elsewhere;
    const CVX_FilePath private_file(elsewhere.Path(L"mine.opf"));
    // The bold copy in the folder has an unknown ending, so the scan must pass it by. Its other
    // copy is handed over as a private file.
    ASSERT_TRUE(PutFont(L"d.bold", true).CopyTo(CVX_FilePath(elsewhere.Path()), L"mine.opf", true));

    CVX_FilePathList private_files;
    private_files.Add(private_file);
    CVX_VornFontLibrary library;
    library.LoadFontFolder(CVX_FilePath(folder.Path()));
    // The ending a.TTF counts in capitals too, while the damaged file is skipped without stopping
    // the scan.
    EXPECT_EQ(NamesIn(library.GetList(FontView::All)), (std::vector<std::wstring>{L"DejaVu Sans"}));

    // The second round shows that reloading starts afresh and does not add to the list. The folder
    // that does not exist must do no harm.
    for (int i = 0; i < 2; ++i) {
        library.Reload(CVX_FilePath(folder.Path()), {}, private_files, CVX_FilePath(L"/no/such/folder"));
        const std::vector<std::wstring> names = NamesIn(library.GetList(FontView::All));
        EXPECT_EQ(names.front(), L"Arial"); // has a substitute
        // Some of these come both from a file and from the system, and must still be listed once.
        for (const wchar_t* name : {L"DejaVu Sans", L"DejaVu Sans Bold", L"DejaVu Sans Condensed", L"Liberation Serif"})
            EXPECT_EQ(std::ranges::count(names, name), 1) << ToUtf8(name);
    }
    const CVX_VornFont* found = library.FindSystemFontByName(L"DejaVu Sans");
    ASSERT_TRUE(found);
    EXPECT_EQ(found->source, FontSource::File); // it was added before the installed one
    EXPECT_FALSE(library.FindSystemFontByName(L"dejavu sans"));
}

TEST_F(Fonts, CanBeFavorites)
{
    CVX_VornFontLibrary library;
    // A font without a name is refused and does not mark the library as changed.
    EXPECT_EQ(library.AddFont(CVX_VornFont()), -1);
    EXPECT_FALSE(library.changed);
    EXPECT_EQ(library.AddFont(Named(L"One")), 0);
    EXPECT_EQ(library.AddFont(Named(L"Two", true)), 1);
    // The bold One is the same face as the entry at 0, so that index is returned and nothing is
    // added.
    EXPECT_EQ(library.AddFont(Named(L"One", true)), 0);
    EXPECT_TRUE(library.changed);
    // Favorites are kept without their style, although Two was added bold.
    EXPECT_FALSE(library.GetList(FontView::Favorites)[1]->bold);
    EXPECT_EQ(library.FindFont(Named(L"Two", true), FontView::Favorites), 1);
    EXPECT_EQ(library.FindFont(Named(L"Two"), FontView::Project), -1);
    // Two entries exist, so index 2 is just past the end. Removing the first then moves Two from 1
    // to 0.
    EXPECT_FALSE(library.RemoveAddedFont(2));
    EXPECT_TRUE(library.RemoveAddedFont(0));
    EXPECT_EQ(library.FindAddedFontByName(Named(L"Two")), 0);
}

// These tests need a page with a project, which Fonts does not have, and googletest wants one
// fixture class for each suite.
struct ProjectFonts : DesignPage {};

TEST_F(ProjectFonts, AreThoseOfItsLetters)
{
    CVX_VornFontLibrary library;
    auto& first = Add<CVX_VornObjectGroupText>(root);
    auto& second = Add<CVX_VornObjectGroupText>(root);
    Type(first, L"ab", Attributes(1, L"DejaVu Sans"));
    Type(second, L"c", Attributes(1, L"DejaVu Sans"));
    Type(second, L"d", Attributes(1, L"Liberation Serif"));
    project.CollectFonts(library);
    EXPECT_EQ(NamesIn(library.GetList(FontView::Project)),
              (std::vector<std::wstring>{L"DejaVu Sans", L"Liberation Serif"}));
    // Given the library, deleting also updates the project's fonts. DejaVu Sans stays, since the
    // first text still uses it; Liberation Serif has lost its last letter.
    page.DeleteObject(&second, &library, nullptr);
    EXPECT_EQ(NamesIn(library.GetList(FontView::Project)), (std::vector<std::wstring>{L"DejaVu Sans"}));
    page.DeleteObject(&first, &library, nullptr);
    EXPECT_TRUE(library.GetList(FontView::Project).empty());
}

TEST_F(ProjectFonts, AreCounted)
{
    auto& text = Add<CVX_VornObjectGroupText>(root);
    Type(text, L"abcde");
    CVX_FontUsageMap counts;
    CountFonts(root, counts);
    // Reads the flag and resets it in one go.
    EXPECT_TRUE(std::exchange(counts.changed, false));
    CountFonts(text, counts);
    // The same five letters are counted twice, once through the root and once directly, and the
    // counts add up to 10.
    EXPECT_EQ(counts.Counts(), (std::map<std::wstring, int32_t>{{L"DejaVu Sans", 10}}));

    const CVX_VornFont small = Named(L"dejavu sans");
    // Names are compared with their case, so this one starts a count of its own.
    EXPECT_EQ(counts.AddFont(&small), 1);
}

TEST_F(Fonts, KnowTheWeightOfAVariableInstance)
{
    // The number of the instance is in the upper 16 bits and that of the face in the lower, so
    // plain 0 opens the first face as it is.
    constexpr int32_t second_instance = 2 << 16;
    EXPECT_FALSE(FontFace::Open(TEST_DATA "variable.ttf", 0)->IsBold());
    EXPECT_TRUE(FontFace::Open(TEST_DATA "variable.ttf", second_instance)->IsBold());
}

TEST_F(Fonts, UniteContoursThatOverlap)
{
    const auto face = FontFace::Open(TEST_DATA "variable.ttf", 0);
    const CVX_VornPathList& plus = face->GetLetter('+', false, false)->outline;
    EXPECT_EQ(plus.Subpaths().size(), 1u);
    // The plus is five squares of 200 by 200. Were the crossing of its two bars counted twice, the
    // area would be six.
    EXPECT_NEAR(AreaOf(plus) * K * K, 5 * 200 * 200, 100);
    // Bars that do not touch must stay separate.
    EXPECT_EQ(face->GetLetter('=', false, false)->outline.Subpaths().size(), 2u);

    const auto strokes = FontFace::Open(TEST_DATA "variable.ttf", 0);
    // Set before a letter is asked for, and on a face of its own. Letters made of single lines
    // keep their contours as drawn, for uniting areas makes no sense there.
    strokes->single_line = true;
    EXPECT_EQ(strokes->GetLetter('+', false, false)->outline.Subpaths().size(), 2u);
}

TEST_F(Fonts, WithoutOutlinesAreNotOffered)
{
    // The font is made known to the system first, as otherwise its absence from the list would
    // prove nothing.
    ASSERT_TRUE(AddFontFile(TEST_DATA "pictures.ttf"));
    EXPECT_EQ(std::ranges::count(ListInstalledFonts(), L"Only Pictures"), 0);
}
