// A window that notes what its controls tell it.
#pragma once

#include "platform/controls/controls.h"
#include "platform/windows/testing.h"

#include <functional>
#include <gtest/gtest.h>
#include <string>
#include <vector>

// Each test gets one visible owner window, and the controls it makes are children of that window.
// The window procedure is static and finds the running test through current_, so one test at a
// time can use it.
class ControlTest : public testing::Test {
protected:
    ControlTest()
    {
        // Set before the window is created, since creating it already sends messages to Procedure.
        current_ = this;
        RegisterClassExW({.lpfnWndProc = Procedure, .lpszClassName = L"Owner"});
        owner = CreateWindowExW(0, L"Owner", L"", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 100, 100, 500, 400);
        RunMessages();
    }

    HWND Make(const wchar_t* window_class, UINT style, std::wstring_view text = L"", RECT place = {10, 10, 160, 32})
    {
        HWND control = CreateWindowExW(0, window_class, text, WS_CHILD | WS_VISIBLE | WS_TABSTOP | style, place.left,
                                       place.top, place.Width(), place.Height(), owner, ++last_id);
        RunMessages();
        // Whatever making the control told its owner is dropped, along with older notes not yet
        // taken.
        notes.clear();
        return control;
    }

    // Takes a pointer so that texts and structures need no cast; tests with a plain number in the
    // last argument call SendMessageW themselves.
    static LRESULT Send(HWND window, UINT message, WPARAM first = 0, const void* second = nullptr)
    {
        return SendMessageW(window, message, first, reinterpret_cast<LPARAM>(second));
    }

    // What arrived since the last call: notification codes of WM_COMMAND and WM_NOTIFY, requests of scroll messages.
    std::vector<int> TakeNotes() { return std::exchange(notes, {}); }

    // Declared first, so it is there before the constructor creates a window and goes after the
    // other members.
    HeadlessPlatform platform;
    HWND owner = nullptr;
    // Counted up before use, so the first control gets 101.
    int last_id = 100;
    std::vector<int> notes;
    // An answer other than 0 is returned to the sender in place of the default handling. The
    // message is noted either way.
    std::function<LRESULT(UINT message, WPARAM first, LPARAM second)> on_message; // before they are noted

private:
    static LRESULT Procedure(HWND window, UINT message, WPARAM first, LPARAM second)
    {
        const LRESULT answer = current_->on_message ? current_->on_message(message, first, second) : 0;
        if (message == WM_COMMAND)
            current_->notes.push_back(static_cast<int>(HighWord(static_cast<LPARAM>(first))));
        else if (message == WM_NOTIFY)
            current_->notes.push_back(reinterpret_cast<const NMHDR*>(second)->code);
        else if (message == WM_HSCROLL || message == WM_VSCROLL)
            current_->notes.push_back(static_cast<int>(LowWord(static_cast<LPARAM>(first))));
        return answer ? answer : DefWindowProcW(window, message, first, second);
    }

    static inline ControlTest* current_ = nullptr;
};
