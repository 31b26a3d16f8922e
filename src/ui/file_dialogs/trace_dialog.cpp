// Turns a picture file into outlines on the page. A worker traces while the user tries settings.
#include "document/objects/group.h"
#include "document/pictures/image_object.h"
#include "document/pictures/photograph_size.h"
#include "foundation/settings/preferences.h"
#include "operations/break_apart.h"
#include "operations/tracing/picture_trace.h"
#include "resources/dialogs/files_and_preferences.h"
#include "resources/icons.h"
#include "resources/strings/bars.h"
#include "resources/strings/dialogs.h"
#include "resources/strings/main_window.h"
#include "ui/file_dialogs/checked_dialog.h"
#include "ui/file_dialogs/color_rows.h"
#include "ui/file_dialogs/file_dialogs.h"
#include "ui/file_dialogs/scratch_project.h"
#include "ui/file_dialogs/trace_preview.h"
#include "ui/toolkit/controls/progress_bar.h"
#include "ui/toolkit/controls/tooltips.h"
#include "ui/toolkit/late_result.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/file_choices.h"
#include "ui/workspace/unreadable_file.h"

#include <cmath>

namespace {

using namespace anchor;

constexpr int trace_delay = 300; // milliseconds after the last change
constexpr double smoothest = 1.333;

class CVX_VornAutotrace4Dialog : public CheckedDialog {
public:
    CVX_VornAutotrace4Dialog(CVX_VornWorkspaceUI& workspace, CVX_TraceParams& settings)
        : CheckedDialog(workspace, dialog::trace_image::Template), confirmed_params_(settings)
    {
        params_.mode = static_cast<TraceMode>(std::clamp(GetPreferences().trace_m, 0, 2));
        params_.resamplePercent = std::max(params_.resamplePercent, 100);
    }

private:
    using enum dialog::trace_image::Item;
    using enum dialog::trace_levels::Item;
    using enum dialog::trace_outlines::Item;

    // ---- Controls ----

    void BindControls() override
    {
        palette_list_.Attach(Palette, AddPage(Tabs, dialog::trace_levels::Template, text::Colors));
        AddPage(Tabs, dialog::trace_outlines::Template, text::Outlines);
        BindColorSettings();
        BindOutlineSettings();
        Check(BreakApart, params_.breakApart);
        Check(AddImageLayer, params_.addImageLayer);
        Whole(Opacity, params_.sourceOpacity, 0, 100).Slider(OpacitySlider, 0, 100);
        Check(ShowNodes, params_.showNodes);

        preview_.Attach(Picture, *this);
        preview_.AttachBars(*this, VerticalBar, HorizontalBar);
        preview_.SetOutlines(nullptr);
        preview_.SetLook(params_.sourceOpacity, params_.showNodes);
        preview_.color_event.AddHandler([this](uint32_t color) { TakeColor(color); });
        progress_.Attach(Progress, *this);
        Button(ChooseImage, [this] { OnChooseImage(); });
        Item(ChooseImage).Focus();
        Button(
            ZoomOut, [this] { preview_.ZoomOut(); }, icon::ZoomOut, text::ZoomOut);
        Button(
            ZoomIn, [this] { preview_.ZoomIn(); }, icon::ZoomIn, text::ZoomIn);
        Button(
            ZoomToFit, [this] { preview_.ZoomToPicture(); }, icon::ZoomSelection, text::ZoomToDesign);
        Button(SaveSvg, [this] { OnSaveSvg(); });

        Anchor({Picture}, GrowWidth | GrowHeight);
        Anchor({Tabs}, GrowHeight);
        Anchor({VerticalBar}, MoveX | GrowHeight);
        Anchor({HorizontalBar}, MoveY | GrowWidth);
        Anchor({SaveSvg, Status, BreakApart, AddImageLayer, OpacityLabel, OpacitySlider, Opacity, ShowNodes}, MoveY);
        Anchor({Progress, ZoomOut, ZoomIn, ZoomToFit, IDCANCEL, IDOK}, MoveX | MoveY);
        EnableSettings();
        ShowState();
    }

