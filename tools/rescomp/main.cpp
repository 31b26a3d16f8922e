// The resource compiler: makes one module of a folder of texts and drawings.
//
//   rescomp module RESOURCES OUTPUT CACHE        the program's own module; drawn icons are kept in the folder CACHE
//   rescomp language RESOURCES TEXTS OUTPUT      the same texts, menus and dialogs in another language
//   rescomp names RESOURCES FOLDER               writes headers with the names that code uses
//
// RESOURCES holds text files (dialogs, menus, accelerators, strings, hot spots of cursors) in any folders; and in
// icons/, cursors/ and pictures/ files named "267-arrow-node.svg" or .png, of which only the number counts.
#include "dialog_layout.h"
#include "drawings.h"
#include "names.h"
#include "source.h"
#include "translation.h"

#include "platform/system/text.h"
#include "platform/windows/window.h"

#include <algorithm>
#include <fstream>
#include <iostream>
#include <set>

namespace fs = std::filesystem;

namespace {

struct Sources {
    std::map<int, SourceLine> strings, dialogs, menus, accelerators;
    std::map<int, POINT> hot_spots;
    std::vector<SourceLine> names;
};

void Keep(std::map<int, SourceLine>& lines, SourceLine line, size_t id_word)
{
    const auto id = ParseInteger(line.Word(id_word));
    if (!id)
        return ReportError(line, "expected a number");
    const SourceLine place = line;
    if (const auto [old, is_new] = lines.emplace(*id, std::move(line)); !is_new)
        ReportError(place, std::to_string(*id) + " stands already in line " + std::to_string(old->second.number) +
                               " of " + old->second.file.filename().string());
}

void KeepHotSpot(Sources& sources, const SourceLine& line)
{
    const auto id = ParseInteger(line.Word(1)), x = ParseInteger(line.Word(2)), y = ParseInteger(line.Word(3));
    if (!id || !x || !y)
        return ReportError(line, "expected: cursor, its number, x and y of its hot spot");
    sources.hot_spots[*id] = {*x, *y};
}

Sources ReadSources(const fs::path& folder)
{
    std::set<fs::path> files; // sorted: errors come in the same order each time
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
        const fs::path inside = entry.path().lexically_relative(folder);
        if (entry.path().extension() == ".txt" && *inside.begin() != "lang" && *inside.begin() != "folders")
            files.insert(entry.path());
    }
    Sources sources;
    for (const fs::path& file : files) {
        for (SourceLine& line : ReadSource(file)) {
            const std::string word = line.Word(0);
            if (word == "dialog")
                Keep(sources.dialogs, std::move(line), 1);
            else if (word == "menu")
                Keep(sources.menus, std::move(line), 1);
            else if (word == "accelerators")
                Keep(sources.accelerators, std::move(line), 1);
            else if (word == "cursor")
                KeepHotSpot(sources, line);
            else if (word == "name" && line.text)
                sources.names.push_back(std::move(line));
            else if (line.text && line.words.size() == 1)
                Keep(sources.strings, std::move(line), 0);
            else
                ReportError(line, "neither a string nor a dialog, menu or list of accelerators");
        }
    }
    for (const auto& [id, menu] : sources.menus) {
        if (sources.dialogs.contains(id))
            ReportError(menu, "a dialog has this number already; translations name both by it");
    }
    return sources;
}

// ---- Menus ----

// Numbers that stand for items with different texts.
void CountTexts(const std::vector<SourceLine>& lines, std::map<int, std::set<std::wstring>>& texts)
{
    for (const SourceLine& line : lines) {
        if (const auto id = ParseInteger(line.Word(0)))
            texts[*id].insert(line.text.value_or(L""));
        CountTexts(line.below, texts);
    }
}

std::vector<MenuItemTemplate> MakeMenu(const std::vector<SourceLine>& lines, int menu, Translation& translation,
                                       const std::map<int, std::set<std::wstring>>& texts)
{
    std::vector<MenuItemTemplate> items;
    for (const SourceLine& line : lines) {
        MenuItemTemplate& item = items.emplace_back();
        if (line.Word(0) == "-") {
            item.kind = MenuItemTemplate::Kind::Separator;
        } else if (line.Word(0) == "popup" && line.text) {
            item.kind = MenuItemTemplate::Kind::Popup;
            item.text = translation.TranslateItem(line, menu, -1);
            item.items = MakeMenu(line.below, menu, translation, texts);
        } else if (const auto id = ParseInteger(line.Word(0)); id && line.text) {
            item.id = static_cast<unsigned>(*id);
            item.text = translation.TranslateItem(line, menu, *id, texts.at(*id).size() > 1);
            if (line.words.size() > 1 && (line.words.size() != 3 || line.Word(1) != "key"))
                ReportError(line, "expected nothing more, or \"key\" and a shortcut without blanks");
            item.shortcut = translation.TranslateShortcut(line.Word(2));
        } else {
            ReportError(line, "expected \"-\", a popup with its text, or a number and a text");
        }
    }
    return items;
}

std::vector<MenuItemTemplate> MakeMenu(const SourceLine& menu, int id, Translation& translation)
{
    std::map<int, std::set<std::wstring>> texts;
    CountTexts(menu.below, texts);
    return MakeMenu(menu.below, id, translation, texts);
}

// ---- Accelerators ----

