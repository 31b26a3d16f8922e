// "Publish Content": collects designs for the store, tests and uploads them. Closing only hides it; its items stay.
#pragma once

#include "ui/library/publishing/pages.h"
#include "ui/library/publishing/upload_dialog.h"
#include "ui/toolkit/menu.h"

class CVX_VornPublishHelpDialog;
class CVX_VornPublishInfoPane;
class OnlineServices;

class CVX_VornPublishDialog : public UploadDialog {
public:
    explicit CVX_VornPublishDialog(OnlineServices& online);
    ~CVX_VornPublishDialog() override;

    void Show(); // in front

private:
    friend class CVX_VornPublishInfoPane;
    using Selection = CVX_VornPublishItemSelection;

    // The window
    void OnInitDialog() override;
    bool OnCommand(ItemId id, Notice notice) override;
    void OnRowChanged(ItemId id, RowChange change, int row) override;
    bool OnClose() override;
    void RefreshList(Selection selected); // after items have come or gone, and the pages with it
    void RefreshRows();
    void RefreshPanes();
    bool CommitPanes(Messages messages);
    void OnListSelectionChanged();
    bool PreviewHelp();

    // Items
    void OnItemsChanged(Selection selected);
    void OnOutputTypeChanged();
    void OnAddSelection();
    void OnAddFile();
    void OnReplaceSelection();
    void OnReplaceFile();
    void OnRemove();
    void OnRemoveAll();

    // Test and upload
    bool CheckItems(const Selection& items);
    void OnTest();
    void OnUpload(const Selection& items);
    UploadOutcome RunUpload(bool replace) override;
    bool AskToReplace(const UploadOutcome& outcome) override;
    void ReportUploadError(int32_t code) override;

    // The publish project
    void OnProjectCommand(unsigned long id);
    void NewProject();
    void OpenProject();
    bool SaveProject();
    bool SaveProjectAs();
    bool SaveProjectFile(const CVX_FilePath& file);

    CVX_VornPublishData data_;
    Selection selection_, upload_selection_; // what the pages edit, and what goes up
    CVX_FilePath project_file_;
    bool filling_ = false;

    CVX_ControlDropList output_type_;
    CVX_ControlListView list_;
    CVX_Menu menu_;
    CVX_ControlButtonMenu menu_button_;
    PictureStrip strip_;
    std::unique_ptr<CVX_VornPublishInfoPane> info_;
    ImagesPage images_;
    HelpPage instructions_;
    std::unique_ptr<CVX_VornPublishHelpDialog> help_window_;
};
