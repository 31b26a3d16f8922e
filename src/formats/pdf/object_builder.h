// Makes document objects of what the reader finds on a page. They are in internal units, with y growing downwards from
// the page's origin.
#pragma once

#include "document/objects/group.h"
#include "formats/pdf/reader/parser_context.h"

#include <map>

class PdfObjectBuilder : private vxpdf::PdfClient {
public:
    explicit PdfObjectBuilder(bool with_images);

    // Once. None when the page can't be read and nothing of it arrived, and when it was given up.
    ObjectPtr Build(const CVX_FilePath& file, int page_index);

    bool IsLocked() const { return reader_.IsLocked(); }
    Flags<LeftOut> left_out;

private:
    struct CVX_PdfImportState {
        CVX_Matrix3x3 matrix, form_matrix;              // to internal units; the latter as the form began
        uint32_t fill_color = 0, stroke_color = 0;      // red in the lowest byte
        const vxpdf::CVX_PdfPattern* pattern = nullptr; // fills in the place of the color
        const vxpdf::CVX_PdfPattern* stroke_pattern = nullptr;
        double fill_alpha = 1, stroke_alpha = 1;
        double form_fill_alpha = 1, form_stroke_alpha = 1;
        CVX_VornObject* faded = nullptr; // a group that fades as a whole when the state ends
        double faded_alpha = 1;
        CVX_VornObject* form_group = nullptr; // holds what the form that began here draws, from that child on
        int form_start = 0;
        Bounds form_box;
        BlendMode blend_mode = BlendMode::Normal;
        BlendMode group_blend_mode = BlendMode::Normal; // of the transparency group around
        std::optional<double> line_width;               // as the content gives it, like the dashes
        std::vector<double> dashes;
        int line_cap = 0, line_join = 0;
        double miter_limit = 10;
        CVX_VornObject* group = nullptr;    // takes what is painted: the innermost clip or mask group, or the result
        int depth = 0;                      // of that group
        CVX_VornObject* masked = nullptr;   // the group under the soft mask that was set here
        std::optional<uint32_t> mask_color; // of all that is painted: of such a mask, only the shape counts
        std::optional<Bounds> clip_area;
    };

    void OnMoveTo(Point to) override;
    void OnLineTo(Point to) override;
    void OnCurveTo(Point control1, Point control2, Point to) override;
    void OnRectangle(Point corner, double width, double height) override;
    void OnClosePath() override;
    void OnClip(bool even_odd) override;

    void OnStroke() override;
    void OnFill(bool even_odd) override { Fill(even_odd, false); }
    void OnFillStroke(bool even_odd) override { Fill(even_odd, true); }
    void OnCloseFillStroke(bool even_odd) override;
    void OnEndPath() override;

    void OnSaveState() override;
    void OnRestoreState() override;
    void OnConcatMatrix(const CVX_Matrix3x3& matrix) override;
    void OnBeginForm(const Bounds& clip, bool is_transparency_group) override;
    void OnStrokeRgb(const RgbColor& color) override;
    void OnFillRgb(const RgbColor& color) override;
    void OnFillPattern(const vxpdf::CVX_PdfPattern& pattern) override;
    void OnStrokePattern(const vxpdf::CVX_PdfPattern& pattern) override { State().stroke_pattern = &pattern; }
    void OnStrokeAlpha(double alpha) override;
    void OnFillAlpha(double alpha) override;
    void OnBlendMode(int mode) override;
    void OnLineWidth(double width) override { State().line_width = width; }
    void OnDash(std::span<const double> lengths) override;
    void OnLineCap(int cap) override { State().line_cap = std::clamp(cap, 0, 2); }
    void OnLineJoin(int join) override { State().line_join = std::clamp(join, 0, 2); }
    void OnMiterLimit(double limit) override { State().miter_limit = limit; }

    void OnPageBox(const Bounds& box) override;
    void OnBeginSoftMask(vxpdf::SoftMask kind) override;
    void OnSoftMaskPainted() override;
    void OnEndSoftMask() override;
    void OnShading(const vxpdf::CVX_PDFParser_Gradient& shading) override;
    bool WantsImages() const override { return with_images_; }
    bool OnImageAgain(const void* identity) override;
    void OnImage(const CVX_Image& picture, const void* identity) override;
    bool WantsText() const override { return false; }
    void OnLeftOut(LeftOut kind) override { left_out |= kind; }

    CVX_PdfImportState& State() { return states_.back(); }
    Point Place(Point point);
    CVX_VornPathList* ContinuePath();
    void EndContour(Ending ending);
    ObjectPtr EndPath(ObjectPtr& clip_path);

    void Fill(bool even_odd, bool strokes);
    void FillWithCells(const CVX_VornObject& shape);
    void SetFill(CVX_VornObject& shape);
    void SetGradient(CVX_VornObject& shape, const vxpdf::CVX_PDFParser_Gradient& shading, const CVX_Matrix3x3& matrix);
    void SetStroke(CVX_VornObject& shape);
    void SetDashes(CVX_VornObject& shape);
    void AddStroked(ObjectPtr shape);

    void Spend(size_t bytes);
    void Add(ObjectPtr object);
    bool IsPaper(const CVX_Image& picture) const;
    void AddImage(ObjectPtr image);
    bool BeginGroup(const wchar_t* name_format);
    void BeginClip(ObjectPtr path);
    void ClipForm();
    void RepeatSoftMask();

    vxpdf::CVX_PdfParserContext reader_{*this};
    bool with_images_;
    ObjectPtr result_;
    std::optional<Bounds> page_area_;
    std::vector<CVX_PdfImportState> states_{1};
    ObjectPtr shape_;                   // the path that is being built
    std::optional<FillRule> clip_rule_; // when it is going to clip
    bool out_of_reach_ = false;         // it leads far beyond any mat
    int clip_counter_ = 0;
    std::vector<CVX_PdfImportState> covered_;                      // the states that go on when the mask is painted
    ObjectPtr too_deep_ = std::make_unique<CVX_VornObjectGroup>(); // takes the masks of groups that can't be made
    std::map<const void*, ObjectPtr> images_;                      // those that were read, each packed once
    size_t memory_ = 0;
};
