// Where the program's files go, and the number that keeps the files of running copies apart.
#pragma once

#include "foundation/file_path.h"
#include "platform/system/folders.h"

// Nothing is made here but special folders of the system and what "Create" names.
CVX_FilePath GetAppFolder(); // of the running program
CVX_FilePath GetAppFolderFile(std::wstring_view name);
CVX_FilePath GetTempFolder();
CVX_FilePath GetTempFilePath(std::wstring_view name, bool in_product_folder);
CVX_FilePath GetOwnTempFilePath(std::wstring_view name); // in a folder of this running copy alone, which is made
CVX_FilePath GetSpecialFolderFilePath(std::wstring_view name, SpecialFolder folder);
CVX_FilePath GetDesktopFolder();
CVX_FilePath GetDesktopFilePath(std::wstring_view name);

// The product's work folder "_orvelle", which only this user can read. It lasts over restarts of the machine, since
// work that is to be recovered lies there. On failure last_file_error tells why, and a new folder in the temporary one
// takes its place, as private.
bool CreateProductTempFolder();
bool HasProductTempFolder(); // once it was made; false when that other folder stands in for it

// The number of this running copy, from 1 up, the same until it ends. No later copy gets it again, so what a crashed
// copy left under its number stays untouched.
int32_t GetInstanceNumber();
bool IsInstanceRunning(int32_t number);
bool IsAnotherInstanceRunning();

// For what only one running copy may do at a time: false when another is at it.
class InstanceTurn {
public:
    InstanceTurn();
    ~InstanceTurn();
    InstanceTurn(const InstanceTurn&) = delete;
    InstanceTurn& operator=(const InstanceTurn&) = delete;
    explicit operator bool() const { return taken_; }

private:
    int file_ = -1;
    bool taken_ = false;
};

void RemoveStaleTempFolders(); // those of GetOwnTempFilePath whose copies no longer run
