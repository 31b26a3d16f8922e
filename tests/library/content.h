// Files for a library.
#pragma once

#include "document/design.h"
#include "formats/native/digi_file.h"
#include "foundation/file_names.h"
#include "platform/system/files.h"

#include <filesystem>

// With the folders above it
inline CVX_FilePath PlaceIn(const CVX_FilePath& folder, std::wstring_view name)
{
    CVX_FilePath file = PathInside(folder, name);
    // The name may contain folders, as in Deep/er/leaf.svg. Folders that exist already are no
    // error, so one place can be written to repeatedly.
    std::filesystem::create_directories(NativePath(file.GetFolder()));
    return file;
}

// Replaces a file of the same name. The text in more goes inside the svg element as it is, so it
// can hold further elements and has to be well-formed itself.
inline CVX_FilePath WriteDrawing(const CVX_FilePath& folder, std::wstring_view name, const std::string& more = "")
{
    const CVX_FilePath file = PlaceIn(folder, name);
    std::FILE* stream = std::fopen(NativePath(file.GetPath()).c_str(), "w");
    std::fprintf(stream,
                 "<svg xmlns='http://www.w3.org/2000/svg' width='2in' height='1in' viewBox='0 0 20 10'>"
                 "<path d='M0 0H20V10H0Z' fill='#ff0000'/>%s</svg>",
                 more.c_str());
    std::fclose(stream);
    return file;
}

// A rectangle, an inch high
inline CVX_VornDigiFile MakePackage(std::wstring_view title, uint32_t id = 0, double width = 1)
{
    CVX_VornDigiFile package;
    package.design_id = id;
    package.header.emplace().title = title;
    package.contents.emplace().SetObject(MakeRectangle(0, 0, width, 1).get());
    return package;
}

// Takes the package by value, so a caller can go on using or changing its own.
inline CVX_FilePath Write(const CVX_FilePath& folder, std::wstring_view name, CVX_VornDigiFile package)
{
    const CVX_FilePath file = PlaceIn(folder, name);
    package.SaveFile(file);
    return file;
}

inline CVX_FilePath WriteBundle(const CVX_FilePath& folder, std::wstring_view name, std::wstring_view title,
                                std::vector<CVX_VornDigiFile> parts)
{
    CVX_VornDigiBundle bundle;
    bundle.packages = std::move(parts);
    // The bundle's title sits in the header of an extra package without contents, appended after
    // the parts: two parts make three packages.
    bundle.packages.emplace_back().header.emplace().title = title;
    const CVX_FilePath file = PlaceIn(folder, name);
    bundle.SaveFile(file);
    return file;
}
