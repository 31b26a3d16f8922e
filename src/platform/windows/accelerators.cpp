#include "platform/windows/dialog.h"
#include "platform/windows/menu.h"
#include "platform/windows/resource_data.h"

#include <map>
#include <memory>
#include <utility>

struct AcceleratorTable {
    std::vector<Accelerator> accelerators;
};

HACCEL LoadAcceleratorsW(HINSTANCE module, AcceleratorsId id)
{
    static std::map<std::pair<HINSTANCE, AcceleratorsId>, std::unique_ptr<AcceleratorTable>> tables;
    std::unique_ptr<AcceleratorTable>& table = tables[{module, id}];
    if (!table) {
        if (auto accelerators = DecodeAccelerators(FindResourceData(module, L"ACCELERATORS", id)))
            table = std::make_unique<AcceleratorTable>(AcceleratorTable{std::move(*accelerators)});
    }
    return table.get();
}

bool TranslateAcceleratorW(HWND window, HACCEL table, const MSG& message)
{
    if (!window || !table || message.message != WM_KEYDOWN)
        return false;
    const bool control = GetKeyState(VK_CONTROL) < 0, shift = GetKeyState(VK_SHIFT) < 0, alt = GetKeyState(VK_MENU) < 0;
    for (const Accelerator& accelerator : table->accelerators) {
        if (accelerator.key != message.wParam || accelerator.control != control || accelerator.shift != shift ||
            accelerator.alt != alt)
            continue;
        MENUITEMINFOW item;
        item.fMask = MIIM_STATE;
        const bool disabled =
            GetMenuItemInfoW(GetMenu(window), accelerator.command, false, item) && item.fState & MFS_DISABLED;
        if (IsWindowEnabled(window) && !disabled)
            SendMessageW(window, WM_COMMAND, MakeLong(static_cast<int>(accelerator.command), 1));
        return true;
    }
    return false;
}
