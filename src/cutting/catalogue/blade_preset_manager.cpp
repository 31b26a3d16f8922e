#include "cutting/catalogue/blade_preset_manager.h"

#include "cutting/catalogue/preset_lists.h"
#include "platform/system/text.h"

namespace {

constexpr CVX_VornBladePreset::Fields in_steps = CVX_VornBladePreset::Offset | CVX_VornBladePreset::Overcut;

// By the values that the probe carries. Steps count before places in lists.
bool Matches(const CVX_VornBladePreset& probe, const CVX_VornBladePreset& candidate)
{
    const auto has = [&](CVX_VornBladePreset::Field field) { return probe.fields.Has(field); };
    if (!probe.fields || probe.type != candidate.type)
        return false;
    if (has(CVX_VornBladePreset::Offset)
            ? probe.offset != candidate.offset
            : has(CVX_VornBladePreset::OffsetIndex) && probe.offset_index != candidate.offset_index)
        return false;
    if (has(CVX_VornBladePreset::Overcut)
            ? probe.overcut != candidate.overcut
            : has(CVX_VornBladePreset::OvercutIndex) && probe.overcut_index != candidate.overcut_index)
        return false;
    return !has(CVX_VornBladePreset::AutoBlade) || candidate.fields.Has(CVX_VornBladePreset::AutoBlade);
}

} // namespace

CVX_VornBladePresetManager::CVX_VornBladePresetManager()
    : custom_cut(L"< Custom Cut Preset >", 0, 0, in_steps, PresetType::Cut),
      custom_draw(L"< Custom Draw Preset >", 0, 0, in_steps, PresetType::Draw), current_(&custom_cut)
{
}

void CVX_VornBladePresetManager::SetFieldFlags(CVX_VornBladePreset::Fields fields)
{
    custom_cut.fields = custom_draw.fields = fields;
}

// Changing the lists

CVX_VornBladePreset& CVX_VornBladePresetManager::AddBuiltIn(const CVX_VornBladePreset& preset, bool select)
{
    CVX_VornBladePreset& added = *GetOwner().built_in_.emplace_back(std::make_unique<CVX_VornBladePreset>(preset));
    added.locked = true;
    if (select)
        current_ = &added;
    PresetReference<CVX_VornBladePreset>& first = added.type == PresetType::Draw ? default_draw_ : default_cut_;
    if (select || !first.Get())
        first = &added;
    return added;
}

CVX_VornBladePreset& CVX_VornBladePresetManager::AddUser(const CVX_VornBladePreset& preset)
{
    CVX_VornBladePreset& added = InsertByName(GetOwner().user_, preset);
    added.locked = false;
    return added;
}

bool CVX_VornBladePresetManager::RemoveUserAt(int index)
{
    Presets& presets = GetOwner().user_;
    if (index < 0 || index >= static_cast<int>(presets.size()))
        return false;
    const CVX_VornBladePreset& preset = *presets[index];
    if (current_.Get() == &preset) {
        CVX_VornBladePreset& custom = preset.type == PresetType::Draw ? custom_draw : custom_cut;
        custom.CopyValues(preset);
        current_ = &custom;
    }
    presets.erase(presets.begin() + index);
    GetOwner().modified_ = true;
    return true;
}

void CVX_VornBladePresetManager::RemoveUser(const CVX_VornBladePreset* preset)
{
    RemoveUserAt(FindPosition(GetOwner().user_, [&](const CVX_VornBladePreset& own) { return &own == preset; }));
}

void CVX_VornBladePresetManager::Clear()
{
    built_in_.clear();
    user_.clear();
    current_ = &custom_cut;
}

// The preset in use

CVX_VornBladePreset* CVX_VornBladePresetManager::GetCurrent(int* index)
{
    CVX_VornBladePreset* current = current_.Get();
    if (!current)
        current = &custom_cut; // another holder removed it
    const int found = IndexOf(current);
    if (found < 0)
        return nullptr;
    if (index)
        *index = found;
    return current;
}

void CVX_VornBladePresetManager::SetCurrent(CVX_VornBladePreset* preset)
{
    if (IndexOf(preset) >= 0)
        current_ = preset;
    else if (preset && preset->type == PresetType::Draw && GetDefaultDraw())
        current_ = GetDefaultDraw();
    else
        current_ = &custom_cut;
}

CVX_VornBladePreset* CVX_VornBladePresetManager::GetDefaultCut()
{
    return default_cut_.Get() || &GetOwner() == this ? default_cut_.Get() : GetOwner().GetDefaultCut();
}

CVX_VornBladePreset* CVX_VornBladePresetManager::GetDefaultDraw()
{
    return default_draw_.Get() || &GetOwner() == this ? default_draw_.Get() : GetOwner().GetDefaultDraw();
}

// By index

int CVX_VornBladePresetManager::GetBuiltInCount()
{
    return static_cast<int>(GetOwner().built_in_.size());
}

int CVX_VornBladePresetManager::GetUserCount()
{
    return static_cast<int>(GetOwner().user_.size());
}

