// A slider and a number box that show one value.
#pragma once

#include "ui/toolkit/controls/edit_box.h"

// The dialog needs no code for either control: it hears of the user's changes by the event.
class SliderWithBox {
public:
    struct Range {
        double minimum = 0, maximum = 100;
        double step = 1; // of the slider and of the box's arrows
        int decimals = 0;
    };

    bool Attach(const CVX_Dialog& dialog, ItemId slider_id, ItemId box_id, const Range& range);
    void SetRange(const Range& range);
    void SetValue(double value);               // brought into the range; no event
    double GetValue() const { return value_; } // with what is being typed, as far as that is a number
    void Enable(bool enabled);
    void Show(bool shown);

    TVX_Event<double> change_event; // at each move of the slider, each step, and each key that gives another number

private:
    class Slider : public CVX_Control {
    public:
        explicit Slider(SliderWithBox& pair) : pair_(pair) {}

    private:
        void OnNotify(NMHDR& notice) override;
        SliderWithBox& pair_;
    };

    class Box : public CVX_ControlEditBox {
    public:
        explicit Box(SliderWithBox& pair) : pair_(pair) {}

    private:
        std::optional<LRESULT> OnMessage(UINT message, WPARAM first, LPARAM second) override;
        SliderWithBox& pair_;
    };

    void ShowInSlider();
    void ShowInBox();
    void TakeFromSlider();
    void TakeFromBox();

    Slider slider_{*this};
    Box box_{*this};
    Range range_;
    double value_ = 0;
    std::wstring shown_; // in the box, when it was last written or read
};
