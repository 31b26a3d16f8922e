/*
 * Runs two device drivers, eMalto and Pazzles, against a recorded machine and compares what they
 * write with expected bytes in hexadecimal. The rig turns lines or circles into a job and starts
 * it; the machine keeps the writes with their times and answers from a queue of replies. The
 * eMalto fixture fills that queue from on_write, frame by frame, while the Pazzles rig puts its
 * two answers there beforehand. Pauses and cancellations come through the progress object, so a
 * test can bring them about from a callback in the middle of a job.
 */
#include "cutting/catalogue/model_settings.h"
#include "devices/binary/emalto.h"
#include "testing/binary_protocols.h"
#include "testing/cutter_rig.h"

#include <gtest/gtest.h>

namespace {

using Texts = std::vector<std::string>;

// uint8_t keeps bytes above 7F positive, so the shift gives an index from 0 to 15: 5E becomes 5
// and 14. The blank before the first byte is cut off at the end, and no bytes give an empty text.
std::string Hex(std::string_view bytes)
{
    std::string text;
    for (uint8_t byte : bytes)
        text += {' ', "0123456789ABCDEF"[byte >> 4], "0123456789ABCDEF"[byte & 15]};
    return text.erase(0, 1);
}

// from skips the first writes; at or beyond the end of the writes the list is empty.
Texts HexOfWrites(const RecordingMachine& machine, size_t from = 0)
{
    Texts texts;
    for (size_t i = from; i < machine.writes.size(); i++)
        texts.push_back(Hex(machine.writes[i]));
    return texts;
}

// A user who can pause. The counter goes up before the callback runs, which therefore gets 1 at
// first. By default the callback ends the pause; a test may cancel there instead.
struct PausingProgress : RecordingProgress {
    void AcknowledgePause() override { on_acknowledged(++acknowledged); }

    int acknowledged = 0;
    std::function<void(int)> on_acknowledged = [this](int) { paused = false; };
};

// ---- eMalto ----

const std::string frame = "FE FE FE 68 ", end_frame = frame + "00 0F 00 00 00 5E 00 00 00 6D 16";

struct Emalto : testing::Test, CutterRig {
    using Model = CVX_VornCutterSettings_Pembrolin;
    // The frames before the one with the path's first point, as the list in AJobFrameByFrame
    // shows.
    static constexpr size_t start_frames = 9;

    Emalto() : CutterRig(L"pembrolin")
    {
        AddLines({{1, 0}, {1, 1}});
        // The frame is already among the writes, so status_of gets 1 for the first. An empty
        // result leaves the machine silent.
        machine.on_write = [this](std::string_view) {
            if (const std::optional<char> status = status_of(machine.writes.size()))
                machine.replies.push_back(EmaltoAcknowledgements(*status));
        };
    }
    Model& model() { return static_cast<Model&>(settings()); }
    bool CutAgain()
    {
        // Empties the record, so that frames are counted from 1 again.
        machine.Forget();
        return Cut();
    }

