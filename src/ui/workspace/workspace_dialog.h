// The main window: the open projects, and the bars and panels around them.
#pragma once

#include "ui/toolkit/control_anchors.h"
#include "ui/toolkit/dialog.h"
#include "ui/toolkit/drawn_control.h"
#include "ui/toolkit/menu.h"

class CVX_XAppSplashScreen;

class CVX_VornWorkspaceDialog : public CVX_Dialog {
public:
    bool Create(CVX_XAppSplashScreen& splash); // hidden; the splash window tells how far it is
    void Show();                               // as the user left it

protected:
    void OnInitDialog() override;
    void BindControls() override;
    void OnSize(int width, int height) override;
    bool OnCommand(int id, int notification) override;
    bool OnClose() override;

private:
    void LoadMenus();
    void PlaceWindow();
    bool OnLanguageCommand(int id);
    void OnExit();
    void SaveStateOnExit();

    CVX_XAppSplashScreen* splash_ = nullptr; // while the window is being made

    // Items of the template. Each becomes a control of a class of its own; until then its place is empty.
    DrawnControl project_bar_{L"WNDCLASS_CONTROLVORNPROJECTBAR"};
    DrawnControl mat_view_{L"WNDCLASS_CONTROLVORNPAGE"};
    DrawnControl page_bar_{L"WNDCLASS_CONTROLVORNPAGEBAR"};
    DrawnControl split_bar_{L"WNDCLASS_CONTROLSPLITBAR"};
    DrawnControl properties_{L"WNDCLASS_CONTROLVORNPROPVIEW"};
    DrawnControl properties_side_bar_{L"WNDCLASS_CONTROLVORNPROPSIDEBAR"};

    ControlAnchors anchors_;
    SIZE template_size_;
};
