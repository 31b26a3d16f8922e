#include "undo/project_action.h"

#include "document/project/page.h"
#include "formats/native/elements.h"
#include "foundation/xml/reader.h"
#include "undo/object_finder.h"
#include "undo/page_snapshot.h"
#include "undo/project_history.h"
#include "undo/undo_format.h"
#include "undo/undo_items.h"

#include <algorithm>

namespace {

uint64_t last_action_number = 0; // never starts again, or one action would write over another's files

constexpr std::wstring_view ItemsPrefix = L"cp_", PageBeforePrefix = L"_undo", PageAfterPrefix = L"_redo";

} // namespace

void SettleMatrices(const CVX_VornProject& project)
{
    for (const auto& page : project.Pages()) {
        for (const ObjectPtr& layer : page->Root().Children())
            layer->PushMatrixToChildren();
    }
}

CVX_UndoAction_Vorn::CVX_UndoAction_Vorn(CVX_VornProject& project, std::wstring_view label, int32_t action_kind)
    : kind(action_kind), project_(project), folder_(HistoryOf(project).GetUndoFolder()), number_(++last_action_number)
{
    name = std::wstring(label);
}

CVX_UndoAction_Vorn::~CVX_UndoAction_Vorn()
{
    for (const std::wstring_view prefix : {ItemsPrefix, PageBeforePrefix, PageAfterPrefix})
        GetFile(prefix).Delete();
}

CVX_FilePath CVX_UndoAction_Vorn::GetFile(std::wstring_view prefix) const
{
    CVX_FilePath file;
    file.CombineFolder(std::wstring(prefix) + std::to_wstring(number_), folder_);
    return file;
}

void CVX_UndoAction_Vorn::ClearItems()
{
    items_.clear();
}

void CVX_UndoAction_Vorn::NoteEdits() const
{
    for (const int32_t id : edited_pages_)
        HistoryOf(project_).autosave.NoteEdit(id);
}

// Recording

void CVX_UndoAction_Vorn::SaveBeforeState(UndoMode mode)
{
    mode_ = mode;
    SettleMatrices(project_);
    for (const auto& page : project_.Pages())
        selections_before_[page->GetId()] = RecordSelection(*page);
    const CVX_VornPage* current = project_.GetCurrentPage();
    snapshot_page_ = current ? current->GetId() : -1;
    if (SavesWholePage() && current)
        page_before_ = std::make_unique<PageSnapshot>(*current, pictures_);
}

void CVX_UndoAction_Vorn::AddItem(std::unique_ptr<CVX_UndoActionItem_Vorn> item)
{
    if (!item)
        return;
    edited_pages_.insert(item->page_id);
    items_.push_back(std::move(item));
}

void CVX_UndoAction_Vorn::Commit()
{
    Store(ItemsPrefix, {.header = true, .exact = true, .brief = true}, [this](CVX_XmlWriter& out) { WriteItems(out); });
    ClearItems();
}

void CVX_UndoAction_Vorn::SaveAfterState(UndoMode mode)
{
    mode_ = mode;
    if (SavesWholePage())
        StorePage();
}

void CVX_UndoAction_Vorn::OnAdded()
{
    ClearItems();
    selections_before_.clear();
    NoteEdits();
}

// What edits tell

void CVX_UndoAction_Vorn::ObjectAdded(CVX_VornObject& object)
{
    AddItem(std::make_unique<CVX_UndoActionItem_Vorn_AddLayer>(object));
}

void CVX_UndoAction_Vorn::DeleteObject(CVX_VornObject& object)
{
    AddItem(std::make_unique<CVX_UndoActionItem_Vorn_DeleteLayer>(object));
}

void CVX_UndoAction_Vorn::ObjectTransformed(CVX_VornObject& object)
{
    AddItem(std::make_unique<CVX_UndoActionItem_Vorn_EditObjectTransform>(object));
}

void CVX_UndoAction_Vorn::AppearanceChanges(CVX_VornObject& object)
{
    AddItem(std::make_unique<CVX_UndoActionItem_Vorn_EditObjectAppearance>(object));
}

