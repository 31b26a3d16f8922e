/*
 * Ties two online accounts to the windows that use them: the store, the download managers, the
 * sync check and the publishing dialogs. An order delivered by the store is kept on disk, taken up
 * by the sharing account's queue once somebody is signed in, and its finished files are passed to
 * the library's managers. A change of user runs through OnUserChanged, which resumes downloads and
 * replaces the store window. Windows are built on first use and kept in members, so code that
 * needs a download manager should ask GetDownloadManager instead of reading the array.
 */
#include "ui/library/account/online_services.h"

#include "library/managers.h"
#include "library/online/online_service.h"
#include "resources/strings/main_window.h"
#include "ui/library/account/download_manager.h"
#include "ui/library/account/login_dialog.h"
#include "ui/library/account/store_dialog.h"
#include "ui/library/account/sync_dialog.h"
#include "ui/library/library_window.h"
#include "ui/library/publishing/publish_dialog.h"
#include "ui/library/publishing/share_dialog.h"
#include "ui/toolkit/cursors.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/workspace.h"

OnlineServices::OnlineServices(CVX_VornWorkspaceUI& owner)
    : workspace(owner), accounts_{CVX_VornOnlineAccount(FirstAccount), CVX_VornOnlineAccount(SharingAccount)}
{
    // The accounts are indexed by AccountKind, so their order in the initializer must follow the
    // values of that enum. The handlers capture this object's address, so it has to stay where it
    // was constructed.
    for (const AccountKind kind : {FirstAccount, SharingAccount})
        accounts_[kind].on_user_changed = [this, kind] { OnUserChanged(kind); };
}

// Defined here because the header only forward-declares the window classes, and unique_ptr needs
// the complete types to delete them. Members go in reverse order, so the download managers are
// destroyed before the accounts they were given.
OnlineServices::~OnlineServices() = default;

// ---- Accounts ----

void OnlineServices::LoadSavedLogins()
{
    for (CVX_VornOnlineAccount& account : accounts_)
        account.LoadSavedLogin();
}

void OnlineServices::ToggleLogin(AccountKind kind, CVX_Window owner)
{
    // No record means that nobody is signed in, so the command opens the login dialog; otherwise
    // it signs out.
    if (!accounts_[kind].GetRecord()) {
        ShowLoginDialog(workspace, accounts_[kind], owner);
        return;
    }
    accounts_[kind].Logout();
    CVX_VornMyLibraryDialog::Get()->OnAccountChanged();
    workspace.Notify(Change::Preferences);
}

// What the store's window shows and buys would still be the former user's.
void OnlineServices::OnUserChanged(AccountKind kind)
{
    // Orders are taken up at once, but just by a manager that exists already; ResumeDownloads
    // below may create one.
    if (download_managers_[kind])
        download_managers_[kind]->queue.TakeUpOrders();
    // The rest is postponed because it can destroy the store window, which must not happen inside
    // a call that came from there.
    workspace.Later([this, kind] {
        ResumeDownloads();
        if (kind != SharingAccount)
            return;
        // Visibility has to be read before the reset destroys the window. After a logout there is
        // no record, so the store stays closed; after a change of user it opens again with the new
        // login.
        const bool was_shown = store_ && store_->IsVisible();
        store_.reset();
        if (was_shown && accounts_[SharingAccount].GetRecord())
            OpenStore();
    });
}

// ---- Store and downloads ----

void OnlineServices::ShowStorePage(std::wstring_view address)
{
    if (!NeedOnlineService(workspace))
        return;
    if (!store_)
        store_ = std::make_unique<CVX_VornStoreDialog>(*this);
    store_->Show();
    store_->Navigate(address);
}

void OnlineServices::OpenStore()
{
    // An existing window is just brought back with the page it had. The login token is added to
    // the address only when a new window is needed and a user is signed in.
    if (store_)
        store_->Show();
    else if (accounts_[SharingAccount].GetRecord())
        OpenWebPage(GetOnlineService().address);
    else
        ShowStorePage(GetOnlineService().address);
}

void OnlineServices::OpenWebPage(std::wstring_view address)
{
    ShowStorePage(AddSignInQuery(address, accounts_[SharingAccount].GetLoginToken()));
}

void OnlineServices::AskForMissingDesigns(int32_t project_id, const std::vector<int32_t>& design_ids)
{
    if (ShowMessageBoxById({workspace, MB_YESNO | MB_ICONWARNING}, text::Error, text::YouDoNotHaveAllFiles) != IDYES)
        return;
    // For project 5 with the designs 7 and 9 the query becomes p=5&d=2&d1=7&d2=9: d is the count,
    // and the numbered keys start at 1.
    std::wstring address = Format(L"%s/projects/project_requirements.php?p=%d&d=%d", GetOnlineService().address,
                                  project_id, static_cast<int>(design_ids.size()));
    for (int position = 0; const int32_t id : design_ids)
        address += Format(L"&d%d=%d", ++position, id);
    OpenWebPage(address);
}

CVX_VornDownloadManagerDialog& OnlineServices::GetDownloadManager(AccountKind kind)
{
    // A reference to the slot itself, so that the manager made below stays in the array and later
    // calls return the same one.
    std::unique_ptr<CVX_VornDownloadManagerDialog>& manager = download_managers_[kind];
    if (!manager) {
        manager = std::make_unique<CVX_VornDownloadManagerDialog>(workspace, accounts_[kind]);
        manager->on_filed = [this](const CVX_FilePathList& files) { EnterDownloads(files); };
    }
    return *manager;
}

