// Asks for the name of something that the user keeps, and finds the file to keep it in.
#pragma once

#include "foundation/file_path.h"
#include "platform/system/resource_ids.h"
#include "ui/toolkit/window.h"

#include <functional>

struct CVX_VornRenameRequest {
    TextId title_id = {}, prompt_id = {};
    std::wstring name{}; // shown first; afterwards the one that was accepted
    // The number of the text that refuses a name, or 0.
    std::function<TextId(const std::wstring&)> validator{};
};

bool AskForName(CVX_VornRenameRequest& request, CVX_Window owner); // false when the user cancels

// In the folder whatever the name is, and not there yet: "Warm.grad", "Warm (2).grad".
CVX_FilePath FindFreeFile(const CVX_FilePath& folder, std::wstring_view name, std::wstring_view extension);
