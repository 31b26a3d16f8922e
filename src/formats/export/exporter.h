// What all writers of other programs' formats have in common, and which one writes a file.
#pragma once

#include "cutting/catalogue/cutter_settings.h"
#include "foundation/color.h"
#include "foundation/file_path.h"
#include "geometry/point.h"

#include <functional>

class CVX_VornPage;
class CVX_VornProject;
struct CVX_VornTileSettings;

enum class ExportUnits : int32_t { Pixels = 0, Inches = 1, Centimeters = 2, Millimeters = 3 };
enum class PlotterOrigin : int32_t { TopLeft = 0, TopRight = 1, BottomLeft = 2, BottomRight = 3 };

// What only pictures have. Lengths are in inches.
struct PictureExportOptions {
    CVX_VornColor background = CVX_VornColor::FromColorRef(0xFFFFFF);
    bool transparent = false; // in place of the background
    bool crop = false;        // to the objects and the border
    double border_x = 0, border_y = 0;
    std::optional<Bounds> limit{}; // the part of the mat that is shown without cropping
    bool mark_guide_lines = false; // beside the registration marks

    bool drop_shadow = false;
    bool shadow_per_object = false;
    double shadow_x = 0.5, shadow_y = 0.1;
    double shadow_opacity = 0.5;
    double shadow_blur = 5; // standard deviation, in pixels
    CVX_VornColor shadow_color;
};

// Each exporter reads what it has use for.
struct CVX_VornExportOptions {
    double resolution = 72;       // pixels per inch
    bool selectedOnly = false;    // registration marks are written all the same
    bool withRegMarks = false;    // those of the current cutter
    bool compatible = false;      // a simpler SVG file, for programs that understand little
    double width = 1, height = 1; // exporters leave the size of the page or tile here, in inches

    // For plotters
    double penWidth = 0.35;
    int32_t penVelocity = 32;
    int32_t plotterUnits = 1016; // in an inch
    PlotterOrigin plotterOrigin = PlotterOrigin::TopLeft;
    CurveResolution curveResolution = CurveResolution::Normal;

    ExportUnits units = ExportUnits::Pixels;
    bool tiled = false; // one file for each tile, when there are several
    const CVX_VornTileSettings* tiles = nullptr;

    PictureExportOptions picture{};
};

// An exporter serves one export.
class CVX_VornObjectExporter {
public:
    virtual ~CVX_VornObjectExporter() = default;

    // False without a page, and when the file isn't written whole; an old file is then as it was.
    virtual bool Export(CVX_VornProject& project, CVX_VornPage* page, const CVX_FilePath& file,
                        CVX_VornExportOptions& options) = 0;
};

// app/documents/wiring.cpp adds them to the types of foundation/file_types.cpp.
struct ExportFormat {
    std::wstring extension; // one of its type's
    std::function<std::unique_ptr<CVX_VornObjectExporter>()> make_exporter;
};

void RegisterExportFormat(ExportFormat format);
const ExportFormat* FindExportFormat(std::wstring_view extension);                 // in any case of letters; or none
std::unique_ptr<CVX_VornObjectExporter> MakeExporter(std::wstring_view extension); // likewise
