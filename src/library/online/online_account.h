// One sign-in to the maker's service, which lasts from run to run until the user logs out.
#pragma once

#include "library/online/account_session.h"

#include <functional>

// Store, sharing and publishing use the second; the first serves orders of the older type.
enum AccountKind : int { FirstAccount = 0, SharingAccount = 1 };

// For the user-interface thread, but for the session.
class CVX_VornOnlineAccount {
public:
    explicit CVX_VornOnlineAccount(AccountKind kind) : kind_(kind) {}

    bool LoadSavedLogin(); // whether there is one. The session has to sign in all the same
    bool SaveLogin(std::wstring_view user_name, std::wstring_view password, std::string_view account_data);
    void Logout();

    AccountKind GetKind() const { return kind_; }
    const std::optional<AccountRecord>& GetRecord() const { return record_; } // none: logged out
    bool IsReady() const { return record_ && session.IsReady(); }
    const std::wstring& GetUserName() const; // as it was saved, with a record or without
    std::string GetLoginToken() const;       // empty when logged out

    std::function<void()> on_user_changed; // signed in, or out. It may come in the middle of any wait
    CVX_VornOnlineAccountSession session{*this};

private:
    const AccountKind kind_;
    std::optional<AccountRecord> record_;
};
