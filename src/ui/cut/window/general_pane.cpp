/*
 * Fills the machine tab from the current cutter, its settings and the project's cut ticks, and
 * writes the user's edits back to them. BindControls has to run before DataToControls, which shows
 * the model first and then the rows that the settings' capabilities allow. Switches, lists and
 * number boxes are stored as they change, and ControlsToData stores the tab as a whole and can
 * refuse. The material and connection groups look after their own controls and get the messages
 * that the pane does not finish itself.
 */
#include "ui/cut/window/general_pane.h"

#include "cutting/catalogue/cutter_brand.h"
#include "cutting/jobs/cut_job_list.h"
#include "document/project/project.h"
#include "resources/dialogs/cut_panes.h"
#include "resources/strings/cutting.h"
#include "ui/cut/controls/choice_lists.h"
#include "ui/cut/device_task.h"
#include "ui/cut/machine_families.h"
#include "ui/workspace/lengths.h"

#include <algorithm>

namespace {

using Pane = CVX_VornCutSettings2Pane_General4;

using enum dialog::general_pane::Item;
// The upper limit for both the arrows and StorePages, so a typed number cannot go past what the
// arrows reach. Zero is allowed in both.
constexpr int most_pages = 100;

} // namespace

// host_ and cut_ are references, so the host and its cut must outlive the pane. They are declared
// ahead of material_ and connection_, whose initializers read cut_.
Pane::CVX_VornCutSettings2Pane_General4(CutPaneHost& host)
    : host_(host), cut_(host.GetCut()), material_(*this, cut_.project, cut_.GetCutter()),
      connection_(*this, cut_.GetCutter())
{
    material_.on_tool_shown = [this] { OnToolDataShown(); };
}

void Pane::BindControls()
{
    const std::pair<CVX_Control&, ItemId> controls[] = {
        {cutter_frame_, CutterFrame},
        {models_, ModelList},
        {settings_, end_code::CutterSettings},
        {test_connection_, TestConnection},
        {test_cut_, end_code::TestCut},
        {cut_mode_label_, CutModeLabel},
        {cut_modes_, CutModeList},
        {end_action_label_, EndActionLabel},
        {end_actions_, EndActionList},
        {advance_, Advance},
        {selection_only_, SelectionOnly},
        {mirror_horizontally_, MirrorH},
        {mirror_vertically_, MirrorV},
        {software_speed_, SoftwareSpeed},
        {pages_label_, PagesLabel},
        {pages_, Pages},
    };
    for (const auto& [control, id] : controls)
        control.Attach(id, *this);
    cutter_frame_.SetText(cut_.GetCutter().GetBrandName());
    FillList(end_actions_, LoadTexts({text::RewindToOrigin, text::AdvanceAmount, text::DoNothing}));
    advance_.SetInputFilter(InputFilter::Decimal);
    advance_.SetUnit(MeasureUnitOf(cut_.project.mat_units));
    advance_.ReportTo(*this);
    // The box is set up only if attaching gave it a window, as derived classes bring templates of
    // their own.
    if (pages_.HasWindow()) {
        pages_.SetInputFilter(InputFilter::Integer);
        pages_.AddLittleArrows(0, most_pages, 1);
        pages_.ReportTo(*this);
    }
    tooltips_.CreateTooltipWindow(*this);
    for (const CVX_Control* control : std::initializer_list<const CVX_Control*>{&cut_mode_label_, &cut_modes_})
        tooltips_.AddTooltipById(*control, text::WYSIWYGWhatYouSeeIsWhat);
    connection_.BindControls();
    material_.BindControls();
    rows_.Take(*this);
}

// ---- Showing ----

void Pane::DataToControls()
{
    // ShowSwitches must come before StoreSwitches, which reads the boxes back and sets the sliders
    // to match the software speed. The rows are closed up last, when it is settled which controls
    // are visible.
    ShowModel();
    connection_.DataToControls();
    material_.UpdateControls();
    ShowSwitches();
    StoreSwitches();
    material_.LoadToolData();
    rows_.Close();
}

