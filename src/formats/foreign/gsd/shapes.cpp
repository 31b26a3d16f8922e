/*
 * Turns the records of each object into contours, texts and pictures. MakeShape picks the class
 * for a kind, whose ReadRecord then gets one record at a time and pops its values from the Context
 * in order. The shape keeps what it learns until the record arrives that completes a drawing, so
 * the order of the records matters. Codes that a class has no use for go to the base, which
 * collects points, the closed mark and the stroke color; pictures ignore them instead.
 */
#include "formats/foreign/gsd/shapes.h"

#include "document/text/text.h"
#include "formats/foreign/curves.h"
#include "formats/foreign/pictures.h"

#include <utility>

namespace gsd {
namespace {

using Shape = CVX_FileGraphtecGsd_Shape;

constexpr double Inch = 25.4;

template<class Value>
Value PopFront(std::deque<Value>& values)
{
    // A record with too few values gives 0 for those it lacks.
    if (values.empty())
        return 0;
    const Value first = values.front();
    values.pop_front();
    return first;
}

// Needs at least one point; the callers check for two and for four.
void DrawLines(ShapeBuilder& builder, std::span<const Point> points)
{
    builder.OnMoveTo(points[0].x, points[0].y);
    for (const Point point : points.subspan(1))
        builder.OnLineTo(point.x, point.y);
}

// They continue the open contour when they start near its end.
void DrawCurves(ShapeBuilder& builder, const std::vector<CVX_BezierSegment>& curves)
{
    if (curves.empty() || !builder.current_shape)
        return;
    const CVX_VornSubpath* open = builder.current_shape->Path().Current();
    // The last point is in internal units already, so the start is scaled for the comparison,
    // while the builder gets its points unscaled.
    if (!open || !AreNear(open->LastPoint()->Position(), curves[0].start * builder.scale, 1))
        builder.OnMoveTo(curves[0].start.x, curves[0].start.y);
    for (const CVX_BezierSegment& curve : curves)
        builder.OnCurveTo(curve.control1, curve.control2, curve.end);
}

class CVX_FileGraphtecGsd_Line : public Shape {
    void ReadRecord(Code code, Context& context) override
    {
        // Each point draws the line again from its start. A long one would grow with the square of its points.
        constexpr size_t MostRedrawn = 16;
        Shape::ReadRecord(code, context);
        if (code != Code::Point || points_.size() < 2)
            return;
        // The third point draws the line through all three; the 17th draws only the piece from the
        // 16th.
        DrawLines(context.builder, std::span(points_).last(points_.size() > MostRedrawn ? 2 : points_.size()));
        context.builder.OnEndPath();
    }
};

class CVX_FileGraphtecGsd_Polyline : public Shape {
    void ReadRecord(Code code, Context& context) override
    {
        if (code == Code::VertexCount) {
            left_ = context.PopFrontInt();
        } else if (code == Code::Vertex) {
            const Point to = context.PopPoint();
            context.builder.OnLineTo(to.x, to.y);
            // A count of 3 ends the contour at the third vertex, and whether it closes must be
            // known by then. Without a count the first vertex makes left_ -1, so the contour isn't
            // ended here.
            if (--left_ == 0)
                context.builder.OnEndPath(closed_ ? Ending::Close : Ending::DetectClosed);
        } else {
            Shape::ReadRecord(code, context);
        }
    }

    int64_t left_ = 0;
};

// Rounded ones too; their corners come sharp.
class CVX_FileGraphtecGsd_Rect : public Shape {
    void ReadRecord(Code code, Context& context) override
    {
        Shape::ReadRecord(code, context);
        if (code != Code::Point || points_.size() < 4)
            return;
        DrawLines(context.builder, std::span(points_).first(4));
        context.builder.OnEndPath(Ending::Close);
    }
};

class CVX_FileGraphtecGsd_Arc : public Shape {
    void ReadRecord(Code code, Context& context) override
    {
        if (code == Code::Point && !points_.empty())
            points_.push_back(context.PopPair()); // the radii follow the center
        else if (code == Code::Angle)
            angles_.push_back(context.PopFrontReal());
        else if (code == Code::Ratio)
            ratio_ = context.PopFrontReal();
        else
            Shape::ReadRecord(code, context);
        // The Closed record starts the drawing, so center, radii, angles and ratio must have come
        // before it.
        if (code == Code::Closed && points_.size() >= 2)
            Draw(context.builder);
    }

