/*
 * Runs the content library on real files and databases, in a new temporary folder for each test.
 * Start plays a start of the program: it builds a new ContentLibrary over the same folders, so
 * what a test sees afterwards has come from the disk. Open and Search ask the managers, while Rows
 * reads the index file through a connection of its own. Tests change files behind the library's
 * back and then open or search again, which is when it has to notice. Entries and references
 * obtained before a Start must not be used after it.
 */
#include "document/text/font_library.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "imaging/readers/media_importer_registry.h"
#include "library/categories.h"
#include "library/content.h"
#include "library/file_entries.h"
#include "library/managers.h"
#include "library/package_entries.h"
#include "testing/disk.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

using Titles = std::vector<std::wstring>;
using Ids = std::vector<uint32_t>;

// Keeps the order of the entries, so comparing with a list of titles checks the sorting too.
Titles TitlesOf(const EntryLinks& entries)
{
    Titles titles;
    for (const CVX_VornFileEntry* entry : entries)
        titles.push_back(entry->title);
    return titles;
}

struct Library : testing::Test {
    Library()
    {
        using Set = CVX_VornAppFolderSet;
        // The folders are named 1, 2 and so on in the order of the list, so none lies inside
        // another.
        int number = 0;
        for (const auto folder : {&Set::program, &Set::data, &Set::favorites, &Set::my_designs, &Set::design_site,
                                  &Set::second_design_site, &Set::design_downloads, &Set::my_projects,
                                  &Set::project_downloads, &Set::my_patterns, &Set::pattern_downloads, &Set::my_mats})
            (folders.*folder = CVX_FilePath(disk.Path(std::to_wstring(++number)))).CreateFolder();
    }

    // Can be called repeatedly. Each call ends the previous library before the next one is built,
    // so the two don't hold the databases at the same time.
    CVX_VornMyLibraryManager_MyLibrary& Start()
    {
        library.emplace(folders);
        for (const LibraryKind kind : {LibraryKind::Designs, LibraryKind::Fonts, LibraryKind::Projects,
                                       LibraryKind::Patterns, LibraryKind::Mats})
            EXPECT_TRUE(library->GetManager(kind).Init());
        return library->designs;
    }
    // Opening makes the manager look at the folder on disk, so a second call picks up changes. The
    // search result is dereferenced unchecked: a folder of this kind has to stand directly below
    // the root. The reference is to the folder's own list, not to a copy.
    static const EntryLinks& Open(CVX_VornMyLibraryManager& manager, FolderKind kind)
    {
        return manager
            .OpenFolder(**std::ranges::find(manager.GetRoot().Subfolders(), kind, &CVX_VornFileEntry::subkind))
            .Files();
    }
    const EntryLinks& Open(FolderKind kind = FolderKind::MyLibrary) { return Open(library->designs, kind); }
    Titles Search(std::wstring_view text) { return TitlesOf(library->designs.Search(text)->Files()); }
    // Returns only the first column, which may be an expression. The order is that of the
    // database, with capitals first: Z comes before b here, while the library lists b before Z.
    Titles Rows(const char* columns, const wchar_t* file = L"Designs.dat")
    {
        Database database;
        database.Open(PathInside(folders.data, file));
        Titles rows;
        database.Query(std::string("SELECT ") + columns + " FROM files ORDER BY 1", {},
                       [&](const Database::Row& row) { rows.push_back(row.GetText(0)); });
        return rows;
    }

    // The order matters: mine refers into folders, and library, declared last, is destroyed first,
    // while the folders and the disk beneath it still exist.
    TemporaryFolder disk;
    CVX_VornAppFolderSet folders;
    const CVX_FilePath& mine = folders.my_designs;
    std::optional<ContentLibrary> library;
};

TEST(Categories, KeepTheirOrder)
{
    EXPECT_EQ(GetContentCategories().size(), 51u);
    EXPECT_EQ(FindContentCategory(L"Flowers"), 17);
    EXPECT_EQ(FindContentCategory(L"School"), 40);
    // Case counts, and a name that is not found gives 0.
    EXPECT_EQ(FindContentCategory(L"flowers"), 0);
}

