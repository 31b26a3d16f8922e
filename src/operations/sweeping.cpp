#include "operations/sweeping.h"

using namespace ClipperLib;

void AppendSweptStrips(const ClipperLib::Path& line, const ClipperLib::Path& moved, Paths& out)
{
    const auto faces_forwards = [&](size_t i) { // by the diagonals of the edge's face
        return double(moved[i + 1].X - line[i].X) * double(moved[i].Y - line[i + 1].Y) >=
               double(moved[i + 1].Y - line[i].Y) * double(moved[i].X - line[i + 1].X);
    };
    for (size_t first = 0, last = 0; first + 1 < line.size(); first = last) {
        const bool forwards = faces_forwards(first);
        while (last + 1 < line.size() && faces_forwards(last) == forwards)
            ++last;
        ClipperLib::Path& strip = out.emplace_back(line.begin() + first, line.begin() + last + 1);
        for (size_t i = last + 1; i-- > first;)
            strip.push_back(moved[i]);
        if (!forwards)
            ReversePath(strip);
    }
}
