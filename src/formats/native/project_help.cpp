#include "formats/native/project_help.h"

#include "document/project/project_info.h"
#include "foundation/bit_reader.h"
#include "foundation/bit_stream.h"
#include "foundation/text_writer.h"

#include <algorithm>

std::string WriteHelpFiles(const CVX_VornProjectInfo& info)
{
    const size_t count = std::min<size_t>(info.help_files.size(), UINT16_MAX);
    CVX_BitStreamLittleEndian records, block;
    for (size_t i = 0; i < count; ++i) {
        const CVX_FilePath& file = info.help_files[i];
        const std::string bytes = file.ReadAll().value_or("");
        records.WriteString8(file.GetFileName());
        records.WriteUInt32(static_cast<uint32_t>(bytes.size()));
        records.WriteBytes(bytes);
    }
    block.WriteUInt16(static_cast<uint16_t>(count));
    block.WriteUInt32(static_cast<uint32_t>(records.ByteCount()));
    block.AppendStream(records);
    return block.Finish();
}

void ReadHelpFiles(CVX_VornProjectInfo& info, std::string block, const CVX_FilePath& folder)
{
    CVX_BitReaderLittleEndian reader;
    info.help_files.Clear();
    reader.OpenMemory(std::move(block));
    int left = reader.ReadUInt16();
    reader.ReadUInt32(); // the size of what follows
    for (; left > 0; --left) {
        // Behind the end everything reads as 0, and a name may be cut short.
        const size_t header_size = 1 + reader.PeekByte() + sizeof(uint32_t);
        if (reader.LoadedSize() - reader.Position() < header_size)
            return;
        const std::optional<std::wstring> name = GetSafeFileName(reader.ReadString8());
        const uint32_t size = reader.ReadUInt32();
        const std::string bytes = reader.ReadBytes(size);
        if (bytes.size() != size || !name)
            return;
        CVX_FilePath file;
        file.CombineFolder(*name, folder);
        if (!file.IsFolder() && file.WriteAll(bytes, true))
            info.help_files.AddUnique(file);
    }
}

static bool WritePage(const CVX_VornProjectInfo& info, const CVX_FilePath& page)
{
    CVX_HtmlWriter writer;
    if (!writer.Open(page, true))
        return false;
    writer.GetStream() << "<html><head><style>"
                          "body,html {color: #000;font-family: Verdana, Arial, Tahoma, sans-serif;"
                          "background-color: #dad8c5;font-size:10px;}"
                          "#hint_header {}#hint_header h3 {margin-bottom:0px}"
                          "#hint_header hr {margin-top:2px;margin-bottom:6px;color:#960;}"
                          "</style></head><body><div id=\"hint_header\"><h3>";
    writer.WriteText(info.title.GetText());
    writer.GetStream() << "</h3><hr/></div>";
    writer.WriteText(info.help_text.GetText());
    writer.GetStream() << "</body></html>";
    return writer.Close();
}

bool WriteHelpIndexHtml(const CVX_VornProjectInfo& info, const CVX_FilePath& folder)
{
    if (info.help_type == ProjectHelpType::Text) {
        CVX_FilePath page;
        return page.CombineFolder(L"index.html", folder) && WritePage(info, page);
    }
    bool has_help = info.help_type == ProjectHelpType::Html;
    for (const CVX_FilePath& file : info.help_files)
        has_help = file.CopyTo(folder, {}, true) && has_help;
    return has_help;
}
