/*
 * Checks path objects in two ways: as text that is split, joined and resolved, and as files on a
 * real disk. Methods that move or rename a file also update the object's own path, so later steps
 * depend on earlier ones. Overwriting must be asked for, and a failure leaves both the files and
 * the path as they were. The last test covers what the object remembers about cloud copies and
 * bytes in memory.
 */
#include "foundation/file_path.h"

#include "foundation/wide_buffer.h"
#include "platform/system/folders.h"
#include "testing/disk.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// Writes without overwriting, so a test must not use the same name twice in one folder.
CVX_FilePath File(const TemporaryFolder& folder, std::wstring_view name, std::string_view content = "content")
{
    CVX_FilePath file(folder.Path(name));
    EXPECT_TRUE(file.WriteAll(content, false));
    return file;
}

CVX_FilePath Folder(const TemporaryFolder& folder, std::wstring_view name)
{
    CVX_FilePath path(folder.Path(name));
    EXPECT_TRUE(path.CreateFolder());
    return path;
}

std::vector<std::wstring> NamesIn(const CVX_FilePath& folder)
{
    CVX_FilePathList list;
    EXPECT_TRUE(folder.ListFolder(list));
    std::vector<std::wstring> names;
    for (const CVX_FilePath& file : list)
        names.push_back(file.GetFileName());
    // A folder is listed in no fixed order, so the names are sorted before they are compared.
    std::sort(names.begin(), names.end());
    return names;
}

using Names = std::vector<std::wstring>;

} // namespace

TEST(FilePath, TakesPathsApart)
{
    struct {
        const wchar_t *path, *folder, *name, *stem, *extension;
    } cases[] = {
        {L"/a/b.txt", L"/a", L"b.txt", L"b", L"txt"},
        {L"/a/b.c/", L"/a", L"b.c", L"b", L"c"},
        {L"/b", L"/", L"b", L"b", L""},
        {L"b.tar.gz", L"", L"b.tar.gz", L"b.tar", L"gz"},
        {L"/a.b/Version 1.2 final", L"/a.b", L"Version 1.2 final", L"Version 1.2 final", L"2 final"},
        {L"/", L"", L"", L"", L""},
        {L"", L"", L"", L"", L""},
    };
    for (const auto& [path, folder, name, stem, extension] : cases) {
        CVX_FilePath file(path);
        EXPECT_EQ(file.GetFolder(), folder) << NativePath(path);
        EXPECT_EQ(file.GetFileName(), name) << NativePath(path);
        EXPECT_EQ(file.GetFileName(path_no_extension), stem) << NativePath(path);
        EXPECT_EQ(file.GetExtension(), extension) << NativePath(path);
    }
    EXPECT_EQ(CVX_FilePath(L"/a/b").GetFolder(path_slash), L"/a/");
}

TEST(FilePath, PutsPathsTogether)
{
    CVX_FilePath file(L"/a/b.c/drawing.vtel5");
    file.SetExtension(L"svg");
    EXPECT_EQ(file.GetPath(), L"/a/b.c/drawing.svg");
    file.SetFileName(L"cut 1.5 mm");
    // A leading dot is accepted but not doubled. The name has a dot of its own, yet "5 mm" is no
    // extension, so the new one is appended, not swapped in.
    file.SetExtension(L".png");
    EXPECT_EQ(file.GetPath(), L"/a/b.c/cut 1.5 mm.png");
    // The name comes first and the folder second; a slash at the folder's end is not doubled, and
    // an empty folder adds none.
    file.Combine(L"x", L"/a/");
    EXPECT_EQ(file.GetPath(), L"/a/x");
    file.Combine(L"x", L"");
    EXPECT_EQ(file.GetPath(), L"x");
    CVX_FilePath empty;
    empty.SetExtension(L"svg");
    EXPECT_TRUE(empty.IsEmpty());
}

TEST(FilePath, RelativePaths)
{
    TemporaryFolder folder;
    CVX_FilePath document = File(folder, L"doc.xml");
    struct {
        std::wstring target, relative;
    } cases[] = {
        {folder.Path(L"img/p.png"), L"./img/p.png"},
        {folder.Path(L".hidden.png"), L"./.hidden.png"},
        {folder.Path() + L"-2/x", L"../" + CVX_FilePath(folder.Path()).GetFileName() + L"-2/x"},
    };
    for (const auto& [target, relative] : cases) {
        EXPECT_EQ(MakeRelativePath(document, CVX_FilePath(target)), relative);
        // The base may be the document or its folder: an existing folder is used as it is, not
        // replaced by its parent.
        EXPECT_EQ(MakeRelativePath(CVX_FilePath(folder.Path()), CVX_FilePath(target)), relative);
        EXPECT_EQ(ResolveRelativePath(CVX_FilePath(relative), document).GetPath(), target);
    }
    struct {
        const wchar_t *relative, *base, *absolute;
    } stored[] = {
        {L"..\\x\\y.png", L"/a/b/doc.xml", L"/a/x/y.png"}, {L"./img//p.png", L"/a/b/doc.xml", L"/a/b/img/p.png"},
        {L"../../../../x", L"/a/b/doc.xml", L"/x"},        {L"/x/y", L"/a/b/doc.xml", L"/x/y"},
        {L"C:\\x\\y", L"/a/b/doc.xml", L"C:\\x\\y"},       {L"", L"/a/b/doc.xml", L""},
    };
    for (const auto& [relative, base, absolute] : stored)
        EXPECT_EQ(ResolveRelativePath(CVX_FilePath(relative), CVX_FilePath(base)).GetPath(), absolute);
}

