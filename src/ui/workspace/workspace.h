// What the canvas, tools, bars, panels and dialogs know of the main window.
#pragma once

#include "document/project/data_list.h"
#include "foundation/flags.h"
#include "ui/toolkit/progress_hud.h"
#include "ui/workspace/changes.h"

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class CVX_Menu;
class CVX_UndoAction_Vorn;
class CVX_VornControlMatUI;
struct CVX_GlyphAttributes;

// For AddObject. Of the four places the first counts; without any, the object stays where it is.
enum class AddFlag : uint32_t {
    AtOrigin = 0x20,
    InView = 0x40,      // at the canvas's placement point
    AtPoint = 0x100,    // and starts a row there
    BesideLast = 0x200, // goes on with that row
    NoUndo = 0x80,
    NoRedraw = 0x400, // more objects follow: the new selection is not announced
    PrintAndCut = 0x800,
};

enum class OpenFlag : uint32_t {
    Recovered = 1, // becomes an untitled project, and the file goes
    AskToSave = 4, // the current project first
};

enum class RedrawFlag : uint32_t { Mat = 1, NoOverlays = 2 };

// Without a current project or page, operations that need one do nothing. For the user-interface thread.
class CVX_VornWorkspaceUI : public CVX_Dialog {
public:
    CVX_VornWorkspaceUI();
    ~CVX_VornWorkspaceUI() override;

    // ---- What is open. Never keep these: ask each time ----

    CVX_VornDataList& GetDataList() const { return *data_list_; }
    CVX_VornFontLibrary& GetFontLibrary() const { return data_list_->GetFontLibrary(); }
    CVX_VornProject* GetCurrentProject() const { return data_list_->GetCurrentProject(); }
    CVX_VornPage* GetCurrentPage() const;
    CVX_VornSelection* GetSelection() const;
    int GetSelectionCount() const;
    MatUnits GetUnits() const;                        // of the current project, else the last that were used
    virtual CVX_VornToolType GetToolType() const = 0; // that the user chose, also under a temporary one

    // ---- Telling and hearing of changes: see changes.h ----

    void Notify(Changes changes);
    void RefreshProperties() { Notify(Change::Objects); }
    void RefreshPropertySections() { Notify(Change::Selection); }
    void RefreshPageBar() { Notify(Change::Pages); }
    void NotifyPropertiesSection() { Notify(Change::Dragged); }
    // The selection has changed.
    void UpdateTextObjects();
    void RemoveEmptyTexts(); // when the caret leaves

    // ---- Long work on documents ----

    // Runs it on a worker, with progress, while nothing else reads, edits or draws the open documents. False when the
    // user has cancelled; the work learns of it from IsCancelled (platform/system/cancel.h).
    bool WorkOnDocuments(const std::function<void()>& work, CVX_Window owner,
                         ProgressOptions options = {.can_cancel = true});
    bool StopWork(); // as Cancel does; false when there is none

    // ---- Editing. Use an EditScope (edit_scope.h) where these two aren't needed apart ----

    std::unique_ptr<CVX_UndoAction_Vorn> BeginUndoAction(std::wstring_view name,
                                                         int kind = 0); // none without a project
    void CommitUndoAction(std::unique_ptr<CVX_UndoAction_Vorn> action);

    // In front of all others, as the only selected object. None when it is refused; it is deleted then.
    CVX_VornObject* AddObject(ObjectPtr object, Flags<AddFlag> flags = 0, double x = 0, double y = 0);
    CVX_VornObject* AddCopy(const CVX_VornObject& object, Flags<AddFlag> flags = 0, double x = 0, double y = 0);
    ObjectLinks TakeSelection();          // what was selected; nothing is afterwards
    bool DeleteSelection(TextId name_id); // of the undo step
    void DeleteSelectionAndRefresh();     // and announces the empty selection
    bool SelectNextObject(int direction);

    // ---- Typing and fonts. New letters take CurrentGlyphAttributes ----

    void AddGlyph(wchar_t character, CVX_VornToolType tool); // at the caret, or as a new text
    bool DeleteTextGlyphs(bool backward);
    void PasteText(std::wstring_view text);

    void SetTextFont(const CVX_VornFont& font);    // of the selected texts, as an undo step, and of new letters
    void SetTextSize(double size);                 // likewise
    void SetCurrentFont(const CVX_VornFont& font); // of new letters alone
    void SetCurrentTextSize(double size);
    void ShowGlyphAttributes(const CVX_GlyphAttributes& attributes); // those at the caret
    bool font_just_applied = false; // with the text tool: the caret's own attributes wait until it is cleared

