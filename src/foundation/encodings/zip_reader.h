// Reads ZIP archives that users drop or import.
#pragma once

#include <optional>
#include <string>
#include <vector>

class CVX_FilePath;

// Names of all entries, folders separated by "/".
struct CVX_ZipEntryList {
    std::vector<std::wstring> names;

    // The one folder at the top that holds every entry.
    std::optional<std::wstring> GetCommonPrefix() const;
};

bool ListZipEntries(const CVX_FilePath& archive, CVX_ZipEntryList& list); // false leaves the list empty

// Unpacks everything into a folder that exists; files that are there already stay unless `overwrite` is set. Stops at
// the first entry that fails, and at one that would lead out of the folder.
bool UnzipArchive(const CVX_FilePath& archive, const CVX_FilePath& folder, bool overwrite,
                  std::wstring* failed_entry = nullptr);
