// Transports over Bluetooth, and the lists in which a search can publish devices for the user to choose.
#pragma once

#include "devices/connections/transport.h"

#include <functional>
#include <vector>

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

struct DiscoveredBluetoothDevice {
    std::wstring address;
    int32_t channel = 0;
    std::wstring name;
};

struct BluetoothDeviceRegistry {
    const DiscoveredBluetoothDevice* FindByName(std::wstring_view name) const;
    CVX_DevicePort ToPort(const DiscoveredBluetoothDevice& device) const;

    ConnectionKind kind;
    std::vector<DiscoveredBluetoothDevice> devices = {};
    std::function<bool()> on_started = {};
    std::function<void(const DiscoveredBluetoothDevice&)> on_found = {};
    std::function<void()> on_finished = {};
};

BluetoothDeviceRegistry& GetBluetoothLEDeviceRegistry();
