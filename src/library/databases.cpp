/*
 * Keeps the index of library files in SQLite tables and turns rows back into entries of the
 * library tree. RowOf flattens an entry to a row; a row read back becomes a Place, FileOf makes
 * its path, and the manager finds or creates the entry. Open has to come first, since it creates
 * the tables and fills the set of drives that IsGone consults before the row of a missing file may
 * go. The table of packages is a cache beside the index, valid while the file's stamp is
 * unchanged. The user's lists store places too, but ask the manager's index whether a file is
 * gone.
 */
#include "library/databases.h"

#include "library/managers.h"
#include "library/package_entries.h"
#include "platform/system/files.h"

#include <algorithm>
#include <fcntl.h>
#include <sys/stat.h>

namespace {

// The column "flags"
enum class RowFlag : uint32_t {
    // These bits are stored, so a value must keep its meaning. A built-in design that is part of a
    // bundle has 1 + 2 = 3.
    IsPart = 1, // of a bundle, and found again by its title
    InLibrary = 2,
    InPatterns = 4,
    InMats = 8,
};
using enum RowFlag;

// Rows name the program's own folders by tokens, so that they stay valid wherever it is installed.
struct ProgramFolder {
    // The token is what the column "path" holds, the name is the subfolder of the program's folder
    // that it stands for, and RowOf adds the flag to rows with that token.
    EntryKind kind;
    std::wstring_view token, name;
    RowFlag flag;
};
// The tokens have to equal those that CVX_VornFileEntry::GetDbPath returns. Otherwise RowOf would
// set no folder flag and FileOf would take the token for a real folder.
constexpr ProgramFolder ProgramFolders[] = {
    {EntryKind::Design, L"<lib>", L"Library", InLibrary},
    {EntryKind::Pattern, L"<pat>", L"Patterns", InPatterns},
    {EntryKind::Mat, L"<mat>", L"Mats", InMats},
};

// Ties a content type to the text its rows have in "type" and to the database that holds them. The
// database is a pointer to a member, which the set applies to itself; where it is null, the set
// passes the type over.
struct TypeRoute {
    ContentType type;
    const char* condition;
    CVX_VornLibraryDatabase CVX_VornLibraryDatabaseSet::*database;
};
// Each condition begins with a space, because ConditionsOf joins them with a bare " OR". The
// quoted texts must equal what TypeOf writes. Both generations of designs share one database, so
// asking for both visits it twice, with a different condition each time.
constexpr TypeRoute TypeRoutes[] = {
    {ContentType::SecondGenerationDesigns, " type='vorn2'", &CVX_VornLibraryDatabaseSet::designs},
    {ContentType::Designs, " type='vorn'", &CVX_VornLibraryDatabaseSet::designs},
    {ContentType::Fonts, " type='vornfont'", &CVX_VornLibraryDatabaseSet::fonts},
    {ContentType::Patterns, " type='vornpat'", &CVX_VornLibraryDatabaseSet::patterns},
    {ContentType::Mats, " type='vornmat'", &CVX_VornLibraryDatabaseSet::mats},
    {ContentType::Projects, " type='vtel'", nullptr},
};

// The title belongs to the key because the parts of a bundle share file name and path.
// ReadRowsOfFile reads the columns by position, so their order matters as well.
constexpr const char* CreateFiles =
    "CREATE TABLE files ('fname' VARCHAR(255) NOT NULL, 'path' VARCHAR(255) NOT NULL, 'flags' INTEGER NOT NULL, "
    "'file_id' INTEGER, 'title' VARCHAR(64), 'category' VARCHAR(64), 'keywords' VARCHAR(255), 'type' CHAR(8), "
    "PRIMARY KEY(fname, path,title))";
// Beside "files", whose columns other versions of the program know. A bundle has a row of its own before its parts.
constexpr const char* CreatePackages =
    "CREATE TABLE packages ('fname' VARCHAR(255) NOT NULL, 'path' VARCHAR(255) NOT NULL, 'part' INTEGER NOT NULL, "
    "'parts' INTEGER, 'seconds' INTEGER, 'nanoseconds' INTEGER, 'size' INTEGER, 'kind' INTEGER, 'subkind' INTEGER, "
    "'file_id' INTEGER, 'flags' INTEGER, 'title' VARCHAR(64), 'artist' VARCHAR(64), 'category' VARCHAR(64), "
    "'keywords' VARCHAR(255), 'description' TEXT, PRIMARY KEY(fname, path, part))";
struct PackageColumn {
    // Positions in "SELECT *", counted from 0 in the order of CreatePackages. Part is 2 and
    // PartCount 3; the three columns of the stamp are jumped over, and the count goes on from Kind
    // = 7 to Description = 15. A change of columns must be made here, in CreatePackages and in the
    // INSERT of RememberPackage alike.
    enum { Part = 2, PartCount, Kind = 7, Subkind, FileId, Flags, Title, Artist, Category, Keywords, Description };
};
constexpr int64_t LockedPackage = 1, SecondGenerationPackage = 2; // in its flags
constexpr const char* CreateFavorites =
    "CREATE TABLE favorites ('fname' VARCHAR(255), 'path' VARCHAR(255), 'flags' INTEGER NOT NULL, "
    "'title' VARCHAR(64), 'type' CHAR(8), PRIMARY KEY(fname,path,title))";
// Add doesn't name date_added, so SQLite fills in the current day, in UTC. OpenRecentDownloads
// compares against the same clock.
constexpr const char* CreateRecentDownloads =
    "CREATE TABLE recent_downloads ('fname' VARCHAR(255), 'path' VARCHAR(255), 'flags' INTEGER NOT NULL, "
    "'title' VARCHAR(64), 'type' CHAR(8), date_added DATE DEFAULT current_date, PRIMARY KEY(fname,path,title))";

// What finds an entry again
struct Place {
    std::wstring file_name, path, title;
    Flags<RowFlag> flags;
};

// A whole row of "files"
struct FileRow {
    std::wstring file_name, path;
    Flags<RowFlag> flags;
    int64_t file_id = 0;
    std::wstring title, category, keywords, type;

