/*
 * Stacks the groups in the host from top to bottom and lays out each one's title band, section,
 * scroll bar and split band. Splitting, joining and dragging set wanted heights; FitToHeight turns
 * these into real heights and tops and has each group place its windows. A section's window can
 * sit in one container at a time, so Activate takes the old one out before it moves the new one
 * in. Both Activate and FitToHeight report through on_change, which therefore has to be set before
 * either is called.
 */
#include "ui/panels/groups.h"

#include <algorithm>

namespace {

constexpr int scroll_step = 20;

} // namespace

// ---- The windows of a group ----

PanelGroup::Container::Container(PanelGroup& group, CVX_Window parent)
    : DrawnControl(L"WNDCLASS_CONTROLVORNPROPVIEWCONTAINERVIEW"), group_(group)
{
    takes_focus_ = false;
    CreateIn(parent, {}, {}, {}, GetKind());
}

void PanelGroup::Container::OnPaint(HDC dc)
{
    theme::FillArea(dc, GetClientRect(), group_.active_ ? theme::PanelGround : theme::Gray(0));
}

bool PanelGroup::Container::OnWheelNotches(int notches, UINT)
{
    // One notch moves the section by 40 pixels. A notch away from the user is positive and has to
    // lower the position, hence the minus.
    group_.scroll_bar_.ScrollBy(-2 * scroll_step * notches);
    group_.PlaceSection();
    return true;
}

// The bar follows the mouse, so the point where it was grabbed stays under it.
void PanelGroup::SplitBar::OnDrag(int, int y)
{
    group_.list_.SetGroupHeight(group_, group_.height + y - GetDragStart().y);
}

// ---- A group ----

PanelGroup::CVX_VornPropGroup(CVX_VornPropGroupList& list) : list_(list), container_(*this, list.host)
{
    scroll_bar_.CreateInWindow(list.host, {}, {});
    scroll_bar_.SetLineStep(scroll_step);
    // The handler holds the address of this group. The list keeps its groups by unique_ptr, so
    // that address stays the same when the vector grows or shifts.
    scroll_bar_.position_event.AddHandler([this](long) { PlaceSection(); });
    split_bar_.Create({}, list.host);
    // A floating window has a single group, so there is nothing to divide.
    split_bar_.Enable(!list.floating);
}

PanelGroup::~CVX_VornPropGroup()
{
    if (active_) // or its window would end with the container
        active_->section->Unembed();
}

// Enough for all icons beside the group: three entries need 22 + 8 + 3 * 42 = 156 pixels.
int PanelGroup::GetMinimumHeight() const
{
    return title_height + band_height + static_cast<int>(entries.size()) * (icon_size + icon_gap);
}

int PanelGroup::GetPreferredHeight() const
{
    int tallest = 0;
    for (const PanelEntry* entry : entries)
        tallest = std::max(tallest, entry->section->GetSize().cy);
    return title_height + tallest + band_height;
}

int PanelGroup::GetIconTop(size_t index) const
{
    return top + title_height + static_cast<int>(index) * (icon_size + icon_gap);
}

PanelEntry* PanelGroup::EntryAt(int y) const
{
    // The gaps of 10 pixels between the icons belong to no entry.
    for (size_t i = 0; i < entries.size(); i++) {
        if (y >= GetIconTop(i) && y < GetIconTop(i) + icon_size)
            return entries[i];
    }
    return nullptr;
}

void PanelGroup::Activate(PanelEntry* entry)
{
    // In the docked list a floating entry can't be shown, since its section belongs to its window.
    // The first entry that is docked takes its place, or none if all of them float.
    if (entry && entry->floating && !list_.floating) {
        const auto docked = std::ranges::find(entries, false, &PanelEntry::floating);
        entry = docked == entries.end() ? nullptr : *docked;
    }
    // Without this, a click on the icon of the section shown would reload its controls and scroll
    // it back to the top.
    if (entry == active_)
        return;
    if (active_)
        active_->section->Unembed();
    active_ = entry;
    scroll_bar_.SetPos(0);
    if (entry) {
        // The controls are filled and the section laid out before it is shown, so it first appears
        // complete and in its place.
        entry->section->DataToControls();
        entry->section->MoveInto(container_);
    }
    Layout();
    if (entry)
        entry->section->ShowInactive();
    container_.Invalidate();
    list_.on_change();
}

void PanelGroup::Layout()
{
    // An empty group keeps its scroll bar too, with a range of 0.
    const bool scrolls = !active_ || active_->Scrolls();
    const int width = list_.host.GetWidth();
    const CVX_Rect inside{0, top + title_height, std::max(0, width - (scrolls ? scroll_bar_width : 0)),
                          GetBottom() - band_height};
    container_.SetRect(inside);
    scroll_bar_.SetRect({inside.right, inside.top, width, inside.bottom});
    scroll_bar_.Show(scrolls);
    split_bar_.SetRect({0, inside.bottom, width, GetBottom()});

    const int content = active_ && scrolls ? active_->section->GetSize().cy : 0;
    // The range is what doesn't fit: a section 500 high in a container of 300 can scroll by 200.
    scroll_bar_.SetRange(std::max(0, content - inside.Height()), inside.Height());
    PlaceSection();
}

