// Cancel on connections that collect a job before any of it reaches the machine.

#include "devices/network/network_server.h"
#include "platform/windows/testing.h"
#include "testing/cutter_rig.h"
#include "testing/fake_ports.h"
#include "testing/plotter.h"

#include <gtest/gtest.h>

namespace {

// The user cancels when the test says so, between two pieces of the hand-over.
struct InterruptedConnection : DeviceConnection {
    explicit InterruptedConnection(std::function<void()> look) : DeviceConnection(SearchBrand::GccICraft), look_(look)
    {
    }

    bool Write(std::string_view bytes, size_t& written) override
    {
        look_();
        return DeviceConnection::Write(bytes, written);
    }
    bool Drain(size_t& waiting) override
    {
        const bool sound = DeviceConnection::Drain(waiting);
        look_();
        return sound;
    }
    bool FinishJob(const CancelCheck& is_cancelled) override
    {
        return DeviceConnection::FinishJob([&] {
            look_();
            return is_cancelled();
        });
    }

    std::function<void()> look_;
};

class CollectedJob : public testing::Test, public CutterRig {
protected:
    CollectedJob() : CutterRig(L"gccicraft") { AddCircle({6, 6}, 4); }
    ~CollectedJob() override
    {
        device.reset();
        DestroyLocalNetworkServers();
    }

    FakeMachine& UsePrintServer()
    {
        settings().connection = ConnectionKind::AirPrint;
        CreatePrintServerBrowser().Start(CVX_LocalNetworkServer::Mode::Browse);
        ports.Announce("_zelusbprint._tcp", L"Attic", {L"attic.local.", 631});
        return ports.AddHost(L"attic.local.", 9100);
    }
    void CutAndCancelWhen(const std::function<bool()>& is_time)
    {
        device->SetConnection(std::make_unique<InterruptedConnection>([=, this] {
            if (is_time())
                progress.cancelled = true;
        }));
        EXPECT_FALSE(Cut());
        EXPECT_EQ(device->error_code, DeviceError::Cancelled);
    }

    HeadlessPlatform platform;
    FakePorts ports;
};

TEST_F(CollectedJob, APrintServerGetsNothingOfAJobThatIsCancelledEarly)
{
    const FakeMachine& server = UsePrintServer();
    CutAndCancelWhen([&] { return progress.position > 0; });
    EXPECT_EQ(server.times_opened, 1);
    EXPECT_EQ(server.received, "");
}

TEST_F(CollectedJob, APrintServersMachineEndsItsMoveAndLiftsTheBlade)
{
    FakeMachine& server = UsePrintServer();
    server.takes = {64, 64, 7, 0};
    CutAndCancelWhen([&] { return !server.received.empty(); });
    EXPECT_LT(server.received.size(), 170u);
    EXPECT_TRUE(server.received.ends_with(";PU0,0;PG;")) << server.received;
    const SimulatedPlotter plotter = SimulatedPlotter().Read(server.received);
    EXPECT_EQ(plotter.cuts.size(), 1u);
    EXPECT_EQ(plotter.broken_commands, 0);
}

TEST_F(CollectedJob, APrintQueueGetsNoDocument)
{
    const FakeMachine& queue = ports.AddPrinterQueue(L"Cutter");
    settings().connection = ConnectionKind::Printer;
    settings().GetPortForConnection().kind = ConnectionKind::Printer;
    settings().GetPortForConnection().name = L"Cutter";
    CutAndCancelWhen([&] { return !queue.received.empty(); });
    EXPECT_TRUE(queue.documents.empty());
}

TEST_F(CollectedJob, APeerGetsNoMoreOfTheSession)
{
    settings().connection = ConnectionKind::LocalNetwork;
    CreatePeerBrowser().Start(CVX_LocalNetworkServer::Mode::Browse);
    ports.Announce(mobile_service_type, L"Workshop", {L"workshop.local.", 4000});
    FakeMachine& peer = ports.AddHost(L"workshop.local.", 4000);
    peer.takes = {100};
    CutAndCancelWhen([&] { return !peer.received.empty(); });
    EXPECT_EQ(peer.received.size(), 100u);
}

} // namespace
