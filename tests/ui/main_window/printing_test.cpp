#include "cutting/catalogue/reg_marks.h"
#include "cutting/marks/marks_layout.h"
#include "foundation/settings/preferences.h"
#include "imaging/image.h"
#include "platform/printing/printing.h"
#include "platform/system/system.h"
#include "platform/system/threads.h"
#include "testing/cutting_user.h"
#include "testing/disk.h"
#include "testing/plotter.h"
#include "testing/printed_sheet.h"
#include "ui/cut/cut_context.h"
#include "undo/project_history.h"

#include <thread>

namespace {

struct Printout : CuttingUserTest {
    Printout()
    {
        printer.setup.metrics = {
            .dots_per_inch = {300, 300}, .paper = {2550, 3300}, .offset = {75, 60}, .printable = {2445, 3090}};
        printer.pdf_path = folder.Path(L"sheet.pdf");
        window.SetMatSize(8500, 11000);
        Project().SetMatOrientation(MatOrientation::Vertical, false);
    }

    CVX_VornObject& AddBlack(double x, double y, double width, double height)
    {
        CVX_VornObject& shape = AddRectangle(x, y, width, height);
        shape.SetFillType(FillType::Color);
        shape.SetFillColor(CVX_VornColor::FromColorRef(0));
        shape.SetStrokeType(StrokeType::None);
        return shape;
    }
    CVX_VornRegMarks& UseMarks()
    {
        UseCutter(Brand::Gcc);
        window.SetMatSize(8500, 11000);
        return *GetCurrentRegMarks();
    }
    PrintedSheet Print(bool outlines = false, bool marks = false, bool selection = false)
    {
        printer.in_dialog = [=](std::vector<PrintOption>& options) {
            options[0].checked = outlines;
            options[1].checked = marks;
            options[2].checked = selection;
            return true;
        };
        Run(command::Print);
        return PrintedSheet(printer.pdf_path);
    }

