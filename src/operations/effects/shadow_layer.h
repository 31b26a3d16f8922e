// A new object that follows the outline of others at a distance: a contour to cut, or a backing in one or more colours.
#pragma once

#include "document/effects/offset.h"

struct ShadowLayerSettings {
    double size = 0.05; // in user units
    OffsetJoin join = OffsetJoin::Miter;
    double miter = 1;
    bool inset = false;
    bool outline_only = false;
    bool blackout = false;      // without holes
    bool fabric = false;        // around a blurred picture of the objects
    bool print_and_cut = false; // a line to cut: around the figure of a traced picture, not around its ground
    int layer_count = 1;
    double variance = 1; // each layer is so many times as wide as the one before
    CVX_VornColor color = CVX_VornColor::FromColorRef(0x888888), end_color{}; // the layers shade towards the second
};

// Keeps the union of the objects, so that other sizes and colours are quick. The objects must stay as they are.
class ShadowLayerMaker {
public:
    explicit ShadowLayerMaker(ObjectLinks objects) : objects_(std::move(objects)) {}

    // A shape, or a group of layers, that lies nowhere; none when nothing is left. Previews consist of short lines.
    ObjectPtr BuildShadow(const ShadowLayerSettings& settings, bool fit_curves);
    bool HasGrounds() const { return !grounds_.empty(); } // of traced pictures, which cover what lies behind

private:
    void CollectSeen();
    void ChooseSources(const ShadowLayerSettings& settings);

    const ObjectLinks objects_;
    std::optional<ObjectLinks> seen_; // their paths, and those in `made_` that stand for clipped ones and pictures
    ObjectLinks grounds_;             // the whole of opaque pictures that are traced
    std::vector<ObjectPtr> made_;
    ObjectPtr fabric_trace_;
    CVX_VornObjectUtilsOffset offset_;
    std::optional<std::tuple<bool, bool, bool>> sources_for_; // blackout, fabric, and print and cut
};
