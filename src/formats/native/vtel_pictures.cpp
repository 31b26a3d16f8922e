// Pictures: as objects and as fills. Documents carry them; snapshots only name the files in which the program keeps
// them meanwhile. Elements of old documents hold raw pixels.
#include "document/pictures/image_object.h"
#include "document/pictures/pattern_fill.h"
#include "formats/native/elements.h"
#include "formats/native/vtel.h"
#include "imaging/codecs/image_jpg.h"
#include "imaging/image.h"
#include "imaging/readers/media_importer.h"
#include "platform/system/files.h"
#include "platform/system/text.h"

namespace {

constexpr const wchar_t* PictureTypes[] = {nullptr, L"jpg", L"png"};
constexpr const wchar_t* PatternSources[] = {L"library", L"file", L"vornpat"};
constexpr const wchar_t* TileOffsets[] = {L"none", L"row", L"column"};

// In the place of a picture that wasn't found. It is never written, so the document asks for the picture again.
const std::string& Placeholder()
{
    static const std::string bytes = [] {
        CVX_Image pixel;
        pixel.Allocate(1, 1, 32);
        std::ranges::copy(std::array<uint8_t, 4>{204, 204, 204, 255}, pixel.pixels.data());
        return pixel.EncodePng().value_or("");
    }();
    return bytes;
}

bool IsFile(const CVX_FilePath& path)
{
    return IsRegularFile(path.GetPath());
}

// Empty unless it begins as side files do: a document may name any file, of any size.
std::string ReadPictureFile(const CVX_FilePath& file)
{
    if (!IsFile(file) || !(CVX_MediaImporterPng().CanOpen(file) || CVX_MediaImporterJpg().CanOpen(file)))
        return {};
    return ReadWholeFile(file.GetPath(), MaxPixelBytes).value_or("");
}

bool LiesInSideFileFolder(const CVX_FilePath& file)
{
    return file.GetFolder() == GetSideFileFolder().GetPath();
}

// Documents come from other systems too.
std::wstring LastComponent(std::wstring_view path)
{
    return std::wstring(path.substr(path.find_last_of(L"/\\") + 1));
}

// Writing

void WriteSize(const PictureFiles& files, CVX_XmlWriter& writer)
{
    WriteAttribute(writer, "img_w", files.width);
    WriteAttribute(writer, "img_h", files.height);
    WriteAttribute(writer, "img_dpix", files.dpi_x);
    WriteAttribute(writer, "img_dpiy", files.dpi_y);
}

// `start` are the first of the bytes, `read_on` gives the next ones. False when they end too early.
template<class ReadOn>
bool WriteBytes(std::string_view start, uint64_t size, ReadOn read_on, CVX_XmlWriter& writer)
{
    WriteAttribute(writer, "img_data_type", IsJpeg(start) ? L"jpg" : L"png");
    if (start == Placeholder())
        return true;
    WriteUnsigned(writer, "img_data_sz", static_cast<uint32_t>(size));
    writer.AppendRaw(" img_data=\"");
    writer.WriteBase64(start.data(), static_cast<int>(start.size()));
    for (uint64_t written = start.size(); written < size;) {
        const std::optional<std::string> next = read_on(written);
        if (!next)
            return false;
        writer.WriteBase64(next->data(), static_cast<int>(next->size()));
        written += next->size();
    }
    writer.AppendRaw("\"");
    return true;
}

// In pieces: a photograph may take hundreds of megabytes. Nothing when there is no such file, and then nothing was
// written.
std::optional<bool> WriteSideFile(const CVX_FilePath& file, CVX_XmlWriter& writer)
{
    constexpr uint64_t piece = 3 << 18; // whole groups of Base64
    const std::optional<struct stat> status = file.IsEmpty() ? std::nullopt : GetFileStatus(file.GetPath());
    const uint64_t size = status ? status->st_size : 0;
    const auto read = [&](uint64_t from) { return ReadFilePart(file.GetPath(), from, std::min(piece, size - from)); };
    const std::optional<std::string> start = size > 0 ? read(0) : std::nullopt;
    return start ? std::optional(WriteBytes(*start, size, read, writer)) : std::nullopt;
}

std::string ReadSideFile(const PictureFiles& files)
{
    return files.side_file.IsEmpty() ? std::string() : files.side_file.ReadAll().value_or("");
}

// The side file may have been cleaned away under the program. The file that the picture came from holds all of it, the
// memory perhaps only what the screen needs.
std::string FindPictureBytes(const CVX_VornObjectImage& image)
{
    std::string bytes;
    if (IsFile(image.main_file)) {
        const ObjectPtr copy = image.Clone();
        auto& again = dynamic_cast<CVX_VornObjectImage&>(*copy);
        if (again.SetPictureFromBuffer(image.main_file))
            bytes = ReadSideFile(again);
    }
    return bytes.empty() ? image.EncodeShownPicture().value_or("") : bytes;
}

std::string FindPictureBytes(const CVX_VornPatternFill& fill)
{
    CVX_VornPatternFill again = fill;
    std::string bytes = again.FindPicture() ? ReadSideFile(again) : "";
    return bytes.empty() ? fill.EncodeShownPicture().value_or("") : bytes;
}

template<class Picture>
void WriteData(const Picture& picture, CVX_XmlWriter& writer, CVX_VornVtelContext& context)
{
    if (const std::optional<bool> is_whole = WriteSideFile(picture.side_file, writer)) {
        if (!*is_whole)
            writer.Discard();
        return;
    }
    const std::string bytes = FindPictureBytes(picture);
    context.picture_lost |= bytes.empty() && picture.HasPicture();
    WriteBytes(
        bytes, bytes.size(), [](uint64_t) { return std::optional<std::string>(); }, writer);
}

// Reading

void ReadSize(PictureFiles& files, const CVX_XmlElement& element)
{
    int32_t width = 0, height = 0;
    if (ReadNumber(element, "img_w", width))
        files.width = std::max(width, 0);
    if (ReadNumber(element, "img_h", height))
        files.height = std::max(height, 0);
    for (auto [name, dpi] : {std::pair("img_dpix", &files.dpi_x), std::pair("img_dpiy", &files.dpi_y)}) {
        if (!ReadNumber(element, name, *dpi) || *dpi <= 0)
            *dpi = 72;
    }
}

void ReadSideFiles(PictureFiles& files, const CVX_XmlElement& element)
{
    std::wstring path;
    if (ReadAttribute(element, "thumb_src", path))
        files.thumbnail_file.SetPath(path);
    if (ReadAttribute(element, "img_src_tmp", path))
        files.side_file.SetPath(path);
    files.data_id = ReadUnsigned(element, "img_data_id");
    files.data_id2 = ReadUnsigned(element, "img_data_id2");
    ReadNumber(element, "img_th_w", files.thumbnail_width);
    ReadNumber(element, "img_th_h", files.thumbnail_height);
    ReadAttribute(element, "img_data_type", files.picture_type, PictureTypes);
    if (files.side_file.GetExtension() == PictureTypes[static_cast<int>(PictureType::Jpeg)])
        files.picture_type = PictureType::Jpeg; // snapshots only name the file
}

// The bytes of a picture file; none when the element has none.
std::string ReadData(const CVX_XmlElement& element)
{
    CVX_XmlNode data;
    if (!element.GetAttribute("img_data", data))
        return {};
    std::string bytes = data.GetBase64Data().value_or("");
    if (!HasAttribute(element, "img_src"))
        return bytes;

    int32_t width = 1, height = 1, bits = 1;
    ReadNumber(element, "img_w", width);
    ReadNumber(element, "img_h", height);
    ReadNumber(element, "img_d", bits);
    CVX_Image picture;
    if (width <= 0 || height <= 0 || (bits != 8 && bits != 24 && bits != 32) ||
        bytes.size() != uint64_t(width) * uint64_t(height) * uint64_t(bits / 8) ||
        !picture.Allocate(width, height, std::max(bits, 24)))
        return {};
    const size_t repeats = bits == 8 ? 3 : 1; // gray
    for (size_t i = 0; i < bytes.size(); ++i)
        std::fill_n(picture.pixels.data() + i * repeats, repeats, static_cast<uint8_t>(bytes[i]));
    return picture.EncodePng().value_or("");
}

// Into new side files. False when it is no picture.
bool TakePicture(PictureFiles& files, std::string_view bytes, bool import_copy)
{
    CVX_Image picture;
    if (bytes.empty())
        return false;
    if (!(IsJpeg(bytes) ? files.SaveJpegFile(bytes, import_copy) : files.SavePngFile(bytes, import_copy))) {
        files.MarkLost(); // the disk is full
        return true;
    }
    SIZE size;
    if (!files.LoadImage(picture, 2 * PictureFiles::thumbnail_size, &size)) {
        files.side_file = {};
        files.Release();
        return false;
    }
    if (files.width <= 0)
        files.width = size.cx;
    if (files.height <= 0)
        files.height = size.cy;
    files.SaveThumbnail(picture);
    return true;
}

// Each copy of a picture stands in the document with all its bytes. In the program they are one again.
bool TakeStoredPicture(PictureFiles& files, const CVX_XmlElement& element, bool import_copy,
                       CVX_VornVtelContext& context)
{
    CVX_XmlNode data;
    if (!element.GetAttribute("img_data", data))
        return false;
    const std::pair key(data.GetUtf8(), import_copy);
    const auto known = context.stored_pictures.find(key);
    if (known != context.stored_pictures.end() && files.width > 0 && files.height > 0) {
        files.ShareFiles(known->second);
        return true;
    }
    if (!TakePicture(files, ReadData(element), import_copy))
        return false;
    if (!files.IsLost() && !HasAttribute(element, "img_src")) // whose pixels other attributes describe
        context.stored_pictures[key].ShareFiles(files);
    return true;
}

// Before version 5, the side file of the program that wrote the document counts for more than where the picture came
// from. It is copied: it isn't this program's to keep or to delete.
bool TakeWorkingCopy(PictureFiles& files, const CVX_FilePath& file)
{
    const std::string copy = ReadPictureFile(file);
    return copy != Placeholder() && TakePicture(files, copy, false);
}

// Takes the picture of an element from the first place that still has it.
void FindPicture(CVX_VornObjectImage& image, const CVX_XmlElement& element, CVX_VornVtelContext& context,
                 bool copy_first)
{
    // A snapshot names files that are the program's own, and still as they were.
    if (!context.foreign_files) {
        image.AddRef();
        if (image.HoldFiles())
            return;
    }
    const CVX_FilePath stored_file = image.main_file;
    const CVX_FilePath stored_copy = std::exchange(image.side_file, {});
    image.thumbnail_file = {};
    // A cropped picture stays a part of its main file.
    if (TakeStoredPicture(image, element, !image.crop, context) || (copy_first && TakeWorkingCopy(image, stored_copy)))
        return;

    // The files that it may have come from, the document's neighbor first. They keep the place that it has.
    std::wstring relative;
    if (ReadAttribute(element, "rel", relative) && !relative.empty()) {
        const CVX_FilePath neighbor = ResolveRelativePath(CVX_FilePath(relative), context.document_path);
        if (IsFile(neighbor) && image.SetPictureFromBuffer(neighbor))
            return;
        image.main_file = neighbor;
    }
    if (IsFile(stored_file) && image.SetPictureFromBuffer(stored_file))
        return;
    if (!copy_first && TakeWorkingCopy(image, stored_copy))
        return;
    if (context.foreign_files) {
        context.AddMissingImage(LastComponent(relative.empty() ? stored_file.GetPath() : relative), image);
        TakePicture(image, Placeholder(), false);
    } else {
        image.side_file = stored_copy; // lost meanwhile, which saving must find
    }
}

// The same for a pattern. One without a picture is a pattern all the same.
void FindPicture(CVX_VornPatternFill& fill, const CVX_XmlElement& element, CVX_VornVtelContext& context,
                 bool copy_first)
{
    if (!context.foreign_files) {
        fill.AddRef();
        if (fill.HoldFiles())
            return;
    }
    const CVX_FilePath stored_copy = std::exchange(fill.side_file, {});
    fill.thumbnail_file = {};
    if (TakeStoredPicture(fill, element, true, context) || (copy_first && TakeWorkingCopy(fill, stored_copy)))
        return;
    if (!fill.FindPicture())
        TakePicture(fill, Placeholder(), false);
}

// The path of an image is the rectangle of its pixels. Documents may have another one, or none.
void PlaceOnPixels(CVX_VornObjectImage& image)
{
    const Bounds stored = image.Path().GetOriginalBounds();
    const Bounds pixels = {0, 0, image.width, image.height};
    if ((image.Path().Subpaths().size() == 1 && stored == pixels) || !(image.width > 0 && image.height > 0))
        return;
    CVX_Matrix3x3 matrix;
    if (stored.Width() > 0 && stored.Height() > 0)
        matrix = {stored.Width() / image.width, 0, 0, 0, stored.Height() / image.height, 0, stored.left, stored.top, 1};
    image.Path().Clear();
    image.Path().AddRectangle(pixels);
    image.SetMatrix(CVX_Matrix3x3::Product(matrix, image.GetMatrix()), StoreMatrix);
}

} // namespace

