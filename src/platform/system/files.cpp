/*
 * Reads files and replaces them in one step, through calls that can be left behind when the disk
 * doesn't answer and the user cancels. Such calls hold their data by value or in shared pointers,
 * since they may outlive the caller. A FileReplacement gathers writes in a buffer, sends them to a
 * new file in the target's folder, and renames that file over the target in Commit. A failure
 * sticks in failed_, so later writes and Commit fail too, and its errno is kept in write_error for
 * TakeWriteError.
 */
#include "platform/system/files.h"

#include "platform/system/cancel.h"
#include "platform/system/file_bytes.h"
#include "platform/system/text.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <climits>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <tuple>
#include <unistd.h>
#include <utility>
#include <vector>

namespace {

constexpr size_t buffer_size = 256 * 1024;
constexpr char unfinished_prefix[] = ".orvelle-new-"; // of files that are being written

// Holds the first failure until TakeWriteError fetches it. Do carries it over from the helper
// thread, which has a variable of its own.
thread_local int write_error = 0;

bool FailWriting()
{
    // errno must still be that of the failed call, so nothing may come between the two.
    if (!write_error)
        write_error = errno;
    return false;
}

bool WriteFully(int descriptor, const char* data, size_t size, uint64_t position)
{
    while (size > 0) {
        ssize_t written = pwrite(descriptor, data, size, static_cast<off_t>(position));
        // A signal came before anything was written, so the same piece is tried again.
        if (written < 0 && errno == EINTR)
            continue;
        // Zero counts as a failure too, or the loop could go round for ever.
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
        // The end of the file before all bytes are there is a failure, not a short result.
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
    // The bound ends the search when links lead in a circle.
    for (int links = 0; links < 40; links++) {
        char target[PATH_MAX];
        ssize_t length = readlink(path.c_str(), target, sizeof target);
        // An error is the usual way out: the path is no link, or nothing is there. A full buffer
        // may hold a target that was cut off, so it isn't used.
        if (length <= 0 || length == static_cast<ssize_t>(sizeof target))
            break;
        std::string next(target, length);
        size_t slash = path.rfind('/');
        // A relative target counts from the link's own folder: when /a/b leads to c, the next path
        // is /a/c.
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
    // The name is given later through /proc, so without it an unnamed file could never take the
    // target's place.
    static const bool can_be_named = access("/proc/self/fd", X_OK) == 0;
    return can_be_named ? open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0600) : -1;
}

// Empty when it fails.
std::string GiveHiddenName(int descriptor, const std::string& folder)
{
    static std::atomic<unsigned> last_number = 0;
    const std::string unnamed = "/proc/self/fd/" + std::to_string(descriptor);
    for (;;) {
        std::string name = folder + unfinished_prefix + std::to_string(getpid()) + "-" + std::to_string(++last_number);
        // The entry in /proc is itself a link; AT_SYMLINK_FOLLOW makes the new name lead to the
        // open file instead of to that entry.
        if (linkat(AT_FDCWD, unnamed.c_str(), AT_FDCWD, name.c_str(), AT_SYMLINK_FOLLOW) == 0)
            return name;
        // A name that is taken only calls for the next number; any other error would come again.
        if (errno != EEXIST)
            return {};
    }
}

// Of programs that were ended while they wrote
void RemoveLeftOvers(const std::string& folder)
{
    // A younger file may belong to a program that is still writing it.
    constexpr time_t day = 24 * 60 * 60;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error)) {
        struct stat status = {};
        if (entry->path().filename().string().starts_with(unfinished_prefix) &&
            lstat(entry->path().c_str(), &status) == 0 && time(nullptr) - status.st_mtime > day)
            unlink(entry->path().c_str());
    }
}

// A renamed file is sure to keep its new name after a crash of the machine only when its folder is
// flushed as well.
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
    // Links are followed by GetFileStatus. No status, be it for a missing file or after a cancel,
    // gives false.
    const std::optional<struct stat> status = GetFileStatus(path);
    return status && S_ISREG(status->st_mode);
}

