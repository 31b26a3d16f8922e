#include "document/objects/group_path.h"

#include "document/objects/object_extras.h"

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
    const auto& outline = source.GetOutlinePath().Subpaths();
    if (outline.empty() || !source.HasSingleSubpath())
        return false;
    std::unique_ptr<CVX_VornSubpath> contour = outline.front()->CloneFromOriginal();
    contour->TransformBake(source.GetMatrix()); // not the group's, which the text has as well
    Reset();
    SetSourceObject(&source);
    Path().AddSubpath(std::move(contour));
    Measure();
    return true;
}

void CVX_VornObjectPath::SetStretch(const CVX_Matrix3x3& stretch)
{
    if (std::exchange(stretch_, stretch) != stretch)
        Measure();
}

void CVX_VornObjectPath::Measure()
{
    if (Path().Subpaths().empty())
        return;
    const std::unique_ptr<CVX_VornSubpath> contour = Path().Subpaths().front()->CloneFromOriginal();
    contour->TransformBake(InverseOf(stretch_).value_or(CVX_Matrix3x3()));
    ruler_ = ContourRuler(*contour);
}

bool CVX_VornObjectPath::IsClosed() const
{
    return !Path().Subpaths().empty() && Path().Subpaths().front()->closed;
}

bool CVX_VornObjectPath::FindDistanceAtPoint(double x, double y, double& distance) const
{
    const Point point = InverseOf(stretch_).value_or(CVX_Matrix3x3()).Map(Point{x, y} * InternalUnitsFactor);
    const std::optional<double> found = ruler_.FindDistance(point, 4);
    distance = found.value_or(distance);
    return found.has_value();
}

void CVX_VornObjectPath::GetPointAtDistance(double distance, Point& point, Point& direction) const
{
    const CVX_Matrix3x3 place = GetPlaceAtDistance(distance);
    point = place.Map({});
    direction = Point{place.m00, place.m01} / Length({place.m00, place.m01});
}

CVX_Matrix3x3 CVX_VornObjectPath::GetPlaceAtDistance(double distance) const
{
    if (ruler_.IsEmpty())
        return {};
    if (IsClosed()) {
        distance = std::fmod(distance, GetLength());
        if (distance < 0)
            distance += GetLength();
        if (distance > GetLength() - ContourRuler::AtCorner)
            distance -= GetLength();
    }
    Point point, direction;
    ruler_.GetPlaceAt(distance, point, direction);
    return CVX_Matrix3x3::Product({direction.x, direction.y, 0, -direction.y, direction.x, 0, point.x, point.y, 1},
                                  stretch_);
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

bool CVX_VornObjectGroupPath::InsertChild(ObjectPtr&& child, int index)
{
    if (!CVX_VornObjectGroup::InsertChild(std::move(child), index))
        return false;
    CVX_VornObject* source = GetSourceChild();
    if (source && source->GetGuidePath())
        source->MakeGuidePath(true);
    return true;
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

void CVX_VornObjectGroupPath::CopyOwnFields(const CVX_VornObject& source, CloneFlags flags)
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
    const double scale = GetMeanScale(baked);
    CVX_VornObject* source = GetSourceChild();
    if (source && source->GetGuidePath()) {
        CVX_VornObjectPath& guide = *source->GetGuidePath();
        guide.start_offset *= scale;
        guide.SetStretch(StretchOf(CVX_Matrix3x3::Product(guide.GetStretch(), baked)));
        guide.CopyContour(*source);
    }
    start_length_ *= scale;
}

CVX_VornObject* WithItsText(CVX_VornObject* object)
{
    const auto* group = dynamic_cast<const CVX_VornObjectGroupPath*>(object->GetParent());
    return group && group->GetTextChild() ? object->GetParent() : object;
}
