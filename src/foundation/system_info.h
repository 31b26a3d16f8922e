// The system and the machine, as diagnostics reports and logs describe them.
#pragma once

#include <cstdint>
#include <string>

struct CVX_SystemInfo {
    CVX_SystemInfo();

    int32_t processor_architecture = 0; // 0: 32 bits, 9: x86 with 64 bits, 12: ARM with 64 bits
    int32_t processor_count = 1;
};

std::wstring GetWindowsVersionName(); // system, kernel and 32 or 64, with a line break at the end
int32_t GetWindowsMajorVersion();
int32_t GetWindowsMinorVersion();
int32_t GetCpuSpeedMHz(); // 0 when unknown
