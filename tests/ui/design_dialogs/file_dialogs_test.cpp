// The dialogs of ui/file_dialogs, which stand on the same base and pass the same checks.
#include "document/pictures/image_object.h"
#include "document/text/font_usage.h"
#include "formats/import/import_formats.h"
#include "foundation/encodings/zip_writer.h"
#include "imaging/image.h"
#include "platform/system/threads.h"
#include "testing/disk.h"
#include "testing/pdf_file.h"
#include "testing/window_items.h"
#include "ui/design_dialogs/dialog_test.h"
#include "ui/file_dialogs/file_dialogs.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/toolkit/controls/tab.h"

#include <cerrno>
#include <cstring>

namespace {

using Test = DesignDialogTest;

// Made at the first call and kept until the program ends, so the paths in it stay valid for all
// tests and for the plain functions in the table, which have no fixture to keep a folder in.
const TemporaryFolder& Folder()
{
    static const TemporaryFolder folder;
    return folder;
}

// Two inches square: a dark red ring of an inch across, and a light blue square in the top left corner.
CVX_FilePath SamplePicture()
{
    CVX_Image picture;
    picture.Allocate(200, 200, 24);
    // 200 pixels at 100 to the inch are the two inches that the widths in the tracing tests refer
    // to.
    picture.dpiX = picture.dpiY = 100;
    for (int y = 0; y < 200; y++) {
        for (int x = 0; x < 200; x++) {
            // The middle of pixels 0 to 199 is 99.5. Radii from 25 to 50 pixels give a ring that
            // is 100 pixels, or one inch, across; the square in the corner ends at a distance of
            // about 85 and does not touch it.
            const double radius = std::hypot(x - 99.5, y - 99.5);
            const uint32_t color = radius > 25 && radius < 50 ? 0x2020A0 : x < 40 && y < 40 ? 0xFFC080 : 0xFFFFFF;
            // The lowest byte goes first, and the channels are red, green and blue: 0xFFC080 is
            // stored as 0x80, 0xC0, 0xFF.
            for (int channel = 0; channel < 3; channel++)
                picture.Row(y)[3 * x + channel] = static_cast<uint8_t>(color >> 8 * channel);
        }
    }
    const CVX_FilePath file(Folder().Path(L"ring.png"));
    file.WriteAll(*picture.EncodePng(), true);
    return file;
}

void SelectPicture(Test& test)
{
    test.window.ImportImageFile(SamplePicture());
}

void SelectText(Test& test)
{
    test.Select({});
    test.window.PasteText(L"Sample");
    test.Selection().EndTextEditing();
}

void AwaitTrace(Test& test)
{
    // The item 3034 is visible while a trace is running. A window that is gone is not visible
    // either, so the loop also ends when OK closes the dialog in the meantime.
    while (IsWindowVisible(test.Item(3034))) {
        Advance(300);
        // Nobody sets this event; the wait only gives real time to the work in the background,
        // which Advance alone does not.
        WaitEvent().Wait(1);
    }
}

void Trace(Test& test)
{
    DropFiles(test.dialog, 5, 5, {SamplePicture().GetPath()});
    AwaitTrace(test);
}

void ShowPage(Test& test, int tab, int page, const char* picture_name)
{
    // The cast is to a reference and so throws when the item is no tab, where a pointer would go
    // on as null.
    dynamic_cast<CVX_ControlTab&>(*FindControl(test.Item(tab))).SelectPage(page);
    if (const char* folder = std::getenv("TEST_PICTURES"))
        SavePicture(test.dialog, FromUtf8(std::string(folder) + '/' + picture_name + std::to_string(page) + ".png"));
}

void ExportAs(CVX_VornWorkspaceUI& workspace, const wchar_t* extension)
{
    // The file has to be named first, as OnExport asks for it before it shows its own dialog.
    NextFile(Folder().Path(Format(L"out.%s", extension)));
    OnExport(workspace);
}

void UpdatePreview(Test& test)
{
    test.Push(3092);
}

// The export rows have a command of 0, which is never used because `open` goes before it. A row
// without an undo step must leave the history where it was, even when OK is pushed.
const DialogRow rows[] = {
    {"ExportSvg", 0, nullptr, nullptr, nullptr, [](CVX_VornWorkspaceUI& workspace) { ExportAs(workspace, L"svg"); }},
    {"ExportPdf", 0, nullptr, nullptr, nullptr, [](CVX_VornWorkspaceUI& workspace) { ExportAs(workspace, L"pdf"); }},
    {"ExportPng", 0, nullptr, nullptr, nullptr, [](CVX_VornWorkspaceUI& workspace) { ExportAs(workspace, L"png"); }},
    {"ExportPlt", 0, nullptr, nullptr, nullptr, [](CVX_VornWorkspaceUI& workspace) { ExportAs(workspace, L"plt"); }},
    {"Trace", command::TraceImage, L"Add shape", Trace},
    {"Preferences", command::Preferences, nullptr, [](Test& test) { ShowPage(test, 3000, 1, "Preferences"); }},
    {"ProjectInfo", command::ProjectInfo, nullptr},
};
INSTANTIATE_TEST_SUITE_P(Files, EveryDialog, testing::ValuesIn(rows), NameOfDialog);

TEST_F(DesignDialogTest, ExportWritesTheChosenTypeOrSaysThatItFailed)
{
    const TemporaryFolder folder;
    Select({Layers()[0].get()});
    NextFile(folder.Path(L"one.svg"));
    InDialog(command::Export, [&] {
        Pick(3004, 0); // pixels; it begins with the project's units
        Enter(3001, L"5");
        // 5 is below the least resolution of 10, so the dialog reports it and stays open for the
        // values that follow.
        Push(IDOK);
        EXPECT_EQ(messages, std::vector<std::wstring>{L"Resolution (dpi): Please enter a number from 10 to 2400."});
        Enter(3001, L"96");
        Push(3002);
        Push(IDOK);
    });
    const ObjectPtr read = FindImportFormat(L"svg")->read(CVX_FilePath(folder.Path(L"one.svg")), 0).object;
    ASSERT_TRUE(read);
    // The design has two rectangles and one of them is selected; a single subpath shows that only
    // the selection was written.
    EXPECT_EQ(read->CountSubpaths(true), 1);
    EXPECT_EQ(GetPreferences().export_dpi, 96);

    NextFile(folder.Path(L"two.svg"));
    InDialog(command::Export, [&] {
        // Lives only as long as this action, so that the later files can be written again. The
        // dialog must stay open, to let the user choose another place.
        const FullDisk full(10);
        Push(IDOK);
        EXPECT_TRUE(IsOpen());
    });
    EXPECT_TRUE(messages.back().ends_with(L"two.svg\" could not be written. " + FromUtf8(std::strerror(EFBIG))));

    // A JPEG cannot be transparent. The file gets a white background, but the user's choice for
    // other types has to survive, as the last line of this part checks.
    GetPreferences().export_bg_transparent = true;
    NextFile(folder.Path(L"three.jpg"));
    InDialog(command::Export, [&] {
        Push(3009);
        Push(3012);
        Enter(3013, L"5");
        Enter(3014, L"0");
        Enter(3016, L"25");
        Push(IDOK);
    });
    CVX_Image picture;
    ASSERT_TRUE(PictureFiles::ImportPictureFile(CVX_FilePath(folder.Path(L"three.jpg")), picture));
    const auto shade_at = [&](int x) { return picture.Row(picture.height / 2)[x * picture.BytesPerPixel()]; };
    const int width = static_cast<int>(Layers()[0]->GetBounds().Width());
    // 25 percent of black on white is 255 * 0.75 = 191. At 96 dots per inch, kept from the first
    // export, a pixel is one design unit: the rectangle is 288 wide, so the middle of what lies 5
    // inches to the right is at 480 + 144 = 624.
    EXPECT_NEAR(shade_at(5 * 96 + width / 2), 191, 4);
    EXPECT_GT(shade_at(5 * 96 - 30), 250);
    EXPECT_TRUE(GetPreferences().export_bg_transparent);

    NextFile(folder.Path(L"four.plt"));
    InDialog(command::Export, [&] {
        EXPECT_EQ(GetWindowTextW(Item(3020)), L"Bottom left");
        SetFocus(Item(3024));
        // Not by Enter, which would take the focus out of the box: here the Return key has to take
        // over a value that is still being edited. It turns up in the file as VS7.
        SetWindowTextW(Item(3024), L"7");
        Press(VK_RETURN);
    });
    EXPECT_TRUE(ReadWholeFile(folder.Path(L"four.plt")).value_or("").starts_with("IN;VS7,1;PW0.350,1;P0;PU"));
    NextFile(folder.Path(L"five.fcm"));
    // Called without InDialog, since this type is written without any questions.
    OnExport(window);
    EXPECT_TRUE(ReadWholeFile(folder.Path(L"five.fcm")).value_or("").starts_with("#FCM"));
}

TEST_F(DesignDialogTest, TilingExportsAFileForEachTile)
{
    const TemporaryFolder folder;
    NextFile(folder.Path(L"banner.svg"));
    InDialog(command::Tiling, [&] {
        Enter(1599, L"3");
        // Push opens the export dialog within the tiling dialog and may not return before it is
        // closed, so the click on its OK is queued beforehand.
        WhenIdle([] { ClickItem(GetActiveWindow(), IDOK); });
        Push(2268);
    });
    EXPECT_EQ(folder.Count(), 3);
}

TEST_F(DesignDialogTest, OpensWhereTheUserHasPutIt)
{
    for (const int command : {command::Move, command::Rotate}) {
        // InDialog cancels the dialog afterwards; the place is remembered all the same, and for
        // each command by itself.
        InDialog(command, [&] { MoveWindow(dialog, 310, 220, 300, 200); });
        Select({}); // beside which it would open
        InDialog(command, [&] { EXPECT_EQ(GetWindowRect(dialog).left, 310); });
    }
}

TEST_F(DesignDialogTest, TracingFollowsItsSettings)
{
    std::wstring file = SamplePicture().GetPath();
    // Drops whatever `file` names at the time of the call, which lets the last part use another
    // picture. The reference returned is to the newest object; later traces only add to the
    // layers.
    const auto trace = [&](const std::function<void()>& use) -> CVX_VornObject& {
        InDialog(command::TraceImage, [&] {
            // There is nothing to accept before a picture has been dropped.
            EXPECT_FALSE(IsWindowEnabled(Item(IDOK)));
            DropFiles(dialog, 5, 5, {file});
            use();
            Push(IDOK); // closes the dialog once the trace is there
            AwaitTrace(*this);
        });
        return *Layers().back();
    };
    const auto push_on_page = [&](int id) {
        ShowPage(*this, 3040, 1, "Trace");
        Push(id);
    };
    const CVX_VornObject& ring = trace([&] { Enter(3015, L"200"); });
    // The outer and the inner edge of the ring make two subpaths. The width of one inch shows that
    // the light blue square was not traced with it.
    EXPECT_EQ(ring.CountSubpaths(true), 2);
    EXPECT_NEAR(ring.GetWidth(), 1, 0.02);

    const CVX_VornObject& disc = trace([&] {
        push_on_page(3022);
        Pick(3023, 2);
    });
    // Now a single outline without the hole, and 0.1 inch larger on each side: 1 + 2 * 0.1 = 1.2.
    EXPECT_EQ(disc.CountSubpaths(true), 1);
    EXPECT_NEAR(disc.GetWidth(), 1.2, 0.02);

    const CVX_VornObject& sticker = trace([&] {
        push_on_page(3022);
        Pick(3023, 0);
        Enter(3015, L"100");
        Push(3027);
        Push(3028);
    });
    // The picture itself, two inches wide, comes with the trace in front of it. The ring is one
    // inch across and centered, which leaves 0.5 inch to its left.
    ASSERT_EQ(sticker.Children().size(), 2u);
    EXPECT_NEAR(sticker.GetChild(0)->GetWidth(), 2, 0.001);
    EXPECT_NEAR(sticker.GetChild(1)->GetLeft() - sticker.GetLeft(), 0.5, 0.02);
    EXPECT_EQ(sticker.GetChild(1)->Children().size(), 2u);

    const CVX_VornObject& layers = trace([&] {
        Push(3027);
        Push(3028);
        Pick(3003, 1);
        Enter(3011, L"3");
        // The list of colors is filled by the trace, so it can be read only after that has
        // finished.
        AwaitTrace(*this);
        ShowPage(*this, 3040, 0, "Trace");
        EXPECT_EQ(ListOf(Item(3012)).GetItemCount(), 3);
        ListOf(Item(3012)).SetItem({.index = 0, .checked = false});
    });
    ASSERT_EQ(layers.Children().size(), 1u);
    CVX_VornColor color;
    layers.GetFillColor(color);
    // The light blue has a blue of 1, the dark red only 0x20 / 0xFF, or about 0.13. So the color
    // that was unticked is the red one.
    EXPECT_GT(color.blue, 0.9);

    const TemporaryFolder folder;
    file = folder.Path(L"photograph.png");
    CVX_Image photograph;
    // No resolution is set here, unlike in the sample; a picture of this size is fitted to the
    // width of the mat.
    photograph.Allocate(2000, 1000, 24);
    ASSERT_TRUE(CVX_FilePath(file).WriteAll(*photograph.EncodePng(), true));
    EXPECT_NEAR(trace([&] { Pick(3003, 0); }).GetWidth(), 12, 0.1) << "as wide as the mat";
}

TEST_F(DesignDialogTest, TracingSaysWhenThereIsNothingAndSavesWhatThereIs)
{
    const TemporaryFolder folder;
    InDialog(command::TraceImage, [&] {
        // A file that cannot be read must be reported with the system's reason and leave the
        // dialog usable, which the trace that follows shows.
        DropFiles(dialog, 5, 5, {folder.Path(L"missing.png")});
        ASSERT_EQ(messages.size(), 1u);
        EXPECT_TRUE(messages[0].ends_with(L"missing.png\".\n" + FromUtf8(std::strerror(ENOENT))))
            << ToUtf8(messages[0]);
        Trace(*this);
        NextFile(folder.Path(L"ring.svg"));
        Push(3037);
        AwaitTrace(*this);
        // With this setting no outline is left. The file was saved before, so it still has the
        // ring, one inch wide, that is read back below.
        Enter(3005, L"0");
        AwaitTrace(*this);
        EXPECT_EQ(TextOf(3033), L"Nothing was found. Try other settings.");
        EXPECT_FALSE(IsWindowEnabled(Item(IDOK)));
    });
    const ObjectPtr read = FindImportFormat(L"svg")->read(CVX_FilePath(folder.Path(L"ring.svg")), 0).object;
    ASSERT_TRUE(read);
    EXPECT_NEAR(read->GetWidth(), 1, 0.02);
}

TEST_F(DesignDialogTest, ImageFiltersChangeThePictureOnlyWithOk)
{
    // The two rectangles are selected and no picture, so there is nothing to filter and OK is
    // disabled.
    InDialog(command::Grayscale, [&] { EXPECT_FALSE(IsWindowEnabled(Item(IDOK))); });
    SelectPicture(*this);
    // Read from the object in the design each time, and copied, so that a later change cannot
    // reach the pixels kept for comparison.
    const auto pixels = [&] {
        CVX_Image picture;
        dynamic_cast<CVX_VornObjectImage&>(*Layers().back()).LoadImage(picture);
        return std::vector<uint8_t>(picture.pixels.begin(), picture.pixels.end());
    };
    const std::vector<uint8_t> before = pixels();
    for (const auto& [id, name] : {std::pair<int, const wchar_t*>(command::BlackAndWhite, L"Black & White"),
                                   {command::BrightnessContrast, L"Brightness/Contrast"},
                                   {command::Grayscale, L"Grayscale"},
                                   {command::Halftone, L"Halftone"}}) {
        // Cancel comes first: it must leave the pixels alone, so that OK then starts from the same
        // picture.
        for (const int end : {IDCANCEL, IDOK}) {
            Select({Layers().back().get()});
            InDialog(id, [&] {
                // Some of these dialogs have no such box.
                if (Item(3002))
                    Enter(3002, L"90");
                UpdatePreview(*this);
                EXPECT_TRUE(canvas.HasTemporaryObjects());
                if (const char* folder = std::getenv("TEST_PICTURES"))
                    SavePicture(dialog, Format(L"%s/Filter%d.png", FromUtf8(folder), id));
                Push(end);
            });
            // Both directions are checked at once: after Cancel the pixels must be equal, and
            // after OK they must differ.
            EXPECT_EQ(pixels() == before, end == IDCANCEL) << id;
            EXPECT_FALSE(canvas.HasTemporaryObjects());
        }
        EXPECT_EQ(UndoName(), name);
        Command(command::Undo);
        EXPECT_TRUE(pixels() == before);
    }
}

TEST_F(DesignDialogTest, PreferencesAreCheckedOnAllPagesAndActAtOnce)
{
    InDialog(command::Preferences, [&] {
        Pick(3001, 1);
        // The preference is kept in inches: 0.1 * 25.4 = 2.54. Nobody edits this box, so at the
        // end it must still be exactly 0.1, without rounding on the way through millimeters.
        EXPECT_EQ(TextOf(3010), L"2.540 mm");
        for (int page = 0; page < 6; page++)
            ShowPage(*this, 3000, page, "Preferences");
        // 600 is more than 508 mm, which is 20 inches. The wrong value is on another page than the
        // one shown when OK is pushed.
        Enter(3060, L"600");
        ShowPage(*this, 3000, 1, "Preferences");
        Enter(3013, L"5.08");
        Push(IDOK);
        ASSERT_EQ(messages, std::vector<std::wstring>{L"Grid Lines: Please enter a number from 0.254 to 508."});
        // The dialog has to turn to the page of the wrong value to put the focus there. Nothing
        // has been stored yet, not even the valid 5.08 mm.
        EXPECT_EQ(GetFocus(), Item(3060));
        EXPECT_EQ(GetPreferences().default_shadow_size, 0.05);
        SetWindowTextW(Item(3060), L"508");
        Press(VK_RETURN);
    });
    EXPECT_EQ(Project().mat_units, MatUnits::Millimeters);
    // The 5.08 mm entered before the refusal are kept in their box and now arrive as 0.2 inch.
    EXPECT_DOUBLE_EQ(DefaultShadowSize, 0.2);
    EXPECT_EQ(GetPreferences().arrow_key_increment, 0.1);
}

TEST_F(DesignDialogTest, ProjectInfoCountsAndKeepsNotes)
{
    // A COLORREF has red in its lowest byte, so 0x0080FF is red FF, green 80, blue 00, which the
    // list shows as #FF8000.
    Layers()[0]->SetFillColor(CVX_VornColor::FromColorRef(0x0080FF));
    // From here the project counts as saved. This dialog makes no undo step, so the author's name
    // alone has to mark it as changed.
    History().MarkSaved();
    InDialog(command::ProjectInfo, [&] {
        Enter(3011, L"Ada");
        ShowPage(*this, 3000, 3, "ProjectInfo");
        ShowPage(*this, 3000, 1, "ProjectInfo");
        const CVX_ControlListView& colors = ListOf(Item(3020));
        ASSERT_EQ(colors.GetItemCount(), 2);
        EXPECT_TRUE(colors.GetItem(0)->text == L"#FF8000" || colors.GetItem(1)->text == L"#FF8000");
        Push(IDOK);
    });
    EXPECT_EQ(Project().info.author.ToStdString(), L"Ada");
    EXPECT_TRUE(History().HasUnsavedChanges());
}

TEST_F(DesignDialogTest, FontPreviewSetsTheFontOnlyWithOk)
{
    SelectText(*this);
    const auto font = [&] {
        CVX_FontUsageMap used;
        CountFonts(Page().Root(), used);
        // The sample is the only text in the design, so the first font counted is its font.
        return used.Counts().begin()->first;
    };
    const std::wstring before = font();
    for (const int end : {IDCANCEL, IDOK}) {
        const size_t step = History().GetIndex();
        InDialog(command::FontPreview, [&] {
            CVX_ControlListView& fonts = ListOf(Item(3002));
            // Picks a font other than the present one, or OK would have nothing to change: row 1
            // when row 0 is the font in use.
            fonts.SelectItem(fonts.GetItem(0)->text == before ? 1 : 0);
            Advance(1);
            if (const char* folder = std::getenv("TEST_PICTURES"))
                SavePicture(dialog, FromUtf8(folder) + L"/FontPreview.png");
            Push(end);
        });
        EXPECT_EQ(font() == before, end == IDCANCEL);
        // The comparison counts as a number: OK adds one step, Cancel none.
        EXPECT_EQ(History().GetIndex(), step + (end == IDOK));
    }
}

TEST_F(DesignDialogTest, ChosenPagesAreImportedSideBySide)
{
    // Three pages: a square of 72 points, which is one inch; an empty page; and a bar of 216
    // points, or three inches.
    ReplaceWholeFile(Folder().Path(L"book.pdf"), MakePdf({"0 0 72 72 re f", "", "0 0 216 72 re f"}));
    NextFile(Folder().Path(L"book.pdf"));
    InDialog(command::Import, [&] {
        Push(3001);
        if (const char* folder = std::getenv("TEST_PICTURES"))
            SavePicture(dialog, FromUtf8(folder) + L"/ImportPages.png");
        Push(IDOK);
    });
    EXPECT_EQ(messages, std::vector<std::wstring>{L"Nothing could be imported from \"book.pdf\" for: Page 2"});
    ASSERT_EQ(Layers().size(), 4u);
    // The third page stands right beside the first, one inch further on, so the empty page between
    // them has taken no room.
    EXPECT_NEAR(Layers()[3]->GetLeft(), Layers()[2]->GetLeft() + 1, 1e-6);
    EXPECT_NEAR(Layers()[3]->GetWidth(), 3, 1e-6);
}

TEST_F(DesignDialogTest, OtherProgramsFilesAreChosenOrDropped)
{
    using namespace std::string_literals;
    const TemporaryFolder folder;
    const auto write = [&](const wchar_t* name, std::string_view bytes) {
        ReplaceWholeFile(folder.Path(name), bytes);
        return folder.Path(name);
    };
    const auto drop = [&](const std::wstring& file) { DropFiles(window.GetWindow(), 300, 300, {file}); };
    const auto zeros = [](size_t count) { return std::string(count, 0); };
    // The suffix s keeps the null bytes within these literals; a plain literal would end at the
    // first one when it became a string.
    const std::string line = "\2\0\0\0\0\1"s + zeros(8) + "\0\0\x80\x3F"s + zeros(4);
    const std::string part = zeros(12) + '\1' + zeros(19) + '\1' + zeros(27) + line + zeros(32);
    // Both parts are written in any case; the argument changes only the number that the file gives
    // for them.
    const auto mtc = [&](char parts) { return "MTC\5" + zeros(216) + parts + zeros(3) + part + part; };

    // Each is an inch wide.
    for (const std::wstring& file :
         {write(L"a.DXF", "0\nSECTION\n2\nENTITIES\n0\nCIRCLE\n40\n12.7\n0\nENDSEC\n"), write(L"a.plt", "PD1016,0;"),
          write(L"a.exp", "\0\0\x7F\0\x7F\0"s), write(L"a.mtc", mtc(1))}) {
        const size_t before = Layers().size();
        NextFile(file);
        // ExpectUndoable leaves the import done, so the command and the drop add one object each.
        ExpectUndoable([&] { Command(command::Import); });
        drop(file);
        ASSERT_EQ(Layers().size(), before + 2) << file;
        // A radius of 12.7 mm in the DXF and 1016 plotter units of 1/1016 inch in the PLT both
        // come to one inch.
        EXPECT_NEAR(Layers().back()->GetWidth(), 1, 1e-4) << file;
    }

    const size_t before = Layers().size();
    InDialog([&] { drop(write(L"b.mtc", mtc(2))); },
             [&] {
                 Push(3001);
                 Push(IDOK);
                 // Stands within the action because message boxes are answered only as long as
                 // InDialog runs; outside, this one would wait for a user.
                 window.ImportFileByType(CVX_FilePath(write(L"a.dwg", "no drawing")), L"*.dwg");
             });
    EXPECT_EQ(Layers().size(), before + 2);
    EXPECT_TRUE(messages.size() == 1 && messages[0].ends_with(L" as DXF and import that."));
}

TEST_F(DesignDialogTest, BatchConvertsFoldersAndKeepsWhatFailed)
{
    const TemporaryFolder in, out;
    std::filesystem::create_directories(NativePath(in.Path(L"a/b")));
    // The same drawing goes into the file of notes too, so that one is left out for its ending and
    // not for what it contains.
    const std::string_view drawing = "<svg xmlns='http://www.w3.org/2000/svg'><rect width='9' height='9'/></svg>";
    CVX_FilePath(in.Path(L"Logo.SVG")).WriteAll(drawing, true);
    CVX_FilePath(in.Path(L"a/b/deep.svg")).WriteAll(drawing, true);
    CVX_FilePath(in.Path(L"broken.svg")).WriteAll("no drawing", true);
    CVX_FilePath(in.Path(L"notes.txt")).WriteAll(drawing, true);

    CVX_ZipWriter archive;
    archive.Create(CVX_FilePath(in.Path(L"set.zip")));
    archive.Add(L"packed/Logo.svg", CVX_FilePath(in.Path(L"Logo.SVG")));
    archive.Close();
    InDialog([&] { OnFcmBatchConvert(window); },
             [&] {
                 // The folder already contains the logo that is dropped again, and it must count
                 // once. That leaves Logo, deep, broken and the one packed in the archive: four.
                 DropFiles(dialog, 5, 5, {in.Path(), in.Path(L"Logo.SVG"), in.Path(L"set.zip")});
                 EXPECT_EQ(ListOf(Item(3004)).GetItemCount(), 4);
                 Push(3008);
                 if (const char* folder = std::getenv("TEST_PICTURES"))
                     SavePicture(dialog, FromUtf8(folder) + L"/FcmBatch.png");
                 Enter(3006, out.Path());
                 Push(IDOK);
                 // Only the broken file remains in the list, where it can be tried again; the
                 // three others were converted.
                 EXPECT_EQ(ListOf(Item(3004)).GetItemCount(), 1);
             });
    EXPECT_EQ(messages, std::vector<std::wstring>{L"3 of 4 files were converted."});
    // The folders below the dropped one, and those within the archive, are made again in the
    // output. Without them the two files named Logo would end up in the same place.
    for (const wchar_t* name : {L"Logo.fcm", L"a/b/deep.fcm", L"packed/Logo.fcm"}) {
        const ObjectPtr read = FindImportFormat(L"fcm")->read(CVX_FilePath(out.Path(name)), 0).object;
        EXPECT_TRUE(read && read->CountSubpaths(true) == 1) << name;
    }
}

} // namespace
