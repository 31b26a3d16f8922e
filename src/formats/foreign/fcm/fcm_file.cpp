/*
 * Turns pieces into the bytes of a binary file and back. Write works from the inside out: a path,
 * a piece and the name with its thumbnail are each finished as a string first, because lengths and
 * end offsets stand before the bytes they count. Read walks the same layout with one cursor, skips
 * what it has no use for and fills only the pieces. So a field added or resized in a writer needs
 * the matching change in the reader. Damage stays marked in the cursor, so the readers can test
 * for it after several reads.
 */
#include "formats/foreign/fcm/fcm_file.h"

#include "formats/foreign/file_cursor.h"
#include "foundation/encodings/bit_stream.h"
#include "platform/system/text.h"

namespace {

using Kind = CVX_FcmSegmentList::Kind;
using Stream = CVX_BitStreamLittleEndian;

int32_t ToInteger(double value)
{
    // The limits lie within the 32-bit range, which ends near 2.147e9. The cast cuts off the
    // fraction, so callers round or add a slack first.
    return static_cast<int32_t>(std::clamp(value, -2e9, 2e9));
}

// ---- Writing ----

void WriteWords(Stream& out, std::initializer_list<int64_t> words)
{
    // 64 bits take signed and unsigned words alike. A coordinate of -1 goes out as 0xFFFFFFFF,
    // which I32 reads back as -1.
    for (const int64_t word : words)
        out.WriteUInt32(static_cast<uint32_t>(word));
}

void WriteWithLength(Stream& out, std::string_view bytes)
{
    WriteWords(out, {std::ssize(bytes)});
    out.WriteBytes(bytes);
}

std::string WritePath(const CVX_FcmPath& path)
{
    constexpr uint32_t ClosedMark = 0x3F000000;
    Stream out;
    WriteWords(out, {4, path.flags.Bits()});
    if (path.flags.Has(FcmFlag::Circle))
        WriteWords(out, {0, 1, path.radius});
    else
        WriteWords(out, {std::ssize(path.lists), 0, path.flags.Has(FcmFlag::Open) ? 0 : ClosedMark});
    WriteWords(out, {path.start.x, path.start.y});
    for (const CVX_FcmSegmentList& list : path.lists) {
        // The count is of segments, not points: six points are two curves or six lines.
        WriteWords(out,
                   {static_cast<uint32_t>(list.kind), std::ssize(list.points) / (list.kind == Kind::Curves ? 3 : 1)});
        for (const FcmPoint point : list.points)
            WriteWords(out, {point.x, point.y});
    }
    return out.Finish();
}

// Labels run from A01 to A99, then from B00 on; after Z99 they start again.
std::string WritePiece(const CVX_FcmPiece& piece, size_t number)
{
    constexpr double Slack = 1e-6; // whole hundredths stay whole on their way through inches
    Stream out;
    // 12.34 mm that arrives as 12.3399999999 would be cut to 1233; with the slack it stays 1234.
    WriteWords(out, {0, 0, ToInteger(piece.box.Width() * 100 + Slack), ToInteger(piece.box.Height() * 100 + Slack), 1});
    const Point center = piece.box.Center() * 100;
    for (const double value : {1.0, 0.0, 0.0, 1.0, center.x, center.y})
        out.WriteFloat(static_cast<float>(value));
    WriteWords(out, {0, 0, 4, 4});
    // Piece 123 is B23: 123 / 100 is 1, which gives B, and the digits are 2 and 3.
    for (const size_t byte : {size_t{1}, 'A' + number / 100 % 26, '0' + number / 10 % 10, '0' + number % 10})
        out.WriteByte(static_cast<uint8_t>(byte));
    WriteWords(out, {std::ssize(piece.paths)});
    for (const CVX_FcmPath& path : piece.paths)
        WriteWithLength(out, WritePath(path));
    return out.Finish();
}

std::string WriteNameAndThumbnail(const CVX_FcmFile& file)
{
    constexpr size_t LongestName = 255;
    std::string short_name = ToUtf8(file.name);
    // Pads a short name with zero bytes or cuts a long one, since the reader skips exactly 8.
    short_name.resize(8);
    const std::string name = ToUtf16(file.name).substr(0, 2 * LongestName);
    Stream out;
    out.WriteBytes(short_name);
    out.WriteByte(static_cast<uint8_t>(name.size() / 2));
    out.WriteBytes(name);
    // The length is given because there are zeros among the bytes.
    out.WriteBytes({"\x01\x20\x00\x01\x20\x00\x03\x03", 8});
    WriteWithLength(out, file.thumbnail);
    out.WriteBytes("1WEB");
    out.WriteUInt32(100);
    return out.Finish();
}

// ---- Reading ----

FcmPoint ReadPoint(FileCursor& in)
{
    return {in.I32(), in.I32()};
}

bool ReadCircles(FileCursor& in, FcmFlags flags, CVX_FcmPiece& piece)
{
    in.SkipWords(1);
    const uint32_t centers = in.Count(8);
    const int32_t radius = in.I32();
    for (uint32_t i = 0; i < centers; ++i) {
        const FcmPoint center = ReadPoint(in);
        if (!in.IsDamaged())
            piece.paths.push_back({.flags = flags, .start = center, .radius = radius});
    }
    return !in.IsDamaged();
}

bool ReadContour(FileCursor& in, FcmFlags flags, CVX_FcmPiece& piece)
{
    const uint32_t lists = in.Count(8);
    in.SkipWords(2);
    CVX_FcmPath path{.flags = flags, .start = ReadPoint(in)};
    for (uint32_t i = 0; i < lists; ++i) {
        const auto kind = static_cast<Kind>(in.U32());
        if (kind != Kind::Lines && kind != Kind::Curves)
            return false;
        const size_t points_each = kind == Kind::Curves ? 3 : 1;
        // Curves are read in whole triples, so their points stay a multiple of three, on which the
        // importer relies. Count keeps a false number from running the loop past the file.
        for (size_t left = in.Count(8 * points_each) * points_each; left > 0; --left)
            path.AddPoint(kind, ReadPoint(in));
    }
    if (!in.IsDamaged())
        piece.paths.push_back(std::move(path));
    return !in.IsDamaged();
}

bool ReadPiece(FileCursor& in, CVX_FcmPiece& piece)
{
    in.SkipWords(5 + 4);
    piece.box = Bounds::Of(Point{in.F32(), in.F32()} / 100);
    in.SkipWords(5);
    // A false number does no harm to the loop, since the first path that meets the end of the file
    // returns false.
    for (uint32_t left = in.U32(); left > 0; --left) {
        in.SkipWords(2);
        const FcmFlags flags = FcmFlags::FromBits(in.U32());
        if (!(flags.Has(FcmFlag::Circle) ? ReadCircles : ReadContour)(in, flags, piece))
            return false;
    }
    return !in.IsDamaged();
}

bool SkipToThumbnail(FileCursor& in)
{
    uint16_t value = 0;
    for (int i = 0; i < 20 && value != 0x0303 && value != 0x0403; ++i)
        value = in.U16();
    return value != 0;
}

} // namespace

