/*
 * Checks how pictures are embedded, linked, shared, cropped and found again by documents. The
 * fixture sets a folder for side files, the copies that objects work with while a document is
 * open, and turns a picture into a short string for comparing. A typical test adds objects to
 * root, saves them, removes or changes files, opens the document again and looks at the picture.
 * Others write the markup by hand or fill the disk, to see that a lost picture is reported and
 * that saving does not overwrite the last file that has it.
 */
#include "document/pictures/image_object.h"
#include "document/pictures/pattern_fill.h"
#include "formats/native/documents.h"
#include "formats/native/packed_design.h"
#include "foundation/xml/reader.h"
#include "foundation/xml/writer.h"
#include "imaging/image.h"
#include "imaging/readers/media_importer_registry.h"
#include "platform/system/files.h"

#include <sys/stat.h>
#include <unistd.h>

struct Pictures : Documents {
    Pictures()
    {
        RegisterMediaImporters();
        // The folder is a global setting, so it has to be there before the first image is added.
        SetSideFileFolder(CVX_FilePath(side_files.Path()));
    }
    // The objects go first, while their folder still exists: side_files is destroyed before the
    // members of the base class, so images left in the project would outlive it. Then the global
    // settings are cleared for the next test.
    ~Pictures() override
    {
        page.ResetRoot();
        SetSideFileFolder({});
        CVX_MediaImporterRegistry::DeleteAll();
    }

    // A single gray for the whole picture lets JPEG, which loses detail, still give back the same
    // value.
    static CVX_Image Plain(int width, int height, uint8_t gray)
    {
        CVX_Image picture;
        picture.Allocate(width, height, 24);
        std::fill_n(picture.pixels.data(), picture.pixels.size(), gray);
        return picture;
    }
    CVX_FilePath MakeFile(const wchar_t* name, int width = 8, int height = 4, uint8_t gray = 100) const
    {
        const CVX_FilePath path(folder.Path(name));
        const CVX_Image picture = Plain(width, height, gray);
        const auto bytes = path.GetExtension() == L"jpg" ? picture.EncodeJpeg() : picture.EncodePng();
        EXPECT_TRUE(path.WriteAll(*bytes, true));
        return path;
    }
    // The image belongs to root, so the reference must not be used after the children of root are
    // removed.
    CVX_VornObjectImage& AddImage(const CVX_FilePath& source)
    {
        auto& image = Add<CVX_VornObjectImage>(root);
        EXPECT_TRUE(image.SetPictureFromFile(source));
        return image;
    }
    static CVX_VornObjectImage& Image(const Opened& opened)
    {
        // A cast to a reference throws if the object is no image, so a wrong type fails the test
        // instead of giving null.
        return dynamic_cast<CVX_VornObjectImage&>(*opened.Object());
    }
    static std::string Look(const PictureFiles& files)
    {
        CVX_Image picture;
        files.LoadImage(picture);
        // A picture of 8 by 4 pixels in gray 100 gives "8x4 100". The -1 marks an empty picture,
        // as no byte can have that value.
        const int gray = picture.IsEmpty() ? -1 : *picture.Row(0);
        return std::to_string(picture.width) + "x" + std::to_string(picture.height) + " " + std::to_string(gray);
    }

    TemporaryFolder side_files;
};

TEST_F(Pictures, ComeBackWithoutTheirFiles)
{
    for (const wchar_t* name : {L"photo.jpg", L"drawing.png"}) {
        const CVX_FilePath source = MakeFile(name);
        CVX_VornObjectImage& image = AddImage(source);
        image.Scale(10, 20, StoreMatrix);
        // Deleted before saving, so the picture has to come from the side file of the image.
        source.Delete();
        ASSERT_TRUE(Save());
        Opened opened(file);
        EXPECT_EQ(Look(Image(opened)), "8x4 100") << ToUtf8(name);
        EXPECT_EQ(Image(opened).picture_type, image.picture_type);
        ExpectSamePlace(Image(opened), image.GetBounds());
        // The first project is still open, so the second needs a side file of its own. If they
        // shared one, deleting it for one would take it from the other.
        EXPECT_NE(Image(opened).side_file.GetPath(), image.side_file.GetPath());
        EXPECT_TRUE(opened.vtel.context.missing_images.empty());
        // The next document has to hold one picture again. This comes last because it ends the
        // life of image.
        root.RemoveAllChildren();
    }
}

