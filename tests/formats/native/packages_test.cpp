/*
 * Puts designs, pictures, fonts and documents into package files and checks what comes out again.
 * The fixture adds small pictures and a scaled group to the temporary folder that it inherits. The
 * usual path is to fill a package, save it, delete a source, load the file into a fresh object and
 * compare, so that the data has to come from the package. Other tests save over the file that a
 * package was loaded from, join packages to a bundle, or work with shortened or altered bytes and
 * a full disk, where the older file has to stay.
 */
#include "document/style/gradient.h"
#include "document/text/font_package.h"
#include "document/text/glyph_attributes.h"
#include "document/text/installed_fonts.h"
#include "document/text/text.h"
#include "formats/native/digi_file.h"
#include "formats/native/documents.h"
#include "formats/native/vtel_versions.h"
#include "imaging/codecs/image_png.h"
#include "imaging/readers/media_importer_registry.h"

namespace {

struct Packages : Documents {
    Packages() { RegisterMediaImporters(); }

    CVX_FilePath In(std::wstring_view name) const { return CVX_FilePath(folder.Path(name)); }

    // The size of 30 by 20 pixels and the 150 dpi are looked for again after the trip through a
    // package, so a change here has to be made in those tests too.
    CVX_FilePath PutPicture(std::wstring_view name) const
    {
        CVX_Image picture;
        picture.Allocate(30, 20, 24);
        std::ranges::fill(picture.pixels, uint8_t(77));
        picture.dpiX = picture.dpiY = 150;
        const CVX_FilePath path = In(name);
        EXPECT_TRUE(path.WriteAll(*picture.EncodePng(), true));
        return path;
    }

    // The inner group makes the design a tree and not a flat list. SetObject gets the address of a
    // local that is gone on return, so the contents have to hold the design in a form of their
    // own.
    static CVX_VornDigiFile MakeDesign(std::wstring_view title)
    {
        CVX_VornObjectGroup group;
        Add(group, MakeRectangle(1, 1, 2, 1));
        Add(Add<CVX_VornObjectGroup>(group), MakeCircle(5, 5, 1));
        group.SetMatrix({2, 0, 0, 0, 2, 0, 10, 0, 1}, StoreMatrix);
        CVX_VornDigiFile package;
        package.header.emplace().title = CVX_WideBuffer(title);
        EXPECT_TRUE(package.contents.emplace().SetObject(&group));
        return package;
    }
};

} // namespace

// Covers values at the edge: a price of 0, one of 65535, which is the largest that 16 bits hold,
// and a title in two scripts.
TEST_F(Packages, HoldAllThatIsSaidOfThem)
{
    CVX_VornDigiFile package = MakeDesign(L"Bär 熊");
    package.kind = PackageKind::Draw;
    package.is_collection = true;
    package.design_id = 4711;
    package.flags = HasSku | IsSecondGeneration;
    package.prices = {99, 0, 1500, 65535};
    package.sku = L"A-1";
    package.header->keywords = {L"one", L"two"};
    package.instructions.emplace().files = {CVX_PackedFile(PutPicture(L"step.png")),
                                            CVX_PackedFile(PutPicture(L"a.png"))};
    package.instructions->files[0].name = L"..\\../step.png";
    // The width of an entry is a value of its own: 640 here, though the picture is 30 pixels wide.
    // Both are checked after loading.
    CVX_VornDigiFile_TagPreview::Entry film;
    film.picture = CVX_PackedFile(PutPicture(L"film.png"));
    film.is_video = film.is_at_video_site = true;
    film.address = L"x7";
    film.width = 640;
    package.preview.emplace().entries.push_back(film);
    ASSERT_TRUE(package.SaveFile(In(L"a.vorn")));
    // With the file gone, the entry that is read below has to get its pixels from the package.
    In(L"film.png").Delete();

    CVX_VornDigiFile read;
    ASSERT_TRUE(read.LoadFile(In(L"a.vorn")));
    EXPECT_EQ(read.kind, PackageKind::Draw);
    EXPECT_TRUE(read.is_collection);
    EXPECT_EQ(read.creation_time, package.creation_time);
    EXPECT_EQ(read.design_id, 4711u);
    EXPECT_EQ(read.flags, package.flags);
    EXPECT_EQ(read.prices, package.prices);
    EXPECT_EQ(read.sku, L"A-1");
    EXPECT_EQ(read.header->title, L"Bär 熊");
    EXPECT_EQ(read.header->keywords, package.header->keywords);
    ASSERT_EQ(read.preview->entries.size(), 1u);
    const auto& entry = read.preview->entries[0];
    EXPECT_TRUE(entry.is_video && entry.is_at_video_site && !entry.is_locked);
    EXPECT_EQ(entry.address, L"x7");
    EXPECT_EQ(entry.width, 640);
    CVX_Image picture;
    ASSERT_TRUE(entry.picture.LoadPicture(picture));
    EXPECT_EQ(picture.width, 30);
    // Parts that were not put in have to stay unset, not come back empty.
    EXPECT_FALSE(read.font || read.pattern || read.document);

    // The instructions stay in the folder that they are written to.
    const TemporaryFolder help;
    // The first name was changed to one that climbs two folders, with both kinds of separators.
    // Just its last part, step.png, may be used. The count of 2 is that file and a.png.
    ASSERT_TRUE(read.instructions->WriteFiles(CVX_FilePath(help.Path())));
    EXPECT_TRUE(CVX_FilePath(help.Path(L"step.png")).Exists());
    EXPECT_EQ(help.Count(), 2);
}

