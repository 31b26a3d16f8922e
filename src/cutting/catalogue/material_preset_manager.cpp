#include "cutting/catalogue/material_preset_manager.h"

#include "cutting/catalogue/preset_lists.h"

namespace {

using Preset = CVX_VornCutMaterialPreset;

constexpr Preset::Fields custom_fields = Preset::Speed | Preset::Pressure | Preset::Blade | Preset::Offset |
                                         Preset::Overcut | Preset::Passes | Preset::Abt | Preset::Creasing |
                                         Preset::BladeDepth;

Preset MakeCustomPreset(const wchar_t* name, PresetType type)
{
    Preset preset(name, 0, 0, type);
    preset.fields = custom_fields;
    preset.custom = true;
    return preset;
}

// By the main values that the probe carries. Steps count before places in lists.
bool Matches(const Preset& probe, const Preset& candidate, Flags<CVX_VornCutMaterialPresetManager::MatchFlag> flags)
{
    if (flags & CVX_VornCutMaterialPresetManager::some_values && !probe.fields)
        return false;
    if (probe.type != candidate.type)
        return false;
    if (flags & CVX_VornCutMaterialPresetManager::same_name && probe.name != candidate.name)
        return false;
    const auto differs = [&](Preset::Field field, int32_t Preset::*value) {
        return probe.fields.Has(field) && probe.*value != candidate.*value;
    };
    const bool offset = probe.fields.Has(Preset::Offset);
    const bool overcut = probe.fields.Has(Preset::Overcut);
    return !(differs(Preset::Speed, &Preset::speed) || differs(Preset::Pressure, &Preset::pressure) ||
             differs(Preset::Offset, &Preset::offset) ||
             (!offset && differs(Preset::OffsetIndex, &Preset::offset_index)) ||
             differs(Preset::Overcut, &Preset::overcut) ||
             (!overcut && differs(Preset::OvercutIndex, &Preset::overcut_index)) ||
             differs(Preset::Passes, &Preset::passes) || differs(Preset::Quality, &Preset::quality) ||
             // the blades of the model's own presets are chosen for the model
             (!candidate.locked && probe.fields & Preset::Blade && probe.blade != candidate.blade));
}

} // namespace

CVX_VornCutMaterialPresetManager::CVX_VornCutMaterialPresetManager()
    : custom_cut(MakeCustomPreset(L"< Custom Cut Preset >", PresetType::Cut)),
      custom_draw(MakeCustomPreset(L"< Custom Draw Preset >", PresetType::Draw)), current_(&custom_cut)
{
}

CVX_VornCutMaterialPresetManagerRef::CVX_VornCutMaterialPresetManagerRef(CVX_VornCutMaterialPresetManager& owner)
    : owner_(owner)
{
    owner.other_holders_.push_back(this);
}

CVX_VornCutMaterialPresetManagerRef::~CVX_VornCutMaterialPresetManagerRef()
{
    std::erase(owner_.other_holders_, this);
}

// Changing the lists

Preset& CVX_VornCutMaterialPresetManager::AddBuiltIn(const Preset& preset, bool select)
{
    Preset& added = *built_in_.emplace_back(std::make_unique<Preset>(preset));
    added.locked = true;
    if (select) {
        current_ = &added;
        Preset& custom = added.type == PresetType::Draw ? custom_draw : custom_cut;
        custom.speed = custom.up_speed = added.speed;
        custom.pressure = added.pressure;
        custom.fields |= Preset::Speed | Preset::Pressure | Preset::UpSpeed;
    }
    return added;
}

Preset& CVX_VornCutMaterialPresetManager::AddUser(const Preset& preset, Flags<AddFlag> flags)
{
    Preset added = preset;
    added.locked = added.custom = false;
    if (flags & unique_name && FindInLists(added.name, built_in_list | user_list)) {
        added.name += L" ";
        do {
            added.name += L"*";
        } while (FindInLists(added.name, built_in_list | user_list));
    }
    if (flags & mark_modified)
        modified_ = true;
    if (flags & for_all_holders) {
        for (CVX_VornCutMaterialPresetManager* holder : other_holders_)
            holder->AddUser(added, flags & ~for_all_holders);
    }
    return InsertByName(user_, added);
}

bool CVX_VornCutMaterialPresetManager::RemoveUserAt(int index)
{
    Preset* preset = GetUserAt(index);
    if (!preset)
        return false;
    for (CVX_VornCutMaterialPresetManager* holder : other_holders_) {
        const int copy = FindPosition(holder->user_, [&](const Preset& own) { return own.IsSame(*preset); });
        if (copy >= 0)
            holder->RemoveUser(*holder->user_[copy]);
    }
    RemoveUser(*preset);
    modified_ = true;
    return true;
}

