#include "ui/printcut/scanned_sheets.h"

#include "cutting/marks/marks_in_pictures.h"
#include "document/pictures/image_object.h"
#include "foundation/settings/preferences.h"
#include "imaging/codecs/image_jpg.h"
#include "imaging/readers/media_importer_registry.h"
#include "resources/dialogs/scanned_sheets.h"
#include "resources/icons.h"
#include "resources/strings/bars.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/design_dialogs/hint_pane.h"
#include "ui/design_dialogs/previews/object_preview.h"
#include "ui/printcut/scan_cut_preview.h"
#include "ui/toolkit/capture.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/image_control.h"
#include "ui/toolkit/file_dialog.h"
#include "ui/toolkit/message_box.h"
#include "ui/toolkit/progress_hud.h"
#include "ui/workspace/unreadable_file.h"

namespace {

const std::initializer_list<std::wstring_view> picture_kinds = {L"*.bmp", L"*.gif", L"*.jpg", L"*.png"};

// Nothing after Cancel, and when it can't be read, which the user is told.
std::optional<CVX_Image> ReadPicture(const CVX_FilePath& file, CVX_Window owner)
{
    CVX_Image picture;
    const auto read = [&] {
        const std::unique_ptr<CVX_MediaImporter> reader = CVX_MediaImporterRegistry::Get()->CreateImporterFor(file);
        if (reader && reader->Open(file))
            reader->ReadImage(picture, 32);
    };
    if (!RunWorker({.parent = owner, .can_cancel = true}, read))
        return std::nullopt;
    if (picture.IsEmpty()) {
        ShowUnreadableFile(owner, file);
        return std::nullopt;
    }
    return picture;
}

std::optional<CVX_FilePath> ChoosePicture(const CVX_FileFilterList& filters, CVX_Window owner)
{
    const auto chosen = ChooseFilesToOpen({.filters = filters, .prompt = ProgramText(text::ChooseAnImage)}, owner);
    return chosen ? std::optional(chosen->paths.front()) : std::nullopt;
}

// ---- Scan2Cut ----

struct SheetSize {
    const wchar_t* name;
    double width, height; // in inches
};
constexpr SheetSize sheet_sizes[] = {
    {L"8.5\" x 11\"", 8.5, 11},      {L"12\" x 12\"", 12, 12},        {L"12\" x 24\"", 12, 24},
    {L"A3", 297 / 25.4, 420 / 25.4}, {L"A4", 210 / 25.4, 297 / 25.4},
};

// First the sheet's corners in its picture, by which that is straightened; then perhaps its marks in the result.
class CVX_VornScanCutDialog : public DesignDialog {
public:
    explicit CVX_VornScanCutDialog(CVX_VornWorkspaceUI& workspace) : DesignDialog(workspace, dialog::scan2cut::Template)
    {
        workspace.GetCurrentProject()->GetDisplayedMatSize(width_, height_);
    }

private:
    using Sheet = CVX_VornControlScanCutPreview;
    using enum dialog::scan2cut::Item;
    static constexpr ItemId swatch_items[] = {TopLeftSwatch, TopRightSwatch, BottomRightSwatch,
                                              BottomLeftSwatch}; // by Sheet::Corner
    static constexpr double pixels_per_inch = 72;                // of the straightened picture

    void BindControls() override;
    void InitControls() override;
    bool OnCommand(ItemId id, Notice notice) override;
    bool Apply() override;

    void EnterIntroStep();
    void EnterMarksStep();
    void ShowStep(const wchar_t* hint_page);
    void ShowOkText();
    bool LoadStepPicture(const CVX_FilePath& file);
    void LoadImage();
    void Scan();
    void OnSheetSizeSelected();
    bool RectifyPicture();
    bool PlaceSheet();

    HintPane hints_;
    Sheet preview_;
    CVX_ControlDropList sizes_;
    CVX_ControlImage swatches_[4];