    int AddFontToList(const CVX_VornFont& font); // to the favorites; its index there
    void RemoveFavoriteFont(int index);
    int AddFileFontToList(const CVX_VornFont& font);
    void RefreshFontLists(); // after the font library was changed by other means
    void ReloadFonts();
    bool InstallFontFile(const CVX_FilePath& file); // for this run; tells the user how it went

    // ---- The canvas ----

    virtual CVX_VornControlMatUI& GetMatUI() = 0;
    virtual void RedrawMat(Flags<RedrawFlag> flags = 0) = 0;
    virtual void RedrawArea(const Bounds& internal) = 0; // objects have changed only there
    virtual void RedrawChanges() = 0;                    // objects have changed: only they are drawn anew
    virtual void RedrawOverlays() = 0;                   // only the selection has changed
    virtual void NotifyTools() = 0; // the tools finish what they are at, before something else edits
    virtual void SetTool(CVX_VornToolType tool, bool fit_to_window = false) = 0; // the hand may fit the mat
    virtual void SetZoom(double zoom, double x, double y) = 0; // with this point of the mat in the middle
    virtual POINT GetScrollPosition() const = 0;
    virtual void SetScrollPosition(int x, int y) = 0; // the canvas follows
    virtual void UpdateScrollRanges() = 0;            // as the canvas needs them

    // ---- The mat, in thousandths of an inch. Sizes that can't be are refused ----

    virtual void SetMatSize(int32_t mat_hu, int32_t mat_wu) = 0; // and the material's
    virtual void SetMaterialSize(int32_t material_wu, int32_t material_hu) = 0;
    virtual void OnMatChanged() = 0;    // shows size, material, orientation and units as the project has them now
    virtual void OnCutterChanged() = 0; // the user's cutters, or which of them is current

    // ---- Projects and pages ----

    virtual CVX_VornProject& AddProject(std::unique_ptr<CVX_VornProject> project) = 0; // new, with its first page
    virtual bool OpenProjectFile(const CVX_FilePath& file, Flags<OpenFlag> flags = 0) = 0;
    virtual bool OpenLibraryProject(const CVX_FilePath& file, bool into_current) = 0;
    virtual void ActivateProject(int index) = 0;
    virtual void MoveProject(int from, int to) = 0;
    virtual void SelectPage(int index) = 0;
    virtual bool MovePage(int from, int to) = 0;
    virtual void OnPagesChanged() = 0; // one was added, renamed or made current by other means
    void ClearRecentList();            // the list itself is the preferences'

    // ---- Importing, on a worker. Failures are told to the user ----

    // `type` is the importer's pattern, "*.svg"; `option` the page of a file that has several.
    virtual bool ImportFileByType(const CVX_FilePath& file, std::wstring_view type, int option = 0) = 0;
    virtual bool ImportImageFile(const CVX_FilePath& file) = 0;

    // ---- Commands (ui/command_ids.h). This is also how other windows are opened ----

    virtual bool RunCommand(ItemId id) = 0;
    virtual bool IsCommandEnabled(ItemId id) = 0;
    virtual bool IsLibraryAt(POINT on_screen) const = 0;
    virtual void UpdateMenu(CVX_Menu& menu) = 0; // a pop-up before it is shown: grays and ticks, as in the menu bar
    virtual void ApplyPreferences() = 0;         // after the user has changed them

    // ---- What the status bar shows ----

    struct Status {
        std::wstring tool, message;
    };
    const Status& GetStatus() const { return status_; }
    void SetStatusText(std::wstring_view text); // the tool's name
    void SetStatusMessage(std::wstring_view text);
    void ShowCursorPosition(double x, double y); // in the project's units

protected:
    // What typing and placing need of the canvas
    virtual Point GetPlacementPoint() = 0;
    virtual bool IsDocumentPointVisible(Point point) = 0;
    virtual void BeginTextEditing() = 0;
    virtual void PrepareForEdit() = 0;

    void DeliverChanges();

private:
    friend class ChangeWatch;

    Point FindFreePlace(Point size); // on the mat that is seen
    void PlaceObject(CVX_VornObject& object, Flags<AddFlag> flags, Point point);
    void PlaceInsertionPoint(bool vertical);
    std::wstring AddGlyphs(std::wstring_view characters, CVX_VornToolType tool);

    std::unique_ptr<CVX_VornDataList> data_list_;
    std::vector<ChangeWatch*> watches_;
    Changes pending_changes_;
    bool changes_posted_ = false;
    bool documents_in_work_ = false;
    std::atomic<bool> stops_work_ = false;
    Point row_end_; // of the objects that were added side by side
    CVX_FilePathList private_font_files_;
    Status status_;
};
