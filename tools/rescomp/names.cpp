/*
 * Turns the names in the resource sources into headers of C++ constants. WriteNames gathers pairs
 * of name and number through Keep, which refuses what can't be a name or already stands for
 * another number. EnumeratorsOf and ConstantsOf make code of the gathered pairs, and WriteHeader
 * puts it into files. A string without a name gets one from its words, a drawing from its file
 * name. Problems go to ReportError and the work goes on, so a caller learns of them from
 * CountErrors.
 */
#include "names.h"

#include "drawings.h"

#include "platform/system/text.h"

#include <fstream>
#include <iterator>
#include <sstream>

namespace fs = std::filesystem;

namespace {

constexpr int most_words = 6;

using Names = std::map<std::string, std::pair<int, SourceLine>>;

bool IsLetterOrDigit(char letter)
{
    return std::isalnum(static_cast<unsigned char>(letter));
}

// "The file "%s" could not be written." becomes TheFileCouldNotBeWritten: the first words of the first sentence.
std::string NameFromWords(const std::string& text)
{
    std::string name;
    int words = 0;
    for (size_t i = 0; i < text.size() && words < most_words; i++) {
        // A full stop ends the sentence only with a blank behind it: "Version 3.5 of" goes on and
        // gives Version35Of.
        if (text[i] == '\n' || ((text[i] == '.' || text[i] == '?') && i + 1 < text.size() && text[i + 1] == ' '))
            break;
        // Skips flags and width up to the first letter, and the i++ of the outer loop then passes
        // that letter, so "%5d" adds nothing and doesn't count as a word.
        if (text[i] == '%') { // a directive
            while (i + 1 < text.size() && !std::isalpha(static_cast<unsigned char>(text[i])))
                i++;
        } else if (IsLetterOrDigit(text[i])) {
            name += static_cast<char>(std::toupper(static_cast<unsigned char>(text[i])));
            // Stops on the last character of the word, because the outer loop steps on by itself.
            // An apostrophe is dropped without ending the word: "can't open" gives CantOpen.
            for (; i + 1 < text.size() && (IsLetterOrDigit(text[i + 1]) || text[i + 1] == '\''); i++) {
                if (text[i + 1] != '\'')
                    name += text[i + 1];
            }
            words++;
        }
    }
    return name;
}

// The same name may come again with the same number. With another number it is an error that
// points to the earlier line. In both cases the first entry stays, as emplace doesn't overwrite.
void Keep(Names& names, const std::string& name, int id, const SourceLine& line)
{
    if (name.empty() || !std::isalpha(static_cast<unsigned char>(name[0])))
        ReportError(line, "give it a name behind its number: its words make none");
    else if (const auto [old, is_new] = names.emplace(name, std::pair(id, line)); !is_new && old->second.first != id)
        ReportError(line, "give it a name behind its number: line " + std::to_string(old->second.second.number) +
                              " of " + old->second.second.file.filename().string() + " is " + name + " already");
}

// The map sorts by name, so the order of the lines in the source doesn't show in the header.
std::string EnumeratorsOf(const Names& names)
{
    std::string text;
    for (const auto& [name, item] : names)
        text += "    " + name + " = " + std::to_string(item.first) + ",\n";
    return text;
}

// Gives lines such as `inline constexpr MenuId Main{12};`. Being inline, a constant can stand in a
// header that many files include.
std::string ConstantsOf(const Names& names, const std::string& type)
{
    std::string text;
    for (const auto& [name, item] : names)
        text += "inline constexpr " + type + " " + name + "{" + std::to_string(item.first) + "};\n";
    return text;
}

// "267-tool-select" becomes ToolSelect.
Names NamesOfDrawings(const fs::path& folder)
{
    Names names;
    for (const auto& [id, file] : ListDrawings(folder)) {
        const std::string stem = file.stem().string();
        SourceLine line{file, 1, {}, {}, {}, {}};
        // Without a dash, find gives npos, and substr would throw. The min makes it an empty name
        // instead, which Keep reports.
        Keep(names, NameFromWords(stem.substr(std::min(stem.find('-'), stem.size()))), id, line);
    }
    return names;
}

// Items of all depths go into one map, so within a dialog a name can't stand for two numbers,
// however deep the items are nested.
void KeepItems(Names& names, const std::vector<SourceLine>& lines)
{
    for (const SourceLine& line : lines) {
        // The name is no longer among the words here: `edit 1599 Distance w40` has 1599 as Word(1)
        // and w40 as Word(2).
        if (!line.name.empty())
            Keep(names, line.name, ParseInteger(line.Word(1)).value_or(0), line);
        KeepItems(names, line.below);
    }
}

void WriteHeader(const fs::path& file, const std::string& content)
{
    const std::string text = "// Made by tools/rescomp from the folder resources.\n#pragma once\n\n"
                             "#include \"platform/system/resource_ids.h\"\n\n" +
                             content;
    std::ostringstream old;
    // A file that doesn't exist yet reads as empty. That differs from the new text, which has at
    // least its fixed first lines, so the file gets written.
    old << std::ifstream(file).rdbuf();
    if (old.str() == text)
        return;
    fs::create_directories(file.parent_path());
    // Without the flush, a failed write could stay unnoticed until the destructor, which reports
    // nothing.
    if (!(std::ofstream(file) << text).flush())
        ReportError(file, 1, "can't be written");
}

void WriteConstants(const fs::path& file, const std::string& space, const std::string& type, const Names& names)
{
    WriteHeader(file, "namespace " + space + " {\n" + ConstantsOf(names, type) + "}\n");
}

// A header for each file; that of general.txt comes with the others.
void WriteTexts(const fs::path& folder, const Names& texts)
{
    // Splits the texts by the source file they stand in. They were kept in one map before, so a
    // name is unique across these headers too.
    std::map<std::string, Names> files;
    for (const auto& [name, item] : texts)
        files[item.second.file.stem().string()].emplace(name, item);
    for (const auto& [file, names] : files) {
        // general.h must not include itself, and if no text comes from general.txt, the others
        // must not ask for it.
        const bool is_general = file == "general" || !files.contains("general");
        WriteHeader(folder / (file + ".h"), (is_general ? "" : "#include \"resources/strings/general.h\"\n\n") +
                                                ("namespace text {\n" + ConstantsOf(names, "TextId") + "}\n"));
    }
}

} // namespace

