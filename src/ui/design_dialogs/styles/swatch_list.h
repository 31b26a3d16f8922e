// Named swatches in rows, one of which may be chosen: gradients, pens.
#pragma once

#include "ui/toolkit/controls/scroll_bar.h"
#include "ui/toolkit/controls/scroll_view.h"

class CVX_GraphicsContext;

class SwatchList : public CVX_ControlScrollViewContent {
public:
    SwatchList(const wchar_t* window_class, int row_height);
    void Bind(const CVX_Dialog& dialog, ItemId id, ItemId scroll_bar_id);

    int GetSelected() const { return selected_; } // -1: none
    void ShowRows(int selected);                  // after they have changed

    TVX_Event<int> choice_event; // by the user
    TVX_Event<int> double_click_event;

protected:
    virtual int GetCount() const = 0;
    virtual std::wstring GetName(int row) const = 0;
    virtual void DrawSwatch(int row, CVX_GraphicsContext& swatch) const = 0; // all of it

private:
    SIZE GetContentSize() const override { return {GetClientRect().Width(), GetCount()}; }
    void OnPaint(HDC dc) override;
    void OnLButtonDown(int x, int y, UINT keys) override;
    void OnLButtonDblClk(int x, int y, UINT keys) override;
    bool OnKeyDown(UINT key) override;
    void Choose(int row);

    CVX_ControlScrollView view_;
    CVX_ControlScrollBar bar_;
    int selected_ = -1;
};
