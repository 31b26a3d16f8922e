/*
 * Checks the zip writer and reader against each other, against headers read byte by byte, and
 * against archives made with minizip. The writer goes from Create through Add to Close, and a
 * failed write is remembered until the next Create. An archive that cannot be completed must leave
 * an older one untouched and no stray files, which the tests see by counting the folder's entries.
 * The reader must create folders as needed but refuse entries that would land outside the target.
 */
#include "foundation/encodings/zip_reader.h"
#include "foundation/encodings/zip_writer.h"
#include "foundation/file_path.h"
#include "testing/disk.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <minizip/zip.h>
#include <sys/stat.h>

using Result = CVX_ZipWriter::Result;

namespace {

struct Packed {
    std::string name;
    std::string data = "data";
    // Goes into the external attributes unchanged; its upper 16 bits carry a Unix file mode.
    unsigned attributes = 0;
};

// Whatever other programs may put into an archive.
CVX_FilePath MakeArchive(const TemporaryFolder& folder, const std::vector<Packed>& entries)
{
    CVX_FilePath path(folder.Path(L"made.zip"));
    zipFile archive = zipOpen64(NativePath(path.GetPath()).c_str(), APPEND_STATUS_CREATE);
    for (const Packed& entry : entries) {
        zip_fileinfo info = {};
        info.external_fa = entry.attributes;
        zipOpenNewFileInZip(archive, entry.name.c_str(), &info, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED, 6);
        zipWriteInFileInZip(archive, entry.data.data(), static_cast<unsigned>(entry.data.size()));
        zipCloseFileInZip(archive);
    }
    zipClose(archive, nullptr);
    return path;
}

CVX_FilePath MakeFile(const TemporaryFolder& folder, std::wstring_view name, std::string_view data)
{
    EXPECT_TRUE(ReplaceWholeFile(folder.Path(name), data));
    return CVX_FilePath(folder.Path(name));
}

// The same sequence on every run, so sizes and offsets are repeatable. It takes the top byte of
// each state because the low bits of such a generator repeat after short periods.
std::string MixedData(size_t size) // hard to compress
{
    std::string data(size, '\0');
    uint32_t state = 1;
    for (char& byte : data)
        byte = static_cast<char>((state = state * 1664525 + 1013904223) >> 24);
    return data;
}

// Reads a little-endian number from its last byte to its first: 17 0B gives 0x0B17.
unsigned Number(const std::string& bytes, size_t position, int size)
{
    unsigned value = 0;
    while (size-- > 0)
        value = value << 8 | static_cast<unsigned char>(bytes[position + size]);
    return value;
}

} // namespace

TEST(Zip, RoundTrip)
{
    TemporaryFolder folder, target;
    // Half noise and half a single letter, so one entry has both parts that hardly shrink and
    // parts that shrink well.
    std::string large = MixedData(100000) + std::string(100000, 'x');
    CVX_FilePathList files;
    files.Add(MakeFile(folder, L"Gr\u00FC\u00DFe.svg", large));
    files.Add(MakeFile(folder, L"empty", ""));
    files.Add(MakeFile(folder, L"packed.GZ", "not packed again, not packed again"));
    CVX_FilePath archive(folder.Path(L"all.zip"));
    ASSERT_TRUE(ZipFiles(files, archive));

    CVX_ZipEntryList list;
    ASSERT_TRUE(ListZipEntries(archive, list));
    EXPECT_EQ(list.names, (std::vector<std::wstring>{L"Gr\u00FC\u00DFe.svg", L"empty", L"packed.GZ"}));
    ASSERT_TRUE(UnzipArchive(archive, CVX_FilePath(target.Path()), false));
    EXPECT_EQ(ReadWholeFile(target.Path(L"Gr\u00FC\u00DFe.svg")), large);
    EXPECT_EQ(ReadWholeFile(target.Path(L"empty")), "");
    EXPECT_EQ(ReadWholeFile(target.Path(L"packed.GZ")), "not packed again, not packed again");
}

