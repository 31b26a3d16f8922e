// Rows of fonts for menus, drop lists and lists that draw themselves: the name, and some letters in the font.
#pragma once

#include "document/text/font_library.h"
#include "platform/drawing/drawing.h"
#include "ui/toolkit/drawn_item.h"

// It keeps copies of the fonts, so the list that it was prepared from may change.
class CVX_VornFontSampleList {
public:
    void Prepare(const CVX_FontList& fonts);
    void Clear();
    int GetCount() const { return static_cast<int>(fonts_.size()); }
    const CVX_VornFont* GetFont(int index) const; // none outside the list

    // A row without a font is a separator. Rows of a list have the name in its first column and the sample in its
    // second. `ground` is that of the menu or list.
    void Draw(int index, const DrawnItem& item, COLORREF ground) const;

private:
    int GetWidestName(HDC dc) const;

    std::vector<CVX_VornFont> fonts_;
    mutable int widest_name_ = -1; // measured when the first row is drawn
};
