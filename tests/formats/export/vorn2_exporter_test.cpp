/*
 * Draws a small page, exports it and reads the result back through two layers of XML: the outer
 * file carries a Base64 text that decodes to an inner document, whose layers become shapes again.
 * Those shapes are compared with what the page should cut. At the end, a second export onto a full
 * disk has to fail and leave the first file as it was.
 */
#include "document/design_page.h"
#include "document/text/typing.h"
#include "formats/export/vorn2_exporter.h"
#include "formats/legacy/vtel_v2.h"
#include "foundation/xml/attributes.h"
#include "foundation/xml/reader.h"
#include "testing/disk.h"

using Vorn2Exporter = DesignPage;

TEST_F(Vorn2Exporter, WritesALayerForEachOutlineThatIsCut)
{
    // The two overlap between x = 1 and 2, so welding leaves one outline from 0 to 3.
    Add(root, MakeRectangle(0, 0, 2, 1)).SetWeld(true);
    Add(root, MakeRectangle(1, 0, 2, 1)).SetWeld(true);
    Add(root, MakeRectangle(0, 0, 1, 1)).Translate(14, 2, StoreMatrix); // beside the mat
    Add(root, MakeCircle(1, 1, 1)).SetVisible(false);
    Add(root, MakeCircle(1, 1, 1)).SetCutDrawType(CutDrawType::PrintCutCut);
    auto& text = Add<CVX_VornObjectGroupText>(root);
    Type(text, L"o o");
    Letter(text, 2).SetStyle(ObjectStyle::Blackout, true);
    project.SetMatSize(12, 24.5);

    TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"vorn2.vtel2"));
    CVX_VornExportOptions options;
    ASSERT_TRUE(CVX_VornObjectExporterVorn2().Export(project, &page, file, options));
    const std::string written = *file.ReadAll();
    EXPECT_TRUE(written.starts_with(R"(<xml version="1.0" encoding="UTF-8">
<vornatel version_major="2" version_minor="44">
<vorn2_data mat_w="12" mat_h="24.5" mat_orientation="vertical" mat_units="in" cut_machine="cricut" tool_type="arrow" >
<page_data name="Page 1" />
<layers_data d1=")"));

    const auto child = [](const CVX_XmlElement& element, int index = 0) {
        return CVX_XmlNodeList(element).Item(index);
    };
    CVX_XmlReader outer, inner;
    CVX_XmlNode length, data;
    ASSERT_TRUE(outer.OpenMemory(written));
    // Index 1 steps over page_data to its sibling.
    const CVX_XmlElement layers_data = child(child(child(outer.GetRoot())), 1);
    ASSERT_TRUE(layers_data.GetAttribute("d1", length) && layers_data.GetAttribute("d2", data));
    const std::string document = *data.GetBase64Data();
    EXPECT_EQ(document.size(), length.GetUInt());
    ASSERT_TRUE(inner.OpenMemory(document));

    CVX_VornObjectGroup shapes;
    for (const CVX_XmlElement& layer : CVX_XmlNodeList(child(child(child(inner.GetRoot()))))) {
        CVX_VornObject& shape = Add<CVX_VornObjectShape>(shapes);
        CVX_VornVtelV2().ReadShape(shape, child(child(layer)));
        EXPECT_EQ(shape.GetId(), std::ssize(shapes.Children()));
    }
    // The welded pair, the shape beyond the mat's width of 12 and the two letters make four. The
    // circles and the blank leave no layer.
    ASSERT_EQ(shapes.Children().size(), 4u);
    ExpectBounds(*shapes.GetChild(0), {0, 0, 3, 1});
    ExpectBounds(*shapes.GetChild(1), {14, 2, 15, 3});
    EXPECT_EQ(shapes.GetChild(2)->CountSubpaths(false), 2);
    // The blackout letter loses its inner outline, while the plain one before it keeps both.
    EXPECT_EQ(shapes.GetChild(3)->CountSubpaths(false), 1);

    const FullDisk full(100);
    EXPECT_FALSE(CVX_VornObjectExporterVorn2().Export(project, &page, file, options));
    EXPECT_EQ(file.ReadAll(), written);
}
