// Objects packed into an area, so that little material is wasted.
#pragma once

#include "document/effects/object_utils.h"

// Lengths are in user units.
struct CVX_NestSettings {
    int32_t FitThreshold = 10; // up to 100. Below 20 parts count as convex; the higher, the deeper their bays are used.
    double Spacing = 0.1;      // between parts; half of it stays free along the edge
    int32_t MaxRotations = 4;
    bool Ungroup = false; // single shapes and letters are parts, and the outermost groups are dissolved
    bool SelectionOnly = false;
    Point AreaCorner = {};
    double AreaWidth = 1, AreaHeight = 1;
    CVX_VornObject* BinObject = nullptr; // its outline, moved to that corner, in the place of the rectangle

    bool UseHoles = false, UseConcave = false; // the dialog's; they don't change the result
};

// The caller adds the page's objects once. Configure and NestObjects can be cancelled; a cancelled Configure is to be
// done again.
class CVX_VornObjectUtilsNest : public CVX_VornObjectUtilsBase {
public:
    CVX_VornObjectUtilsNest();
    ~CVX_VornObjectUtilsNest() override;
    void Reset() override;

    // Chooses the parts by Ungroup and SelectionOnly, and copies them and the bin. Locked objects stay where they are,
    // as unselected ones do, with what lies in them, and the parts go around them. On a sheet that most parts lie on
    // they stay. Hidden ones don't count.
    void Configure(const CVX_NestSettings& settings);

    void NestObjects(const CVX_NestSettings& settings); // works on the copies

    // Of the last run
    ObjectLinks GetDisplayList() const; // outlines of what stays, and of all parts where they would lie
    int CountUnplaced() const;
    ObjectLinks ApplyPlacements(); // returns the objects without a place, which stay; afterwards there are no sources

private:
    struct Part;
    void CollectParts(CVX_VornObject& object, CVX_VornObject& leaf, const CVX_NestSettings& settings);
    std::vector<std::vector<size_t>> FindHolders() const;
    void JoinNestedParts();
    bool LiesAroundAllParts(const Part& frame) const;
    bool HoldsMost(const Part& sheet, const std::vector<const Part*>& parts) const;

    std::vector<Part> parts_, kept_; // the others stay, and take their room
    ObjectPtr bin_;
    std::optional<int32_t> outline_threshold_; // that the parts' hulls were made with
};
