#include "devices/network/mobile_service.h"

#include "devices/network/commands.h"
#include "devices/network/network_server.h"
#include "foundation/settings/preferences.h"
#include "platform/system/clock.h"

#include <algorithm>
#include <map>

namespace {

using Standing = TcpServer::Standing;

constexpr uint64_t shut_out_time = 600'000; // milliseconds

MobileJobHandler job_handler;
MobileQuestion ask_user;

// Addresses whose strangers are turned away: the user said no, or they tried wrong passwords.
class ShutDoors {
public:
    bool IsShut(const std::string& address) const
    {
        const auto door = doors_.find(address);
        return door != doors_.end() && GetTickCount64() < door->second.shut_until;
    }

    void Shut(const std::string& address) { doors_[address].shut_until = GetTickCount64() + shut_out_time; }

    // A mistyped password can be tried again after a second; each further one takes twice as long.
    void CountWrongPassword(const std::string& address)
    {
        std::erase_if(doors_,
                      [](const auto& door) { return GetTickCount64() > door.second.shut_until + shut_out_time; });
        Door& door = doors_[address];
        door.shut_until =
            GetTickCount64() + std::min<uint64_t>(1000 << std::min(door.wrong_passwords++, 10), shut_out_time);
    }

    void Open(const std::string& address) { doors_.erase(address); }

    std::string List() const
    {
        std::string addresses;
        for (const auto& [address, door] : doors_) {
            if (IsShut(address))
                addresses += (addresses.empty() ? "" : ", ") + address;
        }
        return addresses;
    }

private:
    struct Door {
        uint64_t shut_until = 0;
        int wrong_passwords = 0;
    };
    std::map<std::string, Door> doors_;
} doors;

// One connection. It may outlive it while a window is open for its job.
class Sender {
public:
    explicit Sender(std::string address) : address_(std::move(address))
    {
        reader_.is_wanted = [this](NetworkCommand command, size_t size) {
            return command == NetworkCommand::Auth ? size <= longest_pairing : MayCut();
        };
    }

    Standing GetStanding() const
    {
        return IsTrusted() ? Standing::Trusted : doors.IsShut(address_) ? Standing::Refused : Standing::Stranger;
    }

    void Receive(std::string_view bytes)
    {
        reader_.Feed(bytes, [this](NetworkCommand command, std::string payload) {
            if (command == NetworkCommand::Auth)
                Pair(payload);
            else if (job_handler)
                job_handler(std::move(payload));
        });
    }

private:
    static constexpr size_t longest_pairing = 100;

    // The user's yes holds until a password is asked for.
    bool IsTrusted() const { return paired_ || (allowed_ && !GetPreferences().server_pass); }

    void Pair(std::string_view payload)
    {
        const CVX_VornPreferences& preferences = GetPreferences();
        CVX_VornLocalNetworkCommand_Auth request;
        if (!preferences.server_pass || paired_ || doors.IsShut(address_))
            return;
        paired_ = request.Parse(payload) && request.Verify(preferences.server_password);
        if (paired_)
            doors.Open(address_);
        else
            doors.CountWrongPassword(address_);
    }

    bool MayCut()
    {
        if (IsTrusted() || GetPreferences().server_pass || doors.IsShut(address_))
            return IsTrusted();
        const std::optional<bool> answer = ask_user ? ask_user(address_) : true;
        if (answer == false)
            doors.Shut(address_);
        return allowed_ = answer.value_or(false);
    }

    const std::string address_;
    LocalNetworkCommandReader reader_;
    bool paired_ = false, allowed_ = false;
};

} // namespace

void SetMobileJobHandler(MobileJobHandler on_job, MobileQuestion may_cut)
{
    ask_user = std::move(may_cut);
    job_handler = std::move(on_job);
}

bool StartMobileService()
{
    const auto senders = std::make_shared<std::map<TcpServer::Connection, std::shared_ptr<Sender>>>();
    doors = {};
    CVX_LocalNetworkServer& server = CreateMobileServer();
    server.peer_handlers = {
        .on_connected =
            [senders](auto connection, const std::string& address) {
                return ((*senders)[connection] = std::make_shared<Sender>(address))->GetStanding();
            },
        .on_received =
            [senders](auto connection, std::string_view bytes) {
                const std::shared_ptr<Sender> sender = senders->at(connection);
                if (sender->GetStanding() != Standing::Refused)
                    sender->Receive(bytes);
                return sender->GetStanding();
            },
        .on_closed = [senders](auto connection) { senders->erase(connection); },
    };
    return server.Start(CVX_LocalNetworkServer::Mode::Serve);
}

std::string ListShutOutSenders()
{
    return doors.List();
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
