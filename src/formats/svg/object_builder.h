// The importer's side of the SVG parser: makes objects of what it is told.
#pragma once

#include "document/objects/object.h"
#include "formats/svg/parser/parser.h"

// An object joins its group when it ends, unless it is empty. Matrices are only stored meanwhile: points are mapped
// once, when the root is placed.
class SvgObjectBuilder final : public vxsvgparser::CVX_SvgParserCallbacks {
public:
    static constexpr int32_t RegMarksTag = 1; // of shapes whose id says that they are the registration marks

    explicit SvgObjectBuilder(double units_per_inch);

    ObjectPtr TakeRoot() { return std::move(root_); } // none when nothing was drawn
    CVX_Matrix3x3 GetPlacement() const;               // from the root's coordinates to internal units

    // What shapes inherit
    struct StyleLevel {
        vxsvgparser::CVX_SvgPaint fill = {.kind = vxsvgparser::CVX_SvgPaint::Color}, stroke;
        double fill_opacity = 1, stroke_opacity = 1;
        vxsvgparser::CVX_SvgLength stroke_width = {1};
        const std::vector<double>* dashes = nullptr;
    };

private:
    // An object that has begun
    struct Frame {
        ObjectPtr object;
        StyleLevel style;
        CVX_Matrix3x3 matrix = {};
        ObjectPtr cover = {}; // of a clip or mask group: becomes its last child
    };

    void OnBeginGroup(std::string_view id, const vxsvgparser::CVX_SvgElementStyle& style) override;
    void OnEndGroup() override;
    void OnBeginElement(std::string_view id) override;
    void OnEndElement() override;
    void OnBeginClipGroup(std::string_view id) override;
    void OnEndClipGroup() override { OnEndGroup(); }
    void OnBeginClipPath(std::string_view id) override;
    void OnEndClipPath() override { EndCover(); }
    void OnBeginMaskGroup(std::string_view id) override;
    void OnEndMaskGroup() override { OnEndGroup(); }
    void OnBeginMask(std::string_view id) override;
    void OnEndMask() override { EndCover(); }

    void OnTransform(const CVX_Matrix3x3& matrix) override { frames_.back().matrix = matrix; }
    void OnApplyViewBox(const vxsvgparser::CVX_SvgViewBox& view_box, const vxsvgparser::Box& viewport) override;
    void OnSetStyle(const vxsvgparser::CVX_SvgElementStyle& style) override;

    void OnMoveTo(Point to) override;
    void OnLineTo(Point to) override;
    void OnCurveTo(Point control1, Point control2, Point to) override;
    void OnQuadraticCurveTo(Point control, Point to) override;
    void OnArcTo(const vxsvgparser::EllipticalArc& arc) override;
    void OnClosePath() override;

    void OnRenderLine(const vxsvgparser::LineData& line) override;
    void OnRenderEllipse(const vxsvgparser::EllipseData& ellipse) override;
    void OnRenderRect(const vxsvgparser::RectData& rect) override;
    void OnRenderImage(const CVX_Image& picture, const vxsvgparser::Box& place) override;

    CVX_VornObject& Begin(ObjectPtr object, const std::wstring& name);
    Frame End();
    void BeginCoveredGroup(ClipMode mode, const std::wstring& name, const wchar_t* cover_name);
    void EndCover();
    CVX_VornObject& GetGroup() const;
    CVX_VornPathList& GetPath() const { return frames_.back().object->Path(); }
    CVX_VornPathList& ContinuePath();
    Point Resolve(vxsvgparser::CVX_SvgLength x, vxsvgparser::CVX_SvgLength y) const;

    std::vector<Frame> frames_; // the innermost last
    ObjectPtr root_;
    CVX_Matrix3x3 root_matrix_;
    // Both are the caller's choice, unless the drawing has a size on paper.
    double pixels_per_inch_; // for lengths in mm and inches
    Point units_per_inch_;
    int groups_begun_ = 0; // the first is the outermost svg element
    std::optional<vxsvgparser::CVX_SvgViewBox> root_view_box_;
};
