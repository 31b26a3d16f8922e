// Machines that aren't there. While a FakePorts lives, it stands in for all ports of the computer and for its network.
//
//     FakePorts ports;
//     FakeMachine& machine = ports.AddSerial(3, L"usb\\vid_0403+pid_6001\\1", L"USB Serial Port");
#pragma once

#include "platform/ports/bluetooth.h"
#include "platform/ports/printer_queues.h"
#include "platform/ports/serial.h"
#include "platform/ports/service_discovery.h"
#include "platform/ports/sockets.h"
#include "platform/ports/usb.h"
#include "platform/system/clock.h"
#include "platform/system/format.h"

#include <algorithm>
#include <cerrno>
#include <deque>
#include <list>
#include <map>

// A script and a log in one. A test fills in the first part, the channels write the second. It
// stays in its map after a channel closes, so a test can read it afterwards, and a second opening
// continues with the replies and the log as they are.
struct FakeMachine {
    static constexpr int fails = -1;

    // What it does
    int refusal = 0;                 // error of opening it
    // With {3, fails}, writing "abcdef" takes "abc", the next write fails, and the one after that
    // takes everything.
    std::deque<int> takes;           // at most so many bytes in each of the next writes, then all
    std::deque<std::string> replies; // one in each read
    int document_error = 0;          // of ending a print job
    // In USB addresses the high bit marks the direction towards the computer, so this is one
    // endpoint out and one in.
    std::vector<uint8_t> endpoints = {0x02, 0x82};
    std::string device; // a real terminal that is opened in its place

    // What it has seen
    std::string received;
    // Holds what was accepted, one entry for each successful write; bytes beyond a limit are in
    // neither log.
    std::vector<std::string> writes, documents;
    std::optional<LineSettings> line;
    Timeouts timeouts;       // at the last write
    uint8_t in = 0, out = 0; // likewise
    // Refused attempts count too.
    int times_opened = 0;
    bool open = false;
};

// One connection to a machine, built on whichever kind of channel the driver expects. The machine
// counts as open exactly as long as this object lives, which makes a second opening fail as busy.
template<class Kind>
class FakeChannel : public Kind {
public:
    explicit FakeChannel(FakeMachine& machine) : machine_(machine) { machine.open = true; }
    ~FakeChannel() override { machine_.open = false; }

    Transfer Write(std::string_view bytes) override
    {
        // Noted before the outcome is known, so a failed write leaves its timeouts as well.
        machine_.timeouts = this->timeouts;
        // Only this kind has the two endpoints; for the others these lines wouldn't compile.
        if constexpr (std::is_same_v<Kind, UsbPipes>) {
            machine_.in = this->in;
            machine_.out = this->out;
        }
        if (!machine_.takes.empty()) {
            const int most = machine_.takes.front();
            machine_.takes.pop_front();
            // Has to come before the cast below, where -1 would turn into a huge size and mean
            // everything.
            if (most == FakeMachine::fails)
                return {0, EIO};
            bytes = bytes.substr(0, static_cast<size_t>(most));
        }
        machine_.writes.emplace_back(bytes);
        machine_.received += bytes;
        return {bytes.size()};
    }

    Transfer Read(std::span<char> buffer) override
    {
        if (machine_.replies.empty()) {
            // A silent machine costs the whole timeout on the program's clock, not real waiting,
            // so loops that wait for an answer come to their end.
            AdvanceClock(this->timeouts.ForRead(buffer.size()));
            return {};
        }
        std::string& reply = machine_.replies.front();
        // What doesn't fit stays for the next read: five bytes into a buffer of two come as 2, 2
        // and 1. An empty reply is used up by one read that gets nothing and doesn't move the
        // clock.
        const size_t count = reply.copy(buffer.data(), buffer.size());
        if (reply.erase(0, count).empty())
            machine_.replies.pop_front();
        return {count};
    }

    void Configure(const LineSettings& line) override { machine_.line = line; }

protected:
    FakeMachine& machine_;
};

class FakePorts {
public:
    FakePorts() { StandIn(true); }
    ~FakePorts() { StandIn(false); }
    FakePorts(const FakePorts&) = delete;
    FakePorts& operator=(const FakePorts&) = delete;

