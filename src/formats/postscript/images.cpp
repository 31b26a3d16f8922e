/*
 * Turns picture operators and binary sections of a program into images for the painter. A
 * description, from a dictionary or from single operands, becomes a Picture. For all but masks the
 * current color space then sets the number of components and, where one sample selects a color, a
 * palette; the samples are read after that, because the bytes needed depend on it. PaintPixels
 * brings them to 24 or 32 bits and hands them over with their matrix. Data that yields no samples
 * sets has_pictures in the context, and the program goes on.
 */
#include "formats/postscript/images.h"

#include "formats/postscript/context.h"
#include "formats/postscript/filters.h"
#include "formats/postscript/operators/operators.h"
#include "formats/postscript/painter.h"
#include "foundation/encodings/bit_reader.h"
#include "imaging/image.h"

#include <algorithm>

namespace postscript {

namespace {

constexpr size_t MostPixels = 40'000'000;

// Samples as they are stored
struct Raster {
    // A negative size would wrap to a huge number here, so IsValid tests the signs before it
    // multiplies.
    size_t Pixels() const { return size_t(width) * size_t(height); }
    bool IsValid() const { return width > 0 && height > 0 && Pixels() <= MostPixels; }
    // Rows start on whole bytes. `in_row` is how many samples of each pixel lie in the same row:
    // 10 pixels with 3 samples of 1 bit are 30 bits, so 4 bytes.
    size_t RowBytes(size_t in_row) const { return (size_t(width) * in_row * bits + 7) / 8; }
    // Get cuts deeper samples down to 8 bits, so 12 bits give 255 here as well; 4 bits give 15.
    size_t Highest() const { return (1 << std::min(bits, 8)) - 1; }

    // Up to the highest that 8 bits hold. 0 where data is missing.
    uint8_t Get(size_t x, size_t y, size_t component) const
    {
        const bool has_own = planes.size() > 1;
        const std::string& plane = planes[has_own ? component : 0];
        // In a shared plane the components of a pixel are neighbors: with 3 of them, component 1
        // of pixel 2 has index 7. In a plane of its own it has index 2.
        const size_t index = has_own ? x : x * components + component, start = y * RowBytes(has_own ? 1 : components);
        if (bits == 8)
            return start + index < plane.size() ? plane[start + index] : 0;
        // substr throws for a start behind the end, so a missing row is made an empty view
        // instead.
        const std::string_view row = std::string_view(plane).substr(std::min(start, plane.size()));
        // Keeps the upper 8 bits of a 12-bit sample: 0xABC becomes 0xAB. Smaller samples aren't
        // shifted.
        return static_cast<uint8_t>(BitsAt(row, index * bits, bits) >> std::max(bits - 8, 0));
    }

