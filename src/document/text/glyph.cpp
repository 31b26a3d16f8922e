#include "document/text/glyph.h"

#include "document/text/font_cache.h"
#include "document/text/font_library.h"
#include "document/text/glyph_attributes.h"

static constexpr double K = InternalUnitsFactor;

CVX_VornObjectGlyph::CVX_VornObjectGlyph() : CVX_VornObject(CVX_VornObjectType::Glyph)
{
    SetFillRule(FillRule::Winding); // letters of many fonts overlap themselves
}

CVX_VornObjectGlyph::CVX_VornObjectGlyph(wchar_t code, const CVX_VornFont& face, double height) : CVX_VornObjectGlyph()
{
    character = code > UINT16_MAX ? 0 : static_cast<uint16_t>(code); // no font has 0, documents nothing above
    font = face;
    size = height;
}

CVX_VornObjectGlyph::CVX_VornObjectGlyph(wchar_t code, TextLayout layout, const CVX_GlyphAttributes& attributes)
    : CVX_VornObjectGlyph(code, attributes.font, attributes.size)
{
    layout_kind = layout;
    SetAttributes(attributes);
}

void CVX_VornObjectGlyph::CopyOwnFields(const CVX_VornObject& source, CloneFlags flags)
{
    const auto* other = dynamic_cast<const CVX_VornObjectGlyph*>(&source);
    if (!other || !(flags & CloneGeometry))
        return;
    static_cast<GlyphData&>(*this) = *other;
    own_turn_ = other->own_turn_;
    shown_ = other->shown_;
    placed_ = other->placed_;
    capital_factor_ = other->capital_factor_;
    pen_ = other->pen_;
}

// Attributes

void CVX_VornObjectGlyph::SetAttributes(const CVX_GlyphAttributes& attributes)
{
    font = attributes.font;
    size = attributes.size;
    tracking = attributes.tracking;
    vertical_offset = attributes.vertical_offset;
    char_width = attributes.char_width;
    rotation = attributes.rotate_angle;
    skew = attributes.rotate_type == RotateType::Skew ? attributes.skew_angle : rotation;
    SetRotateType(attributes.rotate_type);
    sizing = attributes.sizing;
}

void CVX_VornObjectGlyph::GetAttributes(CVX_GlyphAttributes& attributes) const
{
    attributes.font = font;
    attributes.size = size;
    attributes.tracking = tracking;
    attributes.vertical_offset = vertical_offset;
    attributes.char_width = char_width;
    attributes.rotate_angle = rotation;
    attributes.skew_angle = skew;
    attributes.rotate_type = GetRotateType();
    attributes.sizing = sizing;
}

void CVX_VornObjectGlyph::CollectFonts(CVX_VornFontLibrary& fonts, bool)
{
    fonts.AddFileFont(font);
}

// Whatever a document says, the letter can be laid out.
void CVX_VornObjectGlyph::AcceptData()
{
    const auto repair = [](double& value, double standard) {
        if (!(value > 0) || !std::isfinite(value))
            value = standard;
    };
    repair(size, 1);
    repair(char_width, 1);
    repair(em, 1024);
    if (rotation != skew) // else it is for angles to come
        SetRotateType(RotateType::Skew);
}

// The outline

bool CVX_VornObjectGlyph::LoadOutline(const CVX_GlyphAttributes* attributes)
{
    static const FontLetter no_outline;
    if (attributes)
        SetAttributes(*attributes);
    const OpenedFont opened = font.OpenFace();
    if (!opened)
        return false;
    const FontLetter* letter = character == LineBreak ? &no_outline : opened.GetLetter(character);
    if (!letter)
        return false;

    em = opened.face->em;
    ascent = opened.face->ascent;
    descent = opened.face->descent;
    leading = opened.face->leading;
    em_bounds = letter->outline.outlineBounds;
    advance_width = letter->advance_width;
    left_bearing = em_bounds.left;
    right_bearing = advance_width - em_bounds.right;
    capital_factor_ = opened.face->GetCapitalFactor();
    ApplySizing();

    outline_matrix = GetOutlineScale();
    arc_matrix = own_turn_ = shown_ = matrix_ = {};
    placed_ = false;
    Path().Clear();
    Path().AppendCopy(&letter->outline);
    Path().TransformBake(outline_matrix);
    RenewShadow();

    SetLibrary(font.GetFaceName().GetText());
    name = character > L' ' ? std::wstring(1, character) : std::wstring();
    return true;
}