void PanelGroup::PlaceSection()
{
    if (!active_)
        return;
    const SIZE size = active_->Scrolls() ? active_->section->GetSize() : container_.GetSize();
    // Scrolling moves the section up inside its container, which cuts it off: at position 60 its
    // top is at -60. A section that doesn't scroll fills the container instead.
    active_->section->SetRect({0, -scroll_bar_.GetPos(), size.cx, -scroll_bar_.GetPos() + size.cy});
}

// ---- The list ----

size_t CVX_VornPropGroupList::IndexOf(const PanelGroup& group) const
{
    return std::ranges::find(groups_, &group, &std::unique_ptr<PanelGroup>::get) - groups_.begin();
}

PanelGroup* CVX_VornPropGroupList::GroupAt(int y) const
{
    // The groups lie in order without gaps, so the first one that ends below y contains it. Above
    // the first and below the last there is none.
    const auto found = std::ranges::find_if(groups_, [y](auto& group) { return y < group->GetBottom(); });
    return y < 0 || found == groups_.end() ? nullptr : found->get();
}

PanelGroup* CVX_VornPropGroupList::GroupOf(const PanelEntry& entry) const
{
    const auto found =
        std::ranges::find_if(groups_, [&](auto& group) { return std::ranges::count(group->entries, &entry) > 0; });
    return found == groups_.end() ? nullptr : found->get();
}

PanelGroup& CVX_VornPropGroupList::AddGroup(size_t position, std::vector<PanelEntry*> entries)
{
    PanelGroup& group = **groups_.insert(groups_.begin() + position, std::make_unique<PanelGroup>(*this));
    group.entries = std::move(entries);
    // The heights are provisional and nothing is laid out yet; the caller has to follow with
    // FitToHeight or set the sizes itself.
    group.height = group.wanted_height = group.GetMinimumHeight();
    return group;
}

void CVX_VornPropGroupList::SplitAt(PanelEntry& entry)
{
    PanelGroup& upper = *GroupOf(entry);
    const auto from = std::ranges::find(upper.entries, &entry);
    if (from == upper.entries.begin())
        return;
    // The entries are copied before they are erased above. Adding a group moves pointers in
    // groups_ alone, so upper and from stay valid.
    PanelGroup& lower = AddGroup(IndexOf(upper) + 1, {from, upper.entries.end()});
    upper.entries.erase(from, upper.entries.end());
    // The two share the old height. Of 400 pixels, an upper group left with two entries takes 30 +
    // 84 = 114, and the lower one gets 286.
    lower.wanted_height = upper.height - upper.GetMinimumHeight();
    upper.wanted_height = upper.GetMinimumHeight();
    FitToHeight();
    // The upper group goes first: it may still show a section that now belongs below, and would
    // otherwise pull it out of the lower group again.
    upper.Activate(upper.entries.front());
    lower.Activate(&entry);
}

void CVX_VornPropGroupList::JoinWithNext(PanelGroup& group)
{
    const size_t next = IndexOf(group) + 1;
    if (next >= groups_.size())
        return;
    group.entries.insert(group.entries.end(), groups_[next]->entries.begin(), groups_[next]->entries.end());
    group.wanted_height = group.height + groups_[next]->height;
    // The destructor frees the section that the removed group showed. The joined group goes on
    // showing its own.
    groups_.erase(groups_.begin() + next);
    FitToHeight();
    if (!group.GetActive())
        group.Activate(group.entries.front());
}

void CVX_VornPropGroupList::JoinAll()
{
    while (groups_.size() > 1)
        JoinWithNext(*groups_.front());
}

void CVX_VornPropGroupList::SetGroupHeight(PanelGroup& group, int height)
{
    const size_t next = IndexOf(group) + 1;
    if (next >= groups_.size())
        return; // the last one reaches the bottom
    PanelGroup& below = *groups_[next];
    const int both = group.height + below.height;
    // Both groups keep their minimum. With heights 300 and 200 and a minimum of 156 below, a
    // request for 400 gives 344 and 156. If there isn't room for both, the minimum of the upper
    // one counts.
    group.wanted_height = std::max(std::min(height, both - below.GetMinimumHeight()), group.GetMinimumHeight());
    below.wanted_height = both - group.wanted_height;
    FitToHeight();
}

void CVX_VornPropGroupList::FitToHeight()
{
    constexpr int tallest = 100'000; // stored heights may be anything
    int excess = -host.GetHeight();
    for (const auto& group : groups_) {
        group->height = std::clamp(group->wanted_height, group->GetMinimumHeight(), tallest);
        excess += group->height;
    }
    for (auto group = groups_.rbegin(); group != groups_.rend(); ++group) {
        // A negative excess is spare room, and the last group takes all of it. With 300 and 200
        // wanted, a host of 600 gives 300 and 300. In a host of 400 the last shrinks to its
        // minimum, say 156, and the other 56 pixels come off the first, leaving 244. Once all are
        // at their minimum, the rest runs out of the host at the bottom.
        const int given = std::min(excess, (*group)->height - (*group)->GetMinimumHeight());
        (*group)->height -= given;
        excess -= given;
    }
    int top = 0;
    for (const auto& group : groups_) {
        group->top = top;
        top += group->height;
        group->Layout();
    }
    on_change();
}
