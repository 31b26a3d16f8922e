// A user without a plan, who does anything anywhere: what no table of cases thinks of.
#pragma once

#include "imaging/image.h"
#include "platform/windows/dialog.h"
#include "ui/main_window/bars/bars.h"
#include "ui/main_window/window.h"
#include "ui/panels/panel.h"
#include "ui/workspace/panel_dialogs.h"

#include <numeric>
#include <random>

// An unset variable gives the usual value. One that is set goes through atoi, so "5000" gives 5000
// and a text without leading digits gives 0.
inline int FromEnvironment(const char* name, int usual)
{
    const char* value = std::getenv(name);
    return value ? std::atoi(value) : usual;
}

// A derived test seeds random_, has AnswerWhateverIsOpen called whenever the program is idle, and
// calls Step in a loop. Step picks an act by weight, and the acts draw their details from the same
// generator, so a seed stands for a run. Keep draws independent of timing, or a failure can't be
// repeated from its seed.
class Monkey : public Window {
protected:
    Monkey()
    {
        MakeFiles();
        MoveWindow(window.GetWindow(), 0, 0, 900, 640); // drawing takes most of the time
        using namespace command;
        // Exit would end the run. Import and PlaceImage are still reached, but through PlaceFile,
        // which first lines up the file they ask for.
        const std::set<int> left_out = {
            Exit,           SystemInformation, CheckForUpdates, WorkspaceBasic, WorkspaceAdvanced, LoadFontFile,
            LanguageGerman, LanguageDefault,   OpenProject,     SaveProject,    SaveProjectAs,     Import,
            PlaceImage};
        // The edit commands are listed twice on purpose of weight: their numbers land in commands_
        // twice and are drawn twice as often.
        for (const CommandTable table :
             {FileCommands(), EditCommands(), EditCommands(), ObjectCommands(), PathCommands(), LayerCommands(),
              PageCommands(), EffectsCommands(), TextCommands(), ViewCommands(), CutterCommands()}) {
            // The leading colons are needed because the fixture's method Command hides the type of
            // that name.
            for (const ::Command& command : table) {
                if (command.run && !left_out.contains(command.id) && command.id != ShowPageMenu)
                    commands_.push_back(command.id);
            }
        }
    }

    // To be called before the run when everything must be undoable. It also steers BringSomething
    // away from UseProjects and UsePanel away from section 2. std::erase removes every copy of a
    // number, so entries listed twice are gone too.
    void KeepToOneProject()
    {
        uses_projects_ = false;
        for (const int id : {command::NewProject, command::CloseProject, command::CloseAllProjects})
            std::erase(commands_, id);
    }

    // Each object counts as one besides its points, so empty groups add up as well: a group
    // without points of its own, holding two shapes of four points, gives 1 + 2 * (1 + 4) = 11.
    static size_t CountPoints(const CVX_VornObject& object)
    {
        size_t count = 1 + object.CountOwnPoints();
        for (const ObjectPtr& child : object.Children())
            count += CountPoints(*child);
        return count;
    }

    // Gives 0 to count - 1; count must not be 0, as the remainder would be undefined. A plain
    // remainder is used, whose result for a seed doesn't depend on the standard library as that of
    // a distribution would.
    int Below(size_t count) { return static_cast<int>(random_() % count); }
    // An item named twice is twice as likely, which callers use as a weight.
    template<class Item>
    Item OneOf(std::initializer_list<Item> items)
    {
        return items.begin()[Below(items.size())];
    }
    // Three times in four no key is held. Otherwise 0 to 7 covers the combinations of Alt (1),
    // Control (2) and Shift (4).
    UINT Modifiers() { return Below(4) ? 0 : Below(8); }

