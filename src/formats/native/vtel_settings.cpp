// The settings of a project, with its pages.
#include "cutting/catalogue/cutter.h"
#include "document/project/project.h"
#include "formats/native/elements.h"
#include "formats/native/vtel_v5.h"

namespace {

constexpr const wchar_t* Orientations[] = {L"horizontal", L"vertical"};
constexpr const wchar_t* Units[] = {L"in", L"mm", L"cm"};
constexpr const wchar_t* Tools[] = {
    L"arrow",         L"arrow_node",     L"text",
    L"text_vert",     L"text_path",      nullptr,
    L"zoom",          L"zoom_out",       L"hand",
    L"draw_bezier",   L"distort",        L"cut",
    nullptr,          L"dropper",        L"freehand",
    L"lasso",         L"brush",          L"erase",
    L"gradient",      L"ruler",          L"crop",
    L"shape_rect",    L"shape_circle",   L"shape_star",
    nullptr,          L"shape_triangle", L"shape_roundrect",
    L"shape_polygon", L"stencil",        L"text_arch",
    L"shape_spiral",
};

// In thousandths of an inch; the second attribute has inches.
int32_t ReadMatSide(const CVX_XmlElement& element, const char* thousandths, const char* inches, int32_t fallback)
{
    constexpr double Thousand = 1000;
    constexpr int None = INT32_MIN;
    CVX_XmlNode node;
    if (element.GetAttribute(thousandths, node) && node.GetInt(None) != None)
        return node.GetInt();
    const std::optional<double> side = ReadDouble(element, inches);
    if (!side)
        return fallback;
    return std::abs(*side) < MaximumMatWidth ? static_cast<int32_t>(*side * Thousand) : 0;
}

void ReadMat(CVX_VornProject& project, const CVX_XmlElement& element)
{
    ReadNumber(element, "material_xu", project.material_xu);
    ReadNumber(element, "material_yu", project.material_yu);
    // A size that no mat has changes nothing. The material becomes as large as the mat.
    project.SetMatSizeRaw(ReadMatSide(element, "mat_wu", "mat_w", project.mat_wu),
                          ReadMatSide(element, "mat_hu", "mat_h", project.mat_hu));
    ReadAttribute(element, "mat_orientation", project.mat_orientation, Orientations);
    ReadAttribute(element, "mat_units", project.mat_units, Units);
}

} // namespace

void CVX_VornVtel::WriteSettings(const CVX_VornProject& project, CVX_XmlWriter& writer)
{
    writer.AppendRaw("<").AppendRaw(dialect_.settings_element);
    WriteAttribute(writer, "mat_wu", project.mat_wu);
    WriteAttribute(writer, "mat_hu", project.mat_hu);
    WriteAttribute(writer, "material_wu", project.material_wu);
    WriteAttribute(writer, "material_hu", project.material_hu);
    WriteAttribute(writer, "mat_orientation", project.mat_orientation, Orientations);
    WriteAttribute(writer, "mat_units", project.mat_units, Units);
    WriteAttribute(writer, "mat_zoom", project.mat_zoom);
    if (const CVX_VornCutter* cutter = GetCurrentCutter()) {
        WriteAttribute(writer, "cut_machine", std::wstring_view(cutter->GetBrandName()));
        WriteAttribute(writer, "cut_model", std::wstring_view(cutter->GetModelName()));
    }
    WriteAttribute(writer, "tool_type", project.tool_state.tool_type, AttributeWords(Tools).first(dialect_.tools));
    writer.AppendRaw(" >\n");

    writer.AppendRaw("<pages");
    if (project.GetCurrentPage())
        WriteAttribute(writer, "current", project.GetCurrentPageIndex());
    else
        writer.AppendRaw(" ");
    writer.AppendRaw(">\n");
    for (const auto& page : project.Pages())
        WritePage(*page, writer);
    writer.AppendRaw("</pages>\n</").AppendRaw(dialect_.settings_element).AppendRaw(">\n");
}

bool CVX_VornVtel::ReadSettings(CVX_VornProject& project, const CVX_XmlElement& element)
{
    const bool inserts = context.load_flags.Has(ReadInserts);
    context.highest_page_id = context.highest_object_id = 0;
    if (context.ReplacesProject()) {
        project.ResetToNew();
        ReadMat(project, element);
    }
    if (!inserts)
        ReadAttribute(element, "tool_type", project.tool_state.tool_type, AttributeWords(Tools).first(dialect_.tools));

    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("pages")) {
            ReadPages(project, child);
            break;
        }
    }
    if (project.Pages().empty())
        project.SetCurrentPage(&project.AddPage(std::make_unique<CVX_VornPage>(project)));
    project.UpdateCutArea();
    int32_t highest = context.highest_page_id;
    for (const auto& page : project.Pages())
        highest = std::max(highest, page->GetId());
    // The history of a project that goes on may hold pages that were deleted.
    project.next_page_id = inserts ? std::max(project.next_page_id, highest + 1) : highest + 1;
    return true;
}

bool CVX_VornVtelV6::ReadSettings(CVX_VornProject& project, const CVX_XmlElement& element)
{
    std::wstring tool;
    const bool accepted = CVX_VornVtelV5::ReadSettings(project, element);
    if (!context.load_flags.Has(ReadInserts) && ReadAttribute(element, "tool_type", tool) && tool == L"shape_arrow")
        project.tool_state.tool_type = CVX_VornToolType::ShapeArrow;
    return accepted;
}
