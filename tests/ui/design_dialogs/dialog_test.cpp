/*
 * Drives a dialog from within its own message loop: what a test wants to do there is queued first,
 * then the dialog is opened, and the queued action works its items and ends it. Meanwhile an idle
 * handler reads message boxes into `messages` and answers them. The parameterized checks open the
 * dialog of one table row repeatedly, end it in different ways, and compare project, selection and
 * history with what they were before. `dialog` keeps its handle after the window has closed, so
 * whether it is still open has to be asked of IsOpen.
 */
#include "ui/design_dialogs/dialog_test.h"

#include "document/objects/object_tree.h"
#include "foundation/language.h"
#include "platform/drawing/theme.h"
#include "platform/system/resource.h"
#include "resources/dialogs/toolkit.h"
#include "testing/window_items.h"
#include "ui/design_dialogs/design_dialog.h"

#include <cstdlib>

namespace {

// Goes depth first, so that items on the pages inside a dialog are found too; each item comes
// before what it contains.
std::vector<HWND> ItemsOf(HWND dialog, std::wstring_view window_class)
{
    std::vector<HWND> items;
    for (HWND item = GetWindow(dialog, GW_CHILD); item; item = GetWindow(item, GW_HWNDNEXT)) {
        if (GetClassNameW(item) == window_class)
            items.push_back(item);
        std::ranges::copy(ItemsOf(item, window_class), std::back_inserter(items));
    }
    return items;
}

// In a dialog of the program's: on a slow machine the window that tells of a worker may come first.
void WhenAsked(std::function<void()> action)
{
    // The captured `action` is const here and is copied into the next round, so the waiting can go
    // on for as many rounds as it takes.
    WhenIdle([action = std::move(action)] {
        if (GetDlgItem(GetActiveWindow(), int{dialog::please_wait::Bar}))
            WhenAsked(action);
        else
            action();
    });
}

// Templates make room for their labels, but not for what the program puts into lists and boxes.
void ExpectRoomForTexts(HWND dialog)
{
    const HDC dc = GetDC(dialog);
    SelectObject(dc, GetDefaultFont());
    const auto expect_room = [&](HWND item, const std::wstring& text, int arrows_width) {
        EXPECT_LE(GetTextExtentPoint32W(dc, text).cx + theme::Padding + arrows_width, GetClientRect(item).right)
            << ToUtf8(text) << " in " << GetDlgCtrlID(item);
    };
    for (const HWND list : ItemsOf(dialog, WC_COMBOBOX)) {
        for (WPARAM row = 0; row < static_cast<WPARAM>(SendMessageW(list, CB_GETCOUNT)); row++) {
            // CB_GETLBTEXTLEN leaves out the terminating null; CB_GETLBTEXT writes it where the
            // string keeps its own.
            std::wstring text(static_cast<size_t>(SendMessageW(list, CB_GETLBTEXTLEN, row)), 0);
            SendMessageW(list, CB_GETLBTEXT, row, reinterpret_cast<LPARAM>(text.data()));
            expect_room(list, text, 20);
        }
    }
    for (const HWND box : ItemsOf(dialog, WC_EDIT)) {
        const std::wstring text = GetWindowTextW(box);
        const HWND arrows = GetWindow(box, GW_CHILD);
        // A length is measured as 304.800 mm, which is 12 inches, whatever the box holds now:
        // 5.080 mm would fit where a longer value is cut off.
        expect_room(box, text.ends_with(L" mm") ? L"304.800 mm" : text, arrows ? GetClientRect(arrows).right + 4 : 0);
    }
    ReleaseDC(dialog, dc);
}

} // namespace

// ---- The fixture ----

DesignDialogTest::DesignDialogTest()
{
    AutoPreviewOfEffects = false;
    CVX_VornObject& back = AddRectangle(1, 1, 3, 2);
    Select({&back, &AddRectangle(3, 2, 2, 3)});
}

void DesignDialogTest::InDialog(int command, const std::function<void()>& use)
{
    InDialog([&] { Command(command); }, use);
}

