#include "operations/generators/duplicates.h"

#include "document/effects/object_utils.h"
#include "document/objects/group.h"
#include "geometry/units.h"
#include "platform/system/cancel.h"

static constexpr double K = InternalUnitsFactor;

// `place` gives the matrix for a copy's number and its source.
template<class Place>
static bool Duplicate(const ObjectLinks& objects, int64_t copies, bool make_group, std::vector<ObjectPtr>& out,
                      Place place)
{
    constexpr double MostObjects = 200'000;
    if (objects.empty() || double(copies) * double(objects.size()) > MostObjects)
        return false;
    CVX_VornObject* group = make_group ? out.emplace_back(std::make_unique<CVX_VornObjectGroup>()).get() : nullptr;
    if (group)
        group->name = L"<duplicate>";
    for (int number = 0; number < copies; ++number) {
        for (const CVX_VornObject* object : objects) {
            if (IsCancelled())
                return true;
            ObjectPtr copy = object->Clone();
            copy->TransformGeometry(CVX_Matrix3x3::Product(object->GetAncestorMatrix(), place(number, *object)),
                                    StoreMatrix);
            copy->RebuildEffects();
            copy->name = copy->name.ToStdString().append(DuplicateMark);
            if (group)
                group->AddChild(std::move(copy));
            else
                out.push_back(std::move(copy));
        }
    }
    return true;
}

bool DuplicateObjects(const ObjectLinks& objects, std::vector<ObjectPtr>& out,
                      const CVX_GridDuplicateSettings& settings)
{
    const Bounds extent = GetObjectsBoundsRect(objects).value_or(Bounds());
    const Point pitch = {extent.Width() + K * settings.horizontal_gap, extent.Height() + K * settings.vertical_gap};
    const int64_t copies = int64_t(std::max(settings.rows, 0)) * std::max(settings.columns, 0);
    return Duplicate(objects, copies, settings.make_group, out, [&](int number, const CVX_VornObject&) {
        const auto [row, column] = std::div(number, settings.columns);
        return Translation({column * pitch.x, row * pitch.y});
    });
}

bool DuplicateObjectsRotated(const ObjectLinks& objects, std::vector<ObjectPtr>& out,
                             const CVX_RotatedDuplicateSettings& settings)
{
    using enum CVX_RotatedDuplicateSettings::Anchor;
    const auto anchor = [](auto at, double start, double end) {
        return at == Start ? start : at == End ? end : (start + end) / 2;
    };
    const Bounds extent = GetObjectsBoundsRect(objects).value_or(Bounds());
    const Point pivot = Point{anchor(settings.horizontal_anchor, extent.left, extent.right),
                              anchor(settings.vertical_anchor, extent.top, extent.bottom)} +
                        K * settings.pivot_offset;
    const double step = settings.step_given ? settings.angle_step : 360.0 / std::max(settings.copies, 1);
    return Duplicate(objects, settings.copies, settings.make_group, out, [&](int number, const CVX_VornObject& object) {
        const double angle = number * (settings.counterclockwise ? step : -step);
        return TurnAbout(pivot, angle, object.GetRotateType() == RotateType::Skew ? 0 : angle);
    });
}
