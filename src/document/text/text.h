// Texts: groups of letters, with what belongs to the whole text and the caret.
#pragma once

#include "document/text/glyph.h"
#include "document/text/text_justification.h"

#include <algorithm>
#include <optional>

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
    std::wstring GetString() const; // with a line feed for each line break

    // Letters, in the order in which they are read. They replace the chosen ones, and the caret stands behind them
    // then. InsertGlyph leaves those that have a place, as they come from documents, exactly there.
    bool InsertGlyph(ObjectPtr glyph);
    bool InsertGlyphAtCaret(ObjectPtr glyph, CVX_UndoRecorder* undo);
    bool InsertChild(ObjectPtr&& child, int index) override; // without the caret
    enum class Delete { Before = 1, After = 2 };             // the caret, when no letters are chosen
    int DeleteAtCaret(Delete which, CVX_UndoRecorder* undo); // how many letters

    // The caret stands between two letters; those from there to the anchor are chosen. Both are -1 without a caret.
    int GetCaret() const;
    int GetAnchor() const;
    void SetCaret(int index);
    void SetAnchor(int index) { anchor_ = std::clamp(index, 0, GetCount()); }
    void SelectAll();
    void SelectAllGlyphs(); // and starts editing
    void MoveCaret(int step);
    void MoveCaretUp(bool to_start);
    void MoveCaretDown(bool to_end);
    void MoveCaretInLine(bool to_end);
    bool editing = false; // only then chosen letters are shown as such

    // The caret on the page. Points are in user units, lines in internal units. Placing it starts editing, beside
    // the letter that is nearest; an empty text has none, and nothing changes.
    CVX_VornObjectGlyph* PlaceCaretAt(double x, double y);
    bool IsBesideCell(double x, double y) const; // or on it: the caret stands behind the last letter, out of all bounds
    void SelectToPoint(double x, double y);
    std::pair<Point, Point> GetCaretLine();
    void DrawSelectionHighlight(CVX_GraphicsContext& context) const;

    // Attributes of all letters, or of the chosen ones. False when nothing changes, and for values that can't be. The
    // recorder hears of changes before they happen.
    void GetCaretAttributes(CVX_GlyphAttributes& attributes) const; // of an empty text the alignment
    const CVX_VornObject* GetNeighborOfCaret() const; // an emptied text still knows its last letter; null: a new one
    bool SetFont(const CVX_VornFont& font, bool whole, CVX_UndoRecorder* undo = nullptr);
    bool SetFontStyle(bool CVX_VornFont::*style, bool on, bool whole, CVX_UndoRecorder* undo = nullptr); // faces stay
    bool SetSize(double size, bool whole, CVX_UndoRecorder* undo = nullptr);
    bool SetSizing(TextSizing sizing, double size, bool whole, CVX_UndoRecorder* undo = nullptr);
    bool SetCharWidth(double width, bool whole, CVX_UndoRecorder* undo = nullptr);
    bool SetTracking(double tracking, bool whole, CVX_UndoRecorder* undo = nullptr);
    bool SetVerticalOffset(double offset, bool whole, CVX_UndoRecorder* undo = nullptr);
    bool SetRotateType(RotateType type, bool whole, CVX_UndoRecorder* undo = nullptr);
    bool SetRotateAngle(double angle, bool whole, CVX_UndoRecorder* undo = nullptr);
    bool SetSkewAngle(double angle, bool whole, CVX_UndoRecorder* undo = nullptr);
    void RelinkFonts(const CVX_FontSubstitutes& substitutes) override;

    // Attributes of the text
    bool SetLeading(double leading, CVX_UndoRecorder* undo = nullptr);
    bool SetAlignment(LineAlignment new_alignment);
    const CVX_VornTextJustification& GetJustification() const { return justification_; }
    void SetJustification(const CVX_VornTextJustification& settings);

    // What documents store. Setting it has no effects; the next layout uses it.
    LineAlignment alignment = LineAlignment::Left;
    double line_spacing = 0; // more than the fonts ask for, in inches

    void Layout(); // after such settings

    // From the straight lines of the layout to the text's coordinates; none before there are letters
    const CVX_Matrix3x3* GetFrame() const { return has_frame_ ? &frame_ : nullptr; }
    void SetFrame(const CVX_Matrix3x3& frame) { frame_ = frame, has_frame_ = true; }

protected:
    explicit CVX_VornObjectGroupText(TextLayout layout);

    // The layouts differ in these. Lines are laid out straight, from (0, 0) on; the frame leads from there to the
    // text's coordinates.
    virtual std::optional<CVX_Matrix3x3> FrameOf(const CVX_VornObjectGlyph& glyph) const; // as its letter shows it
    // The matrix of a letter with its origin, and the middle of its foot, on the straight line
    virtual CVX_Matrix3x3 PlaceOf(Point origin, Point middle, CVX_Matrix3x3& bend) const;
    virtual double GetFreeWidth(double width, double longest) const; // that aligning a line shares out

    void CopyOwnFields(const CVX_VornObject& source, CloneFlags flags) override;
    void OnMatrixReset(const CVX_Matrix3x3& baked, bool committed) override;

    CVX_Matrix3x3 frame_;

