// How objects are painted. Canvas, previews, printing and export differ only in the flags.
#include "document/effects/pierce.h"
#include "document/objects/drawing.h"
#include "document/objects/object_extras.h"
#include "document/objects/object_tree.h"
#include "document/pictures/pattern_fill.h"
#include "document/style/gradient.h"
#include "document/style/line_style.h"
#include "imaging/graphics_context.h"
#include "imaging/stroking.h"
#include "platform/system/cancel.h"

#include <algorithm>
#include <bit>
#include <span>

namespace {

// Show an object that a text runs along, which otherwise isn't seen.
constexpr DrawFlags ShowGuides = StrokeWithColor | DrawNodeMarks | StrokeInLayerColor | DrawOutlines | BuildPathOnly;

// Show what is there, whatever the object would do to the colors below it.
constexpr DrawFlags ShowPlainly = FillWithColor | StrokeWithColor | DrawOutlines | DrawCutPreview;

void SetDashes(cairo_t* cairo, const CVX_VornLineStyle* style)
{
    const std::vector<double> pattern = style ? style->GetPattern() : std::vector<double>();
    cairo_set_dash(cairo, pattern.data(), static_cast<int>(pattern.size()), 0);
}

// A stroke that covers the view from anywhere on the contour looks no different when it is wider, but takes longer.
double LimitStrokeWidth(cairo_t* cairo, double width, Bounds bounds)
{
    if (width <= InternalUnitsFactor)
        return width;
    bounds.Include(GetViewBounds(cairo, 0));
    return std::min(width, 2 * Length({bounds.Width(), bounds.Height()}));
}

// A tracing has thousands of contours, and few of them in view: the others are left out.
bool IsShownInParts(const CVX_VornPathList& path)
{
    constexpr size_t few_points = 1000;
    size_t points = 0;
    return path.Subpaths().size() > 1 && std::ranges::any_of(path.Subpaths(), [&](const auto& contour) {
               return (points += contour->Points().size()) > few_points;
           });
}

// Leaves out nodes that lie on nearly the same spot of the surface as the one before. Designs that are seen from far
// away have many of them.
class CoarsePath {
public:
    explicit CoarsePath(CVX_GraphicsContext& context) : context_(context), step_(GetPixelSize(context.Cairo()) / 5) {}

    void MoveTo(Point point) { context_.MoveTo(last_ = point); }
    void LineTo(Point point)
    {
        is_behind_ = AreNear(point, last_, step_);
        if (is_behind_)
            latest_ = point;
        else
            context_.LineTo(last_ = point);
    }
    void CurveTo(Point control1, Point control2, Point to)
    {
        const Point from = is_behind_ ? latest_ : last_;
        const auto is_near = [&](Point point) { return AreNear(point, from, 2 * step_); };
        if (is_near(control1) && is_near(control2) && is_near(to))
            return LineTo(to);
        CatchUp();
        context_.CurveTo(control1, control2, last_ = to);
    }
    void End(bool closed)
    {
        CatchUp();
        if (closed)
            cairo_close_path(context_.Cairo());
    }

private:
    void CatchUp()
    {
        if (is_behind_)
            context_.LineTo(latest_);
        is_behind_ = false;
    }

    CVX_GraphicsContext& context_;
    const double step_;
    Point last_, latest_;
    bool is_behind_ = false;
};

} // namespace

// Not every setter marks a change of what is only drawn.
uint64_t CVX_VornObject::GetLook() const
{
    uint64_t look = look_;
    const auto add = [&]<class Value>(Value value) {
        look = (std::rotl(look, 27) ^ std::hash<Value>()(value)) * 0x9E3779B97F4A7C15;
    };
    add(visible_);
    for (const double number : {fill_alpha_, stroke_alpha_, stroke_width_})
        add(number);
    for (const int code : {int(fill_type_), int(stroke_type_), int(cutdraw_type_), int(stroke_cap_), int(stroke_join_),
                           int(blend_mode_), int(fill_rule_), int(clip_mode_)})
        add(code);
    if (const CVX_VornObject* generated = GetGeneratedChild())
        add(generated->GetLook());
    return look;
}