void Pane::ShowModel()
{
    const CVX_VornCutter& cutter = cut_.GetCutter();
    TextList names;
    cutter.FillModelList(names);
    FillList(models_, names);
    // An index past the end of the list falls back to the first row: with three names, 2 stays 2
    // and 5 becomes 0.
    models_.SetCurSel(cutter.GetModelListIndex() < std::ssize(names) ? cutter.GetModelListIndex() : 0);
    models_.Enable(Has(Capability::ModelList));
    settings_.Show(Has(Capability::ModelList) && Has(Capability::SettingsButton));
    test_connection_.Show(!cutter.GetCapabilities2().Has(Capability2::NoCutButton));
    // The capability alone is not enough. HasTestCut is virtual, so a family can answer for
    // itself.
    test_cut_.Show(Has(Capability::TestCut) && HasTestCut());
}

bool Pane::HasTestCut() const
{
    return GetMachineFamily(cut_.GetCutter().brand.id).test_cut != CutDialog::None;
}

void Pane::ShowSwitches()
{
    const CVX_VornCutterSettings& settings = cut_.GetSettings();
    const CutTicks& ticks = cut_.project.cut_ticks;
    const bool has_selection = !cut_.project.GetCurrentPage()->selection.IsEmpty();
    TextList modes = LoadTexts({text::WYSIWYG, text::OriginPoint, text::CenterPoint});
    // The centre point has to stay the last text, since it is dropped from the end. Rows are cast
    // to and from CutMode, so their order must also follow that enum.
    if (!Has(Capability::CenterMode))
        modes.pop_back();
    FillList(cut_modes_, modes);
    cut_modes_.SetCurSel(static_cast<int>(settings.cut_mode));
    cut_mode_label_.Show(Has(Capability::CutModeList));
    cut_modes_.Show(Has(Capability::CutModeList));

    end_actions_.SetCurSel(static_cast<int>(settings.end_action));
    // The distance is multiplied by the unit factor here and divided by it in StoreEndAction. With
    // a factor of 25.4, a stored 0.5 is shown as 12.7.
    advance_.SetValue(settings.advance_distance * UnitFactor(cut_.project.mat_units), 0, 2);
    ShowEndAction();

    const auto show = [&](CVX_ControlCheckBox& box, Capability capability, bool checked) {
        box.Show(Has(capability));
        box.SetChecked(checked);
    };
    // Without a selection the box is shown unchecked and disabled. StoreSwitches skips disabled
    // boxes, so the project's own tick survives until something is selected again.
    show(selection_only_, Capability::SelectionOnly, ticks.selection_only && has_selection);
    selection_only_.Enable(has_selection);
    show(mirror_horizontally_, Capability::Mirror, ticks.mirror_horizontally);
    show(mirror_vertically_, Capability::Mirror, ticks.mirror_vertically);
    show(software_speed_, Capability::SoftwareSpeed, settings.software_speed);

    pages_label_.Show(settings.capabilities2.Has(Capability2::Pages));
    pages_.Show(settings.capabilities2.Has(Capability2::Pages));
    pages_.SetInt(settings.copies);
}

// Goes by the row chosen in the list, not by the settings, so the list must have its selection
// before this is called.
void Pane::ShowEndAction()
{
    const bool offered = Has(Capability::EndActionList);
    end_action_label_.Show(offered);
    end_actions_.Show(offered);
    advance_.Show(offered && end_actions_.GetCurSel() == static_cast<int>(EndAction::Advance));
}

// Most edits leave the preview as it is, and a large design takes long to draw.
void Pane::OnToolDataShown()
{
    rows_.Close();
    const CVX_VornCutterSettingsToolData* tool = GetShownTool();
    const ShownTool shown = {tool, tool->force_cut_draw, tool->prompt, cut_.GetSettings().prompt_pen_color};
    // The exchange stores the new state and hands back the old one for the comparison. A speed
    // change on the same tool leaves all four values equal and draws nothing; another tool or
    // another pen prompt does.
    if (std::exchange(previewed_, shown) != shown)
        host_.RefreshPreview();
}

// ---- Storing ----

