#include "cutting/catalogue/cutter_brand.h"
#include "cutting/catalogue/cutter_list.h"
#include "foundation/settings/preferences.h"
#include "platform/system/text.h"
#include "resources/strings/cut_window.h"
#include "resources/strings/main_window.h"
#include "ui/cut/cut_preview_mode.h"
#include "ui/cut/cut_ui.h"
#include "ui/cut/dialogs/cutter_manager.h"
#include "ui/cut/dialogs/tablet_server_dialog.h"
#include "ui/main_window/dialogs/mat_dialogs.h"
#include "ui/main_window/main_window.h"
#include "ui/printcut/scanned_sheets.h"
#include "ui/toolkit/message_box.h"
#include "undo/mat_turn.h"

#include <algorithm>

namespace {

// ---- Sizes, in thousandths of an inch ----

struct Size {
    int id;
    int32_t wu, hu;
};
constexpr Size mat_sizes[] = {
    {command::MatSize12x6, 12000, 6000},   {command::MatSize12x12, 12000, 12000}, {command::MatSize12x24, 24000, 12000},
    {command::MatSize8_5x11, 11000, 8500}, {command::MatSizeA3, 16540, 11690},    {command::MatSizeA4, 11690, 8270},
    {command::MatSize24x24, 24000, 24000},
};
constexpr Size material_sizes[] = {
    {command::MaterialSize12x12, 12000, 12000}, {command::MaterialSize8_5x11, 11000, 8500},
    {command::MaterialSize8x8, 8000, 8000},     {command::MaterialSize6x6, 6000, 6000},
    {command::MaterialSizeA4, 11690, 8270},     {command::MaterialSize12x24, 24000, 12000},
};

int FindSize(std::span<const Size> sizes, int32_t wu, int32_t hu, int other)
{
    const auto found = std::ranges::find_if(sizes, [&](const Size& size) { return size.wu == wu && size.hu == hu; });
    return found == sizes.end() ? other : found->id;
}

template<auto id>
bool IsMatSize(const CommandState& state)
{
    const CVX_VornProject* project = state.project;
    return project && FindCustomMatSize(*project) < 0 &&
           FindSize(mat_sizes, project->mat_wu, project->mat_hu, command::MatSizeCustom) == id;
}

template<auto id>
bool IsMaterialSize(const CommandState& state)
{
    const CVX_VornProject* project = state.project;
    return project &&
           FindSize(material_sizes, project->material_wu, project->material_hu, command::MaterialSizeCustom) == id;
}

template<auto id>
constexpr Command MatSize()
{
    const auto run = [](MainWindow& window) {
        const Size& size = *std::ranges::find(mat_sizes, id, &Size::id);
        window.SetMatSize(size.hu, size.wu);
    };
    return {id, run, when::Page, IsMatSize<id>};
}

template<auto id>
constexpr Command MaterialSize()
{
    const auto run = [](MainWindow& window) {
        const Size& size = *std::ranges::find(material_sizes, id, &Size::id);
        window.SetMaterialSize(size.wu, size.hu);
    };
    return {id, run, when::Page, IsMaterialSize<id>};
}

// ---- Orientation ----

template<MatOrientation orientation>
void OnOrientationCommand(MainWindow& window)
{
    window.NotifyTools();
    CVX_VornProject& project = *window.GetCurrentProject();
    const bool asks = project.mat_orientation != orientation && !window.GetCurrentPage()->Root().Children().empty();
    const int answer =
        asks ? ShowMessageBoxById({window, MB_YESNO | MB_ICONQUESTION}, text::RotateObjects, text::DoYouWantToAdjustThe)
             : IDNO;
    if (answer != IDYES && answer != IDNO)
        return;
    if (project.mat_orientation != orientation)
        TurnMat(project, orientation, answer == IDYES, ProgramText(text::TurnMat));
    window.OnMatChanged();
    window.Notify(Change::Objects | Change::Selection | Change::History);
}

template<MatOrientation orientation>
constexpr Command Orientation(ItemId id)
{
    return {id, OnOrientationCommand<orientation>, when::Page,
            [](const CommandState& state) { return state.project && state.project->mat_orientation == orientation; }};
}

// ---- The machine. Without one, the user is first led to add one ----

void OnManageCutters(MainWindow& window)
{
    ShowCutterManager(window);
}

template<CutRoad... road>
void OnCutWith(MainWindow& window)
{
    if (CVX_VornCutter* cutter = GetCurrentCutter())
        window.GetCutUI().RunCutJob(*cutter, road...);
    else
        OnManageCutters(window);
}

template<MatAction action>
void OnLoadMat(MainWindow& window)
{
    if (CVX_VornCutter* cutter = GetCurrentCutter())
        window.GetCutUI().RunMatJob(*cutter, action);
    else
        OnManageCutters(window);
}

void OnLaserCalibrationSetup(MainWindow& window)
{
    if (CVX_VornCutter* cutter = GetCurrentCutter())
        window.GetCutUI().LaserCalibrationSetup(*cutter);
}

// No machine has a window for it.
void OnOriginCalibrationSetup(MainWindow& window)
{
    if (GetCurrentCutter())
        ShowErrorMessageById(window, text::CalibrateOrigin, text::ThisOptionIsForTheSizzix);
}

constexpr Command commands[] = {
    MatSize<command::MatSize12x6>(),
    MatSize<command::MatSize12x12>(),
    MatSize<command::MatSize12x24>(),
    MatSize<command::MatSize8_5x11>(),
    MatSize<command::MatSizeA3>(),
    MatSize<command::MatSizeA4>(),
    MatSize<command::MatSize24x24>(),
    {command::MatSizeCustom, [](MainWindow& window) { AskForMatSize(window); }, when::Page,
     IsMatSize<command::MatSizeCustom>},
    Orientation<MatOrientation::Horizontal>(command::MatHorizontal),
    Orientation<MatOrientation::Vertical>(command::MatVertical),
    MaterialSize<command::MaterialSize12x12>(),
    MaterialSize<command::MaterialSize8_5x11>(),
    MaterialSize<command::MaterialSize8x8>(),
    MaterialSize<command::MaterialSize6x6>(),
    MaterialSize<command::MaterialSizeA4>(),
    MaterialSize<command::MaterialSize12x24>(),
    {command::MaterialSizeCustom, [](MainWindow& window) { AskForMaterialSize(window); }, when::Page,
     IsMaterialSize<command::MaterialSizeCustom>},
    {command::PreviewAll, DoNothing},

    {command::Preview, [](MainWindow& window) { window.GetCutPreview().OnCutPreview(); }},
    {command::CutWith, OnCutWith<>},
    {command::CutterSettings, OnCutWith<CutRoad::CutterSettings>},
    {command::ManageCutters, OnManageCutters},
    {command::LoadMat, OnLoadMat<MatAction::Load>},
    {command::UnloadMat, OnLoadMat<MatAction::Unload>},
    {command::LoadMatToggle, OnLoadMat<MatAction::Toggle>},
    {command::TabletConnection, [](MainWindow& window) { ShowTabletServer(window); }},

    {command::PrintToCut, OnCutWith<CutRoad::PrintAndCut>},
    {command::LaserCutPreview, OnCutWith<CutRoad::LaserPreview>},
    {command::LaserCalibrationSetup, OnLaserCalibrationSetup},
    {command::OriginCalibrationSetup, OnOriginCalibrationSetup},
    {command::GccIScan, Open<OnGccIScan>},
};

} // namespace

