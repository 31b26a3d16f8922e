// Effects whose mapping is a formula.
#pragma once

#include "operations/effects/fx.h"

// Turned in space about the center
struct CVX_VornFxPerspectiveSettings {
    double X = 0, Y = 0, Z = 0;
};
class CVX_VornFxPerspective : public CVX_VornFx {
public:
    CVX_VornFxPerspectiveSettings settings;

private:
    PointMapping MakeMapping() override;
};

// The same, and what comes nearer grows
struct CVX_VornFx3dRotateSettings : CVX_VornFxPerspectiveSettings {
    double Perspective = 0; // up to 100
};
class CVX_VornFx3dRotate : public CVX_VornFx {
public:
    CVX_VornFx3dRotateSettings settings;

private:
    PointMapping MakeMapping() override;
};

// Tilted backwards
struct CVX_VornFxTitleCrawlSettings {
    double Angle = -45;
    double Height = 3;
};
class CVX_VornFxTitleCrawl : public CVX_VornFx {
public:
    CVX_VornFxTitleCrawlSettings settings;

private:
    PointMapping MakeMapping() override;
};

// Wrapped around an upright can that is seen from above or below
struct CVX_VornFxTunaCanSettings {
    double Angle = -10;
    double Diameter = 3; // Prepare makes it fit the selection
};
class CVX_VornFxTunaCan : public CVX_VornFx {
public:
    bool Prepare(const CVX_VornSelection& selection) override;

    CVX_VornFxTunaCanSettings settings;

private:
    PointMapping MakeMapping() override;
    ShapePtr MakeGuide() const override;
    Point MapPoint(Point point) const;
};

struct CVX_VornFxWaveSettings {
    double Cycles = 0.1; // in an inch, counted from the edge of the page
    double Amplitude = 0.2;
};
class CVX_VornFxWave : public CVX_VornFx {
public:
    CVX_VornFxWaveSettings settings;

private:
    PointMapping MakeMapping() override;
};

struct CVX_VornFxRandomEdgeSettings {
    double Threshold = 10; // how far the points scatter, in internal units
};
class CVX_VornFxRandomEdge : public CVX_VornFx {
public:
    CVX_VornFxRandomEdgeSettings settings;

private:
    PointMapping MakeMapping() override;
    void FinishResultShape(CVX_VornObject& shape) const override;
};

// The sides pulled in, or with a negative threshold the corners
struct CVX_VornFxBarrelDistortionSettings {
    int32_t Threshold = 10; // in percent, -100 to 100
};
class CVX_VornFxBarrelDistortion : public CVX_VornFx {
public:
    ObjectPtr CreateResultGroup() const override { return Centered(CVX_VornFx::CreateResultGroup()); }
    bool CommitToDocument() override { return CommitAsGroup(L"<barreldistort>"); }

    CVX_VornFxBarrelDistortionSettings settings;

private:
    PointMapping MakeMapping() override;
};

// The same in whole internal units
struct CVX_VornFxSphericalMapSettings {
    int32_t Threshold = 1;
};
class CVX_VornFxSphericalMap : public CVX_VornFx {
public:
    CVX_VornFxSphericalMapSettings settings;

private:
    PointMapping MakeMapping() override;
};
