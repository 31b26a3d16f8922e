#include "ui/cut/window/cut_settings_dialog.h"

#include "cutting/catalogue/cutter_brand.h"
#include "cutting/jobs/cut_job_list.h"
#include "document/project/project.h"
#include "resources/dialogs/cut.h"
#include "resources/icons.h"
#include "resources/strings/cut_window.h"
#include "resources/strings/cutting.h"
#include "ui/cut/cut_preparation.h"
#include "ui/cut/dialogs/cut_order_dialog.h"
#include "ui/cut/dialogs/save_cut_dialog.h"
#include "ui/cut/machine_families.h"
#include "ui/cut/preview/preview_frame.h"
#include "ui/cut/window/cut_pane.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/toolkit/controls/tab.h"
#include "ui/toolkit/message_box.h"

#include <algorithm>

namespace {

constexpr int margin = 12, gap = 8; // pixels, as in the templates
constexpr int general_page = 0, color_page = 1, tiles_page = 2;

class CVX_VornCutSettings2Dialog final : public CVX_Dialog, private CutPaneHost {
public:
    explicit CVX_VornCutSettings2Dialog(const CutContext& cut) : cut_(cut), frame_(cut) {}

private:
    using enum dialog::cut_settings::Item; // the other buttons have their end codes as numbers

    // ---- For the panes ----

    const CutContext& GetCut() const override { return cut_; }
    void EndWithCode(int code) override { EndModal(code); }

    void OnModelChanged() override
    {
        frame_.preview.CreateMatPainter();
        frame_.preview.FitToView();
        ShowButtons(cut_.GetSettings().GetPrintCutMode() != PrintCutMode::None);
        LayOut();
    }

    void RefreshPreview() override
    {
        if (UpdateCutJobs(cut_))
            panes_[color_page]->DataToControls();
        CollectShownObjects();
        ShowNotes();
        frame_.preview.Refresh();
    }

    bool IsChosen(const CVX_VornObject& object) const
    {
        return !cut_.jobs.choices.selection_only || object.IsSelected();
    }

    int32_t UsedHolderOf(const CVX_VornObject& object) const
    {
        return HolderOf(object) < cut_.GetSettings().GetToolCount() ? HolderOf(object) : 0;
    }

    bool IsTaken(const CVX_VornObject& object) const // by the tool that it is for
    {
        return cut_.jobs.choices.by_material || cut_.jobs.IsTakenBy(UsedHolderOf(object), object);
    }

    // Above the preview: a question before each cut would be too much.
    void ShowNotes()
    {
        std::wstring notes;
        constexpr int line_height = 15;
        int lines = 0; // one for each note is enough, and there is room for two
        const auto add = [&](TextId note) {
            notes += (notes.empty() ? L"" : L" ") + ProgramText(note);
            lines = std::min(lines + 1, 2);
        };
        if (print_cut_.HasVisibleStyle() && cut_.project.GetCurrentPage()->printed_marks)
            add(text::PrintCutFindsTheMarks);

        const ObjectLinks& left_out = frame_.preview.data.left_out;
        const auto first = std::ranges::find_if(left_out, [&](const auto* object) { return IsChosen(*object); });
        if (first != left_out.end()) {
            const int32_t other = HolderOf(**first) == 1 ? 0 : 1;
            if (other < cut_.GetSettings().GetToolCount() && cut_.jobs.IsTakenBy(other, **first))
                add(text::GrayLinesAreForTheOtherTool);
            else
                add(IsForBlade(**first) ? text::GrayLinesAreForABlade : text::GrayLinesAreForAPen);
        }

        const CutChoices& choices = cut_.jobs.choices;
        const auto is_cut = [&](const CVX_VornObject* object) { return IsChosen(*object) && IsTaken(*object); };
        const auto count_colors = [&](const auto& has_object) {
            return std::ranges::count_if(cut_.jobs.color_groups.GetGroups(), [&](const auto& group) {
                return group->enabled && std::ranges::any_of(group->objects, has_object);
            });
        };
        const auto draws_colors = [&](int32_t holder) { // in one go: only lines to draw have pens of their own
            const CVX_VornCutterSettingsToolData* tool = cut_.GetSettings().GetActiveTool(holder);
            const auto is_drawn = [&](const CVX_VornObject* object) {
                return UsedHolderOf(*object) == holder && IsForBlade(*object) && is_cut(object);
            };
            return tool && tool->GetHolderKind() == HolderKind::Pen && count_colors(is_drawn) > 1;
        };
        int materials[2] = {}; // two holders work together
        for (const auto& group : cut_.jobs.material_groups.GetGroups())
            materials[group->holder == 1] +=
                std::ranges::any_of(group->children, is_cut, [](const auto& leaf) { return leaf->object; });
        if (choices.each_color && count_colors(is_cut) > 1)
            add(text::EachColorIsCutByItself);
        else if (choices.by_material && std::ranges::max(materials) > 1 &&
                 (choices.each_material || !cut_.GetSettings().HasOption(ModelOption::MergeCutObjects)))
            add(text::EachMaterialIsCutByItself);
        else if (choices.each_pen && !choices.by_material && (draws_colors(0) || draws_colors(1)))
            add(text::OnePenDrawsAllColors);
        notes_.SetText(notes);
        notes_.Show(!notes.empty());
        notes_.SetHeight(lines * line_height);
        LayOut();
    }

