// Rows of small pictures that scroll. It shows at once; the pictures of the cells in view follow, a few at a time.
#pragma once

#include "ui/toolkit/controls/scroll_view.h"
#include "ui/toolkit/late_result.h"
#include "ui/toolkit/program_icon.h"
#include "ui/toolkit/timer.h"

#include <deque>
#include <memory>
#include <vector>

class CVX_GraphicsContext;

// In a template: own 1 "WNDCLASS_PICTURE_GRID", with a vscroll beside it.
class PictureGrid : public CVX_ControlScrollViewContent {
public:
    PictureGrid(int picture_size, bool has_captions);
    ~PictureGrid() override;

    void Attach(ItemId id, ItemId scroll_bar_id, const CVX_Dialog& dialog);
    void Place(const CVX_Rect& area); // with its scroll bar
    void SetEmptyText(std::wstring text);

    int GetCount() const { return static_cast<int>(cells_.size()); }
    CVX_Rect GetCellRect(int index) const;
    bool HasPicture(int index) const { return cells_[index].picture != nullptr; }
    void ScrollIntoView(int index);

    SIZE GetContentSize() const override;
    void Refresh() override;

protected:
    using Picture = std::unique_ptr<CVX_GraphicsContext>;
    struct Cell {
        Picture picture;
        bool is_made = false; // without a picture it then shows a plain file sign
        int order = 0;        // number of its drawing on a worker
    };
    using Drawing = std::function<Picture()>;

    // One of them for each grid. A slow drawing is made on a worker, and needs nothing that is the grid's.
    virtual Picture MakePicture(int index);
    virtual Drawing GetSlowDrawing(int /*index*/) { return nullptr; }
    virtual std::wstring GetCellCaption(int /*index*/) const { return {}; }
    virtual bool IsCellSelected(int /*index*/) const { return false; }
    virtual void OnHot(int /*index*/) {} // the cell under the mouse; -1: none
    virtual void DrawBadge(HDC, int /*index*/, const CVX_Rect& /*picture*/) {}

    void SetCells(std::vector<Cell> cells); // stays scrolled as far as it can
    void Reset(int count);                  // new cells, from the top
    int FindCell(int x, int y) const;       // -1: none
    int GetColumns() const;
    int GetRowsInView() const;

    void OnPaint(HDC dc) override;
    void OnSize(int width, int height) override;
    void OnMouseMove(int x, int y, UINT keys) override;
    void OnMouseLeave() override;
    void OnFocus(bool) override { Invalidate(); }

    const int picture_size_;
    std::vector<Cell> cells_;

private:
    SIZE GetCellSize() const;
    std::pair<int, int> GetCellsInView() const; // the first, and the one behind the last
    void DrawCell(HDC dc, int index);
    void SetHot(int index);

    void MakePictures();
    bool StartDrawing(Cell& cell, Drawing drawing); // false while all workers are busy
    void OnDrawn(int order, Picture picture);

    const bool has_captions_;
    CVX_ControlScrollView scroll_view_;
    CVX_ControlScrollBar scroll_bar_;
    ProgramIcon file_sign_;
    std::wstring empty_text_;
    int hot_ = -1;
    bool is_making_ = false; // the timer runs
    int last_order_ = 0;
    std::deque<LateResult<Picture>> workers_;
    Timer picture_timer_{*this, [this] { MakePictures(); }};
};
