/*
 * Lays out, scrolls, draws and hit-tests two rows of tabs, one for the projects and one for the
 * current project's pages. A change in the workspace or a new size calls MeasureTabs, which
 * collects the names and hands them to LayOutTabs. This stores the right edges without the scroll,
 * and drawing and mouse handling subtract or add the scroll when they use them. Clicks are passed
 * to the workspace. A press on a page tab is kept in press_ until the mouse capture is lost.
 */
#include "ui/main_window/bars/tab_bars.h"

#include "resources/strings/main_window.h"
#include "ui/canvas/control_mat.h"
#include "ui/command_ids.h"
#include "ui/toolkit/controls/menu_button.h"
#include "undo/project_history.h"

#include <algorithm>
#include <cairo.h>
#include <climits>

namespace {

using theme::Gray;

constexpr COLORREF frame_color = Gray(100), ink = Gray(0x10);
constexpr UINT one_line = DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX;
constexpr int name_left = 6;

int MeasureText(std::wstring_view text)
{
    // The screen's context serves for measuring, so no paint needs to be under way. The font must
    // be the one PrepareText selects, or the tabs would not fit their names.
    const HDC dc = GetDC(nullptr);
    SelectObject(dc, GetDefaultFont());
    const int width = GetTextExtentPoint32W(dc, text).cx;
    ReleaseDC(nullptr, dc);
    return width;
}

void PrepareText(HDC dc)
{
    SelectObject(dc, GetDefaultFont());
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, ink);
}

} // namespace

// ---- Both ----

TabBar::TabBar(const wchar_t* window_class, CVX_VornWorkspaceUI& workspace, Changes shown)
    : DrawnControl(window_class), workspace_(workspace), watch_(workspace, shown, [this](Changes) { MeasureTabs(); })
{
    takes_focus_ = false;
}

void TabBar::LayOutTabs(const std::vector<std::wstring>& names, int current, int room, int beside_name)
{
    // A floor for the shortening only: a name that is narrower by itself keeps its own width.
    // Where the floor is reached, the row may become longer than the room and has to scroll.
    constexpr int shortest_name = 60; // less tells nothing
    room_ = room;
    std::vector<int> widths;
    for (const std::wstring& name : names)
        widths.push_back(MeasureText(name));

    std::vector<int> sorted = widths;
    std::ranges::sort(sorted);
    int remaining = static_cast<int>(names.size()), longest = INT_MAX;
    room -= remaining * beside_name;
    // Goes from the shortest name up and gives each its full width while that is within an equal
    // share of what is left; the first that is not sets the common limit for the rest. With a room
    // of 360, 20 beside each name and names of 40, 100 and 300, 300 is left for names: 40 fits the
    // share of 100, 100 fits the share of 130, and 300 is cut to the remaining 160. The divisor
    // stays at least 1, as it falls by one per name, and no names means no turn of the loop.
    for (const int width : sorted) {
        if (width > room / remaining) {
            longest = std::max(room / remaining, shortest_name);
            break;
        }
        room -= width;
        remaining--;
    }

    names_ = names;
    edges_.clear();
    int end = 0;
    // Running sums: the example above gives the edges 60, 180 and 360.
    for (const int width : widths)
        edges_.push_back(end += std::min(width, longest) + beside_name);
    const CVX_Rect tab = current >= 0 ? GetTabRect(current) : CVX_Rect();
    // Scrolls just far enough to show the current tab. In a room of 360, a tab from 300 to 420
    // moves the row by 60, and one that starts at -30 moves it by -30. A tab wider than the room
    // stops at its left edge, so that its name can be read from the start. Without a current tab
    // the move is 0, which still fits the old scroll to the new length.
    Scroll(std::min(std::max(tab.right - room_, 0), tab.left));
}

void TabBar::Scroll(int pixels)
{
    const int beyond = edges_.empty() ? 0 : edges_.back() - room_;
    // The lower limit comes last, because beyond is negative when all tabs fit; the row then
    // stands at 0.
    scrolled_ = std::max(std::min(scrolled_ + pixels, beyond), 0);
    Invalidate();
}

