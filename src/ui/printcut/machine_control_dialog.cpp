#include "ui/printcut/machine_control_dialog.h"

#include "ui/cut/cut_errors.h"

#include <algorithm>

namespace {

enum Item { Hints = 1457, HeadPosition = 1460, JogPad = 1461, PositionLabel = 62700 };

constexpr UINT opened_message = WM_APP + 1;
constexpr uintptr_t keep_alive_timer = 19115;
constexpr UINT keep_alive_period = 2000;

// Hot keys are counted from 1: the four arrows alone, then with each of the other modifiers.
constexpr UINT arrow_keys[] = {VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN};
constexpr struct {
    UINT hot_key, mouse;
} key_modifiers[] = {
    {0, 0}, {MOD_SHIFT, MK_SHIFT}, {MOD_CONTROL, MK_CONTROL}, {MOD_CONTROL | MOD_SHIFT, MK_CONTROL | MK_SHIFT}};
constexpr int hot_key_count = 16;

} // namespace

MachineControlDialog::MachineControlDialog(const CutContext& cut, std::wstring_view hint_folder,
                                           std::unique_ptr<CVX_VornControlBladeMover> pad)
    : cut_(cut), device_(cut.device),
      pad_(pad ? std::move(pad) : std::make_unique<CVX_VornControlBladeMoverHpgl>(cut.device)),
      hint_folder_(hint_folder)
{
    pad_->on_center = [this] { OnHeadPosition(); };
    pad_->on_moved = [this] { ShowHeadPosition(); };
}

MachineControlDialog::~MachineControlDialog()
{
    if (!key_hook_)
        return;
    UnhookWindowsHookEx(key_hook_);
    current_ = nullptr;
}

// ---- The window ----

void MachineControlDialog::OnInitDialog()
{
    if (pad_->Attach(JogPad, *this))
        WatchJogKeys();
    hints_.Attach(Hints, *this);
    position_.Attach(HeadPosition, *this);
    position_.SetTextById(227);
    InitDialogContent();
    PostMessageW(GetWindow(), opened_message);
}

bool MachineControlDialog::PreTranslateMessage(const MSG& message)
{
    if (message.message == opened_message) {
        if (pad_->IsEnabled())
            pad_->Focus();
        OnOpened();
    } else if (message.message == WM_TIMER && message.wParam == keep_alive_timer) {
        if (session_open_)
            device_.SendTerminator();
    } else {
        return false;
    }
    return true;
}

bool MachineControlDialog::OnCommand(int id, int)
{
    if (id != IDOK && id != IDCANCEL)
        return false;
    OnJogKeyUp();
    if (id == IDOK)
        OnOk();
    else
        OnCancel();
    return true;
}

void MachineControlDialog::SetPad(PadMode mode, bool takes_input)
{
    pad_->SetMode(mode);
    pad_->SetInputEnabled(takes_input);
}

void MachineControlDialog::HidePad()
{
    CVX_Rect area = hints_.GetRectInParent();
    area.left = pad_->GetLeft();
    hints_.SetRect(area);
    SetPad(PadMode::Plain, false);
    for (const int item : {JogPad, PositionLabel, HeadPosition})
        ShowWindow(GetDlgItem(GetWindow(), item), SW_HIDE);
}

// ---- Arrow keys, whichever control has the focus ----

void MachineControlDialog::WatchJogKeys()
{
    const int count = pad_->MovesInSteps() ? hot_key_count : std::ssize(arrow_keys);
    for (int index = 0; index < count; ++index)
        RegisterHotKey(GetWindow(), index + 1, key_modifiers[index / 4].hot_key, arrow_keys[index % 4]);
    current_ = this;
    if (!key_hook_)
        key_hook_ = SetWindowsHookExW(WH_GETMESSAGE, JogKeyHookProc);
}

bool MachineControlDialog::OnHotKey(int id)
{
    if (id < 1 || id > hot_key_count || GetActiveWindow() != GetWindow())
        return true;
    const UINT modifiers = key_modifiers[(id - 1) / 4].mouse;
    const bool repeats = pad_->MovesInSteps() && !(modifiers & MK_CONTROL);
    if (!std::exchange(jog_key_down_, true) || repeats)
        pad_->OnJogKey(arrow_keys[(id - 1) % 4], modifiers);
    return true;
}

void MachineControlDialog::OnJogKeyUp()
{
    jog_key_down_ = false;
    pad_->StopJog();
}

// Hot keys also count in the windows that open over this one, where the arrows are needed; and a key that is released
// over another program is never heard of.
bool MachineControlDialog::OnActivate(bool active)
{
    if (!key_hook_)
        return false;
    if (active) {
        WatchJogKeys();
        return false;
    }
    OnJogKeyUp();
    for (int id = 1; id <= hot_key_count; ++id)
        UnregisterHotKey(GetWindow(), id);
    return false;
}

LRESULT MachineControlDialog::JogKeyHookProc(int code, WPARAM first, LPARAM second)
{
    MSG& message = *reinterpret_cast<MSG*>(second);
    if (code == HC_ACTION && first == PM_REMOVE) {
        if (message.message == WM_KEYUP && std::ranges::count(arrow_keys, message.wParam))
            current_->OnJogKeyUp();
        else if (message.message == WM_KEYDOWN && message.wParam == VK_EXECUTE)
            message.wParam = VK_RETURN;
    }
    return CallNextHookEx(current_->key_hook_, code, first, second);
}

// ---- The machine ----

bool MachineControlDialog::OpenDevice()
{
    const bool was_open = device_.IsPortOpen();
    if (device_.OpenForControl(&cut_.project)) {
        session_open_ = session_open_ && was_open;
        return true;
    }
    ReportCutError(device_, GetWindow());
    return false;
}

void MachineControlDialog::StartSession()
{
    if (std::exchange(session_open_, true))
        return;
    device_.BeginSession();
    if (keeps_alive_)
        SetTimer(GetWindow(), keep_alive_timer, keep_alive_period);
}

void MachineControlDialog::EndSession(Flags<SessionEnd> how)
{
    if (std::exchange(session_open_, false))
        device_.EndSession(how);
}

void MachineControlDialog::Finish(int code)
{
    pad_->StopJog();
    EndSession(SessionEnd::ReturnToOrigin);
    device_.Close();
    EndModal(code);
}

void MachineControlDialog::MoveHeadTo(Steps point)
{
    device_.MoveHeadTo(point);
    ShowHeadPosition();
}

void MachineControlDialog::ShowHeadPosition()
{
    const Point inches = ToPoint(device_.head) / device_.GetResolution();
    position_.SetTextFormat(L"(%.2f, %.2f)", inches.x, inches.y);
}
