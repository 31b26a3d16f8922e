// Points and rectangles of doubles. y grows downwards.
#pragma once

#include <algorithm>
#include <cmath>

struct Point {
    double x = 0, y = 0;

    friend bool operator==(const Point&, const Point&) = default;
    friend Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }
    friend Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
    friend Point operator-(Point a) { return {-a.x, -a.y}; }
    friend Point operator*(Point a, double factor) { return {a.x * factor, a.y * factor}; }
    friend Point operator*(double factor, Point a) { return a * factor; }
    friend Point operator/(Point a, double divisor) { return {a.x / divisor, a.y / divisor}; }
    Point& operator+=(Point other) { return *this = *this + other; }
    Point& operator-=(Point other) { return *this = *this - other; }
};

inline double Dot(Point a, Point b)
{
    return a.x * b.x + a.y * b.y;
}

// Positive when b points to the side of a that y grows from x to.
inline double Cross(Point a, Point b)
{
    return a.x * b.y - a.y * b.x;
}

inline double Length(Point vector)
{
    return std::sqrt(Dot(vector, vector));
}

inline double Distance(Point a, Point b)
{
    return Length(b - a);
}

// A vector without length stays as it is.
inline Point Normalized(Point vector)
{
    const double length = Length(vector);
    return length > 0 ? vector / length : vector;
}

// Whether the points are less than the distance apart in x and in y.
inline bool AreNear(Point a, Point b, double distance)
{
    return std::abs(a.x - b.x) < distance && std::abs(a.y - b.y) < distance;
}

// A rectangle whose edges belong to it.
struct Bounds {
    double left = 0, top = 0, right = 0, bottom = 0;

    static Bounds Of(Point point) { return {point.x, point.y, point.x, point.y}; }
    static Bounds Of(Point a, Point b)
    {
        return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
    }

    double Width() const { return right - left; }
    double Height() const { return bottom - top; }
    Point Center() const { return {(left + right) / 2, (top + bottom) / 2}; }

    bool Contains(Point point) const
    {
        return point.x >= left && point.x <= right && point.y >= top && point.y <= bottom;
    }
    bool Contains(const Bounds& other) const
    {
        return other.left >= left && other.right <= right && other.top >= top && other.bottom <= bottom;
    }
    bool Overlaps(const Bounds& other) const
    {
        return other.left <= right && other.right >= left && other.top <= bottom && other.bottom >= top;
    }

    double DistanceTo(Point point) const
    {
        return Length(
            {std::max({left - point.x, 0.0, point.x - right}), std::max({top - point.y, 0.0, point.y - bottom})});
    }

    void Include(Point point)
    {
        left = std::min(left, point.x);
        top = std::min(top, point.y);
        right = std::max(right, point.x);
        bottom = std::max(bottom, point.y);
    }
    void Include(const Bounds& other)
    {
        Include(Point{other.left, other.top});
        Include(Point{other.right, other.bottom});
    }
    void Move(Point offset)
    {
        left += offset.x;
        top += offset.y;
        right += offset.x;
        bottom += offset.y;
    }

    friend bool operator==(const Bounds&, const Bounds&) = default;
};

inline Bounds Grown(const Bounds& bounds, double by)
{
    return {bounds.left - by, bounds.top - by, bounds.right + by, bounds.bottom + by};
}

inline Bounds Scaled(const Bounds& bounds, double factor)
{
    return {bounds.left * factor, bounds.top * factor, bounds.right * factor, bounds.bottom * factor};
}
