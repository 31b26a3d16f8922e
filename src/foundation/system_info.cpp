#include "foundation/system_info.h"

#include "platform/system/format.h"
#include "platform/system/system.h"

CVX_SystemInfo::CVX_SystemInfo() : processor_count(GetProcessorCount())
{
    std::wstring architecture = DescribeSystem().architecture;
    if (architecture == L"x86_64")
        processor_architecture = 9;
    else if (architecture == L"aarch64")
        processor_architecture = 12;
}

std::wstring GetWindowsVersionName()
{
    SystemDescription system = DescribeSystem();
    int bits = CVX_SystemInfo().processor_architecture == 0 ? 32 : 64;
    return Format(L"%s, %s, %d\n", system.name, system.kernel, bits);
}

int32_t GetWindowsMajorVersion()
{
    return DescribeSystem().major;
}

int32_t GetWindowsMinorVersion()
{
    return DescribeSystem().minor;
}

int32_t GetCpuSpeedMHz()
{
    return GetProcessorSpeed();
}
