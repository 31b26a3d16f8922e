/*
 * Reads a drawing in one pass over its groups and collects the values of one entity at a time.
 * Groups hides whether the data is text or binary, so the reader asks for a number or a text in
 * the same way. A group of code 0 starts something new, and only then is the entity before it
 * finished and put into the list of its block or of the model. Entities point to their layers in
 * the drawing's map, so that map has to stay with them.
 */
#include "formats/foreign/dxf/reader.h"

#include "platform/system/text.h"

#include <charconv>
#include <cstdint>
#include <cstring>
#include <utility>

namespace dxf {
namespace {

using namespace std::string_view_literals;

// A file is a row of groups, each a code and a value.
class Groups {
public:
    explicit Groups(std::string_view data) : rest_(data)
    {
        // The suffix sv keeps the zero at the end of the mark, 22 bytes in all; a plain literal
        // would end before it and leave the zero as the first byte of data.
        constexpr std::string_view BinaryMark = "AutoCAD Binary DXF\r\n\x1A\0"sv, Utf8Mark = "\xEF\xBB\xBF";
        binary_ = rest_.starts_with(BinaryMark);
        rest_.remove_prefix(binary_ ? BinaryMark.size() : rest_.starts_with(Utf8Mark) ? Utf8Mark.size() : 0);
        // A binary file opens with code 0 and a name. With codes of two bytes the second byte is 0
        // too; with codes of one byte it is the first letter of the name.
        short_codes_ = rest_.size() > 1 && rest_[1] != 0;
    }

    bool Next() { return binary_ ? NextBinary() : NextText(); }

    double Number() const // NaN when it is none
    {
        double value = number_;
        // Text that isn't a number leaves value as it is, which is NaN because text files never
        // set number_. from_chars takes no plus sign, so that is stepped over.
        if (!binary_)
            std::from_chars(text.data() + text.starts_with('+'), text.data() + text.size(), value);
        return value;
    }
    // NaN fails the comparison as numbers too large do, so both give 0 and the cast stays defined;
    // fractions are cut off.
    int Integer() const { return std::abs(Number()) < INT32_MAX ? static_cast<int>(Number()) : 0; }

    int code = -1;
    std::string_view text;

private:
    bool TakeUpTo(char end)
    {
        if (rest_.empty())
            return false;
        text = rest_.substr(0, rest_.find(end));
        rest_.remove_prefix(std::min(text.size() + 1, rest_.size()));
        return true;
    }

    bool TakeLine()
    {
        if (!TakeUpTo('\n'))
            return false;
        // Codes are often padded with blanks, which from_chars wouldn't skip. In a blank line both
        // searches find nothing: the first then removes all, and npos + 1 is 0.
        text.remove_prefix(std::min(text.find_first_not_of(" \t\r"), text.size()));
        text = text.substr(0, text.find_last_not_of(" \t\r") + 1);
        return true;
    }

    bool NextText()
    {
        if (!TakeLine())
            return false;
        code = -1;
        std::from_chars(text.data(), text.data() + text.size(), code);
        return TakeLine();
    }

    template<class Type>
    bool Take()
    {
        Type value{};
        if (rest_.size() < sizeof value)
            return false;
        std::memcpy(&value, rest_.data(), sizeof value);
        rest_.remove_prefix(sizeof value);
        number_ = static_cast<double>(value);
        return true;
    }