CVX_VornBladePreset* CVX_VornBladePresetManager::GetBuiltInAt(int index)
{
    return index >= 0 && index < GetBuiltInCount() ? GetOwner().built_in_[index].get() : nullptr;
}

CVX_VornBladePreset* CVX_VornBladePresetManager::GetUserAt(int index)
{
    return index >= 0 && index < GetUserCount() ? GetOwner().user_[index].get() : nullptr;
}

CVX_VornBladePreset* CVX_VornBladePresetManager::GetAt(int index)
{
    const int custom = GetBuiltInCount();
    if (index < custom)
        return GetBuiltInAt(index);
    return index == custom ? &custom_cut : GetUserAt(index - custom - 1);
}

int CVX_VornBladePresetManager::IndexOf(const CVX_VornBladePreset* preset)
{
    if (preset == &custom_cut)
        return GetBuiltInCount();
    const auto is_preset = [&](const CVX_VornBladePreset& own) { return &own == preset; };
    const int built_in = FindPosition(GetOwner().built_in_, is_preset);
    if (built_in >= 0)
        return built_in;
    const int user = FindPosition(GetOwner().user_, is_preset);
    return user < 0 ? -1 : GetBuiltInCount() + 1 + user;
}

// Searching

CVX_VornBladePreset* CVX_VornBladePresetManager::AnswerAt(int index, int* out)
{
    if (index < 0)
        return nullptr;
    if (out)
        *out = index;
    return GetAt(index);
}

CVX_VornBladePreset* CVX_VornBladePresetManager::FindByName(std::wstring_view name, int* index)
{
    const auto has_name = [&](const CVX_VornBladePreset& preset) { return preset.name == name; };
    const int found = FindPosition(GetOwner().built_in_, has_name);
    if (found >= 0)
        return AnswerAt(found, index);
    if (has_name(custom_cut))
        return AnswerAt(GetBuiltInCount(), index);
    if (!has_name(custom_draw))
        return nullptr;
    if (index)
        *index = GetBuiltInCount() + 1;
    return &custom_draw;
}

CVX_VornBladePreset* CVX_VornBladePresetManager::FindUserByName(std::wstring_view name, int* index)
{
    const int found = FindPosition(GetOwner().user_,
                                   [&](const CVX_VornBladePreset& own) { return EqualsIgnoreCase(own.name, name); });
    return found < 0 ? nullptr : AnswerAt(GetBuiltInCount() + 1 + found, index);
}

CVX_VornBladePreset* CVX_VornBladePresetManager::FindMatchingBuiltIn(const CVX_VornBladePreset* probe, int* index)
{
    if (!probe)
        return nullptr;
    return AnswerAt(FindPosition(GetOwner().built_in_, [&](const auto& preset) { return Matches(*probe, preset); }),
                    index);
}

CVX_VornBladePreset* CVX_VornBladePresetManager::FindMatchingUser(const CVX_VornBladePreset* probe, int* index)
{
    if (!probe)
        return nullptr;
    const int found = FindPosition(GetOwner().user_, [&](const auto& preset) { return Matches(*probe, preset); });
    return found < 0 ? nullptr : AnswerAt(GetBuiltInCount() + 1 + found, index);
}

CVX_VornBladePreset* CVX_VornBladePresetManager::FindMatching(const CVX_VornBladePreset* probe, int* index)
{
    CVX_VornBladePreset* built_in = FindMatchingBuiltIn(probe, index);
    return built_in ? built_in : FindMatchingUser(probe, index);
}

CVX_VornBladePreset& CVX_VornBladePresetManager::GetDefaultDrawOrCustom()
{
    CVX_VornBladePreset* preset = GetOwner().GetDefaultDraw();
    return preset ? *preset : custom_draw;
}

// The file

bool CVX_VornBladePresetManager::Load(const CVX_FilePath& path, bool clear_first)
{
    if (path.IsEmpty() || !path.Exists())
        return false;
    if (clear_first)
        Clear();
    return ReadPresetFile(path, "blade_presets", set_name_, [&](const CVX_XmlElement& element) {
        CVX_VornBladePreset preset;
        preset.ReadXml(element);
        AddUser(preset);
    });
}

void CVX_VornBladePresetManager::Update(const CVX_FilePath& path)
{
    CVX_VornBladePresetManager saved;
    if (modified_ || !saved.Load(path, false))
        return;
    for (int index = GetUserCount(); index-- > 0;) { // all were saved: what is missing there was deleted
        if (!saved.FindUserByName(user_[index]->name))
            RemoveUserAt(index);
    }
    for (const auto& preset : saved.user_) {
        if (CVX_VornBladePreset* own = FindUserByName(preset->name))
            *own = *preset;
        else
            AddUser(*preset);
    }
    modified_ = false;
}

bool CVX_VornBladePresetManager::Save(const CVX_FilePath& path, bool force)
{
    if (!force && !modified_)
        return true;
    const bool saved = WritePresetFile(path, "blade_presets", set_name_, user_);
    modified_ = modified_ && (force || !saved);
    return saved;
}
