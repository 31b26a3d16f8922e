// Objects that are scaled to fill a small area: thumbnails, previews, samples.
#pragma once

#include "document/objects/object.h"
#include "platform/system/rect.h"

#include <functional>

struct CVX_VornTileSettings;

// Shows what lies at `place` in internal units at scale * (place + translation) pixels.
struct PreviewFit {
    double scale = 1;
    Point translation;
};

// As large as it can be, in the middle. A width or height of 0 counts as one user unit.
PreviewFit FitInto(const Bounds& content, const CVX_Rect& area);
// Calls with the context scaled, and lines one pixel wide.
void DrawFitted(CVX_GraphicsContext& context, const PreviewFit& fit, const std::function<void()>& draw);

struct CVX_VornPreviewList {
    const PreviewFit& FitInto(const CVX_Rect& area); // and keeps that

    ObjectLinks objects;
    const CVX_VornTileSettings* tiling = nullptr; // the area of its tiles is shown then
    PreviewFit fit;                               // of the latest drawing
};

// What a preview shows of an object: itself, or what lies in a group. Groups that clip or mask are taken whole.
void CollectLeafObjectsOf(ObjectLinks& out, CVX_VornObject& object, bool include_hidden);
void CollectLeafObjects(ObjectLinks& out, const ObjectLinks& objects, bool include_hidden);

void DrawObjectListPreview(CVX_VornPreviewList& list, CVX_GraphicsContext& context, const CVX_Rect& area,
                           DrawFlags flags);

// As the list of layers shows an object
inline constexpr int ThumbnailSize = 26;
void DrawThumbnailFrame(CVX_GraphicsContext& context);
void DrawIntoThumbnail(CVX_VornObject& object, CVX_GraphicsContext& context);