    TemporaryFolder folder;
    StandInPrinter printer;
};

TEST_F(Printout, OutlinesAndPicturesLieAlikeAndFollowTheOptions)
{
    AddBlack(5, 6, 1, 1);
    AddBlack(1, 2, 3, 1);
    for (const std::wstring name : {L"Laser", L"Cups-PDF", L"Document Writer"}) {
        SCOPED_TRACE(ToUtf8(name));
        printer.setup.name = name;
        const PrintedSheet sheet = Print();
        EXPECT_EQ(sheet.has_pictures, name != L"Laser");
        ExpectInk(sheet.GetPaper(), {0, 0, 8.5, 11});
        ExpectInk(sheet.FindInk(), {1, 2, 6, 7});
        if (name == L"Document Writer")
            break;
        ExpectInk(Print(false, false, true).FindInk(), {1, 2, 4, 3});
        EXPECT_FALSE(Print(true).FindInk());
    }
}

TEST_F(Printout, AMaskMakesAPictureOfAnyPage)
{
    Select({&AddBlack(1, 1, 2, 2), &AddBlack(2, 2, 2, 2)});
    Page().GroupSelection();
    EXPECT_FALSE(Print().has_pictures);
    Layers().front()->SetClipMode(ClipMode::Mask);
    EXPECT_TRUE(Print().has_pictures);
}

TEST_F(Printout, ShowsWhatTheMatShowsAndNoCutLines)
{
    AddBlack(1, 1, 2, 2).SetBlendMode(BlendMode::Screen); // white on white
    CVX_VornObject &picture = AddBlack(4, 4, 2, 2), &outline = AddBlack(6.2, 4, 1, 1);
    outline.SetCutDrawType(CutDrawType::PrintCutCut);
    Select({&picture, &outline, &AddBlack(5, 4, 3, 1)});
    Run(command::SetClipPath);
    for (const bool selection_only : {false, true}) {
        Select({&picture});
        ExpectInk(Print(false, false, selection_only).FindInk(), {5, 4, 6, 5});
    }
}

TEST_F(Printout, LandscapePaperLiesAsAHorizontalMatDoes)
{
    std::swap(printer.setup.metrics.paper.cx, printer.setup.metrics.paper.cy);
    std::swap(printer.setup.metrics.printable.cx, printer.setup.metrics.printable.cy);
    UseMarks().SetOffsetType(RegMarksPlace::Paper);
    Project().SetMatOrientation(MatOrientation::Horizontal, false);
    AddBlack(4, 6, 3, 1);
    for (const int32_t mat_height : {8500, 12000}) { // the paper lies at the bottom
        window.SetMatSize(mat_height, 12000);
        const double beyond = mat_height / 1000.0 - 8.5;
        const PrintedSheet sheet = Print(false, true);
        ExpectInk(sheet.GetPaper(), {0, 0, 11, 8.5});
        ExpectInk(sheet.FindInk({3.5, 1.5, 7.5, 7.5}), {4, 6 - beyond, 7, 7 - beyond});
        EXPECT_TRUE(sheet.FindInk({0, 0, 2, 2})) << "a mark";
    }
}

TEST_F(Printout, MarksMeasureWhatTheSettingsSay)
{
    CVX_VornRegMarks& marks = UseMarks();
    ASSERT_TRUE(marks.SetSize(15) && marks.SetThickness(1) && marks.SetOffset(1));
    marks.SetOffsetType(RegMarksPlace::Design);
    AddBlack(3, 3, 2, 2.5);
    for (const MatOrientation orientation : {MatOrientation::Vertical, MatOrientation::Horizontal}) {
        Project().SetMatOrientation(orientation, false);
        const PrintedSheet sheet = Print(false, true);
        const Bounds design = orientation == MatOrientation::Vertical ? Bounds{3, 3, 5, 5.5} : Bounds{3, 3, 5.5, 5};
        ExpectInk(sheet.FindInk({2.9, 2.9, 5.6, 5.6}), design);
        // An angle whose arms end an inch from the design
        constexpr double corner = 2 - 15 / 25.4, half = 0.5 / 25.4;
        ExpectInk(sheet.FindInk({0, 0, 2.9, 2.9}), {corner - half, corner - half, 2, 2});
        ExpectInk(sheet.FindInk({0, 1.8, 2.9, 2.9}), {corner - half, 1.8, corner + half, 2});
    }
}

TEST_F(Printout, PrintsThePagesThatWereChosen)
{
    UseMarks().SetOffsetType(RegMarksPlace::Design);
    const auto add_page = [&] {
        Project().SetCurrentPage(&Project().AddPage(std::make_unique<CVX_VornPage>(Project())));
    };
    AddBlack(3, 3, 1, 1);
    add_page();
    AddBlack(4, 5, 2, 1);
    add_page();
    const auto count_sheets = [&] {
        const ProgramResult about = RunProgram({L"pdfinfo", printer.pdf_path}, "", 10000);
        const size_t at = about.output.find("Pages:");
        return at == about.output.npos ? 0 : std::atoi(about.output.c_str() + at + 6);
    };
    for (const std::wstring name : {L"Laser", L"Cups-PDF"}) {
        printer.setup.name = name;
        printer.pages = {{0, LastPage}};
        Print(false, true);
        EXPECT_EQ(count_sheets(), 3);
        ExpectInk(PrintedSheet(printer.pdf_path, 254, 2).FindInk({3.9, 4.9, 6.1, 6.1}), {4, 5, 6, 6});
        EXPECT_TRUE(PrintedSheet(printer.pdf_path, 254, 2).FindInk({0, 0, 3.9, 4.9})) << "marks of its own";
        printer.pages = {{1, 1}};
        ExpectInk(Print().FindInk(), {4, 5, 6, 6});
        EXPECT_EQ(count_sheets(), 1);
    }
    for (const std::vector<PageRange>& wrong : {std::vector<PageRange>{{0, 0}, {3, 3}}, {{3, LastPage}}, {}}) {
        printer.pages = wrong;
        In(L"Choose from 1 to 3", IDOK);
        Run(command::Print);
    }
    EXPECT_EQ(printer.documents.size(), 4u);
}

TEST_F(Printout, AsksBeforeMarksAreCutOff)
{
    CVX_VornRegMarks& marks = UseMarks();
    marks.SetOffsetType(RegMarksPlace::Design);
    AddBlack(0.3, 3, 2, 2);
    for (const bool shown : {false, true}) {
        marks.shown = shown;
        printer.in_dialog = [=](std::vector<PrintOption>& options) {
            EXPECT_EQ(options[1].checked, shown);
            return true;
        };
        if (shown)
            In(L"Can't Print Registration Marks", IDCANCEL);
        Run(command::Print);
        EXPECT_EQ(printer.documents.size(), 1u);
    }
    marks.shown = false;
    GetPreferences().show_reg_marks = true; // on the mat
    In(L"Can't Print Registration Marks", IDOK);
    Run(command::Print);
    EXPECT_EQ(printer.documents.size(), 2u);
    GetPreferences().show_reg_marks = false;
    Page().regmark_mode = RegMarkMode::Margins; // as it came with a drawing
    In(L"Can't Print Registration Marks", IDCANCEL);
    Run(command::Print);
}

TEST_F(Printout, AsksBeforeAMarkIsLostOnADarkPicture)
{
    UseMarks().SetOffsetType(RegMarksPlace::Design);
    AddRectangle(3, 3, 2, 3).SetCutDrawType(CutDrawType::PrintCutCut);
    const struct {
        const char* picture;
        COLORREF color;
        Bounds place;
        bool asks, outlines_only = false;
    } cases[] = {
        {"dark photograph", RGB(60, 90, 40), {0, 0, 8.5, 11}, true},
        {"its outline", RGB(60, 90, 40), {0, 0, 8.5, 11}, false, true},
        {"white sheet", RGB(255, 255, 255), {0, 0, 8.5, 11}, false},
        {"pale ground", RGB(250, 220, 170), {0, 0, 8.5, 11}, false},
        {"under one of the marks", 0, {4.5, 5.5, 8, 10}, true},
        {"between them", 0, {3, 3, 5, 6}, false},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.picture);
        const auto& [left, top, right, bottom] = each.place;
        CVX_VornObject& picture = AddBlack(left, top, right - left, bottom - top);
        picture.SetFillColor(CVX_VornColor::FromColorRef(each.color));
        picture.SetCutDrawType(CutDrawType::PrintCutPrint);
        if (each.asks)
            In(L"lie on a dark part", IDCANCEL);
        printer.in_dialog = [&](std::vector<PrintOption>& options) {
            options[0].checked = each.outlines_only;
            return options[1].checked = true;
        };
        Run(command::Print);
        picture.DetachFromParent();
    }
    AddBlack(3, 3, 2, 3).SetCutDrawType(CutDrawType::PrintCutPrint);
    Page().Root().RemoveChild(Page().Root().GetChild(0));
    In(L"no registration marks are printed", IDCANCEL);
    Run(command::Print);
}

