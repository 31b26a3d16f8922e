#include "ui/library/account/login_dialog.h"

#include "library/online/online_account.h"
#include "library/online/online_service.h"
#include "resources/dialogs/online.h"
#include "resources/strings/online.h"
#include "ui/library/account/request_dialog.h"
#include "ui/toolkit/controls/edit_box.h"
#include "ui/toolkit/controls/web_browser.h"
#include "ui/toolkit/message_box.h"
#include "ui/toolkit/progress_dialog.h"
#include "ui/workspace/workspace.h"

namespace {

class CVX_VornPublishLoginDialog : public RequestDialog {
public:
    explicit CVX_VornPublishLoginDialog(CVX_VornOnlineAccount& account) : account_(account) {}

private:
    using enum dialog::sign_in_online::Item;

    void OnInitDialog() override
    {
        user_name_.Attach(UserName, *this);
        password_.Attach(Password, *this);
        forgot_name_.Attach(ForgotName, *this);
        forgot_password_.Attach(ForgotPassword, *this);
        login_.Attach(IDOK, *this);
        busy_.Attach(Busy, *this);
        status_.Attach(Status, *this);

        forgot_name_.SetUrl(GetOnlineService().address + L"/account/forgotname.php");
        forgot_password_.SetUrl(GetOnlineService().address + L"/account/forgotpass.php");
        for (CVX_ControlEditBox* box : {&user_name_, &password_})
            box->SetTextLimit(511);
        user_name_.SetText(account_.GetUserName());
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (id != SignUp)
            return RequestDialog::OnCommand(id, notice);
        OpenLink(GetOnlineService().address + L"/account/signup/signup.php");
        return true;
    }

    // The dialog ends with the reply.
    bool ControlsToData() override
    {
        const std::wstring name = user_name_.GetText(), password = password_.GetText();
        if (IsWaiting())
            return false;
        if (name.empty() || password.empty()) {
            ShowErrorMessageById(*this, text::Error,
                                 name.empty() ? text::PleaseEnterYourUsername : text::PleaseEnterYourPassword);
            (name.empty() ? user_name_ : password_).Focus();
            return false;
        }
        Send([=, this](CVX_VornPublishProgress& progress) { return account_.session.Login(name, password, progress); },
             [this](int32_t code) { OnLoginReply(code); });
        ShowWaiting();
        return false;
    }

    void OnLoginReply(int32_t code)
    {
        if (code == online_code::Success)
            return EndModal(IDOK);
        ShowWaiting();
        ShowSessionError(*this, code);
        password_.Focus();
    }

    void ShowWaiting()
    {
        login_.Enable(!IsWaiting());
        busy_.SetMarquee(IsWaiting());
        busy_.Show(IsWaiting());
        status_.Show(IsWaiting());
    }

    CVX_VornOnlineAccount& account_;
    CVX_ControlEditBox user_name_, password_;
    CVX_ControlStaticLink forgot_name_, forgot_password_;
    CVX_ControlButton login_;
    CVX_ControlProgressBar busy_;
    CVX_ControlStaticText status_;
};

TextId TextOfSessionError(int32_t code)
{
    using namespace online_code;
    switch (code) {
    case NotActivated: return text::YouHaveNotActivatedYourAccount;
    case NotSaved: return text::TheSignInCouldNotBe;
    case BadRecord:
    case BadReply: return text::TheServersAnswerCouldNotBe;
    case NoConnection:
    case NoReply: return text::ConnectionFailed;
    case WrongPassword: return text::InvalidUsernamePassword;
    default: return text::TheUsernameAndOrPasswordIs;
    }
}

} // namespace

bool NeedOnlineService(CVX_Window owner)
{
    if (!GetOnlineService().address.empty())
        return true;
    ShowErrorMessageById(owner, text::Error, text::NoOnlineServiceIsSetFor);
    return false;
}

void ShowSessionError(CVX_Window owner, int32_t code)
{
    ShowErrorMessageById(owner, text::Error, TextOfSessionError(code), code);
}

bool ShowLoginDialog(CVX_VornWorkspaceUI& workspace, CVX_VornOnlineAccount& account, CVX_Window owner)
{
    if (!NeedOnlineService(owner))
        return false;
    const bool signed_in = CVX_VornPublishLoginDialog(account).Run(dialog::sign_in_online::Template, owner) == IDOK;
    workspace.Notify(Change::Preferences);
    return signed_in;
}

// With the saved credentials, behind a progress window. WrongPassword when none are saved.
static int32_t SignInAgain(CVX_VornOnlineAccount& account, CVX_Window owner)
{
    if (!account.GetRecord())
        return online_code::WrongPassword;
    int32_t code = online_code::NoReply;
    CVX_VornPublishProgressDialogBase progress;
    progress.cancel_allowed = true;
    progress.Run(owner, [&] {
        progress.SetTextById(text::LoggingIn);
        code = account.session.LoginWithSavedCredentials(progress);
    });
    return code;
}

bool SignIn(CVX_VornWorkspaceUI& workspace, CVX_VornOnlineAccount& account, CVX_Window owner)
{
    if (account.IsReady())
        return true;
    if (!NeedOnlineService(owner))
        return false;
    const int32_t code = SignInAgain(account, owner);
    return code == online_code::Success || AskToSignIn(workspace, account, owner, code);
}

bool AskToSignIn(CVX_VornWorkspaceUI& workspace, CVX_VornOnlineAccount& account, CVX_Window owner, int32_t code)
{
    using namespace online_code;
    const bool is_unreachable = code == NoReply || code == NoConnection || code == BadRecord;
    if (is_unreachable)
        ShowSessionError(owner, code);
    return !is_unreachable && code != Cancelled && ShowLoginDialog(workspace, account, owner);
}
