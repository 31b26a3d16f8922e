#include "ui/main_window/traced_picture.h"

#include "document/objects/group.h"
#include "document/pictures/image_object.h"
#include "document/pictures/photograph_size.h"
#include "operations/tracing/picture_outlines.h"

ObjectPtr MakePictureWithOutline(const CVX_FilePath& file, const CVX_VornProject& project)
{
    auto image = std::make_unique<CVX_VornObjectImage>();
    if (!image->SetPictureFromFile(file))
        return nullptr;
    FitPhotograph(*image, image->dpi_x, project);
    ObjectPtr outline = TraceOpaquePart(*image);
    if (!outline)
        return image;
    outline->SetFillType(FillType::None);
    outline->SetStrokeType(StrokeType::Color);
    outline->SetStrokeColor(CVX_VornColor::FromColorRef(0));
    outline->SetCutDrawType(CutDrawType::PrintCutCut); // its line isn't printed
    outline->name = L"Cut";

    auto group = std::make_unique<CVX_VornObjectGroup>();
    group->name = std::exchange(image->name, L"Print");
    group->AddChild(std::move(image));
    group->AddChild(std::move(outline));
    return group;
}
