// Where the maker's servers are, and what the program has agreed with them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Begins as cmake/Settings.cmake says. To an address that is empty no request is made.
struct OnlineService {
    std::wstring address; // of accounts and store
    std::wstring order_password;
    std::wstring update_address;
    std::wstring video_host;
    int32_t standstill = 60; // seconds until a transfer that doesn't move is given up
};
OnlineService& GetOnlineService();

// What requests add to the length of a password, and to a user's number
inline constexpr uint32_t password_length_addend = 37, user_number_offset = 4096;

std::string BuildLoginToken(std::wstring_view user_name, std::wstring_view password); // empty without a password

// The page as the store window asks for it. The token holds the password: only the service's own host gets it, and
// only over HTTPS.
std::wstring AddSignInQuery(std::wstring_view address, std::string_view token);
