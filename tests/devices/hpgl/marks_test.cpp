// Registration marks, and what else machines are asked and answer.

#include "cutting/catalogue/model_settings.h"
#include "cutting/marks/marks_layout.h"
#include "devices/hpgl/foison.h"
#include "devices/hpgl/knk_force.h"
#include "platform/system/text.h"
#include "testing/cutter_rig.h"
#include "testing/disk.h"
#include "testing/plotter.h"

#include <cstdio>
#include <gtest/gtest.h>

namespace {

// Plays both sides of a search for registration marks: the driver asks, and queued replies or a
// simulated sensor answer. Open starts a control session with known marks and empties the byte
// log; StartMarkScan then usually sends the search, and ReadMarks turns the answers into measured
// corners for ExpectMeasured to compare. Print-and-cut jobs are replayed on a simulated plotter to
// see where the cuts land. Replies have to be queued before the call that reads them. The last
// tests treat calibration and firmware the same way.
constexpr MatOrientation orientations[] = {MatOrientation::Vertical, MatOrientation::Horizontal};

// Marks 8000 steps apart across the page and 6000 down it
void Open(CutterRig& rig, MatOrientation orientation = MatOrientation::Vertical)
{
    rig.SetOrientation(orientation);
    rig.settings().SetStepsPerInch(1016);
    rig.marks().expected = {{1000, 1000}, {9000, 1000}, {1000, 7000}, {9000, 7000}};
    // The same rectangle as above, in inches instead of steps, so the two and the step setting
    // have to change together.
    rig.marks().area = {1000.0 / 1016, 1000.0 / 1016, 9000.0 / 1016, 7000.0 / 1016};
    ASSERT_TRUE(rig.device->OpenForControl(&rig.project));
    rig.machine.Forget();
}

void ExpectMeasured(CutterRig& rig, const CVX_VornRegMarks::Positions& wanted, double tolerance = 0.01)
{
    const CVX_VornRegMarks::Positions& found = rig.marks().measured;
    EXPECT_LT(Distance(found.top_left, wanted.top_left), tolerance);
    EXPECT_LT(Distance(found.top_right, wanted.top_right), tolerance);
    EXPECT_LT(Distance(found.bottom_left, wanted.bottom_left), tolerance);
    EXPECT_LT(Distance(found.bottom_right, wanted.bottom_right), tolerance);
}

TEST(HpglMarks, TheTextsThatStartASearch)
{
    const struct {
        const wchar_t* brand;
        int32_t model;
        std::string text; // takes the distance along the material, then the one across it, and so on
        bool across_first = false;
    } cases[] = {
        {L"quorvanta", 0, "TB25,%d,%d;CT1;"},
        {L"hefeikaxing", 0, "TB25,%d,%d;CT1;" + std::string(1024, ' ')},
        {L"bridge", 0, "TB25,%d,%d;CT1;", true},
        {L"uscutter", 11, "TB25,%d,%d;CT1;", true},
        {L"bascocut", 0, "TB26,0,%d,%d;CT1;\n"},
        {L"mycut", 0, "TB25,0,%d,%d;CT1;\n"},
        {L"foison", 1, ":TB;SN1,1;!1:0,0;!2:%d,0;!3:0,%d;!4:%d,%d;"},
        {L"blackcat", 3, "CO TB;SN1,1;!1:0,0;!2:%d,0;!3:0,%d;!4:%d,%d;"},
    };
    for (const auto& row : cases) {
        for (const MatOrientation orientation : orientations) {
            CutterRig rig(row.brand, row.model);
            Open(rig, orientation);
            // Stands for a correction left by an earlier scan. Starting a new one has to clear it.
            rig.record.sheet.correction.rotation = 3;
            EXPECT_TRUE(rig.device->StartMarkScan(rig.marks(), rig.record.sheet));
            // Upright, the material runs down the page, so the 6000 between upper and lower marks
            // comes first; otherwise the 8000 does. across_first turns that round. The other
            // distance is 14000 less the first, and the pair is passed twice because the longer
            // texts name both again for the fourth mark.
            const int32_t first = (orientation == MatOrientation::Vertical) != row.across_first ? 6000 : 8000;
            EXPECT_EQ(rig.machine.bytes, FormatCommand(row.text, {first, 14000 - first, first, 14000 - first}));
            EXPECT_EQ(rig.record.sheet.correction.rotation, 0);
        }
    }
}

TEST(HpglMarks, JobsThatCarryTheirSearchStartAtTheFirstMark)
{
    const struct {
        const wchar_t* brand;
        int32_t model;
        std::string start;
        // Where the first cut point has to land. The line starts at 6000,6000 on the page; counted
        // from the bottom right mark at 9000,7000 that is 7000 - 6000 = 1000 and 9000 - 6000 =
        // 3000. Roland's 5000,1000 is counted from the bottom left mark instead.
        Point cut = {1000, 3000};
    } cases[] = {
        {L"quorvanta", 0, "IN;TB25,6000,8000;CT1;"},
        {L"uscutter", 3, "TB25,8000,6000;CT1;IN;PA;"},
        {L"summa", 0,
         "\x1B;@:SET SPECIAL_LOAD=OPOS.SET MARKER_X_DIS=6000.SET MARKER_Y_DIS=8000.SET MARKER_X_SIZE=120."
         "SET MARKER_Y_SIZE=120.SET MARKER_X_N=2.LOAD_MARKERS.END.IN;PA;P0;"},
        {L"Roland",
         4,
         "\x1B"
         "E\x1B%-12345X@PJL RESET\n@PJL DO CROPMARK 60,60,7880,5880,3\n@PJL SET CAMMGL3=!FS,ON\n"
         "@PJL ENTER LANGUAGE=CAMMGL3\n",
         {5000, 1000}},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(ToUtf8(row.brand));
        CutterRig rig(row.brand, row.model);
        Open(rig);
        // Sizes a trace too large: 3.001 mm is 120.04 steps, and 0.0005 inch adds about half a
        // step to the area's width and height. The texts must still say 120, 8000 and 6000.
        rig.marks().size = 3.001;
        rig.marks().area.right += 0.0005;
        rig.marks().area.top -= 0.0005;
        rig.marks().shown = true;
        rig.tool().offset = 0;
        rig.AddLines({Point{6000, 6000} / 1016, Point{5000, 5000} / 1016});
        rig.record.mode = JobMode::PrintAndCut;
        EXPECT_TRUE(rig.Cut());
        EXPECT_EQ(rig.machine.bytes.substr(0, row.start.size()), row.start);
        EXPECT_LT(Distance(SimulatedPlotter().Read(rig.machine.bytes).cuts.at(0)[0], row.cut), 2);
    }
}

TEST(HpglMarks, ASavedJobEndsWhereTheNextOneFindsItsMarks)
{
    const TemporaryFolder folder;
    CutterRig rig(L"quorvanta");
    Open(rig);
    rig.marks().shown = true;
    rig.AddCircle({5, 5}, 1);
    rig.AddCircle({5, 5}, 0.5).SetCutDrawType(CutDrawType::Draw);
    rig.tool().prompt = true; // pen and blade on one sheet
    rig.record.mode = JobMode::PrintAndCut;
    JobRecord record = rig.MakeRecord();
    std::vector<std::string> ends;
    for (const auto& job : rig.jobs.jobs) {
        record.job = job.get();
        // Both jobs use the same path, so each file is read before the next job is written.
        record.output = CVX_FilePath(folder.Path(L"job.plt"));
        EXPECT_TRUE(rig.device->StartJob(record, nullptr));
        const std::string bytes = ReadWholeFile(record.output->GetPath()).value_or("");
        ends.push_back(bytes.substr(bytes.rfind('U')));
    }
    // The first job returns to 0,0, where the second can find the marks again. The last one moves
    // on by 6000, the distance between the marks down the page.
    EXPECT_EQ(ends, (std::vector<std::string>{"U0,0;@;@;", "U6000,0;@;@;"}));
}

TEST(HpglMarks, GccSendsItsSearchInFrontOfTheJob)
{
    CutterRig rig(L"gcc", 14);
    rig.AddLines({{3, 3}, {5, 7}});
    Open(rig);
    EXPECT_TRUE(rig.device->StartMarkScan(rig.marks(), rig.record.sheet));
    EXPECT_EQ(rig.machine.bytes, "");
    rig.record.mode = JobMode::PrintAndCut;
    EXPECT_TRUE(rig.Cut());
    // Read after the cut, because the marks no longer stand where Open put them. That frame was
    // wider than high, 8000 by 6000; this one is higher than wide, as are the lines from 3,3 to
    // 5,7.
    const Steps frame = Truncate(rig.marks().expected.bottom_right - rig.marks().expected.top_left);
    EXPECT_GT(frame.y, frame.x);
    const std::string start = FormatCommand("\x1B.H1:\x1B.D4;0;0;%d:\x1B.D1;%d;%d:IN;PA;",
                                            {Truncate(1016 * rig.marks().size / 25.4), frame.y, frame.x});
    EXPECT_EQ(rig.machine.bytes.substr(0, start.size()), start);
}

TEST(HpglMarks, SagaOverTheNetworkSearchesByItself)
{
    CutterRig rig(L"saga", 1);
    rig.machine.kind = TransportKind::Tcp;
    Open(rig, MatOrientation::Horizontal);
    rig.marks().size = 5;
    rig.marks().thickness = 0.5;
    // 8 by 10 inches, which at 1016 steps per inch gives the 8128,10160 near the end of the text.
    rig.marks().area = {0.5, 0.5, 8.5, 10.5};
    EXPECT_TRUE(rig.device->StartMarkScan(rig.marks(), rig.record.sheet));
    EXPECT_EQ(rig.machine.bytes,
              "TB99;TB57,1,1;TB59,0,0;TB50,0;TB51,247;TB52,2;TB53,24;TB54,0,0;TB55,1;TB24,8128,10160;TB99;");
    EXPECT_EQ(rig.marks().type, MarkLayout::Four);
}

TEST(HpglMarks, TheSensorsReport)
{
    const std::string marks = "!1: 10 , 20;!2:30,40;!3:50,60;!4:70,80;";
    const struct {
        // The machine's answer, piece by piece. The second case breaks off inside a mark and has
        // an empty piece in between, so the reader must go on collecting until !OK; is complete.
        // The long row of digits never ends a command and the empty list never answers; both have
        // to end in failure, not in endless waiting.
        std::deque<std::string> replies;
        bool good;
    } cases[] = {
        {{marks + "!OK;\r\n"}, true},
        {{marks.substr(0, 7), "", marks.substr(7), "!O", "K;"}, true},
        {{marks + "!NO;"}, false},
        {{"!1:10,20;!2:30,40;!3:50,60;!4:99,80;!OK;"}, false}, // not where it was printed
        {{"!1:10,20;@"}, false},
        {{"!1;!2;!3;!4;!OK;"}, false},
        {{std::string(100'000, '1')}, false},
        {{}, false},
    };
    for (const auto& row : cases) {
        for (const MatOrientation orientation : orientations) {
            CutterRig rig(L"foison", 1);
            Open(rig, orientation);
            rig.machine.replies = row.replies;
            // Upright, a report x,y lies at 12192 - y, 12192 - x on the page, so 10,20 is the
            // bottom right mark at 12172,12182. In the other orientation it lies at 12192 - x, y,
            // and the same report is the top right mark at 12182,20.
            if (orientation == MatOrientation::Vertical)
                rig.marks().expected = {{12132, 12142}, {12152, 12162}, {12112, 12122}, {12172, 12182}};
            else
                rig.marks().expected = {{12162, 40}, {12182, 20}, {12142, 60}, {12122, 80}};
            ASSERT_EQ(rig.device->ReadMarks(rig.marks(), rig.record.sheet), row.good);
            EXPECT_EQ(rig.machine.bytes, ":OZ;");
            if (row.good)
                ExpectMeasured(rig, rig.marks().expected);
        }
    }
}

TEST(HpglMarks, TheSensorMayReportInAnyOrder)
{
    CutterRig rig(L"foison", 1);
    Open(rig, MatOrientation::Vertical);
    rig.marks().expected = {{2000, 3000}, {8000, 3000}, {2000, 10000}, {8000, 10000}};
    // In string order, where 1 comes before 4. next_permutation stops after the last order, so all
    // 24 are tried only when starting from the first.
    std::vector<std::string> places = {"2192,10192", "2192,4192", "9192,10192", "9192,4192"};
    do {
        std::string reply;
        // The numbers follow the order of the reply and say nothing about the corner. Each point
        // has to be placed by where it lies: 2192,4192 is the bottom right mark at 8000,10000.
        for (size_t i = 0; i < places.size(); ++i)
            reply += "!" + std::to_string(i + 1) + ":" + places[i] + ";";
        rig.machine.replies = {reply + "!OK;"};
        EXPECT_TRUE(rig.device->ReadMarks(rig.marks(), rig.record.sheet));
        ExpectMeasured(rig, rig.marks().expected);
    } while (std::ranges::next_permutation(places).found);
}

TEST(HpglMarks, TwoMarksGiveTheOtherTwo)
{
    CutterRig rig(L"gotadetinta");
    rig.settings().SetRegMarkType(MarkLayout::TwoBlBr);
    Open(rig, MatOrientation::Horizontal);
    EXPECT_TRUE(rig.device->StartMarkScan(rig.marks(), rig.record.sheet));
    EXPECT_EQ(rig.machine.bytes, ":NB2;SN1,1;!1:0,0;!2:0,6000;");
    rig.machine.replies = {"!1:2192,0;!2:2192,6000;!OK;"};
    EXPECT_TRUE(rig.device->ReadMarks(rig.marks(), rig.record.sheet));
    // The reports give the right-hand marks at 10000,0 and 10000,6000, since 12192 - 2192 = 10000.
    // The left-hand ones follow by going back the known 8000 between them.
    ExpectMeasured(rig, {{2000, 0}, {10000, 0}, {2000, 6000}, {10000, 6000}});

    rig.machine.replies = {"!FA;"};
    EXPECT_FALSE(rig.device->ReadMarks(rig.marks(), rig.record.sheet));
    EXPECT_EQ(rig.device->error_code, DeviceError::ScanFailed);
}

// A sheet with four L-shaped marks, a little askew, under a sensor that answers "MK"
struct SheetUnderSensor {
    // A small turn, then the shift. The far corner 6000,8000 goes to 6000 - 40 + 30 = 5990 and
    // 8000 + 30 - 20 = 8010.
    Point ToMachine(Point at) const { return Point{at.x - at.y * slant, at.y + at.x * slant} + shift; }
    bool IsBlack(Point machine) const
    {
        const Point moved = machine - shift;
        // The way back from ToMachine. Its turn also stretches a little, and without this division
        // the points would come out too large by the factor 1.000025.
        const Point at = Point{moved.x + moved.y * slant, moved.y - moved.x * slant} / (1 + slant * slant);
        const Point inwards = {std::min(at.x, size.x - at.x), std::min(at.y, size.y - at.y)};
        return std::abs(std::min(inwards.x, inwards.y)) <= 10 && std::max(inwards.x, inwards.y) <= 800;
    }
    std::string Answer(const std::string& command) const
    {
        Steps from, to;
        if (std::sscanf(command.c_str(), "MK%d,%d,%d,%d", &from.x, &from.y, &to.x, &to.y) != 4)
            return {};
        // Moves by at most 1 in each direction. The loop ends when it meets the far end exactly,
        // so a search has to run along an axis or a diagonal.
        const Steps step = RoundHalfAway(Normalized(ToPoint(to - from)));
        for (; from != to; from += step) {
            if (IsBlack(ToPoint(from)))
                return FormatCommand("MROK %d , %d;", {from.x, from.y});
        }
        return "MRNO;";
    }

    Point size, shift = {30, -20};
    double slant = 0.005;
};

TEST(HpglMarks, TheEdgeSearchFindsAnAskewSheet)
{
    for (const MatOrientation orientation : orientations) {
        const bool vertical = orientation == MatOrientation::Vertical;
        CutterRig rig(L"uscutter", 12);
        Open(rig, orientation);
        rig.marks().size = 20;
        rig.marks().thickness = 0.5;
        const SheetUnderSensor sheet = {vertical ? Point{6000, 8000} : Point{8000, 6000}};
        std::string command;
        rig.machine.on_write = [&](std::string_view bytes) {
            // A search can arrive in several writes, so the text is collected up to its closing
            // MS;. Then one answer is queued and the buffer emptied for the next search.
            if ((command += bytes).ends_with("MS;"))
                rig.machine.replies.push_back(sheet.Answer(std::exchange(command, {})));
        };
        ASSERT_TRUE(rig.device->StartMarkScan(rig.marks(), rig.record.sheet));
        EXPECT_TRUE(rig.device->ReadMarks(rig.marks(), rig.record.sheet));
        // The first two searches cross the same arm from opposite sides at y 160. On this sheet
        // they meet black at x 39 and x 20, the two edges of the line.
        EXPECT_TRUE(rig.machine.bytes.starts_with("MK400,160,-400,160,19;MS;MK-300,160,200,160,19;MS;"))
            << rig.machine.bytes;

        // The machine counts from the first mark.
        const auto found = [&](Point on_page) {
            // Counts the page point from the first mark, moves it with the sheet and turns it back
            // into page steps. Upright, 1000,1000 becomes 6000,8000, then 5990,8010, and returns
            // as 990,1010.
            const Point at = sheet.ToMachine(vertical ? Point{7000 - on_page.y, 9000 - on_page.x}
                                                      : Point{9000 - on_page.x, on_page.y - 1000});
            return vertical ? Point{9000 - at.y, 7000 - at.x} : Point{9000 - at.x, 1000 + at.y};
        };
        ExpectMeasured(rig, {found({1000, 1000}), found({9000, 1000}), found({1000, 7000}), found({9000, 7000})}, 2);
        EXPECT_NE(rig.record.sheet.correction.rotation, 0);
    }
}

TEST(HpglMarks, AFailedEdgeSearchIsReportedAndDoesNotMoveTheJob)
{
    CutterRig rig(L"uscutter", 12);
    Open(rig);
    EXPECT_FALSE(rig.device->StartMarkScan(rig.marks(), rig.record.sheet));
    EXPECT_FALSE(rig.device->ReadMarks(rig.marks(), rig.record.sheet));
    // These offsets would move the first point by themselves. Without them it must land on
    // 1000,3000, worked out from the printed marks, with nothing left over from the failed search.
    rig.settings().laser_offset_x = rig.settings().laser_offset_y = 0;
    rig.tool().offset = 0;
    rig.AddLines({Point{6000, 6000} / 1016, Point{5000, 5000} / 1016});
    rig.record.mode = JobMode::PrintAndCut;
    EXPECT_TRUE(rig.Cut());
    EXPECT_LT(Distance(SimulatedPlotter().Read(rig.machine.bytes).cuts.at(0)[0], {1000, 3000}), 2);
}

TEST(HpglMarks, ALongJobIsCutInSegmentsThatTogetherGiveTheDesign)
{
    for (const MatOrientation orientation : orientations) {
        SCOPED_TRACE(static_cast<int>(orientation));
        CutterRig rig(L"mycut");
        rig.project.SetMatSize(40, 12);
        rig.SetOrientation(orientation);
        rig.tool().offset = rig.tool().overcut = 0;
        rig.AddLinesInSteps({{2000, 2000}, {36000, 2000}, {36000, 9000}, {2000, 5000}}, true);
        rig.marks().segment_marks_y = true;
        // At 40 steps per mm the shape reaches 900 mm along the material, so marks about every 300
        // mm give more than two segments, and at least one has neighbours on both sides.
        rig.marks().segment_spacing_y = 300;
        LayoutRegMarks(rig.marks(), rig.cutter, rig.project, rig.page());
        const int segments = rig.marks().segment_mark_count + 1;
        ASSERT_GT(segments, 2);
        rig.record.mode = JobMode::PrintAndCut;
        ASSERT_TRUE(rig.Cut());

        // Each search starts a segment, which counts from its own marks.
        const double step = rig.marks().actual_segment_spacing * 40;
        const Bounds area = rig.marks().area;
        const Point first_mark =
            rig.ToSteps({area.right, orientation == MatOrientation::Vertical ? area.bottom : area.top});
        Polylines cuts;
        const std::string& bytes = rig.machine.bytes;
        int segment = 0;
        // Splits the log at each search. For the last piece end is npos, and substr takes all that
        // is left.
        for (size_t start = bytes.find("TB25,0,"), end; start != std::string::npos; start = end, ++segment) {
            end = bytes.find("TB25", start + 1);
            EXPECT_NEAR(std::stoi(bytes.substr(start + 7)), step, 2);
            SimulatedPlotter plotter;
            const Bounds bounds = plotter.Read(bytes.substr(start, end - start)).GetCutBounds();
            // A segment can run past its marks at either end, but by less than 33 steps.
            EXPECT_GT(bounds.left, -33);
            EXPECT_LT(bounds.right, step + 33);
            for (std::vector<Point>& cut : plotter.cuts) {
                for (Point& point : cut)
                    point += first_mark + Point{segment * step, 0};
                cuts.push_back(cut);
            }
        }
        EXPECT_EQ(segment, segments);
        const Polylines design = {{{2000, 2000}, {36000, 2000}, {36000, 9000}, {2000, 5000}, {2000, 2000}}};
        // Measured both ways, since one direction finds parts of the design that were not cut and
        // the other finds cuts that are not in the design.
        EXPECT_LT(GetFarthestDistance(design, cuts), 5);
        EXPECT_LT(GetFarthestDistance(cuts, design), 5);
        EXPECT_FALSE(SimulatedPlotter().Read(bytes).blade_down);
    }
}

TEST(HpglMarks, TheCameraOfTheKnkForce)
{
    CutterRig rig(L"knk_force");
    rig.settings().SetRegMarkType(MarkLayout::ThreeAuto);
    Open(rig);
    rig.marks().size = 12.7;
    rig.marks().measured.bottom_right = {9010, 7020};
    rig.settings().laser_offset_x = rig.settings().default_laser_offset_x + 5;
    rig.settings().laser_offset_y = rig.settings().default_laser_offset_y;
    // Status 7 makes the driver ask again, and 4 lets it go on to the coordinates. One status is
    // broken in two, and the fraction of 3180.6 must not show in the result: that mark and the one
    // read at 3180 both end at 1017.
    rig.machine.replies = {"mark_status=7;", "mark_sta",       "tus=4;",       "mark_x=3180.6;",
                           "mark_y=5170;",   "mark_status=4;", "mark_x=3180;", "mark_y=11170;",
                           "mark_status=4;", "mark_x=11180;",  "mark_y=11160;"};
    EXPECT_TRUE(rig.device->StartMarkScan(rig.marks(), rig.record.sheet));
    const std::string questions = "mark_status;mark_x;mark_y;";
    EXPECT_EQ(rig.machine.bytes, "DETECT 3182,5172,508,1;mark_status;" + questions + "DETECT 3182,11172,508,0;" +
                                     questions + "DETECT 11182,11172,508,3;" + questions);
    // Three marks are looked for, and the top right one follows from them: 1017 + 9017 - 1017 =
    // 9017 and 1032 + 7022 - 7032 = 1022.
    ExpectMeasured(rig, {{1017, 1032}, {9017, 1022}, {1017, 7032}, {9017, 7022}});

    rig.machine.replies = {"eye_progress=62.5;"};
    EXPECT_EQ(rig.driver<CVX_VornDeviceKnkForce>().GetCameraProgress(), 62.5);

    // It never answers.
    rig.AddCircle({2, 2}, 0.5);
    rig.machine.Forget();
    rig.record.mode = JobMode::PrintAndCut;
    EXPECT_FALSE(rig.Cut());
    EXPECT_EQ(rig.device->error_code, DeviceError::ScanNotFinished);
    EXPECT_TRUE(SimulatedPlotter().Read(rig.machine.bytes).cuts.empty());
}

TEST(HpglMachine, TheOrbitGetsItsCalibrationAndTurnsItsCylinder)
{
    CutterRig rig(L"knkorbit");
    auto& orbit = dynamic_cast<CVX_VornCutterSettings_KnkOrbit&>(rig.settings());
    orbit.calibration.pending = true;
    rig.device->choices.orbit = rig.jobs.choices.orbit = CutterValues::OrbitMode::Orbit;
    // The value 225 is broken across two replies and has to come back whole in CMD:21.
    rig.machine.replies = {"RCMD=20,2", "25, -1600;"};
    ASSERT_TRUE(rig.device->OpenForControl(&rig.project));
    rig.device->MoveHeadTo({508, -1000});
    EXPECT_EQ(rig.machine.bytes, "CMD:20;CMD:21,225,-1638;U1941,-900;");

    // Without a diameter a distance cannot be turned into an angle, so the cut has to fail.
    orbit.diameter = 0;
    rig.AddCircle({2, 2}, 0.5);
    EXPECT_FALSE(rig.Cut());
    EXPECT_EQ(rig.device->error_code, DeviceError::Failed);
}

TEST(HpglMachine, FirmwareGoesInTwoPieces)
{
    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"firmware.bin"));
    const std::string program = ";;P" + std::string(200, '\0');
    for (const wchar_t* brand : {L"quorvanta", L"knkorbit"}) {
        CutterRig rig(brand);
        for (const char* refused : {"", "PGZING;;P", "PGZINGA;P", "PGZINGA;;X", "PGZINGA;;"}) {
            ASSERT_TRUE(file.WriteAll(refused, true));
            EXPECT_FALSE(rig.device->LoadFirmwareFile(file)) << refused;
        }
        // The junk in front ends in an extra P, so the search for PGZINGA has to recover from a
        // false start. The file is divided at the two semicolons: the first piece is sent with one
        // closing semicolon, and the program still begins with both.
        ASSERT_TRUE(file.WriteAll("xPPGZINGA;1" + program, true));
        ASSERT_TRUE(rig.device->LoadFirmwareFile(file));
        ASSERT_TRUE(rig.device->OpenForControl(&rig.project));
        EXPECT_FALSE(rig.device->UploadFirmware());
        // Without an answer the first piece is sent 100 times and the program not at all.
        EXPECT_EQ(rig.machine.writes, std::vector<std::string>(100, "PGZINGA;1;"));

        for (const char* last_reply : {"PGOK;", "PGERR;"}) {
            rig.machine.Forget();
            rig.machine.replies = {"PGREADY;", last_reply};
            EXPECT_EQ(rig.device->UploadFirmware(), last_reply[2] == 'O');
            EXPECT_EQ(rig.machine.bytes, "PGZINGA;1;" + program);
            // One write for the first piece and four for the 203 bytes of the program.
            EXPECT_EQ(rig.machine.writes.size(), 5u);
        }
    }
}

} // namespace
