// The fixture of the design dialogs, and the checks that every one of them passes.
#pragma once

#include "testing/main_window.h"

// Drawing the main window is much of what these tests cost. TEST_SCALE=1.5 shows how the dialogs look on a fine screen.
struct SmallScreen {
    SmallScreen()
    {
        const char* scale = std::getenv("TEST_SCALE");
        SetScreen({1024, 720}, scale ? std::atof(scale) : 1);
    }
};

// Two rectangles that overlap are selected: 1,1 to 4,3 inches, and in front of it 3,2 to 5,5.
struct DesignDialogTest : SmallScreen, MainWindowTest {
    DesignDialogTest();

    // Runs `use` in the dialog that the command opens, and cancels it when it is still open afterwards. Message boxes
    // are answered with their default button.
    void InDialog(int command, const std::function<void()>& use);
    void InDialog(const std::function<void()>& open, const std::function<void()>& use);

    // In that dialog
    HWND Item(int id) const; // also on its pages
    std::wstring TextOf(int id) const { return GetWindowTextW(Item(id)); }
    void Enter(int id, std::wstring_view text); // and leaves the box
    void Pick(int id, int index);               // in a drop list
    void Push(int id);                          // a button or check box
    bool IsOpen() const;

    HWND dialog = nullptr;
    std::vector<std::wstring> messages; // the texts of the message boxes so far
};

// One row for each dialog: INSTANTIATE_TEST_SUITE_P(Family, EveryDialog, testing::ValuesIn(rows), NameOfDialog);
struct DialogRow {
    const char* name; // of the test and of the picture
    int command;
    const wchar_t* undo_step;                     // that OK makes; none for a dialog without one
    void (*change)(DesignDialogTest&) = nullptr;  // in the dialog, before it is ended; shows a preview if it has one
    void (*prepare)(DesignDialogTest&) = nullptr; // before it opens
    void (*open)(CVX_VornWorkspaceUI&) = nullptr; // in place of a command
    bool applies_at_once = false;                 // Cancel takes nothing back
};
inline void PrintTo(const DialogRow& row, std::ostream* stream)
{
    *stream << row.name;
}

struct EveryDialog : DesignDialogTest, testing::WithParamInterface<DialogRow> {
    EveryDialog();
    void Use(const std::function<void()>& use);
    std::vector<int> GetSelectedIds() const;
    void TakeBack(const std::function<void()>& edit); // runs it, undoes its steps and selects what was selected

    void ExpectNoTrace(const std::function<void()>& leave);
    void TryEachWayToCancel(); // the last in German and in millimeters
    void ExpectOneStepThatUndoesExactly();
    void TryOddNumbers();
};
inline std::string NameOfDialog(const testing::TestParamInfo<DialogRow>& info)
{
    return info.param.name;
}
