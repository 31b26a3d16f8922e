/*
 * Both functions take the window handle out of the owner and pass everything else unchanged to the
 * overloads that expect a handle.
 */
#include "ui/toolkit/print_dialogs.h"

bool ShowPrintSetup(CVX_Window owner, const std::wstring& title, PrinterSetup& setup)
{
    return ShowPrintSetup(owner.GetWindow(), title, setup);
}

std::unique_ptr<PrintJob> ShowPrintDialog(CVX_Window owner, PrinterSetup& setup, std::vector<PrintOption>& options,
                                          int current_page)
{
    return ShowPrintDialog(owner.GetWindow(), setup, options, current_page);
}