    POINT Place() // often on an object's corner, edge or middle
    {
        // The page is asked for first, so the layers are looked at only when there is one. One
        // time in three the place is any pixel, even if there are objects.
        if (!window.GetCurrentPage() || Layers().empty() || Below(3) == 0)
            return {Below(canvas.GetWidth()), Below(canvas.GetHeight())};
        const CVX_VornObject& object = *Layers()[Below(Layers().size())];
        // Below(3) / 2 means 0, a half or the whole: an object from 2 with width 4 gives 2, 4 or
        // 6. Far-off objects are held to 50 either way before the conversion to pixels, and the
        // pixel is then held inside the canvas.
        const POINT pixel = PixelOf(std::clamp(object.GetLeft() + object.GetWidth() * Below(3) / 2, -50.0, 50.0),
                                    std::clamp(object.GetTop() + object.GetHeight() * Below(3) / 2, -50.0, 50.0));
        return {std::clamp(pixel.x, 0, canvas.GetWidth() - 1), std::clamp(pixel.y, 0, canvas.GetHeight() - 1)};
    }

    void Step()
    {
        using Act = void (Monkey::*)();
        constexpr std::pair<int, Act> acts[] = {
            {22, &Monkey::RunAnyCommand}, {10, &Monkey::UseHistory},   {12, &Monkey::ChooseTool},
            {8, &Monkey::PressKey},       {6, &Monkey::TypeText},      {3, &Monkey::BringSomething},
            {6, &Monkey::UsePanel},       {4, &Monkey::UseBar},        {31, &Monkey::UseMouse},
            {6, &Monkey::UseFingers},     {4, &Monkey::InterruptDrag}, {4, &Monkey::UseNodes}};
        // The weights add up to 116, and kind is drawn from 0 to 115. The sum is taken from the
        // table, so an act can be added or reweighted without touching anything else.
        int kind = Below(std::accumulate(std::begin(acts), std::end(acts), 0,
                                         [](int sum, const std::pair<int, Act>& act) { return sum + act.first; }));
        // With no page most acts do little, so one step in six opens a new project instead.
        if (!window.GetCurrentPage() && Below(6) == 0)
            return void(NewProject());
        for (const auto& [weight, act] : acts) {
            // Walks down the table until the number is used up. For 25, taking off 22 leaves 3,
            // and taking off 10 more goes below zero, so UseHistory runs.
            if ((kind -= weight) < 0)
                return (this->*act)();
        }
    }

    void SelectSomething() // which most commands are about
    {
        if (Below(2))
            Command(command::SelectAll);
        else
            window.SelectNextObject(1);
    }

    void RunAnyCommand()
    {
        int command = commands_[Below(commands_.size())];
        // Small copies would fill the page many times over: 1 by 1 falls under the limit and is
        // pasted once, 2 by 2 is let through.
        if (command == command::PasteAutoFill && window.copied_objects.width * window.copied_objects.height < 4)
            command = command::Paste; // thousands of copies only take time
        // Named like UseHistory's steps, so that the name tells a replayed edit from a fresh one.
        const bool replays = command == command::Undo || command == command::Redo;
        step_name_ += replays ? " history" : " command " + std::to_string(command);
        Command(command);
    }

    void UseHistory()
    {
        step_name_ += " history";
        // Half of these are undo, a quarter redo and a quarter select all.
        Command(OneOf({command::Undo, command::Undo, command::Redo, command::SelectAll}));
    }

    void ChooseTool()
    {
        // Two times in three any tool from 0 to 30, else one of the first three, which so come up
        // at about 13% each against 2% for the others.
        tool_ = Below(3) ? Below(31) : Below(3);
        step_name_ += " tool " + std::to_string(tool_);
        window.SetTool(static_cast<CVX_VornToolType>(tool_));
    }

    void PressKey()
    {
        const UINT key = OneOf<UINT>(
            {VK_DELETE, VK_BACK, VK_ESCAPE, VK_RETURN, VK_TAB, VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN, VK_HOME, VK_END});
        step_name_ += " key " + std::to_string(key);
        // Without Alt the modifiers come down to none, Control, Shift or both.
        Press(key, Modifiers() & ~MOD_ALT);
    }

    void TypeText()
    {
        step_name_ += " typing";
        // One time in four a composition is begun before the switch, so the cases below meet text
        // that is still unfinished.
        if (Below(4) == 0)
            Compose(OneOf({L"´", L"にほ"}), 1);
        switch (Below(6)) {
        case 0: return; // the rest comes later, if ever
        case 1: return Compose(L"", 0);
        default: Type(OneOf({L"B", L"o g", L"p", L"t", L"é", L"日本"}));
        }
    }