TEST_F(Library, ReadsAFolderWhenItIsOpenedAndKeepsUpWithIt)
{
    WriteDrawing(mine, L"b.svg");
    WriteDrawing(mine, L"Deep/er/leaf.svg");
    const CVX_FilePath changed = Write(mine, L"Star.VORN", MakePackage(L"A", 1));
    const CVX_FilePath gone = WriteDrawing(mine, L"c.svg");
    Write(mine, L"Star.vorn3", MakePackage(L"other kind"));
    PlaceIn(mine, L"damaged.vorn").WriteAll("vorndigi", false);
    auto& designs = Start();
    // Starting reads no files yet: the index and the user's folder stay empty until something is
    // opened or searched.
    EXPECT_TRUE(Rows("title").empty());
    EXPECT_TRUE(designs.GetUserFolder()->Subfolders().empty());

    // The file of the other kind and the damaged one are passed over without disturbing the rest.
    EXPECT_EQ(TitlesOf(Open()), (Titles{L"A", L"b", L"c"}));
    EXPECT_TRUE(designs.GetRoot().FindFolder(PathInside(mine, L"Deep/er")));
    const CVX_VornFileEntry* kept = Open()[1];
    Titles deleted;
    // The returned object has to be kept, here until the end of the test, for deletions to be
    // reported.
    const auto watch = designs.WatchDeletions([&](CVX_VornFileEntry& entry) { deleted.push_back(entry.title); });
    gone.Delete();
    // The path stays the same but the package is another one, so its old entry, A, counts as
    // deleted just like the file that is gone.
    MakePackage(L"Z", 2).SaveFile(changed);
    WriteDrawing(mine, L"New/x.svg");
    EXPECT_EQ(TitlesOf(Open()), (Titles{L"b", L"Z"}));
    // A file that hasn't changed keeps its very entry, so pointers to it survive the folder being
    // read again.
    EXPECT_EQ(Open()[0], kept);
    EXPECT_EQ(deleted, (Titles{L"A", L"c"}));
    EXPECT_EQ(Rows("title"), (Titles{L"Z", L"b"}));
    EXPECT_EQ(TitlesOf(designs.GetUserFolder()->Subfolders()), (Titles{L"Deep", L"New"}));

    const CVX_VornFileEntry* late = designs.AddFolder(WriteDrawing(folders.design_downloads, L"one/two/x.svg"));
    ASSERT_TRUE(late);
    EXPECT_EQ(late->subkind, FolderKind::InDownloads);
    // The folder for mats is not one of the designs' places, so it is refused.
    EXPECT_FALSE(designs.AddFolder(folders.my_mats));
}

TEST_F(Library, SearchesTitlesBeforeKeywordsInFoldersThatWereNeverOpened)
{
    CVX_VornDigiFile by_keyword = MakePackage(L"Aster");
    by_keyword.header->keywords = {L"blue", L"primrose"};
    Write(mine, L"a.vorn", by_keyword);
    WriteDrawing(mine, L"Garden/Rose.svg");
    WriteDrawing(mine, L"it's.svg");
    WriteBundle(folders.design_downloads, L"set.vorn2", L"Set", {MakePackage(L"Tulip"), MakePackage(L"Wild rose")});
    Start();
    // By title alone Aster would come first. It comes last because only its keyword, primrose,
    // contains the text.
    EXPECT_EQ(Search(L"rose"), (Titles{L"Rose", L"Wild rose", L"Aster"}));
    // The characters _ and % work as wildcards for one character and for a run of them: t, u, l,
    // i, p.
    EXPECT_EQ(Search(L"t_l%p"), Titles{L"Tulip"});
    EXPECT_EQ(Search(L"it's"), Titles{L"it's"});
    // The quote has to reach the database as part of the text. If it ended the string in the
    // statement, every row would match.
    EXPECT_EQ(Search(L"' OR 1=1 --"), Titles{});
}

TEST_F(Library, TheSearchKeepsUpWithTheDisk)
{
    const CVX_FilePath rose = WriteDrawing(mine, L"Garden/Äpfel.svg");
    Start();
    // Ignoring case has to work beyond ASCII, which plain LIKE in SQLite does not do.
    EXPECT_EQ(Search(L"äpfel"), Titles{L"Äpfel"});
    CVX_VornFileEntrySvg entry;
    entry.SetFile(rose);
    entry.title = L"Red Äpfel";
    entry.keywords = {L"fruit"};
    // Title and keywords are written into the drawing by a separate entry, so the library can
    // learn of them only from the file.
    ASSERT_TRUE(entry.SaveMetadata(rose));
    WriteDrawing(mine, L"Garden/New äpfel.svg");
    EXPECT_EQ(Search(L"ÄPFEL").size(), 2u);

    // The file goes first, as its path would no longer lead anywhere once the folder has its new
    // name.
    ASSERT_TRUE(CVX_FilePath(rose).Rename(L"a.svg") && PathInside(mine, L"Garden").Rename(L"Orchard"));
    EXPECT_EQ(Search(L"fruit"), Titles{L"Red Äpfel"});
    // Still two: the old places must not leave entries behind beside the new ones.
    EXPECT_EQ(Search(L"äpfel").size(), 2u);
}

TEST_F(Library, FilesWhoseNamesAreNoUtf8AreFoundAndKept)
{
    // The names are in Latin-1, where a lone \xE4 is not valid UTF-8. The literal is split because
    // the e would otherwise be read as another digit of \xDF.
    const std::string folder = NativePath(mine.GetPath()) + "/Blumenst\xE4u\xDF"
                                                            "e";
    std::filesystem::rename(NativePath(WriteDrawing(mine, L"a.svg").GetPath()),
                            NativePath(mine.GetPath()) + "/Bl\xFCte.svg");
    std::filesystem::create_directory(folder);
    std::filesystem::copy(NativePath(mine.GetPath()) + "/Bl\xFCte.svg", folder + "/Bl\xFCte gro\xDF.svg");
    auto& designs = Start();
    ASSERT_EQ(designs.Search(L"Bl")->Files().size(), 2u);
    CVX_VornFileEntry& entry = *Open().at(0);
    // Loading the content shows that the path held by the entry still leads to the original bytes
    // of the name. The favorite then has to find its file again after a restart.
    EXPECT_TRUE(entry.GetContent() && designs.AddFavorite(entry));
    Start();
    EXPECT_EQ(Open(FolderKind::Favorites).size(), 1u);
}

