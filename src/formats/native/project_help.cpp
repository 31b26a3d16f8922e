#include "formats/native/project_help.h"

#include "document/project/project_info.h"
#include "foundation/encodings/bit_reader.h"
#include "foundation/encodings/bit_stream.h"
#include "foundation/text_writer.h"
#include "platform/system/files.h"

#include <algorithm>
#include <map>

// Files that came with a document stay in memory too: the work folder may be full, or be emptied.
static std::optional<std::string> ReadHelpFile(const CVX_FilePath& file)
{
    return file.IsInMemory() ? *file.GetMemory() : file.ReadAll();
}

bool HasAllHelpFiles(const CVX_VornProjectInfo& info)
{
    return std::ranges::all_of(info.help_files,
                               [](const CVX_FilePath& file) { return file.IsInMemory() || file.Exists(); });
}

std::string WriteHelpFiles(const CVX_VornProjectInfo& info)
{
    const size_t count = std::min<size_t>(info.help_files.size(), UINT16_MAX);
    CVX_BitStreamLittleEndian records, block;
    for (size_t i = 0; i < count; ++i) {
        const CVX_FilePath& file = info.help_files[i];
        const std::string bytes = ReadHelpFile(file).value_or("");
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
    std::map<std::wstring, size_t> listed;
    for (; left > 0; --left) {
        // Behind the end everything reads as 0, and a name may be cut short.
        const size_t header_size = 1 + reader.PeekByte() + sizeof(uint32_t);
        if (reader.LoadedSize() - reader.Position() < header_size)
            return;
        const std::optional<std::wstring> name = GetSafeFileName(reader.ReadString8());
        const uint32_t size = reader.ReadUInt32();
        std::string bytes = reader.ReadBytes(size);
        if (bytes.size() != size || !name)
            return;
        CVX_FilePath file;
        file.CombineFolder(*name, folder);
        if (file.IsFolder())
            continue;
        FileReplacement unpacked(file.GetPath());
        unpacked.SkipFlush();
        unpacked.Write(bytes);
        unpacked.Commit();
        const auto [entry, is_new] = listed.try_emplace(*name, info.help_files.size());
        if (is_new)
            info.help_files.Add(file);
        info.help_files[entry->second].SetMemory(std::move(bytes));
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
    for (const CVX_FilePath& file : info.help_files) {
        const std::optional<std::string> bytes = ReadHelpFile(file);
        CVX_FilePath copy;
        has_help = bytes && copy.CombineFolder(file.GetFileName(), folder) && copy.WriteAll(*bytes, true) && has_help;
    }
    return has_help;
}
