#include "ui/cut/preview/control_cut_preview.h"

#include "cutting/catalogue/cutter_brand.h"
#include "cutting/jobs/cut_job_list.h"
#include "document/project/project.h"
#include "geometry/units.h"
#include "imaging/gdi_font.h"
#include "platform/drawing/theme.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr double K = InternalUnitsFactor;
constexpr int margin = 20, ruler_size = 16; // pixels
constexpr double zoom_step = 0.1, smallest_zoom = 1e-4, largest_fitted_zoom = 50;
constexpr COLORREF ground = RGB(119, 119, 119), ruler_ground = RGB(221, 221, 221), arrow_color = RGB(30, 85, 152);

Point Transform(const cairo_matrix_t& matrix, Point point)
{
    cairo_matrix_transform_point(&matrix, &point.x, &point.y);
    return point;
}

Bounds Transform(const cairo_matrix_t& matrix, const Bounds& bounds) // by right angles
{
    Bounds result = Bounds::Of(Transform(matrix, Point{bounds.left, bounds.top}));
    result.Include(Transform(matrix, Point{bounds.right, bounds.bottom}));
    return result;
}

std::optional<Bounds> BoundsOf(const ObjectLinks& objects, bool selected_only)
{
    std::optional<Bounds> all;
    for (const CVX_VornObject* object : objects) {
        const Bounds bounds = object->GetBounds();
        if (bounds == Bounds() || (selected_only && !object->IsSelected()))
            continue;
        const Point first = Point{bounds.left, bounds.top} / K;
        if (!all)
            all = Bounds::Of(first);
        all->Include(first);
        all->Include(Point{bounds.right, bounds.bottom} / K);
    }
    return all;
}

int Round(double pixels)
{
    return static_cast<int>(std::lround(std::clamp(pixels, -1e9, 1e9)));
}

// The object's own, dark enough for a thin line on white, and black for a gray: that is for lines that aren't cut.
CVX_VornColor GetLineColor(const CVX_VornObject& object)
{
    constexpr int light = 170, gray = 32;
    CVX_VornColor color;
    if (object.HasStroke())
        object.GetStrokeColor(color);
    else if (object.HasFill())
        object.GetFillColor(color);
    const COLORREF own = color.ToColorRef();
    const int red = GetRValue(own), green = GetGValue(own), blue = GetBValue(own);
    if (std::max({red, green, blue}) - std::min({red, green, blue}) < gray)
        return {};
    const int divisor = (2 * red + 5 * green + blue) / 8 < light ? 1 : 3;
    return CVX_VornColor::FromColorRef(RGB(red / divisor, green / divisor, blue / divisor));
}

} // namespace

// ---- The objects ----

void CVX_VornControlCutPreviewData::KeepTool(int32_t holder)
{
    std::erase_if(objects, [&](const CVX_VornObject* object) { return HolderOf(*object) != holder; });
}

std::optional<Bounds> CVX_VornControlCutPreviewData::GetBounds() const
{
    return BoundsOf(objects, selected_only);
}

std::optional<Bounds> CVX_VornControlCutPreviewData::GetWholeBounds() const
{
    if (on_material)
        return Bounds{on_material->left / K, on_material->top / K, on_material->right / K, on_material->bottom / K};
    return BoundsOf(whole_cut.empty() ? objects : whole_cut, selected_only);
}

// ---- Where things lie ----

CVX_VornControlCutPreview::CVX_VornControlCutPreview(const CutContext& cut)
    : CVX_ControlScrollViewContent(L"WNDCLASS_CONTROLVORNCUTPREVIEW"), cut_(cut)
{
    CreateMatPainter();
}

void CVX_VornControlCutPreview::CreateMatPainter()
{
    machine_ = CVX_VornControlCutPreview_Cutter::Build(cut_.GetCutter(), cut_.project.GetMatHeight(),
                                                       cut_.project.GetMatWidth());
}

bool CVX_VornControlCutPreview::IsVertical() const
{
    return cut_.project.mat_orientation == MatOrientation::Vertical;
}

Bounds CVX_VornControlCutPreview::GetMat() const
{
    const double across = cut_.project.GetMatHeight(), along = cut_.project.GetMatWidth();
    return IsVertical() ? Bounds{0, 0, across, along} : Bounds{0, 0, along, across};
}

