// Each tool is private to its file. These make them for all_tools.cpp.
#pragma once

#include "ui/canvas/tool.h"

#include <memory>

using ToolPtr = std::unique_ptr<CVX_VornToolUI>;

ToolPtr MakeSelectionTool(CVX_VornControlMatUI& canvas);
ToolPtr MakeNodeTool(CVX_VornControlMatUI& canvas);
ToolPtr MakePenTool(CVX_VornControlMatUI& canvas);
ToolPtr MakeCropTool(CVX_VornControlMatUI& canvas);
ToolPtr MakeDistortTool(CVX_VornControlMatUI& canvas);
ToolPtr MakeEyeDropperTool(CVX_VornControlMatUI& canvas);

// For the tools of a family
ToolPtr MakeTextTool(CVX_VornControlMatUI& canvas, CVX_VornToolType type);
ToolPtr MakeShapeTool(CVX_VornControlMatUI& canvas, CVX_VornToolType type);
ToolPtr MakeViewTool(CVX_VornControlMatUI& canvas, CVX_VornToolType type);   // hand and zoom
ToolPtr MakeStrokeTool(CVX_VornControlMatUI& canvas, CVX_VornToolType type); // freehand, brush, eraser, lasso
ToolPtr MakeLineTool(CVX_VornControlMatUI& canvas, CVX_VornToolType type);   // gradient, ruler, knife, bridge
