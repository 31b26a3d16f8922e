// What must hold whatever anybody does, checked after every step of a user who seldom has a plan. MONKEY_SEED,
// MONKEY_SEEDS and MONKEY_STEPS in the environment let it run longer, and elsewhere; the file MONKEY_LOG gets each
// step, with a + when that had an effect.
#include "document/text/text.h"
#include "ui/main_window/planner.h"
#include "undo/exact_description.h"

#include <fstream>

namespace {

class Walk : public Planner {
protected:
    Walk()
    {
        MakeProjectHistory = [this](CVX_VornProject& project) { return std::make_unique<History>(project, *this); };
    }

    void Run(unsigned seed, int steps)
    {
        random_.seed(seed);
        plan_.clear();
        dialog_uses_.clear(); // others may have their handles now
        tool_ = 0;
        uses_dialogs_ = true;
        WheneverIdle([this] { AnswerWhateverIsOpen(); });
        ExactDescription before;
        size_t index = 0;
        bool distorts = false; // which becomes a step when that tool has finished
        for (int step = 0; step < steps && !HasFailure(); step++) {
            if (!window.GetCurrentPage())
                NewProject();
            const CVX_VornProject* project = window.GetCurrentProject();
            if (!distorts) {
                if (!canvas.IsDragging() && Selection().IsEmpty() && Below(2))
                    SelectSomething();
                index = lowest_index_ = HistoryOf(Project()).GetIndex();
                before = Describe();
                selected_.clear();
                seen_ = {before.selection};
            }
            distorts = false;
            const CVX_UndoAction* last = HistoryOf(Project()).GetUndoAction();
            step_name_.clear();
            pressed_ = false;
            StepOrPlan();
            if (window.GetCurrentProject() != project || !window.GetCurrentPage() || canvas.IsDragging())
                continue;
            SCOPED_TRACE("seed " + std::to_string(seed) + ", step " + std::to_string(step) + ":" + step_name_ + ", \"" +
                         ToUtf8(UndoName()) + '"');
            // Marks around the design follow the pen from click to click, not with the pointer.
            if (!GetPreferences().show_reg_marks || !Project().tool_state.pen_path)
                ExpectDrawn("done");
            const bool replayed = step_name_.find("history") != step_name_.npos;
            if (const char* log = std::getenv("MONKEY_LOG")) {
                const bool has_acted =
                    HistoryOf(Project()).GetIndex() > index || Describe().settings != before.settings;
                std::ofstream(log, std::ios::app)
                    << (has_acted && !replayed ? '+' : '-') << step_name_ << " | " << ToUtf8(UndoName()) << '\n';
            }
            if (HistoryOf(Project()).GetIndex() > index && !replayed) {
                if (lowest_index_ < index) // the pen dropped what it had begun
                    selected_.clear();
                CheckHistory(lowest_index_ < index ? nullptr : &before, lowest_index_);
                CheckFile();
            } else if (HistoryOf(Project()).GetIndex() == index &&
                       canvas.GetBaseToolType() == CVX_VornToolType::Distort) {
                distorts = Describe().objects != before.objects;
            } else if (HistoryOf(Project()).GetIndex() == index && HistoryOf(Project()).GetUndoAction() == last) {
                EXPECT_TRUE(AreSame(Describe().objects, before.objects)) << "changed without a step";
            }
            if (CountPoints(Page().Root()) > 3000 || ReachesBeyond(largest_mat)) {
                NewProject();
                distorts = false;
            }
        }
        if (window.GetCurrentPage() && !HasFailure()) {
            window.SetTool(CVX_VornToolType::Arrow);
            selected_.clear();
            SCOPED_TRACE("seed " + std::to_string(seed) + ", all steps of the last project");
            CheckHistory(nullptr, 0);
        }
        WheneverIdle({});
    }

    ~Walk() override { window.NotifyTools(); } // no step comes later

private:
    ExactDescription Describe() const { return ExactDescriber::Describe(Project()); }

    // What was selected at each step
    struct Selected {
        std::vector<std::string> before; // all that a user has seen until then
        std::string at_once, seen;       // when it was made, and after the whole command, click or key
        bool in_drag = false;
    };

