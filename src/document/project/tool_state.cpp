#include "document/project/tool_state.h"

void CVX_VornToolData::OnObjectDeleted(const CVX_VornObject& object)
{
    if (shape == &object)
        shape = nullptr;
    if (pen_path == &object) {
        pen_path = nullptr;
        pen_path_dropped = true;
    }
}

void CVX_VornToolData::ForgetObject(const CVX_VornObject& object)
{
    for (const CVX_VornObject* held : {shape, pen_path}) {
        if (held && (held == &object || object.ContainsObjectBelow(held)))
            OnObjectDeleted(*held);
    }
}
