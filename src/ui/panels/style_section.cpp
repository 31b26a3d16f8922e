// "Style": shadow and blackout, welding, what the cutter does with the selected objects, and clipping.
#include "cutting/catalogue/cutter.h"
#include "cutting/catalogue/cutter_settings.h"
#include "document/objects/object_containers.h"
#include "document/style/default_style.h"
#include "resources/dialogs/panels.h"
#include "resources/strings/panels.h"
#include "ui/command_ids.h"
#include "ui/panels/section.h"
#include "ui/workspace/edit_scope.h"
#include "ui/workspace/lengths.h"

#include <algorithm>

namespace {

namespace item = dialog::style_section;

using Property = CVX_UndoRecorder::Property;

struct StyleRow {
    TextId text;
    ObjectStyle style;
    ShadowType corner;
};
constexpr StyleRow style_rows[] = {
    {text::Normal, ObjectStyle::Normal, ShadowType::Keep},
    {text::Shadow, ObjectStyle::Shadow, ShadowType::Pointed},
    {text::ShadowRounded, ObjectStyle::Shadow, ShadowType::Rounded},
    {text::ShadowStraight, ObjectStyle::Shadow, ShadowType::Straight},
    {text::Blackout, ObjectStyle::Blackout, ShadowType::Keep},
    {text::ShadowBlackout, ObjectStyle::ShadowBlackout, ShadowType::Pointed},
    {text::ShadowBlackoutRounded, ObjectStyle::ShadowBlackout, ShadowType::Rounded},
    {text::ShadowBlackoutStraight, ObjectStyle::ShadowBlackout, ShadowType::Straight},
};

std::wstring NameOf(CutDrawType type)
{
    switch (type) {
    case CutDrawType::Cut: return ProgramText(text::Cut);
    case CutDrawType::Draw: return ProgramText(text::Draw);
    case CutDrawType::Score: return ProgramText(text::Score);
    case CutDrawType::PrintCutCut: return ProgramText(text::PrintCutCut);
    case CutDrawType::PrintCutPrint: return ProgramText(text::PrintCutPrint);
    case CutDrawType::ColorLayerKeyCut: return ProgramText(text::ColorLayerAlignment);
    case CutDrawType::FlexCut: return L"FlexCut (Summa)";
    case CutDrawType::FlexCutGcc: return L"FlexCut (GCC)";
    default: return ProgramText(text::None);
    }
}

// As the current cutter knows it. Objects without one have the custom preset of their type; none when they differ.
const CVX_VornCutMaterialPreset* FindCommonPreset(const CVX_VornSelection& selection, CVX_VornCutter& cutter)
{
    CVX_VornCutMaterialPreset preset;
    if (selection.GetCommonCutMaterialPreset(preset) != Agreement::Same)
        return nullptr;
    if (const int index = cutter.FindMaterialPresetIndex(&preset); index >= 0)
        return cutter.GetMaterialPresetAt(index);
    CutDrawType type = CutDrawType::Cut;
    selection.GetCommonCutDrawType(type);
    CVX_VornCutMaterialPresetManager& presets = cutter.GetMaterialPresetManager();
    return type == CutDrawType::Draw ? &presets.custom_draw : &presets.custom_cut;
}

// What is cut again has no use for a preset for pens, nor for a holder with a pen.
void LeavePen(CVX_VornObject& object)
{
    const CVX_VornCutMaterialPreset* preset = object.PeekCutMaterialPreset();
    if (preset && preset->type == PresetType::Draw)
        object.SetCutMaterialPreset(nullptr);
    if (!object.IsContainer() && HoldsPen(ValueOf(object, &CVX_VornObject::GetTool)))
        object.SetTool(0);
    for (const ObjectPtr& child : object.Children())
        LeavePen(*child);
}

class CVX_VornPropertiesSectionUI4Style : public PropertySection {
public:
    using PropertySection::PropertySection;

private:
    // ---- Setting up ----

    void BindControls() override
    {
        Bind(style_, item::Style, text::ChooseTheAppearanceStyle);
        Bind(size_, item::Size, text::ShadowSize);
        Bind(miter_, item::Miter, text::ControlsWhenACornerWillChange);
        Bind(weld_, item::Weld, text::WeldTheSelection);
        Bind(cut_line_type_, item::CutLineType, text::HereYouCanChooseHowYou);
        Bind(tool_, item::Tool);
        Bind(clipping_, item::Clipping);
    }

    void InitControls() override
    {
        std::vector<std::wstring> texts;
        for (const StyleRow& row : style_rows)
            texts.push_back(ProgramText(row.text));
        style_.Fill(texts);
        clipping_.Fill({text::None, text::Path, text::Mask});
        size_.SetUp(*this, InputFilter::SignedDecimal, {0, 10, 0.05}, 3);
        miter_.SetUp(*this, InputFilter::SignedDecimal, {0, 10, 1}, 3);
        OnCutterChanged();
    }