static std::optional<std::string> ReadWhole(const std::string& path, uint64_t limit)
{
    int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0)
        return std::nullopt;
    struct stat status = {};
    bool good =
        fstat(descriptor, &status) == 0 && !S_ISDIR(status.st_mode) && static_cast<uint64_t>(status.st_size) <= limit;
    std::string data;
    // With 10 bytes the buffer gets 11: the first read brings 10, and the second finds the end
    // with no need to grow.
    if (good)
        data.resize(static_cast<size_t>(status.st_size) + 1); // one more tells the end from a growing file
    size_t length = 0;
    while (good) {
        ssize_t count = read(descriptor, data.data() + length, data.size() - length);
        if (count < 0 && errno == EINTR)
            continue;
        // The limit is checked again for each piece, because the file may have grown since fstat
        // or may report a size of 0 in spite of its contents.
        good = count >= 0 && length + count <= limit;
        if (count <= 0)
            break;
        length += count;
        // There must be room left for the next read, as a read of 0 bytes would look like the end
        // of the file.
        if (length == data.size())
            data.resize(data.size() + std::max<size_t>(data.size() / 2, 64 * 1024));
    }
    close(descriptor);
    if (!good)
        return std::nullopt;
    data.resize(length);
    return data;
}

static std::optional<std::string> ReadPart(const std::string& path, uint64_t offset, size_t size)
{
    int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0)
        return std::nullopt;
    struct stat status = {};
    std::optional<std::string> data;
    // Comparing the offset first keeps the subtraction from wrapping, and a sum of offset and
    // size, which could overflow, isn't needed.
    if (fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode) && offset <= uint64_t(status.st_size) &&
        size <= uint64_t(status.st_size) - offset) {
        data.emplace(size, '\0');
        if (!ReadFully(descriptor, data->data(), size, offset))
            data.reset();
    }
    close(descriptor);
    return data;
}

// Nothing after Cancel
template<class Result>
static std::optional<Result> AskDisk(const std::function<std::optional<Result>()>& ask)
{
    // Shared, because a call that is left behind still writes its result here after this function
    // has returned.
    const auto result = std::make_shared<std::optional<Result>>();
    return CallOrLeave([=] { *result = ask(); }) ? std::move(*result) : std::nullopt;
}

std::optional<struct stat> GetFileStatus(std::wstring_view path)
{
    return AskDisk<struct stat>([name = NativePath(path)] {
        struct stat status = {};
        return stat(name.c_str(), &status) == 0 ? std::optional(status) : std::nullopt;
    });
}

std::optional<std::string> ReadWholeFile(std::wstring_view path, uint64_t limit)
{
    return AskDisk<std::string>([=, name = NativePath(path)] { return ReadWhole(name, limit); });
}

std::optional<std::string> ReadFilePart(std::wstring_view path, uint64_t offset, size_t size)
{
    return AskDisk<std::string>([=, name = NativePath(path)] { return ReadPart(name, offset, size); });
}

// ---- Replacing ----

struct FileReplacement::File {
    // The last owner may be a helper that was left behind; the file is then closed and removed
    // from there.
    ~File() { Close(); }

    bool Open(const std::string& path);
    void KeepRightsOf(const struct stat& old) const;
    bool Replace(bool flushes);
    void Close(); // an unfinished file goes

    int descriptor = -1;
    std::string target, temporary; // the latter is empty while the new file has no name
};

bool FileReplacement::File::Open(const std::string& path)
{
    // The new file must lie beside the real one: rename works only within one file system, and
    // renaming over the link would replace the link itself.
    target = FollowLinks(path);
    struct stat old = {};
    const bool replaces = stat(target.c_str(), &old) == 0;
    // A folder, pipe or device can't be replaced by a plain file in a sensible way, so it is
    // refused before anything is made.
    if (replaces && !S_ISREG(old.st_mode))
        return false;
    // Renaming asks for the folder's rights alone.
    if (replaces && faccessat(AT_FDCWD, target.c_str(), W_OK, AT_EACCESS) != 0)
        return FailWriting();

    descriptor = OpenUnnamedFile(FolderOf(target));
    if (descriptor < 0) {
        RemoveLeftOvers(FolderOf(target));
        // mkostemp puts the name it has chosen in place of the six X, so from here on temporary
        // names a real file that Close has to remove.
        temporary = FolderOf(target) + unfinished_prefix + "XXXXXX";
        descriptor = mkostemp(temporary.data(), O_CLOEXEC);
    }
    if (descriptor < 0) {
        // The name stands for no file of ours now, and Close would try to delete it.
        temporary.clear();
        return FailWriting();
    }
    // So far the owner alone has access; a new file gets what the user's settings say. They can only be read by
    // changing them for all threads, so that happens once.
    static const mode_t mask = [] {
        const mode_t users = umask(0);
        umask(users);
        return users;
    }();
    if (replaces)
        KeepRightsOf(old);
    else
        fchmod(descriptor, 0666 & ~mask);
    return true;
}

