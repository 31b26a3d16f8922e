// A user without a plan. Under the sanitizers this finds what no table of cases thinks of.
// MONKEY_SEED and MONKEY_STEPS in the environment let it run longer, and elsewhere.
#include "platform/windows/dialog.h"
#include "ui/main_window/window.h"
#include "ui/panels/panel.h"
#include "ui/workspace/panel_dialogs.h"
#include "undo/exact_description.h"

#include <random>

namespace {

bool IsFinite(const CVX_VornObject& object)
{
    const Bounds& bounds = object.GetBounds();
    return std::isfinite(bounds.left + bounds.top + bounds.right + bounds.bottom) &&
           std::ranges::all_of(object.Children(), [](const ObjectPtr& child) { return IsFinite(*child); });
}

size_t CountPoints(const CVX_VornObject& object)
{
    size_t count = 1 + object.CountOwnPoints();
    for (const ObjectPtr& child : object.Children())
        count += CountPoints(*child);
    return count;
}

class Monkey : public Window {
protected:
    Monkey()
    {
        MoveWindow(window.GetWindow(), 0, 0, 900, 640); // drawing takes most of the time
        using namespace command;
        const std::set<int> left_out = {
            Exit,         SystemInformation, CheckForUpdates, PasteAutoFill, WorkspaceBasic, WorkspaceAdvanced,
            LoadFontFile, LanguageGerman,    LanguageDefault, OpenProject,   SaveProject,    SaveProjectAs,
            Import,       PlaceImage};
        for (const CommandTable table :
             {FileCommands(), EditCommands(), EditCommands(), ObjectCommands(), PathCommands(), LayerCommands(),
              PageCommands(), EffectsCommands(), TextCommands(), ViewCommands(), CutterCommands()}) {
            for (const ::Command& command : table) {
                if (command.run && !left_out.contains(command.id) && command.id != ShowPageMenu)
                    commands_.push_back(command.id);
            }
        }
    }

    void KeepToOneProject()
    {
        uses_projects_ = false;
        for (const int id : {command::NewProject, command::CloseProject, command::CloseAllProjects})
            std::erase(commands_, id);
    }

    // Whatever a step changes on the pages' objects is an undo step, and undo leads back through the same states as
    // redo forward again.
    void RunBackAndForth(unsigned seed, int steps)
    {
        random_.seed(seed);
        uses_projects_ = false;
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
                index = History().GetIndex();
                before = Describe();
                pressed_ = false;
            }
            distorts = false;
            const CVX_UndoAction* last = History().GetUndoAction();
            step_name_.clear();
            Step();
            if (window.GetCurrentProject() != project || !window.GetCurrentPage() || canvas.IsDragging() ||
                step_name_ == "history")
                continue;
            SCOPED_TRACE("seed " + std::to_string(seed) + ", step " + std::to_string(step) + ": " + step_name_ +
                         ", \"" + ToUtf8(UndoName()) + '"');
            if (History().GetIndex() > index) {
                CheckHistory(before, index);
            } else if (History().GetIndex() == index && canvas.GetBaseToolType() == CVX_VornToolType::Distort) {
                distorts = Describe().objects != before.objects;
            } else if (History().GetIndex() == index && History().GetUndoAction() == last) {
                EXPECT_TRUE(AreSame(Describe().objects, before.objects)) << "changed without a step";
            }
            if (CountPoints(Page().Root()) > 3000) {
                NewProject();
                distorts = false;
            }
        }
        WheneverIdle({});
    }

    void CheckHistory(const ExactDescription& before, size_t first_step)
    {
        std::vector<ExactDescription> states = {Describe()};
        ExpectNothingStale("done");
        while (History().GetIndex() > first_step) {
            Command(command::Undo);
            states.push_back(Describe());
            ExpectNothingStale("undone");
        }
        if (History().GetIndex() == first_step) { // else the last step went together with the one before
            const ExactDescription& first = states.back();
            ASSERT_TRUE(AreSame(first.pages, before.pages)) << "undone";
            if (first.settings != before.settings) {
                ASSERT_EQ(first.settings, states.front().settings) << "undone";
            }
            if (!pressed_) { // else a press also selects, before its edit or after it
                ASSERT_EQ(first.selection, before.selection) << "undone";
            }
        }
        for (size_t i = states.size() - 1; i-- > 0;) {
            Command(command::Redo);
            const ExactDescription now = Describe();
            ASSERT_TRUE(AreSame(now.pages, states[i].pages)) << "redone";
            if (!pressed_) {
                ASSERT_EQ(now.selection, states[i].selection) << "redone";
            }
            ASSERT_EQ(now.settings, states[i].settings) << "redone";
            ExpectNothingStale("redone");
        }
    }

    ExactDescription Describe() const { return ExactDescriber::Describe(Project()); }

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

