#include "formats/export/svg_exporter.h"

#include "cutting/marks/marks_layout.h"
#include "document/objects/object_tree.h"
#include "document/pictures/image_object.h"
#include "document/pictures/pattern_fill.h"
#include "document/project/page.h"
#include "document/project/project.h"
#include "document/style/gradient.h"
#include "document/style/line_style.h"
#include "formats/export/exported_shapes.h"
#include "formats/svg/writer.h"
#include "imaging/image.h"
#include "platform/system/cancel.h"

using namespace svgtk;

namespace {

// One file
class PageWriter {
public:
    PageWriter(CVX_VornProject& project, CVX_VornExportOptions& options) : project_(project), options_(options) {}

    bool Write(const CVX_VornPage* page, const ObjectLinks& objects, const CVX_FilePath& file)
    {
        if (!Open(file))
            return false;
        selected_only_ = options_.selectedOnly;
        for (CVX_VornObject* object : objects)
            WriteObject(*object, nullptr, Groups::Kept);
        if (options_.withRegMarks && page && GetCurrentRegMarks())
            WriteRegMarks(*page);
        return document_.Close();
    }

    std::optional<Bounds> tile; // in place of the mat

private:
    enum class Groups { Kept, Flattened }; // clip paths can't hold groups

    bool Open(const CVX_FilePath& file)
    {
        if (options_.compatible)
            options_.resolution = 72;
        project_.GetDisplayedMatSize(options_.width, options_.height);
        if (tile) {
            options_.width = tile->Width() / InternalUnitsFactor;
            options_.height = tile->Height() / InternalUnitsFactor;
        }

        CVX_SvgHeader header = {.has_place = !options_.compatible, .scale = 1000};
        double per_inch = 1;
        switch (options_.units) {
        case ExportUnits::Inches: header.units = "in"; break;
        case ExportUnits::Centimeters: header.units = "cm", per_inch = 2.54; break;
        case ExportUnits::Millimeters: header.units = "mm", per_inch = 25.4; break;
        default: header.scale = 1, per_inch = options_.resolution;
        }
        header.width = options_.width * per_inch;
        header.height = options_.height * per_inch;
        scale_ = header.scale * per_inch / InternalUnitsFactor;
        to_file_ = Translation(tile ? -Point{tile->left, tile->top} : Point());
        to_file_.Scale(scale_, scale_);

        document_.comment = L"Vornatel";
        document_.root_attributes = {L"xmlns:vorn=\"urn:vornatel:svg\"",
                                     Format(L"vorn:dpi=\"%.0f\"", std::trunc(options_.resolution))};
        return document_.Write(file, header);
    }

    void WriteRegMarks(const CVX_VornPage& page)
    {
        const CVX_VornRegMarksLayout marks = LayoutRegMarks(project_, page);
        CVX_SvgGroup group;
        group.id = L"Reg Marks";
        selected_only_ = false;
        for (CVX_VornObject* mark : marks.GetShapes())
            WriteObject(*mark, &group, Groups::Kept);
        group.Write(document_);
    }

    // Without a parent the element goes into the file at once.
    void HandOn(std::unique_ptr<CVX_SvgObj> element, SvgContainer* parent)
    {
        if (parent)
            parent->AddChild(std::move(element));
        else
            element->Write(document_);
    }

    std::wstring GetId(const CVX_VornObject& object) const { return options_.compatible ? L"" : object.name.GetText(); }

    // The tree

    void WriteObject(CVX_VornObject& object, SvgContainer* parent, Groups groups)
    {
        if (!object.IsVisible() || IsCancelled())
            return;
        if (!object.Children().empty())
            return WriteChildren(object, parent, groups);
        if (selected_only_ && !object.IsSelected())
            return;
        if (const auto* image = dynamic_cast<const CVX_VornObjectImage*>(&object))
            WriteImage(*image, parent);
        else
            WriteShape(object, parent, groups == Groups::Flattened);
    }

    void WriteChildren(const CVX_VornObject& object, SvgContainer* parent, Groups groups)
    {
        if (groups == Groups::Kept && object.GetClipMode() != ClipMode::None && !options_.compatible)
            return WriteClipGroup(object, parent);
        auto group = groups == Groups::Kept ? std::make_unique<CVX_SvgGroup>() : nullptr;
        for (const ObjectPtr& child : object.Children()) {
            if (!options_.compatible || !IsMereLook(*child)) // which would hide the drawing
                WriteObject(*child, group ? group.get() : parent, groups);
        }
        if (group) {
            group->id = GetId(object);
            HandOn(std::move(group), parent);
        }
    }

