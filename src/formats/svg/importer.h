// SVG drawings as document objects: a folder, groups for the groups, a shape for each element that draws a contour
// and for each run of a text. Filters and patterns become pictures, but for those that make light or noise. Dashes
// begin anew, and a line that is stretched one way has one width.
#pragma once

#include "formats/import/import_formats.h"

class SvgObjectBuilder;

// Of drawings that don't give their size in cm, mm or inches; the user chooses it.
double SvgUnitsPerInch();

class CVX_VornObjectImporterSvg : public CVX_VornObjectImporter {
public:
    // None when nothing is drawn. A damaged file gives what lies before the fault.
    ObjectPtr Import(const CVX_FilePath& file, ImportFlags flags = {}) override; // named after the file
    ObjectPtr ImportFromMemory(std::string_view text, ImportFlags flags = {});
    bool CanImport(const CVX_FilePath& file) override;

    // The shape whose id holds ".REGMARKS": placed like the result, but no part of it. Null when there is none.
    const CVX_VornObject* GetRegMarksShape() const { return reg_marks_.get(); }

    std::optional<Point> page; // in inches, when nothing says how large it should be

private:
    ObjectPtr Finish(SvgObjectBuilder& builder, ImportFlags flags);

    ObjectPtr reg_marks_;
};

// The row in the table of formats. The frame is that of the registration marks' shape.
ImportedDrawing ImportSvg(const CVX_FilePath& file, int32_t option);
