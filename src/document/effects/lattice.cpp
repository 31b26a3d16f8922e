#include "document/effects/effect_settings.h"
#include "document/effects/polygons.h"

namespace {

constexpr double K = InternalUnitsFactor;

// The settings come from documents. An object that would get more bars, or more holes between them, gets none.
constexpr double MaximumBars = 10000;
constexpr double MaximumHoles = 100000;

} // namespace

ShapePtr CVX_LatticeSettings::MakeGrid(double left, double top, double width, double height, bool vertical) const
{
    auto grid = std::make_unique<CVX_VornObjectShape>();
    if (angle != 0 || rotate != 0) { // it covers the area when it is turned, too
        const double diagonal = Length({width, height});
        width += 2 * diagonal;
        height += 2 * diagonal;
    }
    const double distance = bar_width + gap;
    const double count = (vertical ? width : height) / distance + 1;
    if (!(bar_width > 0) || !(gap >= 0) || !(count < MaximumBars))
        return grid;

    for (int i = 0; i < static_cast<int>(count); ++i) {
        const double from = i * distance, to = from + bar_width;
        const Bounds bar = vertical ? Bounds{left + from, top, left + to, top + height}
                                    : Bounds{left, top + from, left + width, top + to};
        grid->Path().AddRectangle({bar.left * K, bar.top * K, bar.right * K, bar.bottom * K});
    }
    grid->SetPivot(left + width / 2, top + height / 2);
    const double turn = vertical ? angle + rotate : rotate;
    grid->RotateAboutPivot(turn, turn, StoreMatrix);
    return grid;
}

ShapePtr CVX_LatticeSettings::MakeLattice(CVX_VornObject& object) const
{
    const Bounds box = object.GetBounds();
    std::vector<ShapePtr> grids;
    for (const LatticeBar direction : {VerticalBars, HorizontalBars}) {
        if (lines.Has(direction))
            grids.push_back(
                MakeGrid(box.left / K, box.top / K, box.Width() / K, box.Height() / K, direction == VerticalBars));
    }
    const double distance = (bar_width + gap) * K;
    const double holes = grids.size() == 2 ? box.Width() * box.Height() / (distance * distance) : 0;
    if (grids.empty() || !(holes < MaximumHoles))
        return nullptr;
    Bounds all = grids.front()->GetBounds();
    all.Include(grids.back()->GetBounds());
    const Point offset = box.Center() - all.Center();

    // Only the parts at the object: of the whole grid, each bar would cross a great many others.
    CVX_VornObjectShape frame;
    frame.Path().AddRectangle({box.left - 1, box.top - 1, box.right + 1, box.bottom + 1});
    ClipperLib::Paths bars;
    for (const ShapePtr& grid : grids) {
        grid->Translate(offset.x / K, offset.y / K, StoreMatrix);
        const Polygons direction = ObjectToPolygons(*grid, {});
        Append(ClipPolygons(ClipperLib::ctIntersection, direction, ObjectToPolygons(frame, {}).closed).closed, bars);
    }

    Polygons area = CloseNearlyClosed(ObjectToPolygons(object, {}), true);
    area.closed = Simplify(area.closed);
    const ClipperLib::ClipType type = inverse ? ClipperLib::ctDifference : ClipperLib::ctIntersection;
    const Polygons left = ClipPolygons(type, area, bars, ClipperLib::pftNonZero); // where bars cross, they count once
    if (bars.empty() || left.IsEmpty())
        return nullptr;
    ShapePtr lattice = BuildShapeFromPolygons(left, true);
    object.CopyProperties(*lattice, CopyFill | CopyStroke);
    return lattice;
}
