// What the user does may be worth more than the work that a modal window tells of.
#pragma once

#include <functional>

bool HasWaitingAct(); // a press, a key or the wheel that nothing has been told of yet

// While it lives, an act that isn't for the modal window calls `end`. It stays in the queue with all that follows, and
// is handled by the windows that are there afterwards.
class Interruption {
public:
    explicit Interruption(std::function<void()> end);
    ~Interruption();
    Interruption(const Interruption&) = delete;
    Interruption& operator=(const Interruption&) = delete;
};
