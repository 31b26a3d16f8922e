// "Document": the mat of the project and what is shown on it. It runs the menus' commands where there are any.
#include "document/objects/drawing.h"
#include "foundation/language.h"
#include "foundation/settings/preferences.h"
#include "platform/system/text.h"
#include "resources/dialogs/panels.h"
#include "resources/strings/bars.h"
#include "resources/strings/panels.h"
#include "ui/command_ids.h"
#include "ui/panels/section.h"
#include "ui/toolkit/controls/color_button.h"
#include "ui/toolkit/controls/slider.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/workspace/edit_scope.h"
#include "ui/workspace/lengths.h"
#include "ui/workspace/panel_dialogs.h"
#include "undo/project_action.h"
#include "undo/undo_items.h"

#include <algorithm>

namespace {

namespace item = dialog::document_section;

struct FixedSize {
    const wchar_t* text;
    int32_t width, height; // thousandths of an inch
    ItemId command;
};
constexpr FixedSize fixed_sizes[] = {
    {L"12\" x 12\"", 12000, 12000, command::MatSize12x12},    {L"12\" x 24\"", 12000, 24000, command::MatSize12x24},
    {L"24\" x 24\"", 24000, 24000, command::MatSize24x24},    {L"8.5\" x 11\"", 8500, 11000, command::MatSize8_5x11},
    {L"A3 (29.7 x 42 cm)", 11690, 16540, command::MatSizeA3}, {L"A4 (21 x 29.7 cm)", 8270, 11690, command::MatSizeA4},
};
constexpr int separator_row = std::size(fixed_sizes), first_custom_row = separator_row + 1;

class CVX_VornPropertiesSectionUI4Document : public PropertySection {
public:
    using PropertySection::PropertySection;

private:
    // ---- Setting up ----

    void BindControls() override
    {
        Bind(mat_size_, item::MatSize, text::ChooseTheSizeOfYourCutting);
        Bind(orientation_, item::Orientation, text::ChooseTheMatOrientation);
        Bind(units_, item::Units, text::ChooseTheUnitsOfMeasurementTo);
        Bind(distance_, item::GridDistance, text::DistanceBetweenEachMajorGridLine);
        Bind(subdivisions_, item::Subdivisions, text::NumberOfDivisionsBetweenEachMajor);
        Bind(alpha_, item::Alpha, text::TransparencyForTheWorkspace);
        Bind(alpha_number_, item::AlphaNumber);
        Bind(page_color_, item::PageColor);
        Bind(template_name_, item::TemplateName);
        AddTip(item::ShowGrid, text::ShowGridLines);
        AddTip(item::OutlinesOnly, text::IfCheckedTheObjectsWillNot);
    }

    void InitControls() override
    {
        FillMatSizes();
        orientation_.Fill({text::HorizontalLandscape, text::VerticalPortrait});
        units_.Fill({text::Inches, text::Mm, text::Cm});
        distance_.SetUp(*this, InputFilter::Decimal, {0, 20, 1}, 2);
        subdivisions_.SetUp(*this, InputFilter::Integer, {0, 20, 1}, 0);
        alpha_.SetRange(0, 100);
    }

    void FillMatSizes()
    {
        mat_size_.Clear();
        for (const FixedSize& size : fixed_sizes)
            mat_size_.AddString(size.text);
        mat_size_.AddSeparator();
        for (const CVX_VornMatSize& size : GetPreferences().mat_sizes)
            mat_size_.AddString(size.Describe());
        mat_size_.AddStringById(text::CustomSize);
    }

    // ---- Showing ----

    void OnChanges(Changes changes) override
    {
        if (changes.Has(Change::Preferences | Change::Mat))
            FillMatSizes();
        if (changes.Has(Change::Preferences | Change::Mat | Change::Units | Change::Switches | Change::Page |
                        Change::Pages | Change::History))
            DataToControls();
    }

    int FindMatSizeRow(const CVX_VornProject& project) const
    {
        const CVX_VornPreferences& preferences = GetPreferences();
        const auto fits = [&](const auto& size) {
            return size.width == project.mat_hu && size.height == project.mat_wu;
        };
        if (const auto fixed = std::ranges::find_if(fixed_sizes, fits); fixed != std::end(fixed_sizes))
            return static_cast<int>(fixed - fixed_sizes);
        const auto custom = std::ranges::find_if(preferences.mat_sizes, [&](const CVX_VornMatSize& size) {
            return fits(size) && EqualsIgnoreCase(size.name, preferences.last_mat_custom);
        });
        return first_custom_row + static_cast<int>(custom - preferences.mat_sizes.begin()); // or "Custom Size..."
    }

    void DataToControls() override
    {
        const CVX_VornPage* page = workspace_.GetCurrentPage();
        if (!page)
            return;
        const CVX_VornProject& project = page->GetProject();
        const CVX_VornPreferences& preferences = GetPreferences();
        const auto show_switch = [this](ItemId box, bool on, std::initializer_list<ItemId> dependent = {}) {
            SetChecked(box, on);
            for (const ItemId id : dependent)
                EnableItem(id, on);
        };

        mat_size_.SetCurSel(FindMatSizeRow(project));
        orientation_.Present(static_cast<int>(project.mat_orientation));
        units_.Present(static_cast<int>(project.mat_units));

        show_switch(item::ShowGrid, preferences.show_grid, {item::GridDistance, item::Subdivisions});
        SetGridUnits(project.mat_units);
        distance_.Present(preferences.user_grid_hdistance * UnitFactor(project.mat_units), 2);
        subdivisions_.Present(preferences.user_grid_hsubdivisions, 0);
        show_switch(item::ShowGuidelines, page->guidelines_shown, {item::EditGuidelines});

        alpha_.SetPos(preferences.workspace_alpha_fill);
        alpha_number_.SetNumber(preferences.workspace_alpha_fill);
        show_switch(item::OutlinesOnly, preferences.outlines_only);
        show_switch(item::PrintMargins, preferences.show_print_margins);
        show_switch(item::RegMarks, preferences.show_reg_marks);
        show_switch(item::ShowPageColor, preferences.show_page_color, {item::PageColor});
        page_color_.SetColor(page->GetColor());
        show_switch(item::ShowTemplate, page->IsCanvasShown());
        EnableItem(item::SetTemplate, page->IsCanvasShown());
        template_name_.SetText(page->GetCanvas() ? TranslateName(page->GetCanvas()->name) : L"");
    }

