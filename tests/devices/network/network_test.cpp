#include "cutting/catalogue/cutter_list.h"
#include "devices/connections/connection.h"
#include "devices/connections/port_list.h"
#include "devices/network/commands.h"
#include "devices/network/mobile_service.h"
#include "devices/network/network_server.h"
#include "foundation/crypto/sha256.h"
#include "foundation/encodings/base64_codec.h"
#include "foundation/settings/preferences.h"
#include "foundation/user_folders.h"
#include "platform/system/clock.h"
#include "platform/windows/testing.h"
#include "testing/fake_ports.h"

#include <chrono>
#include <gtest/gtest.h>
#include <random>
#include <thread>

namespace {

using namespace std::string_literals;
using Texts = std::vector<std::string>;
using Mode = CVX_LocalNetworkServer::Mode;

TEST(CommandReader, FindsCommandsHoweverTheyArrive)
{
    const struct {
        Texts chunks, commands;
    } cases[] = {
        {{"cmd:auth;3;abc"}, {"auth abc"}},
        {{"cmd:cutjob", ";1", "0;01234", "5678", "9"}, {"job 0123456789"}},
        {{"cmd:auth;1;acmd:cutjob;0;cmd:auth;2;\0;"s}, {"auth a", "job ", "auth \0;"s}},
        {{"cmd:auth;1;acm", "d:cutjob;1;b"}, {"auth a", "job b"}},
        {{"cmd:cutjob;100;half", "cmd:auth;1;a"}, {"auth a"}},
        {{"cmd:", "auth;1;a"}, {}},
        {{"noise cmd:auth;1;a"}, {}},
        {{"cmd:Auth;1;acmd:auth;1;b"}, {"auth b"}},
        {{"cmd:auth;1;a\ncmd:auth;1;b"}, {"auth a"}},
        {{"cmd:auth;-1;a", "cmd:auth;;", "cmd:auth;1x;a", "cmd:auth;99999999999999999999;a"}, {}},
        {{"cmd:auth;268435457;", "a"}, {}},
        {{"cmd:" + std::string(40, 'a') + ";1;acmd:auth;1;b"}, {}},
    };
    for (const auto& test : cases) {
        LocalNetworkCommandReader reader;
        Texts commands;
        for (const std::string& chunk : test.chunks) {
            reader.Feed(chunk, [&](NetworkCommand command, std::string payload) {
                commands.push_back((command == NetworkCommand::Auth ? "auth " : "job ") + payload);
            });
        }
        EXPECT_EQ(commands, test.commands) << test.chunks.front();
    }
}

TEST(Pairing, HoldsOnlyForThePasswordAndARealCode)
{
    const auto verifies = [](const std::string& payload, const wchar_t* password) {
        CVX_VornLocalNetworkCommand_Auth request;
        return request.Parse(payload) && request.Verify(password);
    };
    EXPECT_TRUE(verifies("1234" + Sha256HexString("12341235pä"), L"pä"));
    EXPECT_FALSE(verifies("1234" + Sha256HexString("12341235pä"), L"pa"));
    EXPECT_FALSE(verifies("1234" + Sha256HexString("12341235").substr(0, 6), L""));
    EXPECT_FALSE(verifies("0000" + Sha256HexString("01"), L""));
}

std::string Session(const std::string& cutter, const std::string& data)
{
    return "<xml><vorn_cut_session><cutter " + cutter + " /><data c=\"" + CVX_Base64Codec::Encode(data) +
           "\" /><data c=\"\" /></vorn_cut_session></xml>";
}

std::string Job(const std::string& data)
{
    return FrameCommand(NetworkCommand::CutJob, Session("company=\"gcc\"", data));
}

std::string Pairing(const wchar_t* password)
{
    CVX_VornLocalNetworkCommand_Auth request;
    request.Compute(password);
    return FrameCommand(NetworkCommand::Auth, request.code + request.digest);
}

struct StoppedClock {
    StoppedClock() { StopClock(); }
    ~StoppedClock() { StartClock(); }
};

class LocalNetwork : public testing::Test {
protected:
    LocalNetwork()
    {
        CVX_VornCutterList::Create(CVX_VornCutterList::catalogue)->BuildCatalogue(0);
        gcc = FindCutterList(CVX_VornCutterList::catalogue)->FindByKey(L"gcc");
        AnswerQuestions({});
    }
    ~LocalNetwork() override
    {
        SetMobileJobHandler(nullptr);
        DestroyLocalNetworkServers();
        DestroyAllCutterLists();
        GetPreferences().server_pass = false;
        GetPreferences().server_password.clear();
    }

    void AnswerQuestions(MobileQuestion may_cut)
    {
        SetMobileJobHandler(
            [this](const std::string& session) {
                if (CVX_VornLocalNetworkCommand_CutJob job; job.Parse(session))
                    jobs.push_back(std::move(job));
            },
            std::move(may_cut));
    }

