#include "document/pictures/pattern_fill.h"

#include "document/objects/drawing.h"
#include "foundation/encodings/bit_reader.h"
#include "foundation/encodings/bit_stream.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"

#include <numbers>

namespace {

constexpr double DegreesPerRadian = 180 / std::numbers::pi;

// The numbers of a compact record, in order
template<class Fill>
auto StoredNumbers(Fill& fill)
{
    return std::array{&fill.origin_x, &fill.origin_y, &fill.tile_width, &fill.tile_height, &fill.offset,
                      &fill.rotation, &fill.skew,     &fill.width,      &fill.height};
}

// On the surface, one unit being a tile. cairo fails with tiles much smaller than a pixel, or too large for any
// surface.
bool AreTilesDrawable(cairo_t* cairo)
{
    cairo_matrix_t matrix;
    cairo_get_matrix(cairo, &matrix);
    return std::abs(matrix.xx * matrix.yy - matrix.xy * matrix.yx) > 1e-4 && GetDeviceScale(cairo) < 1e6;
}

// What repeats itself in both directions, unless that is the picture as it is: with an offset, two tiles of it.
std::unique_ptr<CVX_GraphicsContext> MakePeriod(const CVX_GraphicsContext& picture, const CVX_VornPatternFill& fill)
{
    const int width = picture.Width();
    const int height = picture.Height();
    const bool by_rows = fill.offset_type == TileOffset::Row;
    const bool by_columns = fill.offset_type == TileOffset::Column;
    if (!by_rows && !by_columns && !fill.mirror_horizontal && !fill.mirror_vertical)
        return nullptr;
    auto period = std::make_unique<CVX_GraphicsContext>();
    if (!period->Create(by_columns ? 2 * width : width, by_rows ? 2 * height : height, SurfaceKind::Picture))
        return nullptr;

    cairo_t* cairo = period->Cairo();
    const double part = fill.offset - std::floor(fill.offset);
    for (int tile = 0; tile < (by_rows || by_columns ? 2 : 1); ++tile) {
        const Point corner = {double(by_columns ? tile * width : 0), double(by_rows ? tile * height : 0)};
        cairo_save(cairo);
        cairo_rectangle(cairo, corner.x, corner.y, width, height);
        cairo_clip(cairo);
        cairo_translate(cairo, corner.x + (by_rows ? tile * part * width : 0),
                        corner.y + (by_columns ? tile * part * height : 0));
        cairo_scale(cairo, fill.mirror_horizontal ? -1 : 1, fill.mirror_vertical ? -1 : 1);
        cairo_set_source_surface(cairo, picture.Surface(), 0, 0);
        cairo_pattern_set_extend(cairo_get_source(cairo), CAIRO_EXTEND_REPEAT);
        cairo_paint(cairo);
        cairo_restore(cairo);
    }
    return period;
}

} // namespace

// The picture

bool CVX_VornPatternFill::SetFromFile(const CVX_FilePath& file)
{
    if (!SavePictureFile(file))
        return false;
    main_file = source_file = file;
    source = PatternSource::File;
    tile_width = width / dpi_x;
    tile_height = height / dpi_y;
    ++change_count;
    return true;
}

bool CVX_VornPatternFill::SetFromPicture(const CVX_Image& picture)
{
    if (picture.IsEmpty() || !SavePicture(picture))
        return false;
    main_file = source_file = {};
    source = PatternSource::File;
    tile_width = width / dpi_x;
    tile_height = height / dpi_y;
    ++change_count;
    return true;
}

bool CVX_VornPatternFill::LoadPicture(CVX_Image& out) const
{
    return LoadImage(out) || ImportPictureFile(main_file, out) || ImportPictureFile(source_file, out);
}

bool CVX_VornPatternFill::LoadSwatch(CVX_Image& out) const
{
    return LoadThumbnail(out) || ImportPictureFile(main_file, out, thumbnail_size) ||
           ImportPictureFile(source_file, out, thumbnail_size);
}

