#include "foundation/hook.h"

#include <cstdio>

void ReportEmptyHook(const char* name)
{
    std::fprintf(stderr, "The hook %s is not filled: see src/app/wiring.cpp.\n", name);
    if (OnEmptyHook)
        OnEmptyHook(name);
}
