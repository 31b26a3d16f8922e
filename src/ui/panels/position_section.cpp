// "Position & size": the bounds of the selection, and nudging, aligning, turning and flipping it.
#include "foundation/settings/preferences.h"
#include "resources/dialogs/panels.h"
#include "resources/icons.h"
#include "resources/strings/panels.h"
#include "ui/command_ids.h"
#include "ui/panels/section.h"
#include "ui/toolkit/drawn_control.h"
#include "ui/workspace/edit_scope.h"
#include "ui/workspace/lengths.h"

#include <algorithm>

namespace {

namespace item = dialog::position_section;
constexpr int decimals = 3;
constexpr double largest = 99999; // in the shown unit

// Of the reference point, as a part of the selection's width and height
Point GetReferenceParts()
{
    const int point = GetPreferences().reference_point;
    return {point % 3 / 2.0, point / 3 / 2.0};
}

Bounds InInches(const Bounds& bounds)
{
    constexpr double factor = InternalUnitsFactor;
    return {bounds.left / factor, bounds.top / factor, bounds.right / factor, bounds.bottom / factor};
}

// Nine points, of which the user picks the one that X and Y mean.
class CVX_VornControlPropertiesPosition : public DrawnControl {
public:
    CVX_VornControlPropertiesPosition() : DrawnControl(L"WNDCLASS_CONTROL_PROPPOSREF") {}

private:
    void OnPaint(HDC dc) override
    {
        constexpr int arm = 8;
        const int width = GetWidth(), height = GetHeight();
        theme::FillArea(dc, GetClientRect(), theme::Gray(0xFF));
        const int xs[] = {4, width / 2, width - 4}, ys[] = {4, height / 2, height - 4};
        for (const int x : xs) {
            for (const int y : ys)
                theme::FillArea(dc, {x - 2, y - 2, x + 2, y + 2}, theme::Gray(0));
        }
        const int column = GetPreferences().reference_point % 3, row = GetPreferences().reference_point / 3;
        const int x = xs[column], y = ys[row];
        const COLORREF red = RGB(255, 0, 0);
        theme::FillArea(dc, {x - (column > 0 ? arm : 1), y - 1, x + (column < 2 ? arm : 1), y + 1}, red);
        theme::FillArea(dc, {x - 1, y - (row > 0 ? arm : 1), x + 1, y + (row < 2 ? arm : 1)}, red);
    }

    void OnLButtonDown(int x, int y, UINT) override
    {
        const int column = std::clamp(x / (GetWidth() / 3), 0, 2), row = std::clamp(y / (GetHeight() / 3), 0, 2);
        GetPreferences().reference_point = 3 * row + column;
        Invalidate();
        NotifyParent();
    }
};

class CVX_VornPropertiesSectionUI4PosSize : public PropertySection {
public:
    using PropertySection::PropertySection;

private:
    static constexpr IconButton buttons[] = {
        {item::NudgeLeft, icon::NudgeLeft, text::NudgeLeft},
        {item::NudgeRight, icon::NudgeRight, text::NudgeRight},
        {item::NudgeUp, icon::NudgeUp, text::NudgeUp},
        {item::NudgeDown, icon::NudgeDown, text::NudgeDown},
        {item::AlignLeft, icon::AlignLeft, text::AlignToTheLeftSide},
        {item::AlignCenter, icon::AlignCenter, text::AlignToTheMiddleHorizontally},
        {item::AlignRight, icon::AlignRight, text::AlignToTheRightSide},
        {item::AlignTop, icon::AlignTop, text::AlignToTheTopSide},
        {item::AlignMiddle, icon::AlignMiddle, text::AlignToTheMiddleVertically},
        {item::AlignBottom, icon::AlignBottom, text::AlignToTheBottomSide},
        {item::RotateClockwise, icon::RotateClockwise, text::RotateTheSelectionClockwiseBy45},
        {item::RotateCounterClockwise, icon::RotateCounterclockwise, text::RotateTheSelectionCounterClockwiseBy},
        {item::FlipHorizontal, icon::FlipHorizontal, text::FlipHorizontal},
        {item::FlipVertical, icon::FlipVertical, text::FlipVertical},
    };

