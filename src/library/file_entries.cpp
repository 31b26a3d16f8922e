/*
 * Reads project, SVG and picture files for the library, draws their thumbnails, and fills in the
 * entries of fonts. SetFile comes first: it stores the path and drops what was kept of an earlier
 * one. Later calls go back to the disk by `file`; of the contents, only an SVG drawing's parsed
 * design stays in memory, until it is unloaded. CopyForWorker gives another entry little more than
 * the path, so each parses for itself. Copies of a pattern also share one thumbnail record,
 * guarded by its mutex.
 */
#include "library/file_entries.h"

#include "document/pictures/picture_files.h"
#include "document/project/project_info.h"
#include "formats/native/vtel_versions.h"
#include "formats/svg/importer.h"
#include "foundation/user_folders.h"
#include "foundation/xml/stream_reader.h"
#include "foundation/xml/tree.h"
#include "imaging/codecs/image_png.h"
#include "imaging/graphics_context.h"
#include "imaging/readers/media_importer_registry.h"
#include "platform/system/files.h"
#include "platform/system/text.h"

#include <atomic>
#include <cstdlib>

namespace {

constexpr int PatternThumbnailSize = 100;

// Ties an attribute of "vorn_meta" to the field that holds it. LoadMetadata and SaveMetadata both
// walk this table, so a new row is read and written alike.
struct MetaText {
    const char* attribute;
    std::wstring CVX_VornFileEntry::*text;
};
constexpr MetaText MetaTexts[] = {
    {"title", &CVX_VornFileEntry::title},
    {"artist", &CVX_VornFileEntry::artist},
    {"category", &CVX_VornFileEntry::category},
    {"description", &CVX_VornFileEntry::description},
};

} // namespace

// Projects

bool CVX_VornFileEntryVtel::SetFile(const CVX_FilePath& path)
{
    CVX_VornFileEntry::SetFile(path);
    has_help_ = false;
    project_id_ = 0;
    CVX_XmlReaderSAX reader;
    if (!IsRegularFile(path.GetPath()) || !reader.Open(path))
        return false;
    const CVX_XmlSaxElement* notes = reader.NextElement();
    // Reading stops at the first "project_notes". A project without one is still valid: it keeps
    // the title from its path, the id 0 and no help.
    while (notes && !notes->IsNamed("project_notes"))
        notes = reader.NextElement();
    if (!notes)
        return true;
    if (const char* text = notes->FindAttribute("title"); text && *text)
        title = FromUtf8(text);
    // Without the attribute there is no help; with it, every value but "none" counts as help, even
    // an empty one.
    if (const char* text = notes->FindAttribute("help"))
        has_help_ = std::string_view(text) != "none";
    // Base 0 takes the notation from the prefix: "0x1F" gives 31 and "31" gives the same. Text
    // that is no number gives 0, the id of entries that have none.
    if (const char* text = notes->FindAttribute("id"))
        project_id_ = static_cast<uint32_t>(std::strtol(text, nullptr, 0));
    return true;
}

bool CVX_VornFileEntryVtel::DrawThumbnail(CVX_GraphicsContext& context, const CVX_Rect& area)
{
    CVX_ImagePng picture;
    if (!CVX_VornVtelReader().ReadPreview(file, picture))
        return false;
    if (picture.bitsPerPixel == 32)
        UnpremultiplyPixels(picture.pixels.data(), size_t(picture.width) * picture.height);
    return DrawFittedPicture(picture, context, area, true);
}

EntryPtr CVX_VornFileEntryVtel::CopyForWorker() const
{
    // SetFile isn't called, so the notes aren't read again. Title, id and help stay unset in the
    // copy; DrawThumbnail needs only the path.
    auto copy = std::make_unique<CVX_VornFileEntryVtel>();
    copy->file = file;
    return copy;
}

bool CVX_VornFileEntryVtel::ExportInstructions(const CVX_FilePath& folder) const
{
    CVX_VornProjectInfo info;
    info.title = title;
    return has_help_ && CVX_VornVtel().ReadProjectHelp(file, folder, info);
}

