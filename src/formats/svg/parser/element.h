// The elements of an SVG document, as they are written.
#pragma once

#include "formats/svg/parser/style.h"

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
    Gradient,
    Pattern,
    Image,
    ClipPath,
    Mask,
    Marker,
    Style,
};

struct Box {
    CVX_SvgLength x, y, width, height;
};

struct ViewportData { // of svg and symbol
    Box box;
    std::optional<CVX_SvgViewBox> view_box;
};
struct LinkData { // of use and image
    Box box;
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
struct TextData {
    CVX_SvgLength x, y;
    std::string characters;
};

struct CVX_SvgStop {
    CVX_SvgColor color;
    double offset = 0, opacity = 1;
};

struct CVX_SvgGradientDef {
    bool is_radial = false;
    LineData axis = {Percent(0), Percent(0), Percent(100), Percent(0)};
    CVX_SvgLength cx = Percent(50), cy = Percent(50), r = Percent(50), fx = Percent(50), fy = Percent(50);
    CVX_Matrix3x3 transform = {};
    std::vector<CVX_SvgStop> stops = {};
};

// Owned by its document
struct CVX_SvgElement {
    CVX_SvgElementType type = CVX_SvgElementType::Group;
    bool can_be_used = true; // no marker and no style element lies in it
    std::vector<const CVX_SvgElement*> children;
    std::string id, class_name;
    CVX_Matrix3x3 transform;
    CVX_SvgElementStyle style;
    std::variant<std::monostate, ViewportData, LinkData, CVX_SvgPathData, RectData, EllipseData, LineData, TextData,
                 CVX_SvgGradientDef>
        data;
};

} // namespace vxsvgparser
