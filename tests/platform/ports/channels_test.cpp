/*
 * Drives serial and TCP channels against far ends held by the test itself, a pseudo terminal and a
 * loopback socket. The parameterized tests run once over each with the clock stopped, so a timeout
 * can be compared tick for tick. Write and Read hand back a Transfer with a count and an error,
 * and the loops here rely on a count of zero without an error meaning "nothing now". The remaining
 * tests look at the line settings of an opened port, at port numbers that the registry remembers
 * from one call to the next, and at the advice given for a device that can't be opened.
 */
#include "platform/ports/descriptor_channel.h"
#include "platform/ports/serial.h"
#include "platform/ports/sockets.h"
#include "platform/system/clock.h"
#include "platform/system/registry.h"
#include "testing/disk.h"
#include "testing/far_ends.h"

#include <asm/termbits.h>
#include <future>
#include <gtest/gtest.h>
#include <sys/ioctl.h>
#include <sys/stat.h>

namespace {

// As 7 is odd, any 256 bytes in a row from the start of a block hold each value once. The i / 256
// shifts the next block by one: byte 0 is 0 and byte 256 is 1, so a lost or doubled block shows.
std::string EveryByte(size_t size)
{
    std::string bytes;
    for (size_t i = 0; i < size; i++)
        bytes += static_cast<char>(i * 7 + i / 256);
    return bytes;
}

// Each test runs over a terminal and over a socket.
class RealChannel : public testing::TestWithParam<bool> {
protected:
    RealChannel()
    {
        StopClock();
        channel =
            GetParam() ? OpenSerialDevice(terminal.device).channel : ConnectTcp(L"127.0.0.1", socket.port).channel;
    }
    ~RealChannel() override { StartClock(); }
    // The constructor can't use ASSERT_TRUE, which returns from its function; a failure here keeps
    // the test body from using a null channel.
    void SetUp() override { ASSERT_TRUE(channel); }