// SVG drawings

bool CVX_VornFileEntrySvg::SetFile(const CVX_FilePath& path)
{
    CVX_VornFileEntry::SetFile(path);
    design_.reset();
    title = path.GetFileName(path_no_extension);
    return IsRegularFile(path.GetPath());
}

bool CVX_VornFileEntrySvg::LoadContent()
{
    // A failed import leaves design_ null, so the next call tries again.
    if (!design_)
        design_ = CVX_VornObjectImporterSvg().Import(file);
    return design_ != nullptr;
}

bool CVX_VornFileEntrySvg::DrawThumbnail(CVX_GraphicsContext& context, const CVX_Rect& area)
{
    if (!LoadContent())
        return false;
    // An area of 200 by 100 gets a margin of 100 / 25 = 4 on each side; below 25 it is 0.
    const int margin = std::min(area.Width(), area.Height()) / 25; // for the strokes
    context.Save();
    design_->DrawPreview(context, {area.left + margin, area.top + margin, area.right - margin, area.bottom - margin},
                         nullptr, 0);
    context.Restore();
    return true;
}

EntryPtr CVX_VornFileEntrySvg::CopyForWorker() const
{
    auto copy = std::make_unique<CVX_VornFileEntrySvg>();
    copy->file = file;
    return copy;
}

bool CVX_VornFileEntrySvg::LoadMetadata()
{
    const std::unique_ptr<XmlTree> tree = XmlTreeParserLoad(file);
    if (!tree)
        return false;
    const XmlTreeElement* meta = XmlTreeElementFindChild(*tree->root, "vorn_meta");
    if (!meta)
        return true;
    for (const MetaText& row : MetaTexts) {
        if (const XmlTreeAttribute* attribute = XmlTreeElementFindAttribute(*meta, row.attribute))
            this->*row.text = FromUtf8(attribute->value);
    }
    const XmlTreeElement* list = XmlTreeElementFindChild(*meta, "keywords");
    if (!list)
        return true;
    // Old keywords go only when the file has a list of its own, even an empty one. Without a list
    // they stay, as does a field whose attribute is absent.
    keywords.clear();
    for (const XmlTreeNode& node : list->nodes) {
        if (!node.element || node.element->name != "kw")
            continue;
        if (const XmlTreeAttribute* value = XmlTreeElementFindAttribute(*node.element, "val"))
            AddKeyword(FromUtf8(value->value));
    }
    return true;
}

void CVX_VornFileEntrySvg::LoadOwnMetadata()
{
    // Reads at most the last 16384 bytes: of 20000 it skips 3616, and a smaller file is read
    // whole. The whole file is parsed only when the tag turns up there.
    constexpr uint64_t longest = 16 << 10;
    const auto size = static_cast<uint64_t>(stamp.size), start = size - std::min(size, longest);
    const std::optional<std::string> end = ReadFilePart(file.GetPath(), start, size - start);
    if (end && end->find("<vorn_meta") != end->npos)
        LoadMetadata();
}

bool CVX_VornFileEntrySvg::SaveMetadata(const CVX_FilePath& target)
{
    const std::unique_ptr<XmlTree> tree = XmlTreeParserLoad(file);
    if (!tree)
        return false;
    // Every old element goes before the new one is added, so that a file saved twice doesn't carry
    // two sets of tags.
    while (XmlTreeElement* old = XmlTreeElementFindChild(*tree->root, "vorn_meta"))
        XmlTreeElementFree(*old);
    XmlTreeElement& meta = XmlTreeElementAddChild(*tree->root, "vorn_meta");
    for (const MetaText& row : MetaTexts)
        XmlTreeElementSetAttribute(meta, row.attribute, ToUtf8(this->*row.text));
    XmlTreeElement& list = XmlTreeElementAddChild(meta, "keywords");
    for (const std::wstring& keyword : keywords)
        XmlTreeElementSetAttribute(XmlTreeElementAddChild(list, "kw"), "val", ToUtf8(keyword));
    if (!XmlTreeWrite(*tree, target))
        return false;
    // Writing has changed the file's stamp. With the old one kept, the next scan of the folder
    // would take the entry for outdated and delete it.
    if (IsSamePath(target, file))
        stamp = FileStamp::Of(file);
    return true;
}

