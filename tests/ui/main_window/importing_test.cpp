/*
 * Drives a live main window through its import paths: the Import command, files dropped on the
 * window, and messages sent the way another program sends them. The fixture writes small files
 * into its own folder, feeds them in, and the tests then read layers, page settings, undo history,
 * open projects or folders on disk. Expected dialogs are announced before the action that raises
 * them, because the action runs to its end before the next line is reached. Later checks in a test
 * often build on layers left by earlier ones.
 */
#include "foundation/app_folders.h"
#include "foundation/encodings/zip_writer.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "platform/ports/hand_over.h"
#include "platform/system/threads.h"
#include "ui/file_dialogs/left_out_message.h"
#include "ui/main_window/window.h"
#include "ui/workspace/file_preview.h"

namespace {

struct Importing : Window {
    CVX_FilePath Write(std::wstring_view name, std::string_view bytes) const
    {
        const CVX_FilePath file(folder.Path(name));
        EXPECT_TRUE(file.WriteAll(bytes, true));
        return file;
    }
    void Import(const CVX_FilePath& file)
    {
        NextFile(file.GetPath());
        Command(command::Import);
    }
    void Drop(const CVX_FilePath& file) { DropFiles(window.GetWindow(), 300, 300, {file.GetPath()}); }

    // As another program does it
    void HandOver(uint32_t code, std::wstring_view text)
    {
        bool sent = false;
        Thread sender;
        // The receiving window belongs to the test's own thread, so sending from that thread would
        // leave nobody pumping messages. The worker retries while the loop below pumps. That loop
        // also keeps the captured locals alive until the worker has ended.
        sender.Start([&] {
            while (!sent) // this machine may be too busy to answer in time
                sent = SendCopyData(L"Quorvanta PLENAR", code, ToUtf16(text));
        });
        while (sender.IsRunning())
            RunMessages();
        for (int round = 0; round < 10; round++) // accepting, reading and the end of the data take one each
            RunMessages();
    }

    static constexpr char drawing[] =
        R"(<svg xmlns="http://www.w3.org/2000/svg"><rect width="72" height="144"/></svg>)";
};

// Encodes a 40 by 40 picture of white pixels. With a transparent border only columns 10 to 29 of
// rows 10 to 19 stay opaque, a block of 20 by 10.
std::string MakePng(bool transparent_border)
{
    CVX_Image picture;
    picture.Allocate(40, 40, 32);
    for (int y = 0; y < 40; y++) {
        for (int x = 0; x < 40; x++) {
            const bool is_inside = x >= 10 && x < 30 && y >= 10 && y < 20;
            // All four bytes of a pixel get the same value, so the order of the channels doesn't
            // matter: 255 is opaque white, 0 fully transparent.
            std::fill_n(picture.Row(y) + 4 * x, 4, is_inside || !transparent_border ? 255 : 0);
        }
    }
    return *picture.EncodePng();
}

} // namespace

TEST_F(Importing, ADrawingComesIntoViewAsOneStep)
{
    window.SetZoom(3, 9, 9);
    Page().regmark_mode = RegMarkMode::Margins;
    Page().regmark_margins = {1, 2, 3, 4};
    ExpectUndoable([&] { Import(Write(L"a.svg", drawing)); });
    ASSERT_EQ(Layers().size(), 1u);
    // The rectangle is 144 units high and 72 units make an inch, hence 2.
    EXPECT_NEAR(Layers()[0]->GetHeight(), 2, 1e-4);
    EXPECT_TRUE(canvas.IsDocumentPointVisible({Layers()[0]->GetLeft(), Layers()[0]->GetTop()}));

    EXPECT_EQ(Page().regmark_mode, RegMarkMode::None);
    // The import cleared the registration marks, so its single undo step has to bring back both
    // the mode and the four margins. Redo then restores the drawing, which the counts below rely
    // on.
    Command(command::Undo);
    EXPECT_EQ(Page().regmark_mode, RegMarkMode::Margins);
    EXPECT_EQ(Page().regmark_margins, (Bounds{1, 2, 3, 4}));
    Command(command::Redo);

    // The extension counts without regard to case, while the same valid drawing named .txt is
    // refused with an error box.
    Drop(Write(L"Drawing.SVG", drawing));
    ExpectBox(L"Error", IDOK);
    Drop(Write(L"notes.txt", drawing));
    ASSERT_EQ(Layers().size(), 2u);
    EXPECT_FALSE(Layers()[0]->GetBounds().Overlaps(Layers()[1]->GetBounds()));

    NextMessageBox(IDOK);
    Import(Write(L"broken.svg", "<svg"));
    // The two steps are the first import and the accepted drop; a file that fails to parse adds
    // none.
    EXPECT_EQ(History().GetCount(), 2u);
}