    void SetGridUnits(MatUnits units)
    {
        distance_.SetUnit(MeasureUnitOf(units));
        if (units == MatUnits::Millimeters)
            distance_.SetSteps(0, 800, 254);
        else if (units == MatUnits::Centimeters)
            distance_.SetSteps(0, 40, 2.54);
        else
            distance_.SetSteps(0, 20, 1);
    }

    // ---- Editing ----

    bool OnCommand(ItemId id, Notice notice) override
    {
        CVX_VornPage* page = workspace_.GetCurrentPage();
        const bool is_custom = mat_size_.GetCurSel() == mat_size_.GetCount() - 1;
        if (id == item::MatSize && notice == Notice{CBN_SELENDOK} && is_custom)
            mat_size_.SetCurSel(-1); // or "Custom Size..." would be no new choice
        if (!page || (notice != Notice::Chosen && notice != Notice::Clicked))
            return false;
        CVX_VornPreferences& preferences = GetPreferences();
        constexpr ItemId unit_commands[] = {command::RulerInches, command::RulerMillimeters, command::RulerCentimeters};
        switch (id) {
        case item::MatSize: workspace_.RunCommand(GetMatSizeCommand()); break;
        case item::Orientation:
            workspace_.RunCommand(orientation_.GetCurSel() == 0 ? command::MatHorizontal : command::MatVertical);
            break;
        case item::Units: workspace_.RunCommand(unit_commands[units_.GetChoice().value_or(0)]); break;
        case item::ShowGrid: workspace_.RunCommand(command::ShowGrid); break;
        case item::OutlinesOnly: workspace_.RunCommand(command::ShowOutlinesOnly); break;
        case item::ShowGuidelines:
            workspace_.RunCommand(IsChecked(id) ? command::ShowGuidelines : command::HideGuidelines);
            break;
        case item::EditGuidelines: workspace_.RunCommand(command::EditGuidelines); break;
        case item::PrintMargins: preferences.show_print_margins = IsChecked(id); break;
        case item::RegMarks: preferences.show_reg_marks = IsChecked(id); break;
        case item::ShowPageColor: preferences.show_page_color = IsChecked(id); break;
        case item::PageColor:
            if (EditScope edit{workspace_, text::PageProperties, Record::Items}) {
                edit.Action()->AddItem(std::make_unique<CVX_UndoActionItem_Vorn_EditPage>(*page));
                page->SetColor(page_color_.GetColor());
                edit.MarkChanged();
            }
            workspace_.RefreshPageBar();
            break;
        case item::ShowTemplate: page->ShowCanvas(IsChecked(id)); break;
        case item::SetTemplate: RunMatTemplateBrowser(workspace_); break;
        default: return false;
        }
        ShowChange();
        return true;
    }

    ItemId GetMatSizeCommand() const
    {
        const int row = std::max(mat_size_.GetCurSel(), 0);
        if (row <= separator_row)
            return fixed_sizes[row % separator_row].command;
        if (row == mat_size_.GetCount() - 1)
            return command::MatSizeCustom;
        return ItemId(command::custom_mat_sizes.IdOf(row - first_custom_row));
    }

    bool OnSlide(SliderMove, CVX_Control&) override
    {
        if (std::exchange(GetPreferences().workspace_alpha_fill, alpha_.GetPos()) != alpha_.GetPos()) {
            ObjectDrawTranslucency = alpha_.GetPos() / 100.0;
            ShowChange();
        }
        return true;
    }

    bool OnValueChanged(int, CVX_Control& control) override
    {
        constexpr double largest = 10000;
        CVX_VornPreferences& preferences = GetPreferences();
        if (const std::optional<double> distance = control == distance_ ? distance_.TakeInput() : std::nullopt)
            preferences.user_grid_hdistance = std::clamp(*distance / UnitFactor(workspace_.GetUnits()), 0.0, largest);
        else if (const auto count = control == subdivisions_ ? subdivisions_.TakeInput() : std::nullopt)
            preferences.user_grid_hsubdivisions = static_cast<int32_t>(std::clamp(*count, 0.0, largest));
        else
            return false;
        SnapOptions.grid_step = preferences.user_grid_hdistance / std::max(preferences.user_grid_hsubdivisions, 1);
        ShowChange();
        return true;
    }

    void ShowChange()
    {
        workspace_.RedrawMat(RedrawFlag::Mat);
        workspace_.Notify(Change::Switches);
    }

    CVX_ControlDropList mat_size_;
    ChoiceList orientation_, units_;
    MeasureBox distance_;
    NumberBox subdivisions_;
    CVX_ControlSlider alpha_;
    CVX_ControlStaticText alpha_number_, template_name_;
    CVX_ControlColorButton page_color_;
};

} // namespace

std::unique_ptr<PropertySection> MakeDocumentSection(CVX_VornWorkspaceUI& workspace)
{
    return std::make_unique<CVX_VornPropertiesSectionUI4Document>(workspace);
}
