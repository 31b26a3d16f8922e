#include "ui/canvas/mat_view.h"

bool MatView::Fits(double length, int size) const
{
    return length * PixelsPerUnit() + 2 * (Border() + Band()) + FitMargin < size + 1;
}

POINT MatView::Origin() const
{
    const auto start = [&](double length, int size) {
        return Fits(length, size) ? static_cast<int>((size + RulerSize - length * PixelsPerUnit()) / 2)
                                  : Margin + Border() + Band();
    };
    return {start(width, client.cx), start(height, client.cy)};
}

SIZE MatView::GetLayoutSize() const
{
    const int frame = 2 * (Border() + Band());
    return {static_cast<int>(WholeWidth() * PixelsPerUnit() + frame),
            static_cast<int>(WholeHeight() * PixelsPerUnit() + frame)};
}

Point MatView::DocumentToScreen(Point point) const
{
    return point * PixelsPerUnit() + ToPoint(Origin()) - ToPoint(scroll);
}

Point MatView::ScreenToDocument(Point pixel) const
{
    return (pixel - DocumentToScreen({})) / zoom / InternalUnitsFactor;
}

Bounds MatView::MatRectToScreen(const Bounds& internal) const
{
    Bounds pixels = Scaled(internal, zoom);
    pixels.Move(DocumentToScreen({}));
    return pixels;
}

CVX_Rect MatView::GetPixelsOf(const Bounds& internal, double margin) const
{
    const Bounds pixels = Grown(MatRectToScreen(internal), margin);
    const auto within = [](double value, int size) {
        return value > 0 ? static_cast<int>(std::min<double>(value, size)) : 0;
    };
    return {within(pixels.left, client.cx), within(pixels.top, client.cy), within(pixels.right + 1, client.cx),
            within(pixels.bottom + 1, client.cy)};
}

Bounds MatView::GetInternalAreaOf(const CVX_Rect& pixels) const
{
    const auto place = [&](int x, int y) { return ScreenToDocument({double(x), double(y)}) * InternalUnitsFactor; };
    return Bounds::Of(place(pixels.left, pixels.top), place(pixels.right, pixels.bottom));
}

bool MatView::IsAsLargeAs(const MatView& other) const
{
    return width == other.width && height == other.height && zoom == other.zoom && client == other.client;
}