TEST_F(Packages, GiveDesignsBack)
{
    const CVX_FilePath path = In(L"a.vorn");
    ASSERT_TRUE(MakeDesign(L"A").SaveFile(path));
    CVX_VornDigiFile package;
    ASSERT_TRUE(package.LoadFile(path));
    const ObjectPtr design = package.contents->LoadDesign();
    ASSERT_TRUE(design);
    EXPECT_EQ(design->GetType(), CVX_VornObjectType::Group);
    EXPECT_EQ(design->Children().size(), 2u);
    // The left edge is 1 * 2 = 2 and the right one (5 + 1) * 2 = 12, both moved by 10 / K. Top and
    // bottom are scaled alike but not moved.
    ExpectBounds(*design, {2 + 10 / K, 2, 12 + 10 / K, 12});
    CVX_Image preview;
    ASSERT_TRUE(package.contents->preview.LoadPicture(preview));
    EXPECT_EQ(preview.width, 240);
    // If every byte were 255, the preview would be blank white, so at least one has to differ.
    EXPECT_NE(std::ranges::count(preview.pixels, uint8_t(255)), std::ssize(preview.pixels));

    // What records have no room for
    CVX_VornObjectGroup rich;
    auto& shape = Add(rich, MakeRectangle(0, 0, 1, 1));
    const CVX_VornGradient gradient;
    shape.SetGradient(&gradient);
    shape.SetFillType(FillType::Gradient);
    auto text = CVX_VornObjectGroupText::Create(TextLayout::Horizontal);
    text->InsertGlyph(std::make_unique<CVX_VornObjectGlyph>(L'x', CurrentGlyphAttributes.font, 1));
    Add(rich, std::move(text));
    rich.SetClipMode(ClipMode::Path);
    CVX_VornDigiFile_TagContents contents;
    ASSERT_TRUE(contents.SetObject(&rich));
    // Loading twice shows that the first call does not use the contents up.
    const ObjectPtr again = contents.LoadDesign(), twice = contents.LoadDesign();
    ASSERT_TRUE(again && twice);
    EXPECT_NE(again->GetChild(0)->GetId(), twice->GetChild(0)->GetId()); // both may lie in one project
    EXPECT_EQ(again->GetClipMode(), ClipMode::Path);
    ASSERT_EQ(again->Children().size(), 2u);
    const CVX_VornGradient* found = nullptr;
    again->GetChild(0)->GetGradient(found);
    EXPECT_TRUE(found && found->Equals(gradient));
    EXPECT_EQ(again->GetChild(1)->GetType(), CVX_VornObjectType::Text);
}

