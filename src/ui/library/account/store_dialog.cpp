#include "ui/library/account/store_dialog.h"

#include "library/online/online_service.h"
#include "resources/dialogs/online.h"
#include "resources/icons.h"
#include "resources/texts.h"
#include "ui/library/account/download_manager.h"
#include "ui/library/account/login_dialog.h"
#include "ui/library/account/online_services.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/workspace.h"

#include <algorithm>
#include <utility>

// ---- Any browser window ----

void BrowserWindow::Show()
{
    CVX_Window::Show();
    BringToTop();
}

void BrowserWindow::BindBrowser(CVX_WebBrowserControl& browser, int item, std::array<int, 4> buttons)
{
    constexpr IconId icons[] = {icon::Home, icon::Back, icon::Forward, icon::RefreshPage};
    for (size_t i = 0; i < buttons.size(); i++) {
        if (buttons[i] && buttons_[i].Attach(buttons[i], *this))
            buttons_[i].SetIconById(icons[i]);
    }
    browser_ = &browser;
    browser.Attach(item, *this);
    first_size_ = GetSize();
    anchors_.Add(browser, anchor::GrowWidth | anchor::GrowHeight);
}

bool BrowserWindow::OnCommand(int id, Notice)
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
    anchors_.ApplyControlAnchors(std::max(width - first_size_.cx, 0), std::max(height - first_size_.cy, 0));
}

// ---- The store ----

CVX_VornStoreDialog::CVX_VornStoreDialog(OnlineServices& online) : online_(online)
{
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

void CVX_VornStoreDialog::Browser::OnDownloadComplete(const WebDownload& download, bool succeeded)
{
    store.HandOverDownload(download, succeeded);
}

// Orders of both types are the sharing account's.
void CVX_VornStoreDialog::HandOverDownload(const WebDownload& download, bool succeeded)
{
    if (!succeeded) {
        download.file.Delete();
        return ShowErrorMessageById(*this, text::Error, text::TheDownloadFromTheStoreHas);
    }
    if (!CVX_FilePath(download.name).HasExtension({L"vornorder", L"vornorder2"}))
        return;
    pending_orders_.Add(download.file);
    if (std::exchange(signing_in_, true))
        return;

    // Without a connection the order can be read all the same, and waits in the queue.
    CVX_VornOnlineAccount& account = online_.GetAccount(SharingAccount);
    const bool can_read = account.IsReady() || SignInAgain(account, *this) != online_code::WrongPassword ||
                          ShowLoginDialog(online_.workspace, account, *this);
    signing_in_ = false;
    if (!can_read)
        return;
    for (const CVX_FilePath& order : std::exchange(pending_orders_, {}))
        online_.GetDownloadManager(SharingAccount)
            .ProcessOrderFile(order, CVX_VornDownloadManagerDialog::OrderFile::Delete, *this);
}