    void Draw(ShapeBuilder& builder) const
    {
        // A second radius of 0 means the same as the first, before the ratio applies: 10 and 0
        // with a ratio of 0.5 give 10 and 5.
        const Point radii = {points_[1].x, (points_[1].y != 0 ? points_[1].y : points_[1].x) * ratio_};
        if (closed_) {
            // Ends an open contour, which DrawCurves might otherwise continue.
            builder.OnEndPath();
            DrawCurves(builder, Arc{points_[0], radii, std::numbers::pi, FullTurn}.ToCurves(QuarterTurn));
            builder.OnEndPath(Ending::Close);
        } else if (angles_.size() >= 2) { // which count with y upwards
            // In degrees, from 270 to 0: between is 270, and as the first angle is the larger, the
            // sweep is 360 - 270 = 90. Start and sweep are negated below, since y runs downwards
            // there.
            const double between = std::min(std::abs(angles_[1] - angles_[0]), FullTurn);
            const double sweep = angles_[0] > angles_[1] ? FullTurn - between : between;
            DrawCurves(builder, Arc{points_[0], radii, -angles_[0], -sweep}.ToCurves(QuarterTurn));
            builder.OnEndPath(Ending::AsItIs);
        }
    }

    std::vector<double> angles_;
    double ratio_ = 1;
};

class CVX_FileGraphtecGsd_Spline : public Shape {
    void ReadRecord(Code code, Context& context) override
    {
        if (code == Code::ControlPoint)
            spline_.controls.push_back(context.PopPoint());
        else if (code == Code::KnotCount)
            knot_count_ = context.PopFrontInt();
        else if (code == Code::Knot)
            spline_.knots.push_back(context.PopFrontReal());
        else
            Shape::ReadRecord(code, context);
        // The last knot draws the curve, so the count and all control points must have come
        // earlier. The exchange below leaves an empty spline for another curve.
        if (code != Code::Knot || spline_.knots.size() != knot_count_)
            return;
        context.builder.OnEndPath();
        DrawCurves(context.builder, std::exchange(spline_, {}).ToCurves());
        context.builder.OnEndPath(closed_ ? Ending::Close : Ending::DetectClosed);
    }

    CVX_BSplineCurve spline_;
    size_t knot_count_ = 0;
};

class CVX_FileGraphtecGsd_Text : public Shape {
    void ReadRecord(Code code, Context& context) override
    {
        switch (code) {
        case Code::CharacterSize: size_ = context.PopPair().y / Inch; break;
        case Code::Text: text_ = context.text; break;
        case Code::FaceName: font_.CreateByName(context.text); break;
        case Code::TextEnd: AddText(context.builder); break;
        default: Shape::ReadRecord(code, context);
        }
    }

    // In the place of the shape that was begun for it
    void AddText(ShapeBuilder& builder)
    {
        if (!builder.current_shape || points_.empty() || size_ <= 0)
            return;
        // The shape begun for the text is taken out and current_shape becomes null, so color
        // records that follow find nothing to change.
        std::exchange(builder.current_shape, nullptr)->DetachFromParent();
        auto text = std::make_unique<CVX_VornObjectGroupText>();
        for (const wchar_t character : std::exchange(text_, {})) {
            auto glyph = std::make_unique<CVX_VornObjectGlyph>(character, font_, size_);
            if (glyph->LoadOutline())
                text->InsertGlyph(std::move(glyph));
        }
        // Points are in millimeters, text in inches: a y of 50.8 mm and a size of 1 inch give 2 -
        // 1 = 1.
        text->SetPosition(points_[0].x / Inch, points_[0].y / Inch - size_);
        if (!text->Children().empty())
            builder.current_group->AddChild(std::move(text));
    }

