// How containers answer for their children, and a selection for its objects.
#pragma once

#include "document/objects/object_tree.h"
#include "document/pictures/pattern_fill.h"
#include "document/style/gradient.h"
#include "document/style/pen.h"

#include <functional>
#include <ranges>

template<class Objects, class Call>
bool PassTo(Objects&& objects, Call call)
{
    bool all = true;
    for (const ObjectPtr& object : objects) {
        if constexpr (std::is_void_v<std::invoke_result_t<Call, CVX_VornObject&>>)
            std::invoke(call, *object);
        else
            all = std::invoke(call, *object) && all;
    }
    return all;
}

// Gives the call to every child. False when one of them answers false.
template<class Call>
bool PassOn(const CVX_VornObject& container, Call call)
{
    return PassTo(container.Children(), call);
}

inline constexpr auto WithoutMereLooks = std::views::filter([](const ObjectPtr& child) { return !IsMereLook(*child); });

// The look that a group is given. Neither what clips it nor mere looks take any of it.
template<class Call>
bool PassToMembers(const CVX_VornObject& container, Call call)
{
    return IsMereLook(container) || PassTo(GetMembers(container) | WithoutMereLooks, call);
}

// The form of its lines. That of a line of many colors is what masks them.
template<class Call>
bool PassToLines(const CVX_VornObject& container, Call call)
{
    return container.look_part == LookPart::ColoredLine ? PassOn(container, call) : PassTo(GetMembers(container), call);
}

// How it is cut. Of a picture that is what clips it.
template<class Call>
bool PassToCut(const CVX_VornObject& container, Call call)
{
    return IsMereLook(container) || PassTo(container.Children() | WithoutMereLooks, call);
}

// Gives the call to the generated children that are asked for, by their flags for GetEffectPathList.
template<class Call>
void ToEffects(const CVX_VornObject& object, EffectPathFlags which, Call call)
{
    for (const EffectPathFlag effect : {LatticePath, RhinestonePath, LineFillPath, PiercePath}) {
        if (CVX_VornObject* child = which & effect ? object.GetEffectChild(effect) : nullptr)
            call(*child);
    }
}

template<class Value>
bool IsSameValue(const Value& a, const Value& b)
{
    return a == b;
}
inline bool IsSameValue(const CVX_VornColor& a, const CVX_VornColor& b)
{
    return a.Equals(b);
}
inline bool IsSameValue(const CVX_VornGradient* a, const CVX_VornGradient* b)
{
    return a == b || (a && b && a->Equals(*b));
}
inline bool IsSameValue(const CVX_VornPatternFill* a, const CVX_VornPatternFill* b)
{
    return a == b || (a && b && a->Equals(*b));
}
inline bool IsSameValue(const CVX_VornPen* a, const CVX_VornPen* b)
{
    return a == b || (a && b && a->identifier == b->identifier);
}

// What all the objects report; the first one's value when they differ. Empty ones have none and don't count.
template<class Objects, class Value>
Agreement CommonValue(const Objects& objects, Agreement (CVX_VornObject::*getter)(Value&) const, Value& out)
{
    bool any = false;
    for (const auto& object : objects) {
        if (IsMereLook(*object))
            continue;
        Value value = out;
        const Agreement agreement = ((*object).*getter)(value);
        if (agreement == Agreement::Empty)
            continue;
        const bool differs = any && !IsSameValue(value, out);
        if (!any)
            out = value;
        any = true;
        if (differs || agreement == Agreement::Differ)
            return Agreement::Differ;
    }
    return any ? Agreement::Same : Agreement::Empty;
}

template<class Value>
Agreement CommonValue(const CVX_VornObject& container, Agreement (CVX_VornObject::*getter)(Value&) const, Value& out)
{
    return CommonValue(GetMembers(container), getter, out);
}