    int32_t width = 0, height = 0, bits = 8;
    size_t components = 1;                // 1, 3 or 4
    std::vector<double> decode = {};      // the values of the lowest and of the highest sample of each component
    std::vector<std::string> planes = {}; // one with all components, or one for each
};

// What a picture or a mask needs for painting, gathered before its samples are read. The number of
// sources decides how they are stored: a single one fills one plane, several fill a plane each.
struct Picture {
    Raster raster = {};
    std::vector<uint32_t> palette = {}; // the colors of the 256 values of a single component
    std::vector<Object> sources = {};
    std::optional<CVX_Matrix3x3> to_samples = {}; // from the unit square, which it covers otherwise
    // IsClear tells the two forms apart by their count: for 3 components, 3 numbers are exact
    // samples and 6 are pairs of lowest and highest.
    std::vector<int32_t> clear = {};              // samples that aren't painted, or their bounds
};

Object EitherEntry(Context& context, Dict& dict, std::string_view first, std::string_view second)
{
    const Object entry = context.heap.Get(dict, first);
    return entry.kind != Kind::Null ? entry : context.heap.Get(dict, second);
}

// Other numbers, 0 and negative ones included, become 8, so that the row arithmetic has a depth it
// can use.
int32_t ToBits(int32_t bits)
{
    return bits == 1 || bits == 2 || bits == 4 || bits == 12 ? bits : 8;
}

// Red takes the lowest byte and blue the third, the order in which PaintPixels writes the bytes of
// a pixel.
uint32_t Pack(const RgbColor& color)
{
    return ToByte(color.red) | ToByte(color.green) << 8 | ToByte(color.blue) << 16;
}

// False for spaces whose colors aren't computed here
bool SetColorSpace(Context& context, Picture& picture)
{
    const Object space = context.State().color_space;
    const std::string_view family = GetColorSpaceFamily(space);
    const bool is_indexed = family == "Indexed";
    // Must be set before ReadSamples, which works out the size of a row from it.
    picture.raster.components = CountComponents(space);
    // The other families need no palette: PaintPixels takes their samples as gray, as red, green
    // and blue, or as four inks, by their number.
    if (!is_indexed && family != "Separation" && family != "DeviceN")
        return family != "Pattern";
    // A palette covers one component only. DeviceN with two or more inks gets none and is refused
    // at the end.
    for (int i = 0; i < 256 && picture.raster.components == 1; ++i) {
        // Indexed spaces take the sample as the index itself, the others a tint from 0 to 1: entry
        // 51 stands for 0.2.
        const double value = is_indexed ? i : i / 255.0;
        picture.palette.push_back(Pack(ComputeColor(context, space, {&value, 1}).value_or(RgbColor())));
    }
    return picture.raster.components == 1;
}

std::vector<double> ReadNumbers(const Object& object)
{
    std::vector<double> numbers;
    if (const Array* array = object.As<Array>()) {
        for (const Object& element : array->elements)
            numbers.push_back(element.GetReal());
    }
    return numbers;
}

// Nothing for fewer than six elements; the picture then covers the unit square.
std::optional<CVX_Matrix3x3> ReadMatrix(const Object& object)
{
    constexpr int32_t elements = 6;
    return object.kind == Kind::Array && object.Length() >= elements ? std::optional(ReadMatrixArray(object))
                                                                     : std::nullopt;
}

// What was packed as a picture has its colors already.
void TakePlainColors(const Raster& raster, std::string& plane)
{
    if (raster.components > 1)
        return;
    // Keeps the first of each three bytes. Working in place is possible because the read position
    // 3 * i is never behind the write position i. Bytes of an incomplete last pixel are dropped:
    // 10 bytes leave 3.
    for (size_t i = 0; i < plane.size() / 3; ++i)
        plane[i] = plane[3 * i];
    plane.resize(plane.size() / 3);
}

// Fills the planes and may change bits, components and decode to fit what came out of the filters.
// Callers must look at these only afterwards. At least one source is needed for planes[0] to
// exist.
void ReadSamples(Context& context, Picture& picture)
{
    Raster& raster = picture.raster;
    const size_t own = picture.sources.size() > 1 ? 1 : raster.components;
    const size_t needed = raster.RowBytes(own) * raster.height;
    if (picture.sources.size() == 1) {
        File* file = picture.sources[0].As<File>();
        // Has to happen before ReadSource takes the first byte from the file.
        if (file && !file->filters.empty())
            Unpack(context, *file);
        const bool holds_colors = file && file->holds_colors;
        // Unpacked colors take 3 bytes a pixel, whatever depth and components were described: 100
        // by 50 pixels need 15000 bytes.
        std::string& plane = raster.planes.emplace_back(
            ReadSource(context, picture.sources[0], holds_colors ? 3 * raster.Pixels() : needed));
        if (holds_colors) {
            TakePlainColors(raster, plane);
            raster.bits = 8;
            // The four inks have become red, green and blue, so a decode array with values for
            // inks no longer applies.
            if (raster.components == 4) {
                raster.components = 3;
                raster.decode.clear();
            }
        }
        return;
    }
    // Procedures take turns: all read the same file.
    raster.planes.resize(picture.sources.size());
    const size_t row = raster.RowBytes(1);
    for (int y = 0; y < raster.height && context.Spend(1); ++y) {
        for (size_t i = 0; i < raster.planes.size(); ++i) {
            std::string& plane = raster.planes[i];
            // A procedure is asked for a single byte, which means one piece, kept whole however
            // long it is. If rows take 100 bytes and it gives 300, it isn't run again for this
            // plane until the fourth row. Files are asked for exactly a row.
            if (plane.size() < (y + 1) * row)
                plane += ReadSource(context, picture.sources[i], picture.sources[i].IsProcedure() ? 1 : row);
        }
    }
}

// Compares samples as stored, before the decode array is applied. All components must match for
// the pixel to stay unpainted.
bool IsClear(const Picture& picture, size_t x, size_t y)
{
    const size_t count = picture.raster.components;
    const bool has_ranges = picture.clear.size() == 2 * count;
    for (size_t i = 0; i < count; ++i) {
        const int32_t sample = picture.raster.Get(x, y, i);
        if (sample < picture.clear[has_ranges ? 2 * i : i] || sample > picture.clear[has_ranges ? 2 * i + 1 : i])
            return false;
    }
    return true;
}

// For each component, what its samples stand for
std::vector<std::array<uint8_t, 256>> MakeTables(const Raster& raster, double unit)
{
    std::vector<std::array<uint8_t, 256>> tables(raster.components);
    const bool is_given = raster.decode.size() == 2 * raster.components;
    const double highest = static_cast<double>(raster.Highest());
    for (size_t i = 0; i < tables.size(); ++i) {
        const double low = is_given ? raster.decode[2 * i] : 0;
        // With unit 1 the values are palette indices, so a sample keeps its number: 5 of 15 stays
        // 5. With unit 255 the same sample becomes a third of full light, 85.
        const double high = is_given ? raster.decode[2 * i + 1] : unit == 1 ? highest : 1;
        for (int sample = 0; sample < 256; ++sample) {
            // Tables have 256 entries at any depth, so samples above the highest are held at its
            // value. A decode array of 1 and 0 turns the scale round: sample 0 gives 255.
            const double value = std::lerp(low, high, std::min(sample / highest, 1.0)) * unit;
            tables[i][sample] = static_cast<uint8_t>(std::lround(std::clamp(value, 0.0, 255.0)));
        }
    }
    return tables;
}

// Rows that the data doesn't fill stay black. `mask` may have another size.
void PaintPixels(Context& context, const Picture& picture, const Raster* mask)
{
    const Raster& raster = picture.raster;
    const bool has_alpha = mask || !picture.clear.empty();
    CVX_Image image;
    context.heap.CountKept(raster.Pixels());
    if (!context.painter || !context.Spend(1000 + raster.Pixels() / 2) ||
        !image.Allocate(raster.width, raster.height, has_alpha ? 32 : 24))
        return;
    const bool is_indexed = GetColorSpaceFamily(context.State().color_space) == "Indexed";
    // Only Indexed spaces look up the palette by the sample's own number. The palettes of tints
    // were made for 256 steps, so there a 1-bit sample of 1 must become 255.
    const auto tables = MakeTables(raster, is_indexed && !picture.palette.empty() ? 1 : 255);
    // A mask paints where its samples are 0, unless its decode array starts above 0.
    const bool paints_1 = mask && !mask->decode.empty() && mask->decode[0] > 0;
    for (size_t y = 0; y < size_t(raster.height); ++y) {
        uint8_t* pixel = image.Row(static_cast<int>(y));
        for (size_t x = 0; x < size_t(raster.width); ++x, pixel += image.BytesPerPixel()) {
            const auto value = [&](size_t component) { return tables[component][raster.Get(x, y, component)]; };
            // Repeats a gray value in all three bytes: 0x80 becomes 0x808080.
            uint32_t color = value(0) * 0x010101;
            if (!picture.palette.empty())
                color = picture.palette[value(0)];
            else if (raster.components == 3)
                color = value(0) | value(1) << 8 | value(2) << 16;
            else if (raster.components == 4)
                color = Pack(CmykToRgb({value(0) / 255.0, value(1) / 255.0, value(2) / 255.0, value(3) / 255.0}));
            for (int i = 0; i < 3; ++i)
                pixel[i] = static_cast<uint8_t>(color >> 8 * i);
            // Picks the nearest mask sample by proportion: for a picture 100 wide and a mask 200
            // wide, x = 30 looks at 60. An explicit mask goes before the clear samples.
            if (mask)
                pixel[3] =
                    (mask->Get(x * mask->width / raster.width, y * mask->height / raster.height, 0) != 0) == paints_1
                        ? 255
                        : 0;
            else if (has_alpha)
                pixel[3] = IsClear(picture, x, y) ? 0 : 255;
        }
    }
    context.painter->OnImage(context, image, picture.to_samples);
}

// The samples say where the fill color goes.
void PaintMask(Context& context, Picture& mask)
{
    ReadSamples(context, mask);
    if (mask.raster.planes[0].empty()) {
        context.has_pictures = true;
        return;
    }
    // A picture without data, in which each sample reads as 0. All 256 palette entries hold the
    // fill color, so it doesn't matter which one the table for the current color space leads to.
    Picture picture = {.raster = {.width = mask.raster.width, .height = mask.raster.height}};
    picture.to_samples = mask.to_samples;
    picture.palette.assign(256, Pack(context.State().fill_color));
    // Get looks into planes[0], so there has to be one, though it stays empty.
    picture.raster.planes.resize(1);
    PaintPixels(context, picture, &mask.raster);
}

void PaintPicture(Context& context, Picture& picture)
{
    const bool has_space = SetColorSpace(context, picture);
    // Read even when the colors can't be computed, so that a source in the program's file is moved
    // past its data.
    ReadSamples(context, picture);
    if (!has_space || picture.raster.planes[0].empty())
        context.has_pictures = true;
    else
        PaintPixels(context, picture, nullptr);
}

// Only gathers the entries. Sizes and sources are unchecked, so callers test IsValid and the
// number of sources before they read samples.
Picture ReadDictionary(Context& context, Dict& from)
{
    const auto get = [&](const char* key) { return context.heap.Get(from, key); };
    Picture picture = {.raster = {.width = get("Width").GetInt(),
                                  .height = get("Height").GetInt(),
                                  .bits = ToBits(get("BitsPerComponent").GetInt()),
                                  .decode = ReadNumbers(get("Decode"))}};
    picture.to_samples = ReadMatrix(get("ImageMatrix"));
    const Object source = get("DataSource");
    // A plain array lists one source for each component, while a procedure is an array too but a
    // single source.
    if (const Array* each = source.IsProcedure() ? nullptr : source.As<Array>())
        picture.sources.assign(each->elements.begin(), each->elements.end());
    else if (source.kind != Kind::Null)
        picture.sources = {source};
    for (const double sample : ReadNumbers(get("MaskColor")))
        picture.clear.push_back(Truncate(sample));
    return picture;
}

// With a single source and several planes, a row holds one component after the other.
void SplitPlanes(Raster& raster)
{
    const std::string data = std::move(raster.planes[0]);
    const size_t row = raster.RowBytes(1);
    raster.planes.assign(raster.components, {});
    // With rows of 4 bytes and 3 components, bytes 0 to 3 go to plane 0, 4 to 7 to plane 1, 8 to
    // 11 to plane 2, and byte 12 starts the next row of plane 0. The width must not be 0, or `at`
    // would never move.
    for (size_t at = 0; at < data.size(); at += row)
        raster.planes[at / row % raster.components] += data.substr(at, row);
}

// A picture and a mask of its own, whose rows take turns or which has a source of its own
bool PaintMasked(Context& context, Dict& both)
{
    constexpr int32_t by_rows = 2, apart = 3;
    Dict* data = context.heap.Get(both, "DataDict").As<Dict>();
    Dict* cover = context.heap.Get(both, "MaskDict").As<Dict>();
    const int32_t order = context.heap.Get(both, "InterleaveType").GetInt();
    if (!data || !cover || (order != by_rows && order != apart))
        return false;
    Picture picture = ReadDictionary(context, *data), mask = ReadDictionary(context, *cover);
    // Masks are read with one bit a sample, whatever their dictionary says.
    mask.raster.bits = 1;
    if (!picture.raster.IsValid() || !mask.raster.IsValid() || picture.sources.size() != 1 ||
        !SetColorSpace(context, picture))
        return false;
    if (order == apart) {
        if (mask.sources.size() != 1)
            return false;
        ReadSamples(context, mask);
        ReadSamples(context, picture);
    } else {
        const size_t row = picture.raster.RowBytes(picture.raster.components), mask_row = mask.raster.RowBytes(1);
        std::string& pixels = picture.raster.planes.emplace_back();
        std::string& bits = mask.raster.planes.emplace_back();
        for (int y = 0, done = 0; y < picture.raster.height && context.Spend(1); ++y) {
            // The mask rows that belong to a picture row come before it in the data. With 100
            // picture rows and 200 mask rows, two are read ahead of each; with 50 mask rows, one
            // ahead of every second. The product is taken in 64 bits because two large heights
            // would overflow an int.
            for (const int end = int(int64_t(y + 1) * mask.raster.height / picture.raster.height); done < end; ++done)
                bits += ReadSource(context, picture.sources[0], mask_row);
            pixels += ReadSource(context, picture.sources[0], row);
        }
    }
    if (picture.raster.planes[0].empty())
        return false;
    PaintPixels(context, picture, &mask.raster);
    return true;
}

// False tells PaintPlain to note a lost picture. PaintMask and PaintPicture note theirs
// themselves, so true doesn't mean that something was painted.
bool PaintDictionary(Context& context, Dict& description, bool is_mask)
{
    constexpr int32_t with_mask = 3;
    if (context.heap.Get(description, "ImageType").GetInt() == with_mask)
        return PaintMasked(context, description);
    Picture picture = ReadDictionary(context, description);
    if (!picture.raster.IsValid() || picture.sources.empty()) {
        for (const Object& source : picture.sources) { // it must not be taken for the program
            if (File* file = source.As<File>(); file && !file->filters.empty())
                Unpack(context, *file);
        }
        return false;
    }
    const Object has_planes = context.heap.Get(description, "MultipleDataSources");
    if (is_mask) {
        picture.raster.bits = 1;
        PaintMask(context, picture);
    } else if (has_planes.GetInt() != 0 && picture.sources.size() == 1) {
        const bool has_space = SetColorSpace(context, picture);
        ReadSamples(context, picture);
        if (!has_space || picture.raster.planes[0].empty())
            return false;
        // A single component is already a plane of its own.
        if (picture.raster.components > 1)
            SplitPlanes(picture.raster);
        PaintPixels(context, picture, nullptr);
    } else {
        PaintPicture(context, picture);
    }
    return true;
}

// Width, height, bits or polarity, and the matrix; what comes above them has been taken.
bool PopRaster(Context& context, Picture& picture, bool is_mask)
{
    // The operands come off the stack in reverse, the matrix first.
    Object matrix, depth, height, width;
    if (!context.Pop(matrix) || !context.Pop(depth) || !context.Pop(height) || !context.Pop(width))
        return false;
    picture.to_samples = ReadMatrix(matrix);
    picture.raster.width = width.GetInt();
    picture.raster.height = height.GetInt();
    picture.raster.bits = is_mask ? 1 : ToBits(depth.GetInt());
    // For masks the operand in the place of the depth is the polarity. When it's set, this decode
    // array makes PaintPixels paint the samples that are 1.
    if (is_mask && depth.GetInt() != 0)
        picture.raster.decode = {1, 0};
    return true;
}

// Both forms end here: a dictionary on top describes everything, otherwise the top is the data
// source and four more operands follow. False only when operands are missing; a picture that can't
// be painted is noted and counts as done.
template<bool is_mask>
bool PaintPlain(Context& context)
{
    Object top;
    if (!context.Pop(top))
        return false;
    if (Dict* description = top.As<Dict>()) {
        context.has_pictures |= !PaintDictionary(context, *description, is_mask);
        return true;
    }
    Picture picture = {.sources = {top}};
    if (!PopRaster(context, picture, is_mask))
        return false;
    if (!picture.raster.IsValid()) {
        context.has_pictures = true;
    } else if (is_mask) {
        PaintMask(context, picture);
    } else {
        // The form with single operands is gray by definition, so the program's color space is set
        // aside while painting and put back afterwards.
        Array* space = std::exchange(context.State().color_space, MakeColorSpace(context, "DeviceGray", {}));
        PaintPicture(context, picture);
        context.State().color_space = space;
    }
    return true;
}

// Where Adobe's prolog for pictures keeps the file that it reads them through
const File* FindPrologFile(Context& context)
{
    Dict* prolog = context.heap.Get(*context.standard.user, "Adobe_AGM_Image").As<Dict>();
    return prolog ? EitherEntry(context, *prolog, "AGMIMG_fl", "AGMIMG_filter").As<File>() : nullptr;
}

// Runs the data through the filters in order, each taking the output of the one before. Nothing
// when a step fails, when the context refuses the work or when no byte is left. Without filters
// the data comes back as it is.
std::optional<std::string> DecodeChain(Context& context, std::span<const FilterStep> chain, std::string_view data,
                                       const Raster& raster)
{
    const size_t limit = 6 * raster.Pixels() + 1024; // packed data can be longer than the pixels
    std::optional<std::string> bytes(data);
    for (const FilterStep& step : chain) {
        if (!bytes || !context.Spend(bytes->size() / 16))
            return std::nullopt;
        // Ascii85 spells 4 bytes with 5 characters, and line breaks come on top, so its input may
        // be twice as long as the limit for its output.
        bytes =
            Decode(step, std::string_view(*bytes).substr(0, step.filter == Filter::Ascii85 ? 2 * limit : limit), limit);
    }
    return bytes && !bytes->empty() ? std::move(bytes) : std::nullopt;
}

// What the procedure reads of the data, through the filters that it puts on the file
std::optional<std::string> RunDataSource(Context& context, const Array& procedure, std::string_view data,
                                         const Raster& raster)
{
    // The procedure's file exists only for this run: data_file is set before the first pass and
    // taken away after the last.
    File* file = context.data_file = context.heap.Make<File>();
    file->window = data;
    // One pass may read just a part, so the procedure is repeated until the data is used up. A
    // pass that consumes nothing ends the loop, which would otherwise go on forever; SIZE_MAX lets
    // the first pass begin.
    for (size_t before = SIZE_MAX; file->consumed < data.size() && file->consumed != before;) {
        before = file->consumed;
        if (!context.ExecuteElements(procedure))
            break;
    }
    context.data_file = nullptr;
    return DecodeChain(context, file->filters, data.substr(0, file->consumed), raster);
}

} // namespace

std::string ReadSource(Context& context, const Object& source, size_t count)
{
    constexpr size_t most = 200'000'000;
    count = std::min(count, most);
    if (File* file = source.As<File>())
        return ReadFile(context, *file, count);
    std::string bytes;
    if (String* text = source.As<String>()) {
        const std::string_view piece = text->View();
        // Strings are repeated whole, so the result can be longer than asked: 3 bytes for a count
        // of 8 give 9. An empty string would never get there and is left out.
        while (!piece.empty() && bytes.size() < count && context.Spend(1 + piece.size() / 16))
            bytes += piece;
    } else if (source.IsProcedure()) {
        Object piece;
        const size_t depth = context.operands.size();
        // The stack must have grown, or Pop would take an operand that was there before the
        // procedure ran. An empty string means the end of the data.
        while (bytes.size() < count && context.ExecuteElements(*source.As<Array>()) &&
               context.operands.size() > depth && context.Pop(piece) && piece.Length() > 0 &&
               piece.kind == Kind::String && context.Spend(1 + piece.Length() / 16))
            bytes += piece.As<String>()->View();
    }
    return bytes;
}

bool PaintImage(Context& context)
{
    return PaintPlain<false>(context);
}

bool PaintImageMask(Context& context)
{
    return PaintPlain<true>(context);
}

bool PaintColorImage(Context& context)
{
    Object count, has_planes;
    // With a dictionary on top this is the same as the plain operator; an empty stack is left for
    // that one to report.
    if (context.operands.empty() || context.operands.back().kind == Kind::Dict)
        return PaintImage(context);
    if (!context.Pop(count) || !context.Pop(has_planes))
        return false;
    const int32_t components = count.GetInt();
    const std::string_view family = components == 4 ? "DeviceCMYK" : components == 3 ? "DeviceRGB" : "DeviceGray";
    Picture picture;
    // The clamp keeps an odd count from resizing to a negative or huge number: 0 gives one source,
    // 7 gives four.
    picture.sources.resize(has_planes.GetInt() != 0 ? std::clamp(components, 1, 4) : 1);
    // The last component's source lies on top, so they are filled in from the back.
    for (size_t i = picture.sources.size(); i-- > 0;) {
        if (!context.Pop(picture.sources[i]))
            return false;
    }
    if (!PopRaster(context, picture, false))
        return false;
    Array* space = std::exchange(context.State().color_space, MakeColorSpace(context, family, {}));
    if (picture.raster.IsValid())
        PaintPicture(context, picture);
    else
        context.has_pictures = true;
    context.State().color_space = space;
    return true;
}

// The result only says whether an operand was there. Sections that can't be decoded set
// has_pictures and still return true.
bool DecodeBinarySection(Context& context, const BinarySection& section)
{
    if (section.header != "img" && section.header != "beginimage") {
        context.has_pictures = true;
        return true;
    }
    Object operand;
    if (!context.Pop(operand))
        return false;
    Dict* description = operand.As<Dict>();
    if (!description)
        return true;
    const Object has_planes = context.heap.Get(*description, "MultipleDataSources");
    Picture picture = {.raster = {.width = EitherEntry(context, *description, "W", "Width").GetInt(),
                                  .height = EitherEntry(context, *description, "H", "Height").GetInt(),
                                  .bits = ToBits(context.heap.Get(*description, "BitPerComponent").GetInt())}};
    Raster& raster = picture.raster;
    std::optional<std::string> data;
    // The prolog's file goes before the dictionary's own procedure. One without filters counts as
    // data that can't be decoded.
    if (!raster.IsValid())
        data = std::nullopt;
    else if (const File* file = FindPrologFile(context))
        data = file->filters.empty() ? std::nullopt : DecodeChain(context, file->filters, section.data, raster);
    else if (const Array* procedure = context.heap.Get(*description, "DataSource").As<Array>())
        data = RunDataSource(context, *procedure, section.data, raster);
    if (!data || !SetColorSpace(context, picture)) {
        context.has_pictures = true;
        return true;
    }
    // Photographs have another plane behind their colors: the gray for printers that know no more.
    bool has_gray = false;
    // The color space in force may say less than the data holds, so the planes are counted, at a
    // byte for each pixel: 40000 bytes for 100 by 100 pixels are 4 planes. IsValid has ruled out a
    // division by 0.
    if (raster.components < 3 && picture.palette.empty()) {
        const size_t planes = data->size() / raster.Pixels();
        has_gray = section.header == "beginimage" && planes > 3;
        raster.components = std::clamp<size_t>(planes, 1, 4 + has_gray);
    }
    // Two components have no color model in PaintPixels, so only the first is shown, as gray.
    if (raster.components == 2)
        raster.components = 1;
    raster.planes = {*std::move(data)};
    // Rows are taken as separate components unless the dictionary holds an explicit false.
    if (raster.components > 1 && (has_planes.kind != Kind::Boolean || has_planes.integer))
        SplitPlanes(raster);
    // The gray plane is the last one, so a smaller count is enough to hide it: 5 planes become
    // four inks, 4 become red, green and blue.
    raster.components -= has_gray && raster.planes.size() > 1;
    PaintPixels(context, picture, nullptr);
    return true;
}

} // namespace postscript
