// A pointer to a preset, for those who only look. It is null once the preset is gone.
#pragma once

#include <memory>

// Base of what can be referred to. Copies have references of their own.
class ReferencedPreset {
public:
    ReferencedPreset() = default;
    ReferencedPreset(const ReferencedPreset&) {}
    ReferencedPreset& operator=(const ReferencedPreset&) { return *this; }

private:
    template<class Preset>
    friend class PresetReference;
    std::shared_ptr<bool> alive_; // from the first reference on
};

template<class Preset>
class PresetReference {
public:
    PresetReference() = default;
    PresetReference(Preset* preset) : preset_(preset)
    {
        if (!preset)
            return;
        if (!preset->alive_)
            preset->alive_ = std::make_shared<bool>(true);
        alive_ = preset->alive_;
    }

    Preset* Get() const { return alive_.expired() ? nullptr : preset_; }
    bool WasDeleted() const { return preset_ && alive_.expired(); }

private:
    Preset* preset_ = nullptr;
    std::weak_ptr<bool> alive_;
};
