/*
 * Keeps slow disks from holding up the program: work files are replaced without waiting for a
 * flush, and AwaitFile reads a file ahead on a helper thread that can be left behind.
 */
#include "platform/system/disk_call.h"

#include "platform/system/cancel.h"
#include "platform/system/files.h"

#include <atomic>
#include <fcntl.h>
#include <memory>
#include <unistd.h>
#include <vector>

bool StartFlush(std::wstring_view path)
{
    const int descriptor = open(NativePath(path).c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0)
        return false;
    sync_file_range(descriptor, 0, 0, SYNC_FILE_RANGE_WRITE);
    close(descriptor);
    return true;
}

bool ReplaceWorkFile(std::wstring_view path, const std::function<bool(FileReplacement&)>& write)
{
    FileReplacement file(path);
    file.SkipFlush();
    return write(file) && file.Commit() && StartFlush(path);
}

bool ReplaceWorkFile(std::wstring_view path, std::string_view data)
{
    return ReplaceWorkFile(path, [=](FileReplacement& file) { return file.Write(data); });
}

bool AwaitFile(std::wstring_view path)
{
    if (!GetCancelQuestion())
        return true;
    // Shared with the helper, which may outlive this call; false makes it stop after its current
    // block.
    const auto is_awaited = std::make_shared<std::atomic<bool>>(true);
    const bool has_answered = CallOrLeave([name = NativePath(path), is_awaited] {
        // O_NONBLOCK keeps open from waiting for a writer when the path is a pipe.
        const int descriptor = open(name.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
        if (descriptor < 0)
            return;
        std::vector<char> block(1 << 20);
        // The bytes are dropped; what counts is that the system has had to fetch them from the
        // disk.
        while (*is_awaited && read(descriptor, block.data(), block.size()) > 0)
            ;
        close(descriptor);
    });
    *is_awaited = has_answered;
    return has_answered;
}
