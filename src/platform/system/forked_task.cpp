/*
 * Runs a computation in a forked copy of the program, so that it can be stopped by killing that
 * copy. The child writes the returned bytes into a pipe and exits, while the parent gathers them
 * and asks at least every 50 milliseconds or so whether the user has cancelled. What was gathered
 * counts only when the child has exited with success.
 */
#include "platform/system/forked_task.h"

#include "platform/system/cancel.h"
#include "platform/system/fork_lock.h"

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <poll.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>

namespace {

// In the new process. What is still open there is the display, devices, and the lock that tells that the program runs.
void LetGoOfProgram(int first_descriptor)
{
    std::signal(SIGTERM, SIG_DFL);
    close_range(static_cast<unsigned>(first_descriptor), ~0U, 0);
}

void End(pid_t process)
{
    kill(process, SIGKILL);
    // A killed child stays as a zombie until it is waited for.
    waitpid(process, nullptr, 0);
}

} // namespace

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
        // _exit leaves out exit handlers and the flushing of stdio buffers, which are copies of
        // the program's own.
        _exit(EXIT_SUCCESS);
    }
    // As long as the parent kept a writing end, read could not return 0 when the child is done.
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
    // The loop was left by the cancel question, with the child maybe still computing.
    if (is_open) {
        End(process);
        return std::nullopt;
    }
    int status = 0;
    waitpid(process, &status, 0);
    return WIFEXITED(status) && WEXITSTATUS(status) == EXIT_SUCCESS ? std::optional(std::move(result)) : std::nullopt;
}
