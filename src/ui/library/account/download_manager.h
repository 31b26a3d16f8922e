// The "Download Manager": a queue of purchases, as it is fetched. Closing only hides it, and the downloads go on.
#pragma once

#include "foundation/flags.h"
#include "library/online/download_queue.h"
#include "ui/toolkit/control_anchors.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/toolkit/dialog.h"
#include "ui/toolkit/timer.h"

class CVX_VornWorkspaceUI;

class CVX_VornDownloadManagerDialog : public CVX_Dialog {
public:
    CVX_VornDownloadManagerDialog(CVX_VornWorkspaceUI& workspace, CVX_VornOnlineAccount& account);

    void Show();           // in front, with the list as it is
    void StartDownloads(); // signs in first when that is needed

    void Resume(); // what waits, if anything does, without a window

    // Into the queue, which starts; signs in first when that is needed. The file stays. The user is told when it can't
    // be read.
    bool AddOrderFile(const CVX_FilePath& file);

    CVX_VornDownloadQueue queue;
    std::function<void(const CVX_FilePathList& files)> on_filed; // when the queue has come to rest

private:
    void OnInitDialog() override;
    bool OnCommand(ItemId id, Notice notice) override;
    void OnRowChanged(ItemId id, RowChange change, int row) override;
    bool OnClose() override;
    void OnSize(int width, int height) override;

    const CVX_VornDownloadItem* GetSelectedItem() const;
    void RefreshList();
    void RefreshButtons();
    void OnTick();

    CVX_VornWorkspaceUI& workspace_;
    CVX_FilePathList filed_;
    std::vector<std::wstring> not_purchased_;
    CVX_ControlListView list_;
    CVX_ControlStaticText note_;
    CVX_ControlButton start_, stop_, remove_, clear_;
    ControlAnchors anchors_;
    SIZE first_size_;
    Timer refresh_timer_; // also without a window of its own
};

void ShowOrderError(CVX_Window owner); // that it could not be read
