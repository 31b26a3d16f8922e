#include "formats/export/pdf_exporter.h"

#include "cutting/marks/marks_layout.h"
#include "document/objects/object_tree.h"
#include "document/pictures/image_object.h"
#include "document/pictures/pattern_fill.h"
#include "document/project/page.h"
#include "document/project/project.h"
#include "document/project/tile_settings.h"
#include "document/style/gradient.h"
#include "document/style/line_style.h"
#include "formats/export/exported_shapes.h"
#include "formats/export/pdf_export_target.h"
#include "imaging/image.h"
#include "platform/system/cancel.h"
#include "platform/system/files.h"
#include "platform/system/text.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <utility>

namespace {

constexpr double PointsPerUnit = 72 / InternalUnitsFactor;

// Each with a blank after it. PDF knows no exponents.
std::string Numbers(std::initializer_list<double> numbers, int decimals = 4)
{
    std::string text;
    for (const double number : numbers) {
        char digits[32];
        const double limited = std::isnan(number) ? 0 : std::clamp(number, -2e9, 2e9);
        std::string_view written(
            digits, std::to_chars(digits, std::end(digits), limited, std::chars_format::fixed, decimals).ptr);
        written = written.substr(0, written.find_last_not_of('0') + 1);
        written.remove_suffix(written.ends_with('.'));
        text.append(written == "-0" ? "0" : written).push_back(' ');
    }
    return text;
}

std::string Rgb(const CVX_VornColor& color)
{
    const uint32_t packed = color.ToColorRef();
    return Numbers({(packed & 255) / 255.0, (packed >> 8 & 255) / 255.0, (packed >> 16 & 255) / 255.0}, 6);
}

// A function from 0 to 1 that runs straight from stop to stop
std::string MakeRamp(std::vector<GradientStop> stops, std::string (*value)(const GradientStop&))
{
    std::ranges::stable_sort(stops, {}, &GradientStop::offset);
    if (stops.front().offset > 0)
        stops.insert(stops.begin(), {0, stops.front().color, stops.front().opacity});
    if (stops.back().offset < 1 || stops.size() == 1)
        stops.push_back({1, stops.back().color, stops.back().opacity});
    std::string functions, bounds, encode;
    for (size_t i = 1; i < stops.size(); ++i) {
        functions += "<</FunctionType 2/Domain[0 1]/N 1/C0[" + value(stops[i - 1]) + "]/C1[" + value(stops[i]) + "]>>";
        bounds += i > 1 ? Numbers({stops[i - 1].offset}, 6) : "";
        encode += "0 1 ";
    }
    return "<</FunctionType 3/Domain[0 1]/Functions[" + functions + "]/Bounds[" + bounds + "]/Encode[" + encode + "]>>";
}

// Such a mask hides what a clip would.
bool IsSolidWhite(const CVX_VornObject& mask)
{
    if (!mask.Children().empty())
        return mask.Children().size() == 1 && IsSolidWhite(*mask.GetChild(0));
    return mask.GetType() != CVX_VornObjectType::Image &&
           ValueOf(mask, &CVX_VornObject::GetFillType) == FillType::Color &&
           ValueOf(mask, &CVX_VornObject::GetFillColor).ToColorRef() == 0xFFFFFF &&
           ValueOf(mask, &CVX_VornObject::GetFillOpacity) == 1 && !mask.HasStroke();
}

// One file
class PageWriter {
public:
    // The area is the mat, or a tile.
    PageWriter(const CVX_VornExportOptions& options, const Bounds& area, bool is_tile)
        : options_(options), tile_(is_tile ? std::optional(area) : std::nullopt),
          size_(Point{area.Width(), area.Height()} * PointsPerUnit), target_(size_.x, size_.y),
          to_file_(Translation({-area.left, -area.bottom})), selected_only_(options.selectedOnly)
    {
        to_file_.Scale(PointsPerUnit, -PointsPerUnit);
    }

