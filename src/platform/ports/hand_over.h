// How running programs of one user hand each other a few bytes: the name of a file to open or to import.
//
// Each has a socket in "orvelle" in the user's run-time folder. Who connects reads the title of its window as one line
// of UTF-8, writes a code of four bytes, the lowest first, and the data, and closes the connection.
#pragma once

#include "platform/system/types.h"

#include <memory>
#include <string_view>

// While it lives, the window gets what is handed over as WM_COPYDATA.
class HandOverListener {
public:
    HandOverListener(HWND window, std::wstring_view name); // a name that no other running program has
    ~HandOverListener();

private:
    struct State;
    std::unique_ptr<State> state_;
};

// To the first program whose window's title begins so. False when there is none. Waits for a second for each that runs.
bool SendCopyData(std::wstring_view title_start, uint32_t code, std::string_view data);
