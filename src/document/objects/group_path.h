// Texts on paths: a group of a text and the shape that it runs along. The shape keeps a guide, a copy of its contour,
// and is neither drawn nor cut while it has one.
#pragma once

#include "document/objects/group.h"
#include "geometry/contour_ruler.h"

class CVX_VornObjectPath : public CVX_VornObjectShape {
public:
    CVX_VornObjectPath() : CVX_VornObjectShape(CVX_VornObjectType::GuidePath) {}
    ~CVX_VornObjectPath() override; // the text forgets the guide
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectPath>(); }

    // Copies the source's only contour, as the source's own matrix shows it, and lays the text out again. False, and
    // nothing changes, when there are more contours or none.
    bool BuildFromObject(CVX_VornObject& source);
    bool CopyContour(CVX_VornObject& source); // without the text

    // The text that runs along the guide. Each of the two knows the other.
    CVX_VornObject* GetText() const { return text_; }
    void SetText(CVX_VornObject* text);

    // What the contour was stretched by together with its text
    const CVX_Matrix3x3& GetStretch() const { return stretch_; }
    void SetStretch(const CVX_Matrix3x3& stretch);

    // Lengths along the contour as it is before it is stretched, in internal units
    double start_offset = 0;
    double GetLength() const { return ruler_.GetLength(); }
    bool IsClosed() const;
    // The point may lie 4 internal units off; it is in user units.
    bool FindDistanceAtPoint(double x, double y, double& distance) const;
    // Behind the ends, a closed contour starts again and an open one goes on straight.
    void GetPointAtDistance(double distance, Point& point, Point& direction) const;
    CVX_Matrix3x3 GetPlaceAtDistance(double distance) const; // takes the x axis there

    bool CanBeCut() const override { return false; }

private:
    void Measure();

    CVX_Matrix3x3 stretch_;
    ContourRuler ruler_; // texts ask for a place for each letter
    CVX_VornObject* text_ = nullptr;
};

class CVX_VornObjectGroupPath : public CVX_VornObjectGroup {
public:
    CVX_VornObjectGroupPath() : CVX_VornObjectGroup(CVX_VornObjectType::GroupPath) {}
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectGroupPath>(); }

    // The two children; none unless there is exactly one of each.
    CVX_VornObject* GetTextChild() const;
    CVX_VornObject* GetSourceChild() const;
    bool InsertChild(ObjectPtr&& child, int index) override; // a guide that is there already follows its shape

    // Where the text starts, in internal units. Setting it joins text, shape and guide when they aren't yet.
    double GetStartLength() const;
    void SetStartLength(double offset);

    int32_t subtype = 1; // copied along; nothing reads it

protected:
    void CopyOwnFields(const CVX_VornObject& source, CloneFlags flags) override;
    void OnCloned(const CVX_VornObject& source) override;
    void OnMatrixReset(const CVX_Matrix3x3& baked, bool committed) override;

private:
    bool JoinChildren(); // false when there is no text, or no shape for it

    double start_length_ = 0;
};

// The group of a text and its path, for either of the two: none can do without the other. Other objects are given back.
CVX_VornObject* WithItsText(CVX_VornObject* object);
