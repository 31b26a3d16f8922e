// What the user does before they have seen a modal window, and beside one that tells of work.
#pragma once

#include <cstdint>
#include <functional>

// From the dialog that is being set up, as from each that the user hasn't just opened: nothing counts before it was
// there to be seen for so many milliseconds.
constexpr uint32_t time_to_see = 700;
void HoldInputBack(uint32_t milliseconds);

bool HasWaitingAct(); // a press, a key or the wheel that nothing has been told of yet

// While it lives, what was done before the user could see it, as by a press that ends only now, waits for the windows
// that are there afterwards. With `end`, the user is worth more than the work: an act that isn't for the modal window
// calls it, and stays in the queue with all that follows.
class Interruption {
public:
    explicit Interruption(std::function<void()> end);
    ~Interruption();
    Interruption(const Interruption&) = delete;
    Interruption& operator=(const Interruption&) = delete;
};
