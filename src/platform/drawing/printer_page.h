// A printer's sheets, to draw on one after the other.
#pragma once

#include "platform/drawing/drawing.h"

#include <memory>
#include <string_view>

class FileReplacement;

// In the printer's dots
struct PrinterMetrics {
    SIZE dots_per_inch = {600, 600};
    SIZE paper = {5100, 6600};
    POINT offset = {}; // of the printable area from the paper's corner
    SIZE printable = {5100, 6600};
};

// Its device context counts in dots from the corner of the printable area, and draws nothing outside of that.
class PrinterPage {
public:
    PrinterPage(cairo_surface_t* paper, const PrinterMetrics& metrics); // a print job's, in points; it is shared
    PrinterPage(std::wstring_view pdf_path, const PrinterMetrics& metrics);
    ~PrinterPage();
    PrinterPage(const PrinterPage&) = delete;
    PrinterPage& operator=(const PrinterPage&) = delete;

    HDC GetDC() const { return dc_; }
    void StartNextSheet();
    bool Finish(); // ends the last sheet and the document; false when any of it is lost

    const PrinterMetrics metrics;

private:
    void Begin(cairo_surface_t* paper);

    std::unique_ptr<FileReplacement> file_;
    cairo_surface_t* paper_ = nullptr;
    HDC dc_ = nullptr;
};
