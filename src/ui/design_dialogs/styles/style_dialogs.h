// The dialogs behind buttons of the properties panel; ui/workspace/panel_dialogs.h says what each does.
#pragma once

class CVX_VornGradient;
class CVX_VornWorkspaceUI;
struct CVX_VornLineStyle;
struct CVX_VornPen;

void EditGradient(CVX_VornWorkspaceUI& workspace);
void ChoosePen(CVX_VornWorkspaceUI& workspace);
CVX_VornLineStyle* EditLineStyle(CVX_VornWorkspaceUI& workspace, CVX_VornLineStyle* style);
void EditJustification(CVX_VornWorkspaceUI& workspace);
