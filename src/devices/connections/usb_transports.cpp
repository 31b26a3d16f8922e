#include "devices/connections/usb_transports.h"

#include "devices/connections/line_settings.h"
#include "platform/system/clock.h"

namespace {

template<class Test>
bool FindUsbDevice(CVX_DevicePort& found, const Test& fits)
{
    found = {found.kind, 0, {}, {}};
    for (const UsbDeviceInfo& device : GetUsbDevices().List()) {
        if (fits(device)) {
            found.name = device.path;
            return true;
        }
    }
    return false;
}

} // namespace

bool UsbTransport::Find(uint16_t vendor, uint16_t product, std::wstring_view)
{
    return FindUsbDevice(port_,
                         [&](const UsbDeviceInfo& one) { return one.vendor == vendor && one.product == product; });
}

bool UsbTransport::Open(const CVX_DevicePortSettings& settings)
{
    settings_ = settings;
    if (!OpenPipes(UsbDevices::Interface::First, settings.in_pipe, settings.out_pipe)) {
        LogFailedOpening(port_.name);
        return false;
    }
    channel_->timeouts = TimeoutsOf(settings);
    return true;
}

bool UsbTransport::OpenPipes(UsbDevices::Interface interface, int32_t preferred_in, int32_t preferred_out)
{
    Opened<UsbPipes> opened = GetUsbDevices().Open(port_.name, interface);
    if (UsbPipes* pipes = opened.channel.get()) {
        for (uint8_t endpoint : pipes->endpoints) {
            const bool input = UsbPipes::IsInput(endpoint);
            uint8_t& chosen = input ? pipes->in : pipes->out;
            if (chosen == 0 || chosen != (input ? preferred_in : preferred_out))
                chosen = endpoint;
        }
    }
    return Keep(std::move(opened));
}

// ---- The printer class ----

bool UsbPrinterTransport::Find(uint16_t vendor, uint16_t product, std::wstring_view)
{
    if (log_)
        log_->WriteDeferred("FindPrinterDevice %04X; %04X", vendor, product);
    const bool found = FindUsbDevice(port_, [&](const UsbDeviceInfo& device) {
        if (!device.printer)
            return false;
        Log("Try %s", device.path);
        return device.vendor == vendor && (product == any_product || device.product == product);
    });
    if (found)
        Log("Found %s", port_.name);
    return found;
}

bool UsbPrinterTransport::Open(const CVX_DevicePortSettings& settings)
{
    settings_ = settings;
    if (port_.name.empty())
        return false;
    if (!OpenPipes(UsbDevices::Interface::Printer)) {
        Log("Opening: %s", port_.name);
        Log("Br %d", settings.baud);
        Log("Fl %d", static_cast<int>(settings.handshake.Bits()));
        Log("Opening failed; %d", error_);
        return false;
    }
    ApplyToUsbPrinter(*channel_, settings);
    return true;
}

bool UsbPrinterTransport::Write(std::string_view bytes, size_t& written)
{
    if (UsbTransport::Write(bytes, written))
        return true;
    Log("Write failed (%x, %d): %d -> %d", error_, error_, bytes.size(), written);
    return false;
}

// ---- Summa ----

bool SummaUsbTransport::Find(uint16_t, uint16_t, std::wstring_view)
{
    constexpr uint16_t summa = 0x099F;
    return FindUsbDevice(port_, [](const UsbDeviceInfo& device) { return device.vendor == summa && !device.printer; });
}

// ---- CH375 ----

bool Ch375Transport::Open(const CVX_DevicePortSettings&)
{
    constexpr uint8_t data_in = 0x82, data_out = 0x02;
    acknowledged_ = false;
    if (!OpenPipes(UsbDevices::Interface::First, data_in, data_out))
        return false;
    channel_->timeouts = {.read = 1000, .write = 1000};
    return true;
}

bool Ch375Transport::Write(std::string_view bytes, size_t& written)
{
    constexpr size_t packet_size = 64;
    written = 0;
    do {
        size_t taken = 0;
        const bool sound = UsbTransport::Write(bytes.substr(written, packet_size), taken);
        written += taken;
        if (!sound || taken == 0)
            return sound;
        if (!ReadAcknowledgement())
            return false;
    } while (written < bytes.size());
    return true;
}

bool Ch375Transport::ReadAcknowledgement()
{
    constexpr char acknowledgement = 0x11;
    if (!acknowledged_)
        Sleep(200);
    for (int attempt = 0; attempt < 5; attempt++) {
        char reply[64];
        size_t count = 0;
        if (Read(reply, count) && count > 0 && reply[0] == acknowledgement)
            return acknowledged_ = true;
    }
    return false;
}
