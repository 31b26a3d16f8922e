// Under the sanitizers this finds what no table of cases thinks of. MONKEY_SEED and MONKEY_STEPS in the environment let
// it run longer, and elsewhere.
#include "ui/main_window/monkey.h"

namespace {

bool IsFinite(const CVX_VornObject& object)
{
    const Bounds& bounds = object.GetBounds();
    return std::isfinite(bounds.left + bounds.top + bounds.right + bounds.bottom) &&
           std::ranges::all_of(object.Children(), [](const ObjectPtr& child) { return IsFinite(*child); });
}

class Monkeys : public Monkey {
protected:
    void Run(unsigned seed, int steps)
    {
        random_.seed(seed);
        WheneverIdle([this] { AnswerWhateverIsOpen(); });
        std::set<std::wstring> edits;
        const ChangeWatch watch{window, Change::History, [&](Changes) {
                                    if (window.GetCurrentPage())
                                        edits.insert(UndoName());
                                }};
        for (int step = 0; step < steps && !HasFailure(); step++) {
            Step();
            if (!window.GetCurrentPage())
                continue;
            ASSERT_TRUE(IsFinite(Page().Root())) << "seed " << seed << ", step " << step;
            if (CountPoints(Page().Root()) > 3000 && !canvas.IsDragging()) {
                window.SetTool(CVX_VornToolType::Arrow);
                for (const int id : {command::ShowAll, command::UnlockAll, command::SelectAll, command::Delete})
                    Command(id);
            }
        }
        EXPECT_GE(edits.size(), 15u) << "kinds of edits: has it been stuck?";
    }
};

} // namespace

TEST_F(Monkeys, FindsNothing)
{
    Run(FromEnvironment("MONKEY_SEED", 1), FromEnvironment("MONKEY_STEPS", 3000));
}

TEST_F(Monkeys, CanTakeEverythingBack)
{
    KeepToOneProject();
    const Design empty = DescribeProject();
    Run(FromEnvironment("MONKEY_SEED", 1), 800); // fewer steps than the history keeps
    window.SetTool(CVX_VornToolType::Arrow);
    const Design last = DescribeProject();
    const size_t steps = History().GetIndex();
    while (History().GetIndex() > 0)
        Command(command::Undo);
    EXPECT_EQ(DescribeProject(), empty);
    while (History().GetIndex() < steps) // some go together, and others may have been taken back before
        Command(command::Redo);
    window.SetTool(CVX_VornToolType::Arrow);
    EXPECT_EQ(DescribeProject(), last);
}
