// The clipboard, dropped files, file dialogs and other programs.
#include "platform/windows/clipboard.h"
#include "platform/windows/file_dialogs.h"
#include "platform/windows/shell.h"
#include "platform/windows/testing.h"
#include "testing/disk.h"

#include <cairo.h>
#include <gtest/gtest.h>

namespace {

// Global because Procedure is a plain function that cannot reach the fixture. The fixture's
// constructor sets it back to 0, so a test counts only its own notifications.
int updates = 0;
DroppedFiles dropped;

LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_CLIPBOARDUPDATE)
        updates++;
    // wParam carries a pointer to the dropped files. Copying what it points to lets a test look at
    // paths and point after the message has been handled.
    if (message == WM_DROPFILES)
        dropped = *reinterpret_cast<HDROP>(wParam);
    return DefWindowProcW(window, message, wParam, lParam);
}

class Exchange : public testing::Test {
protected:
    Exchange()
    {
        updates = 0;
        RegisterClassExW({.lpfnWndProc = Procedure, .lpszClassName = L"Exchange"});
        window = CreateWindowExW(0, L"Exchange", L"", WS_POPUP | WS_VISIBLE, 10, 20, 300, 200);
    }

    // As a member it is built before the constructor's body runs, which already needs it to
    // register a class and create a window.
    HeadlessPlatform platform;
    HWND window;
};

// Returns the bytes of a PNG whose first row is opaque red. The surface has an alpha channel and
// starts out cleared, so the rows below stay transparent; PicturesComeAsBitmaps depends on that.
std::string MakePng(int width, int height)
{
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height);
    cairo_t* cairo = cairo_create(surface); // red on top, nothing below
    cairo_set_source_rgb(cairo, 1, 0, 0);
    cairo_rectangle(cairo, 0, 0, width, 1);
    cairo_fill(cairo);
    cairo_destroy(cairo);
    std::string png;
    // Cairo hands over the encoded picture in pieces, so the callback appends to the string
    // instead of assigning. The surface must live until this call is done.
    cairo_surface_write_to_png_stream(
        surface,
        [](void* target, const unsigned char* data, unsigned size) {
            static_cast<std::string*>(target)->append(reinterpret_cast<const char*>(data), size);
            return CAIRO_STATUS_SUCCESS;
        },
        &png);
    cairo_surface_destroy(surface);
    return png;
}

} // namespace

TEST_F(Exchange, OwnFormatTellsItsOwner)
{
    const UINT own = RegisterClipboardFormatW(L"com.tessivane.vorn.obj");
    EXPECT_EQ(RegisterClipboardFormatW(L"com.tessivane.vorn.obj"), own);
    EXPECT_NE(RegisterClipboardFormatW(L"other"), own);
    EXPECT_EQ(RegisterClipboardFormatW(L""), 0u);
    ASSERT_TRUE(AddClipboardFormatListener(window));

    // Writing takes two steps first: open, then empty. Text set before either of them is refused,
    // and so is a second opening while the first one lasts.
    EXPECT_FALSE(SetClipboardText(L"not open"));
    ASSERT_TRUE(OpenClipboard());
    EXPECT_FALSE(OpenClipboard());
    EXPECT_FALSE(SetClipboardText(L"not emptied"));
    EXPECT_TRUE(EmptyClipboard());
    EXPECT_TRUE(SetClipboardData(own, "1234"));
    EXPECT_TRUE(SetClipboardText(L"Größe 😀"));
    // No format was registered under this number, so the data is refused and the number is missing
    // from the list of formats below.
    EXPECT_FALSE(SetClipboardData(own + 100, "unknown"));
    EXPECT_TRUE(CloseClipboard());
    EXPECT_FALSE(CloseClipboard());
    // The listener hears of the change through the message queue. Two formats set between one
    // opening and closing count as one update.
    RunMessages();
    EXPECT_EQ(updates, 1);
    EXPECT_EQ(GetClipboardFormats(), (std::vector<UINT>{own, CF_UNICODETEXT}));
    OpenClipboard();
    EXPECT_EQ(GetClipboardData(own), "1234");
    EXPECT_EQ(GetClipboardText(), L"Größe 😀");
    CloseClipboard();

    // Another program's copy replaces everything, so the own format is gone, which tells that the
    // content is no longer ours. HTML gets no format here; plain text becomes CF_UNICODETEXT.
    CopyElsewhere({{"text/html", "<b>x</b>"}, {"text/plain;charset=utf-8", "x"}});
    EXPECT_EQ(updates, 2);
    EXPECT_EQ(GetClipboardFormats(), std::vector<UINT>{CF_UNICODETEXT});
    OpenClipboard();
    EXPECT_EQ(GetClipboardData(own), std::nullopt);
    CloseClipboard();

    EXPECT_TRUE(RemoveClipboardFormatListener(window));
    CopyElsewhere({});
    EXPECT_EQ(updates, 2);
}

