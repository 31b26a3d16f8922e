#include "document/pictures/image_object.h"

#include "document/objects/drawing.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"

namespace {

// The part of the area that the picture has. Nothing when there is none, or not enough memory.
std::optional<CVX_Rect> CropPicture(CVX_Image& picture, const CVX_Rect& area)
{
    const CVX_Rect part = {std::max(area.left, 0), std::max(area.top, 0), std::min(area.right, picture.width),
                           std::min(area.bottom, picture.height)};
    CVX_Image cropped;
    if (part.left >= part.right || part.top >= part.bottom ||
        !cropped.Allocate(part.Width(), part.Height(), picture.bitsPerPixel))
        return std::nullopt;
    for (int y = 0; y < cropped.height; ++y)
        std::copy_n(picture.Row(part.top + y) + part.left * picture.BytesPerPixel(), cropped.Stride(), cropped.Row(y));
    cropped.dpiX = picture.dpiX;
    cropped.dpiY = picture.dpiY;
    picture = std::move(cropped);
    return part;
}

// In the place of a picture that can't be read
void PaintMissing(cairo_t* cairo, double width, double height)
{
    cairo_rectangle(cairo, 0, 0, width, height);
    cairo_set_source_rgb(cairo, 0.8, 0.8, 0.8);
    cairo_fill(cairo);
    for (const double from : {0.0, height}) {
        cairo_move_to(cairo, 0, from);
        cairo_line_to(cairo, width, height - from);
    }
    cairo_set_source_rgb(cairo, 0.5, 0.5, 0.5);
    cairo_set_line_width(cairo, std::max(width, height) / 100);
    cairo_stroke(cairo);
}

} // namespace

// The picture

bool CVX_VornObjectImage::ReplacePicture(const CVX_FilePath& file, const CVX_Rect* crop_to)
{
    CVX_Image picture;
    if (crop_to && !ImportPictureFile(file, picture))
        return false;
    const std::optional<CVX_Rect> part = crop_to ? CropPicture(picture, *crop_to) : std::nullopt;
    if (!(part ? SavePicture(picture) : SavePictureFile(file)))
        return false;
    main_file = file;
    crop = part;
    return true;
}

bool CVX_VornObjectImage::SetPictureFromFile(const CVX_FilePath& file, const CVX_Rect* crop_to)
{
    if (!ReplacePicture(file, crop_to))
        return false;
    name = file.GetFileName();
    SetLibrary(name.GetText());
    PlacePicture(Scaling(InternalUnitsFactor / dpi_x, InternalUnitsFactor / dpi_y));
    return true;
}

bool CVX_VornObjectImage::SetPictureFromBuffer(const CVX_FilePath& file)
{
    const double old_width = width;
    const double old_height = height;
    const std::optional<CVX_Rect> old_crop = crop;
    if (!ReplacePicture(file, old_crop ? &*old_crop : nullptr))
        return false;
    RefreshCachedPicture(); // a document may have hundreds that nobody looks at
    KeepPlace(old_width, old_height);
    return true;
}

bool CVX_VornObjectImage::SetPicture(const CVX_Image& picture, PictureFlags flags, std::string_view unchanged)
{
    const bool takes_size = flags & TakePictureSize || !HasPicture();
    const double old_width = width;
    const double old_height = height;
    if (picture.IsEmpty())
        return false;
    if (flags & WriteSideFiles) {
        if (!SavePicture(picture, unchanged))
            return false;
        main_file = {};
        crop.reset();
    } else {
        ShowPicture(picture);
    }
    if (takes_size)
        PlacePicture({});
    else
        KeepPlace(old_width, old_height);
    return true;
}

double CVX_VornObjectImage::GetCanvasScale() const
{
    constexpr double no_coarser = 1.001; // by rounding, or all would be read again
    return GetLargestScale(picture_matrix_) * CurrentZoom * no_coarser;
}

void CVX_VornObjectImage::PrepareForCanvas() const
{
    if (HasPicture())
        GetSurfaceAt(GetCanvasScale());
}

void ApplyImageReplacements(const std::map<std::wstring, MissingImage>& missing)
{
    for (const auto& [path, entry] : missing) {
        if (entry.replacement.IsEmpty())
            continue;
        for (CVX_VornObjectImage* image : entry.images)
            image->SetPictureFromBuffer(entry.replacement);
    }
}

// Placing

void CVX_VornObjectImage::PlacePicture(const CVX_Matrix3x3& matrix)
{
    path_.Clear();
    path_.AddRectangle({0, 0, width, height});
    SetMatrix(matrix, StoreMatrix);
    MarkModified();
}

void CVX_VornObjectImage::KeepPlace(double old_width, double old_height)
{
    if (!(old_width > 0 && old_height > 0))
        return PlacePicture({});
    PlacePicture(CVX_Matrix3x3::Product(Scaling(old_width / width, old_height / height), GetMatrix()));
}

void CVX_VornObjectImage::MapPaths(const CVX_Matrix3x3& matrix)
{
    picture_matrix_ = matrix;
    CVX_VornObject::MapPaths(matrix);
}

void CVX_VornObjectImage::CopyOwnFields(const CVX_VornObject& source, CloneFlags)
{
    const auto& image = static_cast<const CVX_VornObjectImage&>(source);
    PictureFiles::operator=(image);
    crop = image.crop;
    picture_matrix_ = image.picture_matrix_;
}

// Drawing

void CVX_VornObjectImage::DrawContent(CVX_GraphicsContext& context, DrawFlags flags, const CVX_VornColor* fill,
                                      const CVX_VornColor* stroke)
{
    if (!(flags & DrawFills) || flags & BuildPathOnly)
        return CVX_VornObject::DrawContent(context, flags, fill, stroke);
    cairo_t* cairo = context.Cairo();
    double opacity = 1;
    BlendMode mode = BlendMode::Normal;
    GetFillOpacity(opacity);
    GetBlendMode(mode);
    if (flags & DrawTranslucent)
        opacity *= ObjectDrawTranslucency;

    cairo_save(cairo);
    cairo_set_operator(cairo, GetCairoOperator(mode));
    if (TransformContext(cairo, picture_matrix_)) {
        if (const CVX_GraphicsContext* surface = GetSurfaceFor(cairo, flags.Has(DrawFullPictures))) {
            cairo_rectangle(cairo, 0, 0, width, height);
            cairo_clip(cairo);
            cairo_scale(cairo, width / surface->Width(), height / surface->Height());
            PaintPicture(cairo, *surface, CAIRO_EXTEND_PAD, opacity, flags.Has(DrawAsMask), // with opaque edges
                         flags & FillWithColor ? fill : nullptr);
        } else {
            PaintMissing(cairo, width, height);
        }
    }
    cairo_restore(cairo);
    CVX_VornObject::DrawContent(context, flags & ~(DrawFills | DrawStrokes | FillWithColor | StrokeWithColor), fill,
                                stroke); // without its frame
}
