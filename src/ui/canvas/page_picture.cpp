#include "ui/canvas/page_picture.h"

#include "document/pictures/image_object.h"
#include "document/project/page.h"
#include "document/project/project.h"
#include "platform/system/clock.h"

#include <algorithm>

static constexpr double HairlineReach = 6; // pixels: from afar, lines and their sharp corners are wider than they are

std::vector<const CVX_VornObjectImage*> ListImagesInView(const MatView& view, const CVX_VornPage& page)
{
    ObjectLinks all;
    page.Root().CollectImages(all);
    const Bounds seen = view.GetInternalAreaOf(view.GetClientRect());
    std::vector<const CVX_VornObjectImage*> images;
    for (const CVX_VornObject* object : all) {
        if (const auto* image = dynamic_cast<const CVX_VornObjectImage*>(object);
            image && image->GetBounds().Overlaps(seen))
            images.push_back(image);
    }
    return images;
}

PagePicture::PagePicture(const CVX_Window& canvas, std::function<void(const CVX_Rect&)> on_drawn)
    : late_(canvas, std::move(on_drawn)), reader_(canvas)
{
}

void PagePicture::RedrawObjects(const Bounds& internal)
{
    late_.picture.Invalidate(view_.GetPixelsOf(internal, HairlineReach));
    objects_.NoteDrawn(internal);
}

void PagePicture::Scroll(const MatView& view)
{
    if (!view.IsAsLargeAs(view_))
        return; // all will be drawn
    const POINT shift = {view_.scroll.x - view.scroll.x, view_.scroll.y - view.scroll.y};
    mat.Shift(shift);
    late_.picture.Shift(shift);
    view_.scroll = view.scroll;
}

bool PagePicture::TakesLonger(std::chrono::milliseconds time, const PageScene& scene,
                              const std::vector<CVX_Rect>& areas) const
{
    if (!areas.empty() && TakeLongToDraw(scene.others))
        return true;
    std::vector<Bounds> internal;
    for (const CVX_Rect& area : areas)
        internal.push_back(scene.view.GetInternalAreaOf(area));
    return objects_.EstimateDrawing(internal) > time;
}

void PagePicture::Update(const PageScene& scene)
{
    constexpr std::chrono::milliseconds unnoticed{40}, one_frame{16};
    constexpr int rest = 200; // of the wheel
    KeptPicture& picture = late_.picture;
    const std::pair<uint32_t, int32_t> page = {scene.page ? scene.page->GetProject().GetId() : 0,
                                               scene.page ? scene.page->GetId() : 0};
    const bool is_other_page = std::exchange(page_, page) != page, is_scaled = !scene.view.IsAsLargeAs(view_);
    if (is_other_page)
        seen_.Release();
    if (is_other_page || is_scaled)
        picture.Forget();
    if (is_scaled)
        mat.InvalidateAll();
    if (scene.page && !scene.is_preview && std::exchange(may_have_changed_, false)) {
        for (const Bounds& area : objects_.TakeChanges(*scene.page, scene.in_hand))
            picture.Invalidate(scene.view.GetPixelsOf(area, HairlineReach));
    }

    const bool is_zooming = is_scaled && GetTickCount64() < std::exchange(last_zoom_, GetTickCount64()) + rest;
    const std::vector<CVX_Rect> areas = is_scaled ? std::vector{scene.view.GetClientRect()} : picture.GetBoxesToDraw();
    const bool waits_for_images = !areas.empty() && IsReadingImages(scene);
    const bool takes_long = waits_for_images || TakesLonger(is_zooming ? one_frame : unnoticed, scene, areas);
    if (is_scaled && takes_long && !is_other_page)
        KeepSeen();
    if (is_zooming && takes_long)
        late_.Rest(rest);
    mat.SetSize(scene.view.client);
    picture.SetSize(scene.view.client);
    view_ = scene.view;
    mat.UpdateInBoxes(scene.draw_mat);

    const auto draw_seen = [this](CVX_GraphicsContext& context) { DrawSeen(context); };
    if (waits_for_images)
        picture.FillBlank(draw_seen);
    else
        late_.Update(scene.draw, draw_seen, takes_long);
    if (picture.IsUpToDate())
        seen_.Release();
}

bool PagePicture::Settle(const PageScene& scene)
{
    Update(scene);
    const auto is_settled = [this] { return late_.picture.GetBoxesToDraw().empty(); };
    if (is_settled())
        return true;
    late_.Hurry();
    Update(scene);
    return is_settled();
}

// ---- What was seen before ----

void PagePicture::KeepSeen()
{
    const KeptPicture& picture = late_.picture;
    if (seen_.Surface() || !picture.context.Surface())
        return;
    seen_.Create(picture.context.Width(), picture.context.Height(), SurfaceKind::Window);
    picture.CopyTo(seen_);
    seen_view_ = view_;
}

void PagePicture::DrawSeen(CVX_GraphicsContext& context) const
{
    mat.CopyTo(context);
    if (!seen_.Surface())
        return;
    const double factor = view_.zoom / seen_view_.zoom;
    const Point corner = view_.DocumentToScreen({}) - seen_view_.DocumentToScreen({}) * factor;
    const cairo_matrix_t matrix = {factor, 0, 0, factor, corner.x, corner.y};
    cairo_t* cairo = context.Cairo();
    cairo_set_matrix(cairo, &matrix);
    cairo_set_source_surface(cairo, seen_.Surface(), 0, 0);
    cairo_pattern_set_filter(cairo_get_source(cairo), CAIRO_FILTER_FAST);
    cairo_paint(cairo);
}

// ---- Photographs ----

// Their files are read on a thread of its own, or each process that draws would do it.
bool PagePicture::IsReadingImages(const PageScene& scene)
{
    if (scene.is_preview || !scene.page || !objects_.MayShowImages())
        return false;
    std::vector<ReadImage> wanted; // each of another file
    for (const CVX_VornObjectImage* image : ListImagesInView(scene.view, *scene.page)) {
        const auto is_same = [&](const ReadImage& each) {
            return each.files.side_file.GetPath() == image->side_file.GetPath();
        };
        if (const auto found = std::ranges::find_if(read_, is_same); found != read_.end())
            image->TakeRead(*found->surfaces); // for all that share the file
        const double scale = image->GetCanvasScale();
        if (image->IsReadFor(scale))
            continue;
        if (const auto known = std::ranges::find_if(wanted, is_same); known != wanted.end())
            known->scale = std::max(known->scale, scale);
        else
            wanted.push_back({PictureCopy(*image), scale});
    }
    read_.clear();
    if (wanted.empty() || reader_.IsRunning())
        return !wanted.empty();
    const auto read = [wanted] {
        std::vector<ReadImage> images = wanted;
        for (ReadImage& image : images)
            image.surfaces = image.files.ReadApart(image.scale);
        return images;
    };
    reader_.Start(read, [this](std::vector<ReadImage> images) {
        read_ = std::move(images);
        late_.on_drawn(view_.GetClientRect());
    });
    return true;
}
