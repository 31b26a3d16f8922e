// The blade presets of one model.
#pragma once

#include "cutting/catalogue/blade_preset.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

class CVX_FilePath;

// Lists show the presets as one, by an index: the model's own, then the custom cut preset, then the user's. The custom
// presets hold what the user sets by hand.
class CVX_VornBladePresetManager {
public:
    CVX_VornBladePresetManager();
    virtual ~CVX_VornBladePresetManager() = default;
    CVX_VornBladePresetManager(const CVX_VornBladePresetManager&) = delete;
    CVX_VornBladePresetManager& operator=(const CVX_VornBladePresetManager&) = delete;

    virtual CVX_VornBladePresetManager& GetOwner() { return *this; } // has the lists, and is saved
    void SetFieldFlags(CVX_VornBladePreset::Fields fields);          // of the custom presets

    // Changing the lists. Pointers to presets stay valid until the preset is removed.
    CVX_VornBladePreset& AddBuiltIn(const CVX_VornBladePreset& preset, bool select);
    CVX_VornBladePreset& AddUser(const CVX_VornBladePreset& preset); // in order of the names, from Z to A
    bool RemoveUserAt(int index);                                    // among the user's
    void RemoveUser(const CVX_VornBladePreset* preset);
    void Clear();

    // The preset in use
    CVX_VornBladePreset* GetCurrent(int* index = nullptr); // null when it is the custom draw preset
    void SetCurrent(CVX_VornBladePreset* preset);          // one that is unknown here selects the default of its type

    // By index. Null or -1 when there is none.
    CVX_VornBladePreset* GetAt(int index);
    CVX_VornBladePreset* GetBuiltInAt(int index);
    CVX_VornBladePreset* GetUserAt(int index);
    int GetBuiltInCount(); // the index of the custom cut preset too
    int GetUserCount();
    int IndexOf(const CVX_VornBladePreset* preset);

    // Searching. Null leaves `index` as it was.
    CVX_VornBladePreset* FindByName(std::wstring_view name, int* index = nullptr); // not among the user's
    CVX_VornBladePreset* FindUserByName(std::wstring_view name, int* index = nullptr);
    // With the values that the probe carries, whatever its name is
    CVX_VornBladePreset* FindMatching(const CVX_VornBladePreset* probe, int* index = nullptr);
    CVX_VornBladePreset* FindMatchingBuiltIn(const CVX_VornBladePreset* probe, int* index = nullptr);
    CVX_VornBladePreset* FindMatchingUser(const CVX_VornBladePreset* probe, int* index = nullptr);

    // Presets of the kind that built-in ones were added for first; null without any
    CVX_VornBladePreset* GetDefaultCut();
    CVX_VornBladePreset* GetDefaultDraw();
    CVX_VornBladePreset& GetDefaultDrawOrCustom(); // of the owner; else the own custom one

    // The user's presets in a file
    virtual bool Load(const CVX_FilePath& path, bool clear_first);
    virtual bool Save(const CVX_FilePath& path, bool force); // nothing to do when nothing was modified
    void Update(const CVX_FilePath& path); // with what another copy of the program has saved there
    void SetModified(bool modified) { modified_ = modified; }

    CVX_VornBladePreset custom_cut, custom_draw;

private:
    using Presets = std::vector<std::unique_ptr<CVX_VornBladePreset>>;

    CVX_VornBladePreset* AnswerAt(int index, int* out);

    PresetReference<CVX_VornBladePreset> current_, default_cut_, default_draw_;
    Presets built_in_, user_;
    std::wstring set_name_;
    bool modified_ = false;
};

// Of a second holder: a selection of its own among the presets of the first.
class CVX_VornBladePresetManagerRef : public CVX_VornBladePresetManager {
public:
    explicit CVX_VornBladePresetManagerRef(CVX_VornBladePresetManager& owner) : owner_(owner) {}
    CVX_VornBladePresetManager& GetOwner() override { return owner_; }
    bool Load(const CVX_FilePath&, bool) override { return true; }
    bool Save(const CVX_FilePath&, bool) override { return true; }

private:
    CVX_VornBladePresetManager& owner_;
};
