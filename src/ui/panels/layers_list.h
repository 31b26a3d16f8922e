// The list of layers: it selects, hides, locks, opens and closes them, and moves them by dragging.
#pragma once

#include "ui/canvas/late_picture.h"
#include "ui/panels/layer_rows.h"
#include "ui/panels/section.h"
#include "ui/toolkit/controls/scroll_bar.h"
#include "ui/toolkit/drawn_control.h"

#include <unordered_map>

// Only the rows that are seen are drawn. It scrolls by whole rows.
class CVX_VornControlLayers : public DrawnControl, private CVX_ObjectObserver {
public:
    static constexpr int row_height = 32;

    CVX_VornControlLayers(CVX_VornWorkspaceUI& workspace, CVX_ControlScrollBar& scroll_bar,
                          std::function<void()> on_select);

    void MarkRowsStale();
    void Refresh(); // the scroll range and the picture
    void ScrollBy(int rows);
    void ScrollToSelection(); // unless some of it is in view

private:
    enum class DragState { Idle, Pressed, Dragging };

    const ObjectLinks& GetRows();
    CVX_VornObject* HitTest(int y);
    void OnObjectDeleted(const CVX_VornObject& object) override;

    void OnPaint(HDC dc) override;
    void DrawRow(HDC dc, CVX_VornObject& object, int top);
    const CVX_GraphicsContext& GetThumbnail(CVX_VornObject& object);
    void DrawDropIndicator(HDC dc) const;
    void TrimThumbnails();

    void OnLButtonDown(int x, int y, UINT keys) override;
    void OnLButtonDblClk(int x, int y, UINT keys) override;
    void OnLButtonUp(int x, int y, UINT keys) override;
    void OnRButtonUp(int x, int y, UINT keys) override;
    void OnMouseMove(int x, int y, UINT keys) override;
    void OnCaptureLost() override;
    bool OnKeyDown(UINT key) override;
    void OnChar(wchar_t character) override;
    void PressGutter(CVX_VornObject& object, int x);
    void Select(CVX_VornObject* object, bool toggle);
    void DropSelection();

    CVX_VornWorkspaceUI& workspace_;
    CVX_ControlScrollBar& scroll_bar_;
    const std::function<void()> on_select_;
    IconSet icons_;

    ObjectLinks rows_;
    bool rows_stale_ = true;
    struct Thumbnail {
        bool is_seen = false;              // it was drawn last time
        std::unique_ptr<LatePicture> late; // of an intricate object; the others keep theirs
        uint64_t look = 0;                 // of what that shows
    };
    std::unordered_map<CVX_VornObject*, Thumbnail> thumbnails_;

    DragState drag_state_ = DragState::Idle;
    CVX_VornObject* pressed_ = nullptr;
    POINT press_point_;
    bool just_selected_ = false; // by this press
    int drop_gap_ = 0, drop_level_ = 0;
};
