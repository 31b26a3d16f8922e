#include "ui/main_window/updates.h"

#include "foundation/settings/preferences.h"
#include "foundation/xml/attributes.h"
#include "foundation/xml/reader.h"
#include "resources/strings/main_window.h"
#include "resources/strings/online.h"
#include "ui/toolkit/message_box.h"
#include "ui/toolkit/progress_hud.h"
#include "web/inet_url.h"

#include <cwchar>

namespace {

void FindNewest(const CVX_XmlElement& element, std::optional<ProgramVersion>& newest)
{
    std::wstring text;
    ProgramVersion version;
    if ((element.IsNamed("item") || element.IsNamed("enclosure")) && ReadAttribute(element, "version", text) &&
        std::swscanf(text.c_str(), L"%5d.%5d", &version.major, &version.minor) >= 1)
        newest = std::max(newest.value_or(version), version);
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element))
        FindNewest(child, newest);
}

} // namespace

std::optional<ProgramVersion> ReadNewestVersion(std::string_view feed)
{
    CVX_XmlReader reader(DocumentType::Refused);
    std::optional<ProgramVersion> newest;
    if (reader.OpenMemory(feed))
        FindNewest(reader.GetRoot(), newest);
    return newest;
}

std::wstring GetUpdateFeedAddress()
{
    const std::wstring host = UPDATE_FEED_HOST; // cmake/Settings.cmake
    const wchar_t* name = GetPreferences().edition_bundle == 1 ? L"appcast_orvelle_bundle1" : L"appcast_orvelle_win64";
    return host.empty() ? L"" : L"https://" + host + L"/download/" + name + L".xml";
}

std::optional<ProgramVersion> ReadUpdateFeed(const std::wstring& feed_address, int timeout_seconds)
{
    if (feed_address.empty())
        return std::nullopt;
    CVX_InetUrl feed(feed_address);
    feed.timeout = timeout_seconds;
    return feed.Get() && feed.status == 200 ? ReadNewestVersion(feed.response) : std::nullopt;
}

void CheckForUpdates(CVX_Window owner, const std::wstring& feed_address)
{
    const CVX_MessageBox box{owner, MB_ICONINFORMATION};
    if (feed_address.empty()) {
        ShowMessageBoxById(box, text::SoftwareUpdate, text::ThisCopyOfTheSoftwareDoes, MAKER_WEB_ADDRESS);
        return;
    }
    std::optional<ProgramVersion> newest;
    RunWorker({.parent = owner}, [&] { newest = ReadUpdateFeed(feed_address, 15); });
    if (!newest)
        ShowErrorMessageById(owner, text::SoftwareUpdate, text::TheListOfVersionsCouldNot);
    else if (*newest > ProgramVersion{program_version_major, program_version_minor})
        ShowMessageBoxById(box, text::SoftwareUpdate, text::AMoreRecentVersionOfThe, MAKER_WEB_ADDRESS);
    else
        ShowMessageBoxById(box, text::SoftwareUpdate, text::YouAreUsingTheMostRecent, program_version_major,
                           program_version_minor);
}
