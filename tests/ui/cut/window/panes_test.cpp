// The tabs of the cut window and the dialogs that set up a machine.

#include "cutting/catalogue/model_settings.h"
#include "cutting/jobs/tiling.h"
#include "devices/network/network_server.h"
#include "testing/cutting_user.h"
#include "testing/fake_ports.h"
#include "testing/plotter.h"
#include "testing/text_room.h"
#include "ui/cut/cut_context.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/tab.h"
#include "ui/toolkit/dialog.h"

namespace {

using Material = CVX_VornCutMaterialPreset;

// Ids of the items on the pages of the cut window, unscoped so that they pass as int. A number
// holds for its own dialog alone: 1807 is the list of holders here and the list of step sizes in
// the cutter settings.
enum Item {
    CutButton = 1369,
    Tabs = 1485,
    Models = 1378,
    SettingsButton = 1742,
    Connections = 1792,
    Ports = 1811,
    Address = 1599,
    CutModes = 1504,
    EndActions = 1809,
    AdvanceBox = 1810,
    MirrorH = 1169,
    Holders = 1807,
    LineTypes = 2454,
    Presets = 1361,
    AddPreset = 1370,
    DeletePreset = 1138,
    Blades = 1360,
    AddBlade = 1372,
    DeleteBlade = 1139,
    LineUsage = 1362,
    PromptPenColor = 2221,
    OffsetBox = 1843,
    Passes = 1363,
    Speed = 1364,
    SoftwareSpeed = 1384,
};

// Queues what is to be done in the cut window and works its items by id. The helpers look items up
// in `shown`, so they are of use only inside an action, after InCutWindow has found the visible
// page.
struct Panes : CuttingUserTest {
    Panes() { UseCutter(Brand::Quorvanta); }
    // Presets are written to a folder on disk; emptying it keeps those of one test from turning up
    // in the next.
    ~Panes() override { GetAppFolderSet().presets.DeleteFolderContents(false); }

    CVX_VornCutterSettings& Settings() { return GetCurrentCutter()->GetSettings(); }
    // The result depends on the holder and the line type that are chosen at the moment. Ask again
    // after a Pick, and copy the value when it is to be compared later.
    CVX_VornCutterSettingsToolData& Tool() { return *Settings().GetActiveTool(Settings().GetCurrentTool()); }

    // The cut window is left by `button`, which may be pressed in vain before the next visit.
    void InCutWindow(std::function<void()> action, int button = IDCANCEL, int tab = 0)
    {
        // The action and the button are captured by value, because this method returns before the
        // dialog opens and its parameters are gone by then.
        In(L"Cut Settings", [=, this](HWND dialog) {
            auto& tabs = static_cast<CVX_ControlTab&>(*FindControl(GetDlgItem(dialog, Tabs)));
            tabs.SelectPage(tab);
            // The pages are children of the tab control, and the visible one is taken. If none is
            // visible, `shown` stays as it was.
            for (HWND page = GetWindow(tabs.GetWindow(), GW_CHILD); page; page = GetWindow(page, GW_HWNDNEXT))
                shown = IsWindowVisible(page) ? page : shown;
            action();
            // With 0 no button is pressed here, and the action has to see to it that the dialog is
            // left.
            if (button)
                Click(FindItem(dialog, button));
        });
    }
    // InCutWindow only queues the action; the command then opens the window. Tests that need
    // further dialogs queued in between call the two themselves.
    void Visit(std::function<void()> action, int button = IDCANCEL, int tab = 0)
    {
        InCutWindow(std::move(action), button, tab);
        Run(command::CutWith);
    }

    HWND Item(int id) const { return GetDlgItem(shown, id); }
    bool IsShown(int id) const { return IsWindowVisible(Item(id)); }
    std::wstring Text(int id) const { return GetWindowTextW(Item(id)); }
    CVX_ControlDropList& List(int id) const { return static_cast<CVX_ControlDropList&>(*FindControl(Item(id))); }
    // Does what a user's choice does: sets the row, then sends the notice that a combo box leaves
    // out when code sets it. The visibility check comes first, so that a missing item is not asked
    // for its count. A failed assertion leaves this helper only; the test goes on.
    void Pick(int id, int entry)
    {
        ASSERT_TRUE(IsShown(id) && entry >= 0 && entry < List(id).GetCount()) << id << " " << entry;
        List(id).SetCurSel(entry);
        SendMessageW(shown, WM_COMMAND, MakeLong(id, CBN_SELCHANGE), reinterpret_cast<LPARAM>(Item(id)));
    }
    void Pick(int id, std::wstring_view text)
    {
        // Searches from the last row upwards, so the last of equal texts is taken. If none fits,
        // the row ends at -1 and the range check of the other Pick reports it.
        int row = List(id).GetCount() - 1;
        while (row >= 0 && List(id).GetString(row) != text)
            --row;
        Pick(id, row);
    }
    void Enter(int id, std::wstring_view text)
    {
        SetFocus(Item(id));
        SetWindowTextW(Item(id), text);
        // Taking the focus away ends the entry, as when a user leaves the box. Tests read the
        // converted value right after this call.
        SetFocus(nullptr);
    }
    void Slide(int id, UINT key)
    {
        SetFocus(Item(id));
        Press(key);
    }
    // Must be called before the click that opens the naming dialog, as it only queues the answer.
    // Several calls are used up in order, which is how a refused name is followed by a good one.
    void NamePreset(const std::wstring& title, int box, const std::wstring& name)
    {
        In(title, [=](HWND dialog) {
            SetWindowTextW(GetDlgItem(dialog, box), name);
            ClickItem(dialog, IDOK);
        });
    }

