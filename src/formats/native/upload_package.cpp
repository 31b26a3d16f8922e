#include "formats/native/upload_package.h"

#include "document/project/project_info.h"
#include "formats/native/digi_file.h"
#include "formats/native/project_help.h"
#include "formats/native/scratch_folder.h"
#include "foundation/encodings/zip_writer.h"
#include "foundation/file_names.h"
#include "platform/system/format.h"

#include <algorithm>
#include <random>

namespace {

std::optional<PackageKind> KindOf(ProjectCutType type)
{
    switch (type) {
    case ProjectCutType::Cut: return PackageKind::Cut;
    case ProjectCutType::PrintAndCut: return PackageKind::PrintAndCut;
    case ProjectCutType::Draw: return PackageKind::Draw;
    default: return std::nullopt;
    }
}

CVX_VornDigiFile_TagHeader DescribeProject(const CVX_VornProjectInfo& info)
{
    CVX_VornDigiFile_TagHeader header = {info.title, info.author, info.category, info.description, {}};
    std::ranges::copy_if(info.keywords, std::back_inserter(header.keywords),
                         [](const CVX_WideBuffer& keyword) { return !keyword.IsEmpty(); });
    return header;
}

// A help text becomes a page in the folder, which has to stay until the package is written.
std::optional<CVX_VornDigiFile_TagInstructions> CollectHelp(const CVX_VornProjectInfo& info, const CVX_FilePath& folder)
{
    CVX_VornDigiFile_TagInstructions instructions;
    CVX_FilePath page;
    page.CombineFolder(L"index.html", folder);
    if (info.help_type == ProjectHelpType::Text && !info.help_text.IsEmpty()) {
        if (WriteHelpIndexHtml(info, folder))
            instructions.files.emplace_back(page);
        return instructions;
    }
    if (info.help_type != ProjectHelpType::Html || info.help_files.empty())
        return std::nullopt;
    for (const CVX_FilePath& file : info.help_files) {
        if (file.IsInMemory() || file.Exists())
            instructions.files.emplace_back(file);
    }
    return instructions;
}

CVX_VornDigiFile_TagPreview CollectPictures(const CVX_VornProjectInfo& info)
{
    CVX_VornDigiFile_TagPreview preview;
    for (const CVX_VornProjectPicture& picture : info.pictures) {
        auto& entry = preview.entries.emplace_back();
        entry.picture = CVX_PackedFile(picture.file);
        entry.is_locked = picture.required;
        if (picture.kind == CVX_VornProjectPicture::Video) {
            entry.is_video = true;
            entry.is_at_video_site = picture.video_type == VideoType::VideoSite;
            entry.address = picture.video_reference;
            entry.width = picture.video_width;
            entry.height = picture.video_height;
        }
    }
    return preview;
}

} // namespace

void DescribePackage(const CVX_VornProjectInfo& info, CVX_VornDigiFile& package)
{
    std::ranges::transform(info.prices, package.prices.begin(),
                           [](int32_t price) { return static_cast<uint16_t>(std::clamp(price, 0, 0xFFFF)); });
    if (std::any_of(info.prices.begin() + 1, info.prices.end(), [](int32_t price) { return price > 0; }))
        package.flags |= HasCommercialPrice;
    package.header = DescribeProject(info);
    package.preview = CollectPictures(info);
}

int DrawArchiveNumber()
{
    thread_local std::minstd_rand generator(std::random_device{}());
    return std::uniform_int_distribution(10000, 99999)(generator);
}

bool BuildUploadPackage(CVX_VornProjectInfo& info, const CVX_FilePath& folder)
{
    const std::optional<PackageKind> kind = KindOf(info.cut_type);
    const ScratchFolder help_folder;
    CVX_VornDigiFile package;
    if (!kind || help_folder.path.IsEmpty() || !package.document.emplace().LoadFile(info.document_file))
        return false;
    package.kind = *kind;
    DescribePackage(info, package);
    package.instructions = CollectHelp(info, help_folder.path);

    CVX_FilePath file, archive;
    file.CombineFolder(CleanFileName(info.title) + L".vornvtel", folder);
    archive.CombineFolder(Format(L"%d_UploadProject_%d.vtelz", 0, DrawArchiveNumber()), folder);
    CVX_FilePathList files;
    files.Add(file);
    if (!package.SaveFile(file) || !ZipFiles(files, archive))
        return false;
    info.upload_package = archive;
    return true;
}
