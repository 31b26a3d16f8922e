/*
 * Lists the attached USB devices and opens them through libusb, either as raw bulk endpoints or,
 * with libftdi, as a serial channel. A device is named by a path made of its ids and the socket it
 * sits in, so opening searches a fresh device list for the same path. From there it goes on to a
 * claimed interface; if the system refuses, the answer carries an errno value and advice on
 * access. Both kinds of channel write through BulkTransfer, which may take less than it was given.
 * An opened device keeps its own library context, which has to outlive the handle.
 */
#include "platform/ports/usb.h"

#include "platform/ports/descriptor_channel.h"
#include "platform/system/files.h"
#include "platform/system/format.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cerrno>
#include <ftdi.h>
#include <libusb.h>

namespace {

// Release is part of the type, so the pointer stores no function, and it isn't called for null.
// libusb_exit in particular would take null for the default context.
template<class T, auto Release>
using Owned = std::unique_ptr<T, decltype([](T* object) { Release(object); })>;
using Context = Owned<libusb_context, libusb_exit>;
using Handle = Owned<libusb_device_handle, libusb_close>;
using Configuration = Owned<libusb_config_descriptor, libusb_free_config_descriptor>;

int ErrorOf(int result)
{
    switch (result) {
    // A time-out or an interruption isn't an error here: the caller sees it as a count smaller
    // than it asked for, perhaps 0.
    case LIBUSB_SUCCESS:
    case LIBUSB_ERROR_TIMEOUT:
    case LIBUSB_ERROR_INTERRUPTED: return 0;
    case LIBUSB_ERROR_ACCESS: return EACCES;
    case LIBUSB_ERROR_NO_DEVICE: return ENODEV;
    case LIBUSB_ERROR_NOT_FOUND: return ENOENT;
    case LIBUSB_ERROR_BUSY: return EBUSY;
    case LIBUSB_ERROR_PIPE: return EPIPE;
    default: return EIO;
    }
}

// Also after a time-out the count is that of the bytes which went through.
Transfer BulkTransfer(libusb_device_handle* handle, uint8_t endpoint, const char* bytes, size_t size,
                      uint32_t milliseconds)
{
    // One call moves 4096 bytes at most: of 10000 it takes up to 4096, and the caller has to go on
    // from there. At least 1 millisecond is given, since libusb takes 0 as no limit.
    constexpr size_t largest = 4096;
    int count = 0;
    const int result =
        libusb_bulk_transfer(handle, endpoint, reinterpret_cast<unsigned char*>(const_cast<char*>(bytes)),
                             static_cast<int>(std::min(size, largest)), &count, std::max(milliseconds, 1u));
    return {static_cast<size_t>(count), ErrorOf(result)};
}

// ---- The devices that are there ----

class DeviceList {
public:
    explicit DeviceList(libusb_context* context)
    {
        // A negative answer is an error and counts as an empty list, as does a null context; end()
        // would otherwise lie before begin().
        count_ = context ? std::max<ssize_t>(libusb_get_device_list(context, &devices_), 0) : 0;
    }
    // The flag also gives up the list's references to the devices, so a device found here must not
    // be used after the list is gone, unless an open handle holds it.
    ~DeviceList() { libusb_free_device_list(devices_, true); }
    DeviceList(const DeviceList&) = delete;
    DeviceList& operator=(const DeviceList&) = delete;