CommandTable CutterCommands()
{
    return commands;
}

// The width of a size that the user has named lies across the machine: it is mat_hu.
int FindCustomMatSize(const CVX_VornProject& project)
{
    const CVX_VornPreferences& preferences = GetPreferences();
    const auto found = std::ranges::find_if(preferences.mat_sizes, [&](const CVX_VornMatSize& size) {
        return size.width == project.mat_hu && size.height == project.mat_wu &&
               EqualsIgnoreCase(size.name, preferences.last_mat_custom);
    });
    if (found == preferences.mat_sizes.end() || FindSize(mat_sizes, project.mat_wu, project.mat_hu, 0))
        return -1;
    return static_cast<int>(found - preferences.mat_sizes.begin());
}

bool OnMatSizeMenuCommand(MainWindow& window, int id)
{
    CVX_VornPreferences& preferences = GetPreferences();
    const int index = command::custom_mat_sizes.IndexOf(id);
    if (index < 0 || index >= std::ssize(preferences.mat_sizes))
        return false;
    const CVX_VornMatSize& size = preferences.mat_sizes[index];
    preferences.last_mat_custom = size.name;
    window.SetMatSize(size.width, size.height);
    return true;
}

bool OnCutterMenuCommand(MainWindow& window, int id)
{
    CVX_VornCutterList& cutters = *FindCutterList(CVX_VornCutterList::user_list);
    const auto index = static_cast<size_t>(id - command::FirstCutter);
    if (index >= cutters.GetCutters().size())
        return false;
    cutters.SetCurrent(cutters.GetCutters()[index]);
    window.OnCutterChanged();
    return true;
}
