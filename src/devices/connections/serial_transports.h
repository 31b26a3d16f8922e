// Transports over numbered ports: serial, parallel, and the USB chips that appear as serial ports.
#pragma once

#include "devices/connections/transport.h"

class SerialTransport : public Transport {
public:
    TransportKind GetKind() const override { return TransportKind::Serial; }
    bool Find(uint16_t vendor, uint16_t product, std::wstring_view) override;
    bool Open(const CVX_DevicePortSettings& settings) override;
};

class ParallelTransport : public Transport {
public:
    TransportKind GetKind() const override { return TransportKind::Parallel; }
    bool Open(const CVX_DevicePortSettings& settings) override;
};

// Through the serial port that the system makes of the chip, else straight through USB.
class FtdiTransport : public Transport {
public:
    TransportKind GetKind() const override { return TransportKind::Ftdi; }
    bool Find(uint16_t vendor, uint16_t product, std::wstring_view description) override;
    bool Open(const CVX_DevicePortSettings& settings) override;

private:
    bool OpenChip(const CVX_DevicePortSettings& settings);

    std::wstring usb_path_; // when there is no port
};

// Found by its description, whatever its ids are.
class Cp210xTransport : public Transport {
public:
    TransportKind GetKind() const override { return TransportKind::Cp210x; }
    bool Find(uint16_t, uint16_t, std::wstring_view) override;
    bool Open(const CVX_DevicePortSettings& settings) override;
};

class CdcTransport : public Transport {
public:
    TransportKind GetKind() const override { return TransportKind::Cdc; }
    bool Find(uint16_t vendor, uint16_t product, std::wstring_view) override;
    bool Open(const CVX_DevicePortSettings& settings) override;
};