TEST_F(Printout, APrintedSheetIsCutByTheMarksThatItHas)
{
    CVX_VornRegMarks& marks = UseMarks();
    AddBlack(3, 3, 2, 2);
    const auto print_to_cut = [&](int answer, const std::function<void()>& look) {
        if (answer)
            In(L"no longer lie where they were printed", answer);
        if (answer != IDCANCEL) {
            In(L"Print and Cut", [&](HWND dialog) {
                look();
                ClickItem(dialog, IDCANCEL);
            });
        }
        Run(command::PrintToCut);
    };
    marks.SetOffsetType(RegMarksPlace::Paper);
    HistoryOf(Project()).MarkSaved();
    Print(false, true);
    const Bounds printed = marks.area;
    print_to_cut(0, [&] { EXPECT_EQ(marks.area, printed); });

    window.GetDataList().printer.paper_height += 0.7; // another printer is the default one now
    print_to_cut(IDCANCEL, {});
    print_to_cut(IDYES, [&] { EXPECT_EQ(marks.area, printed); });
    print_to_cut(IDYES, [&] {
        Print(false, true);
        EXPECT_EQ(Page().printed_marks, marks.area);
    });
    print_to_cut(0, [&] { EXPECT_EQ(marks.area, *Page().printed_marks); });

    // Marks around a design move with it, but not when it shrinks.
    marks.SetOffsetType(RegMarksPlace::Design);
    CVX_VornObject& line = AddRectangle(2, 2, 4, 4);
    Print(false, true);
    const Bounds around = marks.area;
    for (const ObjectPtr& layer : Page().Root().Children())
        layer->Translate(1, 0, StoreMatrix);
    print_to_cut(0, [&] { EXPECT_NEAR(marks.area.left, around.left + 1, 1e-6); });
    line.SetVisible(false);
    HistoryOf(Project()).MarkSaved();
    print_to_cut(IDNO, [&] { EXPECT_LT(marks.area.Width(), around.Width()); });
    EXPECT_TRUE(HistoryOf(Project()).HasUnsavedChanges()) << "the file has the marks of the sheet before";
    print_to_cut(0, [] {});
}