void CVX_VornVtel::WriteFile(const char* name, const CVX_FilePath& file, CVX_XmlWriter& writer)
{
    WritePath(writer, name, context.save_flags.Has(WriteNoPaths) ? CVX_FilePath() : file);
}

// Image objects

void CVX_VornVtel::WriteImage(const CVX_VornObjectImage& image, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<image");
    WriteFile("img_src2", image.main_file, writer);
    WriteFile("thumb_src", image.thumbnail_file, writer);
    WriteFile("img_src_tmp", image.side_file, writer);
    WriteSize(image, writer);
    if (image.crop && Since(5)) {
        WriteAttribute(writer, "img_cropl", image.crop->left);
        WriteAttribute(writer, "img_cropr", image.crop->right);
        WriteAttribute(writer, "img_cropt", image.crop->top);
        WriteAttribute(writer, "img_cropb", image.crop->bottom);
    }

    // A file that is gone can't be named in the place of the picture, unless that is missing anyway.
    const auto has_own_file = [&] {
        return !image.main_file.IsEmpty() && !LiesInSideFileFolder(image.main_file) &&
               (IsFile(image.main_file) || ReadSideFile(image) == Placeholder());
    };
    if (context.save_flags.Has(WriteSnapshot)) {
        WriteUnsigned(writer, "img_data_id", image.data_id);
        WriteUnsigned(writer, "img_data_id2", image.data_id2);
        WriteAttribute(writer, "img_th_w", image.thumbnail_width);
        WriteAttribute(writer, "img_th_h", image.thumbnail_height);
    } else if (context.save_flags.Has(WriteRelativeImages) && has_own_file()) {
        std::wstring path = MakeRelativePath(context.document_path, image.main_file);
        if (!path.starts_with(L'/'))
            std::ranges::replace(path, L'/', L'\\');
        WriteAttribute(writer, "img_data_type", image.picture_type, PictureTypes);
        WriteAttribute(writer, "rel", std::wstring_view(path));
    } else {
        WriteData(image, writer, context);
    }
    WriteObjectAttributes(image, writer);
    writer.AppendRaw(" >\n");
    WriteTransform(image, writer);
    WritePathList(image, writer);
    writer.AppendRaw("</image>\n");
}

