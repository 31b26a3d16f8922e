#include "ui/toolkit/cursors.h"

#include "platform/windows/resource.h"

void ApplyCursor(int cursor_id)
{
    if (const HCURSOR cursor = LoadCursorW(GetProgramModule(), cursor_id))
        SetCursor(cursor);
}
