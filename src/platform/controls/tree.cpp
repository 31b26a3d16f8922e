// Tree: items below items, which the user folds and unfolds.
#include "platform/controls/private/field.h"

#include <algorithm>
#include <cstdlib>
#include <unordered_set>
#include <utility>
#include <vector>

// Its address serves as the handle given to the owner. Items are held by unique_ptr, so that
// address stays the same while the lists around it grow or are sorted.
struct TreeItem {
    std::wstring text;
    int text_width = -1; // once measured
    int image = -1, selected_image = -1;
    LPARAM parameter = 0;
    // expects_children is the owner's word that children exist though none may be inserted yet;
    // the item can then be unfolded, and the owner can add them when told.
    bool bold = false, expanded = false, expects_children = false;
    TreeItem* parent = nullptr;
    std::vector<std::unique_ptr<TreeItem>> children;

    bool HasChildren() const { return !children.empty() || expects_children; }
};

namespace {

constexpr int indent_width = 18, mark_width = 16;

// The items form a tree under root_, which is never shown, and rows_ is the flat list of those
// that no folded item hides. Changes call Changed(), which only marks that list stale, and Rows()
// rebuilds it when it is next needed. Many methods notify the owner, who may delete items in the
// handler, so after a notification a pointer must be looked up in items_ before it is followed.
class Tree : public Field {
public:
    using Field::Field;
    LRESULT OnMessage(UINT message, WPARAM first, LPARAM second) override;

private:
    struct Row { // an item that no folded one hides
        TreeItem* item;
        int depth;
    };
    struct Hit {
        TreeItem* item = nullptr;
        UINT part = TVHT_NOWHERE;
    };

    // ---- Items. Handles from outside may be stale. ----
    TreeItem* Find(LPARAM handle) const;
    static bool IsInside(const TreeItem* item, const TreeItem& branch); // also when it is the branch itself
    TreeItem* Insert(const TVINSERTSTRUCTW& settings);
    void Set(TreeItem& item, const TVITEMW& settings);
    bool Get(TVITEMW& settings) const;
    bool Delete(TreeItem* item);
    void Forget(TreeItem& item, std::vector<TVITEMW>& deleted);
    template<class Before>
    void Sort(TreeItem& parent, Before before);
    TreeItem* Neighbour(UINT relation, TreeItem* item);
    TVITEMW Describe(const TreeItem* item) const;

    // ---- The user, or the owner in his place ----
    bool Select(TreeItem* item, UINT cause);
    bool Expand(TreeItem& item, bool expanded, bool tell);
    void OnPress(POINT point, bool twice);
    void OnRightPress(POINT point);
    void OnMove(POINT point);
    bool OnKey(UINT key);
    void OnCharacter(wchar_t letter);
    LRESULT SendItemNotification(int code, UINT action, const TreeItem* old_item, const TreeItem* new_item);

    // ---- Place and look ----
    const std::vector<Row>& Rows();
    void AddRows(TreeItem& parent, int depth);
    void Changed(); // which items can be seen
    int IndexOf(const TreeItem* item);
    RECT RowArea(int index) const;
    RECT LabelArea(int index);
    int MarkLeft(int depth) const { return 2 + depth * indent_width; }
    int TextLeft(const Row& row) const;
    int TextWidth(TreeItem& item) const;
    void Show(TreeItem& item);
    Hit HitTest(POINT point);
    void RedrawItem(const TreeItem* item);
    SIZE LineSize() const override { return {theme::RowHeight, row_height_}; }
    void Paint(HDC dc, const RECT& dirty) override;
    void PaintRow(HDC dc, int index);

    TreeItem root_;
    // Holds the items except root_, so that a handle can be checked without following it.
    std::unordered_set<TreeItem*> items_;
    std::vector<Row> rows_;
    bool rows_stale_ = false;
    // Forget() clears these when their item is deleted, and pressed_ too; a new member that points
    // to an item has to be added there.
    TreeItem *selected_ = nullptr, *drop_target_ = nullptr, *hot_item_ = nullptr;
    HIMAGELIST images_ = nullptr;
    int row_height_ = theme::RowHeight;
    TypedSearch search_;

