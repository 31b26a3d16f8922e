// The projects that the user opened or saved last.
#pragma once

#include "foundation/file_path.h"

#include <cstddef>
#include <string>
#include <vector>

// Newest first. While the program runs the list may grow; only the first ones are shown and saved.
class CVX_VornRecentEntries : public std::vector<CVX_FilePath> {
public:
    static constexpr size_t capacity = 10;

    size_t GetShownCount() const { return size() < capacity ? size() : capacity; }
    void Add(const CVX_FilePath& file); // to the front, once
    bool RemoveAt(size_t index);
    void PruneMissing(); // those whose file is gone

    // "RecentProjects.dat" in the user's data, which is saved with each change. False when it can't be read or written.
    bool Load();
    bool Save() const;
    void Update(); // before a change: another copy of the program may have saved its own
};