    bool Write(CVX_VornProject& project, const CVX_VornPage& page, const CVX_FilePath& file)
    {
        std::string content;
        for (const ObjectPtr& layer : page.Root().Children())
            content += WriteObject(*layer);
        if (options_.withRegMarks && GetCurrentRegMarks()) {
            const CVX_VornRegMarksLayout marks = LayoutRegMarks(project, page);
            selected_only_ = false;
            for (CVX_VornObject* mark : marks.GetShapes())
                content += WriteObject(*mark);
        }
        if (blends_with_paper_) {
            CVX_Image paper; // a white shape would be cut
            paper.Allocate(1, 1, 24);
            std::ranges::fill(paper.pixels, uint8_t{255});
            content = "q\n" + Numbers({size_.x, 0, 0, size_.y, 0, 0}) + "cm\n" +
                      target_.AddResource("XObject", target_.AddImageXObject(paper)) + " Do\nQ\n" + content;
        }
        return target_.Close(content, file);
    }

private:
    // The tree. Each of these returns operators that leave the state as it was.

    std::string WriteObject(CVX_VornObject& object)
    {
        if (!object.IsVisible() || IsCancelled())
            return {};
        if (!object.Children().empty())
            return WriteChildren(object);
        if (selected_only_ && !object.IsSelected())
            return {};
        const auto* image = dynamic_cast<const CVX_VornObjectImage*>(&object);
        return image ? WriteImage(*image) : WriteShape(object);
    }

    std::string WriteChildren(const CVX_VornObject& group)
    {
        std::string content;
        for (const ObjectPtr& member : GetMembers(group))
            content += WriteObject(*member);
        CVX_VornObject* cover = GetClip(group);
        if (!cover || content.empty())
            return content;
        if (group.GetClipMode() == ClipMode::Path || IsSolidWhite(*cover)) {
            const std::string outline = WriteOutlines(*cover);
            return outline.empty() ? "" : "q\n" + outline + (IsWinding(*cover) ? "W n\n" : "W* n\n") + content + "Q\n";
        }
        const bool selected_only = std::exchange(selected_only_, false);
        const std::string mask = WriteObject(*cover);
        selected_only_ = selected_only;
        return WriteMasked(content, mask);
    }

    // As opaque as the mask is bright
    std::string WriteMasked(const std::string& content, const std::string& mask)
    {
        const auto add_form = [&](const std::string& operators) {
            return target_.AddObject("<</Type/XObject/Subtype/Form/Group<</S/Transparency/CS/DeviceRGB>>/BBox[0 0 " +
                                         Numbers({size_.x, size_.y}) + "]/Resources " + target_.GetResources() + ">>",
                                     operators);
        };
        const std::string state = SetState("/SMask<</S/Luminosity/G " + add_form(mask) + ">>");
        return "q\n" + state + target_.AddResource("XObject", add_form(content)) + " Do\nQ\n";
    }

    // Pictures

    std::string WriteImage(const CVX_VornObjectImage& image)
    {
        if (options_.compatible || (tile_ && !tile_->Overlaps(image.GetBounds())))
            return {};
        std::string object;
        if (const std::wstring extension = image.side_file.GetExtension();
            EqualsIgnoreCase(extension, L"jpg") || EqualsIgnoreCase(extension, L"jpeg")) {
            if (const std::optional<std::string> jpeg = ReadWholeFile(image.side_file.GetPath()))
                object = target_.AddJpegXObject(*jpeg);
        }
        if (CVX_Image picture; object.empty() && image.LoadImage(picture))
            object = target_.AddImageXObject(picture);
        if (object.empty())
            return {};
        return "q\n" + SetTransparency(image) + Place(object, {image.width, image.height}, image.GetPictureMatrix()) +
               "Q\n";
    }

    // The matrix leads from the picture's pixels to internal units.
    std::string Place(const std::string& picture, Point pixels, const CVX_Matrix3x3& matrix)
    {
        CVX_Matrix3x3 m = {pixels.x, 0, 0, 0, -pixels.y, 0, 0, pixels.y, 1};
        m.Concat(matrix);
        m.Concat(to_file_);
        return Numbers({m.m00, m.m01, m.m10, m.m11, m.m20, m.m21}) + "cm\n" + target_.AddResource("XObject", picture) +
               " Do\n";
    }

    // Outlines

    static bool IsWinding(const CVX_VornObject& object)
    {
        return ValueOf(object, &CVX_VornObject::GetFillRule) == FillRule::Winding;
    }

    std::string WriteOutlines(const CVX_VornObject& object) const
    {
        if (!object.IsVisible())
            return {};
        std::string path = object.Children().empty() ? WriteContours(object.GetEffectivePath(), object) : "";
        for (const ObjectPtr& child : object.Children())
            path += WriteOutlines(*child);
        return path;
    }