TEST_F(Printout, ASheetThatMayBeCutTomorrowAsksToBeSavedOnce)
{
    UseMarks();
    AddBlack(10.0 / 3, 20.0 / 7, 2, 2);
    window.SetTool(CVX_VornToolType::Text);
    Click(canvas.GetWindow(), PixelOf(4, 7).x, PixelOf(4, 7).y);
    Type(L"Anna");
    window.SetTool(CVX_VornToolType::Arrow);
    const auto asks_after_print = [&](bool marks) {
        Print(false, marks);
        return HistoryOf(Project()).HasUnsavedChanges();
    };
    NextFile(folder.Path(L"stickers.plenar"));
    Run(command::SaveProject);
    EXPECT_FALSE(asks_after_print(false)) << "it isn't to be cut";
    EXPECT_TRUE(asks_after_print(true));
    Run(command::SaveProject);
    EXPECT_FALSE(asks_after_print(true)) << "with the same marks";
    Run(command::CloseProject);
    NextFile(folder.Path(L"stickers.plenar"));
    Run(command::OpenProject);
    EXPECT_FALSE(asks_after_print(true)) << "the file has rounded them";
}

TEST_F(Printout, NothingIsCutBesideItsPrintWithoutAWord)
{
    UseMarks().SetOffsetType(RegMarksPlace::Paper);
    GetCurrentCutter()->GetSettings().cut_mode = CutMode::Origin;
    CVX_VornObject& moved = AddRectangle(3, 3, 2, 2);
    AddRectangle(3, 6, 3, 1);
    Run(command::SelectAll);
    Run(command::Group);
    Print(false, true);
    const auto print_to_cut = [&](int answer) {
        if (answer)
            In(L"no longer lies where it was printed",
               [answer](HWND box) { answer == IDNO ? Press(VK_RETURN) : ClickItem(box, answer); });
        if (answer != IDCANCEL)
            In(L"Print and Cut", [](HWND dialog) {
                EXPECT_TRUE(GetPreferences().show_reg_marks);
                ClickItem(dialog, IDCANCEL);
            });
        Run(command::PrintToCut);
        EXPECT_FALSE(GetPreferences().show_reg_marks);
    };
    AddRectangle(2.8, 2.8, 2.4, 2.4); // a line to cut along
    print_to_cut(0);
    moved.Translate(0.1, 0, StoreMatrix);
    for (const int answer : std::initializer_list<int>{IDCANCEL, IDYES, IDNO, 0})
        print_to_cut(answer);
    EXPECT_EQ(GetCurrentCutter()->GetSettings().cut_mode, CutMode::Origin) << "of what is cut without marks";
}

