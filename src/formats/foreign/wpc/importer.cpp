/*
 * Reads a WPC design by walking its archive of tagged objects once from front to back. Import
 * hands a cursor and a shape builder to CVX_WpcFile, whose Read passes the document header and
 * then takes one object after another. ReadObject turns a tag into a class and ReadRecord picks
 * the reader for it; pictures call ReadObject again for their children. Records don't tell their
 * length, so each reader must consume just what its schema holds, and an object that can't be read
 * ends the import. The readers share the cursor, the class tables and the builder's current group.
 */
#include "formats/foreign/wpc/importer.h"

#include "document/text/glyph.h"
#include "formats/foreign/curves.h"
#include "formats/foreign/file_cursor.h"
#include "formats/foreign/pictures.h"
#include "formats/import/shape_builder.h"
#include "platform/system/text.h"

#include <map>
#include <utility>

namespace {

// The order must match ClassNames, since DeclareClass casts the index of a name found there to a
// Kind.
enum class Kind { Picture, Path, Circle, Ellipse, Bitmap, DrillPoint, TextLine };
constexpr std::string_view ClassNames[] = {"EPicture", "EPath",        "ECircle",  "EEllipse",
                                           "EBitmap",  "CPointDrille", "ETextLine"};

// The defaults also stand for the style of an unknown schema. The texture stays empty unless the
// file holds a bitmap for it.
struct Style {
    uint32_t fill_style = 0, fill_color = 0;
    CVX_Image texture{};
};

// The words around the style block of a class, for schema 100, for 104, and for 107 and 108
struct StyleLayout {
    // Both count words. `before` comes on top of the five that ReadStyle skips for all classes.
    int before, after;
};
using StyleLayouts = std::array<StyleLayout, 3>;
constexpr StyleLayouts PathStyle = {{{0, 2}, {0, 23}, {1, 23}}}, CircleStyle = {{{0, 1}, {1, 21}, {1, 21}}},
                       EllipseStyle = {{{0, 1}, {0, 21}, {1, 22}}};

// These share the longer base record; schema 100 has its own layout.
bool IsLaterSchema(int schema)
{
    return schema == 104 || schema == 107 || schema == 108;
}

// The center only gives the radius: of the two circles through both ends, the one is taken on which the way is short.
// That leaves a whole circle undefined, which lies around the center itself.
Arc MakeArc(Point from, Point center, Point to, bool backwards)
{
    const double radius = Distance(center, from);
    // Holds the center by reference, so the calls after the center has moved measure from the new
    // one.
    const auto angle_of = [&](Point point) { return std::atan2(point.y - center.y, point.x - center.x); };
    const Point chord = to - from;
    // Ends that meet leave no chord to build on, so the full turn is returned around the given
    // center.
    if (Length(chord) <= radius * 1e-7)
        return {center, {radius, radius}, angle_of(from), backwards ? -FullTurn : FullTurn};
    // How far the center lies from the chord's middle, in chord lengths. From (1, 0) to (0, 1)
    // with radius 1 it is the root of 1/2 - 1/4, so 0.5, which puts the center at (0, 0), or at
    // (1, 1) when backwards. The maximum with 0 avoids the root of a negative number when the
    // chord is longer than the diameter.
    const double aside = std::sqrt(std::max(radius * radius / Dot(chord, chord) - 0.25, 0.0));
    center = (from + to) / 2 + Point{-chord.y, chord.x} * (backwards ? -aside : aside);
    double sweep = angle_of(to) - angle_of(from);
    // The difference of two angles may point the wrong way round. In the example above, backwards,
    // it goes from -90 to 180 degrees: 270, which becomes -90.
    if (backwards ? sweep > 0 : sweep < 0)
        sweep += backwards ? -FullTurn : FullTurn;
    return {center, {radius, radius}, angle_of(from), sweep};
}

// An archive of objects, each behind a tag that declares its class or refers to one. Lengths are inches, and y is
// turned downwards as it is read.
class CVX_WpcFile {
public:
    // The cursor is only referred to and must outlive this object.
    CVX_WpcFile(FileCursor& in, ShapeBuilder builder) : in_(in), builder_(std::move(builder)) {}

