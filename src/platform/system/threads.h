// Threads, and events that they wait for. Locks are std::mutex.
//
// Work on other threads may call windows, which the window layer carries over to the user-interface thread. If that
// one just stood still while it waits for such work, both would wait for ever: its waits go through the window layer.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

constexpr uint32_t wait_forever = UINT32_MAX;

// Something that happens, and that any thread can wait for. Stays set until Reset.
class WaitEvent {
public:
    WaitEvent();
    void Set();
    void Reset();
    bool IsSet() const;
    // False when the time ran out first.
    bool Wait(uint32_t milliseconds = wait_forever) const;

private:
    struct State;
    std::shared_ptr<State> state_; // Set may still be busy when the one who waited throws the event away
};

class Thread {
public:
    Thread();
    ~Thread(); // waits for the end
    Thread(Thread&&) noexcept;
    Thread& operator=(Thread&&) noexcept; // waits for the end of the thread that was held before

    // False when the thread is still busy or the system has none to give; `work` does not run then.
    bool Start(std::function<void()> work);
    bool IsRunning() const;
    bool Wait(uint32_t milliseconds = wait_forever); // true when it has ended or never started
    void Detach();                                   // runs on by itself
    uint32_t GetId() const;                          // 0 when not started

private:
    struct State;
    std::shared_ptr<State> state_;
};

uint32_t GetCurrentThreadId();
bool AreThreadsRunning(); // other than those that the program began with

// How the user-interface thread waits. The window layer sets it on that thread; without it, waits are plain.
struct UserInterfaceWait {
    // Serves calls from other threads until `is_done` answers true (then true) or the time is up (then false).
    std::function<bool(const std::function<bool()>& is_done, uint32_t milliseconds)> wait;
    // Called on any thread when `is_done` may have changed its answer: makes a running `wait` look again.
    std::function<void()> wake;
};
void SetUserInterfaceThread(UserInterfaceWait wait);
void ClearUserInterfaceThread();
bool IsUserInterfaceThread();
