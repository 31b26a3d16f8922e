// Reads what a DXF file, text or binary, says of lines, arcs, circles, polylines, splines and blocks.
#pragma once

#include "geometry/point.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace dxf {

enum class EntityKind { Other, Line, Arc, Circle, LightPolyline, Polyline, Vertex, Spline, Insert, Block, BlockEnd };

struct Vertex {
    Point at;
    double bulge = 0; // of the way to the next one
};

// In the drawing's units, y upwards; angles in degrees
struct Entity {
    bool IsClosed() const { return flags & 1; }

    EntityKind kind = EntityKind::Other;
    Point point{}, second_point{};                     // the first is also a center, or where a block is inserted
    double radius = 0, start_angle = 0, end_angle = 0; // an insert is turned by the start angle
    int flags = 0, degree = 0;
    bool seen_from_below = false;   // its own x axis then runs against the drawing's
    std::vector<Vertex> vertices{}; // the control points of a spline too
    std::vector<double> knots{};

    // Of inserts, which may stand for a grid of copies
    std::string block{};
    Point scale = {1, 1}, spacing{};
    int columns = 1, rows = 1;
};

struct Block {
    Point base; // comes to lie where it is inserted
    std::vector<Entity> entities{};
};

struct Drawing {
    int units = 0;                       // the code of $INSUNITS
    std::map<std::string, Block> blocks; // by their names in capitals
    std::vector<Entity> entities;
};

// Of a file that is cut off, the start. Entities with numbers that can't be are left out.
Drawing ReadDxfFile(std::string_view data);

} // namespace dxf
