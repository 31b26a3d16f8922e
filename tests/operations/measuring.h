// Measures of results, taken without the polygon library.
#pragma once

#include "document/design_page.h"
#include "document/text/typing.h"
#include "geometry/plane.h"

// Goes depth first: an object's own contours come before those of its children. The pointers are
// borrowed, so they hold just as long as the object and its paths stay unchanged.
inline std::vector<const CVX_VornSubpath*> ContoursOf(const CVX_VornObject& object)
{
    std::vector<const CVX_VornSubpath*> contours;
    for (const auto& contour : object.Path().Subpaths())
        contours.push_back(contour.get());
    for (const ObjectPtr& child : object.Children())
        std::ranges::copy(ContoursOf(*child), std::back_inserter(contours));
    return contours;
}

inline std::vector<Point> Flattened(const CVX_VornSubpath& contour)
{
    std::vector<Point> points;
    const auto flat = contour.FlattenToSubpath(0.5, 1, true);
    for (const CVX_VornPathPoint* point : flat->Points())
        points.push_back(point->Position());
    return points;
}

// In square inches. Holes wind the other way; open contours count as closed by a line.
inline double AreaOf(const CVX_VornObject& object)
{
    double own = 0, below = 0;
    for (const auto& contour : object.Path().Subpaths()) {
        const std::vector<Point> points = Flattened(*contour);
        // Half the cross product of each edge, summed; the modulo leads from the last point back
        // to the first. The unit square (0,0) (1,0) (1,1) (0,1) gives (0 + 1 + 1 + 0) / 2 = 1.
        for (size_t i = 0; i < points.size(); ++i)
            own += Cross(points[i], points[(i + 1) % points.size()]) / 2;
    }
    for (const ObjectPtr& child : object.Children())
        below += AreaOf(*child);
    // The sign is dropped once, after the object's own contours are summed, so that a hole still
    // subtracts. Children are added as they are: where two overlap, the shared area counts twice.
    return std::abs(own) / K / K + below;
}

inline double LengthOf(const CVX_VornObject& object) // in inches
{
    double length = 0;
    for (const CVX_VornSubpath* contour : ContoursOf(object))
        length += contour->GetLength() / K;
    return length;
}

inline bool Covers(const CVX_VornObject& object, Point inches) // by the even-odd rule
{
    bool inside = false;
    // A contour around the point flips the answer, so a point in a hole, within two contours,
    // comes out as not covered.
    for (const CVX_VornSubpath* contour : ContoursOf(object))
        inside ^= PointInPolygon(inches * K, Flattened(*contour));
    return inside;
}

inline bool IsFinite(const CVX_VornObject& object)
{
    // The sum is finite only if both coordinates are; infinities of opposite sign add up to NaN.
    return std::ranges::all_of(ShownPoints(object), [](Point point) { return std::isfinite(point.x + point.y); });
}

inline void ExpectRoughBounds(const CVX_VornObject& object, const Bounds& wanted, double slack = 0.005)
{
    const Bounds found = InUnits(object.GetBounds());
    EXPECT_TRUE(AreNear({found.left, found.top}, {wanted.left, wanted.top}, slack) &&
                AreNear({found.right, found.bottom}, {wanted.right, wanted.bottom}, slack))
        << found.left << " " << found.top << " " << found.right << " " << found.bottom;
}

inline std::unique_ptr<CVX_VornObjectShape> MakeLine(std::initializer_list<Point> inches,
                                                     Ending ending = Ending::AsItIs)
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    for (const Point point : inches)
        shape->Path().LineTo(point * K);
    shape->Path().EndSubpath(ending);
    return shape;
}

inline ObjectPtr MakeText(std::wstring_view letters, double x, double y, TextLayout layout = TextLayout::Horizontal)
{
    auto text = CVX_VornObjectGroupText::Create(layout);
    Type(*text, letters, Attributes(2));
    // Unlike the points of MakeLine, x and y are not multiplied by K here.
    text->SetPosition(x, y);
    return text;
}

inline uint32_t FillOf(const CVX_VornObject& object)
{
    CVX_VornColor color;
    object.GetFillColor(color);
    return color.ToColorRef();
}

// Takes the object and hands it back, so that a maker can be wrapped within a call of Add.
template<class Object>
std::unique_ptr<Object> Filled(std::unique_ptr<Object> object, uint32_t color)
{
    object->SetFillColor(CVX_VornColor::FromColorRef(color));
    return object;
}

template<class Operation>
struct With : Operation {
    // The base depends on the template parameter, so AddObjects is found only through this.
    explicit With(const ObjectLinks& objects) { this->AddObjects(objects); }
};
