/*
 * Holds the upload loop and the account greeting shared by the dialogs derived from it.
 * StartUpload repeats the derived class's RunUpload while the user agrees to sign in or replace,
 * and hands the final outcome to Report. The greeting follows the account through a watch on the
 * preferences.
 */
#include "ui/library/publishing/upload_dialog.h"

#include "library/online/online_account.h"
#include "resources/strings/online.h"
#include "ui/library/account/login_dialog.h"
#include "ui/toolkit/message_box.h"

using Kind = UploadOutcome::Kind;

// watch_ is the last member, so the controls its handler touches are built before it and destroyed
// after it.
UploadDialog::UploadDialog(CVX_VornWorkspaceUI& workspace, CVX_VornOnlineAccount& account)
    : workspace_(workspace), account_(account),
      watch_(workspace, Change::Preferences, [this](Changes) { RefreshUserGreeting(); })
{
}

void UploadDialog::BindGreeting(ItemId greeting, ItemId link)
{
    greeting_.Attach(greeting, *this);
    sign_in_.Attach(link, *this);
    sign_in_.click_event.AddHandler([this](CVX_ControlStaticLink*) { ShowLoginDialog(workspace_, account_, *this); });
    RefreshUserGreeting();
}

void UploadDialog::RefreshUserGreeting()
{
    const std::wstring& name = account_.GetUserName();
    greeting_.SetTextFormat(ProgramText(name.empty() ? text::NotLoggedIn : text::Hi), name);
    sign_in_.SetTextById(name.empty() ? text::SignIn : text::NotYou);
}

void UploadDialog::AddPage(CVX_Dialog& page, DialogId template_id, TextId title_id)
{
    page.CreateChild(template_id, nullptr, *this, true);
    tabs_.AddDialogPageById(page, title_id);
}

// Each attempt decides the next. Signed out at first: sign in, and replace stays false; then a
// duplicate: on yes, replace becomes true and the third attempt overwrites. Being signed out again
// resets replace to false, so the question may return. Refusing either question ends the loop
// without a report.
void UploadDialog::StartUpload()
{
    for (bool replace = false;;) {
        const UploadOutcome outcome = RunUpload(replace);
        replace = outcome.IsDuplicate();
        if (!replace && outcome.kind != Kind::NotSignedIn)
            return Report(outcome);
        if (!(replace ? AskToReplace(outcome) : AskToSignIn(workspace_, account_, *this, outcome.code)))
            return;
    }
}

void UploadDialog::Report(const UploadOutcome& outcome)
{
    switch (outcome.kind) {
    case Kind::NotPacked: return ShowErrorMessageById(*this, text::Error, text::FailedToCreateFileForUploading);
    case Kind::CheckNotSent: return ShowErrorMessageById(*this, text::Error, text::FailedToSendTitleCheckRequest);
    case Kind::NotSent: return ShowErrorMessageById(*this, text::Error, text::FailedToSendUploadRequestTo);
    default: break;
    }
    // For the remaining kinds the code decides; duplicates and missing sign-ins were dealt with in
    // StartUpload.
    if (outcome.code == online_code::Success)
        ShowMessageBoxById({*this, MB_ICONINFORMATION}, text::UploadFinished, text::YourFileSHaveBeenUploaded);
    else
        ReportUploadError(outcome.code);
}

void UploadDialog::ReportUploadError(int32_t code)
{
    ShowErrorMessageById(*this, text::ShareUpload, text::AnErrorOccurredWhileTryingToUpload, code);
}