bool TabBar::OnMouseWheel(int turn, UINT)
{
    // One notch of the wheel, 120 in Windows, moves the row by 60 pixels; a positive turn goes
    // back towards the first tabs.
    Scroll(-turn / 2);
    return true;
}

CVX_Rect TabBar::GetTabRect(int index) const
{
    // The index must be that of an existing tab. The rectangle is in the bar's coordinates, so its
    // left side is negative for a tab that is partly scrolled out.
    return {(index ? edges_[index - 1] : 0) - scrolled_, 0, edges_[index] - scrolled_, GetHeight()};
}

int TabBar::GetEnd() const
{
    return edges_.empty() ? 0 : std::min(edges_.back() - scrolled_, room_);
}

int TabBar::FindTab(int x) const
{
    // Takes the first edge that lies beyond the point, so a pixel on an edge belongs to the next
    // tab: with edges 60, 180 and 360 and a scroll of 20, x = 40 falls on 60 and gives tab 1.
    return x < GetEnd() ? static_cast<int>(std::ranges::upper_bound(edges_, x + scrolled_) - edges_.begin())
                        : GetTabCount();
}

void TabBar::DrawName(HDC dc, int index, int beside_name) const
{
    const CVX_Rect tab = GetTabRect(index);
    // The width comes to that of the laid out name plus one pixel; a shortened name ends in dots
    // there.
    const CVX_Rect area{tab.left + name_left, tab.top, tab.right + name_left - beside_name + 1, tab.bottom};
    DrawTextW(dc, names_[index], area, one_line | DT_END_ELLIPSIS);
}

void TabBar::OnMouseMove(int x, int, UINT)
{
    const int tab = FindTab(x);
    const std::wstring name = tab < GetTabCount() ? names_[tab] : L"";
    // The tooltip is set only when the name under the pointer changes, not with each move of the
    // mouse.
    if (std::exchange(tip_, name) != name)
        tooltips_.AddTooltip(*this, name);
}

// ---- Projects ----

namespace {

constexpr int beside_project_name = 28;

} // namespace

CVX_VornControlProjectBar::CVX_VornControlProjectBar(CVX_VornWorkspaceUI& workspace)
    : TabBar(L"WNDCLASS_CONTROLVORNPROJECTBAR", workspace, Change::Projects | Change::History)
{
}

void CVX_VornControlProjectBar::MeasureTabs()
{
    std::vector<std::wstring> names;
    int current = -1;
    for (const std::unique_ptr<CVX_VornProject>& project : workspace_.GetDataList().Projects()) {
        if (project.get() == workspace_.GetCurrentProject())
            current = static_cast<int>(names.size());
        // The star is part of the measured name, so the tabs must be laid out again when a project
        // becomes unsaved or is saved; that is why the bar watches Change::History too.
        names.push_back((HistoryOf(*project).HasUnsavedChanges() ? L"* " : L"") + project->title.ToStdString());
    }
    LayOutTabs(names, current, GetWidth(), beside_project_name);
}

void CVX_VornControlProjectBar::OnPaint(HDC dc)
{
    constexpr int slant = 12;
    constexpr double current_gray = 215 / 255.0;
    const auto& projects = workspace_.GetDataList().Projects();
    theme::FillArea(dc, GetClientRect(), Gray(17));
    PrepareText(dc);
    // The edges date from the last layout while the list is read now. The smaller count keeps the
    // index valid for both.
    for (int index = 0; index < std::min<int>(GetTabCount(), static_cast<int>(projects.size())); index++) {
        const CVX_Rect tab = GetTabRect(index);
        const bool is_current = projects[index].get() == workspace_.GetCurrentProject();
        // The current tab gets this ground too, to show beside its slanted side, unless it is the
        // last one, where the bar's dark ground stands there. The other tabs leave their last
        // pixel column dark as a divider.
        if (!is_current || index + 1 < GetTabCount())
            theme::FillArea(dc, {tab.left, 2, tab.right - !is_current, tab.bottom}, Gray(149));
        if (is_current) {
            cairo_t* cairo = DcCairo(dc);
            // Cairo centres a line on its coordinates, so at half pixels a line of width 1 fills
            // one pixel column or row instead of blurring over two.
            cairo_move_to(cairo, tab.left - 0.5, tab.bottom);
            cairo_line_to(cairo, tab.left - 0.5, 1.5);
            cairo_line_to(cairo, tab.right - slant - 0.5, 1.5);
            cairo_line_to(cairo, tab.right - 0.5, tab.bottom);
            cairo_set_source_rgb(cairo, current_gray, current_gray, current_gray);
            // Preserving keeps the path for the outline; a plain fill would clear it and leave
            // nothing to stroke.
            cairo_fill_preserve(cairo);
            cairo_set_source_rgb(cairo, 0, 0, 0);
            cairo_set_line_width(cairo, 1);
            cairo_stroke(cairo);
        }
        DrawName(dc, index, beside_project_name);
    }
    theme::DrawFrame(dc, GetClientRect(), frame_color);
}