    bool Read()
    {
        for (int left = ReadDocument(); left > 0; --left) {
            // Nothing tells where the next object would begin, so the first failure ends the
            // reading.
            if (!ReadObject(0))
                return false;
        }
        return !in_.IsDamaged();
    }

    // ReadContours sets a more exact reason for bad commands and missing points.
    ForeignError error = ForeignError::NothingRecognized; // when it fails

private:
    void SkipString() { in_.Skip(in_.U8()); }
    Point ReadPoint() { return {in_.F64(), -in_.F64()}; }

    int ReadDocument() // the number of its objects
    {
        in_.SkipWords(2);
        SkipString();
        in_.Skip(4 + 25);
        const uint32_t left_out = in_.U32();
        in_.SkipWords(1);
        if (left_out > 1)
            return 0;
        // Here 0 means that the optional block is present and 1 that it is left out; larger values
        // give no objects.
        if (left_out == 0) {
            in_.Skip(12);
            SkipString();
            SkipString();
            in_.Skip(8);
        }
        in_.Skip(9);
        SkipString();
        SkipString();
        in_.Skip(5);
        SkipString();
        in_.Skip(31);
        return in_.U16();
    }

    // ---- Classes ----

    bool ReadObject(int depth)
    {
        constexpr uint16_t NewClass = 0xFFFF, IndexBits = 0x7FFF;
        const uint16_t tag = in_.U16();
        if (tag == NewClass && !DeclareClass(depth))
            return false;
        // A new class has just got last_number_; otherwise the low 15 bits of the tag are the
        // number of a class declared earlier.
        const auto found = classes_.find(tag == NewClass ? last_number_ : tag & IndexBits);
        // Inside a picture, a tag that names no known class counts as an object without a record.
        // At the top level it is a failure.
        if (found == classes_.end())
            return depth > 0 && !in_.IsDamaged();
        // Counted before the record is read, because objects nested in it take the numbers after
        // it. The first object declares class 1 and is itself number 2; a second with tag 0x8001
        // refers to class 1 and is number 3.
        ++last_number_;
        return ReadRecord(found->second, schemas_[found->second], depth) && !in_.IsDamaged();
    }

    // Fails for a class that isn't in ClassNames, as its record couldn't be passed over, and for a
    // picture class that is first declared inside a picture.
    bool DeclareClass(int depth)
    {
        const int schema = in_.U16();
        const auto name = std::ranges::find(ClassNames, in_.Bytes(in_.U16()));
        const auto kind = static_cast<Kind>(name - ClassNames);
        if (name == std::end(ClassNames) || (kind == Kind::Picture && depth > 0))
            return false;
        classes_[++last_number_] = kind;
        // Kept by kind, so a second declaration of the same class replaces the schema of the
        // first.
        schemas_[kind] = schema;
        return true;
    }

    // Only pictures and paths report a failure themselves. For the others, ReadObject finds out
    // from the cursor.
    bool ReadRecord(Kind kind, int schema, int depth)
    {
        switch (kind) {
        case Kind::Picture: return ReadPicture(schema, depth);
        case Kind::Path: return ReadPath(schema);
        case Kind::Circle: ReadEllipse(schema, CircleStyle); break;
        case Kind::Ellipse: ReadEllipse(schema, EllipseStyle); break;
        case Kind::Bitmap: ReadBitmap(schema); break;
        case Kind::DrillPoint: ReadDrillPoint(schema); break;
        case Kind::TextLine: ReadTextLine(schema); break;
        }
        return true;
    }

    // ---- What several classes have. Unknown schemas have none of it. ----

    Bounds ReadBase(int schema)
    {
        if (schema != 100 && !IsLaterSchema(schema))
            return {};
        in_.Skip(schema == 100 ? 21 : 25);
        const Point first = ReadPoint(), second = ReadPoint();
        in_.Skip(1);
        // The y values were already negated by ReadPoint, so the box is in downward coordinates,
        // still in inches.
        return Bounds::Of(first, second);
    }

