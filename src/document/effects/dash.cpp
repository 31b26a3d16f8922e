#include "document/effects/dash.h"

#include "document/objects/object_tree.h"
#include "document/style/line_style.h"

#include <numeric>

namespace {

// A style's lengths come from documents. What would fall into more dashes than this stays whole.
constexpr double MaximumDashes = 100000;

// Cuts one contour into dashes. The pattern goes on across the nodes.
class Dasher {
public:
    Dasher(const std::vector<double>& pattern, CVX_VornPathList& out) : pattern_(pattern), out_(out), left_(pattern[0])
    {
    }

    void Cut(const CVX_VornSubpath& subpath)
    {
        for (const PathSegment& segment : subpath.Segments()) {
            if (segment.IsCurve())
                CutCurve(segment.Bezier());
            else
                CutLine(segment.start->Position(), segment.end->Position());
        }
        if (drawing_)
            out_.EndSubpath(whole_ ? Ending::DetectClosed : Ending::AsItIs);
    }

private:
    // Calls for each piece of a segment between places where the pen is lifted or lowered. Gaps are left out.
    template<class DrawPiece>
    void Walk(double length, DrawPiece draw_piece)
    {
        double from = 0;
        for (; from + left_ <= length; left_ = pattern_[position_]) {
            DrawOrLift(from, from + left_, draw_piece);
            from += left_;
            position_ = (position_ + 1) % pattern_.size();
        }
        if (from < length)
            DrawOrLift(from, length, draw_piece);
        left_ -= length - from;
    }

    template<class DrawPiece>
    void DrawOrLift(double from, double to, DrawPiece draw_piece)
    {
        if (position_ % 2 == 0) {
            draw_piece(from, to);
        } else if (std::exchange(drawing_, false)) {
            out_.EndSubpath();
            whole_ = false;
        }
    }

    void Lower(Point at)
    {
        if (!std::exchange(drawing_, true))
            out_.MoveTo(at);
    }

    void CutLine(Point start, Point end)
    {
        const double length = Distance(start, end);
        const auto at = [&](double distance) {
            return distance < length ? start + distance / length * (end - start) : end;
        };
        Walk(length, [&](double from, double to) {
            Lower(at(from));
            out_.LineTo(at(to));
        });
    }

    void CutCurve(CVX_BezierSegment curve)
    {
        const double length = curve.ComputeLength();
        const auto parameter = [&](double distance) {
            return distance <= 0 ? 0 : distance < length ? curve.ParamAtLength(distance).value_or(1) : 1;
        };
        Walk(length, [&](double from, double to) {
            const double end = parameter(to);
            const CVX_BezierSegment until = end < 1 ? curve.Split(end).first : curve;
            const double start = parameter(from);
            const CVX_BezierSegment piece = start > 0 && end > start ? until.Split(start / end).second : until;
            Lower(piece.start);
            out_.CurveTo(piece.control1, piece.control2, piece.end);
        });
    }

    const std::vector<double>& pattern_; // dashes and gaps in turn
    CVX_VornPathList& out_;
    size_t position_ = 0;
    double left_; // of the current dash or gap
    bool drawing_ = false;
    bool whole_ = true; // the pen was never lifted
};

} // namespace

bool CVX_VornObjectDash::BuildFromSource(CVX_VornObject& source)
{
    SetSourceObject(&source);
    const CVX_VornLineStyle* style = source.GetDashStyle();
    if (!style)
        return false;
    Reset();
    const std::vector<double> pattern = style->GetPattern();
    if (pattern.empty())
        return false;
    const double period = std::accumulate(pattern.begin(), pattern.end(), 0.0);
    for (const CVX_VornSubpath* subpath : GetShownContours(source, source.GetEffectivePath())) {
        if (subpath->GetLength() / period * pattern.size() <= MaximumDashes)
            Dasher(pattern, Path()).Cut(*subpath);
        else
            Path().AddSubpath(subpath->Clone(BakePositions));
    }
    source.CopyStyleTo(*this);
    SetDashStyle(nullptr, false); // it is dashed already
    source.CopyToolSettingsTo(*this);
    return true;
}
