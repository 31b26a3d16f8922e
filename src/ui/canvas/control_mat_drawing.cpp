// From the page to the window, through the layers of canvas_pictures.h.
#include "cutting/marks/marks_layout.h"
#include "document/pictures/image_object.h"
#include "foundation/settings/preferences.h"
#include "platform/drawing/theme.h"
#include "platform/system/cancel.h"
#include "ui/canvas/canvas_pictures.h"
#include "ui/canvas/control_mat.h"
#include "ui/canvas/late_picture.h"
#include "ui/canvas/mat_drawing.h"
#include "ui/canvas/overlays.h"

namespace {

constexpr uint32_t WithoutProject = 0x1E1E1E;
constexpr int RulerSize = MatView::RulerSize;

} // namespace

// ---- What has changed ----

void CVX_VornControlMatUI::Redraw(Flags<RedrawFlag> flags)
{
    // The mat is a layer of its own and outlives ordinary redraws. The flag is needed when its
    // size, its marks or what else DrawMatBackground draws has changed.
    if (flags & RedrawFlag::Mat)
        pictures_->page.mat.InvalidateAll();
    pictures_->page.FindChanges();
    RedrawView();
    // Has to come last, because RedrawView ends in RedrawOverlays, which shows the frame again.
    selection_frame_hidden_ = flags.Has(RedrawFlag::NoOverlays);
}

void CVX_VornControlMatUI::RedrawView()
{
    pictures_->top_ruler.InvalidateAll(); // they mark the guide lines
    pictures_->left_ruler.InvalidateAll();
    pictures_->page.Redraw();
    RedrawOverlays();
}

void CVX_VornControlMatUI::RedrawArea(const Bounds& internal)
{
    pictures_->page.RedrawObjects(internal);
    if (GetPreferences().show_reg_marks) // they may lie around the design
        pictures_->page.Redraw();
    RedrawOverlays();
}

void CVX_VornControlMatUI::RedrawChanges()
{
    // A preview, temporary objects and registration marks are drawn besides the page's own
    // objects, so with them everything is redrawn instead of just the changed places.
    if (preview_ || !temporary_objects_.empty() || GetPreferences().show_reg_marks)
        return Redraw();
    pictures_->page.FindChanges();
    RedrawOverlays();
}

void CVX_VornControlMatUI::RedrawOverlays()
{
    // Forgetting the frame makes the next GetSelectionFrame measure the selection anew.
    selection_frame_hidden_ = selection_frame_known_ = false;
    if (caret_blinks_)
        UpdateSelectionRect();
    RecomposeAll();
}

void CVX_VornControlMatUI::RecomposeAll()
{
    // The page layer is left alone here, and only what lies over it is composed again. Callers
    // that need the page drawn anew mark it themselves.
    pictures_->overlay_cache.InvalidateAll();
    pictures_->feedback = {view_.GetClientRect()}; // wherever it lies in this view
    Recompose(view_.GetClientRect());
}

void CVX_VornControlMatUI::Recompose(const CVX_Rect& area)
{
    // Both have to be marked. Without the first, a painting would copy old pixels from the layer;
    // without the second, no painting would be asked for.
    pictures_->overlay.Invalidate(area);
    if (!area.IsEmpty())
        Invalidate(area);
}

void CVX_VornControlMatUI::HideFeedback()
{
    if (drag_.view_moved)
        pictures_->page.Redraw();
    // The list is emptied as it is read, so each area is erased once and the caller can note new
    // ones.
    for (const CVX_Rect& area : std::exchange(pictures_->feedback, {}))
        Recompose(area);
}

void CVX_VornControlMatUI::ShowFeedback(const Bounds& area, double margin)
{
    // Must come before the new area is noted, since that replaces the list and the old place would
    // no longer be known.
    HideFeedback();
    pictures_->feedback = {view_.GetPixelsOf(area, margin)};
    Recompose(pictures_->feedback.back());
}

void CVX_VornControlMatUI::ShowFrameFeedback(const Bounds& area)
{
    HideFeedback();
    const auto [left, top, right, bottom] = area;
    // Four thin strips rather than the whole area, so that moving a large frame doesn't compose
    // its inside again each time.
    for (const Bounds& side : {Bounds{left, top, right, top}, Bounds{left, bottom, right, bottom},
                               Bounds{left, top, left, bottom}, Bounds{right, top, right, bottom}}) {
        pictures_->feedback.push_back(view_.GetPixelsOf(side, 2));
        Recompose(pictures_->feedback.back());
    }
}