TEST_F(Library, ADriveThatIsAwayTakesNothingAlong)
{
    const TemporaryFolder outside;
    CVX_FilePath stick = PathInside(CVX_FilePath(outside.Path()), L"Stick"), shortcut = PathInside(mine, L"Stick");
    Write(stick, L"a.vorn", MakePackage(L"Before", 7));
    ASSERT_TRUE(stick.CreateShortcut(shortcut));
    // Follows the shortcut, so the file outside gets into the index before the drive goes away.
    Start().IndexLibraryFolders();
    CVX_VornFileEntry& entry = *library->designs.Search(L"Before")->Files().at(0);
    entry.title = L"After";
    ASSERT_TRUE(library->designs.StoreTags(entry) && library->designs.AddFavorite(entry));

    ASSERT_TRUE(stick.Rename(L"Pulled"));
    // The first round hides and purges in the running library, the second does so after a restart.
    // Neither may forget the tags or the favorite.
    for (int run = 0; run < 2; run++) {
        EXPECT_EQ(Search(L"After"), Titles());
        EXPECT_EQ(Open(FolderKind::Favorites).size(), 0u);
        library->databases.PurgeMissingFiles(ContentType::Designs);
        Start();
    }
    // Works because Rename also updates the path object, which by now names the folder Pulled.
    ASSERT_TRUE(stick.Rename(L"Stick"));
    EXPECT_EQ(Search(L"After"), Titles{L"After"});
    EXPECT_EQ(TitlesOf(Open(FolderKind::Favorites)), Titles{L"After"});
}

TEST_F(Library, DamagedFilesAreMendedWithWhatCanBeRead)
{
    // So many that the favorites take up more than six pages, which leaves readable pages around
    // the one destroyed below.
    for (int number = 0; number < 300; ++number)
        WriteDrawing(mine, Format(L"%03d.svg", number));
    auto& designs = Start();
    for (const CVX_VornFileEntry* entry : Open())
        designs.AddFavorite(*entry);
    // Closes the databases, so nothing is written over the damage afterwards.
    library.reset();
    const CVX_FilePath index = PathInside(folders.data, L"Designs.dat"),
                       favorites = PathInside(folders.favorites, L"Library.fav");
    index.WriteAll("no database", true);
    std::string bytes = *favorites.ReadAll();
    constexpr size_t page = 4096;
    ASSERT_GT(bytes.size(), 6 * page);
    // Overwrites the fourth page, bytes 12288 to 16383, and keeps the length of the file.
    bytes.replace(3 * page, page, page, 'x');
    favorites.WriteAll(bytes, true);

    Start();
    // The index can be rebuilt completely from the drawings on disk.
    EXPECT_EQ(Search(L"").size(), 300u);
    const size_t kept = Open(FolderKind::Favorites).size();
    // Favorites exist nowhere else, so those on the lost page are gone and the others are rescued.
    // Fewer than 300 also proves that the damage hit some.
    EXPECT_TRUE(kept > 100 && kept < 300) << kept;
    EXPECT_TRUE(library->designs.AddFavorite(*Open()[0]));
    // The unreadable index is set aside under another name instead of being thrown away.
    EXPECT_TRUE(CVX_FilePath(index.GetPath() + L".damaged").Exists());
}

TEST_F(Library, AnIndexWithOtherColumnsIsMadeAnewAndOneWithoutAFolderLivesInMemory)
{
    WriteDrawing(mine, L"a.svg");
    {
        // The inner scope closes this connection before the library opens the same file.
        Database older;
        older.Open(PathInside(folders.data, L"Designs.dat"));
        older.Change("CREATE TABLE files (fname TEXT, path TEXT)");
        older.Change("CREATE TABLE packages (fname TEXT)");
    }
    Start();
    EXPECT_EQ(Search(L"a"), Titles{L"a"});
    EXPECT_EQ(Rows("title"), Titles{L"a"});

    library.reset();
    // This folder is not created. The library has to manage without an index file and must not
    // make the folder itself. The old library is reset first, so the path does not change beneath
    // it.
    folders.data = CVX_FilePath(disk.Path(L"gone"));
    Start();
    EXPECT_EQ(Search(L"a"), Titles{L"a"});
    EXPECT_FALSE(folders.data.Exists());
}

TEST_F(Library, AFolderStandsOnceHoweverManyLinksLeadToIt)
{
    const TemporaryFolder outside;
    const CVX_FilePath real = PathInside(CVX_FilePath(outside.Path()), L"real"), way(outside.Path(L"way"));
    const CVX_FilePath drawing = WriteDrawing(real, L"Sub/a.svg");
    // The target is relative and is resolved from the folder that holds the link, so way leads to
    // real beside it.
    std::filesystem::create_symlink("real", NativePath(way.GetPath()));
    for (const wchar_t* name : {L"one", L"Two"})
        std::filesystem::create_symlink(NativePath((name[0] == L'o' ? way : real).GetPath()),
                                        NativePath(PathInside(mine, name).GetPath()));
    auto& designs = Start();
    EXPECT_EQ(Search(L"a"), Titles{L"a"});
    // The plain path contains none of the links, yet it has to give the entry that was found
    // through them.
    EXPECT_EQ(designs.ImportFile(drawing), designs.Search(L"a")->Files()[0]);
    EXPECT_EQ(designs.ImportFile(PathInside(way, L"Sub/a.svg")), designs.Search(L"a")->Files()[0]);

    ASSERT_TRUE(PathInside(real, L"Sub").Rename(L"New"));
    // The renamed subfolder has to show up below both links, whichever of them the library uses
    // for its own path.
    for (CVX_VornFileEntry* link : designs.GetUserFolder()->Subfolders()) {
        designs.OpenFolder(*link);
        EXPECT_EQ(TitlesOf(link->Subfolders()), Titles{L"New"}) << link->title;
    }
}

