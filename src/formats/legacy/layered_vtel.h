// The pages of version 2 and of the first generation of version 3: a tree of layers and layer folders. A layer was what
// held objects then; now each of its objects is a layer, and takes what the layer had.
#pragma once

#include "formats/legacy/older_vtel.h"

struct LayerRecord {
    std::wstring name;
    CVX_VornColor color;
    bool visible = true, locked = false, expanded = false;
};

// Documents of the second generation are read as the base reads them.
class CVX_VornVtelLayered : public CVX_VornVtelOlder {
public:
    bool ReadGroup(CVX_VornObject& group, const CVX_XmlElement& element) override;
    CVX_VornSubpath* ReadPathElement(CVX_VornObject& object, const CVX_XmlElement& element, uint32_t emx) override;

protected:
    using CVX_VornVtelOlder::CVX_VornVtelOlder;

    // Of what has no id in the file, until the page is complete: any other might be one that the file refers to.
    static constexpr int32_t NoId = -1;

    void ReadPageElements(CVX_VornPage& page, const CVX_XmlElement& element) override;
    void ReadLayers(CVX_VornObject& parent, const CVX_XmlElement& element); // of a page or a folder
    LayerRecord ReadLayerRecord(const CVX_XmlElement& element) const;
    static void ApplyLayerRecord(const LayerRecord& record, CVX_VornObject& object);
    ObjectPtr ReadMemberGroupElement(const CVX_XmlElement& element); // a "group" or "group_path" without its members
    void PlaceObject(ObjectPtr object, CVX_VornObject& parent);      // or into the group that waits for it

    virtual void ReadLayerFolder(CVX_VornObject& parent, const CVX_XmlElement& element) = 0;
    virtual void ReadGroups(CVX_VornPage&, const CVX_XmlElement&) {}

private:
    void ReadLayer(CVX_VornObject& parent, const CVX_XmlElement& element);
    void ReadLayerObjects(CVX_VornObject& parent, const CVX_XmlElement& element, const LayerRecord& record);

    std::vector<ObjectPtr> emptied_folders_; // until the page is complete: each deletion asks all groups that wait
};
