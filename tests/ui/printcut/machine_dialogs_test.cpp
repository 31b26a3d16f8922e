#include "cutting/catalogue/model_settings.h"
#include "cutting/jobs/cut_job_list.h"
#include "cutting/marks/marks_layout.h"
#include "devices/hpgl/firmware.h"
#include "machine_user.h"
#include "platform/capture/camera.h"
#include "testing/disk.h"
#include "ui/cut/cut_hooks.h"
#include "ui/cut/cut_preparation.h"

#include <atomic>
#include <fstream>

namespace {

enum { CalibrationNext = 1458, EditValues = 1462, Units = 1473, X = 1474, Y = 1475, SetDefaults = 1477 };

struct MachineDialogs : MachineUserTest {
    MachineDialogs() { AddRectangle(2, 2, 3, 4); }

    // What the controller hands to a dialog
    CutContext MakeContext()
    {
        device = cutter->CreateDevice();
        record.sheet = PlaceSheet(Project(), *cutter);
        const CutContext cut = {window, Project(), jobs, *device, record, state};
        BuildCutJobs(cut);
        LayoutRegMarks(*cutter->GetRegMarks(), *cutter, Project(), Page());
        return cut;
    }

    int RunDialog(CutDialog kind)
    {
        return CreateCutDialog(kind, MakeContext())->DoModal(GetDialogTemplate(kind), window.GetWindow());
    }

    std::string TakeBytes() { return std::exchange(machine->bytes, {}); }
    bool HasSent(std::string_view bytes) const { return machine->bytes.find(bytes) != std::string::npos; }
    static void CloseBox(HWND dialog) { PostMessageW(dialog, WM_CLOSE); }

    void Answer(std::string question, std::string reply)
    {
        machine->on_write = [=, this](std::string_view) {
            if (machine->bytes.ends_with(question))
                machine->replies.push_back(reply);
        };
    }

    CVX_VornCutJobList jobs;
    JobRecord record;
    PrintCutState state;
    std::unique_ptr<CVX_VornDevice> device;
};

// ---- What is printed ----

TEST_F(MachineDialogs, APrintIsOneSheetWhateverItsColors)
{
    UseModel(L"quorvanta");
    record.mode = JobMode::PrintAndCut;
    GetPreferences().cutcolor_j = true;
    Layers()[0]->SetWeld(true);
    AddRectangle(3, 3, 4, 1).SetWeld(true);
    Layers()[1]->SetFillColor(CVX_VornColor(1, 0, 0));
    MakeContext();
    EXPECT_EQ(jobs.object_set->Prepared().size(), 1u);
}

TEST_F(MachineDialogs, APenDrawsAllLinesOfAPrintWhenItsUserSaysSo)
{
    UseModel(L"quorvanta");
    record.mode = JobMode::PrintAndCut;
    Settings().SetActiveTool(0, HolderKind::Pen);
    Settings().GetDrawTool(0)->force_cut_draw = true;
    Select({});
    Project().cut_ticks.selection_only = true; // since something was selected
    EXPECT_TRUE(FormCutJobs(MakeContext(), window));
}

TEST_F(MachineDialogs, TheFirstPrintIsCutAsFastAsItsWindowSays)
{
    UseModel(L"bosskut"); // which has no switch for that
    Settings().software_speed = false;
    In(L"Print and Cut", CloseBox);
    Command(command::PrintToCut);
    EXPECT_TRUE(Settings().software_speed);
}

// ---- The pad and its keys ----

TEST_F(MachineDialogs, ThePadMovesTheHeadInStepsOfFourSizes)
{
    UseModel(L"foison");
    In(L"Set Origin", [&](HWND dialog) {
        const HWND pad = GetDlgItem(dialog, item::JogPad);
        EXPECT_EQ(Text(dialog, item::Position), L"N/A");
        Click(pad, 80, 20, MK_LBUTTON, MOD_SHIFT);
        Click(pad, 20, 80);
        Click(pad, 2, 2);
        EXPECT_EQ(Plot().position, Point(300, 50));
        Advance(1000);
        DoubleClick(pad, 80, 140);
        EXPECT_EQ(Plot().position, Point(250, 50));

        // Held keys repeat, unless they move finely.
        for (const UINT modifiers : std::initializer_list<UINT>{0, MOD_CONTROL, MOD_CONTROL | MOD_SHIFT}) {
            for (int repeat = 0; repeat < 3; ++repeat)
                HoldKey(VK_LEFT, modifiers);
            ReleaseKey(VK_LEFT, modifiers);
        }
        EXPECT_EQ(Plot().position, Point(250, 50 + 150 + 10 + 2));
        EXPECT_EQ(Text(dialog, item::Position), L"(0.25, 0.21)");
        Settings().origin_at_laser = true;
        Click(pad);
    });
    EXPECT_EQ(RunDialog(CutDialog::SetOrigin), IDOK);
    EXPECT_EQ(Plot().position, Point(250 - Settings().laser_offset_x, 212 + Settings().laser_offset_y));
    EXPECT_EQ(Plot().page_ends, 1);
    Settings().origin_at_laser = false;
}

TEST_F(MachineDialogs, AJogAgainstTheEdgeIsNotCounted)
{
    UseModel(L"uscutter", L"MH");
    In(L"Set Origin", [&](HWND dialog) {
        Press(VK_RIGHT, MOD_SHIFT);
        Press(VK_LEFT);
        EXPECT_EQ(Plot().position, Point(0, 50));
        Press(VK_ESCAPE);
        EXPECT_FALSE(IsWindowVisible(dialog));
    });
    EXPECT_EQ(RunDialog(CutDialog::SetOrigin), IDCANCEL);
    EXPECT_EQ(Plot().position, Point());
}

TEST_F(MachineDialogs, WithoutAMachineOnlyCancelRemains)
{
    UseModel(L"knk_force");
    machine->is_there = false;
    for (const CutDialog kind : {CutDialog::SetOrigin, CutDialog::ReplaceTool}) {
        In(L"Not Found", IDOK);
        In(L"Position", [&](HWND dialog) {
            EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, IDOK)));
            Press(VK_UP);
            Press(VK_RETURN);
            CloseBox(dialog);
        });
        EXPECT_EQ(RunDialog(kind), IDCANCEL);
    }
    EXPECT_EQ(machine->bytes, "");
}

