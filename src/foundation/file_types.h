// The kinds of files that the program knows, one row each in file_types.cpp. File dialogs, drops, the library and the
// command line are made from that table. The readers and writers of drawings join it in app/documents/wiring.cpp.
#pragma once

#include "foundation/flags.h"

#include <array>
#include <span>
#include <string_view>

class CVX_FilePath;

enum class FileKind { Other, Document, Drawing, Picture, Design, Order, Archive };

enum class FileUse {
    Open = 1,     // as a project of its own
    Import = 2,   // onto the current page
    Drop = 4,     // on the window
    Resave = 8,   // "Save" writes to the same file
    List = 16,    // in the library
    Preview = 32, // drawn in file dialogs and lists: it is read quickly
};

struct FileType {
    std::array<std::wstring_view, 5> extensions; // in small letters, without the "."; the rest is empty
    std::wstring_view name;                      // in file dialogs; they don't offer a kind without one
    FileKind kind = FileKind::Other;
    Flags<FileUse> uses = 0;
    int version = 0; // of the document format
};

std::span<const FileType> GetFileTypes(); // in the order in which file dialogs offer them

// Letter case doesn't count. An unknown extension has a type without name and uses.
const FileType& GetFileType(std::wstring_view extension);
const FileType& GetFileType(const CVX_FilePath& file);