    std::function<std::optional<char>(size_t frame)> status_of = [](size_t) { return 0x03; };
};

TEST_F(Emalto, AJobFrameByFrame)
{
    ASSERT_TRUE(Cut());
    // The byte before the closing 16 is the sum of those after 68, cut to eight bits: DD + FC + FF
    // + FF is 3D7 and goes out as D7. Numbers have four bytes, the lowest first, so DD FC FF FF is
    // -803 and 23 03 00 00 is 803, the length of the one-inch line.
    Texts expected = {"07 00 00 00 07 16",
                      "00 00 00 00 00 00 00 00 00 00 16",
                      "0E 0E 16",
                      "0A 0A 16",
                      "01 00 00 00 00 00 00 00 00 01 16",
                      "00 20 00 00 00 00 00 00 00 20 16",
                      "0A 0A 16",
                      "00 92 24 00 00 00 00 00 00 B6 16",
                      "0C 0C 16",
                      "00 DD FC FF FF 00 00 00 00 D7 16",
                      "01 DD FC FF FF 00 00 00 00 D8 16",
                      "01 DD FC FF FF 23 03 00 00 FE 16",
                      "00 0F 00 00 00 5E 00 00 00 6D 16"};
    for (std::string& text : expected)
        text = frame + text;
    EXPECT_EQ(HexOfWrites(machine), expected);
    EXPECT_EQ(machine.times[10] - machine.times[9], 150u);
    EXPECT_EQ(device->port_settings->baud, 115200);

    // Over the network the first frame falls away, and the job succeeds though nothing answers.
    machine.kind = TransportKind::LocalNetwork;
    machine.on_write = nullptr;
    ASSERT_TRUE(CutAgain());
    EXPECT_EQ(machine.writes, Texts(expected.begin() + 1, expected.end()));
}

TEST_F(Emalto, CurvesAreArcsAndThePenHasItsOwnCodes)
{
    // 96 units come out as 803, or 23 03, like the inch in the job above.
    EXPECT_EQ(BuildArcFrame({96, 0}, {0, 96}, true, EmaltoTool::Pen),
              frame + "12 00 00 00 00 23 03 00 00 23 03 00 00 00 00 00 00 5E 16");
    AddCircle({4, 4}, 2);
    for (const auto& [mode, arc] : {std::pair(Model::CutDrawMode::CutAll, 0x02), {Model::CutDrawMode::DrawAll, 0x12}}) {
        model().cut_draw_mode = mode;
        ASSERT_TRUE(CutAgain());
        // Fewer than 32 frames, at least 8 of them arcs, show that the circle isn't sent as many
        // short lines. Byte 4 is the code behind the four bytes of frame, and & ~1 lets 02 and 03,
        // or 12 and 13, count alike.
        EXPECT_LT(machine.writes.size(), 32u);
        EXPECT_GE(std::ranges::count_if(machine.writes, [code = arc](auto& bytes) { return (bytes[4] & ~1) == code; }),
                  8);
    }
}

TEST_F(Emalto, WhatTheMachineReportsEndsTheJob)
{
    // frame is the number, from 1, of the frame that gets this status, while the others get 0; an
    // empty status is silence. The same 0x10 is a failure of communication at frame 1 and a paper
    // jam at frame 10.
    const struct {
        size_t frame;
        std::optional<char> status;
        DeviceError error;
    } cases[] = {
        {1, {}, DeviceError::Communication},  {1, 0x10, DeviceError::Communication},
        {3, 0x2F, DeviceError::NoPaper},      {10, 0x10, DeviceError::PaperJam},
        {11, 0x30, DeviceError::PaperUsedUp}, {13, 0x40, DeviceError::TrolleyHitWall},
        {11, {}, DeviceError::Communication},
    };
    for (const auto& test : cases) {
        status_of = [&](size_t number) { return number == test.frame ? test.status : '\0'; };
        EXPECT_FALSE(CutAgain());
        EXPECT_EQ(device->error_code, test.error) << "case " << &test - cases;
        // Nothing is sent after the bad answer.
        EXPECT_EQ(machine.writes.size(), test.frame);
        EXPECT_FALSE(machine.is_open);
    }
    status_of = [](size_t number) { return number > start_frames ? 0x20 : 0; }; // the tray is empty since it was fed
    EXPECT_TRUE(CutAgain());
    EXPECT_EQ(machine.writes.size(), 13u);
    model().paper_mode = Model::PaperMode::Roll; // has no tray to check
    status_of = [](size_t number) { return number == 3 ? 0x20 : 0; };
    EXPECT_TRUE(CutAgain());
}

TEST_F(Emalto, PausesAndCancels)
{
    PausingProgress user;
    user.paused = true;
    // The first acknowledgement already ends the pause, so the second one comes after that.
    EXPECT_TRUE(device->StartJob(MakeRecord(), &user));
    EXPECT_EQ(user.acknowledged, 2);

    // This is an assignment: from frame 11 on the job is cancelled, and the same truth value
    // serves as the status.
    status_of = [&](size_t number) { return progress.cancelled = number > start_frames + 1; };
    EXPECT_FALSE(CutAgain());
    EXPECT_EQ(device->error_code, DeviceError::Cancelled);
    // Frame 11 is still part of the job; the one frame after it closes the job in order.
    EXPECT_EQ(HexOfWrites(machine, start_frames + 2), Texts{end_frame});

    EXPECT_FALSE(CutAgain()); // cancelled before it began: no paper is fed
    EXPECT_EQ(machine.bytes, "");
}

TEST_F(Emalto, APhonesFramesAreCheckedFirst)
{
    MakeRecord();
    // A single digit, letters beyond F and a sign are refused, while small letters pass. The frame
    // before the text is sound in all four cases, so empty bytes prove that the whole job is
    // checked before its first frame goes out.
    for (const char* text : {"FE F", "FE XY", "FE -1", "fe 0A"}) {
        record.prepared = std::make_shared<PreparedJob>(PreparedJob{{end_frame, text}});
        const bool sound = text == std::string("fe 0A");
        EXPECT_EQ(device->SendPreparedJob(record, &progress), sound) << text;
        EXPECT_EQ(Hex(machine.bytes), sound ? end_frame + " FE 0A" : "");
    }
}

// ---- Pazzles ----

struct PazzlesRig : CutterRig {
    explicit PazzlesRig(std::wstring_view brand = L"pazzles") : CutterRig(brand)
    {
        tool().speed = 3;
        tool().pressure = 20;
        tool().offset = tool().overcut = 0;
        // The two answers that a job uses up.
        machine.replies = {"a", "b"};
    }
    void AddZigzag(int points)
    {
        std::vector<Point> zigzag;
        // x climbs by 16 from 256, and y swings between 512 and 768.
        for (int i = 0; i < points; i++)
            zigzag.push_back({256.0 + 16 * i, 512.0 + i % 2 * 256});
        AddLinesInSteps(zigzag);
    }
};

const Texts pazzles_end = {"02 10 00 00 00 00", "00 38"};

TEST(Pazzles, AJobMessageByMessage)
{
    for (const wchar_t* brand : {L"pazzles", L"pazzlesvue"}) {
        PazzlesRig rig(brand);
        rig.AddZigzag(3);
        ASSERT_TRUE(rig.Cut());
        EXPECT_EQ(rig.machine.writes[0], "IN;PZINSPV1.0;BJ");
        // Pressure 20 is the 14 behind 28, and speed 3 stands behind 20. Coordinates have two
        // bytes, the lower first: 00 01 00 02 is 256, 512. The 04 before 18 counts the coordinates
        // in the block behind it, x and y for each of the two points left.
        EXPECT_EQ(HexOfWrites(rig.machine, 1),
                  (Texts{"01 28 14 00", "01 20 03 00", "02 10 00 01 00 02", "02 10 00 01 00 02", "04 18",
                         "10 01 00 03 20 01 00 02", pazzles_end[0], pazzles_end[1]}));
        EXPECT_TRUE(rig.machine.replies.empty());
        EXPECT_EQ(rig.progress.position, rig.progress.range);
    }
}

TEST(Pazzles, PointsGoInBlocksWithTheirPauses)
{
    PazzlesRig rig;
    rig.AddZigzag(41);
    ASSERT_TRUE(rig.Cut());
    const Texts writes = HexOfWrites(rig.machine);
    // The first of the 41 points is a move, which leaves 40. A block takes 32 of them, which are
    // 64 coordinates (hexadecimal 40) in 128 bytes; the other 8 points make 16 coordinates,
    // hexadecimal 10.
    EXPECT_EQ(writes[5] + ", " + writes[7], "40 18, 10 18");
    EXPECT_EQ(rig.machine.writes[6].size(), 128u);
    EXPECT_EQ(rig.machine.times[6] - rig.machine.times[5], 50u);
    EXPECT_EQ(rig.machine.times[7] - rig.machine.times[6], 120u);
}

TEST(Pazzles, NothingIsSentOfAJobBeyondSixteenBits)
{
    PazzlesRig rig;
    // 70000 is beyond 65535, the most that two bytes hold. Not even the opening text goes out, so
    // the size is checked first.
    rig.AddLinesInSteps({{100, 100}, {100, 70000}});
    EXPECT_FALSE(rig.Cut());
    EXPECT_EQ(rig.device->error_code, DeviceError::TooLarge);
    EXPECT_EQ(rig.machine.bytes, "");
}

TEST(Pazzles, TheMachineIsPausedResumedAndAborted)
{
    for (const bool cancels : {false, true}) {
        PazzlesRig rig;
        rig.AddZigzag(3);
        PausingProgress user;
        user.paused = true;
        // This user cancels during the pause instead of ending it.
        if (cancels)
            user.on_acknowledged = [&](int) { user.cancelled = true; };
        EXPECT_EQ(rig.device->StartJob(rig.MakeRecord(), &user), !cancels);
        // The job's own bytes end with 38. One 16 follows for the pause, then another to resume,
        // or 18 18 to abort.
        EXPECT_EQ(Hex(rig.machine.bytes.substr(rig.machine.bytes.find("\x38"))), cancels ? "38 16 18 18" : "38 16 16");
    }

    PazzlesRig rig;
    rig.AddZigzag(200);
    rig.machine.on_write = [&](std::string_view bytes) {
        // Cancels when the first full block is announced. The "or" keeps the job cancelled at
        // later writes, which carry other bytes.
        rig.progress.cancelled = rig.progress.cancelled || bytes == "\x40\x18";
    };
    EXPECT_FALSE(rig.Cut());
    EXPECT_EQ(rig.device->error_code, DeviceError::Cancelled);
    EXPECT_EQ(rig.machine.writes[6].size(), 128u); // the block that was begun
    EXPECT_EQ(HexOfWrites(rig.machine, 7), (Texts{"16", "18", "18"}));
}

TEST(Pazzles, ATestNeedsBothAnswers)
{
    PazzlesRig rig;
    EXPECT_TRUE(rig.device->TestCut(&rig.project));
    // The test cut has values of its own, 1 and 4, not the rig's 20 and 3. F4 01 is 500.
    EXPECT_EQ(HexOfWrites(rig.machine, 1),
              (Texts{"01 28 01 00", "01 20 04 00", "02 10 F4 01 00 00", pazzles_end[0], pazzles_end[1]}));
    // With one answer in the queue, the wait for the second fails.
    rig.machine.replies = {"a"};
    EXPECT_FALSE(rig.device->TestCut(&rig.project));
    EXPECT_EQ(rig.device->error_code, DeviceError::NoAnswer);
}

TEST(Pazzles, TheVueIsToldOfTheSheetAndItsMark)
{
    PazzlesRig rig(L"pazzlesvue");
    rig.project.SetMatSize(12, 10);
    rig.SetOrientation(MatOrientation::Vertical);
    // At 1001 steps the mat's 10 and 12 inches are 10010 and 12012. The mark lies at 4 and 2
    // inches; it goes out as 6006, the 6 inches that 4 leaves of 10, and 2002.
    rig.settings().SetStepsPerInch(1001);
    rig.marks().shown = true;
    rig.marks().expected.top_left = {4 * 96, 2 * 96};
    rig.AddZigzag(2);
    ASSERT_TRUE(rig.Cut());
    EXPECT_EQ(Hex(rig.machine.writes[3]), "02 78 1A 27 EC 2E");       // 10010, 12012
    EXPECT_EQ(Hex(rig.machine.writes[4]), "03 88 02 00 76 17 D2 07"); // 6006, 2002
    EXPECT_EQ(rig.settings().port_settings.in_pipe, 0x82);
}

} // namespace
