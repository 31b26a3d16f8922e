// How objects are filled and stroked.
#include "document/objects/object_containers.h"
#include "document/objects/object_extras.h"
#include "document/objects/object_tree.h"
#include "document/style/default_style.h"
#include "document/style/line_style.h"

namespace {

const CVX_VornColor& DefaultGray()
{
    static const CVX_VornColor gray = CVX_VornColor::FromColorRef(0x888888);
    return gray;
}

bool IsChange(const CVX_VornColor& held, const CVX_VornColor& color)
{
    return held.mode != color.mode || held.IsDifferent(color);
}

bool IsCopy(const CVX_VornColor& a, const CVX_VornColor& b)
{
    return a.mode == b.mode && a.opacity == b.opacity && a.red == b.red && a.green == b.green && a.blue == b.blue &&
           a.cyan == b.cyan && a.magenta == b.magenta && a.yellow == b.yellow && a.black == b.black;
}

// Objects that get the same color one after the other share it.
std::shared_ptr<const CVX_VornColor> Share(const CVX_VornColor& color)
{
    thread_local std::array<std::shared_ptr<const CVX_VornColor>, 16> latest;
    thread_local size_t oldest = 0;
    for (const auto& shared : latest) {
        if (shared && IsCopy(*shared, color))
            return shared;
    }
    oldest = (oldest + 1) % latest.size();
    return latest[oldest] = std::make_shared<const CVX_VornColor>(color);
}

} // namespace

// Fill

Agreement CVX_VornObject::GetFillType(FillType& out) const
{
    if (IsContainer())
        return CommonValue(*this, &CVX_VornObject::GetFillType, out);
    out = fill_type_;
    return Agreement::Same;
}

void CVX_VornObject::SetFillType(FillType type)
{
    if (IsContainer()) {
        PassToMembers(*this, [&](CVX_VornObject& child) { child.SetFillType(type); });
        return;
    }
    if (type == FillType::Keep)
        return;
    if (type != fill_type_) {
        MarkModified();
        fill_type_ = type;
        ToEffects(*this, AllStyledEffects, [&](CVX_VornObject& effect) { effect.SetFillType(type); });
    }
    if (type == FillType::None && extras_) {
        extras_->gradient.reset();
        extras_->pattern.reset();
    }
}

Agreement CVX_VornObject::GetFillColor(CVX_VornColor& out) const
{
    if (IsContainer())
        return CommonValue(*this, &CVX_VornObject::GetFillColor, out);
    out = fill_color_ ? *fill_color_ : DefaultGray();
    return Agreement::Same;
}

void CVX_VornObject::SetFillColor(const CVX_VornColor& color)
{
    if (IsContainer()) {
        PassToMembers(*this, [&](CVX_VornObject& child) { child.SetFillColor(color); });
        return;
    }
    if (!IsChange(fill_color_ ? *fill_color_ : DefaultGray(), color))
        return;
    MarkModified();
    fill_color_ = Share(color);
    ToEffects(*this, AllStyledEffects, [&](CVX_VornObject& effect) { effect.SetFillColor(color); });
}

Agreement CVX_VornObject::GetFillOpacity(double& out) const
{
    if (IsContainer())
        return CommonValue(*this, &CVX_VornObject::GetFillOpacity, out);
    out = fill_alpha_;
    return Agreement::Same;
}

bool CVX_VornObject::SetFillOpacity(double opacity)
{
    if (IsContainer())
        return PassToMembers(*this, [&](CVX_VornObject& child) { return child.SetFillOpacity(opacity); });
    const double stored = std::max(opacity, 0.0);
    if (stored != fill_alpha_) {
        fill_alpha_ = stored;
        MarkModified();
    }
    ToEffects(*this, LatticePath, [&](CVX_VornObject& effect) { effect.SetFillOpacity(stored); });
    return opacity >= 0;
}

Agreement CVX_VornObject::GetGradient(const CVX_VornGradient*& out) const
{
    if (IsContainer())
        return CommonValue(*this, &CVX_VornObject::GetGradient, out);
    out = extras_ ? extras_->gradient.get() : nullptr;
    return Agreement::Same;
}

