#include "formats/export/vorn2_exporter.h"

#include "cutting/jobs/cut_object_set.h"
#include "document/project/project.h"
#include "formats/export/exported_shapes.h"
#include "formats/legacy/outlines.h"
#include "formats/native/elements.h"

bool CVX_VornObjectExporterVorn2::Export(CVX_VornProject& project, CVX_VornPage* page, const CVX_FilePath& file,
                                         CVX_VornExportOptions&)
{
    constexpr const wchar_t* Units[] = {L"in", L"mm", L"cm"};
    CVX_XmlWriter writer;
    if (!page || !writer.Open(file, {.header = true}, true))
        return false;
    layers_ = 0;
    CVX_VornCutObjectSet objects;
    objects.AddDocumentObjects(*page);
    objects.Prepare({.clip = false});

    writer.AppendRaw("<vornatel version_major=\"2\" version_minor=\"44\">\n<vorn2_data");
    WriteAttribute(writer, "mat_w", project.GetMatWidth());
    WriteAttribute(writer, "mat_h", project.GetMatHeight());
    WriteAttribute(writer, "mat_orientation",
                   project.mat_orientation == MatOrientation::Horizontal ? L"horizontal" : L"vertical");
    WriteAttribute(writer, "mat_units", project.mat_units, Units);
    writer.AppendRaw(" cut_machine=\"cricut\" tool_type=\"arrow\" >\n");
    WritePageData(*page, objects, writer);
    writer.AppendRaw("</vorn2_data>\n</vornatel>\n");
    return writer.Close();
}

// The layers are a document of their own, within an attribute.
void CVX_VornObjectExporterVorn2::WritePageData(const CVX_VornPage& page, const CVX_VornCutObjectSet& prepared,
                                                CVX_XmlWriter& writer)
{
    const std::wstring_view name = page.GetName();
    ObjectLinks objects;
    prepared.CollectVisibleObjects(objects, OutputFlags(OutputFlag::NoImages) | OutputFlag::NoPrintCutCut);

    CVX_XmlWriterMemory layers;
    layers.Open({.header = true});
    layers.AppendRaw("<pages current=\"0\">\n<page id=\"1\"");
    WriteAttribute(layers, "name", name);
    WriteColor(layers, "color", page.GetColor());
    layers.AppendRaw(" >\n<layers>\n");
    for (const CVX_VornObject* object : objects)
        WriteObjectLayer(*object, layers);
    layers.AppendRaw("</layers>\n</page>\n</pages>\n");
    layers.Close();

    const std::string_view document = layers.GetDocument();
    writer.AppendRaw("<page_data");
    WriteAttribute(writer, "name", name);
    writer.AppendRaw(" />\n<layers_data");
    WriteUnsigned(writer, "d1", static_cast<uint32_t>(document.size()));
    writer.AppendRaw(" d2=\"");
    writer.WriteBase64(document.data(), static_cast<int>(document.size()));
    writer.AppendRaw("\"/>\n");
}

void CVX_VornObjectExporterVorn2::WriteObjectLayer(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    const std::vector<const CVX_VornSubpath*> contours = GetExportedContours(object.GetEffectivePath(), object);
    if (contours.empty())
        return;
    const std::wstring_view name = object.name;
    const CVX_VornColor color = ValueOf(object, &CVX_VornObject::GetFillColor);
    ++layers_;

    writer.AppendRaw("<layer");
    WriteAttribute(writer, "id", layers_);
    writer.AppendRaw(" stype=\"shape\"");
    WriteAttribute(writer, "name", name);
    WriteColor(writer, "color", color);
    writer.AppendRaw(" selected=\"false\" visible=\"true\" locked=\"true\" expanded=\"false\" >\n<objects>\n<shape");
    WriteAttribute(writer, "id", layers_);
    WriteAttribute(writer, "name", name);
    WriteAttribute(writer, "library", std::wstring_view(object.GetLibrary()));
    writer.AppendRaw(" fill_type=\"color\"");
    WriteColor(writer, "fill_color", color);
    writer.AppendRaw(R"( cutdraw_type="cut" style="normal" selected="false" visible="true" locked="true" weld="false")"
                     R"( perm_group="false" path_object="false" rotate_type="angle" >)"
                     "\n"
                     R"(<transform a="1" b="0" c="0" d="0" e="1" f="0" g="0" h="0" i="1" />)"
                     "\n");
    WriteOutlines(object, contours, &CVX_VornPathPoint::Position, writer);
    writer.AppendRaw("</shape>\n</objects>\n</layer>\n");
}
