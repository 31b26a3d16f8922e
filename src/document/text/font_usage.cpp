/*
 * Walks an object and its descendants and tallies the letters by the face name of their font.
 */
#include "document/text/font_usage.h"

#include "document/text/glyph.h"

int32_t CVX_FontUsageMap::AddFont(const CVX_VornFont* font)
{
    if (!font)
        return -1;
    // A new name starts at 0 and the return raises it, so its first letter gives 1.
    const auto [found, is_new] = counts_.try_emplace(font->GetFaceName().ToStdString());
    changed |= is_new;
    return ++found->second;
}

void CountFonts(const CVX_VornObject& object, CVX_FontUsageMap& map)
{
    if (object.Children().empty() && object.GetType() == CVX_VornObjectType::Glyph)
        map.AddFont(&static_cast<const CVX_VornObjectGlyph&>(object).font);
    for (const ObjectPtr& child : object.Children())
        CountFonts(*child, map);
}
