#include "document/pictures/picture_files.h"

#include "document/objects/drawing.h"
#include "document/pictures/picture_surfaces.h"
#include "foundation/user_folders.h"
#include "imaging/codecs/exif.h"
#include "imaging/codecs/image_jpg.h"
#include "imaging/readers/media_importer_registry.h"
#include "platform/system/cancel.h"
#include "platform/system/disk_call.h"
#include "platform/system/files.h"
#include "platform/system/fork_lock.h"
#include "platform/system/format.h"

#include <atomic>
#include <map>
#include <random>
#include <unistd.h>

namespace {

std::wstring side_file_folder; // empty: the program's work folder

// A picture is shown no finer: nobody could see it, and a small file may hold any number of pixels.
constexpr double MostPixelsShown = 1 << 27;

// A document may name a device, or a drive that has gone, which would make the program wait.
bool IsReadable(const CVX_FilePath& file)
{
    return IsRegularFile(file.GetPath()) && AwaitFile(file.GetPath());
}

// In pieces: a photograph may take hundreds of megabytes.
bool CopyInto(FileReplacement& target, const CVX_FilePath& source)
{
    constexpr uint64_t piece = 1 << 20;
    const std::optional<struct stat> status = GetFileStatus(source.GetPath());
    const uint64_t size = status ? status->st_size : 0;
    for (uint64_t done = 0; done < size; done += piece) {
        const auto bytes = ReadFilePart(source.GetPath(), done, std::min(piece, size - done));
        if (!bytes || !target.Write(*bytes))
            return false;
    }
    return size > 0;
}

bool ReadPicture(CVX_MediaImporter& importer, const CVX_FilePath& file, CVX_Image& out)
{
    return importer.Open(file) && importer.TakeImage(out);
}

uint32_t RandomNumber()
{
    thread_local std::minstd_rand generator{std::random_device()()};
    return std::uniform_int_distribution<uint32_t>(1, 999999)(generator);
}

// One file may serve an image and a pattern.
bool IsSideFileName(const std::wstring& name)
{
    return name.starts_with(L"img_") || name.starts_with(L"pat_");
}

CVX_FilePath InSideFileFolder(const std::wstring& name)
{
    CVX_FilePath file;
    file.CombineFolder(name, GetSideFileFolder());
    return file;
}

// "img_1_234.png" is stored with "img_1_234_th.png" and "img_import_1_234.png".
CVX_FilePath GetThumbnailOf(const CVX_FilePath& side_file)
{
    return InSideFileFolder(side_file.GetFileName(path_no_extension) + L"_th.png");
}

CVX_FilePath GetImportCopyOf(const CVX_FilePath& side_file)
{
    std::wstring name = side_file.GetFileName();
    return InSideFileFolder(name.insert(name.find(L'_'), L"_import"));
}

} // namespace

CVX_FilePath GetSideFileFolder()
{
    if (!side_file_folder.empty())
        return CVX_FilePath(side_file_folder);
    [[maybe_unused]] static const bool has_work_folder = CreateProductTempFolder(); // else the system's own serves
    return CVX_FilePath(GetTempFilePath(L"img", true).GetFolder());
}

void SetSideFileFolder(const CVX_FilePath& folder)
{
    side_file_folder = folder.GetPath();
}

// The files of one picture. They go when the last record lets go of them. Pictures are loaded on worker threads too.
class PictureFiles::SharedFiles {
public:
    explicit SharedFiles(const CVX_FilePath& side_file) : side_file_(side_file) {}
    SharedFiles(const SharedFiles&) = delete;
    SharedFiles& operator=(const SharedFiles&) = delete;

    ~SharedFiles()
    {
        Registry& registry = GetRegistry();
        const std::lock_guard lock(registry.mutex);
        const auto entry = registry.files.find(side_file_.GetPath());
        if (entry == registry.files.end() || !entry->second.expired())
            return; // somebody found the file again meanwhile
        registry.files.erase(entry);
        side_file_.Delete();
        GetThumbnailOf(side_file_).Delete();
        GetImportCopyOf(side_file_).Delete();
    }

