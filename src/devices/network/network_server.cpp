#include "devices/network/network_server.h"

#include "devices/connections/port_list.h"

#include <algorithm>

namespace {

CVX_LocalNetworkServer& Create(std::unique_ptr<CVX_LocalNetworkServer>& holder, const char* type, ConnectionKind kind)
{
    if (!holder)
        holder = std::make_unique<CVX_LocalNetworkServer>(type, kind);
    return *holder;
}

} // namespace

CVX_LocalNetworkServer::CVX_LocalNetworkServer(std::string service_type, ConnectionKind peer_kind)
    : service_type_(std::move(service_type)), peer_kind_(peer_kind)
{
}

bool CVX_LocalNetworkServer::Start(Mode mode)
{
    Stop();
    if (mode == Mode::Browse) {
        activity_ = GetServiceDiscovery().Browse(service_type_, [this](const std::wstring& name, bool present) {
            if (present)
                AddService(name);
            else
                RemoveService(name);
            if (on_services_changed)
                on_services_changed();
        });
    } else if ((listener_ = GetNetwork().Listen(port, peer_handlers))) {
        activity_ = GetServiceDiscovery().Register(service_type_, listener_->GetPort());
    }
    if (!IsStarted())
        Stop();
    return IsStarted();
}

void CVX_LocalNetworkServer::Stop()
{
    activity_.reset();
    listener_.reset();
    const std::lock_guard lock(mutex_);
    services_.clear();
}

void CVX_LocalNetworkServer::AddService(const std::wstring& name)
{
    const std::lock_guard lock(mutex_);
    if (std::ranges::count(services_, name) == 0)
        services_.push_back(name);
}

bool CVX_LocalNetworkServer::RemoveService(const std::wstring& name)
{
    const std::lock_guard lock(mutex_);
    return std::erase(services_, name) > 0;
}

void CVX_LocalNetworkServer::ListPeers(DevicePortList& list) const
{
    const std::lock_guard lock(mutex_);
    int32_t number = 0;
    for (const std::wstring& name : services_)
        list.AddUnique({peer_kind_, ++number, name, name});
}

std::optional<ServiceAddress> CVX_LocalNetworkServer::ResolveService(const std::wstring& name) const
{
    if (const std::lock_guard lock(mutex_); std::ranges::count(services_, name) == 0)
        return {};
    return GetServiceDiscovery().Resolve(name, service_type_);
}

CVX_LocalNetworkServer& CreateMobileServer()
{
    return Create(local_network_servers.mobile, mobile_service_type, ConnectionKind::LocalNetwork);
}

CVX_LocalNetworkServer& CreatePeerBrowser()
{
    return Create(local_network_servers.peers, mobile_service_type, ConnectionKind::LocalNetwork);
}

CVX_LocalNetworkServer& CreatePrintServerBrowser()
{
    return Create(local_network_servers.print_servers, "_zelusbprint._tcp", ConnectionKind::AirPrint);
}

void DestroyLocalNetworkServers()
{
    local_network_servers = {};
}
