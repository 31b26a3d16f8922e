/*
 * Turns one part of an MTC file into a group of shapes in a forward pass over the file. ReadHeader
 * has to run first and once: it finds the version, which decides what fields later records have,
 * and leaves the cursor at the first part. ReadPart then goes down through groups and shapes to
 * contours, textures and dashes, which share one cursor and one shape builder. Records are read
 * field by field even when nothing is built from them, since the next one is found only by reading
 * up to it.
 */
#include "formats/foreign/mtc/importer.h"

#include "document/objects/group.h"
#include "document/pictures/pattern_fill.h"
#include "document/style/line_style.h"
#include "formats/foreign/file_cursor.h"
#include "formats/import/shape_builder.h"
#include "foundation/user_folders.h"
#include "imaging/image.h"
#include "platform/system/text.h"

#include <ranges>

namespace {

// In any format that the program reads; their readers take files only.
bool DecodePicture(std::string_view bytes, CVX_Image& picture)
{
    // Counted atomically, so that two decodings in the same process never write to the same file
    // name.
    static std::atomic<uint32_t> last_number = 0;
    const CVX_FilePath file = GetOwnTempFilePath(L"texture" + std::to_wstring(++last_number) + L".png");
    const bool is_read = file.WriteAll(bytes, true) && PictureFiles::ImportPictureFile(file, picture);
    file.Delete();
    return is_read;
}

// Lengths are inches. Parts have no index, so those before the wanted one are read as well, without a current shape.
class CVX_MtcFile {
public:
    bool Open(const CVX_FilePath& file) { return in_.Open(file); }

    // Returns 0 for a wrong signature, for more than 100 parts and for a damaged header, which
    // callers take as unreadable. Before version 4 no count is stored, and the file is one part.
    int ReadHeader() // the number of parts
    {
        constexpr uint32_t MostParts = 100;
        if (in_.Bytes(3) != "MTC")
            return 0;
        version_ = in_.U8();
        SkipSettings();
        in_.Skip(64); // a name
        if (version_ >= 6)
            SkipEmbeddedFiles();
        if (version_ >= 3)
            in_.SkipWords(2);
        const uint32_t parts = version_ >= 4 ? in_.U32() : 1;
        return parts <= MostParts && !in_.IsDamaged() ? static_cast<int>(parts) : 0;
    }

    // With a null group the same bytes are read but no shape is begun, which is how the cursor
    // gets to a later part.
    void ReadPart(CVX_VornObject* group) // which takes its shapes in the file's order; none passes over it
    {
        builder_.current_group = group;
        if (version_ == 0 || version_ >= 4) {
            in_.SkipWords(1);
            ReadShortString();
            in_.SkipWords(1);
        }
        for (uint32_t left = in_.U32(); left > 0 && !in_.IsDamaged(); --left)
            version_ == 1 || version_ == 2 ? ReadPlacedGroup() : ReadGroup();
    }

private:
    std::wstring ReadShortString()
    {
        in_.Skip(3);
        return FromUtf16(in_.Bytes(2 * in_.U8()));
    }

    // A length byte of 255 says that the real length follows in 16 bits. Lengths count UTF-16
    // units: 12 skips 24 bytes, and 255 followed by 300 skips 600.
    void SkipString()
    {
        in_.Skip(3);
        const int length = in_.U8();
        in_.Skip(2 * (length == 255 ? in_.U16() : length));
    }

    void SkipSettings()
    {
        switch (version_) {
        case 0:
        case 1:
        case 2: in_.SkipWords(8); break;
        case 3: in_.SkipWords(10); break;
        case 4: in_.SkipWords(11); break;
        // Returns at once, because this version has neither the string nor the seven words that
        // end the other layouts.
        case 5: return in_.SkipWords(36);
        case 6: in_.SkipWords(29); break;
        default:
            in_.SkipWords(3);
            ReadShortString();
            in_.SkipWords(33);
        }
        SkipString();
        in_.SkipWords(7);
    }

