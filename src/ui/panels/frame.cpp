/*
 * Draws the title bands above the sections and the column of icons beside them, turns clicks and
 * keys there into calls on the panel, and gives a single section a window of its own. Positions
 * come from the group list: both controls ask it which group lies at a given y and work out band
 * or icon from that. The list's on_change repaints view and side bar together, so a change of
 * arrangement or of window order has to end in a call of it. A floating window has a view and list
 * of its own, holding one group with one entry.
 */
#include "ui/panels/frame.h"

#include "resources/dialogs/panels.h"
#include "resources/icons.h"
#include "resources/strings/panels.h"
#include "ui/panels/panel.h"

#include <algorithm>

namespace {
constexpr COLORREF title_ground = theme::Gray(0xDE), side_bar_ground = CVX_ControlSplitBar::ground;

std::wstring TitleOf(const PanelEntry& entry)
{
    std::wstring title = ProgramText(entry.title);
    // Titles are drawn with DT_NOPREFIX, which would show both characters of an escaped ampersand.
    // "Fill && Line" therefore becomes "Fill & Line"; just the first pair is reduced.
    if (const size_t doubled = title.find(L"&&"); doubled != title.npos)
        title.erase(doubled, 1);
    return title;
}

} // namespace

// ---- The view ----

CVX_VornPropertiesParentView::CVX_VornPropertiesParentView(CVX_VornPropertiesUI4& panel, bool floating)
    : DrawnControl(L"WNDCLASS_CONTROLVORNPROPVIEW"), list(*this, floating), panel_(panel)
{
    takes_focus_ = false;
    // The side bar lights the icons of sections in front, so it is out of date whenever the list
    // is.
    list.on_change = [this] {
        Invalidate();
        panel_.GetSideBar().Invalidate();
    };
}

void CVX_VornPropertiesParentView::OnPaint(HDC dc)
{
    const int width = GetWidth();
    theme::FillArea(dc, GetClientRect(), GetSysColor(COLOR_MENU));
    SelectObject(dc, GetDefaultFont());
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, theme::PaletteOn(title_ground).text);
    for (const auto& group : list.Groups()) {
        const int top = group->top, bottom = top + PanelGroup::title_height;
        theme::FillArea(dc, {0, top, width, bottom}, title_ground);
        // A group without an active section, as when its entries all float, keeps a plain band
        // without text or icon.
        if (const PanelEntry* entry = group->GetActive()) {
            DrawTextW(dc, TitleOf(*entry), RECT{8, top, width - 26, bottom},
                      DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
            // The icon takes the strip from 24 to 8 pixels left of the right edge. The mouse
            // handlers test for the same two numbers, so they have to change together.
            icons_.Draw(dc, entry->floating ? icon::Dock : icon::Float, {width - 24, top, width - 8, bottom},
                        title_ground, IsEnabled());
        }
    }
}

void CVX_VornPropertiesParentView::OnSize(int, int)
{
    // This lays out each group anew and ends in on_change, which also repaints the bands at their
    // new width.
    list.FitToHeight();
}

void CVX_VornPropertiesParentView::OnLButtonDown(int x, int y, UINT)
{
    if (x >= GetWidth() - 24 && x <= GetWidth() - 8)
        ToggleFloatingAt(y);
}

// On the icon the first click has done it already, and another section stands there now.
void CVX_VornPropertiesParentView::OnLButtonDblClk(int x, int y, UINT)
{
    if (x < GetWidth() - 24 || x > GetWidth() - 8)
        ToggleFloatingAt(y);
}

void CVX_VornPropertiesParentView::OnMouseMove(int x, int y, UINT)
{
    const PanelGroup* group = list.GroupAt(y);
    const bool is_on_icon = x >= GetWidth() - 24 && x <= GetWidth() - 8 && group && group->GetActive() &&
                            y < group->top + PanelGroup::title_height;
    const TextId tip = list.floating ? text::BackIntoThePanel : text::InAWindowOfItsOwn;
    // The tooltip is set just when the mouse enters or leaves the icon, not on each move within
    // it. An empty text stands for no tip.
    if (std::exchange(has_tip_, is_on_icon) != is_on_icon)
        tooltips_.AddTooltip(*this, is_on_icon ? ProgramText(tip) : L"");
}

void CVX_VornPropertiesParentView::ToggleFloatingAt(int y)
{
    // Everything in this list shares one state, so the wanted state is the opposite of the list's
    // own. A y below the title band, or in a group that shows nothing, has no effect.
    const PanelGroup* group = list.GroupAt(y);
    if (group && group->GetActive() && y < group->top + PanelGroup::title_height)
        panel_.SetFloating(group->GetActive()->id, !list.floating);
}