TEST_F(Printout, APartThatIsPrintedMeanwhileIsntTakenForTheWhole)
{
    UseMarks();
    AddBlack(3, 3, 1, 1);
    for (const Brand brand : {Brand::Gcc, Brand::SilverBullet}) { // whose head is led to the marks
        UseCutter(brand);
        Page().printed_marks.reset();
        Select({&AddBlack(brand == Brand::Gcc ? 3 : 5, 6, 1, 1)});
        In(L"Print and Cut", [&](HWND dialog) {
            Print(false, true, true);
            In(L"no longer lies where it was printed", IDCANCEL);
            for (int step = 0; step < 4 && IsWindow(dialog); ++step)
                ClickItem(dialog, dialog::print_and_cut::Next);
        });
        Run(command::PrintToCut);
        const SimulatedPlotter plotter = SimulatedPlotter().Read(machine->bytes);
        EXPECT_TRUE(plotter.cuts.empty());
        EXPECT_EQ(plotter.position, Point()) << "the head has gone home";
    }
}

TEST_F(Printout, WhatHasLeftItsPrintIsNoticedAndNothingElse)
{
    const struct {
        const char* change;
        bool lies_as_printed;
        std::function<void(CVX_VornObject&)> make;
        bool selection_only = false;
    } cases[] = {
        {"nothing", true, [](auto&) {}},
        {"moved", false, [](auto& part) { part.Translate(0.01, 0, StoreMatrix); }},
        {"turned over in its place", false, [&](auto&) { Run(command::FlipHorizontal); }},
        {"pasted elsewhere", false, [&](auto&) { Run(command::Cut), Run(command::Paste); }},
        {"converted", true, [&](auto&) { Run(command::ObjectToPath); }},
        {"simplified", true, [&](auto&) { In(L"Simplify", IDOK), Run(command::Simplify); }},
        {"converted and moved", false, [&](auto&) { Run(command::ObjectToPath), Page().selection.MoveRight(1); }},
        {"all moved", true, [&](auto&) { Run(command::SelectAll), Page().selection.MoveRight(1); }},
        {"deleted", true, [&](auto&) { Run(command::Delete); }},
        {"replaced", true, [&](auto&) { Run(command::Delete), AddRectangle(4, 5, 1.5, 1); }},
        {"united", true, [&](auto&) { Run(command::SelectAll), Run(command::Union); }},
        {"joined by a line", true, [&](auto&) { AddRectangle(4, 5, 1, 1); }},
        {"printed alone", false, [](auto&) {}, true},
    };
    CVX_VornRegMarks& marks = UseMarks();
    for (const auto& each : cases) {
        NewProject();
        AddRectangle(2, 2, 5, 5);
        AddRectangle(3, 3, 1, 1);
        window.SetTool(CVX_VornToolType::Text);
        Click(canvas.GetWindow(), PixelOf(5, 5).x, PixelOf(5, 5).y);
        Type(L"R");
        window.SetTool(CVX_VornToolType::Arrow);
        CVX_VornObject& part = *Layers().back();
        Select({&part});
        NotePrintedMarks(Page(), each.selection_only);
        each.make(part);
        LayoutRegMarks(Project(), Page());
        EXPECT_EQ(DesignLiesAsPrinted(marks, Page()), each.lies_as_printed) << each.change;
    }
}

TEST_F(Printout, WhatWasPrintedAloneIsCutAloneWithoutAQuestion)
{
    enum { SelectionOnly = 1170 };
    UseMarks();
    AddRectangle(2, 2, 1, 1);
    AddRectangle(4, 4, 1, 1);
    Print(false, true, true);
    In(L"Cut Settings", [](HWND dialog) {
        Click(FindItem(dialog, SelectionOnly));
        ClickItem(dialog, end_code::PrintAndCut);
    });
    In(L"Print and Cut", IDCANCEL);
    Run(command::CutWith);
}

TEST_F(Printout, AnExportedPlotIsNoPrintedSheet)
{
    UseMarks();
    AddRectangle(3, 3, 2, 2);
    GetPreferences().export_reg_marks = true; // of drawings, which may be printed elsewhere
    NextFile(folder.Path(L"a.fcm"));
    Run(command::Export);
    EXPECT_FALSE(Page().printed_marks);
}

