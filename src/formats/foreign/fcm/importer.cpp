/*
 * Reads the file into pieces first, then draws each piece as a shape of one group. Paths count
 * from the center of their piece, so the center is added to each point, all in hundredths of a
 * millimeter, and the builder's scale turns these into internal units. After each path the newest
 * contour is compared with the earlier ones of the current shape and moved to a new shape if it
 * crosses one.
 */
#include "formats/foreign/fcm/importer.h"

#include "document/objects/group.h"
#include "formats/foreign/fcm/fcm_file.h"
#include "formats/foreign/file_cursor.h"
#include "formats/import/shape_builder.h"

#include <algorithm>
#include <utility>

namespace {

void AddPath(ShapeBuilder& builder, const CVX_FcmPath& path, Point center)
{
    const auto place = [&](FcmPoint point) { return Point{center.x + point.x, center.y + point.y}; };
    const Point start = place(path.start);
    if (path.flags.Has(FcmFlag::Circle))
        return builder.OnAddCircle(path.radius, start.x, start.y);
    builder.OnMoveTo(start.x, start.y);
    for (const CVX_FcmSegmentList& list : path.lists) {
        for (auto point = list.points.begin(); point != list.points.end();) {
            const Point first = place(*point++);
            if (list.kind == CVX_FcmSegmentList::Kind::Lines) {
                builder.OnLineTo(first.x, first.y);
                continue;
            }
            // These steps would pass the end of a list whose points weren't a multiple of three;
            // ReadContour reads them in threes.
            const Point second = place(*point++), end = place(*point++);
            builder.OnCurveTo(first, second, end);
        }
    }
}

// The shapes of a group come in one piece. Where two cross there would be a hole, so the later one is put apart.
void PutLastApartIfItCrosses(ShapeBuilder& builder)
{
    constexpr size_t most_contours = 500; // else the search would take long
    CVX_VornPathList& path = builder.current_shape->Path();
    const auto& contours = path.Subpaths();
    if (contours.size() < 2 || contours.size() > most_contours || !contours.back()->closed)
        return;
    const CVX_VornSubpath& last = *contours.back();
    const bool crosses = std::any_of(contours.begin(), contours.end() - 1, [&](const auto& contour) {
        return contour->closed && contour->IntersectsSubpath(last);
    });
    if (!crosses)
        return;
    // Copied before RemoveAt, since last refers to the contour in the path. The copy starts a new
    // shape, and the paths that follow are compared with that one.
    std::unique_ptr<CVX_VornSubpath> moved = last.Clone();
    path.RemoveAt(contours.size() - 1);
    builder.OnBeginShape().Path().AddSubpath(std::move(moved));
    builder.current_shape->OnPathChanged();
}

} // namespace

ObjectPtr CVX_VornObjectImporterFcm::Import(const CVX_FilePath& file, ImportFlags)
{
    FileCursor in;
    if (!in.Open(file))
        return Fail(ForeignError::CannotOpen);
    CVX_FcmFile contents;
    // The result isn't needed: pieces read before a fault are drawn, and without any Finish
    // reports that nothing was recognized.
    contents.Read(in);

    auto group = std::make_unique<CVX_VornObjectGroup>();
    ShapeBuilder builder{.scale = UnitsPerMillimeter / 100, .current_group = group.get()};
    for (const CVX_FcmPiece& piece : contents.pieces) {
        builder.OnBeginShape();
        for (const CVX_FcmPath& path : piece.paths) {
            AddPath(builder, path, piece.box.Center() * 100);
            builder.OnEndPath();
            PutLastApartIfItCrosses(builder);
        }
        builder.DropEmptyShape();
    }
    return Finish(std::move(group), file);
}
