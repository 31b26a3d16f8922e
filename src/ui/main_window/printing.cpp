#include "ui/main_window/printing.h"

#include "cutting/catalogue/reg_marks.h"
#include "cutting/marks/marks_layout.h"
#include "devices/binary/printer.h"
#include "document/objects/object_tree.h"
#include "foundation/language.h"
#include "foundation/settings/preferences.h"
#include "imaging/graphics_context.h"
#include "platform/system/text.h"
#include "resources/dialogs/printing.h"
#include "resources/texts.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/workspace.h"

#include <algorithm>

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
bool PrintAsPicture(const CVX_VornProject& project, const CVX_VornPrintSettings& settings, HDC printer)
{
    constexpr int band_height = 50;
    const SIZE size = settings.printer.printable;
    CVX_GraphicsContext picture;
    if (!picture.Create(size.cx, size.cy, SurfaceKind::Picture))
        return false;
    picture.FillAll(RGB(255, 255, 255));
    const HDC dc = CreateSurfaceDC(picture.Surface());
    const bool drawn = CVX_VornDevicePrinter().PrintPage(project, project.GetCurrentPage(), settings, dc);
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

} // namespace

// ---- The printer ----

bool Printing::UseDefaultPrinter()
{
    const std::optional<PrinterSetup> printer = GetDefaultPrinter();
    if (!printer)
        return false;
    printer_ = *printer;
    UpdateFromPrinter();
    return true;
}

void Printing::OnPrintSetup()
{
    if (ShowPrintSetup(GetOwner().GetWindow(), ProgramText(text::PrintSetup), printer_))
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

    const CVX_VornRegMarks* marks = GetCurrentRegMarks();
    const bool marks_are_seen = marks && (marks->shown || GetPreferences().show_reg_marks);
    std::vector<PrintOption> options = {{ProgramText(text::PrintOutlinesOnly)},
                                        {ProgramText(text::PrintRegistrationMarks), marks_are_seen},
                                        {ProgramText(text::PrintSelectionOnly)}};
    std::unique_ptr<PrintJob> job = ShowPrintDialog(GetOwner().GetWindow(), printer_, options);
    if (!job || !workspace_.GetCurrentPage())
        return;
    UpdateFromPrinter();
    const CVX_VornPrintSettings settings = {.printer = printer_.metrics,
                                            .outlines_only = options[0].checked,
                                            .registration_marks = options[1].checked && marks,
                                            .selection_only = options[2].checked};
    const CVX_VornProject& project = *workspace_.GetCurrentProject();
    if (settings.registration_marks && !MayPrintMarks(project))
        return;
    if (PrintPage(*job, project, settings))
        running_job_ = std::move(job);
    else
        ReportFailure(*job);
}

bool Printing::MayPrintMarks(const CVX_VornProject& project) const
{
    return LayoutRegMarks(project, *project.GetCurrentPage()).FitsInRect(GetPrintableArea(project)) ||
           CVX_Dialog().DoModal(dialog::marks_do_not_fit::Template, GetOwner()) == IDOK;
}

bool Printing::PrintPage(PrintJob& job, const CVX_VornProject& project, const CVX_VornPrintSettings& settings)
{
    const PrinterPage* sheet = job.StartDoc(GetDocumentName(project));
    if (!sheet)
        return false;
    CVX_VornPage* page = project.GetCurrentPage();
    const bool drawn = WritesFiles(printer_.name) || HasMaskedGroup(page->Root())
                           ? PrintAsPicture(project, settings, sheet->GetDC())
                           : CVX_VornDevicePrinter().PrintPage(project, page, settings, sheet->GetDC());
    return drawn && job.EndDoc([this] { workspace_.Later([this] { FinishPrintJob(); }); });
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
