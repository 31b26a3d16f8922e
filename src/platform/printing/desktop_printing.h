// The real printers, behind printing.h: GTK has the dialog and sends the jobs, CUPS knows the default printer.
#pragma once

#include "platform/printing/printing.h"

namespace desktop {

std::optional<PrinterSetup> GetDefaultPrinter();
bool ShowPrintSetup(HWND owner, const std::wstring& title, PrinterSetup& setup);
std::unique_ptr<PrintJob> ShowPrintDialog(HWND owner, PrinterSetup& setup, std::vector<PrintOption>& options,
                                          int current_page);

} // namespace desktop
