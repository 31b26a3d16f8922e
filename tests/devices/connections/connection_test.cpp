#include "cutting/catalogue/cutter_brand.h"
#include "devices/connections/brand_searches.h"
#include "devices/connections/port_list.h"
#include "devices/connections/serial_transports.h"
#include "testing/disk.h"
#include "testing/fake_ports.h"

#include <gtest/gtest.h>

namespace {

using Kind = ConnectionKind;
using Signal = LineSettings::Signal;
using Writes = std::vector<std::string>;

constexpr wchar_t ftdi_id[] = L"USB\\VID_0403+PID_6001\\A1";

class Connections : public testing::Test {
protected:
    Connections()
    {
        StopClock();
        log.file.SetPath(folder.Path(L"log.txt"));
        log.file.CreateEmptyFile(true);
    }
    ~Connections() override
    {
        connection.reset();
        StartClock();
    }

    // With no port saved
    CVX_VornCutterSettings& Choose(SearchBrand brand, Kind kind, std::wstring_view key = L"uscutter", int model = 0)
    {
        connection = std::make_unique<DeviceConnection>(brand);
        connection->log = &log;
        cutter = std::make_unique<CVX_VornCutter>(*std::ranges::find(GetCutterBrands(), key, &CutterBrand::key));
        cutter->SetCurrentModel(model);
        CVX_VornCutterSettings& settings = cutter->GetSettings();
        settings.connection = kind;
        settings.port_settings = {};
        settings.SetCurrentPort(nullptr);
        return settings;
    }
    CVX_DevicePortSettings& ChooseSaved(SearchBrand brand, const CVX_DevicePort& port)
    {
        CVX_VornCutterSettings& settings = Choose(brand, port.kind);
        settings.SetCurrentPort(&port);
        return settings.port_settings;
    }
    bool Open()
    {
        return connection->FindDevice(cutter.get()) && connection->OpenPort(cutter->GetSettings().port_settings);
    }
    bool Write(std::string_view bytes = "x") { return connection->Write(bytes, written); }
    std::string Log() const { return log.file.ReadAll().value_or(""); }

