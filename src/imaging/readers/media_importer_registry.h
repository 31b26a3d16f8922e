// Finds the reader for a picture file.
#pragma once

#include "imaging/readers/media_importer.h"

#include <vector>

// There is at most one, from the program's start to its end.
class CVX_MediaImporterRegistry {
public:
    static CVX_MediaImporterRegistry* Create(); // null when there is one already
    static CVX_MediaImporterRegistry* Get();
    static void DeleteAll();

    // The extensions are written without dots.
    void Register(std::vector<std::wstring> extensions, std::unique_ptr<CVX_MediaImporter> prototype);

    // A reader that can open the file, asked by its extension first and then by its contents; null when there is none.
    std::unique_ptr<CVX_MediaImporter> CreateImporterFor(const CVX_FilePath& file) const;

private:
    struct Entry {
        std::vector<std::wstring> extensions;
        std::unique_ptr<CVX_MediaImporter> prototype;
    };
    std::vector<Entry> entries_;
};

// Makes the registry with the readers for BMP, GIF, PNG, JPEG and TIFF, unless there is one.
void RegisterMediaImporters();
