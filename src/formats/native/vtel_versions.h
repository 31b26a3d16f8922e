// Chooses the version of the document format for a file.
#pragma once

#include "formats/native/vtel.h"

using NewVtel = std::unique_ptr<CVX_VornVtel> (*)();

// Versions by the extensions of their files, whatever the case of letters. The older formats add themselves when the
// program starts. AnyExtension stands for those that have no version of their own.
inline constexpr const wchar_t* AnyExtension = L"*";
void AddVtelReader(std::initializer_list<const wchar_t*> extensions, NewVtel create);
void AddVtelWriter(std::initializer_list<const wchar_t*> extensions, NewVtel create);

// None when there is no version for the file
std::unique_ptr<CVX_VornVtel> NewVtelReaderForFile(const CVX_FilePath& path);
std::unique_ptr<CVX_VornVtel> NewVtelWriterForFile(const CVX_FilePath& path);

bool IsDocumentFile(const CVX_FilePath& path); // by its extension: a version names it

// Each call chooses the version anew. Its object stays until the next one, for its error and what was missing.
class CVX_VornVtelReader {
public:
    bool ReadHeader(const CVX_FilePath& path);
    bool Load(const CVX_FilePath& path, CVX_VornProject& project, unsigned options);
    bool ReadPreview(const CVX_FilePath& path, CVX_ImagePng& image);
    bool ReadSpoolData(const CVX_FilePath& path, CVX_VornSpoolData& data);

    std::unique_ptr<CVX_VornVtel> vtel;
};

class CVX_VornVtelWriter {
public:
    bool Save(const CVX_FilePath& path, const CVX_VornProject& project, unsigned options);

    std::unique_ptr<CVX_VornVtel> vtel;
};