TEST_F(Pictures, OfSharedDocumentsAndDesignsDoNotTellWhereTheyLay)
{
    const std::string design = WriteDesign(AddImage(MakeFile(L"photo.jpg")));
    ASSERT_TRUE(Save(OmitPreview | OmitPaths));
    // Both the folder of the source and the one for side files are searched for, in the document
    // and in the design at once.
    for (const std::wstring& place : {folder.Path(L""), side_files.Path()})
        EXPECT_EQ((*file.ReadAll() + design).find(ToUtf8(place)), std::string::npos);
    EXPECT_EQ(Look(Image(Opened(file))), "8x4 100");
}

TEST_F(Pictures, OfManyMegabytesComeBackWhole)
{
    CVX_Image noise = Plain(1000, 900, 0);
    // Noise hardly shrinks in a PNG, so the file stays near 1000 * 900 * 3 = 2700000 bytes. The
    // fixed start makes each run alike, and unsigned overflow just wraps. The top byte of the
    // state is taken because the low bits of such a generator repeat quickly.
    uint32_t state = 1;
    for (uint8_t& each : noise.pixels)
        each = static_cast<uint8_t>((state = state * 1664525 + 1013904223) >> 24);
    const CVX_FilePath source(folder.Path(L"noise.png"));
    ASSERT_TRUE(source.WriteAll(*noise.EncodePng(1), true));
    AddImage(source);
    ASSERT_TRUE(Save());
    const Opened opened(file);
    // Compares the bytes of the files, not the pixels: the picture has to be stored as it was and
    // not encoded anew.
    EXPECT_EQ(Image(opened).side_file.ReadAll(), source.ReadAll());
}

TEST_F(Pictures, CopiesShareOneFileAgain)
{
    const CVX_VornObjectImage& image = AddImage(MakeFile(L"photo.jpg", 400, 300)); // with a thumbnail of its own
    root.AddChild(image.Clone());
    // The argument is evaluated first, so AddImage puts the other picture at index 2 and its clone
    // follows at 3. The last clone of the first picture gets index 4.
    root.AddChild(AddImage(MakeFile(L"other.jpg", 400, 300, 50)).Clone());
    root.AddChild(image.Clone());
    ASSERT_TRUE(Save());
    const Opened opened(file);
    const auto file_of = [&](int index) {
        const auto& each = dynamic_cast<const CVX_VornObjectImage&>(*opened.Root().GetChild(index));
        EXPECT_TRUE(each.thumbnail_file.Exists());
        return each.side_file.GetPath();
    };
    ASSERT_EQ(opened.Root().Children().size(), 5u);
    EXPECT_EQ(file_of(1), file_of(0));
    // This copy does not lie next to its twins, so sharing has to work across other pictures.
    EXPECT_EQ(file_of(4), file_of(0));
    EXPECT_EQ(file_of(3), file_of(2));
    EXPECT_NE(file_of(2), file_of(0));
    EXPECT_EQ(Look(dynamic_cast<const CVX_VornObjectImage&>(*opened.Root().GetChild(4))), "400x300 100");
}

TEST_F(Pictures, StayCropped)
{
    const CVX_FilePath source = MakeFile(L"wide.png", 40, 10);
    // Of the 40 by 10 pixels, 30 - 10 = 20 by 8 - 2 = 6 are left.
    const CVX_Rect crop = {10, 2, 30, 8};
    ASSERT_TRUE(Add<CVX_VornObjectImage>(root).SetPictureFromFile(source, &crop));
    ASSERT_TRUE(Save());
    Opened opened(file);
    EXPECT_EQ(Look(Image(opened)), "20x6 100");
    ASSERT_TRUE(Image(opened).crop);
    // The crop still counts in pixels of the whole picture, not of the part that is left.
    EXPECT_EQ(Image(opened).crop->right, 30);

    // Three sides without the bottom make no crop at all. The width of 640.7 is cut to 640, not
    // rounded up.
    WriteObjects("<image img_cropl='1' img_cropr='2' img_cropt='3' img_w='640.7'/>");
    Opened incomplete(file);
    EXPECT_FALSE(Image(incomplete).crop);
    EXPECT_EQ(Image(incomplete).width, 640);
}

