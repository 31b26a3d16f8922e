// What real windows share with other programs.
#include "desktop/hands.h"
#include "platform/clipboard.h"
#include "platform/file_dialogs.h"
#include "testing/disk.h"

#include <gtk/gtk.h>

namespace {

int updates = 0;

LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    updates += message == WM_CLIPBOARDUPDATE;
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

// Another program, as far as the X server can tell.
struct OtherProgram {
    GdkDisplay* display = gdk_display_open(nullptr);
    GtkClipboard* clipboard = gtk_clipboard_get_for_display(display, GDK_SELECTION_CLIPBOARD);
    ~OtherProgram() { gdk_display_close(display); }
};

} // namespace

TEST_F(DesktopExchange, ClipboardIsSharedWithOtherPrograms)
{
    OtherProgram other;
    const UINT own = RegisterClipboardFormatW(L"com.tessivane.vorn.obj");
    AddClipboardFormatListener(window);
    updates = 0;
    OpenClipboard();
    EmptyClipboard();
    SetClipboardData(own, std::string("\xd2\x04\0\0", 4));
    SetClipboardText(L"Größe 😀");
    CloseClipboard();
    EXPECT_TRUE(RunUntil([] { return updates == 1; }));
    char* text = gtk_clipboard_wait_for_text(other.clipboard);
    EXPECT_STREQ(text, "Größe 😀");
    g_free(text);

    GdkPixbuf* picture = gdk_pixbuf_new(GDK_COLORSPACE_RGB, false, 8, 2, 1);
    gdk_pixbuf_fill(picture, 0xFF000000);
    gtk_clipboard_set_image(other.clipboard, picture);
    g_object_unref(picture);
    EXPECT_TRUE(RunUntil([] { return updates == 2; }));
    EXPECT_EQ(GetClipboardFormats(), std::vector<UINT>{CF_BITMAP});
    OpenClipboard();
    EXPECT_EQ(GetClipboardData(CF_BITMAP).value_or("").substr(40), std::string("\0\0\xff\xff\0\0\xff\xff", 8));
    EXPECT_EQ(GetClipboardData(own), std::nullopt);
    CloseClipboard();

    gtk_clipboard_set_text(other.clipboard, "théirs", -1);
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
    KillTimer(nullptr, timer);
    hands.Wait();
    EXPECT_EQ(ReadWholeFile(folder.Path(L"drawing.svg")), "precious");
}
