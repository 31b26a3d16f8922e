// The font of a device context.
#pragma once

#include "platform/drawing/drawing.h"

class CVX_GdiFont {
public:
    CVX_GdiFont(); // Arial, 12 pixels
    ~CVX_GdiFont() { DeleteObject(font_); }
    CVX_GdiFont(const CVX_GdiFont&) = delete;
    CVX_GdiFont& operator=(const CVX_GdiFont&) = delete;

    // On failure the font stays as it is.
    bool SetSize(int pixels); // height of the letters
    int GetSize() const;
    const LOGFONTW& Description() const { return description_; }

    void SelectIntoContext(HDC context) const; // which keeps it, also when this object is gone

private:
    bool Recreate(const LOGFONTW& description);

    LOGFONTW description_;
    HFONT font_ = nullptr;
};
