// Finding marks in photographs, and straightening what was photographed. All of it may run on any thread.
#pragma once

#include "document/objects/object.h"
#include "foundation/file_path.h"

class CVX_Image;

// From a photograph of the i-scan mat of GCC: a group with the straightened picture of its work area, where that lies
// on the mat. Null when the mat or its marks aren't found. The picture is also left in the work folder as "iscan.png".
ObjectPtr ReadIScanImage(const CVX_Image& photo);

// In pixels. False, with the point as it was, for a picture without contrast.
bool FindStrongestCorner(const CVX_Image& image, Point& corner);

// A thick L has an outer and an inner corner. From either to where the middles of its lines meet; anything else stays.
Point FindMiddleOfCorner(const CVX_Image& image, Point corner);

struct CVX_VornRectifyParams {
    Point top_left, top_right, bottom_left, bottom_right; // of the sheet, in pixels of the picture
    double width = 0, height = 0;                         // of the sheet, in any unit
    double scale = 72;                                    // pixels of the result in that unit
    CVX_FilePath output_file;                             // JPEG, PNG or BMP, by its extension
};
bool RectifyImage(const CVX_Image& image, const CVX_VornRectifyParams& params); // whether the file was written
