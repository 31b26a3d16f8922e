// From the printer to the blade. All that the machine and its user know of the sheet is measured on the printed page.
#include "cutting/catalogue/model_settings.h"
#include "cutting/jobs/tiling.h"
#include "foundation/settings/preferences.h"
#include "imaging/image.h"
#include "machine_user.h"
#include "platform/printing/printing.h"
#include "testing/binary_protocols.h"
#include "testing/disk.h"
#include "testing/far_ends.h"
#include "testing/printed_sheet.h"
#include "ui/toolkit/controls/tab.h"

#include <map>
#include <numbers>
#include <set>
#include <thread>
#include <typeindex>

namespace {

constexpr double mm = 1 / 25.4;
constexpr Point paper = {7, 9};
// Inches to a pixel: 20/7 steps at 1016 steps to the inch, about 0.0028.
constexpr double camera_pixel = 20.0 / 7 / 1016;
constexpr Point camera_error = {0.02, -0.03}; // of the KNK Force, to the right and down; its user has calibrated it
// On the paper; no turn or mirror leaves them alike
const std::vector<Bounds> design = {{2.7, 2.9, 4.4, 4}, {2.7, 4.5, 3.3, 5.8}};
const std::vector<Bounds> long_design = {{3, 2, 4, 6}, {3, 6.2, 3.5, 7}};

Point Turned(Point way, double degrees)
{
    // As y grows downwards, positive degrees turn clockwise to the eye: {1, 0} turned by 90 is {0,
    // 1}.
    const double angle = degrees * std::numbers::pi / 180;
    return way * std::cos(angle) + Point{-way.y, way.x} * std::sin(angle);
}

// In inches on the paper
struct Sheet {
    Point Corner(std::string_view name) const // "TL"
    {
        // The first letter chooses top or bottom, the second left or right; whatever is not 'T' or
        // 'L' counts as bottom or right.
        return {name[1] == 'L' ? frame.left : frame.right, name[0] == 'T' ? frame.top : frame.bottom};
    }

    // Closed, and taken from the ink that was found, not from the design.
    Polylines outlines;
    Bounds frame;                // whose corners the marks stand for
    std::set<std::string> marks; // the corners that have one
};

// Plays the machine and its user around one real command. PrintAndCut sets the state back and
// starts the command; while that runs, OnIdle answers the windows and Hear answers what the driver
// writes. The first visit to the dialog prints the sheet and measures it, and OnMachine then tells
// where each of its points lies under the blade. At the end the cuts read from the sent bytes are
// held against the measured print.
struct WholeChain : MachineUserTest {
    WholeChain()
    {
        // 4200 by 5400 dots at 600 to the inch are the 7 by 9 inches of paper, printable to the
        // edge.
        printer.setup.metrics = {
            .dots_per_inch = {600, 600}, .paper = {4200, 5400}, .offset = {}, .printable = {4200, 5400}};
        printer.pdf_path = folder.Path(L"sheet.pdf");
        // The assignment ticks the second option and also yields the true that is returned.
        printer.in_dialog = [](std::vector<PrintOption>& options) { return options[1].checked = true; };
        WheneverIdle([this] { OnIdle(); });
    }

    // ---- The sheet ----

    void LayOut(MatOrientation orientation, const std::vector<Bounds>& shapes = design)
    {
        vertical = orientation == MatOrientation::Vertical;
        NewProject();
        Project().SetMatOrientation(orientation, false);
        boxes = shapes;
        // Starts from the first box, so there must be at least one.
        inside = boxes.front();
        for (const Bounds& box : boxes) {
            inside.Include(box);
            // On a horizontal mat the page is the paper turned by a quarter. The first box of
            // design, 2.7 to 4.4 across and 2.9 to 4 down, gets left 2.9, top 7 - 4.4 = 2.6, width
            // 1.1 and height 1.7.
            CVX_VornObject& shape = vertical ? AddRectangle(box.left, box.top, box.Width(), box.Height())
                                             : AddRectangle(box.top, paper.x - box.right, box.Height(), box.Width());
            shape.SetFillType(FillType::Color);
            shape.SetFillColor(CVX_VornColor::FromColorRef(0));
            shape.SetStrokeType(StrokeType::None);
        }
        // Keeps the rims of the shapes out of the areas that are searched for marks.
        inside = Grown(inside, 0.05);
    }

