// Points and rectangles in whole pixels.
#pragma once

struct POINT {
    int x = 0, y = 0;
    friend bool operator==(const POINT&, const POINT&) = default;
};

struct SIZE {
    int cx = 0, cy = 0;
    friend bool operator==(const SIZE&, const SIZE&) = default;
};

// The right and bottom edges lie outside.
struct CVX_Rect {
    int left = 0, top = 0, right = 0, bottom = 0;

    int Width() const { return right - left; }
    int Height() const { return bottom - top; }
    // Edges that meet or cross both count as empty, and Contains is then false for every point.
    bool IsEmpty() const { return right <= left || bottom <= top; }
    bool Contains(POINT point) const
    {
        // With left 0 and right 10, x from 0 to 9 is inside, so neighbours that share an edge have
        // no point in common.
        return point.x >= left && point.x < right && point.y >= top && point.y < bottom;
    }
    friend bool operator==(const CVX_Rect&, const CVX_Rect&) = default;
};
using RECT = CVX_Rect;
