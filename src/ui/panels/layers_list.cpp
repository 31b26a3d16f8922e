/*
 * Draws the objects of the current page as rows and turns mouse and keys into selecting, labeling,
 * opening and moving them. Painting, hit testing and dragging share one cached row list, which is
 * rebuilt on the first GetRows() after it was marked stale. A press on a row starts a small state
 * machine: Pressed becomes Dragging once the mouse has moved far enough, and the release either
 * drops the selection or selects the row. Raw object pointers are held in the rows, the thumbnails
 * and the pressed row, so OnObjectDeleted has to clear them before they are used again.
 */
#include "ui/panels/layers_list.h"

#include "document/objects/preview_list.h"
#include "foundation/language.h"
#include "imaging/graphics_context.h"
#include "resources/icons.h"
#include "resources/menus.h"
#include "resources/strings/panels.h"
#include "ui/canvas/control_mat.h"
#include "ui/command_ids.h"
#include "ui/panels/layer_commands.h"
#include "ui/toolkit/controls/color_button.h"
#include "ui/toolkit/menu.h"
#include "ui/workspace/edit_scope.h"
#include "undo/project_action.h"
#include "undo/undo_items.h"

#include <algorithm>
#include <bit>

namespace {

// Many small shapes are drawn sooner than other processes have started.
bool HasIntricateShape(const CVX_VornObject& object)
{
    constexpr int many_points = 20'000;
    const CVX_VornObject* generated = object.GetGeneratedChild();
    // Points are counted for one shape at a time: a group of three shapes with 8,000 points each
    // is not intricate, while a single shape with 20,001 makes everything around it so.
    return object.CountOwnPoints() > many_points || (generated && HasIntricateShape(*generated)) ||
           std::ranges::any_of(object.Children(), [](const ObjectPtr& child) { return HasIntricateShape(*child); });
}

uint64_t GetLookOfAll(const CVX_VornObject& object) // with what lies in it
{
    uint64_t look = object.GetLook();
    // Rotating and multiplying before adding makes the order of the children count, so a mere
    // restacking changes the result too.
    for (const ObjectPtr& child : object.Children())
        look = std::rotl(look, 5) * 0x9E3779B97F4A7C15 + GetLookOfAll(*child);
    return look;
}

// Columns. Those from the thumbnail on are indented by the row's depth.
constexpr int visible_left = 4, lock_left = 20, lock_right = 36, color_left = 40, color_right = 48, gutter_right = 56;
constexpr int thumbnail_left = 60, triangle_left = 90, type_left = 106, name_left = 126;
constexpr int indent = 16, icon_size = 16;
constexpr int drop_left = 88, drag_threshold = 5;
constexpr size_t thumbnails_kept = 10; // of rows that aren't seen

constexpr COLORREF list_ground = theme::Gray(0x32), row_ground = theme::Gray(0xC8);
constexpr COLORREF selected_ground = RGB(0xB5, 0xD5, 0xFF), black = theme::Gray(0), white = theme::Gray(0xFF);

IconId TypeIconOf(const CVX_VornObject& object)
{
    // Groups are list containers as well, so they have to be told apart before the folder icons
    // are chosen.
    if (object.GetType() == CVX_VornObjectType::Group)
        return object.expanded ? icon::OpenGroup : icon::Group;
    if (IsListContainer(object))
        return object.expanded ? icon::OpenFolder : icon::Folder;
    return object.GetType() == CVX_VornObjectType::Text ? icon::TextObject : icon::Object;
}

} // namespace

using LayersList = CVX_VornControlLayers;

LayersList::CVX_VornControlLayers(CVX_VornWorkspaceUI& workspace, CVX_ControlScrollBar& scroll_bar,
                                  std::function<void()> on_select)
    : DrawnControl(L"WNDCLASS_CONTROLVORNLAYER"), workspace_(workspace), scroll_bar_(scroll_bar),
      on_select_(std::move(on_select))
{
}

// ---- The rows ----

void LayersList::MarkRowsStale()
{
    // Until the next GetRows() the old pointers stay in rows_, which is why rows_ may be read
    // directly only after that call.
    rows_stale_ = true;
}

const ObjectLinks& LayersList::GetRows()
{
    if (std::exchange(rows_stale_, false)) {
        const CVX_VornPage* page = workspace_.GetCurrentPage();
        rows_ = page ? ListLayerRows(*page) : ObjectLinks();
    }
    return rows_;
}