HBRUSH CVX_VornPropertiesParentView::GetChildrenGround() const
{
    return panel_.GetSection(SectionId::Document).GetBackgroundBrush();
}

// ---- The side bar ----

CVX_VornPropSideBarUI::CVX_VornPropSideBarUI(CVX_VornPropertiesUI4& panel, CVX_VornPropGroupList& docked)
    : DrawnControl(L"WNDCLASS_CONTROLVORNPROPSIDEBAR"), panel_(panel), docked_(docked)
{
    takes_focus_ = false;
}

void CVX_VornPropSideBarUI::OnPaint(HDC dc)
{
    const int width = GetWidth();
    theme::FillArea(dc, GetClientRect(), theme::Gray(0));
    // Starting at 1, 1 leaves a black line of one pixel at the left and at the top.
    theme::FillArea(dc, {1, 1, width, GetHeight()}, side_bar_ground);
    for (const auto& group : docked_.Groups()) {
        for (size_t i = 0; i < group->entries.size(); i++) {
            const PanelEntry* entry = group->entries[i];
            const int top = group->GetIconTop(i);
            // The plate reaches 3 pixels beyond the icon above and below. In a group at top 0 the
            // first icon starts at 22, so its plate runs from 19 to 57; the next starts at 61,
            // which leaves 4 pixels between them.
            const CVX_Rect place{4, top - 3, width - 3, top + PanelGroup::icon_size + 3};
            if (const bool lit = panel_.IsInFront(*entry); lit || entry == hot_)
                theme::FillRounded(dc, place, lit ? theme::Ground : theme::Field, 4);
            icons_.Draw(dc, entry->icon, place, side_bar_ground, IsEnabled());
            theme::DrawFlatButton(dc, place, {.focused = entry == focused_, .ground = side_bar_ground}, false);
        }
    }
}

PanelGroup* CVX_VornPropSideBarUI::BandAt(int y) const
{
    // The band is the last 8 pixels of a group: with top 0 and height 200 it covers y 192 to 199.
    PanelGroup* group = docked_.GroupAt(y);
    return group && y >= group->GetBottom() - PanelGroup::band_height ? group : nullptr;
}

PanelEntry* CVX_VornPropSideBarUI::EntryAt(int y) const
{
    const PanelGroup* group = docked_.GroupAt(y);
    return group ? group->EntryAt(y) : nullptr;
}

void CVX_VornPropSideBarUI::OnLButtonDown(int, int y, UINT)
{
    if (const PanelEntry* entry = EntryAt(y)) {
        panel_.ShowSection(entry->id);
    } else if (const PanelGroup* group = BandAt(y)) {
        SetCapture();
        // The group is remembered by its top and looked up again on each move, so no pointer to it
        // is held during the drag.
        dragged_top_ = group->top;
        // With height 200 and a grab at y 195 this is 5. Moving the mouse to 215 then asks for a
        // height of 220, so the band keeps its distance from the mouse.
        grab_height_ = group->height - y;
    }
}

void CVX_VornPropSideBarUI::OnLButtonDblClk(int, int y, UINT)
{
    if (PanelEntry* entry = EntryAt(y))
        docked_.SplitAt(*entry);
    else if (PanelGroup* group = BandAt(y))
        docked_.JoinWithNext(*group);
}

void CVX_VornPropSideBarUI::OnMouseMove(int, int y, UINT)
{
    // During a drag the hot icon stays as it was, and the mouse sets the height alone.
    if (!dragged_top_)
        SetHot(EntryAt(y));
    else if (PanelGroup* group = docked_.GroupAt(*dragged_top_))
        docked_.SetGroupHeight(*group, grab_height_ + y);
}

void CVX_VornPropSideBarUI::OnMouseLeave()
{
    SetHot(nullptr);
}

void CVX_VornPropSideBarUI::SetHot(const PanelEntry* entry)
{
    if (std::exchange(hot_, entry) == entry)
        return;
    tooltips_.AddTooltip(*this, entry ? TitleOf(*entry) : L"");
    Invalidate();
}

void CVX_VornPropSideBarUI::OnLButtonUp(int, int, UINT)
{
    // The drag isn't ended here but in OnCaptureLost, which also runs when something else takes
    // the capture away.
    if (dragged_top_)
        ReleaseCapture();
}

void CVX_VornPropSideBarUI::OnCaptureLost()
{
    dragged_top_.reset();
}

bool CVX_VornPropSideBarUI::OnSetCursor()
{
    if (!dragged_top_ && !BandAt(GetCursorPos().y))
        return false;
    SetCursor(LoadSystemCursor(IDC_SIZENS));
    return true;
}

