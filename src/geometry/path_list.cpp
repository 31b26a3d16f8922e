#include "geometry/path_list.h"

#include "geometry/nesting.h"

namespace {

// The box around several others
class Union {
public:
    void Add(const Bounds& box)
    {
        if (any_)
            box_.Include(box);
        else
            box_ = box;
        any_ = true;
    }
    const Bounds& Box() const { return box_; }

private:
    Bounds box_;
    bool any_ = false;
};

// Makes the boxes those of all contours together.
template<class Subpaths>
void UniteBounds(const Subpaths& subpaths, Bounds& points, Bounds& outline)
{
    Union all_points, all_outline;
    for (const auto& subpath : subpaths) {
        if (subpath->Points().empty())
            continue;
        all_points.Add(subpath->pointBounds);
        all_outline.Add(subpath->outlineBounds);
    }
    points = all_points.Box();
    outline = all_outline.Box();
}

// The same, when only the last contour is new.
template<class Subpaths>
void IncludeLast(const Subpaths& subpaths, Bounds& points, Bounds& outline)
{
    const auto& last = *subpaths.back();
    if (last.Points().empty())
        return;
    const auto has_points = [&](const auto& subpath) { return &*subpath != &last && !subpath->Points().empty(); };
    if (std::ranges::none_of(subpaths, has_points)) {
        points = last.pointBounds;
        outline = last.outlineBounds;
    } else {
        points.Include(last.pointBounds);
        outline.Include(last.outlineBounds);
    }
}

} // namespace

// Building

CVX_VornSubpath& CVX_VornPathList::MoveTo(Point to, Ending ending)
{
    return MoveToPoint(CVX_VornPathPoint(to), ending);
}

CVX_VornSubpath& CVX_VornPathList::MoveToPoint(const CVX_VornPathPoint& point, Ending ending)
{
    EndSubpath(ending);
    pending_ = std::make_unique<CVX_VornSubpath>();
    current_ = pending_.get();
    current_->AppendMovePoint(point);
    return *current_;
}

void CVX_VornPathList::LineTo(Point to)
{
    LineToPoint(CVX_VornPathPoint(to));
}

void CVX_VornPathList::LineToPoint(const CVX_VornPathPoint& point)
{
    if (current_)
        current_->AppendLinePoint(point);
    else
        MoveToPoint(point);
}

void CVX_VornPathList::QuadTo(Point control, Point to)
{
    if (current_)
        current_->QuadTo(control, to);
}

void CVX_VornPathList::CurveTo(Point control1, Point control2, Point to)
{
    if (current_)
        current_->CurveTo(control1, control2, to);
}

CVX_VornSubpath* CVX_VornPathList::EndSubpath(Ending ending)
{
    if (!current_)
        return nullptr;
    if (ending == Ending::Close)
        current_->Close();
    else if (ending == Ending::DetectClosed)
        current_->DetectClosed();
    return LeaveCurrent();
}

std::unique_ptr<CVX_VornSubpath> CVX_VornPathList::DetachSubpath()
{
    current_ = nullptr;
    return std::move(pending_);
}

// Forgets the current contour, which is in the list then, if it wasn't before.
CVX_VornSubpath* CVX_VornPathList::LeaveCurrent()
{
    CVX_VornSubpath* subpath = current_;
    current_ = nullptr;
    if (pending_) {
        pending_->Pack();
        AddSubpath(std::move(pending_));
    } else {
        UniteBounds(subpaths_, pointBounds, outlineBounds);
    }
    Notify();
    return subpath;
}

void CVX_VornPathList::Notify()
{
    if (owner)
        owner->OnPathChanged();
}

CVX_VornSubpath* CVX_VornPathList::AddSubpath(std::unique_ptr<CVX_VornSubpath> subpath)
{
    if (!subpath)
        return nullptr;
    subpath->StripLeadingControlPoints();
    subpath->ownerList = this;
    if (subpath->outlineBounds == Bounds()) // built point by point
        subpath->RecomputeBounds();
    subpaths_.push_back(std::move(subpath));
    nestingStale = true;

    IncludeLast(subpaths_, pointBounds, outlineBounds);
    return subpaths_.back().get();
}

// Whole shapes

void CVX_VornPathList::AddClosed(std::unique_ptr<CVX_VornSubpath> shape)
{
    shape->Close();
    AddSubpath(std::move(shape));
    Notify();
}

void CVX_VornPathList::AddRectangle(const Bounds& rectangle)
{
    EndSubpath(Ending::DetectClosed);
    auto shape = std::make_unique<CVX_VornSubpath>();
    shape->MoveTo({rectangle.left, rectangle.top});
    shape->LineTo({rectangle.right, rectangle.top});
    shape->LineTo({rectangle.right, rectangle.bottom});
    shape->LineTo({rectangle.left, rectangle.bottom});
    AddClosed(std::move(shape));
}

