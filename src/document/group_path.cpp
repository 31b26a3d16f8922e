#include "document/group_path.h"

#include "document/object_extras.h"
#include "document/object_helpers.h"

// Guides

CVX_VornObjectPath::~CVX_VornObjectPath()
{
    SetText(nullptr);
}

void CVX_VornObjectPath::SetText(CVX_VornObject* text)
{
    if (text_)
        text_->SetTextGuide(nullptr);
    text_ = text;
    if (text_)
        text_->SetTextGuide(this);
}

bool CVX_VornObjectPath::BuildFromObject(CVX_VornObject& source)
{
    Reset();
    SetSourceObject(&source);
    if (!source.HasSingleSubpath())
        return false;
    std::unique_ptr<CVX_VornSubpath> contour = source.GetEffectivePath().Subpaths().front()->CloneFromOriginal();
    contour->TransformBake(source.GetMatrix()); // not the group's, which the text has as well
    Path().AddSubpath(std::move(contour));
    if (text_)
        text_->RelayoutOnPath();
    return true;
}

namespace {

struct Stretch {
    CVX_BezierSegment curve; // lines too: as a curve without bends
    double length = 0;
};

std::vector<Stretch> StretchesOf(const CVX_VornPathList& path)
{
    std::vector<Stretch> stretches;
    if (path.Subpaths().empty())
        return stretches;
    for (const PathSegment& segment : path.Subpaths().front()->Segments()) {
        const Point start = segment.start->Position(), end = segment.end->Position();
        Stretch stretch{{start, start + (end - start) / 3, end - (end - start) / 3, end}, Distance(start, end)};
        if (segment.IsCurve()) {
            stretch.curve = segment.Bezier();
            stretch.length = stretch.curve.ComputeLength();
        }
        if (stretch.length > 0)
            stretches.push_back(stretch);
    }
    return stretches;
}

double LengthOf(const std::vector<Stretch>& stretches)
{
    double length = 0;
    for (const Stretch& stretch : stretches)
        length += stretch.length;
    return length;
}

Point DirectionAt(const CVX_BezierSegment& curve, double t)
{
    const Point tangent = Normalized(curve.PointAndTangentAt(t).tangent);
    return tangent != Point() ? tangent : Normalized(curve.end - curve.start); // a handle lies on its node
}

} // namespace

double CVX_VornObjectPath::GetLength() const
{
    return LengthOf(StretchesOf(Path()));
}

bool CVX_VornObjectPath::IsClosed() const
{
    return !Path().Subpaths().empty() && Path().Subpaths().front()->closed;
}

bool CVX_VornObjectPath::FindDistanceAtPoint(double x, double y, double& distance) const
{
    constexpr double Tolerance = 4;
    const Point at = Point{x, y} * InternalUnitsFactor;
    double before = 0;
    for (Stretch& stretch : StretchesOf(Path())) {
        const NearestOnBezier nearest = NearestPointOnBezier(stretch.curve, at);
        if (Distance(nearest.point, at) <= Tolerance) {
            distance = before + (nearest.t > 0 ? stretch.curve.Split(nearest.t).first.ComputeLength() : 0);
            return true;
        }
        before += stretch.length;
    }
    return false;
}

void CVX_VornObjectPath::GetPointAtDistance(double distance, Point& point, Point& direction) const
{
    std::vector<Stretch> stretches = StretchesOf(Path());
    if (stretches.empty()) {
        point = {};
        direction = {1, 0};
        return;
    }
    if (IsClosed()) {
        const double length = LengthOf(stretches);
        distance = std::fmod(distance, length);
        if (distance < 0)
            distance += length;
    } else if (distance < 0) {
        direction = DirectionAt(stretches.front().curve, 0);
        point = stretches.front().curve.start + distance * direction;
        return;
    }
    for (Stretch& stretch : stretches) {
        if (distance <= stretch.length) {
            const double t = distance > 0 ? stretch.curve.ParamAtLength(distance).value_or(1) : 0;
            point = stretch.curve.PointAt(t);
            direction = DirectionAt(stretch.curve, t);
            return;
        }
        distance -= stretch.length;
    }
    direction = DirectionAt(stretches.back().curve, 1);
    point = stretches.back().curve.end + (IsClosed() ? 0 : distance) * direction;
}

// Groups of a text and its path

CVX_VornObject* CVX_VornObjectGroupPath::GetTextChild() const
{
    if (Children().size() != 2)
        return nullptr;
    const auto is_text = [](const ObjectPtr& child) { return child->GetType() == CVX_VornObjectType::Text; };
    return std::ranges::count_if(Children(), is_text) == 1 ? std::ranges::find_if(Children(), is_text)->get() : nullptr;
}

CVX_VornObject* CVX_VornObjectGroupPath::GetSourceChild() const
{
    const CVX_VornObject* text = GetTextChild();
    return text ? GetChild(1 - IndexOfChild(text)) : nullptr;
}

double CVX_VornObjectGroupPath::GetStartLength() const
{
    const CVX_VornObject* source = GetSourceChild();
    const CVX_VornObjectPath* guide = source ? source->GetGuidePath() : nullptr;
    return guide ? guide->start_offset : start_length_;
}

void CVX_VornObjectGroupPath::SetStartLength(double offset)
{
    start_length_ = offset;
    CVX_VornObject* source = GetSourceChild();
    if (!source || !source->MakeGuidePath(false))
        return;
    CVX_VornObjectPath& guide = *source->GetGuidePath();
    guide.start_offset = offset;
    if (guide.GetText() != GetTextChild())
        guide.SetText(GetTextChild());
    GetTextChild()->RelayoutOnPath();
}

void CVX_VornObjectGroupPath::CopyOwnFields(const CVX_VornObject& source, unsigned flags)
{
    CVX_VornObjectGroup::CopyOwnFields(source, flags);
    if (const auto* group = dynamic_cast<const CVX_VornObjectGroupPath*>(&source)) {
        subtype = group->subtype;
        start_length_ = group->GetStartLength();
    }
}

void CVX_VornObjectGroupPath::OnCloned(const CVX_VornObject& source)
{
    CVX_VornObjectGroup::OnCloned(source);
    SetStartLength(start_length_);
}

void CVX_VornObjectGroupPath::OnMatrixReset(const CVX_Matrix3x3& baked, bool)
{
    // The path became larger or smaller; the text starts where it did.
    const double scale = std::sqrt(std::abs(Determinant(baked)));
    const CVX_VornObject* source = GetSourceChild();
    if (source && source->GetGuidePath()) {
        CVX_VornObjectPath& guide = *source->GetGuidePath();
        guide.start_offset *= scale;
        guide.BuildFromObject(*GetSourceChild());
    }
    start_length_ *= scale;
}