    Style ReadStyle(int schema, const StyleLayouts& layouts)
    {
        if (schema != 100 && !IsLaterSchema(schema))
            return {};
        // Schema 100 takes the first layout, 104 the second, 107 and 108 the third.
        const StyleLayout layout = layouts[schema == 100 ? 0 : schema == 104 ? 1 : 2];
        in_.SkipWords(layout.before + 5);
        Style style{in_.U32(), in_.U32()};
        in_.SkipWords(1);
        if (in_.U32() != 0)
            ReadTexture(style.texture);
        in_.SkipWords(layout.after);
        return style;
    }

    void ReadTexture(CVX_Image& picture)
    {
        constexpr uint32_t BitmapTexture = 5;
        in_.SkipWords(2);
        in_.Skip(16 * in_.U16() + 4);
        const uint32_t kind = in_.U32();
        in_.SkipWords(1);
        // Other kinds of texture have no more fields here.
        if (kind != BitmapTexture)
            return;
        in_.SkipWords(3);
        // Each row begins with a length of two bytes, hence the 2.
        const uint32_t width = in_.U32(), height = in_.Count(2);
        in_.SkipWords(4);
        const bool has_pixels = in_.CanHold(uint64_t{width} * height, 1) && MakeWhitePicture(picture, width, height);
        for (uint32_t y = 0; y < height; ++y) {
            // Only whole pixels are read: a length of 200 gives 198 bytes. The rows are read even
            // when no picture could be made, to get past them.
            const std::string row = in_.Bytes(in_.U16() / 3 * 3);
            if (has_pixels)
                SetRow(picture, static_cast<int>(y), row);
        }
    }

    // What `fill` adds goes into a new group.
    template<class Fill>
    void InGroup(Fill fill)
    {
        auto group = std::make_unique<CVX_VornObjectGroup>();
        // The builder adds to the new group until the old one is put back, and nested pictures do
        // the same one level down.
        CVX_VornObject* outer = std::exchange(builder_.current_group, group.get());
        fill();
        builder_.current_group = outer;
        // Later calls to the builder must not go on with a shape inside the group that is now
        // finished.
        builder_.current_shape = nullptr;
        // An empty group is dropped here.
        if (!group->Children().empty())
            outer->AddChild(std::move(group));
    }

    // ---- The records ----

    bool ReadPicture(int schema, int depth)
    {
        constexpr int DeepestPicture = 64;
        // Schema 108 isn't accepted for pictures. The limit on depth keeps a deeply nested file
        // from using up the stack.
        if ((schema != 100 && schema != 104 && schema != 107) || depth >= DeepestPicture)
            return false;
        if (schema != 100) {
            in_.SkipWords(3);
            SkipString();
            in_.Skip(21);
            SkipString();
        }
        in_.SkipWords(2);
        // A child takes at least the two bytes of its tag.
        uint32_t left = in_.Count(2);
        InGroup([&] {
            while (left > 0 && ReadObject(depth + 1))
                --left;
        });
        in_.Skip(schema == 100 ? 54 : 58);
        // Children that are still left mean that one of them failed, and the failure goes up
        // through all the pictures around it.
        return left == 0;
    }

    bool ReadPath(int schema)
    {
        constexpr uint32_t PlainFill = 0, TextureFill = 5;
        ReadBase(schema);
        const Style style = ReadStyle(schema, PathStyle);
        CVX_VornObject& shape = builder_.OnBeginShape();
        if (!ReadContours())
            return false;
        shape.SetFillColor(CVX_VornColor::FromColorRef(style.fill_color));
        // Textured paths lose their plain fill here and get the picture below. Other styles keep
        // the fill type that the new shape came with.
        if (style.fill_style == PlainFill || style.fill_style == TextureFill)
            shape.SetFillType(style.fill_style == PlainFill ? FillType::Color : FillType::None);
        // The shape may be gone after this, so its fill is set before.
        builder_.DropEmptyShape();
        if (!style.texture.IsEmpty())
            builder_.OnSetGradient(style.texture);
        return true;
    }

