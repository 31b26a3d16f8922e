#include "foundation/language.h"

#include "foundation/settings/preferences.h"
#include "foundation/user_folders.h"
#include "platform/system/format.h"
#include "platform/system/resource.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cstdlib>

namespace {

struct LanguageModule {
    std::wstring_view code, file;
};
constexpr LanguageModule modules[] = {
    {L"FR", L"VORN5_FR.dll"},           {L"DE", L"VORN5_DE.dll"}, {L"ES", L"VORN5_ES.dll"},
    {L"IT", L"VORN5_IT.dll"},           {L"JA", L"VORN5_JA.dll"}, {L"NL", L"VORN5_NL.dll"},
    {L"PT", L"VORN5_PT.dll"},           {L"ZH", L"VORN5_ZH.dll"}, {L"ZH-HANS", L"VORN5_ZH.dll"},
    {L"ZH-HANT", L"VORN5_ZH_HANT.dll"},
};

} // namespace

bool LoadLanguageModule(std::wstring_view language_code)
{
    const auto module = std::ranges::find(modules, language_code, &LanguageModule::code);
    if (module == std::end(modules)) {
        FreeResourceModule();
        return true;
    }
    return LoadResourceModule(GetAppFolderFile(Format(L"Lang/%s", module->file)).GetPath());
}

std::wstring FindDesktopLanguage()
{
    std::wstring name; // "de_DE.UTF-8"; LANGUAGE may list several
    for (const char* variable : {"LANGUAGE", "LC_ALL", "LC_MESSAGES", "LANG"}) {
        if (const char* value = std::getenv(variable); value && name.empty())
            name = FromUtf8(value);
    }
    const bool traditional = name.starts_with(L"zh_TW") || name.starts_with(L"zh_HK");
    const std::wstring code = traditional ? L"ZH-HANT" : name.substr(0, name.find_first_of(L"_.:@"));
    for (const LanguageModule& module : modules) {
        if (EqualsIgnoreCase(module.code, code) && GetAppFolderFile(Format(L"Lang/%s", module.file)).Exists())
            return std::wstring(module.code);
    }
    return L"EN";
}

CVX_FilePath FindLocalizedHtmlPage(std::wstring_view page, const CVX_FilePath& folder)
{
    const std::wstring& code = GetPreferences().language_code;
    CVX_FilePath path;
    path.CombineFolder(Format(L"%s_%s.html", page, code), folder);
    if (code.empty() || code == L"EN" || !path.Exists())
        path.CombineFolder(Format(L"%s.html", page), folder);
    return path;
}

std::wstring TranslateName(std::wstring_view name)
{
    const std::wstring english(name);
    const auto text = FindResourceData(GetLanguageModule(), L"NAME", english.c_str());
    return text.empty() ? english : FromUtf8({reinterpret_cast<const char*>(text.data()), text.size()});
}
