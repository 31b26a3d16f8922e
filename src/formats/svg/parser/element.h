// The elements of an SVG document, as they are written.
#pragma once

#include "formats/svg/parser/style.h"

#include <array>
#include <memory>
#include <variant>

namespace vxsvgparser {

enum class CVX_SvgElementType : uint8_t {
    Svg,
    Group,
    Defs,
    Use,
    Symbol,
    Path, // polylines and polygons too
    Circle,
    Ellipse,
    Line,
    Rect,
    Text,
    Image,
    Gradient, // this and what follows is drawn only where others refer to it
    Pattern,
    ClipPath,
    Mask,
    Marker,
    Filter,
    Span, // of a text
};
inline bool IsDrawn(CVX_SvgElementType type) // where it stands
{
    return type < CVX_SvgElementType::Gradient && type != CVX_SvgElementType::Defs;
}

struct Box {
    CVX_SvgLength x, y, width, height;
};

struct ViewportData { // of svg and symbol
    Box box;
    std::optional<CVX_SvgViewBox> view_box;
    bool is_exported = false; // by this program
};
inline constexpr double OwnSize = -1; // in place of a width or height that isn't given
struct UseData {
    Box box;
    CVX_SvgReference reference = nullptr;
};
struct ImageData {
    Box box;
    CVX_SvgFit fit;
    std::string reference;
};
struct RectData {
    Box box;
    CVX_SvgLength rx, ry;
};
struct EllipseData {
    CVX_SvgLength cx, cy, rx, ry;
};
struct LineData {
    CVX_SvgLength x1, y1, x2, y2;
};
struct TextLetter {
    enum Place { X, Y, Dx, Dy, Rotation };

    wchar_t character = 0;
    const CVX_SvgElement* holder = nullptr;                  // the text itself, or a span
    std::array<std::optional<CVX_SvgLength>, 5> places = {}; // those that are given for the letter
};
struct TextData {
    std::vector<TextLetter> letters;
    bool has_others = false; // that follow a path or flow into a shape
};
struct CoverData {         // of clipPath and mask
    bool fits_box = false; // its coordinates are shares of the covered element's bounds
    // Of masks: what lies outside hides the covered element.
    Box area = {};
    bool area_fits_box = true;
};

// The point that a transform leaves in its place
struct CVX_SvgOrigin {
    CVX_SvgLength x, y;
    bool fits_box = false; // shares of the element's bounds, else of the viewport
};

struct CVX_SvgStop {
    CVX_SvgColor color;
    double offset = 0;
};

// What isn't given comes from the gradient that this one refers to.
struct CVX_SvgGradientDef {
    enum Length { X1, Y1, X2, Y2, Cx, Cy, R, Fx, Fy, Fr };
    enum Spread { Pad, Reflect, Repeat };

    bool is_radial = false;
    CVX_SvgReference base = nullptr;
    std::array<std::optional<CVX_SvgLength>, 10> lengths;
    std::optional<bool> fits_box; // its coordinates are shares of the shape's bounds, which is the default
    std::optional<CVX_Matrix3x3> transform;
    std::optional<Spread> spread;
    std::vector<CVX_SvgStop> stops;
};

// A tile that is repeated. What isn't given comes from the pattern that this one refers to, its content too.
struct CVX_SvgPatternDef {
    CVX_SvgReference base = nullptr;
    std::array<std::optional<CVX_SvgLength>, 4> place; // x, y, width and height
    std::optional<bool> fits_box, content_fits_box;    // shares of the shape's bounds; the tile's are that by default
    std::optional<CVX_Matrix3x3> transform;
    std::optional<CVX_SvgViewBox> view_box;
};

// What is drawn on the nodes of a line
struct CVX_SvgMarkerDef {
    CVX_SvgLength x, y; // of its content, that comes to lie on the node
    CVX_SvgLength width, height;
    std::optional<CVX_SvgViewBox> view_box = {};
    bool grows_with_stroke = true;
    bool is_turned = false, is_turned_back = false; // with the line; at the start of it the other way
    double angle = 0;                               // else, in degrees
};

// One step on the way from what is drawn to what is seen; `in` names what it works on, empty for the last result.
struct CVX_SvgFilterStep {
    enum Kind { Blur, Offset, Flood, Matrix, Composite, Merge, Blend, Shadow, Morphology, Unknown };

    Kind kind = Unknown;
    std::string in = {}, in2 = {}, result = {}, mode = {};
    std::vector<std::string> merged = {}; // from the bottom up
    std::vector<double> numbers = {};
    CVX_SvgColor color = {};
    bool is_linear = true; // works on the light that colors stand for, not on their values
};

struct CVX_SvgFilterDef {
    Box region;
    bool region_fits_box = true, steps_fit_box = false;
    std::vector<CVX_SvgFilterStep> steps;
};
using CVX_SvgFilterPtr = std::shared_ptr<CVX_SvgFilterDef>; // outlives the document

// Owned by its document
struct CVX_SvgElement {
    CVX_SvgElementType type = CVX_SvgElementType::Group;
    std::string_view name; // of the tag
    const CVX_SvgElement* parent = nullptr;
    std::vector<const CVX_SvgElement*> children;
    std::string id, class_name;
    std::string title;         // for people
    bool keeps_blanks = false; // in its texts
    CVX_Matrix3x3 transform;
    std::optional<CVX_SvgOrigin> origin;                        // else that of the coordinates
    CVX_SvgElementStyle style;                                  // of a span: with those of the spans around it
    std::vector<std::pair<std::string, std::string>> variables; // "--name" and value, the strongest first
    std::variant<std::monostate, ViewportData, UseData, ImageData, CVX_SvgPathData, RectData, EllipseData, LineData,
                 TextData, CoverData, CVX_SvgGradientDef, CVX_SvgFilterPtr, CVX_SvgPatternDef, CVX_SvgMarkerDef>
        data;
};

} // namespace vxsvgparser