private:
    struct Line {
        int first, end; // the line break belongs to it
        double width;   // of what is seen
    };

    // Letters
    CVX_VornObjectGlyph* GlyphAt(int index) const; // none for other objects
    int GetCount() const { return static_cast<int>(Children().size()); }
    std::pair<int, int> GetChosen() const;
    void RemoveGlyphs(int first, int end, CVX_UndoRecorder* undo);
    std::wstring MakeLabel() const;
    void RenewLabel(const std::wstring& last_label);
    void MoveInsertionPoint(double advance);

    // Layout
    bool IsVertical() const { return layout_kind_ == TextLayout::Vertical; }
    int GetFirstChange(int index) const { return laid_out_ == GetCount() ? index : 0; }
    void FindFrame();
    void LayOutFrom(int changed);
    void LayOutAligned(int changed);
    int LineStart(int index) const;
    int LineEnd(int index) const;
    int SetPens(int& first) const;
    void SetPensFrom(int first) const;
    void ResetLetters(int first, int end) const;
    void PlaceLetters(int first, int end) const;
    Point PenOf(const CVX_VornObjectGlyph& glyph) const;
    Point OriginOf(const CVX_VornObjectGlyph& glyph) const;
    double StepOf(const CVX_VornObjectGlyph& glyph) const; // to the next letter
    std::vector<Line> MeasureLines(int first) const;
    static double GetLongest(const std::vector<Line>& lines);
    static double GetShareBefore(LineAlignment how); // of the free width
    void AlignLines(int first);
    void MoveAlong(CVX_VornObjectGlyph& glyph, double distance) const;
    void AlignLine(const Line& line, LineAlignment how, double free_width) const;
    void JustifyLine(const Line& line, double target) const;

    // The caret
    std::pair<Point, Point> GetCaretLineBehindText();
    int FindCaretAt(double x, double y, CVX_VornObjectGlyph*& hit, double* way = nullptr) const; // to it, in its size
    void MoveCaretToLine(int start);

    template<class Differs, class Set>
    bool Change(bool whole, CVX_UndoRecorder* undo, Differs differs, Set set);

    const TextLayout layout_kind_;
    CVX_VornTextJustification justification_;
    int caret_ = 0, anchor_ = 0;
    bool has_frame_ = false;
    std::vector<Line> lines_; // that were aligned
    ObjectPtr last_letter_;   // of an emptied text, without its outline
    int laid_out_ = -1; // how many children the last layout saw; -1 when letters came with places of their own since
};

// Upright letters from top to bottom; each line break starts a new column to the right.
class CVX_VornObjectGroupTextVertical : public CVX_VornObjectGroupText {
public:
    CVX_VornObjectGroupTextVertical() : CVX_VornObjectGroupText(TextLayout::Vertical) {}
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectGroupTextVertical>(); }
};

// Lines along a circle, with the letters turned. The text starts on the top of the circle when it runs outside, and at
// its foot when it runs inside.
class CVX_VornObjectGroupTextArch : public CVX_VornObjectGroupText {
public:
    explicit CVX_VornObjectGroupTextArch(double arch_radius = 2, ArchPlacement arch_placement = ArchPlacement::Outside);
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectGroupTextArch>(); }

    // Whoever sets several of them lays out once, afterwards. False for values that can't be.
    bool SetRadius(double new_radius, bool lay_out);
    bool SetAngle(int32_t degrees, bool lay_out);
    bool SetPlacement(ArchPlacement new_placement, bool lay_out);

    // What documents store
    double radius = 2; // in inches
    int32_t angle = 0; // where the text starts, in degrees
    ArchPlacement placement = ArchPlacement::Outside;

protected:
    CVX_Matrix3x3 PlaceOf(Point origin, Point middle, CVX_Matrix3x3& bend) const override;
    double GetFreeWidth(double width, double longest) const override;
    void CopyOwnFields(const CVX_VornObject& source, CloneFlags flags) override;
};

// Along the guide of another shape, which lies beside the text in a CVX_VornObjectGroupPath. Without a guide the line
// is straight.
class CVX_VornObjectGroupTextPath : public CVX_VornObjectGroupText {
public:
    CVX_VornObjectGroupTextPath() : CVX_VornObjectGroupText(TextLayout::OnPath) {}
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectGroupTextPath>(); }

    void RelayoutOnPath() override { Layout(); }

    // Along the guide, in internal units. False for negative values and without a guide.
    bool SetStartOffset(double offset);
    double GetStartOffset() const;

protected:
    std::optional<CVX_Matrix3x3> FrameOf(const CVX_VornObjectGlyph& glyph) const override;
    CVX_Matrix3x3 PlaceOf(Point origin, Point middle, CVX_Matrix3x3& bend) const override;
    double GetFreeWidth(double width, double longest) const override;
};

// Those that the objects stand for: a group of a text and its path stands for the text.
std::vector<CVX_VornObjectGroupText*> TextsOf(const ObjectLinks& objects);
std::optional<CVX_GlyphAttributes> CollectGlyphAttributes(const ObjectLinks& objects); // none without letters
