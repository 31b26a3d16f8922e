/*
 * Finds Bluetooth devices and opens serial channels to them. Daemon asks BlueZ over the system's
 * D-Bus for its objects and runs searches, and RealBluetooth builds its lists, searches and
 * connections on that. A classic device gets an RFCOMM socket straight from the kernel, once the
 * device has been asked for its channel number. A low energy device is reached through the daemon:
 * GattChannel writes to one characteristic by calls and reads another's notifications from a
 * descriptor. Calls block their thread, a search or connection for many seconds.
 */
#include "platform/ports/bluetooth.h"

#include "platform/ports/descriptor_channel.h"
#include "platform/system/clock.h"
#include "platform/system/text.h"

#include <algorithm>
#include <bluetooth/bluetooth.h>
#include <bluetooth/rfcomm.h>
#include <bluetooth/sdp.h>
#include <bluetooth/sdp_lib.h>
#include <cerrno>
#include <gio/gio.h>
#include <gio/gunixfdlist.h>
#include <sys/ioctl.h>
#include <sys/socket.h>

namespace {

// Milliseconds
constexpr int search_time = 8000, connect_time = 15000, call_time = 5000, poll_interval = 250;

// ---- The Bluetooth daemon ----

constexpr char adapter_interface[] = "org.bluez.Adapter1";
constexpr char device_interface[] = "org.bluez.Device1";
constexpr char characteristic_interface[] = "org.bluez.GattCharacteristic1";

using Variant = std::unique_ptr<GVariant, decltype([](GVariant* value) { g_variant_unref(value); })>;

// One object with the properties of a single interface, as they were when List asked. They don't
// follow later changes; whoever waits for one must list again, as AwaitDevice does.
struct DaemonObject {
    std::string Text(const char* name) const
    {
        const char* text = "";
        // A property that is missing or of another type leaves `text` as it was, hence the empty
        // default. "&s" only borrows the string; the return copies it.
        g_variant_lookup(properties.get(), name, "&s", &text);
        return text;
    }
    bool Flag(const char* name) const
    {
        // Must be a gboolean, which is as large as an int; a bool would be overrun.
        gboolean flag = false;
        g_variant_lookup(properties.get(), name, "b", &flag);
        return flag;
    }
    bool Lists(const char* name, const char* item) const
    {
        const Variant list(g_variant_lookup_value(properties.get(), name, G_VARIANT_TYPE_STRING_ARRAY));
        // The array is new but its strings still belong to `list`, so only the array is freed, and
        // only after the search in it.
        const char** items = list ? g_variant_get_strv(list.get(), nullptr) : nullptr;
        const bool found = items && g_strv_contains(items, item);
        g_free(items);
        return found;
    }
    BluetoothDeviceInfo Describe() const { return {Text("Address"), FromUtf8(Text("Name"))}; }

    std::string path;
    Variant properties;
};

// A connection of its own, since the daemon ends a search when the one who asked for it leaves.
class Daemon {
public:
    // Without a bus `bus_` is null, each Call then fails, and lists come back empty; nothing else
    // reports it.
    Daemon()
    {
        char* address = g_dbus_address_get_for_bus_sync(G_BUS_TYPE_SYSTEM, nullptr, nullptr);
        // The first flag lets this side log in as a client, the second sends the greeting that a
        // message bus demands before other calls.
        const auto flags = static_cast<GDBusConnectionFlags>(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                                             G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION);
        bus_ = address ? g_dbus_connection_new_for_address_sync(address, flags, nullptr, nullptr, nullptr) : nullptr;
        g_free(address);
    }
    ~Daemon()
    {
        if (!bus_)
            return;
        g_dbus_connection_close_sync(bus_, nullptr, nullptr);
        g_object_unref(bus_);
    }
    Daemon(const Daemon&) = delete;
    Daemon& operator=(const Daemon&) = delete;

    // Null when the call failed.
    Variant Call(const std::string& path, const char* interface, const char* method, GVariant* arguments = nullptr,
                 int milliseconds = call_time, GUnixFDList** descriptors = nullptr) const
    {
        if (!bus_)
            return nullptr;
        // The call takes over the floating `arguments`, so callers pass fresh variants and don't
        // release them. The flag keeps the bus from starting the daemon just for this question. No
        // error is asked for: a failure shows only as null.
        return Variant(g_dbus_connection_call_with_unix_fd_list_sync(
            bus_, "org.bluez", path.c_str(), interface, method, arguments, nullptr, G_DBUS_CALL_FLAGS_NO_AUTO_START,
            milliseconds, nullptr, descriptors, nullptr, nullptr));
    }

