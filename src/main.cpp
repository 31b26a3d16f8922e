/*
 * Starts the program, runs it and takes it down again. The platform is opened before the layers
 * are wired and the application is built, so a missing display ends the program with code 1 before
 * either.
 */
#include "app/application.h"
#include "app/wiring.h"
#include "foundation/random.h"
#include "platform/system/clock.h"
#include "platform/system/system.h"
#include "platform/system/text.h"
#include "platform/system/threads.h"
#include "platform/windows/window.h"

#include <cstdio>
#include <unistd.h>

int main(int count, char** arguments)
{
    KeepFreedMemory();
    if (!OpenPlatform(false)) {
        std::fputs("There is no X display to show windows on.\n"
                   "On a desktop without X: install Xwayland (package xwayland) and log in again.\n"
                   "On a machine without a screen: start the program with xvfb-run (packages xvfb and xauth).\n",
                   stderr);
        return 1;
    }
    thread_random.state = static_cast<uint32_t>(GetUnixTime());
    std::vector<std::wstring> texts;
    // Argument 0 is the program's own name, so it isn't passed on.
    for (int i = 1; i < count; i++)
        texts.push_back(FromUtf8(arguments[i]));
    WireLayers();
    CVX_Application application;
    application.OnAppInit();
    application.OnAppRun(texts);
    application.OnAppExit();
    ClosePlatform();
    if (AreThreadsRunning()) { // a drawing for a window that has gone: it still uses what the usual end takes down
        std::fflush(nullptr);
        // _exit runs no destructors or exit handlers and doesn't write out buffered output, hence
        // the flush before it.
        _exit(0);
    }
    return 0;
}