    static std::shared_ptr<SharedFiles> Find(const CVX_FilePath& side_file)
    {
        Registry& registry = GetRegistry();
        const std::lock_guard lock(registry.mutex);
        std::weak_ptr<SharedFiles>& entry = registry.files[side_file.GetPath()];
        std::shared_ptr<SharedFiles> files = entry.lock();
        if (!files)
            entry = files = std::make_shared<SharedFiles>(side_file);
        return files;
    }

    // What one record has read, those made from the same files needn't read again.
    std::shared_ptr<PictureSurfaces> ShareSurfaces()
    {
        const std::lock_guard lock(GetRegistry().mutex);
        std::shared_ptr<PictureSurfaces> surfaces = surfaces_.lock();
        if (!surfaces)
            surfaces_ = surfaces = std::make_shared<PictureSurfaces>();
        return surfaces;
    }

private:
    struct Registry {
        ForkLock mutex;
        std::map<std::wstring, std::weak_ptr<SharedFiles>> files;
    };
    static Registry& GetRegistry()
    {
        static Registry& registry = *new Registry; // outlives all records
        return registry;
    }

    CVX_FilePath side_file_;
    std::weak_ptr<PictureSurfaces> surfaces_;
};

// A document may name any file. Only those that are written here are shared, and deleted in the end.
void PictureFiles::AddRef()
{
    const std::wstring name = side_file.GetFileName();
    const bool is_own =
        IsSideFileName(name) && InSideFileFolder(name).GetPath() == side_file.GetPath() && side_file.Exists();
    shared_ = is_own ? SharedFiles::Find(side_file) : nullptr;
}

void PictureFiles::RemoveLeftOvers()
{
    CVX_FilePathList files;
    GetSideFileFolder().ListFolder(files);
    for (const CVX_FilePath& file : files) {
        const std::wstring name = file.GetFileName();
        if (IsSideFileName(name) && !name.ends_with(L"_th.png") && name.find(L"_import") == name.npos)
            SharedFiles::Find(file); // and lets go of it, with its thumbnail and import copy
    }
}

void PictureFiles::MarkLost()
{
    side_file = InSideFileFolder(L"lost");
}

bool PictureFiles::IsLost() const
{
    return side_file.GetPath() == InSideFileFolder(L"lost").GetPath();
}

// Reading

bool PictureFiles::LoadImage(CVX_Image& out, int enough, SIZE* full_size) const
{
    CVX_MediaImporterJpg jpeg;
    CVX_MediaImporterPng png;
    CVX_MediaImporter& importer = jpeg.CanOpen(side_file) ? static_cast<CVX_MediaImporter&>(jpeg) : png;
    importer.as_stored = true; // documents give the size of the stored rows
    importer.enough_pixels = enough;
    const bool read = ReadPicture(importer, side_file, out);
    if (full_size)
        *full_size = importer.full_size;
    return read;
}

bool PictureFiles::LoadThumbnail(CVX_Image& out) const
{
    CVX_MediaImporterPng png;
    const bool is_own = !thumbnail_file.IsEmpty() && thumbnail_file.GetPath() == GetThumbnailOf(side_file).GetPath();
    return (is_own && ReadPicture(png, thumbnail_file, out)) || LoadImage(out, thumbnail_size);
}

bool PictureFiles::ImportPictureFile(const CVX_FilePath& file, CVX_Image& out, int enough)
{
    if (!IsReadable(file))
        return false;
    const CVX_MediaImporterRegistry* registry = CVX_MediaImporterRegistry::Get();
    const std::unique_ptr<CVX_MediaImporter> importer = registry ? registry->CreateImporterFor(file) : nullptr;
    if (!importer)
        return false;
    importer->enough_pixels = enough;
    return ReadPicture(*importer, file, out);
}

std::optional<std::string> PictureFiles::EncodeShownPicture() const
{
    const CVX_GraphicsContext* surface = surfaces_ ? surfaces_->GetFinest() : nullptr;
    const std::unique_ptr<CVX_Image> picture = surface ? surface->CreateImage() : nullptr;
    return picture ? picture->EncodePng() : std::nullopt;
}

// Writing

bool PictureFiles::Save(std::string_view bytes, PictureType type, bool import_copy)
{
    return !bytes.empty() && Save([=](FileReplacement& file) { return file.Write(bytes); }, type, import_copy);
}

