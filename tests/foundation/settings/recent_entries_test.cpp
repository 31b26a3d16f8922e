/*
 * Checks the list of recent files in memory and as an XML file: order, duplicates, the limit on
 * what is kept, and entries whose bytes lie in the cloud or in memory. ListFile creates the folder
 * that saving needs.
 */
#include "foundation/settings/recent_entries.h"

#include "foundation/app_folders.h"
#include "platform/system/format.h"
#include "testing/disk.h"

#include <gtest/gtest.h>

namespace {

std::vector<std::wstring> PathsOf(const CVX_VornRecentEntries& entries)
{
    std::vector<std::wstring> paths;
    for (const CVX_FilePath& entry : entries)
        paths.push_back(entry.GetPath());
    return paths;
}

CVX_FilePath ListFile()
{
    GetAppFolderSet().CreateFolders();
    return CVX_FilePath(GetAppFolderSet().recent.GetPath() + L"/RecentProjects.dat");
}

} // namespace

TEST(RecentEntries, NewestFirstAndOnce)
{
    CVX_VornRecentEntries entries;
    // The list now runs from 11 down to 0, so entries[3] is 8. Adding it again moves it to the
    // front and the size stays 12, even though the argument is an element of the list being
    // changed.
    for (int i = 0; i < 12; i++)
        entries.Add(CVX_FilePath(Format(L"/%d.vtel5", i)));
    entries.Add(entries[3]);
    EXPECT_EQ(entries[0].GetPath(), L"/8.vtel5");
    EXPECT_EQ(entries.size(), 12u);
    EXPECT_EQ(entries.GetShownCount(), 10u);
    EXPECT_FALSE(entries.RemoveAt(12));

    ListFile().Delete();
    EXPECT_FALSE(CVX_VornRecentEntries().Load());
    ASSERT_TRUE(entries.Save());
    CVX_VornRecentEntries loaded;
    ASSERT_TRUE(loaded.Load());
    // Saving keeps the ten newest, so the expected list is cut to match.
    entries.resize(10);
    EXPECT_EQ(PathsOf(loaded), PathsOf(entries));
    // None of these paths exist on disk.
    loaded.PruneMissing();
    EXPECT_TRUE(loaded.empty());
}

TEST(RecentEntries, RememberWhereTheBytesAre)
{
    // Characters that XML must escape, and below, bytes with a zero in front, hence the explicit
    // length of 3.
    CVX_FilePath drive(L"/<a>\"&.vtel5"), memory(L"inner.vtel5");
    drive.SetStorageKind(StorageKind::GoogleDrive, L"/Designs/a.vtel5");
    *drive.GetCloudFile() = {L"id7", L"yesterday", L"12", L""};
    memory.SetMemory(std::string("\0\1\2", 3));
    CVX_VornRecentEntries entries;
    entries.Add(memory);
    entries.Add(drive);
    ListFile();
    ASSERT_TRUE(entries.Save());

    CVX_VornRecentEntries loaded;
    ASSERT_TRUE(loaded.Load());
    ASSERT_EQ(loaded.size(), 2u);
    EXPECT_EQ(loaded[0].GetPath(), drive.GetPath());
    EXPECT_EQ(loaded[0].GetStorageKind(), StorageKind::GoogleDrive);
    EXPECT_EQ(*loaded[0].GetLocalCopy(), L"/Designs/a.vtel5");
    EXPECT_EQ(loaded[0].GetCloudFile()->revision, L"12");
    EXPECT_EQ(*loaded[1].GetMemory(), std::string("\0\1\2", 3));
}

TEST(RecentEntries, FilesOfOthers)
{
    // Unknown elements and an unknown kind are passed over. Of the two entries for /a the later
    // one keeps its place, so /b comes first.
    ASSERT_TRUE(ListFile().WriteAll("<xml><other/><recent_projects><recent path='/a'/><new/><recent path='/b' t='?'/>"
                                    "<recent path='/a' t='l'/></recent_projects></xml>",
                                    true));
    CVX_VornRecentEntries entries;
    ASSERT_TRUE(entries.Load());
    EXPECT_EQ(PathsOf(entries), (std::vector<std::wstring>{L"/b", L"/a"}));
    ASSERT_TRUE(ListFile().WriteAll("<xml>", true));
    EXPECT_FALSE(entries.Load());
}
