// The objects of a GSD file. Each collects its records, and draws itself when it has what it needs.
#pragma once

#include "formats/foreign/file_cursor.h"
#include "formats/import/shape_builder.h"

#include <deque>

namespace gsd {

enum class Kind : uint32_t {
    Line = 0,
    Polyline = 1,
    Arc = 4,
    Spline = 5,
    Text = 6,
    Rect = 7,
    Image = 8,
    RoundedRect = 9
};

// Of the records of shapes, as far as they are used
enum class Code {
    BeginShape = 0,
    Kind = 1,
    StrokeColor = 4,
    Point = 10,
    VertexCount = 11,
    Vertex = 12,
    ControlPoint = 14,
    KnotCount = 17,
    Knot = 18,
    Angle = 20,
    Ratio = 21,
    Closed = 22,
    CharacterSize = 32,
    Text = 34,
    FaceName = 35,
    TextEnd = 38,
    ImageSize = 48,
    Pixels = 50,
    ImageEnd = 53,
};

// Lengths are millimeters.
struct Context {
    // The values of the current record; 0 when they have run out
    uint32_t PopFrontInt();
    double PopFrontReal();
    Point PopPair() { return {PopFrontReal(), PopFrontReal()}; }
    Point PopPoint() { return {PopFrontReal(), height - PopFrontReal()}; } // with y turned downwards

    std::deque<uint32_t> integers;
    std::deque<double> reals;
    std::wstring text;
    double height = 1;
    FileCursor in;
    ShapeBuilder builder;
};

class CVX_FileGraphtecGsd_Shape {
public:
    virtual ~CVX_FileGraphtecGsd_Shape() = default;
    virtual void ReadRecord(Code code, Context& context);

protected:
    std::vector<Point> points_;
    bool closed_ = false;
};

std::unique_ptr<CVX_FileGraphtecGsd_Shape> MakeShape(Kind kind); // none for other kinds

} // namespace gsd