TEST_F(Packages, HoldPatternsFontsAndDocuments)
{
    CVX_VornDigiFile package;
    // A failed load has to leave the pattern usable, since the next line loads into the same
    // object.
    EXPECT_FALSE(package.pattern.emplace().LoadFile(In(L"none.png")));
    ASSERT_TRUE(package.pattern->LoadFile(PutPicture(L"tile.png")));
    // This file does exist, so it is refused for its content and not because it is missing. The
    // document is tested the same way.
    EXPECT_FALSE(package.font.emplace().LoadFile(In(L"tile.png")));
    const std::string font_file = FindInstalledFont(L"DejaVu Sans", false, false).file;
    ASSERT_TRUE(package.font->LoadFile(CVX_FilePath(FromUtf8(font_file))));
    EXPECT_FALSE(package.document.emplace().LoadFile(In(L"tile.png")));
    Add(root, MakeRectangle(0, 0, 1, 1));
    ASSERT_TRUE(Save());
    ASSERT_TRUE(package.document->LoadFile(file));
    package.design_id = 77;
    package.header.emplace().artist = L"Ada";
    ASSERT_TRUE(package.SaveFile(In(L"a.vornfont")));
    file.Delete();

    CVX_VornDigiFile read;
    CVX_Image picture;
    ASSERT_TRUE(read.LoadFile(In(L"a.vornfont")));
    ASSERT_TRUE(read.pattern->LoadPicture(picture));
    EXPECT_EQ(picture.dpiX, 150);
    ASSERT_TRUE(read.font->ReadPreviewImage(picture));
    // The preview of a font is a wide strip. The variable is used again, so the 30 by 20 pixels of
    // the pattern would fail here: 30 is less than 3 * 20.
    EXPECT_GT(picture.width, 3 * picture.height);
    EXPECT_EQ(read.font->font.Read(), ReadWholeFile(FromUtf8(font_file)));

    CVX_VornProject other;
    // The project starts with one empty page. The inserted page takes its place, so the count
    // stays at 1 instead of growing to 2.
    other.AddPage(std::make_unique<CVX_VornPage>(other));
    const std::optional<CVX_FilePath> document = read.document->document.CopyTo(In(L""));
    ASSERT_TRUE(document && CVX_VornVtelReader().Load(*document, other, InsertDocument | ReplaceEmptyPage));
    ASSERT_EQ(other.Pages().size(), 1u);
    EXPECT_EQ(other.Pages()[0]->Root().Children().size(), 1u);

    // This is global state: it is set for the fonts below and cleared at the end, so that later
    // tests do not inherit it.
    LoadFontPackage = ReadFontPackage;
    CVX_VornFont font;
    ASSERT_TRUE(font.CreateFromPackage(In(L"a.vornfont")));
    EXPECT_EQ(font.GetFaceName(), L"DejaVu Sans");
    EXPECT_EQ(font.GetDesignId(), 77u);
    EXPECT_EQ(font.GetArtist(), L"Ada");
    EXPECT_FALSE(font.CreateFromPackage(In(L"tile.png")));
    LoadFontPackage = nullptr;
}

TEST_F(Packages, CanBeSavedOverTheirOwnFile)
{
    CVX_VornDigiFile package = MakeDesign(L"Design");
    package.instructions.emplace().files.emplace_back(PutPicture(L"step.png"));
    // From here the package belongs to the very file that the next saves replace, so whatever it
    // still needs from there has to be read before the old bytes are lost.
    ASSERT_TRUE(package.SaveFile(In(L"a.vorn")) && package.LoadFile(In(L"a.vorn")));
    package.instructions.reset();
    // Without the instructions the new file differs from the one that was loaded, yet the design
    // has to be found in it. The second save shows that the package stays usable after it has
    // replaced its own source.
    ASSERT_TRUE(package.SaveFile(In(L"a.vorn")));
    EXPECT_TRUE(package.contents->LoadDesign());
    EXPECT_TRUE(package.SaveFile(In(L"a.vorn")));
}

