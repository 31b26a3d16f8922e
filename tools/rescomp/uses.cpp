/*
 * Searches the program's sources for calls that take the number of a resource, and reports numbers
 * that no resource has. ReportUnknownIds walks the folder, and CheckFile looks in each source for
 * the functions of the table, takes the argument in question from ArgumentsAt and looks it up in
 * the known numbers. It works on plain text without parsing C++, so an argument that is a name or
 * an expression is passed over.
 */
#include "uses.h"

#include "source.h"

#include <algorithm>
#include <fstream>
#include <sstream>

namespace fs = std::filesystem;

namespace {

// Which argument of which function is the number of what. Only numbers are checked that stand there as such.
struct Use {
    const char* function;
    // Counted from 0.
    size_t argument;
    // Must be spelled like the key in KnownIds, and appears in the message.
    const char* kind;
};
// A function that takes two numbers has two rows, one for each argument.
constexpr Use uses[] = {
    {"LoadText", 0, "string"},
    {"ProgramText", 0, "string"},
    {"LoadStringW", 1, "string"},
    {"LoadResource", 0, "string"},
    {"SetTextById", 0, "string"},
    {"SetTitleById", 0, "string"},
    {"SetItemTextById", 0, "string"},
    {"AddStringById", 0, "string"},
    {"ShowErrorMessageById", 1, "string"},
    {"ShowErrorMessageById", 2, "string"},
    {"ShowMessageBoxById", 1, "string"},
    {"ShowMessageBoxById", 2, "string"},
    {"LoadIconW", 1, "icon"},
    {"SetIconById", 0, "icon"},
    {"SetIcon", 0, "icon"},
    {"LoadCursorW", 1, "cursor"},
    {"LoadMenuW", 1, "menu"},
    {"DoModal", 0, "dialog"},
    {"DialogBoxParamW", 1, "dialog"},
    {"CreateDialogParamW", 1, "dialog"},
    {"CreateModelessById", 0, "dialog"},
    {"CreateHidden", 0, "dialog"},
    {"CreateChild", 0, "dialog"},
    {"CreateInParent", 0, "dialog"},
};

bool IsNameLetter(char letter)
{
    return std::isalnum(static_cast<unsigned char>(letter)) || letter == '_';
}

// The arguments of the call whose bracket opens at `open`.
std::vector<std::string> ArgumentsAt(const std::string& code, size_t open)
{
    // Starts with one empty argument, so `f()` gives one that is no number.
    std::vector<std::string> arguments(1);
    int depth = 0;
    for (size_t i = open; i < code.size(); i++) {
        const char letter = code[i];
        if (letter == '(' && depth++ == 0)
            continue;
        if (letter == ')' && --depth == 0)
            return arguments;
        // Only commas directly inside the outer brackets separate: `(Pick(a, b), 5)` gives
        // "Pick(a,b)" and "5". Blanks and line breaks are dropped, so a call may run over several
        // lines.
        if (letter == ',' && depth == 1)
            arguments.emplace_back();
        else if (!std::isspace(static_cast<unsigned char>(letter)))
            arguments.back() += letter;
    }
    // The bracket is never closed. With no arguments, the caller skips the call.
    return {};
}

void CheckFile(const fs::path& file, const KnownIds& known)
{
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    const std::string code = text.str();
    for (const Use& use : uses) {
        const std::string call = std::string(use.function) + "(";
        for (size_t at = 0; (at = code.find(call, at)) != std::string::npos; at += call.size()) {
            // The match is the end of a longer name, as LoadText in MyLoadText. Longer names such
            // as SetIconById don't match SetIcon, because the bracket belongs to what is searched.
            if (at > 0 && IsNameLetter(code[at - 1]))
                continue;
            const auto arguments = ArgumentsAt(code, at + call.size() - 1);
            if (use.argument >= arguments.size())
                continue;
            const auto id = ParseInteger(arguments[use.argument]);
            const auto ids = known.find(use.kind);
            // Zero is let through. A kind that is missing from `known` counts as having no
            // numbers, so any other number of that kind is reported. The line is the count of line
            // breaks before the call, plus one.
            if (id && *id != 0 && (ids == known.end() || !ids->second.contains(*id)))
                ReportError(file,
                            1 + static_cast<int>(std::count(code.begin(), code.begin() + static_cast<long>(at), '\n')),
                            std::string("there is no ") + use.kind + " " + std::to_string(*id));
        }
    }
}

} // namespace

void ReportUnknownIds(const fs::path& sources, const KnownIds& known)
{
    // Goes into subfolders, and throws if the folder can't be opened.
    for (const auto& entry : fs::recursive_directory_iterator(sources)) {
        if (entry.path().extension() == ".cpp" || entry.path().extension() == ".h")
            CheckFile(entry.path(), known);
    }
}
