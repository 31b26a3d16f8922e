// A web page over a window. The engine is large, so it is loaded when the first page is shown.
#pragma once

#include "platform/system/types.h"
#include "platform/web/web_engine.h"

#include <memory>
#include <vector>

// It covers the window's client area and goes where that goes, above all its siblings. The window must outlive it.
// Null when the engine's module is missing. Without a display it is a RecordedWebView.
std::shared_ptr<WebEngine> CreateWebView(HWND window, const WebOptions& options);

// For tests: knows where it was sent, and plays what pages do.
class RecordedWebView : public WebEngine {
public:
    static RecordedWebView* Over(HWND window);

    RecordedWebView(HWND window, WebOptions options);
    ~RecordedWebView() override;

    void Navigate(const std::string& address) override;
    void GoBack() override { at_ -= at_ > 1; }
    void GoForward() override { at_ += at_ < history_.size(); }
    void Reload() override {}
    void ClearBackHistory() override;

    std::string GetAddress() const { return at_ ? history_[at_ - 1] : ""; }
    void ClickLink(const std::string& address);
    void Download(const std::string& name, const std::string& bytes);

private:
    HWND window_;
    WebOptions options_;
    std::vector<std::string> history_;
    size_t at_ = 0; // from 1
};
