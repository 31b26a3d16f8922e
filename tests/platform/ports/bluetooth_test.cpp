/*
 * Plays the Bluetooth daemon on a D-Bus server of its own and runs the platform's port list,
 * search and channels against it. Each client that connects gets a filter, which hands its calls
 * to Answer. Answer logs them, apart from Hello and GetManagedObjects, and the log also serves as
 * the daemon's state: the objects described depend on the calls made so far. Tests compare the log
 * and send notifications through a socket pair.
 */
#include "platform/ports/bluetooth.h"
#include "platform/ports/serial.h"
#include "platform/system/clock.h"
#include "testing/disk.h"

#include <atomic>
#include <gio/gio.h>
#include <gio/gunixfdlist.h>
#include <gtest/gtest.h>
#include <mutex>
#include <sys/socket.h>
#include <thread>

namespace {

// The system bus with the Bluetooth daemon on it. It knows two paired devices, and finds a third when it searches.
class BluetoothDaemon : public testing::Test {
protected:
    BluetoothDaemon()
    {
        StopClock();
        // This socket type keeps the borders between writes, so one write is one notification. The
        // client is given end 1 and the test writes into end 0.
        socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_NONBLOCK, 0, notifications);
        const std::string address = "unix:path=" + NativePath(folder_.Path(L"bus"));
        // Has to be set before the tested code first connects to the system bus, which happens in
        // the test's body.
        setenv("DBUS_SYSTEM_BUS_ADDRESS", address.c_str(), true);
        // A server reports new connections in the context that is the thread's default when it is
        // made. It is pushed just for that, so that Accept runs on the thread started below.
        g_main_context_push_thread_default(context_);
        server_ = g_dbus_server_new_sync(address.c_str(), G_DBUS_SERVER_FLAGS_NONE, std::string(32, 'a').c_str(),
                                         nullptr, nullptr, nullptr);
        g_signal_connect(server_, "new-connection", G_CALLBACK(Accept), this);
        g_dbus_server_start(server_);
        g_main_context_pop_thread_default(context_);
        thread_ = std::thread([this] {
            while (!over_)
                g_main_context_iteration(context_, true);
        });
    }
    ~BluetoothDaemon() override
    {
        // Set before the wake-up. The other way round, the thread could look at over_ too early
        // and go back to waiting.
        over_ = true;
        g_main_context_wakeup(context_);
        // Accept fills connections_ on that thread, so the list may be touched only after it has
        // ended.
        thread_.join();
        g_dbus_server_stop(server_);
        g_object_unref(server_);
        for (GDBusConnection* connection : connections_) {
            g_dbus_connection_close_sync(connection, nullptr, nullptr);
            g_object_unref(connection);
        }
        // Works off what the closing has left in the context, without waiting for more.
        while (g_main_context_iteration(context_, false)) {
        }
        g_main_context_unref(context_);
        close(notifications[0]);
        close(notifications[1]);
        unsetenv("DBUS_SYSTEM_BUS_ADDRESS");
        StartClock();
    }

    std::string Calls()
    {
        // Answer may be adding a line on another thread, so a copy is made under the lock.
        const std::lock_guard lock(mutex_);
        return calls_;
    }

    int notifications[2];

private:
    static gboolean Accept(GDBusServer*, GDBusConnection* connection, BluetoothDaemon* daemon)
    {
        const auto filter = [](GDBusConnection* from, GDBusMessage* message, gboolean incoming, void* self) {
            // The filter sees outgoing messages too, among them its own replies, and must let
            // these pass unchanged.
            if (!incoming)
                return message;
            GDBusMessage* reply = g_dbus_message_new_method_reply(message);
            static_cast<BluetoothDaemon*>(self)->Answer(message, reply);
            g_dbus_connection_send_message(from, reply, G_DBUS_SEND_MESSAGE_FLAGS_NONE, nullptr, nullptr);
            g_object_unref(reply);
            // The filter owns the message it was given. It frees it and returns null, so that
            // nothing else handles or answers the call.
            g_object_unref(message);
            return static_cast<GDBusMessage*>(nullptr);
        };
        // The server lets go of a connection after the signal unless someone holds it. This
        // reference is given back in the destructor.
        daemon->connections_.push_back(G_DBUS_CONNECTION(g_object_ref(connection)));
        g_dbus_connection_add_filter(connection, filter, daemon, nullptr);
        return true;
    }

    void Answer(GDBusMessage* call, GDBusMessage* reply)
    {
        const std::lock_guard lock(mutex_);
        const std::string method = g_dbus_message_get_member(call);
        // The first call of a bus client, which waits for its unique name before it does anything
        // else.
        if (method == "Hello")
            return g_dbus_message_set_body(reply, g_variant_new("(s)", ":1.1"));
        if (method == "GetManagedObjects")
            return g_dbus_message_set_body(reply, g_variant_new_parsed(DescribeObjects().c_str()));

        // A call without arguments has no body, and its line then ends with the method.
        char* arguments =
            g_dbus_message_get_body(call) ? g_variant_print(g_dbus_message_get_body(call), false) : nullptr;
        // One line a call, such as "/a/3 Connect". DescribeObjects searches for these words, so a
        // change of the format changes what the daemon seems to know.
        calls_ += g_dbus_message_get_path(call) + (" " + method) + (arguments ? arguments : "") + "\n";
        g_free(arguments);
        if (method == "AcquireNotify") {
            // The list takes a duplicate of the descriptor, so ours stays open until the
            // destructor. In the body, 0 is the index in this list and 23 the largest packet size.
            // Methods not named here get an empty reply, which means success.
            GUnixFDList* descriptors = g_unix_fd_list_new();
            g_unix_fd_list_append(descriptors, notifications[1], nullptr);
            g_dbus_message_set_unix_fd_list(reply, descriptors);
            g_object_unref(descriptors);
            g_dbus_message_set_body(reply, g_variant_new("(hq)", 0, 23));
        }
    }