    void WriteClipGroup(const CVX_VornObject& object, SvgContainer* parent)
    {
        auto inner = std::make_unique<CVX_SvgGroup>();
        std::unique_ptr<SvgContainer> cover;
        const bool clips = object.GetClipMode() == ClipMode::Path; // which can't have groups
        if (clips)
            inner->SetClipPath(*(cover = std::make_unique<CVX_SvgClipPath>()));
        else
            inner->SetMask(*(cover = std::make_unique<CVX_SvgMask>()));
        const bool selected_only = std::exchange(selected_only_, false);
        WriteObject(*GetClip(object), cover.get(), clips ? Groups::Flattened : Groups::Kept);
        selected_only_ = selected_only;
        for (const ObjectPtr& member : GetMembers(object))
            WriteObject(*member, inner.get(), Groups::Kept);

        auto definitions = std::make_unique<CVX_SvgDefs>();
        definitions->AddChild(std::move(cover));
        auto outer = std::make_unique<CVX_SvgGroup>();
        outer->AddChild(std::move(definitions));
        outer->AddChild(std::move(inner));
        HandOn(std::move(outer), parent);
    }

    // Leaves

    void WriteImage(const CVX_VornObjectImage& object, SvgContainer* parent)
    {
        if (options_.compatible)
            return;
        auto image = std::make_unique<CVX_SvgImage>();
        if (CVX_Image picture; object.LoadImage(picture))
            image->SetImage(picture);
        image->transform = CVX_Matrix3x3::Product(object.GetPictureMatrix(), to_file_);
        image->opacity = ValueOf(object, &CVX_VornObject::GetFillOpacity);
        image->blend_mode = ValueOf(object, &CVX_VornObject::GetBlendMode);
        HandOn(std::move(image), parent);
    }

    void WriteShape(CVX_VornObject& shape, SvgContainer* parent, bool clips)
    {
        auto path = std::make_unique<CVX_SvgPath>();
        bool has_pieces = false;
        ForEachExportedPath(shape, tile, options_.compatible, [&](const CVX_VornPathList& piece) {
            has_pieces = true;
            for (const CVX_VornSubpath* contour : GetExportedContours(piece, shape))
                path->AddSubpath(*contour, to_file_);
        });
        if (!has_pieces)
            return;
        path->id = GetId(shape);
        path->style = MakeStyle(shape);
        path->style->clips = clips;
        if (GetExportedFillType(shape) == FillType::Pattern && shape.GetPatternObject() && !options_.compatible) {
            auto outline = path->style->stroke ? std::make_unique<CVX_SvgPath>(*path) : nullptr;
            HandOn(MakePatternImage(shape, std::move(path)), parent);
            path = std::move(outline);
        }
        if (path)
            HandOn(std::move(path), parent);
    }

    // Looks

    CVX_SvgStyle MakeStyle(const CVX_VornObject& shape)
    {
        CVX_SvgStyle style = {.fill_rule = ValueOf(shape, &CVX_VornObject::GetFillRule),
                              .fill_opacity = ValueOf(shape, &CVX_VornObject::GetFillOpacity),
                              .stroke_opacity = ValueOf(shape, &CVX_VornObject::GetStrokeOpacity),
                              .stroke_width = ValueOf(shape, &CVX_VornObject::GetStrokeWidth) * scale_,
                              .miter_limit = ValueOf(shape, &CVX_VornObject::GetMiterLimit),
                              .cap = ValueOf(shape, &CVX_VornObject::GetStrokeCap),
                              .join = ValueOf(shape, &CVX_VornObject::GetStrokeJoin),
                              .blend_mode = ValueOf(shape, &CVX_VornObject::GetBlendMode)};
        if (const std::optional<CVX_VornColor> stroke = GetExportedStrokeColor(shape))
            style.stroke = stroke->ToColorRef();

        const FillType fill = GetExportedFillType(shape);
        const CVX_VornGradient* gradient =
            fill == FillType::Gradient ? ValueOf(shape, &CVX_VornObject::GetGradient) : nullptr;
        if (fill == FillType::Color)
            style.fill = ValueOf(shape, &CVX_VornObject::GetFillColor).ToColorRef();
        else if (gradient && options_.compatible)
            style.fill = gradient->stops.empty() ? 0 : gradient->stops.front().color.ToColorRef();
        else if (gradient)
            style.gradient = WriteGradient(*gradient);
        else if (fill == FillType::Pattern && shape.GetPatternObject() && options_.compatible)
            style.fill = 0;

        if (shape.HasDash() && options_.compatible) { // the dashes are paths of their own
            style.fill.reset();
        } else if (shape.HasDash()) {
            for (const double length : shape.GetDashStyle()->GetPattern())
                style.dashes.push_back(length * scale_);
            // Dashes on an area without a stroke are taken for leftovers, here too. An invisible stroke keeps them.
            if (!style.stroke && (style.fill || style.gradient)) {
                style.stroke = 0;
                style.stroke_opacity = 0;
            }
        }
        return style;
    }

