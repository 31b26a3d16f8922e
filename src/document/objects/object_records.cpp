// The compact records in which content packages hold objects. Coordinates and counts are masked with numbers that
// follow from two keys of the record and a parameter of the package.
#include "document/objects/object_containers.h"
#include "document/objects/object_extras.h"
#include "document/style/line_style.h"
#include "foundation/encodings/bit_reader.h"
#include "foundation/encodings/bit_stream.h"

#include <random>

namespace {

constexpr uint32_t Marker = 0xAABBCCDD;
constexpr uint32_t ControlBit = 2; // in the kind of a point
constexpr size_t BytesPerPoint = 18;
constexpr size_t BytesPerOldPoint = 20;
constexpr int StoredDashes = 8;

struct Mask {
    uint32_t key1 = 0, key2 = 0, parameter = 0;

    uint32_t ChildCount() const { return (key1 >> 3 & 0x3FFF) + (parameter & 0xFF); }
    uint32_t Em() const { return key1 >> 7 & 0x1FFF; }
    // A contour is numbered by how many come from it on.
    uint32_t X(uint32_t subpath) const { return (key1 >> 5 & 0x3FFF) + (parameter & 0x3FF) + (subpath & 0xFF); }
    uint32_t Y(uint32_t subpath) const { return (key2 >> 5 & 0x3FFF) + (parameter & 0x3FF) + (subpath & 0xFF); }
    uint32_t Kind(uint32_t subpath) const { return (key2 >> 9 & 0x1FFF) + (subpath & 0xFF); }
};

uint32_t RandomKey()
{
    static std::minstd_rand generator(std::random_device{}());
    return static_cast<uint32_t>(generator());
}

void WriteContours(CVX_BitStream& stream, const CVX_VornPathList& path, const Mask& mask)
{
    auto left = static_cast<uint32_t>(path.Subpaths().size());
    stream.WriteUInt16(static_cast<uint16_t>(left));
    for (const auto& subpath : path.Subpaths()) {
        stream.WriteUInt32(static_cast<uint32_t>(subpath->Points().size()));
        for (const CVX_VornPathPoint* point : subpath->Points()) {
            stream.WriteDouble(point->originX + mask.X(left));
            stream.WriteDouble(point->originY + mask.Y(left));
            stream.WriteUInt16(static_cast<uint16_t>((point->IsControl() ? ControlBit : 0) + mask.Kind(left)));
        }
        --left;
    }
}

// Adds the contours. False when the data cannot hold what it announces, or holds no numbers.
template<class ReadKind>
bool ReadContours(CVX_BitReader& reader, CVX_VornPathList& path, const Mask& mask, uint32_t count,
                  size_t bytes_per_point, ReadKind read_kind)
{
    for (uint32_t left = count; left > 0; --left) {
        const uint32_t points = reader.ReadUInt32();
        if (points > (reader.LoadedSize() - reader.Position()) / bytes_per_point)
            return false;
        auto subpath = std::make_unique<CVX_VornSubpath>();
        std::vector<Point> controls;
        for (uint32_t i = 0; i < points; ++i) {
            const double x = reader.ReadDouble() - mask.X(left);
            const double y = reader.ReadDouble() - mask.Y(left);
            const bool is_control = (read_kind(reader) - mask.Kind(left)) & ControlBit;
            if (!std::isfinite(x) || !std::isfinite(y))
                return false;
            // A curve is two control points and its end, whatever kind that has.
            if (i == 0) {
                subpath->MoveTo({x, y});
            } else if (controls.size() == 2) {
                subpath->CurveTo(controls[0], controls[1], {x, y});
                controls.clear();
            } else if (is_control || !controls.empty()) {
                controls.push_back({x, y});
            } else {
                subpath->LineTo({x, y});
            }
        }
        subpath->DetectClosed();
        path.AddSubpath(std::move(subpath));
    }
    return true;
}

template<class Code>
Code ReadCode(CVX_BitReader& reader, Code last)
{
    const auto code = static_cast<Code>(reader.ReadByte());
    return code <= last ? code : Code{};
}

double ReadNumber(double value, double otherwise)
{
    return std::isfinite(value) ? value : otherwise;
}

} // namespace

