#include "ui/main_window/printing.h"

#include "cutting/catalogue/reg_marks.h"
#include "cutting/jobs/cut_object_set.h"
#include "cutting/marks/marks_layout.h"
#include "devices/binary/printer.h"
#include "document/effects/object_utils.h"
#include "document/objects/drawing.h"
#include "document/objects/object_tree.h"
#include "foundation/language.h"
#include "foundation/settings/preferences.h"
#include "imaging/graphics_context.h"
#include "platform/system/text.h"
#include "resources/dialogs/printing.h"
#include "resources/strings/cutting.h"
#include "resources/strings/printing.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/unsaved.h"
#include "ui/workspace/workspace.h"

#include <algorithm>
#include <utility>

namespace {

std::wstring GetDocumentName(const CVX_VornProject& project)
{
    constexpr size_t longest = 64;
    const CVX_FilePath& file = project.GetPath();
    return file.IsEmpty() ? TranslateName(L"Untitled") : file.GetFileName(path_no_extension).substr(0, longest);
}

bool WritesFiles(std::wstring printer_name)
{
    std::ranges::transform(printer_name, printer_name.begin(), [](wchar_t letter) { return ToLower(letter); });
    return printer_name.find(L"pdf") != std::wstring::npos || printer_name.find(L"write") != std::wstring::npos;
}

// Drawn by the same code as outlines are, so that both kinds of print meet the same cut.
bool PrintAsPicture(CVX_VornPage& page, const CVX_VornPrintSettings& settings, HDC printer)
{
    constexpr int band_height = 50;
    const SIZE size = settings.printer.printable;
    CVX_GraphicsContext picture;
    if (!picture.Create(size.cx, size.cy, SurfaceKind::Picture))
        return false;
    const HDC dc = CreateSurfaceDC(picture.Surface());
    const bool drawn = CVX_VornDevicePrinter().PrintPage(page.GetProject(), &page, settings, dc);
    DeleteDC(dc);
    if (!drawn)
        return false;

    cairo_t* paper = DcCairo(printer);
    for (int top = 0; top < size.cy; top += band_height) {
        const int height = std::min(band_height, size.cy - top);
        cairo_surface_t* band = cairo_image_surface_create(CAIRO_FORMAT_RGB24, size.cx, height);
        cairo_t* copy = cairo_create(band);
        cairo_set_source_surface(copy, picture.Surface(), 0, -top);
        cairo_paint(copy);
        cairo_destroy(copy);
        cairo_set_source_surface(paper, band, 0, top);
        cairo_pattern_set_filter(cairo_get_source(paper), CAIRO_FILTER_NEAREST); // no soft edges between bands
        cairo_paint(paper);
        cairo_surface_destroy(band);
        if (cairo_status(paper) != CAIRO_STATUS_SUCCESS)
            return false;
    }
    return true;
}

// Lines that are cut around what is printed can't be placed without them.
bool WantsMarks(CVX_VornPage& page)
{
    ObjectLinks lines;
    page.Root().CollectCuttable(lines);
    return page.regmark_mode != RegMarkMode::None || std::ranges::any_of(lines, [](const CVX_VornObject* line) {
               return CutDrawTypeOf(*line) == CutDrawType::PrintCutCut;
           });
}

// On the paper, the mat or around what is cut, a mark may lie across a photograph.
bool IsAnyMarkOnDark(CVX_VornPage& page, const CVX_VornPrintSettings& settings)
{
    constexpr double pixel = 4, dark = 150; // about a millimetre; gray that throws back a third of the light
    const CVX_VornRegMarksLayout layout = LayoutRegMarks(page.GetProject(), page);
    const ObjectLinks marks = layout.GetShapes();
    const Bounds area = GetObjectsBoundsRect(marks).value_or(Bounds());
    CVX_GraphicsContext context;
    if (!context.Create(int(area.Width() / pixel) + 2, int(area.Height() / pixel) + 2, SurfaceKind::Picture))
        return false;
    context.FillAll(RGB(255, 255, 255));
    cairo_scale(context.Cairo(), 1 / pixel, 1 / pixel);
    cairo_translate(context.Cairo(), -area.left, -area.top);
    page.Root().Draw(context, DrawStrokes | SkipScored | FlagIf(!settings.outlines_only, DrawFills) |
                                  FlagIf(settings.selection_only, DrawSelectedOnly));
    cairo_surface_flush(context.Surface());
    const uint8_t* pixels = cairo_image_surface_get_data(context.Surface());
    const auto is_dark = [&](Point at) {
        cairo_user_to_device(context.Cairo(), &at.x, &at.y);
        const uint8_t* color = pixels + ptrdiff_t(at.y) * context.GetStride() + 4 * ptrdiff_t(at.x);
        return GetBrightness(color[2], color[1], color[0]) < dark;
    };
    return std::ranges::any_of(marks, [&](const CVX_VornObject* mark) {
        std::vector<Point> line;
        for (const auto& contour : mark->Path().Subpaths())
            contour->FlattenByLength(line, pixel, 1, true);
        return 4 * std::ranges::count_if(line, is_dark) > std::ssize(line);
    });
}

// None when any of them don't exist
std::vector<CVX_VornPage*> FindPages(const CVX_VornProject& project, const std::vector<PageRange>& chosen)
{
    std::vector<CVX_VornPage*> pages;
    const int count = static_cast<int>(std::ssize(project.Pages()));
    for (const PageRange& range : chosen) {
        const int last = range.last == LastPage ? count - 1 : range.last;
        if (range.first < 0 || range.first > last || last >= count)
            return {};
        for (int i = range.first; i <= last; ++i)
            pages.push_back(project.Pages()[i].get());
    }
    return pages;
}

} // namespace