void WriteNames(const NamedSources& sources, const fs::path& resources, const fs::path& folder)
{
    Names texts, menus, keys;
    for (const auto& [id, line] : sources.strings)
        Keep(texts, line.name.empty() ? NameFromWords(ToUtf8(*line.text)) : line.name, id, line);
    // Unlike a string, a menu or accelerator table without a name is passed over without an error
    // and gets no constant.
    const auto keep_named = [](const auto& lines, Names& names) {
        for (const auto& [id, line] : lines) {
            if (!line.name.empty())
                Keep(names, line.name, id, line);
        }
    };
    keep_named(sources.menus, menus);
    keep_named(sources.accelerators, keys);

    std::map<std::string, std::string> dialogs; // by the file that they stand in
    // Covers the dialogs of all files: two with one name would both define Template in the same
    // namespace.
    std::map<std::string, int> taken;
    for (const auto& [id, line] : sources.dialogs) {
        if (const auto [old, is_new] = taken.emplace(line.name, id); !is_new)
            ReportError(line, "dialog " + std::to_string(old->second) + " has this name already");
        // A fresh map for each dialog, so two dialogs may use one item name for different numbers.
        Names items;
        KeepItems(items, line.below);
        // Dialogs from the same source file are appended to one header, in the order of their
        // numbers.
        std::string& text = dialogs[line.file.stem().string()];
        text +=
            "namespace dialog::" + line.name + " {\ninline constexpr DialogId Template{" + std::to_string(id) + "};\n";
        if (!items.empty())
            text += "enum Item : int {\n" + EnumeratorsOf(items) + "};\nvoid NamesItem(Item);\n";
        text += "}\n\n";
    }
    WriteTexts(folder / "strings", texts);
    WriteConstants(folder / "menus.h", "menu", "MenuId", menus);
    WriteConstants(folder / "accelerators.h", "accelerators", "AcceleratorsId", keys);
    WriteConstants(folder / "icons.h", "icon", "IconId", NamesOfDrawings(resources / "icons"));
    WriteConstants(folder / "cursors.h", "cursor", "CursorId", NamesOfDrawings(resources / "cursors"));
    WriteConstants(folder / "pictures.h", "picture", "PictureId", NamesOfDrawings(resources / "pictures"));
    for (const auto& [name, text] : dialogs)
        WriteHeader(folder / "dialogs" / (name + ".h"), text);
}
