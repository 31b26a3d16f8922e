#include "ui/cut/dialogs/job_dialog.h"

#include "cutting/catalogue/cutter_brand.h"
#include "cutting/jobs/cut_job_list.h"
#include "foundation/language.h"
#include "imaging/image.h"
#include "platform/windows/interruption.h"
#include "resources/dialogs/cut.h"
#include "resources/strings/cutting.h"
#include "ui/cut/dialogs/tool_dialog.h"
#include "ui/cut/preview/preview_frame.h"
#include "ui/toolkit/control_anchors.h"
#include "ui/toolkit/controls/image_control.h"
#include "ui/workspace/workspace.h"

#include <algorithm>

namespace {

// Edits copies of the job's tools.
class CVX_VornCutColorJobDialog4 : public ToolDialog {
public:
    CVX_VornCutColorJobDialog4(const CutContext& cut, int position, ToolTrial& trial)
        : ToolDialog(cut), position_(position), job_(*cut.jobs.jobs[position]), trial_(trial), frame_(cut)
    {
        controls_.read_only = job_.flags.Has(JobFlag::Material) || job_.flags.Has(JobFlag::Continues);
        controls_.tool_list_locked = !job_.flags.Has(JobFlag::BothHolders);
        controls_.tool_kind_locked = true;
        const auto is_pen = [](const auto& tool) { return tool.GetHolderKind() == HolderKind::Pen; };
        draws_only_ = std::ranges::all_of(job_.tool_data, is_pen);
        // A job for both holders begins with what is drawn.
        controls_.initial_holder =
            job_.flags.Has(JobFlag::BothHolders) && is_pen(job_.tool_data[1]) ? 1 : job_.tool_data[0].holder;
        controls_.trial = &trial_;
        trial_.TakeTools(job_.tool_data[0], job_.tool_data[1]);
        // A tool without a preset would get the values of the custom one, in place of those that the user has chosen.
        for (CVX_VornCutterSettingsToolData& tool : trial_.tools) {
            const CVX_VornCutterSettingsToolData* chosen =
                is_pen(tool) ? cut.GetSettings().GetDrawTool(tool.holder) : cut.GetSettings().GetCutTool(tool.holder);
            if (chosen && !tool.GetMaterialPreset())
                tool.RememberMaterialPreset(chosen->GetMaterialPreset());
        }
    }

private:
    using enum dialog::job_of_knk_force::Item;

    void BindControls() override
    {
        ToolDialog::BindControls();
        frame_.Attach(*this, {Preview, VerticalBar, HorizontalBar, {ZoomIn, ZoomOut, ZoomToDesign, ZoomToMat}});
        cut_color_.Attach(CutColor, *this);
        pen_color_.Attach(PenColor, *this);
        cut_button_.Attach(end_code::CutJob, *this);
    }

    void InitControls() override
    {
        constexpr int gap = 12;
        if (position_ > 0) // a second press on "Skip Job" isn't for it
            HoldInputBack(time_to_see);
        const CVX_Rect button = cut_button_.GetRectInParent();
        first_size_ = GetSize();
        first_preview_ = {frame_.GetPosition().x, frame_.GetPosition().y, button.right, button.top - gap};
        for (const ItemId item : {end_code::SkipJob, end_code::Stop, end_code::CutJob})
            anchors_.Add(Item(item), anchor::MoveX | anchor::MoveY);
        frame_.SetArea(first_preview_);
    }

    void OnSize(int width, int height) override
    {
        if (first_preview_.IsEmpty())
            return;
        const int dx = std::max(width - first_size_.cx, 0), dy = std::max(height - first_size_.cy, 0);
        anchors_.ApplyControlAnchors(dx, dy);
        frame_.SetArea(
            {first_preview_.left, first_preview_.top, first_preview_.right + dx, first_preview_.bottom + dy});
    }

    void DataToControls() override
    {
        Item(Number).SetText(Format(ProgramText(text::JobOf), position_ + 1, static_cast<int>(cut_.jobs.jobs.size())));
        Item(Name).SetText(job_.name.empty() ? TranslateName(L"<Default>") : job_.name);
        ShowColors();
        controls_.LoadToolData();
        OnToolDataShown();

        CVX_VornControlCutPreviewData& data = frame_.preview.data;
        job_.CollectCutObjects(data.objects);
        data.on_material = job_.GetMirroredArea();
        frame_.preview.ZoomToMat();
    }

    void ShowColors()
    {
        CVX_Image swatch;
        if (swatch.Allocate(cut_color_.GetWidth(), cut_color_.GetHeight(), 24)) {
            job_.DrawSwatch(swatch);
            cut_color_.SetImage(swatch);
        }
        for (const ItemId item : {CutColorLabel, CutColor})
            Item(item).Show(job_.flags.Has(JobFlag::Color));

        for (const ItemId item : {PenColorLabel, PenColor, PenName})
            Item(item).Show(job_.pen.has_value());
        cut_button_.SetTextById(draws_only_ ? text::Draw : text::Cut);
        if (!job_.pen)
            return;
        pen_color_.FillColor(job_.pen->color);
        const std::wstring set_name = job_.pen->set_name.ToStdString();
        Item(PenName).SetText(TranslateName(job_.pen->name.ToStdString()) +
                              (set_name.empty() ? L"" : L" / " + set_name));
    }

    void OnToolDataShown() override
    {
        ToolDialog::OnToolDataShown();
        for (const ItemId item : {CutLineType, BladeList, LineUsage, PromptForPen}) // the jobs were formed by these
            Item(item).Enable(false);
    }

    bool ControlsToData() override
    {
        if (controls_.read_only)
            return true;
        for (const size_t holder : {0, 1})
            job_.tool_data[holder] = trial_.tools[holder];
        return true;
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (controls_.OnCommand(id, notice) || frame_.OnCommand(id))
            return true;
        if (id == IDCANCEL) // Escape
            id = end_code::Stop;
        if (id == end_code::Stop || id == end_code::SkipJob || (id == end_code::CutJob && ControlsToData()))
            EndModal(id);
        return true;
    }

    bool OnClose() override { return OnCommand(IDCANCEL, Notice::Clicked); }

    const int position_;
    CVX_VornCutJob& job_;
    ToolTrial& trial_;
    bool draws_only_;

    CutPreviewFrame frame_;
    CVX_ControlImage cut_color_, pen_color_;
    CVX_ControlButton cut_button_;
    ControlAnchors anchors_;
    SIZE first_size_;
    CVX_Rect first_preview_;
};

} // namespace

int RunJobDialog(const CutContext& cut, int position, ToolTrial& trial)
{
    return CVX_VornCutColorJobDialog4(cut, position, trial)
        .DoModal(cut.GetCutter().brand.id == Brand::KnkForce ? dialog::job_of_knk_force::Template
                                                             : dialog::job::Template,
                 cut.workspace);
}
