/*
 * Shows a warning dialog for as long as the shortcut_warn preference is on, and lets its check box
 * turn that preference off.
 */
#include "ui/workspace/shortcut_warning.h"

#include "foundation/settings/preferences.h"
#include "resources/dialogs/main_window.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/dialog.h"

namespace {

class CVX_VornShortcutWarningDialog : public CVX_Dialog {
protected:
    using enum dialog::shortcut_warning::Item;

    void BindControls() override { not_again_.Attach(NotAgain, *this); }
    bool ControlsToData() override
    {
        // The box asks the opposite of what is stored: checked means false, and
        // ShowShortcutWarning then opens no dialog.
        GetPreferences().shortcut_warn = !not_again_.IsChecked();
        return true;
    }

private:
    CVX_ControlCheckBox not_again_;
};

} // namespace

void ShowShortcutWarning(CVX_Window parent)
{
    if (GetPreferences().shortcut_warn)
        CVX_VornShortcutWarningDialog().DoModal(dialog::shortcut_warning::Template, parent);
}
