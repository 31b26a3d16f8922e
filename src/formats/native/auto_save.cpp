#include "formats/native/auto_save.h"

#include "document/pictures/pattern_fill.h"
#include "document/project/project.h"
#include "formats/native/vtel_v5.h"
#include "foundation/user_folders.h"
#include "foundation/xml/attributes.h"
#include "foundation/xml/reader.h"
#include "platform/system/disk_call.h"
#include "platform/system/files.h"

#include <filesystem>

// The index is a document whose pages only have their ids and names. The rest of each lies in a file of its own.

namespace {

constexpr std::wstring_view IndexPrefix = L"_vornauto_";
constexpr std::wstring_view PagePrefix = L"_vornpage_";

CVX_FilePath FileIn(const std::wstring& folder, std::wstring_view prefix, int32_t number)
{
    CVX_FilePath file;
    file.Combine(std::wstring(prefix) + std::to_wstring(number), folder);
    return file;
}

class SnapshotVtel : public CVX_VornVtelV5 {
public:
    explicit SnapshotVtel(std::wstring folder) : folder_(std::move(folder)) {}

    std::string DescribeProject(const CVX_VornProject& project)
    {
        CVX_XmlWriterMemory writer;
        writer.Open({.header = true});
        writer.AppendRaw("<vornatel version_major=\"1\" version_minor=\"1\" product=\"vorn5pro\"");
        WriteAttribute(writer, "name", std::wstring_view(project.title.ToStdString()));
        writer.AppendRaw(">\n");
        WriteProjectNotes(project.info, writer);
        WriteProjectHelp(project.info, writer);
        WriteSettings(project, writer);
        writer.AppendRaw("</vornatel>\n");
        writer.Close();
        return std::string(writer.GetDocument());
    }

    bool WritePageFile(const CVX_VornPage& page)
    {
        const CVX_FilePath file = FileIn(folder_, PagePrefix, page.GetId());
        CVX_XmlWriter writer;
        if (!writer.Open(file, {.header = true, .brief = true}, true))
            return false;
        context.save_flags = WriteSnapshot;
        CVX_VornVtelV5::WritePage(page, writer);
        return writer.Close() && StartFlush(file.GetPath());
    }

    int pages_read = 0;

protected:
    void WritePage(const CVX_VornPage& page, CVX_XmlWriter& writer) override
    {
        writer.AppendRaw("<page");
        WriteAttribute(writer, "id", page.GetId());
        WriteAttribute(writer, "name", std::wstring_view(page.GetName()));
        writer.AppendRaw(" />\n");
    }

    bool ReadPage(CVX_VornPage& page, const CVX_XmlElement& element) override
    {
        int32_t id = 0;
        CVX_XmlReader reader(DocumentType::Refused);
        if (!ReadAttribute(element, "id", id) || !reader.Open(FileIn(folder_, PagePrefix, id)))
            return false;
        context.foreign_files = false; // the pictures are still where the program had them
        const CVX_XmlElement stored = CVX_XmlNodeList(reader.GetRoot()).Item(0);
        if (!stored || !CVX_VornVtelV5::ReadPage(page, stored))
            return false;
        ++pages_read;
        return true;
    }

    bool ReadImage(CVX_VornObjectImage& image, const CVX_XmlElement& element) override
    {
        const bool accepted = CVX_VornVtelV5::ReadImage(image, element);
        KeepFiles(image);
        return accepted;
    }

    bool ReadPatternFill(CVX_VornPatternFill& fill, const CVX_XmlElement& element) override
    {
        const bool accepted = CVX_VornVtelV5::ReadPatternFill(fill, element);
        KeepFiles(fill);
        return accepted;
    }

private:
    // Another project that is still to be recovered may show the same picture. The clean-up of the work folder takes
    // the files.
    static void KeepFiles(const PictureFiles& files)
    {
        static auto& kept = *new std::vector<std::shared_ptr<const void>>;
        kept.push_back(files.HoldFiles());
    }

    const std::wstring folder_;
};

void RemoveAll(const std::wstring& folder)
{
    std::error_code ignored;
    std::filesystem::remove_all(NativePath(folder), ignored);
}

} // namespace

CVX_FilePath GetUndoRoot()
{
    return GetTempFilePath(L"ru", true);
}

// Saving

void CVX_VornAutoSave::Init(const CVX_FilePath& project_folder)
{
    index_ = FileIn(project_folder.GetPath(), IndexPrefix, 0);
}

void CVX_VornAutoSave::NoteEdit(int32_t page_id)
{
    saved_pages_.erase(page_id);
    is_due_ = true;
}

bool CVX_VornAutoSave::Save(const CVX_VornProject& project, Scope scope)
{
    if (index_.IsEmpty())
        return false;
    if (IsWriting()) {
        writing_.Cancel();
        ForgetSaved();
    }
    NotePages(project, scope);
    failed_ = !WriteFiles(project);
    is_due_ = failed_;
    return !failed_;
}

