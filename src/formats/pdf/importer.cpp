#include "formats/pdf/importer.h"

#include "document/objects/object_tree.h"
#include "document/pictures/image_object.h"
#include "formats/pdf/object_builder.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double PictureResolution = 300;
constexpr double LongestPictureSide = 10'000; // in pixels; larger drawings get fewer to the inch

// Whether it is a rectangle of that size, within one internal unit
bool Covers(const CVX_VornObject& clip_folder, const Bounds& whole)
{
    const Bounds& box = clip_folder.GetBounds();
    const auto& contours = clip_folder.GetChild(0)->Path().Subpaths();
    const auto is_edge = [&](Point from, Point to) {
        const auto both_at = [](double a, double b, double edge) { return AreNear({a, b}, {edge, edge}, 1); };
        return both_at(from.x, to.x, box.left) || both_at(from.x, to.x, box.right) || both_at(from.y, to.y, box.top) ||
               both_at(from.y, to.y, box.bottom);
    };
    if (contours.size() != 1 || !AreNear({box.left, box.top}, {whole.left, whole.top}, 1) ||
        !AreNear({box.right, box.bottom}, {whole.right, whole.bottom}, 1))
        return false;
    for (const PathSegment& segment : contours[0]->Segments()) {
        if (segment.IsCurve() || !is_edge(segment.start->Position(), segment.end->Position()))
            return false;
    }
    return is_edge(contours[0]->LastPoint()->Position(), contours[0]->FirstPoint()->Position()); // closed or not
}

// With what clips hide
Bounds GetAllBounds(const CVX_VornObject& object)
{
    if (!object.IsContainer())
        return object.GetBounds();
    Bounds all;
    for (const ObjectPtr& child : object.Children()) {
        const Bounds box = GetAllBounds(*child);
        if (all == Bounds())
            all = box;
        else if (box != Bounds())
            all.Include(box);
    }
    return all;
}

// Drops the clips that cut nothing off.
void TidyTopLevel(CVX_VornObject& result)
{
    const Bounds whole = GetAllBounds(result);
    for (const ObjectPtr& child : result.Children()) {
        if (child->GetClipMode() == ClipMode::Path && child->Children().size() >= 2 && Covers(*GetClip(*child), whole))
            child->RemoveChild(GetClip(*child));
    }
}

bool HasPictures(const CVX_VornObject& object)
{
    return object.GetType() == CVX_VornObjectType::Image ||
           std::ranges::any_of(GetMembers(object), [](const ObjectPtr& member) { return HasPictures(*member); });
}

// Many programs frame each picture, and what lies within a page's margins. The blade would follow such a frame.
void DropFramesOfPictures(CVX_VornObject& parent)
{
    for (const ObjectPtr& child : parent.Children()) {
        if (!child->IsContainer())
            continue;
        DropFramesOfPictures(*child);
        const CVX_VornObject* clip = child->GetClipMode() == ClipMode::Path ? GetClip(*child) : nullptr;
        const auto lies_inside = [&](const ObjectPtr& member) {
            return Grown(clip->GetBounds(), 1).Contains(member->GetBounds());
        };
        if (clip && Covers(*clip, clip->GetBounds()) && HasPictures(*child) &&
            std::ranges::all_of(GetMembers(*child), lies_inside))
            child->RemoveChild(clip);
    }
}

bool ShowsAnything(const CVX_VornObject& object)
{
    return !object.IsContainer() ||
           std::ranges::any_of(GetMembers(object), [](const ObjectPtr& member) { return ShowsAnything(*member); });
}

// On white, and as large on the page as the drawing
ObjectPtr RenderAsPicture(CVX_VornObject& drawing)
{
    const Bounds box = drawing.GetBounds();
    const double scale = std::min(PictureResolution / InternalUnitsFactor,
                                  LongestPictureSide / std::max({box.Width(), box.Height(), 1.0}));
    const auto pixels = [&](double length) { return std::max(static_cast<int>(std::lround(length * scale)), 1); };
    CVX_GraphicsContext context;
    if (!context.Create(pixels(box.Width()), pixels(box.Height()), SurfaceKind::Picture))
        return nullptr;
    context.FillAll(0xFFFFFF);
    context.scale = scale;
    cairo_scale(context.Cairo(), scale, scale);
    cairo_translate(context.Cairo(), -box.left, -box.top);
    drawing.Draw(context, DrawStrokes | DrawFills | DrawFullPictures);

    const std::unique_ptr<CVX_Image> picture = context.CreateImage();
    if (!picture)
        return nullptr;
    picture->dpiX = picture->dpiY = std::max(static_cast<int>(std::lround(scale * InternalUnitsFactor)), 1);
    auto image = std::make_unique<CVX_VornObjectImage>();
    if (!image->SetPicture(*picture, WriteSideFiles))
        return nullptr;
    image->Scale(1 / scale, 1 / scale, StoreMatrix);
    return image;
}

} // namespace

ObjectPtr CVX_VornObjectImporterPdf::ImportWithOptions(const CVX_FilePath& file, int32_t page_index, ImportFlags flags)
{
    PdfObjectBuilder builder(!flags.Has(ImportFlag::WithoutPictures));
    ObjectPtr result = builder.Build(file, page_index);
    left_out = builder.left_out;
    is_locked = builder.IsLocked();
    if (!result)
        return nullptr;
    result->TransformGeometry(Translation({-result->GetBounds().left, -result->GetBounds().top}), StoreMatrix);
    TidyTopLevel(*result);
    DropFramesOfPictures(*result);
    if (flags.Has(ImportFlag::AsPicture))
        result = RenderAsPicture(*result);
    else
        result->SetSourceFile(file);
    if (result) {
        result->name = file.GetFileName();
        result->SetLibrary(result->name.GetText());
    }
    return result;
}

int CVX_VornObjectImporterPdf::GetPageCount(const CVX_FilePath& file)
{
    return vxpdf::CVX_PdfParserContext::OpenDocument(file);
}

ImportedDrawing ImportPdf(const CVX_FilePath& file, int32_t page_index)
{
    CVX_VornObjectImporterPdf importer;
    ObjectPtr page = importer.ImportWithOptions(file, page_index);
    return {.object = page && ShowsAnything(*page) ? std::move(page) : nullptr,
            .failure = importer.is_locked ? ImportFailure::Locked : ImportFailure::Unreadable,
            .left_out = importer.left_out};
}
