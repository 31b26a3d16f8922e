// One letter of a text: an outline like any shape's, and what it takes to lay the text out again without the font.
#pragma once

#include "document/objects/group.h"
#include "document/objects/hilite_box.h"
#include "document/text/font.h"
#include "document/text/text_types.h"

struct CVX_GlyphAttributes;

// What documents store of a letter, beside what they store of every object. Setting it has no effects; the next layout
// uses it.
struct GlyphData {
    uint16_t character = 0;                          // 10 is a line break
    int32_t line = 1;                                // from 1
    TextLayout layout_kind = TextLayout::Horizontal; // of the text
    CVX_VornFont font;

    // In units of the font, upwards but for the descent
    double em = 1024;
    double ascent = 0, descent = 0, leading = 0;
    double left_bearing = 0, right_bearing = 0, advance_width = 0;
    Bounds em_bounds; // of the outline; its top is the smallest y

    double size = 1;               // in inches
    double tracking = 0;           // as a part of the size
    double vertical_offset = 0;    // in inches, upwards
    double char_width = 1;         // as a factor
    double rotation = 0, skew = 0; // in degrees: how far the letter is turned on its line
    TextSizing sizing = TextSizing::Em;

    double justx = 0, justy = 0;            // how far the letter was moved to align its line, in inches
    double fixsx = 1, fixsy = 1, fixty = 0; // factors and offset of the sizing, and of justified lines

    CVX_Matrix3x3 outline_matrix; // see below
    CVX_Matrix3x3 arc_matrix;     // of bent lines: from the straight line to the bent one
};

// Between the font and the page stand:
//   outline_matrix   from the units of the font to the untransformed points of the path
//   the own turn     about the middle of the letter's cell
//   GetMatrix()      from there to the text's coordinates, where the letter stands upright on its line
//   the matrices of the text and of what it lies in
// so that a letter can be laid out again wherever its text was moved, turned, mirrored or baked to.
class CVX_VornObjectGlyph : public CVX_VornObject, public GlyphData {
public:
    static constexpr uint16_t LineBreak = 10;

    CVX_VornObjectGlyph(); // without a character, and with a font without a name
    CVX_VornObjectGlyph(wchar_t code, const CVX_VornFont& face, double height);
    CVX_VornObjectGlyph(wchar_t code, TextLayout layout, const CVX_GlyphAttributes& attributes);
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectGlyph>(); }

    // The outline and the metrics from the font. False when it lacks the character: the outline stays then. The letter
    // has no place until its text is laid out.
    bool LoadOutline(const CVX_GlyphAttributes* attributes = nullptr);
    std::unique_ptr<CVX_VornObjectShape> ToShape() const; // as it is shown

    void SetAttributes(const CVX_GlyphAttributes& attributes);
    void GetAttributes(CVX_GlyphAttributes& attributes) const;  // leaves what belongs to the text
    CVX_Matrix3x3 GetOutlineScale() const;                      // the outline matrix of a letter that no one moved
    double GetBakedScale() const;                               // of its points, until the next layout
    double GetAdvance() const;                                  // to the next letter on the line, in inches
    CVX_Matrix3x3 GetStretch(const CVX_Matrix3x3& place) const; // of the upright letter there; see StretchOf

    // For documents whose points don't follow from the font by the matrices that they store. Once all of that was read.
    void FitOutlineMatrix();

    // The letter's cell, as it stands now. Made when it is asked for.
    CVX_VornObjectHiliteBox& GetHiliteBox() const;

    void SetMatrix(const CVX_Matrix3x3& matrix, TransformFlags flags) override;
    // The letter's own turn, about the middle of its cell. The same angles once more change nothing.
    void RotateAboutPivot(double angle_x, double angle_y, TransformFlags flags) override;
    void ApplyPageOffset(double dx, double dy, double height, bool flip_y) override;
    void CollectFonts(CVX_VornFontLibrary& fonts, bool recurse) override;

protected:
    void CopyOwnFields(const CVX_VornObject& source, CloneFlags flags) override;
    void MapPaths(const CVX_Matrix3x3& matrix) override;
    void OnMatrixReset(const CVX_Matrix3x3& baked, bool committed) override;

private:
    friend class CVX_VornObjectGroupText;

    // For the layout, in internal units
    double Advance() const;
    double LineHeight() const;
    double CellHeight() const;
    Point CellCenter() const; // in units of the font
    void AcceptData();
    void ApplySizing();
    void Place(const CVX_Matrix3x3& bend, const CVX_Matrix3x3& place);
    void RenewShadow();
    void TakeAsOriginal(const CVX_Matrix3x3& change, bool mirrors_turn);
    void MirrorTurn();
    CVX_Matrix3x3 GetOwnTurn(const CVX_Matrix3x3& place) const;

    CVX_Matrix3x3 own_turn_;    // goes before the object's matrix
    CVX_Matrix3x3 shown_;       // what the points were mapped through last, but for the own turn
    bool placed_ = false;       // by a document or a layout
    double capital_factor_ = 0; // the em over the height of a capital; 0 while it is unknown
    struct Pen {                // where the last layout put the letter on its straight line
        double along = 0, across = 0;
        double line_above = 0; // where that one lies
        double tallest = 0;    // of the heights of the line up to here
    } pen_;
    mutable std::unique_ptr<CVX_VornObjectHiliteBox> hilite_box_;
};