    // Compares all eight columns, so IndexFile notices a change in any of them.
    friend bool operator==(const FileRow&, const FileRow&) = default;
};

std::string ConditionsOf(ContentTypes types)
{
    // For Designs and Fonts together this gives " type='vorn' OR type='vornfont'". No types give
    // an empty text, which is no valid condition after WHERE, so callers must ask for at least
    // one.
    std::string conditions;
    for (const TypeRoute& route : TypeRoutes) {
        if (types.Has(route.type))
            conditions.append(conditions.empty() ? "" : " OR").append(route.condition);
    }
    return conditions;
}

std::wstring_view ListTypeOf(const CVX_VornFileEntry& entry)
{
    // The lists distinguish fewer types than the index: a mat is written as "bin" here, and a
    // design as "vorn" whatever its generation.
    switch (entry.kind) {
    case EntryKind::Svg: return L"svg";
    case EntryKind::Project: return L"vtel";
    case EntryKind::Design: return L"vorn";
    case EntryKind::PatternImage:
    case EntryKind::Pattern: return L"vornpat";
    default: return L"bin";
    }
}

std::wstring_view TypeOf(const CVX_VornFileEntry& entry)
{
    // The subkind is asked before the kind, since bundles and fonts are told apart by it alone.
    // Without these two checks they would fall through to ListTypeOf, which looks at nothing but
    // the kind.
    if (entry.subkind == FolderKind::DesignBundle)
        return L"vorn";
    if (entry.subkind == FolderKind::Font)
        return L"vornfont";
    if (entry.kind == EntryKind::Mat)
        return L"vornmat";
    // The cast is unchecked: an entry of kind Design that gets this far has to be a PackageEntry.
    if (entry.kind == EntryKind::Design && static_cast<const PackageEntry&>(entry).is_second_generation)
        return L"vorn2";
    return ListTypeOf(entry);
}

FileRow RowOf(const CVX_VornFileEntry& entry)
{
    // A font's row has the title in place of the file name and an empty path. PurgeMissingFiles
    // recognizes such rows by that empty path.
    const bool is_font = entry.subkind == FolderKind::Font;
    FileRow row{is_font ? entry.title : entry.name,
                is_font ? std::wstring() : entry.GetDbPath(),
                FlagIf(entry.IsBundlePart(), IsPart),
                entry.GetFileId(),
                entry.title,
                entry.category,
                entry.GetKeywordsText(),
                std::wstring(TypeOf(entry))};
    // The path is a token just for built-in content. "<mat>" adds InMats, while the path of an
    // ordinary folder matches nothing and leaves the flags as they are.
    for (const ProgramFolder& folder : ProgramFolders) {
        if (row.path == folder.token)
            row.flags |= folder.flag;
    }
    return row;
}

Flags<RowFlag> FlagsOf(const Database::Row& row, int column)
{
    return Flags<RowFlag>::FromBits(static_cast<uint32_t>(row.GetInt(column)));
}

std::vector<FileRow> ReadRowsOfFile(Database& connection, std::wstring_view file_name, std::wstring_view path)
{
    std::vector<FileRow> rows;
    // May return several rows, one for each title stored under this file. The order of the results
    // is not fixed, so IndexFile sorts them before it compares.
    connection.Query("SELECT * FROM files WHERE fname=? AND path=?", {file_name, path}, [&](const Database::Row& row) {
        rows.push_back({row.GetText(0), row.GetText(1), FlagsOf(row, 2), row.GetInt(3), row.GetText(4), row.GetText(5),
                        row.GetText(6), row.GetText(7)});
    });
    return rows;
}

CVX_FilePath FileOf(const Place& place, const CVX_VornAppFolderSet& folders)
{
    // The way back from DbPathOf: "<mat>" becomes the folder "Mats" of the program, and a path
    // that is no token is used as it stands.
    const auto own = std::ranges::find(ProgramFolders, place.path, &ProgramFolder::token);
    CVX_FilePath file;
    file.Combine(place.file_name,
                 own == std::end(ProgramFolders) ? place.path : GetProgramLibraryFolder(folders, own->kind).GetPath());
    return file;
}

std::wstring DbPathOf(const CVX_FilePath& file, const CVX_VornAppFolderSet& folders)
{
    // Rows store the token instead of the real folder, so a lookup by path has to translate the
    // folder in the same way or it would miss the rows of built-in content.
    for (const ProgramFolder& folder : ProgramFolders) {
        if (GetProgramLibraryFolder(folders, folder.kind).GetPath() == file.GetFolder())
            return std::wstring(folder.token);
    }
    return file.GetFolder();
}

CVX_VornFileEntry* ResolveLibraryRow(const Place& place, CVX_VornMyLibraryManager& manager, bool create)
{
    // The title is passed for parts of bundles alone, which share one file and can't be told apart
    // otherwise. For a whole file the path is enough.
    return manager.FindOrCreateEntry(FileOf(place, manager.GetFolders()), place.flags & IsPart ? &place.title : nullptr,
                                     create);
}

// Resolving a row may write others, so all are read first. The columns are fname, path, title and flags.
bool ReadPlaces(Database& connection, const std::string& statement, Database::Values values, std::vector<Place>& places)
{
    return connection.Query(statement, values, [&](const Database::Row& row) {
        places.push_back({row.GetText(0), row.GetText(1), row.GetText(2), FlagsOf(row, 3)});
    });
}

bool IsMountPoint(const std::wstring& folder)
{
    struct statx status = {};
    // A failed call, as for a folder that doesn't exist, counts as no mount point. RememberDrive
    // then goes on to the parent, and IsGone treats the drive as away.
    return statx(AT_FDCWD, NativePath(folder).c_str(), 0, STATX_INO, &status) == 0 &&
           status.stx_attributes & STATX_ATTR_MOUNT_ROOT;
}

} // namespace

