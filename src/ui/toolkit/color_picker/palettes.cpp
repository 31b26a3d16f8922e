/*
 * Keeps the colours that the picker offers and reads them from XML. Custom colours live in one
 * shared array, which LoadCustomColors fills, the picker changes in place and SaveCustomColors
 * writes. Palettes are gathered once from two folders and only read after that. Both kinds of file
 * go through ReadColor, which is told the scale of their numbers by its caller.
 */
#include "ui/toolkit/color_picker/palettes.h"

#include "foundation/app_folders.h"
#include "foundation/user_folders.h"
#include "foundation/xml/attributes.h"
#include "foundation/xml/reader.h"
#include "platform/system/kept_file.h"

#include <algorithm>

namespace {

// "m" names the model, so magenta is "mg".
CVX_VornColor ReadColor(const CVX_XmlElement& element, double full_light, double full_ink, CVX_VornColor color)
{
    const auto number = [&](const char* name, double full = 1) {
        double value = 0;
        ReadAttribute(element, name, value);
        return value / full;
    };
    // With a full value of 255, 128 becomes about 0.502, and 300 is held at 1.
    const auto part = [&](const char* name, double full) { return std::clamp(number(name, full), 0.0, 1.0); };
    std::wstring model;
    ReadAttribute(element, "m", model);
    if (model == L"rgb") {
        color.SetRgb(part("r", full_light), part("g", full_light), part("b", full_light));
    } else if (model == L"gray") {
        // Here "g" is the gray; in "rgb" it is green.
        color.SetRgb(part("g", full_light), part("g", full_light), part("g", full_light));
    } else if (model == L"cmyk") {
        color.mode = ColorMode::Cmyk;
        color.SetCmyk(part("c", full_ink), part("mg", full_ink), part("y", full_ink), part("k", full_ink));
    } else if (model == L"hsv") {
        color.mode = ColorMode::Hsv;
        // Neither scaled nor clamped, whatever full values the caller gave: these are the numbers
        // as WriteColor puts them down.
        color.SetHsv(number("h"), number("s"), number("v"));
    }
    // An unknown model leaves the colour that the caller passed in.
    return color;
}

// Writes the parts unscaled, so ReadColor takes them back with 1 as the full value. Each colour is
// written in its own mode, which keeps CMYK inks from a detour over RGB.
void WriteColor(CVX_XmlWriter& writer, const CVX_VornColor& color)
{
    const auto write = [&](const wchar_t* model, std::initializer_list<std::pair<const char*, double>> parts) {
        writer.AppendRaw("<c");
        WriteAttribute(writer, "m", model);
        for (const auto& [name, value] : parts)
            WriteAttribute(writer, name, value);
        writer.AppendRaw("/>");
    };
    const HsvColor hsv = RgbToHsv({color.red, color.green, color.blue});
    if (color.mode == ColorMode::Cmyk)
        write(L"cmyk", {{"c", color.cyan}, {"mg", color.magenta}, {"y", color.yellow}, {"k", color.black}});
    else if (color.mode == ColorMode::Hsv)
        write(L"hsv", {{"h", hsv.hue}, {"s", hsv.saturation}, {"v", hsv.value}});
    else
        write(L"rgb", {{"r", color.red}, {"g", color.green}, {"b", color.blue}});
}

void ReadPalette(const CVX_XmlElement& element, CVX_Palette& palette)
{
    // Several palette elements in one file share one palette, so their colours add up.
    ReadAttribute(element, "name", palette.name);
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (!child.IsNamed("c"))
            continue;
        palette.colors.push_back({{}, ReadColor(child, 255, 100, {})});
        ReadAttribute(child, "n", palette.colors.back().name);
    }
}

} // namespace

CustomColors& GetCustomColors()
{
    static CustomColors colors;
    return colors;
}

bool LoadCustomColors(const CVX_FilePath& file)
{
    CustomColors& colors = GetCustomColors();
    // Comes first, so that a file that can't be opened, a short list or an entry other than "c"
    // leaves white.
    colors.fill(CVX_VornColor::FromColorRef(0xFFFFFF));
    CVX_XmlReader reader;
    if (!reader.Open(file))
        return false;
    for (const CVX_XmlElement& custom : CVX_XmlNodeList(reader.GetRoot())) {
        const CVX_XmlNodeList entries(custom);
        // The position among the nodes decides the slot, and entries beyond the sixteenth are
        // ignored.
        for (int i = 0; custom.IsNamed("custom") && i < std::min<int>(entries.Count(), colors.size()); ++i) {
            if (entries.Item(i).IsNamed("c"))
                colors[i] = ReadColor(entries.Item(i), 1, 1, CVX_VornColor::FromColorRef(0xFFFFFF));
        }
    }
    return true;
}

bool SaveCustomColors(const CVX_FilePath& file)
{
    static std::string kept;
    CVX_XmlWriterMemory writer;
    writer.Open({.header = true});
    writer.AppendRaw("<custom>");
    for (const CVX_VornColor& color : GetCustomColors())
        WriteColor(writer, color);
    writer.AppendRaw("</custom>");
    // Close must succeed before the document is taken; otherwise KeepInFile isn't called.
    return writer.Close() && KeepInFile(file.GetPath(), writer.GetDocument(), kept);
}

void CVX_PaletteList::LoadFolder(const CVX_FilePath& folder)
{
    for (const CVX_FilePath& file : ListFilesOfKind(folder, L"pal")) {
        CVX_XmlReader reader;
        if (!reader.Open(file))
            continue;
        // Only files that open get an entry. The reference holds just until the next emplace_back.
        CVX_Palette& palette = palettes.emplace_back();
        for (const CVX_XmlElement& element : CVX_XmlNodeList(reader.GetRoot())) {
            if (element.IsNamed("palette"))
                ReadPalette(element, palette);
        }
    }
}

const CVX_PaletteList& GetPaletteList()
{
    // Built once and not changed after, so PaletteView may keep pointers into it; files added
    // later appear at the next start.
    static const CVX_PaletteList all = [] {
        CVX_PaletteList list;
        list.LoadFolder(GetAppFolderFile(L"Palettes"));
        list.LoadFolder(GetAppFolderSet().palettes);
        return list;
    }();
    return all;
}