    void PrintSheet(HWND dialog)
    {
        const CVX_VornRegMarks& marks = *cutter->GetRegMarks();
        // Models with equal marks share one print. Its outlines are kept with it, so boxes must be
        // settled before the first print. The map never moves its entries, so the pointer to one
        // stays good when others are added.
        const auto [found, is_new] =
            sheets.try_emplace({marks.family, marks.type, marks.offset_type, Page().regmark_mode});
        sheet = &found->second;
        if (!is_new)
            return;
        ClickItem(dialog, item::Print);
        paper_print.emplace(printer.pdf_path, 400);
        for (const Bounds& box : boxes) {
            const Bounds ink = paper_print->FindInk(Grown(box, 0.1)).value_or(Bounds());
            sheet->outlines.push_back({{ink.left, ink.top},
                                       {ink.right, ink.top},
                                       {ink.right, ink.bottom},
                                       {ink.left, ink.bottom},
                                       {ink.left, ink.top}});
        }

        // Of two marks at one side the inner one counts: the lines of the other may cross.
        Bounds ink = {0, 0, paper.x, paper.y};
        for (const std::string corner : {"TL", "TR", "BL", "BR"}) {
            const bool top = corner[0] == 'T', left = corner[1] == 'L';
            // Searches the corner of the paper that lies outside the shapes both ways: for "TL"
            // from 0 to inside.left and from 0 to inside.top.
            const std::optional<Bounds> mark =
                paper_print->FindInk({left ? 0 : inside.right, top ? 0 : inside.bottom, left ? inside.left : paper.x,
                                      top ? inside.top : paper.y});
            // Layouts of three marks leave a corner empty, which is no failure here.
            if (!mark)
                continue;
            sheet->marks.insert(corner);
            // All four sides then come from this one mark, instead of the far ones staying at the
            // edges of the paper.
            if (Is(RegMarksFamily::Pazzles)) // there is no other
                ink = *mark;
            left ? ink.left = std::max(ink.left, mark->left) : ink.right = std::min(ink.right, mark->right);
            top ? ink.top = std::max(ink.top, mark->top) : ink.bottom = std::min(ink.bottom, mark->bottom);
        }
        using enum RegMarksFamily;
        // From the outer edge of the ink to the line that the machine goes by. For an L that is
        // the middle of its stroke, so a thickness of 1 mm gives 0.5 mm; for a circle it is the
        // radius.
        const double inset = marks.family == Generic                           ? marks.thickness / 2 * mm + 0.5 / 96
                             : marks.family == CircleTenneth                   ? marks.size / 2 * mm
                             : marks.family == Summa || marks.family == Roland ? 0
                                                                               : marks.thickness / 2 * mm;
        sheet->frame = {ink.left + inset, ink.top + inset, ink.right - inset, ink.bottom - inset};
    }

    // Whether the lines of an L in one of the corners cover the point
    bool IsOnMark(Point at) const
    {
        const CVX_VornRegMarks& marks = *cutter->GetRegMarks();
        const Bounds& frame = sheet->frame;
        // Distances inwards from the nearest sides, negative outside the frame. The smaller must
        // lie within half the stroke and the larger within the length of an arm: with strokes of 1
        // mm and arms of 10, a point 0.3 and 8 mm in is on the mark, one 3 and 8 mm in is not.
        const double x = std::min(at.x - frame.left, frame.right - at.x),
                     y = std::min(at.y - frame.top, frame.bottom - at.y);
        return std::abs(std::min(x, y)) <= marks.thickness / 2 * mm && std::max(x, y) <= marks.size * mm;
    }

    // ---- The sheet in the machine: a little turned, and five millimetres off ----

    bool Is(RegMarksFamily family) const { return cutter->GetRegMarks()->family == family; }
    // Of the x axis, and used for both; ExpectCutFromOneMark is where the two are told apart.
    double StepsPerInch() const { return Settings().steps_per_inch_x; }

    // Where the blade is over a point of the sheet
    Point OnMachine(Point at) const
    {
        if (Is(RegMarksFamily::Titan3)) // the user has put its sensor near the first mark, with the machine's keys
            return ToAxes((Turned(at - sheet->Corner("BR"), turn) + Point{0.6, -0.8} * mm) * StepsPerInch()) + sensor;
        // The sheet lies against the machine's origin with its top left corner for this brand, and
        // with its bottom right one for the others. With 1016 steps to the inch, or 40 to the
        // millimetre, that bottom right corner comes to (-160, -120) where ToAxes swaps and
        // negates both.
        const Point start = cutter->brand.id == Brand::Janome ? Point() : paper;
        return ToAxes((Turned(at - start, turn) + Point{3, 4} * mm) * StepsPerInch());
    }

    Point OnSheet(Point numbers) const
    {
        // Undoes OnMachine by projecting on the images of one inch across and one inch down. This
        // holds because the two are perpendicular and equally long, so one division by the squared
        // length serves both.
        const Point zero = OnMachine({}), across = OnMachine({1, 0}) - zero, down = OnMachine({0, 1}) - zero;
        return Point{Dot(numbers - zero, across), Dot(numbers - zero, down)} / Dot(across, across);
    }

    // ---- The machine's answers ----

