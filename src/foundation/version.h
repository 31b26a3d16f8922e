// Of this program, as users, logs and the maker's server know it.
#pragma once

#include <compare>

struct ProgramVersion {
    int major = 0, minor = 0;
    friend auto operator<=>(const ProgramVersion&, const ProgramVersion&) = default;
};

inline constexpr int program_version_major = 1, program_version_minor = 1;