// A horizontal mat is a vertical one turned to the left.
cairo_matrix_t CVX_VornControlCutPreview::GetMachinePlacement() const
{
    return IsVertical() ? cairo_matrix_t{1, 0, 0, 1, 0, 0} : cairo_matrix_t{0, -1, 1, 0, 0, GetMat().bottom};
}

Bounds CVX_VornControlCutPreview::GetScene() const
{
    Bounds scene = GetMat();
    if (machine_) {
        const Bounds machine = Transform(GetMachinePlacement(), machine_->GetBounds());
        scene.Include(Point{machine.left, machine.top});
        scene.Include(Point{machine.right, machine.bottom});
    }
    return scene;
}

cairo_matrix_t CVX_VornControlCutPreview::GetJobPlacement() const
{
    const CutChoices& choices = cut_.jobs.choices;
    const Bounds mat = GetMat(), job = data.GetWholeBounds().value_or(mat);
    cairo_matrix_t placement = {1, 0, 0, 1, 0, 0};
    if (choices.mirror_horizontally) {
        placement.xx = -1;
        placement.x0 = job.left + job.right;
    }
    if (choices.mirror_vertically) {
        placement.yy = -1;
        placement.y0 = job.top + job.bottom;
    }
    if (choices.place == CutMode::Origin) {
        const int32_t corner = cut_.GetCutter().GetOriginCorner();
        const bool right = corner & OriginCorner::Right, bottom = corner & OriginCorner::Bottom;
        placement.x0 +=
            (IsVertical() ? right : bottom) ? std::max(0.0, mat.right - job.right) : std::min(0.0, -job.left);
        placement.y0 +=
            (IsVertical() ? bottom : !right) ? std::max(0.0, mat.bottom - job.bottom) : std::min(0.0, -job.top);
    }
    if (machine_ && machine_->TurnsJob()) {
        const cairo_matrix_t half_turn = {-1, 0, 0, -1, mat.right, mat.bottom};
        cairo_matrix_multiply(&placement, &placement, &half_turn);
    }
    return placement;
}

// ---- The view ----

double CVX_VornControlCutPreview::GetPixelsPerInch() const
{
    return K * zoom_;
}

SIZE CVX_VornControlCutPreview::GetContentSize() const
{
    const Bounds scene = GetScene();
    return {2 * margin + Round(scene.Width() * GetPixelsPerInch()),
            2 * margin + Round(scene.Height() * GetPixelsPerInch())};
}

Point CVX_VornControlCutPreview::GetMatCorner() const
{
    const Bounds scene = GetScene();
    const POINT scroll = GetScrollPos();
    return {1.0 * margin - scroll.x - Round(scene.left * GetPixelsPerInch()),
            1.0 * margin - scroll.y - Round(scene.top * GetPixelsPerInch())};
}

void CVX_VornControlCutPreview::Show(double zoom, Point inches, Point at_pixel)
{
    zoom_ = std::max(zoom, smallest_zoom);
    fits_mat_ = false;
    const Bounds scene = GetScene();
    const Point scroll =
        (inches - Point{scene.left, scene.top}) * GetPixelsPerInch() + Point{margin, margin} - at_pixel;
    ScrollTo(Round(scroll.x), Round(scroll.y));
}

void CVX_VornControlCutPreview::Fit(const Bounds& inches)
{
    constexpr int room = margin + 10;
    constexpr double slack = 0.02; // but a roll of vinyl hasn't that much to give
    const double zoom = std::min((GetWidth() - room) / inches.Width(), (GetHeight() - room) / inches.Height()) / K;
    Show(std::max(zoom - slack, 0.8 * zoom), {inches.left, inches.top}, {margin, margin});
}

void CVX_VornControlCutPreview::FitToView()
{
    if (cut_.GetCutter().brand.id == Brand::Gcc)
        Fit(GetScene());
    else
        ZoomToMat();
}

void CVX_VornControlCutPreview::ZoomToMat()
{
    Fit(GetMat());
    fits_mat_ = true;
}

void CVX_VornControlCutPreview::ZoomToDesign()
{
    const std::optional<Bounds> bounds = data.GetBounds();
    if (!bounds)
        return ZoomAboutMiddle(1);
    constexpr double thinnest = 1e-3; // a straight line has no width
    const Bounds design = Transform(GetJobPlacement(), *bounds);
    const double zoom = std::min((GetWidth() - 2 * margin) / std::max(design.Width(), thinnest),
                                 (GetHeight() - 2 * margin) / std::max(design.Height(), thinnest));
    Show(std::min(zoom / K, largest_fitted_zoom), {design.left, design.top}, {margin, margin});
}

