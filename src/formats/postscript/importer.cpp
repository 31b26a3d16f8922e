/*
 * Runs a whole file in a Context that paints into a Painter, then brings the finished group from
 * points to internal units and names it after the file. What was left out is taken from the
 * context's flags. The two functions for the table of formats wrap this and may turn to the PDF
 * reader: ImportEps only when the run reports a PDF, ImportAi whenever no group came out.
 */
#include "formats/postscript/importer.h"

#include "formats/import/shape_builder.h"
#include "formats/postscript/context.h"
#include "formats/postscript/painter.h"
#include "platform/system/cancel.h"
#include "platform/system/files.h"

namespace {

constexpr uint64_t LargestFile = 1 << 30;

// Gives an empty drawing when the table has no such row or the import was cancelled.
ImportedDrawing ImportAsPdf(const CVX_FilePath& file)
{
    const ImportFormat* pdf = FindImportFormat(L"pdf");
    return pdf && !IsCancelled() ? pdf->read(file, 0) : ImportedDrawing();
}

} // namespace

ObjectPtr CVX_VornObjectImporterPs::Import(const CVX_FilePath& file, ImportFlags)
{
    error_code = 0;
    const std::optional<std::string> text = ReadWholeFile(file.GetPath(), LargestFile);
    if (!text)
        return nullptr;
    postscript::Painter painter;
    postscript::Context context(postscript::Limits::ForFileOf(text->size()), &painter);
    // A failed run isn't the end: the error is kept, and the painter is still asked for its group.
    if (!context.Run(*text))
        error_code = static_cast<uint32_t>(context.error);
    left_out.Set(LeftOut::Texts, context.has_texts);
    left_out.Set(LeftOut::Pictures, context.has_pictures);
    ObjectPtr group = context.IsGivenUp() ? nullptr : painter.Finish();
    if (!group)
        return nullptr;
    left_out.Set(LeftOut::Others, context.has_gaps);

    // From points with y upwards; the top left corner comes to the origin.
    constexpr double scale = InternalUnitsFactor / 72;
    CVX_Matrix3x3 placement = Translation({-group->GetBounds().left, -group->GetBounds().bottom});
    // A point is 1/72 of an inch; the minus makes y run downwards.
    placement.Scale(scale, -scale);
    group->TransformGeometry(placement, StoreMatrix);
    DropIdleClips(*group, group->GetBounds());

    group->name = file.GetFileName();
    group->SetLibrary(group->name.GetText());
    group->SetSourceFile(file);
    return group;
}

ImportedDrawing ImportEps(const CVX_FilePath& file, int32_t)
{
    CVX_VornObjectImporterPs importer;
    ObjectPtr group = importer.Import(file);
    if (!group && importer.error_code == static_cast<uint32_t>(postscript::Error::IsPdf))
        return ImportAsPdf(file);
    return {.object = std::move(group), .left_out = importer.left_out};
}

ImportedDrawing ImportAi(const CVX_FilePath& file, int32_t)
{
    CVX_VornObjectImporterPs importer;
    ObjectPtr group = importer.Import(file);
    return group ? ImportedDrawing{.object = std::move(group), .left_out = importer.left_out} : ImportAsPdf(file);
}
