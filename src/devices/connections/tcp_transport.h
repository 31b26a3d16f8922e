// The transport over TCP/IP, to a machine or to a bridge server on this computer.
#pragma once

#include "devices/connections/transport.h"

// Connects to the port's path at the settings' TCP port, or to the host that was set when the port has no path.
class TcpTransport : public Transport {
public:
    explicit TcpTransport(TransportKind kind = TransportKind::Tcp) : kind_(kind) {}

    void SetHost(std::wstring_view host, int32_t port);

    TransportKind GetKind() const override { return kind_; }
    bool Open(const CVX_DevicePortSettings& settings) override;
    bool Write(std::string_view bytes, size_t& written) override;

private:
    TransportKind kind_;
    std::wstring host_;
    int32_t host_port_ = 0;
};