CVX_FilePath GetProgramLibraryFolder(const CVX_VornAppFolderSet& folders, EntryKind kind)
{
    CVX_FilePath folder;
    // A kind without a folder of its own gives an empty path.
    if (const auto own = std::ranges::find(ProgramFolders, kind, &ProgramFolder::kind); own != std::end(ProgramFolders))
        folder.CombineFolder(own->name, folders.program);
    return folder;
}

// The index

bool CVX_VornLibraryDatabase::Open()
{
    // Calling it again is harmless: the tables and the remembered drives are left as they are.
    if (connection_.IsOpen())
        return true;
    CVX_FilePath file(L":memory:");
    if (folders_.data.IsFolder())
        file.CombineFolder(name_ + L".dat", folders_.data);
    if (!connection_.OpenTable(file, "files", CreateFiles)) {
        // Starts over with a fresh connection, so that a later call doesn't take the failed one
        // for open and tries again.
        connection_ = Database();
        return false;
    }
    // A table with other columns can be thrown away because it is a cache: the packages are read
    // from their files again. The rows of "files" get no such treatment.
    if (connection_.HasOtherColumns("packages", CreatePackages))
        connection_.Change("DROP TABLE packages");
    connection_.NeedTable("packages", CreatePackages);
    connection_.Query("CREATE INDEX IF NOT EXISTS by_id ON files (file_id)"); // asked for each package that is new
    connection_.NeedTable("drives", "CREATE TABLE drives ('path' VARCHAR(255) PRIMARY KEY)");
    // IsGone relies on this set. Without the drives of earlier runs, files on an unplugged drive
    // could pass for deleted.
    connection_.Query("SELECT path FROM drives", {},
                      [this](const Database::Row& row) { drives_.insert(row.GetText(0)); });
    // With a write-ahead log, readers can go on while another connection writes.
    connection_.Query("PRAGMA journal_mode = WAL");
    connection_.Query("PRAGMA synchronous = ON");
    return true;
}

