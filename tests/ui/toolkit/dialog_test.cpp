/*
 * Runs dialogs through their whole life: opening, modal loops, commands, reports from controls,
 * embedding, placing and the loss of their windows. A modal call returns only when the dialog has
 * ended, so each test queues its input first and the queued function runs inside that loop. Checks
 * on the state during the run therefore stand in the queued function, and checks on the result
 * after the call. Dialog objects outlive their windows and may be opened again, with the fill
 * function attaching the controls anew each time.
 */
#include "foundation/file_path.h"
#include "resources/dialogs/main_window.h"
#include "resources/dialogs/tool_options.h"
#include "ui/toolkit/control_anchors.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/edit_box.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/toolkit/fixture.h"

#include <algorithm>
#include <memory>

using DialogTest = ToolkitTest;

namespace {

// "Save Workspace": a name, OK and Cancel.
constexpr DialogId save_workspace = dialog::save_workspace::Template, no_such_dialog{4711};
constexpr int name_box = 1158;

} // namespace

// OK asks for the data and leaves the dialog open when the check fails, so "Even" is refused and
// "Evening" ends it. Escape ends with IDCANCEL without needing good data. Closing the window gives
// 0, and a template that does not exist gives -1.
TEST_F(DialogTest, EndsWithOkOnceTheDataAreGoodAndWithCancelAtAnyTime)
{
    TestDialog dialog;
    CVX_ControlEditBox name;
    dialog.fill = [&] { EXPECT_TRUE(name.Attach(ItemId(name_box), dialog)); };
    dialog.check = [&] { return name.GetText() == L"Evening"; };
    WhenIdle([&] {
        // The owner is disabled only while the loop runs, which can be seen only from in here.
        EXPECT_FALSE(IsWindowEnabled(main_window));
        Type(L"Even");
        Press(VK_RETURN);
        EXPECT_TRUE(dialog.IsModal());
        Type(L"ing");
        Press(VK_RETURN);
    });
    EXPECT_EQ(dialog.DoModal(save_workspace, main_window), IDOK);
    EXPECT_EQ(dialog.GetModalResult(), IDOK);
    EXPECT_TRUE(IsWindowEnabled(main_window));

    WhenIdle([] { Press(VK_ESCAPE); });
    EXPECT_EQ(dialog.DoModal(save_workspace, main_window), IDCANCEL);

    WhenIdle([&] { PostMessageW(dialog.GetWindow(), WM_CLOSE); });
    EXPECT_EQ(dialog.DoModal(save_workspace, main_window), 0);
    EXPECT_EQ(dialog.GetWindow(), nullptr);
    EXPECT_EQ(dialog.DoModal(no_such_dialog, main_window), -1);
}

// The handler runs after the owner has been enabled again and the result is known, but before the
// modal call returns. That call must therefore not touch the object afterwards and has to return a
// result it keeps for itself.
TEST_F(DialogTest, TheCloseHandlerMayDeleteTheDialog)
{
    auto dialog = std::make_unique<TestDialog>();
    int ended_with = 0;
    WhenIdle([&] { Press(VK_RETURN); });
    const int result = dialog->DoModal(save_workspace, main_window, [&](CVX_Dialog* ended) {
        ended_with = ended->GetModalResult();
        EXPECT_TRUE(IsWindowEnabled(main_window));
        dialog.reset();
    });
    EXPECT_EQ(result, IDOK);
    EXPECT_EQ(ended_with, IDOK);

    // Only the handler of this run is called.
    TestDialog again;
    int calls = 0;
    // Destroying the window ends the loop without calling the handler. The second run, which names
    // none, must not find the one left from the first.
    WhenIdle([&] { again.DestroyWindow(); });
    again.DoModal(save_workspace, main_window, [&](CVX_Dialog*) { calls++; });
    WhenIdle([] { Press(VK_ESCAPE); });
    again.DoModal(save_workspace, main_window);
    EXPECT_EQ(calls, 0);
}

// The panel is disabled while the dialog is open, yet its OK button has to be painted in the same
// color as before. The color is taken beforehand from the enabled button and compared after a
// forced repaint.
TEST_F(DialogTest, WhatLiesBelowAModalDialogKeepsItsLook)
{
    TestDialog panel, dialog;
    panel.CreateModeless(save_workspace, nullptr);
    ShowWindow(panel.GetWindow(), SW_SHOW);
    const HWND ok = GetDlgItem(panel.GetWindow(), IDOK);
    const COLORREF color = PixelAt(ok, 5, 5);
    WhenIdle([&] {
        EXPECT_FALSE(IsWindowEnabled(panel.GetWindow()));
        InvalidateRect(ok);
        EXPECT_EQ(PixelAt(ok, 5, 5), color);
        // Had the click been taken, it would have ended the panel, which must still have its
        // window at the end.
        Click(ok); // takes nothing
        Press(VK_ESCAPE);
    });
    EXPECT_EQ(dialog.DoModal(save_workspace, panel.GetWindow()), IDCANCEL);
    EXPECT_TRUE(panel.GetWindow());
}

