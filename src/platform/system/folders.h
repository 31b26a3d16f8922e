// The folders that the system gives a program, the trash, and links. Folders end without a "/".
#pragma once

#include <optional>
#include <string>
#include <string_view>

enum SpecialFolder {
    CSIDL_DESKTOP = 0,
    CSIDL_PERSONAL = 5, // documents
    CSIDL_DESKTOPDIRECTORY = 16,
    CSIDL_COMMON_DESKTOPDIRECTORY = 25,
    CSIDL_APPDATA = 26,
    CSIDL_LOCAL_APPDATA = 28,
    CSIDL_COMMON_DOCUMENTS = 46,
};

// Made when it is missing; empty when the system has none.
std::wstring SHGetSpecialFolderPathW(SpecialFolder folder);

std::wstring GetTempFolderPath();       // shared with other users, emptied at times
std::wstring GetStateFolderPath();      // what a program keeps for its next start, the user's own; made when missing
std::wstring GetConfigFolderPath();     // settings; made when missing
std::wstring GetExecutableFolderPath(); // of the running program

// Makes the folder with its parents, for this user's eyes only. False when something else of that name is there, or a
// folder that belongs to another user or that others may write to.
bool CreatePrivateFolder(std::wstring_view path);

bool IsLink(std::wstring_view path);
bool CreateLink(std::wstring_view link, std::wstring_view target); // false when `link` exists
std::optional<std::wstring> ReadLink(std::wstring_view link);      // the absolute path that it names, there or not
