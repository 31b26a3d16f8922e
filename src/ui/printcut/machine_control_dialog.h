// The base of the dialogs in which the user drives the machine by hand.
#pragma once

#include "ui/cut/cut_context.h"
#include "ui/design_dialogs/hint_pane.h"
#include "ui/printcut/jog_pad.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/toolkit/dialog.h"
#include "ui/toolkit/key_watch.h"
#include "ui/toolkit/timer.h"

#include <memory>
#include <string_view>

// Has the jog pad with its keys, the head's position, the hints, and the session with the machine. A template may lack
// any of the controls. Only one such dialog is open at a time.
class MachineControlDialog : public CVX_Dialog {
protected:
    using PadMode = CVX_VornControlBladeMover::Mode;

    // `hint_folder` lies below "Hints", and is kept as a view. Without a pad, it gets the one of HPGL machines.
    MachineControlDialog(const CutContext& cut, std::wstring_view hint_folder,
                         std::unique_ptr<CVX_VornControlBladeMover> pad = nullptr);

    // ---- What each dialog decides ----

    virtual void InitDialogContent() = 0;         // before it can be seen
    virtual void OnOpened() {}                    // once it can be seen: the time for what may bring up other windows
    virtual void OnOk() = 0;                      // also Enter
    virtual void OnHeadPosition() { OnOk(); }     // the center of the pad
    virtual void OnCancel() { Finish(IDCANCEL); } // also Escape and the close box
    // The head goes home, the port is closed, and the dialog ends. EndModal alone leaves the session to the cut.
    virtual void Finish(int code);

    bool OnCommand(ItemId id, Notice notice) override;

    // ---- The machine ----

    bool OpenDevice();                      // false after a message
    void StartSession();                    // once, until it has ended
    void EndSession(Flags<SessionEnd> how); // when one is open
    void MoveHeadTo(Steps point);
    void ShowHeadPosition();

    // ---- The window ----

    void LoadHintPage(std::wstring_view page) { hints_.ShowPage(hint_folder_, page); }
    void SetPad(PadMode mode, bool takes_input);
    void HidePad(); // with the position

    const CutContext cut_;
    CVX_VornDevice& device_;
    const std::unique_ptr<CVX_VornControlBladeMover> pad_;
    std::wstring_view hint_folder_;
    bool keeps_alive_ = false;  // the machine hears from the dialog every two seconds of a session
    bool session_open_ = false; // the machine is to hear of its end; some dialogs decide that themselves

private:
    void OnInitDialog() final;
    bool OnClose() final { return OnCommand(IDCANCEL, Notice::Clicked); }
    bool OnHotKey(int id) final;
    bool OnActivate(bool active) final;

    void WatchJogKeys();
    void OnJogKeyUp();

    HintPane hints_;
    CVX_ControlStaticText position_;
    std::optional<KeyReleaseWatch> key_watch_; // with a pad
    bool jog_key_down_ = false;
    Timer keep_alive_timer_{*this, [this] {
                                if (session_open_)
                                    device_.SendTerminator();
                            }};
};