void CVX_VornPathList::AddRoundedRectangle(const Bounds& rectangle, double radius)
{
    EndSubpath(Ending::DetectClosed);
    const auto [left, top, right, bottom] = rectangle;
    const double rx = std::min(radius, rectangle.Width() / 2);
    const double ry = std::min(radius, rectangle.Height() / 2);
    const double hx = rx * (1 - CircleHandle); // how far the handles' ends stay away from the corner
    const double hy = ry * (1 - CircleHandle);
    auto shape = std::make_unique<CVX_VornSubpath>();
    shape->MoveTo({left, top + ry});
    shape->CurveTo({left, top + hy}, {left + hx, top}, {left + rx, top});
    shape->LineTo({right - rx, top});
    shape->CurveTo({right - hx, top}, {right, top + hy}, {right, top + ry});
    shape->LineTo({right, bottom - ry});
    shape->CurveTo({right, bottom - hy}, {right - hx, bottom}, {right - rx, bottom});
    shape->LineTo({left + rx, bottom});
    shape->CurveTo({left + hx, bottom}, {left, bottom - hy}, {left, bottom - ry});
    AddClosed(std::move(shape));
}

void CVX_VornPathList::AddCircle(const Bounds& square)
{
    EndSubpath(Ending::DetectClosed);
    auto shape = std::make_unique<CVX_VornSubpath>();
    shape->AddCircle(square);
    AddClosed(std::move(shape));
}

void CVX_VornPathList::AddEllipse(const Bounds& rectangle)
{
    EndSubpath(Ending::Close);
    auto shape = std::make_unique<CVX_VornSubpath>();
    shape->AddEllipse(rectangle.Center(), rectangle.Width() / 2, rectangle.Height() / 2);
    AddClosed(std::move(shape));
}

// Copying

size_t CVX_VornPathList::AppendCopy(const CVX_VornPathList* source, ContourFlags flags)
{
    if (!source || source->subpaths_.empty())
        return 0;
    const size_t count = source->subpaths_.size();
    if (flags & SkipInner)
        source->ClassifyIfStale();
    for (size_t i = 0; i < count; ++i)
        AddSubpath(source->subpaths_[i]->Clone(flags));
    if (flags & SkipInner)
        RemoveInnerSubpaths();
    Notify();
    return count;
}

bool CVX_VornPathList::AppendCopyAt(const CVX_VornPathList* source, size_t index, ContourFlags flags)
{
    if (!source || index >= source->subpaths_.size())
        return false;
    if (flags & SkipInner)
        source->ClassifyIfStale();
    if (!AddSubpath(source->subpaths_[index]->Clone(flags)))
        return false;
    if (flags & SkipInner)
        RemoveInnerSubpaths();
    Notify();
    return true;
}

void CVX_VornPathList::CollectSubpathsInto(CVX_VornPathListReference& target, ContourFlags flags) const
{
    if (flags & SkipInner)
        ClassifyIfStale();
    const CVX_VornColor color = owner ? owner->GetPathColor() : CVX_VornSubpath().color;
    for (const auto& subpath : subpaths_) {
        if ((flags & SkipInner) && subpath->nestingRole == NestingRole::Inner)
            continue;
        subpath->color = color;
        target.AddSubpath(*subpath);
    }
}

void CVX_VornPathList::TakeSubpaths(CVX_VornPathList& from)
{
    Clear();
    subpaths_.swap(from.subpaths_);
    from.Clear();
    for (const auto& subpath : subpaths_)
        subpath->ownerList = this;
    UniteBounds(subpaths_, pointBounds, outlineBounds);
    Notify();
}

// Removing

void CVX_VornPathList::Clear()
{
    current_ = nullptr;
    pending_.reset();
    subpaths_.clear();
    pointBounds = outlineBounds = {};
    nestingStale = true;
}

bool CVX_VornPathList::RemoveAt(size_t index)
{
    return index < subpaths_.size() && Remove(subpaths_[index].get());
}

bool CVX_VornPathList::Remove(const CVX_VornSubpath* subpath)
{
    if (!EraseIf([subpath](const CVX_VornSubpath& each) { return &each == subpath; }))
        return false;
    UniteBounds(subpaths_, pointBounds, outlineBounds);
    Notify();
    return true;
}

void CVX_VornPathList::RemoveInnerSubpaths()
{
    ClassifyIfStale();
    EraseIf([](const CVX_VornSubpath& subpath) { return subpath.nestingRole == NestingRole::Inner; });
}

template<class Condition>
bool CVX_VornPathList::EraseIf(Condition condition)
{
    const size_t erased = std::erase_if(subpaths_, [&](const std::unique_ptr<CVX_VornSubpath>& subpath) {
        if (!condition(*subpath))
            return false;
        if (subpath.get() == current_)
            current_ = nullptr;
        return true;
    });
    nestingStale = nestingStale || erased > 0;
    return erased > 0;
}

