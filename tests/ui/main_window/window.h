// What the main window's own tests share: its menus as the user sees them, and the boxes that it shows.
#pragma once

#include "platform/windows/menu.h"
#include "testing/disk.h"
#include "testing/main_window.h"

struct Window : MainWindowTest {
    std::optional<MENUITEMINFOW> Item(int id) const
    {
        RunMessages();
        MENUITEMINFOW item;
        item.fMask = MIIM_STATE | MIIM_STRING;
        if (!GetMenuItemInfoW(GetMenu(window.GetWindow()), static_cast<UINT>(id), false, item))
            return std::nullopt;
        item.text = item.text.substr(0, item.text.find(L'\t'));
        return item;
    }
    bool IsEnabled(int id) const { return !(Item(id).value().fState & MFS_DISABLED); }
    bool IsChecked(int id) const { return Item(id).value().fState & MFS_CHECKED; }
    std::wstring TextOf(int id) const { return Item(id).value().text; }

    // The next box is really shown, has this caption, and gets this answer.
    void ExpectBox(std::wstring caption, int answer)
    {
        ++boxes_expected;
        WhenIdle([=, this] {
            --boxes_expected;
            EXPECT_EQ(GetWindowTextW(GetActiveWindow()), caption);
            ClickItem(GetActiveWindow(), answer);
        });
    }
    ~Window() override { EXPECT_EQ(boxes_expected, 0); }

    size_t CountProjects() const { return window.GetDataList().Projects().size(); }
    CVX_FilePath SaveAs(std::wstring_view name)
    {
        NextFile(folder.Path(name));
        Command(command::SaveProjectAs);
        return CVX_FilePath(folder.Path(name));
    }
    void Open(const CVX_FilePath& file)
    {
        NextFile(file.GetPath());
        Command(command::OpenProject);
    }
    CVX_VornPage& AddPage() { return Project().AddPage(std::make_unique<CVX_VornPage>(Project())); }

    TemporaryFolder folder;
    int boxes_expected = 0;
};