    // Tells of each step when it is made.
    class History : public CVX_UndoManager_Vorn {
    public:
        History(CVX_VornProject& project, Walk& walk) : CVX_UndoManager_Vorn(project), walk_(walk) {}
        void Add(std::unique_ptr<CVX_UndoAction> action) override
        {
            walk_.lowest_index_ = std::min(walk_.lowest_index_, GetIndex());
            const CVX_UndoAction* added = action.get();
            CVX_UndoManager_Vorn::Add(std::move(action));
            const std::string now = ExactDescriber::DescribeSelection(walk_.Project());
            walk_.last_step_ = nullptr; // this one may have the address of one that has gone
            // A tool that was lent for the drag gives way to one that may select otherwise.
            const bool in_drag = walk_.canvas.IsDragging() && !walk_.canvas.HasTemporaryTool();
            walk_.selected_[added] = {walk_.seen_, now, now, in_drag};
            walk_.seen_.push_back(now); // the next one may follow at once
        }

    private:
        Walk& walk_;
    };

    void NoteSelection()
    {
        if (!window.GetCurrentPage() || replays_)
            return;
        seen_.push_back(ExactDescriber::DescribeSelection(Project()));
        const CVX_UndoAction* last = HistoryOf(Project()).GetUndoAction();
        if (selected_.contains(last) && std::exchange(last_step_, last) != last)
            selected_[last].seen = seen_.back();
    }

    // The last of these, without those of objects that came in the middle of the step
    std::optional<std::string> FindLastPossible(const std::vector<std::string>& seen) const
    {
        const auto is_possible = [&](const std::string& selection) {
            std::istringstream ids(selection);
            for (int id = 0; ids >> id;) {
                if (std::ranges::none_of(Project().Pages(),
                                         [&](const auto& page) { return FindObjectById(page->Root(), id); }))
                    return false;
            }
            return true;
        };
        const auto found = std::find_if(seen.rbegin(), seen.rend(), is_possible);
        return found != seen.rend() ? std::optional(*found) : std::nullopt;
    }

    static constexpr double largest_mat = 1200; // inches

    using Condition = bool (*)(const CVX_VornObject&);
    static bool HasAny(const CVX_VornObject& object, Condition condition)
    {
        return condition(object) || std::ranges::any_of(object.Children(), [=](const ObjectPtr& child) {
                   return HasAny(*child, condition);
               });
    }
    bool HasAny(Condition condition) const
    {
        return std::ranges::any_of(Project().Pages(),
                                   [&](const auto& page) { return HasAny(page->Root(), condition); });
    }
    static bool IsEmptyText(const CVX_VornObject& object)
    {
        return object.Children().empty() && object.GetType() == CVX_VornObjectType::Text;
    }
    static bool IsArchedText(const CVX_VornObject& object)
    {
        return dynamic_cast<const CVX_VornObjectGroupTextArch*>(&object);
    }

    static Design DescribeLook(const CVX_VornProject& project)
    {
        Design design;
        for (const auto& page : project.Pages())
            design.Add(page->Root());
        return design;
    }

    bool ReachesBeyond(double inches) const
    {
        return std::ranges::any_of(Project().Pages(), [=](const auto& page) {
            const auto [left, top, right, bottom] = page->Root().GetBounds();
            return std::max({-left, -top, right, bottom}) > inches * InternalUnitsFactor;
        });
    }

