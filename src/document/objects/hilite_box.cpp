#include "document/objects/hilite_box.h"

void CVX_VornObjectHiliteBox::SetCell(double advance_width, double ascent, double descent,
                                      const CVX_Matrix3x3& outline_matrix)
{
    auto cell = std::make_unique<CVX_VornSubpath>();
    cell->MoveTo(outline_matrix.Map({0, ascent}));
    cell->LineTo(outline_matrix.Map({advance_width, ascent}));
    cell->LineTo(outline_matrix.Map({advance_width, -descent}));
    cell->LineTo(outline_matrix.Map({0, -descent}));
    cell->Close();
    Path().Clear();
    Path().AddSubpath(std::move(cell));
    UpdateRectFromPath();
    RefreshGeometry(0);
}

void CVX_VornObjectHiliteBox::UpdateRectFromPath()
{
    rect = Path().Subpaths().empty() ? Bounds() : Path().Subpaths().front()->GetOriginalBounds();
}

void CVX_VornObjectHiliteBox::CopyOwnFields(const CVX_VornObject& source, CloneFlags)
{
    if (const auto* box = dynamic_cast<const CVX_VornObjectHiliteBox*>(&source))
        rect = box->rect;
}
