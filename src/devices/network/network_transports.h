// Transports to services of the local network, which the port's path names. Both collect a job and send it at its end.
#pragma once

#include "devices/connections/transport.h"

class CVX_XmlWriter;

// To another computer's mobile service, as a cut session.
class LocalNetworkTransport : public Transport {
public:
    explicit LocalNetworkTransport(const CVX_VornCutter& owner);
    ~LocalNetworkTransport() override;

    TransportKind GetKind() const override { return TransportKind::LocalNetwork; }
    bool Open(const CVX_DevicePortSettings& settings) override;
    bool Write(std::string_view bytes, size_t& written) override;
    bool Read(std::span<char>, size_t& read) override;
    bool FinishJob(const CancelCheck& is_cancelled) override; // the peer discards a session that is not whole
    bool Close() override;

private:
    const CVX_VornCutter& owner_;
    std::unique_ptr<CVX_XmlWriter> session_;
};

// To a print server, as the machine's own bytes.
class AirPrintTransport : public Transport {
public:
    TransportKind GetKind() const override { return TransportKind::AirPrint; }
    bool Open(const CVX_DevicePortSettings& settings) override;
    bool Write(std::string_view bytes, size_t& written) override;
    bool Read(std::span<char>, size_t& read) override;
    bool Drain(size_t& waiting) override; // sends on, at the machine's pace
    bool FinishJob(const CancelCheck& is_cancelled) override;
    bool DropUnsent() override;

private:
    std::string job_;
    size_t sent_ = 0;
};
