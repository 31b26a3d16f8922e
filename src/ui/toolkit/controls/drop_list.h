// A list that drops down; one entry is chosen.
#pragma once

#include "ui/toolkit/control.h"

// A new choice reaches the dialog's OnCommand with Notice::Chosen. Indices are -1 for "none" and when something fails.
class CVX_ControlDropList : public CVX_Control {
public:
    int AddString(std::wstring_view text);
    int AddStringById(TextId string_id);
    int AddSeparator();
    int InsertString(std::wstring_view text, int index);
    int DeleteString(int index); // how many are left
    void DeleteLast();
    void Clear();

    int GetCount() const;
    std::wstring GetString(int index) const;

    int GetCurSel() const;
    std::wstring GetCurSelText() const { return GetString(GetCurSel()); }
    void SetCurSel(int index);

    void SetDropWidth(int width);           // of the open list, at least
    void SetRowSize(int width, int height); // for rows that the dialog draws
};
