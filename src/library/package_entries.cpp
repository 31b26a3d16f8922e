#include "library/package_entries.h"

#include "imaging/image.h"

namespace {

std::vector<const CVX_VornDigiFile_TagContents*> ItemsOf(const CVX_VornDigiFile* package)
{
    std::vector<const CVX_VornDigiFile_TagContents*> items;
    if (!package)
        return items;
    for (const CVX_VornDigiFile_TagContentsExtra& list : package->extra_contents) {
        for (const CVX_VornDigiFile_TagContents& item : list.items)
            items.push_back(&item);
    }
    return items;
}

bool DrawPreviewPicture(const CVX_VornDigiFile* package, CVX_GraphicsContext& context, const CVX_Rect& area,
                        bool enlarge)
{
    CVX_Image picture;
    return package && package->contents->preview.LoadPicture(picture) &&
           DrawFittedPicture(picture, context, area, enlarge);
}

} // namespace

bool PackageEntry::LoadPackage(const CVX_FilePath& path)
{
    auto package = std::make_unique<CVX_VornDigiFile>();
    return package->LoadFile(path) && SetPackage(std::move(package), path);
}

bool PackageEntry::SetPackage(std::unique_ptr<CVX_VornDigiFile> package, const CVX_FilePath& path)
{
    if (!package || !package->header || !Accepts(*package))
        return false;
    UnloadContent();
    package_ = std::move(package);
    CVX_VornFileEntry::SetFile(path);
    const CVX_VornDigiFile_TagHeader& header = *package_->header;
    if (!header.title.IsEmpty())
        title = header.title;
    artist = header.artist;
    category = header.category;
    description = header.description;
    for (const CVX_WideBuffer& keyword : header.keywords)
        AddKeyword(keyword);
    is_locked = kind == EntryKind::Design || package_->flags.Has(IsLockedPackage);
    return true;
}

// Designs and mats

bool DrawingPackageEntry::LoadContent()
{
    if (!design_ && package_)
        design_ = package_->contents->LoadDesign();
    return design_ != nullptr;
}

bool DrawingPackageEntry::DrawThumbnail(CVX_GraphicsContext& context, const CVX_Rect& area)
{
    const int margin = std::min(area.Width(), area.Height()) / 25;
    const CVX_Rect inner = {area.left + margin, area.top + margin, area.right - margin, area.bottom - margin};
    return DrawPreviewPicture(package_.get(), context, inner, false);
}

bool DrawingPackageEntry::DrawPreview(CVX_GraphicsContext& context, const CVX_Rect& area)
{
    return DrawPreviewPicture(package_.get(), context, area, true);
}

std::vector<const CVX_VornDigiFile_TagContents*> CVX_VornFileEntryVorn::GetExtraItems() const
{
    return ItemsOf(package_.get());
}

bool CVX_VornFileEntryVorn::ExportInstructions(const CVX_FilePath& folder) const
{
    return HasInstructions() && package_->instructions->WriteFiles(folder);
}

bool CVX_VornFileEntryVornCanvas::Accepts(const CVX_VornDigiFile& package) const
{
    return package.kind == PackageKind::Mat && package.contents;
}

std::vector<const CVX_VornDigiFile_TagContents*> CVX_VornFileEntryVornCanvas::BuildVariants() const
{
    auto variants = ItemsOf(package_.get());
    if (variants.empty() && package_)
        variants.push_back(&*package_->contents);
    return variants;
}

int CVX_VornFileEntryVornCanvas::FindVariant(std::wstring_view variant_name) const
{
    const auto variants = BuildVariants();
    for (size_t index = 0; index < variants.size(); ++index) {
        if (variants[index]->name == variant_name)
            return static_cast<int>(index);
    }
    return 0;
}

ObjectPtr CVX_VornFileEntryVornCanvas::CreateItemContent(int variant) const
{
    const auto variants = BuildVariants();
    return variant >= 0 && variant < std::ssize(variants) ? variants[variant]->LoadDesign() : nullptr;
}

// Patterns

bool CVX_VornFileEntryVornPattern::DrawThumbnail(CVX_GraphicsContext& context, const CVX_Rect& area)
{
    CVX_Image picture;
    return GetImage(picture) && DrawFittedPicture(picture, context, area, false);
}

// Bundles

bool CVX_VornFileEntryFolderVornBundle::LoadBundle(const CVX_FilePath& path)
{
    CVX_VornDigiBundle bundle;
    if (!bundle.LoadFile(path))
        return false;
    CVX_VornFileEntry::SetFile(path);
    for (CVX_VornDigiFile& package : bundle.packages) {
        std::unique_ptr<PackageEntry> part;
        if (subkind == FolderKind::MatBundle)
            part = std::make_unique<CVX_VornFileEntryVornCanvas>();
        else
            part = std::make_unique<CVX_VornFileEntryVorn>();
        const std::wstring heading = package.header ? package.header->title.ToStdString() : std::wstring();
        if (part->SetPackage(std::make_unique<CVX_VornDigiFile>(std::move(package)), path))
            AddChild(std::move(part)).is_locked = true;
        else if (!heading.empty())
            title = heading;
    }
    return true;
}
