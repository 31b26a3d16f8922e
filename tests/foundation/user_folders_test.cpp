/*
 * Checks where temporary and desktop files go, what happens when a folder can't be made, and how
 * running copies of the program are told apart. The tests change real folders and start real
 * processes, so each puts back what it moved. Their order matters: the folder and the number of
 * this process must not exist at the start.
 */
#include "foundation/user_folders.h"

#include "platform/system/clock.h"
#include "testing/disk.h"

#include <csignal>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

// Tests of this name run before all others: this process must not have its number yet, nor any of the folders.
TEST(UserFoldersDeathTest, WorkFolderIsTheUsersOwn)
{
    EXPECT_EQ(GetTempFilePath(L"x.svg", true).GetPath(), GetTempFolder().GetPath() + L"/x.svg");
    const std::string blocked = NativePath(GetStateFolderPath() + L"/_orvelle");
    // A file in the folder's place makes creating it fail, and temporary files need another
    // private folder.
    ReplaceWholeFile(FromUtf8(blocked), "no folder");
    EXPECT_FALSE(CreateProductTempFolder());
    const std::string other = NativePath(GetTempFilePath(L"x.svg", true).GetFolder());
    struct stat status = {};
    ASSERT_EQ(stat(other.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0700u) << "designs are nobody else's business";
    unlink(blocked.c_str());

    // The second call finds the folder already there, which counts as success.
    ASSERT_TRUE(CreateProductTempFolder());
    ASSERT_TRUE(CreateProductTempFolder());
    EXPECT_EQ(GetTempFilePath(L"x.svg", true).GetPath(), GetStateFolderPath() + L"/_orvelle/x.svg");
    EXPECT_EQ(GetTempFilePath(L"x.svg", false).GetPath(), GetTempFolder().GetPath() + L"/x.svg");

    std::string folder = NativePath(GetStateFolderPath() + L"/_orvelle");
    rename(folder.c_str(), (folder + "-").c_str());
    // A link under the right name isn't accepted as the folder, even though it leads to a real
    // one.
    ASSERT_EQ(symlink("/tmp", folder.c_str()), 0);
    EXPECT_FALSE(CreateProductTempFolder());
    EXPECT_NE(last_file_error, 0);
    unlink(folder.c_str());
    rename((folder + "-").c_str(), folder.c_str());

    std::string state = NativePath(GetStateFolderPath());
    rename(state.c_str(), (state + "-").c_str());
    // Now the parent is missing as well. The folder must not be created relative to the current
    // directory instead.
    ReplaceWholeFile(FromUtf8(state), "no folder");
    EXPECT_FALSE(CreateProductTempFolder());
    EXPECT_FALSE(CVX_FilePath(L"_orvelle").Exists()) << "wherever the program was started from";
    unlink(state.c_str());
    rename((state + "-").c_str(), state.c_str());
}

TEST(UserFoldersDeathTest, FallsBackWhereTheSystemHasNoFolder)
{
    const std::wstring folder = GetSpecialFolderFilePath(L"x", CSIDL_COMMON_DESKTOPDIRECTORY).GetFolder();
    EXPECT_NE(folder, GetTempFolder().GetPath());
    struct stat status = {};
    ASSERT_EQ(stat(NativePath(folder).c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0700u) << "designs are nobody else's business";
    rmdir(NativePath(folder).c_str());
    EXPECT_EQ(GetDesktopFilePath(L"x").GetFolder(), GetDesktopFolder().GetPath());
}

namespace {

// Another running copy, which tells its number and then lives until it is killed.
struct Copy {
    pid_t process = 0;
    int32_t number = 0;

    void End() const
    {
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
    }
};

// The child takes a number of its own and sends it through the pipe. Reading waits for that, so
// copies started one after another take their numbers in that order. The child leaves by _exit to
// skip the test program's cleanup.
Copy StartCopy()
{
    int pipe_ends[2];
    EXPECT_EQ(pipe(pipe_ends), 0);
    Copy copy;
    copy.process = fork();
    if (copy.process == 0) {
        int32_t number = GetInstanceNumber();
        if (write(pipe_ends[1], &number, sizeof number) == sizeof number)
            pause();
        _exit(0);
    }
    EXPECT_EQ(read(pipe_ends[0], &copy.number, sizeof copy.number), static_cast<ssize_t>(sizeof copy.number));
    close(pipe_ends[0]);
    close(pipe_ends[1]);
    return copy;
}

} // namespace

TEST(UserFoldersDeathTest, CopiesNeverShareANumber)
{
    Copy first = StartCopy(), second = StartCopy();
    EXPECT_GT(first.number, 0);
    EXPECT_GT(second.number, first.number);
    second.End();
    Copy third = StartCopy();
    EXPECT_GT(third.number, second.number) << "what a crashed copy left stays its own";
    first.End();
    third.End();
    Copy fourth = StartCopy();
    EXPECT_GT(fourth.number, third.number);

    // Taken after the last fork, because a process keeps its number once it has one and a child
    // would inherit it.
    int32_t own = GetInstanceNumber();
    EXPECT_GT(own, fourth.number);
    EXPECT_EQ(GetInstanceNumber(), own);
    EXPECT_TRUE(IsInstanceRunning(own));
    EXPECT_TRUE(IsInstanceRunning(fourth.number));
    // Ended copies, a number not yet given out, and values that are no numbers of copies.
    for (int32_t number : {first.number, second.number, third.number, own + 1, 0, -1})
        EXPECT_FALSE(IsInstanceRunning(number));
    EXPECT_TRUE(IsAnotherInstanceRunning());
    // End also waits for the process, so it is entirely gone before the next check.
    fourth.End();
    EXPECT_FALSE(IsInstanceRunning(fourth.number));
    EXPECT_FALSE(IsAnotherInstanceRunning());
}
