// Whole documents: an envelope, and in it what the project is about, a preview, and its settings with the pages.
#include "formats/native/vtel.h"

#include "cutting/catalogue/cutter.h"
#include "document/project/project.h"
#include "formats/native/elements.h"
#include "formats/native/project_help.h"
#include "foundation/user_folders.h"
#include "foundation/xml/reader.h"
#include "foundation/xml/stream_reader.h"
#include "imaging/codecs/image_png.h"
#include "platform/system/cancel.h"
#include "platform/system/text.h"
#include "rendering/mat_preview_renderer.h"
#include "rendering/vtel_preview_renderer.h"

namespace {

constexpr const char* Root = "vornatel";

constexpr const wchar_t* CutTypes[] = {L"cut", L"print2cut", L"pattern", L"font", L"draw"};
constexpr const wchar_t* HelpTypes[] = {L"none", L"text", L"html"};

constexpr std::pair<const char*, CVX_WideBuffer CVX_VornProjectInfo::*> NotesBeforeId[] = {
    {"title", &CVX_VornProjectInfo::title}, {"author", &CVX_VornProjectInfo::author},
    {"email", &CVX_VornProjectInfo::email}, {"website", &CVX_VornProjectInfo::website},
    {"notes", &CVX_VornProjectInfo::notes},
};
constexpr const char* Keywords[] = {"keyword1", "keyword2", "keyword3", "keyword4"};

void ReadText(const CVX_XmlElement& element, const char* name, CVX_WideBuffer& text)
{
    std::wstring read;
    if (ReadAttribute(element, name, read))
        text = read;
}

// The first element of that name that stands before the pages, whose pictures may make them long.
CVX_XmlSaxElement* FindBeforePages(CVX_XmlReaderSAX& reader, const CVX_FilePath& path, const char* name)
{
    if (!reader.Open(path))
        return nullptr;
    while (CVX_XmlSaxElement* element = reader.NextElement()) {
        if (element->IsNamed(name))
            return element;
        if (element->IsNamed("pages"))
            return nullptr;
    }
    return nullptr;
}

// As a PNG; empty when it can't be drawn.
std::string RenderPreview(const CVX_VornProject& project, bool of_first_page)
{
    constexpr int Size = 240;
    CVX_VornMatPreviewRenderer mat;
    CVX_GraphicsContext page;
    CVX_Image picture;
    bool is_drawn = false;
    if (of_first_page) {
        if (page.Create(Size, Size, SurfaceKind::Picture))
            CVX_VornVtelPreviewRenderer().Draw(project, page);
        is_drawn = page.CopyToThumbnail(picture);
    } else {
        mat.no_margins = true;
        mat.scale = 0.5;
        const bool landscape = project.mat_orientation != MatOrientation::Vertical;
        is_drawn = mat.Render(project.GetMatWidth(), project.GetMatHeight(), landscape, project) &&
                   mat.context.CopyToThumbnail(picture);
    }
    return is_drawn ? picture.EncodePng().value_or("") : "";
}

void SetHelp(CVX_VornProjectInfo& info, const std::wstring& type, const std::wstring& text,
             std::optional<std::string> files, const CVX_FilePath& folder)
{
    if (type == HelpTypes[1]) {
        info.help_type = ProjectHelpType::Text;
        info.help_text = text;
    } else if (type == HelpTypes[2] && files) {
        info.help_type = ProjectHelpType::Html;
        folder.CreateFolder();
        ReadHelpFiles(info, std::move(*files), folder);
    }
}

// The files stay as long as the project is open, since they are stored again with it.
void ReadHelp(CVX_VornProject& project, const CVX_XmlElement& element)
{
    std::wstring type, text;
    CVX_XmlNode files;
    ReadAttribute(element, "type", type);
    ReadAttribute(element, "txt", text);
    element.GetAttribute("data", files);
    SetHelp(project.info, type, text, files.GetBase64Data(),
            GetTempFilePath(Format(L"help_%d_%u", GetInstanceNumber(), project.GetId()), true));
}

} // namespace

// Loading

bool CVX_VornVtel::Load(const CVX_FilePath& path, CVX_VornProject& project, VtelLoadOptions options)
{
    last_error = VtelError::None;
    context.document_path = path;
    context.project = &project;
    context.foreign_files = true;
    if (options.Has(InsertDocument))
        context.load_flags |= ReadInserts;
    if (options.HasAll(InsertDocument | ReplaceEmptyPage))
        context.load_flags |= ReadReplacesEmptyPage;
    if (options.Has(AppendPages))
        context.load_flags |= ReadAppendsPages;
    if (options.Has(ReplaceSamePages))
        context.load_flags |= ReadKeepsProject;

    effect_points_ = 0;
    CVX_XmlReader reader(DocumentType::Refused); // what it declares can stand for gigabytes
    if (!reader.Open(path)) {
        last_error = VtelError::NotReadable;
        return false;
    }
    if (options.Has(InsertDocument))
        project.import_page_suffix = Format(L" (%s)", path.GetFileName(path_no_extension));
    return ReadEnvelope(project, reader.GetRoot()) && !IsCancelled();
}

