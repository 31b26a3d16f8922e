/*
 * Compares the user's library with the purchases that the store knows, and lets him tick what to
 * download. The dialog chains two requests: a login with the saved credentials, then the sync
 * check, which fills the caller's queue. Each reply handler starts the next step or ends the
 * dialog on failure. On OK the unticked items are removed, so the queue holds just what was
 * chosen.
 */
#include "ui/library/account/sync_dialog.h"

#include "library/online/download_queue.h"
#include "resources/dialogs/online.h"
#include "resources/strings/online.h"
#include "ui/library/account/login_dialog.h"
#include "ui/library/account/online_services.h"
#include "ui/library/account/request_dialog.h"
#include "ui/toolkit/control_anchors.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/toolkit/controls/progress_bar.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/workspace/workspace.h"

namespace {

class CVX_VornMissingDesignsDialogVorn : public RequestDialog {
public:
    CVX_VornMissingDesignsDialogVorn(OnlineServices& online, ContentTypes kinds, CVX_VornDownloadQueue& missing)
        : online_(online), kinds_(kinds), missing_(missing), account_(missing.GetAccount())
    {
    }

private:
    using enum dialog::sync_library::Item;

    void OnInitDialog() override
    {
        list_.Attach(List, *this);
        status_.Attach(Status, *this);
        busy_.Attach(Busy, *this);
        download_.Attach(IDOK, *this);
        list_.ShowCheckBoxes();
        list_.AddColumnById(text::Name, 300);
        list_.AddColumnById(text::Type, 90);
        busy_.SetMarquee(true);

        first_size_ = GetSize();
        anchors_.Add(list_, anchor::GrowWidth | anchor::GrowHeight);
        anchors_.Add(busy_, anchor::MoveY);
        for (const ItemId button : {IDOK, IDCANCEL})
            anchors_.Add(Item(button), anchor::MoveX | anchor::MoveY);

        // Readiness is read here, before the worker starts. An account that is ready still goes
        // through Send, so both cases continue in OnLoginReply.
        Send(
            [this, ready = account_.IsReady()](CVX_VornPublishProgress& progress) {
                return ready ? online_code::Success : account_.session.LoginWithSavedCredentials(progress);
            },
            [this](int32_t code) { OnLoginReply(code); });
    }

    void OnLoginReply(int32_t code)
    {
        // A failed saved login isn't the end: AskToSignIn gets the code and may still make the
        // account ready. Only if that fails too is the dialog cancelled.
        if (code != online_code::Success && !AskToSignIn(online_.workspace, account_, *this, code))
            return EndModal(IDCANCEL);
        // The owned ids are collected while the closure is being built, so on this thread and not
        // on the worker. The queue belongs to the worker until OnSyncReply runs. A check without a
        // value counts as NoReply.
        Send(
            [this, owned = online_.CollectOwnedIds(kinds_)](CVX_VornPublishProgress& progress) {
                return account_.session.SyncCheck(kinds_, owned.designs, owned.projects, missing_, progress)
                    .value_or(online_code::NoReply);
            },
            [this](int32_t result) { OnSyncReply(result); });
    }

    void OnSyncReply(int32_t code)
    {
        busy_.SetMarquee(false);
        busy_.Show(false);
        if (code != online_code::Success) {
            ShowSessionError(*this, code);
            return EndModal(IDCANCEL);
        }
        // Rows are appended in the order of the queue, and ControlsToData relies on row and item
        // having the same position. Sorting the list would break that.
        for (const CVX_VornDownloadItem& item : missing_.GetItems()) {
            const int row = list_.InsertItem({.index = list_.GetItemCount(), .text = item.name});
            list_.SetItem({.index = row, .checked = true});
            list_.SetItem({row, 1, item.type});
        }
        status_.SetTextById(missing_.GetItems().empty() ? text::YourLibraryIsUpToDate
                                                        : text::YourLibraryLacksThesePurchases);
        download_.Enable(!missing_.GetItems().empty());
    }

    bool ControlsToData() override
    {
        // Refuses OK while there is nothing to download.
        if (!download_.IsEnabled())
            return false;
        // Goes backwards so that a removal doesn't shift the rows still to be tested. With A, B
        // and C and only B unticked, row 2 stays, row 1 removes B, and row 0 is still A.
        for (int row = list_.GetItemCount() - 1; row >= 0; row--) {
            if (list_.GetItem(row)->checked != true)
                missing_.RemoveItem(*std::next(missing_.GetItems().begin(), row));
        }
        return true;
    }

    void OnSize(int width, int height) override
    {
        anchors_.ApplyControlAnchors(std::max(width - first_size_.cx, 0), std::max(height - first_size_.cy, 0));
    }

    OnlineServices& online_;
    const ContentTypes kinds_;
    CVX_VornDownloadQueue& missing_;
    CVX_VornOnlineAccount& account_;
    CVX_ControlListView list_;
    CVX_ControlStaticText status_;
    CVX_ControlProgressBar busy_;
    CVX_ControlButton download_;
    ControlAnchors anchors_;
    SIZE first_size_;
};

} // namespace

bool RunSyncLibraryDialog(OnlineServices& online, ContentTypes kinds, CVX_VornDownloadQueue& missing)
{
    CVX_VornMissingDesignsDialogVorn dialog(online, kinds, missing);
    // OK with every item unticked leaves an empty queue and counts as a refusal.
    return dialog.Run(dialog::sync_library::Template, online.workspace) == IDOK && !missing.GetItems().empty();
}
