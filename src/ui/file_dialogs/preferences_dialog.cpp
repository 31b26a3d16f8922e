/*
 * Shows the preferences on six pages and stores them on OK. Edited ties each control to a field of
 * a private copy and at the same time notes how to write that field back; Apply runs these notes
 * and then has the workspace take up the result. Cancel needs no undoing for these fields, as the
 * real preferences stay untouched until then. Signing in and out doesn't wait for OK.
 */
#include "foundation/settings/preferences.h"
#include "resources/dialogs/files_and_preferences.h"
#include "resources/strings/dialogs.h"
#include "ui/file_dialogs/checked_dialog.h"
#include "ui/file_dialogs/file_dialogs.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/online_accounts.h"

namespace {

// The controls work on a copy of the preferences. OK stores those that have a control, and no others.
class CVX_VornOptionsDialog : public CheckedDialog {
public:
    explicit CVX_VornOptionsDialog(CVX_VornWorkspaceUI& workspace)
        : CheckedDialog(workspace, dialog::preferences::Template)
    {
    }

private:
    using Values = PreferenceValues;

    using enum dialog::preferences::Item;
    using enum dialog::preferences_general::Item;
    using enum dialog::preferences_editing::Item;
    using enum dialog::preferences_files::Item;
    using enum dialog::preferences_cutting::Item;
    using enum dialog::preferences_online::Item;
    using enum dialog::preferences_grid::Item;

    // Going through here is what gets a field saved. A control bound to values_ directly would
    // change the copy, and OK would drop the change. Writing back field by field also keeps
    // preferences that changed elsewhere while the dialog was open.
    template<class Value>
    Value& Edited(Value Values::*member)
    {
        stores_.push_back([this, member] { GetPreferences().*member = values_.*member; });
        return values_.*member;
    }

    void Switches(std::initializer_list<std::pair<ItemId, bool Values::*>> switches)
    {
        for (const auto& [id, member] : switches)
            Check(id, Edited(member));
    }

    void BindControls() override
    {
        AddPage(Tabs, dialog::preferences_general::Template, text::General);
        // The dialog starts from the units in use in the workspace, not from the stored ones. This
        // has to come before Choice, which shows the value.
        values_.last_mat_units = workspace_.GetUnits();
        Choice(Units, Edited(&Values::last_mat_units), {text::Inches, text::Millimeters, text::Centimeters},
               [this] { SetUnits(values_.last_mat_units); });
        Switches({{RememberMat, &Values::remember_last_mat_size},
                  {FitMat, &Values::auto_scale_mat_to_fit_window},
                  {FollowSelection, &Values::auto_prop_tabs},
                  {CheckUpdates, &Values::check_software_updates},
                  {WarnOfShortcuts, &Values::shortcut_warn}});
        // The order of these calls is the order of the tabs, and each page is added before its own
        // controls are bound.
        BindEditing();
        BindFiles();
        BindCutting();
        BindOnline();

        AddPage(Tabs, dialog::preferences_grid::Template, text::Grid);
        Inches(GridLines, Edited(&Values::user_grid_hdistance), 0.01, 20);
        Whole(Subdivision, Edited(&Values::user_grid_hsubdivisions), 1, 20);
        // No setting has changed yet, so this is called by hand to give the dependent controls
        // their first state.
        OnSettingChanged({});
        Item(Units).Focus();
    }

    void BindEditing()
    {
        AddPage(Tabs, dialog::preferences_editing::Template, text::Editing);
        Inches(ArrowKeyStep, Edited(&Values::arrow_key_increment), 0.001, 10);
        Inches(NudgeStep, Edited(&Values::nudge_increment), 0.001, 10);
        Decimal(AngleStep, Edited(&Values::angle_constrain), {1, 90, 1}, 0);
        Inches(ShadowSize, Edited(&Values::default_shadow_size), 0.001, 10);
        Switches({{KeepProportions, &Values::keep_proportions_by_default},
                  {HandlesKeepProportions, &Values::keep_proportions_free_transform},
                  {ScaleStrokes, &Values::scale_stroke},
                  {KeepOnMat, &Values::keep_drag_objects_on_mat},
                  {DrawRegular, &Values::draw_shape_constain},
                  {DrawInSteps, &Values::draw_bez_constrain},
                  {BridgesCutAway, &Values::stencil_neg}});
    }