    void OnCutterChanged()
    {
        const CVX_VornCutter* cutter = GetCurrentCutter();
        TextList tools;
        if (cutter && cutter->GetSettings().GetToolCount() > 1)
            cutter->GetSettings().FillHolderList(tools);
        tool_.Fill(tools);
        tool_.Show(!tools.empty());
        ShowItem(item::ToolLabel, !tools.empty());

        TextList names;
        offered_types_.clear();
        for (const int32_t code :
             cutter ? cutter->GetSettings().GetCutLineTypes() : CVX_VornCutterSettings().GetCutLineTypes()) {
            if (CutDrawType{code} != CutDrawType::Creasing)
                names.push_back(NameOf(offered_types_.emplace_back(CutDrawType{code})));
        }
        cut_line_type_.Fill(names);
    }

    // ---- Showing ----

    void OnChanges(Changes changes) override
    {
        if (changes.Has(Change::Cutter))
            OnCutterChanged();
        if (changes.Has(Change::Selection | Change::Units | Change::Cutter))
            DataToControls();
    }

    void DataToControls() override
    {
        const CVX_VornSelection* selection = GetCountedSelection();
        for (const ItemId id : {item::Style, item::Size, item::Weld, item::CutLineType, item::Tool})
            EnableItem(id, selection != nullptr);
        ShowShadow(selection);

        CutDrawType type = GetDefaultStyle().cutdraw_type;
        const bool types_differ = selection && selection->GetCommonCutDrawType(type) == Agreement::Differ;
        const auto offered = std::ranges::find(offered_types_, type);
        cut_line_type_.Present(
            offered == offered_types_.end() ? -1 : static_cast<int>(offered - offered_types_.begin()), types_differ);
        if (!selection)
            return clipping_.Enable(false);

        bool weld = false;
        if (CommonValue(selection->Objects(), &CVX_VornObject::IsWeld, weld) == Agreement::Differ)
            weld_.SetMixed();
        else
            weld_.SetChecked(weld);

        int32_t tool = 0;
        const bool tools_differ = selection->GetCommonTool(tool) == Agreement::Differ;
        tool_.Present(tool, tools_differ);

        ClipMode mode = ClipMode::None;
        if (const Agreement agreement = selection->GetCommonClipMode(mode); agreement != Agreement::Differ)
            clipping_.Present(agreement == Agreement::Same ? static_cast<int>(mode) : 0);
        const CVX_VornObject& first = *selection->Objects().front();
        clipping_.Enable(selection->Objects().size() > 1 ||
                         (first.GetType() == CVX_VornObjectType::Group && first.Children().size() >= 2));
    }

    void ShowShadow(const CVX_VornSelection* selection)
    {
        ObjectStyle style = ObjectStyle::Normal;
        ShadowType corner = ShadowType::Keep;
        const bool styles_differ = selection && selection->GetCommonStyle(style) == Agreement::Differ;
        const bool has_shadow =
            !styles_differ && (style == ObjectStyle::Shadow || style == ObjectStyle::ShadowBlackout);
        const bool corners_differ = has_shadow && selection->GetCommonShadowType(corner) == Agreement::Differ;
        const auto row = std::ranges::find_if(
            style_rows, [&](const StyleRow& each) { return each.style == style && each.corner == corner; });
        style_.Present(row == std::end(style_rows) ? 0 : static_cast<int>(row - style_rows),
                       styles_differ || corners_differ);

        for (const ItemId id : {item::SizeLabel, item::Size})
            ShowItem(id, has_shadow);
        for (const ItemId id : {item::MiterLabel, item::Miter})
            ShowItem(id, has_shadow && corner == ShadowType::Pointed);
        if (!has_shadow)
            return;
        const MatUnits units = workspace_.GetUnits();
        size_.SetUnit(MeasureUnitOf(units));
        if (units == MatUnits::Millimeters)
            size_.SetSteps(0, 200, 5);
        else if (units == MatUnits::Centimeters)
            size_.SetSteps(0, 20, 0.2);
        else
            size_.SetSteps(0, 10, 0.05);
        double size = 0, miter = 0;
        selection->GetCommonShadowSize(size) == Agreement::Differ ? size_.PresentText(L"?")
                                                                  : size_.Present(size * UnitFactor(units), 3);
        selection->GetCommonShadowParam(miter) == Agreement::Differ ? miter_.PresentText(L"?")
                                                                    : miter_.Present(miter, 3);
    }

    // ---- Editing ----

    using SelectionChange = std::function<void(CVX_VornSelection&)>;

    void EditShadow(TextId name, const SelectionChange& change)
    {
        if (EditScope edit{workspace_, name, Record::Items}) {
            edit.Selection().AddAppearanceUndoItems(*edit.Undo());
            edit.ComputeChange([&] {
                change(edit.Selection());
                if (edit.HasChanges())
                    edit.Selection().RebuildEffects();
            });
        }
        DataToControls();
    }