    // Members are destroyed in reverse order, so the channel, declared last, closes while its far
    // end still exists.
    PseudoTerminal terminal;
    LoopbackSocket socket;
    FarEnd& machine = GetParam() ? static_cast<FarEnd&>(terminal) : socket;
    std::unique_ptr<Channel> channel;
};
INSTANTIATE_TEST_SUITE_P(, RealChannel, testing::Bool(), [](auto& test) { return test.param ? "Terminal" : "Socket"; });

TEST_P(RealChannel, ASlowMachineGetsEveryByteUnchanged)
{
    const std::string job = EveryByte(100'000);
    ASSERT_TRUE(machine.Send("a reply that nobody reads"));
    // The far end reads on its own thread, because the loop below can finish only while somebody
    // makes room.
    auto received = std::async(std::launch::async, [&] { return machine.TakeAll(7); });
    for (std::string_view rest = job; !rest.empty();) {
        // Write may take just a part; the loop offers the rest again, also after a count of zero.
        const Transfer result = channel->Write(rest);
        ASSERT_EQ(result.error, 0);
        rest.remove_prefix(result.count);
    }
    // Bytes that Write has counted must still arrive after the channel is closed.
    channel.reset();
    EXPECT_TRUE(received.get() == job);
}

TEST_P(RealChannel, ABusyMachineIsNoFailureAndAnUnpluggedOneIs)
{
    const std::string job = EveryByte(1'000'000);
    Transfer result;
    size_t taken = 0;
    do {
        // The same job is offered from its start each time, since only the total matters here.
        result = channel->Write(job);
        ASSERT_EQ(result.error, 0);
        taken += result.count;
    } while (result.count > 0);
    EXPECT_LT(taken, 100'000u); // what is on its way can't be cancelled

    machine.Take(1);
    machine.Unplug();
    // The loss needn't show at the first write, so it gets up to 100 tries.
    for (int i = 0; i < 100 && !result.error; i++)
        result = channel->Write(job);
    EXPECT_NE(result.error, 0);
    char reply[4];
    EXPECT_NE(channel->Read(reply).error, 0);
}

TEST_P(RealChannel, ReadsRepliesAndGivesUpOnSilence)
{
    char buffer[4];
    // Four bytes at 10 each plus 60 make the 100 ticks expected below.
    channel->timeouts = {.read_per_byte = 10, .read = 60};
    const uint64_t start = GetTickCount64();
    const Transfer silence = channel->Read(buffer);
    EXPECT_EQ(silence.count + silence.error, 0u);
    EXPECT_EQ(GetTickCount64() - start, 100u);

    const std::string_view reply("\r\x03\x11\0", 4); // a terminal would change or swallow these
    ASSERT_TRUE(machine.Send(reply));
    std::string read;
    // A reply may come in pieces or not yet. Read fills the buffer before append copies from it,
    // as arguments are evaluated first.
    for (int i = 0; i < 1000 && read.size() < reply.size(); i++)
        read.append(buffer, channel->Read(buffer).count);
    EXPECT_EQ(read, reply);
}

TEST(SerialLine, IsSetAsAskedAndOpenForOneAtATime)
{
    const PseudoTerminal terminal;
    Opened<> port = OpenSerialDevice(terminal.device);
    ASSERT_TRUE(port.channel);
    const Opened<> second = OpenSerialDevice(terminal.device);
    EXPECT_EQ(second.error, EBUSY);
    EXPECT_NE(second.advice.text.find("Another program"), std::string::npos);

    termios2 line;
    port.channel->Configure({.baud = 57600, .cts_flow = true, .xon_xoff = true, .xon = 1, .xoff = 2});
    ioctl(terminal.GetDescriptor(), TCGETS2, &line);
    EXPECT_EQ(line.c_ospeed, 57600u);
    EXPECT_EQ(line.c_cflag & (CRTSCTS | CSIZE | CSTOPB | PARENB), CRTSCTS | CS8);
    // The whole field is compared, so an input flag left on, such as one that translates carriage
    // returns, would fail too.
    EXPECT_EQ(line.c_iflag, static_cast<tcflag_t>(IXON | IXOFF));
    EXPECT_EQ(line.c_cc[VSTOP], 2);

    // Software flow control isn't named here and must go off again, not stay from the call before.
    port.channel->Configure({.baud = 9600, .cts_flow = false});
    ioctl(terminal.GetDescriptor(), TCGETS2, &line);
    EXPECT_EQ((line.c_cflag & CRTSCTS) | line.c_iflag, 0u);

    port.channel.reset();
    EXPECT_TRUE(OpenSerialDevice(terminal.device).channel);
}

TEST(SerialPorts, KeepTheirNumbersWhoeverElseIsAttached)
{
    // Numbers remembered from earlier runs would change the results, so they are all removed
    // first.
    HKEY key = RegCreateKeyExW(L"HARDWARE\\SerialPorts");
    for (int number = 1; number <= highest_port_number; number++)
        RegDeleteValueW(key, L"COM" + std::to_wstring(number));
    RegCloseKey(key);

    const auto numbers = [](std::initializer_list<const wchar_t*> names) {
        std::vector<SerialPortInfo> ports;
        for (const wchar_t* name : names)
            ports.push_back({.stable_name = name});
        NumberSerialPorts(ports);
        std::wstring text;
        for (const SerialPortInfo& port : ports)
            text += port.stable_name + std::to_wstring(port.number);
        return text;
    };
    EXPECT_EQ(numbers({L"a", L"b"}), L"a1b2");
    // Number 1 still belongs to the absent a, so c gets 3. The ports also come out in the order of
    // their numbers.
    EXPECT_EQ(numbers({L"c", L"b"}), L"b2c3");
    EXPECT_EQ(numbers({L"c", L"c", L"a"}), L"a1c3c4"); // twins without a serial number
    EXPECT_EQ(numbers({L"b", L"c", L"c"}), L"b2c3c4");
}

TEST(Access, ARefusedDeviceIsToldFromAMissingOne)
{
    const TemporaryFolder folder;
    const std::string device = NativePath(folder.Path(L"ttyUSB0"));
    const Opened<> missing = OpenSerialDevice(device);
    EXPECT_EQ(missing.error, ENOENT);
    EXPECT_EQ(missing.advice.text, "");

    ASSERT_TRUE(ReplaceWholeFile(folder.Path(L"ttyUSB0"), ""));
    chmod(device.c_str(), 0600);
    // The advice is asked for directly, because an administrator would open the file in spite of
    // its mode. With 0600 the group has no rights, so there is no group worth naming.
    EXPECT_EQ(AdviseOnAccess(device, EACCES).device, device);
    EXPECT_EQ(AdviseOnAccess(device, EACCES).group, "");
    chmod(device.c_str(), 0660);
    ASSERT_TRUE(getgid() != 0 || chown(device.c_str(), 0, 20) == 0); // dialout
    EXPECT_NE(AdviseOnAccess(device, EACCES).group, "");
}

} // namespace
