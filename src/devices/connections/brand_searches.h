// How each brand's machines appear on a computer, and in which order they are looked for.
#pragma once

#include "devices/connections/connection.h"

#include <optional>
#include <vector>

struct Probe {
    TransportKind transport; // None: it only writes `text` to the log
    uint16_t vendor = 0, product = 0;
    const wchar_t* text = L""; // Bluetooth name, or TCP host
    int32_t tcp_port = 0;
    bool logs = true;       // its search
    int32_t generation = 0; // of the machine that it finds

    // It runs only for this kind of connection and these models, where there are any
    std::optional<ConnectionKind> connection = {};
    std::vector<int32_t> models = {};
};

struct BrandSearch {
    TransportKind saved_usb; // what a saved USB port is opened as; None: it is passed over
    std::vector<Probe> probes;
    bool logs_start = false;
    bool keeps_log_of_failure = false;
};

BrandSearch GetBrandSearch(SearchBrand brand);