    std::string WriteContours(const CVX_VornPathList& contours, const CVX_VornObject& shape) const
    {
        const auto place = [&](const CVX_VornPathPoint* point) {
            const Point placed = to_file_.Map(point->Position());
            return Numbers({placed.x, placed.y});
        };
        std::string path;
        for (const CVX_VornSubpath* contour : GetExportedContours(contours, shape)) {
            if (!contour->FirstNode())
                continue;
            path += place(contour->FirstNode()) + "m\n";
            for (const PathSegment& segment : contour->Segments()) {
                path += segment.IsCurve()
                            ? place(segment.control1) + place(segment.control2) + place(segment.end) + "c\n"
                            : place(segment.end) + "l\n";
            }
            path += contour->closed ? "h\n" : "";
        }
        return path;
    }

    // Shapes

    std::string WriteShape(CVX_VornObject& shape)
    {
        std::string path;
        ForEachExportedPath(shape, tile_, options_.compatible,
                            [&](const CVX_VornPathList& contours) { path += WriteContours(contours, shape); });
        if (path.empty())
            return {};

        FillType fill = options_.compatible ? FillType::Color : GetExportedFillType(shape);
        if (options_.compatible && shape.HasDash())
            fill = FillType::None;
        const std::string stroke = SetStroke(shape), rule = IsWinding(shape) ? "\n" : "*\n";
        const CVX_VornGradient* gradient = ValueOf(shape, &CVX_VornObject::GetGradient);
        std::string paint, area; // a fill that the path's own operator can do, or one that comes before it
        if (fill == FillType::Color) {
            paint = Rgb(ValueOf(shape, &CVX_VornObject::GetFillColor)) + "rg\n";
        } else if (fill == FillType::Gradient && gradient && !gradient->stops.empty()) {
            paint = SetGradient(*gradient, [](const GradientStop& stop) { return Rgb(stop.color); });
            if (std::ranges::any_of(gradient->stops, [](const GradientStop& stop) { return stop.opacity < 1; })) {
                const std::string fading = SetGradient(*gradient, [](const GradientStop& stop) {
                    return Numbers({stop.opacity, stop.opacity, stop.opacity});
                });
                area = WriteMasked(std::exchange(paint, "") + path + "f" + rule,
                                   SetState("/ca 1") + fading + "0 0 " + Numbers({size_.x, size_.y}) + "re f\n");
            }
        } else if (CVX_Image picture; fill == FillType::Pattern && shape.GetPatternObject() &&
                                      shape.GetPatternObject()->RenderPicture(picture, GetPictureFineness(shape))) {
            const Point size = Point{double(picture.width), double(picture.height)} / GetPictureFineness(shape);
            area = "q\n" + SetState("/ca 1") + path + "W" + rule + "n\n" + // the picture has the opacity
                   Place(target_.AddImageXObject(picture), size,
                         Translation({shape.GetBounds().left, shape.GetBounds().top})) +
                   "Q\n";
        }

        if (!paint.empty())
            path += (stroke.empty() ? "f" : "B") + rule;
        else
            path = stroke.empty() ? "" : path + "S\n";
        return "q\n" + SetTransparency(shape) + area + stroke + paint + path + "Q\n";
    }

    // Looks. These return operators that change the state.

    std::string SetStroke(const CVX_VornObject& shape) const
    {
        const std::optional<CVX_VornColor> color = GetExportedStrokeColor(shape);
        if (!color)
            return {};
        std::string state =
            Rgb(*color) + "RG\n" + Numbers({ValueOf(shape, &CVX_VornObject::GetStrokeWidth) * PointsPerUnit}) + "w\n";
        if (const StrokeCap cap = ValueOf(shape, &CVX_VornObject::GetStrokeCap); cap != StrokeCap::Butt)
            state += Numbers({double(cap)}) + "J\n";
        if (const StrokeJoin join = ValueOf(shape, &CVX_VornObject::GetStrokeJoin); join != StrokeJoin::Miter)
            state += Numbers({double(join)}) + "j\n";
        else if (const double limit = ValueOf(shape, &CVX_VornObject::GetMiterLimit); limit != 10)
            state += Numbers({std::max(limit, 1.0)}) + "M\n";
        if (shape.HasDash() && !options_.compatible) {
            state += "[";
            for (const double length : shape.GetDashStyle()->GetPattern())
                state += Numbers({length * PointsPerUnit});
            state += "] 0 d\n";
        }
        return state;
    }