// ---- The printer ----

Printing::Printing(CVX_VornWorkspaceUI& workspace) : workspace_(workspace), default_printer_(workspace) {}

void Printing::FindDefaultPrinter()
{
    default_printer_.Start(GetDefaultPrinter, [this](const std::optional<PrinterSetup>& found) {
        if (!found || !printer_.name.empty()) // the user has chosen one meanwhile
            return;
        printer_ = *found;
        UpdateFromPrinter();
    });
}

void Printing::OnPrintSetup()
{
    if (ShowPrintSetup(GetOwner(), ProgramText(text::PrintSetup), printer_))
        UpdateFromPrinter();
}

// The mat shows the margins, and marks may be laid out on the paper.
void Printing::UpdateFromPrinter()
{
    const auto& [resolution, paper, offset, printable] = printer_.metrics;
    const double across = resolution.cx, down = resolution.cy;
    CVX_PrinterPage& page = workspace_.GetDataList().printer;
    page.printer_name = printer_.name;
    page.horizontal_resolution = across;
    page.vertical_resolution = down;
    page.paper_width = paper.cx / across;
    page.paper_height = paper.cy / down;
    page.margins = {offset.x / across, offset.y / down, (paper.cx - printable.cx - offset.x) / across,
                    (paper.cy - printable.cy - offset.y) / down};
    workspace_.RedrawMat(RedrawFlag::Mat);
}

CVX_Window Printing::GetOwner() const
{
    const CVX_Window active = CVX_Window::GetActive();
    return active.HasWindow() ? active : workspace_;
}

// ---- A job ----

