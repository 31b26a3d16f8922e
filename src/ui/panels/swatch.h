// A button whose face shows a paint: none, a color, a gradient, a pattern, or that the selected objects differ.
#pragma once

#include "foundation/color.h"
#include "ui/toolkit/controls/button.h"

#include <functional>

class CVX_GraphicsContext;
class CVX_VornGradient;
struct CVX_VornPatternFill;

class SwatchButton : public ActingButton {
public:
    SwatchButton();
    ~SwatchButton() override;

    void ShowEmpty();
    void ShowMixed();
    void ShowColor(const CVX_VornColor& color, bool mixed = false);
    void ShowGradient(const CVX_VornGradient& gradient);
    bool ShowPattern(const CVX_VornPatternFill& pattern); // false, and the face stays, when its picture can't be read

    std::optional<CVX_VornColor> Pick(); // starts at the last color shown; none when the user cancels

    std::function<void()> on_press;

private:
    void OnPress() override { on_press(); }
    void Draw(const std::function<void(CVX_GraphicsContext&, const CVX_Rect&)>& draw); // on white
    void SetFace(HBITMAP face);

    CVX_VornColor color_;
    HBITMAP face_ = nullptr;
    std::unique_ptr<CVX_VornPatternFill> pattern_; // that the face shows: its picture isn't read at each refresh
};
