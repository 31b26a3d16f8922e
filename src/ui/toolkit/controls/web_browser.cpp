#include "ui/toolkit/controls/web_browser.h"

#include "foundation/language.h"
#include "foundation/user_folders.h"
#include "platform/drawing/theme.h"
#include "platform/system/format.h"
#include "platform/system/resource.h"
#include "platform/system/text.h"
#include "platform/windows/shell.h"
#include "resources/strings/general.h"

namespace {

constexpr UINT event_message = WM_APP;

std::string NameDownloadFile()
{
    static int count = 0;
    return ToUtf8(GetOwnTempFilePath(Format(L"_dlcache_%d.bin", count++)).GetPath());
}

std::string ColorOf(COLORREF color)
{
    return ToUtf8(Format(L"rgb(%d,%d,%d)", GetRValue(color), GetGValue(color), GetBValue(color)));
}

std::string WriteFailurePage()
{
    return "<html><body style='font-family:sans-serif;text-align:center;padding-top:20%;background:" +
           ColorOf(theme::Field) + ";color:" + ColorOf(theme::Text) + "'><p>" +
           ToUtf8(TranslateName(L"This page can't be reached. Check your connection to the Internet.")) +
           "</p><a href='" + WebOptions::again +
           "' style='text-decoration:none;padding:6px 14px;border-radius:4px;background:" + ColorOf(theme::Face) +
           ";color:" + ColorOf(theme::Text) + "'>" + ToUtf8(TranslateName(L"Try again")) + "</a></body></html>";
}

std::wstring WithoutFolders(const std::wstring& name)
{
    const std::wstring last = name.substr(name.find_last_of(L"/\\") + 1);
    return last == L"." || last == L".." ? L"" : last;
}

} // namespace

bool OpenLink(std::wstring_view address)
{
    constexpr size_t longest = 2047;
    const std::wstring_view scheme = address.substr(0, address.find(L':'));
    const bool is_safe =
        EqualsIgnoreCase(scheme, L"http") || EqualsIgnoreCase(scheme, L"https") || EqualsIgnoreCase(scheme, L"mailto");
    return is_safe && scheme != address && address.size() <= longest && ShellExecuteW(address);
}

bool CVX_WebBrowserControl::Navigate(std::wstring_view address)
{
    if (!view_ && GetWindow()) {
        const auto report = [this](WebEvent event) {
            events_.push_back(std::move(event));
            PostMessageW(GetWindow(), event_message);
        };
        view_ = CreateWebView(GetWindow(), {handle_events_, TakesDownloads() ? NameDownloadFile : nullptr, report,
                                            TakesKeys(), secret_, WriteFailurePage});
        engine_missing_ = !view_;
        Invalidate();
    }
    if (view_)
        view_->Navigate(ToUtf8(address));
    return view_ != nullptr;
}

bool CVX_WebBrowserControl::NavigateToFile(const CVX_FilePath& file)
{
    std::wstring address = L"file://";
    for (const wchar_t letter : file.GetPath()) {
        const bool has_meaning = letter <= L' ' || std::wstring_view(L"%#?\\").find(letter) != std::wstring_view::npos;
        address += has_meaning ? Format(L"%%%02X", static_cast<int>(letter)) : std::wstring(1, letter);
    }
    return Navigate(address);
}

void CVX_WebBrowserControl::GoBack()
{
    if (view_)
        view_->GoBack();
}

void CVX_WebBrowserControl::GoForward()
{
    if (view_)
        view_->GoForward();
}

void CVX_WebBrowserControl::Refresh()
{
    if (view_)
        view_->Reload();
}

void CVX_WebBrowserControl::ClearBackHistory()
{
    if (view_)
        view_->ClearBackHistory();
}

void CVX_WebBrowserControl::OnPaint(HDC dc)
{
    constexpr int margin = 12;
    const CVX_Rect area = GetClientRect();
    theme::FillArea(dc, area, theme::Field);
    SetTextColor(dc, theme::QuietText);
    SetBkMode(dc, TRANSPARENT);
    DrawTextW(dc, engine_missing_ ? ProgramText(text::ThisPageCantBeShownThe) : TranslateName(L"Please Wait..."),
              RECT{margin, margin, area.right - margin, area.bottom}, DT_WORDBREAK); // the first page takes seconds
}

std::optional<LRESULT> CVX_WebBrowserControl::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    if (message == WM_DESTROY) {
        view_.reset();
        events_.clear();
    }
    if (message != event_message || events_.empty())
        return DrawnControl::OnMessage(message, first, second);
    const WebEvent event = std::move(events_.front());
    events_.pop_front();
    Handle(event);
    return 0;
}

void CVX_WebBrowserControl::Handle(const WebEvent& event)
{
    const WebDownload download{WithoutFolders(FromUtf8(event.name)), CVX_FilePath(FromUtf8(event.file)), event.received,
                               event.expected};
    switch (event.kind) {
    case WebEvent::Kind::LinkClicked: OpenLink(FromUtf8(event.address)); break;
    case WebEvent::Kind::DownloadBegin: OnDownloadBegin(download); break;
    case WebEvent::Kind::DownloadProgress: OnDownloadProgress(download); break;
    case WebEvent::Kind::DownloadEnd: OnDownloadComplete(download, event.succeeded); break;
    }
}
