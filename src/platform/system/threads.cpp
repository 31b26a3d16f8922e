/*
 * Runs work on threads and lets others wait for its end or for any event. A Thread sets its
 * `ended` event as its last step, and Wait waits for that before it joins, since a join knows no
 * time limit and would not serve calls to the interface. On the user-interface thread waits go
 * through the function set for it, elsewhere through a condition variable, so Set has to wake
 * both.
 */
#include "platform/system/threads.h"

#include "platform/system/clock.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <system_error>
#include <thread>

namespace {

std::mutex interface_mutex;
std::shared_ptr<const UserInterfaceWait> interface_wait;
std::atomic<int> interface_waits = 0; // waits that go through it just now
thread_local bool is_interface_thread = false;

std::shared_ptr<const UserInterfaceWait> InterfaceWait()
{
    // Callers get a shared copy, so they use it without the lock, and it outlives a
    // ClearUserInterfaceThread in between.
    std::lock_guard lock(interface_mutex);
    return interface_wait;
}

std::atomic<int> running_threads = 0;
std::atomic<uint32_t> last_thread_id = 0;
thread_local uint32_t thread_id = 0;

} // namespace

struct WaitEvent::State {
    std::mutex mutex;
    std::condition_variable changed;
    bool is_set = false;

    bool IsSet()
    {
        std::lock_guard lock(mutex);
        return is_set;
    }
};

WaitEvent::WaitEvent() : state_(std::make_shared<State>()) {}

void WaitEvent::Set()
{
    std::shared_ptr<State> state = state_;
    {
        std::lock_guard lock(state->mutex);
        state->is_set = true;
    }
    state->changed.notify_all();
    // The flag is set before the count is read, and Wait raises the count before it looks at the
    // flag. A wait that missed the flag is therefore counted and gets its wake.
    if (interface_waits == 0)
        return;
    if (auto waiter = InterfaceWait())
        waiter->wake();
}

void WaitEvent::Reset()
{
    std::lock_guard lock(state_->mutex);
    state_->is_set = false;
}

bool WaitEvent::IsSet() const
{
    return state_->IsSet();
}

bool WaitEvent::Wait(uint32_t milliseconds) const
{
    std::shared_ptr<State> state = state_;
    if (auto waiter = is_interface_thread ? InterfaceWait() : nullptr) {
        interface_waits++;
        bool done = waiter->wait([&state] { return state->IsSet(); }, milliseconds);
        interface_waits--;
        return done;
    }
    std::unique_lock lock(state->mutex);
    auto is_set = [&state] { return state->is_set; };
    if (milliseconds == wait_forever) {
        state->changed.wait(lock, is_set);
        return true;
    }
    // Real time, also with a stopped clock: other threads need it for their work.
    if (state->changed.wait_for(lock, std::chrono::milliseconds(milliseconds), is_set))
        return true;
    AdvanceClock(milliseconds);
    return false;
}

struct Thread::State {
    std::thread thread;
    uint32_t id = 0;
    WaitEvent ended;
};

Thread::Thread() = default;
Thread::Thread(Thread&&) noexcept = default;

Thread::~Thread()
{
    Wait();
}

Thread& Thread::operator=(Thread&& other) noexcept
{
    if (this == &other)
        return *this;
    // Dropping a state whose std::thread is still joinable would end the program.
    Wait();
    state_ = std::move(other.state_);
    return *this;
}

bool Thread::Start(std::function<void()> work)
{
    // Also joins an earlier thread that has ended, so its state can be replaced.
    if (!Wait(0))
        return false;
    auto state = std::make_shared<State>();
    state->id = ++last_thread_id;
    ++running_threads;
    try {
        // Holds a copy of the event, which shares its state, and not the Thread's State: after
        // Detach that may go while the work runs on.
        state->thread = std::thread([work = std::move(work), id = state->id, ended = state->ended]() mutable {
            thread_id = id;
            work();
            work = nullptr; // what it holds goes before anybody is told
            // Counted down before the event is set, so whoever waited for the last thread finds
            // AreThreadsRunning false.
            --running_threads;
            ended.Set();
        });
    } catch (const std::system_error&) {
        --running_threads;
        return false;
    }
    state_ = std::move(state);
    return true;
}

bool Thread::IsRunning() const
{
    return state_ && !state_->ended.IsSet();
}

bool Thread::Wait(uint32_t milliseconds)
{
    if (!state_)
        return true;
    if (!state_->ended.IsSet() && !state_->ended.Wait(milliseconds))
        return false;
    if (state_->thread.joinable())
        state_->thread.join();
    return true;
}

void Thread::Detach()
{
    if (state_ && state_->thread.joinable())
        state_->thread.detach();
    // From here on GetId gives 0 and Wait returns at once, but AreThreadsRunning still counts the
    // thread.
    state_.reset();
}

uint32_t Thread::GetId() const
{
    return state_ ? state_->id : 0;
}

bool AreThreadsRunning()
{
    return running_threads > 0;
}

uint32_t GetCurrentThreadId()
{
    // Threads not started by Thread get their number at the first question, from the same counter.
    if (thread_id == 0)
        thread_id = ++last_thread_id;
    return thread_id;
}

void SetUserInterfaceThread(UserInterfaceWait wait)
{
    std::lock_guard lock(interface_mutex);
    interface_wait = std::make_shared<const UserInterfaceWait>(std::move(wait));
    is_interface_thread = true;
}

void ClearUserInterfaceThread()
{
    std::lock_guard lock(interface_mutex);
    interface_wait = nullptr;
    is_interface_thread = false;
}

bool IsUserInterfaceThread()
{
    return is_interface_thread;
}
