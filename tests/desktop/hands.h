// A person's hands, played by xdotool.
#pragma once

#include "platform/system/clock.h"
#include "platform/system/threads.h"
#include "platform/windows/window.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <string>

// Runs the loop until `done`, at most ten seconds.
template<class Done>
bool RunUntil(Done done)
{
    const uint64_t start = GetTickCount64();
    const uintptr_t timer = SetTimer(nullptr, 0, 20);
    MSG message;
    bool is_done = false;
    while (!(is_done = done()) && GetTickCount64() - start < 10000 && GetMessageW(message)) {
        TranslateMessage(message);
        DispatchMessageW(message);
    }
    KillTimer(nullptr, timer);
    return is_done;
}

// A command of xdotool, while the loop runs.
inline void Do(const std::string& command)
{
    Thread hands;
    ASSERT_TRUE(hands.Start([=] { EXPECT_EQ(std::system(("xdotool " + command).c_str()), 0); }));
    RunUntil([&] { return !hands.IsRunning(); });
}
