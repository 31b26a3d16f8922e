#include "document/pictures/image_object.h"
#include "formats/native/auto_save.h"
#include "formats/native/documents.h"
#include "foundation/user_folders.h"
#include "foundation/xml/reader.h"
#include "imaging/readers/media_importer_registry.h"

#include <atomic>
#include <csignal>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

constexpr int CrashedCopy = 999'999;

// A copy of the program that no longer runs, with one project
struct Snapshots : Documents {
    Snapshots()
    {
        RegisterMediaImporters();
        EXPECT_TRUE(CreateProductTempFolder());
        std::filesystem::create_directories(NativePath(GetProjectFolder().GetPath()));
        auto_save.Init(GetProjectFolder());
    }
    ~Snapshots() override { std::filesystem::remove_all(NativePath(GetUndoRoot().GetPath())); }

    static CVX_FilePath GetProjectFolder(int number = 1)
    {
        return CVX_FilePath(GetUndoRoot().GetPath() + Format(L"/%d/%d", CrashedCopy, number));
    }

    CVX_VornPage& AddPage() { return project.AddPage(std::make_unique<CVX_VornPage>(project)); }

    CVX_VornObjectImage& AddPicture()
    {
        CVX_Image picture;
        picture.Allocate(40, 20, 24);
        std::ranges::fill(picture.pixels, uint8_t(200));
        auto& image = Add<CVX_VornObjectImage>(root);
        EXPECT_TRUE(image.SetPicture(picture, WriteSideFiles | TakePictureSize));
        return image;
    }

    // What is left of it at the next start. None when there is nothing.
    std::unique_ptr<Opened> Recover()
    {
        CVX_FilePathList found;
        if (!CVX_VornAutoSave::FindFiles(found) || found.size() != 1 || !SaveBackupCopy(found[0], file))
            return nullptr;
        return std::make_unique<Opened>(file);
    }

    CVX_VornAutoSave auto_save;
};

} // namespace

TEST_F(Snapshots, BringProjectsBack)
{
    const CVX_VornObjectImage& image = AddPicture();
    Add(AddPage().Root(), MakeCircle(3, 3, 1));
    project.Pages()[1]->SetName(L"Zwei & drei");
    project.title = L"Zug & Wagen";
    project.info.title = L"Title";
    project.info.help_type = ProjectHelpType::Text;
    project.info.help_text = L"Fold it.";
    project.SetMatSizeRaw(9000, 7000);
    ASSERT_TRUE(auto_save.Save(project, CVX_VornAutoSave::AllPages));
    EXPECT_EQ(ReadProjectName(CVX_FilePath(GetProjectFolder().GetPath() + L"/_vornauto_0")), L"Zug & Wagen");

    const std::unique_ptr<Opened> recovered = Recover();
    ASSERT_TRUE(recovered);
    ASSERT_TRUE(recovered->succeeded);
    ASSERT_EQ(recovered->project.Pages().size(), 2u);
    EXPECT_EQ(recovered->Page(1).GetName(), L"Zwei & drei");
    ExpectBounds(*recovered->Page(1).Root().GetChild(0), {2, 2, 4, 4});
    EXPECT_EQ(recovered->project.info.title, L"Title");
    EXPECT_EQ(recovered->project.info.help_text, L"Fold it.");
    EXPECT_EQ(recovered->project.mat_wu, 9000);
    CVX_Image found;
    ASSERT_TRUE(dynamic_cast<CVX_VornObjectImage&>(*recovered->Object()).LoadImage(found));
    EXPECT_EQ(found.width, 40);
    EXPECT_TRUE(image.side_file.Exists()); // other projects may show it
    EXPECT_FALSE(GetProjectFolder().Exists());
    EXPECT_FALSE(CVX_FilePath(GetProjectFolder().GetFolder()).Exists());
}

TEST_F(Snapshots, WriteWhatChanged)
{
    CVX_VornPage& second = AddPage();
    CVX_VornPage& third = AddPage();
    ASSERT_TRUE(auto_save.Save(project, CVX_VornAutoSave::AllPages));
    const auto file_of = [](const CVX_VornPage& which) {
        return CVX_FilePath(GetProjectFolder().GetPath() + Format(L"/_vornpage_%d", which.GetId()));
    };
    for (const auto& each : project.Pages())
        ASSERT_TRUE(file_of(*each).WriteAll("old", true));

    project.SetCurrentPage(&second);
    auto_save.NoteEdit(third.GetId());
    ASSERT_TRUE(auto_save.Save(project, CVX_VornAutoSave::CurrentPage));
    EXPECT_EQ(file_of(page).ReadAll(), "old");
    EXPECT_NE(file_of(second).ReadAll(), "old");
    EXPECT_NE(file_of(third).ReadAll(), "old");

    // One page goes and another comes: their number is the same.
    project.DeletePage(&third, nullptr);
    Add(AddPage().Root(), MakeCircle(3, 3, 1));
    ASSERT_TRUE(auto_save.Save(project, CVX_VornAutoSave::CurrentPage));
    file_of(page).Delete();
    const std::unique_ptr<Opened> recovered = Recover();
    ASSERT_TRUE(recovered);
    ASSERT_EQ(recovered->project.Pages().size(), 2u); // the first is missing
    EXPECT_EQ(recovered->Page(1).Root().Children().size(), 1u);
}

