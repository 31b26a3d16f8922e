// The menu of all fonts, each with a sample.
#pragma once

#include "ui/toolkit/menu.h"
#include "ui/workspace/font_samples.h"

class CVX_VornFontMenu : public CVX_Menu {
public:
    explicit CVX_VornFontMenu(CVX_Menu&& menu) : CVX_Menu(std::move(menu)) {}

    void Fill(const CVX_FontList& fonts);
    void MakeOwnerDrawn() override;

private:
    CVX_VornFontSampleList samples_;
};
