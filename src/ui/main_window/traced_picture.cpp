#include "ui/main_window/traced_picture.h"

#include "document/objects/group.h"
#include "document/pictures/image_object.h"
#include "imaging/image.h"
#include "operations/tracing/tracer.h"

#include <algorithm>

ObjectPtr MakePictureWithOutline(const CVX_FilePath& file)
{
    constexpr int most_transparency = 120; // of what counts as picture
    auto image = std::make_unique<CVX_VornObjectImage>();
    CVX_Image pixels, mask;
    if (!image->SetPictureFromFile(file) || !image->LoadImage(pixels))
        return nullptr;
    pixels.ExtractAlphaMask(8, mask, nullptr, most_transparency);
    if (std::ranges::count(mask.pixels, 255) == 0)
        return image;

    CVX_TraceParams params;
    params.SetCrop(0, 0, mask.width, mask.height);
    CVX_TraceBitmap4 tracer;
    if (tracer.Trace(mask, {}, params) != Traced || !tracer.result || tracer.result->IsEmpty())
        return nullptr;
    ObjectPtr outline = std::move(tracer.result);
    outline->TransformGeometry(image->GetPictureMatrix(), StoreMatrix);
    outline->ApplyIdentity(BakePoints);
    outline->SetFillType(FillType::None);
    outline->SetStrokeType(StrokeType::Color);
    outline->SetStrokeColor(CVX_VornColor::FromColorRef(0));
    outline->name = L"Cut";

    auto group = std::make_unique<CVX_VornObjectGroup>();
    group->name = std::exchange(image->name, L"Print");
    group->AddChild(std::move(image));
    group->AddChild(std::move(outline));
    return group;
}
