// For developers and tests: reads any file that the program opens or imports, and writes any that it saves or exports.
#include "app/documents/wiring.h"
#include "document/pictures/image_object.h"
#include "document/project/page.h"
#include "document/project/project.h"
#include "document/style/line_style.h"
#include "formats/export/exporter.h"
#include "formats/import/import_formats.h"
#include "formats/native/vtel_versions.h"
#include "imaging/filters/point_filters.h"
#include "imaging/readers/media_importer_registry.h"
#include "operations/tracing/tracer.h"
#include "platform/system/text.h"

#include <cstdio>

namespace {

int Fail(const std::wstring& why)
{
    std::fprintf(stderr, "%s\n", ToUtf8(why).c_str());
    return 1;
}

// Reading

// As large as the picture is on paper. What is transparent counts as white.
ObjectPtr TracePicture(const CVX_FilePath& file)
{
    CVX_Image picture, grey;
    if (!PictureFiles::ImportPictureFile(file, picture) || !grey.Allocate(picture.width, picture.height, 8))
        return nullptr;
    CVX_ImageFilterGrayscale().ApplyTo(picture, grey);
    // A 32-bit picture has its opacity in the fourth byte of a pixel, and this lays the grey over
    // white by it. Grey 0 at opacity 128 gives 255 - 255 * 128 / 255 = 127, and at opacity 0 it
    // gives 255. Other depths are skipped.
    for (size_t i = 0; picture.bitsPerPixel == 32 && i < grey.pixels.size(); ++i)
        grey.pixels[i] = static_cast<uint8_t>(255 - (255 - grey.pixels[i]) * picture.pixels[4 * i + 3] / 255);

    CVX_TraceParams params;
    params.SetCrop(0, 0, grey.width, grey.height);
    CVX_TraceBitmap4 tracer;
    if (tracer.Trace(grey, {}, params) != Traced || tracer.result->IsEmpty())
        return nullptr;
    // Turns pixels into internal units, with 72 dpi taken where the picture names none: 300 pixels
    // at 300 dpi make one InternalUnitsFactor, which is an inch.
    const auto scale = [](int dpi) { return InternalUnitsFactor / (dpi > 0 ? dpi : 72); };
    tracer.result->Scale(scale(picture.dpiX), scale(picture.dpiY), StoreMatrix);
    // The result is a member of tracer and not a local by itself, so without the move this would
    // try to copy it.
    return std::move(tracer.result);
}

ObjectPtr LoadPicture(const CVX_FilePath& file)
{
    auto image = std::make_unique<CVX_VornObjectImage>();
    return image->SetPictureFromFile(file) ? std::move(image) : nullptr;
}

// Of the size of what lies on it, which comes to its top left corner
void FitPage(CVX_VornProject& project, CVX_VornPage& page)
{
    // Kept as a copy, since moving the root changes its bounds and the size is read again below.
    const Bounds box = page.Root().GetBounds();
    page.Root().TransformGeometry(Translation({-box.left, -box.top}), StoreMatrix);
    page.Root().RebuildEffects();
    const auto thousandths = [](double length) {
        // Rounded up so that the drawing isn't cut at the edge; the tiny subtraction keeps noise
        // from adding a step, so 2000.0000001 stays 2000 while 2000.4 becomes 2001. The upper
        // limit fits an int32_t, and an empty box still gets 15.
        return static_cast<int32_t>(std::clamp(std::ceil(length / InternalUnitsFactor * 1000 - 1e-6), 15.0, 2e9));
    };
    project.mat_orientation = MatOrientation::Vertical;
    // Here the hu fields take the width and the wu fields the height.
    project.mat_hu = project.material_hu = thousandths(box.Width());
    project.mat_wu = project.material_wu = thousandths(box.Height());
    project.UpdateCutArea();
}

bool Read(const CVX_FilePath& file, bool traces, CVX_VornProject& project)
{
    ObjectPtr object;
    // The order decides: tracing overrides the extension, then come the import formats, then the
    // picture importers, and what none of these takes is tried as the program's own file. That one
    // brings its pages with it and returns at once, while the others yield a single object for the
    // new page below.
    if (traces)
        object = TracePicture(file);
    else if (const ImportFormat* format = FindImportFormat(file.GetExtension()))
        object = format->read(file, 0).object;
    else if (CVX_MediaImporterRegistry::Get()->CreateImporterFor(file))
        object = LoadPicture(file);
    else
        return CVX_VornVtelReader().Load(file, project, 0) && project.GetCurrentPage();

    CVX_VornPage& page = project.AddPage(std::make_unique<CVX_VornPage>(project));
    project.SetCurrentPage(&page);
    // A reader that failed left object null; the project then keeps an empty page, and main gives
    // up on it.
    return object && page.AddObject(std::move(object), true, nullptr);
}

// The object tree as text

std::wstring GetTypeName(const CVX_VornObject& object)
{
    // Asked first because a clipping group would otherwise appear under its plain type.
    if (object.GetClipMode() != ClipMode::None)
        return object.GetClipMode() == ClipMode::Path ? L"clip group" : L"mask group";
    switch (object.GetType()) {
    case CVX_VornObjectType::Folder: return L"folder";
    case CVX_VornObjectType::Group: return L"group";
    case CVX_VornObjectType::Shape: return L"shape";
    case CVX_VornObjectType::Text: return L"text";
    case CVX_VornObjectType::Glyph: return L"glyph";
    case CVX_VornObjectType::Image: return L"image";
    default: return Format(L"type %d", object.GetType());
    }
}

std::wstring DescribeLook(const CVX_VornObject& shape)
{
    const auto hex = [](uint32_t color) {
        // Red sits in the lowest byte, so 0x112233 prints as #332211.
        return Format(L"#%02X%02X%02X", color & 255, color >> 8 & 255, color >> 16 & 255);
    };
    FillType fill_type = FillType::None;
    StrokeType stroke_type = StrokeType::None;
    CVX_VornColor fill, stroke;
    shape.GetFillType(fill_type), shape.GetFillColor(fill);
    shape.GetStrokeType(stroke_type), shape.GetStrokeColor(stroke);
    // The enum values serve as indexes, so the texts must stay in the order of FillType and
    // StrokeType, and a new value needs a text here.
    const std::wstring fills[] = {L"none", hex(fill.ToColorRef()), L"pattern", L"gradient"};
    const std::wstring strokes[] = {L"none", hex(stroke.ToColorRef()), L"pen"};
    return Format(L" fill %s stroke %s%s", fills[int(fill_type)], strokes[int(stroke_type)],
                  shape.HasDash() ? L" dashed" : L"");
}

void DescribeChildren(const CVX_VornObject& parent, const std::wstring& indent, std::wstring& text)
{
    for (const ObjectPtr& object : parent.Children()) {
        const Bounds& box = object->GetBounds();
        text += Format(L"%s%s \"%s\"%s%s bounds %.2f %.2f %.2f %.2f\n", indent, GetTypeName(*object),
                       object->name.GetText(), object->IsVisible() ? L"" : L" hidden",
                       object->IsContainer() ? L"" : DescribeLook(*object), box.left, box.top, box.right, box.bottom);
        for (const auto& contour : object->GetEffectivePath().Subpaths()) {
            text += indent + (contour->closed ? L"  closed" : L"  open");
            // Control points stand in brackets, the other points without.
            for (const CVX_VornPathPoint* point : contour->Points())
                text += Format(point->IsControl() ? L" (%.2f,%.2f)" : L" %.2f,%.2f", point->x, point->y);
            text += L"\n";
        }
        DescribeChildren(*object, indent + L"  ", text);
    }
}

// Writing. Nothing for an extension of no format.
std::optional<bool> Write(const CVX_FilePath& file, CVX_VornProject& project)
{
    if (EqualsIgnoreCase(file.GetExtension(), L"txt")) {
        std::wstring text;
        DescribeChildren(project.GetCurrentPage()->Root(), L"", text);
        return file.WriteAll(ToUtf8(text), true);
    }
    if (const auto exporter = MakeExporter(file.GetExtension())) {
        CVX_VornExportOptions options;
        return exporter->Export(project, project.GetCurrentPage(), file, options);
    }
    // The empty optional tells main that the extension is unknown, as opposed to false for a write
    // that failed.
    return NewVtelWriterForFile(file) ? std::optional(CVX_VornVtelWriter().Save(file, project, 0)) : std::nullopt;
}

} // namespace

int main(int count, char** arguments)
{
    std::vector<std::string> files(arguments + 1, arguments + count);
    // Erase takes the flag out wherever it stands, so just the two paths must be left over.
    const bool traces = std::erase(files, "--trace") > 0;
    if (files.size() != 2)
        return Fail(L"Usage: convert_design [--trace] IN OUT (an OUT that ends in .txt gets the object tree)");
    const CVX_FilePath in(FromUtf8(files[0])), out(FromUtf8(files[1]));

    WireDocuments();
    GetLineStyleList().AddBuiltInStyles();
    CVX_VornProject project;
    if (!in.Exists())
        return Fail(in.GetPath() + L": there is no such file");
    if (!Read(in, traces, project))
        return Fail(in.GetPath() + L": the file is of no known format, is damaged, or draws nothing");
    // This holds for the program's own files too: their page takes the size of the drawing, and
    // the drawing moves to its corner.
    FitPage(project, *project.GetCurrentPage());
    const std::optional<bool> written = Write(out, project);
    if (!written)
        return Fail(out.GetPath() + L": no format has this extension");
    return *written ? 0 : Fail(out.GetPath() + L": the file could not be written");
}
