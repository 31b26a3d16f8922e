/*
 * Keeps one prototype reader for each kind of picture file and clones the one that recognizes a
 * given file. RegisterMediaImporters has to run before Get returns anything but null. The
 * prototypes only answer CanOpen and Clone; the caller owns the clone and opens the file with it,
 * so readers in use share no picture.
 */
#include "imaging/readers/media_importer_registry.h"

#include "foundation/file_path.h"
#include "platform/system/text.h"

#include <algorithm>

namespace {

std::unique_ptr<CVX_MediaImporterRegistry>& Registry()
{
    // Made at the first call, so it is ready even for code that runs before main.
    static std::unique_ptr<CVX_MediaImporterRegistry> registry;
    return registry;
}

} // namespace

CVX_MediaImporterRegistry* CVX_MediaImporterRegistry::Create()
{
    if (Registry())
        return nullptr;
    Registry() = std::make_unique<CVX_MediaImporterRegistry>();
    return Get();
}

CVX_MediaImporterRegistry* CVX_MediaImporterRegistry::Get()
{
    return Registry().get();
}

void CVX_MediaImporterRegistry::DeleteAll()
{
    Registry() = nullptr;
}

void CVX_MediaImporterRegistry::Register(std::vector<std::wstring> extensions,
                                         std::unique_ptr<CVX_MediaImporter> prototype)
{
    entries_.push_back({std::move(extensions), std::move(prototype)});
}

std::unique_ptr<CVX_MediaImporter> CVX_MediaImporterRegistry::CreateImporterFor(const CVX_FilePath& file) const
{
    const std::wstring extension = file.GetExtension();
    const auto has_extension = [&](const Entry& entry) {
        return std::any_of(entry.extensions.begin(), entry.extensions.end(),
                           [&](const std::wstring& known) { return EqualsIgnoreCase(known, extension); });
    };
    // The extension only decides who is asked first, the contents decide who is taken. For a PNG
    // file named photo.jpg the JPEG reader declines here, and the loop below reaches the PNG
    // reader. Within a pass, the order of registration counts.
    for (const Entry& entry : entries_)
        if (has_extension(entry) && entry.prototype->CanOpen(file))
            return entry.prototype->Clone();
    for (const Entry& entry : entries_)
        if (!has_extension(entry) && entry.prototype->CanOpen(file))
            return entry.prototype->Clone();
    return nullptr;
}

void RegisterMediaImporters()
{
    CVX_MediaImporterRegistry* registry = CVX_MediaImporterRegistry::Create();
    // A second call ends here, so no reader is registered twice.
    if (!registry)
        return;
    registry->Register({L"bmp"}, std::make_unique<CVX_MediaImporterBmp>());
    registry->Register({L"gif"}, std::make_unique<CVX_MediaImporterGif>());
    registry->Register({L"png"}, std::make_unique<CVX_MediaImporterPng>());
    registry->Register({L"jpg", L"jpeg"}, std::make_unique<CVX_MediaImporterJpg>());
    registry->Register({L"tif", L"tiff"}, std::make_unique<CVX_MediaImporterTiff>());
}
