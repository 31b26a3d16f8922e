// When a press, a key or a turn of the wheel counts: it is for what the user saw, and news take 0.7 s to be seen.
//
//                                        it is drawn        0.7 s later
//     a dialog came by itself    lost ------+------ lost -------+------ counts    who types on hasn't looked up yet
//     a dialog has gone          lost* -----+------ lost* ------+------ counts    * Enter, and half a double click
//     a window tells of work     kept ------+------ kept -------+------ counts    kept: for what is there after it
//
// A dialog that the user has opened takes everything at once, and a window that tells of work takes Esc.
#pragma once

#include <cstdint>
#include <functional>

// From the dialog that is being set up, as from each that comes by itself
constexpr uint32_t time_to_see = 700;
void HoldInputBack(uint32_t milliseconds);

bool HasWaitingAct(); // a press, a key or the wheel that nothing has been told of yet

// While it lives, the modal window tells of work. With `end`, the user is worth more than that: an act that isn't for
// the window calls it, and stays in the queue with all that follows.
class Interruption {
public:
    explicit Interruption(std::function<void()> end);
    ~Interruption();
    Interruption(const Interruption&) = delete;
    Interruption& operator=(const Interruption&) = delete;
};