TEST_F(Exchange, PicturesComeAsBitmaps)
{
    CopyElsewhere({{"image/png", MakePng(3, 2)}});
    EXPECT_EQ(GetClipboardFormats(), std::vector<UINT>{CF_BITMAP});
    OpenClipboard();
    const std::string bitmap = GetClipboardData(CF_BITMAP).value_or("");
    // A header of 40 bytes, then 2 rows of 3 pixels with 4 bytes each: 64 in all. The test must
    // stop here on a mismatch, because substr throws when it starts past the end.
    ASSERT_EQ(bitmap.size(), 40u + 2 * 3 * 4);
    // Little-endian numbers: header size 0x28 = 40, width 3, height 2. A positive height means the
    // bottom row is stored first, so offset 40 is the lower row and 40 + 12 = 52 the upper one.
    // The explicit length keeps the zero bytes.
    EXPECT_EQ(bitmap.substr(0, 12), std::string("\x28\0\0\0\3\0\0\0\2\0\0\0", 12));
    EXPECT_EQ(bitmap.substr(40, 4), "\xff\xff\xff\xff") << "white below";
    // Bytes go blue, green, red, alpha.
    EXPECT_EQ(bitmap.substr(40 + 3 * 4, 4), std::string("\0\0\xff\xff", 4)) << "red on top";
    CloseClipboard();

    // 40 bytes end just behind the PNG's header, before any complete pixel data. The reader gets
    // nothing rather than half a picture.
    CopyElsewhere({{"image/png", MakePng(3, 2).substr(0, 40)}});
    OpenClipboard();
    EXPECT_EQ(GetClipboardData(CF_BITMAP), std::nullopt);
    CloseClipboard();
}

TEST_F(Exchange, FilesFallOnWindowsThatTakeThem)
{
    const HWND child = CreateWindowExW(0, L"Exchange", L"", WS_CHILD | WS_VISIBLE, 50, 50, 100, 100, window);
    DropFiles(child, 5, 6, {L"/a.svg"});
    EXPECT_TRUE(dropped.paths.empty());
    // Only the parent takes files, so a drop on the child goes up to it. The point is converted on
    // the way: 50 + 5 and 50 + 6 give 55, 56 in the parent.
    SetWindowLongPtrW(window, GWL_EXSTYLE, WS_EX_ACCEPTFILES);
    DropFiles(child, 5, 6, {L"/a.svg", L"/ö b.svg"});
    EXPECT_EQ(dropped.paths, (std::vector<std::wstring>{L"/a.svg", L"/ö b.svg"}));
    EXPECT_EQ(dropped.point, (POINT{55, 56}));
    // Without this, the files of the drop before would look like those of the next one.
    dropped = {};
    EnableWindow(window, false);
    DropFiles(child, 5, 6, {L"/a.svg"});
    EXPECT_TRUE(dropped.paths.empty()) << "a dialog is in front";
}

TEST_F(Exchange, AddressesGoToOtherPrograms)
{
    EXPECT_TRUE(ShellExecuteW(L"https://example.com/a?b=ü"));
    EXPECT_TRUE(ShellExecuteW(L"/tmp/50% off: ü.pdf"));
    EXPECT_TRUE(ShowInFileManager(L"/tmp/info.txt"));
    // The web address passes unchanged, while a path becomes a file address: "%" turns into %25, a
    // space into %20 and "ü" into its two UTF-8 bytes. Slashes and the colon stay.
    EXPECT_EQ(TakeOpenedAddresses(),
              (std::vector<std::string>{"https://example.com/a?b=ü", "file:///tmp/50%25%20off:%20%C3%BC.pdf",
                                        "file:///tmp/info.txt"}));
}

