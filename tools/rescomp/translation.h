// The texts of another language, one a line:
//   133 "Fehler"                   string 133
//   870.title "Pfadversatz"        the title of dialog 870
//   870.1169 "Nach innen"          an item of a dialog or menu
//   870."Offset:" "Versatz:"       an item without a number, by its own text
//   name."Cut" "Schnitt"           a name, where the same word means something else elsewhere
//   "Cancel" "Abbrechen"           whatever has this text and no line of its own
//   key."Ctrl" "Strg"              a key in the shortcuts of menus
#pragma once

#include "source.h"

#include <map>
#include <string>
#include <string_view>

class Translation {
public:
    Translation() = default; // the program's own language: leaves all texts as they are
    explicit Translation(const std::filesystem::path& file);

    bool IsOwnLanguage() const { return file_.empty(); }

    std::wstring TranslateString(const SourceLine& string, int id);
    std::wstring TranslateName(const SourceLine& name);
    std::wstring TranslateTitle(const SourceLine& dialog, int id);
    // `ambiguous`: its number stands for several texts there, so only the text can name it.
    std::wstring TranslateItem(const SourceLine& item, int owner, int id, bool ambiguous = false);

    std::wstring TranslateShortcut(std::string_view shortcut); // "Ctrl+Shift+S"

    void ReportUnusedKeys() const;
    const std::vector<std::wstring>& GetMissing() const { return missing_; }

private:
    struct Entry {
        int line = 0;
        std::wstring text;
        bool used = false;
    };
    std::wstring Translate(const SourceLine& original, const std::vector<std::string>& keys);

    std::filesystem::path file_;
    std::map<std::string, Entry> entries_;
    std::vector<std::wstring> missing_;
};
