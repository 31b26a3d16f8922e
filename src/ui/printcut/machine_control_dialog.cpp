#include "ui/printcut/machine_control_dialog.h"

#include "resources/strings/cutting.h"
#include "ui/cut/cut_errors.h"

#include <algorithm>

namespace {

using enum dialog::print_and_cut::Item; // the other templates have the same numbers

constexpr int keep_alive_period = 2000;

// Hot keys are counted from 1: the four arrows alone, then with each of the other modifiers.
constexpr UINT arrow_keys[] = {VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN};
constexpr struct {
    UINT hot_key, mouse;
} key_modifiers[] = {
    {0, 0}, {MOD_SHIFT, MK_SHIFT}, {MOD_CONTROL, MK_CONTROL}, {MOD_CONTROL | MOD_SHIFT, MK_CONTROL | MK_SHIFT}};
constexpr int arrow_count = std::size(arrow_keys), hot_key_count = arrow_count * std::size(key_modifiers);

} // namespace

MachineControlDialog::MachineControlDialog(const CutContext& cut, std::wstring_view hint_folder,
                                           std::unique_ptr<CVX_VornControlBladeMover> pad)
    : cut_(cut), device_(cut.device),
      pad_(pad ? std::move(pad) : std::make_unique<CVX_VornControlBladeMoverHpgl>(cut.device)),
      hint_folder_(hint_folder)
{
    pad_->on_center = [this] { OnHeadPosition(); };
    pad_->on_moved = [this] {
        ShowHeadPosition();
        if (session_open_ && !device_.IsPortOpen()) { // the machine has gone
            session_open_ = false;
            Later([this] { ReportCutError(device_, *this); });
        }
    };
}

// ---- The window ----

void MachineControlDialog::OnInitDialog()
{
    if (pad_->Attach(JogPad, *this))
        WatchJogKeys();
    hints_.Attach(Hints, *this);
    position_.Attach(HeadPosition, *this);
    position_.SetTextById(text::NA);
    InitDialogContent();
    Later([this] {
        if (pad_->IsEnabled())
            pad_->Focus();
        OnOpened();
    });
}

bool MachineControlDialog::OnCommand(ItemId id, Notice)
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
    for (const ItemId item : {JogPad, PositionLabel, HeadPosition})
        Item(item).Show(false);
}

// ---- Arrow keys, whichever control has the focus ----

void MachineControlDialog::WatchJogKeys()
{
    const int count = pad_->MovesInSteps() ? hot_key_count : arrow_count;
    for (int index = 0; index < count; ++index)
        AddHotKey(index + 1, key_modifiers[index / arrow_count].hot_key, arrow_keys[index % arrow_count]);
    if (!key_watch_)
        key_watch_.emplace([this](UINT key) {
            if (std::ranges::count(arrow_keys, key))
                OnJogKeyUp();
        });
}

bool MachineControlDialog::OnHotKey(int id)
{
    if (id < 1 || id > hot_key_count || GetActive() != *this)
        return true;
    const UINT modifiers = key_modifiers[(id - 1) / arrow_count].mouse;
    const bool repeats = pad_->MovesInSteps() && !(modifiers & MK_CONTROL);
    if (!std::exchange(jog_key_down_, true) || repeats)
        pad_->OnJogKey(arrow_keys[(id - 1) % arrow_count], modifiers);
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
    if (!key_watch_)
        return false;
    if (active) {
        WatchJogKeys();
        return false;
    }
    OnJogKeyUp();
    for (int id = 1; id <= hot_key_count; ++id)
        RemoveHotKey(id);
    return false;
}

// ---- The machine ----

bool MachineControlDialog::OpenDevice()
{
    const bool was_open = device_.IsPortOpen();
    if (device_.OpenForControl(&cut_.project)) {
        session_open_ = session_open_ && was_open;
        return true;
    }
    ReportCutError(device_, *this);
    return false;
}

void MachineControlDialog::StartSession()
{
    if (std::exchange(session_open_, true))
        return;
    device_.BeginSession();
    if (keeps_alive_)
        keep_alive_timer_.Repeat(keep_alive_period);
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
    if (device_.IsPortOpen())
        position_.SetTextFormat(L"(%.2f, %.2f)", inches.x, inches.y);
    else
        position_.SetTextById(text::NA);
}
