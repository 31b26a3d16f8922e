#include "document/text/font_usage.h"

#include "document/text/glyph.h"

int32_t CVX_FontUsageMap::AddFont(const CVX_VornFont* font)
{
    if (!font)
        return -1;
    const auto [found, is_new] = counts_.try_emplace(font->GetFaceName().ToStdString());
    changed |= is_new;
    return ++found->second;
}

int32_t CVX_FontUsageMap::RemoveFont(const CVX_VornFont* font)
{
    const auto found = font ? counts_.find(font->GetFaceName().ToStdString()) : counts_.end();
    if (found == counts_.end())
        return -1;
    if (--found->second > 0)
        return found->second;
    counts_.erase(found);
    changed = true;
    return 0;
}

void CVX_FontUsageMap::AddCounts(const CVX_FontUsageMap& other)
{
    for (const auto& [name, count] : other.counts_)
        counts_[name] += count;
}

void CountFonts(const CVX_VornObject& object, CVX_FontUsageMap& map)
{
    if (object.Children().empty() && object.GetType() == CVX_VornObjectType::Glyph)
        map.AddFont(&static_cast<const CVX_VornObjectGlyph&>(object).font);
    for (const ObjectPtr& child : object.Children())
        CountFonts(*child, map);
}
