// From the command to the machine, and every way that a cut can end.

#include "cutting/commands/command_builder.h"
#include "cutting/jobs/tiling.h"
#include "devices/network/commands.h"
#include "platform/system/clock.h"
#include "testing/cutting_user.h"
#include "testing/disk.h"
#include "testing/plot_job.h"
#include "testing/text_room.h"
#include "ui/cut/cut_ui.h"
#include "ui/cut/preview/control_cut_preview.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/tab.h"
#include "ui/toolkit/dialog.h"

#include <latch>

namespace {

constexpr int cut_button = 1369, cancel_job = 1019;
constexpr int mirror_h = 1169, mirror_v = 2033, selection_only = 1170;
const std::wstring cut_window = L"Cut Settings";

void Tick(HWND dialog, int box, bool on)
{
    const HWND item = CuttingUserTest::FindItem(dialog, box);
    if (item && on != (SendMessageW(item, BM_GETCHECK) == BST_CHECKED))
        Click(item);
}

// From left to right, in the middle of the cut window's picture
int CountLines(HWND dialog, const std::function<bool(COLORREF pixel)>& is_line)
{
    constexpr int ruler = 30;
    const HWND preview = GetDlgItem(dialog, 1492);
    const CVX_Rect area = GetClientRect(preview);
    int lines = 0;
    for (int x = ruler; x < area.right; ++x)
        lines += is_line(PixelAt(preview, x, area.bottom / 2)) && !is_line(PixelAt(preview, x - 1, area.bottom / 2));
    return lines;
}

struct Cut : CuttingUserTest {
    Cut() { UseCutter(Brand::Quorvanta); }
    ~Cut() override { EXPECT_FALSE(window.GetCutUI().IsBusy()); }

    CVX_VornCutterSettings& Settings() { return GetCurrentCutter()->GetSettings(); }

    void AddThreeJobs()
    {
        for (const int i : {0, 1, 2})
            AddRectangle(1 + 2 * i, 1, 1, 1).SetFillColor(CVX_VornColor(i / 2.0, 0, 0));
        GetPreferences().cutcolor_j = true;
    }

    // In inches on the page
    Bounds GetCutBounds(const std::string& bytes)
    {
        CVX_VornCutter& cutter = *GetCurrentCutter();
        const SheetPlacement sheet = PlaceSheet(Project(), cutter);
        const auto to_steps = [&](Point inches) { return MapToMachine(inches * 96, cutter, sheet); };
        const Point zero = to_steps({}), along_x = to_steps({1, 0}) - zero, along_y = to_steps({0, 1}) - zero;
        plotter = PlotJob(cutter, bytes);
        for (std::vector<Point>& cut : plotter.cuts) {
            for (Point& point : cut)
                point = Point{Cross(point - zero, along_y), Cross(along_x, point - zero)} / Cross(along_x, along_y);
        }
        return plotter.GetCutBounds();
    }
    void ExpectCut(const std::string& bytes, const Bounds& inches)
    {
        const Bounds cut = GetCutBounds(bytes);
        EXPECT_LT(Distance({cut.left, cut.top}, {inches.left, inches.top}), 0.06);
        EXPECT_LT(Distance({cut.right, cut.bottom}, {inches.right, inches.bottom}), 0.06);
    }

