// What the reader finds on a page, in the order in which it is painted.
#pragma once

#include "formats/import/importer.h"
#include "formats/pdf/reader/shading.h"

class CVX_Image;

namespace vxpdf {

struct CVX_PdfTextObject;

// What a fill takes in the place of a color
struct CVX_PdfPattern {
    // A tiling; the context runs its cells.
    std::string content;
    Value resources;
    Bounds cell;
    double x_step = 0, y_step = 0;

    const CVX_PDFParser_Gradient* shading = nullptr; // or this

    CVX_Matrix3x3 matrix; // from its coordinates to those that the page or form began with
};

enum class SoftMask { ByBrightness, ByShape, ByWhatIsAround }; // its content shows or, the last one, hides

// Coordinates and lengths are those of the content: the client keeps the matrix. Patterns and shadings last until the
// page has run, everything else for the call.
class PdfClient {
public:
    virtual ~PdfClient() = default;

    virtual void OnPageBox(const Bounds&) {} // the top is the larger y

    // Paths
    virtual void OnMoveTo(Point) {}
    virtual void OnLineTo(Point) {}
    virtual void OnCurveTo(Point /*control1*/, Point /*control2*/, Point /*to*/) {}
    virtual void OnRectangle(Point /*corner*/, double /*width*/, double /*height*/) {}
    virtual void OnClosePath() {}
    virtual void OnClip(bool /*even_odd*/) {} // by the path, once it has ended

    // Painting, which ends the path
    virtual void OnStroke() {}
    virtual void OnFill(bool /*even_odd*/) {}
    virtual void OnFillStroke(bool /*even_odd*/) {}
    virtual void OnCloseFillStroke(bool /*even_odd*/) {}
    virtual void OnEndPath() {}

    // The state. Every save gets its restore, unless the page ends first.
    virtual void OnSaveState() {}
    virtual void OnRestoreState() {}
    virtual void OnConcatMatrix(const CVX_Matrix3x3&) {}
    // Or a mask's content, or a cell: after the save and the matrix, until the restore. A transparency group takes the
    // opacity as a whole.
    virtual void OnBeginForm(const Bounds& /*clip*/, bool /*is_transparency_group*/) {}
    virtual void OnStrokeRgb(const RgbColor&) {}
    virtual void OnFillRgb(const RgbColor&) {}
    virtual void OnFillPattern(const CVX_PdfPattern&) {}
    virtual void OnStrokePattern(const CVX_PdfPattern&) {} // of a shading; a color in the middle of it comes first
    virtual void OnStrokeAlpha(double) {}
    virtual void OnFillAlpha(double) {}
    virtual void OnBlendMode(int) {} // 0 to 11, as objects number them
    virtual void OnLineWidth(double) {}
    virtual void OnDash(std::span<const double> /*lengths*/) {}
    virtual void OnLineCap(int) {}
    virtual void OnLineJoin(int) {}
    virtual void OnMiterLimit(double) {}

    // First comes the mask's own content, then what it masks, until its end or until a state without it is restored.
    virtual void OnBeginSoftMask(SoftMask) {}
    virtual void OnSoftMaskPainted() {}
    virtual void OnEndSoftMask() {}

    // Other content. Pictures and fonts are read only for a client that wants them.
    virtual void OnShading(const CVX_PDFParser_Gradient&) {}
    virtual bool WantsImages() const { return true; }
    virtual bool OnImageAgain(const void* /*identity*/) { return false; } // whether the client has kept that one
    virtual void OnImage(const CVX_Image&, const void* /*identity*/) {} // fills the unit square, its first row at y = 1
    virtual bool WantsText() const { return true; }
    virtual void OnBeginText() {}
    virtual void OnShowText(const CVX_PdfTextObject&) {}
    virtual void OnLeftOut(LeftOut) {} // what is there and can't be read, or isn't wanted
    virtual void OnBeginCompatibility() {}
    virtual void OnEndCompatibility() {}
};

} // namespace vxpdf