CVX_VornGradient* CVX_VornObject::EditGradient()
{
    return extras_ ? extras_->gradient.get() : nullptr;
}

bool CVX_VornObject::SetGradient(const CVX_VornGradient* gradient, const Bounds* fit_to)
{
    if (IsContainer())
        return PassToMembers(*this, [&](CVX_VornObject& child) { return child.SetGradient(gradient, fit_to); });
    if (!gradient) {
        if (extras_)
            extras_->gradient.reset();
        return false;
    }
    std::unique_ptr<CVX_VornGradient>& held = NeedExtras().gradient;
    if (!held)
        held = std::make_unique<CVX_VornGradient>();
    held->CopyFrom(*gradient);
    if (fit_to) {
        // The rectangle lies on the page: what the object lies in is taken back from the gradient's own matrix.
        held->FitToRect(*fit_to);
        const CVX_Matrix3x3 outer = GetAncestorMatrix();
        if (const auto back = IsIdentityMatrix(outer) ? std::nullopt : InverseOf(outer)) {
            held->Transform(*back, StoreMatrix);
            held->Transform(outer, 0);
        }
    }
    ToEffects(*this, AllStyledEffects, [&](CVX_VornObject& effect) { effect.SetGradient(held.get()); });
    MarkModified();
    return true;
}

void CVX_VornObject::SetGradientGeometry(double x0, double y0, double x1, double y1)
{
    if (IsContainer())
        PassToMembers(*this, [&](CVX_VornObject& child) { child.SetGradientGeometry(x0, y0, x1, y1); });
    else if (CVX_VornGradient* gradient = EditGradient())
        gradient->SetEndPoints(x0, y0, x1, y1), MarkModified();
}

Agreement CVX_VornObject::GetPatternFill(const CVX_VornPatternFill*& out) const
{
    out = nullptr;
    if (IsContainer()) {
        const Agreement agreement = CommonValue(*this, &CVX_VornObject::GetPatternFill, out);
        const auto lacks_one = [](const ObjectPtr& child) {
            return !child->IsContainer() && !child->GetPatternObject();
        };
        return out && std::ranges::any_of(GetMembers(*this), lacks_one) ? Agreement::Differ : agreement;
    }
    const CVX_VornObjectPattern* pattern = GetPatternObject();
    out = pattern ? &pattern->fill : nullptr;
    return pattern ? Agreement::Same : Agreement::Empty;
}

CVX_VornObjectPattern* CVX_VornObject::GetPatternObject() const
{
    return extras_ ? extras_->pattern.get() : nullptr;
}

bool CVX_VornObject::SetPatternFill(const CVX_VornPatternFill* fill)
{
    if (IsContainer())
        return PassToMembers(*this, [&](CVX_VornObject& child) { return child.SetPatternFill(fill); });
    ToEffects(*this, AllStyledEffects, [&](CVX_VornObject& effect) { effect.SetPatternFill(fill); });
    if (!fill) {
        if (extras_)
            extras_->pattern.reset();
        return true;
    }
    auto pattern = std::make_unique<CVX_VornObjectPattern>();
    if (!pattern->SetUp(*fill, *this))
        return false;
    NeedExtras().pattern = std::move(pattern); // only now: the given fill may be the one that it replaces
    MarkModified();
    return true;
}

// Stroke

// A line that is given one color loses those that lie over it.
template<class Call>
static void GiveStroke(const CVX_VornObject& container, Call call)
{
    CVX_VornObject* below = nullptr;
    for (const ObjectPtr& child : container.Children()) {
        if (child->look_part == LookPart::ColoredLine && !child->Children().empty()) {
            CVX_VornObject& line = *child->Children().back();
            if (below && ValueOf(line, &CVX_VornObject::GetStrokeOpacity) > 0 &&
                ValueOf(*below, &CVX_VornObject::GetStrokeOpacity) == 0)
                below->SetStrokeOpacity(ValueOf(*child->Children().front(), &CVX_VornObject::GetFillOpacity));
            line.SetStrokeOpacity(0);
        }
        below = child.get();
    }
    PassToMembers(container, call);
}

Agreement CVX_VornObject::GetStrokeType(StrokeType& out) const
{
    if (IsContainer())
        return CommonValue(*this, &CVX_VornObject::GetStrokeType, out);
    out = stroke_type_;
    return Agreement::Same;
}

