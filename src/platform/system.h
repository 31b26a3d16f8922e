// The machine, its user, and other programs.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Machine and user
struct SystemDescription {
    std::wstring name;         // "Debian GNU/Linux 12 (bookworm)"
    std::wstring kernel;       // "Linux 6.1.0"
    std::wstring architecture; // "x86_64"
    int major = 0, minor = 0;  // of the system named, 0 when it has no number
};
SystemDescription DescribeSystem();

int GetProcessorSpeed();      // MHz, 0 when unknown
int GetProcessorCount();      // at least 1
uint64_t GetPhysicalMemory(); // bytes
std::wstring GetComputerName();
std::wstring GetUserName(); // login name

// Programs. The first argument is the program: a path, or a name to be looked for. No shell reads the arguments.
bool StartProgram(const std::vector<std::wstring>& arguments, std::wstring_view folder = {}); // runs on by itself

struct ProgramResult {
    int exit_code = -1; // -1: not started, ended by a signal or stopped when the time was up
    std::string output;
};
ProgramResult RunProgram(const std::vector<std::wstring>& arguments, std::string_view input, uint32_t milliseconds);
