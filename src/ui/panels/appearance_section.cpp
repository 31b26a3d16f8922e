// "Fill & stroke": how the selected objects are painted. What it shows or is told becomes the style of new objects.
#include "document/objects/object_containers.h"
#include "document/objects/object_tree.h"
#include "document/style/default_style.h"
#include "document/style/line_style.h"
#include "foundation/settings/preferences.h"
#include "resources/dialogs/panels.h"
#include "resources/icons.h"
#include "resources/strings/cutting.h"
#include "resources/strings/panels.h"
#include "ui/canvas/control_mat.h"
#include "ui/panels/section.h"
#include "ui/panels/swatch.h"
#include "ui/toolkit/controls/slider.h"
#include "ui/workspace/edit_scope.h"
#include "ui/workspace/panel_dialogs.h"

#include <algorithm>
#include <cmath>

namespace {

namespace item = dialog::appearance_section; // three joins and three caps, in the order of their codes

using Property = CVX_UndoRecorder::Property;

struct Opacity {
    void Present(double opacity)
    {
        const int percent = static_cast<int>(std::lround(std::clamp(opacity, 0.0, 1.0) * 100));
        slider.SetPos(percent);
        box.Present(percent, 0);
    }
    void Present(Agreement agreement, double opacity, double& of_new_objects)
    {
        if (agreement == Agreement::Same)
            Present(of_new_objects = opacity);
        else
            box.KeepForMixed();
    }

    CVX_ControlSlider slider;
    MeasureBox box;
};

class CVX_VornPropertiesSectionUI4Appearance : public PropertySection {
public:
    explicit CVX_VornPropertiesSectionUI4Appearance(CVX_VornWorkspaceUI& workspace) : PropertySection(workspace)
    {
        workspace.GetMatUI().on_sample = [this](const CVX_VornObject* found) {
            found ? ShowSample(*found) : DataToControls();
        };
    }
    ~CVX_VornPropertiesSectionUI4Appearance() override { workspace_.GetMatUI().on_sample = {}; }

private:
    // ---- Setting up ----

    void BindControls() override
    {
        Bind(fill_kind_, item::FillKind, text::ChoseHowToFillTheShape);
        Bind(fill_swatch_, item::FillSwatch, text::ClickToChangeTheFill);
        Bind(fill_opacity_.slider, item::FillSlider, text::FillOpacity);
        Bind(fill_opacity_.box, item::FillOpacity, text::FillOpacity);
        Bind(stroke_kind_, item::StrokeKind, text::ChooseHowToStrokeTheShape);
        Bind(stroke_swatch_, item::StrokeSwatch, text::ClickToChangeTheStroke);
        Bind(stroke_opacity_.slider, item::StrokeSlider, text::StrokeOpacity);
        Bind(stroke_opacity_.box, item::StrokeOpacity, text::StrokeOpacity);
        Bind(width_, item::Width, text::ThicknessOfTheStroke);
        Bind(miter_limit_, item::MiterLimit, text::ControlsWhenTheStrokeWillChange);
        Bind(line_style_, item::LineStyle, text::ChooseAPredefinedLineStyleOr);
        line_style_.SetRowSize(300, 20);
        AddTip(item::EditLineStyle, text::ClickToEditTheLineStyle);
        for (const IconButton& button :
             {IconButton{item::FirstJoin, icon::MiterJoin, text::MiterStrokeWithPointedCorners},
              {ItemId(item::FirstJoin + 1), icon::RoundJoin, text::RoundStrokeWithRoundedCorners},
              {ItemId(item::FirstJoin + 2), icon::BevelJoin, text::BevelStrokeWithSquaredCorners},
              {item::FirstCap, icon::ButtCap, text::ButtStrokeWithSquaredEnds},
              {ItemId(item::FirstCap + 1), icon::RoundCap, text::RoundStrokeWithSemicircularEnds},
              {ItemId(item::FirstCap + 2), icon::SquareCap, text::SquareStrokeWithSquaredEndsThat}})
            BindButton(button);
    }

