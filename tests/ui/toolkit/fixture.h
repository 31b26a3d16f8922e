// What the toolkit's tests share: a main window, and dialogs whose behaviour the test fills in.
#pragma once

#include "platform/system/folders.h"
#include "platform/windows/testing.h"
#include "ui/toolkit/dialog.h"

#include <functional>
#include <gtest/gtest.h>
#include <vector>

// The platform is a member, so it is ready before the constructor body creates a window and goes
// only after the destructor body has run.
struct ToolkitTest : testing::Test {
    HeadlessPlatform platform;
    HWND main_window = nullptr;

    ToolkitTest()
    {
        RegisterDefaultWindowClass();
        main_window = CreateWindowExW(0, L"VM_DEFAULT_WINDOW_CLASSNAME", L"Main", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 100,
                                      50, 800, 600);
    }
    // Undoes a language loaded by the test, so the next one starts with the built-in texts.
    ~ToolkitTest() override { FreeResourceModule(); }

    static void SpeakGerman() { ASSERT_TRUE(LoadResourceModule(GetExecutableFolderPath() + L"/Lang/VORN5_DE.dll")); }
};

// Functions left empty fall back to the normal behaviour, except the check, which is called
// without a test and so must always hold something.
struct TestDialog : CVX_Dialog {
    std::function<void()> fill;
    std::function<bool()> check = [] { return true; };
    std::function<bool(ItemId id, Notice notice)> command;
    std::vector<int> changed; // ids of the controls that reported
    std::vector<std::pair<int, int>> steps;
    std::vector<int> scrolled; // ids of the sliders

    using CVX_Dialog::SetBackgroundColor;

    void InitControls() override
    {
        if (fill)
            fill();
    }
    bool ControlsToData() override { return check(); }
    // A command function that returns false still lets the dialog handle OK and Cancel; true stops
    // it there.
    bool OnCommand(ItemId id, Notice notice) override
    {
        return (command && command(id, notice)) || CVX_Dialog::OnCommand(id, notice);
    }
    // Repeated reports are kept, in order, so tests can count them.
    bool OnValueChanged(int, CVX_Control& control) override
    {
        changed.push_back(control.GetId());
        return true;
    }
    bool OnStep(ItemId id, int direction) override
    {
        steps.emplace_back(id, direction);
        return true;
    }
    bool OnSlide(SliderMove, CVX_Control& control) override
    {
        scrolled.push_back(control.GetId());
        return true;
    }
};