    bool NextBinary()
    {
        // Short codes from 255 on are a byte 255 and two more: FF E8 03 is 1000.
        const bool has_code = short_codes_ ? Take<uint8_t>() && (number_ < 255 || Take<int16_t>()) : Take<int16_t>();
        if (!has_code)
            return false;
        code = Integer();
        text = {};
        // The file doesn't say how long a value is; it follows from the code alone, and one wrong
        // size would put every later group out of step. The ranges exclude their end: 1070 has two
        // bytes, 1071 four.
        const auto in = [this](int first, int end) { return code >= first && code < end; };
        if (in(10, 60) || in(110, 150) || in(210, 240) || in(460, 470) || in(1010, 1060))
            return Take<double>();
        if (in(60, 80) || in(170, 180) || in(270, 290) || in(370, 390) || in(400, 410) || in(1060, 1071))
            return Take<int16_t>();
        if (in(90, 100) || in(420, 430) || in(440, 460) || code == 1071)
            return Take<int32_t>();
        if (in(160, 170))
            return Take<int64_t>();
        if (in(290, 300))
            return Take<uint8_t>();
        if (!in(310, 320) && code != 1004)
            return TakeUpTo('\0');
        // Chunks of bytes carry their length in one byte. They are skipped, and the group keeps an
        // empty text.
        if (!Take<uint8_t>() || rest_.size() < static_cast<size_t>(Integer())) // that many bytes
            return false;
        rest_.remove_prefix(Integer());
        return true;
    }