    // The current cutter as the next start finds it
    std::unique_ptr<CVX_VornCutter> Restart()
    {
        // The settings go out to disk and come back into a new cutter of the same brand, so a test
        // sees what was really saved and not what is still in memory. The caller owns the result;
        // pointers into it end with it.
        GetPreferences().Save();
        auto cutter = std::make_unique<CVX_VornCutter>(GetCurrentCutter()->brand);
        cutter->LoadPresets(GetAppFolderSet().presets, true);
        EXPECT_TRUE(cutter->LoadPrefs(GetAppFolderSet().prefs));
        return cutter;
    }

    // Checks three things of the model just picked: which items are visible, that none covers
    // another, and that the sliders stand where the tool's values are.
    void ExpectControlsOfModel()
    {
        using enum Capability;
        using enum Capability2;
        const Flags<Capability> has = Settings().capabilities;
        const Flags<Capability2> has2 = Settings().capabilities2;
        const Brand brand = GetCurrentCutter()->brand.id;
        const bool tools = has.Has(MaterialControls), blade = Tool().holder_kind == HolderKind::Blade;
        // The ids are numbers here because the capabilities brought in above hide names such as
        // SettingsButton and SoftwareSpeed. Where a model has both a box and a list for offset or
        // overcut, the box wins: with both offset capabilities and a blade, 1843 is shown and 1366
        // is not.
        const std::pair<int, bool> expected[] = {
            {1742, has.Has(SettingsButton)},
            {1741, !has2.Has(NoCutButton)},
            {1905, has.Has(TestCut) && (brand == Brand::Gcc || IsSilhouette(brand))},
            {1504, has.Has(CutModeList)},
            {1809, has.Has(EndActionList)},
            {1170, has.Has(SelectionOnly)},
            {2033, has.Has(Mirror)},
            {1384, has.Has(SoftwareSpeed)},
            {2017, has2.Has(Pages)},
            {1807, tools && Settings().GetToolCount() > 1},
            {1361, tools},
            {1360, has.Has(BladePresetList)},
            {1363, has.Has(PassesList)},
            {1368, has.Has(QualityList)},
            {1843, blade && has.Has(Capability::OffsetBox)},
            {1366, blade && !has.Has(Capability::OffsetBox) && has.Has(OffsetList)},
            {1380, blade && has.Has(OvercutBox)},
            {1367, blade && !has.Has(OvercutBox) && has.Has(OvercutList)},
            {1364, tools && has.Has(SpeedSlider)},
            {1365, tools && has.Has(PressureSlider)},
            {1805, tools && has2.Has(UpSpeedSlider)},
            {2449, has2.Has(BladeDepthList)},
            {2193, has2.Has(DepthLists)},
            {2195, has2.Has(CutSpeedList)},
            {2196, has2.Has(UpSpeedList)},
            {2198, has2.Has(PlungeLiftLists)},
        };
        for (const auto& [id, is_shown] : expected)
            EXPECT_EQ(IsShown(id), is_shown) << id;

        // Areas of the items seen so far. Each new one is held against them, so every pair is
        // compared once.
        std::vector<CVX_Rect> taken;
        for (HWND item = GetWindow(shown, GW_CHILD); item; item = GetWindow(item, GW_HWNDNEXT)) {
            const CVX_Rect area = GetWindowRect(item);
            const int id = GetDlgCtrlID(item);
            // Hidden items and those more than 30 pixels high take no part, neither as the one
            // tested nor as one to be compared with later.
            if (!IsWindowVisible(item) || area.Height() > 30)
                continue;
            // A list without a selection would look empty to the user; that is accepted only while
            // it is disabled.
            if (GetClassNameW(item) == WC_COMBOBOX) {
                EXPECT_TRUE(List(id).GetCurSel() >= 0 || !IsWindowEnabled(item)) << id << " shows nothing";
            }
            // The comparisons are strict, so items that merely touch are fine: one that ends at
            // 100 does not lie on one that begins there.
            EXPECT_FALSE(std::ranges::any_of(taken,
                                             [&](const CVX_Rect& other) {
                                                 return area.left < other.right && other.left < area.right &&
                                                        area.top < other.bottom && other.top < area.bottom;
                                             }))
                << id << " lies on another item";
            taken.push_back(area);
        }
        if (IsShown(Speed)) {
            EXPECT_EQ(SendMessageW(Item(Speed), TBM_GETPOS), Tool().speed);
        }
        if (IsShown(1365)) {
            EXPECT_EQ(SendMessageW(Item(1365), TBM_GETPOS), Tool().pressure);
        }
    }

