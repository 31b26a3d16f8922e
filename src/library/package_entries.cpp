/*
 * Turns package files into library entries and serves their drawings, previews and variants.
 * SetPackage is the gate: it takes a package only with a header and content of the entry's kind,
 * then copies the header's texts into the entry. An entry that has no package yet reads it on the
 * first GetPackage, by its file and, within a bundle, by its part. Drawings, previews and variants
 * all go through that call and come out empty when the file can't be read. Loading a bundle makes
 * one child of each accepted package.
 */
#include "library/package_entries.h"

#include "imaging/image.h"

namespace {

// The pointers lead into the package, so they hold only as long as the entry keeps it. SetPackage
// replaces it.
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

bool IsPackageFile(const CVX_FilePath& file)
{
    return file.HasExtension({L"vorn", L"vorn2", L"vornpat", L"vornmat"});
}

std::unique_ptr<PackageEntry> PackageEntry::Create(EntryKind kind)
{
    switch (kind) {
    case EntryKind::Design: return std::make_unique<CVX_VornFileEntryVorn>();
    case EntryKind::Pattern: return std::make_unique<CVX_VornFileEntryVornPattern>();
    case EntryKind::Mat: return std::make_unique<CVX_VornFileEntryVornCanvas>();
    default: return nullptr;
    }
}

bool PackageEntry::LoadPackage(const CVX_FilePath& path)
{
    auto package = std::make_unique<CVX_VornDigiFile>();
    return package->LoadFile(path) && SetPackage(std::move(package), path);
}

bool PackageEntry::SetPackage(std::unique_ptr<CVX_VornDigiFile> package, const CVX_FilePath& path)
{
    if (!package || !package->header || !Accepts(*package))
        return false;
    // Drops a drawing made from the former package, which LoadContent would otherwise go on using.
    // It comes after the checks, so a refused package changes nothing.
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
    design_id = package_->design_id;
    is_second_generation = package_->flags.Has(IsSecondGeneration);
    // Designs are locked whatever their flags say, mats and patterns only by the flag.
    is_locked = kind == EntryKind::Design || package_->flags.Has(IsLockedPackage);
    return true;
}

const CVX_VornDigiFile* PackageEntry::GetPackage() const
{
    if (package_ || file.IsEmpty())
        return package_.get();
    auto package = std::make_unique<CVX_VornDigiFile>();
    CVX_VornDigiBundle bundle;
    // A negative part means a file of its own, 0 and up a place in a bundle. With two packages in
    // the bundle, part 1 is the last that passes and part 2 gives null.
    if (part < 0 ? !package->LoadFile(file) : !bundle.LoadFile(file) || part >= std::ssize(bundle.packages))
        return nullptr;
    if (part >= 0)
        *package = std::move(bundle.packages[part]);
    // Only an accepted package is kept. After a failure package_ stays null, so the next call
    // reads the file again.
    if (package->header && Accepts(*package))
        package_ = std::move(package);
    return package_.get();
}

// The copy gets no package, only what GetPackage needs to read one for itself, so the two entries
// share no package or drawing.
EntryPtr PackageEntry::CopyForWorker() const
{
    std::unique_ptr<PackageEntry> copy = Create(kind);
    copy->file = file;
    copy->part = part;
    return copy;
}

// Designs and mats

bool DrawingPackageEntry::LoadContent()
{
    if (!design_ && GetPackage())
        design_ = GetPackage()->contents->LoadDesign();
    return design_ != nullptr;
}

bool DrawingPackageEntry::DrawThumbnail(CVX_GraphicsContext& context, const CVX_Rect& area)
{
    // A 25th of the shorter side: an area of 200 by 100 gets 4 on each edge, one with a side below
    // 25 gets none.
    const int margin = std::min(area.Width(), area.Height()) / 25;
    const CVX_Rect inner = {area.left + margin, area.top + margin, area.right - margin, area.bottom - margin};
    return DrawPreviewPicture(GetPackage(), context, inner, false);
}

bool DrawingPackageEntry::DrawPreview(CVX_GraphicsContext& context, const CVX_Rect& area)
{
    return DrawPreviewPicture(GetPackage(), context, area, true);
}

std::vector<const CVX_VornDigiFile_TagContents*> CVX_VornFileEntryVorn::GetExtraItems() const
{
    return ItemsOf(GetPackage());
}

bool CVX_VornFileEntryVorn::ExportInstructions(const CVX_FilePath& folder) const
{
    return HasInstructions() && GetPackage()->instructions->WriteFiles(folder);
}

bool CVX_VornFileEntryVornCanvas::Accepts(const CVX_VornDigiFile& package) const
{
    // Designs have contents too, so the kind is what tells a mat from them.
    return package.kind == PackageKind::Mat && package.contents;
}

std::vector<const CVX_VornDigiFile_TagContents*> CVX_VornFileEntryVornCanvas::BuildVariants() const
{
    auto variants = ItemsOf(GetPackage());
    // GetPackage gives out only what Accepts has passed, so contents is there.
    if (variants.empty() && GetPackage())
        variants.push_back(&*GetPackage()->contents);
    return variants;
}

// 0 can also mean an unknown name or no variants at all. In the latter case CreateItemContent
// finds 0 out of range and returns null.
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
    // Refused packages count too, because GetPackage finds a part by its place in the file: after
    // a title package at 0, two designs get the parts 1 and 2.
    for (int number = 0; number < std::ssize(bundle.packages); ++number) {
        CVX_VornDigiFile& package = bundle.packages[number];
        auto part = PackageEntry::Create(subkind == FolderKind::MatBundle ? EntryKind::Mat : EntryKind::Design);
        // Copied now, because the package is moved away before the title is needed.
        const std::wstring heading = package.header ? package.header->title.ToStdString() : std::wstring();
        part->part = number;
        // Children are locked here even when their flags leave them open. Of several refused
        // packages with a title, the last one names the folder.
        if (part->SetPackage(std::make_unique<CVX_VornDigiFile>(std::move(package)), path))
            AddChild(std::move(part)).is_locked = true;
        else if (!heading.empty())
            title = heading;
    }
    return true;
}
