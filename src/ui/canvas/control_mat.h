// The canvas: the current page on its mat, and the tools that work on it.
#pragma once

#include "ui/canvas/cursor_kind.h"
#include "ui/canvas/drag_session.h"
#include "ui/canvas/mat_view.h"
#include "ui/canvas/tool.h"
#include "ui/toolkit/finger_control.h"
#include "ui/toolkit/timer.h"
#include "ui/workspace/workspace.h"

#include <functional>
#include <map>

class CVX_Menu;
class CVX_VornObjectImage;
struct CanvasPictures;
struct PageScene;

// Where objects that lie on no page are shown. Those of the upper list stand for the selected objects, which aren't
// drawn meanwhile.
enum class TemporaryList { Top = 0, Lower = 1, Upper = 2 };

// What the canvas shows instead of the page, on a mat without grid and circles. Tools get no input meanwhile.
struct CanvasPreview {
    std::function<void(CVX_GraphicsContext&)> draw; // in internal units
    std::function<void()> leave;                    // the preview has ended
};

// Points of the document are in user units where nothing else is said. Nothing is drawn at once: the canvas notes what
// has changed, and draws that when the window is painted.
class CVX_VornControlMatUI : public FingerControl, private CVX_ObjectObserver {
public:
    explicit CVX_VornControlMatUI(CVX_VornWorkspaceUI& workspace);
    ~CVX_VornControlMatUI() override;

    CVX_VornWorkspaceUI& GetWorkspace() const { return workspace_; }

    // ---- The view ----

    const MatView& GetView() const { return view_; }
    void UpdateMat(); // takes size, orientation and units from the current project
    double GetZoom() const { return view_.zoom; }
    void SetZoom(double zoom);
    void ZoomAt(double zoom, double x, double y);        // with that point in the middle, as far as it can be
    void ZoomAround(double zoom, Point at, POINT pixel); // with that point there; the project takes the zoom too
    double GetNextZoom(bool in) const;                   // one step on
    double ZoomToRect(const Bounds& internal);           // the project takes the zoom too
    void OnScrollChanged();                              // the main window's scroll position

    SIZE GetContentSize() const;
    SIZE GetScrollRange() const;
    double GetFitZoom(bool width_only = false) const;

    Point DocumentToScreen(Point point) const { return view_.DocumentToScreen(point); }
    Point ScreenToDocument(Point pixel) const { return view_.ScreenToDocument(pixel); }
    double GetUnitFactor() const; // the project's units in an inch
    Point GetViewCentre() const;  // of the mat when it fits, else of the window
    Point GetClientCentre() const;
    Point GetPlacementPoint() const; // for new objects
    bool IsDocumentPointVisible(Point point) const;

    // ---- What has changed ----

    void Redraw(Flags<RedrawFlag> flags = 0);
    void RedrawArea(const Bounds& internal); // objects have changed only there
    void RedrawChanges();                    // objects have changed somewhere: finds out where
    void RedrawOverlays();                   // the selection or a tool's marks have changed, no object
    void ReadPictures();         // that the next painting needs: for a worker that has the documents to itself
    bool IsDrawingLater() const; // after a painting: what takes long isn't there yet

    // The canvas doesn't own them, and forgets those that are deleted.
    void AddTemporaryObject(CVX_VornObject* object, TemporaryList list);
    void ClearTemporaryObjects();
    bool HasTemporaryObjects() const { return !temporary_objects_.empty(); }

    void BeginPreview(CanvasPreview preview);
    void LeavePreview(); // also when a tool is chosen, and before the page is changed or left
    bool IsInPreview() const { return preview_.has_value(); }

    // ---- Tools ----

