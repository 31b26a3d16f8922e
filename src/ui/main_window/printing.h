// Print and Print Setup: the chosen printer, and the chosen pages on their way there.
#pragma once

#include "ui/toolkit/late_result.h"
#include "ui/toolkit/print_dialogs.h"
#include "ui/toolkit/window.h"

class CVX_VornPage;
class CVX_VornProject;
class CVX_VornWorkspaceUI;
struct CVX_VornPrintSettings;

class Printing {
public:
    explicit Printing(CVX_VornWorkspaceUI& workspace);

    void FindDefaultPrinter(); // on a worker: a print server may keep silent
    void OnPrintSetup();
    void OnPrint(); // over whichever dialog is active

private:
    void FinishPrintJob();
    CVX_Window GetOwner() const;
    void UpdateFromPrinter();
    bool MayPrintMarks(const std::vector<CVX_VornPage*>& pages, const CVX_VornPrintSettings& settings) const;
    bool PrintPages(PrintJob& job, const std::vector<CVX_VornPage*>& pages, const CVX_VornPrintSettings& settings);
    void ReportFailure(const PrintJob& job) const;

    CVX_VornWorkspaceUI& workspace_;
    PrinterSetup printer_;
    std::unique_ptr<PrintJob> running_job_;
    LateResult<std::optional<PrinterSetup>> default_printer_;
};