void CVX_VornObject::WriteBinary(CVX_BitStream& stream, uint32_t parameter) const
{
    for (const EffectPathFlag effect : {RhinestonePath, LatticePath}) {
        if (const CVX_VornObject* child = GetEffectChild(effect))
            return child->WriteBinary(stream, parameter);
    }

    const Mask mask{RandomKey(), RandomKey(), parameter};
    const CVX_VornObjectPattern* pattern = fill_type_ == FillType::Pattern ? GetPatternObject() : nullptr;
    const bool lacks_pattern = fill_type_ == FillType::Pattern && !pattern;
    CVX_VornColor fill_color, stroke_color;
    GetFillColor(fill_color);
    GetStrokeColor(stroke_color);

    stream.WriteUInt32(mask.key1);
    stream.WriteString16(name);
    stream.WriteUInt32(mask.key2);
    stream.WriteByte(static_cast<uint8_t>(type_));
    stream.WriteByte(static_cast<uint8_t>(cutdraw_type_));
    stream.WriteByte(static_cast<uint8_t>(lacks_pattern ? FillType::None : fill_type_));
    stream.WriteUInt32(fill_color.ToColorRef());
    stream.WriteFloat(static_cast<float>(fill_alpha_));
    stream.WriteUInt32(Marker);
    if (pattern)
        pattern->fill.WriteBinary(stream);
    stream.WriteByte(static_cast<uint8_t>(stroke_type_));
    stream.WriteUInt32(stroke_color.ToColorRef());
    stream.WriteFloat(static_cast<float>(stroke_alpha_));
    stream.WriteFloat(static_cast<float>(stroke_width_));
    stream.WriteByte(static_cast<uint8_t>(stroke_cap_));
    stream.WriteByte(static_cast<uint8_t>(stroke_join_));

    const CVX_VornLineStyle* dash = GetDashStyle();
    stream.WriteUInt16(dash ? static_cast<uint16_t>(dash->stroke_sz) : 0);
    if (dash && dash->stroke_sz != 0) {
        stream.WriteByte(dash->stroke_custom);
        for (int i = 0; i < StoredDashes; ++i)
            stream.WriteDouble(dash->lengths[i]);
    }
    stream.WriteUInt32(Marker);

    for (const double value : {matrix_.m00, matrix_.m01, matrix_.m02, matrix_.m10, matrix_.m11, matrix_.m12,
                               matrix_.m20, matrix_.m21, matrix_.m22})
        stream.WriteDouble(value);
    stream.WriteUInt32(static_cast<uint32_t>(children_.size()) + mask.ChildCount());
    stream.WriteDouble(em_width + mask.Em());
    stream.WriteDouble(em_height + mask.Em());
    WriteContours(stream, GetOutlinePath(), mask);
    for (const ObjectPtr& child : children_) {
        stream.WriteByte(static_cast<uint8_t>(child->type_));
        child->WriteBinary(stream, parameter);
    }
}

bool CVX_VornObject::ReadBinaryStyle(CVX_BitReader& reader, uint32_t parameter, uint32_t* child_count)
{
    const uint32_t changes = ObjectChangeCounter; // reading is none
    Mask mask{reader.ReadUInt32(), 0, parameter};
    name = reader.ReadString16();
    mask.key2 = reader.ReadUInt32();
    reader.ReadByte(); // the type: the caller knows it already
    cutdraw_type_ = ReadCode(reader, CutDrawType::Creasing);

    fill_type_ = ReadCode(reader, FillType::Gradient);
    SetFillColor(CVX_VornColor::FromColorRef(reader.ReadUInt32()));
    fill_alpha_ = std::max(ReadNumber(reader.ReadFloat(), 1), 0.0);
    reader.ReadUInt32(); // the marker
    if (fill_type_ == FillType::Pattern) {
        CVX_VornPatternFill fill;
        if (!fill.ReadBinary(reader))
            return false;
        SetPatternFill(&fill);
    }
    stroke_type_ = ReadCode(reader, StrokeType::Pen);
    SetStrokeColor(CVX_VornColor::FromColorRef(reader.ReadUInt32()));
    stroke_alpha_ = std::max(ReadNumber(reader.ReadFloat(), 1), 0.0);
    const double width = ReadNumber(reader.ReadFloat(), 1);
    stroke_width_ = width > 0 ? width : 1;
    stroke_cap_ = ReadCode(reader, StrokeCap::Square);
    stroke_join_ = ReadCode(reader, StrokeJoin::Bevel);
    if (reader.ReadUInt16() != 0) {
        CVX_VornLineStyle dash;
        dash.stroke_custom = reader.ReadByte() != 0;
        for (int i = 0; i < StoredDashes; ++i)
            dash.lengths[i] = std::max(ReadNumber(reader.ReadDouble(), 0), 0.0);
        SetDashStyle(GetLineStyleList().FindStored(dash), false);
    }
    reader.ReadUInt32();                       // the marker
    if (cutdraw_type_ == CutDrawType::Score) { // is cut as a dashed line now
        cutdraw_type_ = CutDrawType::Cut;
        SetDashStyle(GetLineStyleList().GetScoreStyle(), false);
    }

    bool finite = true;
    for (double* value : {&matrix_.m00, &matrix_.m01, &matrix_.m02, &matrix_.m10, &matrix_.m11, &matrix_.m12,
                          &matrix_.m20, &matrix_.m21, &matrix_.m22}) {
        *value = reader.ReadDouble();
        finite = finite && std::isfinite(*value);
    }
    if (!finite)
        matrix_ = {};
    const uint32_t children = reader.ReadUInt32() - mask.ChildCount();
    if (child_count)
        *child_count = children;
    em_width = ReadNumber(reader.ReadDouble() - mask.Em(), 1);
    em_height = ReadNumber(reader.ReadDouble() - mask.Em(), 1);
    const uint32_t subpaths = reader.ReadUInt16();
    const bool complete = ReadContours(reader, path_, mask, subpaths, BytesPerPoint,
                                       [](CVX_BitReader& from) -> uint32_t { return from.ReadUInt16(); });
    RefreshGeometry(0);
    ObjectChangeCounter = changes;
    return finite && complete;
}

bool CVX_VornObject::ReadBinary(CVX_BitReader& reader, uint32_t parameter)
{
    Mask mask{reader.ReadUInt32(), 0, parameter};
    name = reader.ReadString16();
    mask.key2 = reader.ReadUInt32();
    reader.ReadUInt32(); // not used
    em_width = ReadNumber(reader.ReadDouble() - mask.Em(), 1);
    em_height = ReadNumber(reader.ReadDouble() - mask.Em(), 1);
    const uint32_t subpaths = reader.ReadUInt32();
    if (subpaths > (reader.LoadedSize() - reader.Position()) / sizeof(uint32_t))
        return false;
    const bool complete = ReadContours(reader, path_, mask, subpaths, BytesPerOldPoint,
                                       [](CVX_BitReader& from) { return from.ReadUInt32(); });
    Scale(em_width, em_height, StoreMatrix);
    return complete;
}
