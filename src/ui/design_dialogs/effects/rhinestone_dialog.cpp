#include "document/effects/stone_shapes.h"
#include "document/objects/object_tree.h"
#include "resources/dialogs/effects.h"
#include "resources/strings/design.h"
#include "resources/strings/effects.h"
#include "ui/design_dialogs/effect_dialogs.h"
#include "ui/design_dialogs/effects/appearance_dialog.h"
#include "ui/design_dialogs/effects/rhinestone_sizes.h"
#include "ui/design_dialogs/previews/object_preview.h"
#include "ui/toolkit/controls/list_view.h"

#include <algorithm>

namespace {

// The shapes that stones can have, of which the user picks one.
class CVX_VornControlRhinestoneStones : public DrawnControl {
public:
    CVX_VornControlRhinestoneStones() : DrawnControl(L"WNDCLASS_CONTROLVORNSTONES") {}

    const CVX_VornObject* GetCurrentStone() const { return current_; }
    void SetCurrentStone(const CVX_VornObject* stone) // none: the first
    {
        current_ = stone || shapes_.empty() ? stone : shapes_.front().get();
        Invalidate();
    }

private:
    static constexpr int cell = 40;
    int GetColumns() const { return std::max(GetWidth() / cell, 1); }

    void OnPaint(HDC dc) override
    {
        constexpr int padding = 6;
        CVX_GraphicsContext picture;
        picture.Create(GetWidth(), GetHeight(), SurfaceKind::Window);
        picture.FillAll(PreviewPaper);
        for (int i = 0; i < std::ssize(shapes_); i++) {
            const int x = i % GetColumns() * cell, y = i / GetColumns() * cell;
            shapes_[i]->DrawPreview(picture, {x + padding, y + padding, x + cell - padding, y + cell - padding},
                                    nullptr, 0);
            cairo_set_line_width(picture.Cairo(), 2);
            if (shapes_[i].get() == current_)
                picture.StrokeRect({x + 2, y + 2, x + cell - 2, y + cell - 2}, theme::Accent);
        }
        PresentPreview(picture, dc, [](CVX_GraphicsContext&) {});
    }

    void OnLButtonDown(int x, int y, UINT) override
    {
        const int index = y / cell * GetColumns() + x / cell;
        if (x / cell < GetColumns() && index >= 0 && index < std::ssize(shapes_))
            SetCurrentStone(shapes_[index].get());
    }

    const std::vector<ObjectPtr>& shapes_ = GetStoneShapes().shapes;
    const CVX_VornObject* current_ = nullptr;
};

const CVX_RhinestoneSettings* FindFirstSettings(const ObjectLinks& objects)
{
    for (const CVX_VornObject* object : objects) {
        if (const CVX_RhinestoneSettings* settings =
                object->Children().empty() ? object->GetRhinestoneSettings() : FindFirstSettings(ChildrenOf(*object)))
            return settings;
    }
    return nullptr;
}

int FindSizeRow(double size)
{
    const auto* row = std::ranges::lower_bound(RhinestoneSizes, size, {}, &CVX_RhinestoneSizeRow::size);
    return row == std::end(RhinestoneSizes) ? 0 : static_cast<int>(row - RhinestoneSizes);
}

class CVX_VornRhinestoneDialog : public AppearanceDialog {
public:
    explicit CVX_VornRhinestoneDialog(CVX_VornWorkspaceUI& workspace)
        : AppearanceDialog(workspace, dialog::rhinestone::Template, text::Rhinestones)
    {
    }

private:
    using enum dialog::rhinestone::Item;

    void BindControls() override
    {
        if (const CVX_RhinestoneSettings* found = FindFirstSettings(Selection().Objects()))
            settings_ = *found;
        const auto bind_millimeters = [this](ItemId id, double& value) {
            return &Value(id, Bind(value), MeasureUnit::Millimeter, 1, 2)
                        .Arrows({0.001, 99, 0.1})
                        .Positive()
                        .ClampedToArrows();
        };
        size_ = bind_millimeters(Size, settings_.sizemm);
        spacing_ = bind_millimeters(Spacing, settings_.spacingmm);
        const auto show_adjustment = [this] { ShowItems({Adjustment, ThresholdLabel, Threshold}, settings_.aa); };
        Check(FillShape, settings_.fill);
        Check(Adjust, settings_.aa, show_adjustment);
        Choice(Adjustment, settings_.adjustment, {text::DecreaseIncrease, text::Decrease, text::Increase});
        Number(Threshold, settings_.threshold).Arrows({0, 100, 1}).ClampedToArrows();
        Button(PreviewButton, [this] { UpdatePreview(); });
        show_adjustment();
        stones_.Attach(Stones, *this);
        stones_.SetCurrentStone(settings_.stone);
        FillSizeTable();
    }

    void FillSizeTable()
    {
        sizes_.Attach(Sizes, *this);
        sizes_.AddColumnById(text::StoneSize, 80);
        sizes_.AddColumnById(text::PearlPlate, 80);
        sizes_.AddColumn(L"mm", 100);
        sizes_.AddColumnById(text::Inch, 100);
        for (const CVX_RhinestoneSizeRow& row : RhinestoneSizes) {
            const int index = sizes_.InsertItem({.index = sizes_.GetItemCount(), .text = row.stone_size});
            int column = 1;
            for (const wchar_t* text : {row.pearl_plate, row.millimeters, row.inches})
                sizes_.SetItem({.index = index, .column = column++, .text = text});
        }
        const int row = FindSizeRow(settings_.sizemm);
        sizes_.SelectItem(row);
        sizes_.ScrollToTop(std::max(row - 2, 0));
    }

    // A row is picked by the mouse or by the keys.
    void OnRowClicked(ItemId, int) override { TakeListedSize(); }
    void OnRowChanged(ItemId, RowChange, int) override { TakeListedSize(); }

    void TakeListedSize()
    {
        if (!sizes_.HasFocus())
            return;
        if (const int row = sizes_.GetSelectedIndex(); row >= 0) {
            settings_.sizemm = RhinestoneSizes[row].size;
            ShowSetting(Size);
        }
    }

    bool Apply() override // nothing while a box holds no number
    {
        return size_->IsEdited() || spacing_->IsEdited() || AppearanceDialog::Apply();
    }

    bool ApplyToSelection() override
    {
        CVX_RhinestoneSettings applied = settings_;
        applied.stone = stones_.GetCurrentStone();
        if (!applied.aa) {
            applied.adjustment = CVX_RhinestoneSettings().adjustment;
            applied.threshold = CVX_RhinestoneSettings().threshold;
        }
        int count = 0;
        const auto apply = [&](CVX_VornSelection& selection) { selection.ApplyRhinestoneSettings(&applied, &count); };
        const bool finished = ComputeChange(apply);
        Item(StoneCount).SetText(std::to_wstring(finished ? count : 0));
        return finished;
    }

    CVX_RhinestoneSettings settings_;
    ValueBox *size_ = nullptr, *spacing_ = nullptr;
    CVX_ControlListView sizes_;
    CVX_VornControlRhinestoneStones stones_;
};

} // namespace

void OnRhinestones(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornRhinestoneDialog(workspace).Run();
}
