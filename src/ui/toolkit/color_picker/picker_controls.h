// The controls of the colour picker that draw themselves.
#pragma once

#include "ui/toolkit/color_picker/palettes.h"
#include "ui/toolkit/controls/scroll_view.h"

#include <functional>

// A sample of one colour.
class CVX_ControlColorPickerColorBox : public DrawnControl {
public:
    CVX_ControlColorPickerColorBox();

    void SetColor(const CVX_VornColor& color);
    const CVX_VornColor& GetColor() const { return color_; }
    void SetSelected(bool selected);

    std::function<void()> on_click;

private:
    void OnPaint(HDC dc) override;
    void OnLButtonDown(int, int, UINT) override { on_click(); }

    CVX_VornColor color_;
    bool selected_ = false;
};

// Shows the picker's hue, saturation and value, and changes some of them while it is dragged in.
class ColorField : public DrawnControl {
public:
    ColorField(const wchar_t* window_class, HsvColor& color);

    std::function<void()> on_change;

protected:
    virtual void Take(double across, double down) = 0; // from 0 to 1

    HsvColor& color_;

private:
    void OnLButtonDown(int x, int y, UINT keys) override;
    void OnMouseMove(int x, int y, UINT keys) override;
    void OnLButtonUp(int, int, UINT) override { ReleaseCapture(); }
};

class CVX_ControlColorPickerModelBar : public ColorField {
public:
    explicit CVX_ControlColorPickerModelBar(HsvColor& color) : ColorField(L"WNDCLASS_CONTROLCOLORPICKERCOLORBAR", color)
    {
    }

private:
    void OnPaint(HDC dc) override;
    void Take(double, double down) override { color_.hue = 360 - 360 * down; }
};

class CVX_ControlColorPickerModelMap : public ColorField {
public:
    explicit CVX_ControlColorPickerModelMap(HsvColor& color) : ColorField(L"WNDCLASS_CONTROLCOLORPICKERCOLORMAP", color)
    {
    }

private:
    void OnPaint(HDC dc) override;
    void Take(double across, double down) override { color_ = {color_.hue, across, 1 - down}; }
};

// The colours of a palette: as a list with their names, or as a grid.
class PaletteView : public CVX_ControlScrollViewContent {
public:
    enum class Form { List, Grid };
    static constexpr int cell_size = 24;

    explicit PaletteView(Form form);

    void SetPalette(const CVX_Palette& palette);
    SIZE GetContentSize() const override;

    std::function<void(const CVX_VornColor&)> on_pick;
    std::function<void(const std::wstring& name)> on_hover; // empty: over no colour

private:
    int CountColumns() const { return form_ == Form::List ? 1 : GetWidth() / cell_size; }
    const CVX_PaletteColor* ColorAt(int x, int y) const;
    void OnPaint(HDC dc) override;
    void OnLButtonDown(int x, int y, UINT keys) override;
    void OnMouseMove(int x, int y, UINT keys) override;
    void OnMouseLeave() override { OnMouseMove(-1, -1, 0); }

    Form form_;
    const CVX_Palette* palette_ = nullptr;
    const CVX_PaletteColor* selected_ = nullptr;
};
