// Transports over Bluetooth.
#pragma once

#include "devices/connections/transport.h"

// Through the serial port of a paired device, else straight to a device of that name.
class BluetoothTransport : public Transport {
public:
    TransportKind GetKind() const override { return TransportKind::Bluetooth; }
    // A text in small letters can be part of a port's description, one in capitals part of a device's name.
    bool Find(uint16_t, uint16_t, std::wstring_view text) override;
    bool Open(const CVX_DevicePortSettings& settings) override;
    bool Write(std::string_view bytes, size_t& written) override; // tries again where a radio link stumbles

protected:
    bool FindPort(std::wstring_view text);

    std::string address_; // when it is not reached through a port

private:
    bool WriteOnce(std::string_view bytes, size_t& written);
};

class BluetoothLeTransport : public BluetoothTransport {
public:
    TransportKind GetKind() const override { return TransportKind::BluetoothLe; }
    bool Find(uint16_t, uint16_t, std::wstring_view name) override;
    bool Write(std::string_view bytes, size_t& written) override; // in pieces of 20 bytes
};
