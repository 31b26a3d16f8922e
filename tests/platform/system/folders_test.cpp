/*
 * Checks where the program finds its folders, how private folders and links are made, what the
 * system tells about the machine and how other programs are run. The folder tests work on the real
 * home folder or on a temporary one and read modes back from the disk. RunProgram hands back the
 * output together with an exit code, with -1 for a program that couldn't start or took too long.
 */
#include "platform/system/folders.h"

#include "platform/system/system.h"
#include "testing/disk.h"

#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// A missing path gives 0, which can't be mistaken for the 0700 expected below.
unsigned ModeOf(const std::wstring& path)
{
    struct stat status = {};
    return stat(NativePath(path).c_str(), &status) == 0 ? status.st_mode & 0777 : 0;
}

} // namespace

TEST(Folders, SpecialFoldersAreMadeInTheHomeFolder)
{
    std::wstring home = FromUtf8(std::getenv("HOME"));
    for (auto [folder, path] : {std::pair(CSIDL_DESKTOP, L"/Desktop"),
                                {CSIDL_PERSONAL, L"/Documents"},
                                {CSIDL_COMMON_DOCUMENTS, L"/.local/share"},
                                {CSIDL_APPDATA, L"/.local/share"}}) {
        EXPECT_EQ(SHGetSpecialFolderPathW(folder), home + path);
        EXPECT_TRUE(std::filesystem::is_directory(NativePath(home + path)));
    }
    EXPECT_EQ(SHGetSpecialFolderPathW(CSIDL_COMMON_DESKTOPDIRECTORY), L"");
    EXPECT_TRUE(std::filesystem::exists(NativePath(GetExecutableFolderPath() + L"/platform_test")));
}

TEST(Folders, PrivateFolderIsTheUsersOwn)
{
    TemporaryFolder folder;
    std::wstring path = folder.Path(L"a/b");
    // The parent "a" doesn't exist either and has to be made on the way.
    EXPECT_TRUE(CreatePrivateFolder(path));
    EXPECT_EQ(ModeOf(path), 0700u);
    ASSERT_EQ(chmod(NativePath(path).c_str(), 0777), 0);
    // A folder that is there already isn't just accepted: its mode is narrowed from 0777 to 0700.
    EXPECT_TRUE(CreatePrivateFolder(path));
    EXPECT_EQ(ModeOf(path), 0700u);

    ASSERT_TRUE(CreateLink(folder.Path(L"link"), path));
    // The link is refused although its target is a proper private folder.
    EXPECT_FALSE(CreatePrivateFolder(folder.Path(L"link"))) << "somebody else may have put it there";
    ASSERT_TRUE(ReplaceWholeFile(folder.Path(L"file"), ""));
    EXPECT_FALSE(CreatePrivateFolder(folder.Path(L"file")));
}

TEST(Folders, LinksNameTheirTarget)
{
    TemporaryFolder folder;
    ASSERT_TRUE(CreateLink(folder.Path(L"link"), L"../x/y"));
    // An existing link isn't replaced.
    EXPECT_FALSE(CreateLink(folder.Path(L"link"), L"z"));
    EXPECT_TRUE(IsLink(folder.Path(L"link")));
    std::wstring parent = folder.Path().substr(0, folder.Path().rfind(L'/'));
    // The target is relative to the folder that holds the link, so "../x/y" starts from that
    // folder's parent. It is resolved although no such file exists.
    EXPECT_EQ(ReadLink(folder.Path(L"link")), parent + L"/x/y");
    EXPECT_EQ(ReadLink(folder.Path()), std::nullopt);
}

TEST(System, DescribesTheMachine)
{
    SystemDescription system = DescribeSystem();
    EXPECT_NE(system.name.find(L"Debian"), system.name.npos);
    EXPECT_GT(system.major, 0);
    EXPECT_TRUE(system.kernel.starts_with(L"Linux "));
    EXPECT_GT(GetProcessorSpeed(), 100);
    MemoryStatus memory = GetMemoryStatus();
    EXPECT_GT(memory.total, memory.available);
    EXPECT_GT(memory.available, 1u << 20);
}

TEST(System, RunsPrograms)
{
    // A megabyte is more than a Linux pipe holds by default. Writing all of it before reading
    // would block both sides, so input and output have to move together.
    std::string input(1 << 20, 'x');
    ProgramResult copied = RunProgram({L"cat"}, input, 60'000);
    EXPECT_EQ(copied.exit_code, 0);
    EXPECT_EQ(copied.output, input);
    // The arguments reach the program without a shell, which would have run the $(id).
    EXPECT_EQ(RunProgram({L"printf", L"%s", L"a b; $(id) 'ü"}, "", 60'000).output, "a b; $(id) 'ü");
    EXPECT_EQ(RunProgram({L"sh", L"-c", L"exit 3"}, "", 60'000).exit_code, 3);
    EXPECT_EQ(RunProgram({L"sleep", L"60"}, "", 10).exit_code, -1);
    EXPECT_EQ(RunProgram({L"/no/such/program"}, "", 60'000).exit_code, -1);
}