TEST_F(MachineDialogs, EveryBrandHasTheWindowsOfItsFamily)
{
    for (CVX_VornCutter* each : FindCutterList(CVX_VornCutterList::catalogue)->GetCutters()) {
        if (!each->GetRegMarks())
            continue;
        UseModel(each->brand.key);
        const MachineFamily& family = GetMachineFamily(each->brand.id);
        for (const CutDialog kind :
             {family.print_cut, family.auto_print_cut, family.calibration, family.calibration_edit,
              family.auto_mark_calibration_edit, family.cutter_settings, family.test_cut})
            EXPECT_EQ(CreateCutDialog(kind, MakeContext()) != nullptr, kind != CutDialog::None)
                << ToUtf8(each->brand.key) << " " << static_cast<int>(kind);
        device.reset();
    }
}

TEST_F(MachineDialogs, NoButtonLeadsNowhere)
{
    const auto shows = [](int button, bool expected) {
        return [=](HWND dialog) {
            EXPECT_EQ(IsWindowVisible(GetDlgItem(dialog, button)), expected);
            ClickItem(dialog, IDCANCEL);
        };
    };
    UseModel(L"focusbinding");
    In(L"Cut Settings", shows(end_code::PrintAndCut, false));
    Run(command::CutWith);
    In(L"Print and cut is not available", IDOK);
    Run(command::PrintToCut);

    UseModel(L"quorvanta");
    In(L"Cut Settings", shows(end_code::PrintAndCut, true));
    Run(command::CutWith);
    In(L"Print and Cut", shows(item::Calibrate, false));
    Run(command::PrintToCut);

    UseModel(L"foison");
    In(L"Print and Cut", shows(item::Calibrate, true));
    Run(command::PrintToCut);
}

