// Every command that a menu, a bar or a key can send, with no project, an empty one and a selection; then in further
// situations, until it has shown an effect.
#include "foundation/language.h"
#include "platform/printing/printing.h"
#include "platform/windows/clipboard.h"
#include "platform/windows/private/backend.h"
#include "platform/windows/resource_data.h"
#include "ui/main_window/window.h"

#include <cairo.h>
#include <set>

namespace {

// Submenus are entered recursively and contribute only their items. Separators have the number 0
// and are left out by the test for a positive one; the set merges commands that appear in several
// menus.
void CollectCommands(HMENU menu, std::set<int>& ids)
{
    for (int position = 0; position < GetMenuItemCount(menu); position++) {
        if (const HMENU below = GetSubMenu(menu, position))
            CollectCommands(below, ids);
        else if (const int id = static_cast<int>(GetMenuItemID(menu, position)); id > 0)
            ids.insert(id);
    }
}

// Joins the commands of eight menus with those of the key table, since some can be reached by a
// key alone. A key table that can't be decoded makes value() throw, so the test can't pass quietly
// with half a list.
std::set<int> ListCommands()
{
    std::set<int> ids;
    for (const int id : {657, 259, 260, 289, 297, 373, 519, 656}) {
        const HMENU menu = LoadMenuW(GetProgramModule(), MenuId{id});
        CollectCommands(menu, ids);
        DestroyMenu(menu);
    }
    const auto keys = DecodeAccelerators(FindResourceData(GetProgramModule(), L"ACCELERATORS", 128));
    for (const Accelerator& key : keys.value())
        ids.insert(static_cast<int>(key.command));
    return ids; // the bars' buttons send commands of these
}

// Holds the variable for its own lifetime. An existing value is overwritten, and at the end the
// variable is removed, not restored.
struct AllCommandsShown {
    AllCommandsShown() { setenv("ORVELLE_ALL_COMMANDS", "1", 1); }
    ~AllCommandsShown() { unsetenv("ORVELLE_ALL_COMMANDS"); }
};

// The order counts: the test walks the values from 0 to Saved. In the first three each command is
// sent; from Two on, only those that have shown no effect yet. A new situation belongs between
// Three and Saved.
enum class Situation { NoProject, Empty, Three, Two, Text, ClipGroup, MaskGroup, Nodes, Untidy, Saved };

// The order of the bases matters: the variable is set before the window is built and removed only
// after it is gone.
struct AllCommands : AllCommandsShown, Window {
    void Arrange(Situation situation)
    {
        using enum Situation;
        // Starts from nothing each time. If closing asks a question that has a No button,
        // CloseWhateverIsOpen declines.
        while (CountProjects() > 0)
            Command(command::CloseProject);
        if (situation == NoProject)
            return;
        OpenClipboard(), EmptyClipboard(), CloseClipboard();
        NewProject();
        window.SetTool(CVX_VornToolType::Arrow);
        if (situation == Empty)
            return;
        // Only the middle shapes get selected. The first and the last stay unselected, so the
        // selection has neighbours on both sides in the order of the layers.
        CVX_VornObject *back = &AddRectangle(0.5, 0.5, 1, 1), *a = &AddRectangle(1, 2, 3, 2),
                       *b = &AddRectangle(2, 3, 4, 3), *c = &AddRectangle(2.5, 1, 1, 8),
                       *front = &AddRectangle(9, 9, 1, 1);
        Select(situation == Three ? ObjectLinks{a, b, c} : ObjectLinks{a, b});
        if (situation == Three) {
            Command(command::Copy);
        } else if (situation == Text) {
            window.SetTool(CVX_VornToolType::Text);
            Click(canvas.GetWindow(), PixelOf(7, 3).x, PixelOf(7, 3).y);
            Type(L"a");
            window.SetTool(CVX_VornToolType::Arrow);
            // The new text is the last layer. It is selected only after the change of tool, as an
            // object and not as text being edited.
            Select({Layers().back().get()});
            window.SetTextSize(1.5);
        } else if (situation == ClipGroup || situation == MaskGroup) {
            Command(situation == ClipGroup ? command::SetClipPath : command::SetMask);
        } else if (situation == Nodes) {
            window.SetTool(CVX_VornToolType::Draw);
            for (const POINT place : {PixelOf(7, 2), PixelOf(9, 4), PixelOf(11, 2)})
                Click(canvas.GetWindow(), place.x, place.y);
            Press(VK_RETURN);
            window.SetTool(CVX_VornToolType::ArrowNode);
            Select({Layers().back().get()});
            Command(command::SelectAll);
            Command(command::ConvertNodeToSymmetric);
        } else if (situation == Untidy) {
            Command(command::AddLayerFolder);
            back->SetVisible(false);
            front->SetLocked(true);
            const double spacing = 0.5;
            a->SetPierceSettings(&spacing, true);
            Page().guidelines.Add(std::make_unique<CVX_VornGuideline>());
            Page().guidelines.Horizontal()[0]->y = 5;
            Page().guidelines_shown = true;
            AddPage();
            AddRectangle(1, 1, 1, 1);
            // Takes back the last rectangle so that there is something to redo. The hidden and
            // locked shapes, the guideline and the second page likewise give work to commands that
            // have none in a tidy project.
            Command(command::Undo);
            Select({a});
            Command(command::ZoomIn);
        } else if (situation == Saved) {
            Command(command::MatSize24x24);
            Page().guidelines.Add(std::make_unique<CVX_VornGuideline>());
            Page().guidelines.Horizontal()[0]->y = 5;
            Page().guidelines.Horizontal()[0]->locked = true;
            Page().guidelines_shown = false;
            SaveAs(L"saved.plenar");
            // Added after saving, so the project differs from its file.
            AddRectangle(1, 1, 1, 1);
        }
    }

