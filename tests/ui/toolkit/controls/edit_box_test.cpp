/*
 * Drives a plain edit box and a measuring one with simulated typing, keys and clicks, then
 * compares the text and the numbers they hold. Each test gets a fresh modeless dialog with both
 * boxes, and reads what was reported from the list of control ids that the dialog collects. Tables
 * of cases reuse one box where they can, so a case first sets the filter, unit or text it depends
 * on. Text given through the box's own setter may be reformatted at once, while text set directly
 * on the window stays as written until the box reads it.
 */
#include "resources/dialogs/main_window.h"
#include "ui/toolkit/controls/edit_box_measure.h"
#include "ui/toolkit/fixture.h"

#include <cmath>

namespace {

// The dialog has to exist before the boxes, which are created as its children. The measure is
// created after the plain box, and the tab order used further down follows from the order of
// creation.
struct EditBoxTest : ToolkitTest {
    TestDialog dialog;
    CVX_ControlEditBox box;
    CVX_ControlEditBoxMeasure measure;

    EditBoxTest()
    {
        dialog.CreateModeless(dialog::save_workspace::Template, main_window);
        SetWindowPos(dialog.GetWindow(), nullptr, 0, 0, 400, 300, SWP_NOMOVE | SWP_NOZORDER);
        ShowWindow(dialog.GetWindow(), SW_SHOW);
        box.Create(dialog, ItemId(11), {10, 100, 110, 122});
        measure.Create(dialog, ItemId(12), {10, 130, 110, 152});
    }

    // Equal offsets place the caret without selecting anything: 2, 2 on "12" puts it behind the
    // last digit.
    void Select(int from, int to) { SendMessageW(box.GetWindow(), EM_SETSEL, static_cast<WPARAM>(from), to); }
};

// Stands for "no value" in a table of plain doubles. It works only as long as no case has -1000 as
// its real result.
constexpr int mixed = -1000;

} // namespace

// Characters are judged one at a time as they are typed, and a refused one is dropped while the
// rest of the input goes on. The filter looks at which characters are there, not at whether the
// whole is a number: "12-" and "1.5-2" are both accepted.
TEST_F(EditBoxTest, FiltersWhatIsTyped)
{
    struct Case {
        InputFilter filter;
        const wchar_t* text;
        int from, to;
        const wchar_t* typed;
        const wchar_t* expected;
    };
    // A second sign or point is refused, so "-3." typed behind "-12" adds only the 3. The
    // selection counts as already gone when it holds the point: with ".5" selected in "1.5",
    // typing ".7" gives "1.7". An identifier refuses a digit at its start but takes it later,
    // hence "1a1_-" becomes "a1_".
    const Case cases[] = {
        {InputFilter::SignedInteger, L"12", 0, 0, L"-", L"-12"},
        {InputFilter::SignedInteger, L"12", 2, 2, L"-", L"12-"},
        {InputFilter::SignedInteger, L"-12", 3, 3, L"-3.", L"-123"},
        {InputFilter::Integer, L"1", 1, 1, L"-a2%", L"12%"},
        {InputFilter::SignedDecimal, L"1.5", 3, 3, L".-2", L"1.5-2"},
        {InputFilter::Decimal, L"1.5", 3, 3, L".5", L"1.55"},
        {InputFilter::Decimal, L"1.5", 1, 3, L".7", L"1.7"},
        {InputFilter::Decimal, L"12.5", 1, 2, L".", L"12.5"}, // the point stays, so there is no room for another
        {InputFilter::Letters, L"", 0, 0, L"ä1b_", L"äb"},
        {InputFilter::Identifier, L"", 0, 0, L"1a1_-", L"a1_"},
        {InputFilter::Any, L"", 0, 0, L"1,5 €", L"1,5 €"},
        {InputFilter::None, L"", 0, 0, L"1,5 €", L"1,5 €"},
    };
    for (const Case& example : cases) {
        box.SetInputFilter(example.filter);
        box.SetText(example.text);
        // Typing goes to whichever window has the focus, and the selection is set after focusing
        // so that taking the focus cannot alter it.
        box.Focus();
        Select(example.from, example.to);
        Type(example.typed);
        EXPECT_EQ(box.GetText(), example.expected);
    }
}

