// Version 3 has two generations of elements. The first is much like version 2 and only read, the second much like
// version 4.
#pragma once

#include "formats/legacy/layered_vtel.h"

class CVX_VornVtelV3 : public CVX_VornVtelLayered {
public:
    enum class Generation { First = 0, Second = 1 };

    explicit CVX_VornVtelV3(Generation generation = Generation::Second); // of single elements; documents tell theirs

    bool Save(const CVX_FilePath& path, const CVX_VornProject& project, VtelSaveOptions options) override;

private:
    void SetGeneration(Generation generation);
    bool IsDataElement(const CVX_XmlElement& element) const override;
    bool ReadDocumentData(CVX_VornProject& project, const CVX_XmlElement& element) override;
    void ReadLayerFolder(CVX_VornObject& parent, const CVX_XmlElement& element) override;
    ObjectPtr ReadFolderObjects(const CVX_XmlElement& element);
};