    FakeMachine& AddSerial(int32_t number, std::wstring instance_id = {}, std::wstring description = L"Port")
    {
        serial_.ports.push_back({number, std::move(description), std::move(instance_id)});
        // References into a map stay valid while others are added, so a test may hold several
        // machines at once.
        return serial_.machines[number];
    }
    // Can be opened, but isn't in the list of ports.
    FakeMachine& AddParallel(int32_t number) { return serial_.parallel[number]; }
    FakeMachine& AddUsb(uint16_t vendor, uint16_t product, bool printer = false)
    {
        // The number of devices so far ends the path, so two of the same vendor and product remain
        // apart: the first ends in 1-0, the second in 1-1.
        const std::wstring path = Format(L"usb\\vid_%04x&pid_%04x\\1-%d", vendor, product, usb_.devices.size());
        usb_.devices.push_back({vendor, product, printer, path});
        return usb_.machines[path];
    }
    FakeMachine& AddUsbPrinter(uint16_t vendor, uint16_t product) { return AddUsb(vendor, product, true); }
    // The list of queues is made from this map, so no other entry is needed.
    FakeMachine& AddPrinterQueue(const std::wstring& name) { return queues_.machines[name]; }
    FakeMachine& AddBluetooth(BluetoothKind kind, std::wstring name)
    {
        // The count becomes part of the address: endings run 10, 11 and so on, up to 19 for the
        // tenth device.
        const std::string address = "00:11:22:33:44:1" + std::to_string(bluetooth_.devices.size());
        bluetooth_.devices.push_back({kind, {address, std::move(name)}});
        return bluetooth_.machines[address];
    }
    FakeMachine& AddHost(const std::wstring& host, int32_t port) { return network_.machines[{host, port}]; }

    // Searches that are running hear of it at once, later ones when they start.
    void Announce(const std::string& type, const std::wstring& name, const ServiceAddress& address)
    {
        discovery_.Announce(type, name, address);
    }
    // Without a name it looks for what the program itself has registered.
    std::optional<ServiceAddress> FindService(const std::string& type, const std::wstring& name = own_name)
    {
        return discovery_.Resolve(name, type);
    }
    // From now on registering and browsing give null. Services already known can still be
    // resolved.
    void StopDiscoveryDaemon() { discovery_.running = false; }
    void TakeListeningPort() { network_.port_taken = true; }

    // Servers listen on a free port of this host, the only one that is really connected to.
    static constexpr wchar_t loopback[] = L"127.0.0.1", own_name[] = L"This computer";

private:
    // The one way to a fake channel for all kinds of port. `Kind` is what the caller sees, `Made`
    // the class behind it, which differs for printer queues.
    template<class Kind, class Made = FakeChannel<Kind>, class Key>
    static Opened<Kind> OpenOne(std::map<Key, FakeMachine>& machines, const Key& key)
    {
        // Looked up without creating an entry, so an unknown key remains unknown and gives ENOENT.
        const auto found = machines.find(key);
        if (found == machines.end())
            return {nullptr, ENOENT};
        FakeMachine& machine = found->second;
        machine.times_opened++;
        // Busy wins over the machine's own refusal if both apply.
        if (machine.refusal || machine.open)
            return {nullptr, machine.open ? EBUSY : machine.refusal, machine.refusal == EACCES ? "No permission" : ""};
        return {std::make_unique<Made>(machine)};
    }

    struct FakeSerialPorts : SerialPorts {
        std::vector<SerialPortInfo> List() override { return ports; }
        Opened<> Open(int32_t number) override
        {
            // The check for the number comes first because the brackets would add a machine. A
            // real terminal bypasses the fake channel, so the machine's log stays empty.
            if (machines.contains(number) && !machines[number].device.empty())
                return OpenSerialDevice(machines[number].device);
            return OpenOne<Channel>(machines, number);
        }
        Opened<> OpenParallel(int32_t number) override { return OpenOne<Channel>(parallel, number); }

        std::vector<SerialPortInfo> ports;
        std::map<int32_t, FakeMachine> machines, parallel;
    };

    struct FakeUsbDevices : UsbDevices {
        std::vector<UsbDeviceInfo> List() override { return devices; }
        Opened<UsbPipes> Open(const std::wstring& path, Interface) override
        {
            Opened<UsbPipes> opened = OpenOne<UsbPipes>(machines, path);
            // A refused opening has no channel to give endpoints to.
            if (opened.channel)
                opened.channel->endpoints = machines[path].endpoints;
            return opened;
        }
        // Leads to the same machine as Open, but as a plain channel, so endpoints play no part.
        Opened<> OpenFtdi(const std::wstring& path) override { return OpenOne<Channel>(machines, path); }

        std::vector<UsbDeviceInfo> devices;
        std::map<std::wstring, FakeMachine> machines;
    };

    struct FakeQueue : FakeChannel<PrinterQueue> {
        using FakeChannel::FakeChannel;
        int StartDocument(const std::string&) override
        {
            // Marks where the document begins. If 10 bytes came before and the document has 5, it
            // is cut out from index 10.
            start = machine_.received.size();
            return 0;
        }
        int EndDocument() override
        {
            // Kept even when ending reports an error, so a test can see what was sent.
            machine_.documents.push_back(machine_.received.substr(start));
            return machine_.document_error;
        }
        size_t start = 0;
    };

    struct FakeQueues : PrinterQueues {
        std::vector<PrinterQueueInfo> List() override
        {
            std::vector<PrinterQueueInfo> list;
            for (const auto& entry : machines)
                list.push_back({entry.first});
            return list;
        }
        Opened<PrinterQueue> Open(const std::wstring& name) override
        {
            return OpenOne<PrinterQueue, FakeQueue>(machines, name);
        }

