// A list of things that are cut one after the other: each row can be switched off, and dragged to another place.
#pragma once

#include "imaging/graphics_context.h"
#include "ui/toolkit/controls/scroll_view.h"

#include <map>

class CutOrderList : public CVX_ControlScrollViewContent {
public:
    CutOrderList(const wchar_t* window_class, int row_height);

    void Attach(ItemId id, ItemId scroll_bar_id, const CVX_Dialog& dialog);
    void Reload(); // there are other rows now; from the top
    void ShowWithBar(bool shown) { view_.Show(shown); }

    SIZE GetContentSize() const override { return {0, GetCount()}; }

protected:
    static constexpr int check_width = 26; // a row's own part begins here

    virtual int GetCount() const = 0;
    virtual bool IsChecked(int row) const = 0;
    virtual int GetCurrent() const = 0;
    virtual SIZE GetPictureSize() const = 0;
    virtual void DrawPicture(int row, CVX_GraphicsContext& context) const = 0; // once; it is kept
    virtual std::wstring GetCaption(int /*row*/) const { return {}; }

    virtual void SetCurrent(int row) = 0;
    virtual void Toggle(int row) = 0;
    virtual void Move(int from, int to) = 0; // in front of the row at `to`

private:
    int GetDropIndex(int y) const;
    void DrawRow(HDC dc, int row, const CVX_Rect& area);

    void OnPaint(HDC dc) override;
    void OnSize(int, int) override { view_.UpdateScrollBars(); }
    void OnLButtonDown(int x, int y, UINT keys) override;
    void OnMouseMove(int x, int y, UINT keys) override;
    void OnLButtonUp(int x, int y, UINT keys) override;
    void OnCaptureLost() override;
    bool OnMouseWheel(int, UINT) override { return false; }
    bool OnWheelNotches(int notches, UINT modifiers) override;

    CVX_ControlScrollView view_;
    CVX_ControlScrollBar bar_;
    std::map<int, CVX_GraphicsContext> pictures_; // of the rows that were seen
    int pressed_row_ = -1;
    POINT press_;
    std::optional<int> drop_index_; // while a row is dragged
};
