// Files as bytes. Paths use "/"; names are case-sensitive.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <sys/stat.h>

// A path as the system's own calls take it.
std::string NativePath(std::wstring_view path);

std::optional<struct stat> GetFileStatus(std::wstring_view path); // of what a link leads to
bool IsRegularFile(std::wstring_view path); // or a link to one; reading a pipe or a device may never end

// The whole file; nothing when it can't be read to its end or is longer than `limit`.
std::optional<std::string> ReadWholeFile(std::wstring_view path, uint64_t limit = UINT64_MAX);
// A part of the file; nothing unless all of it is there.
std::optional<std::string> ReadFilePart(std::wstring_view path, uint64_t offset, size_t size);

// Writes a file that replaces another one only when it is complete: into a new file beside it, which takes the old
// one's place, owner and rights in Commit. Links are followed to the real file. Until then, and after any failure or
// cancel (see platform/system/cancel.h), the old file stays as it was.
class FileReplacement {
public:
    FileReplacement() = default;
    explicit FileReplacement(std::wstring_view path) { Open(path); }
    ~FileReplacement();
    FileReplacement(const FileReplacement&) = delete;
    FileReplacement& operator=(const FileReplacement&) = delete;

    bool Open(std::wstring_view path); // false when the folder takes no new file, or the old one is write-protected
    bool IsOpen() const { return file_ != nullptr; }
    void KeepPrivate(); // the new file is for this user's eyes only, whatever the old one's mode was
    void SkipFlush();   // much quicker; for files that can be made again when the machine crashes

    // False from the first failure on, which Commit reports again.
    bool Write(const void* data, size_t size);
    bool Write(std::string_view data) { return Write(data.data(), data.size()); }

    // For libraries that write headers last. Positions count from the start of the file.
    bool Seek(uint64_t position);
    uint64_t Position() const { return position_; }
    uint64_t Size() const { return size_; }
    bool Read(void* data, size_t size); // what was written before; false unless all of it is there
    void Fail() { failed_ = true; }     // the library met an error of its own

    // Everything on the disk, then the name. False when any step failed.
    bool Commit();
    void Discard();

private:
    struct File; // what calls to the disk use, which may be left behind

    bool Do(const std::function<bool(File&)>& step);
    bool Flush();

    std::shared_ptr<File> file_;
    bool failed_ = false;
    bool flushes_ = true; // to the disk, in Commit
    uint64_t position_ = 0, size_ = 0;
    std::string buffer_; // written at position_ - buffer_.size()
};

bool ReplaceWholeFile(std::wstring_view path, std::string_view data);

// Why writing has first failed on this thread since the last call; empty when it hasn't, or nobody knows.
std::wstring TakeWriteError();
