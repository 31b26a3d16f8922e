#include "document/effects/effect_settings.h"
#include "document/effects/polygons.h"
#include "platform/system/cancel.h"

#include <numbers>

namespace {

// The settings come from documents. An object that would get more lines than this gets none.
constexpr double MaximumLines = 100000;
constexpr size_t MaximumPieces = 500000; // into which the outline cuts them
constexpr int32_t MaximumCrosshatches = 360;

// Adds the lines of one direction that lie in the area, one after the other. False for too many, and after Cancel.
bool AppendHatchLines(const CVX_LineFillSettings& settings, double angle, const Bounds& bounds,
                      const ClipperLib::Paths& area, CVX_VornPathList& out)
{
    const double distance = settings.Spacing * InternalUnitsFactor;
    const double turn = angle * std::numbers::pi / 180;
    const Point center = bounds.Center();
    const Point along = {std::cos(turn), -std::sin(turn)};
    const Point across = {-along.y, along.x};

    // They lie in a square that covers the object however it is turned, with the same margin on both sides.
    const double side = Length({bounds.Width(), bounds.Height()}) + 40;
    const double first = std::trunc((side - std::trunc(side / distance) * distance) / 2) - side / 2;
    const auto next_line = [&](Point from) {
        return static_cast<int>(std::ceil((Dot(from - center, across) - first) / distance));
    };
    const auto direction = [&](int line) { return settings.Alternate && line % 2 == 1 ? -1 : 1; };

    struct Crossing {
        int line;
        double place; // in the direction of the line

        auto operator<=>(const Crossing&) const = default;
    };
    std::vector<Crossing> crossings;
    for (const ClipperLib::Path& polygon : area) {
        const auto corner = [&](size_t i) { return Point{double(polygon[i].X), double(polygon[i].Y)} / CLIP_SCALE; };
        for (size_t i = 0; i < polygon.size(); ++i) {
            const Point from = corner(i), to = corner((i + 1) % polygon.size());
            const auto [begin, end] = std::minmax({next_line(from), next_line(to)});
            if (crossings.size() > 2 * MaximumPieces || IsCancelled())
                return false;
            for (int line = begin; line < end; ++line) {
                const double height = first + line * distance;
                const double part = (height - Dot(from - center, across)) / Dot(to - from, across);
                crossings.push_back({line, direction(line) * Dot(from + part * (to - from) - center, along)});
            }
        }
    }
    std::ranges::sort(crossings);

    for (size_t i = 0; i + 1 < crossings.size(); i += 2) { // in and out again
        if (IsCancelled())
            return false;
        const auto [line, place] = crossings[i];
        const Point start = center + (first + line * distance) * across;
        if (place == crossings[i + 1].place)
            continue;
        out.MoveTo(start + direction(line) * place * along);
        out.LineTo(start + direction(line) * crossings[i + 1].place * along);
    }
    out.EndSubpath();
    return true;
}

} // namespace

ShapePtr CVX_LineFillSettings::MakeLineFill(CVX_VornObject& object) const
{
    const Bounds& bounds = object.GetBounds();
    const double lines_across = Length({bounds.Width(), bounds.Height()}) / (Spacing * InternalUnitsFactor);
    if (!(Spacing > 1e-6) || !std::isfinite(Angle) || CrosshatchCount < 0 || CrosshatchCount > MaximumCrosshatches ||
        !(lines_across * (CrosshatchCount + 1.0) < MaximumLines))
        return nullptr;

    auto lines = std::make_unique<CVX_VornObjectShape>();
    const ClipperLib::Paths area = CloseNearlyClosed(ObjectToPolygons(object, {}), true).closed;
    for (int i = 0; i <= CrosshatchCount; ++i) {
        if (!AppendHatchLines(*this, Angle + i * 180.0 / (CrosshatchCount + 1), bounds, area, lines->Path()) ||
            lines->Path().Subpaths().size() > MaximumPieces)
            return nullptr;
    }
    if (lines->Path().Subpaths().empty())
        return nullptr;
    if (KeepOriginal)
        lines->Path().AppendCopy(&object.Path(), BakePositions);

    object.CopyStyleTo(*lines);
    lines->SetStrokeOpacity(ValueOf(object, &CVX_VornObject::GetStrokeOpacity));
    return lines;
}
