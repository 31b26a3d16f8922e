/*
 * Lets the reader given to the importer fill a pattern, then turns its blocks into shapes within
 * one folder. Replay hands the stitches of a block to the builder, where moves and trims only end
 * the path. A pattern without blocks hands an empty folder to Finish.
 */
#include "formats/foreign/embroidery/importer.h"

#include "document/objects/group.h"
#include "formats/foreign/file_cursor.h"
#include "formats/import/shape_builder.h"

using namespace embroidery;

namespace {

// A contour runs from the first stitch after a move to the last before the next one.
void Replay(const CVX_StitchBlock& block, const CVX_FileEmbroideryPattern& pattern, ShapeBuilder& builder)
{
    CVX_VornObject& shape = builder.OnBeginShape();
    shape.SetFillType(FillType::None);
    shape.SetStrokeColor(CVX_VornColor::FromColorRef(block.color));
    shape.SetStrokeWidth(0.8);
    shape.SetMiterLimit(0.1);
    const auto replay = [&](const CVX_StitchRecord& record) {
        if (record.kind == StitchKind::Stitch)
            builder.OnLineTo(record.end.x, pattern.y_upwards ? -record.end.y : record.end.y);
        else
            builder.OnEndPath();
    };
    std::ranges::for_each(block.stitches, replay);
    // Import passes only blocks of two records or more, so there is a last one. If it is a move,
    // this just ends the path once more.
    if (pattern.repeats_last_stitch)
        replay(block.stitches.back());
    builder.OnEndPath();
    builder.DropEmptyShape();
}

} // namespace

ObjectPtr EmbroideryImporter::Import(const CVX_FilePath& file, ImportFlags)
{
    FileCursor in;
    if (!in.Open(file))
        return Fail(ForeignError::CannotOpen);
    CVX_FileEmbroideryPattern pattern;
    read_(in, pattern);

    auto folder = std::make_unique<CVX_VornObjectGroupFolder>();
    folder->name = file.GetFileName();
    // Stitches are in tenths of a millimeter, hence the tenth.
    ShapeBuilder builder{.scale = UnitsPerMillimeter / 10, .current_group = folder.get()};
    for (const CVX_StitchBlock& block : pattern.blocks) {
        if (block.stitches.size() >= 2)
            Replay(block, pattern, builder);
    }
    return Finish(std::move(folder), file);
}
