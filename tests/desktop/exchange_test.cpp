// What real windows share with other programs.
#include "desktop/hands.h"
#include "platform/windows/clipboard.h"
#include "platform/windows/dialog.h"
#include "platform/windows/file_dialogs.h"
#include "platform/windows/private/window_core.h"
#include "testing/disk.h"

#include <atomic>
#include <gtk/gtk.h>

namespace {

int updates = 0;
DroppedFiles dropped;

LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    updates += message == WM_CLIPBOARDUPDATE;
    if (message == WM_DROPFILES)
        dropped = *reinterpret_cast<HDROP>(wParam);
    return DefWindowProcW(window, message, wParam, lParam);
}

class DesktopExchange : public testing::Test {
protected:
    DesktopExchange()
    {
        EXPECT_TRUE(OpenPlatform(false));
        RegisterClassExW({.lpfnWndProc = Procedure, .lpszClassName = L"Exchange"});
        window = CreateWindowExW(0, L"Exchange", L"Exchange", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 200, 150, 300, 200);
        RunUntil([&] { return GetActiveWindow() == window; });
    }
    ~DesktopExchange() override { ClosePlatform(); }

    HWND window;
};

// Another program, as far as the X server can tell. It stays: GTK can't close a display without complaints.
GdkDisplay* OtherProgram()
{
    static GdkDisplay* const display = gdk_display_open(nullptr);
    return display;
}

} // namespace

TEST_F(DesktopExchange, ClipboardIsSharedWithOtherPrograms)
{
    GtkClipboard* theirs = gtk_clipboard_get_for_display(OtherProgram(), GDK_SELECTION_CLIPBOARD);
    const UINT own = RegisterClipboardFormatW(L"com.tessivane.vorn.obj");
    AddClipboardFormatListener(window);
    updates = 0;
    OpenClipboard();
    EmptyClipboard();
    SetClipboardData(own, std::string("\xd2\x04\0\0", 4));
    SetClipboardText(L"Größe 😀");
    CloseClipboard();
    EXPECT_TRUE(RunUntil([] { return updates == 1; }));
    char* text = gtk_clipboard_wait_for_text(theirs);
    EXPECT_STREQ(text, "Größe 😀");
    g_free(text);

    GdkPixbuf* picture = gdk_pixbuf_new(GDK_COLORSPACE_RGB, false, 8, 2, 1);
    gdk_pixbuf_fill(picture, 0xFF000000);
    gtk_clipboard_set_image(theirs, picture);
    g_object_unref(picture);
    EXPECT_TRUE(RunUntil([] { return updates == 2; }));
    EXPECT_EQ(GetClipboardFormats(), std::vector<UINT>{CF_BITMAP});
    OpenClipboard();
    EXPECT_EQ(GetClipboardData(CF_BITMAP).value_or("").substr(40), std::string("\0\0\xff\xff\0\0\xff\xff", 8));
    EXPECT_EQ(GetClipboardData(own), std::nullopt);
    CloseClipboard();

    gtk_clipboard_set_text(theirs, "théirs", -1);
    EXPECT_TRUE(RunUntil([] { return updates == 3; }));
    OpenClipboard();
    EXPECT_EQ(GetClipboardText(), L"théirs");
    EmptyClipboard();
    CloseClipboard();
    EXPECT_TRUE(RunUntil([] { return GetClipboardFormats().empty(); }));
}

TEST_F(DesktopExchange, SavingAsksBeforeItReplacesAFile)
{
    TemporaryFolder folder;
    ASSERT_TRUE(ReplaceWholeFile(folder.Path(L"drawing.svg"), "precious"));
    FileRequest request{.kind = FileRequest::Kind::Save, .owner = window, .title = L"Save drawing"};
    request.folder = folder.Path();
    request.name = L"untitled";
    request.filters = {{L"SVG", {L"*.svg"}}, {L"All Files", {L"*.*"}}};

    Do("key a");
    Thread hands;
    ASSERT_TRUE(hands.Start([] {
        const std::string dialog = "xdotool search --sync --onlyvisible --name 'Save drawing' windowfocus --sync";
        for (const std::string& step : {
                 dialog + " key ctrl+a type drawing", // without the extension
                 std::string("xdotool key Return search --sync --onlyvisible --name Question windowfocus --sync"),
                 std::string("xdotool key Escape; while xdotool search --onlyvisible --name Question; do :; done"),
                 dialog + " key ctrl+a type other",
                 std::string("xdotool key Return"),
             })
            EXPECT_EQ(std::system(("timeout 60 sh -c \"" + step + "\" >/dev/null 2>&1").c_str()), 0) << step;
    }));
    const uintptr_t timer = SetTimer(nullptr, 0, 10, [](HWND, UINT, uintptr_t, uint32_t) { updates++; });
    updates = 0;
    EXPECT_EQ(ChooseFiles(request), std::vector<std::wstring>{folder.Path(L"other.svg")});
    EXPECT_GT(updates, 20) << "timers go on meanwhile";
    {
        const ModalRun next({window});
        NoteShown();
        EXPECT_EQ(GetTimeToSee(), 0u) << "the user has opened it by the answer";
    }
    KillTimer(nullptr, timer);
    hands.Wait();
    EXPECT_EQ(ReadWholeFile(folder.Path(L"drawing.svg")), "precious");
}

