#include "devices/binary/printer.h"

#include "cutting/jobs/cut_object_set.h"
#include "cutting/marks/marks_layout.h"
#include "document/project/page.h"
#include "document/project/project.h"
#include "geometry/units.h"
#include "imaging/graphics_context.h"

#include <numbers>

namespace {

// Margin and resolution belong to the paper's axes, so both come before the turn.
void PlaceMatOnPaper(cairo_t* cairo, const CVX_VornProject& project, const PrinterMetrics& printer)
{
    cairo_translate(cairo, -printer.offset.x, -printer.offset.y);
    cairo_scale(cairo, printer.dots_per_inch.cx / InternalUnitsFactor, printer.dots_per_inch.cy / InternalUnitsFactor);
    if (project.mat_orientation == MatOrientation::Vertical)
        return;
    const double mat_height = project.GetMatHeight() * InternalUnitsFactor;
    if (printer.paper.cx > printer.paper.cy) { // "Landscape": the paper lies as the mat does, at its bottom
        cairo_translate(cairo, 0, printer.paper.cy * InternalUnitsFactor / printer.dots_per_inch.cy - mat_height);
    } else {
        cairo_translate(cairo, mat_height, 0);
        cairo_rotate(cairo, std::numbers::pi / 2);
    }
}

void DrawObjects(CVX_GraphicsContext& context, CVX_VornPage& page, const CVX_VornPrintSettings& settings)
{
    ObjectLinks printable, prepared;
    page.Root().CollectPrintable(printable);
    CVX_VornCutObjectSet set;
    set.AddObjects(printable);
    set.Prepare({.clip = false, .dash = false, .selection_only = settings.selection_only});
    set.CollectVisibleObjects(prepared,
                              OutputFlag::NoPrintCutCut | FlagIf(settings.selection_only, OutputFlag::SelectedOnly));
    for (CVX_VornObject* object : prepared) // a group clips or masks as it does on the screen
        object->Draw(context, DrawStrokes | DrawFullPictures | SkipScored | FlagIf(!settings.outlines_only, DrawFills) |
                                  FlagIf(settings.selection_only, DrawSelectedOnly));
}

} // namespace

bool CVX_VornDevicePrinter::PrintPage(const CVX_VornProject& project, CVX_VornPage* page,
                                      const CVX_VornPrintSettings& settings, HDC printer)
{
    const PrinterMetrics& metrics = settings.printer;
    CVX_GraphicsContext context;
    if (!page || !context.Create(metrics.printable.cx, metrics.printable.cy, SurfaceKind::PrinterPage, printer))
        return false;
    context.dpi_x = metrics.dots_per_inch.cx;
    context.dpi_y = metrics.dots_per_inch.cy;
    context.FillAll(RGB(255, 255, 255)); // what colors are blended with

    context.Save();
    PlaceMatOnPaper(context.Cairo(), project, metrics);
    DrawObjects(context, *page, settings);
    if (settings.registration_marks)
        LayoutRegMarks(project, *page).DrawForPrint(context);
    context.Restore();
    return cairo_status(context.Cairo()) == CAIRO_STATUS_SUCCESS;
}
