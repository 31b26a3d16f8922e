#include "platform/system/forked_task.h"

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

bool ForkedTask::Start(const std::function<bool()>& write)
{
    constexpr unsigned longest_seconds = 120; // a lock that another thread held stays locked in the copy
    Cancel();
    process_ = fork();
    if (process_ == 0) {
        std::signal(SIGTERM, SIG_DFL);
        std::signal(SIGALRM, SIG_DFL);
        alarm(longest_seconds);
        close_range(STDERR_FILENO + 1, ~0U, 0); // the display, devices, and the lock that tells that the program runs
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
    if (process_ > 0) {
        kill(process_, SIGKILL);
        waitpid(process_, nullptr, 0);
    }
    process_ = 0;
}
