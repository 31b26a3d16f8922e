// Benchmarks run with the program's own settings for memory.
#include "platform/system/system.h"

#include <benchmark/benchmark.h>

int main(int count, char** arguments)
{
    KeepFreedMemory();
    benchmark::Initialize(&count, arguments);
    benchmark::RunSpecifiedBenchmarks();
    benchmark::Shutdown();
    return 0;
}
