#include "ui/panels/swatch.h"

#include "document/pictures/pattern_fill.h"
#include "document/style/gradient.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "ui/toolkit/controls/color_button.h"

#include <algorithm>
#include <utility>

SwatchButton::SwatchButton() = default;

SwatchButton::~SwatchButton()
{
    DeleteObject(face_);
}

void SwatchButton::SetFace(HBITMAP face)
{
    if (!face)
        return;
    pattern_.reset();
    SetPicture(face);
    DeleteObject(std::exchange(face_, face));
}

void SwatchButton::Draw(const std::function<void(CVX_GraphicsContext&, const CVX_Rect&)>& draw)
{
    CVX_GraphicsContext context;
    if (!context.Create(GetWidth(), GetHeight(), SurfaceKind::Picture))
        return;
    context.FillAll(0xFFFFFF);
    draw(context, GetClientRect());
    SetFace(context.CreateDib24());
}

void SwatchButton::ShowEmpty()
{
    Draw([](CVX_GraphicsContext& context, const CVX_Rect& area) {
        context.SetSourceRgb(RGB(255, 0, 0));
        cairo_set_line_width(context.Cairo(), 1);
        context.MoveTo({0, 0});
        context.LineTo({static_cast<double>(area.right), static_cast<double>(area.bottom)});
        context.Stroke();
    });
}

void SwatchButton::ShowMixed()
{
    Draw([](CVX_GraphicsContext& context, const CVX_Rect& area) {
        context.FillRect({0, area.bottom / 2, area.right, area.bottom / 2 + 1}, 0x888888);
    });
}

void SwatchButton::ShowColor(const CVX_VornColor& color, bool mixed)
{
    color_ = color;
    if (mixed)
        return ShowMixed();
    Draw([&](CVX_GraphicsContext& context, const CVX_Rect&) { context.FillAll(color.ToColorRef()); });
}

void SwatchButton::ShowGradient(const CVX_VornGradient& gradient)
{
    Draw([&](CVX_GraphicsContext& context, const CVX_Rect& area) { gradient.DrawPreview(context, area); });
}

bool SwatchButton::ShowPattern(const CVX_VornPatternFill& pattern)
{
    if (pattern_ && pattern_->Equals(pattern))
        return true;
    CVX_Image picture;
    if (!pattern.LoadSwatch(picture) || picture.width < 1 || picture.height < 1)
        return false;
    const double scale = std::min(1.0 * GetWidth() / picture.width, 1.0 * GetHeight() / picture.height);
    const auto fitted = [scale](int length) { return std::max(1, static_cast<int>(length * scale + 1e-6)); };
    if (scale != 1)
        picture.Resize(fitted(picture.width), fitted(picture.height), false);
    SetFace(picture.CreateDib24(GetWidth(), GetHeight()));
    pattern_ = std::make_unique<CVX_VornPatternFill>(pattern);
    return true;
}

std::optional<CVX_VornColor> SwatchButton::Pick()
{
    CVX_VornColor color = color_;
    return PickColor(GetParent(), color) ? std::optional(color) : std::nullopt;
}
