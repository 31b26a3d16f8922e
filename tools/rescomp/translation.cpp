/*
 * Looks up the texts of another language. The constructor reads one entry a line into a map whose
 * keys keep their quotes. The Translate methods build possible keys, the most specific first, and
 * Translate takes the first that has an entry, marks it as used and compares its directives with
 * the original. Texts without an entry come back unchanged and are collected as missing.
 * ReportUnusedKeys relies on the marks, so it belongs after all translating.
 */
#include "translation.h"

#include "platform/system/text.h"

#include <algorithm>
#include <fstream>

namespace {

// Writes a text as it stands in the file. Keys are stored without unescaping, so a line break must
// become "\n" again for the lookup to match.
std::string Quoted(const std::wstring& text)
{
    std::string quoted = '"' + ToUtf8(text) + '"';
    for (size_t at = 0; (at = quoted.find('\n', at)) != std::string::npos;)
        quoted.replace(at, 1, "\\n");
    return quoted;
}

// The values that a text asks for, as "d s": a translation must ask for the same ones in the same order.
std::string Directives(const std::wstring& text)
{
    std::string found;
    for (size_t i = 0; i < text.size(); i++) {
        // The ++i steps to the character behind the percent sign. "%%" and a percent sign at the
        // end ask for no value.
        if (text[i] != L'%' || ++i >= text.size() || text[i] == L'%')
            continue;
        // Flags, width, precision and length don't count: "%5.2f of %ld" gives "f d", so a
        // translation may change the width.
        while (i < text.size() && std::wstring_view(L"0123456789.+-#lhI").find(text[i]) != std::wstring_view::npos)
            i++;
        if (i < text.size())
            found += std::string(found.empty() ? "" : " ") + static_cast<char>(text[i]);
    }
    return found;
}

// A letter is what has different small and capital forms, so "100 %" has none and needs no
// translation.
bool HasLetters(const std::wstring& text)
{
    return std::any_of(text.begin(), text.end(), [](wchar_t letter) { return ToLower(letter) != ToUpper(letter); });
}

} // namespace

Translation::Translation(const std::filesystem::path& file) : file_(file)
{
    std::ifstream stream(file);
    std::string line;
    for (int number = 1; std::getline(stream, line); number++) {
        if (line.empty() || line[0] == '#')
            continue;
        // The key may hold a text of its own.
        size_t from = line.rfind("\" \"");
        // In `870."Offset:" "Versatz:"` the closing quote of the key is at 12, so the text begins
        // at 14 and the key is the 13 characters before the blank. `133 "Fehler"` has no such
        // pair, and its first quote begins the text.
        from = from != std::string::npos ? from + 2 : line.find('"');
        const size_t to = line.rfind('"');
        if (from == std::string::npos || from == 0 || to == from || line[from - 1] != ' ') {
            ReportError(file, number, "expected a key and a text");
            continue;
        }
        const std::string key = line.substr(0, from - 1);
        const Entry entry{number, Unescape(std::string_view(line).substr(from + 1, to - from - 1))};
        // The first of two entries with the same key stays.
        if (!entries_.emplace(key, entry).second)
            ReportError(file, number, key + " is translated twice");
    }
}

std::wstring Translation::Translate(const SourceLine& original, const std::vector<std::string>& keys)
{
    const std::wstring text = original.text.value_or(L"");
    if (IsOwnLanguage() || text.empty())
        return text;
    for (const std::string& key : keys) {
        const auto found = entries_.find(key);
        if (found == entries_.end())
            continue;
        Entry& entry = found->second;
        // Checked on the first use only, so an entry that serves many originals is reported once
        // at most.
        if (!entry.used && Directives(entry.text) != Directives(text))
            ReportError(file_, entry.line, "the values differ from those of " + Quoted(text));
        entry.used = true;
        return entry.text;
    }
    // Each missing text is kept once, in the order in which it was first met.
    if (HasLetters(text) && std::find(missing_.begin(), missing_.end(), text) == missing_.end())
        missing_.push_back(text);
    return text;
}

std::wstring Translation::TranslateString(const SourceLine& string, int id)
{
    return Translate(string, {std::to_string(id), Quoted(string.text.value_or(L""))});
}

std::wstring Translation::TranslateName(const SourceLine& name)
{
    const std::string text = Quoted(name.text.value_or(L""));
    return Translate(name, {"name." + text, text});
}

std::wstring Translation::TranslateTitle(const SourceLine& dialog, int id)
{
    return Translate(dialog, {std::to_string(id) + ".title", Quoted(dialog.text.value_or(L""))});
}

// Item 1169 "Inset Offset" of dialog 870 tries `870."Inset Offset"`, then `870.1169`, then `"Inset
// Offset"`. A negative id stands for an item without a number and skips the second.
std::wstring Translation::TranslateItem(const SourceLine& item, int owner, int id, bool ambiguous)
{
    const std::string prefix = std::to_string(owner) + '.', text = Quoted(item.text.value_or(L""));
    std::vector<std::string> keys = {prefix + text};
    if (id >= 0 && !ambiguous)
        keys.push_back(prefix + std::to_string(id));
    keys.push_back(text);
    return Translate(item, keys);
}

std::wstring Translation::TranslateShortcut(std::string_view shortcut)
{
    std::wstring translated;
    while (!shortcut.empty()) {
        // "Ctrl+Shift+S" is cut into Ctrl, +, Shift, + and S. A rest that begins with "+" would
        // give an empty piece and an endless loop, hence at least one character.
        const std::string_view key = shortcut.substr(0, std::max<size_t>(1, shortcut.find('+')));
        shortcut.remove_prefix(key.size());
        const std::wstring name = FromUtf8(key);
        const auto found = entries_.find("key." + Quoted(name));
        if (found != entries_.end())
            found->second.used = true;
        // A key without an entry keeps its name and isn't noted as missing.
        translated += found != entries_.end() ? found->second.text : name;
    }
    return translated;
}

void Translation::ReportUnusedKeys() const
{
    for (const auto& [key, entry] : entries_) {
        if (!entry.used)
            ReportError(file_, entry.line, key + " names nothing");
    }
}