    // Builds the answer as GVariant text. It reads calls_ and takes no lock, so the caller must
    // hold it, as Answer does.
    std::string DescribeObjects() const
    {
        const auto object = [](const std::string& path, const std::string& kind, const std::string& properties) {
            return ", objectpath '" + path + "': {'org.bluez." + kind + "1': {" + properties + "}}";
        };
        const auto characteristic = [&](const char* path, const std::string& id, const std::string& flag) {
            return object(path, "GattCharacteristic", "'UUID': <'0000" + id + "-0000'>, 'Flags': <['" + flag + "']>");
        };
        // The list of services is left open, so that each device can add to it before closing the
        // bracket.
        const std::string paired = "'Paired': <true>, 'UUIDs': <['00001101-0000-1000-8000-00805f9b34fb'";
        std::string objects =
            object("/a", "Adapter", "'Powered': <true>") +
            object("/a/1", "Device", paired + "]>, 'Name': <'Plotter'>, 'Address': <'00:00:00:00:00:01'>") +
            object("/a/2", "Device", paired + ", '0000110b-0000-1000-8000-00805f9b34fb']>, 'Name': <'Headphones'>") +
            characteristic("/a/2/c", "ffe1", "write");
        const std::string cutter = "'Name': <'CUTTER BLE'>, 'Address': <'00:00:00:00:00:03'>";
        // Asked first, because the line of StartDiscovery stays in the log after connecting. The
        // device is unknown at first, has a name and an address while searched for, and shows its
        // characteristics once connected.
        if (calls_.find("/a/3 Connect") != std::string::npos)
            objects += object("/a/3", "Device", cutter + ", 'ServicesResolved': <true>") +
                       characteristic("/a/3/a", "2a00", "write") + characteristic("/a/3/in", "ffe2", "notify") +
                       characteristic("/a/3/out", "ffe1", "write-without-response");
        else if (calls_.find("StartDiscovery") != std::string::npos)
            objects += object("/a/3", "Device", cutter);
        // Each object begins with a comma and a space, and substr(2) removes the first pair.
        return "({" + objects.substr(2) + "},)";
    }

    TemporaryFolder folder_;
    GMainContext* context_ = g_main_context_new();
    GDBusServer* server_;
    std::vector<GDBusConnection*> connections_;
    std::thread thread_;
    std::atomic<bool> over_ = false;
    std::mutex mutex_;
    std::string calls_;
};

TEST_F(BluetoothDaemon, APairedMachineIsASerialPort)
{
    std::vector<SerialPortInfo> ports = GetSerialPorts().List();
    // Real ports of the computer are left out, so that the count depends on the daemon alone. A
    // Bluetooth port has an address in place of a path. The headphones name the serial service
    // too, but aren't listed.
    std::erase_if(ports, [](const SerialPortInfo& port) { return port.device.starts_with("/dev/"); });
    ASSERT_EQ(ports.size(), 1u);
    EXPECT_EQ(ports[0].description, L"Standard Serial over Bluetooth link: Plotter");
    EXPECT_EQ(ports[0].device, "00:00:00:00:00:01");
}

TEST_F(BluetoothDaemon, ALowEnergyMachineIsFoundWrittenToAndHeard)
{
    const auto device =
        GetBluetooth().Search(BluetoothKind::LowEnergy, [](auto& name) { return name == L"CUTTER BLE"; });
    ASSERT_TRUE(device);
    std::unique_ptr<Channel> channel = GetBluetooth().Connect(BluetoothKind::LowEnergy, device->address).channel;
    ASSERT_TRUE(channel);
    EXPECT_EQ(channel->Write("A").count, 1u);

    ASSERT_EQ(write(notifications[0], "OK;", 3), 3);
    char reply[3];
    // The three bytes arrive as one packet, and reading a part of one from the socket would lose
    // the rest. The channel must keep the "K;" for the next read.
    EXPECT_EQ(channel->Read({reply, 1}).count, 1u);
    EXPECT_EQ(channel->Read({reply + 1, 2}).count, 2u);
    EXPECT_EQ(std::string_view(reply, 3), "OK;");
    // Closes the channel before the log is compared, since the last line expected is the
    // Disconnect.
    channel.reset();
    // The order counts: the search is stopped before connecting, and notifications are asked for
    // before the first write. The byte 0x41 is "A", and it goes to the cutter's ffe1, neither to
    // its 2a00 nor to the ffe1 of the headphones.
    EXPECT_EQ(Calls(), "/a SetDiscoveryFilter({'Transport': <'le'>},)\n/a StartDiscovery\n/a StopDiscovery\n"
                       "/a/3 Connect\n/a/3/in AcquireNotify({},)\n/a/3/out WriteValue([0x41], {})\n/a/3 Disconnect\n");

    // When no name is accepted, the search has to end with nothing.
    EXPECT_FALSE(GetBluetooth().Search(BluetoothKind::Classic, [](auto&) { return false; }));
}

} // namespace