    // Into the file at once. Returns its number.
    int WriteGradient(const CVX_VornGradient& gradient)
    {
        const auto [geometry, matrix] = GetExportedGradient(gradient, to_file_);
        CVX_SvgGradient element;
        element.is_radial = gradient.kind != GradientKind::Linear;
        element.geometry = geometry;
        element.transform = matrix;
        for (const GradientStop& stop : gradient.stops)
            element.AddStop(stop.offset, stop.color.ToColorRef(), stop.opacity);
        document_.AddGradient(element);
        element.Write(document_);
        return element.number;
    }

    // A picture of the shape's bounds, clipped by the path
    std::unique_ptr<CVX_SvgImage> MakePatternImage(const CVX_VornObject& shape, std::unique_ptr<CVX_SvgPath> path)
    {
        CVX_SvgClipPath clip_path;
        clip_path.AddChild(std::move(path));
        clip_path.Write(document_);

        auto image = std::make_unique<CVX_SvgImage>();
        const double fineness = GetPictureFineness(shape);
        if (CVX_Image picture; shape.GetPatternObject()->RenderPicture(picture, fineness))
            image->SetImage(picture);
        const Point corner = to_file_.Map({shape.GetBounds().left, shape.GetBounds().top});
        image->x = corner.x;
        image->y = corner.y;
        image->width *= scale_ / fineness;
        image->height *= scale_ / fineness;
        image->blend_mode = ValueOf(shape, &CVX_VornObject::GetBlendMode);
        image->SetClipPath(clip_path);
        return image;
    }

    CVX_VornProject& project_;
    CVX_VornExportOptions& options_;
    CVX_SvgDocumentWriter document_;
    double scale_ = 1; // from internal units to the file's
    CVX_Matrix3x3 to_file_;
    bool selected_only_ = false;
};

} // namespace

bool CVX_VornObjectExporterSvg::Export(CVX_VornProject& project, CVX_VornPage* page, const CVX_FilePath& file,
                                       CVX_VornExportOptions& options)
{
    if (options.tiled && options.tiles && options.tiles->tiles.size() > 1)
        return ExportTiles(project, page, file, options);
    return page && PageWriter(project, options).Write(page, ChildrenOf(page->Root()), file);
}

bool CVX_VornObjectExporterSvg::ExportTiles(CVX_VornProject& project, CVX_VornPage* page, const CVX_FilePath& file,
                                            CVX_VornExportOptions& options)
{
    if (!page || !options.tiled || !options.tiles)
        return false;
    bool all_written = true;
    for (int index = 0; index < std::ssize(options.tiles->tiles); ++index)
        all_written &= ExportTile(index, project, page, GetTileFile(file, index, L"svg"), options);
    return all_written;
}

bool CVX_VornObjectExporterSvg::ExportTile(int index, CVX_VornProject& project, CVX_VornPage* page,
                                           const CVX_FilePath& file, CVX_VornExportOptions& options)
{
    if (!page || !options.tiles || index < 0 || index >= std::ssize(options.tiles->tiles))
        return false;
    PageWriter writer(project, options);
    writer.tile = GetTileBounds(*options.tiles, index);
    return writer.Write(page, ChildrenOf(page->Root()), file);
}