bool CVX_VornLibraryDatabase::AddEntry(const CVX_VornFileEntry& entry)
{
    const FileRow row = RowOf(entry);
    // The key is file name, path and title, so a row with the same three is replaced. An entry
    // whose title has changed gets a second row; IndexFile avoids that by deleting the file's rows
    // first.
    return connection_.Change(
        "INSERT OR REPLACE INTO files (fname, path, flags, file_id, title, category, keywords, type) "
        "VALUES (?,?,?,?,?,?,?,?)",
        {row.file_name, row.path, int64_t{row.flags.Bits()}, row.file_id, row.title, row.category, row.keywords,
         row.type});
}

bool CVX_VornLibraryDatabase::IndexFile(const EntryLinks& entries)
{
    // Without an entry there is no file name to look for, so nothing is deleted either. RemoveFile
    // is the way to drop a file's rows.
    if (entries.empty())
        return true;
    std::vector<FileRow> wanted;
    for (const CVX_VornFileEntry* entry : entries)
        wanted.push_back(RowOf(*entry));
    // The first entry stands for all: the caller must pass entries whose rows share file name and
    // path, or rows of the others would stay behind.
    std::vector<FileRow> stored = ReadRowsOfFile(connection_, wanted[0].file_name, wanted[0].path);
    // Both sides are sorted by title, which is unique among the stored rows of one file, so that
    // the order of the parts makes no difference to the comparison.
    std::ranges::sort(wanted, {}, &FileRow::title);
    std::ranges::sort(stored, {}, &FileRow::title);
    if (stored == wanted) // as it mostly is: then nobody waits for anybody
        return true;
    // The old rows must go first, or a part that was renamed or dropped would keep its row. If the
    // deletion fails, nothing is added.
    if (!stored.empty() &&
        !connection_.Change("DELETE FROM files WHERE fname=? AND path=?", {stored[0].file_name, stored[0].path}))
        return false;
    return std::ranges::all_of(entries, [this](const CVX_VornFileEntry* entry) { return AddEntry(*entry); });
}

bool CVX_VornLibraryDatabase::ReadEntryInfo(CVX_VornFileEntry& entry)
{
    const std::vector<FileRow> rows = ReadRowsOfFile(connection_, entry.name, entry.GetDbPath());
    // The info is taken over just from a single row of a whole file with the same id. Several rows
    // belong to a bundle, and another id means that other content now has this name. The entry is
    // untouched in these cases.
    if (rows.size() != 1 || rows[0].flags & IsPart || rows[0].file_id != entry.GetFileId())
        return false;
    entry.title = rows[0].title;
    entry.category = rows[0].category;
    if (rows[0].keywords != entry.GetKeywordsText())
        entry.SetKeywordsText(rows[0].keywords);
    return true;
}

