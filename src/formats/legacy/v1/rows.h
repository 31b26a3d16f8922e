// The objects of version 1, between reading and conversion: rows, in which letters and shapes stand side by side.
// Places and sizes are in inches, angles in degrees; what is converted comes out in model units, 56 to the inch.
#pragma once

#include "document/objects/object_types.h"
#include "formats/legacy/v1/contours.h"
#include "foundation/xml/element.h"

class CVX_VornObject;

// What the elements of rows, letters and shapes all say. The second axis always turns with the first, whatever "skew"
// says.
struct Placement {
    double x = 0, y = 0, w = 1, h = 1;
    double angle = 0;
    bool flip = false, keep_aspect_ratio = false;
};
Placement ReadPlacement(const CVX_XmlElement& element);
double ReadEmLength(const CVX_XmlElement& element, const char* name); // the em in the place of none, or of no length

// A letter or a shape. Its place counts from that of its row.
class CVX_CricutObject {
public:
    bool ReadXml(const CVX_XmlElement& element); // false for elements of other kinds
    void ConvertToDocument(CVX_VornObject& target, const CVX_Matrix3x3& row_matrix) const;

    void SetWidth(double width);
    void SetHeight(double height);

    Placement place;

private:
    void ReadOutlines(const CVX_XmlElement& element);
    void ApplyStyle(ObjectStyle style, double shadow_size);
    CVX_Matrix3x3 GetMatrix() const;

    CricutContours contours_; // that are cut
    double em_width_ = EmSize, em_height_ = EmSize;
    Point natural_size_ = {EmSize, EmSize}; // that the width and the height span, in the units of the outline
    Point center_;                          // of turning, likewise
};

class CVX_CricutObjectGroup {
public:
    bool ReadXml(const CVX_XmlElement& element); // false without members
    void ConvertToDocument(CVX_VornObject& target) const;

private:
    struct Member {
        CVX_CricutObject object;
        Placement read;
        double row_width = 0; // when the member changed last: it is turned about the middle that the row had then
    };

    void SetSize(double width, double height);
    void GrowWidth(double distance);
    void GrowHeight(double distance);
    void RestoreMembers();

    std::vector<Member> members_;
    Placement place_; // the width is that of all members
};