void Pane::StoreSwitches()
{
    CutTicks& ticks = cut_.project.cut_ticks;
    // A hidden or disabled box says nothing about the user's choice, so the stored value is kept.
    const auto store = [](const CVX_ControlCheckBox& box, bool& choice) {
        if (box.HasVisibleStyle() && box.IsEnabled())
            choice = box.IsChecked();
    };
    store(selection_only_, ticks.selection_only);
    store(mirror_horizontally_, ticks.mirror_horizontally);
    store(mirror_vertically_, ticks.mirror_vertically);
    store(software_speed_, cut_.GetSettings().software_speed);
    material_.EnableSliders(cut_.GetSettings().software_speed);
}

// Text that is not a number leaves the stored count alone, and the box is then rewritten from it.
// Typing 250 stores and shows 100.
void Pane::StorePages()
{
    if (const std::optional<int> pages = pages_.GetInt(); pages && pages_.HasVisibleStyle())
        cut_.GetSettings().copies = std::clamp(*pages, 0, most_pages);
    pages_.SetInt(cut_.GetSettings().copies);
}

void Pane::StoreEndAction()
{
    CVX_VornCutterSettings& settings = cut_.GetSettings();
    // A list without a selection gives a negative row, which must not be cast to EndAction.
    if (Has(Capability::EndActionList) && end_actions_.GetCurSel() >= 0)
        settings.end_action = static_cast<EndAction>(end_actions_.GetCurSel());
    if (const std::optional<double> advance = advance_.GetValue(); advance && *advance >= 0)
        settings.advance_distance = *advance / UnitFactor(cut_.project.mat_units);
}

// The material goes first because it can refuse. In that case nothing below it is stored.
bool Pane::ControlsToData()
{
    if (!material_.SaveControls())
        return false;
    connection_.SavePortSelection();
    StoreSwitches();
    StorePages();
    StoreEndAction();
    return true;
}

// The call is virtual, so a family's own controls are stored too. Its result is ignored: the
// window closes with the code even if a value was refused.
void Pane::LeaveWith(int code)
{
    ControlsToData();
    host_.EndWithCode(code);
}

// ---- What the user does ----

// Each model has settings of its own, all of which are shown.
void Pane::OnModelChanged()
{
    // The model has to change before the controls are filled, because Has reads the capabilities
    // of the current settings.
    SelectModel(models_.GetCurSel());
    DataToControls();
    host_.OnModelChanged();
    host_.RefreshPreview();
}

bool Pane::OnListChanged(ItemId id)
{
    if (id == ModelList && models_.GetCurSel() >= 0) {
        OnModelChanged();
    } else if (id == CutModeList && cut_modes_.GetCurSel() >= 0) {
        cut_.device.SetSettingsCutMode(static_cast<CutMode>(cut_modes_.GetCurSel()));
        host_.RefreshPreview();
    } else if (id == EndActionList) {
        StoreEndAction(); // stays after Cancel, as the other choices do
        ShowEndAction();
    } else {
        return false;
    }
    return true;
}

bool Pane::OnCommand(ItemId id, Notice notice)
{
    switch (id) {
    case SelectionOnly:
    case MirrorH:
    case MirrorV:
        StoreSwitches();
        host_.RefreshPreview();
        return true;
    case SoftwareSpeed: StoreSwitches(); return true;
    case TestConnection:
        // Stores the port first, so that the test uses the one now chosen in the list.
        connection_.SavePortSelection();
        RunTestConnection(cut_, *this);
        return true;
    case end_code::CutterSettings: LeaveWith(id); return true;
    case end_code::TestCut: OnTestCutButton(); return true;
    }
    // The groups are asked in turn until one takes the command. The pane's own lists come last and
    // react only to a completed choice.
    return material_.OnCommand(id, notice) || connection_.OnCommand(id, notice) ||
           (notice == Notice::Chosen && OnListChanged(id));
}

bool Pane::OnValueChanged(int, CVX_Control& control)
{
    // Storing the pages or the advance does not end the handling. The groups are still asked, and
    // their answer is returned.
    if (&control == &pages_)
        StorePages();
    if (const std::optional<double> advance = advance_.GetValue(); advance && &control == &advance_) {
        StoreEndAction();
        advance_.SetValue(*advance, 0, 3);
    }
    return material_.OnMeasureChanged(control) || connection_.OnValueChanged(control);
}
