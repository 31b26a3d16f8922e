// Bringing a picture of a printed sheet onto the mat, so that cut lines can be laid over it. Both need a current page.
#pragma once

class CVX_VornWorkspaceUI;

void OnScan2Cut(CVX_VornWorkspaceUI& workspace); // the user points out the sheet's corners and marks
void OnGccIScan(CVX_VornWorkspaceUI& workspace); // they are found on the i-Scan mat
