/*
 * Opens serial and parallel ports as channels and gives the serial ones COM numbers, which it
 * remembers in the registry. List collects the terminals that udev knows and the paired Bluetooth
 * devices, and NumberSerialPorts matches their stable names with the stored ones. Open looks a
 * number up in a fresh list and goes either to Bluetooth or to OpenDevice, which locks the device.
 * SerialChannel makes the line raw and adds a limit between bytes, DSR flow control and a short
 * output queue to its base class.
 */
#include "platform/ports/serial.h"

#include "platform/ports/bluetooth.h"
#include "platform/ports/descriptor_channel.h"
#include "platform/system/format.h"
#include "platform/system/registry.h"
#include "platform/system/text.h"

#include <algorithm>
#include <asm/termbits.h> // takes any baud rate, which <termios.h> doesn't
#include <cerrno>
#include <fcntl.h>
#include <libudev.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <utility>

namespace {

// ---- The line ----

class SerialChannel : public DescriptorChannel {
public:
    explicit SerialChannel(Descriptor descriptor) : DescriptorChannel(std::move(descriptor))
    {
        // Later opens fail with EBUSY, except for a privileged user. The line becomes raw at once,
        // at the speed it already has.
        ioctl(descriptor_.Get(), TIOCEXCL);
        SetAttributes(nullptr);
    }

    ~SerialChannel() override
    {
        // The system would hold up closing for half a minute, and lose the bytes all the same.
        size_t before = SIZE_MAX;
        // Each Drain waits up to 200 ms. With 300 bytes left, then 280, the loop goes on; a second
        // 280 means that nothing moves any more, and the rest is thrown away.
        for (Transfer rest = Drain(); rest.count > 0 && !rest.error; rest = Drain()) {
            if (rest.count >= std::exchange(before, rest.count)) {
                ioctl(descriptor_.Get(), TCFLSH, TCOFLUSH);
                break;
            }
        }
        ioctl(descriptor_.Get(), TIOCNXCL);
    }

    Transfer Read(std::span<char> buffer) override
    {
        // One limit for the whole call. With read = 500, read_interval = 20 and a buffer of 10,
        // four bytes after 100 ms and then silence return 4 at about 120 ms; with read_interval =
        // 0 the wait would last until 500.
        const Patience patience(timeouts.ForRead(buffer.size()));
        Transfer total = DescriptorChannel::Read(buffer);
        while (total.count > 0 && total.count < buffer.size() && !total.error && patience.Left() > 0) {
            const int gap = timeouts.read_interval > 0 ? timeouts.read_interval : patience.Left();
            const Transfer more = ReadWithin(buffer.subspan(total.count), std::min(gap, patience.Left()));
            if (more.count == 0)
                break;
            total.count += more.count;
        }
        return total;
    }

    Transfer Drain() override { return WaitUntilSent(); }

    // At ten bits per byte, 9600 baud carry 960 bytes a second, so the queue limit is 96; 2400
    // baud would give 24, and the minimum of 64 holds. With DSR it is 16 at any speed. An absent
    // dsr_flow keeps the former choice.
    void Configure(const LineSettings& line) override
    {
        SetAttributes(&line);
        SetSignal(TIOCM_DTR, line.dtr);
        SetSignal(TIOCM_RTS, line.rts);
        dsr_flow_ = line.dsr_flow.value_or(dsr_flow_);
        // What the system holds can't be taken back on Cancel, nor be stopped by DSR: a tenth of a second's worth.
        queue_limit_ = dsr_flow_ ? 16 : std::max(line.baud / 100, 64);
    }

private:
    // An empty result makes Write pause and try again until its time is up. With a limit of 96 and
    // 70 bytes waiting, at most 26 go out.
    Transfer WriteSome(std::string_view bytes) override
    {
        int signals = 0, waiting = 0;
        if (dsr_flow_ && ioctl(descriptor_.Get(), TIOCMGET, &signals) == 0 && !(signals & TIOCM_DSR))
            return {};
        ioctl(descriptor_.Get(), TIOCOUTQ, &waiting);
        if (waiting >= queue_limit_)
            return {};
        return DescriptorChannel::WriteSome(bytes.substr(0, queue_limit_ - waiting));
    }