TEST_F(Pictures, AreFoundBesideADocumentThatMoved)
{
    ASSERT_TRUE(CVX_FilePath(folder.Path(L"pictures")).CreateFolder());
    const CVX_FilePath source = MakeFile(L"pictures/bee.png");
    const Bounds place = AddImage(source).GetBounds();
    ASSERT_TRUE(Save(OmitPreview | RelativeImages));
    // The link is written with backslashes and relative to the document, and the picture itself is
    // left out.
    EXPECT_NE(file.ReadAll()->find("rel=\".\\pictures\\bee.png\""), std::string::npos);
    EXPECT_EQ(file.ReadAll()->find("img_data="), std::string::npos);
    root.RemoveAllChildren();

    const TemporaryFolder elsewhere;
    // The old path leads nowhere after this, so the link has to be resolved against the folder
    // that the document is in now.
    std::filesystem::rename(NativePath(folder.Path(L"pictures")), NativePath(elsewhere.Path(L"pictures")));
    const CVX_FilePath moved(elsewhere.Path(L"design.vtel5"));
    ASSERT_TRUE(file.CopyTo(CVX_FilePath(elsewhere.Path()), L"", false));
    { // a larger one has the same name now: it takes the same place
        Opened opened(moved);
        EXPECT_EQ(Look(Image(opened)), "8x4 100");
        ASSERT_TRUE(CVX_FilePath(elsewhere.Path(L"pictures/bee.png")).WriteAll(*Plain(16, 8, 50).EncodePng(), true));
        Opened again(moved);
        EXPECT_EQ(Look(Image(again)), "16x8 50");
        ExpectSamePlace(Image(again), place);
    }

    // When it is lost, the document asks for it, now and later.
    CVX_FilePath(elsewhere.Path(L"pictures/bee.png")).Delete();
    Opened lost(moved);
    // A lost picture shows as one pixel of gray 204, stretched over the place of the old one.
    EXPECT_EQ(Look(Image(lost)), "1x1 204");
    ExpectSamePlace(Image(lost), place);
    ASSERT_TRUE(lost.vtel.context.missing_images.contains(L"bee.png"));
    // Saving in this state has to keep the link, or the next opening would not know what to ask
    // for.
    ASSERT_TRUE(CVX_VornVtelV5().Save(moved, lost.project, OmitPreview));
    EXPECT_TRUE(Opened(moved).vtel.context.missing_images.contains(L"bee.png"));
    // Entries are found by the bare file name, without its folder. The replacement reaches the
    // objects when ApplyImageReplacements is called, and they keep their bounds.
    lost.vtel.context.missing_images[L"bee.png"].replacement = MakeFile(L"other.png", 8, 4, 7);
    ApplyImageReplacements(lost.vtel.context.missing_images);
    EXPECT_EQ(Look(Image(lost)), "8x4 7");
    ExpectSamePlace(Image(lost), place);
}

TEST_F(Pictures, FillTheirObjectsAgain)
{
    CVX_VornPatternFill fill;
    ASSERT_TRUE(fill.SetFromFile(MakeFile(L"tile.jpg")));
    fill.offset_type = TileOffset::Column;
    fill.rotation = 15;
    fill.mirror_vertical = true;
    auto& shape = Add(root, MakeCircle(1, 1, 1));
    shape.SetFillType(FillType::Pattern);
    ASSERT_TRUE(shape.SetPatternFill(&fill));
    ASSERT_TRUE(Save());
    Opened opened(file);
    const CVX_VornPatternFill* read = nullptr;
    opened.Object()->GetPatternFill(read);
    ASSERT_TRUE(read);
    EXPECT_EQ(Look(*read), "8x4 100");
    EXPECT_EQ(read->offset_type, TileOffset::Column);
    EXPECT_EQ(read->rotation, 15);
    EXPECT_TRUE(read->mirror_vertical);
    EXPECT_NEAR(read->tile_width, fill.tile_width, 1e-6);

    // The picture cannot be found, but the settings beside it have to be read all the same.
    WriteObjects("<shape fill_type='pattern'><pattern_fill img_src2='/gone.png' width='3' offset_type='ROW'/></shape>");
    Opened lost(file);
    // The pointer still leads to the fill of the other project, so it has to be set anew before it
    // is used.
    lost.Object()->GetPatternFill(read);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->tile_width, 3);
    EXPECT_EQ(read->offset_type, TileOffset::Row);
}