    void InitControls() override
    {
        fill_kind_.Fill({text::None, text::Color, text::Pattern, text::Gradient});
        stroke_kind_.Fill({text::None, text::Color, text::PenColor});
        for (Opacity* opacity : {&fill_opacity_, &stroke_opacity_}) {
            opacity->slider.SetRange(0, 100);
            opacity->box.SetUnit(MeasureUnit::Percent);
            opacity->box.SetUp(*this, InputFilter::Integer, {0, 100, 1}, 0);
        }
        width_.SetUp(*this, InputFilter::Decimal, {0.1, 100, 1}, 2);
        miter_limit_.SetUp(*this, InputFilter::Decimal, {0.1, 10, 1}, 2);
        fill_swatch_.on_press = [this] { ChooseFill(); };
        stroke_swatch_.on_press = [this] { ChooseStroke(); };
    }

    // ---- Showing ----

    void OnChanges(Changes changes) override
    {
        if (changes.Has(Change::Selection))
            DataToControls();
    }

    void DataToControls() override
    {
        const CVX_VornSelection* selection = GetCountedSelection();
        ShowLineStyle(selection ? selection->GetCommonDashStyle() : nullptr);
        line_style_.Enable(selection != nullptr);
        if (selection) {
            ShowSelectionFill(*selection);
            ShowSelectionStroke(*selection);
            ShowSelectionLine(*selection);
        } else {
            ShowDefaultStyle();
        }
    }

    void ShowLineStyle(const CVX_VornLineStyle* style)
    {
        line_styles_ = GetLineStyleList().GetStyles();
        if (line_style_.GetCount() != std::ssize(line_styles_))
            line_style_.Fill(std::vector<std::wstring>(line_styles_.size()));
        const auto found = std::ranges::find(line_styles_, style);
        line_style_.SetCurSel(found == line_styles_.end() ? 0 : static_cast<int>(found - line_styles_.begin()));
    }

    void ShowKind(ChoiceList& list, SwatchButton& swatch, int kind, bool mixed)
    {
        list.Present(kind, mixed);
        swatch.Show(!mixed);
        if (kind == 0)
            swatch.ShowEmpty();
    }

    void ShowDefaultStyle()
    {
        const CVX_VornDefaultStyle& style = GetDefaultStyle();
        shown_fill_ = style.fill_type;
        if (shown_fill_ == FillType::Pattern && !(style.pattern_fill && fill_swatch_.ShowPattern(*style.pattern_fill)))
            shown_fill_ = FillType::Color;
        ShowKind(fill_kind_, fill_swatch_, static_cast<int>(style.fill_type), false);
        if (shown_fill_ == FillType::Color)
            fill_swatch_.ShowColor(style.fill_color);
        if (shown_fill_ == FillType::Gradient && style.gradient)
            fill_swatch_.ShowGradient(*style.gradient);

        ShowKind(stroke_kind_, stroke_swatch_, static_cast<int>(style.stroke_type), false);
        if (style.stroke_type != StrokeType::None)
            stroke_swatch_.ShowColor(style.stroke_type == StrokeType::Pen && style.pen ? style.pen->color
                                                                                       : style.stroke_color);
        fill_opacity_.Present(style.fill_opacity);
        stroke_opacity_.Present(style.stroke_opacity);
        width_.Present(style.stroke_width, 2);
        miter_limit_.Present(style.miter_limit, 2);
        ShowCapAndJoin(style.stroke_cap, style.stroke_join);
    }

    // What is drawn next looks like what was selected last, or the first of that. But nobody sees the colors of a
    // picture, or of what has no paint.
    CVX_VornDefaultStyle& GetStyleToMatch(const CVX_VornSelection& selection)
    {
        const CVX_VornObject* first = selection.Objects().front();
        while (!GetMembers(*first).empty())
            first = GetMembers(*first).front().get();
        return IsPicture(*first) || (!first->HasFill() && !first->HasStroke()) ? unseen_style_ : GetDefaultStyle();
    }