    void InstallTool(CVX_VornToolType type, std::unique_ptr<CVX_VornToolUI> tool); // see ui/tools/all_tools.h
    CVX_VornToolUI* GetTool(CVX_VornToolType type) const;
    CVX_VornToolUI& GetCurrentTool() const { return *current_tool_; }
    CVX_VornToolType GetToolType() const { return tool_type_; }
    CVX_VornToolType GetBaseToolType() const; // the one that the user chose, also under a temporary one
    bool HasTemporaryTool() const { return tool_stack_.size() > 1; }
    void SelectTool(CVX_VornToolType type, bool reset_stack = true);
    void ApplyNodeKind(NodeMode mode);               // to the node that the pen is at
    bool SelectTemporaryTool(CVX_VornToolType type); // until the next key or button is released
    void PopTemporaryTool();

    // The tools finish what they are at: a drag, the pen's path, a distortion. Each does nothing while a tool itself
    // is the caller.
    void NotifyTools();    // before another page or project becomes the current one, or this one goes
    void PrepareForEdit(); // before a command or a panel reads or changes the page; the caret stays
    void PrepareForUndo(); // and redo; the pen goes on as well
    bool IsDragging() const { return drag_.mode != DragMode::None; }

    // ---- Selecting ----

    void SelectAll();
    void DeselectAll();
    int CountSelected() const; // a folder counts as what lies in it
    // In internal units, as it is shown; none without a selection. Kept until the next redraw of any kind.
    const std::optional<Bounds>& GetSelectionFrame() const;

    // ---- The caret ----

    void BeginTextEditing();
    void UpdateSelectionRect();                  // the caret goes where the selected text has it
    void SetSelectionRect(Point from, Point to); // the caret's line, in internal units
    void SetBlinkTimer(bool on);

    // ---- Nodes ----

    void DeleteSelectedNodes();                   // as an undo step
    void MoveSelectedNodes(double dx, double dy); // within the caller's

    // ---- What bars and panels hear from tools ----

    std::function<void(Point from, Point to)> on_measurement; // of the ruler
    std::function<void(const CVX_VornObject* found)>
        on_sample; // of the dropper; none: it points at nothing, or is done

    // ---- Fingers, in pixels ----

    void OnTap(POINT pixel, UINT keys) override;
    void OnTouchDown(POINT pixel, UINT keys) override;
    void OnTouchMove(POINT pixel, UINT keys) override;
    void OnTouchUp(POINT pixel, UINT keys) override;
    void OnTouchDropped(POINT pixel, UINT keys) override;
    void OnPinchBegin(POINT center) override { OnZoomGestureBegin(center); }
    void OnPinch(const Pinch& pinch) override;
    void OnPinchEnd(POINT center) override { OnGestureEnd(center); }
    void OnZoomGestureBegin(POINT pixel);
    void OnScaleGesture(double factor); // since it began
    void OnRotateGestureBegin(POINT pixel);
    void OnRotateGesture(double radians); // clockwise
    void OnGestureEnd(POINT pixel);
    void ActivateTemporaryZoomTool(const Pointer& pointer); // gets the rest of the gesture

    // ---- For tools ----

    double GetReach() const; // how far beside a thing the hand may point and still mean it, in internal units

    CVX_VornDragSession& GetDrag() { return drag_; }
    void BeginDrag(Point at, DragMode mode);
    void EndDrag();

    void SetCursorKind(CVX_VornCursorKind kind);
    CVX_VornCursorKind GetCursorKind() const { return cursor_kind_; }
    Point GetCursorDocumentPos() const { return ScreenToDocument(ToPoint(pointer_)); }
    Point GetHotDocumentPos() const; // with the cursor's hot offset
    static bool IsShiftDown();
    static bool IsCtrlDown();
    static bool IsAltDown();
    static bool IsSpaceDown();

    // The tool's feedback now lies in this area, in internal units, give or take some pixels. Where it lay before, it
    // is erased.
    void ShowFeedback(const Bounds& area, double margin = 8);
    void ShowFrameFeedback(const Bounds& area);              // only along its edges
    void AddFeedback(const Bounds& area, double margin = 8); // it has grown there
    void HideFeedback();

    void ApplyViewTransform(CVX_GraphicsContext& context) const; // from here on in internal units
    void PaintMat(CVX_GraphicsContext& context) const;           // the empty mat, into the clip

    void OnChar(wchar_t character) override; // panels without a box to type in pass on what they get

protected:
    bool OnAttach() override;
    void OnPaint(HDC dc) override;
    void OnSize(int width, int height) override;