    // All that the user could notice
    std::string Look()
    {
        RunMessages();
        // Boxes are closed again before anyone can look, so their count stands for them: a command
        // that only opened a dialog still changes the result.
        std::string seen = std::to_string(boxes_shown) + ToUtf8(GetWindowTextW(window.GetWindow()));
        OpenClipboard();
        seen += std::to_string(GetClipboardFormats().size());
        CloseClipboard();
        EnumThreadWindows([&](HWND each) {
            seen += IsWindowVisible(each) ? "+" : "";
            return true;
        });
        if (window.GetCurrentPage()) {
            seen += ToUtf8(DescribeProject().text + UndoName()) + std::to_string(History().GetIndex());
            for (const auto& guideline : Page().guidelines.Horizontal())
                seen += guideline->locked ? "locked" : "free";
        }
        for (const int id : commands) {
            if (const auto item = Item(id))
                seen += std::to_string(item->fState);
        }
        // The pixels are reduced to a hash, since two looks are only compared for equality. The
        // size is stride times height, which includes any padding at the row ends.
        cairo_surface_t* picture = Picture(window.GetWindow());
        const auto size =
            size_t(cairo_image_surface_get_stride(picture)) * size_t(cairo_image_surface_get_height(picture));
        const std::string_view pixels(reinterpret_cast<const char*>(cairo_image_surface_get_data(picture)), size);
        return seen + std::to_string(std::hash<std::string_view>()(pixels));
    }

    bool Changes(int id)
    {
        const std::string before = Look();
        // An empty answer is laid out for a file dialog. If it is gone after the command, the
        // command asked for a file, and that counts as an effect; if not, the exchange removes it
        // before the next command.
        NextFile(L"");
        Command(id);
        const bool asked_for_file = std::exchange(GetPresetAnswers().files, {}).empty();
        return asked_for_file || !TakeOpenedAddresses().empty() || Look() != before;
    }

    // Runs when the program is idle within a command and ends whatever it waits for: Escape if the
    // main window itself is active, No where a box offers it, otherwise a request to close.
    void CloseWhateverIsOpen()
    {
        boxes_shown++;
        const HWND box = GetActiveWindow();
        if (box == window.GetWindow())
            Press(VK_ESCAPE);
        else if (GetDlgItem(box, IDNO))
            ClickItem(box, IDNO);
        else
            SendMessageW(box, WM_CLOSE);
    }

    const std::set<int> commands = ListCommands();
    int boxes_shown = 0;
    StandInPrinter printer;
};

} // namespace

TEST_F(AllCommands, ActOrAreGray)
{
    if (getenv("TEST_LANGUAGE"))
        GTEST_SKIP() << "takes long, and shows nothing else with another number format";
    using namespace command;
    const std::set<int> without_effect = {
        Sepia,          BorderWizard, Bridge,    ShowLayer,
        LockLayer,      RenameLayer,  HideLayer, UnlockLayer, // the list of layers takes them out of its menu
        PreviewAll,     32816,        33050,                  // keys that are taken and lead nowhere
        RecentProjects,                                       // the place of a list
        InstallDriver,                                        // there is no installer to start
    };
    MoveWindow(window.GetWindow(), 0, 0, 800, 560);
    printer.in_dialog = [this](auto&) {
        boxes_shown++;
        return false;
    };
    WheneverIdle([this] { CloseWhateverIsOpen(); });
    std::set<int> have_acted;
    for (int situation = 0; situation <= int(Situation::Saved); situation++) {
        // Arranging is slow, so it is repeated only after a command that changed something; one
        // without effect leaves the situation fit for the next.
        bool is_arranged = false;
        for (const int id : commands) {
            if (id == Exit || (situation > int(Situation::Three) && have_acted.contains(id)))
                continue;
            if (!is_arranged)
                Arrange(Situation{situation});
            const bool is_gray = !window.IsCommandEnabled(ItemId(id)); // it is sent, too, and does no harm
            const bool has_changed = Changes(id);
            // An item that is already checked may change nothing when chosen again, so its check
            // mark is accepted as the effect. What a gray command does is not credited to it.
            if (!is_gray && (has_changed || (Item(id) && IsChecked(id))))
                have_acted.insert(id);
            is_arranged = !has_changed;
            // One of the commands may have switched the language, which would alter the captions
            // and pictures for all that follow.
            LoadLanguageModule(GetPreferences().language_code = L"EN");
        }
    }
    // Works in both directions: a command without effect fails unless it is in the list above, and
    // a listed one fails as soon as it shows an effect.
    for (const int id : commands)
        EXPECT_EQ(have_acted.contains(id), id != Exit && !without_effect.contains(id))
            << id << " " << (Item(id) ? ToUtf8(TextOf(id)) : "");
}