    Sheet::Handles step_ = Sheet::Handles::Corners;
    double width_ = 0, height_ = 0; // of the sheet, in inches
    bool custom_marks_ = true;
    CVX_FilePath source_;
    const CVX_FilePath straightened_ = GetOwnTempFilePath(L"scancut.jpg");
    CVX_Image picture_;
};

void CVX_VornScanCutDialog::BindControls()
{
    hints_.Attach(Hints, *this);
    preview_.Attach(Picture, *this);
    preview_.AttachParts(*this, VerticalBar, HorizontalBar, Magnifier);
    sizes_.Attach(Sizes, *this);
    Length(Width, width_).Positive();
    Length(Height, height_).Positive();
    Check(CustomMarks, custom_marks_, [this] { ShowOkText(); });
    Button(
        ZoomIn, [this] { preview_.ZoomIn(); }, icon::ZoomIn, text::ZoomIn);
    Button(
        ZoomOut, [this] { preview_.ZoomOut(); }, icon::ZoomOut, text::ZoomOut);
    Button(
        ZoomToFit, [this] { preview_.ZoomToFit(); }, icon::FitToWindow, text::FitToWindow);
    Button(LoadImageButton, [this] { LoadImage(); });
    Button(ScanButton, [this] { Scan(); });
    Button(Previous, [this] { EnterIntroStep(); });
}

void CVX_VornScanCutDialog::InitControls()
{
    for (const SheetSize& size : sheet_sizes)
        sizes_.AddString(size.name);
    sizes_.SetCurSel(sizes_.AddStringById(text::Custom));
    for (int corner = 0; corner < 4; corner++) {
        swatches_[corner].Attach(swatch_items[corner], *this);
        swatches_[corner].FillColor(CVX_VornColor::FromColorRef(Sheet::mark_colors[corner]));
        Anchor({swatch_items[corner], ItemId(FirstMarkLabel + corner)}, anchor::MoveX);
    }

    using namespace anchor;
    Anchor({Hints}, GrowHeight);
    Anchor({Picture}, GrowWidth | GrowHeight);
    Anchor({VerticalBar}, MoveX | GrowHeight);
    Anchor({HorizontalBar}, MoveY | GrowWidth);
    Anchor({ZoomIn, ZoomOut, ZoomToFit, ShiftNote, Magnifier, SizeGroup, Sizes, WidthLabel, HeightLabel, Width, Height,
            CustomMarks, MarksGroup},
           MoveX);
    Anchor({LoadImageButton}, MoveY);
    Anchor({IDCANCEL, Previous, IDOK}, MoveX | MoveY);
    EnterIntroStep();
}

bool CVX_VornScanCutDialog::OnCommand(ItemId id, Notice notice)
{
    if (id != Sizes || notice != Notice::Chosen)
        return DesignDialog::OnCommand(id, notice);
    OnSheetSizeSelected();
    return true;
}

void CVX_VornScanCutDialog::EnterIntroStep()
{
    step_ = Sheet::Handles::Corners;
    ShowStep(L"intro");
    EnableItems({IDOK}, LoadStepPicture(source_));
}

void CVX_VornScanCutDialog::EnterMarksStep()
{
    step_ = Sheet::Handles::Marks;
    ShowStep(L"marks");
    EnableItems({IDOK}, LoadStepPicture(straightened_));
}

void CVX_VornScanCutDialog::ShowStep(const wchar_t* hint_page)
{
    const bool is_intro = step_ == Sheet::Handles::Corners;
    hints_.ShowPage(L"hpgl/ScanCut", hint_page);
    EnableItems({Previous}, !is_intro);
    EnableItems({Sizes}, is_intro); // the size is in the straightened picture
    EnableItems({Width, Height}, is_intro && sizes_.GetCurSel() == std::ssize(sheet_sizes));
    ShowOkText();
}

void CVX_VornScanCutDialog::ShowOkText()
{
    Item(IDOK).SetText(ProgramText(step_ == Sheet::Handles::Corners && custom_marks_ ? text::Next : text::OK));
}

bool CVX_VornScanCutDialog::LoadStepPicture(const CVX_FilePath& file)
{
    if (file.IsEmpty() || !file.Exists()) {
        preview_.ShowNothing();
        return false;
    }
    std::optional<CVX_Image> picture = ReadPicture(file, *this);
    if (!picture)
        return false;
    picture_ = std::move(*picture);
    return preview_.SetPicture(picture_, step_);
}

// A new picture is not straightened yet, whichever step it comes in.
void CVX_VornScanCutDialog::LoadImage()
{
    CVX_FileFilterList filters;
    filters.AddFilter(L"All Images", picture_kinds);
    for (const std::wstring_view kind : picture_kinds)
        filters.AddFileType(kind);
    filters.AddAllFiles();
    if (const std::optional<CVX_FilePath> file = ChoosePicture(filters, *this)) {
        source_ = *file;
        EnterIntroStep();
    }
}

void CVX_VornScanCutDialog::Scan()
{
    const std::optional<ScannedPicture> scan = AcquireScan(*this);
    if (!scan)
        return;
    source_ = GetOwnTempFilePath(L"scan.jpg");
    if (!WriteJpegFile(scan->image, source_))
        source_ = {};
    EnterIntroStep();
}

void CVX_VornScanCutDialog::OnSheetSizeSelected()
{
    const int index = sizes_.GetCurSel();
    EnableItems({Width, Height}, index == std::ssize(sheet_sizes));
    if (index < 0 || index >= std::ssize(sheet_sizes))
        return;
    width_ = sheet_sizes[index].width;
    height_ = sheet_sizes[index].height;
    ShowSetting(Width);
    ShowSetting(Height);
}

bool CVX_VornScanCutDialog::Apply()
{
    if (step_ == Sheet::Handles::Marks)
        return PlaceSheet();
    if (!RectifyPicture())
        return false;
    if (!custom_marks_)
        return PlaceSheet();
    EnterMarksStep();
    return false;
}

bool CVX_VornScanCutDialog::RectifyPicture()
{
    straightened_.Delete(); // it may show an earlier sheet
    return !source_.IsEmpty() && source_.Exists() &&
           RectifyImage(picture_, {preview_.GetPoint(Sheet::TopLeft), preview_.GetPoint(Sheet::TopRight),
                                   preview_.GetPoint(Sheet::BottomLeft), preview_.GetPoint(Sheet::BottomRight), width_,
                                   height_, pixels_per_inch, straightened_});
}

// One step, so that Undo takes back the marks with the picture.
bool CVX_VornScanCutDialog::PlaceSheet()
{
    auto image = std::make_unique<CVX_VornObjectImage>();
    if (!image->SetPictureFromFile(straightened_))
        return false;
    image->main_file = {}; // a project that only named it would get the next sheet, or none
    Edit(text::AddShape, Record::Page).MarkChanged();
    if (!workspace_.AddObject(std::move(image), AddFlag::NoUndo))
        return false;

    const auto place = [this](Sheet::Corner corner, Point of_sheet) {
        return custom_marks_ ? preview_.GetPoint(corner) / pixels_per_inch : of_sheet;
    };
    auto& [top_left, top_right, bottom_left, bottom_right] = Page().regmark_corners;
    top_left = place(Sheet::TopLeft, {0, 0});
    top_right = place(Sheet::TopRight, {width_, 0});
    bottom_left = place(Sheet::BottomLeft, {0, height_});
    bottom_right = place(Sheet::BottomRight, {width_, height_});
    Page().regmark_margins = {std::min(top_left.x, bottom_left.x), std::min(top_left.y, top_right.y),
                              std::max(top_right.x, bottom_right.x), std::max(bottom_left.y, bottom_right.y)};
    Page().regmark_mode = RegMarkMode::Corners;
    return true;
}

// ---- GCC i-Scan ----

class CVX_VornGccIScanDialog : public DesignDialog {
public:
    explicit CVX_VornGccIScanDialog(CVX_VornWorkspaceUI& workspace)
        : DesignDialog(workspace, dialog::gcc_i_scan::Template)
    {
    }

private:
    using enum dialog::gcc_i_scan::Item;