TEST(FilePath, SamePathMeansOneFile)
{
    TemporaryFolder folder;
    CVX_FilePath file = File(folder, L"a.vtel5"), other = File(folder, L"A.vtel5");
    CVX_FilePath link(folder.Path(L"link"));
    ASSERT_TRUE(CreateLink(link.GetPath(), file.GetPath()));
    // Neither path exists, so just the text can be compared; one slash at the end is forgiven, two
    // are not.
    EXPECT_TRUE(IsSamePath(CVX_FilePath(L"/no/such/"), CVX_FilePath(L"/no/such")));
    EXPECT_FALSE(IsSamePath(CVX_FilePath(L"/no/such//"), CVX_FilePath(L"/no/such")));
    EXPECT_TRUE(IsDifferentPath(file, other)) << "letter case tells files apart";
    // For files that exist the file itself decides, so a link equals its target.
    EXPECT_TRUE(IsSamePath(file, link));

    CVX_FilePathList list;
    EXPECT_TRUE(list.AddUnique(file));
    EXPECT_FALSE(list.AddUnique(link));
    EXPECT_TRUE(list.AddUnique(other));
}

TEST(FilePath, WritingKeepsTheOldFileUntilTheNewOneIsComplete)
{
    TemporaryFolder folder;
    CVX_FilePath file = File(folder, L"file", "old");
    // The second argument permits overwriting; without it an existing file is a failure and stays
    // as it is.
    EXPECT_FALSE(file.WriteAll("new", false));
    EXPECT_FALSE(file.CreateEmptyFile(false));
    {
        FullDisk full(1000);
        // 5000 bytes do not fit into 1000, and even with overwriting allowed the old text must
        // still be there afterwards.
        EXPECT_FALSE(file.WriteAll(std::string(5000, 'x'), true));
        EXPECT_FALSE(File(folder, L"source", "small").CopyTo(CVX_FilePath(L"/dev/null"), {}, true));
    }
    EXPECT_EQ(file.ReadAll(), "old");
    EXPECT_TRUE(file.WriteAll("new", true));
    EXPECT_EQ(file.ReadAll(), "new");
    EXPECT_TRUE(file.CreateEmptyFile(true));
    EXPECT_EQ(file.ReadAll(), "");
    EXPECT_FALSE(CVX_FilePath(folder.Path()).CreateEmptyFile(true));
    EXPECT_FALSE(CVX_FilePath().CreateEmptyFile(true));
    // No value means that reading failed, while an empty file gives an empty string.
    EXPECT_EQ(CVX_FilePath(folder.Path(L"missing")).ReadAll(), std::nullopt);
    EXPECT_EQ(CVX_FilePath().ReadAll(), std::nullopt);
}

TEST(FilePath, MovesAndCopies)
{
    TemporaryFolder folder;
    CVX_FilePath a = File(folder, L"a", "a"), b = File(folder, L"b", "b"), sub = Folder(folder, L"sub");
    CVX_FilePath copy;
    EXPECT_FALSE(a.CopyTo(b, {}, false));
    // A target that is a folder receives the file under its own name, or under the name in the
    // second argument. The last argument returns the path that resulted.
    EXPECT_TRUE(a.CopyTo(sub, {}, false, &copy));
    EXPECT_EQ(copy.GetPath(), folder.Path(L"sub/a"));
    EXPECT_TRUE(a.CopyTo(sub, L"c", false, &copy));
    EXPECT_EQ(copy.ReadAll(), "a");

    EXPECT_FALSE(b.MoveTo(a, false));
    // After a refused move the object still names the file where it really is.
    EXPECT_EQ(b.GetPath(), folder.Path(L"b"));
    EXPECT_TRUE(b.MoveTo(a, true));
    EXPECT_EQ(b.GetPath(), a.GetPath());
    // The object a was not touched, but its path now holds the bytes of b.
    EXPECT_EQ(a.ReadAll(), "b");
    EXPECT_FALSE(a.MoveTo(sub, false)) << "sub/a is there";
    EXPECT_TRUE(a.MoveTo(sub, true));
    EXPECT_EQ(NamesIn(sub), (Names{L"a", L"c"}));
    EXPECT_FALSE(a.Rename(L"c"));
    EXPECT_TRUE(a.Rename(L"d"));
    EXPECT_EQ(a.GetPath(), folder.Path(L"sub/d"));

    // Another disk.
    CVX_FilePath away(L"/dev/shm/" + CVX_FilePath(folder.Path()).GetFileName());
    EXPECT_TRUE(a.MoveTo(away, false));
    EXPECT_FALSE(CVX_FilePath(folder.Path(L"sub/d")).Exists());
    // The file takes its present name along into sub, and nothing stays behind on the other disk.
    EXPECT_TRUE(a.MoveTo(sub, false));
    EXPECT_EQ(a.ReadAll(), "b");
    EXPECT_FALSE(away.Exists());
}