    // Bytes pass unchanged in both directions.
    void SetAttributes(const LineSettings* line)
    {
        termios2 terminal;
        if (ioctl(descriptor_.Get(), TCGETS2, &terminal) < 0)
            return;
        // This turns off echo, line editing and the translation of line ends. CLOCAL below makes
        // the system ignore the carrier signal.
        terminal.c_iflag = terminal.c_oflag = terminal.c_lflag = 0;
        terminal.c_cflag = (terminal.c_cflag & ~(PARENB | CSTOPB)) | CLOCAL | CREAD;
        // With VMIN = 0, read could return 0 on a quiet line, which ReadWithin takes for a lost
        // connection.
        terminal.c_cc[VMIN] = 1;
        terminal.c_cc[VTIME] = 0;
        if (line) {
            constexpr tcflag_t sizes[] = {CS5, CS6, CS7, CS8};
            terminal.c_cflag &= ~(CBAUD | CIBAUD | CSIZE);
            // BOTHER makes the system take the rate as a plain number from c_ispeed and c_ospeed.
            // Data bits outside 5 to 8 move to the nearer end, and a rate of 0, which would hang
            // up, becomes 50.
            terminal.c_cflag |= BOTHER | sizes[std::clamp(line->data_bits, 5, 8) - 5];
            terminal.c_ispeed = terminal.c_ospeed = static_cast<speed_t>(std::max(line->baud, 50));
            if (line->cts_flow)
                terminal.c_cflag = *line->cts_flow ? terminal.c_cflag | CRTSCTS : terminal.c_cflag & ~CRTSCTS;
            terminal.c_iflag = line->xon_xoff ? IXON | IXOFF : 0;
            terminal.c_cc[VSTART] = static_cast<cc_t>(line->xon);
            terminal.c_cc[VSTOP] = static_cast<cc_t>(line->xoff);
        }
        ioctl(descriptor_.Get(), TCSETS2, &terminal);
    }

    // A handshake line says that there is room for replies, and there always is.
    void SetSignal(int bit, std::optional<LineSettings::Signal> signal)
    {
        if (signal)
            ioctl(descriptor_.Get(), signal == LineSettings::Signal::Off ? TIOCMBIC : TIOCMBIS, &bit);
    }

    bool dsr_flow_ = false; // the system doesn't do this one
    int queue_limit_ = 64;
};

template<class Kind>
Opened<> OpenDevice(const std::string& device)
{
    // O_NONBLOCK keeps open from waiting for a carrier, and DescriptorChannel depends on it for
    // its time limits.
    Descriptor descriptor(open(device.c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC));
    if (!descriptor) {
        const int error = errno;
        return {nullptr, error, AdviseOnAccess(device, error)};
    }
    // Holds off other programs that take the same lock, on parallel ports too. If locking fails
    // for another reason, the device is opened all the same.
    if (flock(descriptor.Get(), LOCK_EX | LOCK_NB) < 0 && errno == EWOULDBLOCK)
        return {nullptr, EBUSY, AdviseOnAccess(device, EBUSY)};
    return {std::make_unique<Kind>(std::move(descriptor))};
}

// ---- Which ports there are ----

constexpr wchar_t bluetooth_description[] = L"Standard Serial over Bluetooth link";

template<class T, T* (*Release)(T*)>
using Udev = std::unique_ptr<T, decltype([](T* object) { Release(object); })>;

// udev gives null for an attribute that isn't there, and a std::string must not be built from
// null.
std::string Text(const char* text)
{
    return text ? text : "";
}

std::wstring DescribeUsbSerial(const std::string& driver, udev_device* usb)
{
    if (driver == "ftdi_sio")
        return L"USB Serial Port";
    if (driver == "cp210x")
        return L"Silicon Labs CP210x USB to UART Bridge";
    const std::string product = Text(udev_device_get_sysattr_value(usb, "product"));
    return product.empty() ? L"USB Serial Device" : FromUtf8(product);
}

// Nothing is returned for a terminal that is no usable port. The rfcomm ones are tested first, so
// they are kept even without a parent.
std::optional<SerialPortInfo> Describe(udev_device* terminal)
{
    SerialPortInfo port;
    port.device = Text(udev_device_get_devnode(terminal));
    const std::string name = Text(udev_device_get_sysname(terminal));
    if (port.device.empty())
        return {};
    if (name.starts_with("rfcomm")) {
        port.description = bluetooth_description;
        port.instance_id = Format(L"bluetooth\\%s", Text(udev_device_get_sysattr_value(terminal, "address")));
        port.stable_name = FromUtf8(name);
        return port;
    }
    udev_device* parent = udev_device_get_parent(terminal);
    if (!parent)
        return {}; // consoles and pseudo terminals
    // Parents belong to `terminal` and must not be released.
    udev_device* usb = udev_device_get_parent_with_subsystem_devtype(terminal, "usb", "usb_device");
    if (!usb) {
        if (Text(udev_device_get_sysattr_value(terminal, "type")) == "0")
            return {}; // kept ready for a chip that isn't there
        port.description = L"Communications Port";
        port.instance_id = Format(L"serial\\%s", name);
        port.stable_name = FromUtf8(name);
        return port;
    }
    const auto attribute = [usb](const char* key) { return Text(udev_device_get_sysattr_value(usb, key)); };
    udev_device* interface = udev_device_get_parent_with_subsystem_devtype(terminal, "usb", "usb_interface");
    const std::string driver = Text(udev_device_get_driver(parent));
    port.description = DescribeUsbSerial(driver, usb);
    // Vendor 1234, product 5678 and serial AB give usb\vid_1234&pid_5678\AB, with "+" in place of
    // "&" for ftdi_sio. The stable name adds the interface number, so that two interfaces of one
    // adapter differ, as :00 and :01.
    port.instance_id = Format(L"usb\\vid_%s%spid_%s\\%s", attribute("idVendor"), driver == "ftdi_sio" ? "+" : "&",
                              attribute("idProduct"), attribute("serial"));
    port.stable_name =
        Format(L"%s:%s", port.instance_id, Text(udev_device_get_sysattr_value(interface, "bInterfaceNumber")));
    return port;
}

// In the order of their places in the computer, which tells twins without a serial number apart.
std::vector<SerialPortInfo> ListTerminals()
{
    std::vector<SerialPortInfo> ports;
    const Udev<udev, udev_unref> system(udev_new());
    const Udev<udev_enumerate, udev_enumerate_unref> search(system ? udev_enumerate_new(system.get()) : nullptr);
    if (!search)
        return ports;
    udev_enumerate_add_match_subsystem(search.get(), "tty");
    udev_enumerate_scan_devices(search.get());
    udev_list_entry* entry = nullptr;
    udev_list_entry_foreach(entry, udev_enumerate_get_list_entry(search.get()))
    {
        const Udev<udev_device, udev_device_unref> terminal(
            udev_device_new_from_syspath(system.get(), udev_list_entry_get_name(entry)));
        if (std::optional<SerialPortInfo> port = terminal ? Describe(terminal.get()) : std::nullopt)
            ports.push_back(std::move(*port));
    }
    return ports;
}

class RealSerialPorts : public SerialPorts {
public:
    std::vector<SerialPortInfo> List() override
    {
        std::vector<SerialPortInfo> ports = ListTerminals();
        for (const BluetoothDeviceInfo& device : GetBluetooth().ListPairedSerialDevices()) {
            // The address also stands in for the device path, and by its form Open tells a
            // Bluetooth port from a terminal.
            const std::wstring id = Format(L"bluetooth\\%s", device.address);
            ports.push_back({0, Format(L"%s: %s", bluetooth_description, device.name), id, device.address, id});
        }
        NumberSerialPorts(ports);
        return ports;
    }