    SimulatedPlotter plotter;
};

TEST_F(Cut, EveryBrandOpensItsWindowAndCuts)
{
    AddRectangle(1, 2, 3, 1);
    for (CVX_VornCutter* cutter : FindCutterList(CVX_VornCutterList::catalogue)->GetCutters()) {
        SCOPED_TRACE(ToUtf8(cutter->brand.key));
        UseCutter(*cutter);
        machine->replies = UsualReplies(cutter->brand.id);
        const bool cuts = !cutter->GetCapabilities2().Has(Capability2::NoCutButton);
        In(cut_window, [&](HWND dialog) {
            const auto shows = [&](int item) { return IsWindowVisible(GetDlgItem(dialog, item)); };
            EXPECT_EQ(shows(end_code::SaveToFile), cutter->GetCapabilities().Has(Capability::SaveToFile));
            EXPECT_EQ(shows(end_code::SetOrigin), cutter->GetCapabilities().Has(Capability::SetOrigin));
            EXPECT_EQ(shows(cut_button), cuts);
            if (const char* folder = std::getenv("ORVELLE_TEST_PICTURES"))
                SavePicture(dialog, Format(L"%s/cut-%s.png", FromUtf8(folder), cutter->brand.key));
            ClickItem(dialog, cuts ? cut_button : IDCANCEL);
        });
        Run(command::CutWith);
        EXPECT_EQ(machine->bytes.empty(), !cuts);
        EXPECT_FALSE(machine->is_open);
    }
}

TEST_F(Cut, PathsAreCutInTheOrderThatTheUserChooses)
{
    using namespace dialog;
    AddRectangle(1, 1, 1, 1);
    AddRectangle(8, 8, 1, 1);
    const auto cut_with_order = [&](int row) {
        machine->Forget();
        In(cut_window, [](HWND cut) {
            ClickItem(cut, cut_settings::CutOrder);
            ClickItem(cut, cut_button);
        });
        In(L"Inner paths first", [row](HWND order) {
            const HWND list = GetDlgItem(order, cut_order::Order);
            dynamic_cast<CVX_ControlDropList&>(*FindControl(list)).SetCurSel(row);
            SendMessageW(order, WM_COMMAND, MakeLong(cut_order::Order, CBN_SELCHANGE), reinterpret_cast<LPARAM>(list));
            ClickItem(order, IDOK);
        });
        Run(command::CutWith);
        GetCutBounds(machine->bytes);
        return std::lround(plotter.cuts.at(0).at(0).x);
    };
    EXPECT_LE(cut_with_order(2), 2);
    EXPECT_GE(cut_with_order(3), 8);
    EXPECT_NE(cut_with_order(0) > 4, cut_with_order(1) > 4);
}

TEST_F(Cut, GermanTextsFitIntoTheWindowOfEveryBrand)
{
    const InGerman german;
    AddRectangle(1, 2, 3, 1);
    std::set<std::string> cut_off;
    std::wstring texts;
    const auto look = [&](HWND dialog) {
        FindCutOffTexts(dialog, cut_off);
        texts += ReadAll(dialog);
        ClickItem(dialog, IDCANCEL);
    };
    for (CVX_VornCutter* cutter : FindCutterList(CVX_VornCutterList::catalogue)->GetCutters()) {
        UseCutter(*cutter);
        In(L"Schneideeinstellungen", look);
        Run(command::CutWith);
        if (cutter->GetCapabilities().Has(Capability::SettingsButton)) {
            In(L"instellungen", look);
            Run(command::CutterSettings);
        }
    }
    std::erase_if(cut_off, [](const std::string& text) { return text.starts_with("1811:"); }); // the system names ports
    EXPECT_EQ(cut_off, std::set<std::string>());
    for (const wchar_t* name : {L"Seriell (COM)", L"< Eigene Schnittwerte >", L"Messer ("})
        EXPECT_NE(texts.find(name), texts.npos) << ToUtf8(name);
}

TEST_F(Cut, SpeedAndPressureReachEveryMachineThatTakesThem)
{
    enum { Speed = 1364, Pressure = 1365 };
    AddRectangle(1, 2, 3, 1);
    for (CVX_VornCutter* cutter : FindCutterList(CVX_VornCutterList::catalogue)->GetCutters()) {
        const Flags<Capability> can = UseCutter(*cutter).GetCapabilities();
        if (!can.Has(Capability::SpeedSlider) || cutter->GetCapabilities2().Has(Capability2::NoCutButton))
            continue;
        const std::wstring_view brand = cutter->brand.key;
        if (brand == L"blackssail" || brand == L"redsail" || brand == L"signmax") // they go by their own panels
            continue;
        SCOPED_TRACE(ToUtf8(brand));
        Settings().software_speed = true;
        const auto cut_with = [&](int slider, UINT key) {
            machine->Forget();
            machine->replies = UsualReplies(cutter->brand.id);
            In(cut_window, [&](HWND dialog) {
                SetFocus(FindItem(dialog, slider));
                Press(key);
                ClickItem(dialog, cut_button);
            });
            Run(command::CutWith);
            return machine->bytes;
        };
        const std::string slow = cut_with(Speed, VK_HOME), fast = cut_with(Speed, VK_END);
        EXPECT_TRUE(slow != fast);
        EXPECT_TRUE(!can.Has(Capability::PressureSlider) || cut_with(Pressure, VK_HOME) != cut_with(Pressure, VK_END));
    }
}

TEST_F(Cut, ThePreviewStacksColorsAsTheMatDoes)
{
    const COLORREF black = RGB(0, 0, 0), red = RGB(255, 0, 0);
    for (const auto& [size, color] : {std::pair(6, black), {4, red}, {2, black}})
        AddRectangle(1, 1, size, size).SetFillColor(CVX_VornColor::FromColorRef(color));
    UseCutter(Brand::Quorvanta);
    In(cut_window, [&](HWND dialog) {
        const auto& preview = dynamic_cast<CVX_VornControlCutPreview&>(*FindControl(GetDlgItem(dialog, 1492)));
        std::vector<long> inches;
        for (const CVX_VornObject* object : preview.data.objects)
            inches.push_back(std::lround(object->GetBounds().Width() / 96));
        EXPECT_EQ(inches, (std::vector<long>{6, 4, 2}));
        ClickItem(dialog, IDCANCEL);
    });
    Run(command::CutWith);
}

TEST_F(Cut, ThePreviewClosesNoLineThatTheMatCutsOff)
{
    for (const auto& [fill, first] : {std::pair(RGB(255, 0, 0), 3), {RGB(255, 255, 255), 4}}) {
        CVX_VornObject& sheet = AddRectangle(first, first, 20, 20);
        sheet.SetFillColor(CVX_VornColor::FromColorRef(fill));
        sheet.SetStrokeColor(CVX_VornColor::FromColorRef(RGB(0, 160, 0)));
    }
    UseCutter(Brand::Quorvanta);
    In(cut_window, [&](HWND dialog) {
        const auto is_green = [](COLORREF pixel) { return GetGValue(pixel) > GetRValue(pixel) + 60; }; // edges are soft
        EXPECT_EQ(CountLines(dialog, is_green), 2) << "both sheets' left edges";
        ClickItem(dialog, IDCANCEL);
    });
    Run(command::CutWith);
}

TEST_F(Cut, ThePreviewShowsWhatIsCutUnderAnotherShape)
{
    UseCutter(Brand::Quorvanta);
    for (const double inset : {4, 1}) { // the frame lies in front
        CVX_VornObject& shape = AddRectangle(inset, inset, 12 - 2 * inset, 12 - 2 * inset);
        shape.SetFillColor(CVX_VornColor::FromColorRef(0));
        shape.SetStrokeType(StrokeType::None);
        In(cut_window, [&](HWND dialog) {
            const auto is_dark = [](COLORREF pixel) { return GetRValue(pixel) < 110; };
            EXPECT_EQ(CountLines(dialog, is_dark), inset == 4 ? 2 : 4);
            ClickItem(dialog, IDCANCEL);
        });
        Run(command::CutWith);
    }
}

TEST_F(Cut, ThePlotterCutsWhereThePreviewShows)
{
    // No mirror maps these two onto themselves.
    const Bounds shapes[] = {{2, 3, 5, 4}, {2, 5, 3, 7}};
    for (const Bounds& shape : shapes)
        AddRectangle(shape.left, shape.top, shape.Width(), shape.Height());
    window.SetMatSize(12000, 24000);
    for (const Brand brand :
         {Brand::Quorvanta, Brand::Gcc, Brand::Graphtec, Brand::KnkForce, Brand::Pazzles, Brand::PazzlesVue,
          Brand::Roland, Brand::SilhouetteCameo3, Brand::USCutter}) { // each way to lie in a machine
        const Flags<Capability> can = UseCutter(brand).GetCapabilities();
        for (int variant = 0; variant < 12; ++variant) { // never both mirrors
            if ((variant & 2 && !can.Has(Capability::CutModeList)) || (variant >= 4 && !can.Has(Capability::Mirror)))
                continue;
            machine->replies = UsualReplies(brand);
            SCOPED_TRACE(testing::Message() << ToUtf8(GetCurrentCutter()->brand.key) << ", variant " << variant);
            Project().SetMatOrientation(variant & 1 ? MatOrientation::Horizontal : MatOrientation::Vertical, false);
            Settings().cut_mode = variant & 2 ? CutMode::Origin : CutMode::Wysiwyg;
            Polylines shown;
            In(cut_window, [&](HWND dialog) {
                Tick(dialog, mirror_h, variant & 4);
                Tick(dialog, mirror_v, variant & 8);
                const auto& preview = dynamic_cast<CVX_VornControlCutPreview&>(*FindControl(GetDlgItem(dialog, 1492)));
                const cairo_matrix_t placement = preview.GetJobPlacement();
                for (const auto& [left, top, right, bottom] : shapes) {
                    shown.push_back({{left, top}, {right, top}, {right, bottom}, {left, bottom}, {left, top}});
                    for (Point& point : shown.back())
                        cairo_matrix_transform_point(&placement, &point.x, &point.y);
                }
                ClickItem(dialog, cut_button);
            });
            machine->Forget();
            Run(command::CutWith);
            GetCutBounds(machine->bytes);
            EXPECT_LT(GetFarthestDistance(shown, plotter.cuts), 0.15);
        }
    }
}

TEST_F(Cut, AnEmptyPageKeepsTheWindowOpen)
{
    In(cut_window, cut_button);
    In(L"There are no shapes to Cut", IDOK);
    In(cut_window, [](HWND dialog) {
        SetFocus(FindItem(dialog, 1361));
        Press(VK_RETURN); // starts nothing
        SendMessageW(dialog, WM_CLOSE);
    });
    Run(command::CutWith);
    EXPECT_EQ(machine->bytes, "");
}

TEST_F(Cut, JobsAreCutSkippedOrStopped)
{
    AddThreeJobs();
    In(cut_window, cut_button);
    In(L"Job (1 of 3)", [](HWND dialog) {
        ClickItem(dialog, end_code::SkipJob);
        SetTimer(nullptr, 0, 1, [](HWND, UINT, uintptr_t timer, uint32_t) {
            KillTimer(nullptr, timer);
            Press(VK_RETURN); // in haste, before the next one was seen
        });
        AdvanceClock(1);
    });
    In(L"Job (2 of 3)", end_code::CutJob);
    In(L"Job (3 of 3)", end_code::Stop);
    Settings().cut_mode = CutMode::Wysiwyg;
    Run(command::CutWith);
    ExpectCut(machine->bytes, {3, 1, 4, 2});
}

TEST_F(Cut, EnterStopsNoJob)
{
    AddThreeJobs();
    machine->on_write = [](std::string_view) { std::this_thread::sleep_for(std::chrono::milliseconds(10)); };
    while_waiting = [](HWND) { Press(VK_RETURN); };
    In(cut_window, cut_button);
    for (int job = 1; job <= 3; ++job)
        In(Format(L"Job (%d of 3)", job), end_code::CutJob);
    Run(command::CutWith);
    GetCutBounds(machine->bytes);
    EXPECT_EQ(plotter.cuts.size(), 3u);
}

TEST_F(Cut, EachColorIsCutWithTheMaterialThatWasChosen)
{
    constexpr int materials = 1361, pressure = 1438;
    UseCutter(Brand::SilhouetteCameo3);
    AddThreeJobs();
    std::wstring material, force;
    In(cut_window, [&](HWND dialog) {
        const std::wstring before = GetWindowTextW(FindItem(dialog, pressure));
        SetFocus(FindItem(dialog, materials));
        Press(VK_HOME);
        material = GetWindowTextW(FindItem(dialog, materials));
        force = GetWindowTextW(FindItem(dialog, pressure));
        EXPECT_NE(force, before);
        ClickItem(dialog, cut_button);
    });
    for (const int button : {end_code::SkipJob, end_code::Stop}) {
        In(L"Job (", [&, button](HWND dialog) {
            EXPECT_EQ(GetWindowTextW(FindItem(dialog, materials)), material);
            EXPECT_EQ(GetWindowTextW(FindItem(dialog, pressure)), force);
            ClickItem(dialog, button);
        });
    }
    Run(command::CutWith);
}

TEST_F(Cut, WhatHasNoPresetIsCutAsTheWindowSays)
{
    constexpr int materials = 1361;
    UseCutter(Brand::SilhouetteCameo3);
    AddRectangle(1, 1, 1, 1);
    GetPreferences().cutmpreset = true;
    std::string bytes[2];
    for (std::string& sent : bytes) {
        machine->Forget();
        In(cut_window, [&](HWND dialog) {
            SetFocus(FindItem(dialog, materials));
            Press(&sent == bytes ? VK_HOME : VK_DOWN);
            ClickItem(dialog, cut_button);
        });
        Run(command::CutWith);
        sent = machine->bytes;
    }
    EXPECT_NE(bytes[0], bytes[1]);
}

TEST_F(Cut, TheWindowBeforeAJobKeepsAPenAPenAndABladeABlade)
{
    constexpr int materials = 1361, line_usage = 1362, prompt_pen_color = 2221;
    CVX_VornObject& drawn = AddRectangle(1, 1, 1, 1);
    drawn.SetCutDrawType(CutDrawType::Draw);
    AddRectangle(3, 1, 1, 1);
    In(cut_window, [](HWND dialog) {
        SetFocus(FindItem(dialog, line_usage));
        Press(VK_HOME);
        EXPECT_TRUE(IsWindowVisible(FindItem(dialog, prompt_pen_color)));
        ClickItem(dialog, cut_button);
    });
    for (const PresetType type : {PresetType::Draw, PresetType::Cut}) {
        In(type == PresetType::Draw ? L"Pen color:" : L"Job (2 of 2)", [this, type](HWND dialog) {
            const auto& list = dynamic_cast<CVX_ControlDropList&>(*FindControl(FindItem(dialog, materials)));
            EXPECT_GT(list.GetCount(), 1);
            for (int row = 0; row < list.GetCount(); ++row) {
                const CVX_VornCutMaterialPreset* preset =
                    Settings().GetMaterialPresets(0).FindByName(list.GetString(row));
                EXPECT_TRUE(preset && preset->type == type) << ToUtf8(list.GetString(row));
            }
            SetFocus(FindItem(dialog, materials));
            Press(VK_END);
            ClickItem(dialog, end_code::CutJob);
        });
    }
    Run(command::CutWith);
    GetCutBounds(machine->bytes);
    EXPECT_EQ(plotter.cuts.size(), 2u);
}

TEST_F(Cut, TheWindowBeforeAJobShowsTheMaterialOfEachHolder)
{
    constexpr int holders = 1807, materials = 1361;
    UseCutter(Brand::SilhouetteCameo3);
    GetPreferences().cutmpreset = GetPreferences().cutmpreset_j = true;
    CVX_VornCutMaterialPresetManager& presets = Settings().GetMaterialPresets(0);
    AddRectangle(1, 1, 1, 1).SetCutMaterialPreset(presets.FindByName(L"Copy Paper"));
    AddRectangle(3, 1, 1, 1).SetCutMaterialPreset(presets.FindByName(L"Construction Paper"));
    CVX_VornObject& drawn = AddRectangle(5, 1, 1, 1);
    drawn.SetCutDrawType(CutDrawType::Draw);
    drawn.SetTool(1);
    drawn.SetCutMaterialPreset(&presets.custom_draw);
    In(cut_window, cut_button);
    In(L"Job (1 of 2)", [](HWND dialog) { // it draws, and then cuts
        EXPECT_EQ(GetWindowTextW(FindItem(dialog, end_code::CutJob)), L"Cut");
        EXPECT_EQ(GetWindowTextW(FindItem(dialog, materials)), L"Pen");
        SetFocus(FindItem(dialog, holders));
        Press(VK_HOME);
        EXPECT_EQ(GetWindowTextW(FindItem(dialog, materials)), L"Construction Paper");
        ClickItem(dialog, end_code::Stop);
    });
    Run(command::CutWith);
}

TEST_F(Cut, APenInTheSecondHolderObeysTheWindowBeforeItsJob)
{
    constexpr int speed = 1364;
    UseCutter(Brand::SilhouetteCameo3);
    CVX_VornObject& drawn = AddRectangle(1, 1, 1, 1);
    const CVX_VornPen pen;
    drawn.SetCutDrawType(CutDrawType::Draw);
    drawn.SetStrokeType(StrokeType::Pen);
    drawn.SetPen(&pen);
    drawn.SetTool(1);
    std::string bytes[2];
    for (std::string& sent : bytes) {
        machine->Forget();
        In(cut_window, cut_button);
        In(L"Job (1 of 1)", [&](HWND dialog) {
            SetFocus(FindItem(dialog, speed));
            Press(&sent == bytes ? VK_HOME : VK_END);
            ClickItem(dialog, end_code::CutJob);
        });
        Run(command::CutWith);
        sent = machine->bytes;
    }
    EXPECT_NE(bytes[0], bytes[1]);
}

TEST_F(Cut, APenJobAndABladeJobEachWaitForTheTool)
{
    CVX_VornObject& drawn = AddRectangle(1, 1, 1, 1);
    const CVX_VornPen pen;
    drawn.SetCutDrawType(CutDrawType::Draw);
    drawn.SetPen(&pen);
    AddRectangle(3, 1, 1, 1);
    constexpr int materials = 1361, line_usage = 1362;
    for (const int key : {VK_HOME, VK_END}) { // the blade prompts for pens, or takes both kinds of lines
        In(cut_window, [key](HWND dialog) {
            SetFocus(FindItem(dialog, line_usage));
            Press(key);
            ClickItem(dialog, cut_button);
        });
        if (key == VK_HOME) {
            In(L"Pen color:", [](HWND dialog) {
                EXPECT_EQ(GetWindowTextW(FindItem(dialog, materials)), L"Pen");
                ClickItem(dialog, end_code::CutJob);
            });
            In(L"Job (2 of 2)", end_code::CutJob);
        }
        Run(command::CutWith);
    }
    EXPECT_EQ(machine->finished_jobs, 3);
}

TEST_F(Cut, AFailureIsToldAndStartsNoNextJob)
{
    AddThreeJobs();
    const auto fails_with = [&](const std::wstring& message) {
        In(cut_window, [](HWND dialog) {
            Tick(dialog, mirror_h, true);
            ClickItem(dialog, cut_button);
        });
        In(L"Job (1 of 3)", end_code::CutJob);
        In(message, IDOK);
        In(cut_window, [](HWND dialog) {
            EXPECT_TRUE(SendMessageW(FindItem(dialog, mirror_h), BM_GETCHECK)) << "all is as it was";
            ClickItem(dialog, IDCANCEL);
        });
        Run(command::CutWith);
        EXPECT_FALSE(machine->is_open);
    };
    machine->is_there = false;
    Settings().connection = ConnectionKind::Usb;
    fails_with(L"USB cable is not loose");
    Settings().connection = ConnectionKind::Tcp;
    fails_with(L"correct IP address");
    machine->is_there = true;
    machine->unplugged_after = 20;
    fails_with(L"Communication error occurred.");
}

TEST_F(Cut, CancelEndsTheCutThoughTheDriverIsSlowToStop)
{
    AddThreeJobs();
    UseCutter(Brand::USCutter);
    std::latch may_go_on(1);
    machine->on_write = [&](std::string_view bytes) {
        if (bytes.find("PD") != bytes.npos)
            may_go_on.wait();
    };
    bool released = false;
    while_waiting = [&](HWND dialog) {
        if (IsWindowEnabled(GetDlgItem(dialog, cancel_job)))
            ClickItem(dialog, cancel_job);
        else if (GetWindowTextW(dialog).starts_with(L"Please Wait") && !std::exchange(released, true))
            may_go_on.count_down();
    };
    In(cut_window, cut_button);
    In(L"Job (1 of 3)", end_code::CutJob);
    In(L"Cutting session was cancelled", IDOK);
    Run(command::CutWith);
    EXPECT_FALSE(machine->is_open);
}

TEST_F(Cut, AStuckDriverIsLeftBehindAndNoOtherCutBeginsMeanwhile)
{
    AddRectangle(1, 1, 1, 1);
    UseCutter(Brand::USCutter);
    std::latch is_stuck(1), may_go_on(1);
    machine->on_write = [&](std::string_view bytes) {
        if (bytes.find("PD") == bytes.npos)
            return;
        if (!is_stuck.try_wait())
            is_stuck.count_down();
        may_go_on.wait();
    };
    while_waiting = [&](HWND dialog) {
        if (is_stuck.try_wait() && IsWindowEnabled(GetDlgItem(dialog, cancel_job)))
            ClickItem(dialog, cancel_job);
        else if (GetWindowTextW(dialog).starts_with(L"Please Wait"))
            Advance(1000);
    };
    In(cut_window, cut_button);
    In(L"Cutting session was cancelled", IDOK);
    Run(command::CutWith);

    window.DeleteSelectionAndRefresh();
    In(L"has not yet ended the cut", IDOK);
    Run(command::CutWith);

    bool released = false; // closing waits for it
    while_waiting = [&](HWND) {
        if (!std::exchange(released, true))
            may_go_on.count_down();
    };
    In(L"Save the changes", IDNO);
    Run(command::CloseProject);
    EXPECT_TRUE(released);
    EXPECT_FALSE(machine->is_open);
    window.GetCutUI().WaitForCancelledCut();
}

TEST_F(Cut, PauseHoldsTheJobUntilResume)
{
    constexpr int pause = 1020;
    AddRectangle(1, 2, 3, 1);
    UseCutter(Brand::Pazzles);
    machine->replies = UsualReplies(Brand::Pazzles);
    In(cut_window, cut_button);
    Run(command::CutWith);
    const std::string whole = std::exchange(machine->bytes, {});

    // The machine takes nothing from when the button is offered until it is pressed.
    std::atomic<CVX_VornProgress*> progress = nullptr;
    std::atomic<size_t> sent = 0;
    std::atomic<bool> pressed = false;
    machine->on_write = [&](std::string_view) {
        while (!progress)
            std::this_thread::yield();
        sent = machine->bytes.size();
        while (progress.load()->cancel_enabled && progress.load()->pause_enabled && !pressed)
            std::this_thread::yield();
    };
    size_t sent_in_pause = 0;
    while_waiting = [&](HWND dialog) {
        if (!progress)
            progress = dynamic_cast<CVX_VornProgress*>(FindDialog(dialog));
        if (!IsWindowEnabled(GetDlgItem(dialog, pause)) || sent_in_pause)
            return;
        if (pressed) {
            EXPECT_EQ(GetWindowTextW(GetDlgItem(dialog, pause)), L"Resume");
            sent_in_pause = sent;
        }
        ClickItem(dialog, pause);
        pressed = true;
    };
    machine->replies = UsualReplies(Brand::Pazzles);
    In(cut_window, cut_button);
    Run(command::CutWith);
    EXPECT_GT(sent_in_pause, 0u);
    EXPECT_LT(sent_in_pause, machine->bytes.size());
    EXPECT_EQ(machine->bytes.size(), whole.size() + 2) << "one byte stops this machine, and one starts it again";
}

TEST_F(Cut, TestConnectionAsksFirstAndCutsNothing)
{
    constexpr int test_connection = 1741;
    const std::wstring question = L"will not lower the blade";
    const auto press = [](HWND dialog) {
        Click(FindItem(dialog, test_connection));
        ClickItem(dialog, IDCANCEL);
    };
    AddRectangle(1, 2, 3, 1);
    In(cut_window, press);
    In(question, IDCANCEL);
    Run(command::CutWith);
    EXPECT_EQ(machine->bytes, "");

    machine->is_there = false;
    In(cut_window, press);
    In(question, IDOK);
    In(L"Not Found", IDOK);
    Run(command::CutWith);

    for (CVX_VornCutter* cutter : FindCutterList(CVX_VornCutterList::catalogue)->GetCutters()) {
        SCOPED_TRACE(ToUtf8(cutter->brand.key));
        UseCutter(*cutter);
        machine->replies = UsualReplies(cutter->brand.id);
        if (cutter->GetCapabilities2().Has(Capability2::NoCutButton)) // nor this one
            continue;
        const bool draws = cutter->brand.id == Brand::Summa || cutter->brand.id == Brand::HoustonInstrument;
        const bool taps = draws || IsSilhouette(cutter->brand.id) || cutter->brand.id == Brand::Xyron;
        In(cut_window, press);
        In(taps ? L"The blade touches the material once" : question, IDOK);
        Run(command::CutWith);
        EXPECT_NE(machine->bytes, "");
        EXPECT_FALSE(machine->is_open);
        const Bounds touched = PlotJob(*cutter, machine->bytes).GetCutBounds();
        EXPECT_EQ(touched.Width() + touched.Height() > 0, draws);
        EXPECT_LE(touched.Width() + touched.Height(), 1);
    }
}

// 29 inches on a mat of 12
struct Banner : Cut {
    enum { Tabs = 1485, CutTiles = 1869 };

