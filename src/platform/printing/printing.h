// The desktop's print dialog, and documents on their way to a printer. For the user-interface thread.
#pragma once

#include "platform/drawing/printer_page.h"

#include <climits>
#include <functional>
#include <optional>
#include <string>
#include <vector>

// A printer with the paper that is chosen for it
struct PrinterSetup {
    std::wstring name{};
    PrinterMetrics metrics{};
    std::string choices{}; // all that the dialog was left with, in the desktop's own form
};

std::optional<PrinterSetup> GetDefaultPrinter();

// Of a document's pages, counted from 0
struct PageRange {
    int first = 0, last = 0;
};
inline constexpr int LastPage = INT_MAX;

// A job that is dropped before EndDoc prints nothing. One that is being sent is waited for.
class PrintJob {
public:
    virtual ~PrintJob() = default;

    virtual PrinterPage* StartDoc(const std::wstring& name) = 0; // the job's; null when it fails
    // False when a page is lost. Else `on_sent` is called once the print system has taken or refused the job. It must
    // not delete the job.
    virtual bool EndDoc(std::function<void()> on_sent) = 0;

    const std::vector<PageRange>& GetPages() const { return pages_; } // those that the user wants; there may be fewer
    bool IsSending() const { return is_sending_; }
    const std::optional<std::wstring>& GetFailure() const { return failure_; } // in the print system's words, if any

protected:
    std::vector<PageRange> pages_;
    bool is_sending_ = false;
    std::optional<std::wstring> failure_;
};

struct PrintOption {
    std::wstring text;
    bool checked = false;
};

// Both return when the dialog is closed, and change nothing when it is cancelled. Timers and workers go on meanwhile.
bool ShowPrintSetup(HWND owner, const std::wstring& title, PrinterSetup& setup);
std::unique_ptr<PrintJob> ShowPrintDialog(HWND owner, PrinterSetup& setup, std::vector<PrintOption>& options,
                                          int current_page);

// For tests: while it lives it is the only printer, and plays the user of its dialogs. Without it and without a
// display there is no printer, and the dialogs are cancelled.
class StandInPrinter {
public:
    StandInPrinter();
    ~StandInPrinter();
    StandInPrinter(const StandInPrinter&) = delete;
    StandInPrinter& operator=(const StandInPrinter&) = delete;

    PrinterSetup setup{L"Stand-in"};
    std::function<bool(std::vector<PrintOption>&)> in_dialog; // false cancels; without it all is confirmed

    std::optional<std::vector<PageRange>> pages; // without them the current one

    // Where the pages go: one of them
    std::wstring pdf_path;
    cairo_surface_t* paper = nullptr; // in points; stays the test's, and is finished by the job

    bool holds_jobs = false;             // they are being sent until ReleaseJob
    std::optional<std::wstring> refusal; // with which they end
    void ReleaseJob();
    std::vector<std::wstring> documents; // the names of those that were sent

private:
    friend class StandInJob;
    std::function<void()> held_;
};
