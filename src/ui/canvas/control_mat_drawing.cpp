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
constexpr double HairlineReach = 6; // pixels: from afar, lines and their sharp corners are wider than they should be

} // namespace

// ---- What has changed ----

void CVX_VornControlMatUI::Redraw(Flags<RedrawFlag> flags)
{
    if (flags & RedrawFlag::Mat)
        pictures_->mat.InvalidateAll();
    pictures_->top_ruler.InvalidateAll(); // they mark the guide lines
    pictures_->left_ruler.InvalidateAll();
    pictures_->document.InvalidateAll();
    pictures_->drawn_page_old = true;
    RedrawOverlays();
    selection_frame_hidden_ = flags.Has(RedrawFlag::NoOverlays);
}

void CVX_VornControlMatUI::RedrawArea(const Bounds& internal)
{
    EndZoom();
    pictures_->document.Invalidate(view_.GetPixelsOf(internal, HairlineReach));
    pictures_->drawn_page.NoteDrawn(internal);
    if (GetPreferences().show_reg_marks) // they may lie around the design
        pictures_->document.InvalidateAll();
    RedrawOverlays();
}

void CVX_VornControlMatUI::RedrawChanges()
{
    EndZoom();
    if (preview_ || !temporary_objects_.empty() || GetPreferences().show_reg_marks)
        return Redraw();
    pictures_->drawn_page_old = true;
    RedrawOverlays();
}

void CVX_VornControlMatUI::RedrawOverlays()
{
    selection_frame_hidden_ = selection_frame_known_ = false;
    if (caret_blinks_)
        UpdateSelectionRect();
    RecomposeAll();
}

void CVX_VornControlMatUI::RecomposeAll()
{
    pictures_->overlay_cache.InvalidateAll();
    pictures_->feedback = {view_.GetClientRect()}; // wherever it lies in this view
    Recompose(view_.GetClientRect());
}

void CVX_VornControlMatUI::Recompose(const CVX_Rect& area)
{
    pictures_->overlay.Invalidate(area);
    if (!area.IsEmpty())
        Invalidate(area);
}

void CVX_VornControlMatUI::HideFeedback()
{
    if (drag_.view_moved)
        pictures_->document.InvalidateAll();
    for (const CVX_Rect& area : std::exchange(pictures_->feedback, {}))
        Recompose(area);
}

void CVX_VornControlMatUI::ShowFeedback(const Bounds& area, double margin)
{
    HideFeedback();
    pictures_->feedback = {view_.GetPixelsOf(area, margin)};
    Recompose(pictures_->feedback.back());
}

void CVX_VornControlMatUI::ShowFrameFeedback(const Bounds& area)
{
    HideFeedback();
    const auto [left, top, right, bottom] = area;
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
    if (std::erase_if(temporary_objects_, [&](const TemporaryObject& entry) { return entry.object == &object; }) == 0)
        return;
    pictures_->document.InvalidateAll();
    RecomposeAll();
}

void CVX_VornControlMatUI::BeginPreview(CanvasPreview preview)
{
    NotifyTools();
    preview_ = std::move(preview);
    workspace_.Notify(Change::Tool);
    Redraw(RedrawFlag::Mat);
}

void CVX_VornControlMatUI::LeavePreview()
{
    if (!preview_)
        return;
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
    const cairo_matrix_t matrix = {view_.zoom, 0, 0, view_.zoom, origin.x, origin.y};
    cairo_set_matrix(context.Cairo(), &matrix);
    context.scale = view_.zoom;
}

void CVX_VornControlMatUI::PaintMat(CVX_GraphicsContext& context) const
{
    pictures_->mat.CopyTo(context);
}

void CVX_VornControlMatUI::DrawMatBackground(CVX_GraphicsContext& context) const
{
    const CVX_VornProject* project = workspace_.GetCurrentProject();
    if (!project)
        return context.FillAll(WithoutProject);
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

    const bool replaces_selection =
        std::ranges::find(temporary_objects_, TemporaryList::Upper, &TemporaryObject::list) != temporary_objects_.end();
    DrawTemporaryObjects(context, TemporaryList::Lower);
    DrawObjectTree(context, page->Root(), replaces_selection ? ObjectChoice::Unselected : ObjectChoice::All,
                   current_tool_->GetObjectInHand());
    DrawTemporaryObjects(context, TemporaryList::Upper);
    DrawTemporaryObjects(context, TemporaryList::Top);
    if (GetPreferences().show_reg_marks)
        LayoutRegMarks(page->GetProject(), *page).DrawOnCanvas(context, GetRoomForMarks(page->GetProject()));
    cairo_identity_matrix(context.Cairo());
    if (page->guidelines_shown)
        DrawGuidelines(context, view_, *page);
}

// ---- Pages that take long to draw ----

