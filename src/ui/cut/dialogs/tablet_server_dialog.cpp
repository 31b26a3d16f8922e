#include "ui/cut/dialogs/tablet_server_dialog.h"

#include "devices/network/mobile_service.h"
#include "foundation/settings/preferences.h"
#include "platform/system/text.h"
#include "resources/dialogs/cut.h"
#include "resources/strings/cut_window.h"
#include "resources/strings/cutting.h"
#include "ui/toolkit/closing_rows.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/dialog.h"
#include "ui/toolkit/message_box.h"

namespace {

class CVX_VornWifiManagerDialog : public CVX_Dialog {
    using enum dialog::tablet_server::Item;

    void BindControls() override
    {
        start_.Attach(Start, *this);
        auto_start_.Attach(AutoStart, *this);
        require_password_.Attach(RequirePassword, *this);
        password_.Attach(Password, *this);
    }

    void DataToControls() override
    {
        const CVX_VornPreferences& preferences = GetPreferences();
        auto_start_.SetChecked(preferences.autostart_server);
        require_password_.SetChecked(preferences.server_pass);
        password_.SetText(preferences.server_password);
        ShowState();
        const std::wstring shut_out = FromUtf8(ListShutOutSenders());
        Item(ShutOut).SetText(Format(Item(ShutOut).GetText(), shut_out));
        Item(ShutOut).Show(!shut_out.empty());
        ClosingRows rows;
        rows.Take(*this);
        SetHeight(GetScreenRect().Height() - rows.Close());
    }

    bool ControlsToData() override
    {
        constexpr size_t longest_password = 511;
        CVX_VornPreferences& preferences = GetPreferences();
        const std::wstring password = password_.GetText().substr(0, longest_password);
        if (require_password_.IsChecked() && password.empty()) { // anyone could prove that one
            ShowErrorMessageById(*this, text::Error, text::PleaseEnterAPassword);
            password_.Focus();
            return false;
        }
        preferences.autostart_server = auto_start_.IsChecked();
        preferences.server_pass = require_password_.IsChecked();
        if (preferences.server_pass)
            preferences.server_password = password;
        return true;
    }

    bool OnCommand(ItemId id, Notice) override
    {
        if (id == Stop)
            StopMobileService();
        if (id == Start && ControlsToData()) {
            if (StartMobileService()) {
                EndModal(IDOK);
                return true;
            }
            ShowErrorMessageById(*this, text::Error, text::TheServerCouldNotBeStarted);
        }
        if (id == Start || id == Stop || id == RequirePassword)
            ShowState();
        return id != IDCANCEL || OnClose(); // Escape
    }

    bool OnClose() override
    {
        if (ControlsToData())
            EndModal(IDCANCEL);
        return true;
    }

    void ShowState()
    {
        password_.Enable(require_password_.IsChecked());
        start_.SetTextById(IsMobileServiceStarted() ? text::RestartServer : text::StartServer);
    }

    CVX_ControlButton start_;
    CVX_ControlCheckBox auto_start_, require_password_;
    CVX_Control password_;
};

} // namespace

void ShowTabletServer(CVX_Window owner)
{
    CVX_VornWifiManagerDialog().DoModal(dialog::tablet_server::Template, owner);
}
