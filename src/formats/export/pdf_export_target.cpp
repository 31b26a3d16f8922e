#include "formats/export/pdf_export_target.h"

#include "foundation/file_path.h"
#include "imaging/image.h"
#include "platform/system/files.h"

#include <podofo/podofo.h>
#include <sstream>

using namespace PoDoFo;

struct CVX_PdfExportTarget::Document {
    PdfMemDocument pdf;
    PdfPage* page = nullptr;
    PdfObject* resources = nullptr;
};

namespace {

PdfVariant Parse(const std::string& text)
{
    PdfVariant variant;
    const std::string ended = text + "\n"; // the library reads ahead
    PdfTokenizer(ended.data(), ended.size()).GetNextVariant(variant, nullptr);
    return variant;
}

std::string ReferTo(const PdfObject& object)
{
    return std::to_string(object.Reference().ObjectNumber()) + " 0 R";
}

} // namespace

// The library's errors end here.
template<class Step>
std::string CVX_PdfExportTarget::Try(Step step)
{
    try {
        return failed_ ? "" : step();
    } catch (...) {
        failed_ = true;
        return {};
    }
}

CVX_PdfExportTarget::CVX_PdfExportTarget(double width, double height)
{
    Try([&] {
        document_ = std::make_unique<Document>();
        document_->page = document_->pdf.CreatePage(PdfRect(0, 0, width, height));
        document_->resources = document_->pdf.GetObjects().CreateObject();
        document_->page->GetObject()->GetDictionary().AddKey("Resources", document_->resources->Reference());
        return std::string();
    });
}

CVX_PdfExportTarget::~CVX_PdfExportTarget() = default;

std::string CVX_PdfExportTarget::AddObject(const std::string& dictionary, std::optional<std::string_view> stream)
{
    return Try([&] {
        PdfObject* object = document_->pdf.GetObjects().CreateObject(Parse(dictionary));
        if (stream)
            object->GetStream()->Set(stream->data(), std::ssize(*stream));
        return ReferTo(*object);
    });
}

std::string CVX_PdfExportTarget::AddResource(const char* category, const std::string& object)
{
    return Try([&] {
        PdfDictionary& resources = document_->resources->GetDictionary();
        if (!resources.HasKey(category))
            resources.AddKey(category, PdfDictionary());
        const std::string name = "R" + std::to_string(++resource_count_);
        resources.GetKey(category)->GetDictionary().AddKey(name, Parse("[" + object + "]").GetArray()[0]);
        return "/" + name;
    });
}

std::string CVX_PdfExportTarget::GetResources() const
{
    return failed_ ? "" : ReferTo(*document_->resources);
}

std::string CVX_PdfExportTarget::AddJpegXObject(std::string_view file)
{
    return Try([&] {
        PdfImage image(&document_->pdf);
        try {
            image.LoadFromJpegData(reinterpret_cast<const unsigned char*>(file.data()), std::ssize(file));
        } catch (const PdfError&) {
            return std::string();
        }
        return ReferTo(*image.GetObject());
    });
}

std::string CVX_PdfExportTarget::AddImageXObject(const CVX_Image& picture)
{
    const size_t step = picture.BytesPerPixel();
    std::string colors, alphas;
    for (size_t at = 0; at < picture.pixels.size(); at += step) {
        const char* pixel = reinterpret_cast<const char*>(picture.pixels.data() + at);
        colors.append(pixel, step == 1 ? 1 : 3);
        if (step == 4)
            alphas += pixel[3];
    }
    const std::string head = "<</Type/XObject/Subtype/Image/BitsPerComponent 8/Width " + std::to_string(picture.width) +
                             "/Height " + std::to_string(picture.height) + "/ColorSpace";
    std::string mask;
    if (alphas.find_first_not_of('\xFF') != std::string::npos) {
        mask = "/SMask " + AddObject(head + "/DeviceGray>>", alphas);
        has_transparency = true;
    }
    return AddObject(head + (step == 1 ? "/DeviceGray" : "/DeviceRGB") + mask + ">>", colors);
}

bool CVX_PdfExportTarget::Close(std::string_view content, const CVX_FilePath& file)
{
    const std::string contents = AddObject("<<>>", content);
    const std::string bytes = Try([&] {
        document_->page->GetObject()->GetDictionary().AddKey("Contents", Parse("[" + contents + "]"));
        document_->pdf.SetPdfVersion(has_transparency ? ePdfVersion_1_4 : ePdfVersion_1_3);
        std::ostringstream stream;
        PdfOutputDevice device(&stream);
        document_->pdf.Write(&device);
        return std::move(stream).str();
    });
    return !failed_ && ReplaceWholeFile(file.GetPath(), bytes);
}