// Ending a dialog enables only what that dialog had disabled. After the inner one the outer one is
// usable again, while the main window stays disabled until the outer one ends too.
TEST_F(DialogTest, AnInnerDialogLeavesTheOthersDisabled)
{
    TestDialog outer, inner;
    WhenIdle([&] {
        // Queued before the inner dialog opens, since its modal call does not return until Escape
        // has ended it.
        WhenIdle([] { Press(VK_ESCAPE); });
        inner.DoModal(save_workspace, outer.GetWindow());
        EXPECT_TRUE(IsWindowEnabled(outer.GetWindow()));
        EXPECT_FALSE(IsWindowEnabled(main_window));
        Press(VK_ESCAPE);
    });
    outer.DoModal(save_workspace, main_window);
    EXPECT_TRUE(IsWindowEnabled(main_window));
}

// The language is looked up whenever a dialog is created, so each title needs a new dialog. Once
// the language module is freed, the built-in texts are used again.
TEST_F(DialogTest, SpeaksTheLanguageOfTheUserAndItsOwnWhereThatIsMissing)
{
    const auto title = [&] {
        TestDialog dialog;
        EXPECT_TRUE(dialog.CreateModeless(save_workspace, main_window));
        return GetWindowTextW(dialog.GetWindow());
    };
    EXPECT_EQ(title(), L"Save Workspace");
    SpeakGerman();
    EXPECT_EQ(title(), L"Arbeitsbereich speichern");
    FreeResourceModule();
    EXPECT_EQ(title(), L"Save Workspace");
}

// An edit box reports when it loses the focus, not with each character. A report by a control
// itself is posted, not sent, so it reaches the dialog only when messages are run.
TEST_F(DialogTest, HearsOfNewValues)
{
    TestDialog dialog;
    CVX_ControlEditBox name;
    CVX_ControlStaticText plain;
    dialog.fill = [&] {
        name.Attach(ItemId(name_box), dialog);
        plain.Create(dialog, ItemId(1012), {0, 0, 10, 10}, L"");
    };
    dialog.CreateModeless(save_workspace, main_window);
    ShowWindow(dialog.GetWindow(), SW_SHOW);
    Type(L"a");
    EXPECT_EQ(dialog.changed, std::vector<int>());
    Press(VK_TAB); // an edit box that loses the focus
    EXPECT_EQ(dialog.changed, std::vector<int>{name_box});
    plain.NotifyParent(5);
    EXPECT_EQ(dialog.changed.size(), 1U); // not before the current message is done
    RunMessages();
    EXPECT_EQ(dialog.changed.back(), 1012);
}

// Files arrive one call each, sorted by name and not in the order dropped: A.png comes before
// b.svg although it was given second. The position is the same for all of them.
TEST_F(DialogTest, TakesDroppedFilesByName)
{
    struct : TestDialog {
        std::vector<std::wstring> names;
        void OnDropFile(const CVX_FilePath& file, int x, int y) override
        {
            EXPECT_EQ(x, 5);
            EXPECT_EQ(y, 7);
            names.push_back(file.GetFileName());
        }
    } dialog;
    dialog.CreateModeless(save_workspace, main_window);
    const HWND window = dialog.GetWindow();
    // Without this style the window does not accept dropped files.
    SetWindowLongPtrW(window, GWL_EXSTYLE, GetWindowLongPtrW(window, GWL_EXSTYLE) | WS_EX_ACCEPTFILES);
    ShowWindow(window, SW_SHOW);
    // A name of 5000 letters plus ".pdf" has 5004 characters, far beyond the usual path limit, and
    // must not be cut.
    DropFiles(window, 5, 7, {L"/home/b.svg", L"/home/A.png", L"/home/" + std::wstring(5000, L'c') + L".pdf"});
    ASSERT_EQ(dialog.names.size(), 3U);
    EXPECT_EQ(dialog.names[0], L"A.png");
    EXPECT_EQ(dialog.names[1], L"b.svg");
    EXPECT_EQ(dialog.names[2].size(), 5004U);
}