bool CVX_VornLibraryDatabase::UpdateEntryInfo(const CVX_VornFileEntry& entry)
{
    // A file that has no row yet gets a complete one. Otherwise flags, id and type keep their
    // stored values, since the UPDATE names just title, category and keywords.
    if (ReadRowsOfFile(connection_, entry.name, entry.GetDbPath()).empty())
        return AddEntry(entry);
    return connection_.Change("UPDATE files SET title=?, category=?, keywords=? WHERE fname=? AND path=?",
                              {entry.title, entry.category, entry.GetKeywordsText(), entry.name, entry.GetDbPath()});
}

bool CVX_VornLibraryDatabase::RemoveEntry(const CVX_VornFileEntry& entry)
{
    // Goes through RowOf so that the key is built as it was in AddEntry, also for fonts. The title
    // must still be the stored one, or no row matches.
    const FileRow row = RowOf(entry);
    return connection_.Change("DELETE FROM files WHERE fname=? AND path=? AND title=?",
                              {row.file_name, row.path, row.title});
}

bool CVX_VornLibraryDatabase::RemoveFile(const CVX_FilePath& file)
{
    // The cached package goes along with the rows of the index, as it is found by the same file
    // name and path.
    ForgetPackage(file);
    return connection_.Change("DELETE FROM files WHERE fname=? AND path=?",
                              {file.GetFileName(), DbPathOf(file, folders_)});
}

bool CVX_VornLibraryDatabase::DeleteAll()
{
    // Empties the index alone. The tables of packages and drives keep their rows.
    return connection_.Change("DELETE FROM files");
}

// Drives

void CVX_VornLibraryDatabase::RememberDrive(const CVX_FilePath& folder)
{
    CVX_FilePath drive = folder;
    // Climbs from the folder to the nearest mount point: from /media/usb/designs to /media/usb, if
    // the drive is mounted there. It has to run while the drive is present, or it would climb past
    // it to the one above.
    while (!drive.IsEmpty() && !IsMountPoint(drive.GetPath()))
        drive = CVX_FilePath(drive.GetFolder());
    // The set tells whether the drive is new, so the table is written once for each drive and not
    // for each folder.
    if (!drive.IsEmpty() && drives_.insert(drive.GetPath()).second)
        connection_.Change("INSERT OR IGNORE INTO drives VALUES (?)", {drive.GetPath()});
}

bool CVX_VornLibraryDatabase::IsGone(const CVX_FilePath& file) const
{
    // A file counts as gone when it is missing while its folder still stands, and no remembered
    // drive above it is unmounted. If /media/usb is left as an empty folder after unplugging,
    // /media/usb/a is missing but not gone. Where the folder is missing too, the answer is no as
    // well.
    return !file.Exists() && CVX_FilePath(file.GetFolder()).IsFolder() &&
           std::ranges::none_of(drives_, [&](const std::wstring& drive) {
               // The added slash keeps /media/usb from covering files in /media/usb2.
               return file.GetPath().starts_with(drive + L"/") && !IsMountPoint(drive);
           });
}

// Packages

bool CVX_VornLibraryDatabase::ForgetPackage(const CVX_FilePath& file)
{
    return connection_.Change("DELETE FROM packages WHERE fname=? AND path=?",
                              {file.GetFileName(), DbPathOf(file, folders_)});
}

