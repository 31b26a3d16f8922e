// This edition keeps some features from the user, unless ORVELLE_ALL_COMMANDS=1 stands in the environment.
#pragma once

#include <cstdlib>
#include <string_view>

inline bool HasAllCommands()
{
    const char* value = std::getenv("ORVELLE_ALL_COMMANDS");
    return value && std::string_view(value) == "1";
}