TEST(Zip, HeadersSayWhatOtherProgramsNeed)
{
    TemporaryFolder folder;
    CVX_FilePath source = MakeFile(folder, L"photo.JPG", "picture");
    // utimensat takes the access time first and the modification time second. They differ so that
    // a swap in the header would show.
    const timespec times[] = {{1000000000, 0}, {1715508937, 0}}; // written on 2024-05-12 at 10:15:37
    utimensat(AT_FDCWD, NativePath(source.GetPath()).c_str(), times, 0);
    CVX_FilePath archive(folder.Path(L"one.zip"));
    CVX_ZipWriter zip;
    ASSERT_EQ(zip.Create(archive), Result::Success);
    ASSERT_EQ(zip.Add(L"folder\\photo.JPG", source), Result::Success);
    ASSERT_EQ(zip.Add(L"\u00E9.tgz", source), Result::Success);
    std::string program(100, '\0');
    // Builds the least that marks a Windows program: "MZ" at the start, and at offset 60 the
    // position of "PE", here 0x50, which is 80.
    program.replace(0, 2, "MZ").replace(60, 1, "\x50").replace(80, 2, "PE");
    ASSERT_EQ(zip.Add(L"program", MakeFile(folder, L"program", program)), Result::Success);
    ASSERT_EQ(zip.Close(), Result::Success);
    EXPECT_EQ(zip.Add(L"late", source), Result::AlreadyClosed);

    std::string bytes = ReadWholeFile(archive.GetPath()).value();
    EXPECT_EQ(bytes.substr(0, 4), "PK\x03\x04");
    EXPECT_EQ(Number(bytes, 6, 2), 0u); // flags
    EXPECT_EQ(Number(bytes, 8, 2), 8u); // deflated
    // The time packs hours, minutes and halved seconds into 16 bits. Seconds of 37 become 18, so
    // odd seconds are lost here and survive just in the extra field.
    EXPECT_EQ(Number(bytes, 10, 2), 10u * 2048 + 15 * 32 + 18);
    // Years count from 1980 and sit above four bits of month and five of day.
    EXPECT_EQ(Number(bytes, 12, 2), (2024u - 1980) * 512 + 5 * 32 + 12);
    EXPECT_EQ(Number(bytes, 14, 4), crc32(0, reinterpret_cast<const Bytef*>("picture"), 7));
    EXPECT_EQ(Number(bytes, 22, 4), 7u);
    EXPECT_EQ(bytes.substr(30, 16), "folder/photo.JPG");
    // The name takes bytes 30 to 45, so the extra field starts at 46. Its length of 13 is one byte
    // of flags and three times of four bytes; the flags 7 announce all three.
    EXPECT_EQ(bytes.substr(46, 5), std::string_view("UT\x0D\x00\x07", 5));
    EXPECT_EQ(Number(bytes, 51, 4), 1715508937u);
    EXPECT_EQ(Number(bytes, 55, 4), 1000000000u);

    size_t second = bytes.find("PK\x03\x04", 4), directory = bytes.find("PK\x01\x02");
    EXPECT_EQ(Number(bytes, second + 6, 2), 0x800u); // the name is UTF-8
    // A .tgz is already compressed, so it is stored, while the same source under a .JPG name was
    // deflated. The name inside the archive decides, as both entries share one source file.
    EXPECT_EQ(Number(bytes, second + 8, 2), 0u);     // stored
    EXPECT_EQ(Number(bytes, directory + 4, 2), 0x0B17u);
    // The upper half is the Unix mode 0100600, a regular file for its owner alone; the lower half
    // is the DOS archive bit.
    EXPECT_EQ(Number(bytes, directory + 38, 4), 0x81800020u);
    // The last directory entry is the program. Its mode 0100700 adds the owner's right to run it,
    // found from the contents since the name has no extension.
    EXPECT_EQ(Number(bytes, bytes.rfind("PK\x01\x02") + 38, 4), 0x81C00020u); // may be run
    // The end record is 22 bytes long when there is no comment, so the entry count lies 12 bytes
    // before the end and the directory's offset 6.
    EXPECT_EQ(Number(bytes, bytes.size() - 12, 2), 3u);
    EXPECT_EQ(Number(bytes, bytes.size() - 6, 4), directory);
}

