/*
 * Decides which commands are enabled and runs them by id. One pass over the current page's
 * selection fills a CommandState, and the conditions only read that, so asking about many items
 * stays cheap. Running an id tries the handlers of the changing lists first, then the mat redraws,
 * and last the fixed tables, which are searched through a map built on first use.
 */
#include "ui/main_window/commands/commands.h"

#include "ui/main_window/main_window.h"
#include "undo/project_history.h"

#include <algorithm>
#include <unordered_map>

// ---- When they are enabled ----

namespace {

bool HoldsText(const CVX_VornObject& object)
{
    return object.GetType() == CVX_VornObjectType::Text ||
           std::ranges::any_of(object.Children(), [](const ObjectPtr& child) { return HoldsText(*child); });
}

// An imported drawing is often one group in a folder.
const CVX_VornObject& InnermostGroup(const CVX_VornObject& object)
{
    // A folder holding only a group of three shapes leads to that group. The walk stops at the
    // first object with no child or several.
    const CVX_VornObject* group = &object;
    while (group->HasChildGeometry() && group->Children().size() == 1)
        group = group->Children().front().get();
    return *group;
}

bool IsGroupOfSeveral(const CVX_VornObject& object)
{
    return object.IsGroupLike() && object.Children().size() >= 2;
}

// An empty selection leaves the defaults, which turn off every condition that needs objects.
void MeasureSelection(const CVX_VornSelection& selection, CommandState& state)
{
    if (selection.IsEmpty())
        return;
    const CVX_VornObject& first = *selection.Objects().front();
    state.count = static_cast<int>(selection.Objects().size());
    state.group_like = state.count == 1 && IsGroupOfSeveral(first);
    // A group whose only child is a group of three isn't group_like but is unitable, as this looks
    // through the single wrappers.
    state.unitable = state.count >= 2 || IsGroupOfSeveral(InnermostGroup(first));
    state.ungroupable = selection.CanUngroup();
    state.mergeable = selection.CountSubpaths() > 1;
    state.clip_mode = first.GetClipMode();
    for (const CVX_VornObject* object : selection.Objects()) {
        // A folder that counts 5 objects, selected with one shape, gives a count of 2 but objects
        // of 6.
        state.objects += object->GetType() == CVX_VornObjectType::Folder ? object->CountObjects() : 1;
        state.text = state.text || HoldsText(*object);
        state.effects = state.effects || object->HasEffects();
    }
}

} // namespace

CommandState MeasureCommandState(const MainWindow& window)
{
    CommandState state{.project = window.GetCurrentProject(), .page = window.GetCurrentPage()};
    // Without a page, undo and redo stay off too, and the history isn't asked for.
    if (!state.page)
        return state;
    const CVX_UndoManager_Vorn& history = HistoryOf(*state.project);
    state.can_undo = history.GetUndoAction() != nullptr;
    state.can_redo = history.GetRedoAction() != nullptr;
    MeasureSelection(state.page->selection, state);
    return state;
}

// RunCommand compares against this function's address, so another condition that simply returns
// true wouldn't let a command run without a page.
bool when::Always(const CommandState&)
{
    return true;
}

bool when::Page(const CommandState& state)
{
    return state.page != nullptr;
}

// Goes by objects, not count, so a selected folder that counts none isn't enough.
bool when::Selected(const CommandState& state)
{
    return state.objects >= 1;
}

bool when::TwoOrMore(const CommandState& state)
{
    return state.objects >= 2;
}

bool when::Combinable(const CommandState& state)
{
    return state.count >= 2 || state.group_like;
}

bool when::Unitable(const CommandState& state)
{
    return state.unitable;
}

// ---- Running them ----

void DoNothing(MainWindow&) {}

std::array<CommandTable, 12> CommandTables()
{
    return {FileCommands(),    EditCommands(), ObjectCommands(), PathCommands(),   LayerCommands(),  PageCommands(),
            EffectsCommands(), TextCommands(), ViewCommands(),   CutterCommands(), WindowCommands(), HelpCommands()};
}

const Command* FindCommand(ItemId id)
{
    // Keeps pointers into the tables, which must therefore last as long as the program. If two
    // commands share an id, emplace keeps the first in the order of CommandTables.
    static const auto by_id = [] {
        std::unordered_map<int, const Command*> all;
        for (const CommandTable table : CommandTables()) {
            for (const Command& command : table)
                all.emplace(command.id, &command);
        }
        return all;
    }();
    const auto found = by_id.find(id);
    return found == by_id.end() ? nullptr : found->second;
}

bool MainWindow::RunCommand(ItemId id)
{
    const bool prepares_itself = id == command::Undo || id == command::Redo || id == command::SaveProject;
    // Done before the id is looked up, so even an unknown id triggers it.
    if (std::ranges::count(ViewCommands(), id, &Command::id) == 0 && !prepares_itself)
        PrepareForEdit();
    // The first handler to accept the id ends the search, so a table entry with the same id would
    // not run.
    for (const auto on_list_command :
         {OnFontMenuCommand, OnWorkspaceLayoutCommand, OnCutterMenuCommand, OnPageMenuCommand, OnMatSizeMenuCommand,
          OnProjectMenuCommand, OnRecentMenuCommand}) {
        if (on_list_command(*this, id))
            return true;
    }
    if (std::ranges::count(command::redraw_mat, int{id})) {
        RedrawMat();
        return true;
    }
    const Command* command = FindCommand(id);
    // Only the page is checked here, not the full condition. A known command that lacks its page
    // does nothing, yet the result is still true; false means the id is unknown.
    if (command && (command->enabled == when::Always || GetCurrentPage()))
        command->run(*this);
    return command != nullptr;
}

bool MainWindow::IsCommandEnabled(ItemId id)
{
    // The answer comes from the stored state, so pending changes are delivered before it is read.
    DeliverChanges();
    const Command* command = FindCommand(id);
    return command && command->enabled(command_state_);
}
