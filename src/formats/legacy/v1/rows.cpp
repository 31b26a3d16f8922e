/*
 * Reads rows of letters and shapes and converts each row into a group of shapes. A row lines its
 * members up, is resized as a whole and then gives them their own sizes and places back; the
 * widths it passes through meanwhile decide where each member's turn is centred. On conversion, a
 * point goes through the matrix of its object and then that of the row.
 */
#include "formats/legacy/v1/rows.h"

#include "document/objects/group.h"
#include "formats/legacy/outlines.h"
#include "formats/native/elements.h"

namespace {

constexpr double ModelUnits = 56; // in an inch
constexpr const wchar_t* Styles[] = {L"normal", L"shadow", L"blackout", L"shadow_blackout", L"mixed"};

// Limited, so that no product of them is infinite
double ReadLength(const CVX_XmlElement& element, const char* name, double fallback)
{
    constexpr double Longest = 1e7;
    return std::clamp(ReadDouble(element, name).value_or(fallback), -Longest, Longest);
}

CVX_CricutContour ReadContour(const CVX_XmlElement& element)
{
    CVX_CricutContour contour;
    ReadAttribute(element, "t", contour.role, RoleLetters);
    // The box in the file is only where it starts: AddPoint widens it where points lie outside.
    ReadNumber(element, "xmin", contour.box.left);
    ReadNumber(element, "xmax", contour.box.right);
    ReadNumber(element, "ymin", contour.box.top);
    ReadNumber(element, "ymax", contour.box.bottom);
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (!child.IsNamed("pt"))
            continue;
        auto kind = CVX_CricutPoint::LINE_POINT;
        ReadAttribute(child, "t", kind, PointKindLetters);
        contour.AddPoint({ReadLength(child, "x", 0), ReadLength(child, "y", 0)}, kind);
    }
    return contour;
}

void DropInnerContours(CricutContours& contours)
{
    std::erase_if(contours, [](const CVX_CricutContour& contour) { return contour.role == NestingRole::Inner; });
}

CVX_Matrix3x3 TurnClockwise(Point center, double angle)
{
    return TurnAbout(center, -angle, -angle);
}

} // namespace

Placement ReadPlacement(const CVX_XmlElement& element)
{
    // A missing width or height is one inch. The angle keeps its sign: -450 becomes -90.
    return {.x = ReadLength(element, "x", 0),
            .y = ReadLength(element, "y", 0),
            .w = ReadLength(element, "w", 1),
            .h = ReadLength(element, "h", 1),
            .angle = std::fmod(ReadDouble(element, "angle").value_or(0), 360),
            .flip = ReadFlag(element, "flip").value_or(false),
            .keep_aspect_ratio = ReadFlag(element, "keep_aspect_ratio").value_or(false)};
}

double ReadEmLength(const CVX_XmlElement& element, const char* name)
{
    constexpr double Shortest = 1e-3;
    const double length = ReadLength(element, name, 0);
    // A missing, negative or tiny length gives 1024 too, so callers can divide by the result.
    return length >= Shortest ? length : EmSize;
}

// Letters and shapes

bool CVX_CricutObject::ReadXml(const CVX_XmlElement& element)
{
    const bool is_glyph = element.IsNamed("glyph");
    if (!is_glyph && !element.IsNamed("shape") && !element.IsNamed("shape_svg"))
        return false;
    place = ReadPlacement(element);
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("outlines"))
            ReadOutlines(child);
    }
    // Needs the outlines read first, as the size of a shape is their em. The width of a letter
    // spans its advance, and its height always 1024.
    natural_size_ = is_glyph ? Point{ReadEmLength(element, "advance_width"), EmSize} : Point{em_width_, em_height_};
    center_ = natural_size_ / 2;
    if (!is_glyph) // further out for a shape that is wider than high
        center_ = center_ * (std::max(em_width_, em_height_) / em_height_);

    auto style = ObjectStyle::Normal;
    ReadAttribute(element, "style", style, Styles);
    // The shadow is 3 percent of the em if the file doesn't say, and 10 at most.
    ApplyStyle(style, std::clamp(ReadDouble(element, "shadow_size").value_or(3), 0.0, 10.0));
    return true;
}

