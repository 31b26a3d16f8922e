/*
 * Saves the publish data as an XML project and reads it back. Saving writes each item's attributes
 * first, then its drawing, pictures, help files and extra designs as child elements. Loading
 * checks the file before it clears the present items, then builds new ones, keeps a collection's
 * item at the front and renders the required previews again. Other pictures travel inside the file
 * as PNG text and are unpacked into the picture folder, while fonts and help files are saved only
 * as paths. The version in the file decides how drawings are read.
 */
#include "formats/legacy/vtel_v3.h"
#include "foundation/encodings/base64_codec.h"
#include "foundation/file_names.h"
#include "foundation/xml/attributes.h"
#include "foundation/xml/reader.h"
#include "imaging/codecs/image_png.h"
#include "library/publishing/publish_data.h"

using Data = CVX_VornPublishData;
using Generation = CVX_VornVtelV3::Generation;

namespace {

// The words in these tables stand in the order of the values they name: "obj" is second as
// PublishSource::Objects is. is_collection uses this first table too, with false as "individual"
// and true as "collection".
constexpr const wchar_t* output_words[] = {L"individual", L"collection"};
constexpr const wchar_t* cut_words[] = {L"cut", L"print2cut", L"pattern", L"font", L"draw", L"canvas"};
constexpr const wchar_t* source_words[] = {L"none", L"obj", L"svg", L"image", L"font"};
constexpr const wchar_t* help_words[] = {L"none", L"text", L"html"};
constexpr const wchar_t* click_words[] = {L"image", L"video"};
constexpr const wchar_t* video_words[] = {L"direct", L"youtube"};
// Indexed by the position in info.keywords, as price_names is by that in info.prices. The loops
// run to the size of those arrays, so a longer array needs more names here.
constexpr const char* keyword_names[] = {"keyword1", "keyword2", "keyword3", "keyword4"};
constexpr const char* price_names[] = {"price", "price_commercial", "price_commercial_plus",
                                       "price_commercial_unlimited"};

// ---- Writing ----

// The picture goes in plain: the play mark of a video would be drawn over itself with each save.
void WritePicture(const CVX_VornProjectPicture& picture, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<preview_image");
    WriteAttribute(writer, "click_type", picture.kind, click_words);
    WriteAttribute(writer, "video_type", picture.video_type, video_words);
    WriteAttribute(writer, "click_url", picture.video_reference.GetText());
    WriteAttribute(writer, "lock", picture.required);
    WriteAttribute(writer, "w", picture.video_width);
    WriteAttribute(writer, "h", picture.video_height);
    CVX_VornProjectPicture still = picture;
    still.kind = CVX_VornProjectPicture::Picture;
    // A required picture is saved without its image, because Read renders it again from the
    // contents. Base64 has no characters that XML would need escaped, so the text can go in raw.
    if (CVX_Image image; !picture.required && still.LoadPicture(image))
        writer.AppendRaw(" png=\"").AppendRaw(CVX_Base64Codec::Encode(image.EncodePng().value_or(""))).AppendRaw("\"");
    WriteAttribute(writer, "name", picture.name.GetText());
    writer.AppendRaw(" />\n");
}

void WriteExtraCategory(const CVX_VornPublishExtraCategory& category, CVX_VornVtel& vtel, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<extra_category");
    WriteAttribute(writer, "name", category.name);
    writer.AppendRaw(" >\n");
    for (const CVX_VornPublishDataItem& item : category.items) {
        writer.AppendRaw("<data_item");
        WriteAttribute(writer, "title", item.title);
        WriteAttribute(writer, "file_src", item.from_file);
        WriteAttribute(writer, "src", item.source_file.GetPath());
        writer.AppendRaw(" >\n");
        // A further design may have no object; its title and source are saved all the same.
        if (item.object)
            vtel.WriteObjectElement(*item.object, writer);
        writer.AppendRaw("</data_item>\n");
    }
    writer.AppendRaw("</extra_category>\n");
}

void WriteItem(const CVX_VornPublishItem& item, CVX_VornVtel& vtel, CVX_XmlWriter& writer)
{
    const CVX_VornProjectInfo& info = item.info;
    writer.AppendRaw("<publish_item");
    WriteAttribute(writer, "item_type", item.is_collection, output_words);
    WriteAttribute(writer, "cut_type", item.cut_type, cut_words);
    // For the file only: ReadItem skips it, and a loaded item keeps the number its constructor
    // took.
    WriteAttribute(writer, "data_item_id", item.preview_number);
    WriteAttribute(writer, "source_type", item.source_type, source_words);
    WriteAttribute(writer, "src", item.source_file.GetPath());
    WriteAttribute(writer, "title", info.title.GetText());
    WriteAttribute(writer, "artist", info.author.GetText());
    WriteAttribute(writer, "category", info.category.GetText());
    WriteAttribute(writer, "sku", item.sku);
    for (size_t i = 0; i < info.keywords.size(); i++)
        WriteAttribute(writer, keyword_names[i], info.keywords[i].GetText());
    WriteAttribute(writer, "description", info.description.GetText());
    WriteAttribute(writer, "individual_purchase", item.individual_purchase);
    for (size_t i = 0; i < info.prices.size(); i++)
        WriteAttribute(writer, price_names[i], info.prices[i]);
    WriteAttribute(writer, "help_type", info.help_type, help_words);
    WriteAttribute(writer, "help_text", info.help_text.GetText());
    // Ends the start tag. Attributes have to be written before this, child elements after it.
    writer.AppendRaw(" >\n");

    // The one vtel serves all items and their extra designs, so its context gathers what went
    // wrong in any of them for SaveProjectFile to see.
    if (item.object)
        vtel.WriteObjectElement(*item.object, writer);
    for (const CVX_VornProjectPicture& picture : info.pictures)
        WritePicture(picture, writer);
    // Only the paths are saved. The help pages themselves have to stay where they are.
    for (const CVX_FilePath& file : info.help_files) {
        writer.AppendRaw("<help_html");
        WriteAttribute(writer, "src", file.GetPath());
        writer.AppendRaw(" />\n");
    }
    for (const CVX_VornPublishExtraCategory& category : item.extra_categories)
        WriteExtraCategory(category, vtel, writer);
    writer.AppendRaw("</publish_item>\n");
}

// ---- Reading ----

std::wstring TextOf(const CVX_XmlElement& element, const char* attribute)
{
    // Starts empty, so an attribute that isn't read gives an empty text.
    std::wstring text;
    ReadAttribute(element, attribute, text);
    return text;
}

// The first among the children
ObjectPtr ReadObject(const CVX_XmlElement& parent, Generation generation)
{
    constexpr std::string_view names[] = {"shape", "object", "group", "object_group", "group_folder", "image"};
    // Looks at direct children only, so an item doesn't mistake the drawing of an extra design,
    // which lies deeper, for its own.
    for (const CVX_XmlElement& child : CVX_XmlNodeList(parent)) {
        if (std::ranges::none_of(names, [&](std::string_view name) { return child.IsNamed(name); }))
            continue;
        // In an extra design these two names mean the first generation, whatever the file's
        // version: in a 1.1 file an "object" there is read as First, but a "group" as Second.
        const bool is_old = parent.IsNamed("data_item") && (child.IsNamed("object") || child.IsNamed("object_group"));
        // A child that yields no object doesn't end the search; the next one with a fitting name
        // is tried.
        if (ObjectPtr object = CVX_VornVtelV3(is_old ? Generation::First : generation).CreateObjectForElement(child)) {
            object->RefreshGeometry(0);
            return object;
        }
    }
    return nullptr;
}

CVX_VornProjectPicture ReadPicture(const CVX_XmlElement& element, const CVX_FilePath& folder)
{
    // Counts on through all loads of the program's run, so a picture doesn't overwrite one
    // unpacked earlier. The names start with "preview_" and so don't meet the items' own
    // "pubpreview_" files in the same folder.
    static int picture_count = 0;
    CVX_VornProjectPicture picture;
    ReadAttribute(element, "click_type", picture.kind, click_words);
    ReadAttribute(element, "video_type", picture.video_type, video_words);
    picture.video_reference = TextOf(element, "click_url");
    ReadAttribute(element, "lock", picture.required);
    ReadAttribute(element, "w", picture.video_width);
    ReadAttribute(element, "h", picture.video_height);
    picture.name = TextOf(element, "name");

    const CVX_FilePath file = PathInside(folder, Format(L"preview_%d.png", ++picture_count));
    const std::string bytes = CVX_Base64Codec::DecodeWide(TextOf(element, "png"));
    CVX_VornProjectPicture source;
    source.file.SetPath(TextOf(element, "src"));
    CVX_ImagePng image;
    // Embedded bytes that decode as PNG are written out unchanged. Otherwise the picture named by
    // "src" is converted, unless it is a required one, which is rendered later. The path is set
    // only once the file has been written.
    if (image.LoadFromMemory(bytes) ? file.WriteAll(bytes, true)
                                    : !picture.required && source.LoadPicture(image) && WritePngFile(image, file))
        picture.file = file;
    return picture;
}

CVX_VornPublishExtraCategory ReadExtraCategory(const CVX_XmlElement& element, Generation generation)
{
    CVX_VornPublishExtraCategory category{TextOf(element, "name"), {}};
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (!child.IsNamed("data_item"))
            continue;
        category.items.push_back(
            {TextOf(child, "title"), CVX_FilePath(TextOf(child, "src")), ReadObject(child, generation)});
        // from_file isn't among the values above and starts as false, so it is read into the item
        // already in the list.
        ReadAttribute(child, "file_src", category.items.back().from_file);
    }
    return category;
}

