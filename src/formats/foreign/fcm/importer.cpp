#include "formats/foreign/fcm/importer.h"

#include "document/objects/group.h"
#include "formats/foreign/fcm/fcm_file.h"
#include "formats/foreign/file_cursor.h"
#include "formats/import/shape_builder.h"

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
            const Point second = place(*point++), end = place(*point++);
            builder.OnCurveTo(first, second, end);
        }
    }
}

} // namespace

ObjectPtr CVX_VornObjectImporterFcm::Import(const CVX_FilePath& file, ImportFlags)
{
    FileCursor in;
    if (!in.Open(file))
        return Fail(ForeignError::CannotOpen);
    CVX_FcmFile contents;
    contents.Read(in);

    auto group = std::make_unique<CVX_VornObjectGroup>();
    ShapeBuilder builder{.scale = UnitsPerMillimeter / 100, .current_group = group.get()};
    for (const CVX_FcmPiece& piece : contents.pieces) {
        builder.OnBeginShape();
        for (const CVX_FcmPath& path : piece.paths)
            AddPath(builder, path, piece.box.Center() * 100);
        builder.OnEndPath();
        builder.DropEmptyShape();
    }
    return Finish(std::move(group), file);
}