void CVX_VornObject::SetStrokeType(StrokeType type)
{
    if (IsContainer()) {
        GiveStroke(*this, [&](CVX_VornObject& child) { child.SetStrokeType(type); });
        return;
    }
    if (type == StrokeType::Keep || type == stroke_type_)
        return;
    MarkModified();
    CVX_VornColor pen = stroke_color_ ? *stroke_color_ : DefaultGray();
    if (stroke_type_ == StrokeType::None && fill_type_ == FillType::Color)
        GetFillColor(pen); // nobody has seen the other
    stroke_type_ = type;
    ToEffects(*this, AllStyledEffects, [&](CVX_VornObject& effect) { effect.SetStrokeType(type); });
    if (type == StrokeType::Pen)
        SetPen(GetDefaultPenLibrary().FindNearestPen(pen));
}

Agreement CVX_VornObject::GetStrokeColor(CVX_VornColor& out) const
{
    if (IsContainer())
        return CommonValue(*this, &CVX_VornObject::GetStrokeColor, out);
    if (stroke_type_ == StrokeType::Pen && extras_ && extras_->pen)
        out = extras_->pen->color;
    else
        out = stroke_color_ ? *stroke_color_ : DefaultGray();
    return Agreement::Same;
}

void CVX_VornObject::SetStrokeColor(const CVX_VornColor& color)
{
    if (IsContainer()) {
        GiveStroke(*this, [&](CVX_VornObject& child) { child.SetStrokeColor(color); });
        return;
    }
    if (!IsChange(stroke_color_ ? *stroke_color_ : DefaultGray(), color))
        return;
    MarkModified();
    stroke_color_ = Share(color);
    ToEffects(*this, AllStyledEffects, [&](CVX_VornObject& effect) { effect.SetStrokeColor(color); });
}

CVX_VornColor CVX_VornObject::GetPathColor() const
{
    CVX_VornColor color;
    GetStrokeColor(color);
    return color;
}

bool CVX_VornObject::IsPathFilled() const
{
    return fill_type_ != FillType::None;
}

Agreement CVX_VornObject::GetStrokeOpacity(double& out) const
{
    if (IsContainer())
        return CommonValue(*this, &CVX_VornObject::GetStrokeOpacity, out);
    out = stroke_alpha_;
    return Agreement::Same;
}

bool CVX_VornObject::SetStrokeOpacity(double opacity)
{
    if (IsContainer())
        return PassToLines(*this, [&](CVX_VornObject& child) { return child.SetStrokeOpacity(opacity); });
    const double stored = std::max(opacity, 0.0);
    if (stored != stroke_alpha_) {
        stroke_alpha_ = stored;
        MarkModified();
    }
    ToEffects(*this, LatticePath | LineFillPath | PiercePath,
              [&](CVX_VornObject& effect) { effect.SetStrokeOpacity(stored); });
    return opacity >= 0;
}

Agreement CVX_VornObject::GetPen(const CVX_VornPen*& out) const
{
    if (IsContainer())
        return CommonValue(*this, &CVX_VornObject::GetPen, out);
    out = extras_ ? extras_->pen.get() : nullptr;
    return Agreement::Same;
}

void CVX_VornObject::SetPen(const CVX_VornPen* pen)
{
    if (IsContainer()) {
        GiveStroke(*this, [&](CVX_VornObject& child) { child.SetPen(pen); });
        return;
    }
    if (!pen) {
        if (extras_)
            extras_->pen.reset();
        return;
    }
    std::unique_ptr<CVX_VornPen>& held = NeedExtras().pen;
    if (!held || held->identifier != pen->identifier || !stroke_color_ || IsChange(*stroke_color_, pen->color))
        MarkModified();
    if (!held)
        held = std::make_unique<CVX_VornPen>();
    held->CopyFrom(*pen);
    stroke_color_ = Share(held->color);
    ToEffects(*this, AllStyledEffects, [&](CVX_VornObject& effect) { effect.SetPen(held.get()); });
}

