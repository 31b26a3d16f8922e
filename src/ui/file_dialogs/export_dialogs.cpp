// The current page in another format: which file, and with which options.
#include "cutting/marks/marks_layout.h"
#include "formats/export/exporter.h"
#include "foundation/file_names.h"
#include "foundation/settings/preferences.h"
#include "platform/system/files.h"
#include "resources/dialogs/files_and_preferences.h"
#include "resources/strings/cutting.h"
#include "resources/strings/dialogs.h"
#include "ui/file_dialogs/checked_dialog.h"
#include "ui/file_dialogs/file_dialogs.h"
#include "ui/toolkit/file_dialog.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/unsaved.h"

namespace {

using ExportTypes = std::vector<const FileType*>;

struct ExportChoice {
    const FileType& type;
    CVX_FilePath file;

    bool Is(std::wstring_view extension) const { return &type == &GetFileType(extension); }
};

// SVG, then pictures, then the others
ExportTypes GetExportTypes()
{
    ExportTypes types;
    for (const FileType& type : GetFileTypes()) {
        if (FindExportFormat(type.extensions[0]))
            types.push_back(&type);
    }
    std::ranges::sort(types, {}, [](const FileType* type) {
        const std::wstring_view extension = type->extensions[0];
        return std::tuple(extension != L"svg", type->kind != FileKind::Picture, extension);
    });
    return types;
}

std::optional<ExportChoice> ChooseExportFile(CVX_VornWorkspaceUI& workspace, const ExportTypes& types)
{
    static std::wstring folder;
    CVX_FileDialogParams params{.folder = folder,
                                .name = CleanFileName(workspace.GetCurrentProject()->title.ToStdString()) + L".svg"};
    for (const FileType* type : types)
        params.filters.AddFileType(*type);
    const auto chosen = ChooseFileToSave(params, workspace);
    if (!chosen)
        return std::nullopt;
    folder = chosen->paths.front().GetFolder();
    return ExportChoice{*types.at(chosen->chosen_filter), chosen->paths.front()};
}

// As the preferences have them, as far as there is a selection and the cutter has marks
CVX_VornExportOptions GetStoredOptions(const CVX_VornWorkspaceUI& workspace)
{
    const CVX_VornPreferences& stored = GetPreferences();
    return {.resolution = double(stored.export_dpi),
            .selectedOnly = stored.export_selection && workspace.GetSelectionCount() > 0,
            .withRegMarks = stored.export_reg_marks && GetCurrentRegMarks()};
}

// The hint is for the message that tells of a failure.
bool WritePage(CVX_VornWorkspaceUI& workspace, const ExportChoice& choice, CVX_VornExportOptions options,
               CVX_Window owner, TextId hint_id = {})
{
    bool written = false;
    std::wstring reason;
    const auto write = [&] {
        written = MakeExporter(choice.type.extensions[0])
                      ->Export(*workspace.GetCurrentProject(), workspace.GetCurrentPage(), choice.file, options);
        reason = TakeWriteError();
    };
    const bool finished = workspace.WorkOnDocuments(write, owner);
    if (written && options.withRegMarks && NotePrintedMarks(*workspace.GetCurrentPage(), options.selectedOnly))
        MarkUnsaved(workspace);
    if (written || !finished)
        return written;
    std::wstring text = Format(ProgramText(text::TheFileCouldNotBeWritten), choice.file.GetPath());
    if (!reason.empty() || hint_id)
        text += L' ' + (reason.empty() ? ProgramText(hint_id) : reason);
    ShowMessageBoxText({owner, MB_ICONERROR}, ProgramText(text::Error), text);
    return false;
}

// What drawings and pictures have in common
class ExportOptionsDialog : public CheckedDialog {
protected:
    ExportOptionsDialog(CVX_VornWorkspaceUI& workspace, DialogId template_id, const ExportChoice& choice)
        : CheckedDialog(workspace, template_id), choice_(choice)
    {
    }

    using enum dialog::export_svg::Item;

    void BindControls() override
    {
        Decimal(Resolution, options_.resolution, {10, 2400, 1}, 0);
        Check(SelectionOnly, options_.selectedOnly);
        Check(RegMarks, options_.withRegMarks);
        EnableItems({SelectionOnly}, !Selection().IsEmpty());
        EnableItems({RegMarks}, GetCurrentRegMarks() != nullptr);
    }

    template<class Stored, class Value>
    void StoreIfEnabled(ItemId id, Stored& stored, const Value& value)
    {
        if (Item(id).IsEnabled() && Item(id).IsVisible())
            stored = static_cast<Stored>(value);
    }