// As the guide teaches them: traced with their picture, and with a border around
TEST_F(Printout, TheCutLinesOfAStickerArePaperWhite)
{
    CVX_Image picture;
    picture.Allocate(100, 100, 32);
    std::ranges::fill(picture.pixels, uint8_t{0});
    for (int y = 20; y < 80; ++y)
        std::fill_n(picture.Row(y) + 4 * 20, 4 * 60, 230);
    const std::wstring file = folder.Path(L"sticker.png");
    ASSERT_TRUE(CVX_FilePath(file).WriteAll(*picture.EncodePng(), true));
    In(L"Trace", [&](HWND dialog) {
        const auto await = [&] {
            while (IsWindowVisible(FindItem(dialog, 3034))) {
                Advance(300);
                WaitEvent().Wait(1);
            }
        };
        DropFiles(dialog, 5, 5, {file});
        for (const int option : {3006, 3028}) // transparency counts, and the picture stays
            ClickItem(GetParent(FindItem(dialog, option)), option);
        await();
        ClickItem(dialog, IDOK);
        await();
    });
    Run(command::TraceImage);
    ASSERT_EQ(Layers().size(), 1u);
    EXPECT_FALSE(Print().FindInk());
    In(L"Shadow Layer", [](HWND dialog) {
        ClickItem(dialog, 1170);
        ClickItem(dialog, IDOK);
    });
    Run(command::ShadowLayer);
    EXPECT_GT(Layers().size(), 1u);
    EXPECT_FALSE(Print().FindInk());
    ObjectLinks cut;
    Page().Root().CollectCuttable(cut);
    EXPECT_EQ(cut.size(), 1u) << "the border";

    UseMarks();
    printer.in_dialog = [](std::vector<PrintOption>& options) {
        EXPECT_TRUE(options[1].checked) << "the border couldn't be cut around what is printed";
        return false;
    };
    Run(command::Print);
}

TEST_F(Printout, OneJobAtATimeAndNoFailureInSilence)
{
    printer.holds_jobs = true;
    Run(command::Print);
    In(L"currently being sent", IDOK);
    Run(command::Print);
    printer.refusal = L"Out of order";
    In(L"could not be printed.\nOut of order", IDOK);
    printer.ReleaseJob();
    Run(command::PreviewAll);

    for (const std::wstring& path : {std::wstring(), folder.Path(L"missing/sheet.pdf")}) { // at the start, at the end
        printer.pdf_path = path;
        In(L"could not be printed", IDOK);
        Run(command::Print);
    }
    printer.pdf_path = folder.Path(L"sheet.pdf");
    Project().SetPath(CVX_FilePath(folder.Path(std::wstring(70, L'a') + L".vtel5")), {});
    Run(command::Print);
    EXPECT_EQ(printer.documents, (std::vector<std::wstring>{L"Untitled", std::wstring(64, L'a')}));
}

TEST_F(Printout, SetupTakesPaperAndMarginsUnlessItIsCancelled)
{
    const CVX_PrinterPage& page = window.GetDataList().printer;
    printer.in_dialog = [](auto&) { return false; };
    Run(command::PrintSetup);
    Run(command::Print);
    EXPECT_EQ(page.paper_width, 1);
    EXPECT_TRUE(printer.documents.empty());

    printer.in_dialog = {};
    Run(command::PrintSetup);
    EXPECT_EQ(page.printer_name.ToStdString(), L"Stand-in");
    EXPECT_EQ(page.paper_height, 11);
    ExpectInk(page.margins, {0.25, 0.2, 0.1, 0.5}, 0.001);
}

TEST(PrintingAtStart, TakesTheDefaultPrinter)
{
    const StandInPrinter printer;
    RunningProgram program;
    const CVX_PrinterPage& page = program.window.GetDataList().printer;
    for (int patience = 1000; page.printer_name.IsEmpty() && patience > 0; patience--) { // a worker asks for it
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        RunMessages();
    }
    EXPECT_EQ(page.paper_width, 8.5);
}

} // namespace