    std::unique_ptr<Channel> Connect()
    {
        return ConnectTcp(FakePorts::loopback, ports.FindService(mobile_service_type)->port).channel;
    }
    // Returns when the service has read it.
    void Send(Channel& phone, std::string_view bytes)
    {
        phone.timeouts.write = 1;
        for (Transfer result; !bytes.empty() && !result.error; bytes.remove_prefix(result.count)) {
            result = phone.Write(bytes);
            RunMessages();
        }
        for (Transfer rest = {1}; rest.count > 0 && !rest.error; RunMessages())
            rest = phone.Drain();
    }
    Texts AwaitJobs(size_t count)
    {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
        for (RunMessages(); jobs.size() < count && std::chrono::steady_clock::now() < end; RunMessages())
            std::this_thread::yield();
        Texts blocks;
        for (const auto& job : jobs)
            blocks.insert(blocks.end(), job.blocks.begin(), job.blocks.end());
        return blocks;
    }

    HeadlessPlatform platform;
    FakePorts ports;
    CVX_VornCutter* gcc;
    std::vector<CVX_VornLocalNetworkCommand_CutJob> jobs;
};

TEST_F(LocalNetwork, ReadingASessionChangesNoCutterAndLoadsNothing)
{
    CVX_VornLocalNetworkCommand_CutJob job;
    const std::wstring model = gcc->GetModelName();
    ASSERT_TRUE(job.Parse(Session("company=\"gcc\" model=\"Jaguar V\"", "a\0b"s)));
    EXPECT_EQ(job.cutter, gcc);
    EXPECT_EQ(job.model, L"Jaguar V");
    EXPECT_EQ(job.blocks, Texts{"a\0b"s});
    EXPECT_EQ(gcc->GetModelName(), model);

    EXPECT_TRUE(job.Parse(Session("company=\"GCC\"", "a")));
    EXPECT_FALSE(job.cutter);
    EXPECT_FALSE(job.Parse("<xml><vorn_cut_session>"));
    EXPECT_FALSE(job.Parse(Session("company=\"gcc\"", "a") + "</xml>"));
    EXPECT_FALSE(job.Parse("<!DOCTYPE xml [<!ENTITY e SYSTEM \"file:///etc/passwd\">]>" + Session("", "")));
}

TEST_F(LocalNetwork, AServiceThatCannotRunSaysSo)
{
    ASSERT_TRUE(StartMobileService() && StartMobileService());
    EXPECT_TRUE(ports.FindService(mobile_service_type));
    ports.TakeListeningPort();
    EXPECT_FALSE(StartMobileService() || IsMobileServiceStarted());
    EXPECT_FALSE(ports.FindService(mobile_service_type));
    ports.StopDiscoveryDaemon();
    EXPECT_FALSE(CreatePeerBrowser().Start(Mode::Browse));
}

TEST_F(LocalNetwork, EachConnectionPairsForItself)
{
    GetPreferences().server_pass = true;
    GetPreferences().server_password = L"secret";
    ASSERT_TRUE(StartMobileService());
    const std::unique_ptr<Channel> owner = Connect(), guest = Connect();
    Send(*owner, Job("too early") + Pairing(L"secret") + Job("first"));
    Send(*guest, Job("unpaired") + Pairing(L"guess") + Job("wrong"));
    Send(*Connect(), Job("anew"));
    Send(*owner, Job("last"));
    EXPECT_EQ(AwaitJobs(2), (Texts{"first", "last"}));
}

TEST_F(LocalNetwork, WithoutAPasswordTheUserIsAskedBeforeAnythingIsReadAndNoHolds)
{
    const StoppedClock clock;
    std::vector<std::optional<bool>> answers = {std::nullopt, true, false, true};
    size_t questions = 0;
    AnswerQuestions([&](const std::string& address) {
        EXPECT_EQ(address, "127.0.0.1");
        return answers.at(questions++);
    });
    ASSERT_TRUE(StartMobileService());
    const std::unique_ptr<Channel> owner = Connect(), stranger = Connect();
    Send(*owner, Job("busy"));
    Send(*owner, Job("first") + Job("second"));
    Send(*stranger, "cmd:cutjob;268435456;<"); // asked though nearly all of it is missing
    EXPECT_EQ(questions, 3u);
    Send(*stranger, Job("refused"));
    Send(*Connect(), Job("refused"));
    EXPECT_EQ(questions, 3u);
    EXPECT_EQ(ListShutOutSenders(), "127.0.0.1");
    AdvanceClock(601'000);
    EXPECT_EQ(ListShutOutSenders(), "");
    Send(*Connect(), Job("another day"));
    EXPECT_EQ(AwaitJobs(3), (Texts{"first", "second", "another day"}));
}

TEST_F(LocalNetwork, StrangersNeitherGuessThePasswordNorPushOutThePairedPhone)
{
    const StoppedClock clock;
    GetPreferences().server_pass = true;
    GetPreferences().server_password = L"secret";
    ASSERT_TRUE(StartMobileService());
    const std::unique_ptr<Channel> owner = Connect();
    Send(*owner, Pairing(L"secret"));
    for (int i = 0; i < 5; i++)
        Send(*Connect(), Pairing(L"guess") + Pairing(L"secret") + Job("cut off"));
    Send(*Connect(), Pairing(L"secret") + Job("too soon"));
    AdvanceClock(1001);
    std::vector<std::unique_ptr<Channel>> crowd;
    for (int i = 0; i < 20; i++)
        Send(*crowd.emplace_back(Connect()), "cmd:auth;268435456;" + std::string(500, 'a'));
    Send(*owner, Job("still there"));
    Send(*Connect(), Pairing(L"secret") + Job("after a second"));
    EXPECT_EQ(AwaitJobs(2), (Texts{"still there", "after a second"}));
}

TEST_F(LocalNetwork, SurvivesGarbageHalfCommandsAndManyPeers)
{
    ASSERT_TRUE(StartMobileService());
    std::mt19937 random(1);
    std::vector<std::unique_ptr<Channel>> vandals;
    for (int i = 0; i < 30; i++) {
        std::string garbage = Job("spoilt").substr(0, random() % 100);
        for (size_t count = random() % 5000; count > 0; count--)
            garbage += static_cast<char>(random());
        Send(*vandals.emplace_back(Connect()), garbage);
        if (i % 3 == 0)
            vandals.pop_back();
    }

    const std::string long_job = Job(std::string(300'000, 'a')), short_job = Job("b");
    const std::unique_ptr<Channel> first = Connect(), second = Connect();
    Send(*first, long_job.substr(0, 5000));
    Send(*second, short_job.substr(0, 20));
    Send(*first, long_job.substr(5000));
    AwaitJobs(1);
    Send(*second, short_job.substr(20));
    EXPECT_TRUE(AwaitJobs(2) == (Texts{std::string(300'000, 'a'), "b"}));
}

TEST_F(LocalNetwork, TheServiceMayBeStoppedWhileItHandsOverAJob)
{
    ASSERT_TRUE(StartMobileService());
    SetMobileJobHandler([this](const std::string& session) {
        jobs.emplace_back().Parse(session);
        DestroyLocalNetworkServers();
        RunMessages();
    });
    Send(*Connect(), Job("a") + "cmd:cutjob;9;");
    EXPECT_EQ(AwaitJobs(1), Texts{"a"});
}

TEST_F(LocalNetwork, OneComputerSendsAJobToAnother)
{
    GetPreferences().server_pass = true;
    GetPreferences().server_password = L"secret";
    gcc->SelectModelByName(L"Sable");
    gcc->GetSettings().connection = ConnectionKind::LocalNetwork;
    CVX_DevicePortSettings settings;
    settings.password = L"secret";
    DeviceConnection connection(SearchBrand::Gcc);
    ASSERT_TRUE(StartMobileService());
    EXPECT_FALSE(connection.FindDevice(gcc));
    ASSERT_TRUE(CreatePeerBrowser().Start(Mode::Browse));

    size_t written = 0;
    ASSERT_TRUE(connection.FindDevice(gcc) && connection.OpenPort(settings));
    ASSERT_TRUE(connection.Write("IN;", written) && connection.Write("\0\1"s, written) && connection.FinishJob());
    connection.CloseDevice();
    EXPECT_EQ(AwaitJobs(1), (Texts{"IN;", "\0\1"s}));
    EXPECT_EQ(GetTempFilePath(L"cutsession.xml", true).ReadAll(),
              "<xml version=\"1.0\" encoding=\"UTF-8\">\n<vorn_cut_session>\n"
              "<cutter company=\"gcc\" model=\"Sable\" >\n</cutter>\n"
              "<data c=\"SU47\" />\n<data c=\"AAE=\" />\n</vorn_cut_session>\n</xml>\n");
}

TEST_F(LocalNetwork, APrintServerGetsTheJobInPiecesAtItsEnd)
{
    ASSERT_TRUE(CreatePrintServerBrowser().Start(Mode::Browse));
    ports.Announce("_zelusbprint._tcp", L"Attic", {L"attic.local.", 631});
    FakeMachine& server = ports.AddHost(L"attic.local.", 9101);
    DevicePortList peers;
    CreatePrintServerBrowser().ListPeers(peers);
    ASSERT_EQ(peers.size(), 1u);
    EXPECT_TRUE(peers[0].kind == ConnectionKind::AirPrint && peers[0].HasTarget());

    gcc->GetSettings().connection = ConnectionKind::AirPrint;
    DeviceConnection connection(SearchBrand::GccICraft);
    size_t written = 0;
    ASSERT_TRUE(connection.FindDevice(gcc) && connection.OpenPort({}) &&
                connection.Write(std::string(150, 'a'), written));
    EXPECT_EQ(server.received, "");
    EXPECT_TRUE(connection.FinishJob());
    EXPECT_EQ(server.writes, (Texts{std::string(64, 'a'), std::string(64, 'a'), std::string(22, 'a')}));

    server.takes = {3, FakeMachine::fails};
    EXPECT_FALSE(connection.Write("abcdef", written) && connection.FinishJob());
}

} // namespace