bool CVX_VornVtel::ReadEnvelope(CVX_VornProject& project, const CVX_XmlElement& envelope)
{
    bool is_document = false;
    for (const CVX_XmlElement& root : CVX_XmlNodeList(envelope)) {
        if (!root.IsNamed(Root))
            continue;
        if (!is_document && context.ReplacesProject())
            project.info.Clear();
        is_document = true;
        ReadNumber(root, "version_major", context.version_major);
        ReadNumber(root, "version_minor", context.version_minor);
        for (const CVX_XmlElement& element : CVX_XmlNodeList(root)) {
            ReadDescription(project, element);
            if (element.IsNamed(dialect_.settings_element)) {
                const bool accepted = ReadSettings(project, element);
                if (!accepted)
                    last_error = static_cast<VtelError>(context.error_code);
                return accepted;
            }
        }
    }
    return is_document;
}

void CVX_VornVtel::ReadDescription(CVX_VornProject& project, const CVX_XmlElement& element)
{
    if (!context.ReplacesProject())
        return;
    if (element.IsNamed("project_notes"))
        ReadProjectNotes(project.info, element);
    else if (element.IsNamed("project_help"))
        ReadHelp(project, element);
}

// Saving

bool CVX_VornVtel::Save(const CVX_FilePath& path, const CVX_VornProject& project, VtelSaveOptions options)
{
    last_error = VtelError::None;
    context.document_path = path;
    context.save_flags = FlagIf(options.Has(RelativeImages) && Since(5), WriteRelativeImages) |
                         FlagIf(options.Has(OmitPaths), WriteNoPaths);
    context.picture_lost = false;

    std::string preview;
    if (!options.Has(OmitPreview)) {
        preview = RenderPreview(project, options.Has(PreviewFirstPage));
        last_error = preview.empty() ? VtelError::NoPreview : VtelError::None;
    }
    CVX_XmlWriter writer;
    if (!writer.Open(path, {.header = true}, true)) {
        last_error = VtelError::NotWritten;
        return false;
    }
    writer.AppendRaw("<").AppendRaw(Root).AppendRaw(" version_major=\"1\" version_minor=\"1\"");
    WriteAttribute(writer, "product", dialect_.product);
    writer.AppendRaw(">\n");
    if (options.Has(IncludeSpoolData))
        WriteSpoolData(project, writer);
    if (!options.Has(OmitProjectInfo))
        WriteProjectNotes(project.info, writer);
    if (!preview.empty()) {
        writer.AppendRaw("<preview data=\"");
        writer.WriteBase64(preview.data(), static_cast<int>(preview.size()));
        writer.AppendRaw("\" />\n");
    }
    if (!options.Has(OmitProjectInfo))
        WriteProjectHelp(project.info, writer);
    WriteSettings(project, writer);
    writer.AppendRaw("</").AppendRaw(Root).AppendRaw(">\n");

    if (context.picture_lost) {
        last_error = VtelError::PictureMissing;
        if (path.Exists()) {
            writer.Discard();
            return false;
        }
    }
    if (!writer.Close()) {
        last_error = VtelError::NotWritten;
        return false;
    }
    return true;
}

// Notes

void CVX_VornVtel::WriteProjectNotes(const CVX_VornProjectInfo& info, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<project_notes");
    for (const auto& [name, text] : NotesBeforeId)
        WriteAttribute(writer, name, std::wstring_view(info.*text));
    if (!Since(3)) {
        writer.AppendRaw(" />\n");
        return;
    }
    if (info.online_id > 0 && Since(5))
        WriteAttribute(writer, "id", info.online_id);
    WriteAttribute(writer, "category", std::wstring_view(info.category));
    for (size_t i = 0; i < std::size(Keywords); ++i)
        WriteAttribute(writer, Keywords[i], std::wstring_view(info.keywords[i]));
    WriteAttribute(writer, "description", std::wstring_view(info.description));
    WriteAttribute(writer, "cut_type", info.cut_type, CutTypes);
    WriteAttribute(writer, "help", info.help_type, HelpTypes);
    writer.AppendRaw(" />\n");
}

