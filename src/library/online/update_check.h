// Asks at the program's start for the newest version. Keeps its thread waiting, five seconds at most.
#pragma once

#include "foundation/version.h"

#include <optional>

// None when no update server is set, the computer is offline, or the answer is no version.
std::optional<ProgramVersion> CheckForUpdate();
std::optional<ProgramVersion> FetchOfferedVersion(); // the request alone