// Expects a new item: pictures, help files and categories are appended to what is there.
void ReadItem(CVX_VornPublishItem& item, const CVX_XmlElement& element, Generation generation,
              const CVX_FilePath& picture_folder)
{
    CVX_VornProjectInfo& info = item.info;
    ReadAttribute(element, "item_type", item.is_collection, output_words);
    ReadAttribute(element, "cut_type", item.cut_type, cut_words);
    ReadAttribute(element, "source_type", item.source_type, source_words);
    item.source_file.SetPath(TextOf(element, "src"));
    info.title = TextOf(element, "title");
    info.author = TextOf(element, "artist");
    info.category = TextOf(element, "category");
    item.sku = TextOf(element, "sku");
    for (size_t i = 0; i < info.keywords.size(); i++)
        info.keywords[i] = TextOf(element, keyword_names[i]);
    info.description = TextOf(element, "description");
    ReadAttribute(element, "individual_purchase", item.individual_purchase);
    for (size_t i = 0; i < info.prices.size(); i++)
        ReadAttribute(element, price_names[i], info.prices[i]);
    ReadAttribute(element, "help_type", info.help_type, help_words);
    info.help_text = TextOf(element, "help_text");

    item.object = ReadObject(element, generation);
    // Needs the source type and path read above. The font is created in place and removed again if
    // its file can't be read, so font has a value only when it was loaded.
    if (item.source_type == PublishSource::Font && !item.font.emplace().CreateFromFile(item.source_file))
        item.font.reset();
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("preview_image"))
            info.pictures.push_back(ReadPicture(child, picture_folder));
        else if (child.IsNamed("help_html"))
            info.help_files.emplace_back(TextOf(child, "src"));
        else if (child.IsNamed("extra_category"))
            item.extra_categories.push_back(ReadExtraCategory(child, generation));
    }
}

} // namespace

