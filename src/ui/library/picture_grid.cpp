/*
 * Draws a scrolling grid of cells and makes their pictures only once they come into view. OnPaint
 * starts a timer when it meets an unfinished cell; on each tick MakePictures makes quick pictures
 * itself for a short while and hands slow ones to workers. Their results arrive in OnDrawn, which
 * fills the cell and goes on to the next. Where a cell lies is worked out from its index, the
 * window's width and the scroll position, so no places are stored.
 */
#include "ui/library/picture_grid.h"

#include "imaging/graphics_context.h"
#include "platform/drawing/theme.h"
#include "platform/system/system.h"
#include "resources/icons.h"

#include <algorithm>
#include <chrono>

namespace {

constexpr int margin = 2;  // round all cells
constexpr int padding = 4; // round a picture
constexpr int caption_height = 18;

constexpr int most_workers = 4; // several grids may be in view
constexpr UINT picture_tick = 30;
constexpr std::chrono::milliseconds longest_tick{20}; // of real work, whatever the program's clock says

} // namespace

PictureGrid::PictureGrid(int picture_size, bool has_captions)
    : CVX_ControlScrollViewContent(L"WNDCLASS_PICTURE_GRID"), picture_size_(picture_size), has_captions_(has_captions),
      file_sign_(icon::PlainFile)
{
    // One worker for each processor, up to the limit: two processors give 2 workers, sixteen give
    // 4.
    for (int i = std::min(GetProcessorCount(), most_workers); i > 0; --i)
        workers_.emplace_back(*this);
}

// Defined here, where CVX_GraphicsContext is a complete type, which the unique_ptr in each cell
// needs to delete it.
PictureGrid::~PictureGrid() = default;

void PictureGrid::Attach(ItemId id, ItemId scroll_bar_id, const CVX_Dialog& dialog)
{
    CVX_Control::Attach(id, dialog);
    scroll_bar_.Attach(scroll_bar_id, dialog);
    // A line step is a third of a row. With pictures of 96 and captions a row is 96 + 8 + 18 = 122
    // high, and the step is 40.
    scroll_bar_.SetLineStep(GetCellSize().cy / 3);
    SetScrollView(scroll_view_);
    scroll_view_.SetBars(&scroll_bar_);
    scroll_view_.UpdateScrollBars();
}

void PictureGrid::Place(const CVX_Rect& area)
{
    const int edge = area.right - theme::ScrollBarWidth;
    scroll_bar_.SetRect({edge, area.top, area.right, area.bottom});
    SetRect({area.left, area.top, edge, area.bottom});
}

void PictureGrid::SetEmptyText(std::wstring text)
{
    empty_text_ = std::move(text);
    Invalidate();
}

// Without a picture the cell still counts as made and shows the file sign.
PictureGrid::Picture PictureGrid::MakePicture(int)
{
    return nullptr;
}

// The old hot index may lie behind the end of the new cells, so it is dropped. A cell carried over
// from the old list keeps its order, and a drawing under way still finds it at its new index;
// results for cells that are gone are discarded in OnDrawn.
void PictureGrid::SetCells(std::vector<Cell> cells)
{
    cells_ = std::move(cells);
    hot_ = -1;
    scroll_view_.UpdateScrollBars();
}

void PictureGrid::Reset(int count)
{
    SetCells(std::vector<Cell>(count));
    ScrollTo(0, 0);
}

// ---- Where the cells are. The columns share the width ----

int PictureGrid::GetColumns() const
{
    // A width of 500 with pictures of 96 gives 496 / 104 = 4 columns. There is at least one column
    // however narrow the window, so the divisions by this number hold.
    return std::max(1, (GetWidth() - 2 * margin) / (picture_size_ + 2 * padding));
}

SIZE PictureGrid::GetCellSize() const
{
    // The columns share the room that is left: 496 / 4 makes cells 124 wide for pictures of 96.
    // The height doesn't stretch.
    return {std::max(1, (GetWidth() - 2 * margin) / GetColumns()),
            picture_size_ + 2 * padding + (has_captions_ ? caption_height : 0)};
}

