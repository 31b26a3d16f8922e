#include "ui/toolkit/cursors.h"

#include "platform/resource.h"

void ApplyCursor(int cursor_id)
{
    if (const HCURSOR cursor = LoadCursorW(GetProgramModule(), cursor_id))
        SetCursor(cursor);
}
