#include "library/online/online_account.h"

#include "foundation/settings/preferences.h"
#include "foundation/settings/saved_login.h"
#include "library/online/online_service.h"

bool CVX_VornOnlineAccount::LoadSavedLogin()
{
    record_ = AccountRecord::Read(LoadAccountCredentials(kind_));
    return record_.has_value();
}

bool CVX_VornOnlineAccount::SaveLogin(std::wstring_view user_name, std::wstring_view password,
                                      std::string_view account_data)
{
    record_ = AccountRecord::Read(account_data);
    if (record_ && !SaveAccountCredentials(kind_, user_name, password, account_data))
        record_.reset();
    if (on_user_changed)
        on_user_changed();
    return record_.has_value();
}

void CVX_VornOnlineAccount::Logout()
{
    record_.reset();
    SaveAccountCredentials(kind_, {}, {}, {});
    session.Reset();
    if (on_user_changed)
        on_user_changed();
}

const std::wstring& CVX_VornOnlineAccount::GetUserName() const
{
    return GetPreferences().accounts[kind_].user_name;
}

std::string CVX_VornOnlineAccount::GetLoginToken() const
{
    return record_ ? BuildLoginToken(GetUserName(), GetPreferences().accounts[kind_].password) : std::string();
}
