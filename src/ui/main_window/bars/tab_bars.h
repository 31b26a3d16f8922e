// The tabs of the open projects above the canvas, and those of the current project's pages below it.
#pragma once

#include "resources/icons.h"
#include "ui/toolkit/controls/tooltips.h"
#include "ui/toolkit/drawn_control.h"
#include "ui/toolkit/program_icon.h"
#include "ui/workspace/workspace.h"

// A row of tabs as wide as their names. Where they don't fit, the longest names are shortened, and then the row
// scrolls: with the wheel, and to the current tab.
class TabBar : public DrawnControl {
public:
    CVX_Rect GetTabRect(int index) const;

protected:
    TabBar(const wchar_t* window_class, CVX_VornWorkspaceUI& workspace, Changes shown);

    virtual void MeasureTabs() = 0; // by LayOutTabs
    void LayOutTabs(const std::vector<std::wstring>& names, int current, int room, int beside_name);
    bool OnAttach() override { return tooltips_.CreateTooltipWindow(*this); }
    void OnSize(int, int) override { MeasureTabs(); }

    int GetTabCount() const { return static_cast<int>(edges_.size()); }
    int GetEnd() const;       // of those that are seen
    int FindTab(int x) const; // their count beyond the last one
    void DrawName(HDC dc, int index, int beside_name) const;
    void OnMouseMove(int x, int y, UINT keys) override; // the tip has the whole name
    bool OnMouseWheel(int turn, UINT keys) override;

    CVX_VornWorkspaceUI& workspace_;

private:
    void Scroll(int pixels);

    std::vector<std::wstring> names_;
    std::vector<int> edges_; // the right ones
    int room_ = 0, scrolled_ = 0;
    std::wstring tip_;
    Tooltips tooltips_;
    ChangeWatch watch_;
};

class CVX_VornControlProjectBar : public TabBar {
public:
    explicit CVX_VornControlProjectBar(CVX_VornWorkspaceUI& workspace);

protected:
    void MeasureTabs() override;
    void OnPaint(HDC dc) override;
    void OnLButtonDown(int x, int y, UINT keys) override;
};

class CVX_VornControlPageBar : public TabBar {
public:
    explicit CVX_VornControlPageBar(CVX_VornWorkspaceUI& workspace);

protected:
    void MeasureTabs() override;
    void OnPaint(HDC dc) override;
    void OnLButtonDown(int x, int y, UINT keys) override;
    void OnLButtonDblClk(int x, int y, UINT keys) override;
    void OnMouseMove(int x, int y, UINT keys) override;
    void OnLButtonUp(int x, int y, UINT keys) override;
    void OnCaptureLost() override;

private:
    void DrawTab(HDC dc, int index, const CVX_VornPage& page) const;
    void DrawAddButton(HDC dc) const;
    int HitTestDrop(int x) const; // the page in front of which it would land

    struct Press {
        int tab;
        POINT at;
        std::optional<int> drop{}; // once it is a drag
    };
    std::optional<Press> press_;
    int button_width_ = 0;
    ProgramIcon close_icon_{icon::ClosePage}, add_icon_{icon::AddPage};
};
