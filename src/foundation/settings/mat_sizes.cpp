#include "foundation/settings/mat_sizes.h"

#include "foundation/settings/registry_key.h"
#include "foundation/settings/stored_words.h"
#include "platform/system/format.h"
#include "platform/system/text.h"

#include <algorithm>

namespace {

constexpr const wchar_t* unit_words[] = {L"in", L"mm", L"cm"};

} // namespace

CVX_VornMatSize* CVX_VornMatSizeList::FindByName(std::wstring_view name)
{
    if (name.empty())
        return nullptr;
    const auto found = std::ranges::find_if(*this, [&](const auto& size) { return EqualsIgnoreCase(size.name, name); });
    return found == end() ? nullptr : &*found;
}

void CVX_VornMatSizeList::Load(CVX_RegistryKey& key)
{
    for (int32_t i = 0, count = ReadCount(key, L"custom_mat_sz"); i < count; i++) {
        CVX_VornMatSize size;
        if (!ReadText(key, Format(L"custom_mat_name_%d", i), size.name))
            continue;
        ReadWord(key, Format(L"custom_mat_u_%d", i), size.units, unit_words);
        key.ReadNumber(Format(L"custom_mat_w_%d", i), size.width);
        key.ReadNumber(Format(L"custom_mat_h_%d", i), size.height);
        push_back(std::move(size));
    }
}

void CVX_VornMatSizeList::Save(CVX_RegistryKey& key) const
{
    key.WriteNumber(L"custom_mat_sz", static_cast<int32_t>(size()));
    for (size_t i = 0; i < size(); i++) {
        const CVX_VornMatSize& size = (*this)[i];
        key.WriteString(Format(L"custom_mat_name_%d", i), size.name);
        WriteWord(key, Format(L"custom_mat_u_%d", i), size.units, unit_words);
        key.WriteNumber(Format(L"custom_mat_w_%d", i), size.width);
        key.WriteNumber(Format(L"custom_mat_h_%d", i), size.height);
    }
}

std::wstring CVX_VornMatSize::Describe() const
{
    const double factor = units == MatUnits::Millimeters ? 25.4 : units == MatUnits::Centimeters ? 2.54 : 1;
    const wchar_t* unit = units == MatUnits::Millimeters ? L" mm" : units == MatUnits::Centimeters ? L" cm" : L"\"";
    return Format(L"%s (%.2f x %.2f%s)", name, width / 1000.0 * factor, height / 1000.0 * factor, unit);
}