void CVX_VornObject::Draw(CVX_GraphicsContext& context, DrawFlags flags, const CVX_VornColor* fill,
                          const CVX_VornColor* stroke)
{
    if (!visible_ || IsCancelled())
        return;
    if (IsContainer()) {
        DrawChildren(context, *this, flags, [&](CVX_VornObject& child, DrawFlags child_flags) {
            child.Draw(context, child_flags, fill, stroke);
        });
        return;
    }
    const bool is_only_cut = cutdraw_type_ == CutDrawType::Score || cutdraw_type_ == CutDrawType::PrintCutCut;
    const bool is_left_out = (flags & SkipScored && is_only_cut) || (flags & DrawSelectedOnly && !IsSelected()) ||
                             (!(flags & ShowGuides) && GetGuidePath());
    if (is_left_out)
        return;

    // Nodes and gradients are edited on the object itself, whatever stands for it.
    CVX_VornObject* generated = flags & (DrawSourceItself | DrawOwnOutline) ? nullptr : GetGeneratedChild();
    if (generated) {
        generated->Draw(context, flags & ~EditingMarks, fill, stroke);
        flags &= EditingMarks;
    }
    if (flags & BuildPathOnly)
        return DrawContent(context, flags, fill, stroke);

    if (flags & DrawCutPreview) {
        const bool is_printed = cutdraw_type_ == CutDrawType::PrintCutPrint || type_ == CVX_VornObjectType::Image;
        flags = is_printed ? (flags & ~DrawCutPreview) | DrawFills | DrawStrokes : flags & ~(DrawFills | DrawStrokes);
    }
    if (!IsInView(context.Cairo(), GetInkBounds(*this)))
        return;
    context.Save();
    cairo_new_path(context.Cairo());
    cairo_set_operator(context.Cairo(), GetCairoOperator(flags & ShowPlainly ? BlendMode::Normal : blend_mode_));
    DrawContent(context, flags, fill, stroke);
    context.Restore();
}

void CVX_VornObject::DrawContent(CVX_GraphicsContext& context, DrawFlags flags, const CVX_VornColor* fill,
                                 const CVX_VornColor* stroke)
{
    cairo_t* cairo = context.Cairo();
    const bool fills = flags & (DrawFills | FillWithColor) && HasFill();
    const bool is_painted = HasStroke() || (HasFill() && IsPerforation(GetOutlinePath())); // dots have no area
    const bool strokes =
        flags & (StrokeWithColor | DrawOutlines | DrawCutPreview) || (flags & DrawStrokes && is_painted);
    if (fills || strokes || flags & (BuildPathOnly | StrokeInLayerColor))
        AddOutlineTo(context, flags);
    if (flags & BuildPathOnly)
        return;
    if (fills)
        FillOutline(context, flags, fill);
    if (strokes)
        StrokeOutline(context, flags, stroke);
    cairo_set_operator(cairo, CAIRO_OPERATOR_OVER);
    if (flags & StrokeInLayerColor) {
        SetSource(cairo, GetSourceObject() ? GetSourceObject()->GetLayerColor() : GetLayerColor(), 1);
        SetDashes(cairo, nullptr);
        if (!(flags & KeepLineWidth))
            cairo_set_line_width(cairo, GetPixelSize(cairo));
        StrokePath(cairo, IsShownInParts(GetOutlinePath()));
    }
    cairo_new_path(cairo);
    if (flags & EditingMarks)
        DrawMarks(context, flags, stroke);
}

void CVX_VornObject::AddOutlineTo(CVX_GraphicsContext& context, DrawFlags flags) const
{
    const bool adds_all = flags.Has(BuildPathOnly) || !IsShownInParts(GetOutlinePath());
    const Bounds view = adds_all ? Bounds() : GetViewBounds(context.Cairo(), GetStrokeReach(*this));
    const auto is_in_view = [&](const CVX_VornSubpath* contour) { return view.Overlaps(contour->pointBounds); };
    const std::vector<const CVX_VornSubpath*> all = GetShownContours(*this, GetOutlinePath());
    CoarsePath path(context);
    for (size_t i = 0; i < all.size(); i += StrokedTogether) {
        const auto contours = std::span(all).subspan(i, std::min(StrokedTogether, all.size() - i));
        if (!adds_all && std::ranges::none_of(contours, is_in_view))
            continue;
        for (const CVX_VornSubpath* contour : contours) {
            if (contour->pierce) {
                for (const CVX_VornPathPoint* point : contour->Points()) {
                    context.MoveTo(point->Position());
                    context.LineTo(point->Position());
                }
            } else {
                contour->AddTo(path);
                path.End(contour->closed);
            }
        }
    }
    cairo_set_fill_rule(context.Cairo(),
                        fill_rule_ == FillRule::Winding ? CAIRO_FILL_RULE_WINDING : CAIRO_FILL_RULE_EVEN_ODD);
}