bool PictureFiles::Save(const WriteBytes& write, PictureType type, bool import_copy)
{
    static std::atomic<uint32_t> last_number = 0;
    PictureFiles saved = *this;
    saved.picture_type = type;
    saved.thumbnail_file = {};
    saved.surfaces_ = nullptr;
    do {
        saved.data_id = ++last_number;
        saved.data_id2 = RandomNumber();
        saved.side_file = InSideFileFolder(Format(L"%s_%d_%d.%s", prefix_, saved.data_id, saved.data_id2,
                                                  type == PictureType::Jpeg ? L"jpg" : L"png"));
    } while (saved.side_file.Exists()); // of another running copy

    if (!ReplaceWorkFile(saved.side_file.GetPath(), write))
        return false;
    saved.AddRef();
    if (import_copy) {
        saved.main_file = GetImportCopyOf(saved.side_file);
        const bool is_linked = link(NativePath(saved.side_file.GetPath()).c_str(),
                                    NativePath(saved.main_file.GetPath()).c_str()) == 0; // neither is ever changed
        if (!is_linked && !ReplaceWorkFile(saved.main_file.GetPath(), write))
            return false;
    }
    *this = saved;
    return true;
}

bool PictureFiles::SaveThumbnail(const CVX_Image& picture)
{
    CVX_Image thumbnail;
    std::optional<std::string> bytes;
    if (picture.width > thumbnail_size || picture.height > thumbnail_size) {
        picture.ResizedCopy(thumbnail, thumbnail_size, thumbnail_size);
    } else {
        thumbnail.CopyFrom(picture);
        bytes = picture_type == PictureType::Png ? side_file.ReadAll() : std::nullopt; // it is packed already
    }
    if (!bytes)
        bytes = thumbnail.EncodePng();
    const CVX_FilePath file = GetThumbnailOf(side_file);
    if (side_file.IsEmpty() || !bytes || !ReplaceWorkFile(file.GetPath(), *bytes))
        return false;
    thumbnail_file = file;
    thumbnail_width = thumbnail.width;
    thumbnail_height = thumbnail.height;
    return true;
}

void PictureFiles::ShareFiles(const PictureFiles& same)
{
    if (same.main_file.GetPath() == GetImportCopyOf(same.side_file).GetPath())
        main_file = same.main_file;
    side_file = same.side_file;
    thumbnail_file = same.thumbnail_file;
    picture_type = same.picture_type;
    data_id = same.data_id;
    data_id2 = same.data_id2;
    thumbnail_width = same.thumbnail_width;
    thumbnail_height = same.thumbnail_height;
    shared_ = same.shared_;
    surfaces_ = nullptr;
}

bool PictureFiles::SavePicture(const CVX_Image& picture, std::string_view unchanged)
{
    std::optional<std::string> encoded;
    const PictureType type = IsJpeg(unchanged) ? PictureType::Jpeg : PictureType::Png;
    const bool is_storable = type == PictureType::Jpeg || unchanged.starts_with("\x89PNG");
    if (!is_storable || ReadOrientation(unchanged) != 1) {
        // A photograph would take seconds at the highest compression and hardly get smaller.
        const bool is_large = int64_t(picture.width) * picture.height > 1'000'000;
        encoded = type == PictureType::Png
                      ? picture.EncodePng(is_large ? 1 : 9)
                      : EncodeJpeg(picture, {.quality = 95, .dpiX = picture.dpiX, .dpiY = picture.dpiY});
        unchanged = encoded ? *encoded : std::string_view();
    }
    PictureFiles saved = *this;
    if (!saved.Save(unchanged, type, false) || !saved.SaveThumbnail(picture))
        return false;
    saved.TakeSize({picture.width, picture.height}, picture);
    *this = saved;
    return true;
}