TEST(Zip, AFailureLeavesTheOldArchive)
{
    TemporaryFolder folder;
    CVX_FilePath archive = MakeFile(folder, L"old.zip", "old");
    CVX_FilePathList files;
    // Noise, so that the packed size stays well above the 500000 bytes the disk will take.
    files.Add(MakeFile(folder, L"large", MixedData(1000000)));
    files.Add(MakeFile(folder, L"small", "small"));
    {
        FullDisk full(500000);
        EXPECT_FALSE(ZipFiles(files, archive));
    }
    EXPECT_EQ(ReadWholeFile(archive.GetPath()), "old");

    CVX_ZipWriter zip; // is as new after a failure
    CVX_FilePath second(folder.Path(L"second.zip"));
    {
        FullDisk full(500000);
        zip.Create(second);
        // The writer is left without Close here, and the next Create must still start afresh.
        EXPECT_EQ(zip.Add(L"large", files[0]), Result::WriteFailed);
    }
    ASSERT_EQ(zip.Create(second), Result::Success);
    EXPECT_EQ(zip.Add(L"small", files[1]), Result::Success);
    EXPECT_EQ(zip.Close(), Result::Success);
    TemporaryFolder target;
    EXPECT_TRUE(UnzipArchive(second, CVX_FilePath(target.Path()), false));
    EXPECT_EQ(ReadWholeFile(target.Path(L"small")), "small");
    EXPECT_TRUE(second.Delete());

    // The missing file comes last, so the failure happens after two entries have been packed.
    files.Add(CVX_FilePath(folder.Path(L"missing")));
    EXPECT_FALSE(ZipFiles(files, archive));
    EXPECT_EQ(ReadWholeFile(archive.GetPath()), "old");
    // The old archive and the two sources; a left-over temporary file would make it four.
    EXPECT_EQ(folder.Count(), 3);
}

TEST(Zip, RefusesWhatItsFieldsCannotHold)
{
    TemporaryFolder folder;
    CVX_FilePath small = MakeFile(folder, L"small", "small"), huge = MakeFile(folder, L"huge", "");
    // Sets the size to 2^32, one more than a 32-bit size field can hold, without writing that many
    // bytes.
    ASSERT_EQ(truncate(NativePath(huge.GetPath()).c_str(), int64_t{1} << 32), 0);
    CVX_ZipWriter zip;
    zip.Create(CVX_FilePath(folder.Path(L"new.zip")));
    // A bad name or an unreadable source touches nothing in the archive, so the next Add is still
    // tried. A failed write is final: later Adds report EarlierError, and Close returns the
    // original WriteFailed.
    EXPECT_EQ(zip.Add(L"", small), Result::BadArgument);
    EXPECT_EQ(zip.Add(L"none", CVX_FilePath(folder.Path(L"none"))), Result::CannotOpen);
    EXPECT_EQ(zip.Add(L"huge", huge), Result::WriteFailed);
    EXPECT_EQ(zip.Add(L"small", small), Result::EarlierError);
    EXPECT_EQ(zip.Close(), Result::WriteFailed);
    EXPECT_EQ(folder.Count(), 2);
}

