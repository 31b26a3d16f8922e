/*
 * Reads indented resource text into a tree of SourceLine and holds the helpers for numbers,
 * escapes and messages. For each line ReadSource cuts out the quoted text, splits the rest into
 * words, lets TakeName lift out the name, and asks ListFor where in the tree the line belongs.
 * Faults are printed and counted in one shared counter while reading goes on.
 */
#include "source.h"

#include "platform/system/text.h"

#include <charconv>
#include <fstream>
#include <iostream>
#include <sstream>

namespace {

int errors;

// The list that a line of this indentation belongs to.
std::vector<SourceLine>& ListFor(std::vector<SourceLine>& lines, std::vector<size_t>& indents, size_t indent)
{
    // With open indentations 0, 4, 8 and a new line at 4, this drops 8 and 4. The 0 that is left
    // makes the line a child of the last top line.
    while (!indents.empty() && indents.back() >= indent)
        indents.pop_back();
    std::vector<SourceLine>* list = &lines;
    for (size_t depth = 0; depth < indents.size(); depth++)
        list = &list->back().below;
    // The new line counts as open from here on, so the caller must append it at once: the loop
    // above relies on back() finding a line at each depth.
    indents.push_back(indent);
    return *list;
}

void TakeName(SourceLine& line)
{
    // The number is either the first word or the one behind a keyword; the name follows it.
    const size_t number = ParseInteger(line.Word(0)) ? 0 : 1;
    const std::string word = line.Word(number + 1);
    const bool is_dialog = line.Word(0) == "dialog";
    if (is_dialog && (word.empty() || !std::islower(static_cast<unsigned char>(word[0]))))
        ReportError(line, "expected: dialog, its number and its name in small_words");
    if (ParseInteger(line.Word(number)) && !word.empty() &&
        (is_dialog || std::isupper(static_cast<unsigned char>(word[0])))) {
        line.name = word;
        // Taking the name out keeps later words at the same index whether or not a line has a
        // name.
        line.words.erase(line.words.begin() + static_cast<long>(number) + 1);
    }
}

} // namespace

std::vector<SourceLine> ReadSource(const std::filesystem::path& file)
{
    std::vector<SourceLine> lines;
    std::vector<size_t> indents;
    std::ifstream stream(file);
    std::string text;
    // Counts skipped lines too, so that messages show the line an editor shows.
    for (int number = 1; std::getline(stream, text); number++) {
        const size_t indent = text.find_first_not_of(" \t\r");
        if (indent == std::string::npos || text[indent] == '#')
            continue;
        SourceLine line{file, number, {}, {}, {}, {}};
        if (const size_t from = text.find('"'); from != std::string::npos) {
            const size_t to = text.rfind('"');
            if (to == from) {
                ReportError(line, "the text has no end");
                continue;
            }
            line.text = Unescape(std::string_view(text).substr(from + 1, to - from - 1));
            // The blank keeps the words on both sides apart, and the text itself is not split into
            // words.
            text.replace(from, to - from + 1, " ");
        }
        std::istringstream words(text);
        for (std::string word; words >> word;)
            line.words.push_back(word);
        TakeName(line);
        ListFor(lines, indents, indent).push_back(std::move(line));
    }
    return lines;
}

// Turns only "\n" into a line break; other backslashes stay as they are.
std::wstring Unescape(std::string_view text)
{
    std::string plain;
    for (size_t i = 0; i < text.size(); i++) {
        if (text[i] == '\\' && i + 1 < text.size() && text[i + 1] == 'n') {
            plain += '\n';
            i++;
        } else {
            plain += text[i];
        }
    }
    return FromUtf8(plain);
}

// The whole text must be a number that fits an int. "-5" gives -5, while "", "+5", "12a" and
// "99999999999" give nothing.
std::optional<int> ParseInteger(std::string_view text)
{
    int value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size())
        return std::nullopt;
    return value;
}

void ReportError(const std::filesystem::path& file, int line, const std::string& message)
{
    std::cerr << file.string() << ':' << line << ": error: " << message << '\n';
    errors++;
}

void ReportError(const SourceLine& line, const std::string& message)
{
    ReportError(line.file, line.number, message);
}

int CountErrors()
{
    return errors;
}