    void BindFiles()
    {
        // Needed only to fill the list. The entries go in here, before Choice binds the field, and
        // Choice is therefore given no texts.
        CVX_ControlDropList resolutions;
        resolutions.Attach(SvgResolution, AddPage(Tabs, dialog::preferences_files::Template, text::Files));
        for (const int dpi : {72, 90, 96, 100, 300})
            resolutions.AddString(Format(L"%d dpi", dpi));
        Choice(SvgResolution, Edited(&Values::svg_dpi), {});
        Switches({{EmbedImages, &Values::embed_image_vtel}, {PreviewOutlines, &Values::show_svg_preview_outlines}});
        // This box means the opposite of the stored preference, so it has a variable of its own
        // instead of Edited, and Apply writes it back inverted.
        Check(ShowPreviews, show_previews_);
    }

    void BindCutting()
    {
        AddPage(Tabs, dialog::preferences_cutting::Template, text::CuttingPage);
        Whole(SimplifyThreshold, Edited(&Values::auto_simplify_thresh), 1, 100);
        Switches({{Simplify, &Values::auto_simplify},
                  {CutByPreset, &Values::cutmpreset},
                  {JobForEachPreset, &Values::cutmpreset_j}});
    }

    void BindOnline()
    {
        AddPage(Tabs, dialog::preferences_online::Template, text::Online);
        Check(RequirePassword, Edited(&Values::server_pass));
        Text(Password, Edited(&Values::server_password));
        Item(Password).SetTextLimit(511);
        // The numbers 1 and 0 are those ShowAccounts asks with, so a button and the name beside it
        // must keep the same one. The names and captions are read again after each click, because
        // the click may have changed who is signed in.
        for (const auto& [button, kind] : {std::pair{AccountButton, 1}, {OlderAccountButton, 0}}) {
            Button(button, [this, kind = kind] { // at once, whatever becomes of the dialog
                ToggleLogin(workspace_, kind, *this);
                ShowAccounts();
            });
        }
        ShowAccounts();
    }

    // The row of the older account is visible only while somebody is signed in there. Signing out
    // makes it vanish, so this dialog offers no new sign-in for it.
    void ShowAccounts()
    {
        const std::optional<std::wstring> older = GetSignedInUser(workspace_, 0);
        Item(AccountName).SetText(GetSignedInUser(workspace_, 1).value_or(ProgramText(text::NotLoggedIn)));
        Item(AccountButton).SetText(GetLoginCaption(workspace_, 1));
        Item(OlderAccountName).SetText(older.value_or(L""));
        Item(OlderAccountButton).SetText(GetLoginCaption(workspace_, 0));
        ShowItems({OlderAccountLabel, OlderAccountName, OlderAccountButton}, older.has_value());
    }

    // Disables what has no effect while its switch is off. The value behind a disabled control is
    // kept and still stored on OK.
    void OnSettingChanged(ItemId) override
    {
        EnableItems({PreviewOutlines}, show_previews_);
        EnableItems({SimplifyThreshold}, values_.auto_simplify);
        EnableItems({JobForEachPreset}, values_.cutmpreset);
    }

    bool Apply() override
    {
        // Tested before anything is written, so a refused OK leaves every preference as it was.
        if (values_.server_pass && values_.server_password.empty()) {
            ShowErrorMessageById(*this, text::InvalidInput, text::PleaseEnterAPasswordSentence);
            FocusItem(Password);
            return false;
        }
        for (const Handler& store : stores_)
            store();
        // Written before ApplyPreferences, like the stores above, so that the workspace finds the
        // complete new set.
        GetPreferences().disable_open_preview = !show_previews_;
        workspace_.ApplyPreferences();
        workspace_.RedrawMat(RedrawFlag::Mat);
        return true;
    }

    // The copy is taken when the dialog is made. It must stay declared before show_previews_,
    // which is initialized from it.
    Values values_ = GetPreferences();
    bool show_previews_ = !values_.disable_open_preview;
    std::vector<Handler> stores_;
};

} // namespace

void OnPreferences(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornOptionsDialog(workspace).Run();
}