    void OnLButtonDown(int x, int y, UINT keys) override;
    void OnLButtonUp(int x, int y, UINT keys) override;
    void OnLButtonDblClk(int x, int y, UINT keys) override;
    void OnRButtonUp(int x, int y, UINT keys) override;
    void OnMouseMove(int x, int y, UINT keys) override;
    void OnCaptureLost() override;
    bool OnWheelNotches(int notches, UINT modifiers) override;
    bool OnSetCursor() override;

    bool OnKeyDown(UINT key) override;
    bool OnKeyUp(UINT key) override;
    void OnComposition(const std::wstring& text, int caret) override;
    bool WantsKey(UINT) const override { return true; }
    void BlinkCaret();

private:
    struct TemporaryObject {
        CVX_VornObject* object;
        TemporaryList list;
    };

    Point GetPartOfView(int divisor) const;

    // Drawing
    void RedrawView();
    void Recompose(const CVX_Rect& area);
    void RecomposeAll();
    PageScene GetScene() const;
    void ShowDrawn(const CVX_Rect& area);
    void DrawMatBackground(CVX_GraphicsContext& context) const;
    void RenderDocument(CVX_GraphicsContext& context) const;
    void DrawTemporaryObjects(CVX_GraphicsContext& context, TemporaryList list) const;
    void ComposeOverlay(CVX_GraphicsContext& context);
    void DrawSelectionOverlay(CVX_GraphicsContext& context) const;
    bool AreRulersShown() const;
    void DrawRulers();
    void BlitRulersToWindow();
    void MovePointer(POINT pixel);
    void OnObjectDeleted(const CVX_VornObject& object) override;

    // Input
    template<class Call>
    void CallTool(Call call);
    Pointer GetPointer(POINT offset, UINT keys) const;
    void FollowModifierKeys();
    void FollowGesture();
    void FinishDrag(UINT keys = 0);
    void DiscardEdit();
    void ShowCanvasMenu(POINT on_screen);
    void ShowSelectionMenu(POINT on_screen);
    void TrackMenu(CVX_Menu& menu, POINT on_screen);

    // Guide lines
    void PressRuler();
    void DragGuideline();
    void DropGuideline();
    void DrawDraggedGuideline(CVX_GraphicsContext& context) const;

    // Editing
    void ShowCaret(bool shown);
    void DrawCaret(CVX_GraphicsContext& context) const;
    void DrawComposition(CVX_GraphicsContext& context) const;

    CVX_VornWorkspaceUI& workspace_;
    MatView view_;
    std::unique_ptr<CanvasPictures> pictures_;
    std::optional<CanvasPreview> preview_;
    std::vector<TemporaryObject> temporary_objects_;
    mutable std::optional<Bounds> selection_frame_;
    mutable bool selection_frame_known_ = false;
    bool selection_frame_hidden_ = false;

    std::pair<Point, Point> caret_; // in internal units
    bool caret_blinks_ = false, caret_shown_ = false;
    Timer blink_timer_{*this, [this] { BlinkCaret(); }};
    std::wstring composition_; // that an input method is still at

    std::map<CVX_VornToolType, std::unique_ptr<CVX_VornToolUI>> tools_;
    std::vector<CVX_VornToolType> tool_stack_ = {CVX_VornToolType::Arrow}; // the chosen tool, then temporary ones
    CVX_VornToolType tool_type_ = CVX_VornToolType::Arrow;
    CVX_VornToolUI* current_tool_ = nullptr;
    CVX_VornToolUI* gesture_tool_ = nullptr; // in its place, while two fingers zoom
    Gesture gesture_;                        // of theirs
    int tool_calls_ = 0;                     // that are under way

    CVX_VornDragSession drag_;
    CVX_VornGuideline* dragged_guideline_ = nullptr; // none while a new one is dragged
    POINT pointer_;                                  // where it was last seen
    CVX_VornCursorKind cursor_kind_ = CVX_VornCursorKind::Arrow;
};
