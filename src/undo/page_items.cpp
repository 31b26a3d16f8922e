// Items for the pages of a project.
#include "document/project/page.h"
#include "document/project/project.h"
#include "formats/native/elements.h"
#include "undo/project_history.h"
#include "undo/undo_format.h"
#include "undo/undo_items.h"

static int IndexOfPage(const CVX_VornProject& project, int32_t id)
{
    const auto& pages = project.Pages();
    const auto found = std::ranges::find(pages, id, &CVX_VornPage::GetId);
    return found != pages.end() ? static_cast<int>(found - pages.begin()) : -1;
}

// Pages that come and go

CVX_UndoActionItem_Vorn_AddPage::CVX_UndoActionItem_Vorn_AddPage() : CVX_UndoActionItem_Vorn(UndoItemType::AddPage) {}

CVX_UndoActionItem_Vorn_AddPage::CVX_UndoActionItem_Vorn_AddPage(CVX_VornPage& page) : CVX_UndoActionItem_Vorn_AddPage()
{
    page_id = page.GetId();
    index_ = IndexOfPage(page.GetProject(), page_id);
}

CVX_UndoActionItem_Vorn_AddPage::~CVX_UndoActionItem_Vorn_AddPage() = default;

CVX_UndoActionItem_Vorn_DeletePage::CVX_UndoActionItem_Vorn_DeletePage(std::unique_ptr<CVX_VornPage> page, int index)
    : CVX_UndoActionItem_Vorn_DeletePage()
{
    page_id = page->GetId();
    index_ = index;
    page->GetProject().tool_state.ForgetObject(page->Root());
    held_ = std::move(page);
}

bool CVX_UndoActionItem_Vorn_AddPage::Write(CVX_XmlWriter& writer, UndoFormat& format) const
{
    const CVX_VornPage* page = held_ ? held_.get() : format.project.FindPageById(page_id);
    if (!page)
        return false;
    StartElement(writer);
    WriteAttribute(writer, "i", index_);
    writer.AppendRaw(">\n");
    format.WritePage(*page, writer);
    writer.AppendRaw("</item>\n");
    return true;
}

bool CVX_UndoActionItem_Vorn_AddPage::Read(const CVX_XmlElement& element, UndoFormat& format)
{
    index_ = ReadId(element, "i");
    const CVX_XmlElement page = FindChild(element, "page");
    if (!page || format.redo != (type == UndoItemType::AddPage)) // to remove it, its id is enough
        return true;
    held_ = format.ReadNewPage(page);
    return held_ != nullptr;
}

// By its id: the user may have dragged it elsewhere, which is no action.
void CVX_UndoActionItem_Vorn_AddPage::RemovePage(UndoFormat& format) const
{
    std::unique_ptr<CVX_VornPage> page = format.project.DetachPage(IndexOfPage(format.project, page_id));
    if (!page)
        return;
    page->ResetRoot();
    HistoryOf(format.project).removed_pages[page_id] = std::move(page);
}

void CVX_UndoActionItem_Vorn_AddPage::RestorePage(UndoFormat& format)
{
    if (!held_ || format.project.FindPageById(page_id))
        return;
    CVX_VornPage& page = format.project.InsertPage(std::move(held_), index_ < 0 ? INT32_MAX : index_);
    if (const auto removed = HistoryOf(format.project).removed_pages.extract(page_id)) {
        CVX_VornPage& before = *removed.mapped();
        page.guidelines = std::move(before.guidelines);
        page.guidelines_shown = before.guidelines_shown;
        page.tiling = before.tiling;
        page.SetCanvas(std::move(before.background[CVX_VornPage::Canvas]));
        page.ShowCanvas(before.IsCanvasShown());
        page.printed_marks = before.printed_marks;
        page.printed_objects = before.printed_objects;
    }
    format.project.SetCurrentPage(&page);
    ++ObjectChangeCounter;
}

// Name and color

CVX_UndoActionItem_Vorn_EditPage::CVX_UndoActionItem_Vorn_EditPage(const CVX_VornPage& page)
    : CVX_UndoActionItem_Vorn(UndoItemType::EditPage), name_(page.GetName().ToStdString()), color_(page.GetColor())
{
    page_id = page.GetId();
}

bool CVX_UndoActionItem_Vorn_EditPage::Write(CVX_XmlWriter& writer, UndoFormat& format) const
{
    const CVX_VornPage* page = format.project.FindPageById(page_id);
    if (!page)
        return false;
    const auto write = [&](const char* element, std::wstring_view name, const CVX_VornColor& color) {
        writer.AppendRaw("<").AppendRaw(element);
        WriteAttribute(writer, "name", name);
        WriteColorText(writer, "color", color);
        writer.AppendRaw(" />\n");
    };
    StartElement(writer);
    writer.AppendRaw(" i=\"-1\">\n");
    write("attr0", name_, color_);
    write("attr1", page->GetName(), page->GetColor());
    writer.AppendRaw("</item>\n");
    return name_ != page->GetName().ToStdString() || !color_.Equals(page->GetColor());
}

bool CVX_UndoActionItem_Vorn_EditPage::Read(const CVX_XmlElement& element, UndoFormat& format)
{
    if (const CVX_XmlElement state = format.GetWantedState(element)) {
        ReadAttribute(state, "name", name_);
        ReadColorText(state, "color", color_);
    }
    return true;
}

void CVX_UndoActionItem_Vorn_EditPage::Undo(UndoFormat& format)
{
    if (CVX_VornPage* page = format.project.FindPageById(page_id)) {
        page->SetName(name_);
        page->SetColor(color_);
    }
}

PageMarksItem::PageMarksItem(const CVX_VornPage& page)
    : CVX_UndoActionItem_Vorn(UndoItemType::EditPageMarks), mode_(static_cast<int32_t>(page.regmark_mode)),
      margins_(page.regmark_margins)
{
    page_id = page.GetId();
}

bool PageMarksItem::Write(CVX_XmlWriter& writer, UndoFormat& format) const
{
    const CVX_VornPage* page = format.project.FindPageById(page_id);
    if (!page)
        return false;
    const auto write = [&](const char* element, const PageMarksItem& state) {
        writer.AppendRaw("<").AppendRaw(element);
        WriteAttribute(writer, "mode", state.mode_);
        WriteAttribute(writer, "l", state.margins_.left);
        WriteAttribute(writer, "t", state.margins_.top);
        WriteAttribute(writer, "r", state.margins_.right);
        WriteAttribute(writer, "b", state.margins_.bottom);
        writer.AppendRaw(" />\n");
    };
    StartElement(writer);
    writer.AppendRaw(">\n");
    const PageMarksItem now(*page);
    write("attr0", *this);
    write("attr1", now);
    writer.AppendRaw("</item>\n");
    return mode_ != now.mode_ || !(margins_ == now.margins_);
}

bool PageMarksItem::Read(const CVX_XmlElement& element, UndoFormat& format)
{
    const CVX_XmlElement state = format.GetWantedState(element);
    return state && ReadAttribute(state, "mode", mode_) && ReadAttribute(state, "l", margins_.left) &&
           ReadAttribute(state, "t", margins_.top) && ReadAttribute(state, "r", margins_.right) &&
           ReadAttribute(state, "b", margins_.bottom);
}

void PageMarksItem::Undo(UndoFormat& format)
{
    if (CVX_VornPage* page = format.project.FindPageById(page_id)) {
        page->regmark_mode = static_cast<RegMarkMode>(mode_);
        page->regmark_margins = margins_;
    }
}
