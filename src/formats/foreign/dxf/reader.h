// Reads what a DXF file, text or binary, says of lines, arcs, circles, ellipses, polylines, splines and blocks, and of
// their layers.
#pragma once

#include "geometry/point.h"

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace dxf {

enum class EntityKind {
    Other,
    Line,
    Arc,
    Circle,
    Ellipse,
    LightPolyline,
    Polyline,
    Vertex,
    Spline,
    Insert,
    Block,
    BlockEnd,

    // Of which only the kind is known
    Text,
    Hatch,
    Dimension,
    Picture,
    Body, // in three dimensions
    Unread,
};

struct Layer {
    std::wstring name;
    uint32_t color = 0;     // red in the lowest byte
    bool is_off = false;    // hides what lies on it
    bool is_frozen = false; // and whole blocks that are inserted on it
};

struct Vertex {
    Point at;
    double bulge = 0; // of the way to the next one
};

enum class ColorSource { Block, Layer, Own };

// In the drawing's units, y upwards; angles in degrees
struct Entity {
    bool IsClosed() const { return flags & 1; }
    bool IsRead() const { return kind < EntityKind::Text; } // else only the kind is known

    EntityKind kind = EntityKind::Other;
    // The first is also a center, or where a block is inserted; the second also leads from there to the far end of an
    // ellipse, whose radius is the share of the other axis, and whose angles are radians.
    Point point{}, second_point{};
    double radius = 0, start_angle = 0, end_angle = 0; // an insert is turned by the start angle
    int flags = 0, degree = 0;
    bool seen_from_below = false;   // its own x axis then runs against the drawing's
    std::vector<Vertex> vertices{}; // the control points of a spline too
    std::vector<double> knots{}, weights{};
    std::vector<Point> passed{}; // points on a spline, which may stand for its control points

    const Layer* layer = nullptr; // none when the file doesn't say
    ColorSource color_source = ColorSource::Layer;
    uint32_t color = 0;                          // its own
    bool is_hidden = false, is_on_paper = false; // on a sheet that shows the model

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
    std::map<std::string, Block> blocks; // by their names in capitals, as the layers are
    std::map<std::string, Layer> layers;
    std::vector<Entity> entities;
};

// Of a file that is cut off, the start. Entities with numbers that can't be are left out.
Drawing ReadDxfFile(std::string_view data);

} // namespace dxf
