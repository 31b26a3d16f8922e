#include "formats/postscript/images.h"

#include "formats/postscript/context.h"
#include "formats/postscript/filters.h"
#include "formats/postscript/painter.h"
#include "imaging/image.h"

#include <algorithm>

namespace postscript {

namespace {

constexpr size_t MostPixels = 40'000'000;

struct Layout {
    size_t Pixels() const { return size_t(width) * size_t(height); }
    bool IsValid() const { return width > 0 && height > 0 && Pixels() <= MostPixels; }

    int32_t width = 0, height = 0, bits = 8;
    size_t components = 0;   // 1, 3 or 4; with any other count the picture is black
    bool has_planes = false; // a row holds one component after the other
    std::vector<RgbColor> palette{};
};

Object EitherEntry(Context& context, Dict& dict, std::string_view first, std::string_view second)
{
    const Object entry = context.heap.Get(dict, first);
    return entry.kind != Kind::Null ? entry : context.heap.Get(dict, second);
}

int32_t BitsOf(const Object& entry)
{
    const int32_t bits = entry.GetInt();
    return bits == 1 || bits == 2 || bits == 4 || bits == 12 ? bits : 8;
}

size_t CountDeviceComponents(Context& context)
{
    const Object space = context.State().color_space;
    const std::string_view family = GetColorSpaceFamily(space);
    return family == "DeviceGray" || family == "DeviceRGB" || family == "DeviceCMYK" || family == "Indexed"
               ? CountComponents(space)
               : 0;
}

// Of an indexed color space, else none
std::vector<RgbColor> ReadPalette(Context& context)
{
    std::vector<RgbColor> palette;
    const Object space = context.State().color_space;
    for (double index = 0; GetColorSpaceFamily(space) == "Indexed" && index < 256; ++index)
        palette.push_back(ComputeColor(context, space, {&index, 1}).value_or(RgbColor()));
    return palette;
}

std::optional<std::string> DecodeChain(Context& context, std::span<const Filter> chain, std::string_view data,
                                       const Layout& layout)
{
    const size_t limit = 6 * layout.Pixels() + 1024; // packed data can be longer than the pixels
    std::optional<std::string> bytes(data);
    for (const Filter filter : chain) {
        if (!bytes || !context.Spend(bytes->size() / 16))
            return std::nullopt;
        bytes =
            Decode(filter, std::string_view(*bytes).substr(0, filter == Filter::Ascii85 ? 2 * limit : limit), limit);
    }
    return bytes && !bytes->empty() ? std::move(bytes) : std::nullopt;
}

void ConvertRow(std::string_view data, const Layout& layout, size_t plane_bytes, uint8_t* out)
{
    for (size_t x = 0; x < size_t(layout.width); ++x, out += 3) {
        const auto value = [&](size_t component) -> uint8_t {
            const size_t index = layout.has_planes ? x : x * layout.components + component;
            const std::string_view plane = layout.has_planes ? data.substr(component * plane_bytes) : data;
            return layout.bits == 8 ? plane[index] : static_cast<uint8_t>(ReadSample(plane, index, layout.bits) * 255);
        };
        if (layout.components == 4 || !layout.palette.empty()) {
            const double highest = (1 << std::min(layout.bits, 8)) - 1;
            const RgbColor color =
                layout.palette.empty()
                    ? CmykToRgb({value(0) / 255.0, value(1) / 255.0, value(2) / 255.0, value(3) / 255.0})
                    : layout.palette[std::lround(value(0) / 255.0 * highest)];
            out[0] = ToByte(color.red);
            out[1] = ToByte(color.green);
            out[2] = ToByte(color.blue);
            continue;
        }
        for (size_t i = 0; i < 3; ++i)
            out[i] = value(layout.components == 1 ? 0 : i);
    }
}

// Rows that the data doesn't fill stay black.
void PaintPicture(Context& context, std::string_view data, const Layout& layout)
{
    CVX_Image picture;
    context.heap.CountKept(layout.Pixels());
    if (!context.painter || !context.Spend(1000 + layout.Pixels() / 2) ||
        !picture.Allocate(layout.width, layout.height, 24))
        return;
    std::fill_n(picture.pixels.data(), picture.pixels.size(), 0);

    const size_t plane_bytes =
        (size_t(layout.width) * (layout.has_planes ? 1 : layout.components) * layout.bits + 7) / 8;
    const size_t row_bytes = plane_bytes * (layout.has_planes ? layout.components : 1);
    const bool is_known = layout.components == 1 || layout.components == 3 || layout.components == 4;
    for (int y = 0; is_known && y < layout.height && data.size() >= row_bytes; ++y, data.remove_prefix(row_bytes))
        ConvertRow(data, layout, plane_bytes, picture.Row(y));
    context.painter->OnImage(context, picture);
}

// Where Adobe's prolog for pictures keeps the file that it reads them through
const File* FindPrologFile(Context& context)
{
    Dict* prolog = context.heap.Get(*context.standard.user, "Adobe_AGM_Image").As<Dict>();
    return prolog ? EitherEntry(context, *prolog, "AGMIMG_fl", "AGMIMG_filter").As<File>() : nullptr;
}

// What the procedure reads of the data, through the filters that it puts on the file
std::optional<std::string> RunDataSource(Context& context, const Array& procedure, std::string_view data,
                                         const Layout& layout)
{
    File* file = context.data_file = context.heap.Make<File>();
    file->window = data;
    for (size_t before = SIZE_MAX; file->consumed < data.size() && file->consumed != before;) {
        before = file->consumed;
        if (!context.ExecuteElements(procedure))
            break;
    }
    context.data_file = nullptr;
    return DecodeChain(context, file->filters, data.substr(0, file->consumed), layout);
}

} // namespace

void DecodeFromDictionary(Context& context, Dict& description)
{
    Heap& heap = context.heap;
    File* source = heap.Get(description, "DataSource").As<File>();
    if (!source || std::ranges::find(source->filters, Filter::Ascii85) == source->filters.end())
        return;
    const std::optional<std::string_view> digits = context.scanner.ReadAscii85String();
    source->is_program = false;
    const Layout layout = {.width = heap.Get(description, "Width").GetInt(),
                           .height = heap.Get(description, "Height").GetInt(),
                           .bits = BitsOf(heap.Get(description, "BitsPerComponent")),
                           .components = CountDeviceComponents(context),
                           .has_planes = heap.Get(description, "MultipleDataSources").GetInt() != 0,
                           .palette = ReadPalette(context)};
    if (!digits || !layout.IsValid())
        return;
    if (const std::optional<std::string> data = DecodeChain(context, source->filters, *digits, layout))
        PaintPicture(context, *data, layout);
}

bool DecodeBinarySection(Context& context, const BinarySection& section)
{
    if (section.header != "img" && section.header != "beginimage")
        return true;
    Object operand;
    if (!context.Pop(operand))
        return false;
    Dict* description = operand.As<Dict>();
    if (!description)
        return true;
    const Object has_planes = context.heap.Get(*description, "MultipleDataSources");
    Layout layout = {.width = EitherEntry(context, *description, "W", "Width").GetInt(),
                     .height = EitherEntry(context, *description, "H", "Height").GetInt(),
                     .bits = BitsOf(context.heap.Get(*description, "BitPerComponent")),
                     .has_planes = has_planes.kind != Kind::Boolean || has_planes.integer};
    if (!layout.IsValid())
        return true;

    std::optional<std::string> data;
    if (const File* file = FindPrologFile(context)) {
        if (!file->filters.empty())
            data = DecodeChain(context, file->filters, section.data, layout);
    } else if (const Array* procedure = context.heap.Get(*description, "DataSource").As<Array>()) {
        data = RunDataSource(context, *procedure, section.data, layout);
    }
    if (!data)
        return true;
    layout.components = CountDeviceComponents(context);
    layout.palette = ReadPalette(context);
    if (layout.components < 3 && layout.palette.empty())
        layout.components = std::min<size_t>(data->size() / layout.Pixels(), 4);
    PaintPicture(context, *data, layout);
    return true;
}

} // namespace postscript