private:
    int Below(size_t count) { return static_cast<int>(random_() % count); }
    template<class Item>
    Item OneOf(std::initializer_list<Item> items)
    {
        return items.begin()[Below(items.size())];
    }
    UINT Modifiers() { return Below(4) ? 0 : Below(8); }

    POINT Place() // often on an object's corner, edge or middle
    {
        if (!window.GetCurrentPage() || Layers().empty() || Below(3) == 0)
            return {Below(canvas.GetWidth()), Below(canvas.GetHeight())};
        const CVX_VornObject& object = *Layers()[Below(Layers().size())];
        const POINT pixel = PixelOf(std::clamp(object.GetLeft() + object.GetWidth() * Below(3) / 2, -50.0, 50.0),
                                    std::clamp(object.GetTop() + object.GetHeight() * Below(3) / 2, -50.0, 50.0));
        return {std::clamp(pixel.x, 0, canvas.GetWidth() - 1), std::clamp(pixel.y, 0, canvas.GetHeight() - 1)};
    }

    void Step()
    {
        const HWND mat = canvas.GetWindow();
        const POINT from = Place(), to = Place();
        const int kind = Below(100);
        if (!window.GetCurrentPage() && Below(6) == 0) {
            NewProject();
        } else if (kind < 22) {
            const int command = commands_[Below(commands_.size())];
            const bool replays = command == command::Undo || command == command::Redo;
            step_name_ = replays ? "history" : "command " + std::to_string(command);
            Command(command);
        } else if (kind < 32) {
            step_name_ = "history";
            Command(OneOf({command::Undo, command::Undo, command::Redo, command::SelectAll}));
        } else if (kind < 44) {
            tool_ = Below(3) ? Below(31) : Below(3);
            window.SetTool(static_cast<CVX_VornToolType>(tool_));
        } else if (kind < 52) {
            Press(OneOf<UINT>({VK_DELETE, VK_BACK, VK_ESCAPE, VK_RETURN, VK_TAB, VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN}),
                  Modifiers() & ~MOD_ALT);
        } else if (kind < 58) {
            Type(OneOf({L"B", L"o g", L"p", L"t"}));
        } else if (kind < 61) {
            if (uses_projects_)
                UseProjects();
        } else if (pressed_ = kind >= 61; !canvas.IsVisible()) {
            return; // the mouse would press the welcome screen's buttons
        } else if (kind < 68 && !GetCapture()) {
            step_name_ = "panel";
            UsePanel();
        } else if (kind < 80) {
            step_name_ = "drag with tool " + std::to_string(tool_);
            Drag(mat, from, to, Modifiers());
        } else if (kind < 92) {
            Click(mat, from.x, from.y, MK_LBUTTON, Modifiers());
        } else if (kind < 94) {
            DoubleClick(mat, from.x, from.y);
        } else if (kind < 96) {
            TurnWheel(mat, from.x, from.y, OneOf({-2, 1}), Modifiers());
        } else { // anything else in the middle of a drag
            PressMouse(mat, from.x, from.y);
            MoveMouse(mat, to.x, to.y);
            Step();
            ReleaseMouse(mat, to.x, to.y);
        }
    }

    void UsePanel()
    {
        CVX_VornPropertiesUI4& panel = window.GetPanel();
        const SectionId id{uses_projects_ ? 2 + Below(6) : 3 + Below(5)}; // the document's settings aren't undone
        const HWND bar = panel.GetSideBar().GetWindow(), section = panel.GetSection(id).GetWindow();
        if (Below(8) == 0)
            return DoubleClick(bar, 20, Below(GetClientRect(bar).bottom));
        if (Below(8) == 0) {
            panel.SetFloating(id, true);
            RunMessages();
        }
        panel.ShowSection(id);
        for (int i = 0; i < (uses_dialogs_ ? 1 : 3); i++) // the next may be no undo step
            UseItemOf(section, [id](HWND item) { return !OpensWhatIsMissing(id, GetDlgCtrlID(item)); });
        panel.SetFloating(id, false);
        canvas.Focus();
        RunMessages();
    }

    // Font files want a file; the rest are dialogs that this program may lack.
    static bool OpensWhatIsMissing(SectionId section, int item)
    {
        if (section == SectionId::Text)
            return item == 1682 || item == 1025 || (item == 1412 && !RunJustificationDialog);
        if (section == SectionId::Appearance)
            return (item == 1143 && !RunLineStyleDialog) || (item == 1206 && !RunPenColorDialog);
        return false;
    }

    template<class Condition>
    void UseItemOf(HWND dialog, Condition condition)
    {
        std::vector<HWND> items;
        for (HWND item = GetWindow(dialog, GW_CHILD); item; item = GetWindow(item, GW_HWNDNEXT)) {
            if (IsWindowVisible(item) && IsWindowEnabled(item) && IsWindowEnabled(dialog) &&
                !EqualsIgnoreCase(GetClassNameW(item), WC_STATIC) && condition(item))
                items.push_back(item);
        }
        if (!items.empty())
            UseItem(items[Below(items.size())]);
    }

    void UseDialog(HWND dialog)
    {
        const int uses = ++dialog_uses_[dialog]; // a value may be refused, and the dialog stay open
        step_name_ += " in \"" + ToUtf8(GetWindowTextW(dialog)) + "\"";
        for (int i = 0; i < 3 && uses < 3 && IsWindow(dialog); i++)
            UseItemOf(dialog, [](HWND item) { return GetDlgCtrlID(item) > IDCANCEL; });
        if (!IsWindow(dialog))
            return;
        if (uses < 4)
            ClickItem(dialog, Below(5) ? IDOK : IDCANCEL);
        else
            SendMessageW(dialog, WM_CLOSE);
    }

    void UseItem(HWND item)
    {
        const std::wstring kind = GetClassNameW(item);
        const CVX_Rect area = GetClientRect(item);
        if (EqualsIgnoreCase(kind, WC_BUTTON)) {
            SendMessageW(item, BM_CLICK);
        } else if (EqualsIgnoreCase(kind, WC_EDIT)) {
            SetFocus(item);
            SendMessageW(item, EM_SETSEL, 0, -1);
            Type(OneOf({L"0", L"0.4", L"2", L"3 mm", L"-1", L"80%", L"nan", L"x"}));
            Press(OneOf<UINT>({VK_RETURN, VK_TAB}));
        } else if (EqualsIgnoreCase(kind, WC_COMBOBOX)) {
            SendMessageW(item, CB_SETCURSEL, Below(std::max<size_t>(SendMessageW(item, CB_GETCOUNT), 1)));
            SendMessageW(GetParent(item), WM_COMMAND, MakeLong(GetDlgCtrlID(item), CBN_SELCHANGE),
                         reinterpret_cast<LPARAM>(item));
        } else if (!area.IsEmpty()) {
            const auto place = [&] { return POINT{Below(area.right), Below(area.bottom)}; };
            const POINT from = place(), to = Below(2) ? from : place();
            Drag(item, from, to, Modifiers());
        }
        RunMessages();
    }

    void UseProjects()
    {
        const CVX_FilePath file(folder.Path(L"monkey.plenar"));
        switch (Below(7)) {
        case 0: window.WriteProjectFile(file); break;
        case 1: window.OpenProjectFile(file); break;
        case 2: window.ActivateProject(Below(3)); break;
        case 3: window.SelectPage(Below(3)); break;
        case 4: window.MovePage(Below(3), Below(3)); break;
        case 5: window.OpenLibraryProject(file, window.GetCurrentPage() && Project().Pages().size() < 4); break;
        default: window.RunCommand(command::FirstFont + Below(3));
        }
        RunMessages();
    }

    void AnswerWhateverIsOpen()
    {
        const HWND box = GetActiveWindow();
        if (box == window.GetWindow())
            return Press(VK_ESCAPE); // a menu
        // How often a worker's window is met depends on the machine, so only questions draw a number.
        if (!GetDlgItem(box, IDYES) || !GetDlgItem(box, IDNO)) {
            if (uses_dialogs_ && GetDlgItem(box, IDOK) && GetDlgItem(box, IDCANCEL))
                return UseDialog(box);
            return void(SendMessageW(box, WM_CLOSE));
        }
        const bool asks_to_save = GetDlgItem(box, IDCANCEL); // Yes would want a file
        ClickItem(box, asks_to_save ? OneOf({IDNO, IDCANCEL}) : OneOf({IDYES, IDNO}));
    }

    std::mt19937 random_;
    std::vector<int> commands_;
    bool uses_projects_ = true;
    bool uses_dialogs_ = false; // else they are closed
    std::map<HWND, int> dialog_uses_;
    int tool_ = 0;
    std::string step_name_;
    bool pressed_ = false; // the mouse, since the last undo step
};

