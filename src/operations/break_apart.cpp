#include "operations/break_apart.h"

#include "document/objects/object_tree.h"
#include "document/project/page.h"
#include "operations/results.h"
#include "operations/seen_paths.h"
#include "platform/system/long_work.h"

#include <map>

namespace {

void AddParts(const CVX_VornObject& object, CVX_VornObject& folder)
{
    ObjectStyle style = ObjectStyle::Normal;
    object.GetStyle(style);
    const bool outer_only = IsBlackout(style) && !object.GetGeneratedChild();
    const CVX_VornPathList& path = object.GetEffectivePath();
    for (size_t i = 0; i < path.Subpaths().size(); ++i) {
        auto part = std::make_unique<CVX_VornObjectShape>();
        if (!part->Path().AppendCopyAt(&path, i, BakePositions | FlagIf(outer_only, SkipInner)))
            continue;
        PassOnProperties(object, *part, CopyLookAndName);
        part->name = object.name.ToStdString() + L" (" + std::to_wstring(i + 1) + L")";
        folder.AddChild(std::move(part));
    }
}

// Photographs stay as they are cropped, with all that is cropped along with them, and shades that a mask lets fade.
bool StaysWhole(CVX_VornObject& object)
{
    const CVX_VornObject* clip = GetClip(object);
    const bool is_masked = clip && object.GetClipMode() == ClipMode::Mask && !IsMereLook(*clip);
    return !object.CanBreakApart() || is_masked || (clip && GetReplaceable({&object}).empty());
}

bool HasParts(CVX_VornObject& object)
{
    return !StaysWhole(object) &&
           (HasContours(object) ||
            std::ranges::any_of(object.Children(), [](const ObjectPtr& child) { return HasParts(*child); }));
}

void KeepHidden(const CVX_VornObject& object, CVX_VornObject& folder)
{
    for (CVX_VornObject* child : ChildrenOf(object)) {
        if (child->IsVisible())
            KeepHidden(*child, folder);
        else
            folder.AddChild(child->DetachFromParent());
    }
}

// False: it stays whole, and where it is.
bool BreakIntoFolder(CVX_VornObject& object, CVX_VornObject& folder, bool& cancelled)
{
    if (cancelled || StaysWhole(object))
        return false;
    GiveOpacityToMembers(object);
    if (GetClip(object)) { // what that hides doesn't come out
        ObjectLinks seen;
        std::vector<ObjectPtr> made;
        cancelled = !DoLongWork([&] { seen = GetSeenLines(object, made); });
        if (cancelled || seen.empty())
            return false;
        for (const CVX_VornObject* path : seen)
            AddParts(*path, folder);
        KeepHidden(object, folder);
    } else if (CVX_VornObject* text = GetTextOfGroupPath(object)) {
        BreakIntoFolder(*text, folder, cancelled);
    } else {
        for (CVX_VornObject* child : ChildrenOf(object)) {
            if (!BreakIntoFolder(*child, folder, cancelled))
                folder.AddChild(child->DetachFromParent());
        }
        AddParts(object, folder);
    }
    return true;
}

// None, and the source stays, when nothing in it can be broken.
ObjectPtr BreakSource(CVX_VornObject& source, bool& cancelled)
{
    auto folder = std::make_unique<CVX_VornObjectGroupFolder>();
    source.CopyProperties(*folder, CopyLabels);
    folder->SetClipMode(ClipMode::None);
    if (!HasParts(source) || !BreakIntoFolder(source, *folder, cancelled))
        return nullptr;
    source.DetachFromParent();
    return folder;
}

bool IsLayer(const CVX_VornObject& object)
{
    return object.GetType() == CVX_VornObjectType::Folder || object.GetType() == CVX_VornObjectType::Root;
}

} // namespace

ObjectLinks CVX_VornObjectUtilsBreakApart::BreakAll()
{
    ObjectLinks folders;
    for (CVX_VornObject* source : Sources()) {
        CVX_VornPage* page = source->GetPage();
        CVX_VornObject* parent = source->GetParent();
        if (!page || !parent || FindClippingGroup(*source))
            continue;
        source->CommitTopLevel(0); // or what the parts come to lie in would move them once more
        const CVX_VornObject* whole = source;
        while (!IsLayer(*whole->GetParent()))
            whole = whole->GetParent();
        CVX_VornObject* layer = whole->GetParent();
        const int place = layer->IndexOfChild(whole) + (whole != source);
        if (ObjectPtr folder = BreakSource(*source, cancelled)) {
            folders.push_back(folder.get());
            layer->InsertChild(std::move(folder), place);
            if (parent->Children().empty())
                page->DeleteObject(parent, nullptr, nullptr);
        }
    }
    Reset();
    return folders;
}

