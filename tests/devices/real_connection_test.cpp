// The edition's machine cuts through a real terminal and a real socket.

#include "testing/cutter_rig.h"
#include "testing/fake_ports.h"
#include "testing/far_ends.h"
#include "testing/plotter.h"

#include <future>
#include <gtest/gtest.h>

namespace {

// The real connection, which lets the test act between the writes.
struct WatchedConnection : DeviceConnection {
    WatchedConnection() : DeviceConnection(SearchBrand::SkyCut) {}

    bool Write(std::string_view bytes, size_t& written) override
    {
        const bool sound = DeviceConnection::Write(bytes, written);
        after_write(written);
        return sound;
    }

    std::function<void(size_t written)> after_write = [](size_t) {};
};

class RealConnection : public testing::TestWithParam<ConnectionKind>, public CutterRig {
protected:
    RealConnection() : CutterRig(L"quorvanta")
    {
        for (int i = 0; i < 60; i++)
            AddCircle({6, 6}, 1 + i * 0.07);
        Cut(); // on the recording machine, to compare with

        ports.AddSerial(3).device = terminal.device;
        settings().connection = GetParam();
        settings().GetPortForConnection() = {GetParam(), 3, FakePorts::loopback, {}};
        settings().port_settings.network_port = socket.port;
        device->SetConnection(std::make_unique<WatchedConnection>());
    }
    ~RealConnection() override { device.reset(); }

    void AfterWrite(std::function<void(size_t)> action)
    {
        static_cast<WatchedConnection&>(device->GetConnection()).after_write = std::move(action);
    }

    FakePorts ports;
    PseudoTerminal terminal;
    LoopbackSocket socket;
    FarEnd& far_end = GetParam() == ConnectionKind::Serial ? static_cast<FarEnd&>(terminal) : socket;
};
INSTANTIATE_TEST_SUITE_P(, RealConnection, testing::Values(ConnectionKind::Serial, ConnectionKind::Tcp),
                         [](auto& test) { return test.param == ConnectionKind::Serial ? "Terminal" : "Socket"; });

TEST_P(RealConnection, AMachineThatTakesSevenBytesAtATimeLosesNone)
{
    ASSERT_GT(machine.bytes.size(), 200'000u); // more than any buffer on the way
    std::future<std::string> received;
    AfterWrite([&](size_t written) { // it begins only when the line is full
        if (written == 0 && !received.valid())
            received = std::async(std::launch::async, [this] { return far_end.TakeAll(7); });
    });
    ASSERT_TRUE(Cut());
    EXPECT_TRUE(received.get() == machine.bytes);
}

TEST_P(RealConnection, AMachineThatIsUnpluggedFailsTheJob)
{
    size_t sent = 0;
    AfterWrite([&](size_t written) {
        if (sent < 2000 && (sent += written) >= 2000 && !far_end.Take(1).empty())
            far_end.Unplug();
    });
    EXPECT_FALSE(Cut());
    EXPECT_EQ(device->error_code, DeviceError::Communication);
}

TEST_P(RealConnection, CancelLiftsTheBladeWithinASecond)
{
    std::string received;
    uint64_t cancelled_at = 0;
    AfterWrite([&](size_t written) {
        for (const size_t wanted = received.size() + written; received.size() < wanted;)
            received += far_end.Take(7);
        if (received.size() > 3000 && !progress.cancelled.exchange(true))
            cancelled_at = GetTickCount64();
    });
    EXPECT_FALSE(Cut());
    EXPECT_EQ(device->error_code, DeviceError::Cancelled);
    EXPECT_LT(GetTickCount64() - cancelled_at, 1000u);

    const SimulatedPlotter plotter = SimulatedPlotter().Read(received);
    EXPECT_LT(received.size(), 3200u);
    EXPECT_FALSE(plotter.blade_down || plotter.cuts.empty());
    EXPECT_EQ(plotter.broken_commands, 0);
}

// What the machine holds itself is out of reach.
TEST(FullSocket, LessThanASecondAt9600BaudWaitsInFrontOfThePenUp)
{
    LoopbackSocket machine;
    std::unique_ptr<Channel> channel = ConnectTcp(FakePorts::loopback, machine.port).channel;
    channel->timeouts.write = 100;
    const std::string chunk(65'536, 'a');
    size_t written = 0;
    while (const size_t count = channel->Write(chunk).count)
        written += count;
    EXPECT_LE(written - machine.CountWaitingBytes(), 256u);
}

TEST_P(RealConnection, CancelEndsAtTheDeadlineOnAMachineThatTakesNothing)
{
    uint64_t cancelled_at = 0;
    int refusals = 0;
    AfterWrite([&](size_t written) {
        refusals = written ? 0 : refusals + 1;
        if (refusals == 3 && !progress.cancelled.exchange(true))
            cancelled_at = GetTickCount64();
    });
    EXPECT_FALSE(Cut());
    EXPECT_EQ(device->error_code, DeviceError::Cancelled);
    EXPECT_LT(GetTickCount64() - cancelled_at, DeviceWriter::cancel_deadline + 1000);
}

} // namespace