void CVX_VornControlProjectBar::OnLButtonDown(int x, int, UINT)
{
    workspace_.GetMatUI().Focus();
    workspace_.ActivateProject(FindTab(x));
}

// ---- Pages ----

namespace {

constexpr int beside_page_name = 44, close_box_width = 18;

} // namespace

CVX_VornControlPageBar::CVX_VornControlPageBar(CVX_VornWorkspaceUI& workspace)
    : TabBar(L"WNDCLASS_CONTROLVORNPAGEBAR", workspace, Change::Pages | Change::Page)
{
}

void CVX_VornControlPageBar::MeasureTabs()
{
    std::vector<std::wstring> names;
    int current = -1;
    if (const CVX_VornProject* project = workspace_.GetCurrentProject()) {
        for (const std::unique_ptr<CVX_VornPage>& page : project->Pages()) {
            if (page.get() == workspace_.GetCurrentPage())
                current = static_cast<int>(names.size());
            names.push_back(page->GetName().ToStdString());
        }
    }
    // Must be known before the layout, which gets the width less the button. As the visible tabs
    // end within that room, the button right after them stays in view however many pages there
    // are.
    button_width_ = 24 + MeasureText(ProgramText(text::NewPage)) + 8;
    LayOutTabs(names, current, GetWidth() - button_width_, beside_page_name);
}

void CVX_VornControlPageBar::DrawTab(HDC dc, int index, const CVX_VornPage& page) const
{
    const CVX_Rect tab = GetTabRect(index);
    const bool is_current = &page == workspace_.GetCurrentPage();
    if (is_current)
        FillTwoTone(dc, tab, 235, 215);
    // The first tab's frame starts one pixel further in, since the frame of the whole bar covers
    // column 0. For later tabs the divider of the tab before has already taken its own column.
    theme::DrawFrame(dc, {tab.left + !index, 1, tab.right - 1, tab.bottom - 1}, Gray(is_current ? 255 : 175));
    theme::FillArea(dc, {tab.right - 1, 0, tab.right, tab.bottom}, frame_color);
    DrawName(dc, index, beside_page_name);

    // All this fits into the 44 pixels beside the name: the name ends 37 pixels before the tab's
    // right side, the swatch runs from 32 to 24 before it, and the close box takes the last 18.
    const CVX_Rect swatch{tab.right - 32, 6, tab.right - 24, tab.bottom - 6};
    theme::FillArea(dc, swatch, Gray(0));
    theme::FillArea(dc, {swatch.left + 1, swatch.top + 1, swatch.right - 1, swatch.bottom - 1},
                    page.GetColor().ToColorRef());
    DrawIconEx(dc, tab.right - close_box_width, tab.bottom / 2 - 8, close_icon_.Get());
}

void CVX_VornControlPageBar::DrawAddButton(HDC dc) const
{
    const CVX_Rect button{GetEnd(), 1, GetEnd() + button_width_, GetHeight() - 1};
    theme::FillArea(dc, button, Gray(180));
    theme::DrawFrame(dc, button, Gray(255));
    DrawIconEx(dc, button.left + 5, GetHeight() / 2 - 8, add_icon_.Get());

    LOGFONTW description;
    GetObjectW(GetDefaultFont(), description);
    description.lfItalic = true;
    const HFONT italic = CreateFontIndirectW(description);
    const HFONT upright = SelectObject(dc, italic);
    DrawTextW(dc, ProgramText(text::NewPage), {button.left + 25, 0, button.right, GetHeight()}, one_line);
    // The old font goes back first, because a font must not be deleted while it is selected into a
    // device context.
    SelectObject(dc, upright);
    DeleteObject(italic);
}

