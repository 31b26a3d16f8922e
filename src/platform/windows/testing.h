// Plays the user of windows that have no display: OpenPlatform(true) first, ClosePlatform() last. Everything goes
// through the same queue and loop as real input, and each call returns when all that it set off is done.
#pragma once

#include "platform/drawing/drawing.h"
#include "platform/windows/touch.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// Opens and closes the platform round a test.
struct HeadlessPlatform {
    HeadlessPlatform() { OpenPlatform(true); }
    ~HeadlessPlatform(); // forgets answers that nobody has asked for
    HeadlessPlatform(const HeadlessPlatform&) = delete;
    HeadlessPlatform& operator=(const HeadlessPlatform&) = delete;
};

// While it lives, messages are handled as by a loop with this handler, though none runs.
class PretendedLoop {
public:
    explicit PretendedLoop(std::function<void(MSG&)> handle);
    ~PretendedLoop();
    PretendedLoop(const PretendedLoop&) = delete;
    PretendedLoop& operator=(const PretendedLoop&) = delete;

private:
    const std::unique_ptr<struct MessageLoop> loop_;
};

// ---- Mouse, in client coordinates of `window` ----

void MoveMouse(HWND window, int x, int y, UINT modifiers = 0);
void PressMouse(HWND window, int x, int y, UINT button = MK_LBUTTON, UINT modifiers = 0); // MOD_ bits
void ReleaseMouse(HWND window, int x, int y, UINT button = MK_LBUTTON, UINT modifiers = 0);
void Click(HWND window, int x, int y, UINT button = MK_LBUTTON, UINT modifiers = 0);
void Click(HWND window); // in its middle
void DoubleClick(HWND window, int x, int y);
void Drag(HWND window, POINT from, POINT to, UINT modifiers = 0);           // with a few steps between
void TurnWheel(HWND window, int x, int y, int notches, UINT modifiers = 0); // above 0: away from the user
void ClickItem(HWND dialog, int id);

// ---- Fingers, likewise ----

void TouchScreen(HWND window, TouchPhase phase, uintptr_t finger, int x, int y);
void Tap(HWND window, int x, int y);
void PinchTouchpad(HWND window, TouchPhase phase, const Pinch& pinch);

void DropFiles(HWND window, int x, int y, const std::vector<std::wstring>& paths);

// ---- Keys, to the window that has the focus ----

void Type(std::wstring_view text);
void Press(UINT key, UINT modifiers = 0);
void HoldKey(UINT key, UINT modifiers = 0); // without its character
void ReleaseKey(UINT key, UINT modifiers = 0);
void Compose(std::wstring_view unfinished, int caret); // as an input method does, before it gives the text by Type

// ---- Commands and answers ----

void Choose(HWND window, int command); // as from its menu
// Pressed in the next message box, which then doesn't appear.
void NextMessageBox(int answer);
// Chosen in the next file dialog; empty: cancelled. A name to save under also chooses the type of its extension.
void NextFile(std::wstring_view path);
void NextFiles(std::vector<std::wstring> paths);
// Runs when the program next waits for input: the way into a modal dialog, whose call returns only after its end.
// Several run one after the other, each when the one before has had its effect.
void WhenIdle(std::function<void()> action);
void WheneverIdle(std::function<void()> action); // each time from now on; an empty one ends that

// ---- Other programs ----

// Copied there: "text/plain;charset=utf-8", "image/png" or a private format, in the order in which it prefers them.
void CopyElsewhere(const std::vector<std::pair<std::string, std::string>>& types_and_data);
// Addresses that ShellExecuteW and ShowInFileManager have handed over since the last call.
std::vector<std::string> TakeOpenedAddresses();

// ---- Time ----

void RunMessages();              // until nothing is left to do but wait, or the loop that waits is over
void Advance(UINT milliseconds); // with all timers that are due meanwhile

// ---- What there is to see ----

cairo_surface_t* Picture(HWND window);                 // of the top-level window, all drawn; stays the window's
COLORREF PixelAt(HWND window, int x, int y);           // client coordinates
bool SavePicture(HWND window, std::wstring_view path); // PNG

// ---- The screen ----

// Before windows are made. `scale` 2: twice as fine.
void SetScreen(SIZE size, double scale = 1);
