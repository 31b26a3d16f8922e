// The text form of resources: one thing a line, what belongs to it indented below.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

// `check 1169 "Inset Offset" hidden`: words, and a text from the first to the last double quote of the line, since some
// texts hold the inch sign. "\n" begins a new line in it. Lines that begin with "#" are remarks.
//
// The word behind a number is the name for the code when it has a capital letter (`edit 1599 Distance w40`), and
// always behind a dialog's number.
struct SourceLine {
    std::filesystem::path file;
    int number = 0;
    std::vector<std::string> words; // without the name
    std::string name;
    std::optional<std::wstring> text;
    std::vector<SourceLine> below;

    std::string Word(size_t index) const { return index < words.size() ? words[index] : std::string(); }
};

std::vector<SourceLine> ReadSource(const std::filesystem::path& file);

std::wstring Unescape(std::string_view text);
std::optional<int> ParseInteger(std::string_view text);

// Messages in the form that editors understand. Any error keeps the module from being written.
void ReportError(const SourceLine& line, const std::string& message);
void ReportError(const std::filesystem::path& file, int line, const std::string& message);
int CountErrors();
