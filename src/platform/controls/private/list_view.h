// List view: rows in columns below a header, or large pictures. list_view.cpp holds what the rows are and what the
// owner asks; list_view_input.cpp mouse and keys; list_view_paint.cpp where everything lies and how it looks.
#pragma once

#include "platform/controls/private/field.h"

#include <vector>

class ListView : public Field {
public:
    using Field::Field;
    LRESULT OnMessage(UINT message, WPARAM first, LPARAM second) override;

private:
    struct Column {
        std::wstring title;
        int width = 80;
        int format = LVCFMT_LEFT;
    };
    struct Cell {
        std::wstring text;
        int image = -1;
    };
    struct Row {
        std::vector<Cell> cells; // one for each column that was set
        LPARAM parameter = 0;
        UINT state = 0; // LVIS_ bits
        int indent = 0;
    };
    struct Hit {
        int row = -1, column = -1;
        UINT part = LVHT_NOWHERE;
    };

    // ---- What there is ----
    int Count() const { return static_cast<int>(rows_.size()); }
    bool IsReport() const { return (Style() & LVS_TYPEMASK) == LVS_REPORT; }
    bool HasHeader() const { return IsReport() && !(Style() & LVS_NOCOLUMNHEADER); }
    bool Exists(WPARAM row) const { return row < rows_.size(); }
    const std::wstring& TextOf(const Row& row, int column) const;

    int InsertColumn(int index, const LVCOLUMNW& settings);
    void SetColumn(Column& column, const LVCOLUMNW& settings);
    void SetColumnWidth(int index, int width);
    int FittingWidth(int index) const;

    int InsertRow(const LVITEMW& settings);
    void SetRow(int index, const LVITEMW& settings);
    bool GetRow(LVITEMW& settings) const;
    void DeleteAllRows();

    void SetState(int row, UINT state, UINT mask); // -1: all
    int NextRow(int after, UINT wanted) const;
    void SendRowNotification(int row, int code, UINT new_state = 0, UINT old_state = 0);

    // ---- The user ----
    void OnPress(UINT message, UINT keys, POINT point);
    void OnMove(POINT point);
    void OnRelease(POINT point);
    void OnRightPress(POINT point);
    bool OnKey(UINT key);
    void OnCharacter(wchar_t letter);
    void Choose(int row, bool extend, bool toggle);
    void SetFocusRow(int row);
    void ToggleCheck(int row);

    void PressHeader(POINT point, bool twice);
    void DragHeader(POINT point);
    void ReleaseHeader(POINT point);
    int DividerAt(int x) const; // the column that ends there
    int ColumnAt(int x) const;

    // ---- Place and look ----
    int FixedTop() const override { return HasHeader() ? header_height : 0; }
    SIZE LineSize() const override;
    void LayOut();
    void AskRowHeight();
    RECT ColumnArea(int column) const; // x only, in the content
    int IconsPerLine() const;
    RECT RowInContent(int row) const;
    RECT RowArea(int row) const; // in the client area
    RECT PartArea(int row, int column, int part) const;
    void FirstAndLastVisible(int& first, int& last) const;
    Hit HitTest(POINT point) const;
    void RedrawRow(int row);

    void Paint(HDC dc, const RECT& dirty) override;
    void PaintHeader(HDC dc);
    void PaintReportRow(HDC dc, int row);
    void PaintIconRow(HDC dc, int row);
    void LetOwnerPaint(HDC dc, int row);
    COLORREF RowGround(int row) const;

    static constexpr int header_height = 22;
    static constexpr UINT unchecked = 0x1000, checked = 0x2000; // in LVIS_STATEIMAGEMASK

    std::vector<Column> columns_;
    std::vector<int> order_; // columns from left to right
    std::vector<Row> rows_;
    UINT extended_style_ = 0;
    int row_height_ = theme::RowHeight;
    bool asked_row_height_ = false;
    int focus_row_ = -1, anchor_row_ = -1, hot_row_ = -1;
    HIMAGELIST large_images_ = nullptr, small_images_ = nullptr;
    int sort_column_ = -1;
    bool sort_falls_ = false;

    // While a button is held
    enum class Grip { None, Row, Divider, Title } grip_ = Grip::None;
    int grip_column_ = -1, hot_column_ = -1;
    POINT grip_point_;
    int grip_width_ = 0;
    bool moved_ = false, choose_on_release_ = false;
    Hit pressed_;

    TypedSearch search_;
};