void CVX_FcmPath::AddPoint(Kind kind, FcmPoint point)
{
    if (lists.empty() || lists.back().kind != kind)
        lists.push_back({kind});
    lists.back().points.push_back(point);
}

FcmPoint CVX_FcmPiece::FromCenter(Point millimeters) const
{
    const Point offset = (millimeters - box.Center()) * 100;
    return {ToInteger(std::round(offset.x)), ToInteger(std::round(offset.y))};
}

std::string CVX_FcmFile::Write() const
{
    constexpr int AreaWidth = 29667, AreaHeight = 29880;
    Stream out;
    out.WriteBytes("#FCM0100");
    out.WriteUInt32(400000001);
    WriteWithLength(out, WriteNameAndThumbnail(*this));

    WriteWords(out, {16, 0, AreaWidth, AreaHeight, 700, std::ssize(pieces), 0});
    std::string all_pieces;
    for (size_t index = 0; index < pieces.size(); ++index) {
        all_pieces += WritePiece(pieces[index], index + 1);
        // Where each piece ends, counted from the start of the first: pieces of 200 and 300 bytes
        // give 200 and 500.
        WriteWords(out, {std::ssize(all_pieces)});
    }
    WriteWords(out, {std::ssize(pieces)});
    for (size_t index = 0; index < pieces.size(); ++index)
        out.WriteUInt16(static_cast<uint16_t>(index));
    return out.Finish() + all_pieces;
}

bool CVX_FcmFile::Read(FileCursor& in)
{
    if (in.Bytes(4) != "#FCM")
        return false;
    // The rest of the signature, a number and a length, 4 bytes each, then the short name.
    in.Skip(12 + 8);
    in.Skip(2 * in.U8()); // the name
    if (!SkipToThumbnail(in))
        return false;
    in.Skip(in.U32());
    in.SkipWords(7);
    // Each piece has an end offset of 4 bytes, which bounds how many there can be.
    const uint32_t count = in.Count(4);
    in.SkipWords(1 + uint64_t{count}); // where the pieces end
    in.Skip(2 * uint64_t{in.U32()});   // their numbers
    for (uint32_t i = 0; i < count; ++i) {
        // The piece joins the list before it is read, so its paths before a fault are kept.
        if (!ReadPiece(in, pieces.emplace_back()))
            return false;
    }
    return !in.IsDamaged();
}
