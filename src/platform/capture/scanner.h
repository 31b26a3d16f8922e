// Flatbed and sheet scanners, through SANE, which is loaded at first use. Both calls take seconds: they are for
// workers, one at a time.
#pragma once

#include "platform/capture/frame.h"

#include <functional>
#include <optional>
#include <string>

struct ScanRequest {
    int dots_per_inch = 300;                     // the scanner takes the nearest that it has
    std::function<bool(double done)> progress{}; // from 0 to 1; false stops the scan
};

struct ScanResult {
    std::optional<CapturedFrame> picture{}; // in colour where the scanner can
    std::wstring failure{};                 // in the driver's words; empty when it was stopped
};

struct ScannerEntry {
    std::wstring name; // for people
    std::function<ScanResult(const ScanRequest&)> scan;
};

std::vector<ScannerEntry> ListScanners();

// For tests: listed in place of the real ones while there is any.
std::vector<ScannerEntry>& GetStandInScanners();
