/*
 * Gives the canvas one tool for each type listed here. Six types have a maker of their own; the
 * others share a maker with their family, and it is told which type to serve.
 */
#include "ui/tools/all_tools.h"

#include "ui/canvas/control_mat.h"
#include "ui/tools/tool_makers.h"

void InstallTools(CVX_VornControlMatUI& canvas)
{
    using enum CVX_VornToolType;
    canvas.InstallTool(Arrow, MakeSelectionTool(canvas));
    canvas.InstallTool(ArrowNode, MakeNodeTool(canvas));
    canvas.InstallTool(Draw, MakePenTool(canvas));
    canvas.InstallTool(Crop, MakeCropTool(canvas));
    canvas.InstallTool(Distort, MakeDistortTool(canvas));
    canvas.InstallTool(EyeDropper, MakeEyeDropperTool(canvas));

    // Calls the maker once per type, so the types of a family share code but no state: Zoom and
    // ZoomOut are two objects.
    const auto install = [&](auto make, std::initializer_list<CVX_VornToolType> family) {
        for (const CVX_VornToolType type : family)
            canvas.InstallTool(type, make(canvas, type));
    };
    install(MakeTextTool, {Text, TextVert, TextPath, TextArch});
    install(MakeShapeTool, {ShapeRect, ShapeCircle, ShapeTriangle, ShapeRectRounded, ShapePolygon, ShapeStar,
                            ShapeArrow, ShapeSpiral});
    install(MakeViewTool, {Hand, Zoom, ZoomOut});
    install(MakeStrokeTool, {DrawFreehand, DrawBrush, Erase, SelectLasso});
    install(MakeLineTool, {Gradient, Ruler, Cut, StencilBridge});
}