    void BindColorSettings()
    {
        Choice(Mode, params_.mode, {text::Monochrome, text::ColorLayers, text::SingleColor, text::Outline});
        Whole(Threshold, threshold_, 0, 255).Slider(ThresholdSlider, 0, 255).OnChange([this] {
            params_.threshold = std::min((threshold_ + 0.5) / 255, 1.0);
        });
        Check(UseAlpha, params_.useAlpha);
        Check(HighPass, params_.highPass);
        Whole(HighPassRadius, params_.highPassRadius, 0, 30);
        Color(SingleColor, color_, [this] { params_.colour = color_.ToColorRef(); });
        Decimal(Tolerance, params_.colourTolerance, {0, 255, 1}, 0);
        Whole(ColorCount, params_.colourCount, 2, 255);
        palette_list_.ShowCheckBoxes();
        palette_list_.AddColumn(L"", palette_list_.GetWidth() - theme::ScrollBarWidth - 2);
        Check(StackLayers, params_.stackLayers);
        Check(DropLastLayer, params_.dropLastLayer);
    }

    void BindOutlineSettings()
    {
        Whole(Resample, params_.resamplePercent, 100, 400);
        Check(LowPass, params_.lowPass);
        Whole(LowPassRadius, params_.lowPassRadius, 0, 30);
        Check(Despeckle, params_.despeckle);
        Whole(Smooth, smooth_, 0, 100).OnChange([this] { params_.alphaMax = smooth_ / 100.0 * smoothest; });
        Whole(Detail, detail_, 0, 100).OnChange([this] { params_.turdSize = 100 - detail_; });
        Whole(SingleLine, params_.doubleLineTolerance, 0, 100);
        tooltips_.CreateTooltipWindow(*this);
        tooltips_.AddTooltipById(Item(SingleLine), text::ThresholdToRemoveDoubleLinesWhich);
        Check(Blackout, params_.blackout);
        Choice(Offset, params_.offsetStyle, {text::None, text::Regular, text::Rounded, text::Bevel});
        Inches(OffsetDistance, params_.offsetDistance, 0.001, 10);
        Decimal(Miter, params_.offsetLimit, {0, 10, 0.5}, 1);
        Check(Inset, params_.offsetInward);
    }

    void EnableSettings()
    {
        const bool layers = params_.mode == TraceMode::ColorLayers, single = params_.mode == TraceMode::SingleColor;
        const bool hull = params_.mode == TraceMode::OutlineHull, by_threshold = !layers && !single;
        EnableItems({ThresholdSlider, Threshold, HighPass}, by_threshold);
        EnableItems({UseAlpha}, by_threshold && picture_ && picture_->hasTransparency);
        EnableItems({HighPassRadius}, by_threshold && params_.highPass);
        EnableItems({SingleColor, Tolerance}, single);
        EnableItems({ColorCount, Palette, StackLayers, DropLastLayer}, layers);
        EnableItems({LowPassRadius}, params_.lowPass);
        EnableItems({Despeckle}, !layers);
        EnableItems({Smooth, Detail, Blackout}, !hull);
        EnableItems({SingleLine}, !layers && !hull);
        EnableItems({OffsetDistance, Miter, Inset}, params_.offsetStyle != 0);
    }

    void ShowState()
    {
        const bool busy = IsTracing();
        progress_.SetMarquee(busy);
        progress_.Show(busy);
        EnableItems({ZoomOut, ZoomIn, ZoomToFit}, picture_ != nullptr);
        EnableItems({IDOK, SaveSvg}, picture_ && !when_traced_ && (busy || HasContours()));
        if (busy || !picture_)
            return;
        const CVX_VornObject* outlines = result_.outlines.get();
        const std::wstring text = ProgramText(HasContours() ? text::ContoursNodes
                                              : outlines    ? text::NothingWasFound
                                                            : text::TheImageCouldNotBeTraced);
        Item(Status).SetText(HasContours() ? Format(text, outlines->CountSubpaths(true), outlines->CountNodes(true))
                                           : text);
    }

    bool HasContours() const { return result_.outlines && result_.outlines->CountSubpaths(true) > 0; }