void CVX_VornAutoSave::StartSave(const CVX_VornProject& project, Scope scope)
{
    if (index_.IsEmpty() || IsWriting())
        return;
    NotePages(project, scope);
    const auto write = [&](size_t, std::byte* is_written) { *is_written = std::byte(WriteFiles(project)); };
    if (!writing_.Start(1, 1, write)) {
        Save(project, scope);
        return;
    }
    for (const std::unique_ptr<CVX_VornPage>& page : project.Pages())
        saved_pages_.insert(page->GetId());
    saved_index_.clear();
    is_due_ = false;
}

bool CVX_VornAutoSave::IsWriting()
{
    if (!writing_.HasStarted() || !writing_.HasEnded())
        return writing_.HasStarted();
    const bool is_done = writing_.IsDone(0), is_written = is_done && *writing_.Results() != std::byte(0);
    writing_.Cancel();
    failed_ = is_done && !is_written;
    if (!is_written) {
        is_due_ = true;
        ForgetSaved();
    }
    return false;
}

void CVX_VornAutoSave::NotePages(const CVX_VornProject& project, Scope scope)
{
    for (const std::unique_ptr<CVX_VornPage>& page : project.Pages()) {
        if (scope == AllPages || page.get() == project.GetCurrentPage())
            NoteEdit(page->GetId());
    }
}

// Pages come first: what the index names is always there. A busy disk may take ten seconds for what it is to keep when
// the machine fails too; until then the program's own crash must find the files.
bool CVX_VornAutoSave::WriteFiles(const CVX_VornProject& project)
{
    SnapshotVtel snapshot(index_.GetFolder());
    for (const std::unique_ptr<CVX_VornPage>& page : project.Pages()) {
        if (!saved_pages_.contains(page->GetId()) && snapshot.WritePageFile(*page))
            saved_pages_.insert(page->GetId());
    }
    const std::string index = snapshot.DescribeProject(project);
    if (index != saved_index_)
        saved_index_ = ReplaceWorkFile(index_.GetPath(), index) ? index : "";
    return !saved_index_.empty() && std::ranges::all_of(project.Pages(), [this](const auto& page) {
        return saved_pages_.contains(page->GetId());
    });
}

void CVX_VornAutoSave::ForgetSaved()
{
    saved_pages_.clear();
    saved_index_.clear();
}

void CVX_VornAutoSave::Clear()
{
    writing_.Cancel();
    CVX_FilePathList files;
    index_.Delete();
    CVX_FilePath(index_.GetFolder()).ListFolder(files);
    for (const CVX_FilePath& file : files) {
        if (file.GetFileName().starts_with(PagePrefix))
            file.Delete();
    }
    ForgetSaved();
    is_due_ = failed_ = false;
}

// After a crash

bool CVX_VornAutoSave::FindFiles(CVX_FilePathList& indexes)
{
    const size_t old_count = indexes.size();
    CVX_FilePathList copies;
    GetUndoRoot().ListFolder(copies);
    for (const CVX_FilePath& copy : copies) {
        if (IsInstanceRunning(static_cast<int32_t>(std::wcstol(copy.GetFileName().c_str(), nullptr, 10))))
            continue;
        CVX_FilePathList projects;
        copy.ListFolder(projects);
        for (const CVX_FilePath& project : projects) {
            CVX_FilePathList files;
            project.ListFolder(files);
            const auto index = std::ranges::find_if(
                files, [](const CVX_FilePath& file) { return file.GetFileName().starts_with(IndexPrefix); });
            if (index != files.end())
                indexes.Add(*index);
            else
                RemoveAll(project.GetPath());
        }
        copy.RemoveFolder(); // unless something is left in it
    }
    return indexes.size() > old_count;
}

std::wstring ReadProjectName(const CVX_FilePath& index)
{
    CVX_XmlReader reader(DocumentType::Refused);
    std::wstring name;
    if (reader.Open(index))
        ReadAttribute(FindChild(reader.GetRoot(), "vornatel"), "name", name);
    std::ranges::replace(name, L'/', L'-');
    return name;
}

bool SaveBackupCopy(const CVX_FilePath& index, const CVX_FilePath& target)
{
    const CVX_FilePath folder(index.GetFolder());
    CVX_VornProject project;
    SnapshotVtel snapshot(folder.GetPath());
    if (!snapshot.Load(index, project, 0) || snapshot.pages_read == 0 ||
        !CVX_VornVtelV5().Save(target, project, PreviewFirstPage))
        return false;
    index.Delete();
    RemoveAll(folder.GetPath());
    CVX_FilePath(folder.GetFolder()).RemoveFolder();
    return true;
}
