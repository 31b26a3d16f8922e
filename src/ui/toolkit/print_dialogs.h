// The desktop's print dialogs, over a window of the program.
#pragma once

#include "platform/printing/printing.h"
#include "ui/toolkit/window.h"

bool ShowPrintSetup(CVX_Window owner, const std::wstring& title, PrinterSetup& setup);
std::unique_ptr<PrintJob> ShowPrintDialog(CVX_Window owner, PrinterSetup& setup, std::vector<PrintOption>& options,
                                          int current_page);
