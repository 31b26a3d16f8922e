#include "geometry/subpath.h"

void CVX_VornPathCommand::Draw(ContourDrawing& drawing) const
{
    if (kind != Move) {
        drawing.MoveTo(start);
        if (kind == Cubic)
            drawing.CurveTo(control1, control2, end);
        else
            drawing.LineTo(end);
        drawing.Stroke();
    }
    const double scale = drawing.GetScale();
    const double offset = std::trunc(6 / scale);
    const double side = std::trunc(10 / scale);
    const auto mark = [&](Point point) {
        drawing.AddRectangle({std::trunc(point.x - offset), std::trunc(point.y - offset)}, side, side);
    };
    if (kind != Move)
        mark(start);
    mark(end);
    drawing.Fill();
}

void CVX_VornSubpath::ToPathCommands(std::vector<CVX_VornPathCommand>& out) const
{
    const CVX_VornPathPoint* first = FirstNode();
    if (!first)
        return;
    out.push_back({CVX_VornPathCommand::Move, {}, {}, {}, first->Position()});
    for (const PathSegment& segment : Segments()) {
        const Point start = segment.start->Position();
        const Point end = segment.end->Position();
        if (segment.IsCurve())
            out.push_back(
                {CVX_VornPathCommand::Cubic, start, segment.control1->Position(), segment.control2->Position(), end});
        else
            out.push_back({CVX_VornPathCommand::Line, start, {}, {}, end});
    }
}

bool CVX_VornSubpath::SendToCommandBuilder(const std::function<Point(Point)>& to_device,
                                           ContourCommandBuilder& builder) const
{
    if (!to_device)
        return false;
    const CVX_VornPathPoint* first = FirstNode();
    if (!first)
        return true;
    const auto map = [&](const CVX_VornPathPoint* point) { return to_device(point->Position()); };
    const auto dot = [&](Point at) {
        builder.MoveTo(at);
        builder.LineTo(at, at);
    };

    if (nestingRole == NestingRole::Inner)
        builder.BeginBlackout();
    if (pierce)
        builder.BeginPierce();
    const int passes = builder.GetPassCount();
    builder.SetMultiCutPass(passes);
    bool drawn = false;
    for (int pass = 0; pass < passes; ++pass) {
        // The passes of a closed contour run on without lifting the tool.
        bool marked = false;
        if (!closed || pass == 0) {
            if (pierce) {
                dot(map(first));
                drawn = true;
                marked = builder.MarkPassStart(pass);
            } else {
                builder.MoveTo(map(first));
            }
        }
        for (const PathSegment& segment : Segments()) {
            const Point end = map(segment.end);
            if (segment.IsCurve())
                builder.CurveTo(map(segment.start), map(segment.control1), map(segment.control2), end);
            else if (pierce)
                dot(end);
            else
                builder.LineTo(map(segment.start), end);
            drawn = true;
            marked = marked || builder.MarkPassStart(pass + 1);
        }
        if (!closed && drawn)
            builder.EndPath(false);
    }
    if (closed && drawn)
        builder.EndPath(true);
    if (nestingRole == NestingRole::Inner)
        builder.EndBlackout();
    if (pierce)
        builder.EndPierce();
    return true;
}
