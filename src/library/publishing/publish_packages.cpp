/*
 * Turns the items of a publication into package files on disk, either one file per item or a
 * single bundle, which can be put in a zip archive as well. Export picks the way after clearing
 * last_error and made_files, which ExportEach and ExportBundle then fill. Both send an item
 * through ExportPackage, which validates it, builds its package in memory and saves it. The help
 * folder made there has to stay until the package is saved, because the instructions can point
 * into it.
 */
#include "formats/native/upload_package.h"
#include "foundation/encodings/zip_writer.h"
#include "foundation/file_names.h"
#include "library/publishing/publish_data.h"
#include "platform/system/clock.h"
#include "platform/system/parallel.h"

using Data = CVX_VornPublishData;
using BundleMode = CVX_VornDigiBundle::Mode;

namespace {

// The refresh runs on a clone, so packing leaves the geometry of the item's own object as it was.
ObjectPtr RefreshedCopy(const CVX_VornObject& object)
{
    ObjectPtr copy = object.Clone();
    copy->RefreshGeometry(0);
    return copy;
}

bool PackHelp(const CVX_VornPublishItem& item, const CVX_FilePath& folder, CVX_VornDigiFile& package)
{
    const CVX_VornProjectInfo& info = item.info;
    // Text help without text fails this test and the next one too, so the package simply gets no
    // instructions.
    if (info.help_type == ProjectHelpType::Text && !info.help_text.IsEmpty()) {
        package.instructions.emplace().files.emplace_back(PathInside(folder, L"index.html"));
        // Only the path is listed above. The page itself is written here, and a failure to write
        // it fails the whole package.
        return item.WriteHelpFiles(folder);
    }
    if (info.help_type != ProjectHelpType::Html || info.help_files.empty())
        return true;
    package.instructions.emplace();
    for (const CVX_FilePath& file : info.help_files) {
        // A help file that has gone is left out without an error. If all have gone, the package
        // still has instructions, with an empty list.
        if (file.Exists())
            package.instructions->files.emplace_back(file);
    }
    return true;
}

bool PackContents(const CVX_VornPublishItem& item, CVX_VornDigiFile& package)
{
    // Image and font items return with the result of loading their file, so extra categories are
    // packed only for the other sources.
    if (item.source_type == PublishSource::Image)
        return package.pattern.emplace().LoadFile(item.source_file);
    if (item.source_type == PublishSource::Font)
        return package.font.emplace().LoadFile(item.source_file);
    // An item without an object passes: contents stays unset and the extra categories are still
    // packed.
    if (item.object && !package.contents.emplace().SetObject(RefreshedCopy(*item.object).get()))
        return false;
    for (const CVX_VornPublishExtraCategory& category : item.extra_categories) {
        CVX_VornDigiFile_TagContentsExtra& extra = package.extra_contents.emplace_back();
        extra.name = category.name;
        for (const CVX_VornPublishDataItem& design : category.items) {
            // A design without an object is skipped, but its category stays in the package, even
            // if nothing is left in it.
            if (!design.object)
                continue;
            CVX_VornDigiFile_TagContents* packed = extra.AddObject(RefreshedCopy(*design.object).get());
            if (!packed)
                return false;
            packed->name = design.title;
        }
    }
    return true;
}

std::wstring NameFile(const CVX_VornPublishItem& item, ExportFlags flags, const wchar_t* extension)
{
    // With the title "Rose" and the extension "vorn" this gives "Rose.vorn", or "test_Rose.vorn"
    // for a test.
    return Format(flags.Has(ExportFlag::Test) ? L"test_%s.%s" : L"%s.%s", CleanFileName(item.info.title), extension);
}

} // namespace

// ---- One package ----

std::wstring CVX_VornPublishItem::GetPackageFileName(ExportFlags flags) const
{
    switch (cut_type) {
    case PackageKind::Pattern: return NameFile(*this, flags, L"vornpat");
    case PackageKind::Font: return NameFile(*this, flags, L"vornfont");
    // A test of a mat gets the plain extension; ExportBundle makes the same exception for its own
    // file.
    case PackageKind::Mat: return NameFile(*this, flags, flags.Has(ExportFlag::Test) ? L"vorn" : L"vornmat");
    default: return NameFile(*this, flags, L"vorn");
    }
}

std::optional<CVX_VornDigiFile> CVX_VornPublishItem::BuildPackage(const CVX_FilePath& help_folder) const
{
    CVX_VornDigiFile package;
    package.kind = cut_type;
    package.is_collection = is_collection;
    package.sku = sku;
    if (!individual_purchase)
        package.flags |= NotSoldAlone;
    if (!sku.empty())
        package.flags |= HasSku;
    DescribePackage(info, package);
    // If either step fails, the half-filled package is dropped and the caller gets nullopt.
    // Contents aren't tried once the help has failed.
    if (!PackHelp(*this, help_folder, package) || !PackContents(*this, package))
        return std::nullopt;
    return package;
}

bool Data::ExportPackage(Item& item, const CVX_FilePath& file, bool with_previews, PublishError& error)
{
    const ScratchFolder help;
    // error tells of validation only. A missing scratch folder, a failed build and a failed save
    // also return false, but leave it at None.
    if (error = item.Validate(); error != PublishError::None || help.path.IsEmpty())
        return false;
    std::optional<CVX_VornDigiFile> package = item.BuildPackage(help.path);
    if (package && !with_previews)
        package->preview.reset();
    return package && package->SaveFile(file);
}

// ---- All of them ----