bool CVX_VornVtel::ReadProjectNotes(CVX_VornProjectInfo& info, const CVX_XmlElement& element)
{
    info.Clear();
    info.online_id = 0;
    for (const auto& [name, text] : NotesBeforeId)
        ReadText(element, name, info.*text);
    ReadText(element, "category", info.category);
    for (size_t i = 0; i < std::size(Keywords); ++i)
        ReadText(element, Keywords[i], info.keywords[i]);
    ReadText(element, "description", info.description);
    info.online_id = static_cast<int32_t>(ReadUnsigned(element, "id"));
    ReadAttribute(element, "cut_type", info.cut_type, CutTypes);
    ReadAttribute(element, "help", info.help_type, HelpTypes);
    return true;
}

// Help

void CVX_VornVtel::WriteProjectHelp(const CVX_VornProjectInfo& info, CVX_XmlWriter& writer)
{
    if (info.help_type == ProjectHelpType::None || !Since(3))
        return;
    writer.AppendRaw("<project_help");
    WriteAttribute(writer, "type", info.help_type, HelpTypes);
    if (info.help_type == ProjectHelpType::Text) {
        WriteAttribute(writer, "txt", std::wstring_view(info.help_text));
    } else if (info.help_type == ProjectHelpType::Html) {
        context.picture_lost |= !HasAllHelpFiles(info);
        const std::string block = WriteHelpFiles(info);
        writer.AppendRaw(" data=\"");
        writer.WriteBase64(block.data(), static_cast<int>(block.size()));
        writer.AppendRaw("\"");
    }
    writer.AppendRaw(" />\n");
}

// What is read alone

bool CVX_VornVtel::ReadHeader(const CVX_FilePath& path)
{
    CVX_XmlReaderSAX reader;
    const CVX_XmlSaxElement* root = FindBeforePages(reader, path, Root);
    if (!root)
        return false;
    const auto number = [&](const char* name) {
        const char* text = root->FindAttribute(name);
        return text ? std::atoi(text) : 0;
    };
    context.version_major = number("version_major");
    context.version_minor = number("version_minor");
    return true;
}

bool CVX_VornVtel::ReadProjectHelp(const CVX_FilePath& path, const CVX_FilePath& folder, CVX_VornProjectInfo& info)
{
    CVX_XmlReaderSAX reader;
    const CVX_XmlSaxElement* element = FindBeforePages(reader, path, "project_help");
    if (!element)
        return false;
    const auto text = [&](const char* name) {
        const char* value = element->FindAttribute(name);
        return value ? FromUtf8(value) : std::wstring();
    };
    SetHelp(info, text("type"), text("txt"), element->GetBase64Attribute(), folder);
    return info.help_type != ProjectHelpType::Text || WriteHelpIndexHtml(info, folder);
}

bool CVX_VornVtel::ReadPreview(const CVX_FilePath& path, CVX_ImagePng& image)
{
    CVX_XmlReaderSAX reader;
    const CVX_XmlSaxElement* preview = FindBeforePages(reader, path, "preview");
    const std::optional<std::string> bytes = preview ? preview->GetBase64Attribute() : std::nullopt;
    return bytes && image.LoadFromMemory(*bytes);
}

// What is told to the program that prints or cuts the document

void CVX_VornVtel::WriteSpoolData(const CVX_VornProject& project, CVX_XmlWriter& writer)
{
    const CVX_VornCutter* cutter = GetCurrentCutter();
    const std::wstring name = project.Pages().empty() ? L"" : project.Pages().front()->GetName().ToStdString();
    writer.AppendRaw("<spool_data");
    WriteAttribute(writer, "name", std::wstring_view(name));
    WriteAttribute(writer, "app", std::wstring_view(project.application));
    WriteAttribute(writer, "regmark", GetCurrentRegMarks() != nullptr);
    WriteAttribute(writer, "cutter", std::wstring_view(cutter ? cutter->GetBrandName() : L""));
    WriteAttribute(writer, "model", std::wstring_view(cutter ? cutter->GetModelName() : L""));
    writer.AppendRaw(" />\n");
}

bool CVX_VornVtel::ReadSpoolData(const CVX_FilePath& path, CVX_VornSpoolData& data)
{
    CVX_XmlReaderSAX reader;
    const CVX_XmlSaxElement* element = FindBeforePages(reader, path, "spool_data");
    if (!element)
        return false;
    CVX_VornSpoolData read;
    for (const auto& [name, text] : {std::pair("name", &read.name), std::pair("cutter", &read.cutter),
                                     std::pair("model", &read.model), std::pair("app", &read.app)}) {
        const char* value = element->FindAttribute(name);
        if (!value)
            return false;
        *text = FromUtf8(value);
    }
    const char* regmark = element->FindAttribute("regmark");
    read.regmark = regmark && std::string_view(regmark) == "true";
    data = read;
    return true;
}