    // Set while the left button is held on an item, until it is released, a drag begins or the
    // capture is lost.
    TreeItem* pressed_ = nullptr;
    POINT pressed_at_;
};

LRESULT Tree::OnMessage(UINT message, WPARAM first, LPARAM second)
{
    const POINT point{SignedLowWord(second), SignedHighWord(second)};
    switch (message) {
    case WM_CREATE: root_.expanded = true; break;
    case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS;
    case WM_SETFONT: {
        // The base class gets the message first, since the row height is then taken from font_.
        LRESULT done = Field::OnMessage(message, first, second);
        row_height_ = std::max(theme::RowHeight, LineHeight(font_) + 6);
        // The widths were measured with the old font.
        for (TreeItem* item : items_)
            item->text_width = -1;
        Changed();
        return done;
    }
    case WM_SETFOCUS:
    // The selection's color depends on the focus.
    case WM_KILLFOCUS: Redraw(); break;
    case WM_LBUTTONDOWN: OnPress(point, false); return 0;
    case WM_LBUTTONDBLCLK: OnPress(point, true); return 0;
    case WM_RBUTTONDOWN: OnRightPress(point); return 0;
    case WM_RBUTTONUP:
        // The owner is told while the item is still marked, so it can ask for it with
        // TVGN_DROPHILITE; the mark goes afterwards.
        SendNotification(NM_RCLICK);
        RedrawItem(std::exchange(drop_target_, nullptr));
        break;
    case WM_MOUSEMOVE: OnMove(point); break;
    case WM_MOUSELEAVE: RedrawItem(std::exchange(hot_item_, nullptr)); break;
    case WM_LBUTTONUP: {
        const bool clicked = std::exchange(pressed_, nullptr); // before the capture goes, which forgets it
        // After a drag has begun the capture may belong to the owner, and it must not be taken
        // from there.
        if (GetCapture() == window_)
            ReleaseCapture();
        // No click is reported after a drag, a press on an arrow or a press beside the items,
        // because pressed_ is empty then.
        if (clicked)
            SendNotification(NM_CLICK);
        return 0;
    }
    case WM_CAPTURECHANGED: pressed_ = nullptr; return 0;
    case WM_KEYDOWN: {
        NMKEY key;
        key.nVKey = static_cast<UINT>(first);
        SendNotification(key.hdr, TVN_KEYDOWN);
        if (OnKey(key.nVKey))
            return 0;
        break;
    }
    case WM_CHAR: OnCharacter(static_cast<wchar_t>(first)); return 0;

    case TVM_INSERTITEMW: return reinterpret_cast<LRESULT>(Insert(*reinterpret_cast<const TVINSERTSTRUCTW*>(second)));
    case TVM_DELETEITEM: return Delete(Find(second));
    case TVM_EXPAND: {
        TreeItem* item = Find(second);
        if (!item || item == &root_)
            return 0;
        // The owner's own request brings no expanding notifications, but folding may still move
        // the selection, which is reported.
        return Expand(*item, first == TVE_TOGGLE ? !item->expanded : first == TVE_EXPAND, false);
    }
    case TVM_GETCOUNT: return static_cast<LRESULT>(items_.size());
    case TVM_GETNEXTITEM: return reinterpret_cast<LRESULT>(Neighbour(static_cast<UINT>(first), Find(second)));
    case TVM_SELECTITEM: {
        // Find() turns a null handle into root_, but here null means to select nothing. A stale
        // handle is refused, so that it doesn't clear the selection.
        TreeItem* item = second ? Find(second) : nullptr;
        if (second && !item)
            return 0;
        if (first == TVGN_CARET)
            return Select(item, TVC_UNKNOWN);
        RedrawItem(std::exchange(drop_target_, item));
        RedrawItem(drop_target_);
        return 1;
    }
    case TVM_GETITEMW: return Get(*reinterpret_cast<TVITEMW*>(second));
    case TVM_GETITEMRECT: {
        auto& area = *reinterpret_cast<RECT*>(second);
        // IndexOf() only compares addresses, so a stale handle gives -1 and is never followed.
        const int index = IndexOf(reinterpret_cast<const TreeItem*>(first));
        if (index < 0)
            return 0;
        // The rectangle carries a question in and the answer out: a left that isn't zero asks for
        // the label alone. It has to be read before it is overwritten.
        area = area.left ? LabelArea(index) : RowArea(index);
        return area.bottom > 0 && area.top < GetClientRect(window_).bottom;
    }
    case TVM_ENSUREVISIBLE: {
        TreeItem* item = second ? Find(second) : nullptr;
        if (item)
            Show(*item);
        return item != nullptr;
    }
    case TVM_SETIMAGELIST: {
        HIMAGELIST previous = std::exchange(images_, reinterpret_cast<HIMAGELIST>(second));
        // The row only grows here, so text that needs more height than the images keeps it.
        if (images_)
            row_height_ = std::max(row_height_, ImageList_GetIconSize(images_).cy + 4);
        Changed();
        return reinterpret_cast<LRESULT>(previous);
    }
    case TVM_SORTCHILDRENCB: {
        const auto& sort = *reinterpret_cast<const TVSORTCB*>(second);
        TreeItem* parent = Find(reinterpret_cast<LPARAM>(sort.hParent));
        if (!parent || !sort.lpfnCompare)
            return 0;
        Sort(*parent, [&](const auto& a, const auto& b) {
            return sort.lpfnCompare(a->parameter, b->parameter, sort.lParam) < 0;
        });
        return 1;
    }
    default: break;
    }
    return Field::OnMessage(message, first, second);
}

// ---- Items ----

TreeItem* Tree::Find(LPARAM handle) const
{
    auto* item = reinterpret_cast<TreeItem*>(handle);
    // A null handle stands for the root. Callers for whom null means no item test for it before
    // they call.
    if (!item)
        return const_cast<TreeItem*>(&root_);
    return items_.contains(item) ? item : nullptr;
}

bool Tree::IsInside(const TreeItem* item, const TreeItem& branch)
{
    // Climbs through the parents. A null item, or one from another branch, runs off the top and
    // gives false.
    while (item && item != &branch)
        item = item->parent;
    return item != nullptr;
}

TreeItem* Tree::Insert(const TVINSERTSTRUCTW& settings)
{
    TreeItem* parent = Find(reinterpret_cast<LPARAM>(settings.hParent));
    if (!parent)
        return nullptr;
    auto owned = std::make_unique<TreeItem>();
    TreeItem* item = owned.get();
    item->parent = parent;
    items_.insert(item);
    // The text must be set before the place is sought, as TVI_SORT compares it.
    Set(*item, settings.item);

    auto& siblings = parent->children;
    auto place = siblings.end();
    if (settings.hInsertAfter == TVI_FIRST) {
        place = siblings.begin();
    } else if (settings.hInsertAfter == TVI_SORT) {
        // This relies on siblings that are already in order. Equal texts keep the order in which
        // they came: "Pear" goes behind an existing "pear".
        place =
            std::upper_bound(siblings.begin(), siblings.end(), item->text, [](const std::wstring& text, auto& other) {
                return CompareIgnoreCase(text, other->text) < 0;
            });
    } else if (settings.hInsertAfter != TVI_LAST) {
        // A handle that is none of the siblings leaves place at the end, so the item is added
        // last.
        place = std::find_if(siblings.begin(), siblings.end(),
                             [&](auto& other) { return other.get() == settings.hInsertAfter; });
        if (place != siblings.end())
            ++place;
    }
    siblings.insert(place, std::move(owned));
    Changed();
    return item;
}

// Only what the mask names is changed, and a state bit only if stateMask has it too. The owner is
// not notified, even when the item is folded or unfolded this way.
void Tree::Set(TreeItem& item, const TVITEMW& settings)
{
    if (settings.mask & TVIF_TEXT) {
        item.text = settings.pszText ? settings.pszText : L"";
        item.text_width = -1;
    }
    if (settings.mask & TVIF_IMAGE)
        item.image = settings.iImage;
    if (settings.mask & TVIF_SELECTEDIMAGE)
        item.selected_image = settings.iSelectedImage;
    if (settings.mask & TVIF_PARAM)
        item.parameter = settings.lParam;
    if (settings.mask & TVIF_CHILDREN)
        item.expects_children = settings.cChildren != 0;
    if (settings.mask & TVIF_STATE) {
        if (settings.stateMask & TVIS_BOLD)
            item.bold = settings.state & TVIS_BOLD;
        if (settings.stateMask & TVIS_EXPANDED)
            item.expanded = settings.state & TVIS_EXPANDED;
    }
    Changed();
}

bool Tree::Get(TVITEMW& settings) const
{
    const TreeItem* item = settings.hItem ? Find(reinterpret_cast<LPARAM>(settings.hItem)) : nullptr;
    if (!item)
        return false;
    // The text is copied only on request, since pszText and cchTextMax count only then. The other
    // values are filled in whatever the mask says.
    if (settings.mask & TVIF_TEXT)
        CopyText(item->text, settings.pszText, settings.cchTextMax);
    TVITEMW known = Describe(item);
    settings.state = known.state;
    settings.lParam = known.lParam;
    settings.iImage = item->image;
    settings.iSelectedImage = item->selected_image;
    settings.cChildren = item->HasChildren();
    return true;
}

TVITEMW Tree::Describe(const TreeItem* item) const
{
    TVITEMW description;
    // items_ is searched by address alone, so even a deleted item can be passed in. root_ isn't in
    // the set and is left undescribed as well.
    if (!item || !items_.contains(const_cast<TreeItem*>(item))) // the owner may have deleted it meanwhile
        return description;
    description.mask = TVIF_PARAM | TVIF_STATE;
    description.hItem = const_cast<TreeItem*>(item);
    description.lParam = item->parameter;
    description.state = BitsIf(item == selected_, TVIS_SELECTED) | BitsIf(item == drop_target_, TVIS_DROPHILITED) |
                        BitsIf(item->bold, TVIS_BOLD) | BitsIf(item->expanded, TVIS_EXPANDED);
    return description;
}

bool Tree::Delete(TreeItem* item)
{
    if (!item)
        return false;
    if (item == &root_) {
        // The last child is looked up anew each time, because the notifications of one deletion
        // may change the list.
        while (!root_.children.empty())
            Delete(root_.children.back().get());
        return true;
    }
    if (IsInside(selected_, *item)) { // the selection passes to a neighbour
        // The next sibling is tried first, then the previous one, then the parent; for a top item
        // that is root_, which Select() takes as no selection. This happens while the item still
        // exists, so the owner can still ask about it.
        TreeItem* next = Neighbour(TVGN_NEXT, item);
        if (!next)
            next = Neighbour(TVGN_PREVIOUS, item);
        Select(next ? next : item->parent, TVC_UNKNOWN);
        // The owner may have deleted the item itself while the selection moved.
        if (!items_.contains(item))
            return true;
    }
    // The descriptions are collected while the items live and sent once the tree is whole again,
    // so a handler may call back into it. By then hItem is only a name, while lParam still leads
    // the owner to its own data.
    std::vector<TVITEMW> deleted;
    Forget(*item, deleted);
    std::erase_if(item->parent->children, [&](const auto& child) { return child.get() == item; });
    Changed();
    for (const TVITEMW& description : deleted) {
        NMTREEVIEWW record;
        record.itemOld = description;
        SendNotification(record.hdr, TVN_DELETEITEMW);
    }
    return true;
}

void Tree::Forget(TreeItem& item, std::vector<TVITEMW>& deleted)
{
    // Children come before their parent, in the list and so in the notifications.
    for (const auto& child : item.children)
        Forget(*child, deleted);
    // The description must come first: once the pointers are cleared its state bits are lost, and
    // once the item has left items_ Describe() fills in nothing.
    deleted.push_back(Describe(&item));
    for (TreeItem** known : {&selected_, &drop_target_, &hot_item_, &pressed_})
        if (*known == &item)
            *known = nullptr;
    items_.erase(&item);
}

template<class Before>
void Tree::Sort(TreeItem& parent, Before before)
{
    // Items that compare equal keep their order.
    std::stable_sort(parent.children.begin(), parent.children.end(), before);
    Changed();
}

TreeItem* Tree::Neighbour(UINT relation, TreeItem* item)
{
    // These first relations need no item, so they are answered before a missing one is refused.
    if (relation == TVGN_ROOT)
        return root_.children.empty() ? nullptr : root_.children.front().get();
    if (relation == TVGN_CARET)
        return selected_;
    if (relation == TVGN_DROPHILITE)
        return drop_target_;
    if (relation == TVGN_FIRSTVISIBLE) {
        // With rows of 20 pixels and an offset of 45, row 2 is the first, though partly scrolled
        // away.
        const size_t first = Offset().y / row_height_;
        return first < Rows().size() ? rows_[first].item : nullptr;
    }
    if (!item)
        return nullptr;
    if (relation == TVGN_CHILD)
        return item->children.empty() ? nullptr : item->children.front().get();
    // The root has no parent, which the lines below would follow.
    if (item == &root_)
        return nullptr;
    if (relation == TVGN_PARENT)
        return item->parent == &root_ ? nullptr : item->parent;
    if (relation == TVGN_NEXTVISIBLE || relation == TVGN_PREVIOUSVISIBLE) {
        // IndexOf() brings rows_ up to date, so it can be read directly afterwards. An item hidden
        // in a folded branch has index -1 and no visible neighbours.
        const int index = IndexOf(item), other = index + (relation == TVGN_NEXTVISIBLE ? 1 : -1);
        return index >= 0 && other >= 0 && other < static_cast<int>(rows_.size()) ? rows_[other].item : nullptr;
    }
    const auto& siblings = item->parent->children;
    const auto here = std::find_if(siblings.begin(), siblings.end(), [&](auto& other) { return other.get() == item; });
    if (relation == TVGN_NEXT)
        return here + 1 == siblings.end() ? nullptr : here[1].get();
    return here == siblings.begin() ? nullptr : here[-1].get();
}

// ---- The user ----

LRESULT Tree::SendItemNotification(int code, UINT action, const TreeItem* old_item, const TreeItem* new_item)
{
    NMTREEVIEWW record;
    record.action = action;
    record.itemOld = Describe(old_item);
    record.itemNew = Describe(new_item);
    record.ptDrag = ScreenToClient(window_, GetCursorPos());
    return SendNotification(record.hdr, code);
}

bool Tree::Select(TreeItem* item, UINT cause)
{
    if (item == &root_)
        item = nullptr;
    if (item == selected_)
        return true;
    // The owner can refuse with an answer other than 0, or may have deleted the new item in the
    // handler.
    if (SendItemNotification(TVN_SELCHANGINGW, cause, selected_, item) || (item && !items_.contains(item)))
        return false;
    const TreeItem* previous = std::exchange(selected_, item);
    RedrawItem(previous);
    // Show() may unfold parents and so notify the owner, who may delete the item. What follows
    // only compares its address or checks it through Describe().
    if (item)
        Show(*item);
    RedrawItem(item);
    SendItemNotification(TVN_SELCHANGEDW, cause, previous, item);
    return true;
}

// Returns whether anything changed. That lets OnKey() go on to the parent or the first child when
// there was nothing to fold or unfold.
bool Tree::Expand(TreeItem& item, bool expanded, bool tell)
{
    if (item.expanded == expanded || !item.HasChildren())
        return false;
    const UINT action = expanded ? TVE_EXPAND : TVE_COLLAPSE;
    // The owner is asked before the state changes, so it can still insert the children of an item
    // that merely expects them, or refuse.
    if (tell && (SendItemNotification(TVN_ITEMEXPANDINGW, action, nullptr, &item) || !items_.contains(&item)))
        return false;
    item.expanded = expanded;
    Changed();
    if (!expanded && selected_ != &item && IsInside(selected_, item)) // what is hidden can't stay selected
        Select(&item, TVC_UNKNOWN);
    if (tell)
        SendItemNotification(TVN_ITEMEXPANDEDW, action, nullptr, &item);
    return true;
}

void Tree::OnPress(POINT point, bool twice)
{
    SetFocus(window_);
    const Hit hit = HitTest(point);
    if (!hit.item)
        return;
    // A press on the arrow folds or unfolds without selecting and starts no drag.
    if (hit.part == TVHT_ONITEMBUTTON) {
        Expand(*hit.item, !hit.item->expanded, true);
        return;
    }
    SetCapture(window_);
    // Set before Select(), so that Forget() can clear it if the owner deletes the item during the
    // change of selection.
    pressed_ = hit.item;
    pressed_at_ = point;
    Select(hit.item, TVC_BYMOUSE);
    // The owner can answer NM_DBLCLK with a value other than 0 to keep the item from folding, and
    // may have deleted it by now.
    if (twice && !SendNotification(NM_DBLCLK) && items_.contains(hit.item))
        Expand(*hit.item, !hit.item->expanded, true);
}

void Tree::OnRightPress(POINT point)
{
    SetFocus(window_);
    // The owner, who gets NM_RCLICK, finds the item marked as the target of a drop.
    RedrawItem(std::exchange(drop_target_, HitTest(point).item));
    RedrawItem(drop_target_);
}

void Tree::OnMove(POINT point)
{
    if (pressed_) {
        // Small movements within the system's drag distance still count as a click.
        if (std::abs(point.x - pressed_at_.x) > GetSystemMetrics(SM_CXDRAG) ||
            std::abs(point.y - pressed_at_.y) > GetSystemMetrics(SM_CYDRAG)) {
            // The item is taken out first, because releasing the capture brings WM_CAPTURECHANGED,
            // which clears pressed_.
            TreeItem* item = std::exchange(pressed_, nullptr);
            ReleaseCapture(); // the owner follows the mouse from here on
            SendItemNotification(TVN_BEGINDRAGW, 0, nullptr, item);
        }
        return;
    }
    TreeItem* item = HitTest(point).item;
    if (item == hot_item_)
        return;
    RedrawItem(std::exchange(hot_item_, item));
    RedrawItem(hot_item_);
}

bool Tree::OnKey(UINT key)
{
    if (Rows().empty())
        return false;
    // Without a selection here is -1: the down key then leads to row 0, and the up key to -2,
    // which the check at the end drops.
    const int last = static_cast<int>(rows_.size()) - 1, here = IndexOf(selected_);
    // One row less than fits, so that a page keeps a row in common with the last: 200 pixels with
    // rows of 20 give 9.
    const int page = std::max(1, PageSize().cy / row_height_ - 1);
    int target = here;
    switch (key) {
    case VK_UP: --target; break;
    case VK_DOWN: ++target; break;
    case VK_PRIOR: target = std::max(0, here - page); break;
    case VK_NEXT: target = std::min(last, here + page); break;
    case VK_HOME: target = 0; break;
    case VK_END: target = last; break;
    case VK_LEFT:
        // An unfolded item is folded first; if that fails or it is folded already, the selection
        // goes to the parent. selected_ is tested again because the owner may have deleted the
        // item in between.
        if (!selected_ || (selected_->expanded && Expand(*selected_, false, true)))
            return true;
        if (selected_ && selected_->parent != &root_)
            Select(selected_->parent, TVC_BYKEYBOARD);
        return true;
    case VK_RIGHT:
        // The first press unfolds, the next goes to the first child, as Expand() gives false for
        // an item already open.
        if (!selected_ || Expand(*selected_, true, true))
            return true;
        if (selected_ && !selected_->children.empty())
            Select(selected_->children.front().get(), TVC_BYKEYBOARD);
        return true;
    case VK_ADD:
    case VK_SUBTRACT:
        if (selected_)
            Expand(*selected_, key == VK_ADD, true);
        return true;
    case VK_RETURN: SendNotification(NM_RETURN); return true;
    default: return false;
    }
    if (target >= 0 && target <= last)
        Select(rows_[target].item, TVC_BYKEYBOARD);
    return true;
}

void Tree::OnCharacter(wchar_t letter)
{
    if (!search_.Takes(letter) || Rows().empty())
        return;
    bool next = false;
    const std::wstring start = search_.Add(letter, next);
    // The search runs once around the visible rows from the selected one, or from the one after it
    // if next is set. With 5 rows, row 3 selected and next set, it visits 4, 0, 1, 2 and 3.
    const size_t from = std::max(0, IndexOf(selected_)) + (next ? 1 : 0);
    for (size_t i = 0; i < rows_.size(); ++i) {
        TreeItem* item = rows_[(from + i) % rows_.size()].item;
        if (StartsWithIgnoreCase(item->text, start)) {
            Select(item, TVC_BYKEYBOARD);
            return;
        }
    }
}

// ---- Place ----

const std::vector<Tree::Row>& Tree::Rows()
{
    // The mark is cleared before the work, so a nested call to Rows() doesn't begin it again.
    if (std::exchange(rows_stale_, false)) {
        rows_.clear();
        AddRows(root_, 0);
        int width = 0;
        for (const Row& row : rows_)
            width = std::max(width, TextLeft(row) + TextWidth(*row.item));
        SetContentSize({width, static_cast<int>(rows_.size()) * row_height_});
    }
    return rows_;
}

void Tree::AddRows(TreeItem& parent, int depth)
{
    // Each item is followed at once by its unfolded children, so a row's index times row_height_
    // is its place in the content.
    for (const auto& child : parent.children) {
        rows_.push_back({child.get(), depth});
        if (child->expanded)
            AddRows(*child, depth + 1);
    }
}

void Tree::Changed()
{
    rows_stale_ = true; // found out when it is drawn or asked for
    Redraw();
}

int Tree::IndexOf(const TreeItem* item)
{
    const auto& rows = Rows();
    const auto found = std::find_if(rows.begin(), rows.end(), [&](const Row& row) { return row.item == item; });
    return found == rows.end() ? -1 : static_cast<int>(found - rows.begin());
}

RECT Tree::RowArea(int index) const
{
    // Row 5 with a height of 20 and an offset of 30 starts at 70. Sideways the row fills the
    // client area however far the content is scrolled.
    const int top = index * row_height_ - Offset().y;
    return {0, top, GetClientRect(window_).right, top + row_height_};
}

int Tree::TextLeft(const Row& row) const
{
    // Room for an image is left only if the item has one. At depth 2 without an image the text
    // starts at 2 + 36 + 16 = 54.
    const int image = images_ && row.item->image >= 0 ? ImageList_GetIconSize(images_).cx + theme::Gap : 0;
    return MarkLeft(row.depth) + mark_width + image;
}

int Tree::TextWidth(TreeItem& item) const
{
    // The regular font is measured even for bold text, which gets a tenth more: 50 pixels become
    // 55, plus the gap. The result is kept until it is set to -1 again.
    if (item.text_width < 0)
        item.text_width = MeasureText(font_, item.text).cx * (item.bold ? 11 : 10) / 10 + theme::Gap;
    return item.text_width;
}

RECT Tree::LabelArea(int index)
{
    const Row& row = Rows()[index];
    RECT area = RowArea(index);
    area.left = TextLeft(row) - Offset().x;
    area.right = area.left + TextWidth(*row.item);
    return area;
}

void Tree::Show(TreeItem& item)
{
    // As long as the item exists its parents do too, since they own it; so checking the item alone
    // makes the next step up valid.
    for (TreeItem* parent = item.parent; parent != &root_; parent = parent->parent) {
        Expand(*parent, true, true);
        if (!items_.contains(&item))
            return;
    }
    const int index = IndexOf(&item);
    // Index -1 means that the owner refused to unfold a parent. Both sides are given the present
    // offset, so the view moves only up or down.
    if (index >= 0)
        ScrollToShow({Offset().x, index * row_height_, Offset().x, (index + 1) * row_height_});
}

Tree::Hit Tree::HitTest(POINT point)
{
    const RECT client = GetClientRect(window_);
    const int index = (point.y + Offset().y) / row_height_;
    // The client area is checked first, which also rules out points above it and so a negative
    // index.
    if (!client.Contains(point) || index >= static_cast<int>(Rows().size()))
        return {};
    const Row& row = rows_[index];
    const int mark = MarkLeft(row.depth) - Offset().x;
    if (point.x >= mark && point.x < mark + mark_width && row.item->HasChildren())
        return {row.item, TVHT_ONITEMBUTTON};
    const RECT label = LabelArea(index);
    // Without full row selection, the empty space before the arrow and behind the label belongs to
    // no item.
    if (!(Style() & TVS_FULLROWSELECT) && (point.x < mark || point.x >= label.right))
        return {};
    return {row.item, point.x >= label.left ? TVHT_ONITEMLABEL : TVHT_ONITEMICON};
}

void Tree::RedrawItem(const TreeItem* item)
{
    // A stale list means that Changed() has asked for a full redraw already. The item is only
    // compared, so it may have been deleted.
    if (item && !rows_stale_)
        if (const int index = IndexOf(item); index >= 0)
            Redraw(RowArea(index));
}

// ---- Look ----

void Tree::Paint(HDC dc, const RECT& dirty)
{
    // Rows() has to be called before painting, because PaintRow() reads rows_ directly.
    const int count = static_cast<int>(Rows().size());
    DrawFieldGround(dc, dirty);
    const int first = std::max(0, (dirty.top + Offset().y) / row_height_);
    // The bottom edge lies outside the dirty area, hence the -1: from 20 to 60 with rows of 20,
    // rows 1 and 2 are painted and row 3 is not.
    const int last = std::min(count - 1, (dirty.bottom - 1 + Offset().y) / row_height_);
    for (int i = first; i <= last; ++i)
        PaintRow(dc, i);
}

void Tree::PaintRow(HDC dc, int index)
{
    const Row& row = rows_[index];
    const TreeItem& item = *row.item;
    const theme::State state = GetState();
    const RECT area = RowArea(index), label = LabelArea(index);
    RECT ground = area;
    if (!(Style() & TVS_FULLROWSELECT))
        ground.left = label.left - theme::Gap / 2, ground.right = label.right;

    // Without the focus the selection shows only if the style asks for it. A drop target hides the
    // selection's color, and both go before the row under the mouse.
    const bool selected = &item == selected_ && (state.focused || Style() & TVS_SHOWSELALWAYS);
    if (&item == drop_target_)
        theme::FillRounded(dc, ground, theme::HotAccent);
    else if (selected)
        theme::FillRounded(dc, ground, state.focused ? theme::Accent : theme::IdleSelection);
    else if (&item == hot_item_)
        theme::FillRounded(dc, ground, theme::HotRow);

    const int left = MarkLeft(row.depth) - Offset().x;
    if (item.HasChildren() && Style() & TVS_HASBUTTONS)
        theme::DrawArrow(dc, {left, area.top, left + mark_width, area.bottom},
                         item.expanded ? theme::Direction::Down : theme::Direction::Right,
                         state.enabled ? theme::Gray(0xC8) : theme::DisabledText);
    const int image = &item == selected_ && item.selected_image >= 0 ? item.selected_image : item.image;
    if (images_ && image >= 0)
        ImageList_Draw(images_, image, dc, left + mark_width,
                       area.top + (row_height_ - ImageList_GetIconSize(images_).cy) / 2, !state.enabled);

    SetTextColor(dc, state.enabled ? theme::Text : theme::DisabledText);
    LOGFONTW font;
    HFONT bold = nullptr;
    if (item.bold && GetObjectW(font_, font)) {
        font.lfWeight = 700;
        bold = CreateFontIndirectW(font);
        SelectObject(dc, bold);
    }
    DrawTextW(dc, item.text, RECT{label.left, area.top, label.right, area.bottom},
              DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
    if (bold) {
        // A font must not be deleted while it is selected into a device context, so the regular
        // one goes back first; the next row needs it as well.
        SelectObject(dc, font_);
        DeleteObject(bold);
    }
}

} // namespace

void RegisterTree()
{
    RegisterControl<Tree>(WC_TREEVIEW);
}
