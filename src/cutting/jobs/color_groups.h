// The objects of a cut by their color, so that colors can be cut one after the other, or left out.
#pragma once

#include "document/objects/object.h"

struct CVX_VornCutColorGroup {
    enum class Kind : int32_t { NoColor = 0, Color = 1, Pattern = 2, Gradient = 3, Images = 4095 };

    Kind kind = Kind::NoColor;
    CVX_VornColor color;                          // black for the other kinds
    const CVX_VornPatternFill* pattern = nullptr; // that of its first object
    const CVX_VornGradient* gradient = nullptr;   // likewise
    bool enabled = true;
    ObjectLinks objects;
};

bool HaveSameColor(const CVX_VornObject& a, const CVX_VornObject& b, bool of_stroke); // one group takes both

// Groups stand in cutting order: at first that in which their colors occur. Color keys are in every group.
class CUT_COLOR_GROUPS {
public:
    void Build(const ObjectLinks& objects);
    void Clear(); // the choice of fill or stroke stays

    bool UsesStrokeColor() const { return use_stroke_color_; }
    bool SetUseStrokeColor(bool use_stroke); // groups anew; false when nothing changes

    const std::vector<std::unique_ptr<CVX_VornCutColorGroup>>& GetGroups() const { return groups_; }
    bool Move(int from, int to); // in front of the group at `to`; false when there is none at `from`
    // The other's order, and what is off there; colors that it lacks come last. Its objects must still live.
    void TakeChoices(const CUT_COLOR_GROUPS& other);
    bool HasEnabledGroup() const;
    void CollectEnabledPaths(ObjectLinks& out) const;
    ObjectLinks GetEnabledPathsAsStacked() const; // each once, in the order in which they were collected

private:
    void Regroup();

    std::vector<std::unique_ptr<CVX_VornCutColorGroup>> groups_;
    ObjectLinks all_paths_;
    bool use_stroke_color_ = false;
};