    FakePorts ports;
    TemporaryFolder folder;
    CVX_LogFile log;
    std::unique_ptr<CVX_VornCutter> cutter;
    std::unique_ptr<DeviceConnection> connection;
    size_t written = 0;
};

TEST_F(Connections, EachBrandTakesTheFirstOfItsOwnWays)
{
    // One of everything is attached.
    std::map<std::string, FakeMachine*> machines = {
        {"ftdi port", &ports.AddSerial(4, ftdi_id, L"USB Serial Port")},
        {"stm port", &ports.AddSerial(5, L"usb\\vid_0483&pid_5740\\")},
        {"cdc", &ports.AddSerial(6, L"usb\\vid_04d8&pid_000a\\")},
        {"cp210x", &ports.AddSerial(7, L"usb\\vid_1111&pid_2222\\", L"Silicon Labs CP210x USB to UART Bridge")},
        {"paired", &ports.AddSerial(8, L"", L"Standard Serial over Bluetooth link")},
        {"stm printer", &ports.AddUsbPrinter(0x0483, 0x5750)},
        {"board printer", &ports.AddUsbPrinter(0x7447, 0x5419)},
        {"other graphtec", &ports.AddUsbPrinter(0x0B4D, 0x9999)},
        {"ce-6000", &ports.AddUsbPrinter(0x0B4D, 0x1130)},
        {"cameo", &ports.AddUsbPrinter(0x0B4D, 0x112B)},
        {"vue", &ports.AddUsb(0x04D8, 0xF59A)},
        {"summa", &ports.AddUsb(0x099F, 0x0100)},
        {"cameo 3", &ports.AddBluetooth(BluetoothKind::Classic, L"Cameo3-1234")},
        {"ble", &ports.AddBluetooth(BluetoothKind::LowEnergy, L"CUTTER BLE")},
        {"foison", &ports.AddHost(L"192.168.4.1", 80)},
    };
    using enum SearchBrand;
    const struct {
        SearchBrand brand;
        Kind connection;
        std::string expected;
        std::wstring_view key = L"uscutter";
        int model = 0;
    } cases[] = {
        {SkyCut, Kind::Usb, "ftdi port"},
        {ArtSign, Kind::Serial, "ftdi port"},
        {ArtSign, Kind::Printer, ""},
        {Apd, Kind::Usb, "ftdi port"},
        {Apd, Kind::Printer, "board printer"},
        {Refine, Kind::Usb, "board printer"},
        {Refine, Kind::Serial, "ftdi port"},
        {USCutter, Kind::Usb, "ftdi port"},
        {USCutter, Kind::Usb, "stm port", L"uscutter", 3},
        {USCutter, Kind::Usb, "board printer", L"uscutter", 7},
        {USCutter, Kind::Serial, "stm port", L"uscutter", 7},
        {USCutter, Kind::Usb, "cdc", L"uscutter", 9},
        {USCutter, Kind::Usb, "stm printer", L"uscutter", 12},
        {Graphtec, Kind::Usb, "ce-6000", L"graphtec", 5},
        {Graphtec, Kind::Usb, "other graphtec", L"graphtec", 6},
        {Silhouette, Kind::Usb, ""},
        {Silhouette, Kind::Usb, "cameo", L"uscutter", 1},
        {SilhouetteCameo3, Kind::Bluetooth, "cameo 3"},
        {SilhouetteCameo4, Kind::Bluetooth, "paired"},
        {Emalto, Kind::Usb, "cp210x"},
        {Emalto, Kind::Serial, ""},
        {PazzlesVue, Kind::Usb, "vue"},
        {Summa, Kind::Usb, "summa"},
        {Koala, Kind::BluetoothLe, "ble"},
        {Foison, Kind::Tcp, "foison"},
        {Roland, Kind::LocalNetwork, ""},
    };
    for (const auto& test : cases) {
        Choose(test.brand, test.connection, test.key, test.model);
        std::string reached;
        if (Open() && Write("job")) {
            for (auto& [name, machine] : machines)
                reached += std::exchange(machine->received, "").ends_with("job") ? name : "";
        }
        EXPECT_EQ(reached, test.expected) << "case " << &test - cases;
        EXPECT_EQ(connection->generation, reached == "cameo" ? 2 : 0);
    }
}

TEST_F(Connections, AFailedSearchIsInTheLog)
{
    Choose(SearchBrand::Gcc, Kind::Usb, L"gcc", 14);
    EXPECT_FALSE(connection->FindDevice(cutter.get()));
    EXPECT_FALSE(connection->IsConnected() || connection->OpenPort({}) || Write());
    std::string expected;
    for (const char* product : {"801F", "000B", "8003", "0003", "0000", "0031"})
        expected += std::string("FindPrinterDevice 0F0B; ") + product + "\n";
    std::string lines = Log();
    std::erase(lines, '\r');
    EXPECT_EQ(lines, expected + "No devices found\n");
}

TEST_F(Connections, ASavedPortComesFirstWhereTheBrandKnowsItsKind)
{
    ports.AddSerial(3);
    ports.AddSerial(4, ftdi_id);
    ports.AddParallel(3);
    ports.AddHost(L"10.0.0.7", 0);
    using enum SearchBrand;
    const struct {
        SearchBrand brand;
        CVX_DevicePort port;
        TransportKind expected;
    } cases[] = {
        {ArtSign, {Kind::Usb, 3, {}, {}}, TransportKind::Serial},
        {FoisonPrinter, {Kind::Usb, 3, {}, {}}, TransportKind::Serial},
        {Emalto, {Kind::Usb, 3, {}, {}}, TransportKind::Cp210x},
        {SkyCut, {Kind::Usb, 3, {}, {}}, TransportKind::Ftdi},
        {SkyCut, {Kind::Serial, 3, {}, {}}, TransportKind::Serial},
        {SkyCut, {Kind::Bluetooth, 3, {}, {}}, TransportKind::Bluetooth},
        {SkyCut, {Kind::Parallel, 3, {}, {}}, TransportKind::Parallel},
        {SkyCut, {Kind::Tcp, 0, L"10.0.0.7", {}}, TransportKind::Tcp},
        {Saga, {Kind::BridgeServer, 9101, L"10.0.0.7", {}}, TransportKind::BridgeServer},
    };
    for (const auto& test : cases) {
        ChooseSaved(test.brand, test.port);
        EXPECT_TRUE(Open()) << "case " << &test - cases;
        EXPECT_EQ(connection->GetTransportKind(), test.expected) << "case " << &test - cases;
    }
    ChooseSaved(ArtSign, {Kind::File, 3, {}, {}});
    EXPECT_FALSE(Open());

    // With another converter than those that the brand looks for
    ports.AddSerial(5, L"usb\\vid_1a86&pid_7523\\");
    ChooseSaved(CrocCut, {Kind::Usb, 3, {}, {}});
    EXPECT_FALSE(Open()) << "it isn't on USB";
    ChooseSaved(CrocCut, {Kind::Usb, 5, {}, {}});
    EXPECT_TRUE(Open());
    cutter->GetSettings().feature_flags = {}; // no machine for serial ports
    EXPECT_FALSE(Open());
}

TEST_F(Connections, TheLogTellsAForbiddenPortFromAMissingOne)
{
    ChooseSaved(SearchBrand::SkyCut, {Kind::Serial, 12, {}, {}});
    EXPECT_FALSE(Open());
    EXPECT_NE(Log().find("Opening: COM12"), std::string::npos);
    EXPECT_EQ(Log().find("No permission"), std::string::npos);
    ports.AddSerial(12).refusal = EACCES;
    EXPECT_FALSE(Open());
    EXPECT_NE(Log().find("No permission"), std::string::npos);
}

TEST_F(Connections, EachKindOfPortSetsTheLineInItsOwnWay)
{
    FakeMachine& serial = ports.AddSerial(3);
    FakeMachine& parallel = ports.AddParallel(3);
    FakeMachine& printer = ports.AddUsbPrinter(0x4348, 0x5584);
    const Timeouts of_model = {.read = 700};
    using enum SearchBrand;
    using enum CVX_DevicePortSettings::Handshake;
    const struct {
        SearchBrand brand;
        Kind kind;
        Flags<CVX_DevicePortSettings::Handshake> handshake;
        FakeMachine& machine;
        std::optional<LineSettings> line;
        Timeouts timeouts;
    } cases[] = {
        {Emalto, Kind::Usb, XonXoff, serial, {{19200, 7, Signal::On, Signal::On, true}}, of_model},
        {Emalto, Kind::Usb, RtsOn | XonXoff, serial, {{19200, 7}}, of_model},
        {Dgi, Kind::Serial, XonXoff, serial, {{19200, 8, Signal::Off, Signal::Off, false, false, true}}, of_model},
        {Dgi,
         Kind::Serial,
         RtsOn | DtrHandshake,
         serial,
         {{19200, 8, Signal::On, Signal::Handshake, true, true}},
         of_model},
        {Dgi,
         Kind::Bluetooth,
         RtsOn | DtrHandshake,
         serial,
         {{9600, 8, Signal::On, Signal::Off, true, false}},
         {10, 10, 10, 10, 50}},
        {Dgi, Kind::Parallel, RtsOn, parallel, {{19200, 8, Signal::Handshake, Signal::Off, true, false}}, {500, 0, 0}},
        {CutOk, Kind::Usb, 0, printer, {{19200}}, {500, 0, 500}},
        {CutOk, Kind::Usb, XonXoff | LeaveLineAlone, printer, {}, {}},
    };
    for (const auto& test : cases) {
        CVX_DevicePortSettings& settings = ChooseSaved(test.brand, {test.kind, 3, {}, {}});
        settings.baud = 19200;
        settings.data_bits = 7;
        settings.read_timeout = 700;
        settings.handshake = test.handshake;
        test.machine.line.reset();
        ASSERT_TRUE(Open() && Write());
        EXPECT_TRUE(test.machine.line == test.line) << "case " << &test - cases;
        EXPECT_TRUE(test.machine.timeouts == test.timeouts) << "case " << &test - cases;
    }
}

TEST_F(Connections, AnFtdiChipWithoutAPortIsReachedThroughUsb)
{
    FakeMachine& chip = ports.AddUsb(0x0403, 0x6001);
    FtdiTransport transport;
    ASSERT_TRUE(transport.Find(0x0403, 0x6001, L"") && transport.Open({}));
    EXPECT_TRUE(chip.line->xon_xoff);
}

TEST_F(Connections, UsbTakesThePreferredPipesOrTheLast)
{
    FakeMachine& machine = ports.AddUsb(0x04D8, 0xF59A);
    machine.endpoints = {0x81, 0x01, 0x83, 0x02};
    CVX_DevicePortSettings& settings = Choose(SearchBrand::PazzlesVue, Kind::Usb).port_settings;
    ASSERT_TRUE(Open() && Write());
    EXPECT_EQ(std::pair(+machine.in, +machine.out), std::pair(0x83, 0x02));
    settings.in_pipe = 0x81;
    settings.out_pipe = 0x07;
    ASSERT_TRUE(Open() && Write());
    EXPECT_EQ(std::pair(+machine.in, +machine.out), std::pair(0x81, 0x02));
}

TEST_F(Connections, ACh375ChipAcknowledgesEachPacket)
{
    FakeMachine& chip = ports.AddUsb(0x4348, 0x5537);
    Choose(SearchBrand::Foison, Kind::Usb);
    ASSERT_TRUE(Open());
    chip.replies = {"\x13", "\x11", "\x11"};
    const uint64_t start = GetTickCount64();
    EXPECT_TRUE(Write(std::string(70, 'a')));
    EXPECT_EQ(chip.writes, (Writes{std::string(64, 'a'), "aaaaaa"}));
    EXPECT_EQ(GetTickCount64() - start, 200u);
    chip.replies = {"1", "2", "3", "4", "5", "\x11"};
    EXPECT_FALSE(Write());
}

TEST_F(Connections, APrinterQueueGetsOneJobOrOneForEachWrite)
{
    FakeMachine& queue = ports.AddPrinterQueue(L"Plotter");
    CVX_DevicePortSettings& settings = ChooseSaved(SearchBrand::Gcc, {Kind::Printer, 1, {}, L"Plotter"});
    settings.job_per_write = true;
    ASSERT_TRUE(Open() && Write("a") && Write("b"));
    settings.job_per_write = false;
    ASSERT_TRUE(connection->ApplyPortSettings(settings) && Write("c") && Write("d") && connection->CloseDevice());
    EXPECT_EQ(queue.documents, (Writes{"a", "b", "cd"}));

    queue.document_error = EIO;
    ASSERT_TRUE(Open() && Write());
    EXPECT_FALSE(connection->FinishJob());
}

TEST_F(Connections, BluetoothPassesOverSilentPortsAndTriesAgain)
{
    FakeMachine& off = ports.AddSerial(3, L"", L"Standard Serial over Bluetooth link");
    FakeMachine& machine = ports.AddSerial(4, L"", L"Standard Serial over Bluetooth link");
    off.refusal = EHOSTDOWN;
    Choose(SearchBrand::BlackCat, Kind::Bluetooth);
    ASSERT_TRUE(Open());
    EXPECT_EQ(off.times_opened, 2);

    machine.takes = {2, FakeMachine::fails, 0, 1};
    EXPECT_TRUE(Write("abcdef"));
    EXPECT_EQ(machine.received, ";abcdef");

    for (int outcome : {0, FakeMachine::fails}) { // busy, and out of reach
        machine.takes.assign(10, outcome);
        machine.takes.insert(machine.takes.begin() + 5, 2);
        EXPECT_EQ(Write("abcdef"), outcome == 0);
        EXPECT_EQ(written, 2u);
    }
}

TEST_F(Connections, LowEnergyWritesAreCountedPiecesOfTwentyBytes)
{
    FakeMachine& machine = ports.AddBluetooth(BluetoothKind::LowEnergy, L"CUTTER BLE");
    Choose(SearchBrand::Koala, Kind::BluetoothLe);
    ASSERT_TRUE(Open());
    const uint64_t start = GetTickCount64();
    EXPECT_TRUE(Write(std::string(45, 'a')));
    EXPECT_EQ(written, 45u);
    EXPECT_EQ(machine.writes, (Writes{std::string(20, 'a'), std::string(20, 'a'), "aaaaa"}));
    EXPECT_EQ(GetTickCount64() - start, 40u);

    machine.takes.assign(10, FakeMachine::fails);
    machine.takes.push_front(20);
    EXPECT_FALSE(Write(std::string(25, 'a')));
    EXPECT_EQ(written, 20u);
}

TEST_F(Connections, ListsNameThePortsThatAreThere)
{
    ports.AddSerial(3, L"", L"USB Serial Port");
    DevicePortList list;
    EXPECT_FALSE(AddLocalPrinters(list));
    AddNumberedPorts(list, Kind::Bluetooth);
    AddNumberedPorts(list, Kind::Bluetooth);
    FillComPortNames(list);
    ASSERT_EQ(list.size(), 99u);
    int32_t position = 0;
    EXPECT_EQ(list.Find({Kind::Bluetooth, 3, {}, L"old"}, &position)->FormatDisplayName(), L"COM3 (USB Serial Port)");
    EXPECT_EQ(position, 3);
    EXPECT_FALSE(list.Find({Kind::Serial, 3, {}, {}}));

    ports.AddPrinterQueue(L"Plotter");
    EXPECT_TRUE(AddLocalPrinters(list));
    EXPECT_EQ(list.back().FormatDisplayName(), L"Plotter");
}

} // namespace
