// Passwords in the form in which the settings keep them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// Of the server for the local network
std::string SealServerPassword(std::wstring_view password);
std::optional<std::wstring> OpenServerPassword(std::string_view sealed);

// Of an online account: readable only together with its user name, and by this user of the machine
std::string SealAccountPassword(std::wstring_view password, std::wstring_view user_name);
std::optional<std::wstring> OpenAccountPassword(std::string_view sealed, std::wstring_view user_name);