std::unique_ptr<CVX_VornObjectShape> CVX_VornObjectGlyph::ToShape() const
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    shape->Path().AppendCopy(&Path(), BakePositions);
    return shape;
}

// Scales from the font's units to the real size: what is made from the original points counts on that.
CVX_Matrix3x3 CVX_VornObjectGlyph::GetOutlineScale() const
{
    const double scale = size * K / em;
    return {scale * char_width * fixsx, 0, 0, 0, -scale * fixsy, 0, 0, 0, 1};
}

double CVX_VornObjectGlyph::GetBakedScale() const
{
    const double scale = std::sqrt(std::abs(Determinant(outline_matrix) / Determinant(GetOutlineScale())));
    return std::isnormal(scale) && !IsIdentityMatrix(outline_matrix) ? scale : 1; // documents may lack the matrix
}

// Starts the factors anew, without what alignment and justification did.
void CVX_VornObjectGlyph::ApplySizing()
{
    justx = justy = fixty = 0;
    if (sizing != TextSizing::Em && capital_factor_ == 0) {
        const OpenedFont opened = font.OpenFace();
        const bool is_known = fixsy != 1 && (!opened || opened.is_substitute); // by the document, from the real font
        capital_factor_ = opened && !is_known ? opened.face->GetCapitalFactor() : fixsy;
    }
    fixsx = sizing == TextSizing::CapitalProportional ? capital_factor_ : 1;
    fixsy = sizing == TextSizing::Em ? 1 : capital_factor_;
}

void CVX_VornObjectGlyph::FitOutlineMatrix()
{
    const Bounds points = Path().GetOriginalBounds();
    if (em_bounds == Bounds() || points == Bounds())
        return;
    Bounds mapped = Bounds::Of(outline_matrix.Map({em_bounds.left, em_bounds.top}));
    for (const Point corner : {Point{em_bounds.right, em_bounds.top}, Point{em_bounds.left, em_bounds.bottom},
                               Point{em_bounds.right, em_bounds.bottom}})
        mapped.Include(outline_matrix.Map(corner));

    const double side = std::max(points.Width(), points.Height());
    const double tolerance = 0.02 * side;
    const bool agree = AreNear({mapped.left, mapped.top}, {points.left, points.top}, tolerance) &&
                       AreNear({mapped.right, mapped.bottom}, {points.right, points.bottom}, tolerance);
    const bool turns = outline_matrix.m01 != 0 || outline_matrix.m10 != 0; // the corners lie further out then
    const Bounds reach = Grown(mapped, tolerance);
    if (agree || (turns && reach.Contains(points) && side >= std::max(mapped.Width(), mapped.Height()) / 2))
        return;

    if (layout_kind == TextLayout::OnPath) // the stretch that is guessed here isn't that of the path
        arc_matrix = {};
    const double sx = em_bounds.Width() > 0 ? points.Width() / em_bounds.Width() : 1;
    const double sy = em_bounds.Height() > 0 ? points.Height() / em_bounds.Height() : 1;
    const bool upside_down = Determinant(GetMatrix()) > 0;
    outline_matrix = {sx, 0, 0, 0, upside_down ? -sy : sy, 0, points.left - sx * em_bounds.left, 0, 1};
    outline_matrix.m21 = upside_down ? points.bottom + sy * em_bounds.top : points.top - sy * em_bounds.top;
}

// Measures

double CVX_VornObjectGlyph::Advance() const
{
    return character == LineBreak ? 0 : (advance_width / em * char_width + tracking) * fixsx * size * K;
}

double CVX_VornObjectGlyph::LineHeight() const
{
    return (ascent + descent + leading) / em * fixsy * size * K;
}

double CVX_VornObjectGlyph::CellHeight() const
{
    return character == LineBreak ? 0 : ((ascent + descent) / em + tracking) * fixsy * size * K;
}

double CVX_VornObjectGlyph::GetAdvance() const
{
    return (layout_kind == TextLayout::Vertical ? CellHeight() : Advance()) / K;
}

Point CVX_VornObjectGlyph::CellCenter() const
{
    return {advance_width / 2, (ascent - descent) / 2};
}

CVX_VornObjectHiliteBox& CVX_VornObjectGlyph::GetHiliteBox() const
{
    if (!hilite_box_)
        hilite_box_ = std::make_unique<CVX_VornObjectHiliteBox>();
    hilite_box_->SetCell(advance_width, ascent, descent, outline_matrix);
    hilite_box_->SetMatrix(GetMatrix(), StoreMatrix);
    hilite_box_->SetMatrix(shown_, 0);
    double x = 0, y = 0;
    GetPivot(x, y);
    hilite_box_->SetPivot(x, y);
    return *hilite_box_;
}

