// What the program asks the user: message boxes and files; and how it lets him wait.
#include "imaging/readers/media_importer_registry.h"
#include "platform/system/cancel.h"
#include "resources/dialogs/main_window.h"
#include "resources/strings/general.h"
#include "testing/disk.h"
#include "ui/toolkit/controls/image_control.h"
#include "ui/toolkit/file_dialog.h"
#include "ui/toolkit/fixture.h"
#include "ui/toolkit/late_result.h"
#include "ui/toolkit/message_box.h"
#include "ui/toolkit/progress_hud.h"

#include <atomic>
#include <thread>

using RequestTest = ToolkitTest;

namespace {

std::wstring TextsOf(HWND window)
{
    std::wstring texts = GetWindowTextW(window);
    for (HWND child = GetWindow(window, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT)) {
        const std::wstring text = GetWindowTextW(child);
        if (!text.empty())
            texts += L"|" + text;
    }
    return texts;
}

} // namespace

TEST_F(RequestTest, MessageBoxesShowTheirOwnWords)
{
    CVX_MessageBox box{main_window, MB_YESNOCANCEL | MB_ICONWARNING, L"Continue", L"Load Mat"};
    std::wstring shown;
    WhenIdle([&] {
        shown = TextsOf(GetActiveWindow());
        EXPECT_FALSE(IsWindowEnabled(main_window));
        // Above it another one, which has the usual words.
        WhenIdle([&] {
            EXPECT_EQ(TextsOf(GetActiveWindow()), L"B|Really?|&Yes|&No");
            Press(VK_RETURN); // the second button is the default
        });
        EXPECT_EQ(ShowMessageBox({main_window, MB_YESNO}, L"B", L"Really?"), IDNO);
        EXPECT_FALSE(IsWindowEnabled(main_window));
        ClickItem(GetActiveWindow(), IDNO);
    });
    const std::wstring name(300, L'%');
    EXPECT_EQ(ShowMessageBox(box, L"100 %s", L"\"%s\" has %d pages.", name, 3), IDNO);
    EXPECT_EQ(shown, L"100 %s|\"" + name + L"\" has 3 pages.|Continue|Load Mat|Cancel");
    EXPECT_TRUE(IsWindowEnabled(main_window));
}

TEST_F(RequestTest, ErrorsComeInTheUsersLanguage)
{
    SpeakGerman();
    std::wstring shown;
    WhenIdle([&] {
        shown = TextsOf(GetActiveWindow());
        Press(VK_RETURN);
    });
    ShowErrorMessageById(main_window, text::Error, text::UnableToCreateTheTempFolder, 5);
    EXPECT_EQ(shown, L"Fehler|Der temporäre Ordner kann nicht angelegt werden: 5|OK");
}

// ---- Files ----

TEST_F(RequestTest, FileTypesHaveTheirEndings)
{
    using Patterns = std::vector<std::wstring>;
    CVX_FileFilterList filters;
    filters.AddFileType(L"*.svg");
    filters.AddFileType(L"*.jpg");
    filters.AddFilter(L"Pictures", {L"*.jpg", L"*.png"});
    filters.AddAllReadable();
    filters.AddAllFiles();
    const std::vector<FileFilter>& list = filters.GetFilters();
    ASSERT_EQ(list.size(), 5U);
    EXPECT_EQ(list[0].name, L"All Readable Files");
    EXPECT_EQ(list[0].patterns, (Patterns{L"*.svg", L"*.jpg", L"*.jpeg", L"*.png"}));
    EXPECT_EQ(list[2].name, L"JPEG (*.jpg)");
    EXPECT_EQ(list[2].patterns, (Patterns{L"*.jpg", L"*.jpeg"}));
    EXPECT_EQ(list[4].name, L"All Files (*.*)");
    EXPECT_EQ(list[4].patterns, Patterns{L"*.*"});
}

TEST_F(RequestTest, AsksForFiles)
{
    const TemporaryFolder folder;
    CVX_FileDialogParams params;
    params.several_files = true;
    NextFiles({folder.Path() + L"/a.svg", folder.Path() + L"/b.svg"});
    auto chosen = ChooseFilesToOpen(params, main_window);
    ASSERT_TRUE(chosen);
    ASSERT_EQ(chosen->paths.size(), 2U);
    EXPECT_EQ(chosen->paths[1].GetPath(), folder.Path() + L"/b.svg");
    EXPECT_TRUE(IsWindowEnabled(main_window));

    params.filters.AddFileType(L"*.svg");
    params.filters.AddFileType(L"*.png");
    NextFile(folder.Path() + L"/c.png");
    chosen = ChooseFileToSave(params, main_window);
    ASSERT_TRUE(chosen);
    EXPECT_EQ(chosen->chosen_filter, 1);
    NextFile(L"");
    EXPECT_FALSE(ChooseFileToSave(params, main_window));
    NextFile(folder.Path());
    EXPECT_EQ(ChooseFolder(params, main_window)->GetPath(), folder.Path());
}

// ---- Pictures ----