void CVX_CricutObject::ReadOutlines(const CVX_XmlElement& element)
{
    em_width_ = ReadEmLength(element, "emw");
    em_height_ = ReadEmLength(element, "emh");
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("path"))
            contours_.push_back(ReadContour(child));
    }
}

// A shadow takes the place of the outline; a blackout has no holes.
void CVX_CricutObject::ApplyStyle(ObjectStyle style, double shadow_size)
{
    // Holes have to go before the shadow is built, while the contours still have the roles from
    // the file. BuildShadow returns outer ones only, so its holes must be found by their boxes
    // before they can be dropped.
    if (style == ObjectStyle::ShadowBlackout)
        DropInnerContours(contours_);
    if (style == ObjectStyle::Shadow || style == ObjectStyle::ShadowBlackout)
        contours_ = BuildShadow(contours_, em_height_, shadow_size);
    if (IsBlackout(style)) {
        ClassifyContours(contours_);
        DropInnerContours(contours_);
    }
}

void CVX_CricutObject::SetWidth(double width)
{
    // Sizes that aren't positive are ignored, and one that doesn't change leaves the height alone.
    // With a natural size of 512 by 1024 and the ratio kept, a width of 2 makes the height 4.
    if (width > 0 && std::exchange(place.w, width) != width && place.keep_aspect_ratio)
        place.h = width * natural_size_.y / natural_size_.x;
}

void CVX_CricutObject::SetHeight(double height)
{
    if (height > 0 && std::exchange(place.h, height) != height && place.keep_aspect_ratio)
        place.w = height * natural_size_.x / natural_size_.y;
}

// From the units of the outline to those of the model, within the row
CVX_Matrix3x3 CVX_CricutObject::GetMatrix() const
{
    CVX_Matrix3x3 matrix;
    // Mirrored within the natural width, so that 0 and the right edge change places. This comes
    // before the turn, which is therefore not mirrored.
    if (place.flip)
        matrix = {-1, 0, 0, 0, 1, 0, natural_size_.x, 0, 1};
    // A width of 2 inches over 1024 units gives 2 * 56 / 1024 = 0.109375. The centre is scaled
    // likewise, since the turn follows the scaling.
    const Point scale = {place.w * ModelUnits / natural_size_.x, place.h * ModelUnits / natural_size_.y};
    matrix.Scale(scale.x, scale.y);
    matrix.Concat(TurnClockwise({center_.x * scale.x, center_.y * scale.y}, place.angle));
    matrix.Concat(Translation(Point{place.x, place.y} * ModelUnits));
    return matrix;
}

void CVX_CricutObject::ConvertToDocument(CVX_VornObject& target, const CVX_Matrix3x3& row_matrix) const
{
    const CVX_Matrix3x3 matrix = CVX_Matrix3x3::Product(GetMatrix(), row_matrix);
    auto shape = std::make_unique<CVX_VornObjectShape>();
    for (const CVX_CricutContour& contour : contours_) {
        contour.AddTo(shape->Path(), matrix);
        shape->Path().EndSubpath(Ending::Close);
    }
    target.AddChild(std::move(shape));
}

// Rows

// The members take the row's size, and get their own back then: where that is impossible, the row's stays with them.
bool CVX_CricutObjectGroup::ReadXml(const CVX_XmlElement& element)
{
    const Placement read = place_ = ReadPlacement(element);
    // The row starts empty, and its width grows with the members: two that are 2 and 3 wide stand
    // at 0 and 2 in a row of 5. What the file says of its size is applied after that.
    place_.w = 0;
    place_.h = 1;
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        Member member;
        if (!member.object.ReadXml(child))
            continue;
        member.read = member.object.place;
        member.object.place.x = place_.w;
        member.object.place.flip |= read.flip; // one that is mirrored already stays as it is
        place_.w += member.read.w;
        members_.push_back(std::move(member));
    }
    // GrowWidth divides by the number of members, so an empty row must not get there.
    if (members_.empty())
        return false;
    SetSize(read.w, read.h);
    RestoreMembers();
    return true;
}

