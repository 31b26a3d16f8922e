// Building and painting paths, with the language's operators and with Illustrator's.
#include "formats/postscript/operators/operators.h"
#include "formats/postscript/painter.h"

#include <numbers>

namespace postscript {

namespace {

constexpr double Pi = std::numbers::pi;

// Building

// Too few operands are a failure without an error code here.
bool PopCoordinates(Context& context, std::span<double> out)
{
    if (context.operands.size() >= out.size())
        return context.PopReals(out);
    context.operands.clear();
    return false;
}

enum class From { Origin, CurrentPoint };

template<From from>
Point Resolve(Context& context, const double* pair)
{
    return Point{pair[0], pair[1]} + (from == From::Origin ? Point() : context.State().current_point);
}

template<From from>
bool MoveTo(Context& context)
{
    double to[2];
    if (!PopCoordinates(context, to))
        return false;
    context.State().MoveTo(Resolve<from>(context, to));
    return true;
}

template<From from>
bool LineTo(Context& context)
{
    double to[2];
    if (!PopCoordinates(context, to))
        return false;
    context.State().LineTo(Resolve<from>(context, to));
    return true;
}

template<From from>
bool CurveTo(Context& context)
{
    double v[6];
    if (!PopCoordinates(context, v))
        return false;
    context.State().CurveTo(Resolve<from>(context, v), Resolve<from>(context, v + 2), Resolve<from>(context, v + 4));
    return true;
}

bool ClosePath(Context& context)
{
    context.State().path.Close();
    return true;
}

bool NewPath(Context& context)
{
    context.State().path.nodes.clear();
    return true;
}

// Arcs

// With a line from where the path is. Angles are in radians.
void AddArc(GraphicsState& state, Point center, double radius, double start, double turn)
{
    const auto spoke = [&](double angle) { return Point{std::cos(angle), std::sin(angle)} * radius; };
    const Point first = center + spoke(start);
    if (state.path.nodes.empty())
        state.MoveTo(first);
    else if (!AreNear(state.path.nodes.back().place, state.matrix.Map(first), 1e-6))
        state.LineTo(first);
    state.current_point = first;

    const int count = Truncate(std::ceil(std::abs(turn) / (Pi / 2) - 1e-9));
    for (int i = 0; i < count; ++i) {
        const double handle = 4.0 / 3 * std::tan(turn / count / 4);
        const Point a = spoke(start + i * turn / count), b = spoke(start + (i + 1) * turn / count);
        state.CurveTo(center + a + Point{-a.y, a.x} * handle, center + b - Point{-b.y, b.x} * handle, center + b);
    }
}

template<int direction>
bool Arc(Context& context)
{
    double operands[5];
    if (!PopCoordinates(context, operands))
        return false;
    const auto [x, y, radius, start, end] = operands;
    double turn = (end - start) * direction;
    if (turn < 0)
        turn -= 360 * std::floor(turn / 360);
    else if (turn > 720) // more rounds over the same circle add nothing
        turn = 360 + std::fmod(turn, 360);
    if (turn >= 0 && turn <= 720)
        AddArc(context.State(), {x, y}, radius, start * Pi / 180, direction * turn * Pi / 180);
    return context.Spend(4);
}

// Rounds the corner between the current point and a third one.
template<bool pushes_tangent_points>
bool ArcTo(Context& context)
{
    double operands[5];
    if (!PopCoordinates(context, operands))
        return false;
    GraphicsState& state = context.State();
    const Point corner = {operands[0], operands[1]};
    const Point back = Normalized(state.current_point - corner);
    const Point ahead = Normalized(Point{operands[2], operands[3]} - corner);
    const double radius = std::abs(operands[4]), sine = Cross(back, ahead);
    Point first = corner, last = corner;
    if (std::abs(sine) > 1e-9 && radius > 0) {
        const double angle = std::atan2(std::abs(sine), Dot(back, ahead));
        first += back * (radius / std::tan(angle / 2));
        last += ahead * (radius / std::tan(angle / 2));
        const Point center = corner + Normalized(back + ahead) * (radius / std::sin(angle / 2));
        const double start = std::atan2(first.y - center.y, first.x - center.x);
        AddArc(state, center, radius, start, sine < 0 ? Pi - angle : angle - Pi);
    } else {
        state.LineTo(corner);
    }
    return !pushes_tangent_points || context.Push(first.x, first.y, last.x, last.y);
}

// Painting

bool PaintPath(Context& context, const Paint& paint)
{
    if (context.painter)
        context.painter->OnPaintPath(context, paint);
    return NewPath(context);
}

bool Fill(Context& context)
{
    return PaintPath(context, {.fills = true});
}

bool EoFill(Context& context)
{
    const Pattern* pattern = context.State().pattern.get();
    return PaintPath(context, {.fills = true, .is_even_odd = true, .gradient = pattern ? &pattern->gradient : nullptr});
}

bool Stroke(Context& context)
{
    return PaintPath(context, {.strokes = true});
}

template<bool is_even_odd>
bool Clip(Context& context)
{
    if (context.painter)
        context.painter->OnClipPath(context, is_even_odd);
    return NewPath(context);
}

bool SaveClip(Context& context)
{
    constexpr size_t most = 100; // each saved state has a copy
    std::vector<int32_t>& saved = context.State().saved_clips;
    saved.push_back(context.State().clip);
    return saved.size() <= most || context.GiveUp(Error::Endless);
}

bool RestoreClip(Context& context)
{
    GraphicsState& state = context.State();
    if (!state.saved_clips.empty()) {
        state.clip = state.saved_clips.back();
        state.saved_clips.pop_back();
    }
    return true;
}

bool InFill(Context& context)
{
    Object top;
    return context.Pop(top) && (!top.IsNumber() || context.Discard(1)) && context.Push(false);
}

// Of four numbers, or of an array of such fours. The current path stays as it is.
bool PaintRectangles(Context& context, bool (*paint)(Context&))
{
    std::vector<double> numbers(4);
    if (const Array* array = context.operands.empty() ? nullptr : context.operands.back().As<Array>()) {
        numbers.clear();
        for (const Object& element : array->elements)
            numbers.push_back(element.GetReal());
        context.Discard(1);
    } else if (!context.PopNumbers(numbers)) {
        return false;
    }
    GraphicsState& state = context.State();
    Path before = std::exchange(state.path, {});
    for (size_t i = 0; i + 3 < numbers.size(); i += 4) {
        const Point corner = {numbers[i], numbers[i + 1]};
        const Bounds box = Bounds::Of(corner, corner + Point{numbers[i + 2], numbers[i + 3]});
        state.path.MoveTo(state.matrix.Map({box.left, box.top}));
        for (const Point next : {Point{box.right, box.top}, {box.right, box.bottom}, {box.left, box.bottom}})
            state.path.LineTo(state.matrix.Map(next));
        state.path.Close();
    }
    paint(context);
    state.path = std::move(before);
    return context.Spend(numbers.size());
}

bool RectStroke(Context& context)
{
    // A matrix on top only shapes the pen.
    if (!context.operands.empty() && context.operands.back().kind == Kind::Array &&
        context.operands.back().Length() == 6)
        context.Discard(1);
    return PaintRectangles(context, Stroke);
}

// Illustrator

enum class Ends { Open, Closed };

template<Ends ends, bool fills, bool strokes>
bool AiPaint(Context& context)
{
    if (ends == Ends::Closed)
        ClosePath(context);
    return PaintPath(context, {.fills = fills, .strokes = strokes, .is_even_odd = true});
}

bool CurveFromCurrentPoint(Context& context)
{
    double v[4];
    if (!PopCoordinates(context, v))
        return false;
    context.State().CurveToFromCurrent({v[0], v[1]}, {v[2], v[3]});
    return true;
}

bool CurveIntoEndPoint(Context& context)
{
    double v[4];
    if (!PopCoordinates(context, v))
        return false;
    context.State().CurveTo({v[0], v[1]}, {v[2], v[3]}, {v[2], v[3]});
    return true;
}

template<int32_t count>
bool SetCompoundCount(Context& context)
{
    context.State().compound_count = count;
    return true;
}

// Of one gray value, of red, green and blue, or of four inks
template<size_t count, void (GraphicsState::*set)(const Color&)>
bool AiSetColor(Context& context)
{
    double v[4] = {};
    if (!context.PopNumbers({v, count}))
        return false;
    const RgbColor light = count == 1 ? RgbColor{v[0], v[0], v[0]} : RgbColor{v[0], v[1], v[2]};
    (context.State().*set)(count == 4 ? Color(CmykColor{v[0], v[1], v[2], v[3]}) : light);
    return true;
}

// A spot color by its inks and its name, thinned by a tint (0 is full). The newer operators tell its kind, too: 1 is of
// red, green and blue.
template<bool has_kind, void (GraphicsState::*set)(const Color&)>
bool AiSetSpotColor(Context& context)
{
    double last[2] = {}, v[4] = {};
    if (!context.PopNumbers({last, has_kind ? 2u : 1u}) || !TakesOne<Kind::String>(context))
        return false;
    const bool is_light = has_kind && last[1] == 1;
    if (!context.PopNumbers({v, is_light ? 3u : 4u}))
        return false;
    const double tint = last[0];
    for (double& part : v)
        part = is_light ? part + (1 - part) * tint : part * (1 - tint);
    (context.State().*set)(is_light ? Color(RgbColor{v[0], v[1], v[2]}) : Color(CmykColor{v[0], v[1], v[2], v[3]}));
    return true;
}

} // namespace

OperatorTable PathOperators()
{
    static constexpr Operator table[] = {
        {"newpath", NewPath},
        {"moveto", MoveTo<From::Origin>},
        {"rmoveto", MoveTo<From::CurrentPoint>},
        {"lineto", LineTo<From::Origin>},
        {"rlineto", LineTo<From::CurrentPoint>},
        {"curveto", CurveTo<From::Origin>},
        {"rcurveto", CurveTo<From::CurrentPoint>},
        {"closepath", ClosePath},
        {"currentpoint", [](Context& c) { return c.Push(c.State().current_point.x, c.State().current_point.y); }},
        {"arc", Arc<1>},
        {"arcn", Arc<-1>},
        {"arct", ArcTo<false>},
        {"arcto", ArcTo<true>},
        {"pathbbox", [](Context& c) { return c.Push(0.0, 0.0, 0.0, 0.0); }},
        {"clippath", NewPath},
        {"flattenpath", Takes<0>},
        {"reversepath", Takes<0>},
        {"strokepath", Takes<0>},
        {"pathforall", Takes<0>},
        {"initclip", Takes<0>},
        {"clipsave", SaveClip},
        {"cliprestore", RestoreClip},
        {"fill", Fill},
        {"eofill", EoFill},
        {"stroke", Stroke},
        {"clip", Clip<false>},
        {"eoclip", Clip<true>},
        {"rectfill", [](Context& c) { return PaintRectangles(c, Fill); }},
        {"rectstroke", RectStroke},
        {"rectclip", [](Context& c) { return PaintRectangles(c, Clip<false>) && NewPath(c); }},
        {"ufill", Takes<1>},
        {"ueofill", Takes<1>},
        {"infill", InFill},
        {"ineofill", InFill},
    };
    return table;
}

OperatorTable IllustratorOperators()
{
    constexpr auto fill = &GraphicsState::SetFillColor, stroke = &GraphicsState::SetStrokeColor;
    static constexpr Operator table[] = {
        {"Lb", Takes<9>},
        {"LB", Takes<0>},
        {"Ln", TakesOne<Kind::String>},
        {"w", SetLineWidth},
        {"j", SetLineJoin},
        {"J", SetLineCap},
        {"M", SetMiterLimit},
        {"d", SetDash},
        {"i", SetFlat},
        {"XR", Takes<1>},
        {"D", Takes<1>},
        {"XI", [](Context& c) { return c.Discard(12) && TakesOne<Kind::Array>(c); }},
        {"m", MoveTo<From::Origin>},
        {"l", LineTo<From::Origin>},
        {"L", LineTo<From::Origin>},
        {"c", CurveTo<From::Origin>},
        {"C", CurveTo<From::Origin>},
        {"v", CurveFromCurrentPoint},
        {"V", CurveFromCurrentPoint},
        {"y", CurveIntoEndPoint},
        {"Y", CurveIntoEndPoint},
        {"h", ClosePath},
        {"H", ClosePath},
        {"*u", SetCompoundCount<1>},
        {"*U", SetCompoundCount<0>},
        {"N", NewPath},
        {"n", NewPath},
        {"F", AiPaint<Ends::Open, true, false>},
        {"f", AiPaint<Ends::Closed, true, false>},
        {"S", AiPaint<Ends::Open, false, true>},
        {"s", AiPaint<Ends::Closed, false, true>},
        {"B", AiPaint<Ends::Open, true, true>},
        {"b", AiPaint<Ends::Closed, true, true>},
        {"A", Takes<1>},
        {"Ap", Takes<1>},
        {"Ar", Takes<1>},
        {"k", AiSetColor<4, fill>},
        {"K", AiSetColor<4, stroke>},
        {"g", AiSetColor<1, fill>},
        {"G", AiSetColor<1, stroke>},
        {"Xa", AiSetColor<3, fill>},
        {"XA", AiSetColor<3, stroke>},
        {"x", AiSetSpotColor<false, fill>},
        {"X", AiSetSpotColor<false, stroke>},
        {"Xx", AiSetSpotColor<true, fill>},
        {"XX", AiSetSpotColor<true, stroke>},
        {"Np", Takes<0>},
        {"O", Takes<1>},
        {"R", Takes<1>},
    };
    return table;
}

} // namespace postscript