    void Hear(std::string_view bytes)
    {
        // Gathers what came since the last answered question, as a question may be spread over
        // several writes.
        heard += bytes;
        const auto answers = [&](std::string_view question, const auto& reply) {
            if (!heard.ends_with(question))
                return;
            // The reply has to be made before the clearing, since FindEdge and Detect read their
            // command out of heard.
            machine->replies.push_back(reply());
            heard.clear();
        };
        const auto tell_places = [&](std::initializer_list<const char*> corners) {
            std::string reply;
            for (int number = 0; const char* corner : corners) {
                // The corners are numbered from 1 in the order given, so the list decides which
                // mark the driver takes for the first.
                const Steps at = RoundHalfAway(OnMachine(sheet->Corner(corner)));
                reply += FormatCommand("!%d:%d,%d;", {++number, at.x, at.y});
            }
            return reply + "!OK;";
        };
        answers("OZ;", [&] { return tell_places({"BR", "TR", "TL", "BL"}); });
        // Known by how a single write begins, not by how the gathered bytes end, so these go past
        // answers and leave heard as it is.
        if (bytes.starts_with(":NB4;"))
            machine->replies.push_back(tell_places({"BR", "TR", "TL", "BL"}));
        if (bytes.starts_with(":NB2;"))
            machine->replies.push_back(tell_places({"BR", "BL"}));
        answers("MS;", [&] { return FindEdge(heard.substr(heard.rfind("MK"))); });
        answers("\x1B\x05", [&] { return heard.find("23,") != heard.npos ? "    0\3" : "0\3"; });
        // The first question of a job gets " 8" and the later ones " 0", so that the driver meets
        // a busy machine once.
        answers("\x1B.C1:", [&] { return std::exchange(was_busy, true) ? " 0\3" : " 8\3"; });
        answers("\x1B.C11:", [] { return " 2\3"; });
        // The length is given because the zero byte would end an ordinary string at once.
        answers(std::string_view("\0\x38", 2), [] { return "ok"; });
        if (Is(RegMarksFamily::FoisonPrinter) && bytes.ends_with("!PG;"))
            machine->replies.push_back("SD");
        answers("eye_progress;", [&] {
            // The picture is taken here, on the test's own thread, and moved into the new one,
            // which then needs nothing but the socket. Assigning to camera first joins the thread
            // of the picture before.
            camera = std::jthread([this, picture = Photograph()] {
                web_server.Take(4096);
                web_server.Send("HTTP/1.0 200 OK\r\n\r\n" + picture);
                // The reply names no length, so in HTTP/1.0 its end is the end of the connection.
                web_server.Unplug();
            });
            return "eye_progress=100;";
        });
        // Has to be asked before mark_x and mark_y, which tell what Detect has stored.
        answers("mark_status;", [&] { return Detect(heard.substr(heard.rfind("DETECT"))); });
        answers("mark_x;", [&] { return FormatCommand("mark_x=%d;", {detected.x}); });
        answers("mark_y;", [&] { return FormatCommand("mark_y=%d;", {detected.y}); });
    }

    std::string FindEdge(const std::string& command) const
    {
        Steps from, to;
        std::sscanf(command.c_str(), "MK%d,%d,%d,%d", &from.x, &from.y, &to.x, &to.y);
        // The machine counts by the blade while the sensor stands beside it, so the sensor's
        // offset is added to look at the sheet and left out of the answer.
        const Point start = OnSheet(ToPoint(from) + sensor), way = OnSheet(ToPoint(to) + sensor) - start;
        const double length = Length(ToPoint(to - from));
        // Goes one step at a time and stops at the first ink. If both ends are the same, the loop
        // is not entered, nothing is divided by zero, and the answer is that there is no mark.
        for (double done = 0; done < length; ++done) {
            if (IsOnMark(start + way * (done / length))) {
                const Steps at = RoundHalfAway(ToPoint(from) + ToPoint(to - from) * (done / length));
                return FormatCommand("MROK %d , %d;", {at.x, at.y});
            }
        }
        return "MRNO;";
    }

    // What the camera has in its middle: a fixed way from the blade, in steps, and then wrong by
    // the error that the settings are to make up for.
    Point GetCameraPlace() const { return OnSheet(Plot().position - Point{850, 228}) + camera_error; }

    std::string Photograph() const
    {
        constexpr int size = 130;
        const Point middle = GetCameraPlace();
        // The camera stands square to the machine and the sheet does not, so its rows run over the
        // sheet turned the other way.
        const Point across = Turned({camera_pixel, 0}, -turn), down = Turned(across, 90);
        CVX_Image picture;
        picture.Allocate(size, size, 24);
        for (int y = 0; y < size; ++y) {
            for (int x = 0; x < size; ++x) {
                // Samples the middle of each pixel, so columns 0 to 129 lie from -64.5 to 64.5
                // beside the centre.
                const bool black = IsOnMark(middle + across * (x + 0.5 - size / 2) + down * (y + 0.5 - size / 2));
                std::fill_n(picture.Row(y) + 3 * x, 3, black ? 30 : 230);
            }
        }
        return *picture.EncodeJpeg();
    }

    // The corners are counted clockwise from the top right one, and found within half an inch.
    std::string Detect(const std::string& command)
    {
        Steps near;
        int size = 0, corner = 0;
        std::sscanf(command.c_str(), "DETECT %d,%d,%d,%d", &near.x, &near.y, &size, &corner);
        // The place that is told is short by the camera's error, which the laser offsets set in
        // PrintAndCut contain. A corner number beyond 3 throws.
        detected =
            RoundHalfAway(OnMachine(sheet->Corner(std::array{"TR", "BR", "BL", "TL"}.at(corner)) - camera_error));
        // 500 steps at 1016 to the inch are 0.49 inches.
        return Length(ToPoint(detected - near)) < 500 ? "mark_status=4;" : "mark_status=5;";
    }

    // ---- The user ----

