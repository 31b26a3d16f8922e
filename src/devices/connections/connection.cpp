#include "devices/connections/connection.h"

#include "cutting/catalogue/cutter.h"
#include "devices/connections/bluetooth_transports.h"
#include "devices/connections/brand_searches.h"
#include "devices/connections/port_list.h"
#include "devices/connections/print_queue_transport.h"
#include "devices/connections/serial_transports.h"
#include "devices/connections/tcp_transport.h"
#include "devices/connections/usb_transports.h"
#include "devices/network/network_server.h"
#include "devices/network/network_transports.h"
#include "platform/ports/serial.h"

#include <algorithm>

namespace {

using OwnedTransport = std::unique_ptr<Transport>;

OwnedTransport MakeTransport(TransportKind kind, const CVX_VornCutter& cutter)
{
    switch (kind) {
    case TransportKind::Cdc: return std::make_unique<CdcTransport>();
    case TransportKind::UsbPrinter: return std::make_unique<UsbPrinterTransport>();
    case TransportKind::RawPrinter: return std::make_unique<PrintQueueTransport>();
    case TransportKind::Serial: return std::make_unique<SerialTransport>();
    case TransportKind::Bluetooth: return std::make_unique<BluetoothTransport>();
    case TransportKind::BluetoothLe: return std::make_unique<BluetoothLeTransport>();
    case TransportKind::Ch375: return std::make_unique<Ch375Transport>();
    case TransportKind::Ftdi: return std::make_unique<FtdiTransport>();
    case TransportKind::Cp210x: return std::make_unique<Cp210xTransport>();
    case TransportKind::LocalNetwork: return std::make_unique<LocalNetworkTransport>(cutter);
    case TransportKind::AirPrint: return std::make_unique<AirPrintTransport>();
    case TransportKind::Tcp:
    case TransportKind::BridgeServer: return std::make_unique<TcpTransport>(kind);
    case TransportKind::Parallel: return std::make_unique<ParallelTransport>();
    case TransportKind::Usb: return std::make_unique<UsbTransport>();
    case TransportKind::SummaUsb: return std::make_unique<SummaUsbTransport>();
    case TransportKind::None: break;
    }
    return nullptr;
}

OwnedTransport MakeTransportTo(const CVX_DevicePort& port, TransportKind kind, const CVX_VornCutter& cutter)
{
    OwnedTransport transport = MakeTransport(kind, cutter);
    if (transport)
        transport->SetDevicePort(port);
    return transport;
}

TransportKind GetSavedTransportKind(ConnectionKind connection, const BrandSearch& search)
{
    switch (connection) {
    case ConnectionKind::Usb: return search.saved_usb;
    case ConnectionKind::Serial: return TransportKind::Serial;
    case ConnectionKind::Bluetooth: return TransportKind::Bluetooth;
    case ConnectionKind::Parallel: return TransportKind::Parallel;
    case ConnectionKind::Printer: return TransportKind::RawPrinter;
    case ConnectionKind::LocalNetwork: return TransportKind::LocalNetwork;
    case ConnectionKind::AirPrint: return TransportKind::AirPrint;
    case ConnectionKind::Tcp: return TransportKind::Tcp;
    case ConnectionKind::BluetoothLe: return TransportKind::BluetoothLe;
    case ConnectionKind::BridgeServer: return TransportKind::BridgeServer;
    case ConnectionKind::File: break;
    }
    return TransportKind::None;
}

OwnedTransport OpenSavedPort(const CVX_VornCutter& cutter, const BrandSearch& search)
{
    CVX_VornCutterSettings& settings = cutter.GetSettings();
    const CVX_DevicePort& port = settings.GetPortForConnection();
    // The bridge server shares its saved port with USB, whose numbers lead nowhere on a network.
    if (!port.HasTarget() || (settings.connection == ConnectionKind::BridgeServer && port.path.empty()))
        return nullptr;
    return MakeTransportTo(port, GetSavedTransportKind(settings.connection, search), cutter);
}

// A converter that the user chose may be none of those that are looked for.
bool IsOnUsb(const CVX_DevicePort& port)
{
    return std::ranges::any_of(GetSerialPorts().List(), [&](const SerialPortInfo& serial) {
        return serial.number == port.number && ToAsciiLower(serial.instance_id).starts_with(L"usb");
    });
}

bool IsMeantFor(const Probe& probe, const CVX_VornCutter& cutter)
{
    return (!probe.connection || probe.connection == cutter.GetSettings().connection) &&
           (probe.models.empty() || std::ranges::count(probe.models, cutter.GetCurrentModel()) > 0);
}

OwnedTransport TryFirstPeer(const CVX_LocalNetworkServer* server, TransportKind kind, const CVX_VornCutter& cutter)
{
    DevicePortList peers;
    if (server)
        server->ListPeers(peers);
    return peers.empty() ? nullptr : MakeTransportTo(peers.front(), kind, cutter);
}

OwnedTransport Try(const Probe& probe, const CVX_VornCutter& cutter, CVX_LogFile* log)
{
    switch (probe.transport) {
    case TransportKind::None:
        if (log)
            log->Write("%s", probe.text);
        return nullptr;
    case TransportKind::LocalNetwork: return TryFirstPeer(local_network_servers.peers.get(), probe.transport, cutter);
    case TransportKind::AirPrint:
        return TryFirstPeer(local_network_servers.print_servers.get(), probe.transport, cutter);
    case TransportKind::BridgeServer:
        return MakeTransportTo(cutter.GetSettings().GetPort(ConnectionKind::BridgeServer), probe.transport, cutter);
    case TransportKind::Tcp: {
        auto tcp = std::make_unique<TcpTransport>();
        tcp->SetHost(probe.text, probe.tcp_port);
        return tcp;
    }
    default: break;
    }
    OwnedTransport transport = MakeTransport(probe.transport, cutter);
    transport->SetLog(probe.logs ? log : nullptr);
    return transport->Find(probe.vendor, probe.product, probe.text) ? std::move(transport) : nullptr;
}

} // namespace

