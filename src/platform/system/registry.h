// The user's settings: keys such as SOFTWARE\Tessivane\Orvelle, each with named values. They lie in one text file per
// user. Running copies of the program may write at the same time: each changes only the values that it has set.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

// REG_DWORD, REG_SZ, REG_MULTI_SZ and REG_BINARY.
using RegistryValue = std::variant<uint32_t, std::wstring, std::vector<std::wstring>, std::string>;

using HKEY = struct RegistryKey*;

HKEY RegCreateKeyExW(std::wstring_view path); // makes the key when it is missing; null when the file can't be read
HKEY RegOpenKeyExW(std::wstring_view path);   // null when the key is missing as well

std::optional<RegistryValue> RegQueryValueExW(HKEY key, std::wstring_view name);

// These answer 0 or the system's error number. Changes reach the disk when the key is closed, which therefore tells
// whether they were saved.
int32_t RegSetValueExW(HKEY key, std::wstring_view name, RegistryValue value);
int32_t RegDeleteValueW(HKEY key, std::wstring_view name);
int32_t RegCloseKey(HKEY key);
