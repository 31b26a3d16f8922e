#include "ui/workspace/workspace.h"

#include "document/objects/drawing.h"
#include "document/objects/object_tree.h"
#include "document/text/glyph_attributes.h"
#include "document/text/text.h"
#include "foundation/settings/preferences.h"
#include "platform/system/cancel.h"
#include "platform/system/long_work.h"
#include "resources/strings/main_window.h"
#include "ui/toolkit/controls/edit_box.h"
#include "ui/toolkit/progress_hud.h"
#include "ui/workspace/edit_scope.h"
#include "undo/project_action.h"
#include "undo/project_history.h"
#include "undo/undo_items.h"

#include <algorithm>
#include <utility>

CVX_VornWorkspaceUI::CVX_VornWorkspaceUI() : data_list_(CVX_VornDataList::Create())
{
    DoLongWork = [this](const std::function<void()>& work) {
        return IsUserInterfaceThread() ? WorkOnDocuments(work, *this) : DoAtOnce(work);
    };
}

CVX_VornWorkspaceUI::~CVX_VornWorkspaceUI()
{
    DoLongWork = DoAtOnce;
}

// ---- What is open ----

CVX_VornPage* CVX_VornWorkspaceUI::GetCurrentPage() const
{
    const CVX_VornProject* project = GetCurrentProject();
    return project ? project->GetCurrentPage() : nullptr;
}

CVX_VornSelection* CVX_VornWorkspaceUI::GetSelection() const
{
    CVX_VornPage* page = GetCurrentPage();
    return page ? &page->selection : nullptr;
}

int CVX_VornWorkspaceUI::GetSelectionCount() const
{
    const CVX_VornSelection* selection = GetSelection();
    return selection ? static_cast<int>(selection->Objects().size()) : 0;
}

MatUnits CVX_VornWorkspaceUI::GetUnits() const
{
    const CVX_VornProject* project = GetCurrentProject();
    return project ? project->mat_units : GetPreferences().last_mat_units;
}

void CVX_VornWorkspaceUI::ClearRecentList()
{
    GetPreferences().recent_projects.clear();
    GetPreferences().recent_projects.Save();
    Notify(Change::RecentProjects);
}

// ---- Changes ----

ChangeWatch::ChangeWatch(CVX_VornWorkspaceUI& workspace, Changes wanted, std::function<void(Changes)> handler)
    : workspace_(workspace), wanted_(wanted), handler_(std::move(handler))
{
    workspace_.watches_.push_back(this);
}

ChangeWatch::~ChangeWatch()
{
    std::erase(workspace_.watches_, this);
}

void CVX_VornWorkspaceUI::Notify(Changes changes)
{
    if (changes.Has(Change::Project)) {
        changes |= Change::Projects | Change::Pages | Change::Page | Change::History | Change::Tool | Change::Zoom |
                   Change::Mat | Change::Units | Change::FontLists;
    }
    if (changes.Has(Change::Page))
        changes |= Change::Objects | Change::Selection;
    pending_changes_ |= changes;
    if (changes_posted_ || !HasWindow())
        return;
    changes_posted_ = true;
    Later([this] {
        changes_posted_ = false;
        DeliverChanges();
    });
}

void CVX_VornWorkspaceUI::DeliverChanges()
{
    const Changes changes = std::exchange(pending_changes_, {});
    for (ChangeWatch* watch : std::vector(watches_)) {
        // A handler may end watches, its own too.
        if (std::ranges::count(watches_, watch) && changes.Has(watch->wanted_))
            std::function(watch->handler_)(changes);
    }
}

void CVX_VornWorkspaceUI::UpdateTextObjects()
{
    RefreshFontLists();
    RedrawOverlays();
    Notify(Change::Objects | Change::Selection | Change::SelectionAnnounced);
    CVX_VornPage* page = GetCurrentPage();
    if (!page || !page->selection.IsAllText())
        return;
    if (const std::optional<CVX_GlyphAttributes> attributes = CollectGlyphAttributes(page->selection.Objects()))
        ShowGlyphAttributes(*attributes);
}

