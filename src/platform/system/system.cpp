/*
 * Describes the machine from the files that Linux keeps in /proc, /sys and /etc and from system
 * calls, and runs other programs. FindValue picks single values out of those files by name; a
 * missing file or name gives an empty text, which callers turn into 0 or a fallback. RunProgram
 * passes input and output through files in memory and waits with a limit, while StartProgram
 * leaves the new program to itself.
 */
#include "platform/system/system.h"

#include "platform/system/files.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <glib.h>
#include <malloc.h>
#include <mntent.h>
#include <poll.h>
#include <pwd.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <sys/utsname.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

extern char** environ;

namespace {

// The value behind `name` and `separator` in a text of lines; the first of several.
std::string_view FindValue(std::string_view text, std::string_view name, char separator)
{
    // Only blanks may stand between name and separator, so a longer name that begins alike does
    // not match. PRETTY_NAME="Debian" gives Debian, without the quotes. The result points into
    // `text` and lives no longer than it.
    for (size_t start = 0; start < text.size();) {
        size_t end = std::min(text.find('\n', start), text.size());
        std::string_view line = text.substr(start, end - start);
        start = end + 1;
        if (!line.starts_with(name))
            continue;
        size_t value = line.find_first_not_of(" \t", name.size());
        if (value == line.npos || line[value] != separator)
            continue;
        line.remove_prefix(std::min(line.find_first_not_of(" \t\"'", value + 1), line.size()));
        return line.substr(0, line.find_last_not_of(" \t\"'") + 1);
    }
    return {};
}

std::string ReadSystemFile(const wchar_t* path)
{
    return ReadWholeFile(path, 1 << 20).value_or("");
}

} // namespace

SystemDescription DescribeSystem()
{
    SystemDescription system;
    std::string release = ReadSystemFile(L"/etc/os-release");
    system.name = FromUtf8(FindValue(release, "PRETTY_NAME", '='));
    std::string version(FindValue(release, "VERSION_ID", '='));
    // atoi stops at the point: "22.04" gives major 22 and minor 4, while "12" leaves minor at 0.
    system.major = std::atoi(version.c_str());
    if (size_t point = version.find('.'); point != version.npos)
        system.minor = std::atoi(version.c_str() + point + 1);

    utsname names = {};
    uname(&names);
    system.kernel = FromUtf8(std::string(names.sysname) + " " + names.release);
    system.architecture = FromUtf8(names.machine);
    if (system.name.empty())
        system.name = FromUtf8(names.sysname);
    return system;
}

int GetProcessorSpeed()
{
    std::string highest = ReadSystemFile(L"/sys/devices/system/cpu/cpu0/cpufreq/cpuinfo_max_freq"); // kHz
    if (!highest.empty())
        return std::atoi(highest.c_str()) / 1000;
    // Copied at once, because the text that the view points into is gone after this statement.
    std::string now(FindValue(ReadSystemFile(L"/proc/cpuinfo"), "cpu MHz", ':'));
    return std::atoi(now.c_str());
}

int GetProcessorCount()
{
    return std::max(1, static_cast<int>(std::thread::hardware_concurrency()));
}

void KeepFreedMemory()
{
    // Up to 64 MiB of free memory at the top of the heap stays with the program. Blocks below 8
    // MiB normally come from the heap, not from a mapping of their own that each free would give
    // back.
    mallopt(M_TRIM_THRESHOLD, 64 << 20);
    mallopt(M_MMAP_THRESHOLD, 8 << 20);
}

MemoryStatus GetMemoryStatus()
{
    std::string memory = ReadSystemFile(L"/proc/meminfo");
    auto bytes = [&memory](const char* name) {
        // The file counts in kB, and strtoull stops before the unit: "16384 kB" becomes 16777216.
        return std::strtoull(std::string(FindValue(memory, name, ':')).c_str(), nullptr, 10) * 1024;
    };
    return {bytes("MemTotal"), bytes("MemAvailable"), bytes("SwapTotal"), bytes("SwapFree")};
}

