// Chooses the version of the document format for a file.
#pragma once

#include "formats/native/vtel.h"

using NewVtel = std::unique_ptr<CVX_VornVtel> (*)();

// The versions have the numbers that foundation/file_types.cpp gives to extensions. The older ones add themselves when
// the program starts. AnyVersion stands for files without a version of their own.
inline constexpr int AnyVersion = 0;
void AddVtelReader(int version, NewVtel create);
void AddVtelWriter(int version, NewVtel create);

// None when there is no version for the file
std::unique_ptr<CVX_VornVtel> NewVtelReaderForFile(const CVX_FilePath& path);
std::unique_ptr<CVX_VornVtel> NewVtelWriterForFile(const CVX_FilePath& path);

// Each call chooses the version anew. Its object stays until the next one, for its error and what was missing.
class CVX_VornVtelReader {
public:
    bool ReadHeader(const CVX_FilePath& path);
    bool Load(const CVX_FilePath& path, CVX_VornProject& project, VtelLoadOptions options);
    bool ReadPreview(const CVX_FilePath& path, CVX_ImagePng& image);
    bool ReadSpoolData(const CVX_FilePath& path, CVX_VornSpoolData& data);

    std::unique_ptr<CVX_VornVtel> vtel;
};

class CVX_VornVtelWriter {
public:
    bool Save(const CVX_FilePath& path, const CVX_VornProject& project, VtelSaveOptions options);

    std::unique_ptr<CVX_VornVtel> vtel;
};