CVX_VornObject* LayersList::HitTest(int y)
{
    // The rows are listed afresh for each hit, so the object returned is one that is in the tree
    // now.
    MarkRowsStale();
    const int row = scroll_bar_.GetPos() + y / row_height;
    // Scrolled to row 3, y = 70 gives 3 + 70 / 32 = row 5. Negative y is ruled out first because
    // -1 / 32 rounds to 0 and would hit the top row; GetRows() in the condition refreshes rows_
    // before it is indexed.
    return y >= 0 && row < std::ssize(GetRows()) ? rows_[row] : nullptr;
}

void LayersList::OnObjectDeleted(const CVX_VornObject& object)
{
    // The thumbnails are keyed by address. An entry left behind would be read by TrimThumbnails
    // after the object is gone, or be taken over by a new object at the same address.
    MarkRowsStale();
    thumbnails_.erase(const_cast<CVX_VornObject*>(&object));
    if (pressed_ == &object)
        pressed_ = nullptr;
}

void LayersList::Refresh()
{
    // A height of 200 shows 6 whole rows, so 20 rows give a scroll range of 0 to 14. At least one
    // row counts as seen, even in a list that has no height yet.
    const int seen = std::max(GetHeight() / row_height, 1);
    scroll_bar_.SetRange(std::max(static_cast<int>(GetRows().size()) - seen, 0), seen);
    scroll_bar_.SetPageStep(seen);
    Invalidate();
}

void LayersList::ScrollBy(int rows)
{
    if (scroll_bar_.ScrollBy(rows) != 0)
        Invalidate();
}

// A closed folder stands for what lies in it: all that is selected after Select All.
static bool IsMarked(const CVX_VornObject& object)
{
    const auto is_marked = [](const ObjectPtr& child) { return IsMarked(*child); };
    // The check for children is needed because all_of holds for an empty range, which would mark
    // an empty closed folder.
    return object.IsSelected() || (IsListContainer(object) && !object.expanded && !object.Children().empty() &&
                                   std::ranges::all_of(object.Children(), is_marked));
}

void LayersList::ScrollToSelection()
{
    const ObjectLinks& rows = GetRows();
    const auto is_marked = [](const CVX_VornObject* object) { return IsMarked(*object); };
    // The list may have become shorter than the scroll position, so both ends of the visible range
    // are held within the rows.
    const auto first = rows.begin() + std::min<ptrdiff_t>(scroll_bar_.GetPos(), std::ssize(rows));
    const auto end = first + std::min<ptrdiff_t>(std::max(GetHeight() / row_height, 1), rows.end() - first);
    const auto marked = std::ranges::find_if(rows, is_marked);
    // The distance is negative for a row further up: from position 10 to a marked row 4 it scrolls
    // by -6.
    if (marked != rows.end() && std::none_of(first, end, is_marked))
        ScrollBy(static_cast<int>(marked - first));
}

// ---- Drawing ----

void LayersList::OnPaint(HDC dc)
{
    theme::FillArea(dc, GetClientRect(), list_ground);
    SelectObject(dc, GetDefaultFont());
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, black);
    // The flags are cleared before the rows are drawn, set again by GetThumbnail for those drawn,
    // and read by TrimThumbnails at the end; the three steps have to stay in this order.
    for (auto& [object, thumbnail] : thumbnails_)
        thumbnail.is_seen = false;
    const ObjectLinks& rows = GetRows();
    // The test is on the top edge, so a last row that is partly cut off is drawn as well.
    for (int row = scroll_bar_.GetPos(), top = 0; row < std::ssize(rows) && top < GetHeight(); row++, top += row_height)
        DrawRow(dc, *rows[row], top);
    if (drag_state_ == DragState::Dragging)
        DrawDropIndicator(dc);
    TrimThumbnails();
}

