// The cut preview of a dialog with its zoom buttons above it and its scroll bars.
#pragma once

#include "ui/cut/preview/control_cut_preview.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/tooltips.h"

#include <array>

class CutPreviewFrame {
public:
    struct Items {
        ItemId preview, vertical_bar, horizontal_bar;
        std::array<ItemId, 4> zoom_buttons; // in, out, to the design, to the mat
    };

    explicit CutPreviewFrame(const CutContext& cut) : preview(cut) {}

    void Attach(const CVX_Dialog& dialog, const Items& items);
    bool OnCommand(ItemId id); // of the zoom buttons

    // Of all its parts, in the dialog
    POINT GetPosition() const { return zoom_buttons_[0].GetPosition(); }
    void SetArea(const CVX_Rect& area);

    CVX_VornControlCutPreview preview;

private:
    CVX_ControlScrollView view_;
    CVX_ControlScrollBar vertical_bar_, horizontal_bar_;
    std::array<CVX_ControlButton, 4> zoom_buttons_;
    Tooltips tooltips_;
};
