// Version 2. A group only lists the ids of its members; they stand in layers, and join it when they are read.
#pragma once

#include "formats/legacy/layered_vtel.h"

class CVX_VornVtelV2 : public CVX_VornVtelLayered {
public:
    CVX_VornVtelV2();

    void WritePathList(const CVX_VornObject& object, CVX_XmlWriter& writer) override;
    void WriteShape(const CVX_VornObject& shape, CVX_XmlWriter& writer) override;
    void WriteGlyph(const CVX_VornObjectGlyph& glyph, CVX_XmlWriter& writer) override;

private:
    // Reading
    bool IsDataElement(const CVX_XmlElement& element) const override;
    bool ReadDocumentData(CVX_VornProject& project, const CVX_XmlElement& element) override;
    bool ReadVersion2Settings(CVX_VornProject& project, const CVX_XmlElement& element);
    void ReadLayerFolder(CVX_VornObject& parent, const CVX_XmlElement& element) override;
    void ReadFolderObjects(CVX_VornObject& folder, const CVX_XmlElement& element);
    ObjectPtr ReadGroupElement(const CVX_XmlElement& element); // which waits for its members then
    void ReadGroups(CVX_VornPage& page, const CVX_XmlElement& element) override;

    // Writing
    void WritePageObjects(const CVX_VornPage& page, CVX_XmlWriter& writer) override;
    void WriteLayers(const CVX_VornObject& container, bool is_grouped, int depth, CVX_XmlWriter& writer);
    void WriteLayer(const CVX_VornObject& object, CVX_XmlWriter& writer);
    void WriteLayerFolder(const CVX_VornObject& container, bool is_grouped, int depth, CVX_XmlWriter& writer);
    void WriteGroupElement(const CVX_VornObject& group, CVX_XmlWriter& writer);
};
