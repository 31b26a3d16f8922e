#include "ui/cut/controls/mark_controls.h"

#include "foundation/language.h"
#include "resources/dialogs/cut_panes.h"
#include "resources/strings/cut_panes.h"
#include "resources/strings/cutting.h"
#include "ui/cut/controls/choice_lists.h"
#include "ui/toolkit/dialog.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/lengths.h"

#include <algorithm>
#include <cmath>

namespace {

using Marks = CVX_VornRegMarks;

using enum dialog::cutter_settings::Item;

constexpr struct {
    OfferedLayout offered;
    const wchar_t* text;
    int32_t layout;
} mark_layouts[] = {
    {OfferedLayout::TwoTlBr, L"2 (TL,BR)", MarkLayout::TwoTlBr},
    {OfferedLayout::TwoTlTr, L"2 (TL,TR)", MarkLayout::TwoTlTr},
    {OfferedLayout::TwoBlBr, L"2 (BL,BR)", MarkLayout::TwoBlBr},
    {OfferedLayout::ThreeTlTrBr, L"3 (TL,TR,BR)", MarkLayout::ThreeTlTrBr},
    {OfferedLayout::ThreeTlBlBr, L"3 (TL,BL,BR)", MarkLayout::ThreeTlBlBr},
    {OfferedLayout::ThreeBrTrTl, L"3 (BR,TR,TL)", MarkLayout::ThreeBrTrTl},
    {OfferedLayout::ThreeBrBlTl, L"3 (BR,BL,TL)", MarkLayout::ThreeBrBlTl},
    {OfferedLayout::Four, L"4 (TL,TR,BL,BR)", MarkLayout::Four},
    {OfferedLayout::FourOposXY, L"4 (OPOS XY)", MarkLayout::FourOposXY},
    {OfferedLayout::OneTl, L"1 (TL)", MarkLayout::OneTl},
    {OfferedLayout::OneTr, L"1 (TR)", MarkLayout::OneTr},
    {OfferedLayout::OneBl, L"1 (BL)", MarkLayout::OneBl},
    {OfferedLayout::OneBr, L"1 (BR)", MarkLayout::OneBr},
    {OfferedLayout::PaperEdge, L"Paper Edge", MarkLayout::PaperEdge},
    {OfferedLayout::ThreeAuto, L"3 Auto PNC (TL,TR,BR)", MarkLayout::ThreeAuto},
};

constexpr struct {
    ItemId label, box;
    TextId refusal;
    double per_inch; // of the marks' unit
    double Marks::*value;
    bool (Marks::*set)(double);
    Marks::Range (Marks::*get_range)() const;
} size_rows[] = {
    {MarkOffsetLabel, MarkOffset, text::TheMarkOffsetMustBeBetween, 1, &Marks::offset, &Marks::SetOffset,
     &Marks::GetOffsetRange},
    {MarkSizeLabel, MarkSize, text::TheMarkSizeMustBeBetween, 25.4, &Marks::size, &Marks::SetSize,
     &Marks::GetSizeRange},
    {MarkThicknessLabel, MarkThickness, text::TheMarkThicknessMustBeBetween, 25.4, &Marks::thickness,
     &Marks::SetThickness, &Marks::GetThicknessRange},
};

constexpr struct {
    Feature feature;
    ItemId check, label, box;
    bool Marks::*used;
    double Marks::*spacing;
    bool (Marks::*set)(double);
} segment_rows[] = {
    // clang-format off
    {Feature::SegmentMarksX, SegmentsX, SegmentsXLabel, SegmentsXStep,
     &Marks::segment_marks_x, &Marks::segment_spacing_x, &Marks::SetSegmentSpacingX},
    {Feature::SegmentMarksY, SegmentsY, SegmentsYLabel, SegmentsYStep,
     &Marks::segment_marks_y, &Marks::segment_spacing_y, &Marks::SetSegmentSpacingY},
    // clang-format on
};

constexpr double shown_precision = 0.000501; // of three decimals

} // namespace

