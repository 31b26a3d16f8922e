// Small pictures of objects in dialogs. They own nothing: objects must live until others, or none, are set.
#pragma once

#include "document/objects/preview_list.h"
#include "ui/canvas/late_picture.h"
#include "ui/toolkit/drawn_control.h"

struct CVX_VornPathCommand;

enum class PreviewFlag : uint32_t { Nodes = 1, Filled = 2, Grid = 4 }; // without any: outlines in the layers' colours

inline constexpr COLORREF PreviewPaper = 0xFFFFFF, PreviewGrid = 0xEEEEEE; // the same in any theme

// Paints a kept picture in a frame, with something over it that isn't kept.
void PresentPreview(const CVX_GraphicsContext& picture, HDC dc,
                    const std::function<void(CVX_GraphicsContext&)>& draw_overlay);

// Fits the objects into the control, on a white ground with a light grid. Drawn when it is next painted, and kept.
class CVX_VornControlObjectPreview : public DrawnControl {
public:
    explicit CVX_VornControlObjectPreview(const wchar_t* window_class = L"WNDCLASS_VORN_OBJECT_PREVIEW")
        : DrawnControl(window_class)
    {
    }

    void SetObjects(const ObjectLinks& objects, Flags<PreviewFlag> flags = 0); // in place of the last ones
    void SetObject(CVX_VornObject* object, Flags<PreviewFlag> flags = 0);      // or none
    void Clear() { SetObjects({}); }
    void Refresh(); // the objects have changed. When only the overlay has, Invalidate is enough

    const PreviewFit& GetFit() { return list_.FitInto(GetTargetRect()); }
    Point PixelToDocument(POINT pixel); // in internal units

protected:
    virtual void FitToView(CVX_GraphicsContext& context); // draws the objects
    virtual void DrawOverlay(CVX_GraphicsContext&) {}     // over them, in pixels
    CVX_Rect GetTargetRect() const;
    DrawFlags GetDrawFlags() const;

    void OnPaint(HDC dc) override;

    CVX_VornPreviewList list_;

private:
    Flags<PreviewFlag> flags_;
    LatePicture picture_{*this};
};

// Outlines with their nodes, of which one step may be red.
class CVX_VornControlObjectPathPreview : public CVX_VornControlObjectPreview {
public:
    CVX_VornControlObjectPathPreview() : CVX_VornControlObjectPreview(L"WNDCLASS_VORN_OBJECT_PATH_PREVIEW") {}

    void SetObjects(const ObjectLinks& objects);
    void HighlightItem(const CVX_VornPathCommand* step); // none leaves the last one

private:
    void DrawOverlay(CVX_GraphicsContext& context) override;

    const CVX_VornPathCommand* highlighted_ = nullptr;
};
