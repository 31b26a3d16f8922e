// An open connection to a machine, whatever carries it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

// What became of a write or a read. A count may come with an error: the connection failed after these bytes.
struct Transfer {
    size_t count = 0;
    int error = 0; // the system's number
};

// A serial line without parity and with one stop bit. What has no value stays as the port has it.
struct LineSettings {
    enum class Signal { Off, On, Handshake };

    int32_t baud = 9600;
    int32_t data_bits = 8;
    std::optional<Signal> rts = {}, dtr = {};
    std::optional<bool> cts_flow = {}, dsr_flow = {}; // output waits for that input
    bool xon_xoff = false;
    char xon = 0x11, xoff = 0x13;

    friend bool operator==(const LineSettings&, const LineSettings&) = default;
};

// Milliseconds; 0 sets no limit. A channel has limits of its own below that, so that no call waits for ever.
struct Timeouts {
    int32_t read_interval = 0; // between two bytes
    int32_t read_per_byte = 0, read = 500;
    int32_t write_per_byte = 0, write = 0;

    uint32_t ForRead(size_t size) const;
    uint32_t ForWrite(size_t size) const;

    friend bool operator==(const Timeouts&, const Timeouts&) = default;
};

class Channel {
public:
    static constexpr uint32_t longest_write = 200, longest_read = 2000; // milliseconds

    virtual ~Channel() = default;

    virtual Transfer Write(std::string_view bytes) = 0; // as many as are taken in time
    virtual Transfer Read(std::span<char> buffer) = 0;  // as many as come in time
    virtual Transfer Drain() { return {}; }             // waits a moment; counts written bytes that are still here
    virtual void Configure(const LineSettings&) {}      // where there is a line

    Timeouts timeouts;
};

// What helps a user to whom a device is closed that is there
struct AccessAdvice {
    std::string_view text = {}; // empty: no advice. "%s" stands for the device, then for the group that may use it
    std::string device = {}, group = {};
};

template<class Kind = Channel>
struct Opened {
    std::unique_ptr<Kind> channel = {}; // null when it could not be opened
    int error = 0;                      // the system's number then
    AccessAdvice advice = {};
};
