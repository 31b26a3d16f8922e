// Outlines at a distance around objects, or within them.
#pragma once

#include "document/effects/clipping.h"
#include "document/effects/object_utils.h"

struct Polygons;

class CVX_VornObjectUtilsOffset : public CVX_VornObjectUtilsBase {
public:
    CVX_VornObjectUtilsOffset();
    ~CVX_VornObjectUtilsOffset() override;

    // One outline around everything. Other distances need no new union, as long as the sources are the same.
    ShapePtr CreateOffset(const CVX_OffsetRequest& request, CollectFlags flags = 0);

    // An outline for each object, shown until it takes the place of the object's own contours. Texts become groups.
    void BuildPreviews(const CVX_OffsetRequest& request);
    ObjectLinks GetPreviews() const;
    ObjectLinks CommitPreviews(); // what stands for the sources afterwards
    void ClearPreviews();

    // For the object's shadow: around its original contours, so that the object's matrix applies to it too. None when
    // nothing is left.
    static ShapePtr OffsetObject(const CVX_VornObject& object, const CVX_OffsetRequest& request);

private:
    struct Preview;

    void OnSourcesChanged() override;
    ObjectLinks CollectOutlined(CollectFlags flags) const;

    std::unique_ptr<Polygons> united_;
    std::vector<Preview> previews_;
};