TEST_F(Importing, MarksOfADrawingGoWithIt)
{
    AddRectangle(1, 1, 1, 1);
    // The rectangle whose id ends in REGMARKS switches the page to margin marks. Layer 0 is the
    // unrelated rectangle and layer 1 the drawing, so removing layer 0 must keep the marks and
    // removing layer 1 must take them away.
    Import(Write(L"framed.svg", "<svg xmlns='http://www.w3.org/2000/svg'><rect id='a.REGMARKS' width='90' height='90'/>"
                                "<rect x='20' y='20' width='50' height='50'/></svg>"));
    EXPECT_EQ(Page().regmark_mode, RegMarkMode::Margins);
    for (const int command : {command::Delete, command::Cut}) {
        Select({Layers()[0].get()});
        Command(command);
        EXPECT_EQ(Page().regmark_mode, RegMarkMode::Margins);
        Command(command::Undo);
        Select({Layers()[1].get()});
        Command(command);
        EXPECT_EQ(Page().regmark_mode, RegMarkMode::None);
        Command(command::Undo);
        EXPECT_EQ(Page().regmark_mode, RegMarkMode::Margins);
    }
}

TEST_F(Importing, DrawingsWithoutASizeAreNoLargerThanTheMatAndKeepTheProportionsOfTheirSet)
{
    ExpectBox(L"Import", IDOK);
    for (const int part : {1, 4}) { // the second says nothing
        // The scale comes from the viewBox, not from the shape: 8000 units shrink to 12, so the
        // rectangle of 2000 units becomes 3 wide instead of being fitted to 12 itself.
        Import(Write(L"part.svg", "<svg viewBox='0 0 8000 800'><rect width='" + std::to_string(8000 / part) +
                                      "' height='9'/></svg>"));
        EXPECT_NEAR(Layers().back()->GetWidth(), 12.0 / part, 0.01);
    }
}

TEST_F(Importing, WhatIsLeftOutIsSaidOnce)
{
    int boxes = 0;
    WheneverIdle([&] {
        if (GetWindowTextW(GetActiveWindow()) != L"Import")
            return;
        ++boxes;
        ClickItem(GetActiveWindow(), IDOK);
    });
    const std::string text = "<text><textPath>a</textPath></text>";
    Import(Write(L"a.svg", "<svg><rect width='9' height='9'/>" + text + text + "</svg>"));
    EXPECT_EQ(Layers().size(), 1u);
    EXPECT_EQ(boxes, 1);
    // With nothing but text there is no layer to add, yet the box still appears.
    Import(Write(L"a.svg", "<svg>" + text + "</svg>")); // no failure
    EXPECT_EQ(Layers().size(), 1u);
    EXPECT_EQ(boxes, 2);
    // The callback holds a reference to the local counter, so it is removed before the test
    // returns.
    WheneverIdle({});
    EXPECT_EQ(DescribeLeftOut(LeftOut::Texts | LeftOut::Pictures | LeftOut::Filters),
              L"Texts were left out: turn them into outlines first. Not imported: pictures, filters.");
    EXPECT_EQ(DescribeLeftOut({}, {L"Lost", L"Rare"}),
              L"These fonts are not installed, so others took their place: Lost, Rare.");
}

TEST_F(Importing, WhatWorksOnOutlinesLeavesAPictureAndSaysSo)
{
    // An opaque picture comes in as a plain image; a transparent one would bring a cut outline
    // along for these commands to work on.
    Import(Write(L"photo.png", MakePng(false)));
    const size_t steps = History().GetCount();
    using namespace command;
    for (const int id : {LineFill, Lattice, Pierce, Rhinestones, ReversePath, JoinPaths, ObjectToPath, StrokeToPath}) {
        ExpectBox(L"Error", IDOK);
        Command(id);
        EXPECT_EQ(History().GetCount(), steps) << id;
    }
}