// Orders of both types are the sharing account's. They wait on the disk until the user has signed in.
void OnlineServices::TakeStoreDownload(const WebDownload& download, bool succeeded)
{
    if (!succeeded) {
        download.file.Delete();
        return ShowErrorMessageById(workspace, text::Error, text::TheDownloadFromTheStoreHas);
    }
    if (!CVX_FilePath(download.name).HasExtension({L"vornorder", L"vornorder2"}))
        return;
    // The order is put away before any question about signing in, so it is still there if the user
    // declines.
    const CVX_FilePath order = KeepOrder(download.file);
    // The login dialog is modal, and a further order can arrive while it is open. That call stops
    // here with its order kept, and the outer call takes up both after the login.
    if (std::exchange(signing_in_, true))
        return;
    CVX_VornOnlineAccount& account = accounts_[SharingAccount];
    const bool can_read = account.GetRecord() || ShowLoginDialog(workspace, account, workspace);
    // Cleared before the result is tested, so that a declined login doesn't keep the next order
    // from asking again.
    signing_in_ = false;
    if (!can_read)
        return;
    CVX_VornDownloadManagerDialog& manager = GetDownloadManager(SharingAccount);
    manager.queue.TakeUpOrders();
    // An order file that is still there after the queue has taken up its orders was not accepted.
    if (order.Exists())
        return ShowOrderError(workspace);
    manager.Show();
    manager.StartDownloads();
}

void OnlineServices::ResumeDownloads()
{
    for (const AccountKind kind : {FirstAccount, SharingAccount}) {
        // Tests the address directly, as NeedOnlineService would show a message although the user
        // has asked for nothing.
        if (accounts_[kind].GetRecord() && !GetOnlineService().address.empty())
            GetDownloadManager(kind).Resume();
    }
}

void OnlineServices::ShowDownloads()
{
    CVX_VornDownloadManagerDialog &first = GetDownloadManager(FirstAccount),
                                  &second = GetDownloadManager(SharingAccount);
    // At least one window appears: the first if it has items, the second if it has items or the
    // first has none. With both queues empty, that is the second.
    const bool has_first = !first.queue.GetItems().empty();
    if (has_first)
        first.Show();
    if (!has_first || !second.queue.GetItems().empty())
        second.Show();
}

void OnlineServices::OpenOrderFile(const CVX_FilePath& file)
{
    // Here the extension selects the account, unlike in TakeStoreDownload, where both extensions
    // belong to the sharing account.
    GetDownloadManager(file.HasExtension({L"vornorder2"}) ? SharingAccount : FirstAccount).AddOrderFile(file);
}

void OnlineServices::ShowSyncLibraryDialog()
{
    constexpr ContentTypes designs_and_projects = ContentType::SecondGenerationDesigns | ContentType::Projects;
    // A separate queue collects the candidates, so a cancelled dialog leaves the real download
    // queue untouched. It is merged only after the user has confirmed.
    CVX_VornDownloadQueue missing(accounts_[SharingAccount]);
    if (!NeedOnlineService(workspace) || !RunSyncLibraryDialog(*this, designs_and_projects, missing))
        return;
    CVX_VornDownloadManagerDialog& manager = GetDownloadManager(SharingAccount);
    manager.queue.MergeItems(missing);
    manager.Show();
    manager.StartDownloads();
}

// ---- Uploads ----

void OnlineServices::OnShareProject()
{
    if (NeedOnlineService(workspace))
        RunShareProjectDialog(workspace, accounts_[SharingAccount]);
}

void OnlineServices::OnPublish()
{
    if (!NeedOnlineService(workspace))
        return;
    if (!publisher_)
        publisher_ = std::make_unique<CVX_VornPublishDialog>(*this);
    publisher_->Show();
}

// ---- The library ----

OnlineServices::OwnedIds OnlineServices::CollectOwnedIds(ContentTypes types)
{
    OwnedIds owned;
    ContentLibrary* library = GetContentLibrary();
    const WaitCursor wait;
    // Indexing comes first, then the purge of records whose files are gone, and the ids are read
    // last. Collecting earlier would miss files not yet indexed or count ones that no longer
    // exist.
    library->designs.IndexLibraryFolders(); // what lies in folders that were never opened isn't missing
    library->projects.IndexLibraryFolders();
    library->databases.PurgeMissingFiles(types);
    library->databases.projects.PurgeMissingFiles(ContentType::Projects);
    library->databases.CollectFileIds(owned.designs, types);
    library->databases.projects.GetFileIdsByType(owned.projects, types & ContentType::Projects);
    return owned;
}

// Each branch takes only the files of its own kind and folders.
void OnlineServices::EnterDownloads(const CVX_FilePathList& files)
{
    for (const CVX_FilePath& file : files) {
        // Each file is offered to all three managers; one that doesn't import it returns null and
        // is passed over. The views are refreshed once, after the whole list.
        for (const LibraryKind kind : {LibraryKind::Designs, LibraryKind::Projects, LibraryKind::Patterns}) {
            CVX_VornMyLibraryManager& manager = GetContentLibrary()->GetManager(kind);
            if (const CVX_VornFileEntry* entry = manager.ImportFile(file))
                manager.AddRecentDownload(*entry);
        }
    }
    CVX_VornMyLibraryDialog::Get()->RefreshViews(true);
    workspace.ReloadFonts();
}
