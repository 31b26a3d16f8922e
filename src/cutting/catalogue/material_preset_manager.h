// The material presets of one model.
#pragma once

#include "cutting/catalogue/material_preset.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

class CVX_FilePath;

// Lists show the presets as one, by an index: the model's own, the custom cut preset, the custom draw preset, then the
// user's. Presets that are added show after RefreshLists.
class CVX_VornCutMaterialPresetManager {
public:
    CVX_VornCutMaterialPresetManager();
    virtual ~CVX_VornCutMaterialPresetManager() = default;
    CVX_VornCutMaterialPresetManager(const CVX_VornCutMaterialPresetManager&) = delete;
    CVX_VornCutMaterialPresetManager& operator=(const CVX_VornCutMaterialPresetManager&) = delete;

    // The user's presets are added and removed there: it reaches all holders, and is the one that is saved.
    virtual CVX_VornCutMaterialPresetManager& GetOwner() { return *this; }

    // Changing the lists. Pointers to presets stay valid until the preset is removed.
    CVX_VornCutMaterialPreset& AddBuiltIn(const CVX_VornCutMaterialPreset& preset, bool select);
    enum class AddFlag { for_all_holders = 1, mark_modified = 2, unique_name = 4 };
    using enum AddFlag;
    CVX_VornCutMaterialPreset& AddUser(const CVX_VornCutMaterialPreset& preset, Flags<AddFlag> flags); // from Z to A
    bool RemoveUserAt(int index); // among the user's that are shown; from all holders
    // A preset of the user's takes the values and the type of another, in all holders. It keeps its name.
    void ReplaceUser(const CVX_VornCutMaterialPreset& old, const CVX_VornCutMaterialPreset& values);
    void Clear();

    // What the lists show
    void RefreshLists(); // once presets were added
    // The same presets, which must outlive this. What is selected and set by hand stays its own.
    void ShowPresetsOf(const CVX_VornCutMaterialPresetManager& other);

    // The preset in use
    CVX_VornCutMaterialPreset* GetCurrent(int* index = nullptr);
    void SetCurrent(CVX_VornCutMaterialPreset* preset); // one that is not shown selects the custom one of its type
    CVX_VornCutMaterialPreset& SelectAt(int index);     // the custom cut preset when there is none

    // By index. Null or -1 when there is none.
    CVX_VornCutMaterialPreset* GetAt(int index);
    CVX_VornCutMaterialPreset* GetBuiltInAt(int index);
    CVX_VornCutMaterialPreset* GetUserAt(int index);
    int GetBuiltInCount() const { return static_cast<int>(shown_built_in_.size()); } // the custom cut preset's index
    int GetCustomDrawIndex() const { return GetBuiltInCount() + 1; }
    int GetFirstUserIndex() const { return GetBuiltInCount() + 2; }
    int GetUserCount() const { return static_cast<int>(shown_user_.size()); }
    int IndexOf(const CVX_VornCutMaterialPreset* preset) const;

    int FindStored(const CVX_VornCutMaterialPreset& preset); // one that a document kept; -1: there is none like it

    // Searching what is shown. Null leaves `index` as it was.
    CVX_VornCutMaterialPreset* FindByName(std::wstring_view name, int* index = nullptr); // not among the user's
    CVX_VornCutMaterialPreset* FindUserByName(std::wstring_view name, int* index = nullptr);
    CVX_VornCutMaterialPreset* FindFirstDraw(int* index = nullptr);
    // With the type of the probe and the main values that it carries
    enum class MatchFlag { some_values = 2, same_name = 0x10000 };
    using enum MatchFlag;
    CVX_VornCutMaterialPreset* FindMatching(const CVX_VornCutMaterialPreset* probe, Flags<MatchFlag> flags,
                                            int* index = nullptr);
    CVX_VornCutMaterialPreset* FindMatchingOrCustom(const CVX_VornCutMaterialPreset* probe, Flags<MatchFlag> flags,
                                                    int* index = nullptr);
    // In all presets, shown or not
    enum class List { built_in_list = 1, user_list = 2 };
    using enum List;
    CVX_VornCutMaterialPreset* FindInLists(std::wstring_view name, Flags<List> lists);

    // The user's presets in a file
    virtual bool Load(const CVX_FilePath& path, bool clear_first);
    virtual bool Save(const CVX_FilePath& path, bool force); // nothing to do when nothing was modified
    void Update(const CVX_FilePath& path); // with what another copy of the program has saved there

    CVX_VornCutMaterialPreset custom_cut, custom_draw; // follow what the user sets by hand

private:
    friend class CVX_VornCutMaterialPresetManagerRef;
    using Presets = std::vector<std::unique_ptr<CVX_VornCutMaterialPreset>>;
    using Shown = std::vector<CVX_VornCutMaterialPreset*>;

    void RemoveUser(const CVX_VornCutMaterialPreset& preset);
    CVX_VornCutMaterialPreset& Select(CVX_VornCutMaterialPreset& preset);
    CVX_VornCutMaterialPreset* AnswerAt(int index, int* out);

    PresetReference<CVX_VornCutMaterialPreset> current_;
    Presets built_in_, user_;
    Shown shown_built_in_, shown_user_;
    std::wstring set_name_;
    bool modified_ = false;
    std::vector<CVX_VornCutMaterialPresetManager*> other_holders_;
};

// Of a second holder, with lists of its own: it gets a copy of each preset of the user's.
class CVX_VornCutMaterialPresetManagerRef : public CVX_VornCutMaterialPresetManager {
public:
    explicit CVX_VornCutMaterialPresetManagerRef(CVX_VornCutMaterialPresetManager& owner);
    ~CVX_VornCutMaterialPresetManagerRef() override;
    CVX_VornCutMaterialPresetManager& GetOwner() override { return owner_; }
    bool Load(const CVX_FilePath&, bool) override { return true; }
    bool Save(const CVX_FilePath&, bool) override { return true; }

private:
    CVX_VornCutMaterialPresetManager& owner_;
};
