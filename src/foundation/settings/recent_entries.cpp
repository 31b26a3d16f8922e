#include "foundation/settings/recent_entries.h"

#include "foundation/app_folders.h"
#include "foundation/xml/attributes.h"
#include "foundation/xml/reader.h"
#include "foundation/xml/writer.h"
#include "platform/system/cancel.h"
#include "platform/system/files.h"
#include "platform/system/text.h"

#include <algorithm>

namespace {

struct KindName {
    StorageKind kind;
    const wchar_t* name;
};
constexpr KindName kinds[] = {
    {StorageKind::Local, L"l"},     {StorageKind::Dropbox, L"db"},   {StorageKind::GoogleDrive, L"gd"},
    {StorageKind::SkyDrive, L"sd"}, {StorageKind::Memory, L"uidoc"},
};

CVX_FilePath ListFile()
{
    CVX_FilePath file;
    file.CombineFolder(L"RecentProjects.dat", GetAppFolderSet().recent);
    return file;
}

std::wstring PathInStorage(const CVX_FilePath& file)
{
    return file.GetLocalCopy() ? *file.GetLocalCopy() : std::wstring();
}

bool IsSameFile(const CVX_FilePath& a, const CVX_FilePath& b)
{
    if (a.GetStorageKind() != b.GetStorageKind())
        return false;
    return a.GetStorageKind() == StorageKind::Local ? WithoutLastSlash(a.GetPath()) == WithoutLastSlash(b.GetPath())
                                                    : EqualsIgnoreCase(PathInStorage(a), PathInStorage(b));
}

CVX_FilePath ReadEntry(const CVX_XmlElement& element)
{
    std::wstring path, kind_name, in_storage;
    ReadAttribute(element, "path", path);
    ReadAttribute(element, "t", kind_name);
    ReadAttribute(element, "cp", in_storage);
    CVX_FilePath file(path);
    const auto named = std::ranges::find(kinds, std::wstring_view(kind_name), &KindName::name);
    if (named == std::end(kinds) || named->kind == StorageKind::Local)
        return file;

    file.SetStorageKind(named->kind, in_storage);
    if (CVX_CloudDriveFileData* cloud = file.GetCloudFile()) {
        ReadAttribute(element, "id", cloud->id);
        ReadAttribute(element, "mt", cloud->modified);
        ReadAttribute(element, "rv", cloud->revision);
        ReadAttribute(element, "lw", cloud->last_write);
    }
    CVX_XmlNode bytes;
    if (element.GetAttribute("bm", bytes))
        file.SetMemory(bytes.GetBase64Data().value_or(std::string()));
    return file;
}

void WriteGiven(CVX_XmlWriter& writer, const char* name, const std::wstring& value)
{
    if (!value.empty())
        WriteAttribute(writer, name, value);
}

void WriteEntry(CVX_XmlWriter& writer, const CVX_FilePath& file)
{
    writer.AppendRaw("<recent");
    WriteAttribute(writer, "path", file.GetPath());
    WriteAttribute(writer, "t", std::ranges::find(kinds, file.GetStorageKind(), &KindName::kind)->name);
    if (const std::string* bytes = file.GetMemory()) {
        writer.AppendRaw(" bm=\"");
        writer.WriteBase64(bytes->data(), static_cast<int>(bytes->size()));
        writer.AppendRaw("\"");
    }
    WriteGiven(writer, "cp", PathInStorage(file));
    if (const CVX_CloudDriveFileData* cloud = file.GetCloudFile()) {
        WriteGiven(writer, "id", cloud->id);
        WriteGiven(writer, "mt", cloud->modified);
        WriteGiven(writer, "rv", cloud->revision);
        WriteGiven(writer, "lw", cloud->last_write);
    }
    writer.AppendRaw("/>\n");
}

} // namespace

void CVX_VornRecentEntries::Add(const CVX_FilePath& file)
{
    CVX_FilePath added = file; // which may be one of the list
    std::erase_if(*this, [&](const CVX_FilePath& entry) { return IsSameFile(entry, added); });
    insert(begin(), std::move(added));
}

bool CVX_VornRecentEntries::RemoveAt(size_t index)
{
    if (index >= size())
        return false;
    erase(begin() + static_cast<ptrdiff_t>(index));
    return true;
}

void CVX_VornRecentEntries::PruneMissing()
{
    const CancelScope brief(200);
    std::erase_if(*this, [](const CVX_FilePath& entry) {
        // A drive that doesn't answer may come back.
        return entry.IsEmpty() || (!IsCancelled() && !entry.Exists() && !IsCancelled());
    });
}

bool CVX_VornRecentEntries::Load()
{
    CVX_XmlReader reader;
    if (!ListFile().Exists() || !reader.Open(ListFile()))
        return false;
    for (const CVX_XmlElement& list : CVX_XmlNodeList(reader.GetRoot())) {
        if (!list.IsNamed("recent_projects"))
            continue;
        for (const CVX_XmlElement& element : CVX_XmlNodeList(list)) {
            if (!element.IsNamed("recent"))
                continue;
            CVX_FilePath file = ReadEntry(element);
            std::erase_if(*this, [&](const CVX_FilePath& entry) { return IsSameFile(entry, file); });
            push_back(std::move(file));
        }
        break;
    }
    return true;
}

void CVX_VornRecentEntries::Update()
{
    CVX_VornRecentEntries saved;
    if (saved.Load())
        *this = std::move(saved);
}

bool CVX_VornRecentEntries::Save() const
{
    CVX_XmlWriterMemory writer;
    writer.Open({.header = true});
    writer.AppendRaw("<recent_projects>\n");
    for (size_t i = 0; i < GetShownCount(); i++)
        WriteEntry(writer, (*this)[i]);
    writer.AppendRaw("</recent_projects>");
    return writer.Close() && ReplaceWholeFile(ListFile().GetPath(), writer.GetDocument());
}
