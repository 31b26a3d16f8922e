// The dialogs that buttons of the properties panel open and that have no command. Each runs modally.
// The panel shows the selection and the default style anew when one has ended.
#pragma once

#include "foundation/hook.h"

class CVX_VornWorkspaceUI;
class EditScope;
struct CVX_VornLineStyle;

// These two start from what the selection has in common, once the tools have finished what they are at. They change the
// selection in an edit of their own, and the default style.
inline Hook<void(CVX_VornWorkspaceUI&)> RunGradientDialog{"RunGradientDialog"};
inline Hook<void(CVX_VornWorkspaceUI&)> RunPenColorDialog{"RunPenColorDialog"};

// Changes the selection and the default style in the panel's edit, which has recorded the fills. True when the user
// confirmed: the panel commits the edit then, and else reverts it.
inline Hook<bool(CVX_VornWorkspaceUI&, EditScope&)> RunPatternBrowser{"RunPatternBrowser"};

// The style of the line style list that the user ended with, which the panel applies; none when he cancelled.
inline Hook<CVX_VornLineStyle*(CVX_VornWorkspaceUI&, CVX_VornLineStyle*)> RunLineStyleDialog{"RunLineStyleDialog"};

inline Hook<void(CVX_VornWorkspaceUI&)> RunJustificationDialog{"RunJustificationDialog"}; // of the selected texts
inline Hook<void(CVX_VornWorkspaceUI&)> RunMatTemplateBrowser{"RunMatTemplateBrowser"};   // of the current page