    Opened<> Open(int32_t number) override
    {
        for (const SerialPortInfo& port : List()) {
            if (port.number != number)
                continue;
            return IsBluetoothAddress(port.device) ? GetBluetooth().Connect(BluetoothKind::Classic, port.device)
                                                   : OpenSerialDevice(port.device);
        }
        return {nullptr, ENOENT};
    }

    Opened<> OpenParallel(int32_t number) override
    {
        // Number 1 is /dev/lp0. The plain channel is enough, as there is no line to configure.
        return OpenDevice<DescriptorChannel>("/dev/lp" + std::to_string(number - 1));
    }
};

} // namespace

SerialPorts& GetSerialPorts()
{
    static RealSerialPorts real;
    return serial_ports_stand_in ? *serial_ports_stand_in : real;
}

Opened<> OpenSerialDevice(const std::string& device)
{
    return OpenDevice<SerialChannel>(device);
}

// Gives a port the number stored with its name, else the lowest without a name, else the lowest
// whose device is absent. With A stored at 1 and B at 2, and B and C connected, B keeps 2 and C
// gets 3; if no number were free, C would take 1 from A. Without a registry key the ports are
// numbered in list order.
void NumberSerialPorts(std::vector<SerialPortInfo>& ports)
{
    HKEY key = RegCreateKeyExW(L"HARDWARE\\SerialPorts");
    const auto value_name = [](int32_t number) { return Format(L"COM%d", number); };
    std::vector<std::wstring> names(highest_port_number + 1); // by number
    for (int32_t number = 1; key && number <= highest_port_number; number++) {
        const std::optional<RegistryValue> value = RegQueryValueExW(key, value_name(number));
        if (value && std::holds_alternative<std::wstring>(*value))
            names[number] = std::get<std::wstring>(*value);
    }

    // Marks the numbers given in this call. Twins with the same stable name thus get the numbers
    // stored for it one after the other, in list order.
    std::vector<bool> present(names.size());
    const auto take = [&](SerialPortInfo& port, const auto& fits) {
        for (int32_t number = 1; port.number == 0 && number <= highest_port_number; number++) {
            if (present[number] || !fits(names[number]))
                continue;
            port.number = number;
            present[number] = true;
            if (key && names[number] != port.stable_name)
                RegSetValueExW(key, value_name(number), port.stable_name);
        }
    };
    // Has to finish for all ports before the next loop, which could otherwise give away the stored
    // number of a port that is connected.
    for (SerialPortInfo& port : ports) {
        port.number = 0;
        take(port, [&](const std::wstring& name) { return name == port.stable_name; });
    }
    for (SerialPortInfo& port : ports) {
        take(port, [](const std::wstring& name) { return name.empty(); });
        take(port, [](const std::wstring&) { return true; }); // all are given: that of a device which is away
    }
    if (key)
        RegCloseKey(key);

    // With more ports than numbers, those left over are dropped.
    std::erase_if(ports, [](const SerialPortInfo& port) { return port.number == 0; });
    std::ranges::sort(ports, {}, &SerialPortInfo::number);
}