TEST_F(Packages, ComeInBundles)
{
    ASSERT_TRUE(MakeDesign(L"One").SaveFile(In(L"1.vorn2")));
    ASSERT_TRUE(MakeDesign(L"Two").SaveFile(In(L"2.vorn2")));
    CVX_VornDigiBundle bundle;
    bundle.mode = CVX_VornDigiBundle::Mode::CollectionBundle;
    EXPECT_TRUE(bundle.AddFile(In(L"1.vorn2")));
    EXPECT_TRUE(bundle.AddFile(In(L"2.vorn2")));
    // There is no such file. Refusing it has to leave the two packages before it in place, as the
    // count after loading shows.
    EXPECT_FALSE(bundle.AddFile(In(L"3.vorn2")));
    ASSERT_TRUE(bundle.SaveFile(In(L"all.vorn2")));
    In(L"1.vorn2").Delete();
    In(L"2.vorn2").Delete();

    CVX_VornDigiBundle read;
    ASSERT_TRUE(read.LoadFile(In(L"all.vorn2")));
    EXPECT_EQ(read.mode, bundle.mode);
    ASSERT_EQ(read.packages.size(), 2u);
    EXPECT_EQ(read.packages[1].header->title, L"Two");
    EXPECT_TRUE(read.packages[1].contents->LoadDesign());
    // A bundle is not taken for a single package, though both have the same extension here.
    EXPECT_FALSE(CVX_VornDigiFile().LoadFile(In(L"all.vorn2")));
}

TEST_F(Packages, DamagedOnesAreRefused)
{
    const CVX_FilePath path = In(L"a.vorn"), damaged = In(L"b.vorn");
    ASSERT_TRUE(MakeDesign(L"A").SaveFile(path));
    const std::string bytes = *path.ReadAll();
    CVX_VornDigiFile package;
    // The step gives about 20 lengths for a large file: 4000 bytes are cut to 0, 201, 402 and so
    // on up to 3819. The first is an empty file, and the full length is never reached.
    for (size_t size = 0; size < bytes.size(); size += 1 + bytes.size() / 20) {
        ASSERT_TRUE(damaged.WriteAll(std::string_view(bytes).substr(0, size), true));
        EXPECT_FALSE(package.LoadFile(damaged)) << size;
        EXPECT_NE(package.status, PackageStatus::Good);
    }
    for (size_t place = 0; place < bytes.size(); place += 1 + bytes.size() / 60) {
        std::string changed = bytes;
        changed[place] ^= 0x10;
        ASSERT_TRUE(damaged.WriteAll(changed, true));
        // A flipped bit may show as late as in the design or the preview, so it is enough that one
        // of the three fails. The order also keeps the contents from being used after a failed
        // load.
        EXPECT_FALSE(package.LoadFile(damaged) && package.contents->LoadDesign() && package.contents->preview.Read())
            << place;
    }
}

// Who has the key can write anything.
TEST_F(Packages, SurviveHostileDesigns)
{
    CVX_VornObjectGroup group;
    Add(Add<CVX_VornObjectGroup>(group), MakeCircle(5, 5, 1));
    CVX_VornDigiFile_TagContents contents;
    ASSERT_TRUE(contents.SetObject(&group));
    // Changing the bytes of the design directly, without a package file around them, brings each
    // change straight to LoadDesign.
    const std::string bytes = *contents.design.Read();
    for (size_t place = 0; place < bytes.size(); ++place) {
        // A byte of 0x05 becomes 0x04, 0x85 and 0xFA. The results are not looked at, since a
        // changed design may still be readable: the calls just have to return.
        for (const char mask : {'\x01', '\x80', '\xFF'}) {
            std::string changed = bytes;
            changed[place] ^= mask;
            contents.design = CVX_PackedFile(changed);
            contents.LoadDesign();
        }
        contents.design = CVX_PackedFile(bytes.substr(0, place));
        contents.LoadDesign();
    }
}

TEST_F(Packages, AFullDiskLeavesTheOldOne)
{
    const CVX_FilePath path = In(L"a.vorn");
    ASSERT_TRUE(MakeDesign(L"Old").SaveFile(path));
    {
        // The braces end the shortage before the old file is loaded again.
        const FullDisk disk(700);
        EXPECT_FALSE(MakeDesign(L"New").SaveFile(path));
    }
    CVX_VornDigiFile package;
    ASSERT_TRUE(package.LoadFile(path));
    EXPECT_EQ(package.header->title, L"Old");
    package.preview.emplace().entries.emplace_back().picture = CVX_PackedFile(In(L"vanished.png"));
    // The picture was never written, so this save fails for its source and not for lack of space.
    // The one file in the folder shows that neither attempt leaves a partial one behind.
    EXPECT_FALSE(package.SaveFile(path));
    EXPECT_EQ(folder.Count(), 1);
}
