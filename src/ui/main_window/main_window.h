// The window that runs: it holds the canvas, the bars and the menus, and opens, saves and closes the projects.
//
// main_window.cpp  its layout, its messages, the view of the mat
// start.cpp        start and end of the program
// projects.cpp     projects and their pages, the question whether to save, recovery
// importing.cpp    files that are imported, dropped or handed over
// printing.cpp     the printer, and pages on their way there
// commands/        what each item of the menus does
// bars/            tool palette, tool options, quick bar, status bar and tabs
// dialogs/         welcome screen, new project, sizes of mat and material, saved layouts
#pragma once

#include "document/objects/object_list.h"
#include "operations/tracing/trace_params.h"
#include "resources/dialogs/main_window.h"
#include "ui/main_window/commands/commands.h"
#include "ui/toolkit/clipboard.h"
#include "ui/toolkit/controls/scroll_bar.h"
#include "ui/toolkit/timer.h"
#include "ui/workspace/workspace.h"

#include <deque>

struct Bars;
struct FileType;
struct ImportedDrawing;
class EditScope;
class CVX_VornTransparentBgUI;
class ContentLibrary;
class CutPreviewMode;
class CVX_VornCutUI;
class CVX_VornMyLibraryDialog;
class CVX_VornPropertiesUI4;
class CVX_VornVtel;
class CVX_XAppSplashScreen;
class HandOverListener;
class MainMenu;
class OnlineServices;
class Printing;

namespace place = dialog::workspace;
inline constexpr ItemId start_view_item{dialog::start_view::Template};

// What waits for the answer to "Save changes before closing?"
enum class PendingAction { None = 0, Open = 2, Close = 6, CloseAll = 7 };
enum class CloseState { Waiting = 0, MayProceed = 1, Cancelled = 2, Unsaved = 7 };

// What other programs hand over
enum class HandOver : uint32_t { ImportByName = 1000, Open = 1002, Ignored = 1011, Import = 1012 };

class CVX_VornWorkspaceDialog : public CVX_VornWorkspaceUI {
public:
    CVX_VornWorkspaceDialog();
    ~CVX_VornWorkspaceDialog() override;

    // ---- Start and end ----

    bool Create(CVX_XAppSplashScreen* splash); // hidden; the splash window tells how far it is
    void Show();                               // as the user left it, and offers what a crash left behind
    void OnExit();
    bool OnUpdaterCanShutdown(); // asks for each project with changes. These two: on any thread
    void OnUpdaterShutdownRequest();

    // ---- The workspace ----

    CVX_VornControlMatUI& GetMatUI() override { return *canvas_; }
    void RedrawMat(Flags<RedrawFlag> flags = 0) override;
    void RedrawArea(const Bounds& internal) override;
    void RedrawChanges() override;
    void RedrawOverlays() override;
    void NotifyTools() override;
    CVX_VornToolType GetToolType() const override;
    void SetTool(CVX_VornToolType tool, bool fit_to_window = false) override;
    void SetZoom(double zoom, double x, double y) override;
    POINT GetScrollPosition() const override;
    void SetScrollPosition(int x, int y) override;
    void UpdateScrollRanges() override;

    void SetMatSize(int32_t mat_hu, int32_t mat_wu) override;
    void SetMaterialSize(int32_t material_wu, int32_t material_hu) override;
    void OnMatChanged() override;
    void OnCutterChanged() override;

    CVX_VornProject& AddProject(std::unique_ptr<CVX_VornProject> project) override;
    bool OpenProjectFile(const CVX_FilePath& file, Flags<OpenFlag> flags = 0) override;
    bool OpenLibraryProject(const CVX_FilePath& file, bool into_current) override;
    void ActivateProject(int index) override;
    void MoveProject(int from, int to) override;
    void SelectPage(int index) override;
    bool MovePage(int from, int to) override;
    void OnPagesChanged() override;

    bool ImportFileByType(const CVX_FilePath& file, std::wstring_view type, int option = 0) override;
    bool ImportImageFile(const CVX_FilePath& file) override { return ImportImageFiles({&file, 1}); }
    CVX_TraceParams trace_settings; // as the trace dialog was confirmed last