    void BindControls() override
    {
        Bind(x_, item::X, text::SelectionHorizontalPosition);
        Bind(y_, item::Y, text::SelectionVerticalPosition);
        Bind(width_, item::Width, text::SelectionWidth);
        Bind(height_, item::Height, text::SelectionHeight);
        Bind(reference_, item::Reference, text::RelativePositionTip);
        Bind(align_target_, item::AlignTarget);
        AddTip(item::KeepProportions, text::MaintainTheCurrentProportionsWhenResizing);
        for (const IconButton& button : buttons)
            BindButton(button);
    }

    void InitControls() override
    {
        for (MeasureBox* box : {&x_, &y_})
            box->SetUp(*this, InputFilter::SignedDecimal, {-largest, largest, 0.25}, decimals);
        for (MeasureBox* box : {&width_, &height_})
            box->SetUp(*this, InputFilter::SignedDecimal, {0.1, largest, 0.25}, decimals);
        align_target_.Fill({text::ToPage, text::ToSelection});
    }

    void OnChanges(Changes changes) override
    {
        if (changes.Has(Change::Selection | Change::Units | Change::Switches))
            DataToControls();
        else if (changes.Has(Change::Dragged) && IsVisible())
            RefreshValues();
    }

    void DataToControls() override
    {
        const CVX_VornSelection* selection = GetCountedSelection();
        align_target_.Present(GetPreferences().align_to_page ? 0 : 1);
        RefreshValues();
        if (selection)
            SetChecked(item::KeepProportions, selection->GetKeepAspectRatio().value_or(true));
        for (const ItemId id : {item::X, item::Y, item::Width, item::Height, item::KeepProportions, item::AlignTarget})
            EnableItem(id, selection != nullptr);
        for (const IconButton& button : buttons)
            EnableItem(button.item, selection != nullptr);
    }

    void RefreshValues()
    {
        const CVX_VornSelection* selection = GetCountedSelection();
        for (MeasureBox* box : {&x_, &y_, &width_, &height_}) {
            box->SetUnit(MeasureUnitOf(workspace_.GetUnits()));
            if (!selection)
                box->PresentText({});
        }
        if (!selection)
            return;
        const Bounds bounds = InInches(selection->GetBounds());
        const double width = bounds.right - bounds.left, height = bounds.bottom - bounds.top;
        const double factor = UnitFactor(workspace_.GetUnits());
        x_.Present((bounds.left + GetReferenceParts().x * width) * factor, decimals);
        y_.Present((bounds.top + GetReferenceParts().y * height) * factor, decimals);
        width_.Present(width * factor, decimals);
        height_.Present(height * factor, decimals);
    }

    bool OnValueChanged(int, CVX_Control& control) override
    {
        if (control == reference_)
            RefreshValues();
        for (MeasureBox* box : {&x_, &y_, &width_, &height_}) {
            const std::optional<double> value = control == *box ? box->TakeInput() : std::nullopt;
            if (!value || !GetCountedSelection())
                continue;
            const double inches = std::clamp(*value, -largest, largest) / UnitFactor(workspace_.GetUnits());
            if (box == &x_ || box == &y_)
                ApplyPosition(box == &x_, inches);
            else
                ApplySize(box == &width_, inches > 0 ? inches : 0.01);
            RefreshValues();
        }
        return true;
    }

    static bool IsSame(double a, double b) { return std::abs(a - b) < 1e-9; } // but for the change of units