    std::string SetGradient(const CVX_VornGradient& gradient, std::string (*color)(const GradientStop&))
    {
        const auto [circles, m] = GetExportedGradient(gradient, to_file_);
        const auto& [start, end, start_radius, end_radius] = circles;
        const std::string geometry = gradient.kind == GradientKind::Linear
                                         ? "2/Coords[" + Numbers({start.x, start.y, end.x, end.y})
                                         : "3/Coords[" + Numbers({start.x, start.y, Distance(start, start_radius),
                                                                  end.x, end.y, Distance(end, end_radius)});
        const std::string pattern =
            target_.AddObject("<</PatternType 2/Matrix[" + Numbers({m.m00, m.m01, m.m10, m.m11, m.m20, m.m21}) +
                              "]/Shading<</ColorSpace/DeviceRGB/Extend[true true]/ShadingType " + geometry +
                              "]/Function" + MakeRamp(gradient.stops, color) + ">>>>");
        return "/Pattern cs " + target_.AddResource("Pattern", pattern) + " scn\n";
    }

    std::string SetTransparency(const CVX_VornObject& object)
    {
        static constexpr const char* blend_modes[] = {"Normal",    "Multiply",  "Screen",     "Overlay",
                                                      "Darken",    "Lighten",   "ColorDodge", "ColorBurn",
                                                      "HardLight", "SoftLight", "Difference", "Exclusion"};
        std::string entries;
        if (const double alpha = ValueOf(object, &CVX_VornObject::GetFillOpacity); alpha < 1)
            entries += "/ca " + Numbers({alpha});
        if (const double alpha = ValueOf(object, &CVX_VornObject::GetStrokeOpacity); alpha < 1)
            entries += "/CA " + Numbers({alpha});
        if (const auto mode = size_t(ValueOf(object, &CVX_VornObject::GetBlendMode));
            mode > 0 && mode < std::size(blend_modes)) {
            entries += std::string("/BM/") + blend_modes[mode];
            blends_with_paper_ |= mode > size_t(BlendMode::Multiply); // which changes nothing on white
        }
        return entries.empty() ? "" : SetState(entries);
    }

    std::string SetState(const std::string& transparency_entries)
    {
        target_.has_transparency = true;
        std::string& name = state_names_[transparency_entries];
        if (name.empty())
            name = target_.AddResource("ExtGState", target_.AddObject("<<" + transparency_entries + ">>"));
        return name + " gs\n";
    }

    const CVX_VornExportOptions& options_;
    std::optional<Bounds> tile_;
    Point size_; // in points
    CVX_PdfExportTarget target_;
    CVX_Matrix3x3 to_file_;
    bool selected_only_;
    bool blends_with_paper_ = false;
    std::map<std::string, std::string> state_names_;
};

} // namespace

bool CVX_VornObjectExporterPdf::Export(CVX_VornProject& project, CVX_VornPage* page, const CVX_FilePath& file,
                                       CVX_VornExportOptions& options)
{
    if (!page)
        return false;
    if (options.compatible)
        options.resolution = 72;
    if (options.tiled && options.tiles && options.tiles->tiles.size() > 1)
        return ExportTiles(project, *page, file, options);
    project.GetDisplayedMatSize(options.width, options.height);
    const Bounds mat = {0, 0, options.width * InternalUnitsFactor, options.height * InternalUnitsFactor};
    return PageWriter(options, mat, false).Write(project, *page, file);
}

bool CVX_VornObjectExporterPdf::ExportTiles(CVX_VornProject& project, CVX_VornPage& page, const CVX_FilePath& file,
                                            CVX_VornExportOptions& options)
{
    bool all_written = true;
    for (int index = 0; index < std::ssize(options.tiles->tiles); ++index) {
        const Bounds area = GetTileBounds(*options.tiles, index);
        options.width = area.Width() / InternalUnitsFactor;
        options.height = area.Height() / InternalUnitsFactor;
        all_written &= PageWriter(options, area, true).Write(project, page, GetTileFile(file, index, L"pdf"));
    }
    return all_written;
}