void FileReplacement::File::KeepRightsOf(const struct stat& old) const
{
    // Only a privileged process may give a file to another owner. When that fails, the group alone
    // is tried; -1 leaves the owner as it is.
    if (fchown(descriptor, old.st_uid, old.st_gid) != 0)
        std::ignore = fchown(descriptor, static_cast<uid_t>(-1), old.st_gid);
    struct stat now = {};
    const bool has_group = fstat(descriptor, &now) == 0 && now.st_gid == old.st_gid;
    // An old mode of 0664 becomes 0604 when the group couldn't be kept, since the rights would go
    // to a different group.
    const mode_t mode = old.st_mode & (has_group ? 07777 : 07707); // no rights for a group that had none
    // Lists of rights, and what file managers note
    std::vector<char> names(64 * 1024), value(64 * 1024);
    const ssize_t length = listxattr(target.c_str(), names.data(), names.size());
    // The names lie one after another, each ended by a zero. A length of -1, where the file system
    // has no attributes, skips the loop.
    for (ssize_t at = 0; at < length; at += static_cast<ssize_t>(std::strlen(&names[at])) + 1) {
        const ssize_t size = getxattr(target.c_str(), &names[at], value.data(), value.size());
        if (size >= 0)
            fsetxattr(descriptor, &names[at], value.data(), static_cast<size_t>(size), 0);
    }
    // Comes after fchown, which may clear the set-user-ID and set-group-ID bits.
    fchmod(descriptor, mode);
}

bool FileReplacement::File::Replace(bool flushes)
{
    if (temporary.empty()) // a link can't replace a file
        temporary = GiveHiddenName(descriptor, FolderOf(target));
    bool good = !temporary.empty() || FailWriting();
    // Closing may report a write error that came late, so it counts as well. It happens even when
    // no name was found, and the -1 keeps Close from closing the number a second time.
    good = (close(std::exchange(descriptor, -1)) == 0 || FailWriting()) && good;
    // rename swaps the files in one step, so others see either the old file or the whole new one.
    // When it fails, temporary keeps its name for Close to remove.
    if (!good || (rename(temporary.c_str(), target.c_str()) != 0 && !FailWriting()))
        return false;
    // The file has its final name now, and nothing is left for Close to delete.
    temporary.clear();
    if (flushes)
        FlushFolderOf(target);
    return true;
}

void FileReplacement::File::Close()
{
    if (descriptor >= 0)
        close(std::exchange(descriptor, -1));
    if (!temporary.empty())
        unlink(std::exchange(temporary, {}).c_str());
}

FileReplacement::~FileReplacement()
{
    Discard();
}

// False when it fails, and when the user has cancelled and the disk doesn't answer: it is left alone with the file
// then.
bool FileReplacement::Do(const std::function<bool(File&)>& step)
{
    struct Outcome {
        bool good = false;
        int error = 0;
    };
    const auto outcome = std::make_shared<Outcome>();
    const bool has_answered = CallOrLeave([file = file_, step, outcome] {
        // Put aside because CallOrLeave may run the step on this very thread, where an earlier
        // error must survive.
        const int earlier = std::exchange(write_error, 0);
        outcome->good = step(*file);
        outcome->error = std::exchange(write_error, earlier);
    });
    if (!has_answered) {
        // The helper still shares the file and may be using it, so this object only lets go of it
        // and counts as closed from now on.
        file_ = nullptr;
        return false;
    }
    // An earlier error of this thread goes before that of the step.
    if (!write_error)
        write_error = outcome->error;
    return outcome->good;
}

bool FileReplacement::Open(std::wstring_view path)
{
    // An unfinished replacement is given up before the object is used for another file.
    Discard();
    failed_ = false;
    flushes_ = true;
    position_ = size_ = 0;
    if (path.empty())
        return false;
    file_ = std::make_shared<File>();
    if (!Do([path = NativePath(path)](File& file) { return file.Open(path); }))
        file_ = nullptr;
    return IsOpen();
}