int FromEnvironment(const char* name, int usual)
{
    const char* value = std::getenv(name);
    return value ? std::atoi(value) : usual;
}

} // namespace

TEST_F(Monkey, FindsNothing)
{
    Run(FromEnvironment("MONKEY_SEED", 1), FromEnvironment("MONKEY_STEPS", 3000));
}

TEST_F(Monkey, CanTakeEverythingBack)
{
    KeepToOneProject();
    const Design empty = DescribeProject();
    Run(FromEnvironment("MONKEY_SEED", 1), 800); // fewer steps than the history keeps
    window.SetTool(CVX_VornToolType::Arrow);
    const Design last = DescribeProject();
    const size_t steps = History().GetIndex();
    for (size_t step = 0; step < steps; step++)
        Command(command::Undo);
    EXPECT_EQ(DescribeProject(), empty);
    for (size_t step = 0; step < steps; step++)
        Command(command::Redo);
    window.SetTool(CVX_VornToolType::Arrow);
    EXPECT_EQ(DescribeProject(), last);
}

TEST_F(Monkey, CanTakeEachStepBackAndRepeatIt)
{
    const int first = FromEnvironment("MONKEY_SEED", 1), count = FromEnvironment("MONKEY_SEEDS", 3);
    for (int seed = first; seed < first + count && !HasFailure(); seed++) {
        NewProject();
        RunBackAndForth(static_cast<unsigned>(seed), FromEnvironment("MONKEY_STEPS", 150));
    }
}