void DesignDialogTest::InDialog(const std::function<void()>& open, const std::function<void()>& use)
{
    dialog = nullptr;
    WheneverIdle([this] {
        const HWND box = GetActiveWindow();
        if (!box || FindDialog(box))
            return;
        for (const HWND label : ItemsOf(box, WC_STATIC)) {
            if (const std::wstring text = GetWindowTextW(label); !text.empty())
                messages.push_back(text);
        }
        // WM_GETDEFID gives the id of the default button in the low word and a flag in the high
        // one. The texts are read before this, since the labels go with the window.
        EndDialog(box, LowWord(SendMessageW(box, WM_GETDEFID)));
    });
    // Queued before open(), which may not return until the dialog is closed. When the main window
    // is still the active one, nothing has opened; `dialog` then stays null and the assertion at
    // the end fails.
    WhenAsked([&] {
        if (GetActiveWindow() == window.GetWindow())
            return;
        dialog = GetActiveWindow();
        Advance(1);
        use();
        // Also reached when an ASSERT has left `use` early, since that returns from the lambda
        // alone.
        if (IsOpen())
            Push(IDCANCEL);
    });
    open();
    RunMessages();
    // The handler holds `this`, so it must not outlive the fixture.
    WheneverIdle({});
    ASSERT_TRUE(dialog) << "no dialog has opened";
}

HWND DesignDialogTest::Item(int id) const
{
    return FindItem(dialog, id);
}

bool DesignDialogTest::IsOpen() const
{
    return FindDialog(dialog) != nullptr;
}

void DesignDialogTest::Enter(int id, std::wstring_view text)
{
    ASSERT_TRUE(Item(id)) << id;
    // Boxes correct what was typed when they lose the focus, hence the way through the box to
    // Cancel. Without such a button SetFocus gets null, which takes the focus from the box as
    // well.
    SetFocus(Item(id));
    SetWindowTextW(Item(id), text);
    SetFocus(Item(IDCANCEL));
    Advance(1);
}

void DesignDialogTest::Pick(int id, int index)
{
    // CB_SETCURSEL sends no CBN_SELCHANGE, so the dialog has to be told by hand.
    SendMessageW(Item(id), CB_SETCURSEL, static_cast<WPARAM>(index));
    SendMessageW(dialog, WM_COMMAND, MakeLong(id, CBN_SELCHANGE), reinterpret_cast<LPARAM>(Item(id)));
    Advance(1);
}

void DesignDialogTest::Push(int id)
{
    if (id == IDCANCEL && !Item(id))
        return Press(VK_ESCAPE);
    ASSERT_TRUE(Item(id)) << id;
    ClickItem(GetParent(Item(id)), id);
    if (IsOpen())
        Advance(1);
}

// ---- What holds for every dialog ----

EveryDialog::EveryDialog()
{
    if (GetParam().prepare)
        GetParam().prepare(*this);
}

void EveryDialog::Use(const std::function<void()>& use)
{
    const DialogRow& row = GetParam();
    InDialog([&] { row.open ? row.open(window) : Command(row.command); },
             [&] {
                 if (row.change)
                     row.change(*this);
                 use();
             });
}

// The rows stand in other files; GoogleTest reports a parameterized suite as failed when none are
// linked in.
GTEST_ALLOW_UNINSTANTIATED_PARAMETERIZED_TEST(EveryDialog);

std::vector<int> EveryDialog::GetSelectedIds() const
{
    std::vector<int> ids;
    for (const CVX_VornObject* object : Selection().Objects())
        ids.push_back(object->GetId());
    return ids;
}

void EveryDialog::TakeBack(const std::function<void()>& edit)
{
    const size_t step = History().GetIndex();
    const std::vector<int> selected = GetSelectedIds();
    edit();
    // An edit may make no step, or several: going back from step 6 to step 4 takes two Undos. The
    // selection is then looked up by id, as pointers from before the edit may no longer hold.
    while (History().GetIndex() > step)
        Command(command::Undo);
    ObjectLinks objects;
    for (const int id : selected)
        objects.push_back(FindObjectById(Page().Root(), id));
    Select(objects);
}

