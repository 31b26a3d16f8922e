#include "formats/native/digi_file.h"

#include "document/pictures/picture_files.h"
#include "document/text/font.h"
#include "document/text/font_package.h"
#include "formats/native/packed_design.h"
#include "formats/native/scratch_folder.h"
#include "formats/native/vtel_versions.h"
#include "foundation/crypto/sealed_buffer.h"
#include "foundation/encodings/bit_reader.h"
#include "foundation/encodings/bit_stream.h"
#include "imaging/codecs/image_jpg.h"
#include "imaging/codecs/image_png.h"
#include "imaging/readers/media_importer.h"
#include "platform/system/clock.h"
#include "platform/system/files.h"
#include "platform/system/text.h"
#include "rendering/object_image.h"

#include <concepts>

// A package begins with a short header. Sealed pieces follow, one for each file, design and picture. The directory
// stands last: it is sealed too, and holds everything else and where the pieces lie. A bundle is the same with several
// packages in its directory.

namespace {

constexpr std::string_view PackageSignature = "vorndigi";
constexpr std::string_view BundleSignature = "vornpack";
constexpr uint16_t Version = 1;
constexpr size_t HeaderSize = 8 + 2 + 4 + 4;

const std::optional<CipherKey>& GetKey()
{
    static const std::optional<CipherKey> key = DeriveKey(PACKAGE_KEY, PACKAGE_SALT, 100); // cmake/Settings.cmake
    return key;
}

// What stands in the directory, in order. Writing and reading share it.

template<class Tag, class Wanted>
concept Is = std::same_as<std::remove_const_t<Tag>, Wanted>;

void Fields(auto& directory, const PackageFlags& flags)
{
    directory(flags.Bits());
}

void Fields(auto& directory, PackageFlags& flags)
{
    uint32_t bits = 0;
    directory(bits);
    flags = PackageFlags::FromBits(bits);
}

void Fields(auto& directory, Is<CVX_VornDigiFile_TagHeader> auto& tag)
{
    directory(tag.title, tag.artist, tag.category, tag.description, tag.keywords);
}

void Fields(auto& directory, Is<CVX_VornDigiFile_TagInstructions> auto& tag)
{
    directory(tag.files);
}

void Fields(auto& directory, Is<CVX_VornDigiFile_TagPreview::Entry> auto& entry)
{
    directory(entry.picture, entry.is_locked, entry.is_video, entry.is_at_video_site, entry.address, entry.width,
              entry.height);
}

void Fields(auto& directory, Is<CVX_VornDigiFile_TagPreview> auto& tag)
{
    directory(tag.entries);
}

void Fields(auto& directory, Is<CVX_VornDigiFile_TagContents> auto& tag)
{
    directory(tag.name, tag.design, tag.preview);
}

void Fields(auto& directory, Is<CVX_VornDigiFile_TagContentsExtra> auto& tag)
{
    directory(tag.name, tag.items);
}

void Fields(auto& directory, Is<CVX_VornDigiFile_TagContentPattern> auto& tag)
{
    directory(tag.picture, tag.dpi_x, tag.dpi_y);
}

void Fields(auto& directory, Is<CVX_VornDigiFile_TagContentFont> auto& tag)
{
    directory(tag.font, tag.preview);
}

void Fields(auto& directory, Is<CVX_VornDigiFile_TagContentVtel> auto& tag)
{
    directory(tag.document);
}

void Fields(auto& directory, Is<CVX_VornDigiFile> auto& package)
{
    directory(package.kind, package.is_collection, package.creation_time, package.design_id, package.flags,
              package.prices[0], package.prices[1], package.prices[2], package.prices[3], package.sku, package.header,
              package.instructions, package.preview, package.contents, package.extra_contents, package.pattern,
              package.font, package.document);
}

void Fields(auto& directory, Is<CVX_VornDigiBundle> auto& bundle)
{
    directory(bundle.mode, bundle.has_own_collection, bundle.packages);
}

// Writes the pieces into the file as it meets them.
class DirectoryWriter {
public:
    DirectoryWriter(FileReplacement& file, const CVX_FilePath& path) : file_(file), path_(path) {}

