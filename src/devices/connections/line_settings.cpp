#include "devices/connections/line_settings.h"

namespace {

using Settings = CVX_DevicePortSettings;
using Signal = LineSettings::Signal;

bool Asks(const Settings& settings, Settings::Handshake bit)
{
    return settings.handshake.Has(bit);
}

// Output waits for the machine on each pair of lines that is in use.
LineSettings MakeLine(int32_t baud, Signal rts, Signal dtr, const Settings& settings)
{
    return {.baud = baud,
            .rts = rts,
            .dtr = dtr,
            .cts_flow = rts != Signal::Off,
            .dsr_flow = dtr != Signal::Off,
            .xon_xoff = Asks(settings, Settings::XonXoff)};
}

LineSettings MakePrinterLine(const Settings& settings)
{
    const auto signal = [&](Settings::Handshake bit) { return Asks(settings, bit) ? Signal::Handshake : Signal::Off; };
    return MakeLine(settings.baud, signal(Settings::RtsOn), signal(Settings::DtrOn), settings);
}

} // namespace

Timeouts TimeoutsOf(const CVX_DevicePortSettings& settings)
{
    return {settings.read_interval, settings.read_timeout_per_byte, settings.read_timeout,
            settings.write_timeout_per_byte, settings.write_timeout};
}

void ApplyToComPort(Channel& channel, const CVX_DevicePortSettings& settings)
{
    LineSettings line = {.baud = settings.baud, .data_bits = settings.data_bits};
    if (settings.handshake == Settings::XonXoff) { // odd, but these machines wait on CTS then
        line.rts = line.dtr = Signal::On;
        line.cts_flow = true;
        line.xon = static_cast<char>(settings.xon);
        line.xoff = static_cast<char>(settings.xoff);
    }
    channel.Configure(line);
    channel.timeouts = TimeoutsOf(settings);
}

void ApplyToSerialPort(Channel& channel, const CVX_DevicePortSettings& settings)
{
    const auto signal = [&](Settings::Handshake on, Settings::Handshake handshake) {
        return Asks(settings, on) ? Signal::On : Asks(settings, handshake) ? Signal::Handshake : Signal::Off;
    };
    channel.Configure(MakeLine(settings.baud, signal(Settings::RtsOn, Settings::RtsHandshake),
                               signal(Settings::DtrOn, Settings::DtrHandshake), settings));
    channel.timeouts = TimeoutsOf(settings);
}

void ApplyToBluetoothPort(Channel& channel, const CVX_DevicePortSettings& settings)
{
    const auto signal = [&](Settings::Handshake bit) { return Asks(settings, bit) ? Signal::On : Signal::Off; };
    channel.Configure(MakeLine(9600, signal(Settings::RtsOn), signal(Settings::DtrOn), settings));
    channel.timeouts = {.read_interval = 10, .read_per_byte = 10, .read = 10, .write_per_byte = 10, .write = 50};
}

void ApplyToParallelPort(Channel& channel, const CVX_DevicePortSettings& settings)
{
    channel.Configure(MakePrinterLine(settings));
    channel.timeouts = {.read_interval = 500, .read = 0};
}

void ApplyToUsbPrinter(Channel& channel, const CVX_DevicePortSettings& settings)
{
    if (Asks(settings, Settings::LeaveLineAlone))
        return;
    channel.Configure(settings.handshake ? MakePrinterLine(settings) : LineSettings{.baud = settings.baud});
    channel.timeouts = {.read_interval = 500, .read_per_byte = channel.timeouts.read_per_byte, .read = 500};
}