bool CVX_VornLibraryDatabase::RememberPackage(const CVX_VornFileEntry& entry)
{
    // Writes one row for the whole or a part. File name, path and stamp always come from the whole
    // entry, so that RecallPackage finds its rows with a single query.
    const auto add = [&](const CVX_VornFileEntry& row, int64_t part, int64_t parts) {
        const auto* package = dynamic_cast<const PackageEntry*>(&row);
        return connection_.Change("INSERT OR REPLACE INTO packages VALUES (?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?)",
                                  {entry.name, DbPathOf(entry.file, folders_), part, parts, entry.stamp.seconds,
                                   entry.stamp.nanoseconds, entry.stamp.size, int64_t(row.kind), int64_t(row.subkind),
                                   int64_t(row.GetFileId()),
                                   (row.is_locked ? LockedPackage : 0) |
                                       (package && package->is_second_generation ? SecondGenerationPackage : 0),
                                   row.title, row.artist, row.category, row.GetKeywordsText(), row.description});
    };
    if (!IsPackageFile(entry.file))
        return true;
    // The old rows go first, since the new bundle may have fewer parts. The whole is written as
    // part -1 with the number of its parts; should a later row fail, that number no longer fits
    // and RecallPackage rejects the package.
    return ForgetPackage(entry.file) && add(entry, -1, std::ssize(entry.Files())) &&
           std::ranges::all_of(entry.Files(), [&](const CVX_VornFileEntry* part) {
               return add(*part, static_cast<const PackageEntry*>(part)->part, 0);
           });
}

EntryPtr CVX_VornLibraryDatabase::RecallPackage(const CVX_FilePath& file)
{
    if (!IsPackageFile(file))
        return nullptr;
    using Column = PackageColumn;
    // The stamp is part of the query below. A file with another time or size finds no row and has
    // to be read anew.
    const FileStamp stamp = FileStamp::Of(file);
    EntryPtr whole;
    int64_t missing_parts = 0;
    const auto read = [&](const Database::Row& row) {
        const auto kind = static_cast<EntryKind>(row.GetInt(Column::Kind));
        const auto subkind = static_cast<FolderKind>(row.GetInt(Column::Subkind));
        // Null for a kind that is no package, which is how the row of a bundle comes to be a
        // folder with its subkind below.
        std::unique_ptr<PackageEntry> package = PackageEntry::Create(kind);
        if (package) {
            package->part = static_cast<int>(row.GetInt(Column::Part));
            package->design_id = static_cast<uint32_t>(row.GetInt(Column::FileId));
            package->is_second_generation = row.GetInt(Column::Flags) & SecondGenerationPackage;
        }
        EntryPtr entry = std::move(package);
        if (!entry)
            entry = std::make_unique<CVX_VornFileEntryFolderVornBundle>(subkind);
        // The qualified name bypasses any override, so this sets path, stamp and name and nothing
        // more. It also sets the title to the file name, which is why the stored title has to
        // follow.
        entry->CVX_VornFileEntry::SetFile(file);
        entry->is_locked = row.GetInt(Column::Flags) & LockedPackage;
        entry->title = row.GetText(Column::Title);
        entry->artist = row.GetText(Column::Artist);
        entry->category = row.GetText(Column::Category);
        entry->SetKeywordsText(row.GetText(Column::Keywords));
        entry->description = row.GetText(Column::Description);
        // Once there is a whole, each further row is one of its parts and becomes its child. Part
        // rows that come without a whole are dropped.
        if (whole) {
            whole->AddChild(std::move(entry));
            --missing_parts;
        } else if (row.GetInt(Column::Part) < 0) {
            whole = std::move(entry);
            missing_parts = row.GetInt(Column::PartCount);
        }
    };
    // Sorting by part brings the whole first, as its -1 lies below the numbers of the parts, and
    // restores the order of the parts.
    connection_.Query("SELECT * FROM packages WHERE fname=? AND path=? AND seconds=? AND nanoseconds=? AND size=? "
                      "ORDER BY part",
                      {file.GetFileName(), DbPathOf(file, folders_), stamp.seconds, stamp.nanoseconds, stamp.size},
                      read);
    // A bundle of 3 parts starts at 3 and reaches 0 after three part rows. If one is missing, 1
    // remains and the result is null, so the file is read again instead of showing an incomplete
    // bundle. Without rows, the whole is null already.
    return missing_parts == 0 ? std::move(whole) : nullptr;
}

// Entries of rows

