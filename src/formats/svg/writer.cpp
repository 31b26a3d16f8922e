/*
 * Turns a tree of SVG elements into text and streams it into a file that takes its place on Close.
 * The document's Write opens the file and puts out the root's start tag; the elements then write
 * themselves through the document's operators, containers calling their children; Close adds the
 * end tag and commits. Wide text and numbers are converted first and all end in the operator for
 * UTF-8. Elements refer to one another by text alone, a gradient by its number, a clip path or
 * mask by a copied id, so those must be settled before anything refers to them.
 */
#include "formats/svg/writer.h"

#include "formats/svg/parser/style.h"
#include "foundation/encodings/base64_codec.h"
#include "foundation/file_path.h"
#include "foundation/xml/escape.h"
#include "geometry/subpath.h"
#include "imaging/image.h"
#include "platform/system/format.h"
#include "platform/system/text.h"

#include <atomic>
#include <charconv>

namespace svgtk {

namespace {

// Red is in the lowest byte and comes out first: 0x0000FF gives "#FF0000" with the hexadecimal
// format and "rgb(255,0,0)" with the decimal one. The format must take exactly three integers.
std::wstring FormatColor(std::wstring_view format, uint32_t color)
{
    return Format(format, color & 255, color >> 8 & 255, color >> 16 & 255);
}

void WriteTransform(CVX_SvgDocumentWriter& document, std::string_view name, const CVX_Matrix3x3& m)
{
    // SVG reads the last two numbers as the shift, so a plain shift by (5, 7) becomes
    // "matrix(1,0,0,1,5,7)".
    document << " " << name << "=\"matrix(" << m.m00 << "," << m.m01 << "," << m.m10 << "," << m.m11 << "," << m.m20
             << "," << m.m21 << ")\"";
}

// Nothing without an id
void WriteWithId(CVX_SvgDocumentWriter& document, std::string_view before, std::wstring_view id, std::string_view after)
{
    if (id.empty())
        return;
    // Only the id is escaped; the text around it is markup and goes out as it is.
    WriteXmlEscaped(document << before, id);
    document << after;
}

} // namespace

void CVX_SvgStyle::Write(CVX_SvgDocumentWriter& document) const
{
    // The third argument must be the default of SVG, not that of the struct, since a reader fills
    // in the former for what is left out.
    const auto write = [&](std::string_view name, const auto& value, const auto& usual) {
        if (value != usual)
            document << name << ":" << value << ";";
    };
    // The enum value is the index into the table, so the words must stand in the order of the
    // enum. A value past the end of the table writes nothing.
    const auto write_word = [&](std::string_view name, const auto& words, auto value, auto usual) {
        if (const auto index = static_cast<size_t>(value); value != usual && index < std::size(words))
            document << name << ":" << words[index] << ";";
    };
    document << "style=\"";
    // The struct starts with even-odd but SVG with nonzero, so an untouched style does write its
    // rule.
    write_word("fill-rule", vxsvgparser::FillRuleWords, fill_rule, FillRule::Winding);
    // Inside a clip path SVG goes by clip-rule and not by fill-rule, so the same rule is written
    // under both names.
    if (clips)
        write_word("clip-rule", vxsvgparser::FillRuleWords, fill_rule, FillRule::Winding);
    // With neither color nor gradient "none" has to be spelled out, as SVG would fill the shape
    // with black.
    if (fill)
        document << FormatColor(L"fill:#%02X%02X%02X;", *fill);
    else if (gradient)
        document << "fill:url(#grad" << *gradient << ");";
    else
        document << "fill:none;";
    write("fill-opacity", fill_opacity, 1.0);
    write_word("mix-blend-mode", vxsvgparser::BlendModeWords, blend_mode, BlendMode::Normal);
    document << (stroke ? FormatColor(L"stroke:#%02X%02X%02X;", *stroke) : L"stroke:none;");
    if (stroke) {
        document << "stroke-width:" << stroke_width << ";";
        write("stroke-opacity", stroke_opacity, 1.0);
        write("stroke-miterlimit", miter_limit, 4.0);
        write_word("stroke-linecap", vxsvgparser::StrokeCapWords, cap, StrokeCap::Butt);
        write_word("stroke-linejoin", vxsvgparser::StrokeJoinWords, join, StrokeJoin::Miter);
    }
    // The name goes before the first number and a semicolon after the last, so {3, 1} gives
    // "stroke-dasharray:3,1;" and an empty list gives nothing.
    for (size_t i = 0; i < dashes.size(); ++i)
        document << (i == 0 ? "stroke-dasharray:" : "") << dashes[i] << (i + 1 < dashes.size() ? "," : ";");
    document << "\" ";
}

// Paths

void CVX_SvgPath::AddCommand(const CVX_SvgPathCommand& command)
{
    // Moves to 1,1 and 2,2 followed by lines to 2,2 and 5,5 leave just the move to 2,2 and the
    // line to 5,5. After anything but a move, a command is kept even if it goes nowhere.
    const bool follows_move = !commands_.empty() && commands_.back().type == CVX_SvgPathCommand::MoveTo;
    if (follows_move && command.type == CVX_SvgPathCommand::MoveTo)
        commands_.back() = command;
    else if (!follows_move || command.type != CVX_SvgPathCommand::LineTo || command.to != commands_.back().to)
        commands_.push_back(command);
}

void CVX_SvgPath::AddSubpath(const CVX_VornSubpath& subpath, const CVX_Matrix3x3& to_file)
{
    if (!subpath.FirstNode())
        return;
    // Points are mapped as they are added, so the stored commands are already in the coordinates
    // of the file and Write puts out no transform.
    const auto map = [&](const CVX_VornPathPoint* point) { return to_file.Map(point->Position()); };
    AddCommand({CVX_SvgPathCommand::MoveTo, map(subpath.FirstNode())});
    for (const PathSegment& segment : subpath.Segments()) {
        // The end point stands before the control points because the fields of the command are in
        // that order.
        if (segment.IsCurve())
            AddCommand(
                {CVX_SvgPathCommand::CubicCurve, map(segment.end), map(segment.control1), map(segment.control2)});
        else
            AddCommand({CVX_SvgPathCommand::LineTo, map(segment.end)});
    }
    if (subpath.closed)
        AddCommand({CVX_SvgPathCommand::ClosePath});
}

void CVX_SvgPath::Write(CVX_SvgDocumentWriter& document) const
{
    document << "<path ";
    WriteWithId(document, "id=\"", id, "\" ");
    WriteWithId(document, "clip-path=\"url(#", clip_path_id_, ")\" ");
    WriteWithId(document, "mask=\"url(#", mask_id_, ")\" ");
    if (style)
        style->Write(document);
    document << "d=\"";
    // A space follows each number to keep it apart from what comes next: a line to 5,7 becomes "L
    // 5 7 ".
    const auto write = [&](const char* letter, std::initializer_list<Point> points) {
        document << letter;
        for (const Point& point : points)
            document << point.x << " " << point.y << " ";
    };
    for (const auto& [type, to, control1, control2, absolute] : commands_) {
        switch (type) {
        case CVX_SvgPathCommand::MoveTo: write(absolute ? "M " : "m ", {to}); break;
        case CVX_SvgPathCommand::LineTo: write(absolute ? "L " : "l ", {to}); break;
        // SVG wants both control points before the end point, unlike the order in the command.
        case CVX_SvgPathCommand::CubicCurve: write(absolute ? "C " : "c ", {control1, control2, to}); break;
        case CVX_SvgPathCommand::ClosePath: write("z", {}); break;
        }
    }
    document << "\"/>\n";
}

// Other elements

void CVX_SvgGradient::Write(CVX_SvgDocumentWriter& document) const
{
    const char* tag = is_radial ? "radialGradient" : "linearGradient";
    // The radii are points on the two circles, not lengths, which is why distances are taken
    // below.
    const auto& [start, end, start_radius, end_radius] = geometry;
    // The id must match the "url(#grad" reference in the style, so the gradient needs its number
    // from AddGradient before this runs.
    document << "<" << tag << " id=\"grad" << number << "\" gradientUnits=\"userSpaceOnUse\"";
    const auto write = [&](const char* name, double value) { document << " " << name << "=\"" << value << "\""; };
    // The end circle gives center and radius: with its center at 0,0 and its radius point at 3,4,
    // r is 5. By default SVG puts the focus at the center with a radius of 0, so those attributes
    // appear only when the start circle differs from that.
    if (is_radial) {
        write("cx", end.x), write("cy", end.y), write("r", Distance(end, end_radius));
        if (start != end)
            write("fx", start.x), write("fy", start.y);
        if (start != start_radius)
            write("fr", Distance(start, start_radius));
    } else {
        write("x1", start.x), write("y1", start.y), write("x2", end.x), write("y2", end.y);
    }
    if (!IsIdentityMatrix(transform))
        WriteTransform(document, "gradientTransform", transform);
    document << ">";
    for (const Stop& stop : stops)
        document << "<stop offset=\"" << stop.offset
                 << "\" style=\"stop-color:" << FormatColor(L"rgb(%d,%d,%d)", stop.color)
                 << ";stop-opacity:" << stop.opacity << "\" />";
    document << "</" << tag << ">";
}

bool CVX_SvgImage::SetImage(const CVX_Image& image)
{
    // The size changes even when the encoding fails below. The fields are doubles, so their
    // product can't overflow as one of integers might. An image of 1000 by 1000 pixels is not over
    // the limit and still gets level 9.
    width = image.width;
    height = image.height;
    // A photograph would take seconds at the highest compression and hardly get smaller.
    png = image.EncodePng(width * height > 1'000'000 ? 1 : 9);
    // After a failure png is empty, and Write falls back to href.
    return png.has_value();
}

void CVX_SvgImage::Write(CVX_SvgDocumentWriter& document) const
{
    document << "<image ";
    WriteWithId(document, "clip-path=\"url(#", clip_path_id_, ")\"");
    // The space after the tag name serves whichever attribute comes first, so the mask needs its
    // own only after a clip path.
    WriteWithId(document, clip_path_id_.empty() ? "mask=\"url(#" : " mask=\"url(#", mask_id_, ")\"");
    // With "none" the picture is stretched to exactly this box; by default SVG would keep its
    // proportions.
    document << " x=\"" << x << "\" y=\"" << y << "\" width=\"" << width << "\" height=\"" << height
             << "\" preserveAspectRatio=\"none\"";
    if (transform)
        WriteTransform(document, "transform", *transform);
    if (opacity != 1)
        document << " opacity=\"" << opacity << "\"";
    if (blend_mode != BlendMode::Normal)
        document << " style=\"mix-blend-mode:" << vxsvgparser::BlendModeWords[size_t(blend_mode)] << "\"";
    document << " xlink:href=\"";
    if (png)
        document << "data:image/png;base64," << CVX_Base64Codec::Encode(*png);
    else
        document << href;
    document << "\"/>\n";
}

void SvgContainer::Write(CVX_SvgDocumentWriter& document) const
{
    document << "<" << tag_;
    if (tag_ != "defs") {
        // Each attribute leaves its quote open and the next one closes it, or the last line does.
        // Id "a" with clip path "CLIP1" gives id="a" clip-path="url(#CLIP1)".
        WriteXmlEscaped(document << " id=\"", id);
        WriteWithId(document, "\" clip-path=\"url(#", clip_path_id_, ")");
        WriteWithId(document, "\" mask=\"url(#", mask_id_, ")");
        document << "\"";
    }
    document << ">\n";
    // The order of adding is also the order of painting in SVG: later children lie on top.
    for (const auto& child : children_)
        child->Write(document);
    document << "</" << tag_ << ">\n";
}

CVX_SvgClipPath::CVX_SvgClipPath() : SvgContainer("clipPath")
{
    // The counter is atomic, so clip paths made on several threads get different ids. The id is
    // set here because SetClipPath copies it; a later change doesn't reach elements that already
    // refer to it.
    static std::atomic<uint32_t> last_number = 0;
    id = Format(L"CLIP%d", ++last_number);
}

CVX_SvgMask::CVX_SvgMask() : SvgContainer("mask")
{
    static std::atomic<uint32_t> last_number = 0;
    id = Format(L"MASK%d", ++last_number);
}

} // namespace svgtk