TEST_F(DesktopExchange, AMessageThatComesOverAFileDialogTakesItsKeysAndGivesThemBack)
{
    static std::atomic<int> answer = 0;
    const auto ask = [](HWND, UINT, uintptr_t timer, uint32_t) {
        KillTimer(nullptr, timer);
        answer = MessageBoxW(GetActiveWindow(), L"May a phone cut?", L"Phone", MB_OKCANCEL);
    };
    std::atomic<bool> closed = false;
    Thread hands;
    ASSERT_TRUE(hands.Start([&] {
        const auto await = [](const std::string& title) {
            const std::string search =
                "timeout 60 xdotool search --sync --onlyvisible --name '" + title + "' >/dev/null";
            EXPECT_EQ(std::system(search.c_str()), 0);
        };
        await("Open drawing");
        RunOnUserInterface([&] { SetTimer(nullptr, 0, 10, ask); });
        await("Phone");
        while (!closed) // who is too fast has to wait again
            std::ignore = std::system(answer ? "xdotool key Escape sleep 1" : "xdotool sleep 1 key Return sleep 0.2");
    }));
    const TemporaryFolder folder;
    FileRequest request{.kind = FileRequest::Kind::Open, .owner = window, .title = L"Open drawing"};
    request.folder = folder.Path();
    {
        const ModalRun others_wait({window});
        EXPECT_TRUE(ChooseFiles(request).empty());
        closed = true;
    }
    hands.Wait();
    EXPECT_EQ(answer, IDOK);
}

TEST_F(DesktopExchange, DialogsThatEndByThemselvesLeaveTheKeysToAnotherProgram)
{
    GtkWidget* letter = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_screen(GTK_WINDOW(letter), gdk_display_get_default_screen(OtherProgram()));
    gtk_window_set_title(GTK_WINDOW(letter), "Letter");
    gtk_widget_show(letter);
    Do("search --sync --onlyvisible --name '^Exchange$' windowactivate --sync");
    // The user turns to the letter while the first one is there; the second one comes meanwhile.
    for (const std::string turn : {"search --sync --onlyvisible --name '^Letter$' windowactivate --sync ", ""}) {
        Thread hands;
        ASSERT_TRUE(hands.Start([&] {
            const std::string await = "xdotool search --sync --onlyvisible --name '^Cutting$' ";
            EXPECT_EQ(std::system((await + turn + "sleep 0.3").c_str()), 0);
            RunOnUserInterface([] { EndDialog(GetTopLevelWindows().back(), IDOK); });
        }));
        MessageBoxW(window, L"Please wait", L"Cutting", MB_OK);
        hands.Wait();
        Do("sleep 0.3 getactivewindow getwindowname | grep -q Letter");
    }
    gtk_widget_destroy(letter);
}

TEST_F(DesktopExchange, FilesAreDroppedFromOtherPrograms)
{
    SetWindowLongPtrW(window, GWL_EXSTYLE, WS_EX_ACCEPTFILES);
    GtkWidget* source = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_screen(GTK_WINDOW(source), gdk_display_get_default_screen(OtherProgram()));
    gtk_window_set_title(GTK_WINDOW(source), "Files");
    gtk_window_resize(GTK_WINDOW(source), 100, 100);
    gtk_window_move(GTK_WINDOW(source), 700, 200);
    gtk_drag_source_set(source, GDK_BUTTON1_MASK, nullptr, 0, GDK_ACTION_COPY);
    gtk_drag_source_add_uri_targets(source);
    const auto give = +[](GtkWidget*, GdkDragContext*, GtkSelectionData* data, guint, guint, gpointer) {
        char first[] = "file:///tmp/Gr%C3%B6%C3%9Fe%201.svg", second[] = "file:///tmp/b.svg";
        char* addresses[] = {first, second, nullptr};
        gtk_selection_data_set_uris(data, addresses);
    };
    g_signal_connect(source, "drag-data-get", G_CALLBACK(give), nullptr);
    gtk_widget_show(source);
    Do("search --sync --onlyvisible --name '^Files$' windowfocus --sync");

    Do("mousemove 750 250 mousedown 1");
    for (int x = 740; x > 700; x -= 10)
        Do("mousemove " + std::to_string(x) + " 250");
    const POINT target = ClientToScreen(window, POINT{30, 40});
    for (int offset : {5, 0})
        Do("mousemove " + std::to_string(target.x + offset) + " " + std::to_string(target.y));
    RunUntil([start = GetTickCount64()] { return GetTickCount64() - start > 300; });
    Do("mouseup 1");
    EXPECT_TRUE(RunUntil([] { return !dropped.paths.empty(); }));
    EXPECT_EQ(dropped.paths, (std::vector<std::wstring>{L"/tmp/Größe 1.svg", L"/tmp/b.svg"}));
    EXPECT_EQ(dropped.point, (POINT{30, 40}));
    gtk_widget_destroy(source);
}
