#include "devices/connections/bluetooth_transports.h"

#include "devices/connections/line_settings.h"
#include "platform/ports/bluetooth.h"
#include "platform/ports/serial.h"
#include "platform/system/clock.h"

// ---- Classic ----

bool BluetoothTransport::Find(uint16_t, uint16_t, std::wstring_view text)
{
    if (FindPort(text))
        return true;
    if (ToAsciiUpper(std::wstring(text)) != text)
        return false; // no name can contain it, which spares the user a search
    const std::optional<BluetoothDeviceInfo> device =
        GetBluetooth().Search(BluetoothKind::Classic, [&](const std::wstring& name) {
            return ToAsciiUpper(name).find(text) != std::wstring::npos;
        });
    address_ = device ? device->address : "";
    return device.has_value();
}

// A paired device has its port also while it is switched off: the right one is the one that takes a byte.
bool BluetoothTransport::FindPort(std::wstring_view text)
{
    address_.clear();
    for (const SerialPortInfo& port : GetSerialPorts().List()) {
        if (ToAsciiLower(port.description).find(text) == std::wstring::npos)
            continue;
        port_.number = port.number;
        port_.name = port.description;
        size_t written = 0;
        const bool answers = Open({}) && Write(";", written) && written == 1;
        Close();
        if (answers)
            return true;
    }
    port_.number = 0;
    return false;
}

bool BluetoothTransport::Open(const CVX_DevicePortSettings& settings)
{
    settings_ = settings;
    if (!address_.empty()) {
        const bool classic = GetKind() == TransportKind::Bluetooth;
        if (!Keep(GetBluetooth().Connect(classic ? BluetoothKind::Classic : BluetoothKind::LowEnergy, address_)))
            return false;
        channel_->timeouts = TimeoutsOf(settings);
        return true;
    }
    if (!port_.HasTarget())
        return false;
    if (!Keep(GetSerialPorts().Open(port_.number))) {
        Sleep(2000); // the link of the last connection may not be down yet
        if (!Keep(GetSerialPorts().Open(port_.number)))
            return false;
    }
    ApplyToBluetoothPort(*channel_, settings);
    return true;
}

// After ten attempts without effect the last one tells a lost link from a machine that is only busy.
bool BluetoothTransport::Write(std::string_view bytes, size_t& written)
{
    written = 0;
    if (!channel_)
        return false;
    for (int budget = 10; written < bytes.size();) {
        size_t taken = 0;
        const bool sound = WriteOnce(bytes.substr(written), taken);
        written += taken;
        if ((!sound || taken == 0) && --budget == 0) {
            Sleep(100);
            return sound;
        }
    }
    return true;
}

bool BluetoothTransport::WriteOnce(std::string_view bytes, size_t& written)
{
    const bool sound = Transport::Write(bytes, written);
    if (log_ && (!sound || written < bytes.size())) {
        log_->Write(sound ? "BT Write incomplete: %d -> %d" : "BT Write failed: %d -> %d", bytes.size(), written);
        log_->RequestPreserve();
    }
    return sound;
}

// ---- Low energy ----

bool BluetoothLeTransport::Find(uint16_t, uint16_t, std::wstring_view name)
{
    if (FindPort(name))
        return true;
    const std::optional<BluetoothDeviceInfo> device =
        GetBluetooth().Search(BluetoothKind::LowEnergy, [&](const std::wstring& found) { return found == name; });
    address_ = device ? device->address : "";
    return device.has_value();
}

bool BluetoothLeTransport::Write(std::string_view bytes, size_t& written)
{
    constexpr size_t piece_size = 20;
    written = 0;
    do {
        const std::string_view piece = bytes.substr(written, piece_size);
        size_t taken = 0;
        const bool sound = BluetoothTransport::Write(piece, taken);
        written += taken;
        if (!sound || taken < piece.size())
            return sound;
        if (piece.size() == piece_size)
            Sleep(20);
    } while (written < bytes.size());
    return true;
}
