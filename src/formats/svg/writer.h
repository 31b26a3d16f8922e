// Writing SVG files: elements that are built and then write themselves, and the document that they go into.
#pragma once

#include "document/style/gradient.h"
#include "platform/system/files.h"

#include <memory>
#include <vector>

class CVX_FilePath;
class CVX_Image;
class CVX_SvgDocumentWriter;
class CVX_VornSubpath;

namespace svgtk {

class CVX_SvgObj {
public:
    virtual ~CVX_SvgObj() = default;
    virtual void Write(CVX_SvgDocumentWriter& document) const = 0;

    // Of paths, groups and images. Only the id is kept.
    void SetClipPath(const CVX_SvgObj& clip_path) { clip_path_id_ = clip_path.id; }
    void SetMask(const CVX_SvgObj& mask) { mask_id_ = mask.id; }

    std::wstring id;

protected:
    std::wstring clip_path_id_, mask_id_;
};

// Colors have red in the lowest byte. What SVG takes for granted isn't written.
struct CVX_SvgStyle {
    void Write(CVX_SvgDocumentWriter& document) const;

    std::optional<uint32_t> fill = {}, stroke = {};
    std::optional<int> gradient = {}; // its number; a fill color wins over it
    FillRule fill_rule = FillRule::EvenOdd;
    bool clips = false; // the shape is part of a clip path
    double fill_opacity = 1, stroke_opacity = 1;
    double stroke_width = 1, miter_limit = 4;
    StrokeCap cap = StrokeCap::Butt;
    StrokeJoin join = StrokeJoin::Miter;
    std::vector<double> dashes = {};
    BlendMode blend_mode = BlendMode::Normal;
};

struct CVX_SvgPathCommand {
    enum Type { MoveTo = 1, ClosePath = 2, LineTo = 3, CubicCurve = 6 };

    Type type = MoveTo;
    Point to = {};
    Point control1 = {}, control2 = {};
    bool absolute = true;
};

class CVX_SvgPath : public CVX_SvgObj {
public:
    void Write(CVX_SvgDocumentWriter& document) const override;

    // A move replaces a move before it; a line to the very point of a move is left out.
    void AddCommand(const CVX_SvgPathCommand& command);
    void AddSubpath(const CVX_VornSubpath& subpath, const CVX_Matrix3x3& to_file = {});

    std::optional<CVX_SvgStyle> style;

private:
    std::vector<CVX_SvgPathCommand> commands_;
};

// In the coordinates of what it fills
class CVX_SvgGradient : public CVX_SvgObj {
public:
    struct Stop {
        double offset;
        uint32_t color; // red in the lowest byte
        double opacity;
    };

    void Write(CVX_SvgDocumentWriter& document) const override;
    void AddStop(double offset, uint32_t color, double opacity) { stops.push_back({offset, color, opacity}); }

    bool is_radial = false;
    int number = 0; // the document gives it
    GradientGeometry geometry;
    CVX_Matrix3x3 transform;
    std::vector<Stop> stops;
};

class CVX_SvgImage : public CVX_SvgObj {
public:
    void Write(CVX_SvgDocumentWriter& document) const override;
    bool SetImage(const CVX_Image& image); // and its size in pixels; false when it can't be encoded

    double x = 0, y = 0, width = 100, height = 100;
    std::optional<std::string> png;
    std::wstring href; // written when there is no PNG
    std::optional<CVX_Matrix3x3> transform;
    double opacity = 1;
    BlendMode blend_mode = BlendMode::Normal;
};

// Elements that hold others
class SvgContainer : public CVX_SvgObj {
public:
    void Write(CVX_SvgDocumentWriter& document) const override;
    void AddChild(std::unique_ptr<CVX_SvgObj> child) { children_.push_back(std::move(child)); }

protected:
    explicit SvgContainer(std::string_view tag) : tag_(tag) {}

private:
    std::string_view tag_;
    std::vector<std::unique_ptr<CVX_SvgObj>> children_;
};

struct CVX_SvgGroup : SvgContainer {
    CVX_SvgGroup() : SvgContainer("g") {}
};
struct CVX_SvgDefs : SvgContainer {
    CVX_SvgDefs() : SvgContainer("defs") {}
};
// These two are numbered for as long as the program runs: "CLIP1", "MASK1" and so on.
struct CVX_SvgClipPath : SvgContainer {
    CVX_SvgClipPath();
};
struct CVX_SvgMask : SvgContainer {
    CVX_SvgMask();
};

struct CVX_SvgHeader {
    bool has_place = true; // else only the view box is written
    double x = 0, y = 0, width = 0, height = 0;
    double scale = 1;              // units of the view box in one of the above
    std::string_view units = "px"; // or "in", "cm", "mm"
};

} // namespace svgtk

// The file takes the place of an old one only in Close, when all of it is written.
class CVX_SvgDocumentWriter {
public:
    bool Write(const CVX_FilePath& file, const svgtk::CVX_SvgHeader& header); // opens it, up to the root's start tag
    bool Close();                                                             // false after any failure

    void AddGradient(svgtk::CVX_SvgGradient& gradient) { gradient.number = ++last_gradient_; } // doesn't write it

    // For elements
    CVX_SvgDocumentWriter& operator<<(std::string_view utf8);
    CVX_SvgDocumentWriter& operator<<(std::wstring_view text);
    CVX_SvgDocumentWriter& operator<<(double number); // six significant digits
    CVX_SvgDocumentWriter& operator<<(int number);

    std::wstring comment;
    std::vector<std::wstring> root_attributes; // written as they are

private:
    FileReplacement file_;
    int last_gradient_ = 0;
};

void WriteXmlEscaped(CVX_SvgDocumentWriter& document, std::wstring_view text);