void CVX_UndoAction_Vorn::PropertyChanges(CVX_VornObject& object, Property property)
{
    AddItem(std::make_unique<CVX_UndoActionItem_Vorn_EditObjectAppearanceSimple>(object, property));
}

void CVX_UndoAction_Vorn::GlyphAdded(CVX_VornObject& glyph)
{
    AddItem(std::make_unique<CVX_UndoActionItem_Vorn_AddGlyph>(glyph));
}

void CVX_UndoAction_Vorn::DeleteGlyph(CVX_VornObject& glyph)
{
    AddItem(std::make_unique<CVX_UndoActionItem_Vorn_DeleteGlyph>(glyph));
}

void CVX_UndoAction_Vorn::TextChanges(CVX_VornObject& text)
{
    AddItem(std::make_unique<CVX_UndoActionItem_Vorn_EditText>(text));
}

void CVX_UndoAction_Vorn::ArchTextChanges(CVX_VornObject& text)
{
    AddItem(std::make_unique<CVX_UndoActionItem_Vorn_EditTextArchProperties>(text));
}

void CVX_UndoAction_Vorn::PageAdded(CVX_VornPage& page)
{
    AddItem(std::make_unique<CVX_UndoActionItem_Vorn_AddPage>(page));
}

void CVX_UndoAction_Vorn::PageDeleted(std::unique_ptr<CVX_VornPage> page, int index)
{
    AddItem(std::make_unique<CVX_UndoActionItem_Vorn_DeletePage>(std::move(page), index));
}

// Writing

CVX_UndoAction_Vorn::Selection CVX_UndoAction_Vorn::RecordSelection(const CVX_VornPage& page) const
{
    Selection selection{{}, page.selection.text_cursor};
    for (CVX_VornObject* object : page.selection.Objects()) {
        HistoryOf(project_).GetFinder().Remember(*object);
        selection.ids.push_back(object->GetId());
    }
    return selection;
}

void CVX_UndoAction_Vorn::WriteSelections(CVX_XmlWriter& writer) const
{
    const auto write = [&](const char* element, int32_t page_id, const Selection& selection) {
        writer.AppendRaw("<").AppendRaw(element);
        WriteAttribute(writer, "pg", page_id);
        WriteAttribute(writer, "txt_cursor", selection.text_cursor);
        writer.AppendRaw(">\n");
        for (const int32_t id : selection.ids)
            writer.AppendRaw("<select id=\"").AppendInt(id).AppendRaw("\" />\n");
        writer.AppendRaw("</").AppendRaw(element).AppendRaw(">\n");
    };
    std::set<int32_t> written;
    for (auto item = items_.rbegin(); item != items_.rend(); ++item) {
        const int32_t id = (*item)->page_id;
        const CVX_VornPage* page = project_.FindPageById(id);
        if (!page || (*item)->type == UndoItemType::AddGlyph || !written.insert(id).second)
            continue;
        const auto before = selections_before_.find(id);
        write("select0", id, before != selections_before_.end() ? before->second : Selection());
        write("select1", id, RecordSelection(*page));
    }
}

void CVX_UndoAction_Vorn::WriteItems(CVX_XmlWriter& writer)
{
    UndoFormat format(project_, pictures_);
    writer.AppendRaw("<vorn_undo>\n");
    WriteSelections(writer);
    for (auto item = items_.rbegin(); item != items_.rend(); ++item)
        has_effect_ |= (*item)->Write(writer, format);
    writer.AppendRaw("</vorn_undo>\n");
}

void CVX_UndoAction_Vorn::StorePage()
{
    const CVX_VornPage* page = project_.FindPageById(snapshot_page_);
    if (!page || !page_before_)
        return;
    edited_pages_.insert(snapshot_page_);
    const PageSnapshot after(*page, pictures_);
    has_effect_ = !after.HasSameContent(*page_before_);
    const auto store = [this](std::wstring_view prefix, const PageSnapshot& side, const PageSnapshot& other) {
        Store(prefix, {.brief = true}, [&](CVX_XmlWriter& out) { side.WriteDocument(out, other); });
    };
    store(PageBeforePrefix, *page_before_, after);
    store(PageAfterPrefix, after, *page_before_);
    page_before_ = nullptr;
}