// Placing

namespace {

// A skew has directions, which are those of the letter's line.
bool IsSkewedAlongLine(const CVX_VornObjectGlyph& glyph)
{
    return glyph.rotation != glyph.skew && glyph.layout_kind != TextLayout::OnPath;
}

// From where the layout puts letters to where this one is in that place: what the text has handed down to it
CVX_Matrix3x3 GetLineFrame(const CVX_VornObjectGlyph& glyph, const CVX_Matrix3x3& place)
{
    CVX_Matrix3x3 frame =
        InverseOf(CVX_Matrix3x3::Product(glyph.GetOutlineScale(), glyph.arc_matrix)).value_or(CVX_Matrix3x3());
    frame.Concat(CVX_Matrix3x3::Product(glyph.outline_matrix, place));
    return frame;
}

// In the text's coordinates, about the middle of the cell. The turns of letters go along with what their text hands
// down, but for a mirror, which negates the angles. With `is_turned` the place holds the turn already.
CVX_Matrix3x3 GetTurn(const CVX_VornObjectGlyph& glyph, Point cell_center, const CVX_Matrix3x3& place, bool is_turned)
{
    CVX_Matrix3x3 frame = glyph.rotation == glyph.skew ? glyph.GetStretch(place) : CVX_Matrix3x3();
    if (IsSkewedAlongLine(glyph)) {
        CVX_Matrix3x3 back;
        if (is_turned)
            back = InverseOf(TurnAbout({}, glyph.rotation, glyph.skew)).value_or(back);
        frame = GetLineFrame(glyph, place);
        if (Determinant(frame) * Determinant(back) < 0)
            back.Scale(1, -1);
        frame = CVX_Matrix3x3::Product(back, frame);
    }
    CVX_Matrix3x3 turn = InverseOf(frame).value_or(CVX_Matrix3x3());
    turn.Concat(TurnAbout(turn.Map(place.Map(glyph.outline_matrix.Map(cell_center))), glyph.rotation, glyph.skew));
    return CVX_Matrix3x3::Product(turn, frame);
}

} // namespace

CVX_Matrix3x3 CVX_VornObjectGlyph::GetStretch(const CVX_Matrix3x3& place) const
{
    const CVX_Matrix3x3 to_font = InverseOf(GetOutlineScale()).value_or(CVX_Matrix3x3());
    return StretchOf(CVX_Matrix3x3::Product(to_font, CVX_Matrix3x3::Product(outline_matrix, place)));
}

// The letter is put upright first and turned then.
CVX_Matrix3x3 CVX_VornObjectGlyph::GetOwnTurn(const CVX_Matrix3x3& place) const
{
    const std::optional<CVX_Matrix3x3> back = rotation != 0 || skew != 0 ? InverseOf(place) : std::nullopt;
    if (!back)
        return {};
    return CVX_Matrix3x3::Product(CVX_Matrix3x3::Product(place, GetTurn(*this, CellCenter(), place, false)), *back);
}

void CVX_VornObjectGlyph::SetMatrix(const CVX_Matrix3x3& matrix, TransformFlags flags)
{
    placed_ = true;
    own_turn_ = GetOwnTurn(matrix);
    const Point pivot = matrix.Map(outline_matrix.Map(CellCenter())) / K;
    SetPivot(pivot.x, pivot.y);
    CVX_VornObject::SetMatrix(matrix, flags);
}

void CVX_VornObjectGlyph::RotateAboutPivot(double angle_x, double angle_y, TransformFlags)
{
    if (angle_x == rotation && angle_y == skew)
        return;
    rotation = angle_x;
    skew = angle_y;
    own_turn_ = GetOwnTurn(GetMatrix());
    SetEditStateRecursive(EditState::Turned);
    RefreshGeometry(0);
    MarkModified();
}

void CVX_VornObjectGlyph::MapPaths(const CVX_Matrix3x3& matrix)
{
    shown_ = matrix;
    CVX_VornObject::MapPaths(CVX_Matrix3x3::Product(own_turn_, matrix));
}

// The last digits depend on how often a text and its path were laid out and read. Without them, a letter that comes
// back to a place has the same numbers as before.
static CVX_Matrix3x3 WithoutLastDigits(CVX_Matrix3x3 matrix)
{
    constexpr double StepsOfScales = 0x1p40, StepsOfPlaces = 0x1p30;
    for (double* cell : {&matrix.m00, &matrix.m01, &matrix.m10, &matrix.m11})
        *cell = std::round(*cell * StepsOfScales) / StepsOfScales;
    for (double* cell : {&matrix.m20, &matrix.m21})
        *cell = std::round(*cell * StepsOfPlaces) / StepsOfPlaces;
    return matrix;
}