    // The file holds all commands first, then the number of points, then the points.
    bool ReadContours()
    {
        enum Command : uint32_t { Move, Line, Curve, ArcTo };
        std::vector<uint32_t> commands(in_.Count(4));
        std::ranges::generate(commands, [this] { return in_.U32(); });
        // Signed and wide, so that it can fall below zero. With 4 points, a move and a curve leave
        // 0, and a further line gives -1 and stops before reading it.
        int64_t points_left = in_.U32();
        for (const uint32_t command : commands) {
            points_left -= command <= Line ? 1 : 3;
            if (command > ArcTo || points_left < 0) {
                error = command > ArcTo ? ForeignError::BadPathCommand : ForeignError::PointsRunOut;
                return false;
            }
            const Point first = ReadPoint();
            if (command == Move) {
                builder_.OnMoveTo(first.x, first.y);
            } else if (command == Line) {
                builder_.OnLineTo(first.x, first.y);
            } else if (command == Curve) {
                // Read in a statement of its own, since the order in which arguments are evaluated
                // isn't fixed.
                const Point second = ReadPoint();
                builder_.OnCurveTo(first, second, ReadPoint());
            } else {
                // An arc fills the room of three points: its center, then the direction and eight
                // unused bytes, then its end.
                const bool clockwise = in_.F64() > 0.5;
                in_.Skip(8);
                OnArcTo(first, ReadPoint(), clockwise);
            }
            if (in_.IsDamaged())
                return false;
        }
        builder_.OnEndPath();
        return true;
    }

    void OnArcTo(Point center, Point to, bool clockwise)
    {
        const CVX_VornSubpath* contour = builder_.current_shape->Path().Current();
        // The path is in internal units, so its last point is divided back to inches; OnCurveTo
        // scales again. Without a contour the start equals the center, and the arc is left out.
        const Point from = contour ? contour->LastPoint()->Position() / builder_.scale : center;
        if (AreNear(from, center, 1e-12))
            return;
        // With y downwards, growing angles turn clockwise, so the arcs that aren't clockwise are
        // the backward ones.
        for (const CVX_BezierSegment& curve : MakeArc(from, center, to, !clockwise).ToEqualCurves())
            builder_.OnCurveTo(curve.control1, curve.control2, curve.end);
    }

    void ReadEllipse(int schema, const StyleLayouts& layouts)
    {
        const Bounds box = ReadBase(schema);
        // Read only to get past it; the style isn't applied to the shape.
        ReadStyle(schema, layouts);
        in_.Skip(36);
        // The ellipse goes straight into the path, past the builder's scaling, so the box is
        // scaled here.
        const double scale = builder_.scale;
        builder_.OnBeginShape().Path().AddEllipse(
            {box.left * scale, box.top * scale, box.right * scale, box.bottom * scale});
    }

    // Packed pixels can't be read, so a blank picture keeps their place.
    void ReadBitmap(int schema)
    {
        constexpr uint32_t LargestBlank = 64;
        in_.Skip(9);
        SkipString();
        in_.Skip(1 + 24 * 4);
        const uint32_t width = in_.U32(), height = in_.U32();
        in_.SkipWords(7);
        const bool is_packed = in_.U32() != 0;
        in_.SkipWords(2);
        CVX_Image picture;
        if (is_packed) {
            in_.SkipWords(1);
            in_.Skip(in_.U32());
            // At most 64 pixels each way, as the box gives the size on the page: 3000 by 40
            // becomes 64 by 40.
            MakeWhitePicture(picture, std::min(width, LargestBlank), std::min(height, LargestBlank));
        } else if (in_.CanHold(uint64_t{width} * height, 3) && MakeWhitePicture(picture, width, height)) {
            for (int y = 0; y < picture.height; ++y)
                SetRow(picture, y, in_.Bytes(3 * size_t{width}));
        }
        in_.SkipWords(2);
        // Unlike in the other classes, the base with the box comes behind the pixels.
        const Bounds box = ReadBase(schema);
        if (!picture.IsEmpty())
            builder_.OnAddImage(picture, box);
    }

