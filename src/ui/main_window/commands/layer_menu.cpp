#include "ui/canvas/control_mat.h"
#include "ui/main_window/main_window.h"

namespace {

bool HasLayers(const CommandState& state)
{
    return state.has_layers;
}

bool HasLayersAndPages(const CommandState& state)
{
    return state.has_layers && state.project->Pages().size() > 1;
}

void SendDeleteKey(MainWindow& window)
{
    window.GetMatUI().GetCurrentTool().OnDeleteKey();
}

template<int other>
void SameAs(MainWindow& window)
{
    window.RunCommand(other);
}

constexpr Command commands[] = {
    {command::AddLayerFolder, nullptr},
    {command::DuplicateCurrentLayer, nullptr, HasLayers},
    {command::DeleteCurrentLayer, SendDeleteKey, HasLayers},
    {command::RaiseLayer, SameAs<command::BringForward>, HasLayers},
    {command::LowerLayer, SameAs<command::SendBackward>, HasLayers},
    {command::LayerToTop, SameAs<command::BringToFront>, HasLayers},
    {command::LayerToBottom, SameAs<command::SendToBack>, HasLayers},
    {command::ShowAllLayers, nullptr},
    {command::HideAllLayers, nullptr},
    {command::ToggleAllLayersVisible, nullptr},
    {command::LockAllLayers, nullptr},
    {command::UnlockAllLayers, nullptr},
    {command::ToggleAllLayersLocked, nullptr},
    {command::RemoveEmptyLayers, nullptr},
    {command::ShowLayer, DoNothing},
    {command::LockLayer, DoNothing},

    {command::SendLayerToPage, nullptr, HasLayersAndPages},
    {command::LayerProperties, nullptr, HasLayers},
};

} // namespace

CommandTable LayerCommands()
{
    return commands;
}