TEST_F(Importing, APictureGetsACutLineAroundWhatIsOpaque)
{
    const CVX_FilePath sticker = Write(L"sticker.png", MakePng(true));
    ExpectUndoable([&] { Import(sticker); });
    ASSERT_EQ(Layers().at(0)->Children().size(), 2u);
    const CVX_VornObject &print = *Layers()[0]->GetChild(0), &cut = *Layers()[0]->GetChild(1);
    EXPECT_EQ(print.name, L"Print");
    EXPECT_EQ(cut.name, L"Cut");
    // Sizes are compared in source pixels, each a fortieth of the printed width, with one pixel of
    // tolerance for the traced edge.
    const double pixel = print.GetWidth() / 40;
    EXPECT_NEAR(cut.GetLeft() - print.GetLeft(), 10 * pixel, pixel);
    EXPECT_NEAR(cut.GetTop() - print.GetTop(), 10 * pixel, pixel);
    EXPECT_NEAR(cut.GetWidth(), 20 * pixel, pixel);
    EXPECT_NEAR(cut.GetHeight(), 10 * pixel, pixel);

    // Dropping the same sticker gives a plain image, without the cut line that the Import command
    // adds.
    Drop(sticker);
    Import(Write(L"photo.png", MakePng(false)));
    EXPECT_EQ(Layers().at(1)->GetType(), CVX_VornObjectType::Image);
    EXPECT_EQ(Layers().at(2)->GetType(), CVX_VornObjectType::Image);
}

TEST_F(Importing, APhotographFitsTheMat)
{
    CVX_Image photograph;
    photograph.Allocate(3000, 1500, 24);
    photograph.dpiX = photograph.dpiY = 71; // as JPEG files round it when they count by centimeters
    Drop(Write(L"photo.png", *photograph.EncodePng()));
    double width = 0, height = 0;
    Project().GetDisplayedMatSize(width, height);
    // The picture is twice as wide as high, so either the mat's width or double its height is the
    // limit. On a 12 by 12 mat it would be 12 wide and 6 high.
    EXPECT_NEAR(Layers().at(0)->GetWidth(), std::min(width, 2 * height), 0.001);
    EXPECT_NEAR(Layers()[0]->GetWidth(), 2 * Layers()[0]->GetHeight(), 0.001);
    EXPECT_NEAR(Layers()[0]->GetLeft(), 0, 0.001);
}

