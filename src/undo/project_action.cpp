#include "undo/project_action.h"

#include "document/project/page.h"
#include "document/text/text.h"
#include "formats/native/elements.h"
#include "foundation/xml/reader.h"
#include "undo/object_finder.h"
#include "undo/project_history.h"
#include "undo/undo_format.h"
#include "undo/undo_items.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace {

uint64_t last_action_number = 0; // never starts again, or one action would write over another's files

constexpr CVX_XmlWriterOptions UndoFileOptions = {.header = true, .exact = true};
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
    for (const int32_t id : edited_pages_) {
        if (const CVX_VornPage* page = project_.FindPageById(id))
            HistoryOf(project_).autosave.NoteEdit(*page);
    }
}

// Recording

void CVX_UndoAction_Vorn::SaveBeforeState(UndoMode mode)
{
    mode_ = mode;
    for (const auto& page : project_.Pages())
        selections_before_[page->GetId()] = RecordSelection(*page);
    const CVX_VornPage* current = project_.GetCurrentPage();
    snapshot_page_ = current ? current->GetId() : -1;
    if (SavesWholePage())
        page_before_ = WritePage(PageBeforePrefix);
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
    WriteItems();
    ClearItems();
}

void CVX_UndoAction_Vorn::SaveAfterState(UndoMode mode)
{
    mode_ = mode;
    if (SavesWholePage())
        has_effect_ = WritePage(PageAfterPrefix) != page_before_;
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

void CVX_UndoAction_Vorn::WriteItems()
{
    CVX_XmlWriterMemory writer;
    writer.Open(UndoFileOptions);
    UndoFormat format(project_, pictures_);
    writer.AppendRaw("<vorn_undo>\n");
    WriteSelections(writer);
    for (auto item = items_.rbegin(); item != items_.rend(); ++item)
        has_effect_ |= (*item)->Write(writer, format);
    writer.AppendRaw("</vorn_undo>\n");
    writer.Close();
    Store(ItemsPrefix, writer.GetDocument());
}

static size_t HashWithoutSelection(std::string_view page)
{
    const size_t from = std::min(page.find("<selection>"), page.size());
    const size_t to = std::min(page.find("</selection>", from), page.size());
    const std::hash<std::string_view> hash;
    return hash(page.substr(0, from)) ^ (hash(page.substr(to)) << 1);
}

size_t CVX_UndoAction_Vorn::WritePage(std::wstring_view prefix)
{
    CVX_XmlWriterMemory writer;
    writer.Open(UndoFileOptions);
    if (const CVX_VornPage* page = project_.FindPageById(snapshot_page_)) {
        edited_pages_.insert(snapshot_page_);
        writer.AppendRaw("<vorn_undo_page pg=\"").AppendInt(snapshot_page_).AppendRaw("\" >\n");
        UndoFormat(project_, pictures_).WritePage(*page, writer);
        writer.AppendRaw("</vorn_undo_page>\n");
    }
    writer.Close();
    Store(prefix, writer.GetDocument());
    return HashWithoutSelection(writer.GetDocument());
}

void CVX_UndoAction_Vorn::Store(std::wstring_view prefix, std::string_view document)
{
    FileReplacement file(GetFile(prefix).GetPath());
    file.SkipFlush(); // no use after a crash
    if (file.Write(document) && file.Commit())
        kept_.erase(std::wstring(prefix));
    else
        kept_[std::wstring(prefix)] = document;
}

std::string CVX_UndoAction_Vorn::Load(std::wstring_view prefix) const
{
    const auto kept = kept_.find(prefix);
    return kept != kept_.end() ? kept->second : ReadWholeFile(GetFile(prefix).GetPath()).value_or("");
}

// Replaying

bool CVX_UndoAction_Vorn::Undo()
{
    NoteEdits();
    return SavesWholePage() ? RestorePage(PageBeforePrefix, PageAfterPrefix) : ApplyItems(false);
}

bool CVX_UndoAction_Vorn::Redo()
{
    NoteEdits();
    return SavesWholePage() ? RestorePage(PageAfterPrefix, PageBeforePrefix) : ApplyItems(true);
}

static std::unique_ptr<CVX_UndoActionItem_Vorn> ReadItem(const CVX_XmlElement& element, UndoFormat& format)
{
    auto item = NewUndoItem(static_cast<UndoItemType>(ReadId(element, "t")));
    if (!item)
        return nullptr;
    item->page_id = ReadId(element, "pg");
    return item->Read(element, format) ? std::move(item) : nullptr;
}

static void RestoreSelection(CVX_VornPage& page, const CVX_XmlElement& element, ObjectFinder& finder)
{
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("select"))
            page.selection.AddObject(finder.Find(page, ReadId(child, "id")), false, true); // a hidden one too
    }
    CVX_VornObjectGroupText* text = page.selection.GetSingleText();
    page.selection.text_cursor = text && ReadFlag(element, "txt_cursor").value_or(false);
    if (page.selection.text_cursor)
        text->editing = true;
}