unsigned KeyNumber(const std::string& name)
{
    static const std::map<std::string, unsigned> keys = {
        {"Back", VK_BACK},         {"Tab", VK_TAB},       {"Enter", VK_RETURN},    {"Escape", VK_ESCAPE},
        {"Space", VK_SPACE},       {"PageUp", VK_PRIOR},  {"PageDown", VK_NEXT},   {"End", VK_END},
        {"Home", VK_HOME},         {"Left", VK_LEFT},     {"Up", VK_UP},           {"Right", VK_RIGHT},
        {"Down", VK_DOWN},         {"Insert", VK_INSERT}, {"Delete", VK_DELETE},   {"Add", VK_ADD},
        {"Subtract", VK_SUBTRACT}, {"Plus", VK_OEM_PLUS}, {"Minus", VK_OEM_MINUS}, {"Comma", VK_OEM_COMMA},
        {"Period", VK_OEM_PERIOD}};
    if (const auto found = keys.find(name); found != keys.end())
        return found->second;
    if (name.size() == 1 && ((name[0] >= 'A' && name[0] <= 'Z') || (name[0] >= '0' && name[0] <= '9')))
        return static_cast<unsigned char>(name[0]);
    if (name.size() > 1 && name[0] == 'F') {
        if (const auto number = ParseInteger(name.substr(1)); number && *number >= 1 && *number <= 12)
            return VK_F1 + *number - 1;
    }
    return 0;
}

std::vector<Accelerator> MakeAccelerators(const SourceLine& table)
{
    std::vector<Accelerator> accelerators;
    std::set<std::string> taken;
    for (const SourceLine& line : table.below) {
        Accelerator& accelerator = accelerators.emplace_back();
        std::string key = line.Word(0);
        for (size_t plus; (plus = key.find('+')) != std::string::npos; key.erase(0, plus + 1)) {
            const std::string modifier = key.substr(0, plus);
            if (modifier == "ctrl")
                accelerator.control = true;
            else if (modifier == "shift")
                accelerator.shift = true;
            else if (modifier == "alt")
                accelerator.alt = true;
            else
                ReportError(line, "\"" + modifier + "\" is none of ctrl, shift and alt");
        }
        accelerator.key = KeyNumber(key);
        accelerator.command = static_cast<unsigned>(ParseInteger(line.Word(1)).value_or(0));
        if (!accelerator.key || !accelerator.command)
            ReportError(line, "expected a key and a command's number");
        if (!taken
                 .insert(EncodeAccelerators(
                     {{accelerator.control, accelerator.shift, accelerator.alt, accelerator.key, 0}}))
                 .second)
            ReportError(line, line.Word(0) + " has a command already");
    }
    return accelerators;
}

// ---- Modules ----

std::map<std::string, std::string> MakeTexts(const Sources& sources, Translation& translation)
{
    std::map<std::string, std::string> module;
    for (const auto& [id, line] : sources.strings)
        module[ResourceKey(L"STRING", std::to_wstring(id))] = ToUtf8(translation.TranslateString(line, id));
    for (const SourceLine& line : sources.names)
        module[ResourceKey(L"NAME", *line.text)] = ToUtf8(translation.TranslateName(line));
    for (const auto& [id, line] : sources.menus)
        module[ResourceKey(L"MENU", std::to_wstring(id))] = EncodeMenu(MakeMenu(line, id, translation));
    for (const auto& [id, line] : sources.dialogs)
        module[ResourceKey(L"DIALOG", std::to_wstring(id))] = EncodeDialog(LayOutDialog(line, id, translation));
    return module;
}

bool WriteModule(const std::map<std::string, std::string>& module, const fs::path& output)
{
    if (CountErrors() > 0)
        return false;
    std::ofstream stream(output, std::ios::binary);
    stream << EncodeModule(module);
    stream.close();
    if (!stream)
        std::cerr << output.string() << ": can't be written\n";
    return bool(stream);
}

bool MakeProgramModule(const fs::path& resources, const fs::path& output, const fs::path& cache)
{
    const Sources sources = ReadSources(resources);
    Translation none;
    auto module = MakeTexts(sources, none);
    for (const auto& [id, line] : sources.accelerators)
        module[ResourceKey(L"ACCELERATORS", std::to_wstring(id))] = EncodeAccelerators(MakeAccelerators(line));
    AddDrawings(module, resources, cache, sources.hot_spots);
    return WriteModule(module, output);
}

bool MakeLanguageModule(const fs::path& resources, const fs::path& texts, const fs::path& output)
{
    if (output.has_parent_path())
        fs::create_directories(output.parent_path());
    Translation translation(texts);
    const auto module = MakeTexts(ReadSources(resources), translation);
    translation.ReportUnusedKeys();
    const fs::path list = fs::path(output).replace_extension(".missing.txt");
    fs::remove(list);
    if (const auto& missing = translation.GetMissing(); !missing.empty()) {
        std::ofstream stream(list);
        for (const std::wstring& text : missing)
            stream << ToUtf8(text) << '\n';
        std::cerr << texts.string() << ": warning: " << missing.size() << " texts stay English; " << list.string()
                  << " lists them\n";
    }
    return WriteModule(module, output);
}

bool MakeNames(const fs::path& resources, const fs::path& folder)
{
    const Sources sources = ReadSources(resources);
    WriteNames({sources.strings, sources.menus, sources.accelerators, sources.dialogs}, resources, folder);
    return CountErrors() == 0;
}

} // namespace

int main(int count, char** arguments)
{
    const std::vector<std::string> words(arguments + 1, arguments + count);
    const std::string task = words.empty() ? "" : words[0];
    bool done = false;
    if (task == "module" && words.size() == 4)
        done = MakeProgramModule(words[1], words[2], words[3]);
    else if (task == "language" && words.size() == 4)
        done = MakeLanguageModule(words[1], words[2], words[3]);
    else if (task == "names" && words.size() == 3)
        done = MakeNames(words[1], words[2]);
    else
        std::cerr << "usage: rescomp module RESOURCES OUTPUT CACHE | language RESOURCES TEXTS OUTPUT | "
                     "names RESOURCES FOLDER\n";
    return done ? 0 : 1;
}