bool CVX_VornVtel::ReadImage(CVX_VornObjectImage& image, const CVX_XmlElement& element)
{
    std::wstring path;
    CVX_Rect crop;
    image.Release();
    if (ReadAttribute(element, "img_src2", path) || ReadAttribute(element, "img_src", path))
        image.main_file.SetPath(path);
    ReadSize(image, element);
    ReadSideFiles(image, element);
    if (ReadNumber(element, "img_cropl", crop.left) && ReadNumber(element, "img_cropr", crop.right) &&
        ReadNumber(element, "img_cropt", crop.top) && ReadNumber(element, "img_cropb", crop.bottom))
        image.crop = crop;

    ReadObjectAttributes(image, element);
    CVX_Matrix3x3 matrix;
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed(dialect_.outline_element) || (child.IsNamed("outlines") && HasAttribute(element, "img_src")))
            ReadPathList(image, child);
        else if (child.IsNamed("transform"))
            ReadTransformInto(matrix, child);
    }
    image.SetMatrix(matrix, StoreMatrix);
    FindPicture(image, element, context, !Since(5));
    PlaceOnPixels(image);
    image.RefreshCachedPicture();
    ShowObject(image);
    return true;
}

// Pattern fills

void CVX_VornVtel::WritePatternFill(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    const CVX_VornObjectPattern* pattern = object.GetPatternObject();
    if (!pattern)
        return;
    const CVX_VornPatternFill& fill = pattern->fill;
    const bool is_snapshot = context.save_flags.Has(WriteSnapshot);
    writer.AppendRaw("<pattern_fill");
    WriteFile("img_src2", fill.source_file, writer);
    if (is_snapshot) {
        WritePath(writer, "img_srci", fill.main_file);
        WritePath(writer, "thumb_src", fill.thumbnail_file);
        WritePath(writer, "img_src_tmp", fill.side_file);
    }
    WriteAttribute(writer, "src_type", fill.source, PatternSources);
    WriteAttribute(writer, "origin_x", fill.origin_x);
    WriteAttribute(writer, "origin_y", fill.origin_y);
    WriteAttribute(writer, "width", fill.tile_width);
    WriteAttribute(writer, "height", fill.tile_height);
    WriteAttribute(writer, "offset_type", fill.offset_type, TileOffsets);
    WriteAttribute(writer, "offset", fill.offset);
    WriteAttribute(writer, "rotate", fill.rotation);
    WriteAttribute(writer, "skew", fill.skew);
    WriteAttribute(writer, "transform_sync", fill.transform_sync);
    WriteAttribute(writer, "mirror_h", fill.mirror_horizontal);
    WriteAttribute(writer, "mirror_v", fill.mirror_vertical);
    WriteSize(fill, writer);
    WriteUnsigned(writer, "img_data_id", fill.data_id);
    WriteUnsigned(writer, "img_data_id2", fill.data_id2);
    if (Since(3))
        WriteUnsigned(writer, "img_data_id3", fill.data_id3);
    if (Since(5))
        WriteUnsigned(writer, "img_data_id4", fill.data_id4);
    WriteAttribute(writer, "img_th_w", fill.thumbnail_width);
    WriteAttribute(writer, "img_th_h", fill.thumbnail_height);
    if (!is_snapshot)
        WriteData(fill, writer, context);
    writer.AppendRaw(" />\n");
}

