/*
 * Turns a design into bytes and back, in one of two forms that the first byte tells apart.
 * WriteDesign has FitsRecords walk the whole tree and takes the compact records only when every
 * object passes; otherwise CVX_VornVtelV5 writes the element. ReadDesign looks at the same byte
 * and hands the rest to ReadElement or ReadRecords. Whatever a record can't hold must therefore be
 * tested in FitsRecords, or it is dropped without notice when the design is written.
 */
#include "formats/native/packed_design.h"

#include "document/objects/group.h"
#include "document/objects/object_extras.h"
#include "document/pictures/pattern_fill.h"
#include "document/style/line_style.h"
#include "formats/native/vtel_v5.h"
#include "foundation/encodings/bit_reader.h"
#include "foundation/encodings/bit_stream.h"
#include "foundation/xml/reader.h"
#include "foundation/xml/writer.h"

#include <algorithm>

namespace {

// Stored as the first byte of each design, so the values must stay as they are for existing
// packages to be readable.
enum class Form : uint8_t { Records = 0, Element = 1 };

// Goes to WriteBinary and to ReadBinaryStyle alike; the two calls must agree on it.
constexpr uint32_t RecordParameter = 0x5A17;
// Bounds the recursion both ways, with the top object at depth 0. FitsRecords lets objects through
// down to depth 100; ReadRecords takes groups down to 100 and shapes one deeper, so it never
// refuses for its depth what was written as records.
constexpr int DeepestGroup = 100;
constexpr int StoredDashes = 8;

bool IsStoredExactly(const CVX_VornColor& color)
{
    return CVX_VornColor::FromColorRef(color.ToColorRef()).Equals(color);
}

// A single node of another mode sends the whole design to the element form. A path without points
// passes.
bool HasPlainNodes(const CVX_VornPathList& path)
{
    return std::ranges::all_of(path.Subpaths(), [](const auto& subpath) {
        return std::ranges::all_of(subpath->Points(),
                                   [](const CVX_VornPathPoint* point) { return point->nodeMode == NodeMode::Cusp; });
    });
}

// Whether the records of the object and of all below it hold everything that there is to them.
bool FitsRecords(const CVX_VornObject& object, int depth = 0)
{
    // These tests hold for groups as well as shapes, and the depth is tested before the children
    // are visited, which ends the recursion. A group has to pass nothing more than this and its
    // children's tests, so an empty one fits.
    if (!object.IsVisible() || object.IsLocked() || object.GetClipMode() != ClipMode::None || object.permanent_group ||
        object.PeekCutMaterialPreset() || !object.GetLibrary().IsEmpty() || depth > DeepestGroup)
        return false;
    if (object.GetType() == CVX_VornObjectType::Group)
        return std::ranges::all_of(object.Children(),
                                   [&](const ObjectPtr& child) { return FitsRecords(*child, depth + 1); });

    using Object = CVX_VornObject;
    const CVX_VornLineStyle* dash = object.GetDashStyle();
    const CVX_VornObjectPattern* pattern = object.GetPatternObject();
    return object.GetType() == CVX_VornObjectType::Shape && object.Children().empty() && !object.HasEffects() &&
           !object.GetGuidePath() && (!dash || dash->stroke_sz <= StoredDashes) &&
           (!pattern || pattern->fill.side_file.Exists()) &&
           ValueOf(object, &Object::GetMiterLimit) == DefaultMiterLimit &&
           ValueOf(object, &Object::GetStyle) == ObjectStyle::Normal &&
           ValueOf(object, &Object::GetFillType) != FillType::Gradient &&
           ValueOf(object, &Object::GetFillRule) == FillRule::EvenOdd &&
           ValueOf(object, &Object::GetBlendMode) == BlendMode::Normal &&
           ValueOf(object, &Object::GetStrokeType) != StrokeType::Pen && ValueOf(object, &Object::GetTool) == 0 &&
           !ValueOf(object, &Object::IsWeld) && IsStoredExactly(ValueOf(object, &Object::GetFillColor)) &&
           IsStoredExactly(ValueOf(object, &Object::GetStrokeColor)) && HasPlainNodes(object.Path());
}

// Reads a type byte, the style with the number of children, then each child in the same way,
// parents before children. An unknown type or a group that lies too deep gives null.
ObjectPtr ReadRecords(CVX_BitReader& reader, int depth = 0)
{
    ObjectPtr object;
    const auto type = static_cast<CVX_VornObjectType>(reader.ReadByte());
    if (type == CVX_VornObjectType::Group && depth <= DeepestGroup)
        object = std::make_unique<CVX_VornObjectGroup>();
    else if (type == CVX_VornObjectType::Shape)
        object = std::make_unique<CVX_VornObjectShape>();
    uint32_t children = 0;
    if (!object || !object->ReadBinaryStyle(reader, RecordParameter, &children))
        return nullptr;
    // One child that can't be read or added gives up the whole tree. The objects built so far are
    // owned by `object` and go with it.
    for (; children > 0; --children) {
        ObjectPtr child = ReadRecords(reader, depth + 1);
        if (!child || !object->AddChild(std::move(child)))
            return nullptr;
    }
    return object;
}

// A design may be taken into a project several times.
void RenewIds(CVX_VornObject& object)
{
    object.RenewId();
    for (const ObjectPtr& child : object.Children())
        RenewIds(*child);
}

ObjectPtr ReadElement(std::string_view markup)
{
    CVX_XmlReader reader(DocumentType::Refused);
    if (!reader.OpenMemory(markup) || !reader.GetRoot())
        return nullptr;
    CVX_VornVtelV5 vtel;
    // Has to be set before the object is created, since CreateObjectForElement works with this
    // context.
    vtel.context.foreign_files = true;
    ObjectPtr object = vtel.CreateObjectForElement(reader.GetRoot());
    if (object)
        RenewIds(*object);
    return object;
}

} // namespace

std::string WriteDesign(const CVX_VornObject& design)
{
    CVX_BitStreamLittleEndian stream;
    if (FitsRecords(design)) {
        stream.WriteByte(static_cast<uint8_t>(Form::Records));
        // ReadRecords expects the type in front of the style, and for the top object it is written
        // here. A group thus starts with 0 for the form, then its type, then what WriteBinary
        // adds.
        stream.WriteByte(static_cast<uint8_t>(design.GetType()));
        design.WriteBinary(stream, RecordParameter);
        return stream.Finish();
    }
    CVX_XmlWriterMemory writer;
    CVX_VornVtelV5 vtel;
    vtel.context.save_flags = WriteNoPaths; // packages are for others
    writer.Open({});
    vtel.WriteObjectElement(design, writer);
    // Known only once the element is written. Nothing has gone into `stream` yet, so the caller
    // gets an empty string and not a design that lacks a picture.
    if (vtel.context.picture_lost || writer.GetDocument().empty())
        return {};
    stream.WriteByte(static_cast<uint8_t>(Form::Element));
    stream.WriteBytes(writer.GetDocument());
    return stream.Finish();
}

ObjectPtr ReadDesign(std::string bytes)
{
    if (bytes.empty())
        return nullptr;
    // Any first byte other than 1 is taken for records.
    if (static_cast<Form>(bytes[0]) == Form::Element)
        return ReadElement(std::string_view(bytes).substr(1));
    CVX_BitReaderLittleEndian reader;
    reader.OpenMemory(std::move(bytes));
    // Skips the form byte, as `substr(1)` does for the element; the reader was given all the
    // bytes.
    reader.ReadByte();
    return ReadRecords(reader);
}
