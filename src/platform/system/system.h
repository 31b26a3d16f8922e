// The machine, and other programs on it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct SystemDescription {
    std::wstring name;         // "Debian GNU/Linux 12 (bookworm)"
    std::wstring kernel;       // "Linux 6.1.0"
    std::wstring architecture; // "x86_64"
    int major = 0, minor = 0;  // of the system named, 0 when it has no number
};
SystemDescription DescribeSystem();

int GetProcessorSpeed(); // MHz, 0 when unknown
int GetProcessorCount(); // at least 1

struct MemoryStatus { // bytes
    uint64_t total = 0, available = 0;
    uint64_t swap_total = 0, swap_available = 0;
};
MemoryStatus GetMemoryStatus();

// Else memory goes back to the system and is asked for again all the time, which costs a third of the nesting.
void KeepFreedMemory();

struct Volume {
    std::wstring folder, device;
    uint64_t free = 0, total = 0; // bytes
};
std::vector<Volume> ListVolumes(); // the disks that are mounted

std::wstring GetUserNameW(); // login name

// Runs another program to its end: the first argument is its path, or a name to be looked for. No shell reads them.
// Keeps the calling thread waiting, which now and then asks whether it gives up.
struct ProgramResult {
    int exit_code = -1; // -1: not started, ended by a signal, or stopped when the time was up
    std::string output;
};
ProgramResult RunProgram(const std::vector<std::wstring>& arguments, std::string_view input, uint32_t milliseconds,
                         bool (*gives_up)() = nullptr);

// Starts one that runs on by itself, in that folder. False when it can't be started.
bool StartProgram(const std::vector<std::wstring>& arguments, std::wstring_view folder);