// A text keeps its look while it is edited, also when it is empty. Then it goes with the step that emptied it; but a
// new step would end redo.
void CVX_VornWorkspaceUI::RemoveEmptyTexts()
{
    if (const CVX_VornProject* project = GetCurrentProject(); !project || HistoryOf(*project).GetRedoAction())
        return;
    EditScope edit{*this, text::DeleteText, Record::Items};
    if (!edit || !edit.Selection().DeleteEmptyTexts(edit.Page(), edit.Undo()))
        return;
    edit.Action()->continues = true;
    edit.MarkChanged();
}

// ---- Long work on documents ----

bool CVX_VornWorkspaceUI::WorkOnDocuments(const std::function<void()>& work, CVX_Window owner, ProgressOptions options)
{
    PrepareForEdit();
    DeliverChanges();
    documents_in_work_ = true;
    const auto windows = GetTopLevelWindows(); // each may show something of the documents
    for (CVX_Window window : windows)
        window.Freeze(true);
    stops_work_ = false;
    options.parent = owner;
    const bool is_whole = RunWorker(options, [&] {
        const CancelScope scope([&, asked = GetCancelQuestion()] { return stops_work_ || asked(); });
        work();
        if (const CVX_VornPage* page = GetCurrentPage(); page && !IsCancelled())
            page->Root().GetBounds(); // which makes the shadows that drawing would wait for
    });
    for (CVX_Window window : windows)
        window.Freeze(false);
    documents_in_work_ = false;
    return is_whole && !stops_work_;
}

bool CVX_VornWorkspaceUI::StopWork()
{
    stops_work_ = documents_in_work_;
    return documents_in_work_;
}

// ---- Editing ----

std::unique_ptr<CVX_UndoAction_Vorn> CVX_VornWorkspaceUI::BeginUndoAction(std::wstring_view name, int kind)
{
    PrepareForEdit();
    CVX_VornProject* project = GetCurrentProject();
    return project ? std::make_unique<CVX_UndoAction_Vorn>(*project, name, kind) : nullptr;
}

void CVX_VornWorkspaceUI::CommitUndoAction(std::unique_ptr<CVX_UndoAction_Vorn> action)
{
    CVX_VornProject* project = GetCurrentProject();
    if (!project || !action)
        return;
    HistoryOf(*project).Add(std::move(action));
    Notify(Change::History);
}

// From the start on to the right, then by rows below. Where all is taken, things come to lie on others.
Point CVX_VornWorkspaceUI::FindFreePlace(Point size)
{
    constexpr double gap = 0.25, K = InternalUnitsFactor;
    double width = 0, height = 0;
    GetCurrentProject()->GetDisplayedMatSize(width, height);
    Point start = GetPlacementPoint();
    start = {std::clamp(start.x, 0.0, std::max(width - size.x, 0.0)),
             std::clamp(start.y, 0.0, std::max(height - size.y, 0.0))};
    for (Point place = start; place.y + size.y <= height; place = {start.x, place.y + gap}) {
        while (place.x + size.x <= width && IsDocumentPointVisible(place + size / 2)) {
            const Bounds room = {place.x * K, place.y * K, (place.x + size.x) * K, (place.y + size.y) * K};
            const auto& layers = GetCurrentPage()->Root().Children();
            const auto taken =
                std::ranges::find_if(layers, [&](const ObjectPtr& layer) { return layer->GetBounds().Overlaps(room); });
            if (taken == layers.end())
                return place;
            place.x = (*taken)->GetBounds().right / K + gap;
        }
    }
    return start;
}

void CVX_VornWorkspaceUI::PlaceObject(CVX_VornObject& object, Flags<AddFlag> flags, Point point)
{
    if (flags.Has(AddFlag::AtOrigin)) {
        object.SetPosition(0, 0);
    } else if (flags.Has(AddFlag::InView)) {
        const Point place = FindFreePlace({object.GetWidth(), object.GetHeight()});
        object.SetPosition(place.x, place.y);
    } else if (flags.Has(AddFlag::AtPoint | AddFlag::BesideLast)) {
        if (flags.Has(AddFlag::AtPoint))
            row_end_ = point;
        object.SetPosition(row_end_.x, row_end_.y);
        row_end_.x += object.GetWidth();
    } else {
        return;
    }
    object.RebuildEffects();
}