    void Edit(TextId name, std::initializer_list<Property> properties, const SelectionChange& change)
    {
        if (EditScope edit{workspace_, name, Record::Items}) {
            for (const Property property : properties)
                edit.Selection().AddSimpleAppearanceUndoItems(*edit.Undo(), property);
            change(edit.Selection());
        }
        DataToControls();
    }

    bool OnValueChanged(int, CVX_Control& control) override
    {
        constexpr double largest = 1000;
        if (const std::optional<double> size = control == size_ ? size_.TakeInput() : std::nullopt) {
            EditShadow(text::ShadowSizeStep, [&](CVX_VornSelection& selection) {
                selection.SetShadowSize(std::clamp(*size / UnitFactor(workspace_.GetUnits()), -largest, largest));
            });
        }
        if (const std::optional<double> miter = control == miter_ ? miter_.TakeInput() : std::nullopt) {
            EditShadow(text::Style, [&](CVX_VornSelection& selection) {
                for (CVX_VornObject* object : selection.Objects())
                    object->SetShadowParam(std::min(*miter, largest));
            });
        }
        return true;
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        const bool chosen = notice == Notice::Chosen;
        if (!GetCountedSelection())
            return false;
        if (id == item::Weld && notice == Notice::Clicked)
            ApplyWeld(weld_.IsChecked() && !weld_.IsMixed());
        else if (chosen && id == item::Style && style_.GetChoice())
            ApplyStyle(style_rows[*style_.GetChoice()]);
        else if (chosen && id == item::CutLineType && cut_line_type_.GetChoice())
            ApplyCutLineType(offered_types_[*cut_line_type_.GetChoice()]);
        else if (chosen && id == item::Tool && tool_.GetChoice() && GetCurrentCutter())
            ApplyTool(*tool_.GetChoice());
        else if (chosen && id == item::Clipping && clipping_.GetChoice())
            ApplyClipping(ClipMode{*clipping_.GetChoice()});
        else
            return false;
        return true;
    }

    void ApplyStyle(const StyleRow& row)
    {
        EditShadow(text::Style, [&](CVX_VornSelection& selection) {
            selection.SetStyle(row.style, row.corner == ShadowType::Keep);
            if (row.corner != ShadowType::Keep)
                selection.SetShadowType(row.corner);
        });
    }

    void ApplyWeld(bool weld)
    {
        Edit(text::Weld, {Property::Weld}, [weld](CVX_VornSelection& selection) {
            for (CVX_VornObject* object : selection.Objects())
                object->SetWeld(weld);
        });
    }

    // What is drawn gets a pen and a preset for pens; what is cut again leaves both.
    void ApplyCutLineType(CutDrawType type)
    {
        const auto change = [type](CVX_VornSelection& selection) {
            CVX_VornCutter* cutter = GetCurrentCutter();
            const CVX_VornCutMaterialPreset* preset = cutter ? FindCommonPreset(selection, *cutter) : nullptr;
            const bool is_for_pens = preset && preset->type == PresetType::Draw;
            selection.SetCutDrawType(type);
            for (CVX_VornObject* object : selection.Objects()) {
                if (type == CutDrawType::Cut)
                    LeavePen(*object);
            }
            if (type != CutDrawType::Draw)
                return;
            if (cutter && !is_for_pens) {
                if (const CVX_VornCutMaterialPreset* first = cutter->GetMaterialPresetManager().FindFirstDraw())
                    selection.SetCutMaterialPreset(first);
            }
            selection.SetStrokeType(StrokeType::Pen);
        };
        Edit(text::CutDraw, {Property::CutDrawType, Property::MaterialPreset, Property::Stroke, Property::Tool},
             change);
    }

    void ApplyTool(int tool)
    {
        GetCurrentCutter()->GetSettings().SetCurrentTool(tool);
        Edit(text::Tool, {Property::Tool}, [tool](CVX_VornSelection& selection) {
            for (CVX_VornObject* object : selection.Objects())
                object->SetTool(tool);
        });
    }

    void ApplyClipping(ClipMode mode)
    {
        workspace_.RunCommand(mode == ClipMode::Path   ? command::SetClipPath
                              : mode == ClipMode::Mask ? command::SetMask
                                                       : command::ReleaseClipPath);
        DataToControls();
    }

    ChoiceList style_, cut_line_type_, tool_, clipping_;
    MeasureBox size_;
    NumberBox miter_;
    CVX_ControlCheckBox weld_;
    std::vector<CutDrawType> offered_types_; // by the current cutter, row by row
};

} // namespace

std::unique_ptr<PropertySection> MakeStyleSection(CVX_VornWorkspaceUI& workspace)
{
    return std::make_unique<CVX_VornPropertiesSectionUI4Style>(workspace);
}