    std::wstring text_;
    CVX_VornFont font_;
    double size_ = 0; // in inches
};

// Place and size must come before the pixels, since AddImage uses what is known by then.
class CVX_FileGraphtecGsd_Image : public Shape {
    void ReadRecord(Code code, Context& context) override
    {
        if (code == Code::Point)
            foot_ = context.PopPoint() / Inch;
        else if (code == Code::ImageSize)
            size_ = context.PopPair() / Inch;
        else if (code == Code::Pixels)
            AddImage(context.in, context.builder);
    }

    // The pixels follow their record. Pictures of fewer than 24 bits are passed over.
    void AddImage(FileCursor& in, ShapeBuilder& builder) const
    {
        const uint32_t width = in.U32(), height = in.U32(), bytes_each = in.U32() / 8;
        in.Skip(2);
        // Rows are padded to a multiple of 4 bytes: 5 pixels of 3 bytes make 15, so a row takes
        // 16.
        const uint64_t row_bytes = (uint64_t{width} * bytes_each + 3) / 4 * 4;
        // A row of 0 bytes must be caught first, because CanHold divides by it. The check also
        // keeps a false height from asking for a huge picture.
        if (row_bytes == 0 || !in.CanHold(height, row_bytes))
            return;
        CVX_Image picture;
        // Skipping the pixels brings the cursor to the next record.
        if (bytes_each < 3 || !MakeWhitePicture(picture, width, height))
            return in.Skip(height * row_bytes);
        for (int y = 0; y < picture.height; ++y)
            SetRow(picture, y, in.Bytes(row_bytes), bytes_each);
        // Later records of this object belong to the shape begun before the picture, so that is
        // made current again.
        CVX_VornObject* shape = builder.current_shape;
        // A foot at (1, 5) with a size of (2, 3) gives left 1, top 2, right 3 and bottom 5.
        builder.OnAddImage(picture, {foot_.x, foot_.y - size_.y, foot_.x + size_.x, foot_.y});
        builder.current_shape = shape;
    }

    Point foot_, size_; // in inches; the bottom left corner
};

} // namespace

uint32_t Context::PopFrontInt()
{
    return PopFront(integers);
}

double Context::PopFrontReal()
{
    return PopFront(reals);
}

void CVX_FileGraphtecGsd_Shape::ReadRecord(Code code, Context& context)
{
    if (code == Code::Point)
        points_.push_back(context.PopPoint());
    else if (code == Code::Closed)
        closed_ = context.PopFrontInt() != 0;
    else if (code == Code::StrokeColor && context.builder.current_shape)
        context.builder.current_shape->SetStrokeColor(CVX_VornColor::FromColorRef(context.PopFrontInt()));
}

std::unique_ptr<CVX_FileGraphtecGsd_Shape> MakeShape(Kind kind)
{
    switch (kind) {
    case Kind::Line: return std::make_unique<CVX_FileGraphtecGsd_Line>();
    case Kind::Polyline: return std::make_unique<CVX_FileGraphtecGsd_Polyline>();
    case Kind::Arc: return std::make_unique<CVX_FileGraphtecGsd_Arc>();
    case Kind::Spline: return std::make_unique<CVX_FileGraphtecGsd_Spline>();
    case Kind::Text: return std::make_unique<CVX_FileGraphtecGsd_Text>();
    case Kind::Rect:
    case Kind::RoundedRect: return std::make_unique<CVX_FileGraphtecGsd_Rect>();
    case Kind::Image: return std::make_unique<CVX_FileGraphtecGsd_Image>();
    }
    // Null for any other kind, whose records the reader then passes over.
    return nullptr;
}

} // namespace gsd