TEST(Unzip, MakesFoldersAndKeepsFiles)
{
    TemporaryFolder folder, target;
    std::string long_name(240, 'n');
    // Covers a folder entry, a backslash as separator, and parent folders with no entry of their
    // own. Each long name is 240 characters, within the usual limit of 255, but the path is over
    // 480.
    CVX_FilePath archive = MakeArchive(folder, {{"top/"}, {"top/a\\b.svg"}, {"top/" + long_name + "/" + long_name}});
    ASSERT_TRUE(UnzipArchive(archive, CVX_FilePath(target.Path()), false));
    EXPECT_EQ(ReadWholeFile(target.Path(L"top/a/b.svg")), "data");
    std::wstring wide_name(240, L'n');
    EXPECT_EQ(ReadWholeFile(target.Path(L"top/" + wide_name + L"/" + wide_name)), "data");

    ReplaceWholeFile(target.Path(L"top/a/b.svg"), "mine");
    // An existing file is skipped without the overwrite flag, and that still counts as success.
    EXPECT_TRUE(UnzipArchive(archive, CVX_FilePath(target.Path()), false));
    EXPECT_EQ(ReadWholeFile(target.Path(L"top/a/b.svg")), "mine");
    EXPECT_TRUE(UnzipArchive(archive, CVX_FilePath(target.Path()), true));
    EXPECT_EQ(ReadWholeFile(target.Path(L"top/a/b.svg")), "data");

    EXPECT_FALSE(UnzipArchive(archive, CVX_FilePath(target.Path(L"none")), false));
    EXPECT_FALSE(UnzipArchive(CVX_FilePath(folder.Path(L"none.zip")), CVX_FilePath(target.Path()), false));
}

TEST(Unzip, NothingLeavesTheFolder)
{
    // The Unix mode of a symbolic link in the upper half of the attributes. The entry's data,
    // "/tmp", would be the link's target.
    constexpr unsigned link = 0120777u << 16;
    const Packed hostile[] = {{"../out"},  {"a/../../out"}, {"a\\..\\..\\out"},     {"/tmp/out"},
                              {"C:\\out"}, {"a/.."},        {"link", "/tmp", link}, {"outside/out"}};
    for (const Packed& entry : hostile) {
        TemporaryFolder folder;
        std::filesystem::path inner = NativePath(folder.Path(L"inner"));
        std::filesystem::create_directory(inner);
        // A link already in the target that leads back out. The name "outside/out" looks harmless,
        // so checking the text of names is not enough.
        std::filesystem::create_directory_symlink("..", inner / "outside");
        CVX_FilePath archive = MakeArchive(folder, {entry});
        EXPECT_FALSE(UnzipArchive(archive, CVX_FilePath(folder.Path(L"inner")), true)) << entry.name;
        // The archive and the inner folder; an "out" that escaped would be a third.
        EXPECT_EQ(folder.Count(), 2) << entry.name;
        EXPECT_FALSE(std::filesystem::exists("/tmp/out"));
    }
}

TEST(Unzip, DamageIsNoticed)
{
    TemporaryFolder folder, target;
    CVX_FilePath archive = MakeArchive(folder, {{"whole"}, {"damaged", MixedData(50000)}});
    std::string bytes = ReadWholeFile(archive.GetPath()).value();
    // Noise barely shrinks, so byte 20000 lies inside the packed data of the second entry, not in
    // a header.
    bytes[20000] ^= 1;
    ReplaceWholeFile(archive.GetPath(), bytes);
    EXPECT_FALSE(UnzipArchive(archive, CVX_FilePath(target.Path()), false));
    // The entry before the damage stays, but the damaged one must not leave a file behind.
    EXPECT_EQ(target.Count(), 1);

    // The directory is at the end of an archive, so cutting the tail off makes even listing fail.
    ReplaceWholeFile(archive.GetPath(), bytes.substr(0, 30000));
    CVX_ZipEntryList list;
    EXPECT_FALSE(ListZipEntries(archive, list));
}

TEST(Unzip, FindsTheFolderAroundAll)
{
    EXPECT_EQ((CVX_ZipEntryList{{L"folder/a.svg", L"folder/b.svg"}}).GetCommonPrefix(), L"folder");
    // The last list shares the text "one" but not a folder, so whole path parts have to be
    // compared. A file at the top or an empty list has no folder around it either.
    for (const CVX_ZipEntryList& list : {CVX_ZipEntryList{{L"folder/a.svg", L"b.svg"}}, CVX_ZipEntryList{{L"a.svg"}},
                                         CVX_ZipEntryList{}, CVX_ZipEntryList{{L"one/a.svg", L"one more/a.svg"}}})
        EXPECT_FALSE(list.GetCommonPrefix());
}