    bool RunCommand(ItemId id) override;
    bool IsCommandEnabled(ItemId id) override;
    bool IsLibraryAt(POINT on_screen) const override;
    void UpdateMenu(CVX_Menu& menu) override;
    void ApplyPreferences() override;

    // ---- By keyboard ----

    // From the canvas through the visible sections of the panel and the bars, and back to it.
    void GoToPane(int direction);
    bool LeavePane(); // to the canvas; what was typed and not handed in is forgotten
    // Once something in the panel was clicked: arrows and Delete are meant for the objects, letters for a text. Boxes
    // to type in keep their keys until Enter.
    bool ReturnKeysToCanvas(bool from_boxes); // false: they stay

    // ---- For the commands ----

    bool AskToSave(PendingAction action, const CVX_FilePath& file = {}, Flags<OpenFlag> flags = 0); // whether it asked
    bool OnSaveProject();
    bool OnSaveProjectAs();
    bool WriteProjectFile(const CVX_FilePath& file);
    void ImportByType(const CVX_FilePath& file);
    void ImportPasted(const CVX_FilePath& file, TextId name_id); // its own name means nothing
    void OnFitToWindow();
    void ApplySnapPreferences();
    CVX_VornCutUI& GetCutUI() const { return *cut_ui_; }
    CutPreviewMode& GetCutPreview() const { return *cut_preview_; }
    OnlineServices& GetOnline() const { return *online_; }
    Printing& GetPrinting() const { return *printing_; }

    CVX_Clipboard clipboard;
    CVX_VornObjectList copied_objects;

    // ---- The layout ----

    // A bar takes the place of the template's item and its number. Heights and widths stay those that they have.
    void PutInPlace(CVX_Dialog& bar, DialogId dialog_template, ItemId item);
    void LayOut();                          // after a bar was shown, hidden or sized
    void ResizePropertiesPanel(int pixels); // it grows to the left
    CVX_Rect GetPropertiesArea() const;
    bool IsInWelcomeMode() const { return welcome_mode_; }
    Bars& GetBars() const { return *bars_; }
    CVX_VornPropertiesUI4& GetPanel() const { return *panel_; }
    CVX_VornMyLibraryDialog& GetMyLibraryDialog() const { return *library_window_; }

protected:
    void OnInitDialog() override;
    void BindControls() override;
    void OnSize(int width, int height) override;
    bool OnCommand(ItemId id, Notice notice) override;
    bool OnClose() override;
    bool OnEndSession() override;
    bool OnMouseWheel(int turn, UINT keys) override;
    void OnDropFiles(const std::vector<CVX_FilePath>& files, int x, int y) override;
    void OnDropFile(const CVX_FilePath& file, int, int) override { OpenDroppedFile(file); }
    void OnClipboardChanged() override;
    void OnHandedOver(uint32_t code, std::string_view data) override;

    Point GetPlacementPoint() override;
    bool IsDocumentPointVisible(Point point) override;
    void BeginTextEditing() override;
    void PrepareForEdit() override;

private:
    // Start and end
    void CheckStartupSwitches();
    void InitUserPaths();
    void InitImportManager();
    void InitMenus();
    void SetStartupProgress(TextId string_id);
    bool AskForAllProjects(); // whether to save them; false when the user has called it off
    void CloseAllAndExit();
    void ShutDownForUpdate();
    bool SavePreferences(); // what has changed
    void KeepPreferences(); // saves them, and says when that fails
    void SaveStateOnExit();

    // Showing
    void OnChanges(Changes changes);
    void ShowTitle();
    void SetWelcomeMode(bool shown);
    void TakeStill(); // for the ground of the welcome screen
    void HideFloatingWindows();
    void RestoreFloatingWindows();
    void SaveViewState();
    std::vector<CVX_Window*> GetPanes() const;
    bool IsBusy() const; // with a drag or a dialog