TEST(FilePath, DeletingStopsAtLinks)
{
    TemporaryFolder folder;
    CVX_FilePath foreign = Folder(folder, L"foreign"), mine = Folder(folder, L"mine");
    File(folder, L"foreign/precious");
    File(folder, L"mine/file");
    File(folder, L"mine/.hidden");
    Folder(folder, L"mine/sub");
    File(folder, L"mine/sub/file");
    CVX_FilePath link(folder.Path(L"mine/link"));
    ASSERT_TRUE(foreign.CreateShortcut(link));
    EXPECT_TRUE(link.IsShortcut());
    EXPECT_EQ(NamesIn(link), Names{L"precious"}) << "a shortcut is listed as its target";

    // The shortcut can be listed like a folder but not emptied, or the files of its target would
    // be lost.
    EXPECT_FALSE(link.DeleteFolderContents(true));
    EXPECT_TRUE(mine.DeleteFolderContents(false));
    // Without the flag just the files and links directly inside go, and subfolders keep their
    // contents. The hidden file is missing from the list because listing leaves it out, not
    // because it was deleted.
    EXPECT_EQ(NamesIn(mine), Names{L"sub"});
    EXPECT_EQ(NamesIn(CVX_FilePath(folder.Path(L"mine/sub"))), Names{L"file"});
    // A link deeper down must be removed as a link, not followed into the foreign folder.
    ASSERT_TRUE(CreateLink(folder.Path(L"mine/sub/link"), foreign.GetPath()));
    EXPECT_TRUE(mine.DeleteFolderContents(true));
    // The flag empties subfolders but does not remove them; listing this one would fail otherwise.
    EXPECT_EQ(NamesIn(CVX_FilePath(folder.Path(L"mine/sub"))), Names{});
    EXPECT_EQ(NamesIn(foreign), Names{L"precious"});
    EXPECT_TRUE(CVX_FilePath(folder.Path(L"mine/.hidden")).Exists());

    EXPECT_FALSE(mine.RemoveFolder()) << "not empty";
    EXPECT_FALSE(mine.Delete());
    EXPECT_NE(last_file_error, 0);
    // A file that is already gone counts as deleted.
    EXPECT_TRUE(CVX_FilePath(folder.Path(L"missing")).Delete());
}

TEST(FilePath, RemembersWhereTheBytesAre)
{
    CVX_FilePath file(L"/cloud/a.svg");
    EXPECT_EQ(file.GetStorageKind(), StorageKind::Local);
    file.SetStorageKind(StorageKind::Dropbox, L"/local/b.svg");
    file.GetCloudFile()->id = L"id";
    EXPECT_EQ(file.GetFileName(), L"a.svg");
    EXPECT_EQ(file.GetFileName(path_of_local_copy), L"b.svg");

    CVX_FilePath copy = file;
    // Copies carry the cloud record along, and a later assignment replaces all of it.
    EXPECT_EQ(copy.GetCloudFile()->id, L"id");
    copy = CVX_FilePath(L"/x");
    EXPECT_EQ(copy.GetStorageKind(), StorageKind::Local);

    file.SetMemory("bytes");
    EXPECT_EQ(file.GetStorageKind(), StorageKind::Memory);
    // Once the bytes are in memory the name comes from the local copy, no longer from the cloud
    // path.
    EXPECT_EQ(file.GetFileName(), L"b.svg");
    file.SetStorageKind(StorageKind::GoogleDrive);
    // A new kind starts with a fresh cloud record; the old id and local copy must not pass to
    // another service.
    EXPECT_EQ(file.GetCloudFile()->id, L"");
    EXPECT_EQ(file.GetLocalCopy(), nullptr);
    file.SetStorageKind(StorageKind::Local);
    EXPECT_EQ(file.GetCloudFile(), nullptr);
    // The bytes outlast changes of the storage kind, so IsInMemory is not the same as asking for
    // StorageKind::Memory.
    EXPECT_TRUE(file.IsInMemory());
}
