// Rectangles, circles, triangles, polygons, stars, arrows and spirals, each drawn by one drag.
#include "document/objects/drawing.h"
#include "document/objects/object_tree.h"
#include "document/style/default_style.h"
#include "foundation/settings/preferences.h"
#include "geometry/curve_fitting.h"
#include "resources/strings/general.h"
#include "ui/canvas/overlays.h"
#include "ui/tools/drag_tool.h"
#include "ui/tools/tool_makers.h"
#include "ui/workspace/edit_scope.h"
#include "undo/project_history.h"

#include <numbers>

namespace {

constexpr double K = InternalUnitsFactor;
constexpr double Pi = std::numbers::pi;
constexpr int MostCorners = 50, MostTurns = 50; // as far as the arrows of the options go

void AddPolygon(CVX_VornPathList& path, const std::vector<Point>& corners)
{
    for (const Point corner : corners)
        path.LineTo(corner);
    path.EndSubpath(Ending::Close);
}

// The shape lies on no page while it is dragged. Afterwards the tool remembers it, so that options that the user
// changes next still reach it.
class ShapeTool : public DragTool {
public:
    explicit ShapeTool(CVX_VornControlMatUI& canvas) : DragTool(canvas, DragMode::Shape) {}

    void OnToolChanged() override { drawn_id_ = 0; }

    // That is no step of its own as long as drawing the shape is the last one: it is added anew in its place.
    void OnOptionsChanged() override
    {
        const bool has_drawn = drawn_id_ && Page() && !IsDragging();
        CVX_VornObject* shape = has_drawn ? FindObjectById(Page()->Root(), drawn_id_) : nullptr;
        ObjectPtr renewed = shape ? shape->Clone() : nullptr;
        if (!renewed || !Rebuild(*renewed, Stage::Final))
            return;
        CVX_UndoManager_Vorn& history = HistoryOf(Page()->GetProject());
        if (history.GetUndoAction() != first_step_ || history.GetRedoAction()) {
            EditScope edit(Workspace(), text::AddShape, Record::Page);
            Rebuild(*shape, Stage::Final);
            shape->RebuildEffects();
            edit.MarkChanged();
            return;
        }
        canvas_.RedrawArea(GetInkBounds(*shape));
        history.Undo();
        Add(std::move(renewed));
    }

    void DrawFeedback(CVX_GraphicsContext& context) override
    {
        if (shape_)
            overlay::DrawOnWholePixels(context, canvas_.GetView(), *shape_);
    }

protected:
    enum class Stage { Preview, Final };

    virtual void BuildShape(CVX_VornPathList& path, Stage stage) const = 0; // from the drag and the options
    virtual void Place(CVX_VornObject&) const {}
    virtual bool IsLongEnough() const // a click that slips draws nothing
    {
        constexpr double slip = 4; // pixels
        return !AreNear(from_ * K, to_ * K, slip / CurrentZoom);
    }

    virtual void ApplyStyle(CVX_VornObject& shape) const
    {
        GetDefaultStyle().ApplyStroke(shape);
        GetDefaultStyle().ApplyFill(shape);
    }

    // In internal units. A square keeps the top left corner and the longer side.
    Bounds GetBox(bool square) const
    {
        Bounds box = Bounds::Of(from_ * K, to_ * K);
        const double side = std::max(box.Width(), box.Height());
        return square ? Bounds{box.left, box.top, box.left + side, box.top + side} : box;
    }
    bool WantsSquare() const { return with_shift_ || GetPreferences().draw_shape_constain; }

    Point from_, to_; // of the last drag, in user units
    bool with_shift_ = false;
    Point stretched_ = {1, 1}; // by how much the shape has been resized since

private:
    void StartDrag() override
    {
        drawn_id_ = 0;
        from_ = to_ = Drag().start;
        with_shift_ = false;
        shape_ = std::make_unique<CVX_VornObjectShape>();
    }

    void TrackDrag(Point at) override
    {
        if (at == to_ && !Drag().started)
            return;
        Drag().started = true;
        to_ = at;
        with_shift_ = canvas_.IsShiftDown();
        Rebuild(*shape_, Stage::Preview);
        Place(*shape_);
        canvas_.ShowFeedback(GetInkBounds(*shape_), 10);
    }

    void FinishDrag() override
    {
        ObjectPtr shape = std::move(shape_);
        if (!IsLongEnough() || !Rebuild(*shape, Stage::Final))
            return;
        GetDefaultStyle().PutPenAway(); // a card around a drawn name is cut
        ApplyStyle(*shape);
        shape->SetKeepAspectRatio(GetPreferences().keep_proportions_by_default);
        Add(std::move(shape));
    }

