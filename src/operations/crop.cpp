#include "operations/crop.h"

#include "document/effects/clipping.h"
#include "document/objects/object_tree.h"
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

// Of an object without children; the results have no look yet.
std::vector<ShapePtr> CropAreaToEach(CVX_VornObject& object, const std::vector<Bounds>& rectangles)
{
    std::vector<ShapePtr> kept;
    std::vector<Bounds> crossed;
    std::vector<ShapePtr*> pieces;
    kept.reserve(rectangles.size());
    for (const Bounds& rectangle : rectangles) {
        ShapePtr& shape = kept.emplace_back(std::make_unique<CVX_VornObjectShape>());
        if (LiesInside(object, rectangle)) {
            AppendShownContours(object, shape->Path());
        } else if (HasContours(object) && rectangle.Overlaps(object.GetEffectivePath().outlineBounds)) {
            crossed.push_back(rectangle);
            pieces.push_back(&shape);
        }
    }
    if (crossed.empty())
        return kept;

    CVX_VornPathList lines;
    for (const auto& contour : object.GetEffectivePath().Subpaths()) {
        if (IsMereLine(*contour))
            lines.AddSubpath(contour->Clone(BakePositions));
    }
    std::vector<ShapePtr> areas = IntersectWithEach(object, crossed);
    for (size_t index = 0; index < crossed.size(); ++index) {
        if (areas[index])
            *pieces[index] = std::move(areas[index]);
        auto inside = std::make_unique<CVX_VornObjectShape>();
        inside->Path().AppendCopy(&lines);
        (*pieces[index])->Path().AppendCopy(&CropContours(std::move(inside), crossed[index])->Path());
    }
    return kept;
}

ShapePtr CropArea(CVX_VornObject& object, const Bounds& rectangle)
{
    return std::move(CropAreaToEach(object, {rectangle}).front());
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

std::vector<ObjectPtr> MakeIntersections(CVX_VornObject& object, const std::vector<Bounds>& rectangles)
{
    std::vector<ObjectPtr> folders;
    for (size_t count = rectangles.size(); count > 0; --count)
        folders.emplace_back(std::make_unique<CVX_VornObjectGroupFolder>())->name = L"<Intersection>";
    for (CVX_VornObject* member : CollectPathBearingObjects(object)) {
        std::vector<ShapePtr> pieces = CropAreaToEach(*member, rectangles);
        for (size_t index = 0; index < pieces.size(); ++index) {
            if (HasContours(*pieces[index]))
                folders[index]->AddChild(WithSettingsOf(*member, std::move(pieces[index])));
        }
    }
    return folders;
}

bool IsCroppedPicture(const CVX_VornObject& object)
{
    return object.GetClipMode() == ClipMode::Path && IsPicture(object) && !GetClip(object)->IsContainer();
}

// A text counts as one, together with the path that it runs along, and a picture with its frame.
void CollectChopLeaves(CVX_VornObject& object, CollectFlags flags, ObjectLinks& out)
{
    if ((flags & SkipHidden && !object.IsVisible()) || (flags & SkipLocked && object.IsLocked()))
        return;
    if (object.Children().empty() || object.GetType() == CVX_VornObjectType::Text || GetTextOfGroupPath(object) ||
        IsCroppedPicture(object)) {
        out.push_back(&object);
        return;
    }
    for (const ObjectPtr& member : GetMembers(object))
        CollectChopLeaves(*member, flags, out);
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

// A frame in front of the picture clips it. It isn't seen itself, and is cut: so it ends where the picture does.
void ClipPicture(CVX_VornObject& picture, const Bounds& rectangle)
{
    if (CVX_VornObject* clip = GetClip(picture))
        return ReplaceContours(*clip, CropArea(*clip, rectangle)->Path());
    picture.CommitTopLevel(0);
    const Bounds& whole = picture.GetBounds();
    auto shape = std::make_unique<CVX_VornObjectShape>();
    CVX_VornObject& frame = *shape;
    frame.Path().AddRectangle({std::max(rectangle.left, whole.left), std::max(rectangle.top, whole.top),
                               std::min(rectangle.right, whole.right), std::min(rectangle.bottom, whole.bottom)});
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
    return mode == CropMode::Outline ? WithSettingsOf(object, CropOutline(object, rectangle))
                                     : std::move(CropToEach(object, {rectangle}).front());
}

std::vector<ObjectPtr> CropToEach(CVX_VornObject& object, const std::vector<Bounds>& rectangles)
{
    std::vector<ObjectPtr> results = MakeIntersections(object, rectangles);
    for (size_t index = 0; index < results.size(); ++index) {
        if (rectangles[index].Contains(object.GetBounds()))
            results[index] = CopyInside(object, rectangles[index]);
        results[index]->order = object.order;
    }
    return results;
}

int CVX_VornObjectUtilsChop::ChopByRect(const Bounds& rectangle, CollectFlags flags)
{
    constexpr double K = InternalUnitsFactor;
    const Bounds kept =
        Bounds::Of({rectangle.left * K, rectangle.top * K}, {rectangle.right * K, rectangle.bottom * K});
    ObjectLinks pieces;
    for (CVX_VornObject* source : Sources())
        CollectChopLeaves(*source, flags, pieces);
    const auto overlaps = [&](const CVX_VornObject* piece) { return piece->GetBounds().Overlaps(kept); };
    const auto count = static_cast<int>(std::ranges::count_if(pieces, overlaps));
    if (count == 0)
        return 0;

    Reset();
    for (CVX_VornObject* piece : pieces | std::views::reverse) {
        const CVX_VornObject* text = piece->GetType() == CVX_VornObjectType::Text ? piece : GetTextOfGroupPath(*piece);
        const bool is_picture = IsPicture(*piece);
        if ((text || is_picture) && kept.Contains(piece->GetBounds()))
            continue; // a text that stays whole can go on to be edited
        if (!overlaps(piece))
            piece->DetachFromParent();
        else if (text)
            PutInPlaceOf(*piece, ChopText(*text, kept));
        else if (is_picture)
            ClipPicture(*piece, kept);
        else if (HasContours(*piece) && !LiesInside(*piece, kept))
            ReplaceContours(*piece, CropArea(*piece, kept)->Path());
    }
    return count;
}