    // Several are chosen, and what comes next is about them.
    void UseNodes()
    {
        pressed_ = true;
        // Inside InterruptDrag the button is already held, and a second drag or a change of tool
        // here would mix with it.
        if (!canvas.IsVisible() || GetCapture())
            return;
        step_name_ += " nodes, then";
        tool_ = static_cast<int>(CVX_VornToolType::ArrowNode);
        window.SetTool(CVX_VornToolType::ArrowNode);
        if (Below(2)) {
            Command(command::SelectAll);
        } else {
            const POINT from = Place(), to = Place();
            // The ends are moved outwards by 9 pixels, so even two equal places span a box of 18
            // by 18 and nodes on the very edge of an object can fall inside.
            Drag(canvas.GetWindow(), {from.x - 9, from.y - 9}, {to.x + 9, to.y + 9});
        }
        using namespace command;
        switch (Below(4)) {
        case 0: return PressKey();
        case 1: return UseBar();
        case 2: return UseMouse();
        default:
            Command(OneOf({AlignLeft, AlignBottom, AlignCenters, ConvertNodeToCorner, ConvertNodeToCusp,
                           ConvertNodeToSmooth, ConvertNodeToSymmetric, Delete}));
        }
    }

    void UseMouse()
    {
        pressed_ = true;
        if (!canvas.IsVisible())
            return; // it would press the welcome screen's buttons
        const HWND mat = canvas.GetWindow();
        const POINT from = Place(), to = Place();
        // Out of 31: 0 to 12 drag, 13 to 25 click, 26 and 27 double-click, 28 and 29 turn the
        // wheel, and 30 clicks the right button.
        const int kind = Below(31);
        step_name_ += " mouse " + std::to_string(kind) + " with tool " + std::to_string(tool_);
        if (kind < 13)
            Drag(mat, from, to, Modifiers());
        else if (kind < 26)
            Click(mat, from.x, from.y, MK_LBUTTON, Modifiers());
        else if (kind < 28)
            DoubleClick(mat, from.x, from.y);
        else if (kind < 30)
            TurnWheel(mat, from.x, from.y, OneOf({-2, 1}), Modifiers());
        else
            Click(mat, from.x, from.y, MK_RBUTTON);
    }

    void UseFingers()
    {
        pressed_ = true;
        if (!canvas.IsVisible())
            return;
        const HWND mat = canvas.GetWindow();
        const POINT from = Place(), to = Place(), other = Place();
        // 0 and 1 tap, 2 pinches on the touchpad, 3 moves one finger on the screen, and 4 and 5
        // put down a second one.
        const int kind = Below(6);
        step_name_ += " fingers " + std::to_string(kind) + " with tool " + std::to_string(tool_);
        if (kind < 2)
            return Tap(mat, from.x, from.y);
        if (kind < 3) {
            PinchTouchpad(mat, TouchPhase::Begin, {from});
            PinchTouchpad(mat, TouchPhase::Move, {to, OneOf({0.5, 1.0, 2.0}), OneOf({-1.0, 0.0, 0.3})});
            return PinchTouchpad(mat, TouchPhase::End, {to});
        }
        TouchScreen(mat, TouchPhase::Begin, 1, from.x, from.y);
        if (kind > 3)
            TouchScreen(mat, TouchPhase::Begin, 2, other.x, other.y);
        // Goes by way of the midpoint, so the finger is seen moving more than once before it is
        // lifted.
        TouchScreen(mat, TouchPhase::Move, 1, (from.x + to.x) / 2, (from.y + to.y) / 2);
        TouchScreen(mat, TouchPhase::Move, 1, to.x, to.y);
        if (kind > 3)
            TouchScreen(mat, OneOf({TouchPhase::End, TouchPhase::Cancel}), 2, other.x, other.y);
        // Every finger put down is lifted or cancelled in the same step, the second before the
        // first. One left down would carry over into the steps that follow.
        TouchScreen(mat, OneOf({TouchPhase::End, TouchPhase::Cancel}), 1, to.x, to.y);
    }