void CVX_VornControlCutPreview::ZoomAboutMiddle(double zoom)
{
    const Point middle = {GetWidth() / 2.0, GetHeight() / 2.0};
    Show(zoom, (middle - GetMatCorner()) / GetPixelsPerInch(), middle);
}

void CVX_VornControlCutPreview::ZoomIn()
{
    ZoomAboutMiddle(zoom_ + zoom_step);
}

void CVX_VornControlCutPreview::ZoomOut()
{
    ZoomAboutMiddle(std::min(zoom_, std::max(zoom_ - zoom_step, zoom_step)));
}

void CVX_VornControlCutPreview::OnSize(int, int)
{
    if (fits_mat_)
        ZoomToMat();
    else
        ScrollTo(GetScrollPos().x, GetScrollPos().y);
}

void CVX_VornControlCutPreview::OnLButtonDown(int x, int y, UINT)
{
    SetCapture();
    pan_ = Pan::Pressed;
    last_point_ = {x, y};
}

void CVX_VornControlCutPreview::OnLButtonUp(int, int, UINT)
{
    ReleaseCapture();
}

void CVX_VornControlCutPreview::OnMouseMove(int x, int y, UINT)
{
    constexpr int drag_threshold = 5;
    const int dx = last_point_.x - x, dy = last_point_.y - y;
    if (pan_ == Pan::Idle || (pan_ == Pan::Pressed && std::max(std::abs(dx), std::abs(dy)) <= drag_threshold))
        return;
    pan_ = Pan::Panning;
    fits_mat_ = false;
    last_point_ = {x, y};
    ScrollTo(GetScrollPos().x + dx, GetScrollPos().y + dy);
}

// ---- Drawing ----

void CVX_VornControlCutPreview::Refresh()
{
    buffer_is_stale_ = true;
    Invalidate();
}

void CVX_VornControlCutPreview::OnPaint(HDC dc)
{
    if (std::exchange(buffer_is_stale_, false))
        Render();
    buffer_.BlitToDC(0, 0, dc, 0, 0, buffer_.Width(), buffer_.Height());
    DrawRulers(dc);
}

void CVX_VornControlCutPreview::Render()
{
    if (!buffer_.Create(GetWidth(), GetHeight(), SurfaceKind::Window))
        return;
    cairo_t* cairo = buffer_.Cairo();
    const Point corner = GetMatCorner();
    const cairo_matrix_t view = {GetPixelsPerInch(), 0, 0, GetPixelsPerInch(), corner.x, corner.y};
    cairo_matrix_t machine_view = GetMachinePlacement();
    cairo_matrix_multiply(&machine_view, &machine_view, &view);

    buffer_.FillAll(ground);
    buffer_.Save();
    cairo_set_matrix(cairo, &machine_view);
    if (machine_)
        machine_->Draw(cairo);
    cairo_set_matrix(cairo, &view);
    buffer_.FillRectF(GetMat(), RGB(255, 255, 255)); // over the machine, which would hide the design
    DrawJob();
    cairo_set_matrix(cairo, &machine_view);
    DrawFeedArrows();
    buffer_.Restore();
}

void CVX_VornControlCutPreview::DrawJob()
{
    cairo_t* cairo = buffer_.Cairo();
    const cairo_matrix_t placement = GetJobPlacement();
    buffer_.Save();
    cairo_transform(cairo, &placement);
    cairo_scale(cairo, 1 / K, 1 / K);
    cairo_set_line_width(cairo, 1 / zoom_);
    cairo_set_tolerance(cairo, 0.3);
    buffer_.scale = zoom_;
    const DrawFlags chosen = FlagIf(data.selected_only, DrawSelectedOnly);
    const auto draw_line = [&](CVX_VornObject* object, const CVX_VornColor& color) {
        const DrawFlags as_line = DrawStrokes | KeepLineWidth | DrawOutlines | StrokeWithColor;
        for (CVX_VornObject* line : GetCutLines(*object))
            line->Draw(buffer_, as_line | chosen, nullptr, &color);
    };

    // The design is pale, and each line that is cut lies over it, whatever covers it there.
    constexpr double paleness = 0.25;
    cairo_push_group(cairo);
    for (CVX_VornObject* object : data.objects)
        object->Draw(buffer_, DrawFills | DrawFullPictures | chosen);
    cairo_pop_group_to_source(cairo);
    cairo_paint_with_alpha(cairo, paleness);
    for (const auto& [gray, pixels] : {std::pair(255, 3), {180, 1}}) { // on any ground
        cairo_set_line_width(cairo, pixels / zoom_);
        for (CVX_VornObject* object : data.left_out)
            draw_line(object, CVX_VornColor::FromColorRef(theme::Gray(gray)));
    }
    for (CVX_VornObject* object : data.objects)
        draw_line(object, GetLineColor(*object));
    buffer_.Restore();
}