void CVX_VornControlMatUI::AddFeedback(const Bounds& area, double margin)
{
    Recompose(view_.GetPixelsOf(area, margin));
}

// ---- Objects that lie on no page ----

void CVX_VornControlMatUI::AddTemporaryObject(CVX_VornObject* object, TemporaryList list)
{
    // A null object adds nothing, but the redraw still takes place.
    if (object)
        temporary_objects_.push_back({object, list});
    Redraw();
}

void CVX_VornControlMatUI::ClearTemporaryObjects()
{
    if (!std::exchange(temporary_objects_, {}).empty())
        Redraw();
}

void CVX_VornControlMatUI::OnObjectDeleted(const CVX_VornObject& object)
{
    // Only addresses are compared, and an object that was added more than once loses all its
    // entries. Deleted objects that aren't in the list cost no redraw.
    if (std::erase_if(temporary_objects_, [&](const TemporaryObject& entry) { return entry.object == &object; }) == 0)
        return;
    pictures_->page.Redraw();
    RecomposeAll();
}

void CVX_VornControlMatUI::BeginPreview(CanvasPreview preview)
{
    // The tools have to finish while the page is still shown, as they get no input once the
    // preview is set.
    NotifyTools();
    preview_ = std::move(preview);
    workspace_.Notify(Change::Tool);
    // The mat loses its marks during a preview, so its kept picture is of no use here, nor again
    // when the preview is left.
    Redraw(RedrawFlag::Mat);
}

void CVX_VornControlMatUI::LeavePreview()
{
    if (!preview_)
        return;
    // The preview is taken out before its function runs. That function then finds the canvas
    // already back on the page, and may call LeavePreview without being called again itself.
    const std::function<void()> leave = std::exchange(preview_, std::nullopt)->leave;
    workspace_.Notify(Change::Tool);
    Redraw(RedrawFlag::Mat);
    if (leave)
        leave();
}

// ---- The layers ----

void CVX_VornControlMatUI::ApplyViewTransform(CVX_GraphicsContext& context) const
{
    const Point origin = DocumentToScreen({});
    // Replaces the current matrix instead of adding to it, so calling this twice does no harm.
    // With a zoom of 2 and an origin at 30, internal 10 lands on pixel 50.
    const cairo_matrix_t matrix = {view_.zoom, 0, 0, view_.zoom, origin.x, origin.y};
    cairo_set_matrix(context.Cairo(), &matrix);
    // Has to follow the matrix, so that drawing code can divide by it to get lengths in pixels.
    context.scale = view_.zoom;
}

void CVX_VornControlMatUI::PaintMat(CVX_GraphicsContext& context) const
{
    pictures_->page.mat.CopyTo(context);
}

void CVX_VornControlMatUI::DrawMatBackground(CVX_GraphicsContext& context) const
{
    const CVX_VornProject* project = workspace_.GetCurrentProject();
    if (!project)
        return context.FillAll(WithoutProject);
    // Gets the context before the view transform and does its own placing by the view. The
    // templates and print margins after it rely on the transform.
    DrawStandardMat(context, view_, *project, preview_ ? MatMarks::None : MatMarks::AsPreferred);
    ApplyViewTransform(context);
    if (const CVX_VornPage* page = project->GetCurrentPage())
        DrawPageTemplates(context, *page);
    if (preview_ ? GetPreferences().show_preview_print_margins : GetPreferences().show_print_margins)
        DrawPrintMargins(context, *project, workspace_.GetDataList().printer.printer_name);
}

void CVX_VornControlMatUI::DrawTemporaryObjects(CVX_GraphicsContext& context, TemporaryList list) const
{
    const DrawFlags flags = DrawStrokes | FlagIf(!GetPreferences().outlines_only, DrawFills | DrawTranslucent);
    for (const TemporaryObject& entry : temporary_objects_) {
        if (entry.list == list)
            entry.object->Draw(context, flags);
    }
}