    // Its box with both diagonals
    void ReadDrillPoint(int schema)
    {
        const auto [left, top, right, bottom] = ReadBase(schema);
        in_.SkipWords(IsLaterSchema(schema) ? 5 : 0);
        builder_.OnBeginShape();
        // Five corners, the last equal to the first, so the outline comes back to its start.
        for (const Point corner : {Point{left, bottom}, {right, bottom}, {right, top}, {left, top}, {left, bottom}})
            builder_.OnLineTo(corner.x, corner.y);
        builder_.OnMoveTo(left, bottom);
        builder_.OnLineTo(right, top);
        builder_.OnMoveTo(right, bottom);
        builder_.OnLineTo(left, top);
        builder_.OnEndPath();
    }

    void SkipFont()
    {
        in_.SkipWords(8);
        while (in_.U8() != 0) {
        } // its name
        in_.Skip(25);
    }

    void ReadTextLine(int schema)
    {
        // A letter takes at least 408 bytes by the fields in ReadLetter, so this bound doesn't
        // refuse a true count.
        constexpr size_t ShortestRun = 400;
        // The line's own box and style are passed over, as its letters bring their own boxes and
        // fonts.
        ReadBase(schema);
        ReadStyle(schema, PathStyle);
        in_.Skip(41);
        SkipFont();
        InGroup([this] {
            for (uint32_t left = in_.Count(ShortestRun); left > 0 && !in_.IsDamaged(); --left)
                ReadLetter();
        });
        in_.SkipWords(10);
        SkipString();
        in_.Skip(25);
    }

    // It is stretched into its box, whatever size it names.
    void ReadLetter()
    {
        in_.SkipWords(1);
        SkipFont();
        CVX_VornFont font;
        font.CreateByName(FromAnsi(in_.Bytes(in_.U8())));
        in_.Skip(29);
        // Size 1 will do, because Place stretches the outline afterwards.
        CVX_VornObjectGlyph glyph(static_cast<uint16_t>(in_.U32()), font, 1);
        in_.SkipWords(4);
        // Corners are whole ten-thousandths of an inch: 25000 is 2.5. Dividing by a negative
        // number turns y downwards.
        const auto read_corner = [this] { return Point{in_.I32() / 1e4, in_.I32() / -1e4}; };
        const Point first = read_corner(), second = read_corner();
        in_.Skip(51 * 4 + 8 * 8 + 3 * 4);
        // Tested after the last field is read, so a letter without an outline, such as a space,
        // leaves the cursor in the right place.
        if (!glyph.LoadOutline() || glyph.Path().Subpaths().empty())
            return;
        ObjectPtr shape = glyph.ToShape();
        ShapeBuilder::Place(*shape, Bounds::Of(first, second));
        builder_.current_group->AddChild(std::move(shape));
    }

    FileCursor& in_;
    ShapeBuilder builder_;
    uint32_t last_number_ = 0; // classes and objects are counted together
    // From the number that tags refer to; objects use up numbers too, so there are gaps.
    std::map<uint32_t, Kind> classes_;
    std::map<Kind, int> schemas_;
};

} // namespace

ObjectPtr CVX_VornObjectImporterWpc::Import(const CVX_FilePath& file, ImportFlags)
{
    FileCursor in;
    if (!in.Open(file))
        return Fail(ForeignError::CannotOpen);
    auto group = std::make_unique<CVX_VornObjectGroup>();
    CVX_WpcFile contents(
        in,
        {.scale = InternalUnitsFactor, .current_group = group.get(), .base_name = file.GetFileName(path_no_extension)});
    // The group is discarded with all that was read before the failure.
    if (!contents.Read())
        return Fail(contents.error);

    // To the left edge, and as high as the file has it
    const Bounds box = group->GetBounds();
    // Heights of 2 to 8 in the file were read as -8 to -2. Moving them by 8 + 2 gives 2 to 8
    // again, now counted downwards.
    group->TransformGeometry(Translation({-box.left, -box.top - box.bottom}), StoreMatrix);
    group->ApplyIdentity(BakePoints);
    return Finish(std::move(group), file);
}