    void Add(ObjectPtr shape)
    {
        const CVX_VornObject* drawn = AddDrawnObject(canvas_, std::move(shape));
        drawn_id_ = drawn ? drawn->GetId() : 0;
        first_step_ = HistoryOf(Page()->GetProject()).GetUndoAction();
    }

    bool Rebuild(CVX_VornObject& shape, Stage stage) // false: nobody could see it
    {
        const CVX_Matrix3x3& matrix = shape.GetMatrix();
        stretched_ = {Length({matrix.m00, matrix.m01}), Length({matrix.m10, matrix.m11})};
        CVX_VornPathList path;
        BuildShape(path, stage);
        shape.ClearPath();
        shape.Path().AppendCopy(&path);
        shape.RefreshGeometry(0);
        return !path.Subpaths().empty();
    }

    ObjectPtr shape_;
    int32_t drawn_id_ = 0;                       // of the shape that was drawn last
    const CVX_UndoAction* first_step_ = nullptr; // that added it
};

// ---- From corner to corner ----

class BoxTool : public ShapeTool {
public:
    using ShapeTool::ShapeTool;
    void OnOptionsChanged() override {}
};

class CVX_VornToolUI_ShapeRect : public BoxTool {
    using BoxTool::BoxTool;
    void BuildShape(CVX_VornPathList& path, Stage) const override { path.AddRectangle(GetBox(WantsSquare())); }
};

class CVX_VornToolUI_ShapeCircle : public BoxTool {
    using BoxTool::BoxTool;
    void BuildShape(CVX_VornPathList& path, Stage) const override { path.AddEllipse(GetBox(WantsSquare())); }
};

class CVX_VornToolUI_ShapeTriangle : public BoxTool {
    using BoxTool::BoxTool;
    void BuildShape(CVX_VornPathList& path, Stage) const override
    {
        const Bounds box = GetBox(with_shift_);
        AddPolygon(path, {{box.Center().x, box.top}, {box.right, box.bottom}, {box.left, box.bottom}});
    }
};

class CVX_VornToolUI_ShapeRectRounded : public ShapeTool {
    using ShapeTool::ShapeTool;
    void BuildShape(CVX_VornPathList& path, Stage) const override
    {
        const auto [left, top, right, bottom] = GetBox(WantsSquare());
        const auto [x, y] = stretched_;
        path.AddRoundedRectangle({left * x, top * y, right * x, bottom * y},
                                 std::max(GetPreferences().shape_rrect_radius, 0.0) * K);
        path.TransformBake(Scaling(1 / x, 1 / y)); // so that the corners become round, and as large as typed
    }
};

// ---- From the center ----

// The outline is one user unit across; the shape's matrix turns its first corner to the pointer.
class RoundShapeTool : public ShapeTool {
protected:
    using ShapeTool::ShapeTool;

    static void AddCorners(CVX_VornPathList& path, int count, double radius_of_odd_ones)
    {
        std::vector<Point> corners;
        for (int i = 0; i < count; ++i) {
            const double angle = 2 * Pi * i / count, radius = K / 2 * (i % 2 ? radius_of_odd_ones : 1);
            corners.push_back({K / 2 + radius * std::cos(angle), K / 2 + radius * std::sin(angle)});
        }
        AddPolygon(path, corners);
    }

    void Place(CVX_VornObject& shape) const override
    {
        const Point way = to_ - from_;
        const double radius = Length(way);
        if (radius == 0)
            return;
        shape.SetMatrix({2 * way.x, 2 * way.y, 0, -2 * way.y, 2 * way.x, 0, 0, 0, 1}, StoreMatrix);
        shape.SetPosition(from_.x - radius, from_.y - radius);
    }
};

class CVX_VornToolUI_ShapePolygon : public RoundShapeTool {
public:
    explicit CVX_VornToolUI_ShapePolygon(CVX_VornControlMatUI& canvas) : RoundShapeTool(canvas) {}

    void BuildShape(CVX_VornPathList& path, Stage) const override
    {
        AddCorners(path, std::clamp(GetPreferences().shape_poly_corners, 1, MostCorners), 1);
    }
};

class CVX_VornToolUI_ShapeStar : public RoundShapeTool {
public:
    explicit CVX_VornToolUI_ShapeStar(CVX_VornControlMatUI& canvas) : RoundShapeTool(canvas) {}

    void BuildShape(CVX_VornPathList& path, Stage) const override
    {
        AddCorners(path, 2 * std::clamp(GetPreferences().shape_star_pts, 1, MostCorners),
                   GetPreferences().shape_star_radius);
    }
};

class CVX_VornToolUI_ShapeSpiral : public ShapeTool {
    using ShapeTool::ShapeTool;