TEST_F(Library, ABundleStandsOnceWhicheverLinkLedToItFirst)
{
    const TemporaryFolder outside;
    WriteBundle(CVX_FilePath(outside.Path()), L"Sub/set.vorn2", L"Set", {MakePackage(L"One"), MakePackage(L"Two")});
    for (const wchar_t* name : {L"one", L"Two"})
        std::filesystem::create_symlink(NativePath(outside.Path()), NativePath(PathInside(mine, name).GetPath()));
    auto& designs = Start();
    // Imports through Two, although one comes first in the list, so the bundle is known by the
    // later link before the folders are read.
    const CVX_VornFileEntry* set = designs.ImportFile(PathInside(mine, L"Two/Sub/set.vorn2"));
    // Two parts, not four, though both links lead to them.
    EXPECT_EQ(Search(L"").size(), 2u);
    for (const CVX_VornFileEntry* link : designs.GetUserFolder()->Subfolders()) {
        for (const CVX_VornFileEntry* bundle : link->Subfolders().front()->Subfolders())
            EXPECT_EQ(bundle, set);
    }
}

TEST_F(Library, ABundleStandsOnceWhenTheUsersFolderIsALink)
{
    const TemporaryFolder outside;
    WriteBundle(CVX_FilePath(outside.Path()), L"set.vorn2", L"Set", {MakePackage(L"One"), MakePackage(L"Two")});
    // The folder made by the fixture has to go before a link can take its name.
    ASSERT_TRUE(mine.RemoveFolder());
    std::filesystem::create_symlink(NativePath(outside.Path()), NativePath(mine.GetPath()));
    auto& designs = Start();
    // Opening before and after the import checks both orders: the imported path must not add a
    // second Set beside the one already listed.
    Open();
    EXPECT_TRUE(designs.ImportFile(PathInside(mine, L"set.vorn2")));
    Open();
    EXPECT_EQ(TitlesOf(designs.GetUserFolder()->Subfolders()), Titles{L"Set"});
    EXPECT_EQ(Search(L"").size(), 2u);
}

TEST_F(Library, FavoritesInBundlesOutliveRestartsAndMovesOfTheProgram)
{
    WriteBundle(folders.program, L"Library/own.vorn", L"Basic Shapes", {MakePackage(L"Circle"), MakePackage(L"Oval")});
    const CVX_FilePath bundle =
        WriteBundle(mine, L"Sets/set.vorn2", L"Set", {MakePackage(L"One"), MakePackage(L"Two")});
    const CVX_FilePath single = WriteDrawing(mine, L"single.svg");
    auto& designs = Start();
    ASSERT_TRUE(designs.GetBasicShapes());
    const CVX_VornFileEntry* set = designs.ImportFile(bundle);
    EXPECT_EQ(set->title, L"Set");
    for (const auto* entry : {designs.GetBasicShapes()->Files()[1], set->Files()[1], designs.ImportFile(single)})
        EXPECT_TRUE(designs.AddFavorite(*entry));
    EXPECT_FALSE(designs.IsFavorite(*set->Files()[0]));
    // Each row reads as title, flags and whether the path is the placeholder: Oval31 has flags 3
    // and a path of <lib>, single00 has flags 0 and a path of its own. Files of the program are
    // stored without their real place, which lets their favorites survive the move below.
    EXPECT_EQ(Rows("title || flags || (path = '<lib>')"),
              (Titles{L"Circle31", L"One10", L"Oval31", L"Two10", L"single00"}));

    // Renaming updates folders.program too, so the next Start looks in the new place.
    ASSERT_TRUE(folders.program.Rename(L"moved"));
    Start();
    EXPECT_EQ(TitlesOf(Open(FolderKind::Favorites)), (Titles{L"Oval", L"Two", L"single"}));

    // Only a file that is gone takes its favorite along.
    const std::string bytes = *bundle.ReadAll();
    // The bundle still exists but has no readable parts, so its favorite is hidden and kept.
    bundle.WriteAll("unreadable for now", true);
    single.Delete();
    Start();
    EXPECT_EQ(TitlesOf(Open(FolderKind::Favorites)), Titles{L"Oval"});
    // With its bytes back the bundle shows Two again. The drawing has its old name again too, but
    // its favorite was dropped while the file was missing and does not return.
    bundle.WriteAll(bytes, true);
    WriteDrawing(mine, L"single.svg");
    EXPECT_EQ(TitlesOf(Open(FolderKind::Favorites)), (Titles{L"Oval", L"Two"}));
}