CVX_VornFileEntry* CVX_VornLibraryDatabase::FindEntryByFileId(uint32_t file_id, CVX_VornMyLibraryManager& manager)
{
    std::vector<Place> places;
    // An id of 0 stands for no id and would match unrelated rows.
    if (file_id != 0)
        ReadPlaces(connection_, "SELECT fname,path,title,flags FROM files WHERE file_id=?", {int64_t(file_id)}, places);
    // Of several rows with this id the last one read is taken. Nothing is created, so the result
    // is null when the tree has no entry for it yet.
    return places.empty() ? nullptr : ResolveLibraryRow(places.back(), manager, false);
}

EntryPtr CVX_VornLibraryDatabase::Search(std::wstring_view text, CVX_VornMyLibraryManager& manager)
{
    const std::wstring pattern = L"%" + std::wstring(text) + L"%";
    std::vector<Place> places;
    if (!ReadPlaces(connection_,
                    "SELECT fname,path,title,flags FROM files WHERE title LIKE ? OR keywords LIKE ? "
                    "ORDER BY ((title LIKE ?)) DESC, ((keywords LIKE ?)) DESC ",
                    {pattern, pattern, pattern, pattern}, places))
        return nullptr;
    auto results = std::make_unique<CVX_VornFileEntryFolder>();
    // Resolving a row can make the manager delete entries, among them some already in the results.
    // The watch has to last through the loop, or the folder would keep dangling links.
    const auto forget = manager.WatchDeletions([&](CVX_VornFileEntry& entry) { results->RemoveReference(entry); });
    for (const Place& place : places) {
        // The results refer to entries owned by the tree. Rows that can't be resolved are left
        // out.
        if (CVX_VornFileEntry* entry = ResolveLibraryRow(place, manager, true))
            results->AddReference(*entry);
    }
    return results;
}

bool CVX_VornLibraryDatabase::PurgeMissingFiles(ContentTypes types)
{
    std::vector<Place> places;
    // Rows without an id don't come from the store and are left alone. The brackets are needed,
    // since AND binds tighter than the ORs between the types.
    if (!ReadPlaces(connection_,
                    "SELECT fname,path,title,flags FROM files WHERE file_id>0 AND (" + ConditionsOf(types) + ")", {},
                    places))
        return false;
    const Database::Batch batch(connection_);
    // The first deletion that fails ends the run with false. A row that may stay counts as
    // success.
    return std::ranges::all_of(places, [&](const Place& place) {
        // The rows of fonts name no file. They are written anew whenever the fonts are loaded.
        return place.path.empty() || !IsGone(FileOf(place, folders_)) ||
               connection_.Change("DELETE FROM files WHERE fname=? AND path=? AND title=?",
                                  {place.file_name, place.path, place.title});
    });
}

bool CVX_VornLibraryDatabase::GetFileIdsByType(std::vector<uint32_t>& ids, ContentTypes types)
{
    return connection_.Query("SELECT file_id FROM files WHERE " + ConditionsOf(types), {},
                             [&](const Database::Row& row) {
                                 // Rows without a positive id are skipped. An id that occurs in
                                 // several rows is appended several times.
                                 if (row.GetInt(0) > 0)
                                     ids.push_back(static_cast<uint32_t>(row.GetInt(0)));
                             });
}

// Favorites and recent downloads

bool CVX_VornLibraryListDatabase::Open(const std::wstring& file_name, const char* table, const char* creation)
{
    CVX_FilePath file;
    file.CombineFolder(file_name, folders_.favorites);
    // The name is pasted into later statements, as SQL takes no parameter for a table. It comes
    // from the two constants below and not from the user.
    table_ = table;
    return connection_.OpenTable(file, table_, creation);
}

bool CVX_VornLibraryListDatabase::OpenFavorites(std::wstring_view name)
{
    return Open(std::wstring(name) + L".fav", "favorites", CreateFavorites);
}

bool CVX_VornLibraryListDatabase::OpenRecentDownloads(std::wstring_view name)
{
    return Open(std::wstring(name) + L".down", "recent_downloads", CreateRecentDownloads) &&
           connection_.Change("DELETE FROM recent_downloads WHERE date_added < current_date");
}