    std::vector<DaemonObject> List(const char* interface) const
    {
        std::vector<DaemonObject> found;
        const Variant reply = Call("/", "org.freedesktop.DBus.ObjectManager", "GetManagedObjects");
        // Checked before the walk, since its format string must match the type exactly.
        if (!reply || !g_variant_is_of_type(reply.get(), G_VARIANT_TYPE("(a{oa{sa{sv}}})")))
            return found;
        const Variant objects(g_variant_get_child_value(reply.get(), 0));
        GVariantIter walk;
        g_variant_iter_init(&walk, objects.get());
        const char* path = nullptr;
        GVariant* interfaces = nullptr;
        // Each step releases the `interfaces` of the step before, and the last one cleans up, so
        // the loop must run to its end. `path` is only borrowed; push_back copies it.
        while (g_variant_iter_loop(&walk, "{&o@a{sa{sv}}}", &path, &interfaces)) {
            if (Variant properties{g_variant_lookup_value(interfaces, interface, G_VARIANT_TYPE_VARDICT)})
                found.push_back({path, std::move(properties)});
        }
        // A fixed order makes "the first that fits" the same on each call, whatever order the
        // daemon answers in.
        std::ranges::sort(found, {}, &DaemonObject::path);
        return found;
    }

    // Looks until a device fits or the time is up.
    std::optional<DaemonObject> AwaitDevice(const std::function<bool(const DaemonObject&)>& fits,
                                            int milliseconds) const
    {
        // Looks before it checks the time, so 0 milliseconds still means one look. With 8000 there
        // are 33 looks and 32 pauses. Only the pauses are counted; slow answers from the daemon
        // make it last longer.
        for (int waited = 0;; waited += poll_interval) {
            for (DaemonObject& device : List(device_interface)) {
                if (fits(device))
                    return std::move(device);
            }
            if (waited >= milliseconds)
                return {};
            Sleep(poll_interval);
        }
    }

    std::optional<DaemonObject> Discover(BluetoothKind kind, const std::function<bool(const DaemonObject&)>& fits) const
    {
        // A device the daemon already knows needs no search, which would cost up to 8 seconds.
        if (std::optional<DaemonObject> known = AwaitDevice(fits, 0))
            return known;
        // Only the first adapter that agrees to search is used; the next has its turn just when
        // starting fails. A refused filter is ignored, and the search then runs without it.
        for (const DaemonObject& adapter : List(adapter_interface)) {
            Call(adapter.path, adapter_interface, "SetDiscoveryFilter",
                 g_variant_new_parsed("({'Transport': <%s>},)", kind == BluetoothKind::Classic ? "bredr" : "le"));
            if (!Call(adapter.path, adapter_interface, "StartDiscovery"))
                continue;
            std::optional<DaemonObject> found = AwaitDevice(fits, search_time);
            // Stopped whether or not something was found, before the caller goes on to connect.
            Call(adapter.path, adapter_interface, "StopDiscovery");
            return found;
        }
        return {};
    }

private:
    GDBusConnection* bus_;
};

// ---- Classic ----

class RfcommChannel : public SocketChannel {
public:
    explicit RfcommChannel(Descriptor socket) : SocketChannel(std::move(socket)) {}

