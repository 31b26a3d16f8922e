// The program on the local network: it announces a service that phones send jobs to, and looks for peers and print
// servers that it can send jobs to.
#pragma once

#include "cutting/catalogue/device_port.h"
#include "platform/ports/service_discovery.h"
#include "platform/ports/sockets.h"

#include <mutex>
#include <vector>

class DevicePortList;

// Started, stopped and heard on the user-interface thread; its services may be used from a job's thread.
class CVX_LocalNetworkServer {
public:
    static constexpr uint16_t port = 55123;
    enum class Mode { Browse = 1, Serve = 2 };

    explicit CVX_LocalNetworkServer(std::string service_type, ConnectionKind peer_kind = ConnectionKind::LocalNetwork);

    bool Start(Mode mode); // stops first; on a failure nothing is left announced or listening
    void Stop();
    bool IsStarted() const { return activity_ != nullptr; }

    // The services that browsing has found, in that order
    void AddService(const std::wstring& name);
    bool RemoveService(const std::wstring& name);
    void ListPeers(DevicePortList& list) const; // numbered from 1; the path is the service's name
    std::optional<ServiceAddress> ResolveService(const std::wstring& name) const; // waits; none for an unknown name

    // Set before Start
    TcpServer::Handlers peer_handlers;
    std::function<void()> on_services_changed; // may also change later, on the user-interface thread

private:
    const std::string service_type_;
    const ConnectionKind peer_kind_;

    mutable std::mutex mutex_;
    std::vector<std::wstring> services_;

    std::unique_ptr<TcpServer> listener_;
    std::unique_ptr<ServiceDiscovery::Activity> activity_;
};

inline constexpr char mobile_service_type[] = "_vornmobile._tcp";

// Each exists from the first call of its function below. Connections find no peers before that.
struct LocalNetworkServers {
    std::unique_ptr<CVX_LocalNetworkServer> mobile;        // see mobile_service.h
    std::unique_ptr<CVX_LocalNetworkServer> peers;         // other computers that serve phones
    std::unique_ptr<CVX_LocalNetworkServer> print_servers; // that have a machine on their USB port
};
inline LocalNetworkServers local_network_servers;

// None of these starts the server.
CVX_LocalNetworkServer& CreateMobileServer();
CVX_LocalNetworkServer& CreatePeerBrowser();
CVX_LocalNetworkServer& CreatePrintServerBrowser();
void DestroyLocalNetworkServers(); // before the platform is closed