bool CVX_VornPatternFill::FindPicture()
{
    if (side_file.Exists())
        return true;
    CVX_Image picture;
    return LoadPicture(picture) && SavePicture(picture);
}

bool CVX_VornPatternFill::Equals(const CVX_VornPatternFill& other) const
{
    const auto numbers = StoredNumbers(*this);
    return std::ranges::equal(numbers, StoredNumbers(other),
                              [](const double* a, const double* b) { return *a == *b; }) &&
           source == other.source && offset_type == other.offset_type && transform_sync == other.transform_sync &&
           mirror_horizontal == other.mirror_horizontal && mirror_vertical == other.mirror_vertical &&
           dpi_x == other.dpi_x && dpi_y == other.dpi_y && picture_type == other.picture_type &&
           main_file.GetPath() == other.main_file.GetPath() && source_file.GetPath() == other.source_file.GetPath();
}

// The grid

CVX_Matrix3x3 CVX_VornPatternFill::GetGridMatrix() const
{
    CVX_Matrix3x3 grid;
    grid.Scale(tile_width, tile_height);
    grid.Concat({1, 0, 0, std::tan(skew / DegreesPerRadian), 1, 0, 0, 0, 1});
    grid.Rotate(rotation);
    grid.Translate(origin_x, origin_y);
    grid.Scale(InternalUnitsFactor, InternalUnitsFactor);
    return grid;
}

void CVX_VornPatternFill::Transform(const CVX_Matrix3x3& matrix)
{
    const CVX_Matrix3x3 grid = CVX_Matrix3x3::Product(GetGridMatrix(), matrix);
    const Point across = {grid.m00, grid.m01};
    const Point down = {grid.m10, grid.m11};
    const double length = Length(across);
    const double height_of_rows = Cross(across, down) / length;
    if (!(length > 0) || height_of_rows == 0)
        return;
    Point corner = {grid.m20, grid.m21};
    if (height_of_rows < 0) { // the same tiles, upside down
        mirror_vertical = !mirror_vertical;
        corner += down;
    }
    rotation = std::atan2(-across.y, across.x) * DegreesPerRadian;
    skew = std::atan(Dot(across, down) / length / height_of_rows) * DegreesPerRadian;
    tile_width = length / InternalUnitsFactor;
    tile_height = std::abs(height_of_rows) / InternalUnitsFactor;
    origin_x = corner.x / InternalUnitsFactor;
    origin_y = corner.y / InternalUnitsFactor;
}

// Compact records

void CVX_VornPatternFill::WriteBinary(CVX_BitStream& stream) const
{
    stream.WriteByte(static_cast<uint8_t>(source));
    stream.WriteByte(static_cast<uint8_t>(offset_type));
    stream.WriteByte(transform_sync | mirror_horizontal << 1 | mirror_vertical << 2);
    for (const double* number : StoredNumbers(*this))
        stream.WriteDouble(*number);
    stream.WriteUInt32(dpi_x);
    stream.WriteUInt32(dpi_y);
    const std::string bytes = side_file.ReadAll().value_or("");
    stream.WriteByte(static_cast<uint8_t>(picture_type));
    stream.WriteUInt32(static_cast<uint32_t>(bytes.size()));
    stream.WriteBytes(bytes);
}