    std::string_view rest_;
    bool binary_ = false, short_codes_ = false; // old binary files have codes of one byte
    double number_ = NAN;
};

// The case of the letters counts. A name that isn't in the table gives Other, whose groups the
// reader passes over; one with a kind from Text on still enters the list, so the caller learns
// that it was there.
EntityKind KindOf(std::string_view name)
{
    using enum EntityKind;
    constexpr std::pair<std::string_view, EntityKind> kinds[] = {
        {"LINE", Line},
        {"ARC", Arc},
        {"CIRCLE", Circle},
        {"ELLIPSE", Ellipse},
        {"LWPOLYLINE", LightPolyline},
        {"POLYLINE", Polyline},
        {"VERTEX", Vertex},
        {"SPLINE", Spline},
        {"INSERT", Insert},
        {"BLOCK", Block},
        {"ENDBLK", BlockEnd},
        {"TEXT", Text},
        {"MTEXT", Text},
        {"ATTRIB", Text},
        {"HATCH", Hatch},
        {"DIMENSION", Dimension},
        {"ARC_DIMENSION", Dimension},
        {"LEADER", Dimension},
        {"MULTILEADER", Dimension},
        {"TOLERANCE", Dimension},
        {"IMAGE", Picture},
        {"OLE2FRAME", Picture},
        {"3DFACE", Body},
        {"3DSOLID", Body},
        {"BODY", Body},
        {"REGION", Body},
        {"MESH", Body},
        {"SURFACE", Body},
        {"POINT", Unread},
        {"RAY", Unread},
        {"XLINE", Unread},
        {"SOLID", Unread},
        {"TRACE", Unread},
        {"SHAPE", Unread},
        {"MLINE", Unread},
        {"HELIX", Unread},
        {"ACAD_TABLE", Unread},
        {"ACAD_PROXY_ENTITY", Unread},
    };
    const auto found = std::ranges::find(kinds, name, &std::pair<std::string_view, EntityKind>::first);
    return found != std::end(kinds) ? found->second : Other;
}

std::string InCapitals(std::string_view name)
{
    std::string capitals(name);
    for (char& letter : capitals)
        letter = letter >= 'a' && letter <= 'z' ? static_cast<char>(letter - 'a' + 'A') : letter;
    return capitals;
}

// Red in the lowest byte. The numbers go around the circle of hues in steps of ten, each with five brightnesses, pale
// and full. What the screen shows in black or white is black.
uint32_t ColorOfNumber(int number)
{
    constexpr uint32_t first[] = {0, 0x0000FF, 0x00FFFF, 0x00FF00, 0xFFFF00, 0xFF0000, 0xFF00FF, 0, 0x808080, 0xC0C0C0};
    constexpr uint32_t greys[] = {0x333333, 0x505050, 0x696969, 0x828282, 0xBEBEBE, 0xFFFFFF};
    constexpr int brightnesses[] = {255, 165, 127, 76, 38};
    if (number < 10 || number > 255)
        return number > 0 && number < 10 ? first[number] : 0;
    if (number >= 250)
        return greys[number - 250];
    // The division of whole numbers comes first, so 30 to 39 share the hue 0.5. For 30 red is 0.5
    // away and full, green 1.5 away and gets half, blue 2.5 away and gets nothing: 255, 127, 0.
    // The odd 31 starts from half the brightness instead of 0: 255, 191, 127.
    const double hue = (number / 10 - 1) / 4.0; // in sixths of the circle
    const double brightness = brightnesses[number % 10 / 2], darkest = number % 2 ? brightness / 2 : 0;
    uint32_t color = 0;
    for (int i = 0; i < 3; ++i) {
        const double away = std::abs(std::remainder(hue - 2 * i, 6));
        const double share = std::clamp(2 - away, 0.0, 1.0);
        color |= static_cast<uint32_t>(darkest + (brightness - darkest) * share) << (8 * i);
    }
    return color;
}

uint32_t ColorOfRgb(int value)
{
    return (value >> 16 & 0xFF) | (value & 0xFF00) | (value & 0xFF) << 16;
}

// Where the number of a group belongs; none when it is of no use
double* FindNumber(Entity& entity, int code)
{
    using enum EntityKind;
    // In these kinds code 10 opens a new point and 20 or 42 go to the last one, so a point's x
    // must come first. The pointer holds only until its list grows, so the caller has to write
    // through it at once.
    if (entity.kind == LightPolyline || entity.kind == Spline || entity.kind == Vertex) {
        if (code == 10)
            return &entity.vertices.emplace_back().at.x;
        if (code == 40 && entity.kind == Spline)
            return &entity.knots.emplace_back();
        if (code == 41 && entity.kind == Spline)
            return &entity.weights.emplace_back();
        if (code == 11 && entity.kind == Spline)
            return &entity.passed.emplace_back().x;
        if (code == 21 && !entity.passed.empty())
            return &entity.passed.back().y;
        if (entity.vertices.empty())
            return nullptr;
        return code == 20 ? &entity.vertices.back().at.y : code == 42 ? &entity.vertices.back().bulge : nullptr;
    }
    // For other kinds these two codes are the scale, so an ellipse has to be caught before the
    // switch.
    if (entity.kind == Ellipse && (code == 41 || code == 42))
        return code == 41 ? &entity.start_angle : &entity.end_angle;
    switch (code) {
    case 10: return &entity.point.x;
    case 20: return &entity.point.y;
    case 11: return &entity.second_point.x;
    case 21: return &entity.second_point.y;
    case 40: return &entity.radius;
    case 41: return &entity.scale.x;
    case 42: return &entity.scale.y;
    case 44: return &entity.spacing.x;
    case 45: return &entity.spacing.y;
    case 50: return &entity.start_angle;
    case 51: return &entity.end_angle;
    default: return nullptr;
    }
}

void SetColorNumber(Entity& entity, int number)
{
    constexpr int OfBlock = 0, OfLayer = 256;
    entity.color = ColorOfNumber(number);
    entity.color_source = number == OfBlock   ? ColorSource::Block
                          : number == OfLayer ? ColorSource::Layer
                                              : ColorSource::Own;
}

void ReadGroup(const Groups& group, Layer& layer)
{
    constexpr int Frozen = 1;
    switch (group.code) {
    case 62:
        // A negative number switches the layer off but still names its color: -3 is green and off.
        layer.color = ColorOfNumber(std::abs(group.Integer()));
        layer.is_off = group.Integer() < 0;
        break;
    case 70: layer.is_frozen = group.Integer() & Frozen; break;
    case 420: layer.color = ColorOfRgb(group.Integer()); break;
    default: break;
    }
}

void ReadGroup(const Groups& group, Entity& entity)
{
    constexpr double Largest = 1e12;
    const bool is_insert = entity.kind == EntityKind::Insert;
    switch (group.code) {
    case 2: entity.block = InCapitals(group.text); break;
    case 60: entity.is_hidden = group.Integer() != 0; break;
    case 62: SetColorNumber(entity, group.Integer()); break;
    case 67: entity.is_on_paper = group.Integer() != 0; break;
    case 70: (is_insert ? entity.columns : entity.flags) = group.Integer(); break;
    case 71: (is_insert ? entity.rows : entity.degree) = group.Integer(); break;
    case 230: entity.seen_from_below = group.Number() < 0; break;
    case 420:
        entity.color = ColorOfRgb(group.Integer());
        entity.color_source = ColorSource::Own;
        break;
    default:
        // Written this way round, the test also catches NaN, for which the comparison is false. As
        // Other the entity takes no more groups, and EndEntity drops it.
        if (double* number = FindNumber(entity, group.code); number && !(std::abs(*number = group.Number()) <= Largest))
            entity.kind = EntityKind::Other;
    }
}

class CVX_DxfReader {
public:
    Drawing Read(Groups groups)
    {
        std::string_view last_name, section, variable;
        while (groups.Next() && last_name != "EOF") {
            if (groups.code == 0) {
                // This must come before the new kind is set, since it empties entity_.
                EndEntity();
                last_name = groups.text;
                layer_ = nullptr;
                if (section == "ENTITIES" || section == "BLOCKS")
                    entity_.kind = KindOf(last_name);
                // EndEntity may just have put a polyline into the list; its vertices must follow
                // without a gap, and any other name ends the run.
                in_polyline_ &= entity_.kind == EntityKind::Vertex;
            } else if (last_name == "SECTION" && groups.code == 2) {
                section = groups.text;
                // Later groups of code 2 must not be taken for the name of a section.
                last_name = {};
                list_ = section == "ENTITIES" ? &drawing_.entities : nullptr;
            } else if (entity_.kind != EntityKind::Other && groups.code == 8) {
                entity_.layer = &GetLayer(groups.text);
            } else if (entity_.kind != EntityKind::Other) {
                ReadGroup(groups, entity_);
            } else if (section == "TABLES" && last_name == "LAYER" && groups.code == 2) {
                layer_ = &GetLayer(groups.text);
            } else if (layer_) {
                ReadGroup(groups, *layer_);
            } else if (groups.code == 9) {
                variable = groups.text;
            } else if (section == "HEADER" && variable == "$INSUNITS" && groups.code == 70) {
                drawing_.units = groups.Integer();
            }
        }
        // Moving a map keeps its nodes in place, so the entities' pointers to layers stay good; a
        // copy of the drawing would point into the old one.
        return std::move(drawing_); // without an entity whose end is missing
    }

private:
    Layer& GetLayer(std::string_view name)
    {
        Layer& layer = drawing_.layers[InCapitals(name)];
        if (layer.name.empty())
            layer.name = FromUtf8OrAnsi(name);
        return layer;
    }

