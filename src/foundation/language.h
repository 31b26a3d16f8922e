// The language that the program speaks, by the codes that settings and installers name: "DE", "ZH-HANT". "EN" and codes
// that are not known stand for the program's own, English.
#pragma once

#include <string>
#include <string_view>

class CVX_FilePath;

// Texts, menus and dialogs come in that language from now on. False when its module can't be loaded: all stays then.
bool LoadLanguageModule(std::wstring_view language_code);

// The code of the desktop's language when the program has a module for it, else "EN".
std::wstring FindDesktopLanguage();

// The page in the language of the preferences ("intro_DE.html"), else the one without a language, there or not.
CVX_FilePath FindLocalizedHtmlPage(std::wstring_view page, const CVX_FilePath& folder);

// For showing what tables, settings and files know by its English name. What resources/strings/names.txt lacks stays as
// it is.
std::wstring TranslateName(std::wstring_view name);