CVX_VornObject* CVX_VornWorkspaceUI::AddObject(ObjectPtr object, Flags<AddFlag> flags, double x, double y)
{
    CVX_VornPage* page = GetCurrentPage();
    if (!page || !object)
        return nullptr;
    if (flags.Has(AddFlag::PrintAndCut))
        object->SetCutDrawType(CutDrawType::PrintCutCut);
    PlaceObject(*object, flags, {x, y});

    std::optional<EditScope> edit;
    if (!flags.Has(AddFlag::NoUndo))
        edit.emplace(*this, text::AddShape, Record::Items);
    CVX_VornObject* added = object.get();
    if (!page->AddObject(std::move(object), true, edit ? edit->Undo() : nullptr))
        return nullptr;
    page->selection.Clear();
    page->selection.AddObject(added);
    GetFontLibrary().RegisterObjectFonts(*added);
    if (edit)
        edit->CommitWithoutRedraw();

    RedrawArea(GetInkBounds(*added));
    if (!flags.Has(AddFlag::NoRedraw))
        UpdateTextObjects();
    return added;
}

CVX_VornObject* CVX_VornWorkspaceUI::AddCopy(const CVX_VornObject& object, Flags<AddFlag> flags, double x, double y)
{
    ObjectPtr copy = object.Clone();
    copy->RefreshGeometry(0);
    copy->RebuildEffects();
    return AddObject(std::move(copy), flags, x, y);
}

ObjectLinks CVX_VornWorkspaceUI::TakeSelection()
{
    CVX_VornSelection* selection = GetSelection();
    if (!selection)
        return {};
    selection->TakeTextsAlong();
    ObjectLinks objects = selection->Objects();
    selection->Clear();
    selection->nodes.Clear();
    RedrawOverlays();
    Notify(Change::Objects | Change::Selection);
    return objects;
}

bool CVX_VornWorkspaceUI::DeleteSelection(TextId name_id)
{
    EditScope edit{*this, name_id, Record::Items};
    if (!edit)
        return false;
    CVX_VornPage& page = edit.Page();
    const auto has_drawing = [&] { return FindObjectById(page.Root(), page.regmark_drawing) != nullptr; };
    const bool has_margins = page.regmark_mode == RegMarkMode::Margins, had_drawing = has_margins && has_drawing();
    page.DeleteSelected(&GetFontLibrary(), edit.Undo());
    if (has_margins && (page.Root().IsEmpty() || had_drawing != has_drawing())) {
        edit.Action()->AddItem(std::make_unique<PageMarksItem>(page));
        page.regmark_mode = RegMarkMode::None; // the margins were those of the drawing
    }
    return true;
}

void CVX_VornWorkspaceUI::DeleteSelectionAndRefresh()
{
    if (DeleteSelection(text::DeleteShape))
        UpdateTextObjects();
}

bool CVX_VornWorkspaceUI::SelectNextObject(int direction)
{
    CVX_VornPage* page = GetCurrentPage();
    if (page && page->SelectNextObject(direction))
        UpdateTextObjects();
    return page != nullptr;
}

// ---- Status bar ----

void CVX_VornWorkspaceUI::SetStatusText(std::wstring_view text)
{
    status_.tool = text;
    Notify(Change::Status);
}

void CVX_VornWorkspaceUI::SetStatusMessage(std::wstring_view text)
{
    if (text == status_.message)
        return;
    status_.message = text;
    Notify(Change::Status);
}

void CVX_VornWorkspaceUI::ShowCursorPosition(double x, double y)
{
    SetStatusMessage(L' ' + FormatDecimals(x, 0, 2) + L", " + FormatDecimals(y, 0, 2));
}
