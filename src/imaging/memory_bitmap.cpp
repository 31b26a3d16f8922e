/*
 * Pairs a bitmap with a device context, and gives up both when either can't be made.
 */
#include "imaging/memory_bitmap.h"

#include "platform/drawing/drawing.h"

bool CVX_MemoryBitmap::Create(int width, int height)
{
    Destroy();
    if (width < 1 || height < 1)
        return false;
    bitmap_ = CreateScreenBitmap(width, height);
    context_ = bitmap_ ? CreateCompatibleDC() : nullptr;
    if (!context_) {
        Destroy();
        return false;
    }
    SelectObject(context_, bitmap_);
    SetBkMode(context_, TRANSPARENT);
    return true;
}

bool CVX_MemoryBitmap::Destroy()
{
    // The single & lets both deletions run even if the first fails; the context goes before the
    // bitmap selected into it.
    bool good = (!context_ || DeleteDC(context_)) & (!bitmap_ || DeleteObject(bitmap_));
    context_ = nullptr;
    bitmap_ = nullptr;
    return good;
}