void CVX_VornCutMaterialPresetManager::ReplaceUser(const Preset& old, const Preset& values)
{
    const Preset replaced = old; // it may be one of those that change
    Preset replacement = values;
    replacement.name = old.name;
    replacement.locked = replacement.custom = false;

    CVX_VornCutMaterialPresetManager& owner = GetOwner();
    std::vector<CVX_VornCutMaterialPresetManager*> holders = owner.other_holders_;
    holders.push_back(&owner);
    for (CVX_VornCutMaterialPresetManager* holder : holders) {
        const int found = FindPosition(holder->user_, [&](const Preset& own) { return own.IsSame(replaced); });
        if (found >= 0) {
            *holder->user_[found] = replacement;
            owner.modified_ = true;
        }
    }
}

void CVX_VornCutMaterialPresetManager::RemoveUser(const Preset& preset)
{
    if (current_.Get() == &preset)
        current_ = preset.type == PresetType::Draw ? &custom_draw : &custom_cut;
    std::erase(shown_user_, &preset);
    std::erase_if(user_, [&](const auto& own) { return own.get() == &preset; });
}

void CVX_VornCutMaterialPresetManager::Clear()
{
    shown_built_in_.clear();
    shown_user_.clear();
    built_in_.clear();
    user_.clear();
    current_ = &custom_cut;
}

// What the lists show

void CVX_VornCutMaterialPresetManager::RefreshLists()
{
    const auto show = [](const Presets& presets, Shown& shown) {
        shown.clear();
        std::ranges::transform(presets, std::back_inserter(shown), &std::unique_ptr<Preset>::get);
    };
    show(built_in_, shown_built_in_);
    show(user_, shown_user_);
    for (CVX_VornCutMaterialPresetManager* holder : other_holders_)
        holder->RefreshLists();
}

void CVX_VornCutMaterialPresetManager::ShowPresetsOf(const CVX_VornCutMaterialPresetManager& other)
{
    shown_built_in_ = other.shown_built_in_;
    shown_user_ = other.shown_user_;
}

// The preset in use

Preset& CVX_VornCutMaterialPresetManager::Select(Preset& preset)
{
    current_ = &preset;
    return preset;
}

Preset* CVX_VornCutMaterialPresetManager::GetCurrent(int* index)
{
    return AnswerAt(IndexOf(current_.Get()), index);
}

void CVX_VornCutMaterialPresetManager::SetCurrent(Preset* preset)
{
    if (IndexOf(preset) >= 0)
        Select(*preset);
    else
        Select(preset && preset->type == PresetType::Draw ? custom_draw : custom_cut);
}

Preset& CVX_VornCutMaterialPresetManager::SelectAt(int index)
{
    Preset* preset = GetAt(index);
    return Select(preset ? *preset : custom_cut);
}

// By index

Preset* CVX_VornCutMaterialPresetManager::GetBuiltInAt(int index)
{
    return index >= 0 && index < GetBuiltInCount() ? shown_built_in_[index] : nullptr;
}

Preset* CVX_VornCutMaterialPresetManager::GetUserAt(int index)
{
    return index >= 0 && index < GetUserCount() ? shown_user_[index] : nullptr;
}

Preset* CVX_VornCutMaterialPresetManager::GetAt(int index)
{
    const int custom = GetBuiltInCount();
    if (index < custom)
        return GetBuiltInAt(index);
    if (index == custom)
        return &custom_cut;
    return index == custom + 1 ? &custom_draw : GetUserAt(index - GetFirstUserIndex());
}

int CVX_VornCutMaterialPresetManager::IndexOf(const Preset* preset) const
{
    if (preset == &custom_cut)
        return GetBuiltInCount();
    if (preset == &custom_draw)
        return GetCustomDrawIndex();
    const auto is_preset = [&](const Preset& own) { return &own == preset; };
    const int built_in = FindPosition(shown_built_in_, is_preset);
    if (built_in >= 0)
        return built_in;
    const int user = FindPosition(shown_user_, is_preset);
    return user < 0 ? -1 : GetFirstUserIndex() + user;
}

int CVX_VornCutMaterialPresetManager::FindStored(const Preset& preset)
{
    for (int index = 0; const Preset* own = GetAt(index); ++index) {
        if (own->IsSame(preset))
            return index;
    }
    int index = -1; // documents keep type and name alone
    FindMatching(&preset, some_values, &index);
    return index;
}