TEST_F(Library, PackagesAreOpenedAgainOnlyWhenTheyHaveChanged)
{
    CVX_VornDigiFile rose = MakePackage(L"Rose", 7);
    rose.header->artist = L"Otto";
    const CVX_FilePath files[] = {
        Write(mine, L"a.vorn", std::move(rose)),
        WriteBundle(mine, L"b.vorn", L"Trees", {MakePackage(L"Oak", 8), MakePackage(L"Elm", 9, 2)}),
    };
    Start();
    // Opens the folder and lists what the index should remember: title, artist and id of each
    // file, then the parts of each bundle with its title in front.
    const auto describe = [&] {
        std::wstring text;
        for (const CVX_VornFileEntry* entry : Open())
            text += entry->title + L"," + entry->artist + L"," + std::to_wstring(entry->GetFileId()) + L" ";
        for (const CVX_VornFileEntry* trees : library->designs.GetUserFolder()->Subfolders()) {
            for (CVX_VornFileEntry* part : trees->Files())
                text += trees->title + L":" + part->title + L"," + std::to_wstring(part->GetFileId()) + L" ";
        }
        return text;
    };
    EXPECT_EQ(describe(), L"Rose,Otto,7 Trees:Oak,8 Trees:Elm,9 ");

    Start();
    Open();
    const EntryLinks& trees = library->designs.GetUserFolder()->Subfolders().front()->Files();
    // Elm is 2 wide and Oak 1, so after a restart each entry still loads its own part of the
    // bundle.
    EXPECT_GT(trees[1]->GetContent()->GetBounds().Width(), trees[0]->GetContent()->GetBounds().Width());

    const std::wstring before = describe();
    for (const CVX_FilePath& file : files) { // nobody can read them now, nor see that they have changed
        const std::string path = NativePath(file.GetPath());
        const auto time = std::filesystem::last_write_time(path);
        const auto size = std::filesystem::file_size(path);
        // Cutting the file to nothing and growing it again fills it with zeros at the same size.
        // The time is put back last, because both steps change it.
        std::filesystem::resize_file(path, 0);
        std::filesystem::resize_file(path, size);
        std::filesystem::last_write_time(path, time);
    }
    Start();
    // With unreadable files these details can come only from the index.
    EXPECT_EQ(describe(), before);
    // Confirms that the file really cannot be read, so the match above was not a fresh reading.
    EXPECT_EQ(Open().front()->GetContent(), nullptr);

    Write(mine, L"a.vorn", MakePackage(L"Tulip", 12));
    EXPECT_EQ(TitlesOf(Open()), Titles{L"Tulip"});
}

TEST_F(Library, ANewCopyTakesThePlaceOfASinglePackageOnly)
{
    const CVX_FilePath old = Write(mine, L"old.vorn", MakePackage(L"Old", 7));
    const CVX_FilePath bundle =
        WriteBundle(mine, L"set.vorn2", L"Set", {MakePackage(L"Part", 8), MakePackage(L"Rest", 9)});
    const CVX_FilePath built_in = Write(folders.program, L"Library/own.vorn", MakePackage(L"Own", 10));
    // Taken before the imports, to show later that these files were not rewritten.
    const std::string bundle_bytes = *bundle.ReadAll(), built_in_bytes = *built_in.ReadAll();
    auto& designs = Start();
    designs.AddFavorite(*Open()[0]);
    designs.AddRecentDownload(*Open()[0]);

    // The same id as the old package but 3 wide instead of 1, so the width tells which contents
    // are in use.
    const CVX_FilePath fresh = Write(folders.design_downloads, L"new.vorn", MakePackage(L"New", 7, 3));
    CVX_VornFileEntry* entry = designs.ImportFile(fresh);
    ASSERT_TRUE(entry);
    // The new package moves to the place of the old one: the path stays, the contents change and
    // the download disappears.
    EXPECT_EQ(entry->file.GetPath(), old.GetPath());
    EXPECT_FALSE(fresh.Exists());
    EXPECT_NEAR(entry->GetContent()->GetWidth(), 3, 1e-3);
    // Favorites and recent downloads have to follow to the entry that import returned, each
    // without a duplicate.
    for (const FolderKind kind : {FolderKind::MyLibrary, FolderKind::Favorites, FolderKind::RecentDownloads})
        EXPECT_EQ(Open(kind), EntryLinks{entry});

    // Id 8 belongs to a part of a bundle and 10 to a file of the program. Neither may be replaced,
    // so the copies stay where they were downloaded.
    for (const uint32_t id : {8, 10}) {
        const CVX_FilePath copy = Write(folders.design_downloads, Format(L"%u.vorn", id), MakePackage(L"Copy", id));
        EXPECT_EQ(designs.ImportFile(copy)->file.GetPath(), copy.GetPath());
    }
    EXPECT_EQ(bundle.ReadAll(), bundle_bytes);
    EXPECT_EQ(built_in.ReadAll(), built_in_bytes);
    EXPECT_EQ(Rows("title"), (Titles{L"Copy", L"Copy", L"New", L"Own", L"Part", L"Rest"}));
}