    // The document that is saved now opens as it is, but for the digits that files don't have.
    void CheckFile()
    {
        constexpr double exact = 100;
        if (ReachesBeyond(HasAny(IsArchedText) ? exact : largest_mat))
            return; // files have six digits, too few for what lies miles away, and for letters that are laid out anew
        if (Project().tool_state.pen_path || canvas.GetBaseToolType() == CVX_VornToolType::Distort)
            return; // saving would finish what they are at
        if (HasAny(IsEmptyText))
            return; // one that waits for its first letter is in no file
        const CVX_FilePath file(folder.Path(L"walk.plenar"));
        ASSERT_TRUE(CVX_VornVtelV5().Save(file, Project(), OmitPreview));
        CVX_VornProject opened;
        EXPECT_TRUE(CVX_VornVtelV5().Load(file, opened, 0));
        const testing::AssertionResult is_alike = AreAlike(ExactDescriber::Describe(opened).pages, Describe().pages);
        if (!is_alike && HasAny(IsArchedText)) // it is laid out anew, from upright letters, and looks the same
            EXPECT_EQ(DescribeLook(opened), DescribeLook(Project())) << "opened";
        else
            EXPECT_TRUE(is_alike) << "opened";
        HistoryOf(opened).DeleteUndoFiles(true);
    }

    void ExpectDrawn(const char* when)
    {
        constexpr double most_pixels = 4'000'000; // about where cairo's numbers end
        if (!ReachesBeyond(most_pixels / Distance(canvas.DocumentToScreen({1, 0}), canvas.DocumentToScreen({}))))
            ExpectNothingStale(when);
    }

    void CheckHistory(const ExactDescription* before, size_t first_step)
    {
        NoteSelection();
        replays_ = true;
        const CVX_UndoManager_Vorn& history = HistoryOf(Project());
        const bool interrupted = step_name_.find(", in it") != step_name_.npos;
        std::vector<ExactDescription> states = {Describe()};
        while (HistoryOf(Project()).GetIndex() > first_step) {
            const CVX_UndoAction* step = history.GetUndoAction();
            const size_t index = history.GetIndex();
            Command(command::Undo);
            states.push_back(Describe());
            ExpectDrawn("undone");
            const auto known = selected_.find(step); // else it is older, and went together with the last one
            const auto selected = known != selected_.end() ? FindLastPossible(known->second.before) : std::nullopt;
            if (selected && states.back().selection != before->selection && history.GetIndex() + 1 == index) {
                EXPECT_EQ(states.back().selection, *selected) << "selected, undone";
            }
            const ExactDescription& after = states[states.size() - 2];
            EXPECT_FALSE(states.back().pages == after.pages && states.back().settings == after.settings)
                << "a step without a change";
        }
        if (before && HistoryOf(Project()).GetIndex() == first_step) { // else the last step went with the one before
            const ExactDescription& first = states.back();
            ASSERT_TRUE(AreSame(first.pages, before->pages)) << "undone";
            if (first.settings != before->settings && !interrupted) {
                ASSERT_EQ(first.settings, states.front().settings) << "undone";
            }
        }
        for (size_t i = states.size() - 1; i-- > 0;) {
            Command(command::Redo);
            const ExactDescription now = Describe();
            ASSERT_TRUE(AreSame(now.pages, states[i].pages)) << "redone";
            ASSERT_EQ(now.settings, states[i].settings) << "redone";
            ExpectDrawn("redone");
            const auto step = selected_.find(history.GetUndoAction());
            if (step == selected_.end())
                continue; // it went together with the one before
            const Selected& selected = step->second;
            const bool was_last = !pressed_ || (selected.in_drag && !interrupted); // else the press went on to select
            if (was_last || now.selection != selected.at_once) {
                EXPECT_EQ(now.selection, selected.seen) << "selected, redone";
            }
        }
        replays_ = false;
    }

    std::map<const CVX_UndoAction*, Selected> selected_;
    std::vector<std::string> seen_;
    size_t lowest_index_ = 0; // in the history, during the last step
    const CVX_UndoAction* last_step_ = nullptr;
    bool replays_ = false;
    const ChangeWatch watch_{window, Change::Selection | Change::Objects | Change::History,
                             [this](Changes) { NoteSelection(); }};
};

} // namespace

TEST_F(Walk, EachStepCanBeTakenBackAndRepeated)
{
    const int first = FromEnvironment("MONKEY_SEED", 1), count = FromEnvironment("MONKEY_SEEDS", 3);
    for (int seed = first; seed < first + count && !HasFailure(); seed++) {
        NewProject();
        Run(static_cast<unsigned>(seed), FromEnvironment("MONKEY_STEPS", 150));
    }
}