// Searching

Preset* CVX_VornCutMaterialPresetManager::AnswerAt(int index, int* out)
{
    if (index < 0)
        return nullptr;
    if (out)
        *out = index;
    return GetAt(index);
}

Preset* CVX_VornCutMaterialPresetManager::FindByName(std::wstring_view name, int* index)
{
    const int found = FindPosition(shown_built_in_, [&](const Preset& preset) { return preset.name == name; });
    if (found >= 0)
        return AnswerAt(found, index);
    if (custom_cut.name == name)
        return AnswerAt(GetBuiltInCount(), index);
    return custom_draw.name == name ? AnswerAt(GetCustomDrawIndex(), index) : nullptr;
}

Preset* CVX_VornCutMaterialPresetManager::FindUserByName(std::wstring_view name, int* index)
{
    const int found = FindPosition(shown_user_, [&](const Preset& own) { return EqualsIgnoreCase(own.name, name); });
    return found < 0 ? nullptr : AnswerAt(GetFirstUserIndex() + found, index);
}

Preset* CVX_VornCutMaterialPresetManager::FindFirstDraw(int* index)
{
    const int found = FindPosition(shown_built_in_, [](const Preset& own) { return own.type == PresetType::Draw; });
    return AnswerAt(found < 0 ? GetCustomDrawIndex() : found, index);
}

Preset* CVX_VornCutMaterialPresetManager::FindMatching(const Preset* probe, Flags<MatchFlag> flags, int* index)
{
    if (!probe)
        return nullptr;
    const auto matches = [&](const Preset& preset) { return Matches(*probe, preset, flags); };
    const int built_in = FindPosition(shown_built_in_, matches);
    if (built_in >= 0)
        return AnswerAt(built_in, index);
    const int user = FindPosition(shown_user_, matches);
    return user < 0 ? nullptr : AnswerAt(GetFirstUserIndex() + user, index);
}

Preset* CVX_VornCutMaterialPresetManager::FindMatchingOrCustom(const Preset* probe, Flags<MatchFlag> flags, int* index)
{
    if (!probe)
        return nullptr;
    if (Preset* match = FindMatching(probe, flags, index))
        return match;
    Preset& custom = probe->type == PresetType::Draw ? custom_draw : custom_cut;
    if (flags & same_name && probe->name != custom.name)
        return nullptr;
    return AnswerAt(IndexOf(&custom), index);
}

Preset* CVX_VornCutMaterialPresetManager::FindInLists(std::wstring_view name, Flags<List> lists)
{
    const auto find = [&](const Presets& presets) -> Preset* {
        const int found = FindPosition(presets, [&](const Preset& preset) { return preset.name == name; });
        return found < 0 ? nullptr : presets[found].get();
    };
    Preset* built_in = lists & built_in_list ? find(built_in_) : nullptr;
    return built_in || !(lists & user_list) ? built_in : find(user_);
}

// The file

bool CVX_VornCutMaterialPresetManager::Load(const CVX_FilePath& path, bool clear_first)
{
    if (path.IsEmpty() || !path.Exists())
        return false;
    if (clear_first)
        Clear();
    return ReadPresetFile(path, "cut_material_presets", set_name_, [&](const CVX_XmlElement& element) {
        Preset preset;
        preset.ReadXml(element);
        const Preset& added = AddUser(preset, unique_name);
        for (CVX_VornCutMaterialPresetManager* holder : other_holders_)
            holder->AddUser(added, 0);
    });
}

void CVX_VornCutMaterialPresetManager::Update(const CVX_FilePath& path)
{
    CVX_VornCutMaterialPresetManager saved;
    for (const auto& preset : built_in_) // whose names the user's don't take
        saved.AddBuiltIn(*preset, false);
    if (modified_ || !saved.Load(path, false))
        return;
    for (int index = GetUserCount(); index-- > 0;) { // all were saved: what is missing there was deleted
        if (!saved.FindInLists(GetUserAt(index)->name, user_list))
            RemoveUserAt(index);
    }
    for (const auto& preset : saved.user_) {
        if (const Preset* own = FindInLists(preset->name, user_list))
            ReplaceUser(*own, *preset);
        else
            AddUser(*preset, for_all_holders);
    }
    modified_ = false;
    RefreshLists();
}

bool CVX_VornCutMaterialPresetManager::Save(const CVX_FilePath& path, bool force)
{
    if (!force && !modified_)
        return true;
    const bool saved = WritePresetFile(path, "cut_material_presets", set_name_, user_);
    modified_ = modified_ && (force || !saved);
    return saved;
}
