// Version 1, which is only read: one mat with rows of letters and shapes. They become a page with groups of shapes.
#pragma once

#include "formats/legacy/older_vtel.h"

class CVX_VornVtelV1 : public CVX_VornVtelOlder {
public:
    CVX_VornVtelV1();

    // Single elements, straight into objects. Documents go through the model of rows.h instead.
    bool ReadShape(CVX_VornObject& shape, const CVX_XmlElement& element) override;
    bool ReadGlyph(CVX_VornObjectGlyph& glyph, const CVX_XmlElement& element) override;
    CVX_VornSubpath* ReadPathElement(CVX_VornObject& object, const CVX_XmlElement& element, uint32_t emx) override;

private:
    bool ReadDocumentData(CVX_VornProject& project, const CVX_XmlElement& element) override;
    void ReadOutlineAndWeld(CVX_VornObject& object, const CVX_XmlElement& element);
};
