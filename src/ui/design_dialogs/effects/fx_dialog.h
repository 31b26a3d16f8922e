// The base of the dialogs of effects on outlines. The page stays as it is until OK.
#pragma once

#include "operations/effects/fx.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/design_dialogs/effect_dialogs.h"

class CVX_VornFxDialog : public DesignDialog {
public:
    using DesignDialog::DesignDialog;
    int Run() { return HasOutlines(workspace_) ? DesignDialog::Run() : IDCANCEL; }

protected:
    virtual CVX_VornFx& GetEffect() = 0;

    void OnInitDialog() override; // prepares the effect, and binds the preview's two controls
    void OnSettingChanged(ItemId id) override;
    void Preview() override;
    bool Apply() override;
};

template<class Effect, DialogId template_id>
class FxDialogOf : public CVX_VornFxDialog {
public:
    explicit FxDialogOf(CVX_VornWorkspaceUI& workspace) : CVX_VornFxDialog(workspace, template_id) {}

protected:
    CVX_VornFx& GetEffect() override { return effect_; }

    Effect effect_;
    decltype(Effect::settings)& settings_ = effect_.settings;
};

// Just behind the hindmost selected object, as part of the edit. False when it can't lie there.
bool InsertBehindSelection(EditScope& edit, ObjectPtr object);