bool MarkControls::HasMarks() const
{
    return settings_.feature_flags.Has(Feature::Marks | Feature::SensorMarks) && settings_.GetRegMarks();
}

// ---- Showing ----

void MarkControls::BindControls()
{
    static_assert(std::tuple_size_v<decltype(sizes_)> == std::size(size_rows));
    static_assert(std::tuple_size_v<decltype(segments_)> == std::size(segment_rows));
    const auto show = [&](bool shown, std::initializer_list<ItemId> ids) {
        for (const ItemId id : ids)
            host_.Item(id).Show(shown);
    };
    const auto attach = [&](CVX_ControlEditBox& box, ItemId id, InputFilter filter) {
        if (!box.Attach(id, host_))
            return false;
        box.SetInputFilter(filter);
        box.ReportTo(host_);
        return true;
    };

    TextList texts;
    for (const auto& [offered, text, layout] : mark_layouts) {
        if (HasMarks() && settings_.mark_layouts.Has(offered)) {
            texts.push_back(TranslateName(text));
            layouts_.push_back(layout);
        }
    }
    layout_list_.Attach(MarkLayoutList, host_);
    FillList(layout_list_, texts.empty() ? LoadTexts({text::NA}) : texts);
    offset_type_.Attach(MarkOffsetType, host_);
    FillList(offset_type_,
             LoadTexts({text::MarkOffsetAroundDesign, text::MarkInsetFromPrintBounds, text::MarkInsetFromPageBounds}));
    offset_type_.Show(HasMarks());

    for (size_t row = 0; row < sizes_.size(); ++row) {
        show(HasMarks(), {size_rows[row].label, size_rows[row].box});
        if (attach(sizes_[row], size_rows[row].box, InputFilter::Decimal))
            sizes_[row].AddLittleArrows(0, 0, 1);
        sizes_[row].SetUnit(MeasureUnitOf(units_));
        sizes_[row].SetDecimals(3);
    }
    for (size_t row = 0; row < segments_.size(); ++row) {
        const auto& items = segment_rows[row];
        show(settings_.feature_flags.Has(items.feature), {items.check, items.label, items.box});
        segments_[row].used.Attach(items.check, host_);
        attach(segments_[row].step, items.box, InputFilter::Decimal);
        segments_[row].step.SetUnit(MeasureUnitOf(units_));
    }
    show(settings_.feature_flags.Has(Feature::MarkSensitivity), {SensitivityLabel, Sensitivity});
    if (attach(sensitivity_, Sensitivity, InputFilter::SignedInteger))
        sensitivity_.AddLittleArrows(-CVX_VornRegMarks::highest_sensitivity, CVX_VornRegMarks::highest_sensitivity, 1);
}

void MarkControls::DataToControls()
{
    const auto layout = std::ranges::find(layouts_, settings_.mark_layout);
    layout_list_.SetCurSel(layout == layouts_.end() ? 0 : static_cast<int>(layout - layouts_.begin()));
    ShowSegments();
    if (const Marks* marks = settings_.GetRegMarks()) {
        offset_type_.SetCurSel(static_cast<int>(marks->offset_type));
        sensitivity_.SetInt(marks->sensitivity);
        ShowSizes();
    }
}

void MarkControls::ShowSizes()
{
    const Marks& marks = *settings_.GetRegMarks();
    const double step = units_ == MatUnits::Inches ? 0.005 : UnitFactor(units_) / 254;
    for (size_t row = 0; row < sizes_.size(); ++row) {
        const auto& size = size_rows[row];
        const Marks::Range range = (marks.*size.get_range)();
        const double factor = UnitFactor(units_) / size.per_inch;
        sizes_[row].SetSteps(range.minimum * factor, range.maximum * factor, step);
        sizes_[row].SetValue(marks.*size.value * factor, 0, 3);
    }
}

