// How the current model is connected: the kind of connection, and the port or the address.
#pragma once

#include "cutting/catalogue/cutter.h"
#include "devices/connections/port_list.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/edit_box.h"
#include "ui/toolkit/controls/tooltips.h"

class CVX_LocalNetworkServer;

std::wstring GetPortText(const CVX_DevicePort& port); // as the user chooses it

// A member of its dialog. Choices reach the model's settings at once.
class ConnectionControls {
public:
    ConnectionControls(CVX_Dialog& host, CVX_VornCutter& cutter) : host_(host), cutter_(cutter) {}
    ~ConnectionControls();

    void BindControls();
    void DataToControls();
    void SavePortSelection();

    // False: not one of these controls
    bool OnCommand(ItemId id, Notice notice);
    bool OnValueChanged(const CVX_Control& control);

private:
    void RefreshPortList();
    void ListPeers(CVX_LocalNetworkServer& browser);
    void StopListening();

    CVX_Dialog& host_;
    CVX_VornCutter& cutter_;
    std::vector<ConnectionKind> kinds_; // as the lists show them
    DevicePortList ports_;
    CVX_LocalNetworkServer* browser_ = nullptr; // that tells of the peers it finds

    CVX_Control port_label_;
    CVX_ControlDropList kind_list_, port_list_;
    CVX_ControlEditBox address_;
    CVX_ControlButton refresh_;
    Tooltips tooltips_;
};
