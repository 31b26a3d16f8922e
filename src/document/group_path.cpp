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
    if (!CopyContour(source))
        return false;
    if (text_)
        text_->RelayoutOnPath();
    return true;
}

bool CVX_VornObjectPath::CopyContour(CVX_VornObject& source)
{
    Reset();
    SetSourceObject(&source);
    if (!source.HasSingleSubpath())
        return false;
    std::unique_ptr<CVX_VornSubpath> contour = source.GetEffectivePath().Subpaths().front()->CloneFromOriginal();
    contour->TransformBake(source.GetMatrix()); // not the group's, which the text has as well
    Path().AddSubpath(std::move(contour));
    MeasureContour();
    return true;
}

// Measures the contour once: texts ask for a place for each letter.
void CVX_VornObjectPath::MeasureContour()
{
    stretches_.clear();
    length_ = 0;
    for (const PathSegment& segment : Path().Subpaths().front()->Segments()) {
        const Point start = segment.start->Position(), end = segment.end->Position();
        Stretch stretch{
            {start, start + (end - start) / 3, end - (end - start) / 3, end}, length_, Distance(start, end)};
        if (segment.IsCurve()) {
            stretch.curve = segment.Bezier();
            stretch.length = stretch.curve.ComputeLength();
        }
        stretch.is_line = !segment.IsCurve();
        length_ += stretch.length;
        if (stretch.length > 0)
            stretches_.push_back(stretch);
    }
}

bool CVX_VornObjectPath::IsClosed() const
{
    return !Path().Subpaths().empty() && Path().Subpaths().front()->closed;
}

bool CVX_VornObjectPath::FindDistanceAtPoint(double x, double y, double& distance) const
{
    constexpr double Tolerance = 4;
    const Point at = Point{x, y} * InternalUnitsFactor;
    for (const Stretch& stretch : stretches_) {
        const NearestOnBezier nearest = NearestPointOnBezier(stretch.curve, at);
        if (Distance(nearest.point, at) <= Tolerance) {
            distance = stretch.before + (nearest.t > 0 ? stretch.curve.Split(nearest.t).first.ComputeLength() : 0);
            return true;
        }
    }
    return false;
}

// Before the start and behind the end it goes on straight.
void CVX_VornObjectPath::Stretch::GetPointAt(double distance, Point& point, Point& direction) const
{
    const bool inside = distance > 0 && distance < length;
    if (inside && !is_line) {
        const double t = CVX_BezierSegment(curve).ParamAtLength(distance).value_or(1);
        point = curve.PointAt(t);
        direction = DirectionAt(t);
        return;
    }
    const bool behind = distance >= length;
    direction = DirectionAt(behind ? 1 : 0);
    point = behind ? curve.end + (distance - length) * direction : curve.start + distance * direction;
}

Point CVX_VornObjectPath::Stretch::DirectionAt(double t) const
{
    const Point tangent = Normalized(curve.PointAndTangentAt(t).tangent);
    return tangent != Point() ? tangent : Normalized(curve.end - curve.start); // a handle lies on its node
}

void CVX_VornObjectPath::GetPointAtDistance(double distance, Point& point, Point& direction) const
{
    point = {};
    direction = {1, 0};
    if (stretches_.empty())
        return;
    if (IsClosed()) {
        distance = std::fmod(distance, length_);
        if (distance < 0)
            distance += length_;
    }
    auto stretch = std::ranges::upper_bound(stretches_, distance, {}, &Stretch::before);
    if (stretch != stretches_.begin())
        --stretch;
    stretch->GetPointAt(distance - stretch->before, point, direction);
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
    if (JoinChildren())
        GetTextChild()->RelayoutOnPath();
}

bool CVX_VornObjectGroupPath::JoinChildren()
{
    CVX_VornObject* source = GetSourceChild();
    if (!source || !source->MakeGuidePath(false))
        return false;
    CVX_VornObjectPath& guide = *source->GetGuidePath();
    guide.start_offset = start_length_;
    if (guide.GetText() != GetTextChild())
        guide.SetText(GetTextChild());
    return true;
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
    JoinChildren(); // the letters are where they were
}

void CVX_VornObjectGroupPath::OnMatrixReset(const CVX_Matrix3x3& baked, bool)
{
    // The path became larger or smaller; the text starts where it did, and its letters keep what they took over.
    const double scale = std::sqrt(std::abs(Determinant(baked)));
    CVX_VornObject* source = GetSourceChild();
    if (source && source->GetGuidePath()) {
        source->GetGuidePath()->start_offset *= scale;
        source->GetGuidePath()->CopyContour(*source);
    }
    start_length_ *= scale;
}