    void operator()(const auto&... fields) { (Write(fields), ...); }

    void AddPiece(std::string_view bytes)
    {
        const std::optional<std::string> sealed = GetKey() ? EncryptBuffer(*GetKey(), bytes) : std::nullopt;
        if (!sealed || file_.Position() + sealed->size() > UINT32_MAX || !file_.Write(*sealed))
            file_.Fail();
    }

    const std::string& Finish() { return stream_.Finish(); }
    bool MovesPieces() const { return moves_pieces_; } // that lie in the file that is replaced

private:
    template<class Field>
    void Write(const Field& field)
    {
        if constexpr (!std::is_arithmetic_v<Field> && !std::is_enum_v<Field>)
            Fields(*this, field);
        else if constexpr (sizeof field == 1)
            stream_.WriteByte(static_cast<uint8_t>(field));
        else if constexpr (sizeof field == 2)
            stream_.WriteUInt16(static_cast<uint16_t>(field));
        else
            stream_.WriteUInt32(static_cast<uint32_t>(field));
    }
    void Write(const CVX_WideBuffer& text) { stream_.WriteString16(text); }
    template<class Item>
    void Write(const std::vector<Item>& items)
    {
        stream_.WriteUInt32(static_cast<uint32_t>(items.size()));
        for (const Item& item : items)
            Write(item);
    }
    template<class Tag>
    void Write(const std::optional<Tag>& tag)
    {
        stream_.WriteByte(tag.has_value());
        if (tag)
            Write(*tag);
    }
    void Write(const CVX_PackedFile& file)
    {
        const bool is_there = file.file.IsInMemory() || !file.file.IsEmpty();
        const std::optional<std::string> bytes = is_there ? file.Read() : std::string();
        const uint64_t offset = file_.Position();
        moves_pieces_ |= file.offset > 0 && IsSamePath(file.file, path_);
        if (!bytes)
            file_.Fail();
        else if (is_there)
            AddPiece(*bytes);
        stream_.WriteString16(file.name);
        stream_.WriteUInt32(is_there ? static_cast<uint32_t>(offset) : 0);
        stream_.WriteUInt32(static_cast<uint32_t>(file_.Position() - offset));
    }

    FileReplacement& file_;
    const CVX_FilePath& path_;
    bool moves_pieces_ = false;
    CVX_BitStreamLittleEndian stream_;
};

class DirectoryReader {
public:
    DirectoryReader(std::string bytes, const CVX_FilePath& file) : file_(file) { reader_.OpenMemory(std::move(bytes)); }

    void operator()(auto&... fields) { (Read(fields), ...); }

    bool IsGood() const { return good_; }

private:
    bool Has(size_t size) { return good_ = good_ && reader_.LoadedSize() - reader_.Position() >= size; }

    template<class Field>
    void Read(Field& field)
    {
        if constexpr (!std::is_arithmetic_v<Field> && !std::is_enum_v<Field>)
            Fields(*this, field);
        else if (!Has(sizeof field))
            return;
        else if constexpr (sizeof field == 1)
            field = static_cast<Field>(reader_.ReadByte());
        else if constexpr (sizeof field == 2)
            field = static_cast<Field>(reader_.ReadUInt16());
        else
            field = static_cast<Field>(reader_.ReadUInt32());
    }
    void Read(CVX_WideBuffer& text)
    {
        if (Has(sizeof(uint16_t)))
            text = reader_.ReadString16();
    }
    template<class Item>
    void Read(std::vector<Item>& items)
    {
        uint32_t count = 0;
        for (Read(count); count > 0 && good_; --count)
            Read(items.emplace_back());
    }
    template<class Tag>
    void Read(std::optional<Tag>& tag)
    {
        uint8_t is_there = 0;
        Read(is_there);
        if (is_there)
            Read(tag.emplace());
    }
    void Read(CVX_PackedFile& file)
    {
        CVX_WideBuffer name;
        Read(name);
        Read(file.offset);
        Read(file.size);
        file.name = name;
        if (file.offset > 0)
            file.file = file_;
    }

