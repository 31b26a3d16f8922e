/*
 * Draws rows that show a font's name and a sample of it, from copies of the fonts that Prepare
 * takes. Draw paints the row's ground, divides the row between name and sample, and then shows
 * either letters in the font itself or, for a package, the picture stored in its file. The widest
 * name is measured once and kept until Prepare or Clear.
 */
#include "ui/workspace/font_samples.h"

#include "formats/native/digi_file.h"
#include "imaging/image.h"
#include "platform/drawing/theme.h"

#include <algorithm>
#include <cairo.h>

namespace {

constexpr UINT one_line = DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX;
constexpr int indent = 4;

void DrawLetters(HDC dc, const CVX_VornFont& font, const CVX_Rect& area)
{
    LOGFONTW description = font.GetDescription();
    description.lfWidth = 0;
    // A negative height asks for characters of that size rather than for a line cell, and the zero
    // width lets the system choose one that suits it.
    description.lfHeight = -12;
    const HFONT sample_font = CreateFontIndirectW(description);
    if (!sample_font)
        return;
    const HFONT previous = SelectObject(dc, sample_font);
    DrawTextW(dc, L"abcdeABCDE", area, one_line);
    // The old font goes back first, because a font must not be deleted while it is selected into a
    // context.
    SelectObject(dc, previous);
    DeleteObject(sample_font);
}

// The picture is black on white; here its ink takes the color of the row's text.
void DrawPackagePreview(HDC dc, const CVX_FilePath& file, const CVX_Rect& area)
{
    CVX_VornDigiFile package;
    CVX_Image image;
    if (!package.LoadFile(file) || !package.font || !package.font->ReadPreviewImage(image) || image.IsEmpty())
        return;
    cairo_surface_t* ink = cairo_image_surface_create(CAIRO_FORMAT_A8, image.width, image.height);
    // No data comes back if the surface could not be made; destroying it below is still allowed.
    if (uint8_t* row = cairo_image_surface_get_data(ink)) {
        for (int y = 0; y < image.height; y++, row += cairo_image_surface_get_stride(ink)) {
            // Black 0 becomes full ink 255, white 255 becomes 0, and a gray of 200 becomes 55.
            // Only the first byte of each pixel is read.
            for (int x = 0; x < image.width; x++)
                row[x] = static_cast<uint8_t>(255 - image.Row(y)[x * image.BytesPerPixel()]);
        }
        cairo_surface_mark_dirty(ink);

        const COLORREF color = GetTextColor(dc);
        // The height alone sets the scale: a picture 60 high in a row of 15 is drawn at 0.25. What
        // is then too wide is cut off by the clip.
        const double scale = static_cast<double>(area.Height()) / image.height;
        cairo_t* cairo = DcCairo(dc);
        cairo_save(cairo);
        cairo_rectangle(cairo, area.left, area.top, area.Width(), area.Height());
        cairo_clip(cairo);
        cairo_translate(cairo, area.left, area.top);
        cairo_scale(cairo, scale, scale);
        cairo_set_source_rgb(cairo, GetRValue(color) / 255.0, GetGValue(color) / 255.0, GetBValue(color) / 255.0);
        cairo_mask_surface(cairo, ink, 0, 0);
        cairo_restore(cairo);
    }
    cairo_surface_destroy(ink);
}

} // namespace

void CVX_VornFontSampleList::Prepare(const CVX_FontList& fonts)
{
    Clear();
    fonts_.reserve(fonts.size());
    for (const std::unique_ptr<CVX_VornFont>& font : fonts)
        fonts_.push_back(*font);
}

void CVX_VornFontSampleList::Clear()
{
    fonts_.clear();
    widest_name_ = -1;
}

const CVX_VornFont* CVX_VornFontSampleList::GetFont(int index) const
{
    return index >= 0 && index < GetCount() ? &fonts_[index] : nullptr;
}

int CVX_VornFontSampleList::GetWidestName(HDC dc) const
{
    if (widest_name_ < 0) {
        for (const CVX_VornFont& font : fonts_)
            widest_name_ = std::max(widest_name_, GetTextExtentPoint32W(dc, font.GetFaceName().ToStdString()).cx);
    }
    return widest_name_;
}

void CVX_VornFontSampleList::Draw(int index, const DrawnItem& item, COLORREF ground) const
{
    constexpr int least_sample = 96; // long names give way to it
    const HDC dc = item.dc;
    theme::DrawRow(dc, item.area, {.enabled = item.enabled, .ground = ground}, !item.is_field && item.selected);

    CVX_Rect name_area = item.area;
    name_area.left += indent;
    const CVX_VornFont* font = GetFont(index);
    if (!font) {
        DrawTextW(dc, L"----------------", name_area, one_line);
        return;
    }
    const std::wstring name = font->GetFaceName().ToStdString();
    CVX_Rect sample_area = item.area;
    // List rows follow the column, and a field puts the sample right behind its own name.
    // Elsewhere the samples line up behind the widest name, within a limit: with 200 to share and
    // a widest name of 150, the sample starts at 104, the smaller of 158 and 104.
    if (item.first_column > 0)
        sample_area.left += item.first_column + indent;
    else if (item.is_field)
        sample_area.left = name_area.left + GetTextExtentPoint32W(dc, name).cx + 16;
    else
        sample_area.left = name_area.left + std::min(GetWidestName(dc) + 8,
                                                     std::max(name_area.Width() - least_sample, name_area.Width() / 2));
    name_area.right = std::min(name_area.right, sample_area.left - indent);
    DrawTextW(dc, name, name_area, one_line | DT_END_ELLIPSIS);
    if (sample_area.IsEmpty())
        return;
    if (font->source == FontSource::Package)
        DrawPackagePreview(dc, font->GetFile(), sample_area);
    else
        DrawLetters(dc, *font, sample_area);
}