    HWND shown = nullptr; // the tab or dialog that is being worked in
};

TEST_F(Panes, EveryModelShowsTheControlsOfItsCapabilities)
{
    for (CVX_VornCutter* cutter : FindCutterList(CVX_VornCutterList::catalogue)->GetCutters()) {
        UseCutter(*cutter);
        Visit([&] {
            for (int row = 0; row < List(Models).GetCount(); ++row) {
                // Names brand and model in a failure message, which otherwise would give no more
                // than the id of an item.
                SCOPED_TRACE(ToUtf8(cutter->brand.key) + " " + ToUtf8(List(Models).GetString(row)));
                Pick(Models, row);
                ExpectControlsOfModel();
            }
        });
    }
}

TEST_F(Panes, AnEditMovesToTheCustomPresetAndChangesNothingElse)
{
    Visit([&] {
        Pick(Presets, 0);
        // The tool keeps the offset in steps of 0.025 mm: 0.3 / 0.025 = 12.
        Enter(OffsetBox, L"0.3");
        Pick(LineUsage, 2);
        // A copy, not a reference: the tool itself is changed below, and a reference would change
        // with it.
        const CVX_VornCutterSettingsToolData before = Tool();
        EXPECT_EQ(before.offset, 12);
        EXPECT_EQ(List(Presets).GetCurSel(), 0) << "it carries no offset";

        // The speed cannot be moved until the software is told to set it, so the click has to come
        // before the slider.
        EXPECT_FALSE(IsWindowEnabled(Item(Speed)));
        ClickItem(shown, SoftwareSpeed);
        Slide(Speed, VK_LEFT);
        EXPECT_EQ(List(Presets).GetCurSelText(), L"< Custom Cut Preset >");
        EXPECT_EQ(Tool().speed, before.speed - 1);
        EXPECT_EQ(Text(1437), GetCurrentCutter()->FormatSpeed(Tool().speed));
        EXPECT_EQ(Tool().pressure, before.pressure);
        EXPECT_EQ(Tool().offset, 12);
        EXPECT_TRUE(Tool().force_cut_draw);

        // Going back to the preset restores its speed, but the offset of 12 stays, since this
        // preset has none to put in its place.
        Pick(Presets, 0);
        EXPECT_EQ(Tool().speed, before.speed);
        EXPECT_EQ(Tool().offset, 12);
    });
}

TEST_F(Panes, BladeAndPenKeepTheirOwnValues)
{
    Visit([&] {
        // Rows count from zero, so row 2 is three passes. It is set for the blade and looked for
        // again at the end.
        Pick(Passes, 2);
        Pick(LineTypes, 1);
        EXPECT_EQ(&Tool(), Settings().GetDrawTool(0));
        EXPECT_EQ(Tool().GetMaterialPreset()->type, PresetType::Draw);
        EXPECT_EQ(List(Passes).GetCurSelText(), L"Off");
        EXPECT_TRUE(IsShown(2221) && !IsShown(OffsetBox));

        // Choosing a cut preset while the pen is active leads back to the blade tool, and the
        // three passes are still there.
        Pick(Presets, L"< Custom Cut Preset >");
        EXPECT_EQ(&Tool(), Settings().GetCutTool(0));
        EXPECT_EQ(List(Passes).GetCurSelText(), L"3 times");
    });
}

TEST_F(Panes, ChoicesSurviveARestart)
{
    // Lengths are shown in millimeters but kept in inches: the 25.40 mm on show are one inch, and
    // the 50.8 typed below must be saved as 2.
    Project().mat_units = MatUnits::Millimeters;
    // Added by hand so that the list of end actions is shown; Pick fails on a hidden item.
    Settings().capabilities |= Capability::EndActionList;
    AddRectangle(1, 1, 1, 1);
    Visit(
        [&] {
            Pick(Connections, L"TCP/IP");
            EXPECT_TRUE(IsShown(Address) && !IsShown(Ports));
            // The blanks around the address must be gone in what is saved.
            Enter(Address, L" 10.0.0.7 ");
            Pick(CutModes, 1);
            Pick(EndActions, 1);
            EXPECT_EQ(Text(AdvanceBox), L"25.40 mm");
            Enter(AdvanceBox, L"50.8");
            ClickItem(shown, SoftwareSpeed);
            // Home takes the slider to its lower end, which is compared with the minimum of the
            // speed range below.
            Slide(Speed, VK_HOME);
            Pick(Passes, 19);
            Enter(OffsetBox, L"0.5");
        },
        CutButton);

    // The values are read from a cutter loaded anew. Row 19 has become 20 passes, and 0.5 mm has
    // become 0.5 / 0.025 = 20 steps.
    const std::unique_ptr<CVX_VornCutter> cutter = Restart();
    CVX_VornCutterSettings& settings = cutter->GetSettings();
    EXPECT_EQ(settings.connection, ConnectionKind::Tcp);
    EXPECT_EQ(settings.GetPortForConnection().path, L"10.0.0.7");
    EXPECT_EQ(settings.cut_mode, CutMode::Origin);
    EXPECT_TRUE(settings.software_speed);
    EXPECT_EQ(settings.end_action, EndAction::Advance);
    EXPECT_NEAR(settings.advance_distance, 2, 1e-6);
    EXPECT_EQ(settings.GetActiveTool(0)->speed, cutter->GetSpeedRange().minimum);
    EXPECT_EQ(settings.GetActiveTool(0)->passes, 20);
    EXPECT_EQ(settings.GetActiveTool(0)->offset, 20);
}

// The first visit ends with Cancel, yet the second must find the cut mode, the end action and the
// distance as they were left.
TEST_F(Panes, WhatTheMachineDoesAtTheEndStaysAfterCancelAsTheCutModeDoes)
{
    Settings().capabilities |= Capability::EndActionList;
    Visit([&] {
        Pick(CutModes, 1);
        Pick(EndActions, 1);
        Enter(AdvanceBox, L"2");
    });
    Visit([&] {
        EXPECT_EQ(List(CutModes).GetCurSel(), 1);
        EXPECT_EQ(List(EndActions).GetCurSel(), 1);
        EXPECT_EQ(Text(AdvanceBox), L"2.00 in");
    });
}

TEST_F(Panes, PresetsAreAddedReplacedAndDeletedForBothHolders)
{
    UseCutter(Brand::KnkForce);
    // Returns a copy, because the preset belongs to the cutter that Restart has made, and that one
    // is destroyed when the lambda returns.
    const auto find_saved = [&]() -> std::optional<Material> {
        const std::unique_ptr<CVX_VornCutter> cutter = Restart();
        const Material* preset = cutter->GetMaterialPresetManager().FindUserByName(L"Felt");
        return preset ? std::optional(*preset) : std::nullopt;
    };
    InCutWindow([&] {
        Pick(Holders, 1);
        Pick(LineTypes, 0);
        Pick(Passes, 3);
        // First a look at the name that is offered, then Cancel; nothing is saved by this round.
        In(L"Add Preset", [](HWND dialog) {
            EXPECT_EQ(GetWindowTextW(GetDlgItem(dialog, 1371)), L"Custom Cut Preset");
            ClickItem(dialog, IDCANCEL);
        });
        ClickItem(shown, AddPreset);
        // Queued for a single click: the reserved name brings a message, the dialog asks again,
        // and the second name is taken. Row 3 was picked before, so the saved preset has 4 passes.
        NextMessageBox(IDOK);
        NamePreset(L"Add Preset", 1371, L"< Custom Cut Preset >"); // refused
        NamePreset(L"Add Preset", 1371, L"Felt");
        ClickItem(shown, AddPreset);
        EXPECT_EQ(List(Presets).GetCurSelText(), L"Felt");
        EXPECT_EQ(find_saved().value_or(Material()).passes, 4);

        Pick(Passes, 5);
        // The name exists now, so the program asks, and Yes replaces the preset: row 5 gives 6
        // passes.
        NextMessageBox(IDYES);
        NamePreset(L"Add Preset", 1371, L"Felt");
        ClickItem(shown, AddPreset);
        EXPECT_EQ(find_saved().value_or(Material()).passes, 6);

        // The preset was made with holder 1 and is now chosen for holder 0 as well. Deleting it
        // must free both, or one tool would go on pointing at a preset that is gone.
        Pick(Holders, 0);
        Pick(Presets, L"Felt");
        ClickItem(shown, DeletePreset);
        EXPECT_FALSE(IsShown(DeletePreset) || find_saved());
        // Both holders fall back to the custom preset of their own, and the 6 passes they had from
        // the deleted one remain.
        for (const int32_t holder : {0, 1}) {
            EXPECT_EQ(Settings().GetCutTool(holder)->GetMaterialPreset(),
                      &Settings().GetMaterialPresets(holder).custom_cut);
            EXPECT_EQ(Settings().GetCutTool(holder)->passes, 6);
        }
    });
    Run(command::CutWith);
}

TEST_F(Panes, APresetHasNoNameThatTheListShowsForAStandardOne)
{
    UseCutter(Brand::SilhouetteCameo3);
    const auto count = [&] { return GetCurrentCutter()->GetMaterialPresetManager().GetUserCount(); };
    Visit([&] {
        // In English this name is free. Once the program speaks German, the list shows a standard
        // preset under it, and the user's own must still be found and replaced, not refused.
        NamePreset(L"Add Preset", 1371, L"Vinylfolie"); // while the program spoke English
        ClickItem(shown, AddPreset);
        // Lasts to the end of the action, so the titles and names below are the German ones.
        const InGerman german;
        NextMessageBox(IDYES);
        NamePreset(L"Vorgabe hinzufügen", 1371, L"Vinylfolie"); // the user's own is replaced
        ClickItem(shown, AddPreset);
        EXPECT_EQ(count(), 1);
        NextMessageBox(IDOK);
        // Here no preset of the user has the name, so the standard one blocks it. The dialog asks
        // again and the next name is accepted, which takes the count from 1 to 2.
        NamePreset(L"Vorgabe hinzufügen", 1371, L"Kopierpapier"); // refused
        NamePreset(L"Vorgabe hinzufügen", 1371, L"Filz");
        ClickItem(shown, AddPreset);
        EXPECT_EQ(count(), 2);
    });
}

TEST_F(Panes, PresetsAreAddedToThoseThatAnotherCopyOfTheProgramSavesMeanwhile)
{
    Visit([&] {
        // A second cutter with preset managers of its own that uses the same folder. It saves
        // while the window of the first is open, and the first has read its presets before that.
        const std::unique_ptr<CVX_VornCutter> other = Restart();
        other->GetMaterialPresetManager().AddUser({L"Cork", 2, 30, PresetType::Cut},
                                                  CVX_VornCutMaterialPresetManager::mark_modified);
        other->GetBladePresetManager().AddUser({L"Thin", 1, 2, CVX_VornBladePreset::Offset, PresetType::Cut});
        other->GetBladePresetManager().SetModified(true);
        EXPECT_TRUE(other->SavePresets(GetAppFolderSet().presets, true));

        NamePreset(L"Add Preset", 1371, L"Felt");
        ClickItem(shown, AddPreset);
        NamePreset(L"Add Blade Preset", 2010, L"Deep");
        ClickItem(shown, AddBlade);
        // Adding must take in what is on disk before it writes: Cork and Felt make two materials,
        // Thin and Deep two blades. Writing only what is in memory would leave one of each.
        EXPECT_EQ(Restart()->GetMaterialPresetManager().GetUserCount(), 2);
        EXPECT_EQ(Restart()->GetBladePresetManager().GetUserCount(), 2);
    });
}

TEST_F(Panes, ABladePresetKeepsItsOffsetUntilItIsDeleted)
{
    Visit([&] {
        Enter(OffsetBox, L"0.8");
        NamePreset(L"Add Blade Preset", 2010, L"Deep");
        ClickItem(shown, AddBlade);
        EXPECT_EQ(Restart()->GetBladePresetManager().GetUserCount(), 1);
        // Moves off the new preset first, so that typing 0.8 again can show that the offset alone
        // finds it.
        Pick(Blades, 0);
        Enter(OffsetBox, L"0.8");
        EXPECT_EQ(Tool().GetBladePreset()->name, L"Deep");
        // Saved while the blade preset Deep is chosen, so the material is tied to it when Deep is
        // deleted next.
        NamePreset(L"Add Preset", 1371, L"Felt");
        ClickItem(shown, AddPreset);

        ClickItem(shown, DeleteBlade);
        // Deleting the blade preset takes it from disk but leaves the offset in the box.
        EXPECT_EQ(Text(OffsetBox), L"0.80 mm");
        EXPECT_EQ(Restart()->GetBladePresetManager().GetUserCount(), 0);
        // Other presets are chosen to bring another offset into the box; otherwise its return with
        // Felt would prove nothing.
        Pick(Presets, 0);
        Pick(Blades, 0);
        EXPECT_NE(Text(OffsetBox), L"0.80 mm");
        Pick(Presets, L"Felt");
        EXPECT_EQ(Text(OffsetBox), L"0.80 mm") << "the material has kept it";
    });
}

TEST_F(Panes, ASavedPrinterOrPeerIsFoundByItsName)
{
    FakePorts ports;
    ports.AddPrinterQueue(L"Office");
    ports.AddPrinterQueue(L"Plotter");
    UseCutter(Brand::Gcc);
    Settings().connection = ConnectionKind::Printer;
    // The saved queue is the second one added, so a list that merely showed its first row would
    // fail here.
    Settings().GetPortForConnection() = {ConnectionKind::Printer, 1, {}, L"Plotter"};
    Visit([&] { EXPECT_EQ(List(Ports).GetCurSelText(), L"Plotter"); });
    // A printer that is not among the queues is still shown by its saved name and not replaced by
    // one that is there.
    Settings().GetPortForConnection().name = L"Away";
    Visit([&] { EXPECT_EQ(List(Ports).GetCurSelText(), L"Away"); });

    Settings().capabilities = Capability::PortList; // no model offers it in its list
    Settings().connection = ConnectionKind::AirPrint;
    Settings().GetPortForConnection() = {ConnectionKind::AirPrint, 1, L"Studio", L"Studio"};
    Visit([&] {
        // The peer is announced while the window is open. Garage must come in at row 1 without
        // taking the selection from Studio, the saved one.
        ports.Announce("_zelusbprint._tcp", L"Garage", {L"garage", 1});
        // The announcement reaches the list through the message loop, so the messages have to be
        // handled before the rows are read.
        RunMessages();
        EXPECT_EQ(List(Ports).GetString(1), L"Garage");
        EXPECT_EQ(List(Ports).GetCurSelText(), L"Studio");
        EXPECT_FALSE(ports.FindService("_zelusbprint._tcp")) << "it only looks";
    });
    // Called while `ports` still exists; it goes out of scope at the end of the test.
    DestroyLocalNetworkServers();
}

TEST_F(Panes, TheOrbitTakesNoDiameterOfZero)
{
    UseCutter(Brand::KnkOrbit);
    Visit([&] {
        EXPECT_FALSE(IsShown(2104));
        // The box for the diameter is hidden until this row is picked, so the choice has to come
        // before the entry.
        Pick(2408, 2);
        // Zero is raised to the least diameter, 0.01.
        Enter(2104, L"0");
        EXPECT_EQ(dynamic_cast<CVX_VornCutterSettings_KnkOrbit&>(Settings()).diameter, 0.01);
    });
}

TEST_F(Panes, SayWhichLinesTheToolLeavesOut)
{
    // One rectangle is to be cut and one to be drawn, so whichever tool is chosen alone leaves the
    // other one out.
    AddRectangle(1, 1, 3, 3);
    AddRectangle(2, 2, 1, 1).SetCutDrawType(CutDrawType::Draw);
    Visit([&] {
        const auto says = [&](const wchar_t* note) {
            return ReadAll(GetActiveWindow()).find(note) != std::wstring::npos;
        };
        EXPECT_TRUE(says(L"gray lines are for a pen"));
        // With the prompt both kinds of line have their turn, so nothing is left out and the note
        // has to go.
        Pick(LineUsage, L"Blade/Pen Prompt");
        EXPECT_FALSE(says(L"gray lines"));
        Pick(LineTypes, 1);
        EXPECT_TRUE(says(L"gray lines are for a blade"));
        Pick(LineUsage, L"Draw draw+cut lines");
        EXPECT_FALSE(says(L"One pen")) << "the other color has one of its own";
        // Added at the end of this visit for the next one, where a further color changes what the
        // note about the pen has to say.
        AddRectangle(5, 1, 1, 1).SetFillColor(CVX_VornColor(0, 1, 0));
    });
    Visit([&] {
        const auto says = [&] { return ReadAll(GetActiveWindow()).find(L"One pen draws all") != std::wstring::npos; };
        EXPECT_TRUE(says());
        // Switching off the prompt for pen colors takes the note away, since the user has then
        // decided on one pen.
        ClickItem(shown, PromptPenColor);
        EXPECT_FALSE(says()) << "who wants no prompt knows";
    });

    UseCutter(Brand::SilhouetteCameo3); // the second holder has a pen
    AddRectangle(5, 5, 1, 1).SetFillColor(CVX_VornColor(1, 0, 0));
    // Marks, a further color and cutting by color are set up together, so that the three notes
    // have to appear side by side.
    Page().printed_marks = {1, 1, 8, 8};
    GetPreferences().cutcolor_j = true;
    Visit([&] {
        const std::wstring text = ReadAll(GetActiveWindow());
        for (const wchar_t* note : {L"choose the other tool", L"Each color is cut by itself", L"finds the marks"})
            EXPECT_NE(text.find(note), text.npos) << ToUtf8(note);
        // Pictures are written only if the variable names a folder; the checks do not depend on
        // it.
        if (const char* folder = std::getenv("ORVELLE_TEST_PICTURES"))
            SavePicture(GetActiveWindow(), Format(L"%s/notes.png", FromUtf8(folder)));
    });
}

TEST_F(Panes, ThePreviewKeepsWhatItShows)
{
    constexpr int prompt_pen_color = 2221, zoom_in = 1375, preview = 1492;
    Settings().capabilities |= Capability::SaveToFile;
    Settings().prompt_pen_color = false;
    // The two reach from 1 to 4 and from 3 to 6, so they overlap between 3 and 4. They differ in
    // color, black and red, and both are to be welded.
    for (const int i : {0, 1}) { // one outline, unless each color has a pen of its own
        CVX_VornObject& word = AddRectangle(1 + 2 * i, 1, 3, 1);
        word.SetCutDrawType(CutDrawType::Draw);
        word.SetStrokeType(StrokeType::Color);
        word.SetStrokeColor(CVX_VornColor(i, 0, 0));
        word.SetWeld(true);
    }
    InCutWindow(
        [&] {
            Pick(LineUsage, L"Blade/Pen Prompt");
            // The setting starts as false, so this click turns it on and gives each color its own
            // pen.
            Click(Item(prompt_pen_color));
        },
        end_code::SaveToFile);
    In(L"Save to USB Drive", IDCANCEL);
    // Cancelling the save brings the cut window back, and this second visit is queued for it.
    // Zooming and reading a pixel make the preview draw itself once more with the setting that was
    // changed before.
    In(L"Cut Settings", [](HWND dialog) {
        ClickItem(dialog, zoom_in);
        PixelAt(GetDlgItem(dialog, preview), 50, 50);
        ClickItem(dialog, IDCANCEL);
    });
    Run(command::CutWith);
}

TEST_F(Panes, ColorsAreCutInTheOrderOfTheListUnlessTheyAreOff)
{
    // Squares of 1, 2 and 3 inches in different colors, set apart so they do not touch. The size
    // tells later which color was cut, and when.
    for (const int i : {0, 1, 2})
        AddRectangle(1, 1 + 3 * i, 1 + i, 1 + i).SetFillColor(CVX_VornColor(i * 0.4, 0, 0));
    std::vector<int> sizes; // of the squares, in inches
    const auto cut_job = [&](HWND dialog) { ClickItem(dialog, 1490); };
    InCutWindow(
        [&] {
            Pick(1487, 0);
            const HWND list = Item(1488);
            // A drag of five pixels must not count as a move. If it did, the order would already
            // differ before the real one.
            Drag(list, {100, 16}, {105, 21}); // only a wobble
            // Takes the first row below the last, so the sizes stand as 2, 3, 1. The click that
            // follows hits the row now on top and switches off the 2, which leaves 3 and 1.
            Drag(list, {100, 16}, {100, 200});
            Click(list, 12, 16);
        },
        CutButton, 1);
    // Queued twice because two colors are left, and the program asks before each is cut.
    In(L"Skip Job", cut_job);
    In(L"Skip Job", cut_job);
    Run(command::CutWith);

    const Polylines cuts = SimulatedPlotter().Read(machine->bytes).cuts;
    for (const std::vector<Point>& line : cuts) {
        const auto [least, most] = std::ranges::minmax(line, {}, &Point::x);
        // The plotter counts 1016 steps to the inch, so 3048 steps are a square of 3. Anything
        // narrower than half an inch rounds to zero and is passed over.
        if (const long size = std::lround((most.x - least.x) / 1016))
            sizes.push_back(static_cast<int>(size));
    }
    EXPECT_EQ(sizes, (std::vector{3, 1}));
}

TEST_F(Panes, WhatIsCutByItselfIsNotWelded)
{
    // The first reaches from 1 to 5 and from 1 to 3, and the second lies wholly inside it. Welded
    // together they leave one outline 4 inches wide; cut by itself, the second is 3 wide.
    AddRectangle(1, 1, 4, 2).SetWeld(true);
    CVX_VornObject& word = AddRectangle(1.5, 1.5, 3, 1);
    word.SetWeld(true);
    word.SetFillColor(CVX_VornColor(1, 0, 0));
    Select({&word});
    const auto get_cut_width = [&] {
        const Bounds cut = SimulatedPlotter().Read(machine->bytes).GetCutBounds();
        // Takes the longer side, so the result does not depend on which way round the machine lays
        // the job.
        return std::max(cut.Width(), cut.Height()) / 1016;
    };
    InCutWindow(
        [&] {
            // Cutting by color is chosen and then given up again. The second choice has to count,
            // and the two shapes are welded into a single outline.
            Pick(1487, 0); // each color
            Pick(1487, 1);
        },
        CutButton, 1);
    Run(command::CutWith);
    EXPECT_NEAR(get_cut_width(), 4, 0.1);
    EXPECT_EQ(SimulatedPlotter().Read(machine->bytes).cuts.size(), 1u);

    // Drops the bytes of the first job; otherwise the next measurement would include its wider
    // outline.
    machine->Forget();
    Visit([&] { Click(Item(1170)); }, CutButton); // the selection only
    EXPECT_NEAR(get_cut_width(), 3, 0.1);
}

TEST_F(Panes, TilesAreSwitchedAndMoved)
{
    // The variable holds for the whole process, so it is taken away again at the end of the test.
    setenv("ORVELLE_ALL_COMMANDS", "1", true);
    AddRectangle(1, 1, 9, 3);
    CVX_VornTileSettings& tiling = Page().tiling;
    // The page is laid out first, then the number of columns is set to 3, and the grid has to be
    // computed again for the tiles to match it.
    LayoutTiles(tiling, Page());
    tiling.column_count = 3;
    ComputeTileGrid(tiling);
    // A copy of the tiles, since moving them swaps rectangles in the very list it is compared
    // with.
    const std::vector<CVX_VornTilingData_Tile> before = tiling.tiles;
    Visit(
        [&] {
            EXPECT_FALSE(IsShown(1871));
            ClickItem(shown, 1869);
            Click(Item(1872));
            EXPECT_FALSE(tiling.tiles[1].active);

            // Six pixels are too little to leave the row, so the tiles must keep their places.
            PressMouse(Item(1871), 120, 100); // a flick that stays in its row
            MoveMouse(Item(1871), 120, 106);
            ReleaseMouse(Item(1871), 120, 106);
            EXPECT_EQ(tiling.tiles[1].rectangle, before[1].rectangle);
            // From the first row down to the last: the tile at index 2 now has the rectangle that
            // index 0 had, and the current tile goes along with it.
            Drag(Item(1871), {120, 20}, {120, 230});
            EXPECT_EQ(tiling.tiles[2].rectangle, before[0].rectangle);
            EXPECT_EQ(tiling.current_tile, 2);
        },
        IDCANCEL, 2);
    unsetenv("ORVELLE_ALL_COMMANDS");
}

// Print and Cut does without some of the user's settings while it runs. Saving in the middle of it
// must still write what the user chose, or a crash at that moment would lose it.
TEST_F(Panes, WhatACutGoesWithoutIsSavedAsItWasChosen)
{
    UseCutter(Brand::KnkOrbit);
    AddRectangle(1, 1, 1, 1);
    Settings().cut_mode = CutMode::Origin;
    Settings().orbit_mode = CutterValues::OrbitMode::Cylinder;
    Settings().prompt_pen_color = false;
    Tool().force_cut_draw = true;
    In(L"Print and Cut", [&](HWND dialog) {
        const std::unique_ptr<CVX_VornCutter> cutter = Restart(); // the program has died
        EXPECT_EQ(cutter->GetSettings().cut_mode, CutMode::Origin);
        EXPECT_EQ(cutter->GetSettings().orbit_mode, CutterValues::OrbitMode::Cylinder);
        EXPECT_FALSE(cutter->GetSettings().prompt_pen_color);
        EXPECT_TRUE(cutter->GetSettings().GetCutTool(0)->force_cut_draw);
        ClickItem(dialog, IDCANCEL);
    });
    Run(command::PrintToCut);
}

// Adds the way through the second dialog: the cut window is left by the settings button, the
// settings are confirmed with OK, and the cut window comes back.
struct CutterSettings : Panes {
    void Open(std::function<void()> action)
    {
        InCutWindow([] {}, SettingsButton);
        In(L"Cutter Settings", [=, this](HWND dialog) {
            // From here Item, Pick and Enter work on this dialog and no longer on the page of the
            // cut window.
            shown = dialog;
            action();
            ClickItem(dialog, IDOK);
        });
        // The cut window opens again after the settings, and this visit closes it with Cancel.
        InCutWindow([] {});
        Run(command::CutWith);
    }
};

TEST_F(CutterSettings, SavingUntouchedValuesChangesNothing)
{
    // The values are compared exactly, so a number that is rounded for display and then read back
    // from its box would show up. A machine without registration marks gives four zeros instead.
    const auto describe = [&] {
        const CVX_VornCutterSettings& settings = Settings();
        const CVX_VornRegMarks* marks = Settings().GetRegMarks();
        return std::tuple(settings.steps_per_inch, settings.steps_per_inch_x, settings.steps_per_inch_y,
                          settings.jog_steps, settings.second_tool_offset_x, settings.port_settings.baud,
                          marks ? std::tuple(marks->offset, marks->size, marks->thickness, marks->segment_spacing_x)
                                : std::tuple(0.0, 0.0, 0.0, 0.0));
    };
    for (const Brand brand :
         {Brand::Quorvanta, Brand::Gcc, Brand::KnkForce, Brand::Graphtec, Brand::Roland, Brand::SkyCut}) {
        SCOPED_TRACE(ToUtf8(UseCutter(brand).brand.key));
        const auto before = describe();
        Open([] {});
        EXPECT_EQ(describe(), before);
    }
}

TEST_F(CutterSettings, CancelPutsBackWhatSetDefaultsHasTaken)
{
    constexpr int set_defaults = 1768, mark_size = 1769;
    // Writes the model's settings as XML and compares the text, so whatever is written there is
    // covered without naming the fields.
    const auto describe = [&] {
        CVX_XmlWriterMemory writer;
        writer.Open({});
        Settings().WriteModelXml(writer);
        writer.Close();
        return std::string(writer.GetDocument());
    };
    for (const Brand brand :
         {Brand::Quorvanta, Brand::Gcc, Brand::Graphtec, Brand::Summa, Brand::PrismCut, Brand::KnkOrbit}) {
        SCOPED_TRACE(ToUtf8(UseCutter(brand).brand.key));
        // Values unlike the defaults, so that Set Defaults has something to take away; without
        // them Cancel would have nothing to put back.
        Settings().steps_per_inch_x = 1020;
        Settings().origin_offset_x = 7;
        Settings().orbit_mode = CutterValues::OrbitMode::Cylinder;
        Settings().motor_enabled = true;
        Settings().diameter = 3;
        std::string before;
        InCutWindow([] {}, SettingsButton);
        In(L"Cutter Settings", [&](HWND dialog) {
            shown = dialog;
            // Taken after the dialog has opened, so that it holds the state Cancel has to return
            // to, whatever opening the windows may have changed.
            before = describe();
            ClickItem(dialog, set_defaults);
            EXPECT_EQ(Settings().origin_offset_x, 0);
            // An entry on top of the defaults: Cancel has to undo what is typed as well as what
            // the button did.
            Enter(mark_size, L"22 mm");
            EXPECT_NE(describe(), before);
            ClickItem(dialog, IDCANCEL);
            EXPECT_EQ(describe(), before);
        });
        InCutWindow([] {});
        Run(command::CutWith);
    }
}

// The steps build on each other and cannot be reordered. HPGL brings 1016, and the defaults keep
// it. The user then picks 508, which must survive a change to GPGL and back within one visit. GPGL
// itself ends at 254.
TEST_F(CutterSettings, ALanguageBringsItsStepSizeUntilTheUserChoosesAnother)
{
    constexpr int language = 1786, step_size = 1807, set_defaults = 1768, gpgl = 0, hpgl = 1;
    UseCutter(Brand::Graphtec);
    const auto steps_after = [&](std::function<void()> action) {
        Open(action);
        EXPECT_EQ(Settings().steps_per_inch_x, Settings().steps_per_inch);
        return Settings().steps_per_inch;
    };
    EXPECT_EQ(steps_after([&] { Pick(language, hpgl); }), 1016);
    EXPECT_EQ(steps_after([&] { ClickItem(shown, set_defaults); }), 1016);
    EXPECT_EQ(steps_after([&] { Pick(step_size, 1); }), 508);
    EXPECT_EQ(steps_after([&] { Pick(language, gpgl), Pick(language, hpgl); }), 508);
    EXPECT_EQ(steps_after([&] { Pick(language, gpgl); }), 254);
}

TEST_F(CutterSettings, ValuesAreConvertedCheckedAndSaved)
{
    UseCutter(Brand::KnkForce);
    Project().mat_units = MatUnits::Millimeters;
    // Switches on the items for resolution and jog steps, which the entries below need.
    Settings().feature_flags |= Feature::Resolution | Feature::JogSteps;
    Open([&] {
        Pick(1765, 1);
        EXPECT_EQ(Text(1766), L"25.400");
        Pick(1765, 2);
        // Too large: OK brings a message, the dialog stays open, and the 1016 in the settings is
        // untouched. The 1020 entered next is accepted when Open confirms.
        Enter(1766, L"3001");
        NextMessageBox(IDOK);
        ClickItem(shown, IDOK);
        EXPECT_EQ(Settings().steps_per_inch_x, 1016);
        Enter(1766, L"1020");

        NextMessageBox(IDOK);
        // This entry is refused at once, as the focus leaves the box, and the former 12.000 mm is
        // put back.
        Enter(1769, L"900");
        EXPECT_EQ(Text(1769), L"12.000 mm");
        // Taken without a message but held to the upper limit, so 670 is saved.
        Enter(2104, L"700");
        // At 1016 steps to the inch, 2.5375 mm come to 101.5 steps; the fraction is dropped and
        // 101 remains.
        Enter(1880, L"2.5375");
    });
    const std::unique_ptr<CVX_VornCutter> cutter = Restart();
    EXPECT_EQ(cutter->GetSettings().steps_per_inch_x, 1020);
    EXPECT_EQ(cutter->GetSettings().tool_surface_height, 670);
    EXPECT_EQ(Settings().jog_steps[2], 101);
}

} // namespace