    // Projects
    enum class View { Fit, Own };
    void LeaveProject();
    void FitProjectToCutter();
    void OnProjectChanged(View view);
    bool OpenDocument(const CVX_FilePath& file, Flags<OpenFlag> flags);
    std::optional<FileStamp> LookAtFile(const CVX_FilePath& file);
    std::unique_ptr<CVX_VornProject> ReadDocument(const CVX_FilePath& file, bool* is_cancelled = nullptr);
    void AskForWhatIsMissing(CVX_VornVtel& read, CVX_VornProject& project);
    bool ReadPictures(bool can_cancel);
    void FinishOpen(std::unique_ptr<CVX_VornProject> project, const CVX_FilePath& file, const FileStamp& stamp,
                    Flags<OpenFlag> flags);
    void OnRevertAnswer(int answer);
    void OnAskToSaveAnswer(int answer);
    void RunPendingAction();
    bool FinishSave(CloseState result);
    bool MayReplace(const CVX_VornProject& project, const FileStamp& now);
    bool ShowSaveDialog(const std::wstring& name);
    void CloseCurrentProject();
    void RemoveCurrentProject();
    void RememberMat();
    void AddRecentProject(const CVX_FilePath& file);
    void WriteRecoveryCopies();
    bool CheckRecovery();
    void OnRecoveryAnswer(int answer, const CVX_FilePathList& records);

    // Importing
    void OpenDroppedFile(const CVX_FilePath& file);
    void PlaceFile(const CVX_FilePath& file, const FileType& type); // as it is, on the current page or in the library
    bool AddTaskResult(const CVX_FilePath& file, const std::function<ImportedDrawing()>& task,
                       const std::function<void(EditScope&)>& in_its_step = {});
    bool AddDrawing(const CVX_FilePath& file, ImportedDrawing drawing,
                    const std::function<void(EditScope&)>& in_its_step = {});
    bool ImportImageFiles(std::span<const CVX_FilePath> files);
    bool ImportPngWithOutline(const CVX_FilePath& file);
    bool OpenContentPackage(const CVX_FilePath& file);
    bool ImportZipArchive(const CVX_FilePath& file);
    void TakeHandedOverFiles();

    CVX_XAppSplashScreen* splash_ = nullptr; // while the window is being made
    std::unique_ptr<MainMenu> menus_;
    CommandState command_state_;
    bool clipboard_offers_ = true; // something that can be pasted; nobody is asked at the start
    bool welcome_mode_ = false;
    Timer still_timer_{*this, [this] { TakeStill(); }};
    int recovered_count_ = 0;
    int wheel_turn_ = 0;
    ChangeWatch watch_;

    std::unique_ptr<ContentLibrary> library_;
    std::unique_ptr<CVX_VornMyLibraryDialog> library_window_;
    std::unique_ptr<CVX_VornControlMatUI> canvas_;
    CVX_ControlScrollBar horizontal_scroll_bar_, vertical_scroll_bar_;
    std::unique_ptr<Bars> bars_;
    std::unique_ptr<CVX_VornTransparentBgUI> start_view_;
    std::vector<CVX_Window> hidden_floating_windows_;
    std::unique_ptr<CVX_VornCutUI> cut_ui_;
    std::unique_ptr<CutPreviewMode> cut_preview_;
    std::unique_ptr<Printing> printing_;
    std::unique_ptr<OnlineServices> online_;
    std::unique_ptr<CVX_VornPropertiesUI4> panel_;

    struct Pending {
        PendingAction action = PendingAction::None;
        CVX_FilePath file; // to be opened
        Flags<OpenFlag> flags;
    } pending_;
    CloseState close_state_ = CloseState::Waiting;
    bool may_shut_down_ = false; // the user has answered for all projects, and edited nothing since

    Timer recovery_timer_{*this, [this] { WriteRecoveryCopies(); }};
    bool told_of_full_disk_ = false;

    Timer preferences_timer_{*this, [this] { KeepPreferences(); }};
    bool told_of_lost_preferences_ = false;

    Timer hand_over_timer_{*this, [this] { TakeHandedOverFiles(); }};
    std::unique_ptr<HandOverListener> hand_over_listener_;
    std::deque<std::pair<HandOver, std::wstring>> handed_over_; // that wait until the window isn't busy

    bool told_of_scale_ = false; // that drawings without a size are made smaller to fit the mat
};

using MainWindow = CVX_VornWorkspaceDialog;
