// A user who cuts: the main window, a recording machine, and what to do in each window that comes up.
#pragma once

#include "cutting/catalogue/cutter_list.h"
#include "foundation/app_folders.h"
#include "testing/main_window.h"
#include "testing/recording_machine.h"

#include <thread>

struct CuttingUserTest : MainWindowTest {
    CuttingUserTest()
    {
        WheneverIdle([this] { OnIdle(); });
    }
    ~CuttingUserTest() override
    {
        WheneverIdle({});
        GetAppFolderSet().prefs.DeleteFolderContents(false); // the cutters' settings
    }

    // Makes it the user's only one; all its drivers lead to `machine`.
    CVX_VornCutter& UseCutter(CVX_VornCutter& cutter)
    {
        CVX_VornCutterList& users = *FindCutterList(CVX_VornCutterList::user_list);
        users.Clear(); // of the tests before, too: each is saved every few seconds
        users.Add(&cutter);
        users.SetCurrent(&cutter);
        window.OnCutterChanged();
        machine.reset();
        machine.emplace().Intercept(cutter);
        return cutter;
    }
    CVX_VornCutter& UseCutter(Brand brand)
    {
        const auto& all = FindCutterList(CVX_VornCutterList::catalogue)->GetCutters();
        return UseCutter(
            **std::ranges::find_if(all, [&](CVX_VornCutter* cutter) { return cutter->brand.id == brand; }));
    }

    // The next window shows this text, as its title or in an item.
    void In(std::wstring text, std::function<void(HWND)> action) { script_.push_back({text, std::move(action)}); }
    void In(std::wstring text, int button)
    {
        In(std::move(text), [button](HWND dialog) { ClickItem(dialog, button); });
    }
    // The command, and all windows that were announced
    void Run(int command)
    {
        Command(command);
        EXPECT_TRUE(script_.empty()) << "no window with " << ToUtf8(script_.front().text);
        script_.clear();
    }

    static HWND FindItem(HWND parent, int id) // also in panes
    {
        HWND found = GetDlgItem(parent, id);
        for (HWND child = GetWindow(parent, GW_CHILD); child && !found; child = GetWindow(child, GW_HWNDNEXT))
            found = FindItem(child, id);
        return found;
    }
    static std::wstring ReadAll(HWND window)
    {
        std::wstring text = GetWindowTextW(window) + L'\n';
        for (HWND child = GetWindow(window, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT))
            text += IsWindowVisible(child) ? ReadAll(child) : L"";
        return text;
    }

    std::optional<RecordingMachine> machine;
    std::function<void(HWND)> while_waiting; // again and again, while a worker's window is shown

private:
    void OnIdle()
    {
        const HWND dialog = GetActiveWindow();
        const std::wstring text = ReadAll(dialog);
        if (text.starts_with(L"Cutting With Cutter") || text.starts_with(L"Please Wait")) {
            if (while_waiting)
                while_waiting(dialog);
            return std::this_thread::yield();
        }
        if (script_.empty() || text.find(script_.front().text) == text.npos) {
            ADD_FAILURE() << "unexpected window: " << ToUtf8(text);
            DestroyWindow(dialog);
            return;
        }
        const Visit visit = std::move(script_.front());
        script_.pop_front();
        visit.action(dialog);
    }

    struct Visit {
        std::wstring text;
        std::function<void(HWND)> action;
    };
    std::deque<Visit> script_;
};
