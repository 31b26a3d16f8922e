// The tabs of the cut window, and what they may ask of it.
#pragma once

#include "ui/cut/cut_context.h"
#include "ui/toolkit/dialog.h"

class CutPaneHost {
public:
    virtual const CutContext& GetCut() const = 0;

    virtual void RefreshPreview() = 0;      // after the user has chosen something that changes what is cut, or where
    virtual void OnModelChanged() = 0;      // or the connection
    virtual void EndWithCode(int code) = 0; // an end_code; the pane has stored its values

protected:
    ~CutPaneHost() = default;
};

// The window makes it from its template, which binds and fills the controls; it then calls DataToControls, and
// ControlsToData before it is left.
class CutPane : public CVX_Dialog {
public:
    virtual DialogId GetTemplate() const = 0;

    using CVX_Dialog::ControlsToData;
    using CVX_Dialog::DataToControls;
    using CVX_Dialog::OnKeyDown;

protected:
    void OnInitDialog() override
    {
        BindControls();
        InitControls();
    }
};

std::unique_ptr<CutPane> CreateGeneralPane(CutPaneHost& host); // the one of the cutter's family
std::unique_ptr<CutPane> CreateCutByColorPane(CutPaneHost& host);
std::unique_ptr<CutPane> CreateTilesPane(CutPaneHost& host);
