/*
 * Takes publish items from creation through validation, export, project files and upload, and
 * reads every result back with the program's own loaders. The fixture's data object owns the
 * items; tests add drawn groups or pictures to it, change them through the returned references,
 * then export into a temporary folder or save. Written packages are opened again to compare
 * titles, prices and contents. The last test signs in to a StoreServer and decrypts what was
 * uploaded with a private key of its own.
 */
#include "document/design.h"
#include "foundation/encodings/zip_reader.h"
#include "foundation/file_names.h"
#include "foundation/user_folders.h"
#include "imaging/codecs/image_png.h"
#include "imaging/readers/media_importer_registry.h"
#include "library/online/online_account.h"
#include "library/publishing/uploads.h"
#include "testing/disk.h"
#include "testing/store_server.h"

#include <cryptopp/osrng.h>
#include <cryptopp/rsa.h>
#include <gtest/gtest.h>

namespace {

using Names = std::vector<std::wstring>;

struct Publishing : testing::Test {
    Publishing()
    {
        RegisterMediaImporters();
        CreateProductTempFolder();
    }

    // Returns a reference into data, and tests keep it across later additions, so adding an item
    // must not move the earlier ones. The category is set here on every call; a test that wants
    // none has to clear it afterwards.
    CVX_VornPublishItem& Add(const wchar_t* title)
    {
        CVX_VornPublishItem& item = *data.AddItemFromGroup(MakeRectangle(1, 1, 2, 3));
        item.info.title = title;
        data.SetItemsCategory(L"Shapes");
        return item;
    }

    // Every byte gets the same value, so all three channels of a pixel are equal and a test can
    // recognise the picture from a single byte.
    CVX_FilePath MakePicture(const wchar_t* name, uint8_t gray) const
    {
        CVX_Image image;
        image.Allocate(8, 8, 24);
        std::ranges::fill(image.pixels, gray);
        WritePngFile(image, PathInside(folder, name));
        return PathInside(folder, name);
    }

    // Without a list, the items marked as included are exported. Names are relative to the folder,
    // and a file that was reported but not written appears as an empty name, so the comparison
    // fails visibly.
    Names Export(ExportFlags flags, const CVX_VornPublishItemSelection* list = nullptr)
    {
        EXPECT_TRUE(data.Export(folder, flags, list, progress));
        Names names;
        for (const CVX_FilePath& file : data.made_files)
            names.push_back(file.Exists() ? file.GetPath().substr(folder.GetPath().size() + 1) : L"");
        return names;
    }