// Pictures

bool CVX_VornFileEntryPattern::SetFile(const CVX_FilePath& path)
{
    CVX_VornFileEntry::SetFile(path);
    // A new record instead of a cleared one: copies made for the earlier path go on using theirs.
    thumbnail_ = std::make_shared<Thumbnail>();
    const CVX_MediaImporterRegistry* importers = CVX_MediaImporterRegistry::Get();
    return IsRegularFile(path.GetPath()) && importers && importers->CreateImporterFor(path);
}

bool CVX_VornFileEntryPattern::GetImage(CVX_Image& image) const
{
    return PictureFiles::ImportPictureFile(file, image);
}

// The caller holds the record's mutex, as this sets its path.
bool CVX_VornFileEntryPattern::CreateThumbnailFile()
{
    // Atomic, because different patterns have different mutexes and may get here at once; each
    // needs a file name of its own.
    static std::atomic<int> next_number = 1;
    CVX_Image picture, thumbnail;
    CVX_GraphicsContext on_white;
    if (!PictureFiles::ImportPictureFile(file, picture, PatternThumbnailSize))
        return false;
    picture.Resize(PatternThumbnailSize, PatternThumbnailSize, true);
    if (!on_white.Create(picture.width, picture.height, SurfaceKind::Picture))
        return false;
    // JPEG has no transparency, so see-through parts are laid on white first.
    on_white.FillAll(0xFFFFFF);
    DrawFittedPicture(picture, on_white, {0, 0, picture.width, picture.height}, false);
    if (!on_white.CopyToImage(picture) || !thumbnail.Allocate(picture.width, picture.height, 24))
        return false;
    CopyPixels(picture.pixels.data(), 32, thumbnail.pixels.data(), 24, size_t(picture.width) * picture.height);

    const std::optional<std::string> jpeg = thumbnail.EncodeJpeg();
    const CVX_FilePath target = GetOwnTempFilePath(Format(L"pathumb_%d.jpg", next_number++));
    FileReplacement output(target.GetPath());
    output.SkipFlush();
    if (!jpeg || !output.Write(*jpeg) || !output.Commit())
        return false;
    // Set only after the file is complete. After a failure it stays empty, and the next drawing
    // tries again.
    thumbnail_->file = target;
    return true;
}

bool CVX_VornFileEntryPattern::DrawThumbnail(CVX_GraphicsContext& context, const CVX_Rect& area)
{
    CVX_Image picture;
    // Held from the check to the end of drawing, so that an entry and its copies don't both make
    // the file.
    const std::lock_guard lock(thumbnail_->mutex);
    return (!thumbnail_->file.IsEmpty() || CreateThumbnailFile()) &&
           PictureFiles::ImportPictureFile(thumbnail_->file, picture) &&
           DrawFittedPicture(picture, context, area, false);
}

EntryPtr CVX_VornFileEntryPattern::CopyForWorker() const
{
    auto copy = std::make_unique<CVX_VornFileEntryPattern>();
    copy->file = file;
    copy->thumbnail_ = thumbnail_;
    return copy;
}

bool CVX_VornFileEntryPattern::DrawPreview(CVX_GraphicsContext& context, const CVX_Rect& area)
{
    CVX_Image picture;
    // Decodes the original for the longer side of the area, since the stored thumbnail is too
    // small for a preview.
    return PictureFiles::ImportPictureFile(file, picture, std::max(area.Width(), area.Height())) &&
           DrawFittedPicture(picture, context, area, false);
}

// Fonts

CVX_VornFileEntryFolderFont::CVX_VornFileEntryFolderFont(const CVX_VornFont& shown_font)
    : CVX_VornFileEntryFolder(FolderKind::Font, shown_font.GetFaceName()), font(shown_font)
{
    if (IsLibraryFont()) {
        artist = font.GetArtist();
        category = font.GetCategory();
    }
}