TEST_F(Pictures, AreReadAsRawPixels)
{
    // Two pixels of 24 bits need 2 * 1 * 3 = 6 bytes. The second image claims 2000000000 *
    // 2000000000 * 3, about 1.2e19 bytes, which is more than a signed 64-bit number holds, so a
    // careless product would overflow.
    WriteObjects("<image img_src='old.bmp' img_w='2' img_h='1' img_d='24' img_data='CAgICAgI'/>"
                 "<image img_src='old.bmp' img_w='2000000000' img_h='2000000000' img_d='24' img_data='CAgICAgI'/>");
    Opened opened(file);
    EXPECT_EQ(Look(Image(opened)), "2x1 8");
    EXPECT_TRUE(opened.vtel.context.missing_images.contains(L"old.bmp"));
}

// Snapshots of undo and recovery name the files that the program works with.
TEST_F(Pictures, AreNotCopiedForSnapshots)
{
    const CVX_FilePath source = MakeFile(L"photo.jpg");
    CVX_VornObjectImage& image = AddImage(source);
    const std::wstring side_file = image.side_file.GetPath();
    // Without this the side file could go with the image when root is emptied, and the snapshot
    // would name a file that is gone.
    const auto held = image.HoldFiles();
    MakeFile(L"photo.jpg", 8, 4, 200); // changed meanwhile
    CVX_XmlWriterMemory writer;
    CVX_VornVtelV5 vtel;
    writer.Open({});
    vtel.context.save_flags = WriteSnapshot;
    vtel.WritePage(page, writer);
    EXPECT_EQ(writer.GetDocument().find("img_data="), std::string_view::npos);
    root.RemoveAllChildren();

    CVX_XmlReader reader;
    ASSERT_TRUE(reader.OpenMemory(writer.GetDocument()));
    ASSERT_TRUE(CVX_VornVtelV5().ReadPage(page, reader.GetRoot()));
    const auto& read = dynamic_cast<CVX_VornObjectImage&>(*root.GetChild(0));
    EXPECT_EQ(read.side_file.GetPath(), side_file);
    EXPECT_EQ(read.picture_type, PictureType::Jpeg);
    // Gray 100 and not 200 shows that the snapshot leads to the side file and not to the source,
    // which has changed since.
    EXPECT_EQ(Look(read), "8x4 100");
}

// A document may name any file. None of the user's is deleted with its pictures.
TEST_F(Pictures, LeaveOtherFilesAlone)
{
    const CVX_FilePath own = MakeFile(L"img_1_2.png");
    CVX_FilePath stranger; // of another open document
    // This one lies in the folder for side files itself. Being there must not be enough for an
    // object to own a file and delete it.
    stranger.CombineFolder(L"img_7_8.png", CVX_FilePath(side_files.Path()));
    ASSERT_TRUE(own.CopyTo(CVX_FilePath(side_files.Path()), L"img_7_8.png", false));
    for (const CVX_FilePath& victim : {own, stranger}) {
        const std::string path = ToUtf8(victim.GetPath());
        WriteObjects("<image img_src_tmp='" + path + "' thumb_src='" + path + "'/><shape><pattern_fill img_src_tmp='" +
                     path + "' thumb_src='" + path + "' img_src2='" + path + "'/></shape>");
        // The temporary project is gone at the end of this statement, so the next one sees what
        // its destruction has left.
        EXPECT_EQ(Look(Image(Opened(file))), "8x4 100");
        EXPECT_TRUE(victim.Exists()) << path;
    }
}

