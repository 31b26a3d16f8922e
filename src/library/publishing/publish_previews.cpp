/*
 * Draws the preview of an item and writes it as a PNG file. A collection becomes a grid of its
 * items on one sheet, an item with an object is rendered from a refreshed clone, and the others
 * show sample letters of their font or their source picture. Where no picture comes about,
 * RenderPreview returns false and writes nothing.
 */
#include "document/pictures/picture_files.h"
#include "document/text/glyph.h"
#include "imaging/codecs/image_png.h"
#include "imaging/graphics_context.h"
#include "library/publishing/publish_data.h"
#include "rendering/object_image.h"

#include <cmath>

namespace {

constexpr int picture_size = 240;

bool MakeSheet(CVX_GraphicsContext& sheet)
{
    if (!sheet.Create(picture_size, picture_size, SurfaceKind::Picture))
        return false;
    sheet.FillAll(0xFFFFFF);
    cairo_set_line_width(sheet.Cairo(), 0.5);
    return true;
}

// In a square grid, row by row
CVX_Rect CellOf(size_t index, size_t count)
{
    // Five cells need 3 columns of 80 pixels, so index 4 lies in column 1 of row 1, at 80, 80. The
    // count must not be 0, as the size is divided by the columns.
    const int columns = static_cast<int>(std::ceil(std::sqrt(count))), size = picture_size / columns;
    const int left = static_cast<int>(index) % columns * size, top = static_cast<int>(index) / columns * size;
    return {left, top, left + size, top + size};
}

std::unique_ptr<CVX_Image> RenderFontPreview(const CVX_VornFont& font)
{
    std::vector<std::unique_ptr<CVX_VornObjectGlyph>> glyphs;
    for (const wchar_t character : std::wstring_view(L"abcdefABCDEF1234")) {
        // Characters without an outline are dropped before the grid is laid out, so they leave no
        // holes. All 16 make 4 columns of 60 pixels; with none, the sheet stays blank.
        if (auto glyph = std::make_unique<CVX_VornObjectGlyph>(character, font, 1); glyph->LoadOutline())
            glyphs.push_back(std::move(glyph));
    }
    CVX_GraphicsContext sheet;
    if (!MakeSheet(sheet))
        return nullptr;
    for (size_t i = 0; i < glyphs.size(); i++)
        glyphs[i]->DrawPreview(sheet, CellOf(i, glyphs.size()), nullptr, 0);
    return sheet.CreateImage();
}

// Of an item that is a font or a picture
std::unique_ptr<CVX_Image> PictureOf(const CVX_VornPublishItem& item)
{
    if (item.font)
        return RenderFontPreview(*item.font);
    CVX_VornProjectPicture source;
    source.file = item.source_file;
    auto picture = std::make_unique<CVX_Image>();
    return item.source_type == PublishSource::Image && source.LoadPicture(*picture) ? std::move(picture) : nullptr;
}

bool RenderCollection(const CVX_VornPublishData& data, const CVX_FilePath& png)
{
    CVX_GraphicsContext sheet;
    if (!MakeSheet(sheet))
        return false;
    const auto& items = data.GetItems();
    // The first item gets no cell, so cells count from i - 1. With a single item the loop doesn't
    // run, and CellOf isn't asked for a grid of 0.
    for (size_t i = 1; i < items.size(); i++) {
        const CVX_Rect cell = CellOf(i - 1, items.size() - 1);
        if (items[i]->object) {
            items[i]->object->DrawPreview(sheet, cell, nullptr, 0);
        } else if (const std::unique_ptr<CVX_Image> picture = PictureOf(*items[i])) {
            picture->Resize(cell.Width(), cell.Height(), true);
            // Centres a picture that is smaller than its cell: one of 80 by 40 in a cell of 80 by
            // 80 moves down by 20.
            sheet.DrawImage(*picture, cell.left + (cell.Width() - picture->width) / 2,
                            cell.top + (cell.Height() - picture->height) / 2);
        }
    }
    return sheet.SavePng(png);
}

} // namespace

bool CVX_VornPublishItem::RenderPreview(const CVX_FilePath& png) const
{
    if (is_collection)
        return RenderCollection(owner_, png);
    const ObjectPtr copy = object ? object->Clone() : nullptr;
    if (copy)
        copy->RefreshGeometry(0);
    // An object that can't be rendered gives no preview; the font or source picture isn't tried
    // instead.
    const std::unique_ptr<CVX_Image> picture = copy ? RenderObjectImage(*copy) : PictureOf(*this);
    return picture && WritePngFile(*picture, png);
}