    Banner()
    {
        setenv("ORVELLE_ALL_COMMANDS", "1", true);
        window.SetMatSize(12000, 12000);
        AddRectangle(1, 2, 28, 3);
        AddRectangle(26, 6, 4, 1).SetFillColor(CVX_VornColor(1, 0, 0));
        UseOneTile();
    }
    ~Banner() override { unsetenv("ORVELLE_ALL_COMMANDS"); }

    void UseOneTile()
    {
        SetSingleTile(Page().tiling, {0, 0, 1, 1});
        LayoutTiles(Page().tiling, Page());
    }
    void Divide() // at 11.5 and 23 inches
    {
        SplitAllTilesAtX(Page().tiling, 11.5);
        SplitAllTilesAtX(Page().tiling, 23);
    }
    static void CutInTiles(HWND dialog)
    {
        dynamic_cast<CVX_ControlTab&>(*FindControl(GetDlgItem(dialog, Tabs))).SelectPage(2);
        if (!SendMessageW(FindItem(dialog, CutTiles), BM_GETCHECK))
            Click(FindItem(dialog, CutTiles));
        ClickItem(dialog, cut_button);
    }
};

TEST_F(Banner, EachTileIsCutWholeOnItsMatAsTheWindowShows)
{
    Divide();
    const std::vector<Bounds> tiles[] = {{{1, 2, 11.5, 5}}, {{0, 2, 11.5, 5}}, {{0, 2, 6, 5}, {3, 6, 7, 7}}};
    for (const Brand brand : {Brand::Quorvanta, Brand::Roland}) {
        const Flags<Capability> can = UseCutter(brand).GetCapabilities();
        for (const int variant : {0, 3, 5, 6}) {
            SCOPED_TRACE(testing::Message() << ToUtf8(GetCurrentCutter()->brand.key) << ", variant " << variant);
            Project().SetMatOrientation(variant & 1 ? MatOrientation::Horizontal : MatOrientation::Vertical, false);
            Settings().cut_mode = variant & 2 && can.Has(Capability::CutModeList) ? CutMode::Origin : CutMode::Wysiwyg;
            Polylines shown;
            const auto check_last_tile = [&] {
                EXPECT_TRUE((Bounds{-0.1, -0.1, 12.1, 12.1}).Contains(GetCutBounds(machine->bytes)));
                EXPECT_LT(GetFarthestDistance(shown, plotter.cuts), 0.15);
                EXPECT_LT(GetFarthestDistance(plotter.cuts, shown), 0.15);
                machine->Forget();
                shown.clear();
            };
            In(cut_window, [&](HWND dialog) {
                Tick(dialog, mirror_h, variant & 4 && can.Has(Capability::Mirror));
                CutInTiles(dialog);
            });
            for (size_t tile = 0; tile < std::size(tiles); ++tile) {
                In(Format(L"Tile %d", tile + 1), [&, tile](HWND dialog) {
                    if (tile > 0)
                        check_last_tile();
                    auto& preview = dynamic_cast<CVX_VornControlCutPreview&>(*FindControl(GetDlgItem(dialog, 1489)));
                    const cairo_matrix_t placement = preview.GetJobPlacement();
                    EXPECT_NEAR(preview.data.GetBounds()->left, tiles[tile][0].left, 0.02);
                    for (const auto& [left, top, right, bottom] : tiles[tile]) {
                        shown.push_back({{left, top}, {right, top}, {right, bottom}, {left, bottom}, {left, top}});
                        for (Point& point : shown.back())
                            cairo_matrix_transform_point(&placement, &point.x, &point.y);
                    }
                    ClickItem(dialog, end_code::CutJob);
                });
            }
            Run(command::CutWith);
            check_last_tile();
        }
    }
}

TEST_F(Banner, TakesAsManyTilesAsTheMatAsksFor)
{
    In(cut_window, CutInTiles);
    for (const wchar_t* tile : {L"Tile 1", L"Tile 2", L"Tile 3"})
        In(tile, end_code::CutJob);
    Run(command::CutWith);
    EXPECT_EQ(Page().tiling.tiles.size(), 3u);
}

TEST_F(Banner, SavedTilesHaveNoMarks)
{
    Settings().capabilities |= Capability::SaveToFile;
    In(cut_window, [](HWND dialog) {
        for (int press = 0; press < 3; ++press) // one chooses the tiles
            ClickItem(dialog, end_code::SaveToFile);
        ClickItem(dialog, IDCANCEL);
    });
    for (const bool tiles : {false, true}) {
        In(L"outside the mat", tiles ? IDNO : IDYES);
        In(L"Save to USB Drive", [tiles](HWND dialog) {
            EXPECT_EQ(IsWindowVisible(GetDlgItem(dialog, 1169)), !tiles);
            ClickItem(dialog, IDCANCEL);
        });
    }
    Run(command::CutWith);
}

TEST_F(Banner, NothingIsCutBeyondTheMat)
{
    Settings().cut_mode = CutMode::Wysiwyg;
    SplitAllTilesAtX(Page().tiling, 15);
    In(cut_window, CutInTiles);
    In(L"A tile is larger than the mat", IDOK);
    In(cut_window, [&](HWND dialog) {
        UseOneTile();
        SplitAllTilesAtY(Page().tiling, 1.95); // the upper one is empty
        Page().tiling.tiles[1].active = false;
        CutInTiles(dialog);
    });
    In(L"There are no shapes to Cut", IDOK);
    In(cut_window, [&](HWND dialog) {
        EXPECT_EQ(machine->bytes, "");
        dynamic_cast<CVX_ControlTab&>(*FindControl(GetDlgItem(dialog, Tabs))).SelectPage(2);
        Click(FindItem(dialog, CutTiles));
        ClickItem(dialog, cut_button);
    });
    In(L"outside the mat", IDYES);
    Run(command::CutWith);
    ExpectCut(machine->bytes, {1, 2, 12, 5});
}

TEST_F(Cut, WhatLiesOutsideTheMatIsAskedAboutAndTilesAreNear)
{
    AddRectangle(-1, 2, 3, 1);
    int visit = 0;
    for (const int answer : {IDCANCEL, IDNO, IDNO}) {
        In(cut_window, [&](HWND dialog) {
            EXPECT_FALSE(SendMessageW(FindItem(dialog, Banner::CutTiles), BM_GETCHECK));
            visit++;
            ClickItem(dialog, cut_button);
            EXPECT_EQ(SendMessageW(FindItem(dialog, Banner::CutTiles), BM_GETCHECK), visit >= 2);
            ClickItem(dialog, IDCANCEL);
        });
        In(L"outside the mat", answer);
        Run(command::CutWith);
        EXPECT_EQ(machine->bytes, "");
    }

    // What a clip path hides isn't missed.
    auto group = std::make_unique<CVX_VornObjectGroup>();
    group->AddChild(MakeRectangle(-1, 2, 3, 1));
    group->AddChild(MakeRectangle(1, 1, 2, 2));
    group->SetClipMode(ClipMode::Path);
    NewProject();
    window.AddObject(std::move(group));
    In(cut_window, cut_button);
    Run(command::CutWith);
    EXPECT_NE(machine->bytes, "");
}

TEST_F(Cut, TilesEndWithTheDesignThatNeedsThem)
{
    CVX_VornObject& sign = AddRectangle(-1, 2, 3, 1);
    In(cut_window, [](HWND dialog) {
        Tick(dialog, Banner::CutTiles, true);
        ClickItem(dialog, IDCANCEL);
    });
    Run(command::CutWith);

    sign.SetPosition(4, 2);
    Settings().cut_mode = CutMode::Wysiwyg;
    In(cut_window, cut_button);
    Run(command::CutWith);
    ExpectCut(machine->bytes, {4, 2, 7, 3});
    EXPECT_EQ(plotter.cuts.size(), 1u);
}

TEST_F(Cut, SwitchesStayOnForTheirProjectOnly)
{
    UseCutter(Brand::Gcc);
    const auto expect_ticked = [&](bool ticked) {
        AddRectangle(1, 1, 1, 1);
        In(cut_window, [=](HWND dialog) {
            for (const int box : {mirror_h, mirror_v, selection_only}) {
                EXPECT_EQ(SendMessageW(FindItem(dialog, box), BM_GETCHECK), ticked) << box;
                Tick(dialog, box, true);
            }
            ClickItem(dialog, IDCANCEL);
        });
        Run(command::CutWith);
    };
    expect_ticked(false);
    expect_ticked(true);
    NewProject();
    expect_ticked(false);
}

TEST_F(Cut, TheSecondShirtIsMirroredAsTheFirstWas)
{
    AddRectangle(1, 1, 1, 1);
    AddRectangle(3, 1, 4, 2);
    std::vector<std::string> shirts;
    const auto cut = [&](bool mirrors) {
        machine->Forget();
        In(cut_window, [=](HWND dialog) {
            if (mirrors)
                Tick(dialog, mirror_h, true);
            ClickItem(dialog, cut_button);
        });
        Run(command::CutWith);
        shirts.push_back(machine->bytes);
    };
    cut(false);
    cut(true);
    window.AddProject(std::make_unique<CVX_VornProject>());
    In(cut_window, IDCANCEL);
    Run(command::CutWith);
    window.ActivateProject(0);
    cut(false);
    EXPECT_NE(shirts[0], shirts[1]);
    EXPECT_EQ(shirts[1], shirts[2]);
}

TEST_F(Cut, TheJobWindowStopsOnEscapeAndSlidesOnlyWhatTheMachineTakes)
{
    AddThreeJobs();
    Settings().capabilities |= Capability::SoftwareSpeed;
    for (const bool software_speed : {false, true}) {
        Settings().software_speed = software_speed;
        In(cut_window, cut_button);
        In(L"Job (1 of 3)", [&](HWND dialog) {
            EXPECT_EQ(IsWindowEnabled(FindItem(dialog, 1364)), software_speed);
            software_speed ? Press(VK_ESCAPE) : void(SendMessageW(dialog, WM_CLOSE));
        });
        Run(command::CutWith);
        EXPECT_EQ(machine->bytes, "");
    }
}

TEST_F(Banner, AColorThatIsOffStaysOffAndLinesStayLines)
{
    Divide();
    Settings().cut_mode = CutMode::Wysiwyg;
    auto line = std::make_unique<CVX_VornObjectShape>();
    line->Path().MoveTo({20 * 96, 4 * 96});
    line->Path().LineTo({25 * 96, 4 * 96});
    line->Path().EndSubpath();
    line->Path().UpdateBoundsAndNotify();
    line->SetFillType(FillType::Color);
    line->SetFillColor(CVX_VornColor(1, 0, 0));
    window.AddObject(std::move(line));
    In(cut_window, [](HWND dialog) {
        dynamic_cast<CVX_ControlTab&>(*FindControl(GetDlgItem(dialog, Tabs))).SelectPage(1);
        Click(FindItem(dialog, 1488), 12, 16);
        CutInTiles(dialog);
    });
    In(L"Tile 2", end_code::CutJob);
    In(L"Tile 3", [&](HWND dialog) {
        ExpectCut(std::exchange(machine->bytes, {}), {0, 4, 3, 4});
        ClickItem(dialog, end_code::CutJob);
    });
    Run(command::CutWith);
    ExpectCut(machine->bytes, {0, 4, 7, 7});
}

TEST_F(Cut, EveryJobOfASavedCutGoesToItsOwnFile)
{
    AddThreeJobs();
    Settings().capabilities |= Capability::SaveToFile;
    Settings().cut_mode = CutMode::Wysiwyg;
    const TemporaryFolder folder;
    const auto save = [&](const std::wstring& name) {
        In(cut_window, end_code::SaveToFile);
        In(L"Save to USB Drive", [&, name](HWND dialog) {
            NextFile(folder.Path(L""));
            ClickItem(dialog, 1924);
            EXPECT_FALSE(GetWindowTextW(GetDlgItem(dialog, 1599)).empty());
            SetWindowTextW(GetDlgItem(dialog, 1599), L"");
            EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, IDOK)));
            SetWindowTextW(GetDlgItem(dialog, 1599), name);
            ClickItem(dialog, IDOK);
        });
    };
    save(L"Badge 1.2");
    In(L"File has been saved", IDOK);
    Run(command::CutWith);
    EXPECT_EQ(machine->bytes, "");
    std::vector<std::filesystem::path> files(std::filesystem::directory_iterator(NativePath(folder.Path(L""))), {});
    std::ranges::sort(files);
    ASSERT_EQ(files.size(), 3u);
    EXPECT_TRUE(files[1].filename().string().starts_with("Badge 1.2_J2"));
    ExpectCut(ReadWholeFile(FromUtf8(files[1].string())).value_or(""), {3, 1, 4, 2});

    save(L"Badge 1.2");
    In(L"already exists", IDNO);
    Run(command::CutWith);

    save(L"Mr.Smith");
    In(L"File has been saved", IDOK);
    Run(command::CutWith);
    const auto is_listed_by_machines = [](const auto& file) { return file.path().extension() == ".plt"; };
    EXPECT_EQ(
        std::ranges::count_if(std::filesystem::directory_iterator(NativePath(folder.Path(L""))), is_listed_by_machines),
        6);
}

