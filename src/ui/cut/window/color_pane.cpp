// The tab "Cut By Color": which colors are cut, in which order, and whether each is a job of its own.

#include "cutting/jobs/cut_job_list.h"
#include "document/pictures/pattern_fill.h"
#include "foundation/settings/preferences.h"
#include "imaging/image.h"
#include "rendering/object_previews.h"
#include "resources/dialogs/cut_panes.h"
#include "resources/strings/cutting.h"
#include "ui/cut/controls/choice_lists.h"
#include "ui/cut/window/cut_order_list.h"
#include "ui/cut/window/cut_pane.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/message_box.h"

#include <algorithm>

namespace {

using Group = CVX_VornCutColorGroup;

class CVX_VornControlCutColors final : public CutOrderList {
public:
    explicit CVX_VornControlCutColors(CutPaneHost& host)
        : CutOrderList(L"WNDCLASS_CONTROLCUTCOLORS", 32), host_(host), groups_(host.GetCut().jobs.color_groups)
    {
    }

    int current = -1;

private:
    static constexpr int swatch_width = 20, thumbnail_size = 26;

    Group& GetGroup(int row) const { return *groups_.GetGroups()[row]; }
    int GetCount() const override { return static_cast<int>(groups_.GetGroups().size()); }
    bool IsChecked(int row) const override { return GetGroup(row).enabled; }
    int GetCurrent() const override { return current; }
    void SetCurrent(int row) override { current = row; }
    SIZE GetPictureSize() const override { return {swatch_width + thumbnail_size, thumbnail_size}; }

    void DrawPicture(int row, CVX_GraphicsContext& context) const override
    {
        const Group& group = GetGroup(row);
        const CVX_Rect swatch = {0, 0, swatch_width, thumbnail_size};
        context.FillAll(theme::Gray(0xFF));
        if (group.kind == Group::Kind::Color) {
            context.FillRect(swatch, group.color.ToColorRef());
        } else if (group.kind == Group::Kind::NoColor) {
            context.SetSourceRgb(RGB(255, 0, 0));
            context.MoveTo({0, 0});
            context.LineTo({swatch_width, thumbnail_size});
            context.Stroke();
        } else if (CVX_Image picture; group.pattern && group.pattern->LoadSwatch(picture)) {
            picture.Resize(swatch_width, thumbnail_size, false);
            context.DrawImage(picture, 0, 0);
        }
        context.FillRect({swatch_width - 1, 0, swatch_width, thumbnail_size}, theme::Edge);
        DrawObjectsInRect(group.objects, context, {swatch_width + 2, 2, context.Width() - 2, thumbnail_size - 2});
    }

    void Toggle(int row) override
    {
        GetGroup(row).enabled = !GetGroup(row).enabled;
        host_.RefreshPreview();
    }

    void Move(int from, int to) override
    {
        groups_.Move(from, to);
        current = from < to ? to - 1 : to;
        host_.RefreshPreview();
    }

    CutPaneHost& host_;
    CUT_COLOR_GROUPS& groups_;
};

class CVX_VornCutSettings2Pane_CutByColor final : public CutPane {
public:
    explicit CVX_VornCutSettings2Pane_CutByColor(CutPaneHost& host)
        : host_(host), groups_(host.GetCut().jobs.color_groups), colors_(host)
    {
    }

private:
    using enum dialog::color_pane::Item;

    DialogId GetTemplate() const override { return dialog::color_pane::Template; }

    void BindControls() override
    {
        color_source_.Attach(ColorSource, *this);
        job_mode_.Attach(JobMode, *this);
        colors_.Attach(Colors, ScrollBar, *this);
        check_all_.Attach(CheckAll, *this);
        FillList(color_source_, LoadTexts({text::FillColor, text::StrokeColor}));
        FillList(job_mode_, LoadTexts({text::CutEachColorSeparatelySeparateJobs, text::CutAllColorsSingleJob}));
    }

    void DataToControls() override
    {
        color_source_.SetCurSel(groups_.UsesStrokeColor());
        job_mode_.SetCurSel(GetPreferences().cutcolor_j ? 0 : 1);
        check_all_.SetChecked(std::ranges::all_of(groups_.GetGroups(), &Group::enabled));
        colors_.current = -1;
        colors_.Reload();
    }

    bool ControlsToData() override
    {
        if (!groups_.HasEnabledGroup())
            ShowErrorMessageById(*this, text::Error, text::ThereAreNoShapesToCut);
        return groups_.HasEnabledGroup();
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (id == CheckAll) {
            for (const std::unique_ptr<Group>& group : groups_.GetGroups())
                group->enabled = check_all_.IsChecked();
            colors_.Invalidate();
            host_.RefreshPreview();
        } else if (id == JobMode && notice == Notice::Chosen) {
            GetPreferences().cutcolor_j = job_mode_.GetCurSel() == 0;
            host_.RefreshPreview();
        } else if (id == ColorSource && notice == Notice::Chosen) {
            OnColorSourceChanged();
        } else {
            return false;
        }
        return true;
    }

    void OnColorSourceChanged()
    {
        const bool by_stroke = color_source_.GetCurSel() == 1;
        GetPreferences().cutcolor_c = by_stroke ? CutColor::Stroke : CutColor::Fill;
        if (!groups_.SetUseStrokeColor(by_stroke))
            return;
        DataToControls();
        host_.RefreshPreview(); // all new groups are enabled
    }

    CutPaneHost& host_;
    CUT_COLOR_GROUPS& groups_;
    CVX_ControlDropList color_source_, job_mode_;
    CVX_VornControlCutColors colors_;
    CVX_ControlCheckBox check_all_;
};

} // namespace

std::unique_ptr<CutPane> CreateCutByColorPane(CutPaneHost& host)
{
    return std::make_unique<CVX_VornCutSettings2Pane_CutByColor>(host);
}