    void OnSettingChanged(ItemId id) override
    {
        EnableSettings();
        if (id == Opacity || id == ShowNodes)
            preview_.SetLook(params_.sourceOpacity, params_.showNodes);
        else if (id != BreakApart && id != AddImageLayer)
            RequestTrace();
    }

    void TakeColor(uint32_t color)
    {
        if (params_.mode != TraceMode::SingleColor)
            return;
        params_.colour = color;
        color_ = CVX_VornColor::FromColorRef(color);
        ShowSetting(SingleColor);
        RequestTrace();
    }

    void ShowPalette()
    {
        std::vector<uint32_t> colors;
        for (const PaletteColor& color : palette_)
            colors.push_back(RGB(color.red, color.green, color.blue));
        is_filling_ = true;
        params_.colourMask.fill(true);
        FillWithColors(palette_list_, colors);
        for (int row = 0; row < std::ssize(colors); row++)
            palette_list_.SetItem({.index = row, .checked = true});
        is_filling_ = false;
    }

    void OnRowChanged(ItemId, RowChange, int) override
    {
        if (is_filling_)
            return;
        const auto before = params_.colourMask;
        for (int row = 0; row < palette_list_.GetItemCount(); row++)
            params_.colourMask[row] = palette_list_.GetItem(row)->checked.value_or(true);
        if (params_.colourMask != before)
            RequestTrace();
    }

    // ---- The picture ----

    void OnChooseImage()
    {
        CVX_FileDialogParams params{.folder = file_.GetFolder()};
        SetImageFilters(params);
        if (const auto chosen = ChooseFilesToOpen(params, *this))
            LoadPicture(chosen->paths.front());
    }

    void OnDropFile(const CVX_FilePath& file, int, int) override { LoadPicture(file); }

    void LoadPicture(const CVX_FilePath& file)
    {
        auto picture = std::make_shared<CVX_Image>();
        PictureSurfaces surfaces;
        const auto read = [&] {
            if (ReadPictureToTrace(file, *picture))
                surfaces.Keep(*picture);
        };
        if (!RunWorker({.parent = *this, .can_cancel = true}, read))
            return;
        if (picture->IsEmpty())
            return ShowUnreadableFile(*this, file);
        preview_.SetPicture(*picture, std::move(surfaces));
        picture_ = std::move(picture);
        file_ = file;
        result_ = {};
        params_.useAlpha = params_.useAlpha && picture_->hasTransparency;
        ShowSetting(UseAlpha);
        Item(ImageName).SetText(Format(L"%s (%d × %d)", file.GetFileName(), picture_->width, picture_->height));
        EnableSettings();
        RequestTrace();
        Item(IDOK).Focus();
    }

    // ---- Tracing ----

    void RequestTrace()
    {
        if (!picture_)
            return;
        tracer_.Cancel();
        when_traced_ = nullptr;
        trace_timer_.Once(trace_delay);
        ShowState();
    }

    void StartTrace()
    {
        trace_timer_.Stop();
        tracer_.Start([picture = picture_, params = params_,
                       palette = palette_] { return TracePicture(*picture, params, palette); },
                      [this](PictureTrace traced) { ShowTrace(std::move(traced)); });
        ShowState();
    }
    bool IsTracing() const { return trace_timer_.IsRunning() || tracer_.IsRunning(); }

    void ShowTrace(PictureTrace traced)
    {
        preview_.SetOutlines(traced.outlines.get());
        result_ = std::move(traced);
        if (!result_.palette.empty() && std::exchange(palette_, result_.palette) != result_.palette)
            ShowPalette();
        const std::function<void()> work = std::exchange(when_traced_, nullptr);
        ShowState();
        if (work)
            work();
    }

    // Once there are outlines by the settings as they are; another change of those calls it off. Meanwhile the dialog
    // stays in use.
    void WhenTraced(std::function<void()> work)
    {
        if (trace_timer_.IsRunning())
            StartTrace();
        if (!tracer_.IsRunning())
            return work();
        when_traced_ = std::move(work);
        ShowState();
    }

    // ---- The result ----

    void OnSaveSvg()
    {
        if (ControlsToData())
            WhenTraced([this] { SaveSvgFile(); });
    }

