// Where a machine is connected, and how to talk to it there.
#pragma once

#include "foundation/flags.h"
#include "foundation/small_set.h"

#include <cstdint>
#include <string>
#include <string_view>

class CVX_RegistryKey;
class CVX_XmlElement;
class CVX_XmlWriter;

enum class ConnectionKind : int32_t {
    Usb = 0,
    Serial = 1,
    Bluetooth = 2,
    Parallel = 3,
    Printer = 4,
    LocalNetwork = 5,
    AirPrint = 6,
    Tcp = 7,
    BluetoothLe = 8,
    File = 9,
    BridgeServer = 10, // a server on this machine that passes jobs on
};
inline constexpr int32_t bridge_server_port = 9101;

using ConnectionKinds = SmallSet<ConnectionKind>;

struct CVX_DevicePort {
    void Assign(const CVX_DevicePort& other); // all but the Bluetooth address
    bool HasTarget() const;
    std::wstring FormatDisplayName() const;

    // One "devport" element. What it lacks stays as it is.
    void WriteXml(CVX_XmlWriter& writer) const;
    void ReadXml(const CVX_XmlElement& element);
    void SaveToRegistry(CVX_RegistryKey& key, std::wstring_view prefix) const;

    ConnectionKind kind = ConnectionKind::Usb;
    int32_t number = 0;             // of a COM or LPT port, printer or Bluetooth channel; 0: none
    std::wstring path;              // host or device address
    std::wstring name;              // description, printer name or device path
    uint64_t bluetooth_address = 0; // as found, never stored
};

struct CVX_DevicePortSettings {
    enum class Handshake {
        RtsOn = 0x01,
        DtrOn = 0x02,
        XonXoff = 0x04,
        RtsHandshake = 0x08,
        DtrHandshake = 0x10,
        LeaveLineAlone = 0x20,
    };
    using enum Handshake;

    void Assign(const CVX_DevicePortSettings& other) { *this = other; }

    Flags<Handshake> handshake = XonXoff;
    int32_t baud = 38400;
    uint8_t data_bits = 8;
    uint8_t xon = 0x11, xoff = 0x13;
    int32_t network_port = 0;
    std::wstring address;  // of the network service
    std::wstring password; // of the local network

    // Milliseconds, for the whole transfer and for each byte of it
    int32_t read_timeout = 500, read_interval = 0, read_timeout_per_byte = 0;
    int32_t write_timeout = 0, write_timeout_per_byte = 0;

    int32_t out_pipe = 0, in_pipe = 0; // USB endpoints; 0: those that are found
    bool job_per_write = false;        // a printer gets every write as a job of its own
};
