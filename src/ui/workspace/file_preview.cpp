/*
 * Draws a small view of a file into the middle of a surface. The file type decides the way:
 * drawings are imported and their leaf objects drawn as vectors, while documents give their stored
 * preview and other files are decoded as pictures. Both kinds of picture then share the steps that
 * shrink, center and paint them.
 */
#include "ui/workspace/file_preview.h"

#include "document/objects/preview_list.h"
#include "formats/import/import_formats.h"
#include "formats/native/vtel_versions.h"
#include "foundation/file_types.h"
#include "imaging/codecs/image_png.h"
#include "imaging/graphics_context.h"

namespace {

bool DrawDrawing(const CVX_FilePath& file, CVX_GraphicsContext& surface, DrawFlags look)
{
    constexpr int margin = 2;
    const ImportFormat* format = FindImportFormat(file.GetExtension());
    // An extension without an import format gives no drawing, just as a failed import does, and
    // both end in false.
    const ObjectPtr drawing = format ? format->read(file, 0).object : nullptr;
    if (!drawing)
        return false;
    CVX_VornPreviewList list;
    CollectLeafObjectsOf(list.objects, *drawing, false);
    DrawObjectListPreview(list, surface, {margin, margin, surface.Width() - margin, surface.Height() - margin}, look);
    return true;
}

} // namespace

bool DrawFilePreview(const CVX_FilePath& file, CVX_GraphicsContext& surface, DrawFlags look)
{
    const FileType& type = GetFileType(file);
    if (type.uses.Has(FileUse::Preview))
        return DrawDrawing(file, surface, look);
    CVX_ImagePng picture;
    if (!(type.kind == FileKind::Document
              ? CVX_VornVtelReader().ReadPreview(file, picture)
              : PictureFiles::ImportPictureFile(file, picture, std::max(surface.Width(), surface.Height()))))
        return false;
    if (picture.width > surface.Width() || picture.height > surface.Height())
        picture.Resize(surface.Width(), surface.Height(), true);
    CVX_GraphicsContext drawn; // lets the surface through
    if (!drawn.Create(picture.width, picture.height, SurfaceKind::Picture))
        return false;
    drawn.DrawImage(picture, 0, 0);
    // Half of the free space goes on each side: a picture 120 wide on a surface of 200 starts at
    // 40.
    drawn.PaintRegionTo(surface, (surface.Width() - picture.width) / 2, (surface.Height() - picture.height) / 2, 0, 0,
                        picture.width, picture.height);
    return true;
}