TEST_F(Library, AnOldCopyThatIsFoundLaterReplacesNothing)
{
    const CVX_FilePath old = Write(mine, L"rose.vorn", MakePackage(L"Old", 7));
    // An hour older, so the age of the files shows which is the newer one.
    std::filesystem::last_write_time(NativePath(old.GetPath()),
                                     std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
    // The user's folder has not been opened yet, so the import does not know of the old copy. When
    // Open finds it afterwards, both have to stay in their places.
    Start().ImportFile(Write(folders.design_downloads, L"rose.vorn", MakePackage(L"New", 7)));
    EXPECT_EQ(TitlesOf(Open()), Titles{L"Old"});
    EXPECT_EQ(TitlesOf(Open(FolderKind::Downloads)), Titles{L"New"});
}

TEST_F(Library, ABackupBehindAShortcutIsLeftAlone)
{
    const TemporaryFolder outside;
    const CVX_FilePath backups(outside.Path());
    Write(mine, L"rose.vorn", MakePackage(L"New Rose", 7));
    Write(backups, L"2020/rose.vorn", MakePackage(L"Old Rose", 7));
    Write(backups, L"leaf.vorn", MakePackage(L"Old Leaf", 8));
    CVX_FilePath shortcut = PathInside(mine, L"Backups");
    ASSERT_TRUE(backups.CreateShortcut(shortcut));
    auto& designs = Start();
    // Puts the files behind the shortcut into the index, so the import below meets a known package
    // with its id 8.
    designs.IndexLibraryFolders();
    designs.ImportFile(Write(folders.design_downloads, L"leaf.vorn", MakePackage(L"New Leaf", 8)));
    Start();
    Titles found = Search(L"e");
    std::ranges::sort(found);
    // All four remain: neither the newer rose nor the imported leaf has taken the place of its
    // backup. They are sorted first, as the order of the search doesn't matter here.
    EXPECT_EQ(found, (Titles{L"New Leaf", L"New Rose", L"Old Leaf", L"Old Rose"}));
}

TEST_F(Library, RowsMakeEntriesExceptByFileId)
{
    const CVX_FilePath file = Write(mine, L"a.vorn", MakePackage(L"A", 7));
    Start().ImportFile(file);
    // After this restart the index has a row for the file, but no entry has been made from it.
    auto& designs = Start();
    CVX_VornLibraryDatabase& database = designs.GetDatabase();
    // Looking up an id finds only entries that exist already. The search below makes one from the
    // row, and then the same lookup succeeds.
    EXPECT_FALSE(database.FindEntryByFileId(7, designs));
    const EntryPtr found = database.Search(L"A", designs);
    EXPECT_EQ(found->Files(), EntryLinks{database.FindEntryByFileId(7, designs)});
    // Reading the folder takes up the entry made by the search instead of adding a second.
    EXPECT_EQ(Open().size(), 1u);
}

TEST_F(Library, PurgingKeepsCopiesThatExistAndFonts)
{
    WriteBundle(mine, L"set.vorn2", L"Set", {MakePackage(L"Part", 7)});
    CVX_VornDigiFile second = MakePackage(L"Second", 8), mat = MakePackage(L"Mat", 9);
    second.flags = IsSecondGeneration;
    mat.kind = PackageKind::Mat;
    Write(mine, L"second.vorn2", second);
    const CVX_FilePath copy = Write(mine, L"z.vorn", MakePackage(L"Copy", 7));
    const CVX_FilePath mat_file = Write(folders.my_mats, L"mat.vornmat", mat);
    Start();
    Open();
    Open(library->mats, FolderKind::MyMats);
    // The row names no file on disk, so a purge that treated fonts like the other kinds would
    // remove it.
    library->databases.fonts.GetConnection().Change("INSERT INTO files VALUES('Font','',0,5,'Font','','','vornfont')");
    const auto collect = [&](ContentTypes types) {
        Ids ids;
        EXPECT_TRUE(library->databases.PurgeMissingFiles(types) && library->databases.CollectFileIds(ids, types));
        return ids;
    };
    // The 7 appears twice, once for the part of the bundle and once for the separate copy.
    EXPECT_EQ(collect(ContentTypes::FromBits(0x1F)), (Ids{8, 7, 7, 5, 9}));
    copy.Delete();
    mat_file.Delete();
    // The bundle still holds a 7 after the copy is gone. The 8 is absent although its file exists:
    // asking for Designs does not include packages marked as second generation.
    EXPECT_EQ(collect(ContentType::Designs | ContentType::Mats), Ids{7});
}

TEST_F(Library, ShortcutsThatLeadInCirclesEnd)
{
    WriteDrawing(mine, L"Inner/a.svg");
    const TemporaryFolder outside;
    const CVX_FilePath far(outside.Path()), far_file = WriteDrawing(far, L"Sub/far.svg");
    // Makes several circles: Up leads back to its own parent's folder, while Far and Back lead out
    // and in again. The search has to end and list each drawing once.
    for (auto [target, link] : {std::pair(mine, PathInside(mine, L"Inner/Up")),
                                {far, PathInside(mine, L"Far")},
                                {mine, PathInside(far, L"Back")},
                                {far, PathInside(mine, L"Inner/Far again")}})
        ASSERT_TRUE(target.CreateShortcut(link));
    auto& designs = Start();
    Titles all = Search(L"");
    std::ranges::sort(all);
    EXPECT_EQ(all, (Titles{L"a", L"far"}));

    CVX_VornFileEntry& inner = *designs.AddFolder(PathInside(mine, L"Inner"));
    ASSERT_EQ(TitlesOf(inner.Subfolders()), (Titles{L"Far again", L"Up"}));
    // A shortcut to a folder that is already known opens that folder itself, not another entry for
    // it.
    EXPECT_EQ(&designs.OpenFolder(*inner.Subfolders()[1]), designs.GetUserFolder());
    // Inner is a real folder and stays. The next line removes Far, the first subfolder, which is a
    // shortcut: the link goes and its target remains.
    EXPECT_FALSE(designs.RemoveFolder(inner));
    EXPECT_TRUE(designs.RemoveFolder(*designs.GetUserFolder()->Subfolders()[0]));
    EXPECT_FALSE(PathInside(mine, L"Far.lnk").IsShortcut());
    EXPECT_TRUE(far_file.Exists());
}

TEST_F(Library, OnlyTheUsersOwnFilesCanBeDeleted)
{
    Write(mine, L"bought.vorn", MakePackage(L"bought", 7));
    Write(mine, L"imported.vorn", MakePackage(L"imported"));
    WriteDrawing(mine, L"plain.svg");
    WriteBundle(mine, L"set.vorn", L"Set", {MakePackage(L"part")});
    Write(folders.program, L"Library/own.vorn", MakePackage(L"own"));
    auto& designs = Start();
    // Loops over a copy of the list, because deleting files changes the library's lists on the
    // way.
    for (CVX_VornFileEntry* entry : EntryLinks(designs.Search(L"")->Files())) {
        designs.AddFavorite(*entry);
        // Copied beforehand, as the entry may be gone after DeleteFile.
        const CVX_FilePath file = entry->file;
        // The others stay for different reasons: bought has an id, part shares its file with a
        // bundle and own belongs to the program.
        const bool is_own = entry->title == L"imported" || entry->title == L"plain";
        EXPECT_EQ(designs.DeleteFile(*entry), is_own);
        EXPECT_EQ(file.Exists(), !is_own);
    }
    EXPECT_EQ(Rows("title"), (Titles{L"bought", L"own", L"part"}));
    // Five favorites were added, and the two deleted files took theirs along.
    EXPECT_EQ(Open(FolderKind::Favorites).size(), 3u);
}

TEST_F(Library, TagsOutliveANewScan)
{
    Write(mine, L"a.vorn", MakePackage(L"Before", 7));
    auto& designs = Start();
    CVX_VornFileEntry& entry = *Open()[0];
    designs.AddFavorite(entry);
    entry.title = L"After";
    // Keywords are split at spaces, and extra spaces must not produce empty ones.
    entry.SetKeywordsText(L" red  round");
    ASSERT_TRUE(designs.StoreTags(entry));
    Start();
    EXPECT_EQ(TitlesOf(Open(FolderKind::Favorites)), Titles{L"After"});
    EXPECT_EQ(Open()[0]->keywords, (Titles{L"red", L"round"}));
    EXPECT_EQ(Rows("title"), Titles{L"After"});
}

TEST_F(Library, MetadataLeavesTheRestOfADrawingAlone)
{
    const std::string text = "<text>Hello <tspan>big</tspan> world &nm;</text>";
    const CVX_FilePath file = WriteDrawing(mine, L"tree.svg", text);
    // The entity is declared in front of the drawing, so &nm; is valid. Saving has to write it
    // back as a reference, not as the text it stands for.
    file.WriteAll("<!DOCTYPE svg [<!ENTITY nm 'name'>]>" + *file.ReadAll(), true);
    CVX_VornFileEntrySvg entry, again;
    entry.SetFile(file);
    EXPECT_EQ(entry.title, L"tree");
    entry.title = L"Bäume & \"Büsche\"";
    entry.keywords = {L"a<b", L"c"};
    ASSERT_TRUE(entry.SaveMetadata(file) && entry.SaveMetadata(file));
    const std::string saved = *file.ReadAll();
    EXPECT_NE(saved.find(text), saved.npos) << saved;
    // After two saves the first and the last occurrence are the same, so the second save replaced
    // the metadata instead of adding more.
    EXPECT_EQ(saved.find("<vorn_meta"), saved.rfind("<vorn_meta"));
    ASSERT_TRUE(again.SetFile(file) && again.LoadMetadata());
    EXPECT_EQ(again.title, entry.title);
    EXPECT_EQ(again.keywords, entry.keywords);

    const FullDisk full(40);
    // A save that runs out of space has to report it and leave the earlier file whole, down to the
    // last byte.
    EXPECT_FALSE(entry.SaveMetadata(file));
    EXPECT_EQ(file.ReadAll(), saved);
}

TEST_F(Library, ProjectsTellTheirNotes)
{
    PlaceIn(folders.my_projects, L"a.vtel5")
        .WriteAll("<r><project_notes title='Box' id='0x1A' help='text'/></r>", false);
    // An empty title falls back to the file name. The ids are read with their prefixes: 012 is
    // octal, so 10, and 0x1A is 26.
    PlaceIn(folders.my_projects, L"b.plenar").WriteAll("<r><project_notes title='' id='012' help='none'/></r>", false);
    Start();
    const EntryLinks& projects = Open(library->projects, FolderKind::MyLibrary);
    ASSERT_EQ(TitlesOf(projects), (Titles{L"b.plenar", L"Box"}));
    EXPECT_EQ(projects[0]->GetFileId(), 10u);
    EXPECT_FALSE(projects[0]->HasInstructions());
    EXPECT_EQ(projects[1]->GetFileId(), 26u);
    EXPECT_TRUE(projects[1]->HasInstructions());
}

TEST_F(Library, ThumbnailsFitAndLoadNothingForGood)
{
    // Has to come before the PNG is opened, as the importers are looked up in this registry.
    RegisterMediaImporters();
    CVX_GraphicsContext wide;
    wide.Create(400, 200, SurfaceKind::Picture);
    wide.FillAll(0x0000FF);
    wide.SavePng(PathInside(folders.my_patterns, L"wide.png"));
    WriteDrawing(mine, L"wide.svg");
    Start();
    for (CVX_VornFileEntry* entry : {Open()[0], Open(library->patterns, FolderKind::MyPatterns).at(0)}) {
        const std::unique_ptr<CVX_Image> picture = entry->CreateThumbnailBitmap(100, 100)->CreateImage();
        // Looks at the second of the four bytes of the pixel in column 50, which is green. A
        // picture twice as wide as high fills rows 25 to 75 of the square, so rows 20 and 80 are
        // white margin and 30 and 70 are inside, where neither picture has green.
        const auto green_at = [&](int y) { return picture->Row(y)[50 * 4 + 1]; };
        EXPECT_GT(std::min(green_at(20), green_at(80)), 245);
        EXPECT_LT(std::max(green_at(30), green_at(70)), 10);
    }
    // The drawing was loaded for its thumbnail and has to be released again.
    EXPECT_FALSE(Open()[0]->IsContentLoaded());
}

TEST_F(Library, ALockedDatabaseReportsFailureAndCatchesUp)
{
    // Shortened while Start opens the connections, so the refused writes below fail at once
    // instead of waiting.
    const int timeout = std::exchange(DatabaseBusyTimeout, 1);
    WriteDrawing(mine, L"a.svg");
    auto& designs = Start();
    DatabaseBusyTimeout = timeout;
    Database index, favorites;
    // BEGIN IMMEDIATE takes the write lock at once and holds it, so the library can still read but
    // not write.
    ASSERT_TRUE(index.Open(PathInside(folders.data, L"Designs.dat")) && index.Query("BEGIN IMMEDIATE"));
    ASSERT_TRUE(favorites.Open(PathInside(folders.favorites, L"Library.fav")) && favorites.Query("BEGIN IMMEDIATE"));
    // The file is listed although its row cannot be stored.
    ASSERT_EQ(Open().size(), 1u);
    EXPECT_FALSE(designs.StoreTags(*Open()[0]));
    EXPECT_FALSE(designs.AddFavorite(*Open()[0]));
    // Frees the index only. The search finds the drawing if the row that could not be written has
    // been added since.
    index.Query("ROLLBACK");
    EXPECT_EQ(Search(L"a"), Titles{L"a"});
}

// Both start for the first time, index the same folders and add favorites of their own.
TEST_F(Library, TwoCopiesShareTheFiles)
{
    constexpr size_t count = 600, favorites_each = 10;
    for (size_t number = 0; number < count; ++number)
        WriteDrawing(mine, Format(L"%d/%d.svg", int(number % 3), int(number)));
    // Each process has to wait while the other one writes, instead of giving up.
    const int timeout = std::exchange(DatabaseBusyTimeout, 60'000);
    // Forks before Start, because SQLite connections must not be carried into a child process.
    // From here on both run the same code.
    const pid_t other = fork();
    const CVX_VornFileEntry* found = Start().Search(L"");
    bool is_good = found && found->Files().size() == count;
    for (size_t number = 0; is_good && number < favorites_each; ++number) {
        // The parent takes files 1, 4 and so on to 28 from folder 1, the child 0, 3 and so on to
        // 27 from folder 0, so no favorite is added twice.
        const CVX_FilePath file = PathInside(mine, Format(L"%d/%d.svg", other != 0, int(3 * number + (other != 0))));
        is_good = library->designs.AddFavorite(*library->designs.ImportFile(file));
    }
    // The child leaves by _exit, which runs no destructors, so it doesn't clear away the folder
    // that the parent still uses. Its failed expectations reach the parent only through the exit
    // code.
    if (other == 0)
        _exit(is_good && !HasFailure() ? 0 : 1);
    DatabaseBusyTimeout = timeout;
    // Starts at -1, so a waitpid that fails cannot pass for success.
    int status = -1;
    waitpid(other, &status, 0);
    EXPECT_TRUE(is_good);
    EXPECT_EQ(status, 0);
    // Both processes indexed the same 600 files, and each file has to have one row.
    EXPECT_EQ(Rows("title").size(), count);
    EXPECT_EQ(Open(FolderKind::Favorites).size(), 2 * favorites_each);
}

} // namespace
