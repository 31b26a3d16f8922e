// Serial and parallel ports, by the numbers 1 to 99.
#pragma once

#include "platform/ports/channel.h"

#include <vector>

constexpr int32_t highest_port_number = 99;

struct SerialPortInfo {
    int32_t number = 0;
    std::wstring description = {}; // "USB Serial Port"
    std::wstring instance_id = {}; // usb\vid_0403+pid_6001\A50285BI
    std::string device = {};       // "/dev/ttyUSB0", or the address of a paired Bluetooth device
    std::wstring stable_name = {}; // the same whenever the device is attached
};

class SerialPorts {
public:
    virtual ~SerialPorts() = default;

    virtual std::vector<SerialPortInfo> List() = 0; // those that are present, by number
    virtual Opened<> Open(int32_t number) = 0;      // for this program alone
    virtual Opened<> OpenParallel(int32_t number) = 0;
};

SerialPorts& GetSerialPorts();
inline SerialPorts* serial_ports_stand_in = nullptr; // of a test

// What the real ones are made of

Opened<> OpenSerialDevice(const std::string& device);

// Gives each port the number that its stable name had before, or a new one, and sorts them.
void NumberSerialPorts(std::vector<SerialPortInfo>& ports);