    void SaveSvgFile()
    {
        if (!HasContours())
            return;
        CVX_FileDialogParams params{.default_extension = L"svg",
                                    .name = file_.GetFileName(path_no_extension) + L".svg"};
        params.filters.AddFileType(L"*.svg");
        const auto chosen = ChooseFileToSave(params, *this);
        if (chosen && !ScratchProject().Export(result_.outlines->Clone(), chosen->paths.front()))
            ShowErrorMessageById(*this, text::Error, text::TheFileCouldNotBeWritten, chosen->paths.front().GetPath());
    }

    static ObjectPtr BreakIntoParts(ObjectPtr outlines)
    {
        CVX_VornObjectUtilsBreakApart breaking;
        breaking.AddObject(outlines.get());
        ObjectPtr parts = breaking.BreakSingle();
        return parts ? std::move(parts) : std::move(outlines);
    }

    ObjectPtr PutOnPicture(ObjectPtr outlines) const
    {
        auto image = std::make_unique<CVX_VornObjectImage>();
        if (!image->SetPictureFromFile(file_))
            return nullptr;
        const bool keeps_ratio = image->GetKeepAspectRatio();
        image->SetKeepAspectRatio(false);
        image->SetSize(picture_->width / double(picture_->dpiX), picture_->height / double(picture_->dpiY));
        image->SetKeepAspectRatio(keeps_ratio);
        image->SetPosition(0, 0);
        image->name = L"Print";

        if (auto* folder = dynamic_cast<CVX_VornObjectGroupFolder*>(outlines.get()))
            outlines = folder->ToGroup();
        outlines->SetFillType(FillType::None);
        outlines->SetCutDrawType(CutDrawType::PrintCutCut); // its line isn't printed
        outlines->name = L"Cut";
        auto group = std::make_unique<CVX_VornObjectGroup>();
        group->AddChild(std::move(image));
        group->AddChild(std::move(outlines));
        return group;
    }

    bool Apply() override
    {
        if (IsTracing()) {
            WhenTraced([this] { OnCommand(IDOK, Notice::Clicked); });
            return false;
        }
        if (!HasContours())
            return false;
        ObjectPtr design = result_.outlines->Clone(); // the preview goes on drawing the others
        const auto make = [&] {
            if (params_.breakApart)
                design = BreakIntoParts(std::move(design));
            if (params_.addImageLayer)
                design = PutOnPicture(std::move(design));
        };
        if (!RunWorker({.parent = *this, .can_cancel = true}, make))
            return false;
        if (!design) {
            ShowUnreadableFile(*this, file_);
            return false;
        }
        design->name = file_.GetFileName();
        FitPhotograph(*design, picture_->dpiX, *workspace_.GetCurrentProject());
        workspace_.AddObject(std::move(design), AddFlag::InView);
        confirmed_params_ = params_;
        if (params_.mode != TraceMode::OutlineHull)
            GetPreferences().trace_m = static_cast<int32_t>(params_.mode);
        return true;
    }

    CVX_TraceParams& confirmed_params_;
    CVX_TraceParams params_ = confirmed_params_;

    // Those that the boxes show otherwise
    int threshold_ = static_cast<int>(params_.threshold * 255);
    int smooth_ = static_cast<int>(std::lround(params_.alphaMax / smoothest * 100));
    int detail_ = 100 - params_.turdSize;
    CVX_VornColor color_ = CVX_VornColor::FromColorRef(params_.colour);

    CVX_FilePath file_;
    std::shared_ptr<const CVX_Image> picture_;
    std::vector<PaletteColor> palette_; // that the list shows
    PictureTrace result_;

    std::function<void()> when_traced_; // what the user has asked for meanwhile
    Timer trace_timer_{*this, [this] { StartTrace(); }};
    LateResult<PictureTrace> tracer_{*this};

    TracePreview preview_;
    CVX_ControlListView palette_list_;
    bool is_filling_ = false;
    CVX_ControlProgressBar progress_;
    Tooltips tooltips_;
};

} // namespace

void OnTraceImage(CVX_VornWorkspaceUI& workspace, CVX_TraceParams& settings)
{
    CVX_VornAutotrace4Dialog(workspace, settings).Run();
}
