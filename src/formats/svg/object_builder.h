// The importer's side of the SVG parser: makes objects of what it is told.
#pragma once

#include "document/pictures/image_object.h"
#include "document/pictures/pattern_fill.h"
#include "document/text/font_cache.h"
#include "formats/import/importer.h"
#include "formats/svg/filters.h"
#include "formats/svg/parser/parser.h"

#include <list>
#include <map>
#include <set>

// An object joins its group when it ends, unless it is empty. Matrices are only stored meanwhile: points are mapped
// once, when the root is placed.
class SvgObjectBuilder final : public vxsvgparser::CVX_SvgParserCallbacks {
public:
    static constexpr int32_t RegMarksTag = -1;  // of shapes whose id says that they are the registration marks
    static constexpr double FirstFontSize = 16; // as browsers begin with

    explicit SvgObjectBuilder(double units_per_inch);

    ObjectPtr TakeRoot() { return std::move(root_); } // none when nothing was drawn
    CVX_Matrix3x3 GetPlacement() const;               // from the root's coordinates to internal units
    // Once the root is placed: stroke widths, dashes and gradients follow the scale that each shape has got.
    void FitLooks(CVX_VornObject& placed) const;
    // Afterwards, since they show how it looks
    void ApplyFilters(const CVX_VornObject& placed, size_t first = 0);

    Flags<LeftOut> left_out;
    std::set<std::wstring> missing_fonts;
    std::optional<Point> page; // in inches, when nothing says how large it should be

    enum class Role : uint8_t { Drawn, Clip, AlphaMask };

    // What shapes inherit
    struct StyleLevel {
        vxsvgparser::CVX_SvgPaint fill = {.color = vxsvgparser::CVX_SvgColor()}, stroke = {};
        vxsvgparser::CVX_SvgPaint marked_fill = {}, marked_stroke = {}; // of the shape that a marker stands on
        vxsvgparser::CVX_SvgColor color = {};                           // the current one
        double fill_opacity = 1, stroke_opacity = 1;
        double opacity = 1; // of the shape alone
        vxsvgparser::CVX_SvgLength stroke_width = {1};
        const std::vector<vxsvgparser::CVX_SvgLength>* dashes = nullptr;
        double miter_limit = 4;
        StrokeCap cap = StrokeCap::Butt;
        StrokeJoin join = StrokeJoin::Miter;
        FillRule fill_rule = FillRule::Winding, clip_rule = FillRule::Winding;
        BlendMode blend_mode = BlendMode::Normal;
        vxsvgparser::CVX_SvgReference marker_start = nullptr, marker_mid = nullptr, marker_end = nullptr;
        bool keeps_stroke_width = false;
        bool has_stroke_below = false; // the fill
        bool is_visible = true;
        const std::string* font_family = nullptr;
        double font_size = FirstFontSize;
        vxsvgparser::CVX_SvgLength letter_spacing = {};
        bool is_bold = false, is_italic = false;
        double text_anchor = 0;
        Role role = Role::Drawn;
        Point viewport = {100, 100}; // what percentages refer to
    };

private:
    // An object that has begun
    struct Frame {
        ObjectPtr object;
        StyleLevel style;
        size_t first_filter = 0; // of those within the object
        CVX_Matrix3x3 matrix = {};
        std::optional<Point> origin = {};     // of the matrix, in shares of the object's bounds
        std::optional<Bounds> mask_area = {}; // what lies outside is no part of the mask
        std::optional<Bounds> view = {};      // of an inner drawing, which isn't seen outside
        vxsvgparser::CVX_SvgReference filter = nullptr;
        const CVX_VornPatternFill* pattern = nullptr; // that fills it
    };

    void OnBeginGroup(std::string_view id) override;
    void OnEndGroup() override;
    void OnBeginElement(std::string_view id) override;
    void OnEndElement() override;
    void OnBeginCoveredGroup(std::string_view id, ClipMode mode) override;
    void OnEndCoveredGroup() override { OnEndGroup(); }
    void OnBeginCover(const vxsvgparser::CVX_SvgElement& cover) override;
    void OnEndCover() override;
    bool OnBeginTile(const vxsvgparser::CVX_SvgElement& element,
                     const vxsvgparser::CVX_SvgPatternDef& pattern) override;
    void OnEndTile() override;
    std::vector<vxsvgparser::MarkerPlace> ListMarkers() override;
    void OnBeginMarker(const vxsvgparser::MarkerPlace& place, const CVX_Matrix3x3& matrix) override;
    void OnEndMarker() override { OnEndGroup(); }

