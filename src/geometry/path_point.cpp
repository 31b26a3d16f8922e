#include "geometry/subpath.h"

CVX_VornPathPoint CVX_VornPathPoint::Clone(bool bake) const
{
    CVX_VornPathPoint copy(Position(), kind, nodeMode);
    if (!bake)
        copy.SetOrigin(Origin());
    return copy;
}

CVX_VornPathPoint* CVX_VornPathPoint::Prev() const
{
    return subpath && index > 0 ? subpath->Points()[index - 1] : nullptr;
}

CVX_VornPathPoint* CVX_VornPathPoint::Next() const
{
    return subpath && index + 1 < subpath->Points().size() ? subpath->Points()[index + 1] : nullptr;
}

CVX_VornPathPoint* CVX_VornPathPoint::PrevNode()
{
    CVX_VornPathPoint* point = this;
    while (point && point->IsControl())
        point = point->Prev();
    return point;
}

CVX_VornPathPoint* CVX_VornPathPoint::NextNode()
{
    CVX_VornPathPoint* point = this;
    while (point && point->IsControl())
        point = point->Next();
    return point;
}

void CVX_VornPathPoint::SetNodeModeFlags(NodeMode mode)
{
    nodeMode = mode;
    for (CVX_VornPathPoint* neighbor : {Prev(), Next()}) {
        if (neighbor && neighbor->IsControl())
            neighbor->handleVisible = mode != NodeMode::Corner;
    }
}

PathSegments::PathSegments(const std::vector<CVX_VornPathPoint*>& points)
{
    size_t first = 0;
    while (first < points.size() && points[first]->IsControl())
        ++first;
    if (first < points.size())
        begin_ = Iterator(points.data() + first, points.data() + points.size() - 1);
}