bool Data::Export(const CVX_FilePath& folder, ExportFlags flags, const Selection* list,
                  CVX_VornPublishProgress& progress)
{
    last_error = PublishError::None;
    made_files.Clear();
    const Item* collection = GetCollectionItem();
    // A collection with bundle set comes first: it ignores both the list and the Bundle flag and
    // takes what SelectAll gives.
    if (collection && bundle)
        return ExportBundle(folder, flags, BundleMode::CollectionBundle, SelectAll(), progress);
    // The list counts only on this way; ExportEach goes by the items themselves.
    if (flags.Has(ExportFlag::Bundle))
        return ExportBundle(folder, flags, collection ? BundleMode::Collection : BundleMode::Individual,
                            list ? *list : SelectAll(), progress);
    if (!collection)
        return ExportEach(folder, flags, progress);
    const CVX_FilePath subfolder = PathInside(folder, CleanFileName(collection->info.title));
    return subfolder.CreateFolder() && ExportEach(subfolder, flags, progress);
}

// File names are settled first, one after the other. The packages are then written in parallel,
// each worker filling only its own entry, and the results are gathered once all are through.
bool Data::ExportEach(const CVX_FilePath& folder, ExportFlags flags, CVX_VornPublishProgress& progress)
{
    struct Package {
        Item* item;
        CVX_FilePath file;
        PublishError error = PublishError::None;
        bool is_made = false;
    };
    std::vector<Package> packages;
    for (const std::unique_ptr<Item>& item : items_) {
        // With a collection, items that aren't included are exported too.
        if (!item->include && !GetCollectionItem())
            continue;
        const CVX_FilePath wanted = PathInside(folder, item->GetPackageFileName(flags));
        CVX_FilePath file = wanted;
        const auto is_taken = [&](const Package& other) { return other.file.GetPath() == file.GetPath(); };
        // The test sees file by reference, so it checks each new name. For a third "Rose.vorn" the
        // plain name and number 2 are taken, and it gets number 3, counted from the wanted name.
        // Only names of this run are compared, not files that already lie in the folder.
        for (int number = 2; std::ranges::any_of(packages, is_taken); number++)
            file = NumberFile(wanted, number);
        packages.push_back({item.get(), file});
    }

    progress.SetRange(0, static_cast<int>(packages.size()));
    std::atomic<int> finished = 0;
    std::atomic<bool> has_failed = false;
    ForEachInParallel(packages.size(), [&](size_t i) {
        Package& package = packages[i];
        // A package skipped here keeps is_made false and error None, so a cancelled run returns
        // false, possibly without any last_error.
        if (progress.cancelled || has_failed)
            return;
        package.is_made = ExportPackage(*package.item, package.file, true, package.error);
        has_failed = has_failed || !package.is_made;
        progress.SetPosition(++finished);
    });
    // last_error becomes the first error in the order of the items, not of time. Files that were
    // made before a failure stay listed.
    for (const Package& package : packages) {
        if (package.is_made)
            made_files.Add(package.file);
        else if (last_error == PublishError::None)
            last_error = package.error;
    }
    return std::ranges::all_of(packages, &Package::is_made);
}

bool Data::ExportBundle(const CVX_FilePath& folder, ExportFlags flags, BundleMode mode, Selection items,
                        CVX_VornPublishProgress& progress)
{
    Item* collection = GetCollectionItem();
    CVX_VornDigiBundle packages;
    packages.mode = mode;
    if (collection) {
        // erase returns how many it removed, so 0 means that the collection wasn't chosen. It goes
        // to the front once in both cases: A, collection, B and A, B both become collection, A, B,
        // the flag being true only for the second.
        packages.has_own_collection = std::erase(items, collection) == 0;
        items.insert(items.begin(), collection);
    }
    const bool of_mats = collection && collection->cut_type == PackageKind::Mat && !flags.Has(ExportFlag::Test);
    const wchar_t* extension = of_mats ? L"vornmat" : L"vorn2";

    const ScratchFolder parts;
    progress.SetRange(0, static_cast<int>(items.size()));
    for (Item* item : items) {
        if (item->include || (item == collection && packages.has_own_collection)) {
            // Counting the packages added so far leaves no gaps: if the second of three items is
            // skipped, the parts are numbered 0 and 1.
            const int number = static_cast<int>(packages.packages.size());
            const CVX_FilePath part = PathInside(parts.path, Format(L"_exdigi_%d.%s", number, extension));
            // The order matters: without a scratch folder or after a cancel nothing is exported,
            // and only a part that was saved is added.
            if (parts.path.IsEmpty() || progress.cancelled ||
                !ExportPackage(*item, part, !flags.Has(ExportFlag::NoPreviews), last_error) || !packages.AddFile(part))
                return false;
        }
        progress.Advance(1);
    }

    const CVX_FilePath file =
        PathInside(folder, collection ? NameFile(*collection, flags, extension) : L"item_bundle.vorn2");
    if (!packages.SaveFile(file))
        return false;
    made_files.Add(file);
    if (!flags.Has(ExportFlag::Archive))
        return true;
    // The mask clears the top bit, so the tick count can't turn negative as an int: 0x80000005
    // becomes 5.
    const CVX_FilePath archive = PathInside(
        folder, Format(L"%d_Upload_%d.zip", static_cast<int>(GetTickCount() & INT32_MAX), DrawArchiveNumber()));
    if (!ZipFiles(made_files, archive))
        return false;
    // The archive takes the place of the bundle on disk and in made_files, whose first entry
    // UploadDesigns sends. If zipping fails, the bundle stays in both.
    file.Delete();
    made_files.front() = archive;
    return true;
}
