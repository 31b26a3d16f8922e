// What the items of the menus do, and when they are enabled: one table for each menu, in the file of its name.
#pragma once

#include "document/objects/object_types.h"
#include "ui/command_ids.h"
#include "ui/toolkit/item_id.h"

#include <array>
#include <span>

class CVX_VornPage;
class CVX_VornProject;
class CVX_VornWorkspaceDialog;

// What the items go by. Measured once after each change.
struct CommandState {
    const CVX_VornProject* project = nullptr;
    const CVX_VornPage* page = nullptr;
    bool can_undo = false, can_redo = false, can_paste = false;

    // The selection
    int count = 0;           // of its objects as they are
    int objects = 0;         // a folder counts as what is in it
    bool group_like = false; // one group of several
    bool unitable = false;   // several, however deep they lie
    bool text = false, ungroupable = false, mergeable = false, effects = false;
    ClipMode clip_mode = ClipMode::None; // of the first
};
CommandState MeasureCommandState(const CVX_VornWorkspaceDialog& window);

namespace when {

using Condition = bool (*)(const CommandState&);
bool Always(const CommandState&);
bool Page(const CommandState&);
bool Selected(const CommandState&);
bool TwoOrMore(const CommandState&);
bool Combinable(const CommandState&); // several objects, or one group of several
bool Unitable(const CommandState&);   // the same for groups in groups

} // namespace when

struct Command {
    ItemId id;
    // Unless the command is always enabled, there is a current page when this is called; the rest of its condition it
    // can't rely on.
    void (*run)(CVX_VornWorkspaceDialog&);
    when::Condition enabled = when::Page;
    when::Condition checked = nullptr;
};
using CommandTable = std::span<const Command>;

CommandTable FileCommands();
CommandTable EditCommands();
CommandTable ObjectCommands();
CommandTable PathCommands();
CommandTable LayerCommands();
CommandTable PageCommands();
CommandTable EffectsCommands();
CommandTable TextCommands();
CommandTable ViewCommands();
CommandTable CutterCommands();
CommandTable WindowCommands();
CommandTable HelpCommands();
std::array<CommandTable, 12> CommandTables();
const Command* FindCommand(ItemId id); // in all of them

// The items of lists that are made while the program runs. Each answers false for other numbers.
bool OnFontMenuCommand(CVX_VornWorkspaceDialog& window, int id);
bool OnWorkspaceLayoutCommand(CVX_VornWorkspaceDialog& window, int id);
bool OnCutterMenuCommand(CVX_VornWorkspaceDialog& window, int id);
bool OnPageMenuCommand(CVX_VornWorkspaceDialog& window, int id);
bool OnMatSizeMenuCommand(CVX_VornWorkspaceDialog& window, int id);
bool OnProjectMenuCommand(CVX_VornWorkspaceDialog& window, int id);
bool OnRecentMenuCommand(CVX_VornWorkspaceDialog& window, int id);

// For the lists in the menus
int FindCustomMatSize(const CVX_VornProject& project); // its index; -1 when the mat has none of those sizes

void DoNothing(CVX_VornWorkspaceDialog&);

// For a handler that only knows the workspace, as those of the dialogs do
template<auto handler>
void Open(CVX_VornWorkspaceDialog& window)
{
    handler(window);
}
