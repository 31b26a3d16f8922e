#include "operations/counters.h"

#include "document/effects/rhinestone.h"

void CountObjectColors(const CVX_VornObject& object, CVX_ColorCountMap& counts)
{
    for (const ObjectPtr& child : object.Children())
        CountObjectColors(*child, counts);
    if (object.IsContainer() || object.GetType() == CVX_VornObjectType::Image)
        return;
    FillType type = FillType::None;
    CVX_VornColor color;
    object.GetFillType(type);
    object.GetFillColor(color);
    if (type == FillType::Color)
        counts.AddColor(color);
}

void CollectStoneCounts(const CVX_VornObject& object, CVX_StoneCountByColor& counts)
{
    for (const ObjectPtr& child : object.Children())
        CollectStoneCounts(*child, counts);
    if (const auto* stones = dynamic_cast<const CVX_VornObjectRhinestone*>(object.GetEffectChild(RhinestonePath))) {
        CVX_VornColor color;
        object.GetFillColor(color);
        counts.Add(color, stones->settings.sizemm, static_cast<int32_t>(stones->stones.size()));
    }
}