    void InterruptDrag()
    {
        pressed_ = true;
        if (!canvas.IsVisible())
            return;
        const HWND mat = canvas.GetWindow();
        const POINT from = Place(), to = Place();
        // Also ends the recursion: a nested InterruptDrag finds the mouse captured and returns.
        if (GetCapture())
            return; // there is one button
        step_name_ += " drag with tool " + std::to_string(tool_) + ", in it";
        PressMouse(mat, from.x, from.y);
        MoveMouse(mat, to.x, to.y);
        // Any act may come in the middle of the drag, even one that changes the tool or the page.
        // The button is released afterwards in any case.
        Step();
        ReleaseMouse(mat, to.x, to.y);
    }

    // Pictures, drawings and what was copied in other programs
    void BringSomething()
    {
        // 6 to 8 all lead to UseProjects, a third of the draws; with a single project only 0 to 5
        // can come up.
        const int kind = Below(uses_projects_ ? 9 : 6);
        step_name_ += " bringing " + std::to_string(kind);
        switch (kind) {
        case 0: PlaceFile(L"photo.jpg"); break;
        case 1: PlaceFile(L"transparent.png"); break;
        case 2: PlaceFile(L"clipped.svg"); break;
        case 3: CopyElsewhere({{"text/plain;charset=utf-8", "Two\nlines"}}); break;
        case 4: CopyElsewhere({{"image/png", CVX_FilePath(folder.Path(L"transparent.png")).ReadAll().value()}}); break;
        case 5: PlaceFile(L"photo.jpg", command::PlaceImage); break;
        default: UseProjects();
        }
    }

    void PlaceFile(const wchar_t* name, int command = command::Import)
    {
        // The file must be lined up first, because the command asks for it while it runs.
        NextFile(folder.Path(name));
        Command(command);
    }