// A point is always written, while both point and comma are read. Text that is not wholly a number
// gives an empty result, not the part that could be read.
TEST_F(EditBoxTest, ReadsAndShowsNumbersTheSameInEveryLanguage)
{
    EXPECT_FALSE(box.GetInt());
    EXPECT_FALSE(box.GetDouble());
    EXPECT_EQ(box.GetIntValue(), 0);
    // The arguments after the value are the least width and the number of decimals. Zero decimals
    // means the default of six, and a width of 8 pads "1234.6" with two blanks on the left.
    box.SetDouble(2.5, 0, 3);
    EXPECT_EQ(box.GetText(), L"2.500");
    EXPECT_EQ(box.GetDouble(), 2.5);
    EXPECT_EQ(box.GetInt(), 2);
    box.SetDouble(2.5, 0, 0);
    EXPECT_EQ(box.GetText(), L"2.500000");
    box.SetDouble(1234.5678, 8, 1);
    EXPECT_EQ(box.GetText(), L"  1234.6");
    // A negative value that rounds to zero loses its sign, so this is not "-0.000".
    box.SetDouble(-1e-9, 0, 3);
    EXPECT_EQ(box.GetText(), L"0.000");
    struct Case {
        const wchar_t* text;
        std::optional<double> value;
    };
    for (const Case& example : {Case{L"abc", {}},
                                {L"-", {}},
                                {L" -3.5x", {}},
                                {L"+4", 4},
                                {L".5", .5},
                                {L"1,25", 1.25},
                                {L"1e3", 1000},
                                {L"2 e", {}},
                                {L"12-", {}},
                                {L"nan", {}},
                                {L"1e999", {}}}) {
        box.SetText(example.text);
        EXPECT_EQ(box.GetDouble(), example.value) << example.text;
    }
    // A number beyond the range of int is held at the largest int instead of wrapping round.
    box.SetText(L"99999999999");
    EXPECT_EQ(box.GetInt(), 2147483647);
    const std::wstring long_text(3000, L'x');
    box.SetText(long_text);
    EXPECT_EQ(box.GetText(), long_text);
}

// Steps are clamped to the range and the text is rewritten after each: 99.5 plus 1 would be 100.5,
// so the box shows "100.00", and the next step down starts from there.
TEST_F(EditBoxTest, ArrowsStepWithinTheRange)
{
    box.SetInputFilter(InputFilter::Decimal);
    // Registering the same dialog twice must not double the reports; the single 11 expected after
    // the first press proves it.
    for (int opened = 0; opened < 2; opened++) // its dialog may be opened again
        box.ReportTo(dialog);
    box.AddLittleArrows(0, 100, 1);
    // The arrows lie inside the right edge of the box, the upper one for up and the lower one for
    // down.
    const auto press = [&](bool up) { Click(box.GetWindow(), box.GetWidth() - 5, up ? 4 : box.GetHeight() - 4); };
    press(true);
    EXPECT_EQ(box.GetText(), L""); // nothing to count from, but reported
    EXPECT_EQ(dialog.changed, std::vector<int>{11});
    box.SetText(L"99.5");
    press(true);
    EXPECT_EQ(box.GetText(), L"100.00");
    press(false);
    EXPECT_EQ(box.GetText(), L"99.00");

    box.SetInputFilter(InputFilter::Integer);
    // The new range and step replace the old ones. With no decimals shown, 6 goes down to 4 and
    // then to the lower bound 3, where it stays.
    box.SetSteps(3, 50, 2.5);
    box.SetText(L"6");
    press(false);
    EXPECT_EQ(box.GetText(), L"4");
    press(false);
    press(false);
    EXPECT_EQ(box.GetText(), L"3");
    // Six presses, six reports: the first, on an empty box, and the last, already at the bound,
    // count too.
    EXPECT_EQ(dialog.changed.size(), 6U);

    measure.SetInputFilter(InputFilter::Decimal);
    measure.SetUnit(MeasureUnit::Millimeter);
    measure.AddLittleArrows(0, 20, 0.5);
    measure.SetValue(3, 0, 3);
    measure.Spin(1);
    EXPECT_EQ(measure.GetText(), L"3.50 mm");
}

// A box that reports to its dialog uses Enter to commit and gives up the focus. Otherwise Enter
// goes on to the dialog as OK and the box keeps the focus.
TEST_F(EditBoxTest, EnterCommitsAndTabMovesOn)
{
    struct Case {
        InputFilter filter;
        bool reports; // else Enter presses OK
    };
    const Case cases[] = {
        {InputFilter::Integer, true},
        {InputFilter::None, true},
        {InputFilter::Integer, false},
    };
    for (const Case& example : cases) {
        CVX_ControlEditBox tested;
        tested.Create(dialog, ItemId(11), {10, 160, 110, 182});
        tested.SetInputFilter(example.filter);
        if (example.reports)
            tested.ReportTo(dialog);
        bool pressed = false;
        // Returning true for OK keeps the command from the dialog's own handling, which leaves the
        // dialog open for the Tab checks below.
        dialog.command = [&](ItemId id, Notice) { return pressed |= id == IDOK; };
        tested.Focus();
        dialog.changed.clear();
        Type(L"5");
        Press(VK_RETURN);
        EXPECT_EQ(dialog.changed, example.reports ? std::vector{11} : std::vector<int>());
        EXPECT_EQ(tested.HasFocus(), !example.reports);
        EXPECT_EQ(pressed, !example.reports);
        EXPECT_EQ(tested.GetText(), L"5");
        tested.Focus();
        Press(VK_TAB, MOD_SHIFT);
        EXPECT_TRUE(measure.HasFocus());
        Press(VK_TAB);
        EXPECT_TRUE(tested.HasFocus());
    }
}

