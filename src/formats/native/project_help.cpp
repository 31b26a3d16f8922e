#include "formats/native/project_help.h"

#include "document/project_info.h"
#include "foundation/bit_reader.h"
#include "foundation/bit_stream.h"
#include "foundation/xml/attributes.h"

#include <algorithm>

void ReadHelp(CVX_VornProjectInfo& info, const CVX_XmlElement& element, const CVX_FilePath& folder)
{
    std::wstring type, text;
    ReadAttribute(element, "type", type);
    if (type == L"text") {
        ReadAttribute(element, "txt", text);
        info.help_type = ProjectHelpType::Text;
        info.help_text = text;
    } else if (CVX_XmlNode data; type == L"html" && element.GetAttribute("data", data)) {
        info.help_type = ProjectHelpType::Html;
        folder.CreateFolder();
        ReadHelpFiles(info, data.GetBase64Data().value_or(""), folder);
    }
}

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
        std::wstring name = reader.ReadString8();
        name.erase(0, name.find_last_of(L"/\\") + 1);
        const uint32_t size = reader.ReadUInt32();
        const std::string bytes = reader.ReadBytes(size);
        if (bytes.size() != size || name.empty() || name == L"." || name == L"..")
            return;
        CVX_FilePath file;
        file.CombineFolder(name, folder);
        if (file.IsFolder() || !file.WriteAll(bytes, true))
            continue;
        info.help_files.AddUnique(file);
    }
}
