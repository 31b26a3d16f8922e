/*
 * Replaces and reads whole files in temporary folders and looks at what is left on the disk after
 * success, refusal, cancelling and a full disk. ReplaceWholeFile does it in one call;
 * FileReplacement does it in steps, where the new content takes the file's place at Commit. The
 * failures are provoked by real means such as mode bits, a pipe without a writer and a size limit.
 * The text of a write error is kept until TakeWriteError fetches and clears it, so it can outlast
 * the test that caused it.
 */
#include "platform/system/files.h"

#include "platform/system/cancel.h"
#include "platform/system/text.h"
#include "testing/disk.h"

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

TEST(Files, ReplacementKeepsRightsAndFollowsLinks)
{
    TemporaryFolder folder;
    std::wstring real = folder.Path(L"real.txt"), link = folder.Path(L"link.txt");
    ASSERT_TRUE(ReplaceWholeFile(real, "old"));
    // Only the administrator can give a file to somebody else; for others the chown below changes
    // nothing.
    const bool may_give_away = geteuid() == 0;
    const uid_t owner = may_give_away ? 1234 : geteuid();
    ASSERT_EQ(chown(NativePath(real).c_str(), owner, static_cast<gid_t>(-1)), 0);
    ASSERT_EQ(chmod(NativePath(real).c_str(), 0640), 0);
    // Some file systems refuse such attributes. Then there is nothing to keep, and the check at
    // the end expects -1 instead of the 4 bytes of "blue".
    const bool takes_notes = setxattr(NativePath(real).c_str(), "user.tag", "blue", 4, 0) == 0;
    ASSERT_EQ(symlink("real.txt", NativePath(link).c_str()), 0);

    ASSERT_TRUE(ReplaceWholeFile(link, "new"));
    EXPECT_EQ(ReadWholeFile(real), "new");
    struct stat status = {};
    // lstat looks at the link itself; a replacement that didn't follow it would have left a plain
    // file here.
    ASSERT_EQ(lstat(NativePath(link).c_str(), &status), 0);
    EXPECT_TRUE(S_ISLNK(status.st_mode));
    ASSERT_EQ(stat(NativePath(real).c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0640u);
    EXPECT_EQ(status.st_uid, owner);
    char note[10];
    EXPECT_EQ(getxattr(NativePath(real).c_str(), "user.tag", note, sizeof note), takes_notes ? 4 : -1);
}

TEST(Files, AreLeftBehindWhenTheirDiskDoesNotAnswerAndTheUserCancels)
{
    TemporaryFolder folder;
    const std::wstring silent = folder.Path(L"silent"); // like a drive that has gone: to open it takes for ever
    // Opening a pipe for reading blocks until somebody opens it for writing.
    ASSERT_EQ(mkfifo(NativePath(silent).c_str(), 0600), 0);
    {
        const CancelScope brief(50);
        EXPECT_FALSE(ReadWholeFile(silent));
        EXPECT_TRUE(IsCancelled());
    }
    // Linux opens a pipe for both directions without waiting, which releases the reader left
    // behind.
    close(open(NativePath(silent).c_str(), O_RDWR)); // it answers, and the call ends
    EXPECT_FALSE(IsCancelled());

    const std::wstring file = folder.Path(L"file");
    ASSERT_TRUE(ReplaceWholeFile(file, "old"));
    // A scope that doesn't cancel must let the same operations run to their end.
    const CancelScope patient([] { return false; });
    EXPECT_TRUE(ReplaceWholeFile(file, "new"));
    EXPECT_EQ(ReadWholeFile(file), "new");
}

TEST(Files, WriteProtectedOnesStay)
{
    TemporaryFolder folder;
    const std::wstring path = folder.Path(L"file.bin");
    ASSERT_TRUE(ReplaceWholeFile(path, "precious"));
    ASSERT_EQ(chmod(NativePath(path).c_str(), 0444), 0);
    // Everybody may create and rename in this folder, so the refusal has to come from the mode of
    // the file itself. The write to other.bin proves that the folder is open.
    ASSERT_EQ(chmod(NativePath(folder.Path()).c_str(), 0777), 0);
    const uid_t user = geteuid(), nobody = 65534;
    ASSERT_EQ(seteuid(user == 0 ? nobody : user), 0); // the administrator may write anything
    EXPECT_FALSE(ReplaceWholeFile(path, "new"));
    EXPECT_TRUE(ReplaceWholeFile(folder.Path(L"other.bin"), "new"));
    // The old user has to be back before the file is read and the folder removed.
    ASSERT_EQ(seteuid(user), 0);
    EXPECT_EQ(ReadWholeFile(path), "precious");
}

TEST(Files, NothingIsLeftOfAKilledWriter)
{
    TemporaryFolder folder;
    const int unnamed = open(NativePath(folder.Path()).c_str(), O_TMPFILE | O_RDWR, 0600);
    if (unnamed < 0)
        GTEST_SKIP() << "this file system has no files without names";
    close(unnamed);
    FileReplacement file(folder.Path(L"file.bin"));
    ASSERT_TRUE(file.Write(std::string(1'000'000, 'x')));
    // The megabyte is written but has no name yet, so the end of the process would free it.
    EXPECT_EQ(folder.Count(), 0);
}

TEST(Files, FullDiskLeavesTheOldFile)
{
    TemporaryFolder folder;
    std::wstring path = folder.Path(L"file.bin");
    ASSERT_TRUE(ReplaceWholeFile(path, "precious"));
    TakeWriteError(); // what other tests have left
    {
        FullDisk full(100'000);
        EXPECT_FALSE(ReplaceWholeFile(path, std::string(1'000'000, 'x')));
        FileReplacement file(path);
        // The results of Write are ignored on purpose: an earlier failure must be remembered and
        // make Commit fail.
        for (int i = 0; i < 1000; i++)
            file.Write(std::string(1000, 'y'));
        EXPECT_FALSE(file.Commit());
        EXPECT_EQ(TakeWriteError(), FromUtf8(std::strerror(EFBIG)));
        EXPECT_EQ(TakeWriteError(), L"");
    }
    EXPECT_EQ(ReadWholeFile(path), "precious");
    EXPECT_EQ(folder.Count(), 1) << "nothing stays beside it";
}

TEST(Files, HeadersCanBeWrittenLast)
{
    TemporaryFolder folder;
    std::wstring path = folder.Path(L"file.bin");
    FileReplacement file(path);
    file.Write("????body");
    file.Seek(0);
    file.Write("head");
    // Going back overwrites but doesn't shorten: four bytes of head and four of body remain. The
    // Read then goes on at position 4.
    EXPECT_EQ(file.Size(), 8u);
    char read[4];
    ASSERT_TRUE(file.Read(read, 4));
    EXPECT_EQ(std::string(read, 4), "body");
    ASSERT_TRUE(file.Commit());
    EXPECT_EQ(ReadWholeFile(path), "headbody");
}

TEST(Files, ReadingFailsClearly)
{
    TemporaryFolder folder;
    EXPECT_FALSE(ReadWholeFile(folder.Path(L"missing")));
    EXPECT_FALSE(ReadWholeFile(folder.Path(L"")));
    ASSERT_TRUE(ReplaceWholeFile(folder.Path(L"long"), "12345"));
    // The second argument is a limit; five bytes against 4 are a failure, not a shortened text.
    EXPECT_FALSE(ReadWholeFile(folder.Path(L"long"), 4));
    EXPECT_FALSE(ReplaceWholeFile(folder.Path(L"no/such/folder"), "x"));
}
