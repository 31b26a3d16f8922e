/*
 * Checks that the reported system name, version and processor speed are plausible.
 */
#include "foundation/system_info.h"

#include <gtest/gtest.h>

TEST(SystemInfo, NamesTheSystem)
{
    EXPECT_TRUE(GetWindowsVersionName().ends_with(L", 64\n"));
    EXPECT_GT(GetWindowsMajorVersion(), 0);
    EXPECT_GT(GetCpuSpeedMHz(), 0);
}
