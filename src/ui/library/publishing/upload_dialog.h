// What sharing and publishing have in common: the greeting, three pages, hints, and an upload with its questions.
#pragma once

#include "library/publishing/uploads.h"
#include "ui/design_dialogs/hint_pane.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/toolkit/controls/tab.h"
#include "ui/toolkit/dialog.h"
#include "ui/workspace/changes.h"

class UploadDialog : public CVX_Dialog {
protected:
    UploadDialog(CVX_VornWorkspaceUI& workspace, CVX_VornOnlineAccount& account);

    void BindGreeting(ItemId greeting, ItemId link);
    void AddPage(CVX_Dialog& page, DialogId template_id, TextId title_id); // to the tabs

    // Until it has been sent, or the user gives up: he is asked to sign in and whether to replace, and told the result.
    void StartUpload();
    virtual UploadOutcome RunUpload(bool replace) = 0; // behind a progress window
    virtual bool AskToReplace(const UploadOutcome& outcome) = 0;
    virtual void ReportUploadError(int32_t code); // that the server has answered

    CVX_VornWorkspaceUI& workspace_;
    CVX_VornOnlineAccount& account_;
    CVX_ControlTab tabs_;
    HintPane hints_;

private:
    void RefreshUserGreeting();
    void Report(const UploadOutcome& outcome);

    CVX_ControlStaticText greeting_;
    CVX_ControlStaticLink sign_in_;
    ChangeWatch watch_;
};