// Puts the letter where the layout wants it, in the size that it has now. What stands right already isn't touched.
void CVX_VornObjectGlyph::Place(const CVX_Matrix3x3& exact_bend, const CVX_Matrix3x3& exact_place)
{
    const CVX_Matrix3x3 bend = WithoutLastDigits(exact_bend), place = WithoutLastDigits(exact_place);
    const CVX_Matrix3x3 scale = GetOutlineScale();
    const std::optional<CVX_Matrix3x3> back = outline_matrix == scale ? std::nullopt : InverseOf(outline_matrix);
    arc_matrix = bend;
    if (back) { // edited nodes keep their places in the letter
        const CVX_Matrix3x3 resize = CVX_Matrix3x3::Product(*back, scale);
        for (const auto& contour : Path().Subpaths()) {
            for (CVX_VornPathPoint* point : contour->Points())
                point->SetOrigin(resize.Map(point->Origin()));
        }
        outline_matrix = scale;
    } else if (placed_ && place == GetMatrix() && GetOwnTurn(place) == own_turn_) {
        return;
    }
    if (back || !placed_ || GetOwnTurn(place) != own_turn_)
        SetEditStateRecursive(EditState::Resized); // a lattice can't just move along
    em_width = em_height = size / em;
    SetMatrix(place, StoreMatrix);
    if (back)
        RenewShadow();
    if (GetGeneratedChild())
        RebuildEffects();
}

void CVX_VornObjectGlyph::RenewShadow()
{
    if (HasShadowStyle(*this))
        RebuildShadow();
}

// Baking

// The points went through the change for good, and nothing else is applied to them. They look the same afterwards, and
// the upright letter is still known.
void CVX_VornObjectGlyph::TakeAsOriginal(const CVX_Matrix3x3& change, bool mirrors_turn)
{
    outline_matrix.Concat(change);
    if (mirrors_turn) {
        rotation = 0 - rotation;
        skew = 0 - skew;
    }
    matrix_ = own_turn_ = {};
    if (rotation != 0 || skew != 0) {
        const CVX_Matrix3x3 turn = GetTurn(*this, CellCenter(), {}, true);
        if (const std::optional<CVX_Matrix3x3> upright = InverseOf(turn)) {
            matrix_ = *upright;
            own_turn_ = turn;
        }
    }
    shown_ = matrix_;
}

void CVX_VornObjectGlyph::OnMatrixReset(const CVX_Matrix3x3&, bool committed)
{
    if (!committed) {
        own_turn_ = GetOwnTurn(GetMatrix());
        return;
    }
    // The angles follow the turn as it is seen. They allow for a mirror in the letter's own matrix already.
    const CVX_Matrix3x3 change = CVX_Matrix3x3::Product(own_turn_, shown_);
    if (IsSkewedAlongLine(*this)) {
        const CVX_Matrix3x3 frame = GetLineFrame(*this, {}), stated = TurnAbout({}, rotation, skew);
        const CVX_Matrix3x3 on_line =
            CVX_Matrix3x3::Product(CVX_Matrix3x3::Product(frame, own_turn_), InverseOf(frame).value_or(frame));
        const bool is_negated = on_line.m01 * stated.m01 + on_line.m10 * stated.m10 < 0;
        return TakeAsOriginal(change, is_negated != (Determinant(frame) * Determinant(shown_) < 0));
    }
    const CVX_Matrix3x3 seen = CVX_Matrix3x3::Product(InverseOf(shown_).value_or(CVX_Matrix3x3()), change);
    const auto sense = [](const CVX_Matrix3x3& turn) { return turn.m01 - turn.m10; };
    TakeAsOriginal(change, sense(seen) * sense(TurnAbout({}, rotation, skew)) < 0);
}

void CVX_VornObjectGlyph::ApplyPageOffset(double dx, double dy, double height, bool flip_y)
{
    CVX_VornObject::ApplyPageOffset(dx, dy, height, flip_y);
    TakeAsOriginal({1, 0, 0, 0, flip_y ? -1.0 : 1, 0, -dx, flip_y ? height + dy : -dy, 1}, flip_y);
}

// The letter was mirrored together with its place.
void CVX_VornObjectGlyph::MirrorTurn()
{
    rotation = 0 - rotation;
    skew = 0 - skew;
    own_turn_ = GetOwnTurn(GetMatrix());
}
