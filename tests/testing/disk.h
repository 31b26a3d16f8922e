// What tests need of a disk: a folder that vanishes with the test, and a disk that fails in the middle.
#pragma once

#include "platform/system/files.h"
#include "platform/system/text.h"

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <sys/resource.h>

class TemporaryFolder {
public:
    TemporaryFolder()
    {
        std::string name = (std::filesystem::temp_directory_path() / "test-XXXXXX").string();
        path_ = FromUtf8(mkdtemp(name.data()) ? name : "");
    }
    ~TemporaryFolder()
    {
        std::error_code ignored;
        std::filesystem::remove_all(NativePath(path_), ignored);
    }
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    std::wstring Path() const { return path_; }
    std::wstring Path(std::wstring_view name) const { return path_ + L"/" + std::wstring(name); }
    int Count() const // entries of the folder itself
    {
        std::filesystem::directory_iterator entries(NativePath(path_));
        return static_cast<int>(std::distance(begin(entries), end(entries)));
    }

private:
    std::wstring path_;
};

// While it lives, no file of this process grows beyond the limit; writing more fails as on a full disk.
class FullDisk {
public:
    explicit FullDisk(rlim_t bytes)
    {
        getrlimit(RLIMIT_FSIZE, &old_limit_);
        old_handler_ = std::signal(SIGXFSZ, SIG_IGN);
        rlimit limit = {bytes, old_limit_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk()
    {
        setrlimit(RLIMIT_FSIZE, &old_limit_);
        std::signal(SIGXFSZ, old_handler_);
    }
    FullDisk(const FullDisk&) = delete;
    FullDisk& operator=(const FullDisk&) = delete;

private:
    rlimit old_limit_ = {};
    void (*old_handler_)(int) = SIG_DFL;
};
