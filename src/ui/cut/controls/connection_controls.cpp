#include "ui/cut/controls/connection_controls.h"

#include "devices/network/network_server.h"
#include "foundation/language.h"
#include "foundation/settings/preferences.h"
#include "resources/dialogs/cut_panes.h"
#include "resources/icons.h"
#include "resources/strings/cut_panes.h"
#include "resources/strings/cutting.h"
#include "ui/cut/controls/choice_lists.h"
#include "ui/toolkit/dialog.h"

#include <algorithm>

namespace {

using enum ConnectionKind;

using enum dialog::general_pane::Item;

constexpr struct {
    ConnectionKind kind;
    const wchar_t* name;
} connections[] = {
    {Bluetooth, L"Bluetooth"},
    {BluetoothLe, L"Bluetooth LE"},
    {LocalNetwork, L"Local Network"},
    {AirPrint, L"Air Print"},
    {Parallel, L"Parallel (LPT)"},
    {Printer, L"Printer"},
    {BridgeServer, L"Saga ARMS Server"},
    {Serial, L"Serial (COM)"},
    {Tcp, L"TCP/IP"},
    {Usb, L"USB"},
};

} // namespace

std::wstring GetPortText(const CVX_DevicePort& port)
{
    const bool is_service = port.kind == LocalNetwork || port.kind == AirPrint || port.kind == BridgeServer;
    return is_service ? port.name : port.FormatDisplayName();
}

ConnectionControls::~ConnectionControls()
{
    StopListening();
}

void ConnectionControls::BindControls()
{
    kind_list_.Attach(ConnectionList, host_);
    port_label_.Attach(PortLabel, host_);
    port_list_.Attach(PortList, host_);
    address_.Attach(Address, host_);
    address_.SetRect(port_list_.GetRectInParent());
    address_.ReportTo(host_);
    refresh_.Attach(RefreshPorts, host_);
    refresh_.SetIconById(icon::Reload);
    tooltips_.CreateTooltipWindow(host_);
    tooltips_.AddTooltipById(refresh_, text::LookForPortsAgain);
}

void ConnectionControls::DataToControls()
{
    CVX_VornCutterSettings& settings = cutter_.GetSettings();
    TextList names;
    kinds_.clear();
    for (const auto& [kind, name] : connections) {
        if (settings.capabilities.Has(Capability::ConnectionList) && settings.OffersConnection(kind)) {
            kinds_.push_back(kind);
            names.push_back(TranslateName(name));
        }
    }
    FillList(kind_list_, names);
    if (!kinds_.empty() && !std::ranges::count(kinds_, settings.connection))
        settings.connection = kinds_.front();
    kind_list_.SetCurSel(static_cast<int>(std::ranges::find(kinds_, settings.connection) - kinds_.begin()));
    kind_list_.Enable(!kinds_.empty());

    const bool has_ports = settings.capabilities.Has(Capability::PortList);
    const bool by_address = settings.connection == Tcp;
    port_label_.SetTextById(by_address ? text::IP : text::Port);
    address_.SetText(settings.GetPort(Tcp).path);
    address_.Show(by_address);
    port_list_.Show(!by_address);
    port_list_.Enable(has_ports);
    refresh_.Enable(has_ports && !by_address);
    RefreshPortList();
}

void ConnectionControls::RefreshPortList()
{
    CVX_VornCutterSettings& settings = cutter_.GetSettings();
    StopListening();
    ports_.Clear();
    switch (settings.connection) {
    case Tcp: break;
    case Printer:
        AddLocalPrinters(ports_);
        if (settings.GetPort(Printer).HasTarget()) // one that is away stays chosen
            ports_.AddUnique(settings.GetPort(Printer));
        break;
    case LocalNetwork: ListPeers(CreatePeerBrowser()); break;
    case AirPrint: ListPeers(CreatePrintServerBrowser()); break;
    case BridgeServer:
        ports_.AddUnique({BridgeServer, bridge_server_port, L"127.0.0.1", L"Server (127.0.0.1 : 9101"});
        break;
    default:
        AddNumberedPorts(ports_, settings.connection == File ? Usb : settings.connection);
        FillComPortNames(ports_);
    }

    TextList names = LoadTexts({text::AutoDetect});
    for (const CVX_DevicePort& port : ports_)
        names.push_back(GetPortText(port));
    FillList(port_list_, names);
    int32_t position = 0;
    if (settings.capabilities.Has(Capability::PortList))
        ports_.Find(settings.GetPortForConnection(), &position);
    port_list_.SetCurSel(position);
}

// The search goes on when the window has closed: the driver asks it for the peer's address.
void ConnectionControls::ListPeers(CVX_LocalNetworkServer& browser)
{
    if (!browser.IsStarted())
        browser.Start(CVX_LocalNetworkServer::Mode::Browse);
    browser.ListPeers(ports_);
    // One that has not answered yet stays chosen, or the job would go to whichever answers first.
    if (const CVX_DevicePort& saved = cutter_.GetSettings().GetPortForConnection(); !saved.path.empty())
        ports_.AddUnique({saved.kind, std::max(saved.number, 1), saved.path, saved.path});
    browser_ = &browser;
    browser.on_services_changed = [this] { refresh_.NotifyParent(); };
}

void ConnectionControls::StopListening()
{
    if (CVX_LocalNetworkServer* browser = std::exchange(browser_, nullptr))
        browser->on_services_changed = {};
}

void ConnectionControls::SavePortSelection()
{
    CVX_VornCutterSettings& settings = cutter_.GetSettings();
    if (!settings.capabilities.Has(Capability::PortList))
        return;
    if (settings.connection == LocalNetwork)
        settings.port_settings.password = GetPreferences().server_password;
    if (settings.connection != Tcp) {
        const int entry = port_list_.GetCurSel();
        return settings.SetCurrentPort(entry >= 1 && entry <= std::ssize(ports_) ? &ports_[entry - 1] : nullptr);
    }
    const std::wstring text = address_.GetText();
    if (const size_t first = text.find_first_not_of(L' '); first != text.npos)
        settings.GetPort(Tcp).path = text.substr(first, text.find_last_not_of(L' ') + 1 - first);
}

bool ConnectionControls::OnCommand(ItemId id, Notice notice)
{
    if (id == RefreshPorts) {
        RefreshPortList();
    } else if (id == PortList && notice == Notice::Chosen) {
        SavePortSelection();
    } else if (id == ConnectionList && notice == Notice::Chosen && kind_list_.GetCurSel() >= 0) {
        cutter_.GetSettings().connection = kinds_[kind_list_.GetCurSel()];
        DataToControls();
    } else {
        return false;
    }
    return true;
}

bool ConnectionControls::OnValueChanged(const CVX_Control& control)
{
    if (&control == &refresh_)
        RefreshPortList();
    else if (&control == &address_)
        SavePortSelection();
    return &control == &refresh_ || &control == &address_;
}