bool CVX_VornVtel::ReadPatternFill(CVX_VornPatternFill& fill, const CVX_XmlElement& element)
{
    std::wstring path;
    if (!element) {
        context.error_code = 1;
        return false;
    }
    fill.Release();
    if (ReadAttribute(element, "img_src2", path) || ReadAttribute(element, "img_src", path)) {
        fill.source_file.SetPath(path);
        fill.main_file.SetPath(path);
    }
    if (ReadAttribute(element, "img_srci", path))
        fill.main_file.SetPath(path);
    ReadAttribute(element, "src_type", fill.source, PatternSources);
    ReadSize(fill, element);
    ReadSideFiles(fill, element);
    fill.data_id3 = ReadUnsigned(element, "img_data_id3");
    fill.data_id4 = ReadUnsigned(element, "img_data_id4");
    FindPicture(fill, element, context, !Since(5));

    ReadNumber(element, "origin_x", fill.origin_x);
    ReadNumber(element, "origin_y", fill.origin_y);
    ReadNumber(element, "width", fill.tile_width);
    ReadNumber(element, "height", fill.tile_height);
    ReadNumber(element, "rotate", fill.rotation);
    ReadNumber(element, "skew", fill.skew);
    if (ReadAttribute(element, "offset_type", path)) {
        for (size_t type = 0; type < std::size(TileOffsets); ++type) {
            if (EqualsIgnoreCase(path, TileOffsets[type]))
                fill.offset_type = static_cast<TileOffset>(type);
        }
    }
    ReadNumber(element, "offset", fill.offset);
    ReadAttribute(element, "transform_sync", fill.transform_sync);
    ReadAttribute(element, "mirror_h", fill.mirror_horizontal);
    ReadAttribute(element, "mirror_v", fill.mirror_vertical);
    return true;
}
