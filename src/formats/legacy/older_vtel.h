// What the versions before the current one have in common. Version 1 is only read. The others leave out what they don't
// know: version 4 clipping, blend modes, guide lines, mat templates and material presets; version 3 also opacities,
// stroke widths, line fills, piercing, arches and the places of marks; version 2 also gradients and tiles. Where
// another program has masked points, they come in shifted, and ours read shifted there.
#pragma once

#include "formats/native/vtel.h"

class CVX_VornVtelOlder : public CVX_VornVtel {
public:
    bool ReadObjectAttributes(CVX_VornObject& object, const CVX_XmlElement& element) override;
    bool ReadGlyph(CVX_VornObjectGlyph& glyph, const CVX_XmlElement& element) override;

protected:
    using CVX_VornVtel::CVX_VornVtel;

    // A file without the element that holds the design is no document, and changes nothing.
    bool ReadEnvelope(CVX_VornProject& project, const CVX_XmlElement& envelope) override;
    virtual bool IsDataElement(const CVX_XmlElement& element) const;
    virtual bool ReadDocumentData(CVX_VornProject& project, const CVX_XmlElement& element);

    // Up to the first generation of version 3, each point has an element, and shapes and letters have no gradients.
    bool IsFirstGeneration() const;
    void ReadSettingsElement(CVX_VornObject& object, const CVX_XmlElement& element) override;

private:
    bool ReadRoot(CVX_VornProject& project, const CVX_XmlElement& root);
};

void RegisterOlderVersions(); // with the readers and writers by version
