// What decides where and in which color a program paints.
#pragma once

#include "formats/postscript/object.h"
#include "foundation/color.h"
#include "geometry/matrix.h"

namespace postscript {

// In device space: points of the page, y upwards
class Path {
public:
    enum class Step : uint8_t { Move, Line, Control }; // two controls and a line are a curve
    struct Node {
        Point place;
        Step step;
    };

    // Without a move before them the others add nothing. A move replaces one that led nowhere.
    void MoveTo(Point to);
    void LineTo(Point to);
    void CurveTo(Point control1, Point control2, Point to);
    void Close() { LineTo(start_); }

    std::vector<Node> nodes;

private:
    Point start_;
};

// Inks are painted as they look on paper, but programs read them back by the language's formula.
struct Color : RgbColor {
    Color() = default;
    Color(const RgbColor& light) : RgbColor(light), told(light) {}
    Color(const CmykColor& inks);

    RgbColor told;
};

struct CVX_PostscriptParser_Gradient {
    enum class Shape { None = 0, Axial = 2, Radial = 3 };
    struct Stop {
        double offset = 0;
        RgbColor color;
    };

    Shape shape = Shape::None;
    std::vector<Stop> stops;
    Point start, end; // in device space
    double start_radius = 0, end_radius = 0;
};

struct Pattern {
    CVX_PostscriptParser_Gradient gradient; // without a shape for tiles
    bool is_uncolored = false;
};

struct GraphicsParameters {
    CVX_Matrix3x3 matrix;
    Point current_point; // in user space
    Color stroke_color, fill_color;
    double line_width = 1, miter_limit = 10, flatness = 1;
    int32_t line_cap = 0, line_join = 0;
    bool stroke_adjust = false;
    std::vector<double> dashes;
    double dash_offset = 0;
};

struct GraphicsState : GraphicsParameters {
    // In user space
    void MoveTo(Point to);
    void LineTo(Point to);
    void CurveTo(Point control1, Point control2, Point to);
    void CurveToFromCurrent(Point control2, Point to);

    // Each drops the pattern.
    void SetFillColor(const Color& color);
    void SetStrokeColor(const Color& color);
    void SetColor(const Color& color); // both

    Array* color_space = nullptr; // never empty; begins with the name of the family
    std::shared_ptr<const Pattern> pattern;
    Path path;
    int32_t compound_count = 0; // in a compound path of Illustrator: 1 and how many of its parts are painted
    int32_t clip = -1;          // the painter's number of the innermost one
    std::vector<int32_t> saved_clips;
    size_t saved_nodes = 0; // in the paths of the states below this one
};

struct GState : Composite {
    static constexpr Kind kind = Kind::GState;
    explicit GState(const GraphicsState& source) : state(source) {}
    void ListHeld(std::vector<Composite*>& held) const override { held.push_back(state.color_space); }
    size_t Bytes() const override { return sizeof(GState) + state.path.nodes.size() * sizeof(Path::Node); }

    GraphicsState state;
};

// Color spaces, given as a name or as an array that begins with one
std::string_view GetColorSpaceFamily(const Object& space);
size_t CountComponents(const Object& space); // of one color
// Spot colors run their tint procedure. Nothing for families whose colors aren't computed.
std::optional<Color> ComputeColor(Context& context, const Object& space, std::span<const double> components);
Array* MakeColorSpace(Context& context, std::string_view family, const RgbColor& color);

} // namespace postscript