    void MakeFiles()
    {
        CVX_Image picture;
        picture.Allocate(60, 40, 32);
        for (int i = 0; i < 60 * 40; ++i) {
            const int x = i % 60, y = i / 60;
            // The factors keep the colours within a byte: 59 * 4 = 236, 39 * 6 = 234 and at most
            // 63 * 4 = 252. Only a disc of radius 18 around the middle is visible, with an alpha
            // falling from 242 at its left to 208 at its right; outside it is 0.
            const uint8_t pixel[] = {uint8_t(x * 4), uint8_t(y * 6), uint8_t((x ^ y) * 4),
                                     uint8_t(std::hypot(x - 30, y - 20) < 18 ? 255 - x : 0)};
            std::ranges::copy(pixel, picture.pixels.data() + 4 * i);
        }
        EXPECT_TRUE(CVX_FilePath(folder.Path(L"transparent.png")).WriteAll(picture.EncodePng().value(), true));
        CVX_Image photo;
        photo.Allocate(60, 40, 24);
        // Drops the fourth byte of each pixel, the alpha. The offsets take the rows to follow each
        // other without gaps.
        for (int i = 0; i < 60 * 40; ++i)
            std::copy_n(picture.pixels.data() + 4 * i, 3, photo.pixels.data() + 3 * i);
        EXPECT_TRUE(CVX_FilePath(folder.Path(L"photo.jpg")).WriteAll(photo.EncodeJpeg().value(), true));
        EXPECT_TRUE(CVX_FilePath(folder.Path(L"clipped.svg"))
                        .WriteAll(R"svg(
<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200">
 <clipPath id="round"><circle cx="100" cy="100" r="70"/></clipPath>
 <g clip-path="url(#round)"><rect x="20" y="60" width="200" height="60" fill="#c03"/>
  <path d="M30 40c60 0 20 90 120 100" stroke="#046" stroke-width="9" fill="none"/></g>
 <g opacity="0.5"><text x="160" y="60" font-size="30">Ag</text><ellipse cx="220" cy="120" rx="40" ry="20"/></g>
</svg>)svg",
                                  true));
    }

    void UseBar()
    {
        pressed_ = true;
        Bars& bars = window.GetBars();
        CVX_Dialog* options = bars.tool_options.GetCurrentSection();
        const int kind = Below(6);
        step_name_ += " bar " + std::to_string(kind) + " with tool " + std::to_string(tool_);
        // Checked after the draw and the naming, so a step that does nothing still shows up in the
        // name.
        if (GetCapture() || !canvas.IsVisible())
            return;
        if (kind < 4 && options)
            UseItemOf(options->GetWindow(), [](HWND) { return true; });
        else if (kind == 4)
            UseItemOf(bars.quick_bar.GetWindow(), [](HWND) { return true; });
        else if (kind == 5)
            UseItem(bars.page_bar.GetWindow());
        // A used item may keep the keyboard, and the next keys are meant for the canvas.
        canvas.Focus();
        RunMessages();
    }

    void UsePanel()
    {
        pressed_ = true;
        if (GetCapture() || !canvas.IsVisible())
            return;
        // Gives sections 2 to 7, or 3 to 7 when there is one project.
        UseSection(SectionId{uses_projects_ ? 2 + Below(6) : 3 + Below(5)}); // the document's settings aren't undone
    }

    void UseSection(SectionId id)
    {
        pressed_ = true;
        CVX_VornPropertiesUI4& panel = window.GetPanel();
        step_name_ += " panel " + std::to_string(static_cast<int>(id));
        const HWND bar = panel.GetSideBar().GetWindow(), section = panel.GetSection(id).GetWindow();
        // One time in eight only the side bar is double-clicked, at any height, and the section is
        // left alone.
        if (Below(8) == 0)
            return DoubleClick(bar, 20, Below(GetClientRect(bar).bottom));
        if (Below(8) == 0) {
            panel.SetFloating(id, true);
            RunMessages();
        }
        panel.ShowSection(id);
        for (int i = 0; i < (uses_dialogs_ ? 1 : 3); i++) // the next may be no undo step
            UseItemOf(section, [id](HWND item) { return !OpensWhatIsMissing(id, GetDlgCtrlID(item)); });
        // Docks the section again whether or not it was floating, so each use starts from the same
        // state.
        panel.SetFloating(id, false);
        canvas.Focus();
        RunMessages();
    }

    // Font files want a file; the rest are dialogs that this program may lack.
    static bool OpensWhatIsMissing(SectionId section, int item)
    {
        // True keeps UseSection off the item. The Run functions are tested as pointers, so their
        // items come into play once a dialog is set.
        if (section == SectionId::Text)
            return item == 1682 || item == 1025 || (item == 1412 && !RunJustificationDialog);
        if (section == SectionId::Appearance)
            return (item == 1143 && !RunLineStyleDialog) || (item == 1206 && !RunPenColorDialog);
        return false;
    }

    // Picks among the direct children only. With none left after the filter it does nothing and
    // draws no number.
    template<class Condition>
    void UseItemOf(HWND dialog, Condition condition)
    {
        std::vector<HWND> items;
        for (HWND item = GetWindow(dialog, GW_CHILD); item; item = GetWindow(item, GW_HWNDNEXT)) {
            // The dialog is tested too, since a child of a disabled window still reports itself as
            // enabled.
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
        // The first two visits to a dialog use up to three items each, and the third only presses
        // a button. An item may close the dialog, so it is tested before every pass. Numbers up to
        // IDCANCEL are left for the button below.
        for (int i = 0; i < 3 && uses < 3 && IsWindow(dialog); i++)
            UseItemOf(dialog, [](HWND item) { return GetDlgCtrlID(item) > IDCANCEL; });
        if (!IsWindow(dialog))
            return;
        const int button = Below(5) ? IDOK : IDCANCEL;
        // From the fourth visit on, or without such a button, the dialog is closed outright. This
        // keeps a refused value from holding the run up for good.
        if (uses < 4 && GetDlgItem(dialog, button))
            ClickItem(dialog, button);
        else
            SendMessageW(dialog, WM_CLOSE);
    }

    virtual void OnUse() {} // of an item in a dialog, panel or bar

    void UseItem(HWND item)
    {
        OnUse();
        step_name_ += " item " + std::to_string(GetDlgCtrlID(item));
        const std::wstring kind = GetClassNameW(item);
        const CVX_Rect area = GetClientRect(item);
        if (EqualsIgnoreCase(kind, WC_BUTTON)) {
            SendMessageW(item, BM_CLICK);
        } else if (EqualsIgnoreCase(kind, WC_EDIT)) {
            SetFocus(item);
            // Selects the whole text, so that typing replaces it instead of adding to it.
            SendMessageW(item, EM_SETSEL, 0, -1);
            Type(OneOf({L"0", L"0.4", L"2", L"3 mm", L"-1", L"80%", L"nan", L"x", L"", L"1e9", L"99999", L"0.0001",
                        L"1/2", L"7,5", L"359"}));
            // Return or Tab, as a field may take its value on either.
            Press(OneOf<UINT>({VK_RETURN, VK_TAB}));
        } else if (EqualsIgnoreCase(kind, WC_COMBOBOX)) {
            // An empty list counts as one entry, because Below can't take 0.
            SendMessageW(item, CB_SETCURSEL, Below(std::max<size_t>(SendMessageW(item, CB_GETCOUNT), 1)));
            // CB_SETCURSEL doesn't notify the parent as a user's choice does, so the message is
            // sent by hand.
            SendMessageW(GetParent(item), WM_COMMAND, MakeLong(GetDlgCtrlID(item), CBN_SELCHANGE),
                         reinterpret_cast<LPARAM>(item));
        } else if (!area.IsEmpty()) {
            const auto place = [&] { return POINT{Below(area.right), Below(area.bottom)}; };
            // Half of the drags end where they began and so amount to a click. The area is known
            // not to be empty here, which Below relies on.
            const POINT from = place(), to = Below(2) ? from : place();
            Drag(item, from, to, Modifiers());
        }
        RunMessages();
    }

    void UseProjects()
    {
        const CVX_FilePath file(folder.Path(L"monkey.plenar"));
        // The file may be opened before it was ever written, so a missing one is tried as well.
        switch (Below(7)) {
        case 0: window.WriteProjectFile(file); break;
        case 1: window.OpenProjectFile(file); break;
        case 2: window.ActivateProject(Below(3)); break;
        case 3: window.SelectPage(Below(3)); break;
        case 4: window.MovePage(Below(3), Below(3)); break;
        // The page is asked for before its project is counted, and the limit of four pages keeps
        // the project from growing without end.
        case 5: window.OpenLibraryProject(file, window.GetCurrentPage() && Project().Pages().size() < 4); break;
        default: window.RunCommand(ItemId(command::FirstFont + Below(3)));
        }
        RunMessages();
    }

    void AnswerWhateverIsOpen()
    {
        const HWND box = GetActiveWindow();
        // With no other window active, what holds the program up is a menu, and Escape closes it.
        if (box == window.GetWindow())
            return Press(VK_ESCAPE); // a menu
        // How often a worker's window is met depends on the machine, so only questions draw a number.
        if (!GetDlgItem(box, IDYES) || !GetDlgItem(box, IDNO)) {
            // Windows without both Yes and No are used only if uses_dialogs_ is set; otherwise
            // they are closed without a draw, so the sequence of numbers stays the same.
            if (uses_dialogs_ && GetDlgItem(box, IDOK))
                return UseDialog(box);
            return void(SendMessageW(box, WM_CLOSE));
        }
        // A question with Cancel besides Yes and No gets No or Cancel; one without it gets either
        // answer.
        const bool asks_to_save = GetDlgItem(box, IDCANCEL); // Yes would want a file
        ClickItem(box, asks_to_save ? OneOf({IDNO, IDCANCEL}) : OneOf({IDYES, IDNO}));
    }

    std::mt19937 random_;
    std::vector<int> commands_;
    bool uses_projects_ = true;
    bool uses_dialogs_ = false; // else they are closed
    // Visits for each window, counted by UseDialog.
    std::map<HWND, int> dialog_uses_;
    int tool_ = 0;
    // Acts add to it and nothing in this class empties it, so a nested step reads on in one line,
    // such as " drag with tool 3, in it key 46".
    std::string step_name_;
    // Set before an act checks whether it can go ahead, so it tells that one was chosen, not that
    // it was carried out. This class doesn't set it back.
    bool pressed_ = false; // something with the mouse or a finger
};
