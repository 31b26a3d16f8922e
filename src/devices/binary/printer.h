// The print half of print and cut: a page's printable objects, and the marks that the cutter will look for.
#pragma once

#include "platform/drawing/printer_page.h"

class CVX_VornPage;
class CVX_VornProject;

struct CVX_VornPrintSettings {
    PrinterMetrics printer;
    bool outlines_only = false;
    bool registration_marks = false; // the current cutter's, when it has any
    bool selection_only = false;
};

// The caller begins and ends the document and its pages on the printer.
class CVX_VornDevicePrinter {
public:
    // The mat's corner comes to lie on that of the paper; a horizontal mat is turned. False when drawing has failed.
    bool PrintPage(const CVX_VornProject& project, CVX_VornPage* page, const CVX_VornPrintSettings& settings,
                   HDC printer);
};
