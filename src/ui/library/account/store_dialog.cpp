/*
 * Shows web pages in a modeless window with navigation buttons, and builds the store window on top
 * of that. Creating the store dialog leads to OnInitDialog, which binds the browser and buttons;
 * completed downloads then go to OnlineServices.
 */
#include "ui/library/account/store_dialog.h"

#include "library/online/online_service.h"
#include "resources/dialogs/online.h"
#include "resources/icons.h"
#include "ui/library/account/online_services.h"
#include "ui/workspace/workspace.h"

#include <algorithm>

// ---- Any browser window ----

void BrowserWindow::Show()
{
    CVX_Window::Show();
    BringToTop();
}

void BrowserWindow::BindBrowser(CVX_WebBrowserControl& browser, ItemId item, std::array<ItemId, 4> buttons)
{
    constexpr IconId icons[] = {icon::Home, icon::Back, icon::Forward, icon::RefreshPage};
    for (size_t i = 0; i < buttons.size(); i++) {
        // Skips both a button without an id and one that can't be attached. The icons above must
        // keep the order of the Button enum, which indexes the same array.
        if (buttons[i] && buttons_[i].Attach(buttons[i], *this))
            buttons_[i].SetIconById(icons[i]);
    }
    browser_ = &browser;
    browser.Attach(item, *this);
    // The size before any resizing is the base from which OnSize measures growth.
    first_size_ = GetSize();
    anchors_.Add(browser, anchor::GrowWidth | anchor::GrowHeight);
}

bool BrowserWindow::OnCommand(ItemId id, Notice)
{
    if (id == buttons_[Home].GetId())
        GoHome();
    else if (id == buttons_[Back].GetId())
        browser_->GoBack();
    else if (id == buttons_[Forward].GetId())
        browser_->GoForward();
    else if (id == buttons_[Refresh].GetId())
        browser_->Refresh();
    return true;
}

bool BrowserWindow::OnClose()
{
    HideIfModeless();
    return true;
}

void BrowserWindow::OnSize(int width, int height)
{
    // With a first width of 600, a width of 800 passes on 200 and a width of 500 passes 0, so
    // controls never shrink below their original layout.
    anchors_.ApplyControlAnchors(std::max(width - first_size_.cx, 0), std::max(height - first_size_.cy, 0));
}

// ---- The store ----

CVX_VornStoreDialog::CVX_VornStoreDialog(OnlineServices& online) : browser_(online)
{
    // The token is read once, for the present user. That is why OnlineServices discards this
    // window when the sharing account's user changes.
    browser_.SetSecret(online.GetAccount(SharingAccount).GetLoginToken());
    CreateModeless(dialog::plenar_marketplace::Template, online.workspace);
    SetWidth(950);
    SetHeight(600);
    CenterInWindow(nullptr);
}

void CVX_VornStoreDialog::OnInitDialog()
{
    using enum dialog::plenar_marketplace::Item;
    BindBrowser(browser_, Page, {HomeButton, BackButton, ForwardButton, RefreshButton});
}

void CVX_VornStoreDialog::GoHome()
{
    browser_.Navigate(GetOnlineService().address);
}

// Later, as signing in for the order closes this window.
void CVX_VornStoreDialog::Browser::OnDownloadComplete(const WebDownload& download, bool succeeded)
{
    // Captures a copy of the download and the address of the services, not this browser, which may
    // be gone when the call runs.
    online.workspace.Later(
        [this_online = &online, download, succeeded] { this_online->TakeStoreDownload(download, succeeded); });
}
