// What the program and the module with the web engine (src/modules/web_view.cpp) know of each other.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

using GtkWidget = struct _GtkWidget;

struct WebEvent {
    enum class Kind { LinkClicked, DownloadBegin, DownloadProgress, DownloadEnd } kind;
    std::string address{};
    std::string name{}; // that the server gives a download
    std::string file{}; // into which it goes
    uint64_t received = 0, expected = 0;
    bool succeeded = false; // at its end
};

struct WebOptions {
    bool keeps_links_out = false;               // a click on a link is reported and not followed
    std::function<std::string()> name_download; // a new file's path; without it nothing is downloaded
    std::function<void(WebEvent)> report;       // only queues
    bool takes_keys = true;                     // once it is clicked; else they stay the dialog's

    // A part of addresses that signs the user in. It only goes to the host of the first page, over HTTPS, and never
    // stays in a page's address, which other servers may be told.
    std::string secret{};
    // In place of a page that can't be reached. Its link to `again` tries that page once more.
    std::function<std::string()> write_failure_page{};
    static constexpr char again[] = "again:";
};

class WebEngine {
public:
    virtual ~WebEngine() = default;

    virtual void Navigate(const std::string& address) = 0;
    virtual void GoBack() = 0;
    virtual void GoForward() = 0;
    virtual void Reload() = 0;
    virtual void ClearBackHistory() = 0;

    virtual GtkWidget* GetWidget() { return nullptr; } // visible from its first page on
    virtual void SetZoom(double) {}
};

// The module's one entry, by the name "CreateWebEngine". The caller owns the result.
using WebEngineMaker = WebEngine* (*)(const WebOptions& options);
