// A web page in a dialog: hints, help, the store. In a template: own 1457 "WNDCLASS_WEBBROWSER".
#pragma once

#include "foundation/file_path.h"
#include "platform/web/web_view.h"
#include "ui/toolkit/drawn_control.h"

#include <deque>

struct WebDownload {
    std::wstring name; // as the server says, without any folder
    CVX_FilePath file; // a temporary one, which the listener may move or delete at the end
    uint64_t received = 0, expected = 0;
};

// Without a window, or on a system without the web engine, it goes nowhere.
class CVX_WebBrowserControl : public DrawnControl {
public:
    CVX_WebBrowserControl() : DrawnControl(L"WNDCLASS_WEBBROWSER") { takes_focus_ = false; }

    // Before the first page: links open in the user's browser, and the page stays.
    void SetHandleEvents(bool handle) { handle_events_ = handle; }

    // Before the first page: what in addresses signs the user in, and is kept from others.
    void SetSecret(std::string secret) { secret_ = std::move(secret); }

    bool Navigate(std::wstring_view address);
    bool NavigateToFile(const CVX_FilePath& file);
    void GoBack();
    void GoForward();
    void Refresh();
    void ClearBackHistory();

protected:
    virtual bool TakesKeys() const { return true; } // after a click into the page

    // Files that pages deliver are only fetched for a subclass that says so.
    virtual bool TakesDownloads() const { return false; }
    virtual void OnDownloadBegin(const WebDownload&) {}
    virtual void OnDownloadProgress(const WebDownload&) {}
    virtual void OnDownloadComplete(const WebDownload&, bool /*succeeded*/) {}

    void OnPaint(HDC dc) override;
    std::optional<LRESULT> OnMessage(UINT message, WPARAM first, LPARAM second) override;

private:
    void Handle(const WebEvent& event);

    bool handle_events_ = false;
    bool engine_missing_ = false;
    std::string secret_;
    std::deque<WebEvent> events_;
    std::shared_ptr<WebEngine> view_;
};

// A link of a page that somebody else wrote: only web and mail addresses are opened.
bool OpenLink(std::wstring_view address);
