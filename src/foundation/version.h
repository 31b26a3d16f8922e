// Of this program, as users, logs and the maker's server know it.
#pragma once

inline constexpr int program_version_major = 1, program_version_minor = 1;
