#include "devices/connections/serial_transports.h"

#include "devices/connections/line_settings.h"
#include "platform/ports/serial.h"
#include "platform/ports/usb.h"

#include <initializer_list>

namespace {

// The first port whose text contains one of the parts gives its number and that text.
bool FindPort(CVX_DevicePort& found, std::wstring SerialPortInfo::*text, std::initializer_list<std::wstring> parts)
{
    found = {found.kind, 0, {}, {}};
    for (const SerialPortInfo& port : GetSerialPorts().List()) {
        for (const std::wstring& part : parts) {
            if (ToAsciiLower(port.*text).find(part) == std::wstring::npos)
                continue;
            found.number = port.number;
            found.name = port.*text;
            return true;
        }
    }
    return false;
}

bool FindByIds(CVX_DevicePort& found, uint16_t vendor, uint16_t product)
{
    return FindPort(found, &SerialPortInfo::instance_id,
                    {Format(L"vid_%04x&pid_%04x", vendor, product), Format(L"vid_%04x+pid_%04x", vendor, product)});
}

bool FindByDescription(CVX_DevicePort& found, const wchar_t* text)
{
    return FindPort(found, &SerialPortInfo::description, {text});
}

} // namespace

// ---- Serial and parallel ports ----

bool SerialTransport::Find(uint16_t vendor, uint16_t product, std::wstring_view)
{
    return FindByIds(port_, vendor, product);
}

bool SerialTransport::Open(const CVX_DevicePortSettings& settings)
{
    settings_ = settings;
    if (!Keep(GetSerialPorts().Open(port_.number))) {
        LogFailedOpening(Format(L"COM%d", port_.number));
        return false;
    }
    ApplyToSerialPort(*channel_, settings);
    return true;
}

bool ParallelTransport::Open(const CVX_DevicePortSettings& settings)
{
    settings_ = settings;
    if (!Keep(GetSerialPorts().OpenParallel(port_.number))) {
        LogFailedOpening(Format(L"LPT%d", port_.number));
        return false;
    }
    ApplyToParallelPort(*channel_, settings);
    return true;
}

// ---- FTDI ----

bool FtdiTransport::Find(uint16_t vendor, uint16_t product, std::wstring_view description)
{
    usb_path_.clear();
    if (FindByIds(port_, vendor, product) || FindByDescription(port_, L"usb serial port"))
        return true;
    for (const UsbDeviceInfo& device : GetUsbDevices().List()) {
        if (device.vendor != vendor || device.product != product)
            continue;
        if (description.empty() || EqualsIgnoreCase(device.description, description))
            usb_path_ = device.path;
        break;
    }
    return !usb_path_.empty();
}

bool FtdiTransport::Open(const CVX_DevicePortSettings& settings)
{
    if (!usb_path_.empty()) {
        if (OpenChip(settings))
            return true;
    } else if (port_.number > 0) {
        if (Keep(GetSerialPorts().Open(port_.number))) {
            ApplyToComPort(*channel_, settings);
            return true;
        }
        Log("Dev CreateFile error: %d", error_);
    }
    Log("Open failed");
    return false;
}

// Only the speed is the model's: the handshake is the transport's own, XON/XOFF unless SetSettings gave another.
bool FtdiTransport::OpenChip(const CVX_DevicePortSettings& settings)
{
    if (!Keep(GetUsbDevices().OpenFtdi(usb_path_)))
        return false;
    channel_->Configure({.baud = settings.baud,
                         .cts_flow = settings_.handshake.Has(CVX_DevicePortSettings::RtsOn),
                         .dsr_flow = settings_.handshake.Has(CVX_DevicePortSettings::DtrOn),
                         .xon_xoff = settings_.handshake.Has(CVX_DevicePortSettings::XonXoff),
                         .xon = static_cast<char>(settings_.xon),
                         .xoff = static_cast<char>(settings_.xoff)});
    channel_->timeouts = {.read = 200, .write = 200};
    return true;
}

// ---- CP210x and CDC ----

bool Cp210xTransport::Find(uint16_t, uint16_t, std::wstring_view)
{
    return FindByDescription(port_, L"cp210x usb to uart");
}

bool Cp210xTransport::Open(const CVX_DevicePortSettings& settings)
{
    settings_ = settings;
    if (!Keep(GetSerialPorts().Open(port_.number)))
        return false;
    ApplyToComPort(*channel_, settings);
    return true;
}

bool CdcTransport::Find(uint16_t vendor, uint16_t product, std::wstring_view)
{
    return FindPort(port_, &SerialPortInfo::instance_id, {Format(L"vid_%04x&pid_%04x", vendor, product)});
}

bool CdcTransport::Open(const CVX_DevicePortSettings& settings)
{
    settings_ = settings;
    if (!Keep(GetSerialPorts().Open(port_.number)))
        return false;
    ApplyToComPort(*channel_, settings);
    channel_->timeouts.read_interval = channel_->timeouts.read = channel_->timeouts.write = 500;
    return true;
}
