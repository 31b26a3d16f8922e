#include "foundation/language.h"

#include "foundation/settings/preferences.h"
#include "foundation/user_folders.h"
#include "platform/system/format.h"
#include "platform/windows/resource.h"

#include <algorithm>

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

CVX_FilePath FindLocalizedHtmlPage(std::wstring_view page, const CVX_FilePath& folder)
{
    const std::wstring& code = GetPreferences().language_code;
    CVX_FilePath path;
    path.CombineFolder(Format(L"%s_%s.html", page, code), folder);
    if (code.empty() || code == L"EN" || !path.Exists())
        path.CombineFolder(Format(L"%s.html", page), folder);
    return path;
}