// The document

bool CVX_SvgDocumentWriter::Write(const CVX_FilePath& file, const svgtk::CVX_SvgHeader& header)
{
    // A document that is still open is finished and committed first, not dropped.
    if (file_.IsOpen())
        Close();
    // Numbers start again with each file, so gradients have to be added after this call; earlier
    // ones could share an id with new ones.
    last_gradient_ = 0;
    if (file.IsEmpty() || !file_.Open(file.GetPath()))
        return false;

    *this << "<?xml version=\"1.0\" encoding=\"UTF-8\" ?>\n";
    if (!comment.empty())
        *this << "<!-- " << comment << " -->\n";
    *this << "<!DOCTYPE svg PUBLIC \"-//W3C//DTD SVG 1.1//EN\" \"http://www.w3.org/Graphics/SVG/1.1/DTD/svg11.dtd\">\n"
          << "<svg version=\"1.1\" xmlns=\"http://www.w3.org/2000/svg\" xmlns:xlink=\"http://www.w3.org/1999/xlink\"";
    for (const std::wstring& attribute : root_attributes)
        *this << " " << attribute;

    const auto write_length = [&](const char* name, double value) {
        *this << " " << name << "=\"" << value << header.units << "\"";
    };
    // A size of 0 is left out, since SVG would draw nothing at it. The view box is written in
    // either case: a width of 2 in at a scale of 72 gives width="2in" and a view box 144 wide.
    if (header.has_place) {
        write_length("x", header.x);
        write_length("y", header.y);
        if (header.width != 0)
            write_length("width", header.width);
        if (header.height != 0)
            write_length("height", header.height);
    }
    *this << " viewBox=\"0 0 " << header.width * header.scale << " " << header.height * header.scale
          << "\" xml:space=\"preserve\">\n";
    // True means that the file was opened. The results of single writes aren't looked at here, so
    // callers must check Close.
    return true;
}

