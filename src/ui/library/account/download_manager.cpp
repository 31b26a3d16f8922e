#include "ui/library/account/download_manager.h"

#include "library/online/online_account.h"
#include "library/online/online_service.h"
#include "ui/library/account/login_dialog.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/workspace.h"

#include <algorithm>
#include <utility>

using Manager = CVX_VornDownloadManagerDialog;
using State = CVX_VornDownloadItem::State;

namespace {

enum Item { List = 3000, Note, Start, Stop, Remove, ClearFinished };
constexpr uintptr_t refresh_timer = 1;

class CVX_VornDesignsNotPurchasedDialog : public CVX_Dialog {
public:
    explicit CVX_VornDesignsNotPurchasedDialog(std::vector<std::wstring> titles) : titles_(std::move(titles)) {}

private:
    void OnInitDialog() override
    {
        list_.Attach(List, *this);
        list_.AddColumnById(660, list_.GetWidth() - theme::ScrollBarWidth);
        for (const std::wstring& title : titles_)
            list_.InsertItem({.index = list_.GetItemCount(), .text = title});
    }

    const std::vector<std::wstring> titles_;
    CVX_ControlListView list_;
};

std::wstring DescribeState(State state, int percentage)
{
    switch (state) {
    case State::Waiting: return ProgramText(62910);
    case State::Running: return Format(L"%d%%", percentage);
    case State::Done: return ProgramText(62911);
    case State::Failed: return ProgramText(62912);
    default: return ProgramText(62913);
    }
}

} // namespace

Manager::CVX_VornDownloadManagerDialog(CVX_VornWorkspaceUI& workspace, CVX_VornOnlineAccount& account)
    : queue(account), workspace_(workspace)
{
    queue.OnItemFinished = [this](const CVX_VornDownloadItem& item) {
        if (item.state == State::Done)
            filed_.Add(item.file);
        else if (item.result == online_code::NotPurchased)
            not_purchased_.push_back(item.name);
    };
}

// ---- Orders and downloads ----

void Manager::Show()
{
    if (!GetWindow() && CreateModeless(538, workspace_.GetWindow()))
        CenterInWindow(workspace_.GetWindow());
    RefreshList();
    ShowWindow(GetWindow(), SW_SHOW);
    BringWindowToTop(GetWindow());
}

void Manager::StartDownloads()
{
    if (!queue.IsRunning() && SignIn(workspace_, queue.GetAccount(), GetWindow()) && queue.StartNext())
        SetTimer(GetWindow(), refresh_timer, 500);
    RefreshList();
}

bool Manager::AddOrderFile(const CVX_FilePath& file)
{
    if (!NeedOnlineService(workspace_.GetWindow()))
        return false;
    Show();
    return SignIn(workspace_, queue.GetAccount(), GetWindow()) && ProcessOrderFile(file, OrderFile::Keep, GetWindow());
}

bool Manager::ProcessOrderFile(const CVX_FilePath& file, OrderFile afterwards, HWND owner)
{
    CVX_VornDownloadQueue order(queue.GetAccount());
    if (!order.ReadOrderFile(file, afterwards == OrderFile::Delete)) {
        ShowErrorMessageById(owner, 133, GetOnlineService().order_password.empty() ? 62905 : 62904);
        return false;
    }
    queue.MergeItems(order);
    Show();
    StartDownloads();
    return true;
}

// The library is left alone while a dialog or a drag may rely on it.
void Manager::OnTick()
{
    RefreshList();
    if (queue.IsRunning() || !IsWindowEnabled(workspace_.GetWindow()) || GetCapture())
        return;
    KillTimer(GetWindow(), refresh_timer);
    if (!filed_.empty())
        on_filed(std::exchange(filed_, {}));
    if (!not_purchased_.empty())
        CVX_VornDesignsNotPurchasedDialog(std::exchange(not_purchased_, {})).DoModal(608, workspace_.GetWindow());
}

// ---- The window ----

void Manager::OnInitDialog()
{
    list_.Attach(List, *this);
    note_.Attach(Note, *this);
    start_.Attach(Start, *this);
    stop_.Attach(Stop, *this);
    remove_.Attach(Remove, *this);
    clear_.Attach(ClearFinished, *this);
    list_.AddColumnById(62908, 280);
    list_.AddColumnById(655, 90);
    list_.AddColumnById(62909, 130);

    first_size_ = GetClientSize();
    anchors_.AddControlAnchor(list_, anchor::GrowWidth | anchor::GrowHeight);
    for (const Item item : {Note, Start, Stop, Remove, ClearFinished})
        anchors_.AddWindowAnchor(GetDlgItem(GetWindow(), item), anchor::MoveY);
    anchors_.AddWindowAnchor(GetDlgItem(GetWindow(), IDCANCEL), anchor::MoveX | anchor::MoveY);
}

const CVX_VornDownloadItem* Manager::GetSelectedItem() const
{
    const int row = list_.GetSelectedIndex();
    return row >= 0 && row < std::ssize(queue.GetItems()) ? &*std::next(queue.GetItems().begin(), row) : nullptr;
}

// Rows stay while their number does, and with them the selection and the place in the list.
void Manager::RefreshList()
{
    if (list_.GetItemCount() > std::ssize(queue.GetItems()))
        list_.DeleteAllItems();
    int row = 0;
    for (const CVX_VornDownloadItem& item : queue.GetItems()) {
        if (row == list_.GetItemCount())
            list_.InsertItem({.index = row});
        list_.SetItem({row, 0, item.name});
        list_.SetItem({row, 1, item.type});
        list_.SetItem({row++, 2, DescribeState(item.state, queue.GetPercentage())});
    }
    note_.Show(row == 0);
    RefreshButtons();
}

void Manager::RefreshButtons()
{
    const auto done = std::ranges::count(queue.GetItems(), State::Done, &CVX_VornDownloadItem::state);
    const CVX_VornDownloadItem* selected = GetSelectedItem();
    start_.Enable(!queue.IsRunning() && done < std::ssize(queue.GetItems()));
    stop_.Enable(queue.IsRunning());
    remove_.Enable(selected && selected->state != State::Running);
    clear_.Enable(done > 0);
}

bool Manager::OnCommand(int id, int)
{
    switch (id) {
    case Start: StartDownloads(); break;
    case Stop: queue.Stop(); break;
    case Remove:
        if (const CVX_VornDownloadItem* item = GetSelectedItem())
            queue.RemoveItem(*item);
        break;
    case ClearFinished: queue.PurgeFinished(); break;
    case IDCANCEL: return OnClose();
    default: return false;
    }
    RefreshList();
    return true;
}

bool Manager::OnNotify(int id, NMHDR& notice)
{
    if (id == List && notice.code == LVN_ITEMCHANGED)
        RefreshButtons();
    return false;
}

bool Manager::OnClose()
{
    HideIfModeless();
    return true;
}

void Manager::OnSize(int width, int height)
{
    anchors_.ApplyControlAnchors(std::max(width - first_size_.cx, 0), std::max(height - first_size_.cy, 0));
}

bool Manager::PreTranslateMessage(const MSG& message)
{
    if (message.message != WM_TIMER)
        return false;
    OnTick();
    return true;
}