// Nesting

void CVX_VornPathList::ClassifyNesting() const
{
    std::vector<CVX_VornSubpath*> all;
    all.reserve(subpaths_.size());
    for (const auto& subpath : subpaths_)
        all.push_back(subpath.get());
    ::ClassifyNesting(all);
    nestingStale = false;
}

void CVX_VornPathList::ClassifyIfStale() const
{
    if (nestingStale)
        ClassifyNesting();
}

// Bounds and moving

void CVX_VornPathList::RecomputeBounds()
{
    for (const auto& subpath : subpaths_)
        subpath->RecomputeBounds();
    UniteBounds(subpaths_, pointBounds, outlineBounds);
}

void CVX_VornPathList::UpdateBoundsAndNotify()
{
    UniteBounds(subpaths_, pointBounds, outlineBounds);
    Notify();
    if (owner)
        owner->RefreshTextOnPath();
}

Bounds CVX_VornPathList::GetOriginalBounds() const
{
    Union all;
    for (const auto& subpath : subpaths_) {
        if (!subpath->Points().empty())
            all.Add(subpath->GetOriginalBounds());
    }
    return all.Box();
}

void CVX_VornPathList::Translate(Point offset)
{
    for (const auto& subpath : subpaths_)
        subpath->Translate(offset);
    UniteBounds(subpaths_, pointBounds, outlineBounds);
    Notify();
}

void CVX_VornPathList::Transform(const CVX_Matrix3x3& matrix)
{
    for (const auto& subpath : subpaths_)
        subpath->Transform(matrix);
    UniteBounds(subpaths_, pointBounds, outlineBounds);
}

void CVX_VornPathList::TransformBake(const CVX_Matrix3x3& matrix)
{
    for (const auto& subpath : subpaths_)
        subpath->TransformBake(matrix);
    UniteBounds(subpaths_, pointBounds, outlineBounds);
}

void CVX_VornPathList::TransformPerspective(const CVX_Matrix3x3& matrix)
{
    for (const auto& subpath : subpaths_)
        subpath->TransformPerspective(matrix);
    UniteBounds(subpaths_, pointBounds, outlineBounds);
}

void CVX_VornPathList::OffsetAndFlip(double dx, double dy, double height, bool flip)
{
    for (const auto& subpath : subpaths_)
        subpath->OffsetAndFlip(dx, dy, height, flip);
    UniteBounds(subpaths_, pointBounds, outlineBounds);
    Notify();
}

void CVX_VornPathList::CommitPoints()
{
    for (const auto& subpath : subpaths_) {
        for (CVX_VornPathPoint* point : subpath->Points())
            point->SetOrigin(point->Position());
    }
}

// Counting

size_t CVX_VornPathList::CountPoints() const
{
    size_t count = 0;
    for (const auto& subpath : subpaths_)
        count += subpath->Points().size();
    return count;
}

size_t CVX_VornPathList::CountNodes() const
{
    size_t count = 0;
    for (const auto& subpath : subpaths_) {
        const size_t nodes = std::ranges::count_if(subpath->Points(),
                                                   [](const CVX_VornPathPoint* point) { return !point->IsControl(); });
        count += nodes > 0 && subpath->closed ? nodes - 1 : nodes;
    }
    return count;
}

// Drawing with the pen

bool CVX_VornPathList::BeginPenEdit(CVX_VornPathPoint& node, bool continue_drawing)
{
    CVX_VornSubpath* subpath = node.subpath;
    if (!subpath || subpath->ownerList != this)
        return false;
    if (current_ && current_ != subpath)
        LeaveCurrent();
    current_ = subpath;
    if (node.Next() && !node.Prev())
        subpath->Reverse();
    subpath->activeNode = &node;
    if (continue_drawing)
        subpath->PenBeginSegment(node.Position(), false);
    return true;
}

bool CVX_VornPathList::PenCommitSegment(bool keep_curve, bool allow_close)
{
    if (!current_)
        return false;
    const bool closed = current_->PenCommitSegment(keep_curve, allow_close);
    if (closed) {
        LeaveCurrent();
    } else {
        UniteBounds(subpaths_, pointBounds, outlineBounds);
        Notify();
    }
    return closed;
}

void CVX_VornPathList::UpdateCurrentSubpath(PenEnding ending)
{
    if (!current_)
        return;
    current_->PenFinish(ending != PenEnding::Keep);
    if (ending == PenEnding::Close)
        current_->Close();
    LeaveCurrent();
}

// Contours of other lists

void CVX_VornPathListReference::AddSubpath(CVX_VornSubpath& subpath)
{
    subpaths.push_back(&subpath);
    IncludeLast(subpaths, pointBounds, outlineBounds);
}

void CVX_VornPathListReference::Clear()
{
    subpaths.clear();
    pointBounds = outlineBounds = {};
}
