#include "platform/system/forked_task.h"

#include "platform/system/cancel.h"
#include "platform/system/fork_lock.h"
#include "platform/system/system.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <ctime>
#include <fcntl.h>
#include <new>
#include <poll.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>

namespace {

// In the new process. What is still open there is the display, devices, and the lock that tells that the program runs.
void LetGoOfProgram(int first_descriptor)
{
    std::signal(SIGTERM, SIG_DFL);
    std::signal(SIGALRM, SIG_DFL);
    close_range(static_cast<unsigned>(first_descriptor), ~0U, 0);
}

// A lock of a library that another thread of the program held stays locked in the copy. Whoever waits for a slow disk
// does nothing either, but gets the alarm late.
void EndWhenStuck()
{
    using Clock = std::chrono::steady_clock;
    static constexpr std::clock_t idle = CLOCKS_PER_SEC / 100; // to look at the clock takes some time too
    static constexpr std::chrono::milliseconds late(1200);
    static Clock::time_point start;
    static std::clock_t used = 0;
    std::signal(SIGALRM, [](int) {
        const bool is_late = Clock::now() - std::exchange(start, Clock::now()) > late;
        if (const std::clock_t now = std::clock(); now - std::exchange(used, now) <= idle && !is_late)
            _exit(EXIT_FAILURE);
        alarm(1);
    });
    start = Clock::now();
    alarm(1);
}

void End(pid_t process)
{
    kill(process, SIGKILL);
    waitpid(process, nullptr, 0);
}

} // namespace

bool ForkedTask::Start(const std::function<bool()>& write)
{
    Cancel();
    process_ = ForkWithOpenLocks();
    if (process_ == 0) {
        LetGoOfProgram(STDERR_FILENO + 1);
        EndWhenStuck();
        _exit(write() ? EXIT_SUCCESS : EXIT_FAILURE);
    }
    return process_ > 0;
}

std::optional<bool> ForkedTask::TakeResult()
{
    int status = 0;
    if (process_ <= 0 || waitpid(process_, &status, WNOHANG) == 0)
        return std::nullopt;
    process_ = 0;
    return WIFEXITED(status) && WEXITSTATUS(status) == EXIT_SUCCESS;
}

void ForkedTask::Cancel()
{
    if (process_ > 0)
        End(process_);
    process_ = 0;
}

// ---- Steps ----

struct alignas(64) ForkedSteps::Shared {
    std::atomic<size_t> next = 0; // that nobody has taken yet
    std::atomic<bool> is_done[MostSteps] = {};
};

bool ForkedSteps::Start(size_t count, size_t bytes, const std::function<void(size_t, std::byte*)>& work)
{
    Cancel();
    size_ = sizeof(Shared) + bytes;
    void* memory = mmap(nullptr, size_, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED)
        return false;
    shared_ = new (memory) Shared;
    const auto take_steps = [&] {
        EndWhenStuck();
        for (size_t step = shared_->next++; step < count; step = shared_->next++) {
            work(step, Results());
            shared_->is_done[step] = true;
        }
        alarm(0);
    };
    const bool has_started = task_.Start([&] {
        for (size_t processes = std::min<size_t>(GetProcessorCount(), count); processes > 1; --processes) {
            if (fork() != 0)
                continue;
            prctl(PR_SET_PDEATHSIG, SIGKILL); // they end with the first one
            take_steps();
            _exit(EXIT_SUCCESS);
        }
        take_steps();
        while (wait(nullptr) > 0)
            ;
        return true;
    });
    if (!has_started)
        Cancel();
    return has_started;
}

bool ForkedSteps::HasEnded()
{
    return task_.TakeResult() || !task_.IsRunning();
}

bool ForkedSteps::IsDone(size_t step) const
{
    return shared_->is_done[step];
}

std::byte* ForkedSteps::Results() const
{
    return reinterpret_cast<std::byte*>(shared_ + 1);
}

void ForkedSteps::Cancel()
{
    task_.Cancel();
    if (shared_)
        munmap(shared_, size_);
    shared_ = nullptr;
}

// ---- One result ----

std::optional<std::string> ComputeApart(const std::function<std::string()>& compute)
{
    constexpr int look_again = 50; // milliseconds
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0)
        return std::nullopt;
    const pid_t process = ForkWithOpenLocks();
    if (process == 0) {
        constexpr int output = STDERR_FILENO + 1;
        prctl(PR_SET_PDEATHSIG, SIGKILL); // nobody would read what it finds
        dup2(ends[1], output);
        LetGoOfProgram(output + 1);
        const std::string result = compute();
        for (size_t written = 0; written < result.size();) {
            const ssize_t count = write(output, result.data() + written, result.size() - written);
            if (count < 0)
                _exit(EXIT_FAILURE);
            written += count;
        }
        _exit(EXIT_SUCCESS);
    }
    close(ends[1]);
    std::string result;
    bool is_open = process > 0;
    while (is_open && !IsCancelled()) {
        pollfd end = {.fd = ends[0], .events = POLLIN, .revents = 0};
        if (poll(&end, 1, look_again) <= 0)
            continue;
        char bytes[65536];
        const ssize_t count = read(ends[0], bytes, sizeof bytes);
        if (count > 0)
            result.append(bytes, count);
        is_open = count > 0 || (count < 0 && errno == EINTR);
    }
    close(ends[0]);
    if (process <= 0)
        return std::nullopt;
    if (is_open) {
        End(process);
        return std::nullopt;
    }
    int status = 0;
    waitpid(process, &status, 0);
    return WIFEXITED(status) && WEXITSTATUS(status) == EXIT_SUCCESS ? std::optional(std::move(result)) : std::nullopt;
}
