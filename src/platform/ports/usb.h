// USB devices that the program talks to by itself, past the system's drivers.
#pragma once

#include "platform/ports/channel.h"

#include <vector>

struct UsbDeviceInfo {
    uint16_t vendor = 0, product = 0;
    bool printer = false;   // it has an interface of the printer class
    std::wstring path = {}; // usb\vid_0b4d&pid_1121\3-1.4: the ids and the socket that it is plugged into
    std::wstring description = {}, serial_number = {};
};

// The bulk endpoints of one interface. Those that send to the computer have bit 7 set.
class UsbPipes : public Channel {
public:
    static constexpr bool IsInput(uint8_t endpoint) { return endpoint & 0x80; }

    std::vector<uint8_t> endpoints; // in the interface's order
    uint8_t in = 0, out = 0;        // for Read and Write; the caller chooses them
};

class UsbDevices {
public:
    enum class Interface { First, Printer };

    virtual ~UsbDevices() = default;

    virtual std::vector<UsbDeviceInfo> List() = 0;
    virtual Opened<UsbPipes> Open(const std::wstring& path, Interface interface) = 0;
    virtual Opened<> OpenFtdi(const std::wstring& path) = 0; // the chip's serial line
};

UsbDevices& GetUsbDevices();
inline UsbDevices* usb_devices_stand_in = nullptr; // of a test

uint32_t GetFtdiLibraryVersion(); // 0x010500 is 1.5.0
