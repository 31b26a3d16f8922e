#include "ui/design_dialogs/dialog_test.h"

#include "document/objects/object_tree.h"
#include "ui/design_dialogs/design_dialog.h"

#include <cstdlib>
#include <set>

namespace {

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

HWND FindItem(HWND holder, int id)
{
    HWND found = GetDlgItem(holder, id);
    for (HWND item = GetWindow(holder, GW_CHILD); item && !found; item = GetWindow(item, GW_HWNDNEXT))
        found = FindItem(item, id);
    return found;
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
        EndDialog(box, LowWord(SendMessageW(box, WM_GETDEFID)));
    });
    WhenIdle([&] {
        if (GetActiveWindow() == window.GetWindow())
            return;
        dialog = GetActiveWindow();
        Advance(1);
        use();
        if (IsOpen())
            Push(IDCANCEL);
    });
    open();
    RunMessages();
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
    SetFocus(Item(id));
    SetWindowTextW(Item(id), text);
    SetFocus(Item(IDCANCEL));
    Advance(1);
}

void DesignDialogTest::Pick(int id, int index)
{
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

GTEST_ALLOW_UNINSTANTIATED_PARAMETERIZED_TEST(EveryDialog);

TEST_P(EveryDialog, CancelEscapeAndTheCloseBoxLeaveNoTrace)
{
    const auto selected_ids = [&] {
        std::set<int> ids;
        for (const CVX_VornObject* object : Selection().Objects())
            ids.insert(object->GetId());
        return ids;
    };
    const Design design = DescribeProject();
    const std::set<int> selected = selected_ids();
    const size_t step = History().GetIndex();
    const auto save_picture_and_cancel = [&] {
        if (const char* folder = std::getenv("TEST_PICTURES")) {
            SavePicture(dialog, FromUtf8(std::string(folder) + '/' + GetParam().name + ".png"));
            SavePicture(window.GetWindow(), FromUtf8(std::string(folder) + '/' + GetParam().name + "-canvas.png"));
        }
        Push(IDCANCEL);
    };
    const std::function<void()> ways[] = {save_picture_and_cancel, [] { Press(VK_ESCAPE); },
                                          [&] { SendMessageW(dialog, WM_CLOSE); }};
    for (const std::function<void()>& leave : ways) {
        Use([&] {
            leave();
            EXPECT_FALSE(IsOpen());
        });
        if (!GetParam().applies_at_once) {
            EXPECT_EQ(DescribeProject(), design);
        }
        EXPECT_EQ(selected_ids(), selected);
        EXPECT_EQ(History().GetIndex(), step);
        EXPECT_FALSE(canvas.HasTemporaryObjects());
    }
}

TEST_P(EveryDialog, OkMakesOneStepThatUndoesExactly)
{
    const size_t step = History().GetIndex();
    const auto accept = [&] {
        Use([&] {
            Push(Item(IDOK) ? IDOK : IDCANCEL);
            EXPECT_FALSE(IsOpen());
        });
    };
    if (GetParam().undo_step) {
        ExpectUndoable(accept);
        EXPECT_EQ(UndoName(), GetParam().undo_step);
    } else {
        accept();
    }
    EXPECT_EQ(History().GetIndex(), step + (GetParam().undo_step ? 1 : 0));
    EXPECT_FALSE(canvas.HasTemporaryObjects());
}

TEST_P(EveryDialog, OddNumbersDoNoHarm)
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
    const size_t step = History().GetIndex();
    for (const int box : boxes) {
        for (const wchar_t* text : {L"abc", L"", L"0", L"-1", L"99999"}) {
            SCOPED_TRACE(ToUtf8(Format(L"\"%s\" in %d", text, box)));
            std::vector<int> selected;
            for (const CVX_VornObject* object : Selection().Objects())
                selected.push_back(object->GetId());
            Use([&] {
                Enter(box, text);
                if (Item(IDOK))
                    Push(IDOK);
            });
            while (History().GetIndex() > step)
                Command(command::Undo);
            if (GetParam().undo_step) {
                ASSERT_EQ(DescribeProject(), design);
            }
            ObjectLinks objects;
            for (const int id : selected)
                objects.push_back(FindObjectById(Page().Root(), id));
            Select(objects);
        }
    }
}
