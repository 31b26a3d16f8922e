#include "ui/toolkit/file_types.h"

#include "foundation/language.h"
#include "platform/system/resource.h"
#include "platform/system/text.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::wstring_view all_files_key = L"*.*";
constexpr int all_files_text = 61020, all_readable_text = 61021;

struct FileType {
    std::wstring_view key, description;
};

constexpr FileType file_types[] = {
    {L"*.ai", L"Adobe Illustrator (*.ai)"},
    {L"*.aiff", L"AIFF (*.aiff)"},
    {L"*.art", L"Artista Design (*.art)"},
    {L"*.avi", L"AVI (*.avi)"},
    {L"*.bin", L"Binary (*.bin)"},
    {L"*.bmp", L"Bitmap (*.bmp)"},
    {L"*.css", L"CSS (*.css)"},
    {L"*.csv", L"CSV (*.csv)"},
    {L"*.doc", L"Microsoft Word Document (*.doc)"},
    {L"*.dst", L"Tajima (*.dst)"},
    {L"*.dvc", L"DVC (*.dvc)"},
    {L"*.dwg", L"DWG (*.dwg)"},
    {L"*.dxf", L"DXF (*.dxf)"},
    {L"*.eps", L"EPS (*.eps)"},
    {L"*.exe", L"Flash Projector (*.exe)"},
    {L"*.exp", L"Melco (*.exp)"},
    {L"*.fcm", L"ScanNCut (*.fcm)"},
    {L"*.fla", L"Flash Movie (*.fla)"},
    {L"*.flc", L"FLC (*.flc)"},
    {L"*.flv", L"FLV (*.flv)"},
    {L"*.gif", L"GIF (*.gif)"},
    {L"*.gsd", L"GSD (*.gsd)"},
    {L"*.html", L"HTML (*.html)"},
    {L"*.hus", L"Husqvarna (*.hus)"},
    {L"*.icns", L"Icon (*.icns)"},
    {L"*.ico", L"Windows Icon (*.ico)"},
    {L"*.ini", L"INI (*.ini)"},
    {L"*.jef", L"Janome (*.jef)"},
    {L"*.jpg", L"JPEG (*.jpg)"},
    {L"*.lcut", L"Vornatel Lib (*.lcut)"},
    {L"*.lcut2", L"Vornatel 2 Lib (*.lcut2)"},
    {L"*.mds", L"My Digital Studio (*.mds)"},
    {L"*.midi", L"Midi (*.midi)"},
    {L"*.mov", L"QuickTime Movie (*.mov)"},
    {L"*.mp3", L"MP3 (*.mp3)"},
    {L"*.mp4", L"MPEG-4 (*.mp4)"},
    {L"*.mpg", L"MPEG (*.mpg)"},
    {L"*.mtc", L"MTC (*.mtc)"},
    {L"*.opf", L"Single Line Font (*.opf)"},
    {L"*.otf", L"Open Type Font (*.otf)"},
    {L"*.pct", L"PICT (*.pict)"},
    {L"*.pdf", L"PDF (*.pdf)"},
    {L"*.pec", L"Brother (*.pec)"},
    {L"*.pes", L"Brother (*.pes)"},
    {L"*.plenar", L"Quorvanta PLENAR (*.plenar)"},
    {L"*.plt", L"HPGL Plotter (*.plt)"},
    {L"*.png", L"PNG (*.png)"},
    {L"*.prn", L"PRN (*.prn)"},
    {L"*.psd", L"Photoshop (*.psd)"},
    {L"*.script", L"Apple Script (*.script)"},
    {L"*.sew", L"Janome (*.sew)"},
    {L"*.strings", L"Strings (*.strings)"},
    {L"*.svg", L"SVG (*.svg)"},
    {L"*.svgz", L"SVG Compressed (*.svgz)"},
    {L"*.swf", L"Flash Animation (*.swf)"},
    {L"*.tga", L"Targa (*.tga)"},
    {L"*.tiff", L"TIFF (*.tiff)"},
    {L"*.ttf", L"True Type Font (*.ttf)"},
    {L"*.txt", L"Text (*.txt)"},
    {L"*.vip", L"Viking (*.vip)"},
    {L"*.vorn", L"VORN (*.vorn)"},
    {L"*.vornproj", L"VORN Publish Project (*.vornproj)"},
    {L"*.vtel", L"Vornatel (*.vtel)"},
    {L"*.vtel2", L"Vornatel 2 (*.vtel2)"},
    {L"*.vtel3", L"Vornatel 3 (*.vtel3)"},
    {L"*.vtel4", L"Vornatel 4 (*.vtel4)"},
    {L"*.vtel5", L"Vornatel 5 (*.vtel5)"},
    {L"*.wav", L"Wave (*.wav)"},
    {L"*.wmv", L"Windows Media Video (*.wmv)"},
    {L"*.wpc", L"Funtime (*.wpc)"},
    {L"*.xml", L"XML (*.xml)"},
    {L"*.xxx", L"Singer (*.xxx)"},
};