void LayersList::DrawRow(HDC dc, CVX_VornObject& object, int top)
{
    const int width = GetWidth(), bottom = top + row_height, shift = indent * object.GetLayerDepth();
    const COLORREF ground = IsMarked(object) ? selected_ground : row_ground;
    const auto draw_icon = [&](IconId id, int left) {
        icons_.Draw(dc, id, {left, top, left + icon_size, bottom}, ground);
    };
    const auto draw_mark = [&](bool on, IconId id, int left) {
        const int x = left + icon_size / 2, y = top + row_height / 2;
        if (on)
            return draw_icon(id, left);
        // When the mark is off, a small cross of three by three pixels shows where to click.
        theme::FillArea(dc, {x - 1, y, x + 2, y + 1}, black);
        theme::FillArea(dc, {x, y - 1, x + 1, y + 2}, black);
    };

    theme::FillArea(dc, {0, top, width, bottom}, ground);
    theme::FillArea(dc, {0, bottom - 1, width, bottom}, theme::Gray(128));
    theme::FillArea(dc, {0, top, gutter_right, top + 1}, white);
    theme::FillArea(dc, {0, top, 1, bottom}, white);
    theme::FillArea(dc, {gutter_right - 1, top, gutter_right, bottom}, theme::Gray(80));
    theme::FillArea(dc, {1, bottom - 1, gutter_right, bottom}, theme::Gray(80));
    theme::FillArea(dc, {gutter_right, top, gutter_right + 1, bottom}, black);

    draw_mark(object.IsVisible(), icon::Visible, visible_left);
    draw_mark(object.IsLocked(), icon::Locked, lock_left);
    if (object.GetType() != CVX_VornObjectType::Folder) {
        const CVX_Rect swatch{color_left, top + 4, color_right + 1, bottom - 4};
        theme::FillArea(dc, swatch, object.GetLayerColor().ToColorRef());
        theme::DrawFrame(dc, swatch, black);
    }

    GetThumbnail(object).BlitToDC(0, 0, dc, thumbnail_left + shift, top + 3, ThumbnailSize, ThumbnailSize);
    if (IsListContainer(object))
        draw_icon(object.expanded ? icon::Expanded : icon::Collapsed, triangle_left + shift);
    draw_icon(TypeIconOf(object), type_left + shift);
    // The right edge is kept from falling left of the text's start: at depth 10 the name begins at
    // 126 + 160 = 286, which may lie beyond a narrow list.
    DrawTextW(dc, TranslateName(object.name.ToStdString()),
              RECT{name_left + shift, top, std::max(width - 2, name_left + shift), bottom},
              DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
}

// Simple objects hand out the thumbnail they keep themselves; intricate ones get a LatePicture,
// which is marked stale when the look of the object or of something in it has changed.
const CVX_GraphicsContext& LayersList::GetThumbnail(CVX_VornObject& object)
{
    Thumbnail& thumbnail = thumbnails_[&object];
    thumbnail.is_seen = true;
    if (!HasIntricateShape(object)) {
        // An object that has become simple gives up its late picture, which also tells
        // TrimThumbnails whose picture to release.
        thumbnail.late = nullptr;
        return object.GetThumbnail();
    }
    if (!thumbnail.late)
        thumbnail.late = std::make_unique<LatePicture>(*this);
    // With its old look taken for the new one, a hidden object passes the comparison below
    // unchanged and its picture isn't marked stale.
    const uint64_t look = object.IsVisible() ? GetLookOfAll(object) : thumbnail.look; // hidden ones keep theirs
    if (std::exchange(thumbnail.look, look) != look)
        thumbnail.late->MarkStale();
    return thumbnail.late->Get({ThumbnailSize, ThumbnailSize}, {&object}, DrawThumbnailFrame,
                               [&](CVX_GraphicsContext& context) { DrawIntoThumbnail(object, context); });
}

void LayersList::DrawDropIndicator(HDC dc) const
{
    // The line lies on the upper edge of the row after the gap: gap 7 in a list scrolled to 3 is
    // drawn at y = 128.
    const int x = drop_left + 2 * indent * drop_level_, y = (drop_gap_ - scroll_bar_.GetPos()) * row_height;
    theme::FillArea(dc, {x, y - 1, GetWidth(), y + 1}, black);
    theme::FillArea(dc, {x - 1, y - 3, x + 5, y + 3}, black);
    // Inside a container the knob is hollow, among the layers it is solid.
    if (drop_level_ > 0)
        theme::FillArea(dc, {x, y - 2, x + 4, y + 2}, white);
}

void LayersList::TrimThumbnails()
{
    size_t unseen = 0;
    std::erase_if(thumbnails_, [&](const auto& entry) {
        // Short-circuiting keeps seen rows out of the count. The first ten unseen entries that the
        // map happens to yield stay, whatever their age.
        if (entry.second.is_seen || ++unseen <= thumbnails_kept)
            return false;
        // A late picture goes with its entry; otherwise the picture is held by the object and has
        // to be released there.
        if (!entry.second.late)
            entry.first->GetThumbnail().Release();
        return true;
    });
}

// ---- The mouse ----

void LayersList::Select(CVX_VornObject* object, bool toggle)
{
    // Needs a current page, which the callers make sure of. With no object and no toggle it just
    // clears the selection.
    CVX_VornSelection& selection = *workspace_.GetSelection();
    if (!toggle)
        selection.Clear();
    if (object)
        selection.AddObject(object, toggle, true);
    // Through this callback the panel learns that the selection comes from the list, and so
    // doesn't bring another section to the front for it.
    on_select_();
    workspace_.UpdateTextObjects();
}

void LayersList::OnLButtonDown(int x, int y, UINT keys)
{
    if (!workspace_.GetCurrentPage())
        return;
    // The tools finish before the row is looked up, since finishing can change what is on the
    // page.
    workspace_.NotifyTools();
    just_selected_ = false;
    pressed_ = HitTest(y);
    if (!pressed_)
        return Select(nullptr, false);
    if (x < gutter_right)
        return PressGutter(*pressed_, x);
    // An unselected row is selected on the press, so that a drag can take it along at once. One
    // that is already selected waits for the release, or a drag of several rows would lose the
    // others.
    if (!pressed_->IsSelected()) {
        just_selected_ = true;
        Select(pressed_, keys & (MK_SHIFT | MK_CONTROL));
    }
    if (!pressed_) // a text without letters goes when it is selected
        return;
    const int shift = indent * pressed_->GetLayerDepth();
    // At depth 2 the triangle takes x from 123 to 137. Returning before the capture keeps a click
    // on it from starting a drag.
    if (IsListContainer(*pressed_) && x > triangle_left + shift && x < type_left + shift) {
        pressed_->expanded = !pressed_->expanded;
        MarkRowsStale();
        return Refresh();
    }
    SetCapture();
    drag_state_ = DragState::Pressed;
    press_point_ = {x, y};
}

void LayersList::PressGutter(CVX_VornObject& object, int x)
{
    constexpr int color_press_left = 44, color_press_right = 52;
    if (x >= visible_left && x <= lock_left) {
        // The state is read once, up front, and captured by value, so the change is the same for
        // whatever ChangeLabels passes in.
        const bool hides = object.IsVisible();
        ChangeLabels(workspace_, hides ? text::HideStep : text::ShowStep, {&object}, [=, this](CVX_VornObject& layer) {
            layer.SetVisible(!hides);
            if (hides)
                workspace_.GetSelection()->Clear();
        });
    } else if (x > lock_left && x <= lock_right) {
        const bool locks = !object.IsLocked();
        ChangeLabels(workspace_, locks ? text::LockStep : text::UnlockStep, {&object},
                     [=, this](CVX_VornObject& layer) {
                         layer.SetLocked(locks);
                         if (locks)
                             workspace_.GetSelection()->Clear();
                     });
    } else if (x >= color_press_left && x <= color_press_right && object.GetType() != CVX_VornObjectType::Folder) {
        CVX_VornColor color = object.GetLayerColor();
        if (!PickColor(GetParent(), color))
            return;
        CVX_VornObject* layer = &object; // a folder has no color of its own to give
        // Climbs to the outermost object that isn't a folder: for a shape in a group in a folder,
        // the group gets the color.
        while (layer->GetLayerDepth() > 0 && layer->GetParent()->GetType() != CVX_VornObjectType::Folder)
            layer = layer->GetParent();
        ChangeLabels(workspace_, text::LayerProperties, {layer},
                     [&](CVX_VornObject& colored) { colored.SetLayerColor(color); });
    }
}

void LayersList::OnLButtonDblClk(int x, int y, UINT)
{
    CVX_VornObject* object = HitTest(y);
    // At depth 1 this needs x > 118, so double-clicks on the gutter and the thumbnail open
    // nothing.
    if (object && x > type_left - 4 + indent * object->GetLayerDepth())
        ShowLayerProperties(workspace_, object);
}

void LayersList::OnMouseMove(int x, int y, UINT)
{
    // Six pixels along either axis start the drag. Moving back afterwards doesn't end it.
    if (drag_state_ == DragState::Pressed &&
        std::max(std::abs(x - press_point_.x), std::abs(y - press_point_.y)) > drag_threshold)
        drag_state_ = DragState::Dragging;
    if (drag_state_ != DragState::Dragging)
        return;
    // The lower half of a row belongs to the gap below it: y = 50 is row 1 with 18 pixels over,
    // more than 16, hence gap 2.
    const int gap_in_view = y / row_height + (y % row_height > row_height / 2);
    // GetRows() also brings rows_ up to date for the next line.
    drop_gap_ = std::clamp(gap_in_view + scroll_bar_.GetPos(), 0, static_cast<int>(GetRows().size()));
    drop_level_ = ClampDropLevel(rows_, drop_gap_, (x - drop_left) / indent);
    Invalidate();
}

void LayersList::OnLButtonUp(int, int, UINT keys)
{
    // Kept before the capture is released, because OnCaptureLost then sets the state to Idle.
    const DragState state = drag_state_;
    if (state == DragState::Idle)
        return;
    ReleaseCapture();
    // During the drag the object may have been deleted, which sets pressed_ to null, or another
    // page may have become current.
    if (!workspace_.GetCurrentPage() || !pressed_ || pressed_->GetPage() != workspace_.GetCurrentPage())
        return;
    if (state == DragState::Dragging)
        DropSelection();
    else if (pressed_->IsSelected() && !just_selected_)
        Select(pressed_, keys & (MK_SHIFT | MK_CONTROL));
}

void LayersList::OnCaptureLost()
{
    // Also reached when another window takes the capture; the drag then ends without a drop.
    drag_state_ = DragState::Idle;
    Invalidate();
}

// A click on a row has taken the keys from the mat.
bool LayersList::OnKeyDown(UINT key)
{
    if (key != VK_DELETE || drag_state_ != DragState::Idle)
        return false;
    workspace_.RunCommand(command::DeleteCurrentLayer);
    return true;
}

void LayersList::OnChar(wchar_t character)
{
    workspace_.GetMatUI().OnChar(character);
}

// Whether the selected layers only get other places among the layers
static bool IsRestacking(const CVX_VornPage& page, const DropPlace& place)
{
    const auto is_layer = [&](const CVX_VornObject* object) { return object->GetParent() == &page.Root(); };
    return place.target == &page.Root() && std::ranges::all_of(page.selection.Objects(), is_layer);
}

void LayersList::DropSelection()
{
    if (workspace_.GetSelection()->IsEmpty())
        return;
    // Preparing can change the page, so the rows are listed again before the gap is resolved.
    // FindDropPlace clamps a gap that has come to lie beyond their end.
    workspace_.GetMatUI().PrepareForEdit();
    MarkRowsStale();
    const std::optional<DropPlace> place = FindDropPlace(GetRows(), drop_gap_, drop_level_);
    if (!place)
        return;
    const bool restacks = IsRestacking(*workspace_.GetCurrentPage(), *place);
    EditScope edit{workspace_, text::MoveLayer, restacks ? Record::Items : Record::Page};
    // The item has to be added before MoveObjects, while the layers are still in their old order.
    if (restacks)
        edit.Action()->AddItem(std::make_unique<RestackItem>(*place->target, edit.Selection().Objects()));
    if (edit.Page().MoveObjects(place->target, place->anchor))
        edit.MarkChanged();
}

// The menu is about the row under the mouse.
void LayersList::OnRButtonUp(int x, int y, UINT)
{
    CVX_VornObject* object = HitTest(y);
    CVX_Menu menu;
    if (!object || drag_state_ != DragState::Idle || !menu.Load(menu::Layer))
        return;
    if (!object->IsSelected()) {
        workspace_.NotifyTools();
        // NotifyTools may have removed the object found above, so the row is looked up again; if
        // nothing is there now, the selection is cleared. A row already selected keeps the whole
        // selection for the menu.
        Select(HitTest(y), false);
    }
    CVX_Menu items = menu.GetSubMenu(0);
    using namespace command;
    for (const int without_effect : {RenameLayer, ShowLayer, HideLayer, LockLayer, UnlockLayer})
        items.RemoveItem(without_effect, MenuItemBy::Command);
    items.DropSpareSeparators();
    workspace_.UpdateMenu(items);
    const POINT point = ToScreen(POINT{x, y});
    // An id of 0 means that the menu was closed without a choice.
    if (const ItemId id = menu.TrackPopup(point.x, point.y, *this))
        workspace_.RunCommand(id);
}