TEST_F(Cut, TestCutNeverCutsTheDesign)
{
    AddRectangle(1, 1, 5, 5);
    UseCutter(Brand::Roland); // its family has no window for it
    In(cut_window, [](HWND dialog) { FindDialog(dialog)->EndModal(end_code::TestCut); });
    In(cut_window, IDCANCEL);
    Run(command::CutWith);
    EXPECT_EQ(machine->bytes, "");

    UseCutter(Brand::Gcc);
    int32_t pressure = 0;
    const auto test = [&](HWND dialog) {
        pressure = Settings().GetCutTool(0)->pressure;
        FindDialog(dialog)->EndModal(end_code::TestCut);
    };
    In(cut_window, test);
    In(L"GCC Test Cut", [&](HWND dialog) {
        SetFocus(FindItem(dialog, 1365));
        Press(VK_RIGHT);
        EXPECT_EQ(Settings().GetCutTool(0)->pressure, pressure) << "the settings are no place to try";
        ClickItem(dialog, 1907);
        EXPECT_NE(machine->bytes.find("PD400,400;"), std::string::npos);
        EXPECT_NE(machine->bytes.find("FS" + std::to_string(5 * (pressure + 1)) + ";"), std::string::npos);
        machine->is_there = false;
        ClickItem(dialog, 1907);
        SendMessageW(dialog, WM_CLOSE);
    });
    In(L"Cutting Machine Not Found", IDOK);
    In(cut_window, [&](HWND dialog) {
        EXPECT_EQ(Settings().GetCutTool(0)->pressure, pressure);
        test(dialog);
    });
    In(L"GCC Test Cut", [&](HWND dialog) {
        SetFocus(FindItem(dialog, 1365));
        Press(VK_RIGHT);
        ClickItem(dialog, IDOK);
    });
    In(cut_window, IDCANCEL);
    Run(command::CutWith);
    EXPECT_EQ(Settings().GetCutTool(0)->pressure, pressure + 1);
}

