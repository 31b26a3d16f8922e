#include "operations/effects/fx.h"

#include "document/effects/clipping.h"
#include "document/objects/object_tree.h"
#include "document/project/page.h"
#include "document/style/gradient.h"
#include "operations/results.h"
#include "platform/system/cancel.h"

#include <cmath>

double NormalizeEffectAngle(double degrees)
{
    return std::abs(degrees) > 360 ? std::fmod(degrees, 360) : degrees;
}

// Capturing

void CVX_VornFx::CaptureObject(CVX_VornObject& object)
{
    for (const ObjectPtr& child : object.Children())
        CaptureObject(*child);
    if (!HasContours(object) || object.GetGuidePath()) // the path of a text isn't seen
        return;
    auto outline = std::make_unique<CVX_VornObjectShape>();
    FillRule rule = FillRule::EvenOdd;
    object.GetFillRule(rule);
    outline->SetFillRule(rule);
    AppendShownContours(object, outline->Path());
    captures_.push_back({&object, std::move(outline), nullptr});
}

bool CVX_VornFx::Prepare(const CVX_VornSelection& selection)
{
    box_ = selection.GetBounds();
    captures_.clear();
    if (selection.GetPage())
        selection.GetPage()->NumberObjects();
    for (CVX_VornObject* object : selection.Objects())
        CaptureObject(*object);
    // Where a drawing is clipped, a map would fold what is hidden far away onto what is seen.
    const Point slack = {box_.Width() / 4 + 1, box_.Height() / 4 + 1};
    const Bounds near = {box_.left - slack.x, box_.top - slack.y, box_.right + slack.x, box_.bottom + slack.y};
    for (Capture& capture : captures_) {
        if (!near.Contains(capture.outline->GetBounds()) && FindClippingGroup(*capture.source))
            capture.outline = std::move(IntersectWithEach(*capture.outline, {near}).front());
    }
    std::ranges::stable_sort(captures_, {}, [](const Capture& capture) { return capture.source->order; });
    return true;
}

// Results

bool CVX_VornFx::MovesNothing()
{
    constexpr double tolerance = 0.001;
    constexpr int steps = 10;
    const PointMapping map = MakeMapping();
    for (int i = 0; map && i < steps * steps; i++) {
        const double x = (i % steps + 0.3) / steps,
                     y = (i / steps + 0.3) / steps; // not where a wave crosses its middle
        const Point at{std::lerp(box_.left, box_.right, x), std::lerp(box_.top, box_.bottom, y)};
        if (!(Distance(map(at), at) <= tolerance)) // also when it is no number
            return false;
    }
    return map != nullptr;
}

bool CVX_VornFx::Apply()
{
    const PointMapping map = applied_ = MakeMapping();
    for (Capture& capture : captures_) {
        capture.result = map ? std::make_unique<CVX_VornObjectShape>() : nullptr;
        capture.is_finished = false;
        if (map && !IsCancelled())
            TranslatePathList(capture.outline->Path(), map, capture.result->Path());
    }
    return map != nullptr;
}

void CVX_VornFx::FitResultCurves()
{
    for (Capture& capture : captures_) {
        if (capture.result && !IsCancelled())
            FitTranslatedCurves(capture.result->Path());
    }
}

ObjectPtr CVX_VornFx::CreateResultGroup() const
{
    auto group = std::make_unique<CVX_VornObjectGroup>();
    if (!HasResults())
        return group;
    for (const Capture& capture : captures_) {
        if (!IsCancelled())
            group->AddChild(capture.result->Clone());
    }
    if (ShapePtr guide = MakeGuide()) {
        guide->SetFillType(FillType::None);
        group->AddChild(std::move(guide));
    }
    return group;
}

ObjectPtr CVX_VornFx::Centered(ObjectPtr group, const CVX_VornObject* by) const
{
    group->TransformGeometry(Translation(box_.Center() - (by ? *by : *group).GetBounds().Center()), StoreMatrix);
    return group;
}

// Committing

// What goes when the object is replaced: with a letter its whole text, and the path of that.
static CVX_VornObject& WholeOf(CVX_VornObject& source)
{
    CVX_VornObject* text = source.GetParent();
    if (!text || text->GetType() != CVX_VornObjectType::Text)
        return source;
    return text->GetParent() && GetTextOfGroupPath(*text->GetParent()) ? *text->GetParent() : *text;
}