        std::map<std::wstring, FakeMachine> machines;
    };

    struct FakeBluetooth : Bluetooth {
        std::vector<BluetoothDeviceInfo> ListPairedSerialDevices() override { return {}; }
        std::optional<BluetoothDeviceInfo> Search(BluetoothKind kind, const NameTest& is_wanted) override
        {
            // In the order they were added; the first that fits both the kind and the test is the
            // answer.
            for (const auto& [its_kind, device] : devices) {
                if (its_kind == kind && is_wanted(device.name))
                    return device;
            }
            return {};
        }
        Opened<> Connect(BluetoothKind, const std::string& address) override
        {
            return OpenOne<Channel>(machines, address);
        }

        std::vector<std::pair<BluetoothKind, BluetoothDeviceInfo>> devices;
        std::map<std::string, FakeMachine> machines;
    };

    struct FakeNetwork : Network {
        Opened<> Connect(const std::wstring& host, int32_t port) override
        {
            // This host is reached for real, for servers started by Listen, unless a machine was
            // added under the same host and port. Any other host has to have been added.
            if (host == loopback && !machines.contains({host, port}))
                return ConnectTcp(host, port);
            return OpenOne<Channel>(machines, std::pair(host, port));
        }
        std::unique_ptr<TcpServer> Listen(uint16_t, TcpServer::Handlers handlers) override
        {
            // The wanted port is ignored: 0 lets the system pick a free one, so tests don't
            // collide with programs that are running. The port actually used has to be asked of
            // the server.
            return port_taken ? nullptr : TcpServer::Listen(0, TcpServer::Reach::ThisComputer, std::move(handlers));
        }

        std::map<std::pair<std::wstring, int32_t>, FakeMachine> machines;
        bool port_taken = false;
    };

    struct FakeDiscovery : ServiceDiscovery {
        // The caller's hold on a registration or a search. Letting go of it releases `kept`, and
        // that ends whatever it stands for.
        struct Entry : Activity {
            std::shared_ptr<void> kept;
        };
        struct Search {
            std::string type;
            ChangeHandler on_change;
        };

        std::unique_ptr<Activity> Register(const std::string& type, uint16_t port) override
        {
            if (!running)
                return nullptr;
            // Searches for this type are told before Register returns.
            Announce(type, own_name, {loopback, port});
            auto entry = std::make_unique<Entry>();
            // There is no object, only a deleter, which a shared_ptr runs even for null. It
            // withdraws the service, without telling searches. It holds the table itself, so the
            // registration may outlive this object.
            entry->kept = {nullptr, [type, all = services](void*) { all->erase({type, own_name}); }};
            return entry;
        }
        std::unique_ptr<Activity> Browse(const std::string& type, ChangeHandler on_change) override
        {
            if (!running)
                return nullptr;
            // Known services are reported before the caller has its activity, so the handler must
            // be ready by then. This also has to precede the move of the handler below.
            for (const auto& service : *services) {
                if (service.first.first == type)
                    on_change(service.first.second, true);
            }
            auto entry = std::make_unique<Entry>();
            const auto search = std::make_shared<Search>(Search{type, std::move(on_change)});
            // Only a weak reference stays here; the caller's entry owns the search, and dropping
            // it stops the calls.
            searches.push_back(search);
            entry->kept = search;
            return entry;
        }
        std::optional<ServiceAddress> Resolve(const std::wstring& name, const std::string& type) override
        {
            const auto found = services->find({type, name});
            return found != services->end() ? std::optional(found->second) : std::nullopt;
        }
        void Announce(const std::string& type, const std::wstring& name, const ServiceAddress& address)
        {
            (*services)[{type, name}] = address;
            // Ended searches remain in the list and are skipped. The lock keeps a search alive
            // during its handler even if that drops the activity, and a list lets a handler begin
            // another search without upsetting this loop.
            for (const std::weak_ptr<Search>& entry : searches) {
                if (const auto search = entry.lock(); search && search->type == type)
                    search->on_change(name, true);
            }
        }

        using Services = std::map<std::pair<std::string, std::wstring>, ServiceAddress>;
        // Shared with the deleters of registrations, which may run after this object is gone.
        std::shared_ptr<Services> services = std::make_shared<Services>();
        std::list<std::weak_ptr<Search>> searches;
        bool running = true;
    };

    void StandIn(bool on)
    {
        serial_ports_stand_in = on ? &serial_ : nullptr;
        usb_devices_stand_in = on ? &usb_ : nullptr;
        printer_queues_stand_in = on ? &queues_ : nullptr;
        bluetooth_stand_in = on ? &bluetooth_ : nullptr;
        network_stand_in = on ? &network_ : nullptr;
        service_discovery_stand_in = on ? &discovery_ : nullptr;
    }

    FakeSerialPorts serial_;
    FakeUsbDevices usb_;
    FakeQueues queues_;
    FakeBluetooth bluetooth_;
    FakeNetwork network_;
    FakeDiscovery discovery_;
};
