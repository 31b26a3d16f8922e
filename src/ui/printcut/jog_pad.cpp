#include "ui/printcut/jog_pad.h"

#include "devices/binary/gpgl_device.h"
#include "imaging/codecs/image_png.h"
#include "platform/drawing/theme.h"
#include "platform/windows/pictures.h"
#include "resources/pictures.h"

#include <cairo.h>

namespace {

using Part = CVX_VornControlBladeMover::Part;

constexpr int pad_size = 160;

// The picture of a pressed part is transparent elsewhere, and so says where the part is.
constexpr struct {
    Part part;
    UINT key;
    PictureId picture;
} arrows[] = {{Part::Left, VK_LEFT, picture::JogLeftPressed},
              {Part::Up, VK_UP, picture::JogUpPressed},
              {Part::Right, VK_RIGHT, picture::JogRightPressed},
              {Part::Down, VK_DOWN, picture::JogDownPressed}};

bool Hits(PictureId picture, int x, int y)
{
    CVX_ImagePng mask;
    return mask.LoadResource(picture) && mask.bitsPerPixel == 32 && x >= 0 && x < mask.width && y >= 0 &&
           y < mask.height && mask.Row(y)[4 * x + 3] != 0;
}

JogStep ChooseStep(UINT modifiers)
{
    if (modifiers & MK_CONTROL)
        return modifiers & MK_SHIFT ? JogStep::Finest : JogStep::Fine;
    return modifiers & MK_SHIFT ? JogStep::Fast : JogStep::Normal;
}

} // namespace

bool CVX_VornControlBladeMover::OnAttach()
{
    SetSize(pad_size, pad_size);
    return true;
}

void CVX_VornControlBladeMover::SetMode(Mode mode)
{
    if (std::exchange(mode_, mode) != mode)
        Invalidate();
}

void CVX_VornControlBladeMover::SetInputEnabled(bool enabled)
{
    if (!enabled)
        Release();
    input_enabled_ = enabled;
    Enable(enabled);
    Invalidate();
}

void CVX_VornControlBladeMover::OnPaint(HDC dc)
{
    const CVX_Rect area = GetClientRect();
    theme::FillArea(dc, area, theme::Ground);
    cairo_t* cairo = DcCairo(dc);
    cairo_push_group(cairo);
    DrawPicture(dc,
                mode_ == Mode::Target  ? picture::JogPadTarget
                : mode_ == Mode::Blade ? picture::JogPadBlade
                                       : picture::JogPad,
                area);
    if (pressed_ == Part::Center)
        DrawPicture(dc, mode_ == Mode::Blade ? picture::JogBladePressed : picture::JogTargetPressed, area);
    for (const auto& arrow : arrows) {
        if (arrow.part == pressed_)
            DrawPicture(dc, arrow.picture, area);
    }
    cairo_pop_group_to_source(cairo);
    cairo_paint_with_alpha(cairo, input_enabled_ ? 1 : theme::DimmedPicture);
}

void CVX_VornControlBladeMover::Highlight(Part pressed)
{
    pressed_ = pressed;
    Invalidate();
    Update(); // the machine may keep the thread busy
}

void CVX_VornControlBladeMover::OnLButtonDown(int x, int y, UINT keys)
{
    if (Hits(picture::JogTargetPressed, x, y)) {
        if (mode_ != Mode::Blade && mode_ != Mode::Target)
            return;
        StopJog();
        Highlight(Part::Center);
        on_center();
        if (GetAsyncKeyState(VK_LBUTTON) >= 0) // released over another window meanwhile
            Release();
        return;
    }
    for (const auto& arrow : arrows) {
        if (Hits(arrow.picture, x, y)) {
            SetCapture(); // a head that runs must stop wherever the button is released
            return PressArrow(arrow.part, keys);
        }
    }
}

void CVX_VornControlBladeMover::OnMouseLeave()
{
    if (pressed_ == Part::Center)
        Release();
}

void CVX_VornControlBladeMover::OnJogKey(UINT key, UINT modifiers)
{
    for (const auto& arrow : arrows) {
        if (arrow.key == key && input_enabled_)
            PressArrow(arrow.part, modifiers);
    }
}

void CVX_VornControlBladeMover::PressArrow(Part arrow, UINT modifiers)
{
    Highlight(arrow);
    if (mode_ == Mode::Arrows)
        return on_arrow(arrow);
    StartMove(arrow, ChooseStep(modifiers));
    on_moved();
}

void CVX_VornControlBladeMover::StopJog()
{
    if (pressed_ == Part::None || pressed_ == Part::Center)
        return;
    StopMove();
    Highlight(Part::None);
}

void CVX_VornControlBladeMover::Release()
{
    StopJog();
    Highlight(Part::None);
    if (HasWindow() && HasCapture())
        ReleaseCapture();
}

// The machine's x runs along the material.
void CVX_VornControlBladeMoverHpgl::StartMove(Part arrow, JogStep step)
{
    switch (arrow) {
    case Part::Left: return device_.JogPlusY(step);
    case Part::Up: return device_.JogPlusX(step);
    case Part::Right: return device_.JogMinusY(step);
    default: return device_.JogMinusX(step);
    }
}

void CVX_VornControlBladeMoverSilhouette::StartMove(Part arrow, JogStep)
{
    if (!device_.IsPortOpen())
        return;
    switch (arrow) {
    case Part::Left: device_.JogLeft(); break;
    case Part::Up: device_.JogUp(); break;
    case Part::Right: device_.JogRight(); break;
    default: device_.JogDown();
    }
}

void CVX_VornControlBladeMoverSilhouette::StopMove()
{
    if (device_.IsPortOpen())
        device_.JogStop();
}