bool CVX_VornControlMatUI::TakesLonger(std::chrono::milliseconds time, const std::vector<CVX_Rect>& areas) const
{
    const auto is_intricate = [](const TemporaryObject& entry) { return TakeLongToDraw({entry.object}); };
    if (!areas.empty() && std::ranges::any_of(temporary_objects_, is_intricate))
        return true;
    std::vector<Bounds> internal;
    for (const CVX_Rect& area : areas)
        internal.push_back(view_.GetInternalAreaOf(area));
    return pictures_->drawn_page.EstimateDrawing(internal) > time;
}

// The page is drawn when the wheel rests, if that takes longer than from notch to notch.
void CVX_VornControlMatUI::BeginZoom()
{
    constexpr std::chrono::milliseconds one_frame{16};
    constexpr int rest = 200;
    if (!is_zooming_ && !TakesLonger(one_frame, {view_.GetClientRect()}))
        return;
    is_zooming_ = true;
    zoom_timer_.Once(rest);
}

void CVX_VornControlMatUI::EndZoom()
{
    if (!std::exchange(is_zooming_, false))
        return;
    zoom_timer_.Stop();
    Redraw();
}

void CVX_VornControlMatUI::KeepSeen()
{
    CanvasPictures& pictures = *pictures_;
    if (pictures.seen.Surface() || !pictures.document.context.Surface())
        return;
    pictures.seen.Create(pictures.document_view.client.cx, pictures.document_view.client.cy, SurfaceKind::Window);
    pictures.document.CopyTo(pictures.seen);
    pictures.seen_view = pictures.document_view;
}

void CVX_VornControlMatUI::DrawSeen(CVX_GraphicsContext& context) const
{
    PaintMat(context);
    if (!pictures_->seen.Surface())
        return;
    const MatView& before = pictures_->seen_view;
    const double factor = view_.zoom / before.zoom;
    const Point corner = view_.DocumentToScreen({}) - before.DocumentToScreen({}) * factor;
    const cairo_matrix_t matrix = {factor, 0, 0, factor, corner.x, corner.y};
    cairo_t* cairo = context.Cairo();
    cairo_set_matrix(cairo, &matrix);
    cairo_set_source_surface(cairo, pictures_->seen.Surface(), 0, 0);
    cairo_pattern_set_filter(cairo_get_source(cairo), CAIRO_FILTER_FAST);
    cairo_paint(cairo);
}

void CVX_VornControlMatUI::DrawApart()
{
    constexpr int look_again = 15; // milliseconds
    KeptPicture& document = pictures_->document;
    if (is_zooming_ || document.IsUpToDate() || document.IsDrawnApart())
        return;
    const auto draw = [this](CVX_GraphicsContext& context) { RenderDocument(context); };
    if (pictures_->reader.Read(ListImagesInView())) // else each process would
        return drawing_timer_.Repeat(look_again);
    if (document.DrawApart(draw))
        return drawing_timer_.Repeat(look_again);
    document.UpdateInBoxes(draw);
    pictures_->seen.Release();
    RecomposeAll();
}

void CVX_VornControlMatUI::ShowDrawn()
{
    KeptPicture& document = pictures_->document;
    if (!document.IsDrawnApart())
        return workspace_.AreDocumentsInWork() ? drawing_timer_.Once(100) : DrawApart();
    const CVX_Rect area = document.TakeDrawn();
    pictures_->overlay_cache.Invalidate(area);
    Recompose(area);
    if (document.IsDrawnApart())
        return;
    drawing_timer_.Stop();
    if (document.IsUpToDate())
        pictures_->seen.Release();
    else
        RecomposeAll();
}

bool CVX_VornControlMatUI::IsDrawingLater() const
{
    return !pictures_->document.IsUpToDate();
}

std::vector<const CVX_VornObjectImage*> CVX_VornControlMatUI::ListImagesInView() const
{
    ObjectLinks all;
    if (CVX_VornPage* page = workspace_.GetCurrentPage())
        page->Root().CollectImages(all);
    const Bounds seen = view_.GetInternalAreaOf(view_.GetClientRect());
    std::vector<const CVX_VornObjectImage*> images;
    for (const CVX_VornObject* object : all) {
        if (const auto* image = dynamic_cast<const CVX_VornObjectImage*>(object);
            image && image->GetBounds().Overlaps(seen))
            images.push_back(image);
    }
    return images;
}

void CVX_VornControlMatUI::ReadPictures()
{
    for (const CVX_VornObjectImage* image : ListImagesInView()) {
        if (!IsCancelled())
            image->PrepareForCanvas();
    }
}