bool CVX_SvgDocumentWriter::Close()
{
    // The end tag has to go out before the commit. With no open file the first test already gives
    // false and nothing is written.
    return file_.IsOpen() && (*this << "\n</svg>", file_.Commit());
}

CVX_SvgDocumentWriter& CVX_SvgDocumentWriter::operator<<(std::string_view utf8)
{
    file_.Write(utf8);
    return *this;
}

CVX_SvgDocumentWriter& CVX_SvgDocumentWriter::operator<<(std::wstring_view text)
{
    return *this << ToUtf8(text);
}

CVX_SvgDocumentWriter& CVX_SvgDocumentWriter::operator<<(double number)
{
    // std::to_chars ignores the locale, so the decimal sign is a point everywhere. 0.1 + 0.2 gives
    // "0.3" and 1234567 gives "1.23457e+06"; even "-1.23457e-308" fits the buffer easily.
    char text[32];
    return *this << std::string_view(text,
                                     std::to_chars(text, std::end(text), number, std::chars_format::general, 6).ptr);
}

CVX_SvgDocumentWriter& CVX_SvgDocumentWriter::operator<<(int number)
{
    // Through the overload for doubles an integer would be cut to six digits; here 1234567 stays
    // whole.
    return *this << std::to_string(number);
}

// Characters whose lowest byte isn't one of ASCII become references. Those that no XML file may hold are left out.
void WriteXmlEscaped(CVX_SvgDocumentWriter& document, std::wstring_view text)
{
    for (const wchar_t character : text) {
        const bool is_line_end = character == L'\n' || character == L'\r';
        const bool is_forbidden = (character < L' ' && !is_line_end && character != L'\t') ||
                                  (character >= 0xD800 && character < 0xE000) || character == 0xFFFE ||
                                  character == 0xFFFF || character > 0x10FFFF;
        // Only ASCII is looked up, as the cast cuts off the higher bits: U+0126 would turn into
        // 0x26, an ampersand.
        const std::string_view entity = character < 0x80 ? EntityOf(static_cast<char>(character)) : "";
        // This comes before the references, since XML 1.0 doesn't allow these characters as
        // references either.
        if (is_forbidden)
            continue;
        // A plain line end in an attribute would be read back as a space, so it goes out as
        // "&#x0a;". U+00E9 becomes "&#xe9;", while U+0416, whose lowest byte is 0x16, is written
        // as UTF-8.
        if (is_line_end || character & 0x80)
            document << Format(L"&#x%02x;", static_cast<uint32_t>(character));
        else if (!entity.empty())
            document << entity;
        else
            document << std::wstring_view(&character, 1);
    }
}
