// No byte is lost, Cancel lifts the blade, and a failure is never called a success.

#include "../each_model.h"
#include "devices/hpgl/hpgl_device.h"
#include "foundation/app_folders.h"
#include "resources/strings/cutting.h"
#include "testing/disk.h"
#include "testing/plotter.h"

namespace {

// With a job of some 150 moves
void ForEachHpglModel(const std::function<void(CutterRig&)>& test)
{
    ForEachModel([&](CutterRig& rig) {
        if (!dynamic_cast<CVX_VornDeviceHpgl*>(rig.device.get()))
            return;
        rig.AddCircle({2, 2}, 0.5);
        rig.AddCircle({4, 2}, 0.5);
        test(rig);
    });
}

// From a driver of its own, as some remember what their last job has sent
std::string GetBytesOfWholeJob(CutterRig& rig)
{
    RecordingMachine machine;
    const auto device = rig.cutter.CreateDevice();
    machine.Attach(*device);
    JobRecord record = rig.MakeRecord();
    // A rig that saves to a file has its output set in the record. Without it the job goes to the
    // machine, which is what the saved file is compared with.
    record.output.reset();
    EXPECT_TRUE(device->StartJob(record, nullptr));
    return machine.bytes;
}

TEST(HpglSending, AMachineThatIsSlowAndThenBusyForMinutesLosesNothing)
{
    ForEachHpglModel([](CutterRig& rig) {
        uint64_t busy_until = 0;
        rig.machine.takes_at_once = 7;
        rig.machine.on_write = [&](std::string_view) {
            // The busy time is set just once, after 300 bytes. From then on nothing is taken and
            // each attempt moves the clock on by 5 seconds, so the three minutes pass in some 36
            // attempts without real waiting.
            if (!busy_until && rig.machine.bytes.size() > 300)
                busy_until = GetTickCount64() + 180'000;
            rig.machine.takes_at_once = GetTickCount64() < busy_until ? 0 : 7;
            if (rig.machine.takes_at_once == 0)
                AdvanceClock(5000);
        };
        EXPECT_TRUE(rig.Cut());
        EXPECT_EQ(rig.machine.bytes, GetBytesOfWholeJob(rig));
        EXPECT_EQ(rig.progress.position, rig.progress.range);
        EXPECT_EQ(rig.machine.finished_jobs, 1);
        EXPECT_FALSE(rig.progress.pause_enabled);
    });
}

TEST(HpglSending, APulledCableIsAnErrorEvenAtTheLastByte)
{
    ForEachHpglModel([](CutterRig& rig) {
        for (const size_t bytes : {size_t(2), size_t(300), GetBytesOfWholeJob(rig).size() - 1}) {
            rig.device = rig.cutter.CreateDevice();
            rig.machine.Attach(*rig.device);
            rig.machine.Forget();
            // The last of the three limits leaves a single byte unsent, so a driver that doesn't
            // look at the result of its final write would report success here.
            rig.machine.unplugged_after = bytes;
            EXPECT_FALSE(rig.Cut());
            EXPECT_EQ(rig.device->error_code, DeviceError::Communication);
            EXPECT_FALSE(rig.machine.is_open);
        }
    });
}

TEST(HpglSending, CancelEndsWithinASecondWithTheBladeUpAndNoCommandCutInTwo)
{
    for (const EndAction end_action : {EndAction::Rewind, EndAction::Nothing}) {
        ForEachHpglModel([&](CutterRig& rig) {
            rig.jobs.choices.end_action = end_action;
            const std::string whole = GetBytesOfWholeJob(rig);
            uint64_t cancelled_at = 0;
            rig.machine.takes_at_once = 7;
            rig.machine.on_write = [&](std::string_view) {
                // exchange() returns the old value, so the time is taken at the first request only
                // and later writes don't move it.
                if (rig.machine.bytes.size() > 300 && !rig.progress.cancelled.exchange(true))
                    cancelled_at = GetTickCount64();
            };
            EXPECT_FALSE(rig.Cut());
            EXPECT_EQ(rig.device->error_code, DeviceError::Cancelled);
            EXPECT_LT(GetTickCount64() - cancelled_at, 1000u);
            // Cancel comes just after 300 bytes, at 7 a time. That leaves some 110 for the rest of
            // the current command, lifting the blade and ending the page.
            EXPECT_LT(rig.machine.bytes.size(), 420u);

            SimulatedPlotter cancelled, complete;
            cancelled.Read(rig.machine.bytes);
            complete.Read(whole);
            EXPECT_FALSE(cancelled.blade_down);
            EXPECT_EQ(cancelled.broken_commands, 0);
            EXPECT_EQ(cancelled.page_ends, complete.page_ends);
            ASSERT_EQ(cancelled.cuts.size(), 1u);
            // What was cut has to be the beginning of the first circle: the mismatch lies at the
            // end of the shorter list, so no point differs and none was added.
            EXPECT_TRUE(std::ranges::mismatch(cancelled.cuts[0], complete.cuts[0]).in1 == cancelled.cuts[0].end());

            // Nothing of it is left for the next job.
            rig.machine.on_write = nullptr;
            // The same driver is used again on purpose. Bytes still waiting in it would come out
            // in front of the new job and make it differ from the whole one.
            rig.machine.Forget();
            rig.progress.Reset();
            EXPECT_TRUE(rig.Cut());
            EXPECT_EQ(rig.machine.bytes, whole);
        });
    }
}

TEST(HpglSending, AMachineThatTakesNothingHoldsUpCancelAndTestsUntilTheDeadline)
{
    CutterRig rig(L"quorvanta");
    rig.AddCircle({2, 2}, 0.5);
    rig.machine.takes_at_once = 0;
    uint64_t start = GetTickCount64();
    EXPECT_FALSE(rig.device->TestCut(&rig.project));
    EXPECT_EQ(rig.device->error_code, DeviceError::Communication);
    // Nothing can be cancelled in a test cut, so it waits for the full control deadline and then
    // reports a communication error.
    EXPECT_NEAR(GetTickCount64() - start, DeviceWriter::control_deadline, 50);

    // The header waits already, so Cancel has to be offered earlier than usual.
    rig.machine.on_write = [&](std::string_view) { rig.progress.cancelled = rig.progress.cancel_enabled.load(); };
    start = GetTickCount64();
    EXPECT_FALSE(rig.Cut());
    EXPECT_EQ(rig.device->error_code, DeviceError::Cancelled);
    // The commands that lift the blade can't be delivered either, so the driver tries until the
    // cancel deadline and gives up. The error is still Cancelled, as that came first.
    EXPECT_NEAR(GetTickCount64() - start, DeviceWriter::cancel_deadline, 50);
}

TEST(HpglSending, ACancelledJobIsNotHandedToAnotherProgram)
{
    CutterRig rig(L"quorvanta");
    rig.AddCircle({2, 2}, 0.5);
    rig.machine.kind = TransportKind::LocalNetwork;
    rig.machine.on_write = [&](std::string_view) { rig.progress.cancelled = rig.machine.bytes.size() > 100; };
    EXPECT_FALSE(rig.Cut());
    EXPECT_EQ(rig.machine.finished_jobs, 0);
}

TEST(HpglSending, JobsThatCannotStart)
{
    const struct {
        const wchar_t* brand;
        std::function<void(CutterRig&)> spoil;
        DeviceError error;
    } cases[] = {
        {L"quorvanta", [](CutterRig& rig) { rig.machine.is_there = false; }, DeviceError::NotFound},
        {L"quorvanta", [](CutterRig& rig) { rig.machine.opens = false; }, DeviceError::NotFound},
        {L"quorvanta", [](CutterRig& rig) { rig.page().ResetRoot(); }, DeviceError::Failed},
        {L"focusbinding", [](CutterRig& rig) { rig.settings().command_language = CommandLanguage::Gpgl; },
         DeviceError::Failed},
    };
    for (const auto& row : cases) {
        CutterRig rig(row.brand);
        rig.AddCircle({2, 2}, 0.5);
        row.spoil(rig);
        EXPECT_FALSE(rig.Cut());
        EXPECT_EQ(rig.device->error_code, row.error);
        // Not even a header may have gone out, or the machine would be left waiting in a job that
        // never comes.
        EXPECT_EQ(rig.machine.bytes, "");
    }
}

TEST(HpglSending, EachFamilyKeepsItsChunksAndPauses)
{
    const struct {
        const wchar_t* brand;
        std::vector<size_t> sizes;
        std::vector<uint64_t> pauses; // after each, and two seconds at the end
    } cases[] = {
        {L"artsign", {130}, {10}},
        {L"anagraphexpress", {64, 64, 2}, {0, 0, 10}},
        {L"foison", {64, 64, 2}, {10, 10, 10}},
        {L"summa", {64, 64, 2}, {20, 20, 20}},
        {L"knk_force", {64, 64, 2}, {20, 20, 10}},
        {L"cuyi", {32, 32, 32, 32, 2}, {10, 10, 10, 10, 0}},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(ToUtf8(row.brand));
        CutterRig rig(row.brand);
        // 130 bytes are two pieces of 64, or four of 32, and a rest of 2. The zero in the middle
        // shows that the length is counted and not found by looking for the end of a string.
        const std::string block = std::string(64, 'a') + '\0' + std::string(65, 'b');
        const JobRecord record = {.project = &rig.project,
                                  .prepared = std::make_shared<PreparedJob>(PreparedJob{{block}})};
        EXPECT_TRUE(rig.device->SendPreparedJob(record, &rig.progress));
        EXPECT_EQ(rig.machine.bytes, block);
        // Stands for the write after the last one, so that the loop can measure the pause after
        // each piece in the same way. Taking off the two seconds at the end leaves the family's
        // own pause: for foison 2010 - 2000 = 10.
        rig.machine.times.push_back(GetTickCount64() - 2000);
        ASSERT_EQ(rig.machine.writes.size(), row.sizes.size());
        for (size_t i = 0; i < row.sizes.size(); ++i) {
            EXPECT_EQ(rig.machine.writes[i].size(), row.sizes[i]);
            EXPECT_EQ(rig.machine.times[i + 1] - rig.machine.times[i], row.pauses[i]);
        }
    }
}

TEST(HpglSending, APreparedJobIsCancelledInsideABlock)
{
    CutterRig rig(L"quorvanta");
    std::string block = "IN;U0,0;";
    for (int i = 0; i < 100; ++i)
        block += "D1000,2000;";
    rig.machine.on_write = [&](std::string_view) { rig.progress.cancelled = true; };
    const JobRecord record = {.project = &rig.project,
                              .prepared = std::make_shared<PreparedJob>(PreparedJob{{block, block}})};
    EXPECT_FALSE(rig.device->SendPreparedJob(record, &rig.progress));
    EXPECT_EQ(rig.device->error_code, DeviceError::Cancelled);
    // Cancel is requested at the first write. What arrives is the 8 bytes of the start and six
    // whole commands of 11, 74 in all, then the move home with the blade up and the end of the
    // job. The rest of this block and all of the second are dropped.
    EXPECT_EQ(rig.machine.bytes, block.substr(0, 8 + 6 * 11) + "U0,0;@;");
}

TEST(HpglSending, OverBluetoothLePiecesAreSmallAndNoTailStaysBehind)
{
    CutterRig rig(L"janome");
    rig.AddCircle({2, 2}, 0.5);
    rig.machine.kind = TransportKind::BluetoothLe;
    rig.tool().speed = 100;
    ASSERT_TRUE(rig.device->OpenForControl(&rig.project));
    rig.device->JogPlusY(JogStep::Normal);
    // This command is shorter than a piece of 20 bytes. It has to go out at once and not wait for
    // more to fill the piece.
    EXPECT_TRUE(rig.machine.bytes.ends_with("U0,-50;"));

    const auto expect_job_in_pieces = [&](size_t size) {
        rig.machine.Forget();
        EXPECT_TRUE(rig.Cut());
        EXPECT_EQ(rig.machine.bytes, GetBytesOfWholeJob(rig));
        // The last piece is left out, as it holds whatever remains and may be shorter.
        for (size_t i = 0; i + 1 < rig.machine.writes.size(); ++i) {
            ASSERT_EQ(rig.machine.writes[i].size(), size);
            ASSERT_LE(rig.machine.times[i + 1] - rig.machine.times[i], 1000u);
        }
    };
    expect_job_in_pieces(20);

    GetAppFolderSet().CreateFolders();
    CVX_FilePath file;
    file.CombineFolder(L"BLE.txt", GetAppFolderSet().data);
    ASSERT_TRUE(file.WriteAll("0;99999;", true));
    // The file asks for 0 and 99999, yet the pieces are 1 byte long and at most a second apart, so
    // neither value is taken as it stands.
    expect_job_in_pieces(1);
    // The file lies in the folder that other tests use too, so it must not stay there.
    file.Delete();
}

TEST(HpglSaving, EveryModelSavesWithoutAMachine)
{
    const TemporaryFolder folder;
    const CVX_FilePath path(folder.Path(L"sign.txt"));
    ForEachHpglModel([&](CutterRig& rig) {
        if (rig.cutter.GetModelListIndex() > 0) // each file waits for the disk
            return;
        rig.machine.is_there = false;
        rig.record.output = path;
        EXPECT_TRUE(rig.Cut());
        const std::string saved = ReadWholeFile(path.GetPath()).value_or("none");
        // For this brand the machine gets an escape sequence in front of the job that the file
        // does not contain, so it is added here before comparing.
        EXPECT_EQ((rig.cutter.brand.key == L"gccicraft" ? "\x1B.R99:" : "") + saved, GetBytesOfWholeJob(rig));
        EXPECT_EQ(rig.progress.texts, std::vector<TextId>({text::Initializing, text::Saving}));
    });
}

TEST(HpglSaving, AFileThatCannotBeWrittenIsAnErrorAndTheOldOneStays)
{
    const TemporaryFolder folder;
    CutterRig rig(L"quorvanta");
    rig.AddCircle({2, 2}, 0.5);
    ASSERT_TRUE(ReplaceWholeFile(folder.Path(L"sign.plt"), "old"));
    for (const wchar_t* name : {L"missing/sign.plt", L"sign.plt"}) {
        const CVX_FilePath path(folder.Path(name));
        const FullDisk disk(100);
        rig.record.output = path;
        EXPECT_FALSE(rig.Cut());
        EXPECT_EQ(rig.device->error_code, DeviceError::Failed);
    }
    EXPECT_EQ(ReadWholeFile(folder.Path(L"sign.plt")), "old");
    // Neither attempt may leave a half-written or temporary file beside the old one.
    EXPECT_EQ(folder.Count(), 1);
    EXPECT_EQ(rig.machine.bytes, "");
}

TEST(HpglSaving, GccNamesTheFilesOfSeveralJobs)
{
    const TemporaryFolder folder;
    CutterRig rig(L"gcc", 2);
    rig.AddCircle({2, 2}, 0.5);
    JobRecord record = rig.MakeRecord();
    rig.jobs.AddJob(record.job->Clone());
    // The order matters, as the files stay in the folder: the second row repeats the first, finds
    // its name taken and gets _2. A chosen name that already ends in the job's name is kept. In
    // the last row the two dots, the slash and the line break each become an underscore, so the
    // file can't land in the parent folder.
    const std::array<const wchar_t*, 3> cases[] = {
        {L"sign.plt", L"Red", L"sign_Red.plt"},
        {L"sign.plt", L"Red", L"sign_Red_2.plt"},
        {L"Cut_J1Red.plt", L"Red", L"Cut_J1Red.plt"},
        {L"sign.plt", L"../a\n", L"sign____a_.plt"},
    };
    for (const auto& [chosen, job_name, written] : cases) {
        record.job->name = job_name;
        record.output = CVX_FilePath(folder.Path(chosen));
        EXPECT_TRUE(rig.device->StartJob(record, nullptr));
        EXPECT_TRUE(CVX_FilePath(folder.Path(written)).Exists()) << ToUtf8(written);
    }
}

} // namespace