    void StoreCommonOptions()
    {
        StoreIfEnabled(Resolution, stored_.export_dpi, options_.resolution);
        StoreIfEnabled(SelectionOnly, stored_.export_selection, options_.selectedOnly);
        StoreIfEnabled(RegMarks, stored_.export_reg_marks, options_.withRegMarks);
    }

    const ExportChoice choice_;
    CVX_VornPreferences& stored_ = GetPreferences();
    CVX_VornExportOptions options_ = GetStoredOptions(workspace_);
};

// Of SVG and PDF files
class CVX_VornExportImageOptionsDialog : public ExportOptionsDialog {
public:
    CVX_VornExportImageOptionsDialog(CVX_VornWorkspaceUI& workspace, const ExportChoice& choice, bool tiled)
        : ExportOptionsDialog(workspace,
                              IsSvg(choice) ? dialog::export_svg::Template : dialog::export_drawing::Template, choice)
    {
        options_.tiles = &Page().tiling;
        options_.tiled = tiled && HasTiles();
        options_.compatible = IsSvg(choice) && stored_.export_svg_ds;
        options_.units = GetBestUnits();
    }

private:
    using enum dialog::export_svg::Item;

    static bool IsSvg(const ExportChoice& choice) { return choice.Is(L"svg"); }
    bool HasTiles() const { return Page().tiling.tiles.size() >= 2; }

    // Those of the project, in which a drawing has its size everywhere
    ExportUnits GetBestUnits() const
    {
        if (!IsSvg(choice_) || options_.compatible)
            return ExportUnits::Pixels;
        switch (workspace_.GetUnits()) {
        case MatUnits::Millimeters: return ExportUnits::Millimeters;
        case MatUnits::Centimeters: return ExportUnits::Centimeters;
        default: return ExportUnits::Inches;
        }
    }

    void BindControls() override
    {
        ExportOptionsDialog::BindControls();
        Choice(Units, options_.units, {text::Pixels, text::Inches, text::Centimeters, text::Millimeters});
        Check(Compatible, options_.compatible, [this] {
            options_.resolution = options_.compatible ? 72 : stored_.export_dpi;
            options_.units = GetBestUnits();
            ShowSetting(Resolution);
            ShowSetting(Units);
        });
        Check(Tiled, options_.tiled);
        EnableItems({Tiled}, HasTiles());
        if (options_.compatible)
            options_.resolution = 72;
        OnSettingChanged({});
    }

    void OnSettingChanged(ItemId) override
    {
        EnableItems({Resolution}, options_.units == ExportUnits::Pixels && !options_.compatible);
    }

    bool Apply() override
    {
        StoreCommonOptions();
        StoreIfEnabled(Compatible, stored_.export_svg_ds, options_.compatible);
        return WritePage(workspace_, choice_, options_, *this);
    }
};

// Of pictures
class CVX_VornExportImageOptionsDialog4 : public ExportOptionsDialog {
public:
    CVX_VornExportImageOptionsDialog4(CVX_VornWorkspaceUI& workspace, const ExportChoice& choice)
        : ExportOptionsDialog(workspace, dialog::export_picture::Template, choice)
    {
        picture_ = {.background = stored_.export_bg_color,
                    .transparent = stored_.export_bg_transparent && choice.Is(L"png"),
                    .crop = stored_.export_crop,
                    .border_x = stored_.export_crop_bx,
                    .border_y = stored_.export_crop_by,
                    .drop_shadow = stored_.export_drop_shadow,
                    .shadow_per_object = stored_.export_drop_shadow_layers,
                    .shadow_x = stored_.export_drop_shadow_x,
                    .shadow_y = stored_.export_drop_shadow_y,
                    .shadow_opacity = stored_.export_drop_shadow_opacity,
                    .shadow_blur = stored_.export_drop_shadow_blur,
                    .shadow_color = stored_.export_drop_shadow_color};
    }

private:
    using enum dialog::export_picture::Item;

    void BindControls() override
    {
        ExportOptionsDialog::BindControls();
        Color(Background, picture_.background);
        Check(Transparent, picture_.transparent);
        ShowItems({Transparent}, choice_.Is(L"png"));
        Check(Crop, picture_.crop);
        Inches(BorderX, picture_.border_x, 0, 10);
        Inches(BorderY, picture_.border_y, 0, 10);
        Check(Shadow, picture_.drop_shadow);
        Inches(ShadowX, picture_.shadow_x, -5, 5);
        Inches(ShadowY, picture_.shadow_y, -5, 5);
        Decimal(Blur, picture_.shadow_blur, {0, 100, 1}, 1);
        Decimal(Opacity, opacity_percent_, {0, 100, 5}, 0).OnChange([this] {
            picture_.shadow_opacity = opacity_percent_ / 100;
        });
        Color(ShadowColor, picture_.shadow_color);
        Check(PerObject, picture_.shadow_per_object);
        OnSettingChanged({});
    }

