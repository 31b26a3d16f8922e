// The program from its start to its end.
#pragma once

#include "platform/system/types.h"

#include <string>
#include <vector>

struct MSG;

class CVX_Application {
public:
    void OnAppInit();                                          // settings, language, cutters
    void OnAppRun(const std::vector<std::wstring>& arguments); // until the main window is closed
    void OnAppExit();
};

// Hands each message to whom it belongs, until the program is told to quit. Keys of the program's commands go to the
// main window.
void RunMessageLoop(HWND main_window);
void HandleProgramMessage(HWND main_window, MSG& message); // one of them
