/*
 * Sets up a device context that counts in printer dots, on a given cairo surface or on a PDF
 * written to a file. Both constructors pass their surface to Begin, which scales and clips it.
 * Callers draw, end each sheet but the last with StartNextSheet, and call Finish once, which
 * closes the surface and commits the file.
 */
#include "platform/drawing/printer_page.h"

#include "platform/system/files.h"

#include <cairo-pdf.h>

namespace {

constexpr double points_per_inch = 72;

} // namespace

PrinterPage::PrinterPage(cairo_surface_t* paper, const PrinterMetrics& printer) : metrics(printer)
{
    // The extra reference balances the destroy in the destructor, so the caller keeps its own.
    Begin(cairo_surface_reference(paper));
}

PrinterPage::PrinterPage(std::wstring_view pdf_path, const PrinterMetrics& printer)
    : metrics(printer), file_(std::make_unique<FileReplacement>(pdf_path))
{
    const auto write = [](void* file, const unsigned char* bytes, unsigned size) {
        return static_cast<FileReplacement*>(file)->Write(bytes, size) ? CAIRO_STATUS_SUCCESS
                                                                       : CAIRO_STATUS_WRITE_ERROR;
    };
    // PDF sizes are in points: 4960 dots at 600 per inch give 72 * 4960 / 600 = 595.2.
    Begin(cairo_pdf_surface_create_for_stream(write, file_.get(),
                                              points_per_inch * metrics.paper.cx / metrics.dots_per_inch.cx,
                                              points_per_inch * metrics.paper.cy / metrics.dots_per_inch.cy));
}

PrinterPage::~PrinterPage()
{
    DeleteDC(dc_);
    if (file_)
        cairo_surface_finish(paper_); // it writes no more when the file is gone
    cairo_surface_destroy(paper_);
}

// The surface is scaled, not the context: whoever asks how fine a pixel is must hear of dots, not of points.
void PrinterPage::Begin(cairo_surface_t* paper)
{
    const double dot_x = points_per_inch / metrics.dots_per_inch.cx, dot_y = points_per_inch / metrics.dots_per_inch.cy;
    paper_ = paper;
    cairo_surface_set_fallback_resolution(paper, metrics.dots_per_inch.cx, metrics.dots_per_inch.cy);
    cairo_surface_set_device_scale(paper, dot_x, dot_y);
    cairo_surface_set_device_offset(paper, metrics.offset.x * dot_x, metrics.offset.y * dot_y);
    dc_ = CreateSurfaceDC(paper);
    IntersectClipRect(dc_, {0, 0, metrics.printable.cx, metrics.printable.cy});
}

void PrinterPage::StartNextSheet()
{
    cairo_show_page(DcCairo(dc_));
}

bool PrinterPage::Finish()
{
    cairo_show_page(DcCairo(dc_));
    const bool drawn = cairo_status(DcCairo(dc_)) == CAIRO_STATUS_SUCCESS;
    cairo_surface_finish(paper_);
    // The surface's status is asked after finishing, because the last bytes are written then; the
    // file is committed only if all went well.
    return drawn && cairo_surface_status(paper_) == CAIRO_STATUS_SUCCESS && (!file_ || file_->Commit());
}