void CVX_VornControlPageBar::OnPaint(HDC dc)
{
    FillTwoTone(dc, GetClientRect());
    PrepareText(dc);
    if (const CVX_VornProject* project = workspace_.GetCurrentProject()) {
        for (int index = 0; index < std::min<int>(GetTabCount(), static_cast<int>(project->Pages().size())); index++)
            DrawTab(dc, index, *project->Pages()[index]);
    }
    DrawAddButton(dc);
    theme::DrawFrame(dc, GetClientRect(), frame_color);
    if (press_ && press_->drop) {
        // The mark stands where the page would land, at the left side of the tab it would precede
        // or behind the last one. It stays 4 pixels wide at the left end, where x = 0 gives 0 to
        // 4.
        const int x = *press_->drop < GetTabCount() ? GetTabRect(*press_->drop).left : GetEnd();
        theme::FillArea(dc, {std::max(x - 2, 0), 0, std::max(x + 2, 4), GetHeight()}, theme::Accent);
    }
}

void CVX_VornControlPageBar::OnLButtonDown(int x, int y, UINT)
{
    workspace_.GetMatUI().Focus();
    const int tab = FindTab(x);
    // Beyond the tabs only the width of the add button reacts; the empty rest of the bar does
    // nothing.
    if (tab == GetTabCount()) {
        if (x < GetEnd() + button_width_)
            workspace_.RunCommand(command::AddPage);
        return;
    }
    // Selected first, because the commands are given no page, so the clicked one has to be current
    // before DeletePage runs.
    workspace_.SelectPage(tab);
    if (x >= GetTabRect(tab).right - close_box_width) {
        workspace_.RunCommand(command::DeletePage);
        return;
    }
    // With the capture, moves and the release arrive even when the pointer has left the bar.
    SetCapture();
    press_ = {tab, {x, y}};
}

void CVX_VornControlPageBar::OnLButtonDblClk(int x, int, UINT)
{
    if (const int tab = FindTab(x); tab < GetTabCount()) {
        workspace_.SelectPage(tab);
        workspace_.RunCommand(command::PageProperties);
    }
}

int CVX_VornControlPageBar::HitTestDrop(int x) const
{
    const int index = FindTab(x);
    if (index == GetTabCount())
        return index;
    const CVX_Rect tab = GetTabRect(index);
    // The nearer side of the tab decides. On tab 1 from 100 to 200, x = 130 gives 1, in front of
    // it, and x = 170 gives 2, behind it.
    return tab.right - x >= tab.Width() / 2 ? index : index + 1;
}

void CVX_VornControlPageBar::OnMouseMove(int x, int y, UINT keys)
{
    TabBar::OnMouseMove(x, y, keys);
    // A press becomes a drag only after a move of more than one pixel, so a slightly shaky click
    // moves no page. Once drop is set, each further move counts.
    if (!press_ || (!press_->drop && std::abs(x - press_->at.x) <= 1 && std::abs(y - press_->at.y) <= 1))
        return;
    press_->drop = HitTestDrop(x);
    Invalidate();
}

void CVX_VornControlPageBar::OnLButtonUp(int, int, UINT)
{
    // Copied, because releasing the capture leads to OnCaptureLost, which resets press_ before the
    // drop is read below.
    const std::optional<Press> press = press_;
    if (!press)
        return;
    ReleaseCapture();
    // Two places leave the page where it is: page 2 dropped in front of page 2 or of page 3.
    if (press->drop && *press->drop != press->tab && *press->drop != press->tab + 1)
        workspace_.MovePage(press->tab, *press->drop);
}

void CVX_VornControlPageBar::OnCaptureLost()
{
    // The one place where a press ends, be it by release or because another window took the
    // capture; in that case no page is moved. The repaint removes the drop mark.
    press_.reset();
    Invalidate();
}