    CVX_BitReaderLittleEndian reader_;
    const CVX_FilePath& file_;
    bool good_ = true;
};

bool Save(const CVX_FilePath& path, std::string_view signature, auto& content)
{
    FileReplacement file(path.GetPath());
    file.Write(std::string(HeaderSize, '\0'));
    DirectoryWriter directory(file, path);
    directory(content);
    const uint64_t offset = file.Position();
    directory.AddPiece(directory.Finish());

    CVX_BitStreamLittleEndian header;
    header.WriteBytes(signature);
    header.WriteUInt16(Version);
    header.WriteUInt32(static_cast<uint32_t>(offset));
    header.WriteUInt32(static_cast<uint32_t>(file.Position() - offset));
    return file.Seek(0) && file.Write(header.Finish()) && file.Commit() &&
           (!directory.MovesPieces() || content.LoadFile(CVX_FilePath(path)));
}

PackageStatus Load(const CVX_FilePath& path, std::string_view signature, auto& content)
{
    const std::optional<std::string> header = ReadFilePart(path.GetPath(), 0, HeaderSize);
    if (!header || !header->starts_with(signature))
        return PackageStatus::NoPackage;
    CVX_BitReaderLittleEndian reader;
    reader.OpenMemory(header->substr(signature.size()));
    if (reader.ReadUInt16() > Version)
        return PackageStatus::TooNew;
    const uint32_t offset = reader.ReadUInt32(), size = reader.ReadUInt32();
    const std::optional<std::string> sealed = ReadFilePart(path.GetPath(), offset, size);
    std::optional<std::string> bytes = sealed && GetKey() ? DecryptBuffer(*sealed, *GetKey()) : std::nullopt;
    if (!bytes)
        return PackageStatus::Damaged;
    DirectoryReader directory(std::move(*bytes), path);
    directory(content);
    return directory.IsGood() ? PackageStatus::Good : PackageStatus::Damaged;
}

CVX_PackedFile PackPicture(const CVX_Image* picture) // or nothing
{
    std::optional<std::string> png = picture ? picture->EncodePng() : std::nullopt;
    return png ? CVX_PackedFile(std::move(*png)) : CVX_PackedFile();
}

} // namespace

// What lies in a package

std::optional<std::string> CVX_PackedFile::Read() const
{
    if (const std::string* bytes = file.GetMemory())
        return *bytes;
    if (offset == 0)
        return file.ReadAll();
    const std::optional<std::string> sealed = ReadFilePart(file.GetPath(), offset, size);
    return sealed && GetKey() ? DecryptBuffer(*sealed, *GetKey()) : std::nullopt;
}

bool CVX_PackedFile::LoadPicture(CVX_Image& image) const
{
    const std::optional<std::string> bytes = Read();
    if (!bytes)
        return false;
    if (IsJpeg(*bytes)) {
        CVX_ImageJpg jpeg;
        if (!LoadJpegFromMemory(jpeg, *bytes))
            return false;
        image = std::move(static_cast<CVX_Image&>(jpeg));
        return true;
    }
    CVX_ImagePng png;
    if (!png.LoadFromMemory(*bytes))
        return false;
    if (png.bitsPerPixel == 32)
        UnpremultiplyPixels(png.pixels.data(), size_t(png.width) * png.height);
    image = std::move(static_cast<CVX_Image&>(png));
    return true;
}

std::optional<CVX_FilePath> CVX_PackedFile::CopyTo(const CVX_FilePath& folder) const
{
    const std::optional<std::wstring> safe_name = GetSafeFileName(name);
    const std::optional<std::string> bytes = safe_name && !folder.IsEmpty() ? Read() : std::nullopt;
    CVX_FilePath target;
    if (!bytes || !target.CombineFolder(*safe_name, folder) || !target.WriteAll(*bytes, true))
        return std::nullopt;
    return target;
}

bool CVX_VornDigiFile_TagInstructions::WriteFiles(const CVX_FilePath& folder) const
{
    return std::ranges::all_of(files, [&](const CVX_PackedFile& file) { return file.CopyTo(folder).has_value(); });
}

