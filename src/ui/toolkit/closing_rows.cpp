/*
 * Closes the gaps that hidden controls leave in a dialog. Take reads the template's layout once
 * and sorts the items into rows, with group boxes kept apart. Close works out the places from
 * those stored areas, not from where the windows stand now, so it can run again and again without
 * shifts adding up.
 */
#include "ui/toolkit/closing_rows.h"

#include "ui/toolkit/dialog.h"

#include <algorithm>

namespace {

constexpr int gap = 8; // pixels, as in the templates

bool IsFrame(const CVX_Window& item)
{
    const HWND window = item.GetWindow();
    return GetClassNameW(window) == WC_BUTTON && (GetWindowLongPtrW(window, GWL_STYLE) & BS_TYPEMASK) == BS_GROUPBOX;
}

bool IsEmptyLabel(const CVX_Window& item)
{
    const HWND window = item.GetWindow();
    // An etched line is a static without a text too, but it is something to see, so it doesn't
    // count as empty.
    const bool is_line = (GetWindowLongPtrW(window, GWL_STYLE) & SS_TYPEMASK) == SS_ETCHEDHORZ;
    return GetClassNameW(window) == WC_STATIC && !is_line && item.GetText().empty();
}

void Put(const CVX_Window& item, const CVX_Rect& area)
{
    if (item.GetRectInParent() != area)
        MoveWindow(item.GetWindow(), area);
}

} // namespace

void ClosingRows::Take(const CVX_Dialog& dialog, ItemId frame_id)
{
    const CVX_Window only_in = frame_id ? dialog.Item(frame_id) : CVX_Window();
    std::vector<Item> items;
    for (const CVX_Window& window : dialog.GetChildren()) {
        const CVX_Rect area = window.GetRectInParent();
        if (window != only_in && (!only_in.HasWindow() || only_in.GetRectInParent().Contains({area.left, area.top})))
            (IsFrame(window) ? frames_ : items).push_back({window, area});
    }
    std::ranges::sort(items, {}, [](const Item& item) { return item.area.top; });
    for (const Item& item : items) {
        // Items that overlap in height share a row: 10 to 24 and 12 to 30 make one from 10 to 30,
        // and an item at 30 opens the next.
        if (rows_.empty() || item.area.top >= rows_.back().bottom)
            rows_.push_back({item.area.top, item.area.bottom, {}});
        rows_.back().bottom = std::max(rows_.back().bottom, item.area.bottom);
        rows_.back().items.push_back(item);
    }
    for (Row& row : rows_) {
        // Items without a width go only now, so they have still stretched their row.
        std::erase_if(row.items, [](const Item& item) { return item.area.Width() <= 0; });
        std::ranges::stable_sort(row.items, {}, [](const Item& item) { return item.area.left; });
    }
}

int ClosingRows::Close()
{
    const auto is_shown = [](const Item& item) { return item.window.HasVisibleStyle(); };
    const auto is_used = [&](const Row& row) { // a label without a text only keeps a place
        return std::ranges::any_of(row.items,
                                   [&](const Item& item) { return is_shown(item) && !IsEmptyLabel(item.window); });
    };
    // An unused row from 40 to 60 saves 20 and one gap, so the row at 68 moves up to 40.
    const auto saved_above = [&](int y) {
        int saved = 0;
        for (const Row& row : rows_)
            saved += row.top < y && !is_used(row) ? row.bottom - row.top + gap : 0;
        return saved;
    };

    for (const Row& row : rows_) {
        const int up = saved_above(row.top);
        const bool moves_left = !row.items.empty() && !is_shown(row.items.front());
        size_t place = 0;
        int free_from = 0;
        for (const Item& item : row.items) {
            int left = item.area.left;
            if (moves_left && is_shown(item)) {
                // The first shown item takes the row's beginning, later ones stop at the second
                // place, and none moves right. With items at 10, 70 (40 wide) and 120, of which
                // the first is hidden, the others go to 10 and 70.
                left = std::min(left, std::max(free_from, row.items[std::min<size_t>(place++, 1)].area.left));
                free_from = left + item.area.Width() + gap;
            }
            Put(item.window, {left, item.area.top - up, left + item.area.Width(), item.area.bottom - up});
        }
    }
    // Top and bottom shift separately, so a frame loses the height of the unused rows inside it.
    for (const auto& [window, area] : frames_)
        Put(window, {area.left, area.top - saved_above(area.top), area.right, area.bottom - saved_above(area.bottom)});
    return rows_.empty() ? 0 : saved_above(rows_.back().bottom);
}