    void ApplyPosition(bool horizontal, double place)
    {
        EditScope edit{workspace_, text::MoveObject, Record::Transforms};
        const Bounds now = InInches(edit.Selection().GetBounds());
        const double left = place - GetReferenceParts().x * (now.right - now.left);
        const double top = place - GetReferenceParts().y * (now.bottom - now.top);
        if (horizontal ? IsSame(left, now.left) : IsSame(top, now.top))
            return;
        if (horizontal)
            edit.Selection().SetLeft(left);
        else
            edit.Selection().SetTop(top);
    }

    void ApplySize(bool horizontal, double size)
    {
        EditScope edit{workspace_, text::ScaleObject, Record::Transforms};
        CVX_VornSelection& selection = edit.Selection();
        const Bounds before = InInches(selection.GetBounds());
        double width = 0, height = 0;
        selection.GetSize(width, height);
        if (IsSame(std::exchange(horizontal ? width : height, size), size))
            return;
        selection.Resize(width, height, IsChecked(item::KeepProportions), false);
        selection.MoveTo(before.left, before.top);
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        using S = CVX_VornSelection;
        if (!GetCountedSelection() || (notice != Notice::Chosen && notice != Notice::Clicked))
            return false;
        switch (id) {
        case item::NudgeLeft: Nudge(&S::MoveLeft); break;
        case item::NudgeRight: Nudge(&S::MoveRight); break;
        case item::NudgeUp: Nudge(&S::MoveUp); break;
        case item::NudgeDown: Nudge(&S::MoveDown); break;
        case item::AlignLeft: Align(&S::AlignLeft); break;
        case item::AlignCenter: Align(&S::AlignHorizontalCenter); break;
        case item::AlignRight: Align(&S::AlignRight); break;
        case item::AlignTop: Align(&S::AlignTop); break;
        case item::AlignMiddle: Align(&S::AlignVerticalCenter); break;
        case item::AlignBottom: Align(&S::AlignBottom); break;
        case item::RotateClockwise: Rotate(-45); break;
        case item::RotateCounterClockwise: Rotate(45); break;
        case item::FlipHorizontal: return workspace_.RunCommand(command::FlipHorizontal);
        case item::FlipVertical: return workspace_.RunCommand(command::FlipVertical);
        case item::KeepProportions:
            if (EditScope edit{workspace_, text::KeepProportions, Record::Appearance}) {
                edit.Selection().SetKeepAspectRatio(IsChecked(id));
                edit.MarkChanged();
            }
            break;
        case item::AlignTarget:
            return workspace_.RunCommand(align_target_.GetCurSel() == 0 ? command::AlignToPage
                                                                        : command::AlignToSelection);
        default: return false;
        }
        return true;
    }

    void Nudge(void (CVX_VornSelection::*move)(double))
    {
        EditScope edit{workspace_, text::MoveObject, Record::Transforms};
        (edit.Selection().*move)(GetPreferences().nudge_increment);
    }

    void Align(void (CVX_VornSelection::*align)(const Bounds&))
    {
        EditScope edit{workspace_, text::MoveObject, Record::Transforms};
        if (GetPreferences().align_to_page)
            (edit.Selection().*align)(edit.Page().GetProject().GetDisplayedCutArea());
        else if (edit.Selection().Objects().size() > 1)
            (edit.Selection().*align)(InInches(edit.Selection().GetBounds()));
    }

    void Rotate(double angle)
    {
        EditScope edit{workspace_, text::RotateObject, Record::Transforms};
        double x = 0, y = 0;
        edit.Selection().GetCenter(x, y);
        edit.Selection().SetPivot(x, y);
        edit.Selection().RotateAboutCenter(angle);
    }

    MeasureBox x_, y_, width_, height_;
    CVX_VornControlPropertiesPosition reference_;
    ChoiceList align_target_;
};

} // namespace

std::unique_ptr<PropertySection> MakePosSizeSection(CVX_VornWorkspaceUI& workspace)
{
    return std::make_unique<CVX_VornPropertiesSectionUI4PosSize>(workspace);
}
