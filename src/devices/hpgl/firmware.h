// The firmware files of machines that are updated in two pieces: one that makes them ready, and the program.
#pragma once

#include <optional>
#include <string>

class CVX_FilePath;

namespace hpgl {

struct Firmware {
    static constexpr int attempts = 100; // of the first piece
    static constexpr const char *ready_reply = "PGREADY", *done_reply = "PGOK";

    std::string opener, program;
};

std::optional<Firmware> ReadFirmware(const CVX_FilePath& path); // nothing unless the file has their layout

} // namespace hpgl
