#include "foundation/log_file.h"

#include "platform/system/clock.h"
#include "platform/system/files.h"

#include <fcntl.h>
#include <unistd.h>
#include <utility>

void CVX_LogFile::Append(std::string text) const
{
    if (file.IsEmpty())
        return;
    int descriptor = open(NativePath(file.GetPath()).c_str(), O_WRONLY | O_APPEND | O_CLOEXEC);
    if (descriptor < 0)
        return;
    for (size_t end = text.find('\n'); end != text.npos; end = text.find('\n', end + 2))
        text.insert(end, 1, '\r');
    // In one piece, so that lines of other threads and programs stay whole. A log that can't be written is no reason
    // to trouble anybody.
    [[maybe_unused]] ssize_t written = write(descriptor, text.data(), text.size());
    close(descriptor);
}

void CVX_LogFile::WriteLine(const std::string& line)
{
    std::lock_guard lock(mutex_);
    PrepareFile();
    if (!file.Exists())
        return;
    Append(pending_ + line + "\n");
    pending_.clear();
}

void CVX_LogFile::WriteDeferredLine(const std::string& line)
{
    std::lock_guard lock(mutex_);
    if (deferred)
        pending_ += line + "\n";
    else
        Append(line + "\n");
}

void CVX_LogFile::WriteElapsed(bool restart)
{
    uint32_t now = GetTickCount();
    Write("%f sec\n", static_cast<float>(now - tickStart) / 1000);
    if (restart)
        tickStart = now;
}

void CVX_LogFile::RequestPreserve()
{
    std::lock_guard lock(mutex_);
    preserve_requested_ = !preserved_;
}

void CVX_LogFile::PrepareFile()
{
    bool create = std::exchange(deferred, false);
    if (std::exchange(preserve_requested_, false) && !file.IsEmpty()) {
        preserved_ = true;
        LocalTime now = GetLocalTime();
        std::wstring name =
            file.GetFileName(path_no_extension) +
            Format(L"_%d-%d-%d-%d-%d-%d.", now.year, now.month, now.day, now.hour, now.minute, now.second) +
            file.GetExtension();
        create = !file.Exists();
        if (create)
            file.SetFileName(name);
        else
            file.Rename(name); // else the log goes on where it is, behind what is to be preserved
    }
    if (create)
        file.CreateEmptyFile(true);
}

bool StartLog(const CVX_FilePath& path)
{
    std::lock_guard lock(process_log.mutex_);
    process_log.file = path;
    process_log.deferred = false;
    process_log.preserve_requested_ = false;
    return path.CreateEmptyFile(true);
}