static void RemoveWithEmptyParents(CVX_VornObject& object)
{
    CVX_VornObject* parent = object.GetParent();
    object.DetachFromParent();
    if (parent && parent->HasChildGeometry() && parent->Children().empty())
        RemoveWithEmptyParents(*parent);
}

static void Bend(CVX_VornGradient& gradient, PointMapping map, const Bounds& from, const Bounds& to)
{
    GradientGeometry& shown = gradient.displayed;
    const Point start = map(shown.start), middle = map((shown.start + shown.end) / 2);
    if (Distance(start, map(shown.end)) < Distance(start, middle)) // an arch that comes full circle
        map = [&](Point at) { return to.Center() + (at - from.Center()) * (to.Width() / from.Width()); };
    for (Point* point : {&shown.start, &shown.end, &shown.start_radius, &shown.end_radius}) {
        if (const Point image = map(*point); std::isfinite(image.x + image.y))
            *point = image;
    }
    gradient.Bake();
}

void CVX_VornFx::Finish(Capture& capture) const
{
    if (std::exchange(capture.is_finished, true))
        return;
    PassOnProperties(*capture.source, *capture.result, CopyLookAndName);
    if (CVX_VornGradient* gradient = capture.result->EditGradient())
        Bend(*gradient, applied_, capture.source->GetBounds(), capture.result->GetBounds());
    FinishResultShape(*capture.result);
}

void CVX_VornFx::FinishResults()
{
    for (Capture& capture : captures_) {
        if (capture.result && !IsCancelled())
            Finish(capture);
    }
}

ShapePtr CVX_VornFx::TakeResult(Capture& capture) const
{
    Finish(capture);
    return std::move(capture.result);
}

bool CVX_VornFx::CommitToDocument()
{
    if (!HasResults())
        return captures_.empty();
    for (auto capture = captures_.begin(); capture != captures_.end();) {
        CVX_VornObject& whole = WholeOf(*capture->source);
        if (&whole == capture->source) {
            PutInPlaceOf(whole, TakeResult(*capture++));
            continue;
        }
        auto letters = std::make_unique<CVX_VornObjectGroup>();
        capture->source->GetParent()->CopyProperties(*letters, CopyLabels);
        while (capture != captures_.end() && &WholeOf(*capture->source) == &whole)
            letters->AddChild(TakeResult(*capture++));
        PutInPlaceOf(whole, std::move(letters));
    }
    captures_.clear();
    return true;
}

bool CVX_VornFx::CommitAsGroup(const wchar_t* name, ObjectPtr addition)
{
    CVX_VornPage* page = HasResults() ? captures_.front().source->GetPage() : nullptr;
    if (!page)
        return captures_.empty();
    if (std::ranges::any_of(captures_, [](const Capture& capture) { return FindClippingGroup(*capture.source); })) {
        // Each in its place, or what is hidden would come out. It doesn't count for where the middle is either.
        CVX_VornObjectShape frame, moved;
        frame.Path().AddRectangle(box_);
        TranslatePathList(frame.Path(), applied_, moved.Path());
        const CVX_Matrix3x3 back = Translation(box_.Center() - moved.GetBounds().Center());
        FinishResults();
        for (const Capture& capture : captures_)
            capture.result->TransformGeometry(back, StoreMatrix);
        if (addition)
            addition->TransformGeometry(back, StoreMatrix);
        page->Root().AddChild(std::move(addition));
        return CVX_VornFx::CommitToDocument();
    }
    auto group = std::make_unique<CVX_VornObjectGroup>();
    group->name = name;
    group->SetLayerColor(captures_.front().source->GetLayerColor());
    ObjectLinks consumed;
    for (Capture& capture : captures_) {
        group->AddChild(TakeResult(capture));
        if (CVX_VornObject* whole = &WholeOf(*capture.source); consumed.empty() || consumed.back() != whole)
            consumed.push_back(whole);
    }
    captures_.clear();
    for (CVX_VornObject* object : consumed)
        RemoveWithEmptyParents(*object);
    group->AddChild(std::move(addition));
    return page->Root().AddChild(Centered(std::move(group)));
}