TEST_F(Snapshots, AreTakenAtOnceAndWrittenInTheBackground)
{
    Add(root, MakeCircle(3, 3, 1));
    auto_save.StartSave(project, CVX_VornAutoSave::CurrentPage);
    Add(root, MakeCircle(3, 3, 1));
    auto_save.NoteEdit(page.GetId());
    while (auto_save.IsWriting())
        usleep(1000);
    EXPECT_TRUE(auto_save.IsDue() && !auto_save.HasFailed());
    EXPECT_EQ(Recover()->Page().Root().Children().size(), 1u);

    const FullDisk disk(500);
    auto_save.StartSave(project, CVX_VornAutoSave::CurrentPage);
    while (auto_save.IsWriting())
        usleep(1000);
    EXPECT_TRUE(auto_save.IsDue() && auto_save.HasFailed());
}

TEST_F(Snapshots, AreWrittenWhileAThreadDeletesObjects)
{
    struct SlowObserver : CVX_ObjectObserver {
        void OnObjectDeleted(const CVX_VornObject&) override { usleep(1000); }
    };
    std::atomic<bool> goes_on = true;
    std::thread worker([&] {
        const SlowObserver observer;
        while (goes_on) {
            MakeCircle(3, 3, 1);
            usleep(300);
        }
    });
#ifdef __SANITIZE_ADDRESS__
    constexpr int may_fail = 5; // the sanitizer's allocator has a lock of its own
#else
    constexpr int may_fail = 0;
#endif
    Apart::patience = std::chrono::seconds(1);
    int failures = 0;
    for (int attempt = 0; attempt < 10; ++attempt) {
        auto_save.StartSave(project, CVX_VornAutoSave::CurrentPage);
        while (auto_save.IsWriting())
            usleep(1000);
        failures += auto_save.IsDue();
    }
    Apart::patience = std::chrono::seconds(10);
    EXPECT_LE(failures, may_fail);
    goes_on = false;
    worker.join();
}

TEST_F(Snapshots, FailuresLoseNothing)
{
    Add(root, MakeCircle(3, 3, 1));
    const CVX_FilePath picture = AddPicture().side_file;
    ASSERT_TRUE(auto_save.Save(project, CVX_VornAutoSave::AllPages));
    for (int i = 0; i < 20; ++i)
        Add(root, MakeCircle(3, 3, 1));
    CVX_FilePathList found;
    {
        const FullDisk disk(500);
        EXPECT_FALSE(auto_save.Save(project, CVX_VornAutoSave::CurrentPage));
        ASSERT_TRUE(CVX_VornAutoSave::FindFiles(found));
        EXPECT_FALSE(SaveBackupCopy(found[0], file));
        EXPECT_FALSE(file.Exists());
    }
    picture.Delete(); // costs no more than itself
    const std::unique_ptr<Opened> recovered = Recover();
    ASSERT_TRUE(recovered);
    EXPECT_EQ(recovered->Root().Children().size(), 2u);
}

TEST_F(Snapshots, ACrashWhileSavingLosesNothing)
{
    for (int i = 0; i < 200; ++i)
        Add(root, MakeCircle(3, 3, 1));
    ASSERT_TRUE(auto_save.Save(project, CVX_VornAutoSave::AllPages));
    for (int attempt = 0; attempt < 20; ++attempt) {
        const pid_t child = fork();
        if (child == 0) {
            for (;;) {
                Add(root, MakeCircle(3, 3, 1));
                auto_save.Save(project, CVX_VornAutoSave::CurrentPage);
            }
        }
        usleep(1000 + 1700 * attempt);
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        CVX_XmlReader reader;
        ASSERT_TRUE(reader.Open(CVX_FilePath(GetProjectFolder().GetPath() + Format(L"/_vornpage_%d", page.GetId()))));
    }
    const std::unique_ptr<Opened> recovered = Recover();
    ASSERT_TRUE(recovered);
    EXPECT_GE(recovered->Root().Children().size(), 200u);
}

TEST_F(Snapshots, AreFoundWhenTheirProgramIsGone)
{
    CVX_FilePathList found;
    const CVX_FilePath own(GetUndoRoot().GetPath() + Format(L"/%d/1", GetInstanceNumber()));
    std::filesystem::create_directories(NativePath(own.GetPath()));
    CVX_VornAutoSave running;
    running.Init(own);
    ASSERT_TRUE(running.Save(project, CVX_VornAutoSave::AllPages));
    std::filesystem::create_directories(NativePath(GetProjectFolder(2).GetPath()));
    ASSERT_TRUE(CVX_FilePath(GetProjectFolder(2).GetPath() + L"/.new-a8Gz1k").WriteAll("cut", true));
    EXPECT_FALSE(CVX_VornAutoSave::FindFiles(found)); // not those of a copy that runs
    EXPECT_TRUE(own.Exists());
    EXPECT_FALSE(CVX_FilePath(GetProjectFolder().GetFolder()).Exists()); // there was nothing in it

    running.Clear();
    CVX_FilePathList left;
    own.ListFolder(left);
    EXPECT_TRUE(left.empty());
}