    void OnTransform(const CVX_Matrix3x3& matrix, const std::optional<vxsvgparser::CVX_SvgOrigin>& origin) override;
    void OnApplyViewport(const vxsvgparser::ViewportData& viewport) override;
    void OnSetStyle(const vxsvgparser::CVX_SvgElementStyle& style) override;
    void OnInheritStyle(const vxsvgparser::CVX_SvgElementStyle& style) override;

    void OnMoveTo(Point to) override;
    void OnLineTo(Point to) override;
    void OnCurveTo(Point control1, Point control2, Point to) override;
    void OnQuadraticCurveTo(Point control, Point to) override;
    void OnArcTo(const vxsvgparser::EllipticalArc& arc) override;
    void OnClosePath() override;

    void OnRenderLine(const vxsvgparser::LineData& line) override;
    void OnRenderEllipse(const vxsvgparser::EllipseData& ellipse) override;
    void OnRenderRect(const vxsvgparser::RectData& rect) override;
    bool OnRenderKnownImage(const vxsvgparser::ImageData& image) override;
    void OnRenderImage(const CVX_Image& picture, std::string_view file, const vxsvgparser::ImageData& image) override;
    void OnMissingImage() override { left_out |= LeftOut::Pictures; }
    std::vector<vxsvgparser::TextRun> LayOutText(const vxsvgparser::TextData& text) override;
    void OnRenderText(vxsvgparser::TextRun& run) override;
    void OnMissingText() override { left_out |= LeftOut::Texts; }

    // The tree
    CVX_VornObject& Begin(ObjectPtr object, const std::wstring& name);
    Frame End();
    CVX_VornObject& GetGroup() const;

    // Looks
    void SetFill(CVX_VornObject& shape, const StyleLevel& style);
    void SetStroke(CVX_VornObject& shape, const StyleLevel& style);
    void SetDashes(CVX_VornObject& shape, const StyleLevel& style);
    std::unique_ptr<CVX_VornObject> MakeGradientLine(CVX_VornObject& shape, const StyleLevel& style);
    std::unique_ptr<CVX_VornObject> PutStrokeBelow(CVX_VornObject& shape, const StyleLevel& style);
    CVX_VornGradient MakeGradient(const vxsvgparser::CVX_SvgGradientDef& from, const Bounds& box) const;

    void KeepFilter(const Frame& frame);

    const OpenedFont& OpenFont(const std::string& family, bool bold, bool italic);

    // Geometry
    CVX_VornPathList& GetPath() const { return frames_.back().object->Path(); }
    CVX_VornPathList& ContinuePath();
    void EndContour(Ending ending = Ending::AsItIs);
    double Resolve(vxsvgparser::CVX_SvgLength length, double whole, double letter_size = FirstFontSize) const;
    Point Resolve(vxsvgparser::CVX_SvgLength x, vxsvgparser::CVX_SvgLength y) const;
    double GetScaleOnPage() const;

    std::vector<Frame> frames_; // the innermost last
    ObjectPtr root_;
    size_t points_of_lines_ = 0; // that have a gradient
    bool keeps_unpainted_ = false, hides_unpainted_ = false, hides_lines_ = false;
    CVX_Matrix3x3 root_matrix_;
    double units_per_inch_; // the caller's choice, unless the drawing has a size on paper
    // In the shapes' own coordinates, until the scale is known; the shape's tag is the number, from 1
    std::vector<std::vector<double>> dashes_;
    std::vector<FilteredObject> filtered_;
    std::map<std::string_view, std::unique_ptr<CVX_VornObjectImage>> images_; // by their references
    size_t filter_work_left_ = 30'000'000;                                    // in pixels
    std::map<std::tuple<std::string, bool, bool>, OpenedFont> fonts_;

    // A pattern as it is drawn for shapes of one size
    struct Tile {
        const vxsvgparser::CVX_SvgElement* element;
        Bounds place;                 // in the shape's coordinates
        CVX_Matrix3x3 transform = {}; // of the whole grid
        CVX_Matrix3x3 to_pixels = {}; // from the content
        CVX_VornPatternFill fill = {};
        bool is_drawn = false;
    };
    std::list<Tile> tiles_;
    Tile* open_tile_ = nullptr;
    double pixels_of_tiles_ = 0;
};

// For the builder's files. Matrices are only stored yet, not applied to the points; the own bounds are those before the
// object's own matrix.
Bounds GetOwnBounds(const CVX_VornObject& object);
Bounds GetStoredBounds(const CVX_VornObject& object);
CVX_Matrix3x3 ToBox(const Bounds& box); // from the unit square
bool IsOf(vxsvgparser::CVX_SvgReference reference, vxsvgparser::CVX_SvgElementType type);
