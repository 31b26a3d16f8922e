#include "document/text/glyph_attributes.h"
#include "document/text/text.h"
#include "resources/strings/main_window.h"
#include "ui/canvas/control_mat.h"
#include "ui/file_dialogs/file_dialogs.h"
#include "ui/main_window/main_window.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/edit_scope.h"
#include "undo/project_history.h"

namespace {

// ---- Undo and redo ----

void Replay(MainWindow& window, CVX_UndoManager::State request)
{
    CVX_VornProject& project = *window.GetCurrentProject();
    CVX_UndoManager_Vorn& history = HistoryOf(project);
    history.state = request;
    window.GetMatUI().PrepareForUndo();
    const bool undoes = request == CVX_UndoManager::State::UndoRequested;
    const bool is_possible = undoes ? history.GetUndoAction() : history.GetRedoAction();
    const MatOrientation orientation = project.mat_orientation;
    const auto describe_page = [&] { // what the mat shows of it
        const CVX_VornPage* page = project.GetCurrentPage();
        return page ? std::pair(page->GetId(), page->GetColor().ToColorRef()) : std::pair(-1, 0u);
    };
    const auto page = describe_page();
    const bool replayed = undoes ? history.Undo() : history.Redo();

    window.GetFontLibrary().ClearFileFonts();
    project.CollectFonts(window.GetFontLibrary());
    if (project.mat_orientation != orientation)
        window.OnMatChanged();
    if (describe_page() == page) {
        window.RedrawChanges();
        window.Notify(Change::Pages | Change::Page);
    } else {
        window.OnPagesChanged();
    }
    if (project.tool_state.pen_path) // the step was one of the pen's, which goes on from there
        window.SetTool(CVX_VornToolType::Draw);
    window.GetMatUI().UpdateSelectionRect();
    if (const CVX_VornSelection& selection = *window.GetSelection(); selection.IsAllText()) {
        if (const std::optional<CVX_GlyphAttributes> attributes = CollectGlyphAttributes(selection.Objects()))
            window.ShowGlyphAttributes(*attributes);
    }
    window.Notify(Change::History | Change::FontLists);
    if (is_possible && !replayed)
        ShowErrorMessageById(window, text::Error, text::ThisStepCouldNotBeUndone);

    // Only who types sees a text without letters, and the path that it runs along isn't cut.
    const CVX_VornObjectGroupText* text = window.GetSelection()->GetSingleText();
    if (!text || !text->Children().empty() || IsTextTool(window.GetToolType()))
        return;
    if (undoes ? history.GetUndoAction() : history.GetRedoAction())
        return Replay(window, request);
    window.RemoveEmptyTexts();
}

void OnUndo(MainWindow& window)
{
    Replay(window, CVX_UndoManager::State::UndoRequested);
}

void OnRedo(MainWindow& window)
{
    Replay(window, CVX_UndoManager::State::RedoRequested);
}

// ---- The clipboard. The objects stay in this program; the desktop only gets a mark ----

// Those that are marked while a text is edited
std::wstring GetMarkedLetters(const MainWindow& window)
{
    const CVX_VornObjectGroupText* text = window.GetSelection()->GetSingleText();
    if (!text || !text->editing || text->GetCaret() < 0 || text->GetAnchor() < 0)
        return {};
    const auto [first, end] = std::minmax({text->GetCaret(), text->GetAnchor()});
    return text->GetString().substr(first, end - first);
}

void OnCopy(MainWindow& window)
{
    if (const std::wstring letters = GetMarkedLetters(window); !letters.empty()) {
        window.clipboard.SetText(letters);
        return;
    }
    constexpr int32_t mark = 1234;
    window.copied_objects.CopySelection(window.GetSelection());
    if (!window.copied_objects.objects.empty())
        window.clipboard.SetPrivateValue(mark);
    window.Notify(Change::Clipboard);
}

void OnCut(MainWindow& window)
{
    window.GetSelection()->TakeTextsAlong();
    OnCopy(window);
    if (!GetMarkedLetters(window).empty()) {
        window.DeleteTextGlyphs(false);
        window.GetMatUI().BeginTextEditing();
        return;
    }
    window.DeleteSelection(text::CutToClipboard);
    window.RefreshFontLists();
}

void PasteObjects(MainWindow& window, TextId name_id, bool with_offset)
{
    window.NotifyTools();
    {
        EditScope edit{window, name_id, Record::Items};
        window.copied_objects.PasteToPage(&edit.Page(), with_offset, edit.Undo(), &window.GetFontLibrary());
    }
    window.UpdateTextObjects();
}

void OnPaste(MainWindow& window)
{
    CVX_Clipboard& clipboard = window.clipboard;
    switch (clipboard.QueryContent()) {
    case ClipboardContent::Files:
        for (const CVX_FilePath& file : clipboard.GetFiles())
            window.ImportByType(file);
        break;
    case ClipboardContent::Text:
    case ClipboardContent::Drawing:
        if (const std::optional<CVX_FilePath> file = clipboard.GetDrawingFile())
            window.ImportPasted(*file, text::PastedDrawing);
        else
            window.PasteText(clipboard.GetText().value_or(L""));
        break;
    case ClipboardContent::Bitmap:
        if (const std::optional<CVX_FilePath> file = clipboard.GetBitmapFile())
            window.ImportPasted(*file, text::PastedPicture);
        break;
    case ClipboardContent::Objects: PasteObjects(window, text::Paste, true); break;
    case ClipboardContent::None: break;
    }
}

void OnPasteInPlace(MainWindow& window)
{
    PasteObjects(window, text::PasteInPlace, false);
}

void OnPasteAutoFill(MainWindow& window)
{
    constexpr double spacing = 0.1;
    CVX_VornObjectList& copied = window.copied_objects;
    if (copied.objects.empty())
        return;
    const bool lies_there = copied.IsCopyOf(*window.GetSelection());
    window.NotifyTools();
    const Bounds area = window.GetCurrentProject()->GetDisplayedCutArea();
    EditScope edit{window, text::AutoFill, Record::Page};
    const bool filled = copied.FillArea(
        edit.Page(), {copied.width, copied.height, area.left, area.right, area.top, area.bottom, spacing, spacing});
    if (filled && lies_there && !edit.Page().Root().Children().back()->Children().empty())
        edit.Page().DeleteSelected(&window.GetFontLibrary(), nullptr); // copies lie over it now
}

bool CanPaste(const CommandState& state)
{
    return state.can_paste;
}

constexpr Command commands[] = {
    {command::Undo, OnUndo, [](const CommandState& state) { return state.can_undo; }},
    {command::Redo, OnRedo, [](const CommandState& state) { return state.can_redo; }},
    {command::Cut, OnCut, when::Selected},
    {command::Copy, OnCopy, when::Selected},
    {command::Paste, OnPaste, CanPaste},
    {command::PasteInPlace, OnPasteInPlace, CanPaste},
    {command::PasteAutoFill, OnPasteAutoFill, CanPaste},
    {command::Delete, [](MainWindow& window) { window.GetMatUI().GetCurrentTool().OnDeleteKey(); }},
    {command::SelectAll, [](MainWindow& window) { window.GetMatUI().SelectAll(); }},
    {command::DeselectAll, [](MainWindow& window) { window.GetMatUI().DeselectAll(); }},
    {command::Preferences, Open<OnPreferences>, when::Always},
};

} // namespace

CommandTable EditCommands()
{
    return commands;
}