    void OnSettingChanged(ItemId) override
    {
        EnableItems({Background}, !picture_.transparent);
        EnableItems({BorderX, BorderY}, picture_.crop);
        EnableItems({ShadowX, ShadowY, Blur, Opacity, ShadowColor, PerObject}, picture_.drop_shadow);
    }

    bool IsTooLarge() const
    {
        constexpr double longest_side = 32767, most_pixels = 2e8;
        double width = 0, height = 0;
        Page().GetProject().GetDisplayedMatSize(width, height);
        const double dpi = options_.resolution;
        return std::max(width, height) * dpi > longest_side || width * height * dpi * dpi > most_pixels;
    }

    bool Apply() override
    {
        StoreCommonOptions();
        StoreIfEnabled(Background, stored_.export_bg_color, picture_.background);
        StoreIfEnabled(Transparent, stored_.export_bg_transparent, picture_.transparent);
        StoreIfEnabled(Crop, stored_.export_crop, picture_.crop);
        StoreIfEnabled(BorderX, stored_.export_crop_bx, picture_.border_x);
        StoreIfEnabled(BorderY, stored_.export_crop_by, picture_.border_y);
        StoreIfEnabled(Shadow, stored_.export_drop_shadow, picture_.drop_shadow);
        StoreIfEnabled(ShadowX, stored_.export_drop_shadow_x, picture_.shadow_x);
        StoreIfEnabled(ShadowY, stored_.export_drop_shadow_y, picture_.shadow_y);
        StoreIfEnabled(Blur, stored_.export_drop_shadow_blur, picture_.shadow_blur);
        StoreIfEnabled(Opacity, stored_.export_drop_shadow_opacity, picture_.shadow_opacity);
        StoreIfEnabled(ShadowColor, stored_.export_drop_shadow_color, picture_.shadow_color);
        StoreIfEnabled(PerObject, stored_.export_drop_shadow_layers, picture_.shadow_per_object);
        return WritePage(workspace_, choice_, options_, *this, IsTooLarge() ? text::ChooseALowerResolution : TextId{});
    }

    PictureExportOptions& picture_ = options_.picture;
    double opacity_percent_ = stored_.export_drop_shadow_opacity * 100;
};

class CVX_VornExportPltOptionsDialog : public CheckedDialog {
public:
    CVX_VornExportPltOptionsDialog(CVX_VornWorkspaceUI& workspace, CVX_VornExportOptions& options)
        : CheckedDialog(workspace, dialog::export_plot::Template), options_(options)
    {
    }

private:
    using enum dialog::export_plot::Item;

    void BindControls() override
    {
        Choice(Origin, options_.plotterOrigin, {text::TopLeft, text::TopRight, text::BottomLeft, text::BottomRight});
        Whole(Steps, options_.plotterUnits, 1, 10000);
        Choice(Curves, options_.curveResolution, {text::Low, text::Normal, text::High});
        Decimal(PenWidth, options_.penWidth, {0, 10, 0.05}, 2);
        Whole(PenVelocity, options_.penVelocity, 1, 1000);
    }

    CVX_VornExportOptions& options_;
};

void ExportPltWithOptions(CVX_VornWorkspaceUI& workspace, const ExportChoice& choice)
{
    CVX_VornExportOptions options{.plotterOrigin = PlotterOrigin::BottomLeft}; // most plotters count upwards
    if (CVX_VornExportPltOptionsDialog(workspace, options).Run() == IDOK)
        WritePage(workspace, choice, options, workspace);
}

void ExportByType(CVX_VornWorkspaceUI& workspace, const ExportChoice& choice)
{
    if (choice.type.kind == FileKind::Picture)
        CVX_VornExportImageOptionsDialog4(workspace, choice).Run();
    else if (choice.Is(L"svg") || choice.Is(L"pdf"))
        CVX_VornExportImageOptionsDialog(workspace, choice, false).Run();
    else if (choice.Is(L"plt"))
        ExportPltWithOptions(workspace, choice);
    else
        WritePage(workspace, choice, {}, workspace);
}

} // namespace

void OnExport(CVX_VornWorkspaceUI& workspace)
{
    workspace.NotifyTools();
    if (const std::optional<ExportChoice> choice = ChooseExportFile(workspace, GetExportTypes()))
        ExportByType(workspace, *choice);
}

void ExportTiles(CVX_VornWorkspaceUI& workspace)
{
    if (const std::optional<ExportChoice> choice = ChooseExportFile(workspace, {&GetFileType(L"svg")}))
        CVX_VornExportImageOptionsDialog(workspace, *choice, true).Run();
}
