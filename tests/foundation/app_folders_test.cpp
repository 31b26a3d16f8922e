#include "foundation/app_folders.h"

#include "foundation/user_folders.h"
#include "platform/system/text.h"

#include <gtest/gtest.h>

TEST(AppFolders, AssetsOfCopiesThatAreGoneAreRemoved)
{
    const CVX_VornAppFolderSet& folders = GetAppFolderSet();
    folders.CreateFolders();
    for (const CVX_FilePath* folder : {&folders.user, &folders.my_designs, &folders.recent, &folders.vendor})
        EXPECT_TRUE(folder->IsFolder()) << ToUtf8(folder->GetPath());

    const std::wstring assets = folders.assets.GetFolder() + L"/";
    const auto make = [&](const wchar_t* name, const wchar_t* file) {
        const CVX_FilePath folder(assets + name);
        folder.CreateFolder();
        return CVX_FilePath(folder.GetPath() + L"/" + file).WriteAll("x", true);
    };
    ASSERT_TRUE(make(L"99999", L"picture.png"));
    ASSERT_TRUE(make(L"2024 designs", L"mine.svg"));
    ASSERT_TRUE(make(L"0", L"mine.svg"));
    ASSERT_TRUE(make(std::to_wstring(GetInstanceNumber()).c_str(), L"used.png"));
    folders.RemoveStaleAssetFolders();
    EXPECT_FALSE(CVX_FilePath(assets + L"99999").Exists());
    EXPECT_TRUE(CVX_FilePath(assets + L"2024 designs/mine.svg").Exists());
    EXPECT_TRUE(CVX_FilePath(assets + L"0/mine.svg").Exists());
    EXPECT_TRUE(CVX_FilePath(folders.assets.GetPath() + L"/used.png").Exists());
    folders.RemoveOwnAssetFolder();
    EXPECT_FALSE(folders.assets.Exists());
}
