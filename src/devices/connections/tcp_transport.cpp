#include "devices/connections/tcp_transport.h"

#include "devices/connections/line_settings.h"
#include "platform/ports/sockets.h"

void TcpTransport::SetHost(std::wstring_view host, int32_t port)
{
    host_ = host;
    host_port_ = port;
}

bool TcpTransport::Open(const CVX_DevicePortSettings& settings)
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

bool TcpTransport::Write(std::string_view bytes, size_t& written)
{
    if (Transport::Write(bytes, written))
        return true;
    Log("Write TCP Failed: %d, %d", bytes.size(), written);
    return false;
}
