#include "platform/system/apart.h"

#include "platform/system/cancel.h"
#include "platform/system/fork_lock.h"
#include "platform/system/system.h"

#include <algorithm>
#include <atomic>
#include <csignal>
#include <new>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>

struct alignas(64) Apart::Shared {
    std::atomic<size_t> next = 0; // that nobody has taken yet
    std::atomic<uint32_t> signs_of_life = 0;
    std::atomic<bool> is_done[MostSteps] = {};
};

// In the new process. What is still open there is the display, devices, and the lock that tells that the program runs.
static void LetGoOfProgram()
{
    std::signal(SIGTERM, SIG_DFL);
    close_range(STDERR_FILENO + 1, ~0U, 0);
}

bool Apart::Start(size_t steps, size_t bytes, const std::function<void(size_t, std::byte*)>& work)
{
    Cancel();
    size_ = sizeof(Shared) + bytes;
    void* memory = mmap(nullptr, size_, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED)
        return false;
    shared_ = new (memory) Shared;
    seen_signs_ = 0;
    last_sign_ = Clock::now();
    process_ = ForkWithOpenLocks();
    if (process_ == 0) {
        LetGoOfProgram();
        signs_of_life = &shared_->signs_of_life;
        bool is_helper = false;
        for (size_t processes = std::min<size_t>(GetProcessorCount(), steps); processes > 1 && !is_helper; --processes)
            is_helper = fork() == 0;
        if (is_helper)
            prctl(PR_SET_PDEATHSIG, SIGKILL); // they end with the first one
        for (size_t step = shared_->next++; step < steps; step = shared_->next++) {
            work(step, Results());
            shared_->is_done[step] = true;
            ++shared_->signs_of_life;
        }
        while (!is_helper && wait(nullptr) > 0)
            ;
        _exit(EXIT_SUCCESS);
    }
    if (process_ < 0)
        Cancel();
    return shared_;
}

bool Apart::HasEnded()
{
    if (process_ > 0 && waitpid(process_, nullptr, WNOHANG) != 0)
        process_ = 0;
    const uint32_t signs = shared_->signs_of_life;
    const Clock::time_point now = Clock::now();
    if (std::exchange(seen_signs_, signs) != signs)
        last_sign_ = now;
    else if (now - last_sign_ > patience)
        End();
    return process_ == 0;
}

bool Apart::IsDone(size_t step) const
{
    return shared_->is_done[step];
}

std::byte* Apart::Results() const
{
    return reinterpret_cast<std::byte*>(shared_ + 1);
}

void Apart::End()
{
    if (process_ > 0) {
        kill(process_, SIGKILL);
        waitpid(process_, nullptr, 0);
    }
    process_ = 0;
}

void Apart::Cancel()
{
    End();
    if (shared_)
        munmap(shared_, size_);
    shared_ = nullptr;
}
