// The two lists of cutters: all that there are, and the user's own.
#pragma once

#include "cutting/catalogue/cutter.h"

#include <cstdint>
#include <string_view>
#include <vector>

class CVX_FilePath;
class CVX_RegistryKey;

// Cutters in the order of their names, one of them current. They belong to the program, not to the lists.
class CVX_VornCutterList {
public:
    static constexpr int32_t user_list = 0, catalogue = 100; // list ids

    static CVX_VornCutterList* Create(int32_t list_id); // null when there is one with that id

    const std::vector<CVX_VornCutter*>& GetCutters() const { return cutters_; }
    CVX_VornCutter* GetCurrent() const { return current_; }
    bool SetCurrent(CVX_VornCutter* cutter); // of the list, or null for none
    bool Add(CVX_VornCutter* cutter);        // false when it is there already
    bool Remove(CVX_VornCutter* cutter);     // the first cutter becomes current
    void Clear();
    void InsertSorted(CVX_VornCutter* cutter);
    CVX_VornCutter* FindByKey(std::wstring_view key) const;

    // Makes the cutters. Editions for one maker have that maker's alone.
    void BuildCatalogue(int32_t edition_bundle);
    void LoadPresetsOfAll(const CVX_FilePath& folder);

    // The user's list, of cutters from the catalogue
    void SaveToRegistry(CVX_RegistryKey& key) const;
    void LoadFromRegistry(CVX_RegistryKey& key);
    bool ImportCutterListFile(const CVX_FilePath& path); // left by an installer; deleted once it was read

private:
    explicit CVX_VornCutterList(int32_t list_id) : list_id_(list_id) {}
    friend CVX_VornCutterList* FindCutterList(int32_t list_id);

    int32_t list_id_;
    CVX_VornCutter* current_ = nullptr;
    std::vector<CVX_VornCutter*> cutters_;
};

CVX_VornCutterList* FindCutterList(int32_t list_id); // null when it was not created
void DestroyAllCutterLists();