void CVX_CricutObjectGroup::SetSize(double width, double height)
{
    // With the ratio kept, a row of 5 by 1 that is set to 10 by 4 first becomes 10 by 2. The
    // reference is then taken anew, and the height of 4 makes the width 20: the height has the
    // last word.
    Point reference = {place_.w, place_.h};
    if (width > 0) {
        GrowWidth(width - place_.w);
        if (place_.keep_aspect_ratio)
            GrowHeight(place_.w * reference.y / reference.x - place_.h);
        reference = {place_.w, place_.h};
    }
    if (height > 0) {
        GrowHeight(height - place_.h);
        if (place_.keep_aspect_ratio)
            GrowWidth(place_.h * reference.x / reference.y - place_.w);
    }
}

static bool CanGrow(double length, double distance)
{
    constexpr double Longest = 1e12;
    // Keeps lengths positive and finite. A distance that is no number fails both comparisons and
    // is refused too.
    return length + distance > 0 && length + distance < Longest;
}

void CVX_CricutObjectGroup::GrowWidth(double distance)
{
    if (!CanGrow(place_.w, distance))
        return;
    const double share = distance / static_cast<double>(members_.size());
    double shift = 0;
    // Summed up anew, since a member that is too narrow to shrink by its share keeps its width.
    place_.w = 0;
    for (Member& member : members_) {
        Placement& place = member.object.place;
        if (CanGrow(place.w, share))
            place.w += share;
        // The first member stays, the second moves by one share, the third by two. Members of 2
        // and 3 that grow by 2 in all become 3 and 4 wide, and the second moves from 2 to 3.
        place.x += std::exchange(shift, shift + share);
        place_.w += place.w;
    }
}

void CVX_CricutObjectGroup::GrowHeight(double distance)
{
    if (!CanGrow(place_.h, distance))
        return;
    place_.h += distance;
    // Members stand side by side, so each takes the whole distance instead of a share.
    for (Member& member : members_) {
        if (CanGrow(member.object.place.h, distance))
            member.object.place.h += distance;
    }
}

void CVX_CricutObjectGroup::RestoreMembers()
{
    const double turned_width = place_.w;
    for (Member& member : members_) {
        Placement& place = member.object.place;
        // A copy, because the setters below change the place through the reference.
        const Placement before = place;
        member.object.SetWidth(member.read.w);
        // Set after the width, so if the ratio is kept, the width follows the height in the end.
        member.object.SetHeight(member.read.h);
        place.x = member.read.x;
        place.y = std::clamp(member.read.y, -place_.h, place_.h);
        place_.w += place.w - before.w;
        const bool changed = place.x != before.x || place.y != before.y || place.w != before.w || place.h != before.h;
        // In a row of 7 whose members shrink from 3 and 4 to 2 and 3, the first gets a row width
        // of 6 and the second 5. One that changes nothing gets the 7 from before.
        member.row_width = changed ? place_.w : turned_width;
    }
}

void CVX_CricutObjectGroup::ConvertToDocument(CVX_VornObject& target) const
{
    auto group = std::make_unique<CVX_VornObjectGroup>();
    for (const Member& member : members_) {
        // Half of the row's size in model units is its middle: a width of 6 and a height of 2 give
        // (168, 56). The turn comes before the move to the row's place.
        CVX_Matrix3x3 matrix = TurnClockwise(Point{member.row_width, place_.h} * (ModelUnits / 2), place_.angle);
        matrix.Concat(Translation(Point{place_.x, place_.y} * ModelUnits));
        member.object.ConvertToDocument(*group, matrix);
    }
    target.AddChild(std::move(group));
}
