#include "devices/connections/tcp_transport.h"

#include "devices/connections/line_settings.h"
#include "platform/ports/sockets.h"

void CVX_VornDevice_GenericTcp::SetHost(std::wstring_view host, int32_t port)
{
    host_ = host;
    host_port_ = port;
}

bool CVX_VornDevice_GenericTcp::Open(const CVX_DevicePortSettings& settings)
{
    settings_ = settings;
    if (!port_.path.empty())
        SetHost(port_.path, settings.network_port);
    if (host_.empty() || !Keep(GetNetwork().Connect(host_, host_port_))) {
        Log("Failed open TCP");
        return false;
    }
    channel_->timeouts = TimeoutsOf(settings);
    return true;
}

bool CVX_VornDevice_GenericTcp::Write(std::string_view bytes, size_t& written)
{
    if (CVX_VornDevice_GenericBase::Write(bytes, written))
        return true;
    Log("Write TCP Failed: %d, %d", bytes.size(), written);
    return false;
}
