#include "document/pictures/photograph_size.h"

#include "document/project/project.h"

#include <algorithm>

void FitPhotograph(CVX_VornObject& object, int dpi, const CVX_VornProject& project)
{
    constexpr int of_screens = 96;
    if (dpi <= of_screens)
        ShrinkOntoMat(object, project);
}

void ShrinkOntoMat(CVX_VornObject& object, const CVX_VornProject& project, Point page)
{
    double width = 0, height = 0;
    project.GetDisplayedMatSize(width, height);
    const double scale =
        std::min({width / std::max(object.GetWidth(), page.x), height / std::max(object.GetHeight(), page.y), 1.0});
    object.TransformGeometry(Scaling(scale, scale), StoreMatrix);
}
