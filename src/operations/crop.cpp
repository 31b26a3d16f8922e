#include "operations/crop.h"

#include "document/effects/clipping.h"
#include "geometry/units.h"
#include "operations/dividing_line.h"
#include "operations/grouping.h"
#include "operations/results.h"

#include <ranges>

namespace {

// Adds what of the contour lies on side 1 of the line, or on the line.
void CutByLine(const CVX_VornSubpath& contour, const DividingLine& line, CVX_VornPathList& out)
{
    const std::vector<ContourPiece> pieces = line.Divide(contour, 1);
    if (pieces.empty() && line.SideOf(contour) >= 0)
        out.AddSubpath(contour.Clone());
    for (const ContourPiece& piece : pieces) {
        if (piece.side < 0)
            continue;
        piece.AppendTo(out, Ending::DetectClosed);
        out.Subpaths().back()->pierce = contour.pierce;
    }
}

ShapePtr CropContours(ShapePtr kept, const Bounds& rectangle)
{
    const Point top_left = {rectangle.left, rectangle.top}, bottom_right = {rectangle.right, rectangle.bottom};
    for (const DividingLine& side : {DividingLine(top_left, {1, 0}), DividingLine(bottom_right, {-1, 0}),
                                     DividingLine(top_left, {0, 1}), DividingLine(bottom_right, {0, -1})}) {
        if (rectangle.Contains(kept->Path().outlineBounds))
            break;
        const ShapePtr before = std::exchange(kept, std::make_unique<CVX_VornObjectShape>());
        for (const auto& contour : before->Path().Subpaths())
            CutByLine(*contour, side, kept->Path());
    }
    kept->Path().UpdateBoundsAndNotify();
    return kept;
}

ShapePtr CropOutline(CVX_VornObject& object, const Bounds& rectangle)
{
    auto contours = std::make_unique<CVX_VornObjectShape>();
    for (const CVX_VornObject* member : CollectPathBearingObjects(object)) {
        if (member->CanBeCut())
            AppendShownContours(*member, contours->Path());
    }
    return CropContours(std::move(contours), rectangle);
}

// A closed contour that runs there and back on one line. It has no area that an intersection could leave.
bool IsMereLine(const CVX_VornSubpath& contour)
{
    const auto& points = contour.Points();
    if (!contour.closed || points.empty())
        return false;
    const Point start = points.front()->Position();
    const auto from_start = [&](const CVX_VornPathPoint* point) { return Distance(start, point->Position()); };
    const Point end = (*std::ranges::max_element(points, {}, from_start))->Position();
    return std::ranges::all_of(points, [&](const CVX_VornPathPoint* point) {
        return std::abs(Cross(end - start, point->Position() - start)) <= 1e-3 * Distance(start, end);
    });
}

bool LiesInside(const CVX_VornObject& object, const Bounds& rectangle)
{
    return rectangle.Contains(object.GetEffectivePath().outlineBounds);
}

// Of an object without children; the result has no look yet.
ShapePtr CropArea(CVX_VornObject& object, const Bounds& rectangle)
{
    auto kept = std::make_unique<CVX_VornObjectShape>();
    if (LiesInside(object, rectangle)) {
        AppendShownContours(object, kept->Path());
    } else if (HasContours(object) && rectangle.Overlaps(object.GetEffectivePath().outlineBounds)) {
        kept->Path().AddRectangle(rectangle);
        kept = ClipObjectPair(*kept, object, ClipOperation::Intersection);
        if (!kept)
            kept = std::make_unique<CVX_VornObjectShape>();
        auto lines = std::make_unique<CVX_VornObjectShape>();
        for (const auto& contour : object.GetEffectivePath().Subpaths()) {
            if (IsMereLine(*contour))
                lines->Path().AddSubpath(contour->Clone(BakePositions));
        }
        kept->Path().AppendCopy(&CropContours(std::move(lines), rectangle)->Path());
    }
    return kept;
}

ShapePtr WithSettingsOf(const CVX_VornObject& object, ShapePtr shape)
{
    object.CopyToolSettingsTo(*shape);
    PassOnProperties(object, *shape, CopyFill | CopyStroke);
    shape->order = object.order;
    return shape;
}

ObjectPtr CopyInside(CVX_VornObject& object, const Bounds& rectangle)
{
    if (!object.IsContainer())
        return WithSettingsOf(object, CropArea(object, rectangle));
    auto group = std::make_unique<CVX_VornObjectGroup>();
    group->name = object.name;
    for (const ObjectPtr& child : object.Children())
        group->AddChild(CopyInside(*child, rectangle));
    return group;
}

ObjectPtr MakeIntersection(CVX_VornObject& object, const Bounds& rectangle)
{
    auto folder = std::make_unique<CVX_VornObjectGroupFolder>();
    folder->name = L"<Intersection>";
    for (CVX_VornObject* member : CollectPathBearingObjects(object)) {
        if (ShapePtr piece = CropArea(*member, rectangle); HasContours(*piece))
            folder->AddChild(WithSettingsOf(*member, std::move(piece)));
    }
    return folder;
}

// A text counts as one, together with the path that it runs along.
void CollectChopLeaves(CVX_VornObject& object, ObjectLinks& out)
{
    if (object.Children().empty() || object.GetType() == CVX_VornObjectType::Text || GetTextOfGroupPath(object)) {
        out.push_back(&object);
        return;
    }
    for (const ObjectPtr& child : object.Children())
        CollectChopLeaves(*child, out);
}

ObjectPtr ChopText(const CVX_VornObject& text, const Bounds& rectangle)
{
    auto group = std::make_unique<CVX_VornObjectGroup>();
    text.CopyProperties(*group, CopyLabels);
    for (const ObjectPtr& glyph : text.Children()) {
        if (ShapePtr letter = CropArea(*glyph, rectangle); HasContours(*letter)) {
            PassOnProperties(*glyph, *letter, CopyLookAndName);
            group->AddChild(std::move(letter));
        }
    }
    return group;
}

// A frame in front of the picture clips it. It is neither seen nor cut itself.
void ClipPicture(CVX_VornObject& picture, const Bounds& rectangle)
{
    picture.CommitTopLevel(0);
    auto shape = std::make_unique<CVX_VornObjectShape>();
    CVX_VornObject& frame = *shape;
    frame.Path().AddRectangle(rectangle);
    frame.SetFillType(FillType::None);
    frame.SetStrokeType(StrokeType::None);
    frame.order = picture.order;
    CVX_VornObject& parent = *picture.GetParent();
    parent.InsertChild(std::move(shape), parent.IndexOfChild(&picture) + 1);
    MakeClipPathGroup({&picture, &frame});
}

} // namespace

