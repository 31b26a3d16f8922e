#include "ui/library/account/download_manager.h"

#include "foundation/language.h"
#include "library/online/online_account.h"
#include "library/online/online_service.h"
#include "resources/dialogs/online.h"
#include "resources/strings/online.h"
#include "ui/library/account/login_dialog.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/workspace.h"

#include <algorithm>
#include <utility>

using Manager = CVX_VornDownloadManagerDialog;
using State = CVX_VornDownloadItem::State;

namespace {

using enum dialog::download_manager::Item;

class CVX_VornDesignsNotPurchasedDialog : public CVX_Dialog {
public:
    explicit CVX_VornDesignsNotPurchasedDialog(std::vector<std::wstring> titles) : titles_(std::move(titles)) {}

private:
    void OnInitDialog() override
    {
        list_.Attach(List, *this);
        list_.AddColumnById(text::Title, list_.GetWidth() - theme::ScrollBarWidth);
        for (const std::wstring& title : titles_)
            list_.InsertItem({.index = list_.GetItemCount(), .text = title});
    }

    const std::vector<std::wstring> titles_;
    CVX_ControlListView list_;
};

std::wstring DescribeState(const CVX_VornDownloadItem& item, int percentage)
{
    switch (item.state) {
    case State::Waiting: return ProgramText(text::Waiting);
    case State::Running: return Format(L"%d%%", percentage);
    case State::Done: return ProgramText(text::Done);
    case State::Failed:
        return item.result == online_code::NotPurchased
                   ? TranslateName(L"File has not been purchased")
                   : ProgramText(item.result == online_code::NoLongerThere ? text::TheStoreNoLongerHasIt
                                                                           : text::Failed);
    default: return ProgramText(text::Cancelled);
    }
}

} // namespace

Manager::CVX_VornDownloadManagerDialog(CVX_VornWorkspaceUI& workspace, CVX_VornOnlineAccount& account)
    : queue(account), workspace_(workspace), refresh_timer_(workspace, [this] { OnTick(); })
{
    queue.OnItemFinished = [this](const CVX_VornDownloadItem& item) {
        if (item.state == State::Done)
            filed_.Add(item.file);
        else if (item.result == online_code::NotPurchased)
            not_purchased_.push_back(item.name);
    };
    queue.TakeUpOrders();
}

// ---- Orders and downloads ----

void Manager::Show()
{
    if (!HasWindow() && CreateModeless(dialog::download_manager::Template, workspace_))
        CenterInWindow(workspace_);
    RefreshList();
    CVX_Window::Show();
    BringToTop();
}

void Manager::StartDownloads()
{
    if (!queue.IsRunning() && SignIn(workspace_, queue.GetAccount(), *this) && queue.StartNext())
        refresh_timer_.Repeat(500);
    RefreshList();
}

void Manager::Resume()
{
    const auto& items = queue.GetItems();
    if (std::ranges::count(items, State::Waiting, &CVX_VornDownloadItem::state) == 0 || !queue.StartNext())
        return;
    refresh_timer_.Repeat(500);
}

bool Manager::AddOrderFile(const CVX_FilePath& file)
{
    if (!NeedOnlineService(workspace_))
        return false;
    Show();
    if (!SignIn(workspace_, queue.GetAccount(), *this))
        return false;
    CVX_VornDownloadQueue order(queue.GetAccount());
    if (!order.ReadOrderFile(file)) {
        ShowOrderError(*this);
        return false;
    }
    queue.MergeItems(order);
    StartDownloads();
    return true;
}

void ShowOrderError(CVX_Window owner)
{
    const bool has_password = !GetOnlineService().order_password.empty();
    ShowErrorMessageById(owner, text::Error,
                         has_password ? text::TheOrderCouldNotBeRead : text::TheOrderCouldNotBeReadNo);
}

// The library is left alone while a dialog or a drag may rely on it.
void Manager::OnTick()
{
    RefreshList();
    if (queue.IsRunning() || !workspace_.IsEnabled() || IsMouseCaptured())
        return;
    refresh_timer_.Stop();
    if (!filed_.empty())
        on_filed(std::exchange(filed_, {}));
    if (!not_purchased_.empty() && IsVisible())
        CVX_VornDesignsNotPurchasedDialog(std::exchange(not_purchased_, {}))
            .DoModal(dialog::not_purchased::Template, workspace_);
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
    list_.AddColumnById(text::Name, 240);
    list_.AddColumnById(text::Type, 80);
    list_.AddColumnById(text::Status, 180);

    first_size_ = GetSize();
    anchors_.Add(list_, anchor::GrowWidth | anchor::GrowHeight);
    for (const ItemId item : {Note, Start, Stop, Remove, ClearFinished})
        anchors_.Add(Item(item), anchor::MoveY);
    anchors_.Add(Item(IDCANCEL), anchor::MoveX | anchor::MoveY);
}

const CVX_VornDownloadItem* Manager::GetSelectedItem() const
{
    const int row = list_.GetSelectedIndex();
    return row >= 0 && row < std::ssize(queue.GetItems()) ? &*std::next(queue.GetItems().begin(), row) : nullptr;
}

// Rows stay while their number does, and with them the selection and the place in the list.
void Manager::RefreshList()
{
    if (!HasWindow())
        return;
    if (list_.GetItemCount() > std::ssize(queue.GetItems()))
        list_.DeleteAllItems();
    int row = 0;
    for (const CVX_VornDownloadItem& item : queue.GetItems()) {
        if (row == list_.GetItemCount())
            list_.InsertItem({.index = row});
        list_.SetItem({row, 0, item.name});
        list_.SetItem({row, 1, item.type});
        list_.SetItem({row++, 2, DescribeState(item, queue.GetPercentage())});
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

bool Manager::OnCommand(ItemId id, Notice)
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

void Manager::OnRowChanged(ItemId, RowChange, int)
{
    RefreshButtons();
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