TEST_F(Exchange, FileDialogsAnswerAsSetBefore)
{
    FileRequest request{.kind = FileRequest::Kind::OpenSeveral, .owner = window};
    // Answers queue up, and ChooseFiles takes one per call in this order. The empty name yields an
    // empty list.
    NextFiles({L"/a", L"/b"});
    NextFile(L"");
    EXPECT_EQ(ChooseFiles(request), (std::vector<std::wstring>{L"/a", L"/b"}));
    EXPECT_TRUE(ChooseFiles(request).empty());

    request.kind = FileRequest::Kind::Save;
    request.filters = {{L"SVG", {L"*.svg"}}, {L"JPEG", {L"*.jpg", L"*.jpeg"}}};
    NextFile(L"/drawing.JPEG");
    EXPECT_EQ(ChooseFiles(request), std::vector<std::wstring>{L"/drawing.JPEG"});
    EXPECT_EQ(request.chosen_filter, 1u);
    // The filter chosen by the call before is still set, so a name without extension gets the
    // first pattern of JPEG.
    NextFile(L"/drawing");
    EXPECT_EQ(ChooseFiles(request), std::vector<std::wstring>{L"/drawing.jpg"});
}

TEST(FileDialogs, NamesGetTheExtensionOfTheirType)
{
    FileRequest request;
    request.filters = {{L"PLENAR", {L"*.plenar"}}, {L"JPEG", {L"*.jpg", L"*.jpeg"}}, {L"All", {L"*.*"}}};
    struct {
        size_t filter;
        const wchar_t *extension, *name, *complete;
    } cases[] = {
        {0, L"", L"/a.b/drawing", L"/a.b/drawing.plenar"},
        {0, L"plenar", L"version 1.2", L"version 1.2.plenar"},
        {0, L"plenar", L"drawing.PLENAR", L"drawing.PLENAR"},
        {0, L"plenar", L"drawing.", L"drawing.plenar"},
        {1, L"plenar", L"drawing.plenar", L"drawing.jpg"},
        {1, L"jpeg", L"drawing", L"drawing.jpeg"},
        {1, L"", L"drawing.jpeg", L"drawing.jpeg"},
        {2, L"plenar", L"drawing", L"drawing.plenar"},
        {2, L"plenar", L"drawing.svg", L"drawing.svg"},
        {2, L"", L"drawing", L"drawing"},
        {0, L"", L"", L""},
    };
    // A known extension of another type is replaced, an unknown one such as "2" in "version 1.2"
    // is kept and added to. The default extension counts only if the filter has it: "jpeg" does
    // for JPEG, "plenar" does not and gives way to "jpg". With "*.*" a name keeps its extension,
    // and the default only fills a gap. An empty name stays empty.
    for (const auto& [filter, extension, name, complete] : cases) {
        request.chosen_filter = filter;
        request.default_extension = extension;
        EXPECT_EQ(CompleteFileName(name, request), complete) << filter << " " << ToUtf8(name);
    }
    request.chosen_filter = 0;
    // Makes "dxf" known although no filter lists it, so it is replaced, while "2" is still part of
    // the name.
    request.is_extension = [](std::wstring_view extension) { return extension == L"dxf"; };
    EXPECT_EQ(AcceptFileName(L"Box.dxf", request), L"Box.plenar");
    EXPECT_EQ(AcceptFileName(L"version 1.2", request), L"version 1.2.plenar");
    // An extension that belongs to another filter wins here: the name stays and the filter moves
    // from 0 to 1. CompleteFileName would keep the filter and change the name.
    EXPECT_EQ(AcceptFileName(L"drawing.JPEG", request), L"drawing.JPEG");
    EXPECT_EQ(request.chosen_filter, 1u);
}
