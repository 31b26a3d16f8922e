#include "foundation/language.h"
#include "foundation/settings/preferences.h"
#include "foundation/user_folders.h"
#include "platform/system/system.h"
#include "platform/windows/shell.h"
#include "resources/strings/main_window.h"
#include "ui/main_window/dialogs/about_box.h"
#include "ui/main_window/main_window.h"
#include "ui/main_window/system_report.h"
#include "ui/main_window/updates.h"
#include "ui/main_window/web_addresses.h"
#include "ui/toolkit/message_box.h"

namespace {

void OnAbout(MainWindow& window)
{
    CVX_XAppAboutBox().Run(window);
}

void OpenHelpFile(MainWindow& window)
{
    const std::wstring& language = GetPreferences().language_code;
    const CVX_FilePath translated = GetAppFolderFile(L"Orvelle Help " + language + L".html");
    const bool has_translation = !language.empty() && language != L"EN" && translated.Exists();
    OpenInBrowser(window, (has_translation ? translated : GetAppFolderFile(L"Orvelle Help.html")).GetPath());
}

template<const wchar_t* const& address>
void OpenPage(MainWindow& window)
{
    OpenInBrowser(window, address);
}

void WriteSystemInfo(MainWindow& window)
{
    const CVX_FilePath file = GetDesktopFilePath(L"PLENAR_SysInfo.txt");
    if (!file.WriteAll(MakeSystemReport(window, window.GetCurrentProject()), true))
        return ShowErrorMessageById(window, text::Error, text::FailedToWriteSystemInformationTo);
    ShowMessageBox({window, MB_ICONINFORMATION}, TranslateName(L"System Information"),
                   TranslateName(L"The file \"PLENAR_SysInfo.txt\" was created on your Desktop."));
    ShowInFileManager(file.GetPath());
}

void InstallDriver(MainWindow&)
{
    const std::wstring folder = GetAppFolderFile(L"Drivers").GetPath();
    StartProgram({folder + L"/TV_DPinst.exe"}, folder);
}

void ChooseLanguage(MainWindow& window, const std::wstring& code)
{
    if (!LoadLanguageModule(code))
        return ShowErrorMessageById(window, text::Error, text::ThisLanguageIsNotInstalled);
    GetPreferences().language_code = code;
    GetPreferences().language_is_chosen = true;
    ShowMessageBoxById({window, MB_ICONINFORMATION}, text::RestartRequired, text::PleaseRestartTheSoftwareForChanges);
}

void OnDefaultLanguage(MainWindow& window)
{
    ChooseLanguage(window, FindDesktopLanguage());
    GetPreferences().language_is_chosen = false;
}

constexpr Command commands[] = {
    {command::About, OnAbout, when::Always},
    {command::Help, OpenHelpFile, when::Always},
    {command::OnlineForums, OpenPage<web_address::forums>, when::Always},
    {command::OnlineVideoTutorials, OpenPage<web_address::tutorials>, when::Always},
    {command::TechnicalSupport, OpenPage<web_address::support>, when::Always},
    {command::CheckForUpdates, [](MainWindow& window) { CheckForUpdates(window); }, when::Always},
    {command::SystemInformation, WriteSystemInfo, when::Always},
    {command::InstallDriver, InstallDriver, when::Always},

    {command::LanguageDefault, OnDefaultLanguage, when::Always},
    {command::LanguageChinese, [](MainWindow& window) { ChooseLanguage(window, L"ZH"); }, when::Always},
    {command::LanguageChineseTraditional, [](MainWindow& window) { ChooseLanguage(window, L"ZH-HANT"); }, when::Always},
    {command::LanguageDutch, [](MainWindow& window) { ChooseLanguage(window, L"NL"); }, when::Always},
    {command::LanguageEnglish, [](MainWindow& window) { ChooseLanguage(window, L"EN"); }, when::Always},
    {command::LanguageFrench, [](MainWindow& window) { ChooseLanguage(window, L"FR"); }, when::Always},
    {command::LanguageGerman, [](MainWindow& window) { ChooseLanguage(window, L"DE"); }, when::Always},
    {command::LanguageItalian, [](MainWindow& window) { ChooseLanguage(window, L"IT"); }, when::Always},
    {command::LanguageJapanese, [](MainWindow& window) { ChooseLanguage(window, L"JA"); }, when::Always},
    {command::LanguagePortuguese, [](MainWindow& window) { ChooseLanguage(window, L"PT"); }, when::Always},
    {command::LanguageSpanish, [](MainWindow& window) { ChooseLanguage(window, L"ES"); }, when::Always},
};

} // namespace

CommandTable HelpCommands()
{
    return commands;
}
