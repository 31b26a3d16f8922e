#include "devices/connections/finder.h"

#include "cutting/catalogue/cutter.h"
#include "devices/connections/bluetooth_transports.h"
#include "devices/connections/brand_searches.h"
#include "devices/connections/port_list.h"
#include "devices/connections/serial_transports.h"
#include "devices/connections/spooler_transport.h"
#include "devices/connections/tcp_transport.h"
#include "devices/connections/usb_transports.h"
#include "devices/network/network_server.h"
#include "devices/network/network_transports.h"

#include <algorithm>

namespace {

using Transport = std::unique_ptr<CVX_VornDevice_GenericBase>;

Transport MakeTransport(TransportKind kind, const CVX_VornCutter& cutter)
{
    switch (kind) {
    case TransportKind::Cdc: return std::make_unique<CVX_VornDevice_GenericCDC>();
    case TransportKind::UsbPrinter: return std::make_unique<CVX_VornDevice_GenericPrinter>();
    case TransportKind::RawPrinter: return std::make_unique<CVX_VornDevice_GenericPrinterRaw>();
    case TransportKind::Serial: return std::make_unique<CVX_VornDevice_GenericComIO>();
    case TransportKind::Bluetooth: return std::make_unique<CVX_VornDevice_GenericBluetooth>();
    case TransportKind::BluetoothLe: return std::make_unique<CVX_VornDevice_GenericBluetoothLE>();
    case TransportKind::Ch375: return std::make_unique<CVX_VornDevice_GenericCh375>();
    case TransportKind::Ftdi: return std::make_unique<CVX_VornDevice_GenericFtdi>();
    case TransportKind::Cp210x: return std::make_unique<CVX_VornDevice_GenericSiliconLabsCP210>();
    case TransportKind::LocalNetwork: return std::make_unique<CVX_VornDevice_GenericLocalNetwork>(cutter);
    case TransportKind::AirPrint: return std::make_unique<CVX_VornDevice_GenericAirPrint>();
    case TransportKind::Tcp:
    case TransportKind::BridgeServer: return std::make_unique<CVX_VornDevice_GenericTcp>(kind);
    case TransportKind::Parallel: return std::make_unique<CVX_VornDevice_GenericLptIO>();
    case TransportKind::Usb: return std::make_unique<CVX_VornDevice_GenericUsb>();
    case TransportKind::SummaUsb: return std::make_unique<CVX_VornDevice_GenericSummaUsb>();
    case TransportKind::None: break;
    }
    return nullptr;
}

Transport MakeTransportTo(const CVX_DevicePort& port, TransportKind kind, const CVX_VornCutter& cutter)
{
    Transport transport = MakeTransport(kind, cutter);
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

Transport OpenSavedPort(const CVX_VornCutter& cutter, const BrandSearch& search)
{
    CVX_VornCutterSettings& settings = cutter.GetSettings();
    const CVX_DevicePort& port = settings.GetPortForConnection();
    // The bridge server shares its saved port with USB, whose numbers lead nowhere on a network.
    if (!port.HasTarget() || (settings.connection == ConnectionKind::BridgeServer && port.path.empty()))
        return nullptr;
    return MakeTransportTo(port, GetSavedTransportKind(settings.connection, search), cutter);
}

bool IsMeantFor(const Probe& probe, const CVX_VornCutter& cutter)
{
    return (!probe.connection || probe.connection == cutter.GetSettings().connection) &&
           (probe.models.empty() || std::ranges::count(probe.models, cutter.GetCurrentModel()) > 0);
}

Transport TryFirstPeer(const CVX_LocalNetworkServer* server, TransportKind kind, const CVX_VornCutter& cutter)
{
    DevicePortList peers;
    if (server)
        server->ListPeers(peers);
    return peers.empty() ? nullptr : MakeTransportTo(peers.front(), kind, cutter);
}

Transport Try(const Probe& probe, const CVX_VornCutter& cutter, CVX_LogFile* log)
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
        auto tcp = std::make_unique<CVX_VornDevice_GenericTcp>();
        tcp->SetHost(probe.text, probe.tcp_port);
        return tcp;
    }
    default: break;
    }
    Transport transport = MakeTransport(probe.transport, cutter);
    transport->SetLog(probe.logs ? log : nullptr);
    return transport->Find(probe.vendor, probe.product, probe.text) ? std::move(transport) : nullptr;
}

} // namespace

CVX_VornUsb_Base::CVX_VornUsb_Base(FinderBrand finder_brand) : brand(finder_brand) {}

CVX_VornUsb_Base::~CVX_VornUsb_Base()
{
    CVX_VornUsb_Base::CloseDevice();
}

bool CVX_VornUsb_Base::FindDevice(CVX_VornCutter* cutter)
{
    CloseDevice();
    access_advice.clear();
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
    if (!transport_ && log && search.keeps_log_of_failure) {
        log->RequestPreserve();
        log->Write("End");
    }
    return transport_ != nullptr;
}

bool CVX_VornUsb_Base::OpenPort(const CVX_DevicePortSettings& settings)
{
    if (!transport_)
        return false;
    transport_->SetLog(log);
    transport_->Close(); // a port is opened for one at a time
    const bool opened = transport_->Open(settings);
    access_advice = transport_->GetAdvice();
    return opened;
}

bool CVX_VornUsb_Base::CloseDevice()
{
    if (transport_) {
        transport_->SetLog(log); // that of its opening may be gone
        transport_->Close();
    }
    transport_.reset();
    return true;
}

bool CVX_VornUsb_Base::Write(std::string_view bytes, size_t& written)
{
    written = 0;
    return transport_ && transport_->Write(bytes, written);
}

bool CVX_VornUsb_Base::Read(std::span<char> buffer, size_t& read)
{
    read = 0;
    return transport_ && transport_->Read(buffer, read);
}

bool CVX_VornUsb_Base::Drain(size_t& waiting)
{
    waiting = 0;
    return !transport_ || transport_->Drain(waiting);
}

bool CVX_VornUsb_Base::FinishJob(const CancelCheck& is_cancelled)
{
    return !transport_ || transport_->FinishJob(is_cancelled);
}

bool CVX_VornUsb_Base::DropUnsent()
{
    return transport_ && transport_->DropUnsent();
}

bool CVX_VornUsb_Base::ApplyPortSettings(const CVX_DevicePortSettings& settings)
{
    return !transport_ || transport_->GetKind() != TransportKind::RawPrinter || transport_->SetSettings(settings);
}

bool CVX_VornUsb_Base::SetTimeouts(const CVX_DevicePortSettings& settings)
{
    return transport_ && transport_->GetKind() == TransportKind::Cp210x && transport_->SetTimeouts(settings);
}

TransportKind CVX_VornUsb_Base::GetTransportKind() const
{
    return transport_ ? transport_->GetKind() : TransportKind::None;
}
