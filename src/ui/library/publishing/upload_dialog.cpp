#include "ui/library/publishing/upload_dialog.h"

#include "library/online/online_account.h"
#include "ui/library/account/login_dialog.h"
#include "ui/toolkit/message_box.h"

using Kind = UploadOutcome::Kind;

UploadDialog::UploadDialog(CVX_VornWorkspaceUI& workspace, CVX_VornOnlineAccount& account)
    : workspace_(workspace), account_(account),
      watch_(workspace, Change::Preferences, [this](Changes) { RefreshUserGreeting(); })
{
}

void UploadDialog::BindGreeting(int greeting, int link)
{
    greeting_.Attach(greeting, *this);
    sign_in_.Attach(link, *this);
    sign_in_.click_event.AddHandler([this](CVX_ControlStaticLink*) { ShowLoginDialog(workspace_, account_, *this); });
    RefreshUserGreeting();
}

void UploadDialog::RefreshUserGreeting()
{
    const std::wstring& name = account_.GetUserName();
    greeting_.SetTextFormat(ProgramText(name.empty() ? 62934 : 62935), name);
    sign_in_.SetTextById(name.empty() ? 62936 : 62937);
}

void UploadDialog::AddPage(CVX_Dialog& page, int template_id, int title_id)
{
    page.CreateChild(template_id, nullptr, *this, true);
    tabs_.AddDialogPageById(page, title_id);
}

void UploadDialog::StartUpload()
{
    for (bool replace = false;;) {
        const UploadOutcome outcome = RunUpload(replace);
        replace = outcome.IsDuplicate();
        if (!replace && outcome.kind != Kind::NotSignedIn)
            return Report(outcome);
        if (!(replace ? AskToReplace(outcome) : ShowLoginDialog(workspace_, account_, *this)))
            return;
    }
}

void UploadDialog::Report(const UploadOutcome& outcome)
{
    switch (outcome.kind) {
    case Kind::NotPacked: return ShowErrorMessageById(*this, 133, 62938);
    case Kind::CheckNotSent: return ShowErrorMessageById(*this, 133, 62939);
    case Kind::NotSent: return ShowErrorMessageById(*this, 133, 62940);
    default: break;
    }
    if (outcome.code == online_code::Success)
        ShowMessageBoxById({*this, MB_ICONINFORMATION}, 522, 523);
    else
        ReportUploadError(outcome.code);
}

void UploadDialog::ReportUploadError(int32_t code)
{
    ShowErrorMessageById(*this, 360, 516, code);
}