bool CVX_UndoAction_Vorn::ApplyItems(bool redo)
{
    ClearItems();
    CVX_XmlReader reader;
    const CVX_XmlElement list =
        reader.OpenMemory(Load(ItemsPrefix)) ? FindChild(reader.GetRoot(), "vorn_undo") : CVX_XmlElement();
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

// The page itself stays, since windows know it; and what no step changes: its guidelines, tiles and mat template.
// `layers` has the ids of all, back to front: those that were read, and those that stay as they are.
static void TakeOverPage(CVX_VornPage& page, CVX_VornPage& read, const std::vector<int32_t>& layers,
                         const std::unordered_set<int32_t>& staying)
{
    read.selection.Clear();
    page.selection.Clear();
    page.selection.nodes.Clear();
    page.selection.text_cursor = false;
    CVX_VornObject& root = page.Root();
    page.GetProject().tool_data.ForgetObject(root);
    root.RemoveChildren([&](const CVX_VornObject& layer) { return !staying.contains(layer.GetId()); });
    for (ObjectPtr& layer : read.Root().DetachAllChildren())
        root.AddChild(std::move(layer));

    std::unordered_map<int32_t, int> places;
    for (const int32_t id : layers)
        places.emplace(id, static_cast<int>(places.size()));
    std::vector<CVX_VornObject::ChildPlace> order;
    for (const ObjectPtr& layer : root.Children())
        order.emplace_back(layer.get(), places[layer->GetId()]);
    root.PlaceChildren(std::move(order));

    page.SetName(read.GetName());
    page.SetColor(read.GetColor());
    page.regmark_mode = read.regmark_mode;
    if (read.regmark_mode == RegMarkMode::Margins)
        page.regmark_margins = read.regmark_margins;
    if (read.regmark_mode == RegMarkMode::Corners)
        page.regmark_corners = read.regmark_corners;
}

// Layers that are the same on both sides of the edit stay: only the others are read and drawn anew.
bool CVX_UndoAction_Vorn::RestorePage(std::wstring_view wanted, std::wstring_view present)
{
    CVX_VornPage* page = project_.FindPageById(snapshot_page_);
    const std::string wanted_text = Load(wanted), present_text = Load(present);
    const PageParts parts(wanted_text), present_parts(present_text);
    if (!page || parts.tail.empty())
        return false;
    std::unordered_map<int32_t, std::string_view> there;
    for (const auto& [id, text] : present_parts.layers)
        there.emplace(id, text);
    std::unordered_set<int32_t> on_page, staying;
    for (const ObjectPtr& layer : page->Root().Children())
        on_page.insert(layer->GetId());

    std::string document(parts.head);
    std::vector<int32_t> layers;
    for (const auto& [id, text] : parts.layers) {
        layers.push_back(id);
        if (const auto same = there.find(id); same != there.end() && same->second == text && on_page.contains(id))
            staying.insert(id);
        else
            document += text;
    }
    document += parts.tail;

    CVX_XmlReader reader;
    const CVX_XmlElement snapshot =
        reader.OpenMemory(document) ? FindChild(reader.GetRoot(), "vorn_undo_page") : CVX_XmlElement();
    const CVX_XmlElement element = FindChild(snapshot, "page");
    UndoFormat format(project_, pictures_);
    const std::unique_ptr<CVX_VornPage> read = element ? format.ReadNewPage(element) : nullptr;
    if (!read)
        return false;
    TakeOverPage(*page, *read, layers, staying);
    format.finder.BeginReplay();
    RestoreSelection(*page, FindChild(element, "selection"), format.finder);
    return true;
}
