// The store's pages in a window of the program, which hands the orders that they deliver to the download manager.
#pragma once

#include "ui/toolkit/control_anchors.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/web_browser.h"
#include "ui/toolkit/dialog.h"

#include <array>

class OnlineServices;

// A page below buttons for its home and its history. Closing only hides it.
class BrowserWindow : public CVX_Dialog {
public:
    void Show(); // in front

protected:
    enum Button { Home, Back, Forward, Refresh };

    // The buttons stand in that order; `{}` for one that the template lacks.
    void BindBrowser(CVX_WebBrowserControl& browser, ItemId item, std::array<ItemId, 4> buttons);
    virtual void GoHome() = 0;

private:
    bool OnCommand(ItemId id, Notice notice) override;
    bool OnClose() override;
    void OnSize(int width, int height) override;

    CVX_WebBrowserControl* browser_ = nullptr;
    std::array<CVX_ControlButton, 4> buttons_;
    ControlAnchors anchors_;
    SIZE first_size_;
};

class CVX_VornStoreDialog : public BrowserWindow {
public:
    explicit CVX_VornStoreDialog(OnlineServices& online); // for the user who is signed in now

    void Navigate(std::wstring_view address) { browser_.Navigate(address); }

private:
    struct Browser : CVX_WebBrowserControl {
        explicit Browser(OnlineServices& services) : online(services) {}
        bool TakesDownloads() const override { return true; }
        void OnDownloadComplete(const WebDownload& download, bool succeeded) override;

        OnlineServices& online;
    };

    void OnInitDialog() override;
    void GoHome() override;

    Browser browser_;
};