void FileReplacement::KeepPrivate()
{
    // Has to follow Open, which gives the new file the old one's mode. If it fails, Commit must
    // fail too, or the contents would appear with wider rights.
    if (IsOpen() && !Do([](const File& file) { return fchmod(file.descriptor, 0600) == 0; }))
        failed_ = true;
}

void FileReplacement::SkipFlush()
{
    flushes_ = false;
}

bool FileReplacement::Flush()
{
    constexpr uint64_t batch = 16 << 20;
    // The buffer holds the last bytes before position_, so this is where its first byte belongs.
    const uint64_t start = position_ - buffer_.size();
    // True when the data crosses into another 16 MiB batch: from 15 to 17 MiB gives 0 and 1, from
    // 1 to 2 MiB gives 0 twice.
    const bool is_due =
        flushes_ && start / batch != position_ / batch; // the disk begins early, or Commit waits for all
    // Moved out of the object, which may be gone or filled anew while a helper that was left
    // behind still writes.
    const auto data = std::make_shared<const std::string>(std::exchange(buffer_, {}));
    const auto write = [=](const File& file) {
        if (!WriteFully(file.descriptor, data->data(), data->size(), start))
            return FailWriting();
        if (is_due)
            sync_file_range(file.descriptor, 0, 0, SYNC_FILE_RANGE_WRITE);
        return true;
    };
    // After a failure or a cancel nothing more is written. An empty buffer needs no call to the
    // disk.
    failed_ = failed_ || IsCancelled() || (!data->empty() && !Do(write));
    return !failed_;
}

bool FileReplacement::Write(const void* data, size_t size)
{
    if (!IsOpen() || failed_)
        return false;
    for (std::string_view rest(static_cast<const char*>(data), size); !rest.empty();) {
        // Pieces of at most 1 MiB keep the buffer below 1.25 MiB, and the cancel question is asked
        // between them however large the data is.
        const std::string_view piece = rest.substr(0, 4 * buffer_size);
        buffer_ += piece;
        position_ += piece.size();
        size_ = std::max(size_, position_);
        rest.remove_prefix(piece.size());
        if (buffer_.size() >= buffer_size && !Flush())
            return false;
    }
    return true;
}

bool FileReplacement::Seek(uint64_t position)
{
    // Waiting bytes belong just before the old position, so they must be written before it
    // changes. Size stays as it was.
    if (!IsOpen() || !Flush())
        return false;
    position_ = position;
    return true;
}

bool FileReplacement::Read(void* data, size_t size)
{
    if (!IsOpen() || !Flush())
        return false;
    // The disk call fills a string of its own, because the caller's memory may be gone when the
    // call is left behind.
    const auto read = std::make_shared<std::string>(size, '\0');
    if (!Do([=, this_position = position_](const File& file) {
            return ReadFully(file.descriptor, read->data(), read->size(), this_position);
        }))
        return false;
    std::memcpy(data, read->data(), size);
    position_ += size;
    return true;
}

bool FileReplacement::Commit()
{
    if (!IsOpen())
        return false;
    // The order matters: the contents are on the disk before the name changes, so a crash can't
    // leave the target half written. Flush also reports earlier failures, and a cancel counts up
    // to the last moment before the rename.
    const bool good =
        Flush() && (!flushes_ || Do([](const File& file) { return fsync(file.descriptor) == 0 || FailWriting(); })) &&
        !IsCancelled() && Do([flushes = flushes_](File& file) { return file.Replace(flushes); });
    // After success there is nothing left to close or delete; after a failure this removes the new
    // file.
    Discard();
    return good;
}

void FileReplacement::Discard()
{
    buffer_.clear();
    if (!IsOpen())
        return;
    Do([](File& file) {
        file.Close();
        return true;
    });
    file_ = nullptr;
}

bool ReplaceWholeFile(std::wstring_view path, std::string_view data)
{
    FileReplacement file(path);
    // A failed Open shows here, as Write returns false without an open file even when the data is
    // empty.
    return file.Write(data) && file.Commit();
}

std::wstring TakeWriteError()
{
    const int error = std::exchange(write_error, 0);
    return error ? FromUtf8(std::strerror(error)) : L"";
}
