// Reads an SVG document and tells a client what it draws, element by element. The parser keeps no drawing state.
#pragma once

#include "formats/svg/parser/element.h"
#include "geometry/path_list.h"

class CVX_FilePath;
class CVX_Image;

namespace vxsvgparser {

struct EllipticalArc {
    double rx = 0, ry = 0;
    double rotation = 0; // in degrees
    bool is_large = false, sweeps = false;
    Point to;
};

struct MarkerPlace {
    const CVX_SvgElement* marker = nullptr;
    Point at;
    double angle = 0; // of the line, in degrees
    double stroke_width = 1;
    bool is_start = false;
    CVX_SvgPaint fill, stroke; // of what it stands on
};

// Letters of a text that look alike
struct TextRun {
    const CVX_SvgElement* holder = nullptr; // the text itself, or a span
    std::unique_ptr<CVX_VornPathList> outline = std::make_unique<CVX_VornPathList>();
};

// A group or element begins; its transform or viewport, its style and its content follow; it ends. One that is clipped
// or masked lies in a covered group, which gets the transform instead, so that both share their coordinates; the clip
// path or mask follows the content.
class CVX_SvgParserCallbacks {
public:
    // Structure
    virtual void OnBeginGroup(std::string_view id) = 0;
    virtual void OnEndGroup() = 0;
    virtual void OnBeginElement(std::string_view id) = 0;
    virtual void OnEndElement() = 0;
    virtual void OnBeginCoveredGroup(std::string_view id, ClipMode mode) = 0;
    virtual void OnEndCoveredGroup() = 0;
    virtual void OnBeginCover(const CVX_SvgElement& cover) = 0; // inherits nothing from what it covers
    virtual void OnEndCover() = 0;
    // The tile that fills the element which began last; it inherits nothing either. False when its content is of no
    // use.
    virtual bool OnBeginTile(const CVX_SvgElement& element, const CVX_SvgPatternDef& pattern) = 0;
    virtual void OnEndTile() = 0;
    virtual std::vector<MarkerPlace> ListMarkers() = 0; // on the element that began last
    virtual void OnBeginMarker(const MarkerPlace& place,
                               const CVX_Matrix3x3& matrix) = 0; // beside that; inherits nothing
    virtual void OnEndMarker() = 0;

    // Of what began last. The style holds only what is set there; it lives until the parse returns.
    virtual void OnTransform(const CVX_Matrix3x3& matrix, const std::optional<CVX_SvgOrigin>& origin) = 0;
    virtual void OnApplyViewport(const ViewportData& viewport) = 0;
    virtual void OnSetStyle(const CVX_SvgElementStyle& style) = 0;
    virtual void OnInheritStyle(const CVX_SvgElementStyle& style) = 0; // what that hands down to the present element

    // Paths
    virtual void OnMoveTo(Point to) = 0;
    virtual void OnLineTo(Point to) = 0;
    virtual void OnCurveTo(Point control1, Point control2, Point to) = 0;
    virtual void OnQuadraticCurveTo(Point control, Point to) = 0;
    virtual void OnArcTo(const EllipticalArc& arc) = 0;
    virtual void OnClosePath() = 0;

    // Other content
    virtual void OnRenderLine(const LineData& line) = 0;
    virtual void OnRenderEllipse(const EllipseData& ellipse) = 0;
    virtual void OnRenderRect(const RectData& rect) = 0;
    virtual bool OnRenderKnownImage(const ImageData& image) = 0; // whether there was one with this reference before
    virtual void OnRenderImage(const CVX_Image& picture, std::string_view file, const ImageData& image) = 0;
    virtual void OnMissingImage() = 0;
    virtual std::vector<TextRun> LayOutText(const TextData& text) = 0; // of the element that began last
    virtual void OnRenderText(TextRun& run) = 0;
    virtual void OnMissingText() = 0;

protected:
    ~CVX_SvgParserCallbacks() = default;
};

class CVX_SvgParser {
public:
    explicit CVX_SvgParser(CVX_SvgParserCallbacks& client) : client_(client) {}

    bool ParseFile(const CVX_FilePath& file); // plain or packed with gzip; false when its text can't be had
    void ParseMemory(std::string_view text);

    static std::optional<std::string> ReadText(const CVX_FilePath& file);

private:
    CVX_SvgParserCallbacks& client_;
};

} // namespace vxsvgparser