void CVX_VornPropSideBarUI::OnFocus(bool gained)
{
    const PanelGroup& first = *docked_.Groups().front();
    // The keys start at the section shown in the first group, or at its first icon if none is
    // shown. There has to be at least one group, and it may not be empty.
    focused_ = !gained ? nullptr : first.GetActive() ? first.GetActive() : first.entries.front();
    Invalidate();
}

bool CVX_VornPropSideBarUI::OnKeyDown(UINT key)
{
    // The groups are strung together, so the arrows pass from the last icon of one group to the
    // first of the next.
    std::vector<const PanelEntry*> entries;
    for (const auto& group : docked_.Groups())
        entries.insert(entries.end(), group->entries.begin(), group->entries.end());
    if (key == VK_UP || key == VK_DOWN) {
        // The ends hold instead of wrapping round: of five icons, Down on index 4 gives 5, which
        // is clamped to 4 again.
        const auto index = std::ranges::find(entries, focused_) - entries.begin() + (key == VK_UP ? -1 : 1);
        focused_ = entries[std::clamp<ptrdiff_t>(index, 0, std::ssize(entries) - 1)];
    } else if (key == VK_RETURN || key == VK_SPACE) {
        // Giving the focus to the section calls OnFocus(false), which clears focused_, so the
        // entry is kept in a reference of its own.
        const PanelEntry& chosen = *focused_;
        panel_.ShowSection(chosen.id);
        if (chosen.section->HasTabStop()) // not all of it is disabled
            chosen.section->Focus();
    } else {
        return false;
    }
    Invalidate();
    return true;
}

// ---- A floating window ----

CVX_VornPropertiesSectionWindow4::CVX_VornPropertiesSectionWindow4(CVX_VornPropertiesUI4& panel, PanelEntry& entry,
                                                                   CVX_Window owner)
    : entry_(entry), view_(panel, true)
{
    constexpr int least_list_height = 360;
    CreateModeless(dialog::floating_section::Template, owner);
    SetText(TitleOf(entry));
    view_.Attach(dialog::floating_section::View, *this);
    const PanelGroup& group = view_.list.AddGroup(0, {&entry});
    // One entry needs 22 + 8 + 42 = 72 pixels, so the smallest height is 144.
    SetSmallestSize({160, 2 * group.GetMinimumHeight()});
    // The width is fitted to the section plus its scroll bar. A section that doesn't scroll has no
    // size of its own to go by and keeps the width of the template.
    if (entry.Scrolls())
        SetWidth(entry.section->GetSize().cx + PanelGroup::scroll_bar_width);
    SetHeight(entry.Scrolls() ? group.GetPreferredHeight() : least_list_height);
    CenterInWindow(owner);
}

void CVX_VornPropertiesSectionWindow4::ShowSection()
{
    // The view gets its size first, so that the section is laid out in the right place when it
    // moves in. If it is here already, Activate returns at once and the window just comes forward.
    view_.SetRect(GetClientRect());
    view_.list.FitToHeight();
    view_.list.Groups().front()->Activate(&entry_);
    BringForward();
}

void CVX_VornPropertiesSectionWindow4::ReleaseSection()
{
    Show(false);
    // This lets go of the section, so that a docked group can take it in. The window and its group
    // stay for the next ShowSection.
    view_.list.Groups().front()->Activate(nullptr);
}

void CVX_VornPropertiesSectionWindow4::BringForward()
{
    Show();
    BringToTop();
    view_.list.on_change();
}

// True if this window is visible, was activated later than the other, and overlaps it. Windows
// that just touch, one ending at x 300 where the other starts, don't count.
bool CVX_VornPropertiesSectionWindow4::Covers(const CVX_VornPropertiesSectionWindow4& other) const
{
    const CVX_Rect place = GetScreenRect(), below = other.GetScreenRect();
    return IsVisible() && raised_ > other.raised_ && place.left < below.right && place.right > below.left &&
           place.top < below.bottom && place.bottom > below.top;
}

void CVX_VornPropertiesSectionWindow4::OnSize(int width, int height)
{
    view_.SetRect({0, 0, width, height});
    view_.list.on_change();
}

// What lies over it, or under it, may be another window now.
bool CVX_VornPropertiesSectionWindow4::OnMove(int, int)
{
    view_.list.on_change();
    return false;
}

bool CVX_VornPropertiesSectionWindow4::OnActivate(bool active)
{
    // One counter serves all these windows, so the highest raised_ belongs to the one activated
    // last. A window that was never activated keeps 0.
    static int raises = 0;
    if (active)
        raised_ = ++raises;
    view_.list.on_change();
    return false;
}

bool CVX_VornPropertiesSectionWindow4::OnClose()
{
    // The section stays embedded in the hidden window; ReleaseSection is what takes it out.
    Show(false);
    view_.list.on_change();
    return true;
}