    libusb_device** begin() const { return devices_; }
    libusb_device** end() const { return devices_ + count_; }
    libusb_device* Find(const std::wstring& path) const;

private:
    libusb_device** devices_ = nullptr;
    ssize_t count_;
};

Context StartLibrary()
{
    libusb_context* context = nullptr;
    return Context(libusb_init(&context) == 0 ? context : nullptr);
}

Configuration GetConfiguration(libusb_device* device)
{
    libusb_config_descriptor* configuration = nullptr;
    return Configuration(libusb_get_active_config_descriptor(device, &configuration) == 0 ? configuration : nullptr);
}

// Of a printer's settings the one with the most endpoints, which is the one that can answer.
const libusb_interface_descriptor* FindInterface(const Configuration& configuration, UsbDevices::Interface wanted)
{
    // A null configuration gives null. For a printer the search ends with the first interface that
    // has a printer setting; of settings with 1, 2 and 2 endpoints the second is taken, as a tie
    // keeps the earlier one. The result points into the configuration and must not outlive it.
    const libusb_interface_descriptor* found = nullptr;
    for (int i = 0; configuration && i < configuration->bNumInterfaces && !found; i++) {
        const libusb_interface& interface = configuration->interface[i];
        for (const libusb_interface_descriptor& setting : std::span(interface.altsetting, interface.num_altsetting)) {
            if (wanted == UsbDevices::Interface::First)
                return &setting;
            if (setting.bInterfaceClass == LIBUSB_CLASS_PRINTER &&
                (!found || setting.bNumEndpoints > found->bNumEndpoints))
                found = &setting;
        }
    }
    return found;
}

// As the system names it: "3-1.4"
std::wstring GetSocket(libusb_device* device)
{
    // USB allows seven levels of ports, so eight places suffice. On bus 3 behind ports 1 and 4 the
    // loop adds "-1" and ".4"; an error gives a negative depth and adds nothing.
    uint8_t ports[8];
    const int depth = libusb_get_port_numbers(device, ports, sizeof ports);
    std::wstring socket = Format(L"%d", libusb_get_bus_number(device));
    for (int i = 0; i < depth; i++)
        socket += Format(i == 0 ? L"-%d" : L".%d", ports[i]);
    return socket;
}

// The system has read the device's texts; asking the device itself would need the right to open it.
std::wstring ReadText(libusb_device* device, const wchar_t* name)
{
    const std::string text = ReadWholeFile(Format(L"/sys/bus/usb/devices/%s/%s", GetSocket(device), name)).value_or("");
    return FromUtf8(text.substr(0, text.find('\n')));
}

UsbDeviceInfo Describe(libusb_device* device)
{
    libusb_device_descriptor descriptor = {};
    libusb_get_device_descriptor(device, &descriptor);
    // Ids 0403 and 6001 in socket 3-1.4 give the path usb\vid_0403&pid_6001\3-1.4. Two like
    // devices thus differ by their sockets, and a device moved to another socket gets another
    // path.
    return {descriptor.idVendor,
            descriptor.idProduct,
            FindInterface(GetConfiguration(device), UsbDevices::Interface::Printer) != nullptr,
            Format(L"usb\\vid_%04x&pid_%04x\\%s", descriptor.idVendor, descriptor.idProduct, GetSocket(device)),
            ReadText(device, L"product"),
            ReadText(device, L"serial")};
}

libusb_device* DeviceList::Find(const std::wstring& path) const
{
    const auto found = std::find_if(begin(), end(), [&](libusb_device* one) { return Describe(one).path == path; });
    return found != end() ? *found : nullptr;
}

template<class Kind>
Opened<Kind> Refusal(libusb_device* device, int error)
{
    // The node goes by the device address, which changes when the device is plugged in again,
    // unlike the socket in the path. Bus 3, address 12 is /dev/bus/usb/003/012.
    const std::wstring node =
        Format(L"/dev/bus/usb/%03d/%03d", libusb_get_bus_number(device), libusb_get_device_address(device));
    return {nullptr, error, AdviseOnAccess(ToUtf8(node), error)};
}

// ---- Bulk endpoints ----

class RealPipes : public UsbPipes {
public:
    RealPipes(Context context, Handle handle, const libusb_interface_descriptor& interface)
        : context_(std::move(context)), handle_(std::move(handle)), interface_(interface.bInterfaceNumber)
    {
        // Copies the addresses, since Open frees the configuration when it returns. While out or
        // in is 0, Write or Read answers EINVAL.
        for (const libusb_endpoint_descriptor& endpoint : std::span(interface.endpoint, interface.bNumEndpoints)) {
            if ((endpoint.bmAttributes & LIBUSB_TRANSFER_TYPE_MASK) == LIBUSB_TRANSFER_TYPE_BULK)
                endpoints.push_back(endpoint.bEndpointAddress);
        }
    }
    ~RealPipes() override { libusb_release_interface(handle_.get(), interface_); }

    Transfer Write(std::string_view bytes) override
    {
        if (!out)
            return {0, EINVAL};
        return BulkTransfer(handle_.get(), out, bytes.data(), bytes.size(), timeouts.ForWrite(bytes.size()));
    }

    Transfer Read(std::span<char> buffer) override
    {
        if (!in)
            return {0, EINVAL};
        // A packet must be taken whole, however few bytes are asked for. Some devices answer at once with empty ones.
        const Patience patience(timeouts.ForRead(buffer.size()));
        // With a 64-byte packet and 10 bytes asked for, 10 are returned and 54 stay in received_
        // for the next call, which then doesn't touch the device.
        while (received_.empty()) {
            char packet[512];
            const int size = std::clamp(libusb_get_max_packet_size(libusb_get_device(handle_.get()), in), 8, 512);
            const Transfer result = BulkTransfer(handle_.get(), in, packet, size, patience.Left());
            received_.assign(packet, result.count);
            // Bytes that come with an error are delivered without it. An empty packet or a
            // time-out has no error, so the loop goes on until the patience ends.
            if (received_.empty() && (result.error || patience.RunsOut()))
                return result;
        }
        const size_t count = received_.copy(buffer.data(), buffer.size());
        received_.erase(0, count);
        return {count};
    }

private:
    // The order matters: members are destroyed from the last to the first, so the handle is closed
    // before its context ends.
    Context context_;
    Handle handle_;
    int interface_;
    std::string received_;
};

// ---- FTDI chips ----

using Ftdi = Owned<ftdi_context, ftdi_free>;

class FtdiChannel : public Channel {
public:
    explicit FtdiChannel(Ftdi chip) : chip_(std::move(chip)) {}
    ~FtdiChannel() override
    {
        Drain();
        ftdi_usb_close(chip_.get());
    }

