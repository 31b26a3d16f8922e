#include "document/project/tool_state.h"

void CVX_VornToolData::OnObjectDeleted(const CVX_VornObject& object)
{
    if (pen_path == &object) {
        pen_path = nullptr;
        pen_path_dropped = true;
    }
}

void CVX_VornToolData::ForgetObject(const CVX_VornObject& object)
{
    if (pen_path && (pen_path == &object || object.ContainsObjectBelow(pen_path)))
        OnObjectDeleted(*pen_path);
}