void EveryDialog::ExpectNoTrace(const std::function<void()>& leave)
{
    const Design design = DescribeProject();
    const std::vector<int> selected = GetSelectedIds();
    const size_t step = History().GetIndex();
    Use([&] {
        ExpectRoomForTexts(dialog);
        leave();
        EXPECT_FALSE(IsOpen());
    });
    if (!GetParam().applies_at_once) {
        EXPECT_EQ(DescribeProject(), design);
    }
    EXPECT_TRUE(std::ranges::is_permutation(GetSelectedIds(), selected));
    EXPECT_EQ(History().GetIndex(), step);
    EXPECT_FALSE(canvas.HasTemporaryObjects());
}

void EveryDialog::TryEachWayToCancel()
{
    const auto save_picture = [](HWND shown, const char* ending) {
        if (const char* folder = std::getenv("TEST_PICTURES"))
            SavePicture(shown, FromUtf8(std::string(folder) + '/' + GetParam().name + ending));
    };
    ExpectNoTrace([&] {
        save_picture(dialog, ".png");
        save_picture(window.GetWindow(), "-canvas.png");
        Push(IDCANCEL);
    });
    ExpectNoTrace([] { Press(VK_ESCAPE); });

    ASSERT_TRUE(LoadLanguageModule(L"DE"));
    // Set before ExpectNoTrace describes the project, so that the units do not count as a trace.
    // Language and units are set back at the end, as the undo names checked next are the English
    // ones.
    Project().mat_units = MatUnits::Millimeters;
    ExpectNoTrace([&] {
        save_picture(dialog, "-german.png");
        SendMessageW(dialog, WM_CLOSE);
    });
    Project().mat_units = MatUnits::Inches;
    FreeResourceModule();
}

void EveryDialog::ExpectOneStepThatUndoesExactly()
{
    const size_t step = History().GetIndex();
    const auto accept = [&] {
        Use([&] {
            Push(Item(IDOK) ? IDOK : IDCANCEL);
            EXPECT_FALSE(IsOpen());
        });
    };
    if (GetParam().undo_step) {
        // ExpectUndoable has to leave the step done, since its name and the history index are read
        // afterwards.
        ExpectUndoable(accept);
        EXPECT_EQ(UndoName(), GetParam().undo_step);
    } else {
        accept();
    }
    EXPECT_EQ(History().GetIndex(), step + (GetParam().undo_step ? 1 : 0));
    EXPECT_FALSE(canvas.HasTemporaryObjects());
}

void EveryDialog::TryOddNumbers()
{
    AutoPreviewOfEffects = true;
    std::vector<int> boxes;
    Use([&] {
        for (const HWND box : ItemsOf(dialog, WC_EDIT)) {
            if (IsWindowVisible(box) && IsWindowEnabled(box) && !(GetWindowLongPtrW(box, GWL_STYLE) & ES_READONLY))
                boxes.push_back(GetDlgCtrlID(box));
        }
    });
    const Design design = DescribeProject();
    for (const int box : boxes) {
        for (const wchar_t* text : {L"abc", L"", L"0", L"-1", L"99999"}) {
            SCOPED_TRACE(ToUtf8(Format(L"\"%s\" in %d", text, box)));
            // A refused value leaves the dialog open, and InDialog cancels it; an accepted one
            // makes a step that TakeBack undoes. Either way the next value meets the same design.
            TakeBack([&] {
                Use([&] {
                    Enter(box, text);
                    if (Item(IDOK))
                        Push(IDOK);
                });
            });
            if (GetParam().undo_step) {
                ASSERT_EQ(DescribeProject(), design);
            }
        }
    }
}

// In one test, since starting the program takes longer than most of this.
TEST_P(EveryDialog, CancelsUndoesAndBearsOddNumbers)
{
    TryEachWayToCancel();
    TakeBack([&] { ExpectOneStepThatUndoesExactly(); });
    TryOddNumbers();
}
