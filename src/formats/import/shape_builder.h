// Turns what the reader of a vector file finds into shapes and pictures of a group.
#pragma once

#include "document/objects/object.h"
#include "document/style/line_style.h"

#include <span>

class CVX_Image;

// Coordinates are in the file's units. Geometry goes into the current shape, and nowhere while there is none.
class ShapeBuilder {
public:
    CVX_VornObject& OnBeginShape();
    void DropEmptyShape(); // the current one, if no contour has joined it

    // A contour joins the shape with the next move or OnEndPath; it is closed when its ends meet.
    void OnMoveTo(double x, double y);
    void OnLineTo(double x, double y);
    void OnCurveTo(double x1, double y1, double x2, double y2, double x3, double y3);
    void OnCurveTo(Point control1, Point control2, Point to);
    void OnAddCircle(double radius, double cx, double cy); // a contour of its own; the open one stays open
    void OnEndPath(Ending ending = Ending::DetectClosed);

    void OnAddImage(const CVX_Image& picture, const Bounds& rectangle); // in user units; it becomes the current shape
    void OnSetGradient(const CVX_Image& picture);                       // fills the current shape, as a pattern

    // Stretches and moves it into the rectangle, in user units. A side without length stays as long as it is.
    static void Place(CVX_VornObject& object, const Bounds& rectangle);

    double scale = 1;                        // from the file's units to internal units
    CVX_VornObject* current_group = nullptr; // takes what is begun or added; there must be one by then
    CVX_VornObject* current_shape = nullptr;
    std::wstring base_name = {}; // of the imported file, without its extension: pictures are named after it
    int picture_count = 0;       // gradients too
};

// For areas without a stroke: a fill closes its contours, and nothing is seen of those that enclose nothing. Machines
// cut the contours as they are.
void CloseArea(CVX_VornObject& shape);
bool ShowsFill(const CVX_VornObject& shape); // it has one, which isn't clear, and encloses something

// Many files frame their page and each picture, which hides nothing. Yet the blade would follow the frame of a picture,
// and the page's would lie over the drawing as a white sheet once that is ungrouped. The bounds are the drawing's.
void DropIdleClips(CVX_VornObject& group, Bounds drawing);

// Many programs paint an area and then its outline, which is one line to cut: they become one shape. Dashes stay apart,
// as the area is cut out all the same. Comes last, when forms are clipped and groups have faded.
void JoinOutlines(CVX_VornObject& group);

// Round and square ends make a dot of a line without a length. It gets some, since nothing would be drawn of it else.
void DrawDots(CVX_VornObject& shape);

// Dashes and gaps in turn, in internal units. Machines can't cut them of any shortness.
void SetDashes(CVX_VornObject& shape, std::span<const double> lengths);

// A style that isn't built in becomes one of the user's: only those come back with a saved document.
void SetDashStyle(CVX_VornObject& shape, CVX_VornLineStyle style);

// A line has one color. Where it needs several, this covers it: a masked group, to be laid over the shape, whose first
// child is an area that takes the colors. `box` is that of the shape's contours.
std::unique_ptr<CVX_VornObject> MakeMaskedLine(CVX_VornObject& shape, const Bounds& box, double opacity);

// In a group, so that they stay together. It has the name of the first, which may be alone.
std::unique_ptr<CVX_VornObject> GroupTogether(std::unique_ptr<CVX_VornObject> below,
                                              std::unique_ptr<CVX_VornObject> above);

Bounds MapBounds(const CVX_Matrix3x3& matrix, const Bounds& box);

// What lies in the object and is drawn, each with the place that it takes with its stroke. All of the width on each
// side allows for corners of 60°.
void CollectInk(CVX_VornObject& object, const CVX_Matrix3x3& outer,
                std::vector<std::pair<CVX_VornObject*, Bounds>>& out, double share_of_width = 1);

// Members that don't touch each other take the opacity themselves, and the group stays a plain one.
void FadeGroup(CVX_VornObject& group, double opacity);

// Where the axis of a linear gradient ends under the matrix. A gradient keeps no slant, so the axis is laid square to
// the lines of equal color.
Point MapAxisEnd(Point start, Point end, const CVX_Matrix3x3& matrix);
