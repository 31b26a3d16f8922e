#include "platform/system/files.h"

#include "platform/system/cancel.h"
#include "platform/system/file_bytes.h"
#include "platform/system/text.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace {

constexpr size_t buffer_size = 256 * 1024;

thread_local int write_error = 0;

bool FailWriting()
{
    if (!write_error)
        write_error = errno;
    return false;
}

bool WriteFully(int descriptor, const char* data, size_t size, uint64_t position)
{
    while (size > 0) {
        ssize_t written = pwrite(descriptor, data, size, static_cast<off_t>(position));
        if (written < 0 && errno == EINTR)
            continue;
        if (written <= 0)
            return false;
        data += written;
        size -= written;
        position += written;
    }
    return true;
}

bool ReadFully(int descriptor, char* data, size_t size, uint64_t position)
{
    while (size > 0) {
        ssize_t count = pread(descriptor, data, size, static_cast<off_t>(position));
        if (count < 0 && errno == EINTR)
            continue;
        if (count <= 0)
            return false;
        data += count;
        size -= count;
        position += count;
    }
    return true;
}

// The real file behind links, also when the last link names a file that does not exist yet.
std::string FollowLinks(std::string path)
{
    for (int links = 0; links < 40; links++) {
        char target[PATH_MAX];
        ssize_t length = readlink(path.c_str(), target, sizeof target);
        if (length <= 0 || length == static_cast<ssize_t>(sizeof target))
            break;
        std::string next(target, length);
        size_t slash = path.rfind('/');
        path = next[0] == '/' || slash == std::string::npos ? next : path.substr(0, slash + 1) + next;
    }
    return path;
}

// With its slash
std::string FolderOf(const std::string& path)
{
    size_t slash = path.rfind('/');
    return slash == std::string::npos ? "./" : path.substr(0, slash + 1);
}

// A file without a name leaves nothing behind when the program is killed. -1 where the file system has no such files.
int OpenUnnamedFile(const std::string& folder)
{
    static const bool can_be_named = access("/proc/self/fd", X_OK) == 0;
    return can_be_named ? open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0600) : -1;
}

// Empty when it fails.
std::string GiveHiddenName(int descriptor, const std::string& folder)
{
    static std::atomic<unsigned> last_number = 0;
    const std::string unnamed = "/proc/self/fd/" + std::to_string(descriptor);
    for (;;) {
        std::string name = folder + ".new-" + std::to_string(getpid()) + "-" + std::to_string(++last_number);
        if (linkat(AT_FDCWD, unnamed.c_str(), AT_FDCWD, name.c_str(), AT_SYMLINK_FOLLOW) == 0)
            return name;
        if (errno != EEXIST)
            return {};
    }
}

void FlushFolderOf(const std::string& path)
{
    int descriptor = open(FolderOf(path).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor < 0)
        return;
    fsync(descriptor);
    close(descriptor);
}

} // namespace

std::string NativePath(std::wstring_view path)
{
    return ToFileBytes(path);
}

bool IsRegularFile(std::wstring_view path)
{
    struct stat status = {};
    return stat(NativePath(path).c_str(), &status) == 0 && S_ISREG(status.st_mode);
}

std::optional<std::string> ReadWholeFile(std::wstring_view path, uint64_t limit)
{
    int descriptor = open(NativePath(path).c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0)
        return std::nullopt;
    struct stat status = {};
    bool good =
        fstat(descriptor, &status) == 0 && !S_ISDIR(status.st_mode) && static_cast<uint64_t>(status.st_size) <= limit;
    std::string data;
    if (good)
        data.resize(static_cast<size_t>(status.st_size) + 1); // one more tells the end from a growing file
    size_t length = 0;
    while (good) {
        ssize_t count = read(descriptor, data.data() + length, data.size() - length);
        if (count < 0 && errno == EINTR)
            continue;
        good = count >= 0 && length + count <= limit;
        if (count <= 0)
            break;
        length += count;
        if (length == data.size())
            data.resize(data.size() + std::max<size_t>(data.size() / 2, 64 * 1024));
    }
    close(descriptor);
    if (!good)
        return std::nullopt;
    data.resize(length);
    return data;
}

std::optional<std::string> ReadFilePart(std::wstring_view path, uint64_t offset, size_t size)
{
    int descriptor = open(NativePath(path).c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0)
        return std::nullopt;
    struct stat status = {};
    std::optional<std::string> data;
    if (fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode) && offset <= uint64_t(status.st_size) &&
        size <= uint64_t(status.st_size) - offset) {
        data.emplace(size, '\0');
        if (!ReadFully(descriptor, data->data(), size, offset))
            data.reset();
    }
    close(descriptor);
    return data;
}