TEST_F(Cut, WhereAMachineWasLookedForIsSaid)
{
    AddRectangle(1, 1, 5, 5);
    UseCutter(Brand::Graphtec);
    Settings().connection = ConnectionKind::Tcp;
    Settings().GetPort(ConnectionKind::Tcp).path = L"192.168.1.7";
    machine->is_there = false;
    In(cut_window, cut_button);
    In(L"Cutting Machine Not Found", [](HWND dialog) {
        EXPECT_TRUE(GetWindowTextW(GetDlgItem(dialog, 1440)).ends_with(L"\n192.168.1.7:9100"));
        ClickItem(dialog, IDOK);
    });
    In(cut_window, IDCANCEL);
    Run(command::CutWith);
}

TEST_F(Cut, TheZoomStaysPositiveOnARollAndAnEmptyPage)
{
    enum { ToMat = 1372, ToDesign = 1373, Out = 1374 };
    window.SetMatSize(24000, 600'000);
    In(cut_window, [](HWND dialog) {
        const auto& preview = dynamic_cast<CVX_VornControlCutPreview&>(*FindControl(GetDlgItem(dialog, 1492)));
        const double fitted = preview.GetZoom();
        EXPECT_GT(fitted * 600 * 96, preview.GetHeight() / 2);
        EXPECT_LT(fitted * 600 * 96, preview.GetHeight());
        for (const auto& [button, zoom] : {std::pair(Out, fitted), {ToDesign, 1}, {Out, 0.9}, {ToMat, fitted}}) {
            ClickItem(dialog, button);
            EXPECT_DOUBLE_EQ(preview.GetZoom(), zoom);
        }
        ClickItem(dialog, IDCANCEL);
    });
    Run(command::CutWith);
}

// A machine whose mat is not loaded until it is told so
struct MatDevice : CVX_VornDevice {
    explicit MatDevice(CVX_VornCutter& cutter)
        : CVX_VornDevice(cutter, std::make_unique<DeviceConnection>(SearchBrand::Gcc))
    {
    }
    bool StartJob(const JobRecord&, CVX_VornProgress*) override
    {
        calls += loaded ? "cut " : "refuse ";
        return loaded || Fail(DeviceError::MatNotLoaded);
    }
    bool OpenForControl(CVX_VornProject*, CVX_VornProgress*) override { return true; }
    bool LoadMat() override { return !(calls += "load ").empty(); }
    void SetMatLoaded(bool on) override { loaded = on; }
    std::unique_ptr<CVX_VornCommandBuilderBase> CreateCommandBuilder() override { return nullptr; }

    bool loaded = false;
    static inline std::string calls;
};

TEST_F(Cut, AMissingMatIsAskedFor)
{
    AddRectangle(1, 1, 1, 1);
    MatDevice::calls.clear();
    SetDeviceFactory(GetCurrentCutter()->brand.key, [](CVX_VornCutter& cutter) -> std::unique_ptr<CVX_VornDevice> {
        return std::make_unique<MatDevice>(cutter);
    });
    In(cut_window, cut_button);
    In(L"Please load the mat", IDNO);
    In(cut_window, cut_button);
    In(L"Please load the mat", IDYES);
    Run(command::CutWith);
    Run(command::LoadMat);
    EXPECT_EQ(MatDevice::calls, "refuse load refuse cut load ");
}

TEST_F(Cut, APhonesJobHasItsModelOnlyWhileItRuns)
{
    CVX_VornCutter& cutter = UseCutter(Brand::Gcc);
    const std::wstring users_model = cutter.GetModelName();
    TextList models;
    cutter.FillModelList(models);
    CVX_VornLocalNetworkCommand_CutJob job;
    job.cutter = &cutter;
    job.model = models[models[0] == users_model];
    job.blocks = {"IN;", "PG;"};

    In(cut_window, [&](HWND dialog) {
        EXPECT_FALSE(window.GetCutUI().SendJob(job));
        EXPECT_EQ(cutter.GetModelName(), users_model);
        SendMessageW(dialog, WM_CLOSE);
    });
    Run(command::CutWith);

    In(L"Cutting data was sent", [&](HWND dialog) {
        EXPECT_EQ(cutter.GetModelName(), job.model);
        ClickItem(dialog, IDOK);
    });
    EXPECT_TRUE(window.GetCutUI().SendJob(job));
    EXPECT_NE(machine->bytes.find("IN;PG;"), std::string::npos);
    EXPECT_EQ(cutter.GetModelName(), users_model);
}

} // namespace