    void OnIdle()
    {
        // Deals with the front window alone and with one action; the next idle moment sees what
        // has come of it.
        const HWND dialog = GetActiveWindow();
        const std::wstring title = GetWindowTextW(dialog), text = ReadAll(dialog);
        // The work goes on in another thread, so this one only gives way.
        if (text.starts_with(L"Cutting With Cutter") || text.starts_with(L"Please Wait"))
            return std::this_thread::yield();
        if (title.starts_with(L"Detecting"))
            return ClickItem(dialog, 1750);
        if (FindItem(dialog, end_code::CutJob)) {
            ++jobs_announced;
            return ClickItem(dialog, end_code::CutJob);
        }
        if (title == L"Cut Settings")
            return in_cut_window(dialog);
        // Falls through to the OK below, which closes this window too.
        if (title == L"Shadow Layer")
            ClickItem(dialog, 1170);                                          // Print+Cut Outline
        if (text.find(L"no longer lie where they were printed") != text.npos) // but for another machine
            return ClickItem(dialog, IDNO);
        if (title == L"Cut Session" || title == L"Nest" || title == L"Shadow Layer")
            return ClickItem(dialog, IDOK);
        // The count ends a dialog that never gets further, which would otherwise be answered for
        // ever.
        if (title.find(L"Print and Cut") != title.npos && ++visits < 16)
            return TakeStep(dialog);
        ADD_FAILURE() << "unexpected window: " << ToUtf8(text);
        // Keeps the count used up, so a print and cut window that still follows is reported as
        // well and not worked through.
        visits = 16;
        DestroyWindow(dialog);
    }

    void TakeStep(HWND dialog)
    {
        if (!sheet)
            PrintSheet(dialog);
        // With a blade offset of 0 the cut needs no correction; with 30 the driver is told 30 and
        // an overcut of 60.
        CVX_VornCutterSettingsToolData& blade = *Settings().GetCutTool(0);
        blade.RememberMaterialPreset(&Settings().GetMaterialPresets(0).custom_cut); // as when it is typed
        blade.RememberBladePreset(&Settings().GetBladePresets(0).custom_cut);
        blade.offset = blade_offset;
        blade.overcut = 2 * blade_offset;

        const std::string page = HintPage(dialog);
        // The hint's name ends in the corner, as in "regmarkTL", where the 7 skips "regmark". A
        // '2' after it is the second page for that corner, when the head is already there and
        // needs no jogging.
        if (const size_t at = page.find("regmark"); at != page.npos && !page.ends_with('2')) {
            const std::string corner = page.substr(at + 7);
            EXPECT_TRUE(sheet->marks.contains(corner)) << "nothing is printed at " << corner;
            marks_visited += corner + ' ';
            // Stops beside the mark where a picture follows, so that the cut is right only if the
            // camera's finding is used.
            const bool camera_follows = cutter->brand.id == Brand::KnkForce && corner != "BL";
            JogTo(OnMachine(sheet->Corner(corner)) - pointer + (camera_follows ? Point{60, -90} : Point()));
        }
        // insert succeeds the first time a page is seen, so the user goes back once from each. The
        // corner is then visited again and stands twice in marks_visited.
        if (goes_back && page.ends_with('2') && went_back.insert(page).second)
            return ClickItem(dialog, item::Prev);
        // Takes the two letters before the final '2': "TL" from "regmarkTL2".
        if (goes_back && page.ends_with('2'))
            PointAtCorner(GetDlgItem(dialog, 2218), page.substr(page.size() - 3, 2));
        // Read before the click, which may close the dialog.
        last_button = Text(dialog, item::Next);
        ClickItem(dialog, item::Next);
    }

    // A click a little beside it, and the arrows for the rest
    void PointAtCorner(HWND view, const std::string& corner)
    {
        // The way from the middle of the picture to the corner, turned into the camera's
        // directions, in camera pixels and then at the 1.5 times enlargement of the view.
        const Point pixels = Turned(sheet->Corner(corner) - GetCameraPlace(), turn) / camera_pixel * 1.5;
        const CVX_Rect area = GetClientRect(view);
        const Steps at = RoundHalfAway(Point{area.Width() / 2.0, area.Height() / 2.0} + pixels);
        // Ten pixels to the left and below, which the ten presses of each arrow make up for.
        Click(view, at.x - 10, at.y + 10);
        for (int pixel = 0; pixel < 10; ++pixel) {
            Press(VK_RIGHT);
            Press(VK_UP);
        }
    }

    // ---- The cut ----

