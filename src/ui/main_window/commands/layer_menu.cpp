#include "ui/canvas/control_mat.h"
#include "ui/design_dialogs/pages/page_dialogs.h"
#include "ui/main_window/main_window.h"
#include "ui/panels/layer_commands.h"

namespace {

bool SelectedAndPages(const CommandState& state)
{
    return when::Selected(state) && state.project->Pages().size() > 1;
}

void SendDeleteKey(MainWindow& window)
{
    window.GetMatUI().GetCurrentTool().OnDeleteKey();
}

template<auto other>
void SameAs(MainWindow& window)
{
    window.RunCommand(other);
}

constexpr Command commands[] = {
    {command::AddLayerFolder, [](MainWindow& window) { AddLayerFolder(window); }},
    {command::DuplicateCurrentLayer, [](MainWindow& window) { DuplicateLayer(window); }, when::Selected},
    {command::DeleteCurrentLayer, SendDeleteKey, when::Selected},
    {command::RaiseLayer, SameAs<command::BringForward>, when::Selected},
    {command::LowerLayer, SameAs<command::SendBackward>, when::Selected},
    {command::LayerToTop, SameAs<command::BringToFront>, when::Selected},
    {command::LayerToBottom, SameAs<command::SendToBack>, when::Selected},
    {command::ShowAllLayers, [](MainWindow& window) { ShowAllLayers(window, true); }},
    {command::HideAllLayers, [](MainWindow& window) { ShowAllLayers(window, false); }},
    {command::ToggleAllLayersVisible, [](MainWindow& window) { ToggleAllLayersVisible(window); }},
    {command::LockAllLayers, [](MainWindow& window) { LockAllLayers(window, true); }},
    {command::UnlockAllLayers, [](MainWindow& window) { LockAllLayers(window, false); }},
    {command::ToggleAllLayersLocked, [](MainWindow& window) { ToggleAllLayersLocked(window); }},
    {command::RemoveEmptyLayers, [](MainWindow& window) { RemoveEmptyLayers(window); }},
    {command::ShowLayer, DoNothing},
    {command::LockLayer, DoNothing},

    {command::SendLayerToPage, Open<OnSendLayerToPage>, SelectedAndPages},
    {command::LayerProperties, [](MainWindow& window) { ShowLayerProperties(window); }, when::Selected},
};

} // namespace

CommandTable LayerCommands()
{
    return commands;
}
