// The windows round the sections: the view with the title bands, the side bar with the icons, the floating windows.
#pragma once

#include "ui/panels/groups.h"
#include "ui/toolkit/controls/tooltips.h"
#include "ui/toolkit/window.h"

class CVX_VornPropertiesUI4;

// Holds the groups of one list, and draws their title bands.
class CVX_VornPropertiesParentView : public DrawnControl {
public:
    CVX_VornPropertiesParentView(CVX_VornPropertiesUI4& panel, bool floating);

    CVX_VornPropGroupList list;

private:
    bool OnAttach() override { return tooltips_.CreateTooltipWindow(*this); }
    void OnPaint(HDC dc) override;
    void OnSize(int width, int height) override;
    void OnLButtonDown(int x, int y, UINT keys) override;
    void OnLButtonDblClk(int x, int y, UINT keys) override;
    void OnMouseMove(int x, int y, UINT keys) override;
    HBRUSH GetChildrenGround() const override; // of the scroll bars
    void ToggleFloatingAt(int y);

    CVX_VornPropertiesUI4& panel_;
    IconSet icons_;
    Tooltips tooltips_;
    bool has_tip_ = false;
};

// The icons of each docked group, at the height of that group. A press leaves the focus where it is; by F6 it can come
// here, and the arrow keys go from icon to icon.
class CVX_VornPropSideBarUI : public DrawnControl {
public:
    CVX_VornPropSideBarUI(CVX_VornPropertiesUI4& panel, CVX_VornPropGroupList& docked);

private:
    bool OnAttach() override { return tooltips_.CreateTooltipWindow(*this); }
    void OnPaint(HDC dc) override;
    void OnLButtonDown(int x, int y, UINT keys) override;
    void OnLButtonDblClk(int x, int y, UINT keys) override;
    void OnLButtonUp(int x, int y, UINT keys) override;
    void OnMouseMove(int x, int y, UINT keys) override;
    void OnMouseLeave() override;
    void OnCaptureLost() override;
    bool OnSetCursor() override;
    void OnFocus(bool gained) override;
    bool OnKeyDown(UINT key) override;
    bool WantsKey(UINT key) const override { return key != VK_TAB && key != VK_ESCAPE; }
    PanelGroup* BandAt(int y) const;
    PanelEntry* EntryAt(int y) const;
    void SetHot(const PanelEntry* entry);

    CVX_VornPropertiesUI4& panel_;
    CVX_VornPropGroupList& docked_;
    IconSet icons_;
    Tooltips tooltips_;
    const PanelEntry* hot_ = nullptr;
    const PanelEntry* focused_ = nullptr; // while the keys are here
    std::optional<int> dragged_top_;      // of the group whose band is dragged
    int grab_height_ = 0;                 // its height, less the y at which it was grabbed
};

// Between canvas and panel.
class CVX_VornControlPropertiesSplitBar : public CVX_ControlSplitBar {
public:
    CVX_VornControlPropertiesSplitBar() : CVX_ControlSplitBar(Orientation::Vertical) {}

    std::function<void(int pixels)> on_drag; // to the left

private:
    void OnDrag(int x, int) override { on_drag(GetDragStart().x - x); }
};

// Closing only hides it; the section's icon brings it back.
class CVX_VornPropertiesSectionWindow4 : public CVX_Dialog {
public:
    CVX_VornPropertiesSectionWindow4(CVX_VornPropertiesUI4& panel, PanelEntry& entry, CVX_Window owner);

    void ShowSection();
    void ReleaseSection();
    void BringForward();
    bool Covers(const CVX_VornPropertiesSectionWindow4& other) const;

private:
    void OnSize(int width, int height) override;
    bool OnMove(int x, int y) override;
    bool OnActivate(bool active) override;
    bool OnClose() override;

    PanelEntry& entry_;
    CVX_VornPropertiesParentView view_;
    int raised_ = 0; // higher than that of all that lie behind it
};