    void CollectShownObjects()
    {
        const CutChoices& choices = cut_.jobs.choices;
        CVX_VornControlCutPreviewData& data = frame_.preview.data;
        data.selected_only = choices.selection_only;
        data.object_set = cut_.jobs.object_set;
        data.objects = cut_.jobs.color_groups.GetEnabledPathsAsStacked(); // else one color would hide another
        const auto left_out =
            std::ranges::stable_partition(data.objects, [&](const auto* object) { return IsTaken(*object); });
        data.left_out.assign(left_out.begin(), left_out.end());
        data.objects.erase(left_out.begin(), left_out.end());
        data.whole_cut.clear();
        data.on_material.reset();
        const bool in_place = cut_.jobs.IsCutInPlace();
        const Bounds design = in_place ? cut_.jobs.GetDesignBounds() : cut_.jobs.GetChosenBounds();
        const bool is_one_sheet = in_place || !(choices.each_color || choices.by_material);
        if (is_one_sheet && (design.Width() > 0 || design.Height() > 0))
            data.on_material = design;
        if (cut_.GetSettings().GetToolCount() >= 2) {
            data.whole_cut = data.objects;
            data.KeepTool(cut_.GetSettings().GetCurrentTool());
        }
    }

    // ---- Opening ----

    void BindControls() override
    {
        tabs_.Attach(Tabs, *this);
        notes_.Attach(Notes, *this);
        frame_.Attach(*this, {Preview, VerticalBar, HorizontalBar, {ZoomIn, ZoomOut, ZoomToDesign, ZoomToMat}});
        print_cut_.Attach(end_code::PrintAndCut, *this);
        save_.Attach(end_code::SaveToFile, *this);
        set_origin_.Attach(end_code::SetOrigin, *this);
        calibrate_.Attach(end_code::EditCalibration, *this);
        cut_order_.Attach(CutOrder, *this);
        cancel_.Attach(IDCANCEL, *this);
        cut_button_.Attach(Cut, *this);
    }

    void InitControls() override
    {
        cut_button_.SetIconById(icon::CutWithCutter);
        ShowButtons(cut_.GetCutter().GetCapabilities().Has(Capability::PrintCut));
        AddPane(CreateGeneralPane(*this), text::General);
        AddPane(CreateCutByColorPane(*this), text::CutByColor);
        if (OffersTiles(*cut_.project.GetCurrentPage()))
            AddPane(CreateTilesPane(*this), text::Tiles);
        GrowToPanes();
    }

    void AddPane(std::unique_ptr<CutPane> made, TextId title)
    {
        CutPane& pane = *panes_.emplace_back(std::move(made));
        pane.CreateChild(pane.GetTemplate(), nullptr, *this, true);
        tabs_.AddDialogPageById(pane, title);
    }

    void DataToControls() override
    {
        for (const std::unique_ptr<CutPane>& pane : panes_)
            pane->DataToControls();
        RefreshPreview();
        frame_.preview.ZoomToMat();
    }

    void ShowButtons(bool print_and_cut)
    {
        const CVX_VornCutter& cutter = cut_.GetCutter();
        print_cut_.Show(print_and_cut && FindPrintCutDialog(cut_.GetCutter()) != CutDialog::None);
        save_.Show(cutter.GetCapabilities().Has(Capability::SaveToFile));
        set_origin_.Show(cutter.GetCapabilities().Has(Capability::SetOrigin));
        calibrate_.Show(IsSilhouette(cutter.brand.id));
        cut_button_.Show(!cutter.GetCapabilities2().Has(Capability2::NoCutButton));
    }

    // ---- The layout ----

    void GrowToPanes()
    {
        constexpr int edge = 2, smallest_preview = 420, wide_preview = 520;
        const CVX_Rect tabs = tabs_.GetScreenRect();
        SIZE needed;
        for (const std::unique_ptr<CutPane>& pane : panes_) {
            const CVX_Rect area = pane->GetScreenRect();
            needed = {std::max(needed.cx, area.right - tabs.left + edge),
                      std::max(needed.cy, area.bottom - tabs.top + edge)};
        }
        needed.cy = std::max(needed.cy, smallest_preview);
        tabs_.SetRect({margin, margin, margin + needed.cx, margin + needed.cy});
        least_size_ = {margin + needed.cx + gap + std::min(needed.cy, wide_preview) + margin,
                       margin + needed.cy + gap + cut_button_.GetHeight() + margin};
        SetSmallestSize(least_size_);
        const CVX_Rect window = GetScreenRect();
        SetSize(window.Width() + least_size_.cx - GetSize().cx, window.Height() + least_size_.cy - GetSize().cy);
        CenterInWindow(GetParentWindow());
        LayOut();
    }