// Kinds whose files end in several ways.
struct FileEndings {
    std::wstring_view key;
    std::array<std::wstring_view, 3> patterns;
};

constexpr FileEndings several_endings[] = {
    {L"*.aiff", {L"*.aiff", L"*.aif"}},          {L"*.html", {L"*.htm", L"*.html"}}, {L"*.jpg", {L"*.jpg", L"*.jpeg"}},
    {L"*.mpg", {L"*.mpg", L"*.mpeg", L"*.mp3"}}, {L"*.pct", {L"*.pct", L"*.pict"}},  {L"*.tiff", {L"*.tif", L"*.tiff"}},
    {L"*.tga", {L"*.tga", L"*.targa"}},
};

} // namespace

std::wstring GetFileTypeDescription(std::wstring_view key)
{
    if (key == all_files_key)
        return ProgramText(all_files_text);
    const auto* found = std::find_if(std::begin(file_types), std::end(file_types),
                                     [&](const FileType& type) { return type.key == key; });
    return found == std::end(file_types) ? std::wstring() : TranslateName(found->description);
}

std::vector<std::wstring> GetFileTypePatterns(std::wstring_view key)
{
    std::vector<std::wstring> patterns;
    for (const FileEndings& type : several_endings) {
        if (!EqualsIgnoreCase(type.key, key))
            continue;
        for (std::wstring_view pattern : type.patterns) {
            if (!pattern.empty())
                patterns.emplace_back(pattern);
        }
        return patterns;
    }
    if (key.starts_with(L'*'))
        key.remove_prefix(1);
    if (key.starts_with(L'.'))
        key.remove_prefix(1);
    patterns.push_back(L"*." + std::wstring(key));
    return patterns;
}

void CVX_FileFilterList::AddFileType(std::wstring_view key)
{
    filters_.push_back({GetFileTypeDescription(key), GetFileTypePatterns(key)});
}

void CVX_FileFilterList::AddFilter(std::wstring_view description, std::initializer_list<std::wstring_view> keys)
{
    FileFilter filter{TranslateName(description), {}};
    for (std::wstring_view key : keys) {
        for (std::wstring& pattern : GetFileTypePatterns(key))
            filter.patterns.push_back(std::move(pattern));
    }
    filters_.push_back(std::move(filter));
}

void CVX_FileFilterList::AddAllFiles()
{
    AddFileType(all_files_key);
}

void CVX_FileFilterList::AddAllReadable()
{
    FileFilter all{ProgramText(all_readable_text), {}};
    for (const FileFilter& filter : filters_) {
        for (const std::wstring& pattern : filter.patterns) {
            if (std::find(all.patterns.begin(), all.patterns.end(), pattern) == all.patterns.end())
                all.patterns.push_back(pattern);
        }
    }
    filters_.insert(filters_.begin(), std::move(all));
}
