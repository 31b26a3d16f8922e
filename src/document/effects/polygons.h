// The polygons that the Clipper library computes with, for what needs more of it than clipping.h offers.
#pragma once

#include "document/effects/clipping.h"

#include <clipper.hpp>
#include <span>

inline constexpr double CLIP_SCALE = 100; // polygon units in an internal unit

inline ClipperLib::IntPoint ToPolygonPoint(Point point)
{
    constexpr double Limit = 2e9; // nothing that is cut lies further out
    return {std::llround(std::clamp(point.x * CLIP_SCALE, -Limit, Limit)),
            std::llround(std::clamp(point.y * CLIP_SCALE, -Limit, Limit))};
}

inline Point FromPolygonPoint(ClipperLib::IntPoint corner)
{
    return Point{double(corner.X), double(corner.Y)} / CLIP_SCALE;
}

struct Polygons {
    ClipperLib::Paths closed, open;

    bool IsEmpty() const { return closed.empty() && open.empty(); }
};

Bounds BoxOf(std::span<const ClipperLib::Path> polygons); // in polygon units

// Sorts what has boxes, so that the halves lie side by side.
template<class Item>
std::pair<std::span<Item>, std::span<Item>> SplitInHalves(std::span<Item> items, const Bounds& around)
{
    const size_t half = items.size() / 2;
    const bool is_wide = around.Width() > around.Height();
    std::ranges::nth_element(items, items.begin() + half, {}, [is_wide](const Item& item) {
        return is_wide ? item.box.Center().x : item.box.Center().y;
    });
    return {items.first(half), items.subspan(half)};
}

inline void Append(const ClipperLib::Paths& from, ClipperLib::Paths& to)
{
    to.insert(to.end(), from.begin(), from.end());
}

// A contour that is miles long gets longer steps than usual, so that it doesn't consist of millions.
double GetFlatteningStep(const CVX_VornSubpath& contour, double usual);

Polygons FlattenOutlines(CVX_VornObject& object, const CVX_ClipParams& params); // with all crossings

// By the even-odd rule they cover what the object's own fill rule shows.
Polygons ObjectToPolygons(CVX_VornObject& object, const CVX_ClipParams& params);
ShapePtr BuildShapeFromPolygons(const Polygons& polygons, bool fit_curves);

// The same area without crossings, overlaps and edges that lie on others
ClipperLib::Paths Simplify(const ClipperLib::Paths& closed, ClipperLib::PolyFillType rule = ClipperLib::pftEvenOdd);

// One area from many, none of which crosses itself. Nothing when the user has cancelled.
ClipperLib::Paths UniteAreas(std::vector<ClipperLib::Paths> areas);

// Of the open lines, an intersection keeps what lies inside the other area, everything else what lies outside.
Polygons ClipPolygons(ClipperLib::ClipType type, const Polygons& polygons, const ClipperLib::Paths& clip,
                      ClipperLib::PolyFillType clip_rule = ClipperLib::pftEvenOdd);

// Drawings from elsewhere often leave out the last stretch of an area's outline. Other lines close where their ends
// meet.
Polygons CloseNearlyClosed(Polygons polygons, bool is_filled);

// One area from all objects, and their open lines where they leave it. Within an object, contours that overlap leave a
// hole there, unless they are united, too.
Polygons UnionObjectsToPolygons(const ObjectLinks& objects, const CVX_ClipParams& params, bool unite_contours);

ShapePtr OffsetPolygonsToShape(const Polygons& polygons, const CVX_OffsetRequest& request);
