// What the main window has of the maker's service: the accounts, and the windows that work with them.
#pragma once

#include "library/databases.h"
#include "library/online/online_account.h"
#include "platform/system/types.h"
#include "ui/toolkit/window.h"

#include <array>

class CVX_VornDownloadManagerDialog;
class CVX_VornPublishDialog;
class CVX_VornStoreDialog;
class CVX_VornWorkspaceUI;
struct WebDownload;

// Windows are made when they are first needed. Without a service, each command says that none is set.
class OnlineServices {
public:
    explicit OnlineServices(CVX_VornWorkspaceUI& owner);
    ~OnlineServices(); // downloads that still run are cancelled

    // Accounts
    void LoadSavedLogins();
    CVX_VornOnlineAccount& GetAccount(AccountKind kind) { return accounts_[kind]; }
    void ToggleLogin(AccountKind kind, CVX_Window owner);

    // Store and downloads
    void OpenStore();
    void OpenWebPage(std::wstring_view address); // of the store, as the user who is signed in
    void AskForMissingDesigns(int32_t project_id, const std::vector<int32_t>& design_ids);
    void TakeStoreDownload(const WebDownload& download, bool succeeded); // an order goes to the downloads
    void OpenOrderFile(const CVX_FilePath& file);
    void ResumeDownloads(); // which an earlier run has left
    void ShowDownloads();
    void ShowSyncLibraryDialog();
    CVX_VornDownloadManagerDialog& GetDownloadManager(AccountKind kind);

    // Uploads
    void OnShareProject();
    void OnPublish();

    // For the sync check
    struct OwnedIds {
        std::vector<uint32_t> designs, projects;
    };
    OwnedIds CollectOwnedIds(ContentTypes types); // of the files that are still there

    CVX_VornWorkspaceUI& workspace;

private:
    void OnUserChanged(AccountKind kind);
    void ShowStorePage(std::wstring_view address);
    void EnterDownloads(const CVX_FilePathList& files);

    std::array<CVX_VornOnlineAccount, 2> accounts_;
    std::array<std::unique_ptr<CVX_VornDownloadManagerDialog>, 2> download_managers_;
    std::unique_ptr<CVX_VornStoreDialog> store_;
    std::unique_ptr<CVX_VornPublishDialog> publisher_;
    bool signing_in_ = false; // for an order
};
