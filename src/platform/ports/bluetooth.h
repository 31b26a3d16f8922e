// Bluetooth devices that carry a stream of bytes: classic ones over RFCOMM, low-energy ones over a characteristic.
#pragma once

#include "platform/ports/channel.h"

#include <functional>
#include <vector>

enum class BluetoothKind { Classic, LowEnergy };

struct BluetoothDeviceInfo {
    std::string address; // "00:1A:7D:DA:71:13"
    std::wstring name;
};

bool IsBluetoothAddress(std::string_view text);

class Bluetooth {
public:
    using NameTest = std::function<bool(const std::wstring& name)>;

    virtual ~Bluetooth() = default;

    virtual std::vector<BluetoothDeviceInfo> ListPairedSerialDevices() = 0;
    // Among the devices that are known, then for some seconds among those in reach.
    virtual std::optional<BluetoothDeviceInfo> Search(BluetoothKind kind, const NameTest& is_wanted) = 0;
    virtual Opened<> Connect(BluetoothKind kind, const std::string& address) = 0;
};

Bluetooth& GetBluetooth();
inline Bluetooth* bluetooth_stand_in = nullptr; // of a test