TEST_F(Pictures, OutliveTheirSideFiles)
{
    const CVX_FilePath source = MakeFile(L"photo.png");
    CVX_VornObjectImage& image = AddImage(source);
    ASSERT_TRUE(Save());
    image.side_file.Delete();
    ASSERT_TRUE(Save()); // from the file that it came from
    EXPECT_EQ(Look(Image(Opened(file))), "8x4 100");

    source.Delete();
    // Now the image has neither a side file nor a source, while the saved document still has the
    // picture. Saving over that document has to fail.
    image.main_file = {};
    CVX_VornVtelV5 vtel;
    EXPECT_FALSE(vtel.Save(file, project, OmitPreview));
    EXPECT_EQ(vtel.last_error, VtelError::PictureMissing);
    EXPECT_EQ(Look(Image(Opened(file))), "8x4 100");
    // Under a new name the save succeeds but sets the same error. Callers have to look at both:
    // the result says whether the file was written, last_error that a picture is missing.
    EXPECT_TRUE(vtel.Save(CVX_FilePath(folder.Path(L"rest.vtel5")), project, OmitPreview)); // nothing is lost by it
    EXPECT_EQ(vtel.last_error, VtelError::PictureMissing);

    ASSERT_TRUE(image.SetPicture(Plain(8, 4, 30), 0)); // only in memory
    ASSERT_TRUE(Save());
    EXPECT_EQ(Look(Image(Opened(file))), "8x4 30");
}

// The picture doesn't fit on the disk while the document is open: saving leaves the file that has it.
TEST_F(Pictures, AreNotForgottenOnAFullDisk)
{
    const CVX_FilePath source = MakeFile(L"photo.png", 400, 300);
    AddImage(source);
    ASSERT_TRUE(Save());
    source.Delete();
    const std::string before = *file.ReadAll();
    CVX_VornProject opened;
    CVX_VornVtelV5 vtel;
    {
        // Loading succeeds even though there is no room for the side file. The block ends before
        // the save, which therefore fails for the missing picture and not for lack of space.
        const FullDisk full(100);
        ASSERT_TRUE(vtel.Load(file, opened, 0));
    }
    EXPECT_FALSE(vtel.Save(file, opened, OmitPreview));
    EXPECT_EQ(vtel.last_error, VtelError::PictureMissing);
    EXPECT_TRUE(*file.ReadAll() == before);
}

TEST_F(Pictures, OfPatternsAreNotForgottenOnAFullDisk)
{
    CVX_VornPatternFill fill;
    ASSERT_TRUE(fill.SetFromFile(MakeFile(L"tile.png", 400, 300)));
    Add(root, MakeCircle(1, 1, 1)).SetPatternFill(&fill);
    root.SetFillType(FillType::Pattern);
    ASSERT_TRUE(Save());
    fill.source_file.Delete();
    // The optional lets the document be opened while the disk is full and be used after that
    // block.
    std::optional<Opened> opened;
    {
        const FullDisk full(100);
        opened.emplace(file);
    }
    EXPECT_FALSE(opened->vtel.Save(file, opened->project, OmitPreview));
    EXPECT_EQ(opened->vtel.last_error, VtelError::PictureMissing);
}

TEST_F(Pictures, AreNotSoughtInPipesAndHugeFiles)
{
    const std::string pipe = NativePath(folder.Path(L"pipe.png")), huge = NativePath(folder.Path(L"huge.png"));
    // Opening a pipe for reading waits for a writer, and none comes here, so a reader that tried
    // it would hang the test.
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    // The PNG signature lets the file pass a look at its first bytes. It is then stretched to 64 *
    // 2^30 = 68719476736 bytes, mostly a hole that takes hardly any room. The cast comes before
    // the shift because the result does not fit an int of 32 bits.
    ASSERT_TRUE(ReplaceWholeFile(folder.Path(L"huge.png"), "\x89PNG\r\n\x1A\n"));
    ASSERT_EQ(truncate(huge.c_str(), int64_t(64) << 30), 0);
    WriteObjects("<image img_src_tmp='" + huge + "'/><shape><pattern_fill img_src2='" + huge + "' img_srci='" + pipe +
                 "'/></shape>");
    const Opened opened(file);
    EXPECT_TRUE(opened.succeeded);
    // Sources that cannot be read do not stop the document from opening. They leave one entry to
    // ask for.
    EXPECT_EQ(opened.vtel.context.missing_images.size(), 1u);
}
