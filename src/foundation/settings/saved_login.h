// The sign-ins that last from one run to the next: one for each kind of online account, 0 and 1.
#pragma once

#include <string>
#include <string_view>

// Puts user name and password into the preferences. The account data, which is empty unless both could be read.
std::string LoadAccountCredentials(int kind);

// Into preferences and registry; when one of the three is empty, the sign-in is removed from both.
bool SaveAccountCredentials(int kind, std::wstring_view user_name, std::wstring_view password, std::string_view data);
