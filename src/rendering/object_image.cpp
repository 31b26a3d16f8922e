/*
 * Draws an object onto a white square, or a row of sample letters onto a white strip, and returns
 * the result as an image. Both go through one helper, which lets the object draw itself inside a
 * margin. The letters are first gathered in a temporary text, laid out and measured, since the
 * strip's width follows from their proportions.
 */
#include "rendering/object_image.h"

#include "document/text/text.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"

namespace {

constexpr int PictureSize = 240;
constexpr int Margin = 8;
constexpr uint32_t White = 0xFFFFFF;

constexpr int SampleHeight = 64;
constexpr int LongestSample = 40 * SampleHeight;
constexpr std::wstring_view SampleText = L"abcdeABCDE";

std::unique_ptr<CVX_Image> Render(CVX_VornObject& object, int width, int height, int margin, const CVX_VornColor* color)
{
    CVX_GraphicsContext context;
    if (!context.Create(width, height, SurfaceKind::Picture))
        return nullptr;
    context.FillAll(White);
    cairo_set_line_width(context.Cairo(), 0.5);
    object.DrawPreview(context, {margin, margin, width - margin, height - margin}, color,
                       color ? FillWithColor | StrokeWithColor : 0);
    return context.CreateImage();
}

} // namespace

std::unique_ptr<CVX_Image> RenderObjectImage(CVX_VornObject& object)
{
    return Render(object, PictureSize, PictureSize, Margin, nullptr);
}

std::unique_ptr<CVX_Image> RenderFontSample(const CVX_VornFont& font)
{
    CVX_VornObjectGroupText text;
    for (const wchar_t character : SampleText) {
        auto glyph = std::make_unique<CVX_VornObjectGlyph>(character, font, 1);
        if (glyph->LoadOutline())
            text.InsertGlyph(std::move(glyph));
    }
    text.Layout();
    const Bounds& bounds = text.GetBounds();
    if (bounds.Width() <= 0 || bounds.Height() <= 0)
        return nullptr;
    // Keeps the proportions at a height of 64: bounds of 300 by 50 give 384 pixels. The clamp ends
    // very long samples at 2560.
    const double width = SampleHeight * bounds.Width() / bounds.Height();
    const CVX_VornColor black;
    return Render(text, static_cast<int>(std::clamp<double>(width, 1, LongestSample)), SampleHeight, 2, &black);
}
