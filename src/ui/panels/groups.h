// How the sections are arranged: in groups, one below the other, each of which shows one of its sections.
#pragma once

#include "ui/panels/section.h"
#include "ui/toolkit/controls/scroll_bar.h"
#include "ui/toolkit/controls/split_bar.h"

class CVX_VornPropGroup;
class CVX_VornPropGroupList;

// One section, as the side bar knows it. It stays in its docked group while it floats.
struct CVX_VornPropSideBarUI_Entry {
    bool Scrolls() const { return id != SectionId::Layers; } // else it takes the size of its group

    SectionId id = SectionId::Document;
    IconId icon{};
    TextId title{};
    PropertySection* section = nullptr;
    bool floating = false;
};
using PanelEntry = CVX_VornPropSideBarUI_Entry;

// A title band, the section with its scroll bar, and a split band. Its windows lie in the list's host.
class CVX_VornPropGroup {
public:
    static constexpr int title_height = 22, band_height = 8, icon_size = 32, icon_gap = 10, scroll_bar_width = 20;

    explicit CVX_VornPropGroup(CVX_VornPropGroupList& list);
    ~CVX_VornPropGroup();

    int GetBottom() const { return top + height; }
    int GetMinimumHeight() const;
    int GetPreferredHeight() const; // at which none of its sections scrolls
    int GetIconTop(size_t index) const;
    PanelEntry* EntryAt(int y) const;

    PanelEntry* GetActive() const { return active_; }
    void Activate(PanelEntry* entry); // or none; a docked group takes its first docked entry for one that floats
    void Layout();

    int top = 0, height = 0;
    int wanted_height = 0; // it gets that back when there is room again
    std::vector<PanelEntry*> entries;

private:
    class Container : public DrawnControl {
    public:
        Container(CVX_VornPropGroup& group, CVX_Window parent);

    private:
        void OnPaint(HDC dc) override;
        bool OnWheelNotches(int notches, UINT modifiers) override;

        CVX_VornPropGroup& group_;
    };

    class SplitBar : public CVX_ControlSplitBar {
    public:
        explicit SplitBar(CVX_VornPropGroup& group) : CVX_ControlSplitBar(Orientation::Horizontal), group_(group) {}

    private:
        void OnDrag(int x, int y) override;

        CVX_VornPropGroup& group_;
    };

    void PlaceSection();

    CVX_VornPropGroupList& list_;
    PanelEntry* active_ = nullptr;
    Container container_;
    CVX_ControlScrollBar scroll_bar_;
    SplitBar split_bar_{*this};
};
using PanelGroup = CVX_VornPropGroup;

// The groups of the docked panel, or the one of a floating window. They fill the host, as far as their minimum allows.
class CVX_VornPropGroupList {
public:
    CVX_VornPropGroupList(CVX_Control& host_view, bool is_floating) : host(host_view), floating(is_floating) {}

    const std::vector<std::unique_ptr<PanelGroup>>& Groups() const { return groups_; }
    PanelGroup* GroupAt(int y) const;
    PanelGroup* GroupOf(const PanelEntry& entry) const;

    PanelGroup& AddGroup(size_t position, std::vector<PanelEntry*> entries);
    void SplitAt(PanelEntry& entry); // it and those after it become a group of their own
    void JoinWithNext(PanelGroup& group);
    void JoinAll();

    void SetGroupHeight(PanelGroup& group, int height); // the next group makes up for it
    void FitToHeight(); // as wanted: the last group takes what is left, and the lower ones shrink first

    CVX_Control& host;
    const bool floating;
    std::function<void()> on_change; // of what title bands and side bar show

private:
    size_t IndexOf(const PanelGroup& group) const;

    std::vector<std::unique_ptr<PanelGroup>> groups_;
};