    // The library's own write doesn't tell how much went through before a time-out. Its "in" is the chip's input.
    Transfer Write(std::string_view bytes) override
    {
        return BulkTransfer(chip_->usb_dev, static_cast<uint8_t>(chip_->in_ep), bytes.data(), bytes.size(),
                            timeouts.ForWrite(bytes.size()));
    }

    Transfer Read(std::span<char> buffer) override
    {
        const Patience patience(timeouts.ForRead(buffer.size()));
        size_t count = 0;
        while (count < buffer.size() && !patience.RunsOut()) {
            // The library may answer 0 when nothing has come yet, so this asks again until the
            // buffer is full or the time is up. An error is returned with the count of bytes read
            // before it.
            const int more = ftdi_read_data(chip_.get(), reinterpret_cast<unsigned char*>(buffer.data() + count),
                                            static_cast<int>(buffer.size() - count));
            if (more < 0)
                return {count, ErrorOf(more)};
            count += static_cast<size_t>(more);
        }
        return {count};
    }

    Transfer Drain() override
    {
        constexpr unsigned short transmitter_empty = 0x4000;
        const Patience patience(longest_write);
        unsigned short status = 0;
        while (!(status & transmitter_empty)) {
            if (patience.RunsOut())
                return {1}; // the chip doesn't say how many
            if (ftdi_poll_modem_status(chip_.get(), &status) < 0)
                return {0, EIO};
        }
        return {};
    }

    void Configure(const LineSettings& line) override
    {
        ftdi_set_baudrate(chip_.get(), line.baud);
        ftdi_set_line_property(chip_.get(), line.data_bits == 7 ? BITS_7 : BITS_8, STOP_BIT_1, NONE);
        // If several are set, XON/XOFF wins over CTS, and CTS over DSR.
        if (line.xon_xoff) // the chip does one kind at a time
            ftdi_setflowctrl_xonxoff(chip_.get(), line.xon, line.xoff);
        else if (line.cts_flow == true)
            ftdi_setflowctrl(chip_.get(), SIO_RTS_CTS_HS);
        else if (line.dsr_flow == true)
            ftdi_setflowctrl(chip_.get(), SIO_DTR_DSR_HS);
    }

private:
    Ftdi chip_;
};

class RealUsbDevices : public UsbDevices {
public:
    std::vector<UsbDeviceInfo> List() override
    {
        const Context context = StartLibrary();
        std::vector<UsbDeviceInfo> found;
        for (libusb_device* device : DeviceList(context.get()))
            found.push_back(Describe(device));
        return found;
    }

    Opened<UsbPipes> Open(const std::wstring& path, Interface wanted) override
    {
        Context context = StartLibrary();
        const DeviceList devices(context.get());
        libusb_device* device = devices.Find(path);
        const Configuration configuration = device ? GetConfiguration(device) : nullptr;
        const libusb_interface_descriptor* interface = FindInterface(configuration, wanted);
        // Covers a device that is gone, one without an active configuration and one without the
        // wanted interface.
        if (!interface)
            return {nullptr, ENOENT};

        libusb_device_handle* opened = nullptr;
        if (const int result = libusb_open(device, &opened); result < 0)
            return Refusal<UsbPipes>(device, ErrorOf(result));
        Handle handle(opened);
        libusb_set_auto_detach_kernel_driver(opened, true); // it gets the interface back afterwards
        if (const int result = libusb_claim_interface(opened, interface->bInterfaceNumber); result < 0)
            return Refusal<UsbPipes>(device, ErrorOf(result));
        // A setting can be chosen only after the interface has been claimed. Setting 0 is the
        // default and gets no request.
        if (interface->bAlternateSetting != 0)
            libusb_set_interface_alt_setting(opened, interface->bInterfaceNumber, interface->bAlternateSetting);
        return {std::make_unique<RealPipes>(std::move(context), std::move(handle), *interface)};
    }

    Opened<> OpenFtdi(const std::wstring& path) override
    {
        constexpr int cannot_open = -4, cannot_claim = -5; // answers of the library
        Ftdi chip(ftdi_new());
        // Taken from the chip's own context, because libftdi opens the device in that one.
        const DeviceList devices(chip ? chip->usb_ctx : nullptr);
        libusb_device* device = devices.Find(path);
        if (!device)
            return {nullptr, ENOENT};
        chip->module_detach_mode = AUTO_DETACH_REATACH_SIO_MODULE;
        if (const int result = ftdi_usb_open_dev(chip.get(), device); result < 0)
            return Refusal<Channel>(device, result == cannot_open ? EACCES : result == cannot_claim ? EBUSY : EIO);
        return {std::make_unique<FtdiChannel>(std::move(chip))};
    }
};

} // namespace

UsbDevices& GetUsbDevices()
{
    static RealUsbDevices real;
    return usb_devices_stand_in ? *usb_devices_stand_in : real;
}

uint32_t GetFtdiLibraryVersion()
{
    const ftdi_version_info version = ftdi_get_library_version();
    // Major 2, minor 3 and micro 4 give 0x020304, so versions compare as numbers while minor and
    // micro stay below 256.
    return static_cast<uint32_t>(version.major << 16 | version.minor << 8 | version.micro);
}