ObjectPtr CropToRect(CVX_VornObject& object, const Bounds& rectangle, CropMode mode)
{
    ObjectPtr result;
    if (mode == CropMode::Outline)
        result = WithSettingsOf(object, CropOutline(object, rectangle));
    else if (rectangle.Contains(object.GetBounds()))
        result = CopyInside(object, rectangle);
    else
        result = MakeIntersection(object, rectangle);
    result->order = object.order;
    return result;
}

int CVX_VornObjectUtilsChop::ChopByRect(const Bounds& rectangle)
{
    constexpr double K = InternalUnitsFactor;
    const Bounds kept =
        Bounds::Of({rectangle.left * K, rectangle.top * K}, {rectangle.right * K, rectangle.bottom * K});
    ObjectLinks pieces;
    for (CVX_VornObject* source : Sources())
        CollectChopLeaves(*source, pieces);
    const auto overlaps = [&](const CVX_VornObject* piece) { return piece->GetBounds().Overlaps(kept); };
    const auto count = static_cast<int>(std::ranges::count_if(pieces, overlaps));
    if (count == 0)
        return 0;

    Reset();
    for (CVX_VornObject* piece : pieces | std::views::reverse) {
        const CVX_VornObject* text = piece->GetType() == CVX_VornObjectType::Text ? piece : GetTextOfGroupPath(*piece);
        if (!overlaps(piece))
            piece->DetachFromParent();
        else if (text)
            PutInPlaceOf(*piece, ChopText(*text, kept));
        else if (piece->GetType() == CVX_VornObjectType::Image && !kept.Contains(piece->GetBounds()))
            ClipPicture(*piece, kept);
        else if (HasContours(*piece) && !LiesInside(*piece, kept))
            ReplaceContours(*piece, CropArea(*piece, kept)->Path());
    }
    return count;
}