    // These sockets tell the room that is left, not what they hold.
    Transfer Drain() override
    {
        // Size less room is what hasn't been sent: of 1000 bytes with 700 free, 300 are still
        // waiting, and that number is returned when the wait ends early.
        int size = 0, room = 0;
        socklen_t length = sizeof size;
        getsockopt(descriptor_.Get(), SOL_SOCKET, SO_SNDBUF, &size, &length);
        const Patience patience(longest_write);
        while (ioctl(descriptor_.Get(), TIOCOUTQ, &room) == 0 && room < size) {
            if (descriptor_.WaitFor(0, 10))
                return {static_cast<size_t>(size - room), EPIPE};
            // Time running out is told by the count alone, while a broken connection adds EPIPE.
            if (patience.RunsOut())
                return {static_cast<size_t>(size - room)};
        }
        return {};
    }
};

// The device says on which channel its serial port is; most use the first.
uint8_t FindSerialChannel(const bdaddr_t& device)
{
    const bdaddr_t any_adapter = {};
    // A device that can't be asked may still have its port on the first channel, so failure here
    // doesn't end the attempt.
    sdp_session_t* session = sdp_connect(&any_adapter, &device, SDP_RETRY_IF_BUSY);
    if (!session)
        return 1;
    uuid_t service;
    sdp_uuid16_create(&service, SERIAL_PORT_SVCLASS_ID);
    // A range holds the first attribute in its upper half and the last in its lower: 0x0000 to
    // 0xFFFF, which is all of them.
    uint32_t all_attributes = 0xFFFF;
    // Lists of one item each, on the stack; they must not be given to sdp_list_free.
    sdp_list_t services = {nullptr, &service}, attributes = {nullptr, &all_attributes};
    sdp_list_t* records = nullptr;
    sdp_service_search_attr_req(session, &services, SDP_ATTR_REQ_RANGE, &attributes, &records);
    int channel = 0;
    // Ends at the first record that names an RFCOMM channel. When the request failed, `records` is
    // still null and the answer is 1.
    for (const sdp_list_t* item = records; item && channel <= 0; item = item->next) {
        sdp_list_t* protocols = nullptr;
        if (sdp_get_access_protos(static_cast<sdp_record_t*>(item->data), &protocols) != 0)
            continue;
        channel = sdp_get_proto_port(protocols, RFCOMM_UUID);
        // A list of lists: the outer one frees the inner ones, whose contents are left alone.
        sdp_list_free(protocols, [](void* list) { sdp_list_free(static_cast<sdp_list_t*>(list), nullptr); });
    }
    sdp_list_free(records, [](void* record) { sdp_record_free(static_cast<sdp_record_t*>(record)); });
    sdp_close(session);
    return static_cast<uint8_t>(channel > 0 ? channel : 1);
}

Opened<> ConnectRfcomm(const std::string& address)
{
    Descriptor connection(socket(AF_BLUETOOTH, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, BTPROTO_RFCOMM));
    if (!connection)
        return {nullptr, errno};
    // Linux raises this to its own minimum, which is why Drain asks for the real size instead of
    // assuming 1.
    const int smallest = 1; // what the system holds can't be taken back on Cancel
    setsockopt(connection.Get(), SOL_SOCKET, SO_SNDBUF, &smallest, sizeof smallest);
    sockaddr_rc target = {};
    target.rc_family = AF_BLUETOOTH;
    str2ba(address.c_str(), &target.rc_bdaddr);
    // Asking for the channel takes time of its own, before connect_time begins to count.
    target.rc_channel = FindSerialChannel(target.rc_bdaddr);
    if (const int error = ConnectWithin(connection, &target, sizeof target, connect_time))
        return {nullptr, error};
    return {std::make_unique<RfcommChannel>(std::move(connection))};
}

// ---- Low energy ----

// There is no standard for a serial line: machines have one characteristic of their own that is written to, and one
// that notifies.
class GattChannel : public Channel {
public:
    ~GattChannel() override
    {
        // `device_` is set once there is a connection, so an attempt that failed earlier
        // disconnects nothing. A device that was already connected beforehand is disconnected as
        // well.
        if (!device_.empty())
            daemon_.Call(device_, device_interface, "Disconnect");
    }

    // Returns 0 or an errno value. The steps depend on each other: the device must be known before
    // it can be connected, and its characteristics are complete only when ServicesResolved is
    // true.
    int Connect(const std::string& address)
    {
        const auto is_it = [&](const DaemonObject& device) { return device.Text("Address") == address; };
        const auto is_ready = [&](const DaemonObject& one) { return is_it(one) && one.Flag("ServicesResolved"); };
        const std::optional<DaemonObject> device = daemon_.Discover(BluetoothKind::LowEnergy, is_it);
        if (!device)
            return ENOENT;
        if (!device->Flag("Connected") &&
            !daemon_.Call(device->path, device_interface, "Connect", nullptr, connect_time))
            return EHOSTUNREACH;
        device_ = device->path;
        if (!daemon_.AwaitDevice(is_ready, connect_time))
            return ETIMEDOUT;
        for (const DaemonObject& characteristic : daemon_.List(characteristic_interface)) {
            // The standard's own characteristics have short numbers, such as 2a00, written out as
            // 00002a00 and so on; they are no serial line.
            const bool standard = characteristic.Text("UUID").starts_with("00002");
            // The slash keeps out another object whose path merely begins with the same
            // characters.
            if (characteristic.path.starts_with(device_ + "/") && !standard)
                Consider(characteristic);
        }
        // Something to write to is required, notifications aren't: without them Connect succeeds
        // and Read answers ENOTSUP.
        return output_.empty() ? EPROTO : 0;
    }