// Embedding shows the panel and gives it the size of its frame; taking it out only hides it. The
// same object can then be created again at a given place, in client coordinates of the frame.
TEST_F(DialogTest, PanelsAreEmbeddedAndPutAside)
{
    TestDialog frame, panel;
    frame.CreateModeless(save_workspace, main_window);
    ShowWindow(frame.GetWindow(), SW_SHOW);
    ASSERT_TRUE(panel.CreateChild(dialog::star_options::Template, nullptr, frame, false));
    EXPECT_FALSE(IsWindowVisible(panel.GetWindow()));
    frame.EmbedChild(panel);
    EXPECT_TRUE(IsWindowVisible(panel.GetWindow()));
    EXPECT_EQ(panel.GetSize(), frame.GetSize());
    panel.Unembed();
    EXPECT_FALSE(IsWindowVisible(panel.GetWindow()));

    const CVX_Rect place{3, 4, 103, 44};
    ASSERT_TRUE(panel.CreateChild(dialog::star_options::Template, &place, frame, true));
    EXPECT_EQ(ScreenToClient(frame.GetWindow(), GetWindowRect(panel.GetWindow())), place);
    // Returns the rectangle of a placeholder control and removes that control, so something else
    // can be put there.
    const CVX_Rect box = panel.TakePlace(ItemId(1933));
    EXPECT_GT(box.Width(), 20);
    EXPECT_FALSE(GetDlgItem(panel.GetWindow(), 1933));
}

// Half of the window's own 200 by 100 is taken off the middle of the client area, hence 100 and
// 50.
TEST_F(DialogTest, PlacesItself)
{
    TestDialog dialog;
    dialog.CreateModeless(save_workspace, main_window);
    const HWND window = dialog.GetWindow();
    MoveWindow(window, 0, 0, 200, 100);
    dialog.CenterInWindow(main_window);
    const CVX_Rect around = ClientToScreen(main_window, GetClientRect(main_window));
    EXPECT_EQ(GetWindowRect(window).left, around.left + around.Width() / 2 - 100);
    EXPECT_EQ(GetWindowRect(window).top, around.top + around.Height() / 2 - 50);

    MONITORINFO monitor;
    GetMonitorInfoW(MonitorFromPoint({}, MONITOR_DEFAULTTOPRIMARY), monitor);
    const CVX_Rect far_away{9000, -800, 9300, -600};
    // A rectangle outside the work area is moved to the nearest edges without changing its size of
    // 300 by 200: to the right edge, since 9000 is too far, and to the top, since -800 is above
    // it. One that already fits stays put.
    dialog.FitRectToMonitor(far_away, true);
    EXPECT_EQ(dialog.GetNormalRect(), (CVX_Rect{monitor.rcWork.right - 300, monitor.rcWork.top, monitor.rcWork.right,
                                                monitor.rcWork.top + 200}));
    const CVX_Rect here{10, 20, 310, 220};
    dialog.FitRectToMonitor(here, true);
    EXPECT_EQ(dialog.GetNormalRect(), here);
}

// The offsets are totals since the control was added, not additions to the last call. After 7 and
// then 40 a moved control stands at 10 + 40 = 50, not 57, and 0 brings back the original rectangle
// exactly.
TEST_F(DialogTest, ControlsFollowItsSize)
{
    TestDialog dialog;
    dialog.CreateModeless(save_workspace, main_window);
    struct Case {
        Flags<anchor::Kind> kind;
        CVX_Rect expected;
    };
    const Case cases[] = {
        {0, {10, 10, 60, 30}},
        {anchor::MoveX, {50, 10, 100, 30}},
        {anchor::MoveY, {10, 30, 60, 50}},
        {anchor::GrowWidth | anchor::GrowHeight, {10, 10, 100, 50}},
        {anchor::MoveX | anchor::GrowWidth, {50, 10, 140, 30}}, // both: the far edge twice
    };
    for (const Case& expected : cases) {
        CVX_ControlEditBox box; // its edge must not eat into it
        box.Create(dialog, ItemId(5), {10, 10, 60, 30});
        ControlAnchors anchors;
        anchors.Add(box, expected.kind);
        anchors.ApplyControlAnchors(7, 7);
        anchors.ApplyControlAnchors(40, 20);
        EXPECT_EQ(box.GetRectInParent(), expected.expected) << expected.kind.Bits();
        anchors.ApplyControlAnchors(0, 0);
        EXPECT_EQ(box.GetRectInParent(), (CVX_Rect{10, 10, 60, 30}));
    }
}

TEST_F(DialogTest, AWindowEndsTheObjectsPartBeforeItself)
{
    // The parent goes first: neither the dialog nor its controls touch anything that has gone.
    TestDialog dialog;
    CVX_ControlEditBox name;
    dialog.fill = [&] {
        name.Attach(ItemId(name_box), dialog);
        name.SetInputFilter(InputFilter::Integer);
    };
    dialog.CreateModeless(save_workspace, main_window);
    // Takes the owned dialog and its controls with it. From then on the objects have no window:
    // reading gives an empty text and writing returns false.
    DestroyWindow(main_window);
    EXPECT_EQ(dialog.GetWindow(), nullptr);
    EXPECT_EQ(name.GetText(), L"");
    EXPECT_FALSE(name.SetText(L"late"));
}