TEST_F(RequestTest, PicturesFitTheirRoom)
{
    EXPECT_EQ(FitImage({400, 200}, {200, 200}), (CVX_Rect{0, 50, 200, 150}));
    EXPECT_EQ(FitImage({100, 50}, {200, 200}), (CVX_Rect{50, 75, 150, 125}));
    EXPECT_EQ(FitImage({300, 900}, {200, 200}), (CVX_Rect{67, 0, 134, 200}));
    EXPECT_TRUE(FitImage({0, 0}, {200, 200}).IsEmpty());

    TestDialog dialog;
    dialog.CreateModeless(dialog::save_workspace::Template, main_window);
    ShowWindow(dialog.GetWindow(), SW_SHOW);
    CVX_ControlImage control;
    control.Create(dialog, ItemId(5), {0, 0, 64, 64});
    control.SetBackgroundColor(CVX_VornColor::FromColorRef(RGB(0, 0, 90)));
    CVX_Image image;
    image.Allocate(120, 60, 32);
    for (size_t i = 0; i < image.pixels.size(); i++)
        image.pixels.data()[i] = i % 4 == 1 ? 200 : i % 4 == 3 ? 255 : 0;
    std::fill_n(image.Row(59), image.Stride(), uint8_t{0}); // a transparent row
    control.SetImage(image);
    EXPECT_EQ(PixelAt(control.GetWindow(), 30, 30), RGB(0, 200, 0));
    EXPECT_EQ(PixelAt(control.GetWindow(), 30, 2), RGB(0, 0, 90));
    control.SetSize(154, 64);
    EXPECT_EQ(control.GetImageRect(), (CVX_Rect{15, 0, 135, 60}));
    EXPECT_EQ(PixelAt(control.GetWindow(), 30, 59), RGB(0, 0, 90));

    const HBITMAP white = CreateDIBSection(10, 10);
    const HDC dc = CreateCompatibleDC();
    SelectObject(dc, white);
    FillRect(dc, {0, 0, 10, 10}, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
    DeleteDC(dc);
    EXPECT_TRUE(control.SetBitmapDimmed(white));
    DeleteObject(white);
    EXPECT_FALSE(control.SetBitmapDimmed(white));
    EXPECT_EQ(PixelAt(control.GetWindow(), 75, 30), RGB(25, 25, 25));
    control.ClearImage();
    EXPECT_EQ(PixelAt(control.GetWindow(), 75, 30), RGB(0, 0, 90));
}

// ---- Waiting ----

TEST_F(RequestTest, WaitsForAWorkerThatShowsHowFarItIs)
{
    std::atomic<bool> done = false;
    std::vector<int> seen;
    EXPECT_TRUE(RunWorker({.marquee = false, .parent = main_window}, [&](CVX_ProgressHUD& window) {
        while (!GetDlgItem(GetActiveWindow(), 2214))
            std::this_thread::yield();
        EXPECT_FALSE(IsWindowEnabled(main_window));
        for (int position : {0, 40, 40, 100}) {
            window.SetPos(position);
            EXPECT_EQ(window.GetPos(), position);
            seen.push_back(static_cast<int>(SendMessageW(GetDlgItem(GetActiveWindow(), 2214), PBM_GETPOS)));
        }
        done = true;
    }));
    EXPECT_TRUE(done);
    EXPECT_EQ(seen, (std::vector<int>{0, 40, 40, 100}));
    EXPECT_TRUE(IsWindowEnabled(main_window));
}

TEST_F(RequestTest, ShortWorkFlashesNoWindow)
{
    bool was_asked = false;
    WhenIdle([&] { was_asked = true; });
    HWND active = nullptr;
    EXPECT_TRUE(RunWorker({.parent = main_window}, [&] { active = GetActiveWindow(); }));
    EXPECT_EQ(active, main_window);
    EXPECT_FALSE(was_asked);
    RunMessages();
}

TEST_F(RequestTest, OnlyACancelledWaitLeavesTheWorkToItself)
{
    for (bool can_cancel : {false, true}) {
        WaitEvent pressed;
        bool was_open = false;
        WhenIdle([&] {
            const HWND window = GetActiveWindow();
            for (const UINT meant_for_the_window_before : {VK_RETURN, VK_SPACE})
                Press(meant_for_the_window_before);
            EXPECT_TRUE(IsWindowVisible(window));
            Press(VK_ESCAPE);
            PostMessageW(window, WM_CLOSE);
            RunMessages();
            was_open = IsWindowVisible(window);
            pressed.Set();
        });
        const bool is_whole =
            RunWorker({.parent = main_window, .can_cancel = can_cancel}, [&](CVX_ProgressHUD& window) {
                pressed.Wait();
                window.SetPos(7);
            });
        EXPECT_EQ(is_whole, !can_cancel);
        EXPECT_EQ(was_open, !can_cancel);
    }
}

TEST_F(RequestTest, WorkThatNobodyAskedForMakesWayToTheUser)
{
    TestDialog window;
    int interruptions = 0;
    window.fill = [&] {
        WhenIdle([&] {
            WhenIdle([&] { ClickItem(window.GetWindow(), IDOK); });
            EXPECT_FALSE(
                RunWorker({.parent = window, .can_cancel = true, .on_interrupted = [&] { ++interruptions; }}, [&] {
                    while (!IsCancelled())
                        std::this_thread::yield();
                }));
        });
    };
    EXPECT_EQ(window.DoModal(dialog::save_workspace::Template, main_window), IDOK);
    EXPECT_EQ(interruptions, 1);
}

TEST_F(RequestTest, OfLateResultsTheNewestIsShown)
{
    TestDialog window;
    LateResult<int> result(window);
    std::vector<int> shown;
    window.fill = [&] {
        for (const int number : {1, 2, 3}) {
            const auto compute = [=] {
                while (number < 3 && !IsCancelled())
                    std::this_thread::yield();
                return number;
            };
            result.Start(compute, [&](int found) {
                shown.push_back(found);
                ClickItem(window.GetWindow(), IDOK);
            });
        }
    };
    EXPECT_EQ(window.DoModal(dialog::save_workspace::Template, main_window), IDOK);
    EXPECT_EQ(shown, std::vector{3});
}
