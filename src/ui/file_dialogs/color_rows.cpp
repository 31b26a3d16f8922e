#include "ui/file_dialogs/color_rows.h"

#include "imaging/offscreen_bitmap.h"
#include "platform/system/format.h"

void FillWithColors(CVX_ControlListView& list, const std::vector<uint32_t>& colors)
{
    constexpr int side = 16;
    const HIMAGELIST swatches = ImageList_Create(side, side);
    list.DeleteAllItems();
    list.SetImageList(swatches);
    CVX_OffscreenBitmap swatch;
    swatch.Create(side, side, 24);
    for (const uint32_t color : colors) {
        swatch.Clear(color);
        list.InsertItem({.index = list.GetItemCount(),
                         .text = Format(L"#%02X%02X%02X", color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF),
                         .image = ImageList_Add(swatches, swatch.Bitmap())});
    }
}
