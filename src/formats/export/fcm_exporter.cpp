#include "formats/export/fcm_exporter.h"

#include "document/effects/object_utils.h"
#include "document/objects/preview_list.h"
#include "document/project/page.h"
#include "formats/export/cut_outlines.h"
#include "formats/foreign/fcm/fcm_file.h"
#include "imaging/codecs/image_bmp.h"
#include "imaging/graphics_context.h"

namespace {

using Kind = CVX_FcmSegmentList::Kind;

constexpr double Millimeters = 25.4 / InternalUnitsFactor;

// All outlines are black: light colors would vanish in a picture of two tones.
std::string MakeThumbnail(CVX_VornObject& shown)
{
    constexpr int Margin = 4, Width = CVX_FcmFile::ThumbnailWidth, Height = CVX_FcmFile::ThumbnailHeight;
    CVX_GraphicsContext context;
    if (!context.Create(Width, Height, SurfaceKind::Picture))
        return {};
    context.FillAll(0xFFFFFF);
    CVX_VornPreviewList list;
    CollectLeafObjectsOf(list.objects, shown, false);
    DrawFitted(context, list.FitInto({Margin, Margin, Width - Margin, Height - Margin}), [&] {
        const CVX_VornColor black;
        for (CVX_VornObject* object : list.objects)
            object->Draw(context, DrawStrokes | StrokeWithColor, nullptr, &black);
    });
    const std::unique_ptr<CVX_Image> picture = context.CreateImage();
    return picture ? EncodeBmp1Bit(*picture) : std::string();
}

FcmFlags GetToolFlags(CutDrawType type)
{
    if (type == CutDrawType::PrintCutCut)
        return FcmFlags(FcmFlag::Cut) | FcmFlag::Draw;
    return type == CutDrawType::Draw ? FcmFlag::Draw : FcmFlag::Cut;
}

// Takes a contour through CVX_VornSubpath::AddTo.
struct PathWriter {
    void MoveTo(Point to) { piece.paths.push_back({.flags = flags, .start = piece.FromCenter(to * Millimeters)}); }
    void LineTo(Point to) { piece.paths.back().AddPoint(Kind::Lines, piece.FromCenter(to * Millimeters)); }
    void CurveTo(Point control1, Point control2, Point to)
    {
        for (const Point point : {control1, control2, to})
            piece.paths.back().AddPoint(Kind::Curves, piece.FromCenter(point * Millimeters));
    }

    void AddCircle(const Bounds& square)
    {
        flags |= FcmFlag::Circle;
        MoveTo(square.Center());
        piece.paths.back().radius = static_cast<int32_t>(std::min(square.Width() * Millimeters * 50 + 0.5, 2e9));
    }
    void AddDots(const CVX_VornSubpath& perforation)
    {
        flags |= FcmFlag::Open;
        for (const CVX_VornPathPoint* dot : perforation.Points()) {
            MoveTo(dot->Position());
            LineTo(dot->Position());
        }
    }

    CVX_FcmPiece& piece;
    FcmFlags flags;
};

void AddShape(const CVX_VornObject& shape, CVX_FcmPiece& piece)
{
    for (const CVX_VornSubpath* contour : GetCutContours(shape)) {
        PathWriter writer{piece, GetToolFlags(CutDrawTypeOf(shape)) | FlagIf(!contour->closed, FcmFlag::Open)};
        if (shape.GetRhinestoneSettings())
            writer.AddCircle(contour->GetBounds());
        else if (contour->pierce)
            writer.AddDots(*contour);
        else if (contour->Points().size() >= 2)
            contour->AddTo(writer);
    }
}

void AddPiece(ObjectLinks shapes, CVX_FcmFile& file)
{
    std::erase_if(shapes, [](auto* shape) { return CutDrawTypeOf(*shape) == CutDrawType::PrintCutPrint; });
    const Bounds box = GetObjectsBoundsRect(shapes).value_or(Bounds());
    CVX_FcmPiece piece{Bounds::Of(Point{box.left, box.top} * Millimeters, Point{box.right, box.bottom} * Millimeters)};
    for (const CVX_VornObject* shape : shapes)
        AddShape(*shape, piece);
    if (!piece.paths.empty())
        file.pieces.push_back(std::move(piece));
}

bool WritePieces(const std::vector<ObjectLinks>& pieces, CVX_VornObject& shown, const CVX_FilePath& file)
{
    CVX_FcmFile contents{.name = file.GetFileName(path_no_extension), .thumbnail = MakeThumbnail(shown)};
    for (const ObjectLinks& shapes : pieces)
        AddPiece(shapes, contents);
    return !contents.thumbnail.empty() && file.WriteAll(contents.Write(), true);
}

} // namespace

bool CVX_VornObjectExporterFcm::Export(CVX_VornProject& project, CVX_VornPage* page, const CVX_FilePath& file,
                                       CVX_VornExportOptions&)
{
    return page && WritePieces(CutOutlines(project, *page).Pieces(), page->Root(), file);
}

bool CVX_VornObjectExporterFcm::ExportObject(CVX_VornObject& object, const CVX_FilePath& file)
{
    object.SetPosition(0, 0);
    return WritePieces({CollectCutShapes(object)}, object, file);
}
