#include "ui/canvas/tool.h"

#include "ui/canvas/control_mat.h"

void CVX_VornToolUI::OnTap(const Pointer& pointer)
{
    OnMouseMove(pointer);
    OnMouseDown(pointer);
    if (canvas_.IsDragging())
        OnMouseUp(pointer);
}

void CVX_VornToolUI::OnZoomGestureBegin(const Pointer& center)
{
    canvas_.ActivateTemporaryZoomTool(center);
}

void CVX_VornToolUI::OnDeleteKey()
{
    Workspace().DeleteSelectionAndRefresh();
}

void CVX_VornToolUI::SelectAll()
{
    Page()->SelectAll(true);
    Workspace().UpdateTextObjects();
}

CVX_VornWorkspaceUI& CVX_VornToolUI::Workspace() const
{
    return canvas_.GetWorkspace();
}

CVX_VornPage* CVX_VornToolUI::Page() const
{
    return Workspace().GetCurrentPage();
}

CVX_VornSelection& CVX_VornToolUI::Selection() const
{
    return Page()->selection;
}

CVX_VornToolData& CVX_VornToolUI::ToolData() const
{
    return Workspace().GetCurrentProject()->tool_state;
}

CVX_VornDragSession& CVX_VornToolUI::Drag() const
{
    return canvas_.GetDrag();
}