    void OnSize(int, int) override { LayOut(); }

    void LayOut()
    {
        if (least_size_.cx == 0)
            return;
        const int right = std::max(GetSize().cx, least_size_.cx) - margin;
        const int bottom = std::max(GetSize().cy, least_size_.cy) - margin;
        const int row_top = bottom - cut_button_.GetHeight();
        tabs_.SetHeight(row_top - gap - margin);
        frame_.SetArea({tabs_.GetRectInParent().right + gap, margin, right, row_top - gap});
        const CVX_Rect zoom = Item(ZoomToMat).GetRectInParent();
        const int note_top = (zoom.top + zoom.bottom - notes_.GetHeight()) / 2;
        notes_.SetRect({zoom.right + gap, note_top, right, note_top + notes_.GetHeight()});

        const auto put = [&](CVX_Control& button, int left) {
            button.SetPosition(left, (row_top + bottom - button.GetHeight()) / 2);
            return button.HasVisibleStyle() ? button.GetWidth() + gap : 0;
        };
        int left = margin, end = right;
        for (CVX_Control* button : {&print_cut_, &save_, &set_origin_, &calibrate_, &cut_order_})
            left += put(*button, left);
        for (CVX_Control* button : {&cut_button_, &cancel_})
            end -= put(*button, end - button->GetWidth());
    }

    // ---- Leaving ----

    bool ControlsToData() override
    {
        return std::ranges::all_of(panes_,
                                   [](const std::unique_ptr<CutPane>& pane) { return pane->ControlsToData(); }) &&
               FormCutJobs(cut_, *this);
    }

    bool AskAboutRest()
    {
        const CutChoices& choices = cut_.jobs.choices;
        if (choices.tiles || !ReachesBeyondMat(*cut_.project.GetCurrentPage(), choices.selection_only))
            return true;
        const CVX_MessageBox box = {.owner = *this,
                                    .style = MB_YESNOCANCEL | MB_ICONWARNING,
                                    .yes_text = ProgramText(text::CutAnyway),
                                    .no_text = ProgramText(text::Tiles_62114)};
        const int answer = ShowMessageBoxById(box, text::CutSession, text::PartOfTheDesignLiesOutside);
        if (answer == IDNO) {
            cut_.project.cut_ticks.tiles = tiles_for_now_ = true;
            RefreshPreview();
            panes_[tiles_page]->DataToControls();
            tabs_.SelectPage(tiles_page);
        }
        return answer == IDYES;
    }

    bool MayEndWith(int button)
    {
        switch (button) {
        case IDCANCEL:
        case end_code::EditCalibration:
            if (tiles_for_now_) // the next design that is too long is asked about again
                cut_.project.cut_ticks.tiles = false;
            return true;
        case Cut: return AskAboutRest() && ControlsToData();
        case end_code::SetOrigin: return ControlsToData();
        case end_code::PrintAndCut: return panes_[general_page]->ControlsToData();
        case end_code::SaveToFile:
            return AskAboutRest() && ControlsToData() && RunSaveCutDialog(cut_, *this) && FormCutJobs(cut_, *this);
        default: return false; // Enter in an edit box starts no machine
        }
    }

    bool OnCommand(ItemId id, Notice) override
    {
        if (id == CutOrder)
            RunCutOrderDialog(cut_, *this);
        else if (!frame_.OnCommand(id) && MayEndWith(id))
            EndModal(id == Cut ? IDOK : id);
        return true;
    }

    bool OnClose() override { return OnCommand(IDCANCEL, Notice::Clicked); }
    bool OnKeyDown(UINT key) override
    {
        return tabs_.GetSelectedPage() == general_page && panes_[general_page]->OnKeyDown(key);
    }

    const CutContext cut_;
    CutPreviewFrame frame_;
    CVX_ControlTab tabs_;
    CVX_ControlStaticText notes_;
    CVX_ControlButton print_cut_, save_, set_origin_, calibrate_, cut_order_, cancel_, cut_button_;
    std::vector<std::unique_ptr<CutPane>> panes_; // by their pages
    SIZE least_size_;                             // of the client area
    bool tiles_for_now_ = false;                  // ticked by the question
};

} // namespace

std::unique_ptr<CVX_Dialog> CreateCutSettingsDialog(const CutContext& cut)
{
    return std::make_unique<CVX_VornCutSettings2Dialog>(cut);
}
