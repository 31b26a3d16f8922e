#include "cutting/catalogue/cutter_list.h"

#include "cutting/catalogue/cutter_brand.h"
#include "cutting/catalogue/preset_lists.h"
#include "foundation/settings/registry_key.h"
#include "foundation/wide_buffer.h"
#include "platform/system/format.h"

namespace {

std::vector<std::unique_ptr<CVX_VornCutterList>> lists;

bool IsInEdition(const CutterBrand& brand, int32_t bundle)
{
    switch (bundle) {
    case 1: return brand.key.starts_with(L"gcc");
    case 2:
    case 4: return false;
    case 7: return brand.key == L"tenneth";
    default: return true;
    }
}

CVX_VornCutter* FindInCatalogue(std::wstring_view key)
{
    const CVX_VornCutterList* catalogue = FindCutterList(CVX_VornCutterList::catalogue);
    return catalogue ? catalogue->FindByKey(key) : nullptr;
}

} // namespace

// The lists of the program

CVX_VornCutterList* FindCutterList(int32_t list_id)
{
    const auto found = std::ranges::find_if(lists, [&](const auto& list) { return list->list_id_ == list_id; });
    return found == lists.end() ? nullptr : found->get();
}

CVX_VornCutterList* CVX_VornCutterList::Create(int32_t list_id)
{
    if (FindCutterList(list_id))
        return nullptr;
    return lists.emplace_back(new CVX_VornCutterList(list_id)).get();
}

void DestroyAllCutterLists()
{
    lists.clear();
}

void CVX_VornCutterList::BuildCatalogue(int32_t edition_bundle)
{
    static std::vector<std::unique_ptr<CVX_VornCutter>> cutters; // until the program ends
    for (const CutterBrand& brand : GetCutterBrands()) {
        if (IsInEdition(brand, edition_bundle))
            InsertSorted(cutters.emplace_back(std::make_unique<CVX_VornCutter>(brand)).get());
    }
}

void CVX_VornCutterList::LoadPresetsOfAll(const CVX_FilePath& folder)
{
    for (CVX_VornCutter* cutter : cutters_)
        cutter->LoadPresets(folder, true);
}

// Members

CVX_VornCutter* CVX_VornCutterList::FindByKey(std::wstring_view key) const
{
    const auto found = std::ranges::find(cutters_, key, [](const auto* cutter) { return cutter->brand.key; });
    return found == cutters_.end() ? nullptr : *found;
}

bool CVX_VornCutterList::SetCurrent(CVX_VornCutter* cutter)
{
    if (cutter && std::ranges::find(cutters_, cutter) == cutters_.end())
        return false;
    current_ = cutter;
    return true;
}

void CVX_VornCutterList::InsertSorted(CVX_VornCutter* cutter)
{
    if (!cutter)
        return;
    const std::wstring name = cutter->GetBrandName();
    const auto place = std::ranges::find_if(
        cutters_, [&](const auto* other) { return IsLessIgnoringCase(name, other->GetBrandName()); });
    cutters_.insert(place, cutter);
}

bool CVX_VornCutterList::Add(CVX_VornCutter* cutter)
{
    if (!cutter || std::ranges::find(cutters_, cutter) != cutters_.end())
        return false;
    InsertSorted(cutter);
    return true;
}

bool CVX_VornCutterList::Remove(CVX_VornCutter* cutter)
{
    if (!std::erase(cutters_, cutter))
        return false;
    if (current_ == cutter)
        current_ = cutters_.empty() ? nullptr : cutters_.front();
    return true;
}

void CVX_VornCutterList::Clear()
{
    current_ = nullptr;
    cutters_.clear();
}

// The user's list

void CVX_VornCutterList::SaveToRegistry(CVX_RegistryKey& key) const
{
    key.WriteNumber(L"total_cutters", static_cast<int32_t>(cutters_.size()));
    for (size_t i = 0; i < cutters_.size(); ++i) {
        key.WriteString(Format(L"cutter%d_company", i), cutters_[i]->brand.key);
        key.WriteString(Format(L"cutter%d_model", i), cutters_[i]->GetSettings().model_name);
    }
    if (current_)
        key.WriteString(L"cutter_current", current_->brand.key);
}

void CVX_VornCutterList::LoadFromRegistry(CVX_RegistryKey& key)
{
    constexpr int32_t most_cutters = 1000;
    int32_t count = 0;
    key.ReadNumber(L"total_cutters", count);
    for (int32_t i = 0; i < std::min(count, most_cutters); ++i) {
        CVX_WideBuffer company;
        if (key.ReadString(Format(L"cutter%d_company", i), company))
            Add(FindInCatalogue(company));
    }
    CVX_WideBuffer company;
    if (key.ReadString(L"cutter_current", company))
        current_ = FindByKey(company);
}

bool CVX_VornCutterList::ImportCutterListFile(const CVX_FilePath& path)
{
    if (path.IsEmpty() || !path.Exists())
        return false;
    CVX_XmlReader reader;
    const bool readable = reader.Open(path) && reader.GetRoot();
    path.Delete();
    if (!readable)
        return false;
    for (const CVX_XmlElement& list : CVX_XmlNodeList(reader.GetRoot())) {
        if (!list.IsNamed("cutters"))
            continue;
        for (const CVX_XmlElement& element : CVX_XmlNodeList(list)) {
            std::wstring company;
            if (!element.IsNamed("cutter") || !ReadAttribute(element, "company", company))
                continue;
            if (CVX_VornCutter* cutter = FindInCatalogue(company)) {
                Add(cutter);
                SetCurrent(cutter);
            }
        }
        break;
    }
    return true;
}