    // The temporary folder is declared before the path taken from it and is destroyed after the
    // members below.
    const TemporaryFolder temporary;
    const CVX_FilePath folder{temporary.Path()};
    CVX_VornPublishProgress progress;
    CVX_VornPublishData data;
};

TEST_F(Publishing, ItemsAreChecked)
{
    using Info = CVX_VornProjectInfo;
    // Thirty characters are the longest title. "star" clashes with "Star", so titles are compared
    // without regard to case. 70000 is above 65535, the most that the 16-bit prices of a package
    // can hold.
    const std::pair<void (*)(Info&), PublishError> rows[] = {
        {[](Info& info) { info.title = std::wstring(30, L'a'); }, PublishError::None},
        {[](Info& info) { info.title = std::wstring(31, L'a'); }, PublishError::TitleTooLong},
        {[](Info& info) { info.title = L""; }, PublishError::NoTitle},
        {[](Info& info) { info.title = L"star"; }, PublishError::SameTitle},
        {[](Info& info) { info.category = L""; }, PublishError::NoCategory},
        {[](Info& info) { info.prices[0] = -1; }, PublishError::BadPrice},
        {[](Info& info) { info.prices[2] = 70000; }, PublishError::BadPrice}};
    Add(L"Star");
    for (const auto& [change, error] : rows) {
        CVX_VornPublishItem& item = Add(L"Moon");
        change(item.info);
        EXPECT_EQ(data.Validate(), error == PublishError::None);
        EXPECT_EQ(data.last_error, error);
        // Without this the next row's Moon would clash with this one and report SameTitle.
        data.RemoveItems({&item});
    }

    CVX_VornPublishItem &design = Add(L"Moon"), &picture = *data.AddItemFromFile(MakePicture(L"Dots.png", 9));
    // Neither kind suits its item. After Validate the drawn group is Cut and the picture is
    // Pattern: such a choice is corrected, not reported as an error.
    design.cut_type = PackageKind::Pattern;
    picture.cut_type = PackageKind::Draw;
    data.SetItemsCategory(L"Shapes");
    EXPECT_TRUE(data.Validate());
    EXPECT_EQ(design.cut_type, PackageKind::Cut);
    EXPECT_EQ(picture.cut_type, PackageKind::Pattern);
    EXPECT_FALSE(data.AddItemFromFile(PathInside(folder, L"gone.png")));

    // Scheme and extension match in any case. The links below fail for both video types: a wrong
    // scheme, a wrong extension, and a host with nothing after it.
    EXPECT_TRUE(IsValidVideoLink(L"HTTPS://a.example/b.MP4", VideoType::Direct));
    for (const wchar_t* link : {L"ftp://a.example/b.mp4", L"http://a.example/b.mkv", L"http://a"})
        EXPECT_FALSE(IsValidVideoLink(link, VideoType::Direct) || IsValidVideoLink(link, VideoType::VideoSite));
}

TEST_F(Publishing, PackagesGetNamesOfTheirOwnInTheirFolder)
{
    CVX_VornPublishItem& item = Add(L"../Boxes/Bags");
    // The -1 in the last place passes here and is stored as 0, whereas ItemsAreChecked shows -1 in
    // the first place to be an error.
    item.info.prices = {150, 0, 400, -1};
    item.info.keywords[2] = L"gift";
    item.info.help_type = ProjectHelpType::Text;
    item.info.help_text = L"Fold & glue";
    item.sku = L"B-1";
    // A different title that cleans to the same file name: the first dot, the slashes and the
    // colon all become underscores. The second file therefore gets " (2)".
    Add(L"..\\Boxes:Bags");
    Add(L"Left out").include = false;
    EXPECT_EQ(Export(0), (Names{L"_._Boxes_Bags.vorn", L"_._Boxes_Bags (2).vorn"}));

    CVX_VornDigiFile package;
    ASSERT_TRUE(package.LoadFile(data.made_files[0]));
    // Only the file name is cleaned; the header keeps the title as typed. Keyword slots left empty
    // are dropped, so the one set at index 2 comes back as a list of one.
    EXPECT_EQ(package.header->title, L"../Boxes/Bags");
    EXPECT_EQ(package.header->keywords, std::vector<CVX_WideBuffer>{L"gift"});
    EXPECT_EQ(package.prices, (std::array<uint16_t, 4>{150, 0, 400, 0}));
    EXPECT_TRUE(package.flags.HasAll(HasSku | HasCommercialPrice) && !package.flags.Has(NotSoldAlone));
    // The help text is turned into markup, so the ampersand has to arrive escaped.
    EXPECT_NE(package.instructions->files[0].Read()->find("Fold &amp; glue"), std::string::npos);
    EXPECT_TRUE(package.preview->entries[0].is_locked && package.contents->LoadDesign());

    // Export does not create a missing target folder; it fails.
    EXPECT_FALSE(data.Export(PathInside(folder, L"missing"), 0, nullptr, progress));
}

TEST_F(Publishing, ACollectionComesFirst)
{
    Add(L"Rose");
    data.SetOutputType(PublishOutput::Collection);
    // Setting the same type again must not add a second collection item, as the three names below
    // show.
    data.SetOutputType(PublishOutput::Collection);
    const CVX_VornPublishItemSelection leaf{&Add(L"Leaf")};
    // The test flag adds the "test_" prefix, and the files go into a subfolder named after the
    // collection. The collection leads although Rose was added before it.
    EXPECT_EQ(Export(ExportFlag::Test),
              (Names{L"Collection/test_Collection.vorn", L"Collection/test_Rose.vorn", L"Collection/test_Leaf.vorn"}));

    // The selection names only Leaf, yet the bundle holds two packages, because the collection
    // goes along with any selection. Rose stays out.
    ASSERT_EQ(Export(ExportFlag::Bundle, &leaf), Names{L"Collection.vorn2"});
    CVX_VornDigiBundle bundle;
    ASSERT_TRUE(bundle.LoadFile(data.made_files[0]) && bundle.packages.size() == 2);
    EXPECT_TRUE(bundle.has_own_collection && bundle.packages[0].is_collection);
    EXPECT_EQ(bundle.packages[1].header->title, L"Leaf");

    // Selecting and removing everything still leaves the collection item.
    data.RemoveItems(data.SelectAll());
    EXPECT_EQ(data.GetItems().size(), 1u);
    for (const uint8_t gray : {10, 20, 30, 40, 50})
        data.AddItemFromFile(MakePicture(std::to_wstring(gray).append(L".png").c_str(), gray));
    CVX_Image sheet;
    ASSERT_TRUE(data.GetCollectionItem()->SetRequiredPreview());
    ASSERT_TRUE(data.GetCollectionItem()->info.pictures[0].LoadPicture(sheet));
    // Reads the first byte at the centre of an 80-pixel cell, at three bytes a pixel. Cell (2, 1)
    // is row 120, byte 600.
    const auto gray_at = [&](int column, int row) { return sheet.Row(row * 80 + 40)[(column * 80 + 40) * 3]; };
    // Five pictures fill three columns row by row: 10, 20, 30, then 40, 50. The sixth cell stays
    // white, 255.
    EXPECT_EQ((std::vector<int>{gray_at(0, 0), gray_at(2, 0), gray_at(1, 1), gray_at(2, 1)}),
              (std::vector{10, 30, 50, 255}));
}

TEST_F(Publishing, AProjectComesBackFromItsFile)
{
    data.SetOutputType(PublishOutput::Collection);
    CVX_VornPublishItem& item = Add(L"Bär <1>");
    item.cut_type = PackageKind::Draw;
    item.individual_purchase = false;
    item.info.description = L"two\nlines";
    item.info.prices = {350, 1, 2, 3};
    item.info.help_type = ProjectHelpType::Html;
    item.info.help_files.Add(PathInside(folder, L"index.html"));
    // Lands at index 1, because index 0 belongs to the required preview picture.
    item.info.AddPicture(MakePicture(L"photo.png", 250));
    item.info.pictures[1].kind = CVX_VornProjectPicture::Video;
    item.extra_categories.emplace_back().name = L"Sizes";
    item.extra_categories[0].items.push_back({L"Small", {}, MakeRectangle(0, 0, 1, 1)});
    data.AddItemFromFile(MakePicture(L"Dots.png", 9));
    const CVX_FilePath file = PathInside(folder, L"a.vornproj"), bad = PathInside(folder, L"bad.vornproj");
    ASSERT_TRUE(data.SaveProjectFile(file));

    using Result = CVX_VornPublishData::LoadResult;
    CVX_VornPublishData read;
    ASSERT_EQ(read.LoadProjectFile(file), Result::Loaded);
    EXPECT_EQ(read.LoadProjectFile(bad), Result::NoFile);
    // An unclosed tag is not XML at all; a closed but empty element is XML without a project.
    // Before the first write the file does not exist, which gives NoFile above.
    for (const auto& [text, result] : {std::pair{"<xml>", Result::NotXml}, {"<xml/>", Result::NoProject}}) {
        bad.WriteAll(text, true);
        EXPECT_EQ(read.LoadProjectFile(bad), result);
    }
    // The three items are the collection, the drawn one and the picture, in that order. The
    // picture item carries no object.
    ASSERT_TRUE(read.GetCollectionItem() && read.GetItems().size() == 3) << "a failed open keeps what there was";
    EXPECT_FALSE(read.GetItems()[2]->object);
    const CVX_VornPublishItem& back = *read.GetItems()[1];
    EXPECT_TRUE(back.info.title == item.info.title && back.info.description == item.info.description);
    EXPECT_TRUE(back.cut_type == PackageKind::Draw && !back.individual_purchase &&
                back.info.prices == item.info.prices);
    EXPECT_TRUE(back.info.help_type == ProjectHelpType::Html && back.info.help_files.size() == 1);
    ASSERT_TRUE(back.object && back.extra_categories.at(0).items.at(0).object);
    EXPECT_NEAR(back.object->GetBounds().Height(), item.object->GetBounds().Height(), 0.01);
    CVX_ImagePng photo;
    ASSERT_TRUE(photo.LoadFile(back.info.pictures.at(1).file));
    EXPECT_EQ(photo.Row(0)[0], 250) << "without the darkness of a video";

    // Removing an unrelated item must not delete picture files that the remaining items still use.
    read.RemoveItems({read.AddItemFromGroup(MakeRectangle(0, 0, 1, 1))});
    EXPECT_TRUE(back.info.pictures[0].required && back.info.pictures[0].file.Exists());
}

TEST_F(Publishing, TheServerAloneCanOpenAnUploadAndFindsWhatWasSent)
{
    CryptoPP::AutoSeededRandomPool random;
    CryptoPP::RSA::PrivateKey secret;
    // A 1024-bit key deals in blocks of 128 bytes, the size of the digits array below. The server
    // gets only the public half, and the private half stays with the test.
    secret.GenerateRandomWithKeySize(random, 1024);
    std::string public_key;
    CryptoPP::StringSink sink(public_key);
    CryptoPP::RSA::PublicKey(secret).DEREncode(sink);
    StoreServer server(public_key);
    CVX_VornOnlineAccount account(SharingAccount);
    const auto upload = [&](bool replace) {
        return UploadDesigns(account.session, data, data.SelectAll(), replace, progress);
    };
    // Undoes the last upload step by step: the "vorn" field is decoded and opened with the private
    // key, its first bytes form the cipher key, that key opens the uploaded file, and the archive
    // inside holds the bundle. A package whose design does not load gives an empty title, so the
    // comparison fails.
    const auto titles_sent = [&] {
        auto fields = server.Requests("upload3").back().fields;
        const std::string sealed = CVX_Base64Codec::Decode(fields["vorn"]);
        std::array<CryptoPP::byte, 128> digits{};
        CryptoPP::RSAES_PKCS1v15_Decryptor(secret).Decrypt(
            random, reinterpret_cast<const CryptoPP::byte*>(sealed.data()), sealed.size(), digits.data());
        CipherKey key;
        std::copy_n(digits.begin(), key.size(), key.begin());
        const CVX_FilePath archive = PathInside(folder, L"got.zip");
        CVX_VornDigiBundle bundle;
        // A failed decryption leaves an empty archive, which the unzip check on the next line then
        // reports.
        archive.WriteAll(DecryptBuffer(fields["upload_file1"], key).value_or(""), true);
        EXPECT_TRUE(UnzipArchive(archive, folder, true) && bundle.LoadFile(PathInside(folder, L"item_bundle.vorn2")));
        Names titles;
        for (const CVX_VornDigiFile& package : bundle.packages)
            titles.push_back(package.contents->LoadDesign() ? package.header->title.ToStdString() : L"");
        return titles;
    };

    CVX_VornPublishItem& rose = Add(L"Rose");
    EXPECT_EQ(upload(false).kind, UploadOutcome::Kind::NotSignedIn);
    ASSERT_EQ(account.session.Login(StoreServer::user, StoreServer::password, progress), 0);
    account.session.Reset(); // as after a start
    // The session was dropped but the saved login was not, so the upload has to sign in by itself.
    ASSERT_EQ(upload(false).code, 0);
    EXPECT_EQ(titles_sent(), Names{L"Rose"});

    Add(L"Leaf");
    // Rose is already in the store, so without replace the upload ends as a duplicate.
    const UploadOutcome again = upload(false);
    EXPECT_TRUE(again.IsDuplicate() && again.known == std::vector<uint32_t>{0});
    rose.include = false;
    EXPECT_EQ(upload(true).code, 0);
    EXPECT_EQ(titles_sent(), Names{L"Leaf"});
    EXPECT_EQ(server.Requests("upload3").back().fields["replace"], "1");
    // Only the two signed-in uploads without replace asked first. The attempt before sign-in sent
    // no check, and an upload with replace skips it.
    EXPECT_EQ(server.Requests("uploadcheck").size(), 2u);

    // Other numbers are added to 1000 here, so 7 becomes 1007, and 555 is no success, unlike the
    // replies to uploadproj.
    for (const auto& [reply, code] :
         {std::pair{"00", 1000}, {"555", 1000}, {"7", 1007}, {"222", 1001}, {"<p>", 1000}}) {
        server.Answer("upload3", reply);
        EXPECT_EQ(upload(true).code, code) << reply;
    }
    // This account is local to the test, and the fixture has no destructor to remove its saved
    // login.
    account.Logout();
}

} // namespace
