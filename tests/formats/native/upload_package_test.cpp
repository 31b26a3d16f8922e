#include "formats/native/digi_file.h"
#include "formats/native/documents.h"
#include "formats/native/project_help.h"
#include "formats/native/upload_package.h"
#include "foundation/encodings/zip_reader.h"
#include "imaging/image.h"
#include "imaging/readers/media_importer_registry.h"

namespace {

struct SharedProjects : Documents {
    SharedProjects() { RegisterMediaImporters(); }

    CVX_FilePath PutPicture(std::wstring_view name, uint8_t gray = 240) const
    {
        CVX_Image picture;
        picture.Allocate(30, 20, 24);
        std::ranges::fill(picture.pixels, gray);
        const CVX_FilePath path(folder.Path(name));
        EXPECT_TRUE(path.WriteAll(*picture.EncodePng(), true));
        return path;
    }

    CVX_VornProjectInfo info;
};

} // namespace

TEST_F(SharedProjects, KeepTheirRequiredPicture)
{
    const CVX_FilePath a = PutPicture(L"a.png"), b = PutPicture(L"b.png"), c = PutPicture(L"c.png");
    const auto names = [this] {
        std::wstring all;
        for (const CVX_VornProjectPicture& picture : info.pictures)
            all += picture.file.GetFileName(path_no_extension);
        return all;
    };
    EXPECT_FALSE(info.AddPicture(CVX_FilePath(folder.Path(L"none.png"))));
    EXPECT_TRUE(info.AddPicture(a) && info.SetRequiredPicture(b) && info.AddPicture(c));
    EXPECT_TRUE(info.SetRequiredPicture(c));
    EXPECT_EQ(names(), L"acc");
    EXPECT_EQ(info.pictures[1].name, L"<Required>");
    EXPECT_FALSE(info.RemovePicture(1) || info.RemovePicture(3) || info.RemovePicture(-1));
    EXPECT_FALSE(info.MovePictureUp(0) || info.MovePictureDown(2) || info.MovePictureDown(-1));
    EXPECT_TRUE(info.MovePictureUp(1));
    EXPECT_EQ(names(), L"cac");
    EXPECT_TRUE(info.RemovePicture(1));
    info.Clear();
    EXPECT_EQ(info.pictures.size(), 1u);

    CVX_Image picture;
    info.pictures[0].kind = CVX_VornProjectPicture::Video;
    ASSERT_TRUE(info.pictures[0].LoadPicture(picture));
    EXPECT_EQ(picture.bitsPerPixel, 24);
    EXPECT_EQ(picture.pixels.data()[0], 10);
}

TEST_F(SharedProjects, ArePackedWithAllThatPresentsThem)
{
    ASSERT_TRUE(Save());
    info.document_file = file;
    info.title = L"Stars/Moon?";
    info.keywords = {L"", L"night", L"", L"sky"};
    info.prices = {-5, 0, 300, 0};
    info.help_type = ProjectHelpType::Text;
    info.help_text = L"Cut & fold\nthen glue";
    ASSERT_TRUE(info.AddPicture(PutPicture(L"film.png")) && info.SetRequiredPicture(PutPicture(L"a.png")));
    info.pictures[0].kind = CVX_VornProjectPicture::Video;
    info.pictures[0].video_reference = L"x7";
    const TemporaryFolder target;
    info.cut_type = ProjectCutType::Font;
    EXPECT_FALSE(BuildUploadPackage(info, CVX_FilePath(target.Path())));
    info.cut_type = ProjectCutType::PrintAndCut;
    ASSERT_TRUE(BuildUploadPackage(info, CVX_FilePath(target.Path())));
    EXPECT_TRUE(info.upload_package.GetFileName().starts_with(L"0_UploadProject_"));
    EXPECT_TRUE(info.upload_package.Exists());

    CVX_VornDigiFile package;
    ASSERT_TRUE(package.LoadFile(CVX_FilePath(target.Path(L"Stars_Moon_.vornvtel"))));
    EXPECT_EQ(package.kind, PackageKind::PrintAndCut);
    EXPECT_EQ(package.flags, HasCommercialPrice);
    EXPECT_EQ(package.prices, (std::array<uint16_t, 4>{0, 0, 300, 0}));
    EXPECT_EQ(package.header->keywords, (std::vector<CVX_WideBuffer>{L"night", L"sky"}));
    ASSERT_EQ(package.preview->entries.size(), 2u);
    EXPECT_TRUE(package.preview->entries[0].is_video && package.preview->entries[1].is_locked);
    ASSERT_EQ(package.instructions->files.size(), 1u);
    const std::string help = package.instructions->files[0].Read().value_or("");
    EXPECT_NE(help.find("<h3>Stars/Moon?</h3>"), std::string::npos);
    EXPECT_NE(help.find("Cut &amp; fold<br>then glue"), std::string::npos);
    EXPECT_EQ(package.document->document.Read(), file.ReadAll());

    info.title = std::wstring(100, L'\u8702'); // longer than a file's name can be
    EXPECT_TRUE(BuildUploadPackage(info, CVX_FilePath(target.Path())));
    file.Delete();
    EXPECT_FALSE(BuildUploadPackage(info, CVX_FilePath(target.Path())));
}

// The library shows the help of documents that aren't open.
TEST_F(SharedProjects, ShowTheirHelp)
{
    const TemporaryFolder target;
    const CVX_FilePath index(target.Path(L"index.html"));
    EXPECT_TRUE(Save());
    EXPECT_FALSE(CVX_VornVtelV5().ReadProjectHelp(file, CVX_FilePath(target.Path()), info));
    project.info.help_type = ProjectHelpType::Text;
    project.info.help_text = L"Glue";
    EXPECT_TRUE(Save() && CVX_VornVtelV5().ReadProjectHelp(file, CVX_FilePath(target.Path()), info));
    EXPECT_NE(index.ReadAll().value_or("").find("Glue"), std::string::npos);

    const CVX_FilePath step = PutPicture(L"step.png");
    project.info.help_type = ProjectHelpType::Html;
    project.info.help_files.Add(step);
    EXPECT_TRUE(Save() && CVX_VornVtelV5().ReadProjectHelp(file, CVX_FilePath(target.Path()), info));
    ASSERT_EQ(info.help_files.size(), 1u);
    EXPECT_EQ(info.help_files[0].GetPath(), target.Path(L"step.png"));
    EXPECT_EQ(info.help_files[0].ReadAll(), step.ReadAll());
}

TEST_F(SharedProjects, TakeWholeHelpFilesOnly)
{
    const TemporaryFolder target;
    for (const wchar_t* name : {L"1.htm", L"2.htm"}) {
        info.help_files.Add(CVX_FilePath(folder.Path(name)));
        ASSERT_TRUE(info.help_files.back().WriteAll("abc", true));
    }
    const std::string block = WriteHelpFiles(info);
    const size_t first_size = 6 + 1 + 5 + 4 + 3;
    for (size_t size = 0; size <= block.size(); ++size) {
        CVX_VornProjectInfo read;
        ReadHelpFiles(read, block.substr(0, size), CVX_FilePath(target.Path()));
        EXPECT_EQ(read.help_files.size(), size_t(size >= first_size) + (size == block.size())) << size;
    }
}