// Along the edge of a vertical mat; their size is in pixels.
void CVX_VornControlCutPreview::DrawFeedArrows()
{
    constexpr double width = 10, pitch = 18, gap = 4;
    const FeedArrows arrows = cut_.GetCutter().brand.more.feed_arrows;
    if (arrows == FeedArrows::None)
        return;
    cairo_t* cairo = buffer_.Cairo();
    const double pixels = GetPixelsPerInch() / 1000, away = arrows == FeedArrows::Far ? 1 : -1;
    const double base = (arrows == FeedArrows::Far ? cut_.project.mat_wu * pixels : 0) + away * gap;
    cairo_scale(cairo, 1 / GetPixelsPerInch(), 1 / GetPixelsPerInch());
    Bounds seen;
    cairo_clip_extents(cairo, &seen.left, &seen.top, &seen.right, &seen.bottom);
    const double last = std::min(cut_.project.mat_hu * pixels - pitch, seen.right);
    cairo_new_path(cairo);
    for (double x = pitch * std::max(0.0, std::floor(seen.left / pitch)); x <= last; x += pitch) {
        cairo_move_to(cairo, x, base);
        cairo_line_to(cairo, x + width, base);
        cairo_line_to(cairo, x + width / 2, base + away * width);
        cairo_close_path(cairo);
    }
    buffer_.SetSourceRgb(arrow_color);
    cairo_fill_preserve(cairo);
    buffer_.SetSourceRgb(RGB(255, 255, 255));
    cairo_set_line_width(cairo, 1);
    cairo_stroke(cairo);
}

void CVX_VornControlCutPreview::DrawRulers(HDC dc) const
{
    constexpr int tick = 4, label_room = 20;
    constexpr COLORREF black = RGB(0, 0, 0);
    const MatUnits units = cut_.project.mat_units;
    const double ticks_per_inch = units == MatUnits::Inches ? 1 : 2.54, pitch = GetPixelsPerInch() / ticks_per_inch;
    int every = 1; // one tick in so many is drawn: 1, 2, 5, 10, 20...
    for (int round = 0; every * pitch < label_room; ++round)
        every = round % 3 == 1 ? every * 5 / 2 : every * 2;

    CVX_GdiFont font;
    font.SetSize(8);
    font.SelectIntoContext(dc);
    SetTextColor(dc, black);
    SetBkMode(dc, TRANSPARENT);
    const Point corner = GetMatCorner();
    for (const bool top : {true, false}) {
        const int length = top ? GetWidth() : GetHeight();
        const CVX_Rect strip = top ? CVX_Rect{0, 0, length, ruler_size} : CVX_Rect{0, 0, ruler_size, length};
        theme::FillArea(dc, strip, ruler_ground);
        const double count = (top ? GetMat().right : GetMat().bottom) * ticks_per_inch;
        for (int index = 0; index <= count; index += every) {
            const int at = Round((top ? corner.x : corner.y) + index * pitch);
            if (at < ruler_size || at > length)
                continue;
            const CVX_Rect line = {at, ruler_size - tick, at + 1, ruler_size};
            theme::FillArea(dc, top ? line : CVX_Rect{line.top, line.left, line.bottom, line.right}, black);
            CVX_Rect label = top ? CVX_Rect{at - label_room, 0, at + label_room + 1, ruler_size - tick}
                                 : CVX_Rect{0, at - ruler_size + tick, ruler_size, at};
            DrawTextW(dc, std::to_wstring(units == MatUnits::Millimeters ? 10 * index : index), label,
                      DT_CENTER | DT_VCENTER | DT_SINGLELINE);
        }
        theme::DrawFrame(dc, strip, black);
    }
    theme::FillArea(dc, {1, 1, ruler_size - 1, ruler_size - 1}, ruler_ground);
}
