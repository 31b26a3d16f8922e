// A new folder for the files of one operation, which only this user can read. It goes with all that is in it.
#pragma once

#include "foundation/file_path.h"

class ScratchFolder {
public:
    ScratchFolder();
    ~ScratchFolder();
    ScratchFolder(const ScratchFolder&) = delete;
    ScratchFolder& operator=(const ScratchFolder&) = delete;

    CVX_FilePath path; // empty when none could be made
};
