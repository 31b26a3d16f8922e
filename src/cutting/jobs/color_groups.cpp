#include "cutting/jobs/color_groups.h"

#include "cutting/jobs/cut_object_set.h"
#include "document/objects/reorder.h"
#include "document/pictures/pattern_fill.h"
#include "document/style/gradient.h"

#include <algorithm>

namespace {

using Group = CVX_VornCutColorGroup;
using Kind = Group::Kind;

// An empty group of the kind that the object belongs in
Group DescribeGroup(const CVX_VornObject& object, bool use_stroke_color)
{
    Group group;
    if (object.GetType() == CVX_VornObjectType::Image) {
        group.kind = Kind::Images;
        return group;
    }
    FillType fill = FillType::None;
    StrokeType stroke = StrokeType::None;
    if (!use_stroke_color)
        object.GetFillType(fill);
    object.GetStrokeType(stroke);

    if (fill == FillType::Color) {
        group.kind = Kind::Color;
        object.GetFillColor(group.color);
    } else if (fill == FillType::Pattern) {
        group.kind = Kind::Pattern;
        object.GetPatternFill(group.pattern);
    } else if (fill == FillType::Gradient) {
        group.kind = Kind::Gradient;
        object.GetGradient(group.gradient);
    } else if (stroke != StrokeType::None) {
        group.kind = Kind::Color;
        object.GetStrokeColor(group.color);
    }
    return group;
}

// Each object has a copy of its own.
template<class Fill>
bool IsSameFill(const Fill* a, const Fill* b)
{
    return a == b || (a && b && a->Equals(*b));
}

bool IsSameGroup(const Group& a, const Group& b)
{
    return a.kind == b.kind && a.color.Equals(b.color) && IsSameFill(a.pattern, b.pattern) &&
           IsSameFill(a.gradient, b.gradient);
}

} // namespace

bool HaveSameColor(const CVX_VornObject& a, const CVX_VornObject& b, bool of_stroke)
{
    return IsSameGroup(DescribeGroup(a, of_stroke), DescribeGroup(b, of_stroke));
}

void CUT_COLOR_GROUPS::Build(const ObjectLinks& objects)
{
    all_paths_ = objects;
    Regroup();
}

void CUT_COLOR_GROUPS::Clear()
{
    Build({});
}

bool CUT_COLOR_GROUPS::SetUseStrokeColor(bool use_stroke)
{
    if (std::exchange(use_stroke_color_, use_stroke) == use_stroke)
        return false;
    Regroup();
    return true;
}

void CUT_COLOR_GROUPS::Regroup()
{
    groups_.clear();
    ObjectLinks color_keys;
    for (CVX_VornObject* object : all_paths_) {
        const Group wanted = DescribeGroup(*object, use_stroke_color_);
        if (wanted.kind != Kind::Images && CutDrawTypeOf(*object) == CutDrawType::ColorLayerKeyCut) {
            color_keys.push_back(object);
            continue;
        }
        auto found = std::ranges::find_if(groups_, [&](const auto& group) { return IsSameGroup(*group, wanted); });
        if (found == groups_.end())
            found = groups_.insert(found, std::make_unique<Group>(wanted));
        (*found)->objects.push_back(object);
    }
    for (const auto& group : groups_)
        group->objects.insert(group->objects.end(), color_keys.begin(), color_keys.end());
}

bool CUT_COLOR_GROUPS::Move(int from, int to)
{
    return MoveVectorItem(groups_, from, to);
}

void CUT_COLOR_GROUPS::TakeChoices(const CUT_COLOR_GROUPS& other)
{
    auto place = groups_.begin();
    for (const auto& chosen : other.groups_) {
        const auto found =
            std::find_if(place, groups_.end(), [&](const auto& group) { return IsSameGroup(*group, *chosen); });
        if (found == groups_.end())
            continue;
        (*found)->enabled = chosen->enabled;
        std::rotate(place++, found, found + 1);
    }
}

bool CUT_COLOR_GROUPS::HasEnabledGroup() const
{
    return std::ranges::any_of(groups_, [](const auto& group) { return group->enabled; });
}

void CUT_COLOR_GROUPS::CollectEnabledPaths(ObjectLinks& out) const
{
    for (const auto& group : groups_) {
        if (group->enabled)
            out.insert(out.end(), group->objects.begin(), group->objects.end());
    }
}

ObjectLinks CUT_COLOR_GROUPS::GetEnabledPathsAsStacked() const
{
    ObjectLinks enabled, stacked = all_paths_;
    CollectEnabledPaths(enabled);
    std::ranges::sort(enabled);
    std::erase_if(stacked, [&](CVX_VornObject* object) { return !std::ranges::binary_search(enabled, object); });
    return stacked;
}