TEST_F(Importing, TheWindowGoesOnWhileAPhotographIsReadForACloserLook)
{
    CVX_Image photograph;
    photograph.Allocate(6000, 4000, 24);
    std::ranges::fill(photograph.pixels, uint8_t(200));
    Import(Write(L"photo.jpg", *photograph.EncodeJpeg()));
    ASSERT_EQ(Layers().size(), 1u);
    EXPECT_FALSE(canvas.IsDrawingLater());
    window.SetZoom(8, 3, 3);
    RunMessages();
    EXPECT_TRUE(canvas.IsDrawingLater());
    // A thousand sleeps of 10 ms bound the wait, so a read that never finishes fails the last
    // check instead of hanging the run.
    for (int tries = 0; canvas.IsDrawingLater() && tries < 1000; ++tries) {
        usleep(10'000);
        Advance(15);
    }
    EXPECT_FALSE(canvas.IsDrawingLater());
}

TEST_F(Importing, ADroppedProjectOpensAfterTheQuestion)
{
    const CVX_FilePath file = SaveAs(L"a.plenar");
    Command(command::CloseProject);
    NewProject();
    AddRectangle(1, 1, 1, 1);
    // Cancel must leave the current project as the only one; No goes ahead and opens the dropped
    // one beside it.
    NextMessageBox(IDCANCEL);
    Drop(file);
    EXPECT_EQ(CountProjects(), 1u);
    NextMessageBox(IDNO);
    Drop(file);
    EXPECT_EQ(CountProjects(), 2u);
}

TEST_F(Importing, ArchivesOfThePartnersAreUnpackedIntoTheirFolders)
{
    const auto drop_archive = [&](std::wstring_view name, const std::wstring& entry) {
        const CVX_FilePath file(folder.Path(name));
        CVX_ZipWriter archive;
        archive.Create(file);
        archive.Add(entry, Write(L"content", drawing));
        // Closing comes before the drop because a zip file's directory is written at its end. A
        // failed assertion here leaves only the lambda, not the test.
        ASSERT_EQ(archive.Close(), CVX_ZipWriter::Result::Success);
        Drop(file);
    };
    const auto is_unpacked = [](const CVX_FilePath& site, const wchar_t* path) {
        return CVX_FilePath(site.GetPath() + path).Exists();
    };
    const CVX_VornAppFolderSet& folders = GetAppFolderSet();
    // A partner is recognized either by the archive's name, which then names the new folder, or by
    // the folder inside an archive with a neutral name.
    drop_archive(L"CutFiles-rose.zip", L"rose.svg");
    EXPECT_TRUE(is_unpacked(folders.design_site, L"/CutFiles-rose/rose.svg"));
    drop_archive(L"download.zip", L"craftshapes_12/star.svg");
    EXPECT_TRUE(is_unpacked(folders.second_design_site, L"/craftshapes_12/star.svg"));
    NextMessageBox(IDOK);
    // The entry's path climbs out of its target folder, and no file may turn up directly in the
    // user folder.
    drop_archive(L"cutfiles.zip", L"../../evil.svg");
    EXPECT_FALSE(is_unpacked(folders.user, L"/evil.svg"));
}

TEST_F(Importing, FilesOfEachKindHavePreviews)
{
    AddRectangle(1, 1, 8, 8);
    const CVX_FilePath files[] = {SaveAs(L"a.plenar"), Write(L"a.svg", drawing), Write(L"a.png", MakePng(false))};
    for (const CVX_FilePath& file : files) {
        CVX_GraphicsContext surface;
        CVX_Image drawn;
        surface.Create(60, 60, SurfaceKind::Picture);
        EXPECT_TRUE(DrawFilePreview(file, surface));
        surface.CopyToImage(drawn);
        // This is the alpha byte of the middle pixel, at 30, 30 of 60 by 60.
        EXPECT_EQ(drawn.Row(30)[4 * 30 + 3], 255) << ToUtf8(file.GetFileName());
        // The damaged bytes replace the file under the same name, so the extension still fits and
        // only the content can cause the refusal.
        EXPECT_FALSE(DrawFilePreview(Write(file.GetFileName(), "damaged"), surface));
    }
    CVX_GraphicsContext surface;
    CVX_Image drawn;
    surface.Create(60, 60, SurfaceKind::Window);
    surface.FillAll(RGB(255, 0, 0));
    EXPECT_TRUE(DrawFilePreview(Write(L"sticker.png", MakePng(true)), surface));
    surface.CopyToImage(drawn);
    // Scaled from 40 to 60 pixels, position 12 falls on source pixel 8, inside the transparent
    // border. White would also give 255 in the first byte; the 0 in the second shows that it is
    // the red background.
    EXPECT_EQ(drawn.Row(12)[4 * 12], 255) << "transparent pictures let it through";
    EXPECT_EQ(drawn.Row(12)[4 * 12 + 1], 0);
}

TEST_F(Importing, OtherProgramsHandFilesOver)
{
    GetImportFolder().CreateFolder();
    CVX_FilePath(GetImportFolder().GetPath() + L"/abc.svg").WriteAll(drawing, true);
    // This file really exists one level above the import folder, so "../outside" below is turned
    // down for its path and not because nothing is there.
    CVX_FilePath(GetImportFolder().GetFolder() + L"/outside.svg").WriteAll(drawing, true);
    HandOver(1000, L"abc");
    EXPECT_EQ(Layers().size(), 1u);
    HandOver(1000, L"../outside");
    HandOver(1011, Write(L"a.svg", drawing).GetPath());
    EXPECT_EQ(Layers().size(), 1u);

    // Set up before the command, since the dialog keeps control until it is cancelled from here.
    // The file handed over meanwhile must wait, and the layer count rises only after the dialog
    // has closed.
    WhenIdle([&] { // while a dialog is open
        HandOver(1012, folder.Path(L"a.svg"));
        EXPECT_EQ(Layers().size(), 1u);
        ClickItem(GetActiveWindow(), IDCANCEL);
    });
    Command(command::TextSizeCustom);
    Advance(1000);
    EXPECT_EQ(Layers().size(), 2u);

    const CVX_FilePath file = SaveAs(L"a.plenar");
    Command(command::CloseProject);
    HandOver(1002, file.GetPath());
    EXPECT_EQ(CountProjects(), 1u);
}