bool PictureFiles::SavePictureFile(const CVX_FilePath& file)
{
    constexpr int enough_for_screens = 2048;
    CVX_MediaImporterJpg jpeg;
    CVX_MediaImporterPng png;
    CVX_Image picture;
    if (!IsReadable(file))
        return false;
    for (CVX_MediaImporter* importer : std::initializer_list<CVX_MediaImporter*>{&jpeg, &png}) {
        if (!importer->CanOpen(file))
            continue;
        importer->as_stored = true;
        importer->enough_pixels = enough_for_screens;
        if (!ReadPicture(*importer, file, picture))
            return false;
        const SIZE size = importer->full_size;
        if (importer->orientation != 1 || uint64_t(size.cx) * size.cy * picture.BytesPerPixel() > MaxPixelBytes)
            break;
        PictureFiles saved = *this;
        const auto copy = [&](FileReplacement& target) { return CopyInto(target, file); };
        if (!saved.Save(copy, importer == &jpeg ? PictureType::Jpeg : PictureType::Png, false) ||
            !saved.SaveThumbnail(picture))
            return false;
        saved.TakeSize(size, picture);
        *this = saved;
        KeepForDrawing(std::move(picture));
        return true;
    }
    const std::string jpeg_bytes = jpeg.CanOpen(file) ? file.ReadAll().value_or("") : ""; // which stays one when turned
    if (!ImportPictureFile(file, picture) || !SavePicture(picture, jpeg_bytes))
        return false;
    KeepForDrawing(std::move(picture));
    return true;
}

void PictureFiles::TakeSize(SIZE size, const CVX_Image& picture)
{
    width = size.cx;
    height = size.cy;
    dpi_x = picture.dpiX > 0 ? picture.dpiX : 72;
    dpi_y = picture.dpiY > 0 ? picture.dpiY : 72;
}

// Drawing

const CVX_GraphicsContext* PictureFiles::GetSurfaceFor(cairo_t* cairo, bool in_full) const
{
    if (!HasPicture())
        return nullptr;
    // Surfaces without pixels, such as printed pages, are finer than their units.
    const bool has_pixels = cairo_surface_get_type(cairo_get_target(cairo)) == CAIRO_SURFACE_TYPE_IMAGE;
    return GetSurfaceAt(in_full && !has_pixels ? 1 : GetDeviceScale(cairo));
}

PictureSurfaces& PictureFiles::GetSurfaces() const
{
    if (!surfaces_)
        surfaces_ = shared_ ? shared_->ShareSurfaces() : std::make_shared<PictureSurfaces>();
    return *surfaces_;
}

const CVX_GraphicsContext* PictureFiles::GetSurfaceAt(double scale) const
{
    const CVX_GraphicsContext* surface = GetSurfaces().Find(scale);
    return surface ? surface : ReadInto(*surfaces_, scale);
}

bool PictureFiles::IsReadFor(double scale) const
{
    return !HasPicture() || GetSurfaces().IsEnoughFor(scale);
}

std::shared_ptr<PictureSurfaces> PictureFiles::ReadApart(double scale) const
{
    auto surfaces = std::make_shared<PictureSurfaces>();
    ReadInto(*surfaces, scale);
    return surfaces;
}

void PictureFiles::TakeRead(PictureSurfaces& surfaces) const
{
    GetSurfaces().TakeFrom(surfaces);
}

const CVX_GraphicsContext* PictureFiles::ReadInto(PictureSurfaces& surfaces, double scale) const
{
    const double finest = std::min({scale, 1.0, std::sqrt(MostPixelsShown / std::max(width * height, 1.0))});
    const double enough = std::clamp(std::max(width, height) * finest, 1.0, 1e6);
    if (const CVX_GraphicsContext* known = surfaces.AddKept(scale))
        return known;
    CVX_Image picture;
    SIZE full_size;
    if (!surfaces.can_load || !LoadImage(picture, static_cast<int>(std::ceil(enough)), &full_size)) {
        surfaces.can_load = IsCancelled(); // or the next drawing needn't try again
        return nullptr;
    }
    int halvings = 0;
    while (full_size.cx >> halvings > picture.width)
        ++halvings;
    return surfaces.Add(std::move(picture), scale, halvings);
}

void PictureFiles::ShowPicture(const CVX_Image& picture)
{
    surfaces_ = std::make_shared<PictureSurfaces>();
    surfaces_->Add(picture, 1);
    width = picture.width;
    height = picture.height;
}

void PictureFiles::KeepForDrawing(CVX_Image picture)
{
    surfaces_ = shared_ ? shared_->ShareSurfaces() : std::make_shared<PictureSurfaces>();
    surfaces_->Keep(std::move(picture), static_cast<int>(width));
}