    void PrintAndCut(int command = command::PrintToCut)
    {
        CVX_VornCutterSettings& settings = Settings();
        // In thousandths of an inch, so 7000 by 9000.
        window.SetMatSize(static_cast<int32_t>(paper.x * 1000), static_cast<int32_t>(paper.y * 1000));
        const bool has_pointer =
            settings.GetPrintCutMode() == PrintCutMode::Manual && cutter->brand.id != Brand::KnkForce;
        if (has_pointer) {
            // Two different numbers, so that swapped axes show up as a miss.
            settings.laser_offset_x = 430;
            settings.laser_offset_y = 270;
        }
        if (cutter->brand.id == Brand::KnkForce) {
            // The user's calibration: 0.02 inches are 20 steps and -0.03 are -30, on top of the
            // defaults.
            settings.laser_offset_x = settings.default_laser_offset_x + RoundHalfAway(camera_error.x * 1016);
            settings.laser_offset_y = settings.default_laser_offset_y + RoundHalfAway(camera_error.y * 1016);
        }
        if (Is(RegMarksFamily::Pazzles))
            cutter->GetRegMarks()->SetOffset(1);
        pointer = has_pointer ? PointerAt({430, 270}) : Point();
        // The two offsets change places and signs, as ToAxes does it for the sheet.
        sensor =
            Is(RegMarksFamily::Titan3) ? -ToPoint(Steps{settings.laser_offset_y, settings.laser_offset_x}) : Point();
        // Leads the request for the camera's picture to this test's own socket.
        settings.GetPort(ConnectionKind::Tcp).path = Format(L"127.0.0.1:%d", web_server.port);
        machine->on_write = [this](std::string_view bytes) { Hear(bytes); };
        // Without this TakeStep would keep the sheet of the model before. All of the state must be
        // set back ahead of Command, which returns when the windows are done.
        sheet = nullptr;
        visits = jobs_announced = 0;
        was_busy = false;
        heard = marks_visited = {};
        went_back.clear();

        Command(command);
        // Still null if the print and cut dialog never came up.
        ASSERT_TRUE(sheet);
        EXPECT_FALSE(machine->is_open);
        using enum RegMarksFamily;
        if (Is(Pazzles))
            ExpectCutFromOneMark();
        else if (Is(Generic) || Is(AutoScan) || Is(Koala) || Is(FoisonPrinter) || Is(Titan3) || Is(KnkForce) ||
                 Is(AutoScanKnkForce))
            ExpectCutOnPrint(Plot().cuts, [this](Point at) { return OnMachine(at); });
        else
            ExpectCutFromFirstMark();
    }

    // 0.2 mm are 8 steps at 1016 to the inch. Below 381 to the inch the 3 steps take over, as
    // whole steps are coarse there.
    double GetTolerance() const { return std::max(0.2 * mm * StepsPerInch(), 3.0); }

    virtual void ExpectCutOnPrint(const Polylines& cuts, const std::function<Point(Point)>& on_machine)
    {
        // A copy, because the sheet is used again for other models.
        Polylines printed = sheet->outlines;
        for (auto& outline : printed)
            std::ranges::transform(outline, outline.begin(), on_machine);
        ASSERT_FALSE(cuts.empty());
        // Measured both ways: one finds cuts away from the print, the other finds print that was
        // not cut.
        const double miss = std::max(GetFarthestDistance(cuts, printed, 50), GetFarthestDistance(printed, cuts, 50));
        EXPECT_LE(miss, GetTolerance()) << "steps beside the print";
    }

    // The machine is told how far the marks are apart, turns the job as the sheet lies, and counts from the first mark.
    void ExpectCutFromFirstMark()
    {
        // Which corner is the first mark depends on the family: top left here, bottom left for
        // Roland, bottom right otherwise.
        const bool from_top = Is(RegMarksFamily::Silhouette) || Is(RegMarksFamily::GccICraft);
        const bool roland = Is(RegMarksFamily::Roland),
                   stika = cutter->GetModelName().ends_with(L"STIKA"); // counts from the top
        // The height comes first, as it runs along the machine's first axis; two families have it
        // the other way round.
        Point distances = {sheet->frame.Height(), sheet->frame.Width()};
        if (roland) // between the centres of its dots
            distances -= Point{10, 10} * mm;
        if (roland || Is(RegMarksFamily::LaserPoint3))
            std::swap(distances.x, distances.y);
        EXPECT_LE(Distance(ReadMarkDistances(), distances * StepsPerInch()), GetTolerance());

        ExpectCutOnPrint(Plot().cuts, [&](Point at) {
            // Measured on the sheet itself, without its turn. From a top left mark, a point 1 inch
            // to the right and 2 down has to be at {2, 1} inches.
            const Point way = (at - sheet->Corner(from_top ? "TL" : roland ? "BL" : "BR")) * StepsPerInch();
            return from_top || stika ? Point{way.y, way.x} : roland ? Point{way.x, -way.y} : ToAxes(way);
        });
    }

    Point ReadMarkDistances() const
    {
        // The first entry found wins, so the longer "TB25,0," must stand before "TB25,". Otherwise
        // "TB25,0,400,300" would give 0 and 400 in place of 400 and 300.
        const std::pair<std::string_view, std::string_view> commands[] = {
            {"TB25,0,", ","},     {"TB26,0,", ","},          {"TB25,", ","},
            {"TB24,", ","},       {"TB124,", ","},           {"TB23,", ","},
            {"TB123,", ","},      {"\x1B.D1;", ";"},         {"MARKC", ","},
            {"X_DIS=", "Y_DIS="}, {"CROPMARK 200,200,", ","}};
        const std::string& bytes = machine->bytes;
        for (const auto& [start, separator] : commands) {
            if (const size_t at = bytes.find(start); at != bytes.npos)
                return {1.0 * std::atoi(&bytes[at + start.size()]),
                        1.0 * std::atoi(&bytes[bytes.find(separator, at + start.size()) + separator.size()])};
        }
        // No distances at all, which fails the comparison in the caller.
        return {};
    }