bool CVX_VornDigiFile_TagContents::SetObject(CVX_VornObject* object)
{
    std::string bytes = object ? WriteDesign(*object) : std::string();
    if (bytes.empty())
        return false;
    name = object->name;
    design = CVX_PackedFile(std::move(bytes));
    preview = PackPicture(RenderObjectImage(*object).get());
    return true;
}

ObjectPtr CVX_VornDigiFile_TagContents::LoadDesign() const
{
    std::optional<std::string> bytes = design.Read();
    ObjectPtr object = bytes ? ReadDesign(std::move(*bytes)) : nullptr;
    if (object && object->name.IsEmpty())
        object->name = name;
    return object;
}

CVX_VornDigiFile_TagContents* CVX_VornDigiFile_TagContentsExtra::AddObject(CVX_VornObject* object)
{
    CVX_VornDigiFile_TagContents item;
    return item.SetObject(object) ? &items.emplace_back(std::move(item)) : nullptr;
}

bool CVX_VornDigiFile_TagContentPattern::LoadFile(const CVX_FilePath& path)
{
    CVX_Image image;
    if (!PictureFiles::ImportPictureFile(path, image))
        return false;
    const bool is_readable = CVX_MediaImporterJpg().CanOpen(path) || CVX_MediaImporterPng().CanOpen(path);
    picture = is_readable ? CVX_PackedFile(path) : PackPicture(&image);
    dpi_x = image.dpiX;
    dpi_y = image.dpiY;
    return true;
}

bool CVX_VornDigiFile_TagContentPattern::LoadPicture(CVX_Image& image) const
{
    if (!picture.LoadPicture(image))
        return false;
    image.dpiX = std::max(dpi_x, 1);
    image.dpiY = std::max(dpi_y, 1);
    return true;
}

bool CVX_VornDigiFile_TagContentFont::LoadFile(const CVX_FilePath& path)
{
    CVX_VornFont opened;
    if (!opened.CreateFromFile(path))
        return false;
    font = CVX_PackedFile(path);
    preview = PackPicture(RenderFontSample(opened).get());
    return true;
}

bool CVX_VornDigiFile_TagContentVtel::LoadFile(const CVX_FilePath& path)
{
    if (!CVX_VornVtelReader().ReadHeader(path))
        return false;
    document = CVX_PackedFile(path);
    return true;
}

// Packages and bundles

CVX_VornDigiFile::CVX_VornDigiFile() : creation_time(static_cast<uint32_t>(GetUnixTime())) {}

bool CVX_VornDigiFile::LoadFile(const CVX_FilePath& path)
{
    CVX_VornDigiFile loaded;
    status = Load(path, PackageSignature, loaded);
    if (status == PackageStatus::Good)
        *this = std::move(loaded);
    return status == PackageStatus::Good;
}

bool CVX_VornDigiFile::SaveFile(const CVX_FilePath& path)
{
    return Save(path, PackageSignature, *this);
}

bool CVX_VornDigiBundle::LoadFile(const CVX_FilePath& path)
{
    CVX_VornDigiBundle loaded;
    if (Load(path, BundleSignature, loaded) != PackageStatus::Good)
        return false;
    *this = std::move(loaded);
    return true;
}

bool CVX_VornDigiBundle::AddFile(const CVX_FilePath& package)
{
    CVX_VornDigiFile loaded;
    if (!loaded.LoadFile(package))
        return false;
    packages.push_back(std::move(loaded));
    return true;
}

bool CVX_VornDigiBundle::SaveFile(const CVX_FilePath& path)
{
    return Save(path, BundleSignature, *this);
}

std::optional<CVX_FontPackage> ReadFontPackage(const CVX_FilePath& path)
{
    CVX_VornDigiFile package;
    std::optional<std::string> bytes;
    if (!package.LoadFile(path) || !package.font || !(bytes = package.font->font.Read()))
        return std::nullopt;
    const bool single_line = EqualsIgnoreCase(CVX_FilePath(package.font->font.name).GetExtension(), L"opf");
    const auto header = package.header.value_or(CVX_VornDigiFile_TagHeader());
    return CVX_FontPackage{std::move(*bytes), single_line, package.design_id, header.artist, header.category};
}
