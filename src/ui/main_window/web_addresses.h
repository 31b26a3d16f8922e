// The pages that the menus open. Their hosts are settings of the build: see cmake/Settings.cmake.
#pragma once

#include "ui/toolkit/window.h"

#include <string>

// Without a browser the user is told what it would have shown.
void OpenInBrowser(CVX_Window owner, const std::wstring& file_or_address);

namespace web_address {

inline constexpr const wchar_t* forums = L"https://" FORUM_WEB_ADDRESS;
inline constexpr const wchar_t* tutorials = L"https://" MAKER_WEB_ADDRESS L"/tutorials";
inline constexpr const wchar_t* support = L"https://" BRAND_WEB_ADDRESS L"/PLENAR";
inline constexpr const wchar_t* marketplace = L"https://" BRAND_WEB_ADDRESS L"/plenar-marketplace";

} // namespace web_address
