#include "formats/pdf/importer.h"

#include "document/objects/object_tree.h"
#include "document/pictures/image_object.h"
#include "formats/import/shape_builder.h"
#include "formats/pdf/object_builder.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double PictureResolution = 300;
constexpr double LongestPictureSide = 10'000; // in pixels; larger drawings get fewer to the inch

bool ShowsAnything(const CVX_VornObject& object)
{
    return !object.IsContainer() ||
           std::ranges::any_of(GetMembers(object), [](const ObjectPtr& member) { return ShowsAnything(*member); });
}

// On white, and as large on the page as the drawing
ObjectPtr RenderAsPicture(CVX_VornObject& drawing)
{
    const Bounds box = drawing.GetBounds();
    const double scale = std::min(PictureResolution / InternalUnitsFactor,
                                  LongestPictureSide / std::max({box.Width(), box.Height(), 1.0}));
    const auto pixels = [&](double length) { return std::max(static_cast<int>(std::lround(length * scale)), 1); };
    CVX_GraphicsContext context;
    if (!context.Create(pixels(box.Width()), pixels(box.Height()), SurfaceKind::Picture))
        return nullptr;
    context.FillAll(0xFFFFFF);
    context.scale = scale;
    cairo_scale(context.Cairo(), scale, scale);
    cairo_translate(context.Cairo(), -box.left, -box.top);
    drawing.Draw(context, DrawStrokes | DrawFills | DrawFullPictures);

    const std::unique_ptr<CVX_Image> picture = context.CreateImage();
    if (!picture)
        return nullptr;
    picture->dpiX = picture->dpiY = std::max(static_cast<int>(std::lround(scale * InternalUnitsFactor)), 1);
    auto image = std::make_unique<CVX_VornObjectImage>();
    if (!image->SetPicture(*picture, WriteSideFiles))
        return nullptr;
    image->Scale(1 / scale, 1 / scale, StoreMatrix);
    return image;
}

} // namespace

ObjectPtr CVX_VornObjectImporterPdf::ImportWithOptions(const CVX_FilePath& file, int32_t page_index, ImportFlags flags)
{
    PdfObjectBuilder builder(!flags.Has(ImportFlag::WithoutPictures));
    ObjectPtr result = builder.Build(file, page_index);
    left_out = builder.left_out;
    is_locked = builder.IsLocked();
    if (!result)
        return nullptr;
    result->TransformGeometry(Translation({-result->GetBounds().left, -result->GetBounds().top}), StoreMatrix);
    DropIdleClips(*result, result->GetBounds());
    if (flags.Has(ImportFlag::AsPicture))
        result = RenderAsPicture(*result);
    else
        result->SetSourceFile(file);
    if (result) {
        result->name = file.GetFileName();
        result->SetLibrary(result->name.GetText());
    }
    return result;
}

int CVX_VornObjectImporterPdf::GetPageCount(const CVX_FilePath& file)
{
    return vxpdf::CVX_PdfParserContext::OpenDocument(file);
}

ImportedDrawing ImportPdf(const CVX_FilePath& file, int32_t page_index)
{
    CVX_VornObjectImporterPdf importer;
    ObjectPtr page = importer.ImportWithOptions(file, page_index);
    return {.object = page && ShowsAnything(*page) ? std::move(page) : nullptr,
            .failure = importer.is_locked ? ImportFailure::Locked : ImportFailure::Unreadable,
            .left_out = importer.left_out};
}