void CVX_VornControlMatUI::RenderDocument(CVX_GraphicsContext& context) const
{
    PaintMat(context);
    CVX_VornPage* page = workspace_.GetCurrentPage();
    if (!page)
        return;
    ApplyViewTransform(context);
    if (preview_)
        return preview_->draw(context);

    // One entry in the upper list is enough to leave out the whole selection.
    const bool replaces_selection =
        std::ranges::find(temporary_objects_, TemporaryList::Upper, &TemporaryObject::list) != temporary_objects_.end();
    // The order makes the stacking: lower entries under the page's objects, upper ones over them
    // and top ones over all, however they were mixed when added.
    DrawTemporaryObjects(context, TemporaryList::Lower);
    DrawObjectTree(context, page->Root(), replaces_selection ? ObjectChoice::Unselected : ObjectChoice::All,
                   current_tool_->GetObjectInHand());
    DrawTemporaryObjects(context, TemporaryList::Upper);
    DrawTemporaryObjects(context, TemporaryList::Top);
    if (GetPreferences().show_reg_marks)
        LayoutRegMarks(page->GetProject(), *page).DrawOnCanvas(context, GetRoomForMarks(page->GetProject()));
    // Guide lines are placed in pixels by the view, so the transform ends here. Anything in
    // internal units has to be drawn before this.
    cairo_identity_matrix(context.Cairo());
    if (page->guidelines_shown)
        DrawGuidelines(context, view_, *page);
}

PageScene CVX_VornControlMatUI::GetScene() const
{
    // The two functions hold this canvas, so a scene must not outlive it.
    PageScene scene{.view = view_,
                    .page = workspace_.GetCurrentPage(),
                    .in_hand = current_tool_->GetObjectInHand(),
                    .is_preview = preview_.has_value(),
                    .draw_mat = [this](CVX_GraphicsContext& context) { DrawMatBackground(context); },
                    .draw = [this](CVX_GraphicsContext& context) { RenderDocument(context); }};
    for (const TemporaryObject& entry : temporary_objects_)
        scene.others.push_back(entry.object);
    return scene;
}

void CVX_VornControlMatUI::ShowDrawn(const CVX_Rect& area)
{
    // The cache holds a copy of the page under the highlights. If it weren't marked too, a tool
    // with highlights would go on showing the old page there.
    pictures_->overlay_cache.Invalidate(area);
    Recompose(area);
}

bool CVX_VornControlMatUI::IsDrawingLater() const
{
    return !pictures_->page.IsUpToDate();
}

void CVX_VornControlMatUI::ReadPictures()
{
    const CVX_VornPage* page = workspace_.GetCurrentPage();
    if (!page)
        return;
    for (const CVX_VornObjectImage* image : ListImagesInView(view_, *page)) {
        // Asked before each image, so that after a cancellation no further one is begun.
        if (!IsCancelled())
            image->PrepareForCanvas();
    }
}

void CVX_VornControlMatUI::DrawSelectionOverlay(CVX_GraphicsContext& context) const
{
    // The frame is asked for last, since it may have to be measured first. It is none when nothing
    // is selected.
    if (selection_frame_hidden_ || !temporary_objects_.empty() || !current_tool_->ShowsSelectionFrame() ||
        !GetSelectionFrame())
        return;
    using overlay::Handles;
    const Handles handles = tool_type_ != CVX_VornToolType::Arrow           ? Handles::None
                            : GetPreferences().grip_mode == GripMode::Basic ? Handles::Icons
                                                                            : Handles::Squares;
    overlay::DrawSelectionFrame(context, view_, *GetSelectionFrame(), handles);
}

void CVX_VornControlMatUI::ComposeOverlay(CVX_GraphicsContext& context)
{
    CanvasPictures& pictures = *pictures_;
    // A preview or a missing page shows the page layer as it is, without highlights, feedback,
    // selection frame or caret.
    if (preview_ || !workspace_.GetCurrentPage()) {
        pictures.page.GetPicture().CopyTo(context);
        if (preview_ && !GetPreferences().show_preview_pen_colors)
            DrawCutDrawLegend(context, view_.client);
        return;
    }
    // Highlights are kept in a layer between page and overlay, so that feedback which moves with
    // the pointer doesn't cause them to be drawn again.
    if (current_tool_->HasHighlights()) {
        pictures.overlay_cache.SetSize(view_.client);
        pictures.overlay_cache.Update([&](CVX_GraphicsContext& cache) {
            pictures.page.GetPicture().CopyTo(cache);
            ApplyViewTransform(cache);
            current_tool_->DrawHighlights(cache);
        });
    }
    (current_tool_->HasHighlights() ? pictures.overlay_cache : pictures.page.GetPicture()).CopyTo(context);

    // The transform holds for the tool's feedback alone. What follows gets the context as it was
    // before.
    context.Save();
    ApplyViewTransform(context);
    current_tool_->DrawFeedback(context);
    context.Restore();
    DrawSelectionOverlay(context);
    DrawDraggedGuideline(context);
    DrawCaret(context);
    DrawComposition(context);
}