DeviceConnection::DeviceConnection(SearchBrand whose) : brand(whose) {}

DeviceConnection::~DeviceConnection()
{
    DeviceConnection::CloseDevice();
}

bool DeviceConnection::FindDevice(CVX_VornCutter* cutter)
{
    CloseDevice();
    access_advice = {};
    const BrandSearch search = GetBrandSearch(brand);
    if (log && search.logs_start) {
        log->Write("FindDevice");
        if (!cutter)
            log->Write("No Cutter");
    }
    if (!cutter)
        return false;

    transport_ = OpenSavedPort(*cutter, search);
    for (auto probe = search.probes.begin(); !transport_ && probe != search.probes.end(); ++probe) {
        if (IsMeantFor(*probe, *cutter))
            transport_ = Try(*probe, *cutter, log);
        if (transport_ && probe->generation)
            generation = probe->generation;
    }
    CVX_VornCutterSettings& settings = cutter->GetSettings();
    if (!transport_ && settings.feature_flags.Has(Feature::BaudRate) && IsOnUsb(settings.GetPortForConnection()))
        transport_ = OpenSavedPort(*cutter, {TransportKind::Serial, {}});
    if (!transport_ && log && search.keeps_log_of_failure) {
        log->RequestPreserve();
        log->Write("End");
    }
    return transport_ != nullptr;
}

bool DeviceConnection::OpenPort(const CVX_DevicePortSettings& settings)
{
    if (!transport_)
        return false;
    transport_->SetLog(log);
    transport_->Close(); // a port is opened for one at a time
    const bool opened = transport_->Open(settings);
    access_advice = transport_->GetAdvice();
    return opened;
}

bool DeviceConnection::CloseDevice()
{
    if (transport_) {
        transport_->SetLog(log); // that of its opening may be gone
        transport_->Close();
    }
    transport_.reset();
    return true;
}

bool DeviceConnection::Write(std::string_view bytes, size_t& written)
{
    written = 0;
    return transport_ && transport_->Write(bytes, written);
}

bool DeviceConnection::Read(std::span<char> buffer, size_t& read)
{
    read = 0;
    return transport_ && transport_->Read(buffer, read);
}

bool DeviceConnection::Drain(size_t& waiting)
{
    waiting = 0;
    return !transport_ || transport_->Drain(waiting);
}

bool DeviceConnection::FinishJob(const CancelCheck& is_cancelled)
{
    return !transport_ || transport_->FinishJob(is_cancelled);
}

bool DeviceConnection::DropUnsent()
{
    return transport_ && transport_->DropUnsent();
}

bool DeviceConnection::ApplyPortSettings(const CVX_DevicePortSettings& settings)
{
    return !transport_ || transport_->GetKind() != TransportKind::RawPrinter || transport_->SetSettings(settings);
}

bool DeviceConnection::SetTimeouts(const CVX_DevicePortSettings& settings)
{
    return transport_ && transport_->GetKind() == TransportKind::Cp210x && transport_->SetTimeouts(settings);
}

TransportKind DeviceConnection::GetTransportKind() const
{
    return transport_ ? transport_->GetKind() : TransportKind::None;
}
