// Fills that run from color to color, along a line or between two circles.
#pragma once

#include "document/objects/object_types.h"
#include "foundation/color.h"
#include "foundation/file_path.h"
#include "foundation/wide_buffer.h"
#include "geometry/matrix.h"

#include <memory>
#include <vector>

class CVX_GraphicsContext;
struct CVX_Rect;
struct _cairo_pattern;

enum class GradientKind : int32_t { Linear = 0, Radial = 1 };

struct GradientStop {
    float offset = 0; // 0 to 1
    CVX_VornColor color;
    float opacity = 1;
};

// The ends of the color axis; or the centers of two circles, and a point on each.
struct GradientGeometry {
    Point start, end;
    Point start_radius, end_radius;

    GradientGeometry Map(const CVX_Matrix3x3& matrix) const;
    friend bool operator==(const GradientGeometry&, const GradientGeometry&) = default;
};

// What cairo draws a gradient with
struct FreePattern {
    void operator()(_cairo_pattern* pattern) const;
};
using GradientPattern = std::unique_ptr<_cairo_pattern, FreePattern>;

class CVX_VornGradient {
public:
    explicit CVX_VornGradient(bool is_preset = false); // black to white

    void CopyFrom(const CVX_VornGradient& other);     // the saved matrix stays
    bool Equals(const CVX_VornGradient& other) const; // in what is seen

    // Stops, named by their index
    void SetStops(const std::vector<GradientStop>& new_stops); // black to white when there are fewer than two
    int SetStop(float offset, const CVX_VornColor& color, float opacity); // changes the one at that offset, or adds one
    int InsertStop(float offset);                                         // in the color that is there
    int RemoveStop(int index);                                            // the one before it, to be selected next
    void Reverse();

    // Placing, in internal units
    void FitToRect(const Bounds& rect);
    void SetEndPoints(double x1, double y1, double x2, double y2);                         // in user units
    void SetCircles(double cx1, double cy1, double r1, double cx2, double cy2, double r2); // keeps the matrix
    void SetMappedCircles(GradientGeometry circles, const CVX_Matrix3x3& matrix);          // may become ellipses
    void Transform(const CVX_Matrix3x3& change, TransformFlags flags); // without StoreMatrix it is only displayed
    void RestoreMatrix();
    void Bake(); // what is displayed becomes the base

    // From circles to the ellipses that are displayed; the identity where the gradient has none
    CVX_Matrix3x3 GetEllipseMatrix() const;

    // Drawing, as it is displayed. A mask is as opaque as the colors are bright.
    GradientPattern MakePattern(double opacity, bool as_mask = false) const;
    void DrawPreview(CVX_GraphicsContext& context, const CVX_Rect& area) const; // fills the area

    // Files keep name, kind and stops. The file becomes the gradient's own; without one that is written.
    bool LoadFromFile(const CVX_FilePath& from);
    bool SaveToFile(const CVX_FilePath* to = nullptr);

    GradientKind kind = GradientKind::Linear;
    std::vector<GradientStop> stops; // ascending, but for the one that the user drags
    // As it was placed; mapped by the matrix; and as it is seen. Whoever sets one by hand sets those behind it.
    GradientGeometry base, applied, displayed;
    CVX_Matrix3x3 matrix;
    CVX_Matrix3x3 saved_matrix; // before an interactive transform; objects save it with their own
    // Its m11 is how wide ellipses are across the axis on which the radius points lie. It is stored in documents.
    CVX_Matrix3x3 ellipse;
    CVX_WideBuffer name;
    int32_t identifier; // nothing reads it
    bool preset;        // the program's own, which users can't remove
    CVX_FilePath file;
};

// The gradients that the user chooses from
class CVX_VornGradientList {
public:
    void Clear();
    void AddPresets();
    void LoadFolder(const CVX_FilePath& folder);

    std::vector<std::unique_ptr<CVX_VornGradient>> gradients;
    CVX_VornGradient* current = nullptr;
};

CVX_VornGradientList& GetActiveGradientList();