    Transfer Write(std::string_view bytes) override
    {
        constexpr size_t packet_size = 20; // that every device takes
        // One call sends one packet, and the caller goes on from the returned count: 50 bytes take
        // three calls, with 20, 20 and 10.
        const size_t size = std::min(bytes.size(), packet_size);
        GVariant* value = g_variant_new_fixed_array(G_VARIANT_TYPE_BYTE, bytes.data(), size, 1);
        if (!daemon_.Call(output_, characteristic_interface, "WriteValue", g_variant_new("(@aya{sv})", value, nullptr),
                          connect_time))
            return {0, EIO};
        return {size};
    }

    Transfer Read(std::span<char> buffer) override
    {
        if (!input_)
            return {0, ENOTSUP};
        // What is left from the last packet is handed out first, without waiting, even when it
        // doesn't fill the buffer.
        if (received_.empty()) {
            char packet[512]; // what doesn't fit would be lost
            input_->timeouts = timeouts;
            // The time limit is worked out for the caller's buffer. The part for each byte is then
            // 0, so that the size of `packet` doesn't lengthen it.
            input_->timeouts.read = static_cast<int32_t>(timeouts.ForRead(buffer.size()));
            input_->timeouts.read_per_byte = 0;
            const Transfer result = input_->Read(packet);
            if (result.error)
                return result;
            received_.assign(packet, result.count);
        }
        // From a packet of 20 bytes a buffer of 8 gets 8, then 8, then 4.
        const size_t count = received_.copy(buffer.data(), buffer.size());
        received_.erase(0, count);
        return {count};
    }

private:
    // Keeps the first characteristic that can be written and the first whose notifications can be
    // had; one may serve as both.
    void Consider(const DaemonObject& characteristic)
    {
        if (output_.empty() &&
            (characteristic.Lists("Flags", "write") || characteristic.Lists("Flags", "write-without-response")))
            output_ = characteristic.path;
        if (input_ || !characteristic.Lists("Flags", "notify"))
            return;
        GUnixFDList* descriptors = nullptr;
        // The descriptor comes beside the reply, in the list. On failure `input_` stays empty, and
        // a later characteristic gets its chance.
        daemon_.Call(characteristic.path, characteristic_interface, "AcquireNotify", g_variant_new("(a{sv})", nullptr),
                     call_time, &descriptors);
        if (!descriptors)
            return;
        // g_unix_fd_list_get returns a duplicate, so the channel has a descriptor of its own and
        // the list can go.
        input_.emplace(Descriptor(g_unix_fd_list_get(descriptors, 0, nullptr)));
        g_object_unref(descriptors);
    }

    // The connection must last as long as the channel, whose writes and final Disconnect go
    // through it.
    Daemon daemon_;
    std::string device_, output_; // the daemon's paths
    std::optional<DescriptorChannel> input_;
    std::string received_;
};

class RealBluetooth : public Bluetooth {
public:
    std::vector<BluetoothDeviceInfo> ListPairedSerialDevices() override
    {
        constexpr char serial_port_service[] = "00001101-0000-1000-8000-00805f9b34fb";
        constexpr char audio_sink_service[] = "0000110b-0000-1000-8000-00805f9b34fb"; // headphones have both
        std::vector<BluetoothDeviceInfo> devices;
        for (const DaemonObject& device : Daemon().List(device_interface)) {
            if (device.Flag("Paired") && device.Lists("UUIDs", serial_port_service) &&
                !device.Lists("UUIDs", audio_sink_service))
                devices.push_back(device.Describe());
        }
        return devices;
    }

    std::optional<BluetoothDeviceInfo> Search(BluetoothKind kind, const NameTest& is_wanted) override
    {
        // A device that hasn't told its name yet is tested with an empty one, and again at the
        // next look.
        const std::optional<DaemonObject> device =
            Daemon().Discover(kind, [&](const DaemonObject& one) { return is_wanted(one.Describe().name); });
        return device ? std::optional(device->Describe()) : std::nullopt;
    }

    Opened<> Connect(BluetoothKind kind, const std::string& address) override
    {
        if (kind == BluetoothKind::Classic)
            return ConnectRfcomm(address);
        auto channel = std::make_unique<GattChannel>();
        // On an error the channel is destroyed here, and its destructor ends a connection that was
        // already made.
        if (const int error = channel->Connect(address))
            return {nullptr, error};
        return {std::move(channel)};
    }
};

} // namespace

bool IsBluetoothAddress(std::string_view text)
{
    // bachk needs a terminating zero, which a string_view doesn't promise, hence the copy.
    return bachk(std::string(text).c_str()) == 0;
}

Bluetooth& GetBluetooth()
{
    static RealBluetooth real;
    // Looked up on each call, so setting `bluetooth_stand_in` later still takes effect; references
    // handed out before stay as they are.
    return bluetooth_stand_in ? *bluetooth_stand_in : real;
}