// Items are numbered anew, so that no two share a picture.
void Data::Read(const CVX_XmlElement& element, bool has_outlines)
{
    ReadAttribute(element, "bundle", bundle);
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (!child.IsNamed("publish_item"))
            continue;
        auto item = std::make_unique<Item>(*this);
        ReadItem(*item, child, has_outlines ? Generation::First : Generation::Second, pictures_.path);
        // Only one collection item can stay, and the last in the file wins. The erase comes before
        // the place is taken, since it would invalidate the iterator.
        if (item->is_collection && GetCollectionItem())
            items_.erase(items_.begin());
        const auto place = item->is_collection ? items_.begin() : items_.end();
        items_.insert(place, std::move(item));
    }
    // Starts from what the items show, then lets the file decide. "collection" without such an
    // item adds one, and "individual" removes one that was read.
    PublishOutput output = GetOutputType();
    ReadAttribute(element, "output_type", output, output_words);
    SetOutputType(output);
    // Comes last, when all items are in place, and also covers the required pictures that were
    // saved without an image.
    for (const std::unique_ptr<Item>& item : items_)
        item->SetRequiredPreview();
}

Data::LoadResult Data::LoadProjectFile(const CVX_FilePath& file)
{
    CVX_XmlReader reader(DocumentType::Refused);
    if (!file.Exists())
        return LoadResult::NoFile;
    if (!reader.Open(file))
        return LoadResult::NotXml;
    const CVX_XmlElement project = FindChild(reader.GetRoot(), "vorn_publish");
    if (!project)
        return LoadResult::NoProject;

    // A file without version numbers counts as 1.0 and is read as the first generation.
    // SaveProjectFile writes 1.1, which gives the second.
    int32_t major = 1, minor = 0;
    ReadAttribute(project, "version_major", major);
    ReadAttribute(project, "version_minor", minor);
    // Up to here each failure returns with the data untouched. From here on, pointers to former
    // items are no longer valid.
    RemoveAll();
    bundle = false;
    // A project without this element still counts as loaded, with no items and bundle off.
    if (const CVX_XmlElement data = FindChild(project, "vorn_publish_data"))
        Read(data, major == 1 && minor == 0);
    return LoadResult::Loaded;
}

bool Data::SaveProjectFile(const CVX_FilePath& file) const
{
    CVX_XmlWriter writer;
    CVX_VornVtelV3 vtel;
    if (!writer.Open(file, {.header = true}, true))
        return false;
    writer.AppendRaw("<vorn_publish version_major=\"1\" version_minor=\"1\" >\n<vorn_publish_data");
    WriteAttribute(writer, "output_type", GetOutputType(), output_words);
    WriteAttribute(writer, "bundle", bundle);
    writer.AppendRaw(" >\n");
    for (const std::unique_ptr<Item>& item : items_)
        WriteItem(*item, vtel, writer);
    writer.AppendRaw("</vorn_publish_data>\n</vorn_publish>\n");
    // A picture lost in any drawing fails the save before Close is reached, so the unfinished
    // result isn't completed.
    return !vtel.context.picture_lost && writer.Close();
}
