// The cell of a letter, which shows that the letter is chosen. Its glyph owns and places it.
#pragma once

#include "document/objects/object.h"

class CVX_VornObjectHiliteBox : public CVX_VornObject {
public:
    CVX_VornObjectHiliteBox() : CVX_VornObject(CVX_VornObjectType::HiliteBox) {}
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectHiliteBox>(); }

    // The cell in the units of the font, y upwards, and the matrix that leads from there to the letter's points.
    void SetCell(double advance_width, double ascent, double descent, const CVX_Matrix3x3& outline_matrix);
    void UpdateRectFromPath(); // once the path was read; all 0 without a contour

    Bounds rect; // as the original points have it

    bool CanBeCut() const override { return false; }
    bool IsPrintable() const override { return false; }
    bool HasStroke() const override { return false; }
    bool HasFill() const override { return false; }

protected:
    void CopyOwnFields(const CVX_VornObject& source, CloneFlags flags) override;
};