bool CVX_VornPatternFill::ReadBinary(CVX_BitReader& reader)
{
    source = static_cast<PatternSource>(reader.ReadByte() % 3);
    offset_type = static_cast<TileOffset>(reader.ReadByte() % 3);
    const uint8_t flags = reader.ReadByte();
    transform_sync = flags & 1;
    mirror_horizontal = flags & 2;
    mirror_vertical = flags & 4;
    for (double* number : StoredNumbers(*this)) {
        const double stored = reader.ReadDouble();
        *number = std::isfinite(stored) ? stored : 0;
    }
    dpi_x = std::max<int32_t>(reader.ReadUInt32(), 1);
    dpi_y = std::max<int32_t>(reader.ReadUInt32(), 1);

    const bool is_jpeg = reader.ReadByte() == static_cast<uint8_t>(PictureType::Jpeg);
    const uint32_t size = reader.ReadUInt32();
    const std::string bytes = reader.ReadBytes(size);
    if (bytes.size() != size)
        return false;
    CVX_Image picture;
    if (is_jpeg ? SaveJpegFile(bytes, true) : SavePngFile(bytes, true))
        return LoadImage(picture, 2 * thumbnail_size) && SaveThumbnail(picture);
    return size == 0; // it had no picture either
}

// The object that paints it

bool CVX_VornObjectPattern::SetUp(const CVX_VornPatternFill& pattern, CVX_VornObject& owner)
{
    fill = pattern;
    SetSourceObject(&owner);
    SetMatrix(owner.GetWorldMatrix(), StoreMatrix);
    return fill.FindPicture() || fill.IsLost();
}

void CVX_VornObjectPattern::BakeOwner()
{
    if (fill.transform_sync)
        fill.Transform(GetMatrix());
    SetMatrix({}, StoreMatrix);
}

void CVX_VornObjectPattern::DrawContent(CVX_GraphicsContext& context, DrawFlags flags, const CVX_VornColor*,
                                        const CVX_VornColor*)
{
    const CVX_VornObject* owner = GetSourceObject();
    if (!owner || !(flags & DrawFills))
        return;
    const Bounds& bounds = owner->GetBounds();
    CVX_Matrix3x3 grid = fill.GetGridMatrix();
    if (fill.transform_sync)
        grid.Concat(GetMatrix());
    else
        grid.Translate(bounds.left, bounds.top);

    double opacity = 1;
    BlendMode mode = BlendMode::Normal;
    owner->GetFillOpacity(opacity);
    owner->GetBlendMode(mode);
    if (flags & DrawTranslucent)
        opacity *= ObjectDrawTranslucency;

    cairo_t* cairo = context.Cairo();
    cairo_save(cairo);
    cairo_set_operator(cairo, GetCairoOperator(mode));
    cairo_rectangle(cairo, bounds.left, bounds.top, bounds.Width(), bounds.Height());
    cairo_clip(cairo);
    if (fill.width > 0 && fill.height > 0 && TransformContext(cairo, grid) && AreTilesDrawable(cairo)) {
        cairo_scale(cairo, 1 / fill.width, 1 / fill.height);
        if (const CVX_GraphicsContext* picture = fill.GetSurfaceFor(cairo, flags.Has(DrawFullPictures))) {
            cairo_scale(cairo, fill.width / picture->Width(), fill.height / picture->Height());
            const auto period = MakePeriod(*picture, fill);
            PaintPicture(cairo, period ? *period : *picture, CAIRO_EXTEND_REPEAT, opacity, flags.Has(DrawAsMask));
        }
    }
    cairo_restore(cairo);
}

bool CVX_VornObjectPattern::RenderPicture(CVX_Image& out, double pixels_in_unit)
{
    const CVX_VornObject* owner = GetSourceObject();
    if (!owner)
        return false;
    const Bounds& bounds = owner->GetBounds();
    CVX_GraphicsContext context;
    const auto count = [&](double length) { return static_cast<int>(std::ceil(length * pixels_in_unit)); };
    if (!context.Create(count(bounds.Width()), count(bounds.Height()), SurfaceKind::Picture))
        return false;
    cairo_scale(context.Cairo(), pixels_in_unit, pixels_in_unit);
    cairo_translate(context.Cairo(), -bounds.left, -bounds.top);
    DrawContent(context, DrawFills | DrawFullPictures, nullptr, nullptr);
    const std::unique_ptr<CVX_Image> picture = context.CreateImage();
    if (!picture)
        return false;
    out = std::move(*picture);
    return true;
}