ObjectPtr CVX_VornObjectUtilsBreakApart::BreakSingle()
{
    if (Sources().size() != 1)
        return nullptr;
    ObjectPtr folder = BreakSource(*Sources().front(), cancelled);
    Reset();
    return folder;
}

// Splitting

namespace {

void AppendPointsAsSubpath(const CVX_VornSubpath& contour, size_t first, size_t last, CVX_VornObject& shape)
{
    if (first >= last)
        return;
    auto part = std::make_unique<CVX_VornSubpath>();
    for (size_t i = first; i <= last; ++i)
        part->AppendPoint(contour.Points()[i]->Clone(true));
    part->RecomputeBounds();
    if (part->Points().size() > 2 && part->DetectClosed()) {
        part->closed = false; // ends that only lie close together are joined by a line, as in files
        part->Close();
    }
    shape.Path().AddSubpath(std::move(part));
}

SplitError SplitContour(const CVX_VornSubpath& contour, CVX_SplitResult& pieces)
{
    const CVX_VornPathPoint* first = contour.FirstNode();
    if (!first)
        return SplitError::None;
    const CVX_VornPathPoint* last = first;
    std::vector<size_t> cuts;
    if (first->selected)
        cuts.push_back(first->index);
    for (const PathSegment& segment : contour.Segments()) {
        last = segment.end;
        const CVX_VornPathPoint* twin = contour.closed && !last->Next() && first->selected ? first : segment.start;
        const bool repeats = twin->selected && twin->Position() == last->Position();
        if (last->selected && !(repeats && cuts.size() == 2))
            cuts.push_back(last->index);
    }
    if (last != contour.LastPoint())
        return SplitError::IncompleteCurve;
    if (cuts.size() > 2)
        return SplitError::TooManyNodes;

    cuts.resize(2, last->index);
    AppendPointsAsSubpath(contour, first->index, cuts[0], *pieces.outside);
    AppendPointsAsSubpath(contour, cuts[0], cuts[1], *pieces.between);
    AppendPointsAsSubpath(contour, cuts[1], last->index, *pieces.outside);
    return SplitError::None;
}

} // namespace

SplitError SplitObject(CVX_SplitResult& result, const CVX_VornObject& object)
{
    CVX_SplitResult pieces = {std::make_unique<CVX_VornObjectShape>(), std::make_unique<CVX_VornObjectShape>()};
    for (const auto& contour : object.GetEffectivePath().Subpaths()) {
        if (const SplitError error = SplitContour(*contour, pieces); error != SplitError::None)
            return error;
    }
    if (!HasContours(*pieces.outside) || !HasContours(*pieces.between))
        return SplitError::TooFewNodes;
    PassOnProperties(object, *pieces.outside, CopyFill | CopyStroke);
    PassOnProperties(object, *pieces.between, CopyFill | CopyStroke);
    pieces.outside->name = object.name.ToStdString() + L" (Split 1)";
    pieces.between->name = object.name.ToStdString() + L" (Split 2)";
    result = std::move(pieces);
    return SplitError::None;
}

// Double lines

static std::vector<const CVX_VornSubpath*> FindDoubleLines(const CVX_VornPathList& path, double tolerance)
{
    std::multimap<double, size_t> by_left; // of those that are still there
    const auto& contours = path.Subpaths();
    std::vector<decltype(by_left)::iterator> entries;
    for (size_t i = 0; i < contours.size(); ++i)
        entries.push_back(by_left.emplace(contours[i]->outlineBounds.left, i));

    std::vector<const CVX_VornSubpath*> doubles;
    for (size_t i = 0; i < contours.size(); ++i) {
        const Bounds& box = contours[i]->outlineBounds;
        std::optional<std::pair<double, size_t>> shortest;
        for (auto near = by_left.lower_bound(box.left - tolerance);
             entries[i] != by_left.end() && near != by_left.end() && near->first <= box.left + tolerance; ++near) {
            const Bounds& other = contours[near->second]->outlineBounds;
            if (near->second == i || std::max({std::abs(other.right - box.right), std::abs(other.top - box.top),
                                               std::abs(other.bottom - box.bottom)}) > tolerance)
                continue;
            const std::pair candidate(contours[near->second]->GetLength(), near->second);
            shortest = std::min(shortest.value_or(candidate), candidate);
        }
        if (!shortest)
            continue;
        const size_t narrower = contours[shortest->second]->outlineBounds.Width() < box.Width() ? shortest->second : i;
        by_left.erase(std::exchange(entries[narrower], by_left.end()));
        doubles.push_back(contours[narrower].get());
    }
    return doubles;
}

void CVX_VornObjectUtilsRemoveDoubleLines::RemoveDoubleLinesWithin(double tolerance)
{
    for (CVX_VornObject* source : Sources()) {
        for (const CVX_VornSubpath* contour : FindDoubleLines(source->Path(), tolerance))
            source->Path().Remove(contour);
    }
}