void CVX_VornControlMatUI::UpdateDocumentPicture()
{
    constexpr std::chrono::milliseconds unnoticed{40};
    CanvasPictures& pictures = *pictures_;
    KeptPicture& document = pictures.document;
    const CVX_VornPage* page = workspace_.GetCurrentPage();
    const std::pair<uint32_t, int32_t> shown = {page ? page->GetProject().GetId() : 0, page ? page->GetId() : 0};
    const bool is_other_page = std::exchange(pictures.document_page, shown) != shown;
    if (is_other_page) {
        pictures.seen.Release();
        document.Forget();
    }
    if (!is_zooming_ && page && !preview_ && std::exchange(pictures.drawn_page_old, false)) {
        for (const Bounds& area : pictures.drawn_page.TakeChanges(*page, current_tool_->GetObjectInHand()))
            document.Invalidate(view_.GetPixelsOf(area, HairlineReach));
    }
    const bool is_scaled = !view_.IsAsLargeAs(pictures.document_view);
    const auto has_unread_images = [&] {
        return pictures.drawn_page.MayShowImages() &&
               std::ranges::any_of(ListImagesInView(), [](const CVX_VornObjectImage* image) {
                   return !image->IsReadFor(image->GetCanvasScale());
               });
    };
    const bool takes_long =
        is_zooming_ ||
        TakesLonger(unnoticed, is_scaled ? std::vector{view_.GetClientRect()} : document.GetBoxesToDraw()) ||
        (!preview_ && (is_scaled || !document.IsUpToDate()) && has_unread_images());
    if (is_scaled) {
        if (takes_long && !is_other_page)
            KeepSeen();
        document.Forget();
    }
    pictures.mat.SetSize(view_.client);
    document.SetSize(view_.client);
    pictures.document_view = view_;
    pictures.mat.UpdateInBoxes([&](CVX_GraphicsContext& context) { DrawMatBackground(context); });

    if (takes_long) {
        document.FillBlank([&](CVX_GraphicsContext& context) { DrawSeen(context); });
        if (!document.IsDrawnApart())
            drawing_timer_.Once(1); // after all windows: what they write to is copied once there are other processes
        return;
    }
    document.UpdateInBoxes([&](CVX_GraphicsContext& context) { RenderDocument(context); });
    if (document.IsUpToDate())
        pictures.seen.Release();
}

void CVX_VornControlMatUI::DrawSelectionOverlay(CVX_GraphicsContext& context) const
{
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
    if (preview_ || !workspace_.GetCurrentPage()) {
        pictures.document.CopyTo(context);
        if (preview_ && !GetPreferences().show_preview_pen_colors)
            DrawCutDrawLegend(context, view_.client);
        return;
    }
    if (current_tool_->HasHighlights()) {
        pictures.overlay_cache.SetSize(view_.client);
        pictures.overlay_cache.Update([&](CVX_GraphicsContext& cache) {
            pictures.document.CopyTo(cache);
            ApplyViewTransform(cache);
            current_tool_->DrawHighlights(cache);
        });
    }
    (current_tool_->HasHighlights() ? pictures.overlay_cache : pictures.document).CopyTo(context);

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
    UpdateDocumentPicture();
    KeptPicture& overlay = pictures_->overlay;
    overlay.SetSize(view_.client);
    overlay.Update([&](CVX_GraphicsContext& context) { ComposeOverlay(context); });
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
        band.context.PaintRegionTo(context, 0, 0, 0, 0, size.cx, size.cy);
    };
    draw_band(pictures_->top_ruler, Ruler::Top, {view_.client.cx, RulerSize});
    draw_band(pictures_->left_ruler, Ruler::Left, {RulerSize, view_.client.cy});

    context.Save();
    if (drag_.IsOnHandle() && tool_type_ != CVX_VornToolType::Crop && CountSelected() > 0) {
        const CVX_Rect extent = view_.GetPixelsOf(workspace_.GetSelection()->GetBounds(), 0);
        const int left = std::max(extent.left, RulerSize), top = std::max(extent.top, RulerSize);
        context.AddRectangle(ToPoint({left, 0}), std::max(extent.right - left, 0), RulerSize);
        context.AddRectangle(ToPoint({0, top}), RulerSize, std::max(extent.bottom - top, 0));
        context.SetSourceRgba(overlay::Gray, 0.5);
        context.Fill();
    }
    const POINT offset = GetHotOffset(cursor_kind_);
    const int x = std::max(pointer_.x + offset.x, RulerSize), y = std::max(pointer_.y + offset.y, RulerSize);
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
    if (!AreRulersShown() || !pictures_->overlay.context.Surface())
        return;
    DrawRulers();
    for (const CVX_Rect& strip :
         {CVX_Rect{0, 0, view_.client.cx, RulerSize}, CVX_Rect{0, 0, RulerSize, view_.client.cy}}) {
        DrawNow(strip, [&](HDC dc) { pictures_->overlay.context.BlitToDC(0, 0, dc, 0, 0, strip.right, strip.bottom); });
    }
}
