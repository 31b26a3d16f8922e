/*
 * Stores values through registry calls and checks them in the settings file behind them. Setting a
 * value succeeds in memory; closing the key is what saves it and reports a failed save. Forked
 * copies of the process play other running programs that change the same file, so a save has to
 * merge with what is on the disk. The fixture deletes the file before each test, while the memory
 * of the process lives on from test to test.
 */
#include "platform/system/registry.h"

#include "platform/system/folders.h"
#include "testing/disk.h"

#include <functional>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

constexpr wchar_t path[] = L"SOFTWARE\\Tessivane\\Orvelle";

std::wstring File()
{
    return GetConfigFolderPath() + L"/tessivane/settings.txt";
}

// Opens and closes the key for one value, so that value is on the disk when this returns.
void Set(std::wstring_view name, RegistryValue value)
{
    HKEY key = RegCreateKeyExW(path);
    EXPECT_EQ(RegSetValueExW(key, name, std::move(value)), 0);
    EXPECT_EQ(RegCloseKey(key), 0);
}

// The key is null when nothing is stored under the path; the query then has to give no value, and
// there is nothing to close.
std::optional<RegistryValue> Get(std::wstring_view name)
{
    HKEY key = RegOpenKeyExW(path);
    auto value = RegQueryValueExW(key, name);
    if (key)
        RegCloseKey(key);
    return value;
}

// Another running copy of the program.
pid_t StartCopy(const std::function<void()>& work)
{
    pid_t copy = fork();
    if (copy == 0) {
        work();
        // _exit leaves out the exit handlers and buffers inherited from the parent. The failure
        // flag is inherited too, so a test that has failed before the fork makes the copy report
        // failure as well.
        _exit(testing::Test::HasFailure());
    }
    return copy;
}

void AwaitCopy(pid_t copy)
{
    int status = -1;
    ASSERT_EQ(waitpid(copy, &status, 0), copy);
    // The raw status is 0 only after a normal exit with code 0, so a crash of the copy fails here
    // too.
    EXPECT_EQ(status, 0);
}

class Registry : public testing::Test {
    void SetUp() override { unlink(NativePath(File()).c_str()); }
};

} // namespace

TEST_F(Registry, KeepsAllTypesOfValues)
{
    // The file has just been deleted, so values remembered from an earlier test mustn't bring the
    // key back.
    EXPECT_EQ(RegOpenKeyExW(path), nullptr);
    // Quotes, line breaks and equals signs would break a plain text file unless they are escaped,
    // in names as well as in values. Empty values must stay different from missing ones.
    const std::pair<const wchar_t*, RegistryValue> cases[] = {
        {L"number", 4294967295u},
        {L"text", L"C:\\a \"b\" [x]=\n\tÄ€😀"},
        {L"empty text", L""},
        {L"a = \"b\"\n", L"odd name"},
        {L"lines", std::vector<std::wstring>{L"one", L"", L"(three)"}},
        {L"no lines", std::vector<std::wstring>{}},
        {L"bytes", std::string("\x00\xff\x10", 3)},
        {L"no bytes", std::string()},
    };
    HKEY key = RegCreateKeyExW(path);
    for (const auto& [name, value] : cases)
        EXPECT_EQ(RegSetValueExW(key, name, value), 0);
    ASSERT_EQ(RegCloseKey(key), 0);

    // A copy that has never seen the values reads what is on the disk.
    AwaitCopy(StartCopy([&] {
        for (const auto& [name, value] : cases)
            EXPECT_EQ(Get(name), value) << NativePath(name);
    }));
    struct stat status = {};
    ASSERT_EQ(stat(NativePath(File()).c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u) << "passwords lie here";

    key = RegOpenKeyExW(path);
    EXPECT_EQ(RegDeleteValueW(key, L"text"), 0);
    // The value is gone by now, and deleting it again is an error.
    EXPECT_NE(RegDeleteValueW(key, L"text"), 0);
    RegCloseKey(key);
    EXPECT_EQ(Get(L"text"), std::nullopt);
    EXPECT_EQ(Get(L"empty text"), RegistryValue(L""));
}

TEST_F(Registry, CopiesKeepEachOthersChanges)
{
    Set(L"grid", 1u);
    Set(L"language", L"EN");
    AwaitCopy(StartCopy([] { Set(L"language", L"DE"); }));
    // At its end the program writes all its settings, changed or not.
    HKEY key = RegCreateKeyExW(path);
    RegSetValueExW(key, L"grid", 2u);
    // EN is what this process last knew, so writing it isn't a change and mustn't undo the DE of
    // the copy. The grid goes from 1 to 2 and is saved.
    RegSetValueExW(key, L"language", L"EN");
    ASSERT_EQ(RegCloseKey(key), 0);
    EXPECT_EQ(Get(L"grid"), RegistryValue(2u));
    EXPECT_EQ(Get(L"language"), RegistryValue(L"DE"));

    std::vector<pid_t> copies;
    // Four copies save ten values each at the same time; a save that wrote back an old state would
    // lose some of the 40.
    for (unsigned copy = 0; copy < 4; copy++) {
        copies.push_back(StartCopy([copy] {
            for (unsigned i = 0; i < 10; i++)
                Set(std::to_wstring(copy) + L"/" + std::to_wstring(i), i);
        }));
    }
    for (pid_t copy : copies)
        AwaitCopy(copy);
    // For example, 37 stands for the value 7 under the name "3/7".
    for (unsigned i = 0; i < 40; i++)
        EXPECT_EQ(Get(std::to_wstring(i / 10) + L"/" + std::to_wstring(i % 10)), RegistryValue(i % 10));
}

TEST_F(Registry, FailuresAreReportedAndLoseNothing)
{
    // With 1000 bytes in it, the file can't be written again within the 100 bytes allowed below.
    Set(L"precious", std::string(1000, 'x'));
    std::string before = ReadWholeFile(File()).value();
    {
        FullDisk full(100);
        HKEY key = RegOpenKeyExW(path);
        EXPECT_EQ(RegSetValueExW(key, L"new", 1u), 0);
        EXPECT_NE(RegCloseKey(key), 0);
        EXPECT_EQ(ReadWholeFile(File()), before);
    }
    // This save also carries the value that couldn't be saved before.
    Set(L"later", 2u);
    EXPECT_EQ(Get(L"new"), RegistryValue(1u)) << "saved as soon as there is room";

    // The first "a" stands outside the section and the second has no closing quote. The others are
    // a hexadecimal number, one too large for 32 bits and a line without a name; reading has to go
    // on past them to "d".
    ASSERT_TRUE(ReplaceWholeFile(File(), "\xff[\n\"a\" = 1\n[" + ToUtf8(path) +
                                             "]\n\"a\" = \"open\n\"b\" = 0x1\n\"c\" = 99999999999\n= 2\n\"d\" = 4"));
    EXPECT_EQ(Get(L"a"), std::nullopt);
    EXPECT_EQ(Get(L"d"), RegistryValue(4u)) << "a person may have edited the file";
}