    void ShowSelectionFill(const CVX_VornSelection& selection)
    {
        CVX_VornDefaultStyle& style = GetStyleToMatch(selection);
        FillType kind = FillType::None;
        const bool mixed = selection.GetCommonFillType(kind) == Agreement::Differ;
        shown_fill_ = kind;
        if (!mixed)
            style.fill_type = kind;
        if (kind == FillType::Pattern) {
            const CVX_VornPatternFill* pattern = nullptr;
            const bool differs = selection.GetCommonPatternFill(pattern) == Agreement::Differ;
            if (!pattern || !fill_swatch_.ShowPattern(*pattern))
                shown_fill_ = FillType::Color;
            else if (differs)
                fill_swatch_.ShowMixed();
            style.SetPatternFill(pattern);
        } else if (kind == FillType::Gradient) {
            const CVX_VornGradient* gradient = nullptr;
            const bool differs = selection.GetCommonGradient(gradient) == Agreement::Differ;
            style.gradient = std::make_unique<CVX_VornGradient>(gradient ? *gradient : CVX_VornGradient());
            differs ? fill_swatch_.ShowMixed() : fill_swatch_.ShowGradient(*style.gradient);
        }
        if (shown_fill_ == FillType::Color) {
            CVX_VornColor color;
            const bool differs = selection.GetCommonFillColor(color) == Agreement::Differ;
            fill_swatch_.ShowColor(color, differs);
            if (kind == FillType::Color)
                style.fill_color = color;
        }
        ShowKind(fill_kind_, fill_swatch_, static_cast<int>(shown_fill_), mixed);

        double opacity = 1;
        const Agreement agreement = selection.GetCommonFillOpacity(opacity);
        fill_opacity_.Present(agreement, opacity, style.fill_opacity);
    }

    void ShowSelectionStroke(const CVX_VornSelection& selection)
    {
        CVX_VornDefaultStyle& style = GetStyleToMatch(selection);
        StrokeType kind = StrokeType::None;
        const bool mixed = selection.GetCommonStrokeType(kind) == Agreement::Differ;
        if (!mixed)
            style.stroke_type = kind;
        const bool is_drawn = Common(selection, &CVX_VornObject::GetCutDrawType) == CutDrawType::Draw;
        style.cutdraw_type = is_drawn ? CutDrawType::Draw : CutDrawType::Cut;
        if (const std::optional<int32_t> holder = Common(selection, &CVX_VornObject::GetTool))
            style.holder = HoldsPen(*holder) ? *holder : 0;
        ShowKind(stroke_kind_, stroke_swatch_, static_cast<int>(kind), mixed);
        if (kind == StrokeType::Color || kind == StrokeType::Pen) {
            CVX_VornColor color; // the pen's, where there is one
            bool differs = selection.GetCommonStrokeColor(color) == Agreement::Differ;
            if (kind == StrokeType::Pen) {
                const CVX_VornPen* pen = nullptr;
                differs |= selection.GetCommonPen(pen) == Agreement::Differ;
                style.SetPen(pen);
            } else {
                style.stroke_color = color;
            }
            stroke_swatch_.ShowColor(color, differs);
        }
        double opacity = 1;
        const Agreement agreement = selection.GetCommonStrokeOpacity(opacity);
        stroke_opacity_.Present(agreement, opacity, style.stroke_opacity);
    }