bool CVX_VornLibraryListDatabase::Load(EntryLinks& entries, CVX_VornMyLibraryManager& manager)
{
    // Emptied before reading, so after a failure the caller has no entries from an earlier load.
    entries.clear();
    std::vector<Place> places;
    if (!ReadPlaces(connection_, "SELECT fname,path,title,flags FROM " + table_, {}, places))
        return false;
    // Creating one entry may delete another that is already in the list, so its link is removed at
    // once.
    const auto forget = manager.WatchDeletions([&](CVX_VornFileEntry& entry) { std::erase(entries, &entry); });
    for (const Place& place : places) {
        // A row without an entry is deleted only if its file is really gone. One on a drive that
        // is away stays and can be resolved at a later load.
        if (CVX_VornFileEntry* entry = ResolveLibraryRow(place, manager, true))
            entries.push_back(entry);
        else if (manager.GetDatabase().IsGone(FileOf(place, folders_)))
            connection_.Change("DELETE FROM " + table_ + " WHERE fname=? AND path=? AND title=?",
                               {place.file_name, place.path, place.title});
    }
    return true;
}

// The title counts only for parts of bundles: that of a whole file may have changed since its row was written.
bool CVX_VornLibraryListDatabase::Contains(const CVX_VornFileEntry& entry)
{
    bool found = false;
    // If a file was added as "Cat" and is now titled "Tiger", its row still matches through
    // flags=0. The row of a part has flags 1 and needs the same title.
    connection_.Query("SELECT title FROM " + table_ + " WHERE fname=? AND path=? AND (title=? OR flags=0)",
                      {entry.name, entry.GetDbPath(), entry.title}, [&](const Database::Row&) { found = true; });
    return found;
}

bool CVX_VornLibraryListDatabase::Add(const CVX_VornFileEntry& entry)
{
    // The title is in the key, so a retitled file gets a new row beside its old one. With "Cat"
    // stored and "Tiger" added, the second statement removes "Cat"; parts, with flags 1, are
    // spared. The old row goes only after the new one is stored.
    return connection_.Change("INSERT OR REPLACE INTO " + table_ +
                                  " (fname, path, flags, title, type) VALUES (?,?,?,?,?)",
                              {entry.name, entry.GetDbPath(), int64_t{FlagIf(entry.IsBundlePart(), IsPart).Bits()},
                               entry.title, ListTypeOf(entry)}) &&
           connection_.Change("DELETE FROM " + table_ + " WHERE fname=? AND path=? AND title<>? AND flags=0",
                              {entry.name, entry.GetDbPath(), entry.title});
}

bool CVX_VornLibraryListDatabase::Remove(const CVX_VornFileEntry& entry)
{
    return connection_.Change("DELETE FROM " + table_ + " WHERE fname=? AND path=? AND (title=? OR flags=0)",
                              {entry.name, entry.GetDbPath(), entry.title});
}

// The set

CVX_VornLibraryDatabaseSet::CVX_VornLibraryDatabaseSet(const CVX_VornAppFolderSet& folders)
    : designs(L"Designs", folders), projects(L"Projects", folders), fonts(L"Fonts", folders),
      patterns(L"Patterns", folders), mats(L"Mats", folders)
{
}

bool CVX_VornLibraryDatabaseSet::OpenAll()
{
    bool all = true;
    // The result is gathered with &=, which doesn't stop at a failure, so the remaining databases
    // are opened even if one can't be.
    for (CVX_VornLibraryDatabase* database : {&designs, &projects, &fonts, &patterns, &mats})
        all &= database->Open();
    return all;
}

bool CVX_VornLibraryDatabaseSet::PurgeMissingFiles(ContentTypes types)
{
    // Passes on one type at a time, so each database is asked just for types it holds. The first
    // failure ends the run.
    return std::ranges::all_of(TypeRoutes, [&](const TypeRoute& route) {
        return !route.database || !types.Has(route.type) || (this->*route.database).PurgeMissingFiles(route.type);
    });
}

bool CVX_VornLibraryDatabaseSet::CollectFileIds(std::vector<uint32_t>& ids, ContentTypes types)
{
    // On failure the ids collected so far stay in the vector.
    return std::ranges::all_of(TypeRoutes, [&](const TypeRoute& route) {
        return !route.database || !types.Has(route.type) || (this->*route.database).GetFileIdsByType(ids, route.type);
    });
}
