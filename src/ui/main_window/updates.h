// Asks the maker's feed for the newest version of the program. Nothing is downloaded or run.
#pragma once

#include "foundation/version.h"
#include "platform/system/types.h"
#include "ui/toolkit/window.h"

#include <optional>
#include <string>
#include <string_view>

// The highest `version="1.2"` of the feed's items and their enclosures; none when it is no such feed.
std::optional<ProgramVersion> ReadNewestVersion(std::string_view feed);

std::wstring GetUpdateFeedAddress(); // of this edition; empty unless the build names a host
// Keeps its thread waiting. None when there is no address, or no such feed.
std::optional<ProgramVersion> ReadUpdateFeed(const std::wstring& feed_address, int timeout_seconds);
void CheckForUpdates(CVX_Window owner, const std::wstring& feed_address = GetUpdateFeedAddress()); // and tells the user