    // What the dropper would take. New objects get it only when the button is released.
    void ShowSample(const CVX_VornObject& object)
    {
        const DropperSample wanted = GetPreferences().dropper_sample;
        if (wanted != DropperSample::Stroke) {
            FillType kind = FillType::None;
            const CVX_VornPatternFill* pattern = nullptr;
            const CVX_VornGradient* gradient = nullptr;
            const bool mixed = object.GetFillType(kind) == Agreement::Differ;
            object.GetPatternFill(pattern);
            object.GetGradient(gradient);
            ShowKind(fill_kind_, fill_swatch_, static_cast<int>(kind), mixed);
            if (kind == FillType::Gradient && gradient)
                fill_swatch_.ShowGradient(*gradient);
            else if (kind != FillType::None &&
                     !(kind == FillType::Pattern && pattern && fill_swatch_.ShowPattern(*pattern)))
                fill_swatch_.ShowColor(ValueOf(object, &O::GetFillColor));
            fill_opacity_.Present(ValueOf(object, &O::GetFillOpacity));
        }
        if (wanted != DropperSample::Fill) {
            StrokeType kind = StrokeType::None;
            const bool mixed = object.GetStrokeType(kind) == Agreement::Differ;
            ShowKind(stroke_kind_, stroke_swatch_, static_cast<int>(kind), mixed);
            if (kind != StrokeType::None)
                stroke_swatch_.ShowColor(ValueOf(object, &O::GetStrokeColor)); // the pen's, where there is one
            stroke_opacity_.Present(ValueOf(object, &O::GetStrokeOpacity));
        }
    }

    template<class Value>
    static std::optional<Value> Common(const CVX_VornSelection& selection,
                                       Agreement (CVX_VornObject::*getter)(Value&) const)
    {
        Value value{};
        return CommonValue(selection.Objects(), getter, value) == Agreement::Same ? std::optional(value) : std::nullopt;
    }

    void ShowSelectionLine(const CVX_VornSelection& selection)
    {
        CVX_VornDefaultStyle& style = GetStyleToMatch(selection);
        if (const std::optional<double> width = Common(selection, &CVX_VornObject::GetStrokeWidth))
            width_.Present(style.stroke_width = *width, 2);
        else
            width_.KeepForMixed();
        if (const std::optional<double> limit = Common(selection, &CVX_VornObject::GetMiterLimit))
            miter_limit_.Present(style.miter_limit = *limit, 1);
        else
            miter_limit_.KeepForMixed();
        ShowCapAndJoin(Common(selection, &CVX_VornObject::GetStrokeCap),
                       Common(selection, &CVX_VornObject::GetStrokeJoin));
    }

    void ShowCapAndJoin(std::optional<StrokeCap> cap, std::optional<StrokeJoin> join)
    {
        for (int code = 0; code < 3; code++) {
            SetChecked(ItemId(item::FirstCap + code), cap == static_cast<StrokeCap>(code));
            SetChecked(ItemId(item::FirstJoin + code), join == static_cast<StrokeJoin>(code));
        }
        miter_limit_.Enable(join == StrokeJoin::Miter);
    }

    bool OnDrawItem(ItemId id, const DrawnItem& row) override
    {
        if (id != item::LineStyle)
            return false;
        const theme::State state{.enabled = line_style_.IsEnabled(), .ground = theme::PanelGround};
        theme::DrawRow(row.dc, row.area, {.enabled = state.enabled, .ground = theme::GetFieldColor(state)},
                       row.selected);
        if (row.row < 0 || row.row >= std::ssize(line_styles_))
            return true;
        const HPEN pen = CreatePen(PS_SOLID, 2, GetTextColor(row.dc));
        const HPEN before = SelectObject(row.dc, pen);
        line_styles_[row.row]->DrawPreview(row.dc, row.area);
        SelectObject(row.dc, before);
        DeleteObject(pen);
        return true;
    }

    // ---- Editing ----

    void Edit(TextId name, Property property, const std::function<void(EditScope&)>& change)
    {
        if (EditScope edit{workspace_, name, Record::Items}) {
            edit.Selection().AddSimpleAppearanceUndoItems(*edit.Undo(), property);
            change(edit);
        }
        DataToControls();
    }

