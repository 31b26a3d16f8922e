// The properties panel at the right of the main window: its six sections, docked in groups or floating.
//
// groups.h         groups that split, join and resize
// frame.h          side bar, title bands and floating windows
// *_section.cpp    what each section shows and edits
// layers_list.h    the tree of layers, with layer_rows.h and layer_commands.h
#pragma once

#include "ui/panels/frame.h"

#include <array>

struct CVX_VornWorkspaceLayout;

class CVX_VornPropertiesUI4 {
public:
    explicit CVX_VornPropertiesUI4(CVX_VornWorkspaceUI& workspace); // before its window is made
    ~CVX_VornPropertiesUI4();

    // To items of the workspace's template. `widen` moves the panel's left edge.
    void Attach(ItemId split_bar, ItemId view, ItemId side_bar, std::function<void(int pixels)> widen);

    // ---- Sections ----

    PropertySection& GetSection(SectionId id) { return *EntryOf(id).section; }
    bool IsInFront(const PanelEntry& entry) const; // in its group, or among the floating windows
    void ShowSection(SectionId id);                // in its group, or in its window
    void SetFloating(SectionId id, bool floating);
    bool HoldsFocus() const; // also in a floating window
    void RefreshAll();       // it does so by itself after each change

    // ---- Layouts ----

    void RelayoutGroups(); // Basic: one group
    void SplitOffLayers(); // Advanced: the layers below the rest
    void LoadLayout(const CVX_VornWorkspaceLayout& layout);
    void SaveLayout(CVX_VornWorkspaceLayout& layout) const;

    CVX_VornPropSideBarUI& GetSideBar() { return side_bar_; }
    const CVX_VornPropGroupList& GetDockedGroups() const { return view_.list; }

private:
    static constexpr size_t section_count = 6;
    static size_t IndexOf(SectionId id) { return static_cast<size_t>(id) - static_cast<size_t>(SectionId::Document); }
    PanelEntry& EntryOf(SectionId id) { return entries_[IndexOf(id)]; }
    PanelGroup& GroupOf(SectionId id) { return *view_.list.GroupOf(EntryOf(id)); }
    bool IsCovered(const CVX_VornPropertiesSectionWindow4& window) const; // by another floating one

    void OnChanges(Changes changes);
    void FollowWork(bool is_selected); // else another tool was chosen
    void FollowSelection(bool from_any_section);
    void RefreshEntries();
    void EnableSections(bool enabled);

    CVX_VornWorkspaceUI& workspace_;
    std::array<std::unique_ptr<PropertySection>, section_count> sections_;
    std::array<PanelEntry, section_count> entries_;
    CVX_VornPropertiesParentView view_{*this, false};
    CVX_VornPropSideBarUI side_bar_{*this, view_.list};
    CVX_VornControlPropertiesSplitBar split_bar_;
    std::array<std::unique_ptr<CVX_VornPropertiesSectionWindow4>, section_count> windows_; // once they have floated
    const PanelEntry* before_text_ = nullptr; // the section that the one of texts took the place of
    bool selected_in_list_ = false;           // the layers list stays in front of the user who works in it
    std::optional<ChangeWatch> watch_;
};
