// Transports over the bulk endpoints of a USB device.
#pragma once

#include "devices/connections/transport.h"
#include "platform/ports/usb.h"

class UsbTransport : public Transport {
public:
    TransportKind GetKind() const override { return TransportKind::Usb; }
    bool Find(uint16_t vendor, uint16_t product, std::wstring_view) override;
    bool Open(const CVX_DevicePortSettings& settings) override;

protected:
    // Of each direction the preferred endpoint if the device has it, else its last.
    bool OpenPipes(UsbDevices::Interface interface, int32_t preferred_in = 0, int32_t preferred_out = 0);
};

// A machine that appears as a USB printer.
class UsbPrinterTransport : public UsbTransport {
public:
    TransportKind GetKind() const override { return TransportKind::UsbPrinter; }
    bool Find(uint16_t vendor, uint16_t product, std::wstring_view) override;
    bool Open(const CVX_DevicePortSettings& settings) override;
    bool Write(std::string_view bytes, size_t& written) override;
};

// Any of that maker's machines that doesn't appear as a printer.
class SummaUsbTransport : public UsbTransport {
public:
    TransportKind GetKind() const override { return TransportKind::SummaUsb; }
    bool Find(uint16_t, uint16_t, std::wstring_view) override;
};

// The chip takes a packet at a time and acknowledges each.
class Ch375Transport : public UsbTransport {
public:
    TransportKind GetKind() const override { return TransportKind::Ch375; }
    bool Open(const CVX_DevicePortSettings&) override;
    bool Write(std::string_view bytes, size_t& written) override;

private:
    bool ReadAcknowledgement();

    bool acknowledged_ = false; // a write, since it was opened
};
