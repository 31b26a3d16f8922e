#include "ui/toolkit/default_button.h"

#include "platform/windows/window.h"

void SetDefaultButton(CVX_Window dialog, ItemId item)
{
    SendMessageW(dialog.GetWindow(), WM_SETDEFID, item);
}
