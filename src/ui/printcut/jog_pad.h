// The round pad with which the user moves the head: four arrows, and a center that confirms the place.
#pragma once

#include "devices/device.h"
#include "ui/toolkit/drawn_control.h"

#include <functional>

class GpglDevice;

class CVX_VornControlBladeMover : public DrawnControl {
public:
    enum class Mode {
        Plain,  // the center does nothing
        Blade,  // scissors
        Target, // a crosshair
        Arrows, // they are reported, and the head stays
    };
    enum class Part { None, Up, Down, Right, Left, Center };

    CVX_VornControlBladeMover() : DrawnControl(L"WNDCLASS_BLADE_MOVER") {}

    void SetMode(Mode mode);
    void SetInputEnabled(bool enabled);
    virtual bool MovesInSteps() const = 0; // else for as long as an arrow is held

    // Arrow keys, which the dialog hands on. `modifiers`: MK_SHIFT and MK_CONTROL.
    void OnJogKey(UINT key, UINT modifiers);
    void StopJog();

    // Set before it takes input
    std::function<void()> on_center; // may end the dialog
    std::function<void()> on_moved;
    std::function<void(Part arrow)> on_arrow; // in the mode Arrows

protected:
    virtual void StartMove(Part arrow, JogStep step) = 0;
    virtual void StopMove() {}

private:
    bool OnAttach() override;
    void OnPaint(HDC dc) override;
    void OnLButtonDown(int x, int y, UINT keys) override;
    void OnLButtonUp(int, int, UINT) override { Release(); }
    void OnLButtonDblClk(int, int, UINT) override {}
    void OnMouseLeave() override;
    void OnCaptureLost() override { StopJog(); }
    bool WantsKey(UINT) const override { return false; }

    void Highlight(Part pressed);
    void PressArrow(Part arrow, UINT modifiers);
    void Release();

    Mode mode_ = Mode::Plain;
    Part pressed_ = Part::None;
    bool input_enabled_ = true;
};

// One step for each press: small with Ctrl, smallest with Ctrl and Shift, large with Shift.
class CVX_VornControlBladeMoverHpgl : public CVX_VornControlBladeMover {
public:
    explicit CVX_VornControlBladeMoverHpgl(CVX_VornDevice& device) : device_(device) {}
    bool MovesInSteps() const override { return true; }

private:
    void StartMove(Part arrow, JogStep step) override;

    CVX_VornDevice& device_;
};

class CVX_VornControlBladeMoverSilhouette : public CVX_VornControlBladeMover {
public:
    explicit CVX_VornControlBladeMoverSilhouette(GpglDevice& device) : device_(device) {}
    bool MovesInSteps() const override { return false; }

private:
    void StartMove(Part arrow, JogStep step) override;
    void StopMove() override;

    GpglDevice& device_;
};