    // The distance from the center at each degree
    static std::vector<double> GetRadii(double largest)
    {
        constexpr size_t MostPoints = 2 * MostTurns * 360; // turns that narrow would go on for thousands
        const double turns = std::clamp<double>(GetPreferences().spiral_turns, 0.01, MostTurns);
        const double divergence = GetPreferences().spiral_divergence;
        const double widening = (divergence - 1) / ((turns + 1) * 1e6);
        std::vector<double> radii;
        for (double radius = 0, step = largest / (turns * 360); radii.size() < MostPoints;) {
            const double degree = static_cast<double>(radii.size());
            radii.push_back(radius);
            if (divergence == 1 ? degree + 1 >= turns * 360 : radius > largest)
                break;
            radius += step;
            if (divergence != 1)
                step = std::max(step + degree * widening, 0.0002);
        }
        return radii;
    }

    std::vector<Point> BuildSpiral() const
    {
        const CVX_VornPreferences& options = GetPreferences();
        const Point way = to_ - from_;
        const std::vector<double> radii = GetRadii(Length(way) * K);
        const double turned = options.spiral_divergence == 1 ? 0 : static_cast<double>(radii.size() % 360);
        std::vector<Point> points;
        for (size_t i = 0; i < radii.size(); ++i) {
            const double degrees = turned + static_cast<double>(i) * (options.spiral_clockwise ? -1 : 1);
            const double angle = Pi / 2 - std::atan2(way.y, way.x) + degrees * Pi / 180;
            if (radii[std::min(i + 1, radii.size() - 1)] >= options.spiral_inner_radius * K)
                points.push_back(from_ * K + Point{std::sin(angle), std::cos(angle)} * radii[i]);
        }
        return points;
    }

    void BuildShape(CVX_VornPathList& path, Stage stage) const override
    {
        const std::vector<Point> points = BuildSpiral();
        if (stage == Stage::Final) {
            path.AddSubpath(CVX_CurveFitter().FitSubpath(points, 0.2));
            return;
        }
        for (const Point point : points)
            path.LineTo(point);
        path.EndSubpath();
    }

    void ApplyStyle(CVX_VornObject& shape) const override
    {
        GetDefaultStyle().ApplyStroke(shape);
        shape.SetFillType(FillType::None);
    }
};

// ---- From the tip ----

class CVX_VornToolUI_ShapeArrow : public ShapeTool {
    using ShapeTool::ShapeTool;

    bool IsLongEnough() const override { return true; } // a click makes one of an inch
    void ApplyStyle(CVX_VornObject&) const override {}

    void BuildShape(CVX_VornPathList& path, Stage) const override
    {
        constexpr double HeadShare = 0.3, ShaftShare = 0.5; // of the length, and of the head's width
        Point size = (to_ == from_ ? Point{1, 1} : to_ - from_) * K;
        if (with_shift_)
            size.x = size.y = std::max(size.x, size.y);
        const Point tip = from_ * K;
        const double head = size.x / 2, shaft = head * ShaftShare, neck = size.y * HeadShare;
        std::vector<Point> corners = {tip, tip + Point{head, neck}};
        if (size.y != 0) {
            corners.insert(corners.end(), {tip + Point{shaft, neck}, tip + Point{shaft, size.y},
                                           tip + Point{-shaft, size.y}, tip + Point{-shaft, neck}});
        }
        corners.push_back(tip + Point{-head, neck});
        AddPolygon(path, corners);
    }
};

} // namespace

ToolPtr MakeShapeTool(CVX_VornControlMatUI& canvas, CVX_VornToolType type)
{
    switch (type) {
    case CVX_VornToolType::ShapeCircle: return std::make_unique<CVX_VornToolUI_ShapeCircle>(canvas);
    case CVX_VornToolType::ShapeTriangle: return std::make_unique<CVX_VornToolUI_ShapeTriangle>(canvas);
    case CVX_VornToolType::ShapeRectRounded: return std::make_unique<CVX_VornToolUI_ShapeRectRounded>(canvas);
    case CVX_VornToolType::ShapePolygon: return std::make_unique<CVX_VornToolUI_ShapePolygon>(canvas);
    case CVX_VornToolType::ShapeStar: return std::make_unique<CVX_VornToolUI_ShapeStar>(canvas);
    case CVX_VornToolType::ShapeArrow: return std::make_unique<CVX_VornToolUI_ShapeArrow>(canvas);
    case CVX_VornToolType::ShapeSpiral: return std::make_unique<CVX_VornToolUI_ShapeSpiral>(canvas);
    default: return std::make_unique<CVX_VornToolUI_ShapeRect>(canvas);
    }
}
