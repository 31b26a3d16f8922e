#include "devices/network/mobile_service.h"

#include "devices/network/network_server.h"
#include "foundation/settings/preferences.h"

#include <map>

namespace {

struct Sender {
    LocalNetworkCommandReader reader;
    bool paired = false;
    std::optional<bool> allowed; // by the user
};

MobileJobHandler job_handler;
std::function<bool()> ask_user;

bool IsAllowed(Sender& sender)
{
    if (sender.paired || !ask_user)
        return true;
    if (!sender.allowed) {
        sender.allowed = false; // for what arrives while the question is open
        sender.allowed = ask_user();
    }
    return *sender.allowed;
}

void DispatchMobileCommand(Sender& sender, NetworkCommand command, std::string_view payload)
{
    const CVX_VornPreferences& preferences = GetPreferences();
    if (command == NetworkCommand::Auth) {
        CVX_VornLocalNetworkCommand_Auth request;
        if (preferences.server_pass && request.Parse(payload) && request.Verify(preferences.server_password))
            sender.paired = true;
        return;
    }
    if (preferences.server_pass && !sender.paired)
        return;
    CVX_VornLocalNetworkCommand_CutJob job;
    if (job.Parse(payload) && job.cutter && job_handler && IsAllowed(sender))
        job_handler(std::move(job));
}

} // namespace

void SetMobileJobHandler(MobileJobHandler on_job, std::function<bool()> may_cut)
{
    ask_user = std::move(may_cut);
    job_handler = std::move(on_job);
}

bool StartMobileService()
{
    // A sender outlives its connection while its job's window is open.
    const auto senders = std::make_shared<std::map<TcpServer::Connection, std::shared_ptr<Sender>>>();
    CVX_LocalNetworkServer& server = CreateMobileServer();
    server.peer_handlers = {
        .on_connected = [senders](auto connection) { (*senders)[connection] = std::make_shared<Sender>(); },
        .on_received =
            [senders](auto connection, std::string_view bytes) {
                const std::shared_ptr<Sender> sender = senders->at(connection);
                sender->reader.Feed(bytes, [&](NetworkCommand command, std::string payload) {
                    DispatchMobileCommand(*sender, command, payload);
                });
            },
        .on_closed = [senders](auto connection) { senders->erase(connection); },
    };
    return server.Start(CVX_LocalNetworkServer::Mode::Serve);
}

void StopMobileService()
{
    if (local_network_servers.mobile)
        local_network_servers.mobile->Stop();
}

bool IsMobileServiceStarted()
{
    return local_network_servers.mobile && local_network_servers.mobile->IsStarted();
}