    // The machine is told where the corner of the L should be, and shifts the job by what it finds.
    void ExpectCutFromOneMark()
    {
        SimulatedPlotter plotter;
        const std::string_view bytes = machine->bytes;
        // Splits the bytes where a new job begins. The search starts one byte on, or it would find
        // the same job again, and the last job runs to the end.
        for (size_t job = 0, next = 0; job != bytes.npos; job = next) {
            next = bytes.find("IN;PZ", job + 1);
            PlotPazzles(bytes.substr(job, next - job), plotter);
        }
        const size_t message = machine->bytes.find("\x03\x88");
        // Two numbers of two bytes each, at 4 and 6 bytes from where the message begins.
        const Point told = {1.0 * ReadLittleEndian(machine->bytes, message + 4, 2),
                            1.0 * ReadLittleEndian(machine->bytes, message + 6, 2)};
        ASSERT_EQ(sheet->marks.size(), 1u);
        const Point mark = sheet->Corner(vertical ? "BL" : "TL");
        Point per_inch = {StepsPerInch(), 1.0 * Settings().steps_per_inch_y}; // they differ, and turn with the page
        if (!vertical)
            std::swap(per_inch.x, per_inch.y);
        ExpectCutOnPrint(plotter.cuts, [&](Point at) {
            // The first number grows to the left and the second downwards, so a point 1 inch to
            // the right of the mark lies per_inch.x below told.x.
            return told + Point{(mark.x - at.x) * per_inch.x, (at.y - mark.y) * per_inch.y};
        });
    }

    TemporaryFolder folder;
    StandInPrinter printer;
    std::map<std::tuple<RegMarksFamily, int32_t, RegMarksPlace, RegMarkMode>, Sheet> sheets; // each is printed once
    // Points into sheets, and is null until the dialog is first visited.
    Sheet* sheet = nullptr;
    std::optional<PrintedSheet> paper_print; // the last one
    bool vertical = true;
    std::vector<Bounds> boxes;
    Bounds inside; // of the marks
    // In degrees.
    double turn = 1;

    Point pointer, sensor; // from the blade
    std::string heard;
    bool was_busy = false;
    Steps detected;
    LoopbackSocket web_server;
    // Declared after the socket so that it is destroyed, and thereby joined, while the socket
    // still exists.
    std::jthread camera;

    // Must be set by a test whose command opens the cut settings; calling it empty would throw.
    std::function<void(HWND)> in_cut_window;
    int visits = 0, jobs_announced = 0;
    bool goes_back = false; // once from each picture of the camera, and then sets the crosshair by hand
    std::set<std::string> went_back;
    std::string marks_visited;
    std::wstring last_button;
};

struct InBothOrientations : WholeChain, testing::WithParamInterface<MatOrientation> {
    InBothOrientations() { LayOut(GetParam()); }

    // That can print and cut; returns how many there are.
    int ForEachModel(const std::function<void()>& action)
    {
        int count = 0;
        for (CVX_VornCutter* brand : FindCutterList(CVX_VornCutterList::catalogue)->GetCutters()) {
            TextList models;
            brand->FillModelList(models);
            for (const std::wstring& model : models) {
                // The dialog and the device depend on the chosen model, so it is selected before
                // either is asked for.
                brand->SelectModelByName(model);
                if (FindPrintCutDialog(*brand) == CutDialog::None || !brand->CreateDevice())
                    continue;
                SCOPED_TRACE(ToUtf8(std::wstring(brand->brand.key) + L' ' + model));
                UseModel(brand->brand.key, model);
                action();
                ++count;
            }
        }
        return count;
    }

