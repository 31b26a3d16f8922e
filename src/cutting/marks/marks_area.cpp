#include "cutting/marks/marks_area.h"

#include "cutting/catalogue/cutter_brand.h"
#include "cutting/marks/marks_layout.h"
#include "document/objects/object_tree.h"
#include "document/project/data_list.h"

namespace {

using Family = RegMarksFamily;

constexpr double inch = 25.4;
constexpr double gcc_mat_offset = 30 / inch;

bool IsGcc(Family family)
{
    return family == Family::Gcc || family == Family::Gcc2 || family == Family::GccICraft;
}

bool IsSumma(Family family)
{
    return family == Family::Summa || family == Family::SummaOposXY;
}

bool TakesAbsolutePositions(Family family)
{
    return family != Family::Pazzles && family != Family::Graphtec && family != Family::Silhouette;
}

Bounds OnAllSides(double distance)
{
    return {distance, distance, distance, distance};
}

Bounds GetPaperArea(const CVX_VornProject& project, bool printable)
{
    const CVX_VornDataList* projects = CVX_VornDataList::GetActive();
    const CVX_PrinterPage paper = projects ? projects->printer : CVX_PrinterPage();
    const Bounds margins = printable ? paper.margins : Bounds();
    Bounds area = {margins.left, margins.top, paper.paper_width - margins.right, paper.paper_height - margins.bottom};
    if (project.mat_orientation == MatOrientation::Vertical)
        return area;
    double width = 0, height = 0;
    project.GetDisplayedMatSize(width, height);
    if (paper.paper_width > paper.paper_height) { // "Landscape"
        area.Move({0, height - paper.paper_height});
        return area;
    }
    return {margins.top, height - paper.paper_width + margins.right, paper.paper_height - margins.bottom,
            height - margins.left};
}

// All that is printed, since a mark on a photograph isn't found. Where marks around that have no room, as around one
// picture that fills the sheet, only what is cut, if that helps.
std::optional<Bounds> FindDesign(const CVX_VornProject& project, const CVX_VornPage& page, const Bounds& distances)
{
    ObjectLinks objects, printed;
    page.Root().CollectCuttable(objects);
    Bounds cut, all, mat;
    if (!GetObjectsBounds(objects, cut))
        return std::nullopt;
    page.Root().CollectPrintable(printed);
    project.GetDisplayedMatSize(mat.right, mat.bottom);
    std::ranges::copy_if(printed, std::back_inserter(objects), [&](const CVX_VornObject* object) {
        return object->GetBounds().Overlaps(Scaled(mat, InternalUnitsFactor));
    });
    GetObjectsBounds(objects, all);
    const auto has_room = [&, room = GetRoomForMarks(project)](const Bounds& design) {
        return room.Contains(Grown(design, distances));
    };
    return has_room(all) || !has_room(cut) ? all : cut;
}

std::optional<Bounds> FindBase(const CVX_VornRegMarks& marks, const CVX_VornCutter& cutter,
                               const CVX_VornProject& project, const CVX_VornPage& page, const Bounds& distances)
{
    if (marks.offset_type == RegMarksPlace::Design)
        return FindDesign(project, page, distances);
    Bounds base;
    if (marks.offset_type == RegMarksPlace::Mat) {
        project.GetDisplayedMatSize(base.right, base.bottom);
    } else {
        const bool whole = IsSumma(marks.family) || marks.family == Family::Pazzles ||
                           (marks.family == Family::Silhouette && WantsSquareMark(cutter));
        base = GetPaperArea(project, !whole);
    }
    return base;
}

Bounds GetDistances(const CVX_VornRegMarks& marks, const CVX_VornProject& project, const CVX_VornPage& page)
{
    const double size = marks.size / inch;
    const bool gcc_on_mat = IsGcc(marks.family) && marks.offset_type == RegMarksPlace::Mat;
    Bounds distances = OnAllSides(marks.offset);
    if (page.regmark_mode == RegMarkMode::Margins)
        distances = page.regmark_margins;
    else if (gcc_on_mat)
        distances = OnAllSides(gcc_mat_offset);
    else if (marks.family == Family::Roland || marks.family == Family::Silhouette)
        distances = OnAllSides(size + marks.offset);

    if (gcc_on_mat) { // only the side that the rollers hold last keeps its distance
        const bool vertical = project.mat_orientation == MatOrientation::Vertical;
        distances = {vertical ? size : distances.left + size, vertical ? distances.top + size : size, size, size};
    }
    const bool around_design = marks.offset_type == RegMarksPlace::Design;
    const double sign = around_design ? 1 : -1;
    const double more = IsSumma(marks.family) || (IsGcc(marks.family) && around_design) ? size : 0;
    return {sign * distances.left + more, sign * distances.top + more, sign * distances.right + more,
            sign * distances.bottom + more};
}

} // namespace

std::optional<MarkArea> FindMarkArea(const CVX_VornRegMarks& marks, const CVX_VornCutter& cutter,
                                     const CVX_VornProject& project, const CVX_VornPage& page)
{
    const Bounds distances = GetDistances(marks, project, page);
    const std::optional<Bounds> base = marks.printed_area ? Grown(*marks.printed_area, Scaled(distances, -1))
                                                          : FindBase(marks, cutter, project, page, distances);
    if (!base)
        return std::nullopt;
    Bounds area = Grown(*base, distances);
    if (page.regmark_mode == RegMarkMode::Corners && TakesAbsolutePositions(marks.family)) {
        area = Bounds::Of(page.regmark_corners.top_left, page.regmark_corners.bottom_right);
        area.Include(Bounds::Of(page.regmark_corners.top_right, page.regmark_corners.bottom_left));
    }
    return MarkArea{*base, distances, area};
}

Bounds Grown(const Bounds& rectangle, const Bounds& distances)
{
    return {rectangle.left - distances.left, rectangle.top - distances.top, rectangle.right + distances.right,
            rectangle.bottom + distances.bottom};
}

bool WantsSquareMark(const CVX_VornCutter& cutter)
{
    switch (cutter.brand.id) {
    case Brand::SilhouetteCameo3:
    case Brand::SilhouetteCameo4:
    case Brand::SilhouetteCurio:
    case Brand::SilhouettePortrait2: return true;
    default: return cutter.GetCurrentModel() != model_of::silhouette::SD;
    }
}

Bounds GetPrintableArea(const CVX_VornProject& project)
{
    return GetPaperArea(project, true);
}

Bounds GetRoomForMarks(const CVX_VornProject& project)
{
    Bounds mat;
    project.GetDisplayedMatSize(mat.right, mat.bottom);
    const CVX_VornDataList* projects = CVX_VornDataList::GetActive();
    if (!projects || projects->printer.printer_name.IsEmpty())
        return mat;
    const Bounds paper = GetPrintableArea(project);
    return {std::max(mat.left, paper.left), std::max(mat.top, paper.top), std::min(mat.right, paper.right),
            std::min(mat.bottom, paper.bottom)};
}
