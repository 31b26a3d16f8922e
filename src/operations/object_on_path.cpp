#include "operations/object_on_path.h"

#include "geometry/contour_ruler.h"
#include "geometry/units.h"
#include "operations/boolean.h"
#include "operations/effects/translate_curve.h"
#include "operations/path_conversion.h"
#include "operations/results.h"

namespace {

using Settings = CVX_ObjectOnPathSettings;

constexpr double K = InternalUnitsFactor;
constexpr double MostCopies = 10000;

// Places along the path by their distance from its start. A closed one goes round and round, an open one on straight.
class Track {
public:
    explicit Track(const CVX_VornSubpath& contour) : ruler_(contour), closed_(contour.closed) {}

    double GetLength() const { return ruler_.GetLength(); }
    bool IsPastEnd(double distance) const { return !closed_ && distance > GetLength(); }

    // Leads the origin to the place, and the x axis along the path.
    CVX_Matrix3x3 FrameAt(double distance) const
    {
        if (closed_)
            distance -= std::floor(distance / GetLength()) * GetLength();
        Point point, direction;
        ruler_.GetPlaceAt(distance, point, direction);
        return {direction.x, direction.y, 0, -direction.y, direction.x, 0, point.x, point.y, 1};
    }

private:
    ContourRuler ruler_;
    bool closed_;
};

struct Row {
    int copies;
    double width, pitch;
};

std::optional<Row> PlanRow(const Settings& settings, double width, double length)
{
    const double gap = settings.Spacing * K;
    double copies = settings.Count + 1.0, pitch = width + gap;
    if (settings.RepeatMode == Settings::Repeat::FillLength) {
        copies = pitch > 0 ? std::trunc(length / pitch + 1e-9) : 0;
        pitch = length / copies;
    } else if (settings.StretchToLength && width > 0) {
        pitch = length / copies;
        width = pitch - gap;
        if (!(width > 0))
            return std::nullopt;
    }
    if (!(copies >= 1 && copies <= MostCopies && pitch > 0))
        return std::nullopt;
    return Row{static_cast<int>(copies), width, pitch};
}

// So that its left edge lies at x = 0, and what is to follow the path at y = 0
void PlaceTemplate(CVX_VornObject& pattern, const Settings& settings, double width)
{
    const Bounds box = pattern.GetBounds();
    const double line = settings.Alignment == Settings::Edge::Top      ? box.top
                        : settings.Alignment == Settings::Edge::Bottom ? box.bottom
                                                                       : box.Center().y;
    CVX_Matrix3x3 matrix = Translation({-box.left, -line - settings.Offset * K});
    if (box.Width() > 0)
        matrix.Scale(width / box.Width(), 1);
    pattern.TransformGeometry(matrix, StoreMatrix);
    pattern.ApplyIdentity(BakePoints);
}

// `frame` is that of the copy before, which copies behind the end of an open path keep.
ObjectPtr MakeRigidCopy(const CVX_VornObject& part, const Bounds& whole, const Track& track, double start, bool turns,
                        std::optional<CVX_Matrix3x3>& frame)
{
    const Point anchor = {part.GetBounds().Center().x, whole.Center().y};
    if (!track.IsPastEnd(start + anchor.x) || !frame)
        frame = track.FrameAt(track.IsPastEnd(start + anchor.x) ? track.GetLength() : start + anchor.x);
    ObjectPtr copy = part.Clone();
    copy->TransformGeometry(turns ? CVX_Matrix3x3::Product(Translation({-anchor.x, 0}), *frame)
                                  : Translation(frame->Map({0, anchor.y}) - anchor),
                            StoreMatrix);
    return copy;
}

ObjectPtr MakeBentCopy(const CVX_VornObject& part, const Track& track, double start)
{
    auto copy = std::make_unique<CVX_VornObjectShape>();
    TranslatePathList(
        part.Path(),
        [&](Point point) {
            return track.FrameAt(start + point.x).Map({0, point.y});
        },
        copy->Path());
    FitTranslatedCurves(copy->Path());
    PassOnProperties(part, *copy, CopyLookAndName);
    return copy;
}

ObjectPtr CropAndWeld(ObjectPtr copies, const CVX_VornObject& path, const Settings& settings)
{
    if (settings.Crop != Settings::CutAway::Nothing) {
        const ShapePtr area = MakePlainShape(path);
        area->order = copies->order + 1;
        CVX_VornObjectUtilsBoolOp crop;
        crop.AddObjects({area.get(), copies.get()});
        copies = settings.Crop == Settings::CutAway::Outside ? crop.Intersect(RefitCurves | PiecesInGroup)
                                                             : crop.SubtractFront(RefitCurves | PiecesInGroup);
    }
    if (!copies || copies->Children().empty())
        return nullptr;
    CVX_VornObjectUtilsBoolOp weld;
    weld.AddObject(copies.get());
    ObjectPtr united = settings.Weld ? weld.Union(RefitCurves) : nullptr;
    return united ? std::move(united) : std::move(copies);
}

} // namespace

ObjectPtr CVX_VornObjectUtilsObjectOnPath::PlaceOnPath(const Settings& settings) const
{
    const ObjectLinks paths = Sources().size() > 1 ? CollectPathBearingObjects(*Sources().front()) : ObjectLinks();
    if (paths.size() != 1 || paths.front()->GetOutlinePath().Subpaths().size() != 1)
        return nullptr;
    const std::unique_ptr<CVX_VornSubpath> contour = paths.front()->GetOutlinePath().Subpaths().front()->Clone();
    if (settings.ReversePath)
        contour->Reverse();
    const Track track(*contour);

    CVX_VornObjectUtilsShapeCopy copier;
    copier.AddObjects({Sources().begin() + 1, Sources().end()});
    const ObjectPtr pattern = copier.CopyShapes({.keep_group = true});
    const auto row = pattern && track.GetLength() > 0
                         ? PlanRow(settings, pattern->GetBounds().Width(), track.GetLength())
                         : std::nullopt;
    if (!row)
        return nullptr;
    PlaceTemplate(*pattern, settings, row->width);

    auto copies = std::make_unique<CVX_VornObjectGroup>();
    const ObjectLinks parts = CollectPathBearingObjects(*pattern);
    std::optional<CVX_Matrix3x3> frame;
    for (int i = 0; i < row->copies; ++i) {
        const double start = settings.StartOffset * K + i * row->pitch;
        for (const CVX_VornObject* part : parts) {
            copies->AddChild(settings.WarpToPath ? MakeBentCopy(*part, track, start)
                                                 : MakeRigidCopy(*part, pattern->GetBounds(), track, start,
                                                                 settings.FollowOrientation, frame));
        }
    }
    return CropAndWeld(std::move(copies), *paths.front(), settings);
}
