// Disks that keep a program waiting: for ever, when they are network drives that have gone.
#pragma once

#include <functional>
#include <string_view>

class FileReplacement;

// For work files, which a crash of the program must leave whole. Nobody waits for the disk: a crash of the machine may
// bring the old file back.
bool StartFlush(std::wstring_view path); // of what the system still holds of it
bool ReplaceWorkFile(std::wstring_view path, const std::function<bool(FileReplacement&)>& write);
bool ReplaceWorkFile(std::wstring_view path, std::string_view data);

// For readers that can't be left behind: they find in memory what this has read for them. False when the user has
// cancelled.
bool AwaitFile(std::wstring_view path);
