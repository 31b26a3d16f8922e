// Reads the letters of data/outlines.txt.
#pragma once

#include "geometry/engine/path.h"

#include <fstream>
#include <sstream>

namespace engine {

// Any letter but M and L is read as a curve. AddCubicTo takes tangents, three times the way
// between an end and its control point, so last must trail to by one command.
inline Path ReadPath(std::istream& text)
{
    Path path;
    Point last, control1, control2, to;
    for (char command; text >> command; last = to) {
        if (command == 'C')
            text >> control1.x >> control1.y >> control2.x >> control2.y;
        text >> to.x >> to.y;
        if (command == 'M')
            path.AddMoveTo(to);
        else if (command == 'L')
            path.AddLineTo(to);
        else
            path.AddCubicTo(to, 3 * (control1 - last), 3 * (to - control2));
    }
    return path;
}

} // namespace engine
