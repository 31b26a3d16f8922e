// Writes ZIP archives: shared projects and packages of designs.
#pragma once

#include "foundation/file_path.h"
#include "platform/system/files.h"

#include <cstdint>
#include <memory>
#include <vector>

struct z_stream_s;

// Packs all files under their names. False when any of them is missing from the archive, which is then not written.
bool ZipFiles(const CVX_FilePathList& files, const CVX_FilePath& archive);

// The archive takes an old file's place when it is closed without an error.
class CVX_ZipWriter {
public:
    enum class Result : int32_t {
        Success = 0,
        CannotOpen = 0x200,
        WriteFailed = 0x400, // or compressing, or the archive would pass 4 GiB or 65,535 entries
        BadArgument = 0x10000,
        EarlierError = 0x40000,
        AlreadyClosed = 0x50000,
    };

    CVX_ZipWriter();
    ~CVX_ZipWriter();
    CVX_ZipWriter(const CVX_ZipWriter&) = delete;
    CVX_ZipWriter& operator=(const CVX_ZipWriter&) = delete;

    Result Create(const CVX_FilePath& archive);
    Result Add(std::wstring_view entry_name, const CVX_FilePath& source); // "/" or "\" between folders
    Result Close();

private:
    struct Entry;
    bool AddData(Entry& entry, std::FILE* source);
    bool Deflate(std::string_view data, bool last);

    FileReplacement file_;
    Result error_ = Result::AlreadyClosed; // of writing; keeps everything later from being done
    std::vector<Entry> entries_;
    std::unique_ptr<z_stream_s> compressor_; // made for the first entry that needs it
};
