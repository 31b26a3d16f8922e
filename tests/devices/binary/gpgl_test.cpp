/*
 * Checks the text that the Graphtec and Silhouette drivers send, by cutting on a recorded machine
 * and comparing its bytes, made readable by Shown. A test usually builds a rig for a brand,
 * changes settings, adds shapes, starts the job and compares the whole text or its end. Tests of
 * jogging and of the mark search open the device for control first, and the answers of the machine
 * come from a queue or from a callback at a write. In the expected texts y stands before x, so the
 * point (100, 200) reads 200,100, except on the horizontal sheet of the last test.
 */
#include "devices/binary/graphtec.h"
#include "devices/binary/silhouette.h"
#include "testing/cutter_rig.h"
#include "testing/disk.h"

#include <gtest/gtest.h>

namespace {

using namespace std::string_literals;
using Texts = std::vector<std::string>;

// "|" stands for the terminator, "~" for the escape byte.
std::string Shown(std::string bytes)
{
    // Makes the two control bytes visible, so that the expected texts need no escapes and a
    // failure can be read.
    std::ranges::replace(bytes, '\3', '|');
    std::ranges::replace(bytes, '\x1B', '~');
    return bytes;
}

// Its first sign ends the last path command, so it can be put right behind the coordinates.
const std::string trailer = "|&1,1,1|TB50,0|FO0.H||";

// Two lines that meet at a right angle, (100, 200) to (300, 200) to (300, 500). Below they read
// M200,100 and D200,300,500,300.
void AddCorner(CutterRig& rig)
{
    rig.tool().speed = 3;
    rig.tool().pressure = 12;
    rig.AddLinesInSteps({{100, 200}, {300, 200}, {300, 500}});
}

void Open(CutterRig& rig)
{
    // Puts the marks 7 inches apart in x and 9.5 in y, distances that the mark tests find again in
    // steps. A failed ASSERT leaves this function, but not the test that called it.
    rig.marks().area = {1, 0.5, 8, 10};
    ASSERT_TRUE(rig.device->OpenForControl(&rig.project, &rig.progress));
}

TEST(Gpgl, EachMachineGetsItsOwnForm)
{
    using enum CommandLanguage;
    // Speed 3 and force 12 are !3 and FX12 here, TC1,30 and TC3,12 in Gpgl, and VS3 and FS12 in
    // Hpgl.
    const std::string values = "FX12,0|!3,0|", corner = "L0|M200,100|D200,300,500,300" + trailer;
    const std::string holder = "J1|FC18|" + values + "FC18|";
    const std::string sd = "|FC18|TB99|FM1|TB50,0|FO6096|&100,100,100|";
    // The newer models get the values twice, after the first J1 and again within holder.
    const std::string newer = "FN0|FC18|TB50,0|\\0,0|Z6096,6096|J1|" + values + "L0|" + holder + corner;
    const std::string gpgl = "TC1,30|TC29,0|TC3,12|&100,100,100,^0,0,\\0,0,M200,100|D200,300|D500,300|~.C10:L0|M0,0|";
    const std::string hpgl = "VS3;FS12;PA;PU200,100;PD200,300;PD500,300;PU;";
    const std::string plain = "|TB99|FM1|TB50,0|FO3048|&100,100,100|";
    const struct {
        std::wstring_view brand;
        int32_t model;
        CommandLanguage language;
        std::string expected;
    } cases[] = {
        {L"graphtec", 5, Gpgl, gpgl},
        {L"graphtec", 5, Hpgl, "IN;LT;SP1;" + hpgl},
        {L"graphtec", 5, Custom, plain + "\\0,0|Z3048,3048|" + values + "L0|" + corner},
        {L"graphtec", 0, Custom, plain + "\\29,29|Z3017,2946|" + values + "L0|" + corner},
        {L"vinylexpress", 6, Gpgl, gpgl},
        {L"ssk", 0, Gpgl, gpgl},
        {L"ssk", 0, Hpgl, "IN;LT;SP1;FC18;" + hpgl},
        {L"ssk", 0, Custom, sd + "\\29,29|Z6065,5892|" + values + "L0|" + corner},
        {L"silhouette", 0, Custom, sd + "\\29,29|Z6065,5892|" + values + "L0|" + corner},
        {L"xyron", 0, Gpgl, sd + "\\29,29|Z6065,5892|" + values + "L0|" + corner},
        {L"silhouette_cameo", 0, Custom, sd + "\\0,0|Z6096,6096|" + values + "L0|" + corner},
        {L"silhouette_portrait", 0, Custom,
         "FN0|FC18|TB50,0|\\30,0|Z6065,5892|" + values + "L0|L0|M240,100|D240,300,540,300" + trailer},
        {L"silhouette_curio", 0, Custom, sd + "\\29,29|Z6065,5892|" + values + "L0|" + holder + corner},
        {L"silhouette_cameo3", 0, Custom, "|TG2|" + newer},
        {L"silhouette_portrait2", 0, Custom, "|TG2|" + newer},
        {L"silhouette_portrait3", 0, Custom, "|TG2|" + newer},
        {L"silhouette_cameo4", 1, Custom, "|TG1|" + newer},
    };
    for (const auto& test : cases) {
        CutterRig rig(test.brand, test.model);
        rig.settings().command_language = test.language;
        rig.settings().software_speed = true;
        // An automatic blade has a depth command of its own, the TF in the test of chained curves.
        rig.tool().auto_blade = false;
        AddCorner(rig);
        EXPECT_TRUE(rig.Cut());
        EXPECT_EQ(Shown(rig.machine.bytes), test.expected) << "case " << &test - cases;
        EXPECT_EQ(rig.progress.position, rig.progress.range);
    }
}

TEST(Gpgl, APenTurnsTheOffsetOffAndLeavesTheOwnersAlone)
{
    using enum CommandLanguage;
    for (const wchar_t* brand : {L"graphtec", L"ssk"}) {
        // Hpgl and Custom switch the offset off with FC0. The Gpgl text has no such command and
        // begins right at the &, because with software_speed off the TC commands for speed and
        // force are left out.
        for (const auto& [language, start] : {std::pair(Hpgl, "IN;LT;SP1;FC0;"), {Custom, "|FC0|TB99|"}, {Gpgl, "&"}}) {
            CutterRig rig(brand);
            rig.settings().command_language = language;
            rig.settings().software_speed = false;
            rig.tool().prompt = true;
            rig.AddLinesInSteps({{100, 200}, {300, 200}}).SetCutDrawType(CutDrawType::Draw);
            ASSERT_TRUE(rig.Cut());
            const std::string bytes = Shown(rig.machine.bytes);
            EXPECT_TRUE(bytes.starts_with(start)) << bytes;
            // FC0 stands before position 15 in both starts, so this finds a later FC that would
            // set an offset again.
            EXPECT_EQ(bytes.find("FC", 15), std::string::npos) << bytes;
        }
    }
}

TEST(Gpgl, CurvesArePointsThatEndOnTheCurvesEnd)
{
    CVX_VornCutterSettings settings;
    // Draws a straight line as a curve, with its inner points at the thirds, and counts the points
    // it becomes. The last point has to be the curve's end exactly, not just close to it.
    const auto count = [&](int32_t steps_per_inch, double length) {
        settings.steps_per_inch_x = steps_per_inch;
        CVX_VornGraphtecCommandBuilder builder(&settings);
        builder.CurveTo({0, 0}, {length / 3, 0}, {length * 2 / 3, 0}, {length, 0});
        EXPECT_EQ(builder.GetCommands()[0].points.back().x, length);
        return builder.GetCommands()[0].points.size();
    };
    // 250 steps at 254 to the inch and 500 at 508 are both 0.98 inch, so they get the same number
    // of points: the length in inches counts, not the steps. 5 steps at 508 are a hundredth of an
    // inch and become a single point.
    EXPECT_EQ(count(254, 250), 64u);
    EXPECT_EQ(count(508, 500), 64u) << "as long a curve";
    EXPECT_EQ(count(508, 5), 1u);
}

TEST(Gpgl, NewerSilhouettesChainCurvesAndSetTheDepthOnce)
{
    CutterRig rig(L"silhouette_cameo3");
    rig.tool().auto_blade = true;
    rig.tool().blade_depth = 2;
    CVX_VornObjectShape& shape = rig.AddShape();
    // Turns steps into the path's units, 96 to the inch. The added quarter is lost when the driver
    // makes whole steps, so 10.25 goes out as 10, and a small error in the conversion can't turn
    // it into 9.
    const auto at = [&](double x, double y) { return rig.FromSteps({x + 0.25, y + 0.25}) * 96; };
    shape.Path().MoveTo(at(10, 20));
    shape.Path().CurveTo(at(30, 40), at(50, 90), at(70, 80));
    shape.Path().CurveTo(at(90, 70), at(110, 120), at(130, 140));
    shape.Path().LineTo(at(200, 100));
    shape.Path().CurveTo(at(210, 130), at(220, 170), at(300, 190));
    shape.Path().EndSubpath(Ending::AsItIs);
    shape.UpdateBoundsFromPath();
    rig.AddLinesInSteps({{900, 900}, {950, 900}});
    ASSERT_TRUE(rig.Cut());
    // A curve that follows another begins with BZ1, one after a move or a line with BZ0. The curve
    // behind D100,200 comes without a terminator between them. TF3,1 stands before the first shape
    // and isn't repeated for the second.
    EXPECT_TRUE(Shown(rig.machine.bytes)
                    .ends_with("FC18|TF3,1|L0|M20,10|BZ0,20,10,40,30,90,50,80,70,0|BZ1,80,70,70,90,120,110,140,130,0|"
                               "D100,200BZ0,100,200,130,210,170,220,190,300,0|L0|M900,900|D900,950" +
                               trailer))
        << Shown(rig.machine.bytes);
}

TEST(Gpgl, CopiesRunBackAndTheMaterialAdvancesPastThem)
{
    CutterRig rig(L"graphtec", 5);
    rig.jobs.choices.end_action = EndAction::Advance;
    rig.settings().advance_distance = 1;
    // The half steps are gone before the copies are laid out. With a width of 100.5 the second
    // copy would end at x 301, but it ends at 300.
    rig.AddLinesInSteps({{100, 200}, {200.5, 300.5}});
    const JobRecord record = rig.MakeRecord();
    // Set after the record was made, the copies still count when the job starts.
    rig.jobs.copies = {.enabled = true, .across = 2, .down = 2, .column_spacing = 0, .row_spacing = 0};
    ASSERT_TRUE(rig.device->StartJob(record, &rig.progress));
    // The second row runs backwards, so it begins in the column where the first row ended: x
    // starts at 100, 200, 200 and 100. The copies reach y 400, and the advance of one inch, 254
    // steps, makes the last move 654.
    EXPECT_TRUE(
        Shown(rig.machine.bytes)
            .ends_with("M200,100|D300,200|M200,200|D300,300|M300,200|D400,300|M300,100|D400,200|~.C10:L0|M654,0|"))
        << Shown(rig.machine.bytes);
}

TEST(Gpgl, AMirroredJobStaysInItsPlace)
{
    // The corner fills x 100 to 300 and y 200 to 500 and is turned over within that box.
    // Horizontally x becomes 400 - x, so the start (100, 200) reads 200,300. Vertically y becomes
    // 700 - y, and it reads 500,100.
    for (const auto& [horizontally, expected] :
         {std::pair(true, "M200,300|D200,100,500,100"), std::pair(false, "M500,100|D500,300,200,300")}) {
        CutterRig rig(L"silhouette_cameo");
        AddCorner(rig);
        const JobRecord record = rig.MakeRecord();
        rig.jobs.choices.mirror_horizontally = horizontally;
        rig.jobs.choices.mirror_vertically = !horizontally;
        ASSERT_TRUE(rig.device->StartJob(record, &rig.progress));
        EXPECT_TRUE(Shown(rig.machine.bytes).ends_with(expected + trailer)) << Shown(rig.machine.bytes);
    }
}

TEST(Gpgl, SilhouettesAreFedInPiecesThatSuitTheConnection)
{
    for (const auto& [kind, size, pause] :
         {std::tuple(TransportKind::UsbPrinter, 300u, 20u), std::tuple(TransportKind::Bluetooth, 128u, 10u)}) {
        CutterRig rig(L"silhouette_cameo4");
        rig.machine.kind = kind;
        std::vector<Point> zigzag;
        // 100 points make a text much longer than three pieces, so the piece at index 2 is a full
        // one and not the rest.
        for (int i = 0; i < 100; i++)
            zigzag.push_back({1000.0 + 20 * i, 1000.0 + i % 2 * 50});
        rig.AddLinesInSteps(zigzag);
        ASSERT_TRUE(rig.Cut());
        EXPECT_EQ(rig.machine.writes[2].size(), size);
        EXPECT_EQ(rig.machine.times[2] - rig.machine.times[1], pause);
    }
}

TEST(Gpgl, ACancelledJobStillEnds)
{
    using enum CommandLanguage;
    for (const auto& [brand, language, end] : {std::tuple(L"graphtec", Hpgl, ";PU;"s),
                                               {L"graphtec", Gpgl, "|~.C10:L0|M"},
                                               {L"silhouette", Custom, trailer}}) {
        CutterRig rig(brand);
        rig.settings().command_language = language;
        rig.jobs.choices.end_action = EndAction::Nothing;
        rig.AddCircle({6, 6}, 5);
        // Taking 7 bytes at a time, the machine splits the job into many writes, so the
        // cancellation comes soon after 200 bytes.
        rig.machine.takes_at_once = 7;
        rig.machine.on_write = [&](std::string_view) { rig.progress.cancelled = rig.machine.bytes.size() > 200; };
        EXPECT_FALSE(rig.Cut());
        EXPECT_EQ(rig.device->error_code, DeviceError::Cancelled);
        // The limit shows that the rest of the circle is dropped, and the search below that the
        // closing commands still go out.
        EXPECT_LT(rig.machine.bytes.size(), 260u);
        EXPECT_NE(Shown(rig.machine.bytes).find(end), std::string::npos) << Shown(rig.machine.bytes);
    }
}

TEST(Gpgl, TestsAndJogs)
{
    CutterRig graphtec(L"graphtec");
    graphtec.settings().software_speed = true;
    EXPECT_TRUE(graphtec.device->TestCut(&graphtec.project));
    EXPECT_EQ(Shown(graphtec.machine.bytes), "TC1,50|TC29,0|TC3,15|&100,100,100,^0,0,\\0,0,M2032,0|M0,0|~.C10:L0|");

    CutterRig cameo(L"silhouette_cameo");
    EXPECT_TRUE(cameo.device->TestCut(&cameo.project));
    EXPECT_TRUE(Shown(cameo.machine.bytes).ends_with("FX1,0|!10,0|L0|L0|M0,500|L0|M0,0|D0,0" + trailer));
    auto& driver = cameo.driver<GpglDevice>();
    // RunTestCut fails here and succeeds after Open: it needs a device that is open for control.
    EXPECT_FALSE(driver.RunTestCut());
    cameo.machine.Forget();
    Open(cameo);
    // Speed and force come back in the text as !4 and FX9.
    driver.SetSpeed(4);
    driver.SetForce(9);
    EXPECT_TRUE(driver.JogLeft() && driver.JogStop() && driver.RunTestCut());
    // The stop is not counted as a jog.
    EXPECT_EQ(driver.GetJogCount(), 1);
    // The text has zero bytes in it, so it needs the s at its end; a plain literal would be taken
    // only up to the first of them.
    EXPECT_EQ(Shown(cameo.machine.bytes),
              "~\0\x08~\5FG|~\0\0~\5FG|FC18|!4,0|FX9,0|FJ|TB50,0|L0|M0,0|D100,100,200,0,0,0|H|FJ|"s);

    CutterRig newer(L"silhouette_portrait3");
    Open(newer);
    EXPECT_TRUE(newer.driver<GpglDevice>().JogUp());
    // This model gets the bare jog, without the ~\5 and FG that follow it on the cameo.
    EXPECT_EQ(Shown(newer.machine.bytes), "~\0\2"s);
}

TEST(GpglMarks, AGraphtecIsAskedUntilItWasBusyAndIsIdle)
{
    // The 2413 and 1778 behind TB124 are the distances between the marks, 9.5 and 7 inches at 254
    // steps.
    const std::string scan =
        "~.C10:TB99|TB57,1,1|TB59,0,0|TB50,0|TB51,247|TB52,2|TB53,6|TB54,0,0|TB55,1|TB124,2413,1778|TB99|";
    // ~.C1: asks for the state, 8 for busy and 0 for idle, and ~.C11: for the result, 2 for found.
    // In the first case the 0 at the start doesn't end the wait, as the machine hasn't been busy
    // yet; "  " and "8\3" are one answer in two pieces. In the second the machine goes from 8 to 0
    // with a result of 1, so the search has failed. A silent machine is asked twice.
    const struct {
        std::deque<std::string> replies;
        bool found;
        std::string questions;
    } cases[] = {
        {{" 0\3", " 1\3", "  ", "8\3", " 2\3", " 8\3", " 0\3"}, true, "~.C1:~.C11:~.C1:~.C11:~.C1:~.C1:"},
        {{" 8\3", " 1\3", " 0\3"}, false, "~.C1:~.C11:~.C1:"},
        {{}, false, "~.C1:~.C1:"},
    };
    for (const auto& test : cases) {
        CutterRig rig(L"graphtec", 5);
        rig.marks().size = 20;
        rig.marks().thickness = 0.5;
        Open(rig);
        rig.machine.replies = test.replies;
        EXPECT_EQ(rig.device->StartMarkScan(rig.marks(), rig.record.sheet), test.found);
        // Compares as far as the questions; what is sent after a success is left open.
        EXPECT_EQ(Shown(rig.machine.bytes).substr(0, (scan + test.questions).size()), scan + test.questions);
        EXPECT_TRUE(rig.machine.replies.empty());
    }
}

TEST(GpglMarks, ASavedJobCarriesItsScanAndLiesRelativeToTheMarks)
{
    const TemporaryFolder folder;
    CutterRig rig(L"graphtec", 5);
    rig.marks().area = {1.5, 1.5, 3.5, 4.5};
    rig.AddLines({{2, 2}, {3, 4}});
    const CVX_FilePath path(folder.Path(L"job.x"));
    rig.record.output = path;
    rig.record.mode = JobMode::PrintAndCut;
    ASSERT_TRUE(rig.Cut());
    const std::string file = Shown(ReadWholeFile(path.GetPath()).value_or(""));
    EXPECT_TRUE(file.starts_with("~.C10:TB99|")) << file;
    // Seen from the marks' corner at (1.5, 1.5), the line runs from 0.5, 0.5 to 1.5, 2.5 inches,
    // which are 127, 127 and 381, 635 at 254 steps. It is cut from its far end.
    EXPECT_NE(file.find("M635,381|D127,127|"), std::string::npos) << file;
    // The record names a file as output, so the machine gets nothing.
    EXPECT_EQ(rig.machine.bytes, "");
}

TEST(GpglMarks, SilhouettesSearchInThreeWays)
{
    // The marks are 9.5 and 7 inches apart, which is 4826 and 3556 at 508 steps.
    const std::string status = "~\5", distances = "TB23,4826,3556|" + status;
    const std::string cameo = "TB99|TB51,400|TB52,2|TB53,10|TB54,0,0|TB55,1|",
                      newer = "TB52,2|TB51,400|TB53,10|TB55,1|";
    // With Here no move is sent. The rows with M354,608 go to a start 100 steps beyond the first
    // mark, which lies at 254,508. The cameo4 names a place 100 steps before the mark, 154,408,
    // within its TB123. Without a flag the cameo is asked for its status before the search.
    const struct {
        std::wstring_view brand;
        Flags<MarkSearch> how;
        std::string expected;
    } cases[] = {
        {L"silhouette", MarkSearch::TryOthers, "!10,0|FJ|FN0|TB99|TB55,1|M354,608|" + distances},
        {L"silhouette_portrait", MarkSearch::Here, "!10,0|FJ|FN0|TB99|TB55,1|" + distances},
        {L"silhouette_cameo", MarkSearch::Here, "FN0|!10,0|" + cameo + distances},
        {L"silhouette_cameo", {}, status + "FN0|!10,0|" + cameo + "M354,608|" + distances},
        {L"silhouette_cameo3", MarkSearch::Here, "!10,0|FJ|FN0|TB99|" + newer + distances},
        {L"silhouette_cameo4", MarkSearch::TryOthers,
         "TG1|FN0|TB50,0|TB99|" + newer + "TB123,4826,3556,154,408|" + status},
    };
    for (const auto& test : cases) {
        for (const bool found : {true, false}) {
            CutterRig rig(test.brand);
            Open(rig);
            rig.machine.on_write = [&](std::string_view bytes) {
                // "23," fits both TB23 and TB123, so the answers are there once the search has
                // been sent, and not before. Of the two numbers, the one behind the blanks is 0
                // when the marks are found.
                if (bytes.find("23,") != bytes.npos)
                    rig.machine.replies = {found ? "1\3    0\3" : "0\3    1\3"};
            };
            EXPECT_EQ(rig.driver<GpglDevice>().ReadRegMarks(test.how), found);
            EXPECT_EQ(Shown(rig.machine.bytes), test.expected);
        }
    }
}

TEST(GpglMarks, ACameoTriesSevenStartsButNotOnASilentMachine)
{
    CutterRig rig(L"silhouette_cameo");
    Open(rig);
    Texts starts;
    bool answers = true;
    rig.machine.on_write = [&](std::string_view bytes) {
        if (const size_t move = bytes.find("\3M"); move != bytes.npos) {
            // Behind the terminator and the M stand the seven characters of the start.
            starts.emplace_back(bytes.substr(move + 2, 7));
            // assign takes the truth value as a count: one answer, that of a failed search, or
            // none.
            rig.machine.replies.assign(answers, "    1\3");
        }
    };
    EXPECT_FALSE(rig.driver<GpglDevice>().ReadRegMarks(MarkSearch::TryOthers));
    // The other six lie 50 or 100 steps from the first start, in one direction or in both.
    EXPECT_EQ(starts, (Texts{"354,608", "354,658", "354,708", "404,658", "404,708", "354,558", "354,508"}));
    answers = false;
    EXPECT_FALSE(rig.driver<GpglDevice>().ReadRegMarks(MarkSearch::TryOthers));
    // The second search adds a single start: after silence no other place is tried.
    EXPECT_EQ(starts.size(), 8u);
}

TEST(GpglMarks, ASilhouetteCutsFromItsFirstMark)
{
    // The first mark, at (1, 0.5), becomes the origin, so (2, 2) lies 1 inch and 1.5 inches from
    // it, 508 and 762 steps. On the horizontal sheet x stands first and y is counted from the
    // other end: 4826 - 762 is 4064.
    for (const auto& [orientation, expected] :
         {std::pair(MatOrientation::Vertical, "Z4826,3556|FX12,0|!3,0|L0|L0|M762,508|D762,1016"),
          std::pair(MatOrientation::Horizontal, "Z3556,4826|FX12,0|!3,0|L0|L0|M508,4064|D1016,4064")}) {
        CutterRig rig(L"silhouette_cameo");
        rig.SetOrientation(orientation);
        rig.tool().speed = 3;
        rig.tool().pressure = 12;
        rig.marks().area = {1, 0.5, 8, 10};
        rig.marks().shown = true;
        rig.AddLines({{2, 2}, {3, 2}});
        ASSERT_TRUE(rig.Cut());
        EXPECT_TRUE(Shown(rig.machine.bytes).ends_with(expected + trailer)) << Shown(rig.machine.bytes);
    }
}

} // namespace