void MarkControls::ShowSegments()
{
    const Marks* marks = settings_.GetRegMarks();
    for (size_t row = 0; row < segments_.size(); ++row) {
        auto& [used, step] = segments_[row];
        used.Enable(marks);
        used.SetChecked(marks && marks->*segment_rows[row].used);
        step.Enable(used.IsChecked());
        if (marks)
            step.SetValue(marks->*segment_rows[row].spacing / 25.4 * UnitFactor(units_), 0, 3);
    }
}

// ---- Storing ----

bool MarkControls::StoreSize(size_t row)
{
    Marks& marks = *settings_.GetRegMarks();
    const auto& size = size_rows[row];
    const double factor = UnitFactor(units_) / size.per_inch, typed = sizes_[row].GetValue().value_or(0);
    const Marks::Range range = (marks.*size.get_range)();
    double value = typed / factor;
    if (const double nearest = std::clamp(value, range.minimum, range.maximum);
        std::abs(nearest - value) * factor < shown_precision)
        value = nearest;
    const bool is_unchanged = typed <= 0 || std::abs(typed - marks.*size.value * factor) < shown_precision;
    const bool accepted = is_unchanged || (marks.*size.set)(value);
    sizes_[row].SetValue(marks.*size.value * factor, 0, 3); // first: the message takes the focus from the box
    if (!accepted)
        ShowErrorMessageById(host_, text::InvalidInput, size.refusal, range.minimum * factor, range.maximum * factor);
    return accepted;
}

void MarkControls::StoreSegments()
{
    Marks& marks = *settings_.GetRegMarks();
    for (size_t row = 0; row < segments_.size(); ++row) {
        const auto& segment = segment_rows[row];
        if (!settings_.feature_flags.Has(segment.feature))
            continue;
        marks.*segment.used = segments_[row].used.IsChecked();
        const double factor = UnitFactor(units_) / 25.4, before = marks.*segment.spacing * factor;
        if (const double typed = segments_[row].step.GetValue().value_or(before);
            std::abs(typed - before) >= shown_precision)
            (marks.*segment.set)(typed / factor);
    }
    ShowSegments();
}

void MarkControls::StoreSensitivity()
{
    Marks& marks = *settings_.GetRegMarks();
    if (const std::optional<int> value = sensitivity_.GetInt())
        marks.SetSensitivity(*value);
    sensitivity_.SetInt(marks.sensitivity);
}

bool MarkControls::ControlsToData()
{
    if (!settings_.GetRegMarks())
        return true;
    for (size_t row = 0; HasMarks() && row < sizes_.size(); ++row) {
        if (!StoreSize(row)) {
            sizes_[row].Focus();
            return false;
        }
    }
    StoreSegments();
    StoreSensitivity();
    if (!layouts_.empty() && layout_list_.GetCurSel() >= 0)
        settings_.SetRegMarkType(layouts_[layout_list_.GetCurSel()]);
    return true;
}

bool MarkControls::OnCommand(ItemId id, Notice notice)
{
    Marks* marks = settings_.GetRegMarks();
    if (!marks)
        return false;
    if (id == MarkLayoutList && notice == Notice::Chosen && !layouts_.empty()) {
        settings_.SetRegMarkType(layouts_[std::max(layout_list_.GetCurSel(), 0)]);
        DataToControls(); // a layout may have marks of its own
    } else if (id == MarkOffsetType && notice == Notice::Chosen) {
        marks->SetOffsetType(static_cast<RegMarksPlace>(std::max(offset_type_.GetCurSel(), 0)));
        ShowSizes();
    } else if (id == segment_rows[0].check || id == segment_rows[1].check) {
        StoreSegments();
    } else {
        return false;
    }
    return true;
}

bool MarkControls::OnValueChanged(const CVX_Control& control)
{
    if (!settings_.GetRegMarks())
        return false;
    const auto size = std::ranges::find_if(sizes_, [&](const CVX_Control& box) { return &box == &control; });
    if (size != sizes_.end())
        StoreSize(size - sizes_.begin());
    else if (&control == &segments_[0].step || &control == &segments_[1].step)
        StoreSegments();
    else if (&control == &sensitivity_)
        StoreSensitivity();
    else
        return false;
    return true;
}