    void BindControls() override;
    bool Apply() override;
    void ChooseImage();
    void LoadPicture(const CVX_FilePath& file);
    void Remove();

    ObjectPtr& ScannedSheet() const { return Page().background[CVX_VornPage::ScannedSheet]; }
    void ShowResult() { preview_.SetObject(result_ ? result_.get() : ScannedSheet().get(), PreviewFlag::Filled); }

    ObjectPtr result_; // that the page doesn't have yet
    CVX_VornControlObjectPreview preview_;
    CVX_ControlImage photograph_;
};

void CVX_VornGccIScanDialog::BindControls()
{
    preview_.Attach(Result, *this);
    photograph_.Attach(Photograph, *this);
    photograph_.SetBackgroundColor(CVX_VornColor::FromColorRef(theme::Field));
    photograph_.ClearImage();
    Button(ChooseButton, [this] { ChooseImage(); });
    Button(RemoveButton, [this] { Remove(); });
    EnableItems({RemoveButton}, ScannedSheet() != nullptr);
    ShowResult();
}

void CVX_VornGccIScanDialog::ChooseImage()
{
    CVX_FileFilterList filters;
    for (const std::wstring_view kind : picture_kinds)
        filters.AddFileType(kind);
    filters.AddAllReadable();
    if (const std::optional<CVX_FilePath> file = ChoosePicture(filters, *this))
        LoadPicture(*file);
}

void CVX_VornGccIScanDialog::LoadPicture(const CVX_FilePath& file)
{
    const std::optional<CVX_Image> picture = ReadPicture(file, *this);
    if (!picture)
        return;
    Item(FileName).SetText(file.GetFileName());
    photograph_.SetImage(*picture);
    ObjectPtr found;
    RunWorker({.parent = *this}, [&] { found = ReadIScanImage(*picture); });
    if (!found)
        return ShowErrorMessageById(*this, text::Error, text::FailedToDetectMarks);
    result_ = std::move(found);
    ShowResult();
    EnableItems({RemoveButton}, true);
}

void CVX_VornGccIScanDialog::Remove()
{
    ScannedSheet().reset();
    ShowResult();
    workspace_.RedrawMat(RedrawFlag::Mat);
}

bool CVX_VornGccIScanDialog::Apply()
{
    if (result_)
        ScannedSheet() = std::move(result_);
    if (!ScannedSheet())
        return true;
    GetPreferences().show_reg_marks = true;
    workspace_.Notify(Change::Switches);
    workspace_.RedrawMat(RedrawFlag::Mat);
    return true;
}

} // namespace

void OnScan2Cut(CVX_VornWorkspaceUI& workspace)
{
    workspace.GetCurrentPage()->NumberObjects();
    CVX_VornScanCutDialog(workspace).Run();
}

void OnGccIScan(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornGccIScanDialog(workspace).Run();
}