// A bare number is taken in the current unit and a named unit is converted to it. A percentage
// refers to the value set last: 50 % of 40 is 20. In a percent box a length has no meaning and
// gives no value.
TEST_F(EditBoxTest, MeasuresUnderstandUnits)
{
    using enum MeasureUnit;
    struct Case {
        MeasureUnit unit;
        const wchar_t* text;
        double value; // `mixed`: none
    };
    const Case cases[] = {
        {Millimeter, L"1 in", 25.4}, {Inch, L"2.54 cm", 1},
        {Inch, L"1 ft", 12},         {Inch, L"1 m", 1 / 0.0254},
        {Inch, L"1 m ", 1 / 0.0254}, {Inch, L"1 km", mixed},
        {Centimeter, L"12", 12},     {Millimeter, L"7 inches", 177.8},
        {Millimeter, L"2,5mm", 2.5}, {Point, L"1 in", 72},
        {Inch, L"36 pt", 0.5},       {Millimeter, L"50 %", 20},
        {Millimeter, L"50%", 20},    {Percent, L"3 mm", mixed},
        {Percent, L"3 %", 3},        {Percent, L"3", 3},
        {Inch, L"", mixed},          {Inch, L"mm", mixed},
    };
    for (const Case& example : cases) {
        measure.SetUnit(example.unit);
        measure.SetValue(40, 0, 2);
        SetWindowTextW(measure.GetWindow(), example.text); // as the user writes it
        EXPECT_NEAR(measure.GetValue().value_or(mixed), example.value, 1e-9) << example.text;
    }
}

// The three places spread over the text, and wherever the double click lands, the next character
// replaces number and unit together. Pending messages are handled before typing so that the
// selection is settled.
TEST_F(EditBoxTest, ADoubleClickTakesAllOfAMeasure)
{
    measure.SetInputFilter(InputFilter::Decimal);
    measure.AddLittleArrows(0, 100, 1);
    measure.SetText(L"0.100 in");
    for (const int x : {8, 30, 45}) {
        DoubleClick(measure.GetWindow(), x, 10);
        RunMessages();
        Type(L"2");
        EXPECT_EQ(measure.GetText(), L"2");
        measure.SetText(L"0.100 in");
    }
}

TEST_F(EditBoxTest, MeasuresShowTheirUnit)
{
    using enum MeasureUnit;
    measure.SetValue(3.5, 0, 0);
    EXPECT_EQ(measure.GetText(), L"3.500000 in");
    measure.SetValue(2, 0, 2);
    // With true, the value shown is converted at once: 2 in becomes 50.80 mm. Without it the old
    // text stays and still reads correctly, since it carries its own unit.
    measure.SetUnit(Millimeter, true);
    EXPECT_EQ(measure.GetText(), L"50.80 mm");
    measure.SetUnit(Inch); // only from the next value on
    EXPECT_EQ(measure.GetText(), L"50.80 mm");
    EXPECT_EQ(measure.GetValue(), 2);
    measure.SetUnit(Percent);
    measure.SetInt(12);
    EXPECT_EQ(measure.GetText(), L"12 %");
    measure.SetValue(12.5, 0, 1);
    EXPECT_EQ(measure.GetText(), L"12.5 %");
    measure.SetUnit(Centimeter);
    // Text set through the box is converted to its unit and shown with the decimals of the last
    // value set, here one.
    measure.SetText(L"30 mm");
    EXPECT_EQ(measure.GetText(), L"3.0 cm");
    SetWindowTextW(measure.GetWindow(), L"nonsense");
    // Refreshing falls back on the last good value when the text cannot be read.
    measure.Refresh();
    EXPECT_EQ(measure.GetText(), L"3.0 cm");

    // All of it is selected with the focus, so that typing replaces it.
    measure.SetInputFilter(InputFilter::Decimal);
    Click(measure.GetWindow(), 5, 5);
    Type(L"2 in");
    EXPECT_EQ(measure.GetText(), L"2 in");
    EXPECT_EQ(measure.GetValue(), 5.08);
}