int PictureGrid::GetRowsInView() const
{
    return std::max(1, GetHeight() / GetCellSize().cy);
}

SIZE PictureGrid::GetContentSize() const
{
    // Rounded up, so that a last row that isn't full counts: 10 cells in 4 columns make 13 / 4 = 3
    // rows.
    const int rows = (GetCount() + GetColumns() - 1) / GetColumns();
    return {0, rows * GetCellSize().cy + 2 * margin};
}

// In window coordinates, so a cell scrolled out at the top has a negative top. In 4 columns of 124
// by 122, cell 5 is in column 1 of row 1: its left is 126 and its top 124 less the scroll
// position.
CVX_Rect PictureGrid::GetCellRect(int index) const
{
    const SIZE size = GetCellSize();
    const int left = margin + index % GetColumns() * size.cx;
    const int top = margin + index / GetColumns() * size.cy - GetScrollPos().y;
    return {left, top, left + size.cx, top + size.cy};
}

std::pair<int, int> PictureGrid::GetCellsInView() const
{
    // With rows of 122, 4 columns, a height of 300 and a scroll position of 130, top is 128: the
    // first cell is 1 * 4 = 4 and the end (428 / 122 + 1) * 4 = 16, or the count if that is less.
    // Unscrolled, top is -2, which the division still rounds to row 0.
    const int top = GetScrollPos().y - margin, height = GetCellSize().cy;
    return {top / height * GetColumns(), std::min(GetCount(), ((top + GetHeight()) / height + 1) * GetColumns())};
}

int PictureGrid::FindCell(int x, int y) const
{
    const auto [first, end] = GetCellsInView();
    for (int index = first; index < end; ++index) {
        if (GetCellRect(index).Contains({x, y}))
            return index;
    }
    return -1;
}

void PictureGrid::ScrollIntoView(int index)
{
    // Scrolls no further than needed. In a view 300 high, a cell whose bottom is at 370 moves the
    // view by 370 - 300 + 2 = 72 and then ends just above the margin.
    const CVX_Rect cell = GetCellRect(index);
    if (cell.top < margin)
        ScrollTo(0, GetScrollPos().y + cell.top - margin);
    else if (cell.bottom > GetHeight() - margin)
        ScrollTo(0, GetScrollPos().y + cell.bottom - GetHeight() + margin);
}

void PictureGrid::OnSize(int, int)
{
    scroll_view_.UpdateScrollBars();
}

void PictureGrid::Refresh()
{
    hot_ = -1;
    Invalidate();
}

// ---- Drawing ----

void PictureGrid::OnPaint(HDC dc)
{
    CVX_Rect area = GetClientRect();
    theme::FillArea(dc, area, theme::Field);
    SelectObject(dc, GetDefaultFont());
    SetBkMode(dc, TRANSPARENT);
    if (cells_.empty()) {
        constexpr UINT format = DT_CENTER | DT_WORDBREAK | DT_NOPREFIX;
        area = {area.left + 12, area.top, area.right - 12, area.bottom};
        CVX_Rect measured = area;
        // DT_VCENTER works only for a single line, so wrapped text is measured first and its top
        // moved down by half the spare height. DT_CALCRECT changes the rectangle it gets, hence
        // the copy.
        area.top += (area.Height() - DrawTextW(dc, empty_text_, measured, format | DT_CALCRECT)) / 2;
        SetTextColor(dc, theme::QuietText);
        DrawTextW(dc, empty_text_, area, format);
    }
    const auto [first, end] = GetCellsInView();
    for (int index = first; index < end; ++index) {
        DrawCell(dc, index);
        // The exchange starts the timer once, however many cells are unfinished, until
        // MakePictures has stopped it again.
        if (!cells_[index].is_made && !std::exchange(is_making_, true))
            picture_timer_.Repeat(picture_tick);
    }
    theme::DrawFlatButton(dc, GetClientRect(), {.focused = HasFocus()}, false);
}