    void SkipEmbeddedFiles()
    {
        in_.SkipWords(1);
        // An entry takes at least 8 bytes, four for an empty name and four for its size.
        for (uint32_t left = in_.Count(8); left > 0; --left) {
            ReadShortString();
            in_.Skip(in_.U32());
        }
    }

    // Braces evaluate from left to right, so x is read before y; arguments in parentheses would
    // have no fixed order.
    Point ReadPoint() { return {in_.F32(), in_.F32()}; }

    void ReadShapes(uint32_t count)
    {
        // The damage test ends the loop early when a broken file names a huge count.
        for (; count > 0 && !in_.IsDamaged(); --count)
            ReadShape();
    }

    // Makes no group of its own: the shapes go straight into the part's group.
    void ReadGroup()
    {
        in_.SkipWords(2);
        ReadShortString();
        in_.SkipWords(1);
        ReadShapes(in_.U32());
    }

    // Its place, size and angle go to its last shape.
    void ReadPlacedGroup()
    {
        in_.Skip(2);
        const Point corner = ReadPoint(), size = ReadPoint();
        in_.SkipWords(8);
        const double angle = version_ == 2 ? in_.F32() : 0;
        in_.SkipWords(2);
        // Cleared so that a group which yields no shape can't turn and move the last shape of the
        // group before it.
        builder_.current_shape = nullptr;
        // Version 2 stores exactly one shape here and no count.
        ReadShapes(version_ == 2 ? 1 : in_.U32());
        if (!builder_.current_shape)
            return;
        // Turned before it is placed, so that the box applies to the turned outline. Corner (1, 2)
        // with size (3, 4) gives a box from (1, 2) to (4, 6).
        builder_.current_shape->RotateAboutCenter(angle);
        ShapeBuilder::Place(*builder_.current_shape, {corner.x, corner.y, corner.x + size.x, corner.y + size.y});
    }

    void ReadShape()
    {
        const std::wstring name = version_ >= 3 ? ReadShortString() : L"";
        in_.SkipWords(version_ >= 3 ? 3 : 0);
        const uint32_t color = version_ >= 1 ? in_.U32() : 0;
        // One word from version 3 on, two in version 1, three in version 2, none in version 0.
        in_.SkipWords(version_ >= 3 ? 1 : version_ >= 1 ? version_ + 1 : 0);
        // Only the building depends on the group; the reads around it happen in any case.
        if (builder_.current_group) {
            CVX_VornObject& shape = builder_.OnBeginShape();
            shape.name = name;
            shape.SetFillColor(CVX_VornColor::FromColorRef(color));
            shape.SetFillType(FillType::Color);
        }
        ReadContours(in_.Bytes(in_.U32()));
        builder_.DropEmptyShape();
        if (version_ >= 4)
            ReadTexture();
        if (version_ >= 6)
            ReadDashes();
    }

    // One command for each point. Unknown ones have none, and are passed over.
    void ReadContours(const std::string& commands)
    {
        constexpr uint8_t Move = 0, Line = 1, Curve = 3, Closes = 0x80;
        for (size_t i = 0; i < commands.size(); ++i) {
            const auto command = static_cast<uint8_t>(commands[i]);
            // A curve takes three command bytes, one for each of its points, and a line may carry
            // the closing bit in its own byte. Bytes 0, 1, 3, 3, 0x83 are a move, a line and a
            // curve that closes the contour.
            const size_t count = command == Curve ? 3 : command == Move || (command & ~Closes) == Line ? 1 : 0;
            if (count == 0 || i + count > commands.size())
                continue;
            std::array<Point, 3> points;
            std::generate_n(points.begin(), count, [this] { return ReadPoint(); });
            if (in_.IsDamaged())
                break;
            if (command == Move)
                builder_.OnMoveTo(points[0].x, points[0].y);
            else if (command == Curve)
                builder_.OnCurveTo(points[0], points[1], points[2]);
            else
                builder_.OnLineTo(points[0].x, points[0].y);
            // Steps to the command's last byte, where a curve has its closing bit.
            i += count - 1;
            if (commands[i] & Closes)
                builder_.OnEndPath(Ending::Close);
        }
        builder_.OnEndPath(Ending::AsItIs);
    }