void CVX_UndoAction_Vorn::Store(std::wstring_view prefix, const CVX_XmlWriterOptions& options,
                                const std::function<void(CVX_XmlWriter&)>& write)
{
    CVX_XmlWriter file;
    if (file.Open(GetFile(prefix), options, true))
        write(file);
    if (file.Close()) {
        kept_.erase(std::wstring(prefix));
        return;
    }
    CVX_XmlWriterMemory memory;
    memory.Open(options);
    write(memory);
    memory.Close();
    kept_[std::wstring(prefix)] = memory.GetDocument();
}

std::string CVX_UndoAction_Vorn::Load(std::wstring_view prefix) const
{
    const auto kept = kept_.find(prefix);
    return kept != kept_.end() ? kept->second : ReadWholeFile(GetFile(prefix).GetPath()).value_or("");
}

// Replaying

bool CVX_UndoAction_Vorn::Undo()
{
    if (page_before_) // the edit is taken back without having become a step
        StorePage();
    NoteEdits();
    return SavesWholePage() ? RestoreSide(PageBeforePrefix) : ApplyItems(false);
}

bool CVX_UndoAction_Vorn::Redo()
{
    NoteEdits();
    return SavesWholePage() ? RestoreSide(PageAfterPrefix) : ApplyItems(true);
}

static std::unique_ptr<CVX_UndoActionItem_Vorn> ReadItem(const CVX_XmlElement& element, UndoFormat& format)
{
    auto item = NewUndoItem(static_cast<UndoItemType>(ReadId(element, "t")));
    if (!item)
        return nullptr;
    item->page_id = ReadId(element, "pg");
    return item->Read(element, format) ? std::move(item) : nullptr;
}

bool CVX_UndoAction_Vorn::ApplyItems(bool redo)
{
    ClearItems();
    CVX_XmlReader reader;
    const CVX_XmlElement list =
        reader.OpenOwn(Load(ItemsPrefix)) ? FindChild(reader.GetRoot(), "vorn_undo") : CVX_XmlElement();
    if (!list)
        return false;

    UndoFormat format(project_, pictures_, redo);
    std::vector<std::unique_ptr<CVX_UndoActionItem_Vorn>> items; // the last of the edit first
    std::vector<CVX_XmlElement> selections;
    for (const CVX_XmlElement& element : CVX_XmlNodeList(list)) {
        if (element.IsNamed(redo ? "select1" : "select0"))
            selections.push_back(element);
        else if (element.IsNamed("item") && !items.emplace_back(ReadItem(element, format)))
            return false;
    }

    if (CVX_VornPage* page = items.empty() ? nullptr : project_.FindPageById(items.front()->page_id))
        project_.SetCurrentPage(page); // typed letters record no selection
    for (const CVX_XmlElement& selection : selections) {
        if (CVX_VornPage* page = project_.FindPageById(ReadId(selection, "pg"))) {
            project_.SetCurrentPage(page);
            page->selection.Clear();
        }
    }
    format.finder.BeginReplay();
    if (redo)
        std::ranges::reverse(items);
    for (const auto& item : items)
        redo ? item->Redo(format) : item->Undo(format);
    for (const CVX_XmlElement& selection : selections) {
        if (CVX_VornPage* page = project_.FindPageById(ReadId(selection, "pg"))) // pages may have come and gone
            RestoreSelection(*page, selection, format.finder);
    }
    return true;
}

bool CVX_UndoAction_Vorn::RestoreSide(std::wstring_view prefix)
{
    CVX_VornPage* page = project_.FindPageById(snapshot_page_);
    if (!page || !RestorePage(*page, Load(prefix), pictures_))
        return false;
    project_.SetCurrentPage(page); // who has turned to another one sees what changes
    return true;
}
