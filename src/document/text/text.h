// Texts: groups of letters, with what belongs to the whole text and the caret.
#pragma once

#include "document/text/glyph.h"
#include "document/text/text_justification.h"

class CVX_UndoRecorder;

inline double DefaultArchRadius = 3; // of new arched texts, in inches
inline ArchPlacement DefaultArchPlacement = ArchPlacement::Outside;

// Horizontal text. The other layouts derive from it.
//
// Letters stay where they are until something changes; then the text is laid out again from what its letters know, in
// the place, the angle and the scale that they show it has.
class CVX_VornObjectGroupText : public CVX_VornObjectGroup {
public:
    CVX_VornObjectGroupText() : CVX_VornObjectGroupText(TextLayout::Horizontal) {}
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectGroupText>(); }
    static std::unique_ptr<CVX_VornObjectGroupText> Create(TextLayout layout); // with the defaults for new texts

    TextLayout GetLayoutKind() const { return layout_kind_; }
    bool GetString(std::wstring& text) const; // a line break is a line feed; false without letters

    // Letters, in the order in which they are read. They replace those between the ends of the caret, which stands
    // behind them afterwards. Letters of documents stay where they are; all others are laid out.
    bool InsertGlyph(ObjectPtr glyph);
    bool InsertGlyphAtCaret(ObjectPtr glyph, CVX_UndoRecorder* undo); // always laid out
    bool InsertChild(ObjectPtr&& child, int index) override;
    enum class Delete { Before = 1, After = 2 };             // the caret, when nothing is chosen
    int DeleteAtCaret(Delete which, CVX_UndoRecorder* undo); // how many letters

    // The caret: between two letters, and how far the chosen letters reach from there. -1 when there is none.
    int GetCaret() const;
    int GetAnchor() const;
    void SetCaret(int index);
    void SelectAll();
    void SelectAllGlyphs(); // and starts editing
    void MoveCaret(int step);
    void MoveCaretUp(bool to_start);
    void MoveCaretDown(bool to_end);
    CVX_VornObjectGlyph* PlaceCaretAt(double x,
                                      double y); // and starts editing; none, and no change, beside the letters
    void SelectToPoint(double x, double y);
    void GetCaretLine(double& x1, double& y1, double& x2, double& y2) const; // in internal units
    void GetCaretAttributes(CVX_GlyphAttributes& attributes) const;          // unchanged by an empty text
    void DrawSelectionHighlight(CVX_GraphicsContext& context) const;
    bool editing = false; // only then chosen letters are highlighted

    // Attributes of all letters, or of the chosen ones. False when nothing changed, and for values that can't be.
    bool SetFont(const CVX_VornFont& font, bool whole);
    bool SetSize(double size, bool whole);
    bool SetSizing(TextSizing sizing, double size, bool whole);
    bool SetCharWidth(double width, bool whole);
    bool SetTracking(double tracking, bool whole);
    bool SetVerticalOffset(double offset, bool whole);
    bool SetRotateType(RotateType type, bool whole);
    bool SetRotateAngle(double angle, bool whole);
    bool SetSkewAngle(double angle, bool whole);

    // Attributes of the text
    bool SetLeading(double leading);
    bool SetAlignment(LineAlignment alignment);
    const CVX_VornTextJustification& GetJustification() const { return justification_; }
    void SetJustification(const CVX_VornTextJustification& settings);
    void RelinkFonts(const CVX_FontSubstitutes& substitutes) override;

    // What documents store. Setting it has no effects; the next layout uses it.
    LineAlignment alignment = LineAlignment::Left;
    double line_spacing = 0; // more than the fonts ask for, in inches

    void Layout();

protected:
    explicit CVX_VornObjectGroupText(TextLayout layout);

private:
    const TextLayout layout_kind_;
    CVX_VornTextJustification justification_;
};

// Upright letters from top to bottom; each line break starts a new column to the right.
class CVX_VornObjectGroupTextVertical : public CVX_VornObjectGroupText {
public:
    CVX_VornObjectGroupTextVertical() : CVX_VornObjectGroupText(TextLayout::Vertical) {}
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectGroupTextVertical>(); }
};

// Lines bent along a circle, with the letters turned.
class CVX_VornObjectGroupTextArch : public CVX_VornObjectGroupText {
public:
    explicit CVX_VornObjectGroupTextArch(double radius = 2, ArchPlacement placement = ArchPlacement::Outside);
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectGroupTextArch>(); }

    // Whoever sets several of them lays out once, afterwards. False for values that can't be.
    bool SetRadius(double radius, bool lay_out);
    bool SetAngle(int32_t degrees, bool lay_out);
    bool SetPlacement(ArchPlacement placement, bool lay_out);

    // What documents store
    double radius = 2; // in inches
    int32_t angle = 0; // where the text starts, in degrees
    ArchPlacement placement = ArchPlacement::Outside;
};

// Along the guide of another shape, which lies beside the text in a CVX_VornObjectGroupPath.
class CVX_VornObjectGroupTextPath : public CVX_VornObjectGroupText {
public:
    CVX_VornObjectGroupTextPath() : CVX_VornObjectGroupText(TextLayout::OnPath) {}
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectGroupTextPath>(); }

    void RelayoutOnPath() override { Layout(); }

    // Along the guide, in internal units. False for negative values and without a guide.
    bool SetStartOffset(double offset);
    double GetStartOffset() const;
};
