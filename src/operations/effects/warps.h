// Effects that fit the selection to curves, which their previews show.
#pragma once

#include "operations/effects/fx.h"

// The bottom edge of the selection laid around an ellipse, from its top to both sides
struct CVX_VornFxArchSettings {
    double x_diameter = 3, y_diameter = 2;

    // The dialog's; they don't change the result.
    double start_offset = 0;
    int32_t text_position = 0, align = 0;
};
class CVX_VornFxArch : public CVX_VornFx {
public:
    ObjectPtr CreateResultGroup() const override;
    bool CommitToDocument() override { return CommitAsGroup(L""); }

    CVX_VornFxArchSettings settings;

private:
    PointMapping MakeMapping() override;
    ShapePtr MakeGuide() const override;
};

// Each edge of the selection bowed
struct CVX_VornFxBulgeSettings {
    struct Edge {
        double offset = 0; // of its middle, outwards
        double curve = 0;  // how far from its ends the bow begins, in percent of its length
    };
    enum class Coupling : int32_t { Separately = 0, Together = 1, Opposite = 2 };

    void CoupleEdges(); // bottom and right follow top and left

    Edge top, bottom, left, right;
    Coupling top_bottom = Coupling::Separately, left_right = Coupling::Separately;
};
class CVX_VornFxBulge : public CVX_VornFx {
public:
    CVX_VornFxBulgeSettings settings;

private:
    PointMapping MakeMapping() override;
    ShapePtr MakeGuide() const override;
};

// Between two arcs, or two roofs
struct CVX_VornFxBridgeWarpSettings {
    double top_offset = 0, bottom_offset = 0.1; // by which the middles of the edges are raised
    double width = 1, height = 1;               // Prepare sets them to those of the selection
    bool straight = false;
    bool sync = false; // the dialog's
};
class CVX_VornFxBridgeWarp : public CVX_VornFx {
public:
    bool Prepare(const CVX_VornSelection& selection) override;

    // Makes the one edge run along the other.
    void SyncBottomOffset();
    void SyncTopOffset();

    CVX_VornFxBridgeWarpSettings settings;

private:
    struct Edge;
    Edge GetTop() const;
    Edge GetBottom() const;

    PointMapping MakeMapping() override;
    ShapePtr MakeGuide() const override;
};

// Bent into the flat pattern of a cone, so that it stands straight on a tapered cup
struct CVX_VornFxWrapperSettings {
    bool ComputeCone(); // false when there is no such cone

    double top_diameter = 2.25, bottom_diameter = 1.5, slant_height = 2.25;
    bool add_template = true; // the outline of the pattern is cut too
    double x_offset = 0, y_offset = 0;
    double x_scale = 1, y_scale = 1;
    bool keep_proportions = true; // the dialog's

    // Of the pattern; the angle is 0 for a cylinder.
    double sector_angle = 0, outer_radius = 1, inner_radius = 1;
};
class CVX_VornFxWrapper : public CVX_VornFx {
public:
    ObjectPtr CreateResultGroup() const override;
    bool CommitToDocument() override;

    CVX_VornFxWrapperSettings settings;

private:
    PointMapping MakeMapping() override;
    ShapePtr MakeGuide() const override; // the template
};