// Keeps the path.
void CVX_VornObject::FillOutline(CVX_GraphicsContext& context, DrawFlags flags, const CVX_VornColor* color)
{
    cairo_t* cairo = context.Cairo();
    const bool as_mask = flags.Has(DrawAsMask);
    const double opacity = flags & DrawTranslucent ? fill_alpha_ * ObjectDrawTranslucency : fill_alpha_;
    if (flags & FillWithColor && color) {
        SetSource(cairo, *color, 1, as_mask);
        cairo_fill_preserve(cairo);
    } else if (fill_type_ == FillType::Color) {
        CVX_VornColor own;
        GetFillColor(own);
        SetSource(cairo, own, opacity, as_mask);
        cairo_fill_preserve(cairo);
    } else if (fill_type_ == FillType::Gradient && extras_ && extras_->gradient) {
        context.SetGradientSource(extras_->gradient->MakePattern(opacity, as_mask).get(), true);
    } else if (fill_type_ == FillType::Pattern && extras_ && extras_->pattern) {
        cairo_path_t* outline = cairo_copy_path(cairo);
        context.Clip(false);
        static_cast<CVX_VornObject&>(*extras_->pattern).DrawContent(context, flags, nullptr, nullptr);
        context.Restore();
        cairo_new_path(cairo);
        cairo_append_path(cairo, outline);
        cairo_path_destroy(outline);
    }
}

// Keeps the path.
void CVX_VornObject::StrokeOutline(CVX_GraphicsContext& context, DrawFlags flags, const CVX_VornColor* color) const
{
    cairo_t* cairo = context.Cairo();
    const bool is_real = !(flags & (DrawOutlines | DrawCutPreview)); // else it is a thin line that shows the contour
    CVX_VornColor own;
    if (flags & StrokeWithColor && color) {
        own = *color;
    } else if (flags & DrawCutPreview &&
               (cutdraw_type_ != CutDrawType::Draw || flags & CutRedDrawBlue || !HasStroke())) {
        own = CVX_VornColor::FromColorRef(cutdraw_type_ == CutDrawType::Draw ? 0xFF0000 : 0x0000FF);
    } else if (!is_real && stroke_type_ == StrokeType::None) {
        // The color that it has for strokes was never seen, and is often white.
        const bool has_color = fill_type_ == FillType::Color && GetFillColor(own) == Agreement::Same;
        if (constexpr uint32_t white = 0xFFFFFF; !has_color || own.ToColorRef() == white)
            own = {};
        own.opacity = 1;
    } else if (stroke_type_ == StrokeType::None) { // dots
        GetFillColor(own);
        own.opacity *= fill_alpha_;
    } else {
        GetStrokeColor(own);
        own.opacity *= is_real ? stroke_alpha_ : 1;
    }
    SetSource(cairo, own, 1, flags.Has(DrawAsMask));

    // What is thinner than a pixel would fade away, and with it what is going to be cut.
    if (!(flags & KeepLineWidth))
        cairo_set_line_width(
            cairo, std::max(is_real ? LimitStrokeWidth(cairo, stroke_width_, GetBounds()) : 0, GetPixelSize(cairo)));
    SetDashes(cairo, is_real ? GetDashStyle() : nullptr);
    const bool is_dots = type_ == CVX_VornObjectType::Rhinestones || IsPerforation(GetOutlinePath()); // from afar
    cairo_set_line_cap(cairo, is_dots ? CAIRO_LINE_CAP_ROUND : static_cast<cairo_line_cap_t>(stroke_cap_));
    cairo_set_line_join(cairo, is_real ? static_cast<cairo_line_join_t>(stroke_join_) : CAIRO_LINE_JOIN_ROUND);
    cairo_set_miter_limit(cairo, extras_ ? extras_->miter_limit : DefaultMiterLimit);
    StrokePath(cairo, IsShownInParts(GetOutlinePath()));
}