    // One for each pair of driver and marks
    void ForEachKindOfModel(const std::function<void()>& action)
    {
        std::set<std::pair<std::type_index, RegMarksFamily>> seen;
        ForEachModel([&] {
            const std::unique_ptr<CVX_VornDevice> device = cutter->CreateDevice();
            // typeid of the object gives the driver's actual class. Models that share it and the
            // marks are passed over after the first.
            if (seen.emplace(typeid(*device), cutter->GetRegMarks()->family).second)
                action();
        });
    }
};

INSTANTIATE_TEST_SUITE_P(WholeChain, InBothOrientations,
                         testing::Values(MatOrientation::Vertical, MatOrientation::Horizontal));

TEST_P(InBothOrientations, TheBladeOfEveryModelFollowsThePrint)
{
    // The count guards against a list in which hardly a model is left to try.
    EXPECT_GT(ForEachModel([this] { PrintAndCut(); }), 100);
}

TEST_P(InBothOrientations, ALongDesignIsCutOnItsPrintToo)
{
    // Replaces the constructor's layout, and has to come before anything is printed.
    LayOut(GetParam(), long_design);
    ForEachKindOfModel([this] { PrintAndCut(); });
}

TEST_P(InBothOrientations, MarksMayStandAtTheEdgesOfPaperOrMat)
{
    ForEachKindOfModel([this] {
        // Each orientation tries one of the two places.
        cutter->GetRegMarks()->SetOffsetType(vertical ? RegMarksPlace::Mat : RegMarksPlace::Paper);
        cutter->GetRegMarks()->SetOffset(0.9);
        PrintAndCut();
    });
}

TEST_P(InBothOrientations, EachColorMayBeAJobOfItsOwn)
{
    GetPreferences().cutcolor_j = GetPreferences().cutmpreset_j = true;
    // Another colour than the black of the first shape, and so a second job, yet dark enough to be
    // found as ink.
    Page().Root().Children().back()->SetFillColor(CVX_VornColor::FromColorRef(0x400000));
    in_cut_window = [](HWND dialog) { ClickItem(dialog, end_code::PrintAndCut); };
    ForEachKindOfModel([this] {
        Settings().end_action = EndAction::Advance;
        // Where the command is CutWith, the cut settings open first and in_cut_window goes on from
        // there.
        PrintAndCut(cutter->GetCapabilities().Has(Capability::PrintCut) ? command::CutWith : command::PrintToCut);
        EXPECT_EQ(jobs_announced, 2);
    });
}

TEST_P(InBothOrientations, WhatWasChosenForOtherCutsLeavesThePrintAlone)
{
    using Orbit = CVX_VornCutterSettings_KnkOrbit;
    enum { Tabs = 1485, CutTiles = 1869, MirrorH = 1169, SelectionOnly = 1170 };
    setenv("ORVELLE_ALL_COMMANDS", "1", true);
    in_cut_window = [this](HWND dialog) {
        dynamic_cast<CVX_ControlTab&>(*FindControl(GetDlgItem(dialog, Tabs))).SelectPage(2);
        for (const int box : {CutTiles, MirrorH, SelectionOnly}) {
            // The choices may still stand from the model before, and a click would then clear the
            // box.
            if (!SendMessageW(FindItem(dialog, box), BM_GETCHECK))
                Click(FindItem(dialog, box));
        }
        SplitAllTilesAtX(Page().tiling, 3);
        ClickItem(dialog, IDCANCEL);
    };
    ForEachKindOfModel([this] {
        Command(command::CutWith);
        auto* orbit = dynamic_cast<Orbit*>(&Settings());
        if (orbit)
            orbit->orbit_mode = Orbit::OrbitMode::Cylinder;
        // Must not move the printed job, and must still be chosen after it.
        Settings().cut_mode = CutMode::Origin;
        PrintAndCut();
        EXPECT_EQ(Settings().cut_mode, CutMode::Origin);
        EXPECT_TRUE(!orbit || orbit->orbit_mode == Orbit::OrbitMode::Cylinder);
    });
    unsetenv("ORVELLE_ALL_COMMANDS");
}

TEST_P(InBothOrientations, WhatTheCutWindowHasShownHoldsForThePrint)
{
    enum { MirrorH = 1169, SelectionOnly = 1170 };
    UseModel(L"quorvanta");
    // Only the first shape is selected, so only it is expected in the cut. inside still covers
    // both, which keeps ink of the second from passing for a mark.
    boxes.pop_back();
    Select({Page().Root().Children().front().get()});
    in_cut_window = [](HWND dialog) {
        Click(FindItem(dialog, SelectionOnly));
        Click(FindItem(dialog, MirrorH)); // but for what is printed already
        ClickItem(dialog, end_code::PrintAndCut);
    };
    PrintAndCut(command::CutWith);
}

TEST_P(InBothOrientations, TheTipOfATrailingBladeFollowsThePrint)
{
    // The simulated plotter lets the tip trail by 30 steps, and TakeStep tells the driver the same
    // number.
    blade_offset = 30;
    for (const wchar_t* brand : {L"quorvanta", L"foison"}) {
        SCOPED_TRACE(ToUtf8(brand));
        UseModel(brand);
        PrintAndCut();
    }
}

TEST_P(InBothOrientations, TheCameraFindsTheMiddleOfThickMarks)
{
    UseModel(L"knk_force");
    // A stroke of 1 mm puts the frame 0.5 mm inside the ink, and the photographs show it as wide.
    ASSERT_TRUE(cutter->GetRegMarks()->SetThickness(1));
    PrintAndCut();
}

TEST_P(InBothOrientations, EachLayoutLeadsToItsMarks)
{
    // The corners in the order of the visits, each with a space after it. With absolute corners
    // the fourth is visited too. On the KNK Force going back doubles a corner, except BL, where no
    // picture is taken.
    const struct {
        const wchar_t* brand;
        int32_t layout;
        bool absolute;
        const char* marks;
    } cases[] = {
        {L"foison", MarkLayout::ThreeBrTrTl, false, "BR TR TL "},
        {L"foison", MarkLayout::ThreeTlBlBr, false, "TL BL BR "},
        {L"foison", MarkLayout::ThreeBrBlTl, false, "TL BL BR "},
        {L"foison", MarkLayout::ThreeBrTrTl, true, "BR TR TL BL "},
        {L"foison", MarkLayout::ThreeTlTrBr, true, "TL TR BR BL "},
        {L"knk_force", MarkLayout::ThreeAuto, false, "BR BR "},
        {L"knk_force", MarkLayout::ThreeTlBlBr, false, "TL TL BL BR BR "},
        {L"knk_force", MarkLayout::ThreeTlTrBr, true, "TL TL TR TR BR BR BL "},
    };
    goes_back = true;
    auto& corners = Page().regmark_corners;
    // The same place on the paper both times: the horizontal top of 1.8 is 7 - 5.2, and its bottom
    // of 5 is 7 - 2.
    const Bounds frame = vertical ? Bounds{2, 2, 5.2, 6.5} : Bounds{2, 1.8, 6.5, 5};
    corners = {
        {frame.left, frame.top}, {frame.right, frame.top}, {frame.left, frame.bottom}, {frame.right, frame.bottom}};
    for (const auto& each : cases) {
        SCOPED_TRACE(ToUtf8(each.brand) + ' ' + each.marks + std::to_string(each.layout));
        UseModel(each.brand).SetRegMarkType(each.layout);
        cutter->GetRegMarks()->SetType(each.layout);
        // The mode is part of the key in PrintSheet, so absolute corners get a print of their own.
        Page().regmark_mode = each.absolute ? RegMarkMode::Corners : RegMarkMode::None;
        PrintAndCut();
        EXPECT_EQ(marks_visited, each.marks);
        EXPECT_EQ(last_button, each.layout == MarkLayout::ThreeAuto ? L"Start Scan" : L"Cut");
    }
}

// ---- Stickers ----

struct Stickers : WholeChain {
    // One of six black shapes on a transparent ground
    static std::string MakePicture(int shape)
    {
        constexpr int size = 300;
        CVX_Image picture;
        picture.Allocate(size, size, 32);
        // Everything starts transparent and black; below just the fourth byte, the alpha, is set.
        std::ranges::fill(picture.pixels, uint8_t{0});
        for (int y = 0; y < size; ++y) {
            for (int x = 0; x < size; ++x) {
                const Point at = {x + 0.5 - size / 2, y + 0.5 - size / 2};
                const double turned = std::atan2(at.y, at.x), distance = Length(at);
                // A disc, a flower with five petals, a diamond, an upright rectangle, a triangle
                // and an L.
                const bool is_black[] = {distance < 120,
                                         distance < 100 + 30 * std::cos(5 * turned),
                                         std::abs(at.x) + std::abs(at.y) < 130,
                                         std::abs(at.x) < 60 && std::abs(at.y) < 125,
                                         at.y > -110 && at.y < 110 && std::abs(at.x) < 0.5 * (at.y + 110),
                                         std::abs(at.x) < 100 && std::abs(at.y) < 110 && (at.x < 0 || at.y > 30)};
                picture.Row(y)[4 * x + 3] = is_black[shape] ? 255 : 0;
            }
        }
        return *picture.EncodePng();
    }