    void EndEntity()
    {
        constexpr int FrameOfSpline = 16, InMesh = 64, OfFaces = 128; // vertices that aren't on the way
        Entity entity = std::exchange(entity_, {});
        if (entity.kind == EntityKind::Block) {
            // The block was read like an entity; what follows it goes into its list until the end
            // of the block. A second block of the same name replaces the first.
            list_ = &(drawing_.blocks[entity.block] = {entity.point}).entities;
        } else if (entity.kind == EntityKind::BlockEnd) {
            list_ = nullptr;
        } else if (entity.kind == EntityKind::Vertex) {
            // Flag 128 alone marks a face, which is no point of the way; with 64, as in 192, it is
            // a vertex of a mesh and stays.
            const bool is_drawn = !(entity.flags & FrameOfSpline) && (entity.flags & (InMesh | OfFaces)) != OfFaces;
            if (in_polyline_ && is_drawn && !entity.vertices.empty())
                list_->back().vertices.push_back(entity.vertices.back());
        } else if (entity.kind != EntityKind::Other && list_) {
            in_polyline_ = entity.kind == EntityKind::Polyline;
            list_->push_back(std::move(entity));
        }
    }

    Drawing drawing_;
    Entity entity_;                       // that is being read
    Layer* layer_ = nullptr;              // likewise
    std::vector<Entity>* list_ = nullptr; // that takes it
    bool in_polyline_ = false;            // the last of the list takes the vertices that follow it
};

} // namespace

Drawing ReadDxfFile(std::string_view data)
{
    return CVX_DxfReader().Read(Groups(data));
}

} // namespace dxf