    // On every selected object, and in the default style
    template<class Value, class Setter>
    void Apply(TextId name, Property property, Value CVX_VornDefaultStyle::*field, Setter setter, const Value& value)
    {
        Edit(name, property, [&](EditScope& edit) {
            GetDefaultStyle().*field = value;
            for (CVX_VornObject* object : edit.Selection().Objects())
                (object->*setter)(value);
        });
    }

    using D = CVX_VornDefaultStyle;
    using O = CVX_VornObject;

    void ApplyOpacity(const Opacity& which, double percent)
    {
        const double opacity = std::clamp(std::trunc(percent), 0.0, 100.0) / 100;
        if (&which == &fill_opacity_)
            Apply(text::Fill, Property::Fill, &D::fill_opacity, &O::SetFillOpacity, opacity);
        else
            Apply(text::Stroke, Property::Stroke, &D::stroke_opacity, &O::SetStrokeOpacity, opacity);
    }

    bool OnSlide(SliderMove move, CVX_Control& control) override
    {
        const Opacity& opacity = control == fill_opacity_.slider ? fill_opacity_ : stroke_opacity_;
        if (move != SliderMove::End)
            ApplyOpacity(opacity, opacity.slider.GetPos());
        return true;
    }

    bool OnValueChanged(int, CVX_Control& control) override
    {
        constexpr double largest = 99999;
        const auto input = [&](auto& box) { return control == box ? box.TakeInput() : std::nullopt; };
        for (Opacity* opacity : {&fill_opacity_, &stroke_opacity_}) {
            if (const std::optional<double> percent = input(opacity->box))
                ApplyOpacity(*opacity, *percent);
        }
        if (const std::optional<double> width = input(width_))
            Apply(text::Stroke, Property::Stroke, &D::stroke_width, &O::SetStrokeWidth, std::min(*width, largest));
        if (const std::optional<double> limit = input(miter_limit_))
            Apply(text::Stroke, Property::Stroke, &D::miter_limit, &O::SetMiterLimit, std::min(*limit, largest));
        return true;
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        const bool chosen = notice == Notice::Chosen, clicked = notice == Notice::Clicked;
        if (chosen && id == item::FillKind)
            OnFillKindChanged();
        else if (chosen && id == item::StrokeKind)
            OnStrokeKindChanged();
        else if (chosen && id == item::LineStyle)
            ApplyLineStyle(GetChosenLineStyle());
        else if (clicked && id == item::EditLineStyle)
            EditLineStyle();
        else if (clicked && id >= item::FirstCap && id < item::FirstCap + 3)
            Apply(text::Stroke, Property::Stroke, &D::stroke_cap, &O::SetStrokeCap, StrokeCap{id - item::FirstCap});
        else if (clicked && id >= item::FirstJoin && id < item::FirstJoin + 3)
            Apply(text::Stroke, Property::Stroke, &D::stroke_join, &O::SetStrokeJoin, StrokeJoin{id - item::FirstJoin});
        else
            return false;
        return true;
    }

    void OnFillKindChanged()
    {
        if (const std::optional<int> row = fill_kind_.GetChoice())
            Edit(text::Fill, Property::Fill, [&](EditScope& edit) { SetFillKind(edit, FillType{*row}); });
    }

    void SetFillKind(EditScope& edit, FillType kind)
    {
        CVX_VornSelection& selection = edit.Selection();
        CVX_VornDefaultStyle& style = GetDefaultStyle();
        const FillType kind_before = std::exchange(style.fill_type, kind);
        selection.SetFillType(kind);
        if (kind == FillType::Color && selection.IsEmpty())
            style.fill_color = {};
        if (kind == FillType::Gradient) {
            const CVX_VornGradient* gradient = nullptr;
            selection.GetCommonGradient(gradient);
            if (!gradient) {
                style.gradient = std::make_unique<CVX_VornGradient>();
                selection.SetGradient(style.gradient.get());
            }
        }
        if (kind == FillType::Pattern) {
            const CVX_VornPatternFill* pattern = nullptr;
            selection.GetCommonPatternFill(pattern);
            if (!(pattern && fill_swatch_.ShowPattern(*pattern)) && !RunPatternBrowser(workspace_, edit)) {
                edit.Revert();
                style.fill_type = kind_before;
            }
        }
    }