    void ExpectCutOnPrint(const Polylines& cuts, const std::function<Point(Point)>& on_machine) override
    {
        // OnSheet's way back, but for whichever mapping the caller gives, as some cuts are counted
        // from a mark.
        const Point zero = on_machine({}), right = on_machine({1, 0}) - zero, down = on_machine({0, 1}) - zero;
        const auto on_sheet = [&](Point at) {
            return Point{Dot(at - zero, right), Dot(at - zero, down)} / Dot(right, right);
        };
        EXPECT_EQ(cuts.size(), boxes.size());
        const double border = GetPreferences().default_shadow_size, at_corners = 2 * border; // which are mitered
        const auto is_beside = [&](Point at) {
            // Wrong if the print's edge is nearer than the border, or farther than a mitred corner
            // may reach, with 0.3 mm allowed either way.
            return paper_print->HasEdgeAt(on_sheet(at), border - 0.3 * mm) ||
                   !paper_print->HasEdgeAt(on_sheet(at), at_corners + 0.3 * mm);
        };
        for (const auto& cut : cuts)
            EXPECT_EQ(std::ranges::count_if(cut, is_beside), 0) << "of " << cut.size() << " points";
    }
};

TEST_F(Stickers, SixPicturesAreOutlinedNestedPrintedAndCut)
{
    constexpr double width = 1.1, margin = 1.5;
    NewProject();
    window.SetMatSize(4000, 6000); // which leaves room for marks on the paper
    for (int shape = 0; shape < 6; ++shape) {
        const CVX_FilePath file(folder.Path(Format(L"%d.png", shape)));
        ASSERT_TRUE(file.WriteAll(MakePicture(shape), true));
        window.ImportByType(file);
        CVX_VornObject& picture = *Layers().back();
        const double scale = width / picture.GetWidth();
        picture.TransformGeometry(Scaling(scale, scale), StoreMatrix);
        // Below the mat, which ends at 6, and 2 inches apart, so it takes Nest to bring them in.
        picture.SetPosition(2 * shape, 8);
        Select({&picture});
        Command(command::ShadowLayer);
    }
    Command(command::Nest);
    // Six pictures and an outline for each.
    ASSERT_EQ(Layers().size(), 12u);

    boxes.clear();
    // Inside out, so that the first Include sets all four sides.
    inside = {paper.x, paper.y, 0, 0};
    for (const ObjectPtr& sticker : Layers()) {
        // Centres the 4 by 6 inches of the mat on the paper: (7 - 4) / 2 and (9 - 6) / 2 are both
        // 1.5. PrintAndCut makes the mat as large as the paper afterwards.
        sticker->SetPosition(sticker->GetLeft() + margin, sticker->GetTop() + margin);
        if (!sticker->CanBeCut())
            continue;
        // Bounds are in 96ths of an inch, unlike the positions above.
        boxes.push_back(Scaled(sticker->GetBounds(), 1.0 / 96));
        inside.Include(boxes.back());
    }
    inside = Grown(inside, 0.05);
    turn = 2;
    for (const wchar_t* brand : {L"quorvanta", L"foison"}) { // one finds the marks by itself
        SCOPED_TRACE(ToUtf8(brand));
        UseModel(brand);
        PrintAndCut();
    }
}

} // namespace
