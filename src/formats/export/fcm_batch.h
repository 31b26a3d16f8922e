// Converts many SVG files to FCM files, each to one piece.
#pragma once

#include "foundation/file_path.h"

#include <set>

// The file's path from the folder on; only its name when it lies elsewhere
std::wstring GetPathBelow(const CVX_FilePath& root, const CVX_FilePath& file);

// One serves one batch.
class FcmBatchConverter {
public:
    FcmBatchConverter(CVX_FilePath output_folder, bool preserve_folder_structure);

    // Where a file that was found below the root goes. Names that were given before get a number: "x (2).fcm".
    CVX_FilePath MakeOutputPath(const CVX_FilePath& root, const CVX_FilePath& file);

    // On any thread. Makes the folders of the output; false unless that is written whole.
    static bool ConvertFile(const CVX_FilePath& file, const CVX_FilePath& output);

private:
    const CVX_FilePath output_folder_;
    const bool preserve_folder_structure_;
    std::set<std::wstring> given_; // in small letters, since the machines' memory sticks ignore the case
};