void Printing::OnPrint()
{
    if (running_job_ && running_job_->IsSending())
        return ShowErrorMessageById(GetOwner(), text::Error, text::AFileIsCurrentlyBeingSent);
    FinishPrintJob();

    CVX_VornRegMarks* marks = GetCurrentRegMarks();
    if (!workspace_.GetCurrentPage())
        return;
    const CVX_VornProject& project = *workspace_.GetCurrentProject();
    const bool wants_marks =
        marks && (marks->shown || GetPreferences().show_reg_marks ||
                  std::ranges::any_of(project.Pages(), [](auto& page) { return WantsMarks(*page); }));
    std::vector<PrintOption> options = {{ProgramText(text::PrintOutlinesOnly)},
                                        {ProgramText(text::PrintRegistrationMarks), wants_marks},
                                        {ProgramText(text::PrintSelectionOnly)}};
    std::unique_ptr<PrintJob> job = ShowPrintDialog(GetOwner(), printer_, options, project.GetCurrentPageIndex());
    if (!job)
        return;
    UpdateFromPrinter();
    const std::vector<CVX_VornPage*> pages = FindPages(project, job->GetPages());
    if (pages.empty())
        return ShowErrorMessageById(GetOwner(), text::Error, text::ThisProjectHasNoSuchPages,
                                    std::ssize(project.Pages()));
    const CVX_VornPrintSettings settings = {.printer = printer_.metrics,
                                            .outlines_only = options[0].checked,
                                            .registration_marks = options[1].checked && marks,
                                            .selection_only = options[2].checked};
    if (settings.registration_marks) {
        const std::optional<Bounds> older_sheet = std::exchange(marks->printed_area, std::nullopt);
        if (!MayPrintMarks(pages, settings)) {
            marks->printed_area = older_sheet;
            return;
        }
    }
    if (!PrintPages(*job, pages, settings))
        return ReportFailure(*job);
    running_job_ = std::move(job);
    for (CVX_VornPage* page : pages) {
        if (settings.registration_marks && NotePrintedMarks(*page, settings.selection_only))
            MarkUnsaved(workspace_); // or the sheet could only be cut today
    }
}

bool Printing::MayPrintMarks(const std::vector<CVX_VornPage*>& pages, const CVX_VornPrintSettings& settings) const
{
    const auto has_room = [](const CVX_VornPage* page) {
        return LayoutRegMarks(page->GetProject(), *page).FitsInRect(GetPrintableArea(page->GetProject()));
    };
    if (!std::ranges::all_of(pages, has_room))
        return CVX_Dialog().DoModal(dialog::marks_do_not_fit::Template, GetOwner()) == IDOK;
    const auto has_marks = [](const CVX_VornPage* page) { return bool(LayoutRegMarks(page->GetProject(), *page)); };
    const bool has_any = std::ranges::any_of(pages, has_marks);
    if (has_any && std::ranges::none_of(pages, [&](CVX_VornPage* page) { return IsAnyMarkOnDark(*page, settings); }))
        return true;
    return ShowMessageBoxById({GetOwner(), MB_OKCANCEL | MB_ICONWARNING}, text::PrintRegistrationMarks,
                              has_any ? text::TheRegistrationMarksLieOnA : text::NothingHereHasALineTo) == IDOK;
}

bool Printing::PrintPages(PrintJob& job, const std::vector<CVX_VornPage*>& pages, const CVX_VornPrintSettings& settings)
{
    const CVX_VornProject& project = pages.front()->GetProject();
    PrinterPage* sheet = job.StartDoc(GetDocumentName(project));
    if (!sheet)
        return false;
    for (CVX_VornPage* page : pages) {
        if (page != pages.front())
            sheet->StartNextSheet();
        const bool drawn = WritesFiles(printer_.name) || HasMaskedGroup(page->Root())
                               ? PrintAsPicture(*page, settings, sheet->GetDC())
                               : CVX_VornDevicePrinter().PrintPage(project, page, settings, sheet->GetDC());
        if (!drawn)
            return false;
    }
    return job.EndDoc([this] { workspace_.Later([this] { FinishPrintJob(); }); });
}

void Printing::FinishPrintJob()
{
    if (!running_job_ || running_job_->IsSending())
        return;
    if (const std::unique_ptr<PrintJob> job = std::move(running_job_); job->GetFailure())
        ReportFailure(*job);
}

void Printing::ReportFailure(const PrintJob& job) const
{
    ShowErrorMessageById(GetOwner(), text::Error, text::ThePageCouldNotBePrinted, job.GetFailure().value_or(L""));
}