    void OnStrokeKindChanged()
    {
        const std::optional<int> row = stroke_kind_.GetChoice();
        if (!row)
            return;
        Edit(text::Stroke, Property::Stroke, [kind = StrokeType{*row}](EditScope& edit) {
            CVX_VornDefaultStyle& style = GetDefaultStyle();
            edit.Selection().SetStrokeType(style.stroke_type = kind);
            CVX_VornColor color;
            edit.Selection().GetCommonStrokeColor(color);
            if (kind == StrokeType::Color)
                style.stroke_color = color;
            if (kind == StrokeType::Pen)
                style.SetPen(GetDefaultPenLibrary().FindNearestPen(color));
        });
    }

    void ChooseFill()
    {
        if (!workspace_.GetSelection())
            return;
        if (shown_fill_ == FillType::Color) {
            if (const std::optional<CVX_VornColor> color = fill_swatch_.Pick())
                Apply(text::FillColor, Property::Fill, &D::fill_color, &O::SetFillColor, *color);
        } else if (shown_fill_ == FillType::Pattern) {
            Edit(text::Fill, Property::Fill, [this](EditScope& edit) {
                if (!RunPatternBrowser(workspace_, edit))
                    edit.Revert();
            });
        } else if (shown_fill_ == FillType::Gradient) {
            RunGradientDialog(workspace_);
            DataToControls();
        }
    }

    void ChooseStroke()
    {
        const CVX_VornSelection* selection = workspace_.GetSelection();
        const auto kind = StrokeType{stroke_kind_.GetChoice().value_or(0)};
        if (selection && kind == StrokeType::Color) {
            if (const std::optional<CVX_VornColor> color = stroke_swatch_.Pick())
                Apply(text::StrokeColor, Property::Stroke, &D::stroke_color, &O::SetStrokeColor, *color);
        } else if (selection && kind == StrokeType::Pen) {
            RunPenColorDialog(workspace_);
            DataToControls();
        }
    }

    CVX_VornLineStyle* GetChosenLineStyle() const
    {
        const std::optional<int> row = line_style_.GetChoice();
        return row ? line_styles_[*row] : nullptr;
    }

    void ApplyLineStyle(CVX_VornLineStyle* style)
    {
        Edit(text::LineStyle, Property::Stroke, [style](EditScope& edit) {
            const bool is_solid = !style || style->lengths[0] == 0; // which documents have as none
            for (CVX_VornObject* object : edit.Selection().Objects())
                object->SetDashStyle(is_solid ? nullptr : style, false);
        });
        workspace_.RedrawMat(); // the style itself may have changed
    }

    void EditLineStyle()
    {
        if (CVX_VornLineStyle* style = RunLineStyleDialog(workspace_, GetChosenLineStyle()))
            ApplyLineStyle(style);
    }

    ChoiceList fill_kind_, stroke_kind_, line_style_;
    SwatchButton fill_swatch_, stroke_swatch_;
    Opacity fill_opacity_, stroke_opacity_;
    NumberBox width_, miter_limit_;
    CVX_VornDefaultStyle unseen_style_;
    FillType shown_fill_ = FillType::Color; // by the swatch: a pattern without a picture shows as its color
    std::vector<CVX_VornLineStyle*> line_styles_;
};

} // namespace

std::unique_ptr<PropertySection> MakeAppearanceSection(CVX_VornWorkspaceUI& workspace)
{
    return std::make_unique<CVX_VornPropertiesSectionUI4Appearance>(workspace);
}
