// Hands and patience for a program that runs in another process.
#pragma once

#include "platform/system/clock.h"
#include "platform/system/system.h"
#include "platform/system/text.h"

#include <gtest/gtest.h>

// Plays keys and clicks through xdotool and polls the active window's title to learn when another
// program is ready. Input goes to whichever window is active, so callers wait for the right title
// first. The list of words must not be empty, because the failure message reads its first.
inline std::string Hands(const std::vector<std::wstring>& words)
{
    std::vector<std::wstring> command = {L"xdotool"};
    command.insert(command.end(), words.begin(), words.end());
    const ProgramResult result = RunProgram(command, "", 30'000);
    EXPECT_EQ(result.exit_code, 0) << ToUtf8(words.front());
    return result.output;
}

inline void PressKeys(std::vector<std::wstring> keys)
{
    keys.insert(keys.begin(), {L"key", L"--delay", L"100"});
    Hands(keys);
}

// The condition runs about every 50 ms for up to two minutes, so it may act as well as ask.
template<class Condition>
bool WaitUntil(Condition condition)
{
    for (const uint64_t start = GetTickCount64(); GetTickCount64() - start < 120'000; Sleep(50)) {
        if (condition())
            return true;
    }
    return false;
}

inline std::string GetActiveTitle()
{
    // The exit code is ignored: a moment without an active window just counts as another title.
    return RunProgram({L"sh", L"-c", L"xdotool getactivewindow getwindowname 2>/dev/null"}, "", 30'000).output;
}

inline void WaitForWindow(std::string_view title)
{
    EXPECT_TRUE(WaitUntil([&] { return GetActiveTitle().starts_with(title); })) << title;
}

inline void ClickAt(int x, int y)
{
    // %1 is the window that getactivewindow found, so x and y count from its corner.
    Hands(
        {L"getactivewindow", L"mousemove", L"--window", L"%1", std::to_wstring(x), std::to_wstring(y), L"click", L"1"});
}
