// What the versions before the current one have in common.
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