FileReplacement::~FileReplacement()
{
    Discard();
}

bool FileReplacement::Open(std::wstring_view path)
{
    Discard();
    if (path.empty())
        return false;
    target_ = FollowLinks(NativePath(path));
    struct stat old = {};
    bool replaces = stat(target_.c_str(), &old) == 0;
    if (replaces && !S_ISREG(old.st_mode))
        return false;
    // Renaming asks for the folder's rights alone.
    if (replaces && faccessat(AT_FDCWD, target_.c_str(), W_OK, AT_EACCESS) != 0)
        return FailWriting();

    temporary_.clear();
    descriptor_ = OpenUnnamedFile(FolderOf(target_));
    if (descriptor_ < 0) {
        temporary_ = FolderOf(target_) + ".new-XXXXXX";
        descriptor_ = mkostemp(temporary_.data(), O_CLOEXEC);
    }
    if (descriptor_ < 0)
        return FailWriting();
    // So far the owner alone has access; a new file gets what the user's settings say. They can only be read by
    // changing them for all threads, so that happens once.
    static const mode_t mask = [] {
        const mode_t users = umask(0);
        umask(users);
        return users;
    }();
    fchmod(descriptor_, replaces ? old.st_mode & 07777 : 0666 & ~mask);
    failed_ = false;
    flushes_ = true;
    position_ = 0;
    return true;
}

void FileReplacement::KeepPrivate()
{
    if (descriptor_ >= 0 && fchmod(descriptor_, 0600) != 0)
        failed_ = true;
}

void FileReplacement::SkipFlush()
{
    flushes_ = false;
}

bool FileReplacement::Flush()
{
    constexpr uint64_t batch = 16 << 20;
    const uint64_t start = position_ - buffer_.size();
    if (IsCancelled())
        failed_ = true;
    else if (!buffer_.empty() && !WriteFully(descriptor_, buffer_.data(), buffer_.size(), start))
        failed_ = !FailWriting();
    buffer_.clear();
    if (flushes_ && start / batch != position_ / batch) // the disk begins early, or Commit waits for all of it
        sync_file_range(descriptor_, 0, 0, SYNC_FILE_RANGE_WRITE);
    return !failed_;
}

bool FileReplacement::Write(const void* data, size_t size)
{
    if (descriptor_ < 0 || failed_)
        return false;
    buffer_.append(static_cast<const char*>(data), size);
    position_ += size;
    return buffer_.size() < buffer_size || Flush();
}

bool FileReplacement::Seek(uint64_t position)
{
    if (descriptor_ < 0 || !Flush())
        return false;
    position_ = position;
    return true;
}

uint64_t FileReplacement::Size() const
{
    struct stat status = {};
    if (descriptor_ < 0 || fstat(descriptor_, &status) != 0)
        return 0;
    return std::max<uint64_t>(status.st_size, buffer_.empty() ? 0 : position_);
}

bool FileReplacement::Read(void* data, size_t size)
{
    if (descriptor_ < 0 || !Flush())
        return false;
    if (!ReadFully(descriptor_, static_cast<char*>(data), size, position_))
        return false;
    position_ += size;
    return true;
}

bool FileReplacement::Commit()
{
    if (descriptor_ < 0)
        return false;
    bool good = Flush() && (!flushes_ || fsync(descriptor_) == 0 || FailWriting()) && !IsCancelled();
    if (good && temporary_.empty()) { // a link can't replace a file
        temporary_ = GiveHiddenName(descriptor_, FolderOf(target_));
        good = !temporary_.empty() || FailWriting();
    }
    good = (close(descriptor_) == 0 || FailWriting()) && good;
    descriptor_ = -1;
    if (good && (rename(temporary_.c_str(), target_.c_str()) == 0 || FailWriting())) {
        if (flushes_)
            FlushFolderOf(target_);
        return true;
    }
    if (!temporary_.empty())
        unlink(temporary_.c_str());
    return false;
}

void FileReplacement::Discard()
{
    if (descriptor_ < 0)
        return;
    close(descriptor_);
    descriptor_ = -1;
    buffer_.clear();
    if (!temporary_.empty())
        unlink(temporary_.c_str());
}

bool ReplaceWholeFile(std::wstring_view path, std::string_view data)
{
    FileReplacement file(path);
    return file.Write(data) && file.Commit();
}

std::wstring TakeWriteError()
{
    const int error = std::exchange(write_error, 0);
    return error ? FromUtf8(std::strerror(error)) : L"";
}