std::vector<Volume> ListVolumes()
{
    std::vector<Volume> volumes;
    const std::unique_ptr<FILE, int (*)(FILE*)> mounts(setmntent("/proc/mounts", "r"), endmntent);
    while (const mntent* mount = mounts ? getmntent(mounts.get()) : nullptr) {
        std::error_code error;
        // The root is listed whatever it lies on; in a container its device is often no /dev/
        // path.
        const bool is_disk = std::string_view(mount->mnt_fsname).starts_with("/dev/");
        if (!is_disk && std::string_view(mount->mnt_dir) != "/")
            continue;
        const std::filesystem::space_info space = std::filesystem::space(mount->mnt_dir, error);
        // A volume that does not tell its space stays in the list with zeros. The next getmntent
        // may overwrite these names, so they are converted now.
        volumes.push_back({FromUtf8(mount->mnt_dir), FromUtf8(mount->mnt_fsname), error ? 0 : space.available,
                           error ? 0 : space.capacity});
    }
    return volumes;
}

std::wstring GetUserNameW()
{
    passwd entry = {};
    passwd* found = nullptr;
    char room[4096];
    if (getpwuid_r(geteuid(), &entry, room, sizeof room, &found) != 0 || !found)
        return {};
    return FromUtf8(entry.pw_name);
}

ProgramResult RunProgram(const std::vector<std::wstring>& arguments, std::string_view input, uint32_t milliseconds,
                         bool (*gives_up)())
{
    constexpr int64_t PollInterval = 100;
    // Files in memory instead of pipes: neither side ever waits for the other.
    int in = memfd_create("input", MFD_CLOEXEC), out = memfd_create("output", MFD_CLOEXEC);
    bool ready = in >= 0 && out >= 0 && !arguments.empty();
    for (size_t done = 0; ready && done < input.size();) {
        ssize_t written = write(in, input.data() + done, input.size() - done);
        ready = written > 0;
        done += ready ? written : 0;
    }
    // The child shares the file position, which now stands behind the input; without going back it
    // would read nothing.
    ready = ready && lseek(in, 0, SEEK_SET) == 0;

    std::vector<std::string> texts;
    std::vector<char*> pointers;
    for (const std::wstring& argument : arguments)
        texts.push_back(NativePath(argument));
    // A loop of its own: while `texts` grows its strings may move, and pointers taken earlier
    // would go stale.
    for (std::string& text : texts)
        pointers.push_back(text.data());
    pointers.push_back(nullptr);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, in, STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&files, out, STDOUT_FILENO);
    pid_t process = 0;
    ProgramResult result;
    if (ready && posix_spawnp(&process, pointers[0], &files, nullptr, pointers.data(), environ) == 0) {
        pollfd ended = {static_cast<int>(syscall(SYS_pidfd_open, process, 0)), POLLIN, 0};
        int answer = 0;
        // Waits in slices of at most 100 ms, so that `gives_up` is asked before each. 250 ms makes
        // slices of 100, 100 and 50 and leaves `left` at -50, hence the signed type.
        for (int64_t left = milliseconds; answer == 0 && left > 0 && !(gives_up && gives_up()); left -= PollInterval) {
            do
                answer = poll(&ended, 1, static_cast<int>(std::min(left, PollInterval)));
            while (answer < 0 && errno == EINTR);
        }
        // waitpid below also collects a killed process, so no zombie remains. Its exit code stays
        // -1, but what it wrote until then is still returned.
        if (answer != 1)
            kill(process, SIGKILL);
        close(ended.fd);
        int status = 0;
        if (waitpid(process, &status, 0) == process && WIFEXITED(status))
            result.exit_code = WEXITSTATUS(status);
        off_t size = lseek(out, 0, SEEK_END);
        result.output.resize(size > 0 ? size : 0);
        ssize_t count = pread(out, result.output.data(), result.output.size(), 0);
        result.output.resize(count > 0 ? count : 0);
    }
    posix_spawn_file_actions_destroy(&files);
    close(in);
    close(out);
    return result;
}

bool StartProgram(const std::vector<std::wstring>& arguments, std::wstring_view folder)
{
    // Both have their full size from the start, so the pointers stay valid; the last one stays
    // null and ends the list.
    std::vector<std::string> texts(arguments.size());
    std::vector<char*> pointers(arguments.size() + 1);
    for (size_t i = 0; i < arguments.size(); i++)
        pointers[i] = (texts[i] = NativePath(arguments[i])).data();
    return !arguments.empty() && g_spawn_async(NativePath(folder).c_str(), pointers.data(), nullptr, G_SPAWN_DEFAULT,
                                               nullptr, nullptr, nullptr, nullptr);
}
