// A picture in memory to draw on.
#pragma once

#include "platform/system/rect.h"
#include "platform/system/types.h"

// A bitmap with a device context that draws on it, as fine as the screen; its ground is transparent under text.
class CVX_MemoryBitmap {
public:
    CVX_MemoryBitmap() = default;
    ~CVX_MemoryBitmap() { Destroy(); }
    CVX_MemoryBitmap(const CVX_MemoryBitmap&) = delete;
    CVX_MemoryBitmap& operator=(const CVX_MemoryBitmap&) = delete;

    bool Create(int width, int height); // in place of the one before
    bool Destroy();                     // true when there was none

    HDC GetContext() const { return context_; }
    HBITMAP GetBitmap() const { return bitmap_; }

private:
    HDC context_ = nullptr;
    HBITMAP bitmap_ = nullptr;
};