Agreement CVX_VornObject::GetStrokeWidth(double& out) const
{
    if (IsContainer())
        return CommonValue(*this, &CVX_VornObject::GetStrokeWidth, out);
    out = stroke_width_;
    return Agreement::Same;
}

bool CVX_VornObject::SetStrokeWidth(double width)
{
    if (IsContainer())
        return PassToLines(*this, [&](CVX_VornObject& child) { return child.SetStrokeWidth(width); });
    if (!(width > 0))
        return false;
    if (width == stroke_width_)
        return true;
    stroke_width_ = width;
    ToEffects(*this, AllStyledEffects, [&](CVX_VornObject& effect) { effect.SetStrokeWidth(width); });
    MarkModified();
    return true;
}

void CVX_VornObject::ScaleStrokeWidth(double factor)
{
    if (!(factor > 0))
        return;
    if (!IsContainer())
        SetStrokeWidth(stroke_width_ * factor);
    PassOn(*this, [&](CVX_VornObject& child) { child.ScaleStrokeWidth(factor); });
}

Agreement CVX_VornObject::GetStrokeCap(StrokeCap& out) const
{
    if (IsContainer())
        return CommonValue(*this, &CVX_VornObject::GetStrokeCap, out);
    out = stroke_cap_;
    return Agreement::Same;
}

void CVX_VornObject::SetStrokeCap(StrokeCap cap)
{
    if (IsContainer()) {
        PassToLines(*this, [&](CVX_VornObject& child) { child.SetStrokeCap(cap); });
    } else if (cap != stroke_cap_) {
        stroke_cap_ = cap;
        MarkModified();
    }
}

Agreement CVX_VornObject::GetStrokeJoin(StrokeJoin& out) const
{
    if (IsContainer())
        return CommonValue(*this, &CVX_VornObject::GetStrokeJoin, out);
    out = stroke_join_;
    return Agreement::Same;
}

void CVX_VornObject::SetStrokeJoin(StrokeJoin join)
{
    if (IsContainer()) {
        PassToLines(*this, [&](CVX_VornObject& child) { child.SetStrokeJoin(join); });
    } else if (join != stroke_join_) {
        stroke_join_ = join;
        MarkModified();
    }
}

Agreement CVX_VornObject::GetMiterLimit(double& out) const
{
    if (IsContainer())
        return CommonValue(*this, &CVX_VornObject::GetMiterLimit, out);
    out = extras_ ? extras_->miter_limit : DefaultMiterLimit;
    return Agreement::Same;
}

bool CVX_VornObject::SetMiterLimit(double limit)
{
    if (IsContainer())
        return PassToLines(*this, [&](CVX_VornObject& child) { return child.SetMiterLimit(limit); });
    if (!(limit >= 0))
        return false;
    if (limit != (extras_ ? extras_->miter_limit : DefaultMiterLimit)) {
        NeedExtras().miter_limit = limit;
        MarkModified();
    }
    return true;
}

CVX_VornLineStyle* CVX_VornObject::GetDashStyle() const
{
    if (!IsContainer())
        return extras_ ? extras_->dash_style : nullptr;
    const std::span<const ObjectPtr> members = GetMembers(*this);
    CVX_VornLineStyle* common = members.empty() ? nullptr : members.front()->GetDashStyle();
    const auto has_it = [common](const ObjectPtr& member) { return member->GetDashStyle() == common; };
    return std::ranges::all_of(members | std::views::drop(1), has_it) ? common : nullptr; // each is asked once
}

// The layer's color

const CVX_VornColor& CVX_VornObject::GetLayerColor() const
{
    static const CVX_VornColor black;
    return layer_color_ ? *layer_color_ : black;
}

void CVX_VornObject::SetLayerColor(const CVX_VornColor& color)
{
    TakeLayerColor(Share(color));
}

void CVX_VornObject::TakeLayerColor(const std::shared_ptr<const CVX_VornColor>& color)
{
    if (color != layer_color_ && IsChange(GetLayerColor(), color ? *color : CVX_VornColor())) {
        ++ObjectChangeCounter;
        layer_color_ = color;
    }
    if (type_ != CVX_VornObjectType::Folder)
        PassOn(*this, [&](CVX_VornObject& child) { child.TakeLayerColor(color); });
}
