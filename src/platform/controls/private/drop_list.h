// The list that opens below a combo box.
#pragma once

#include "platform/controls/private/field.h"

class DropList : public Field {
public:
    // Who opened it: has the rows and draws them.
    class Owner {
    public:
        virtual ~Owner() = default;
        virtual int RowCount() const = 0;
        virtual int ListRowHeight() const = 0;
        virtual void PaintRow(HDC dc, int row, const RECT& area, bool chosen) = 0;
        virtual void OnListDone(int row) = 0; // -1: nothing was chosen
    };

    using Field::Field;
    LRESULT OnMessage(UINT message, WPARAM first, LPARAM second) override;

    // Below `anchor` (on the screen), or above it where there is more room; at least as wide as it.
    static HWND Open(Owner& owner, HWND control, const RECT& anchor, int width, int height, int chosen);
    static void Choose(HWND list, int row); // marks it and brings it into view
    static int GetChosen(HWND list);

private:
    int RowAt(POINT point) const;
    RECT RowArea(int row) const;
    void Mark(int row);
    void OnPress(POINT point);
    void Paint(HDC dc, const RECT& dirty) override;

    Owner* owner_ = nullptr;
    int chosen_ = -1;
};