void CVX_VornControlMatUI::OnPaint(HDC dc)
{
    if (!workspace_.GetCurrentProject()) // the start does without the kept pictures, which are large
        return theme::FillArea(dc, GetClientRect(), WithoutProject);
    // The page comes first, because the overlay is composed from its picture. What the page
    // reports through ShowDrawn also marks the overlay, and that has to happen before the overlay
    // is updated.
    pictures_->page.Update(GetScene());
    KeptPicture& overlay = pictures_->overlay;
    overlay.SetSize(view_.client);
    overlay.Update([&](CVX_GraphicsContext& context) { ComposeOverlay(context); });
    // The rulers are painted into the overlay's own picture, so they have to follow its update,
    // which would otherwise cover them where it composes anew.
    DrawRulers();
    overlay.context.BlitToDC(0, 0, dc, 0, 0, view_.client.cx, view_.client.cy);
}

// ---- Rulers ----

bool CVX_VornControlMatUI::AreRulersShown() const
{
    return GetPreferences().show_rulers && workspace_.GetCurrentProject();
}

void CVX_VornControlMatUI::DrawRulers()
{
    if (!AreRulersShown())
        return;
    CVX_GraphicsContext& context = pictures_->overlay.context;
    const auto draw_band = [&](KeptPicture& band, Ruler ruler, SIZE size) {
        band.SetSize(size);
        band.Update(
            [&](CVX_GraphicsContext& strip) { DrawRulerBand(strip, ruler, view_, *workspace_.GetCurrentProject()); });
        // The whole band is copied each time, even if it wasn't drawn anew. This wipes out the
        // grey extent and the pointer's marks of the last time, which exist only in the overlay.
        band.context.PaintRegionTo(context, 0, 0, 0, 0, size.cx, size.cy);
    };
    draw_band(pictures_->top_ruler, Ruler::Top, {view_.client.cx, RulerSize});
    draw_band(pictures_->left_ruler, Ruler::Left, {RulerSize, view_.client.cy});

    context.Save();
    if (drag_.IsOnHandle() && tool_type_ != CVX_VornToolType::Crop && CountSelected() > 0) {
        const CVX_Rect extent = view_.GetPixelsOf(workspace_.GetSelection()->GetBounds(), 0);
        // The grey bars start no nearer than the end of the crossing ruler, which keeps them out
        // of the corner. A selection that ends before that gets a bar of length zero.
        const int left = std::max(extent.left, RulerSize), top = std::max(extent.top, RulerSize);
        context.AddRectangle(ToPoint({left, 0}), std::max(extent.right - left, 0), RulerSize);
        context.AddRectangle(ToPoint({0, top}), RulerSize, std::max(extent.bottom - top, 0));
        context.SetSourceRgba(overlay::Gray, 0.5);
        context.Fill();
    }
    const POINT offset = GetHotOffset(cursor_kind_);
    const int x = std::max(pointer_.x + offset.x, RulerSize), y = std::max(pointer_.y + offset.y, RulerSize);
    // A dashed line across each ruler at the cursor's hot point, with two pixels drawn and two
    // left out. The limit above keeps both lines out of the corner.
    for (int along = 0; along < RulerSize; along += 4) {
        context.AddRectangle(ToPoint({x, along}), 1, 2);
        context.AddRectangle(ToPoint({along, y}), 2, 1);
    }
    context.SetSourceRgb(overlay::Red);
    context.Fill();
    context.Restore();
}

// At once, and each strip by itself: the one rectangle that a window keeps for its next painting would be all of it.
void CVX_VornControlMatUI::BlitRulersToWindow()
{
    // Without a surface there is no overlay picture to draw on or copy from.
    if (!AreRulersShown() || !pictures_->overlay.context.Surface())
        return;
    // Brings the kept overlay up to date before copying, so that a later painting shows the same
    // marks.
    DrawRulers();
    for (const CVX_Rect& strip :
         {CVX_Rect{0, 0, view_.client.cx, RulerSize}, CVX_Rect{0, 0, RulerSize, view_.client.cy}}) {
        // Both strips begin at 0, 0, so their right and bottom edges serve as width and height.
        DrawNow(strip, [&](HDC dc) { pictures_->overlay.context.BlitToDC(0, 0, dc, 0, 0, strip.right, strip.bottom); });
    }
}