void PictureGrid::DrawCell(HDC dc, int index)
{
    const CVX_Rect area = GetCellRect(index);
    const bool is_selected = IsCellSelected(index);
    if (is_selected || index == hot_)
        theme::FillRounded(dc, area, is_selected ? theme::Accent : theme::DisabledFace);

    const int left = area.left + (area.Width() - picture_size_) / 2, top = area.top + padding;
    const CVX_Rect place = {left, top, left + picture_size_, top + picture_size_};
    const Cell& cell = cells_[index];
    if (cell.picture) {
        cell.picture->BlitToDC(0, 0, dc, left, top, picture_size_, picture_size_);
    } else {
        // A plain patch means the picture is still to come; the file sign on it means there will
        // be none.
        theme::FillArea(dc, place, theme::HotRow);
        if (cell.is_made)
            theme::DrawIcon(dc, place, file_sign_.Get(), {.ground = theme::HotRow});
    }
    DrawBadge(dc, index, place);

    if (has_captions_) {
        SetTextColor(dc, is_selected ? theme::Text : theme::Gray(0xE4));
        DrawTextW(dc, GetCellCaption(index), CVX_Rect{area.left + 2, place.bottom, area.right - 2, area.bottom},
                  DT_CENTER | DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX | DT_END_ELLIPSIS);
    }
}

void PictureGrid::MakePictures()
{
    const auto deadline = std::chrono::steady_clock::now() + longest_tick;
    auto [index, end] = GetCellsInView();
    // The time is checked between cells, so one long picture can overrun it. Cells not reached
    // stay unmade, and the next tick starts again from the first cell then in view.
    for (; index < end && std::chrono::steady_clock::now() < deadline; ++index) {
        Cell& cell = cells_[index];
        // A cell with an order is already with a worker; starting it again would draw it twice.
        if (cell.is_made || cell.order != 0)
            continue;
        if (Drawing drawing = GetSlowDrawing(index)) {
            // All workers are busy: the loop ends as if all cells were done, which stops the
            // timer. It would only tick in vain until a worker is free.
            if (!StartDrawing(cell, std::move(drawing)))
                index = end - 1; // OnDrawn goes on
            continue;
        }
        cell.is_made = true;
        cell.picture = MakePicture(index);
        Invalidate();
    }
    if (index >= end) {
        picture_timer_.Stop();
        is_making_ = false;
    }
}

bool PictureGrid::StartDrawing(Cell& cell, Drawing drawing)
{
    const auto worker = std::ranges::find(workers_, false, &LateResult<Picture>::IsRunning);
    if (worker == workers_.end())
        return false;
    // Counting starts at 1, since 0 marks a cell without a drawing. The worker's result carries
    // this number rather than an index or a reference, because cells_ may be replaced in the
    // meantime.
    const int order = cell.order = ++last_order_;
    worker->Start(std::move(drawing), [this, order](Picture picture) { OnDrawn(order, std::move(picture)); });
    return true;
}

void PictureGrid::OnDrawn(int order, Picture picture)
{
    // No cell has the number any more if the cells were replaced meanwhile; the picture is then
    // dropped. The worker has finished even so, and the next drawing is looked for in either case.
    if (const auto cell = std::ranges::find(cells_, order, &Cell::order); cell != cells_.end()) {
        cell->picture = std::move(picture);
        cell->is_made = true;
        Invalidate();
    }
    MakePictures(); // the next one
}

// ---- The mouse ----

void PictureGrid::SetHot(int index)
{
    // Moving about within one cell neither repaints nor calls OnHot again.
    if (std::exchange(hot_, index) == index)
        return;
    Invalidate();
    OnHot(index);
}

void PictureGrid::OnMouseMove(int x, int y, UINT)
{
    SetHot(FindCell(x, y));
}

void PictureGrid::OnMouseLeave()
{
    SetHot(-1);
}
