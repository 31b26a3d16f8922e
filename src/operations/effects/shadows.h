// Effects that make a new object beside the selected ones, which stay: shadows, and the sides of a solid.
#pragma once

#include "operations/effects/fx.h"

inline CVX_VornColor ShadowGray()
{
    CVX_VornColor gray;
    gray.SetRgb(0.5, 0.5, 0.5);
    return gray;
}

// All of the selection, moved a little
struct CVX_VornFxDropShadowSettings {
    double x_offset = 0.1, y_offset = 0.1;
    double inset = 0; // a gap that is kept clear around the selection
    CVX_VornColor color = ShadowGray();
    bool remove_foreground = false;
    bool preview_mode = false; // quicker: the foreground stays, and no curves are fitted
};
class CVX_VornFxDropShadow : public CVX_VornFx {
public:
    bool Prepare(const CVX_VornSelection& selection) override; // false without any contour
    bool Apply() override;
    ObjectPtr CreateResultGroup() const override; // the shadow, which the caller puts on the page; or none
    bool CommitToDocument() override { return true; }

    CVX_VornFxDropShadowSettings settings;

private:
    void CutOutShadow();
    void ShowLinesAsLines();

    std::vector<ShapePtr> outlines_; // what is seen of the selection
    ShapePtr united_, inset_outline_;
    double last_inset_ = 0;
    ObjectPtr shadow_;
};

// The selection stands upright on its bottom edge, and a lamp throws its shadow on the ground.
struct CVX_VornFxCastShadowSettings {
    double light_x = 2, light_y = 2, light_z = 1;

    CVX_VornColor color = ShadowGray();

    // The dialog's; they don't change the result.
    double view_x = 0, view_y = 1, view_z = -2;
    bool remove_foreground = true;
};
class CVX_VornFxCastShadow : public CVX_VornFx {
public:
    bool Prepare(const CVX_VornSelection& selection) override; // captures what is seen
    ObjectPtr CreateResultGroup() const override;              // the shadow, which the caller puts on the page
    bool CommitToDocument() override { return true; }

    CVX_VornFxCastShadowSettings settings;

private:
    std::vector<ObjectPtr> clipped_;

    PointMapping MakeMapping() override;
};

// The outline of all that the objects pass over when they are pushed back
struct CVX_VornFxExtrudeSettings {
    // By the offsets times the depth; with perspective towards the center plus the offsets, by depth / (1 + depth).
    double x_offset = 1, y_offset = 1;
    double depth = 0.5;
    bool use_perspective = false;
    bool remove_foreground = false;
    bool outline_only = false;
    CVX_VornColor color = ShadowGray();
};
// One shape with fitted curves, which lies nowhere; none without any contour.
ShapePtr BuildExtrusion(const ObjectLinks& objects, const CVX_VornFxExtrudeSettings& settings);
