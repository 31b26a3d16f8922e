// Asks the user for files and folders.
#pragma once

#include "foundation/file_path.h"
#include "ui/toolkit/file_filters.h"
#include "ui/toolkit/window.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

struct CVX_FileDialogParams {
    CVX_FileFilterList filters{}; // without one: all files
    int initial_filter = 0;
    std::wstring default_extension{}; // for a name without one
    std::wstring folder{};            // to begin in
    std::wstring name{};              // to begin with
    std::wstring prompt{};            // the title; empty: the desktop's own
    bool several_files = false;
    // Draws the marked file in an open dialog. Without it, or when it answers false, pictures are shown.
    std::function<bool(const CVX_FilePath& file, HDC, SIZE room)> draw_preview{};
    bool with_preview = true;
    std::function<bool(const CVX_FilePath& file)> can_write{}; // names that stay though no filter has their extension
};

struct CVX_FileDialogResult {
    std::vector<CVX_FilePath> paths; // at least one
    int chosen_filter = 0;
};

// Nothing when the user cancels. Nobody else takes input meanwhile.
std::optional<CVX_FileDialogResult> ChooseFilesToOpen(const CVX_FileDialogParams& params, CVX_Window owner);
std::optional<CVX_FileDialogResult> ChooseFileToSave(const CVX_FileDialogParams& params, CVX_Window owner);
std::optional<CVX_FilePath> ChooseFolder(const CVX_FileDialogParams& params, CVX_Window owner);
