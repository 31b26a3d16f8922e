#include "document/effects/refitting.h"

#include "geometry/curve_fitting.h"
#include "platform/system/cancel.h"

namespace {

// Whether a smooth curve that follows both segments would leave them by the tolerance: where the contour turns sharply,
// and where a long line ends.
bool IsCorner(const PathSegment& before, const PathSegment& after, double tolerance)
{
    const Point node = after.start->Origin();
    const Point arrives = node - (before.IsCurve() ? before.control2 : before.start)->Origin();
    const Point leaves = (after.IsCurve() ? after.control1 : after.end)->Origin() - node;
    const double turn = Length(Normalized(leaves) - Normalized(arrives));
    const double longest_line = std::max(before.IsCurve() ? 0 : Length(arrives), after.IsCurve() ? 0 : Length(leaves));
    return turn > 0.5 || turn * longest_line / 8 > tolerance;
}

// The places of the ends and of the corners, which stay as they are. A curve can follow a staircase, though.
std::vector<size_t> FindCorners(const CVX_VornSubpath& contour, double tolerance)
{
    std::vector<size_t> corners;
    PathSegment before;
    for (const PathSegment& segment : contour.Segments()) {
        if (!before.end || IsCorner(before, segment, tolerance))
            corners.push_back(segment.start->index);
        before = segment;
    }
    if (!before.end)
        return {};
    corners.push_back(before.end->index);

    const auto are_near = [&](size_t a, size_t b) {
        return Distance(contour.Points()[a]->Origin(), contour.Points()[b]->Origin()) < 3 * tolerance;
    };
    std::vector<size_t> kept = {corners.front()};
    for (size_t i = 1; i + 1 < corners.size(); ++i) {
        if (!are_near(corners[i - 1], corners[i]) || !are_near(corners[i], corners[i + 1]))
            kept.push_back(corners[i]);
    }
    kept.push_back(corners.back());
    return kept;
}

// Copies a part of a contour, without the point that it starts from when the copy has that already.
void AppendPoints(const CVX_VornSubpath& contour, size_t from, size_t to, CVX_VornSubpath& out)
{
    for (size_t i = out.Points().empty() ? from : from + 1; i <= to; ++i) {
        const CVX_VornPathPoint* point = contour.Points()[i];
        out.AppendPoint(CVX_VornPathPoint(point->Origin(), point->kind, point->nodeMode));
    }
}

double MeasureRoughly(const CVX_VornSubpath& contour) // or a little more
{
    double length = 0;
    for (size_t i = 1; i < contour.Points().size(); ++i)
        length += Distance(contour.Points()[i - 1]->Origin(), contour.Points()[i]->Origin());
    return length;
}

ptrdiff_t CountNodes(const CVX_VornSubpath& contour)
{
    return std::ranges::count_if(contour.Points(), [](const auto* point) { return !point->IsControl(); });
}

// Fits the parts between the corners. False when none gets fewer points by it. (What the polygon engine fits through a
// whole contour cuts its corners, makes curves of its lines, and takes seconds for a long one.)
bool Refit(CVX_VornSubpath& contour, double tolerance, CVX_CurveFitter& fitter)
{
    constexpr double most_points = 250'000;
    const std::vector<size_t> corners = FindCorners(contour, tolerance);
    const double finest = std::max(tolerance / 4, MeasureRoughly(contour) / most_points);
    CVX_VornSubpath result;
    bool any = false;
    for (size_t i = 1; i < corners.size(); ++i) {
        if (IsCancelled())
            return false;
        CVX_VornSubpath part;
        AppendPoints(contour, corners[i - 1], corners[i], part);
        const size_t count = part.Points().size();
        // The nodes of lines tell nearly enough, and points between them lie beside the curve that is sought.
        const double usual = std::ranges::any_of(part.Points(), &CVX_VornPathPoint::IsControl) ? 0.5 : 20;
        const double step = std::max(finest, usual);
        const double mean_distance = 0.6 * tolerance; // which is what the fitter keeps to
        const auto fitted = count > 4 ? fitter.FitSubpath(part.FlattenForFitting(step), mean_distance) : nullptr;
        const bool is_better = fitted && fitted->Points().size() < count &&
                               CountNodes(*fitted) <= CountNodes(part); // lines have no others
        if (is_better)
            AppendPoints(*fitted, 0, fitted->Points().size() - 1, result);
        else
            AppendPoints(part, 0, count - 1, result);
        any |= is_better;
    }
    if (any)
        result.MovePointsTo(contour);
    return any;
}

} // namespace

bool CVX_VornSweepSet::Build(CVX_VornPathList& path, double tolerance)
{
    CVX_CurveFitter fitter;
    bool any = false;
    for (const auto& contour : path.Subpaths())
        any |= !IsCancelled() && Refit(*contour, tolerance > 0 ? tolerance : 0.01, fitter);
    if (any)
        path.RecomputeBounds();
    return any;
}

void CVX_VornSweepSet::Build(const ObjectLinks& objects, double tolerance)
{
    for (CVX_VornObject* object : objects) {
        if (object->GetType() == CVX_VornObjectType::GroupPath)
            continue;
        ObjectLinks children;
        for (const ObjectPtr& child : object->Children())
            children.push_back(child.get());
        Build(children, tolerance);
        const double scale = GetLargestScale(object->GetWorldMatrix());
        if (object->IsContainer() || !(scale > 0))
            continue;
        // In the size in which it is seen: the curves of a small drawing that was enlarged would become a few lines.
        object->Path().TransformBake(Scaling(scale, scale));
        const bool any = Build(object->Path(), tolerance);
        object->Path().TransformBake(Scaling(1 / scale, 1 / scale));
        object->RefreshGeometry(0);
        if (!any)
            continue;
        object->Path().UpdateBoundsAndNotify();
        object->SetEditStateRecursive(EditState::Resized); // a lattice would only be moved
        object->RebuildShadow();                           // and what is made from it
        object->MarkModified();
    }
}