TEST_F(MachineDialogs, AToolIsReplacedInTwoSteps)
{
    UseModel(L"knk_force").SetCurrentTool(1);
    In(L"Replace Tool", [&](HWND dialog) {
        EXPECT_EQ(HintPage(dialog), "hpgl/ReplaceTool/intro_right");
        EXPECT_TRUE(TakeBytes().ends_with("tool=1;U 2000,0;"));
        Press(VK_EXECUTE);
        EXPECT_EQ(HintPage(dialog), "hpgl/ReplaceTool/add_tool");
        ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(RunDialog(CutDialog::ReplaceTool), IDOK);
    EXPECT_EQ(machine->bytes, "ps=20;DP 300;U 0,0;");
    Settings().SetCurrentTool(0);
}

// ---- Print and cut ----

TEST_F(MachineDialogs, TheCloseBoxTakesTheHeadHomeAndSwitchesTheMarksOff)
{
    UseModel(L"foison");
    In(L"Print and Cut", [&](HWND dialog) {
        Press(VK_UP);
        EXPECT_FALSE(machine->is_open);
        ClickItem(dialog, item::Next);
        ClickItem(dialog, item::Next);
        EXPECT_EQ(HintPage(dialog), "hpgl/PrintCut/regmarkTR");
        ClickItem(dialog, item::Prev);
        EXPECT_EQ(HintPage(dialog), "hpgl/PrintCut/regmarkTL");
        EXPECT_TRUE(cutter->GetRegMarks()->shown);
        TakeBytes();
        Advance(4100);
        EXPECT_EQ(TakeBytes(), ";;") << "keep-alive";
        CloseBox(dialog);
    });
    EXPECT_EQ(RunDialog(CutDialog::FoisonPrintToCut), IDCANCEL);
    EXPECT_EQ(machine->bytes, "U0,0;!PG; ");
    EXPECT_FALSE(machine->is_open);
    EXPECT_FALSE(cutter->GetRegMarks()->shown);
}

TEST_F(MachineDialogs, TheFirstJogSaysThatTheMachineHasGone)
{
    UseModel(L"foison");
    In(L"Print and Cut", [&](HWND dialog) {
        ClickItem(dialog, item::Next);
        EXPECT_NE(Text(dialog, item::Position), L"N/A");
        machine->unplugged_after = machine->bytes.size();
        Press(VK_UP);
    });
    In(L"Communication error", IDOK);
    In(L"Print and Cut", [&](HWND dialog) {
        Press(VK_UP);
        EXPECT_EQ(Text(dialog, item::Position), L"N/A");
        ClickItem(dialog, IDCANCEL);
    });
    EXPECT_EQ(RunDialog(CutDialog::FoisonPrintToCut), IDCANCEL);
}

TEST_F(MachineDialogs, ASecondWindowOfOneCutOnlyAsksForTheLastMark)
{
    for (const MatOrientation orientation : {MatOrientation::Vertical, MatOrientation::Horizontal}) {
        Project().SetMatOrientation(orientation, false);
        CVX_VornCutterSettings& settings = UseModel(L"knk", L"Maxx");
        settings.laser_offset_x = settings.laser_offset_y = 0;
        state = {};
        In(L"Print and Cut", [&](HWND dialog) {
            ClickItem(dialog, item::Next);
            Press(VK_UP, MOD_SHIFT);
            for (int mark = 0; mark < 3; ++mark)
                ClickItem(dialog, item::Next);
        });
        EXPECT_EQ(RunDialog(CutDialog::FoisonPrintToCut), IDOK);
        EXPECT_TRUE(machine->is_open) << "the cut follows";
        EXPECT_EQ(Plot().page_ends, 0);
        const RegistrationCorrection first = record.sheet.correction;

        state.has_run = true;
        TakeBytes();
        In(L"Cut", [&](HWND dialog) {
            EXPECT_EQ(HintPage(dialog), "hpgl/PrintCut/regmarkBR");
            EXPECT_LE(Distance(Plot().position, {300, 0}), 2);
            ClickItem(dialog, item::Next);
        });
        EXPECT_EQ(RunDialog(CutDialog::FoisonPrintToCut), IDOK);
        EXPECT_EQ(record.sheet.correction.offset, first.offset);
        device.reset();
    }
}

TEST_F(MachineDialogs, AMarkThatIsNotWhereItWasPrintedIsNotBelieved)
{
    UseModel(L"knk", L"Maxx").laser_offset_x = 0;
    In(L"Print and Cut", [&](HWND dialog) {
        ClickItem(dialog, item::Next);
        ClickItem(dialog, item::Next);
        for (const UINT way : {VK_LEFT, VK_RIGHT}) {
            EXPECT_EQ(HintPage(dialog), "hpgl/PrintCut/regmarkTR");
            for (int i = 0; i < 5; ++i)
                Press(way, MOD_SHIFT);
            ClickItem(dialog, item::Next);
        }
        EXPECT_EQ(HintPage(dialog), "hpgl/PrintCut/regmarkBR");
        ClickItem(dialog, IDCANCEL);
    });
    In(L"do not lie as they were printed", IDOK);
    EXPECT_EQ(RunDialog(CutDialog::FoisonPrintToCut), IDCANCEL);
}

TEST_F(MachineDialogs, NorIsOneThatTheUserShowsToTheCamera)
{
    UseModel(L"knk_force");
    for (int step = 0; step < 3; ++step) // the introduction; the first mark, by the blade and by the camera
        In(L"Print and Cut", item::Next);
    In(L"Print and Cut", [&](HWND dialog) {
        EXPECT_EQ(HintPage(dialog), "knkforce/PrintCut/regmarkTR");
        for (int i = 0; i < 5; ++i)
            Press(VK_LEFT, MOD_SHIFT);
        ClickItem(dialog, item::Next);
    });
    In(L"do not lie as they were printed", IDOK);
    In(L"Print and Cut", [&](HWND dialog) {
        EXPECT_EQ(HintPage(dialog), "knkforce/PrintCut/regmarkTR");
        ClickItem(dialog, IDCANCEL);
    });
    EXPECT_EQ(RunDialog(CutDialog::KnkForcePrintToCut), IDCANCEL);
}

TEST_F(MachineDialogs, TheCameraOfAModelRunsWhileTheDialogIsOpen)
{
    struct Lens : Camera {
        explicit Lens(int& count) : running(++count) {}
        ~Lens() override { --running; }
        std::optional<CapturedFrame> TakeFrame() override { return CapturedFrame{1, 1, {0, 200, 0}}; }
        int& running;
    };
    int running = 0;
    GetStandInCameras() = {{L"ENDOSCOPE HDCAM", [&] { return std::make_unique<Lens>(running); }}};
    for (const bool has_camera : {true, false}) {
        UseModel(L"silverbullet", has_camera ? L"Platinum Pro" : L"Professional");
        In(L"Print and Cut", [&](HWND dialog) {
            Advance(100);
            EXPECT_EQ(running, has_camera);
            EXPECT_EQ(PixelAt(GetDlgItem(dialog, 2439), 80, 50) == RGB(0, 200, 0), has_camera);
            ClickItem(dialog, IDCANCEL);
        });
        Run(command::PrintToCut);
        EXPECT_EQ(running, 0);
    }
    GetStandInCameras().clear();
}

TEST_F(MachineDialogs, AFailedOrAbandonedScanCanBeRepeated)
{
    UseModel(L"foison_koala", L"KOALA (AutoMark)");
    const auto scan = [&](HWND dialog) {
        EXPECT_EQ(HintPage(dialog), "hpgl/PrintCutAuto/scan");
        ClickItem(dialog, item::Next);
    };
    Answer(":OZ;", "!FA;");
    In(L"Print and Cut", item::Next);
    In(L"Start Scan", scan);
    In(L"Detecting", CloseBox);
    In(L"Start Scan", [&](HWND dialog) {
        EXPECT_FALSE(HasSent(":OZ;"));
        scan(dialog);
    });
    In(L"Detecting", 1750);
    In(L"Scan Failure", IDOK);
    In(L"Start Scan", IDCANCEL);
    Run(command::PrintToCut);
    EXPECT_TRUE(Plot().cuts.empty());
}

TEST_F(MachineDialogs, TheScanOptionsOfAModelSayWhoWaitsAndWhoCorrects)
{
    const struct {
        Flags<ScanOption> options;
        bool waits, corrects;
    } cases[] = {{ScanOption::DuringJob, false, false},
                 {ScanOption::EndsDialog, true, true},
                 {ScanOption::EndsDialog | ScanOption::MachineApplies, true, false}};
    for (const auto& each : cases) {
        UseModel(L"foison_koala", L"KOALA (AutoMark)").scan_options = each.options;
        LayoutRegMarks(*cutter->GetRegMarks(), *cutter, Project(), Page());
        const auto& laid_out = cutter->GetRegMarks()->expected;
        const Steps size = RoundHalfAway(laid_out.bottom_right - laid_out.top_left);
        Answer(":OZ;", FormatCommand("!1:0,0;!2:%d,0;!3:%d,%d;!4:0,%d;!OK;", {size.y, size.y, size.x, size.x}));
        In(L"Print and Cut", item::Next);
        In(L"Start Scan", item::Next);
        if (each.waits)
            In(L"Detecting", 1750);
        EXPECT_EQ(RunDialog(CutDialog::AutoPrintToCut), IDOK);
        EXPECT_EQ(machine->is_open, each.waits);
        EXPECT_EQ(record.sheet.correction.offset != Point(), each.corrects);
        device.reset();
    }
    Settings().scan_options = {};
}

TEST_F(MachineDialogs, APrinterThatCutsGoesOnSheetBySheetInPrintAndCutOnly)
{
    UseModel(L"gotadetinta").copies = 2;
    LayoutRegMarks(*cutter->GetRegMarks(), *cutter, Project(), Page());
    const auto& laid_out = cutter->GetRegMarks()->expected;
    const Steps size = RoundHalfAway(laid_out.bottom_right - laid_out.top_left);
    machine->on_write = [&](std::string_view bytes) {
        if (bytes.starts_with(":NB4;"))
            machine->replies.push_back(
                FormatCommand("!1:0,0;!2:%d,0;!3:%d,%d;!4:0,%d;!OK;", {size.y, size.y, size.x, size.x}));
        else if (machine->bytes.ends_with("!PG;"))
            machine->replies.push_back("SD");
    };
    In(L"Print and Cut", item::Next);
    for (int sheet = 0; sheet < 2; ++sheet) { // the second begins by itself
        if (sheet == 0)
            In(L"Start Scan", item::Next);
        In(L"Detecting", 1750);
        In(L"Print and Cut", item::Next);
    }
    Run(command::PrintToCut);
    EXPECT_EQ(Plot().cuts.size(), 2u);

    TakeBytes();
    constexpr int cut_button = 1369;
    In(L"Cut Settings", cut_button);
    Run(command::CutWith);
    EXPECT_EQ(Plot().cuts.size(), 1u);
    Settings().copies = 1;
}

TEST_F(MachineDialogs, AGraphtecScanCanBeCancelledWhileItRuns)
{
    UseModel(L"graphtec", L"CE-6000");
    std::atomic<bool> scanning = false, cancelled = false;
    machine->on_write = [&](std::string_view) {
        scanning = true;
        cancelled.wait(false);
    };
    while_waiting = [&](HWND progress) {
        if (!scanning || cancelled)
            return;
        ClickItem(progress, 1019);
        cancelled = true;
        cancelled.notify_all();
    };
    In(L"Print and Cut", item::Next);
    In(L"Start Scan", item::Next);
    In(L"Start Scan", item::Next); // the machine never answers
    In(L"Scan Failure", IDOK);
    In(L"Start Scan", IDCANCEL);
    Run(command::PrintToCut);
    EXPECT_TRUE(Plot().cuts.empty());
}

TEST_F(MachineDialogs, ASilhouetteSearchesFromTheHeadOnceTheUserHasMovedIt)
{
    using namespace std::string_literals;
    UseModel(L"silhouette_cameo3");
    Answer("\x1B\x05", "   -1\3");
    In(L"Silhouette Print and Cut", item::Next);
    In(L"Failed to detect", IDOK);
    In(L"Marks not detected", [&](HWND dialog) {
        EXPECT_TRUE(HasSent("TB123,"));
        TakeBytes();
        HoldKey(VK_LEFT);
        HoldKey(VK_LEFT);
        ReleaseKey(VK_LEFT);
        const HWND pad = GetDlgItem(dialog, item::JogPad);
        PressMouse(pad, 80, 20);
        ReleaseMouse(pad, 400, 20);
        EXPECT_EQ(TakeBytes(), "\x1B\0\x08\x1B\0\0\x1B\0\x02\x1B\0\0"s);
        Answer("\x1B\x05", "    0\3");
        ClickItem(dialog, item::Next);
    });
    In(L"Marks detected OK", [&](HWND dialog) {
        EXPECT_TRUE(HasSent("TB23,"));
        TakeBytes();
        ClickItem(dialog, item::Next);
    });
    Run(command::PrintToCut);
    EXPECT_FALSE(HasSent("TB23,"));
    EXPECT_FALSE(Plot().cuts.empty());
    EXPECT_FALSE(cutter->GetRegMarks()->shown) << "the next plain cut would count from the mark";
}

TEST_F(MachineDialogs, ASilhouetteCutsItsTestWhereTheHeadStands)
{
    UseModel(L"silhouette_cameo3");
    In(L"Silhouette Test Cut", [&](HWND dialog) { Click(GetDlgItem(dialog, item::JogPad)); });
    RunSilhouetteTestCut(MakeContext(), window.GetWindow(), 7, 21);
    EXPECT_EQ(machine->bytes, "!7,0\3FX21,0\3FH\3");
    EXPECT_FALSE(machine->is_open);
}

TEST_F(MachineDialogs, WithoutAPictureTheCameraCorrectsNothing)
{
    UseModel(L"knk_force");
    Point confirmed;
    In(L"Print and Cut", item::Next);
    In(L"Print and Cut", [&](HWND dialog) {
        confirmed = Plot().position;
        ClickItem(dialog, item::Next);
    });
    In(L"Print and Cut", [&](HWND dialog) {
        EXPECT_EQ(HintPage(dialog), "knkforce/PrintCut/regmarkTL2");
        const std::string before = machine->bytes;
        Press(VK_LEFT);
        EXPECT_EQ(machine->bytes, before) << "the arrows belong to the crosshair";
        ClickItem(dialog, item::Prev);
        EXPECT_EQ(Plot().position, confirmed);
        ClickItem(dialog, item::Calibrate);
    });
    EXPECT_EQ(RunDialog(CutDialog::KnkForcePrintToCut), end_code::Calibrate);
    EXPECT_EQ(Plot().position, Point());
}

// ---- Calibration ----

TEST_F(MachineDialogs, ACalibrationFindsTheOffsetOfThePointer)
{
    constexpr Point offset = {640, 380};
    for (const auto* key : {L"blackcat", L"bosskut", L"foison", L"foison_koala", L"janome", L"knk", L"rheinstern",
                            L"silverbullet", L"uscutter"}) {
        TextList models;
        UseModel(key);
        cutter->FillModelList(models);
        for (const std::wstring& model : models) {
            if (UseModel(key, model).GetPrintCutMode() != PrintCutMode::Manual)
                continue;
            SCOPED_TRACE(ToUtf8(std::wstring(key) + L' ' + model));
            const Steps before = {Settings().laser_offset_x, Settings().laser_offset_y};
            In(L"Calibrate Laser", [&](HWND dialog) {
                HintPage(dialog);
                ClickItem(dialog, CalibrationNext);
                JogTo(ToAxes({-2000, -1500}));
                ClickItem(dialog, CalibrationNext);
                EXPECT_EQ(Text(dialog, CalibrationNext), L"Finished");
                JogTo(Plot().GetCutBounds().Center() - PointerAt(offset));
                ClickItem(dialog, CalibrationNext);
            });
            Run(command::LaserCalibrationSetup);
            EXPECT_EQ(Point(Settings().laser_offset_x, Settings().laser_offset_y), offset);
            EXPECT_FALSE(machine->is_open);
            Settings().laser_offset_x = before.x;
            Settings().laser_offset_y = before.y;
        }
    }
}

TEST_F(MachineDialogs, WithoutACrossTheCalibrationStaysWithTheBlade)
{
    UseModel(L"foison");
    In(L"Calibrate Laser", CalibrationNext);
    In(L"Calibrate Laser", [&](HWND dialog) {
        machine->unplugged_after = machine->bytes.size();
        ClickItem(dialog, CalibrationNext);
    });
    In(L"Unable to communicate", IDOK);
    In(L"Calibrate Laser", [&](HWND dialog) {
        EXPECT_EQ(HintPage(dialog), "hpgl/Calibrate/moveblade");
        ClickItem(dialog, EditValues);
    });
    In(L"Calibrate Laser Values", CloseBox);
    Run(command::LaserCalibrationSetup);
}

TEST_F(MachineDialogs, OffsetsAreTypedInThreeUnitsAndWithinLimits)
{
    UseModel(L"foison").laser_offset_x = 1016;
    const auto next_unit = [](HWND dialog) {
        SetFocus(GetDlgItem(dialog, Units));
        Press(VK_DOWN);
    };
    const auto save = [&](const wchar_t* x, const wchar_t* y) {
        In(L"Calibrate Laser Values", [=](HWND dialog) {
            SetWindowTextW(GetDlgItem(dialog, X), x);
            SetWindowTextW(GetDlgItem(dialog, Y), y);
            ClickItem(dialog, IDOK);
        });
    };
    In(L"1.000", next_unit);
    In(L"25.400", next_unit);
    In(L"1016", SetDefaults);
    In(L"572", [](HWND) {});
    save(L"4001", L"0");
    In(L"The X Value", IDOK);
    save(L"4000", L"-");
    In(L"The Y Value", IDOK);
    save(L"4000", L"-12.5");
    EXPECT_EQ(RunDialog(CutDialog::CalibrateEdit), IDOK);
    EXPECT_EQ(Steps(Settings().laser_offset_x, Settings().laser_offset_y), Steps(4000, -13));
    Settings().ResetToDefaults(CVX_VornCutterSettings::ResetLaserOffset);

    UseModel(L"silhouette_cameo");
    save(L"0.1", L"-0.5");
    EXPECT_EQ(RunDialog(CutDialog::SilhouetteCalibrateEdit), IDOK);
    EXPECT_EQ(Steps(Settings().origin_offset_x, Settings().origin_offset_y), Steps(51, -254));
    Settings().origin_offset_x = Settings().origin_offset_y = 0;
}

TEST_F(MachineDialogs, TheOrbitKeepsItsCalibrationItself)
{
    enum { Up = 1409, Right = 1410, TopText = 2399, LeftText = 2400, RightText = 2401, Apply = 2403 };
    PointerCalibration& kept = dynamic_cast<CVX_VornCutterSettings_KnkOrbit&>(UseModel(L"knkorbit")).calibration;

    // What was never read is not saved.
    In(L"N/A", IDOK);
    In(L"Could not communicate", IDOK);
    In(L"N/A", IDCANCEL);
    EXPECT_EQ(RunDialog(CutDialog::KnkOrbitCalibrateEdit), IDCANCEL);
    EXPECT_FALSE(kept.pending || HasSent("CMD:21"));

    Answer("CMD:20;", "RCMD=20,200,-1600;");
    for (int step = 0; step < 3; ++step)
        In(L"Calibrate Laser", CalibrationNext);
    EXPECT_EQ(RunDialog(CutDialog::KnkOrbitCalibrate), IDOK);
    EXPECT_TRUE(HasSent("CHECK;"));
    EXPECT_EQ(Steps(kept.machine_x, kept.y), Steps(-1600, 200));

    In(L"-40.000, 5.000 mm", [&](HWND dialog) {
        for (const int button : {Up, Up, Up, Up, Right})
            ClickItem(dialog, button);
        EXPECT_EQ(Text(dialog, TopText) + Text(dialog, RightText) + Text(dialog, LeftText), L"0.100 mm0.025 mm0.0 mm");
        ClickItem(dialog, Apply);
        EXPECT_EQ(Text(dialog, TopText), L"0.0 mm");
        EXPECT_FALSE(HasSent("CMD:21"));
        ClickItem(dialog, IDOK);
    });
    EXPECT_EQ(RunDialog(CutDialog::KnkOrbitCalibrateEdit), IDOK);
    EXPECT_TRUE(HasSent("CMD:21,196,-1599;"));
    EXPECT_TRUE(kept.pending);
    kept = {};
}

// ---- Firmware ----

TEST_F(MachineDialogs, FirmwareIsCheckedAndSentOverALineWithoutFlowControl)
{
    enum { Browse = 2380, Update = 2381 };
    const TemporaryFolder folder;
    const auto browse = [&](const std::string& content) {
        In(L"Update Firmware", [&, content](HWND dialog) {
            EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, Update)));
            std::ofstream(ToUtf8(folder.Path(L"new.bin"))) << content;
            NextFile(folder.Path(L"new.bin"));
            ClickItem(dialog, Browse);
        });
    };
    UseModel(L"knkorbit");
    browse("no firmware");
    In(L"Invalid firmware", IDOK);
    browse("PGZINGA1;;P, the program");
    In(L"Update Firmware", [&](HWND dialog) {
        machine->is_there = false;
        ClickItem(dialog, Update);
    });
    In(L"Update has failed", IDOK);
    In(L"Update Firmware", [&](HWND dialog) {
        machine->is_there = true;
        machine->replies = {std::string(hpgl::Firmware::ready_reply), std::string(hpgl::Firmware::done_reply)};
        machine->on_write = [&](std::string_view) {
            EXPECT_FALSE(device->port_settings->handshake & CVX_DevicePortSettings::XonXoff);
        };
        ClickItem(dialog, Update);
    });
    In(L"Update is complete", IDOK);
    RunFirmwareUpdate(MakeContext(), window.GetWindow());
    EXPECT_TRUE(HasSent("the program"));
    EXPECT_FALSE(machine->is_open);
    EXPECT_FALSE(device->port_settings) << "what follows has the model's";
}

} // namespace