    void ReadTexture()
    {
        // The angle and the scale come first, but mean nothing without the name behind them.
        const size_t start = in_.Position();
        in_.SkipWords(3);
        // Without a name, the four words left are the ones read below as an unused word, the
        // offset and the picture's size.
        if (ReadShortString().empty())
            return in_.SkipWords(4);
        // The name's length varies, so the cursor goes back for the angle and the scale once the
        // name is known to be there.
        in_.Seek(start);
        const double angle = in_.F32(), scale = in_.F32();
        in_.SkipWords(1);
        ReadShortString();
        in_.SkipWords(1);
        const Point offset = ReadPoint() * scale;
        const std::string bytes = in_.Bytes(in_.U32());

        CVX_VornObject* shape = builder_.current_shape;
        CVX_Image picture;
        CVX_VornPatternFill fill;
        // Tested only after the bytes are read, so the cursor stands behind the texture whatever
        // happens. Without a shape, as in a part passed over, nothing is decoded.
        if (!shape || !DecodePicture(bytes, picture) || !fill.SetFromPicture(picture))
            return;
        fill.rotation = angle;
        fill.tile_width *= scale;
        fill.tile_height *= scale;
        fill.origin_x = offset.x;
        fill.origin_y = offset.y;
        // The plain color from ReadShape stays unless the pattern is accepted.
        if (shape->SetPatternFill(&fill))
            shape->SetFillType(FillType::Pattern);
    }

    void ReadDashes()
    {
        constexpr uint32_t MostLengths = 49;
        in_.SkipWords(5);
        const uint32_t count = in_.U32();
        if (count == 0 || count > MostLengths)
            return;
        CVX_VornLineStyle style{.stroke_custom = true};
        for (uint32_t i = 0; i < count; ++i) {
            // At least one internal unit, so a stored 0 becomes 1. Lengths that the style has no
            // room for are still read, to reach the next shape.
            const double length = std::max(in_.F32() * InternalUnitsFactor, 1.0);
            if (i < style.lengths.size())
                style.lengths[i] = length;
        }
        if (builder_.current_shape && !in_.IsDamaged())
            builder_.current_shape->SetDashStyle(GetLineStyleList().FindStored(style), true);
    }

    FileCursor in_;
    ShapeBuilder builder_{.scale = InternalUnitsFactor};
    int version_ = 0;
};

} // namespace

ObjectPtr CVX_VornObjectImporterMtc::ImportWithOptions(const CVX_FilePath& file, int32_t part, ImportFlags)
{
    CVX_MtcFile contents;
    if (!contents.Open(file))
        return Fail(ForeignError::CannotOpen);
    // The header is read inside this test, which leaves the cursor at part 0 for the loop below.
    if (part < 0 || part >= contents.ReadHeader())
        return Fail(ForeignError::NothingRecognized);
    auto group = std::make_unique<CVX_VornObjectGroup>();
    for (int index = 0; index <= part; ++index)
        contents.ReadPart(index == part ? group.get() : nullptr);

    // Added again from last to first: shapes 1, 2, 3 of the file become children 3, 2, 1.
    std::vector<ObjectPtr> shapes = group->DetachAllChildren();
    for (ObjectPtr& shape : std::views::reverse(shapes))
        group->AddChild(std::move(shape));
    group->ApplyIdentity(BakePoints);
    group->name = file.GetFileName(path_no_extension);
    return Finish(std::move(group), file);
}

int CVX_VornObjectImporterMtc::CountParts(const CVX_FilePath& file)
{
    CVX_MtcFile contents;
    return contents.Open(file) ? contents.ReadHeader() : 0;
}

ImportedDrawing ImportMtc(const CVX_FilePath& file, int32_t part)
{
    return {CVX_VornObjectImporterMtc().ImportWithOptions(file, part)};
}
