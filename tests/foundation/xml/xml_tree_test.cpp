/*
 * Tests the XML tree that is loaded from a file, changed in place and written back. What was read
 * must come back unchanged except for the declaration and the final line end, and new elements get
 * an indentation that fits. Load and Save of the fixture use the same path, so each overwrites
 * what the other left there.
 */
#include "foundation/file_path.h"
#include "foundation/xml/tree.h"
#include "testing/disk.h"

#include <gtest/gtest.h>

namespace {

class XmlTreeTest : public testing::Test {
protected:
    std::unique_ptr<XmlTree> Load(const std::string& text)
    {
        EXPECT_TRUE(ReplaceWholeFile(path_.GetPath(), text));
        return XmlTreeParserLoad(path_);
    }
    std::string Save(const XmlTree& tree)
    {
        EXPECT_TRUE(XmlTreeWrite(tree, path_));
        return ReadWholeFile(path_.GetPath()).value_or("");
    }

    TemporaryFolder folder_;
    // Built from folder_, so it has to be declared after it.
    CVX_FilePath path_{folder_.Path(L"a.svg")};
};

const std::string declaration = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n\n";

} // namespace

TEST_F(XmlTreeTest, WritesBackWhatItRead)
{
    // Blanks between inline elements must be neither added nor lost, since they are text. The line
    // feed in b has to stay a reference, as a parser would read a plain one as a blank.
    const std::string root =
        "<svg a=\"1\" b=\"&lt;&#x0a;\">\n  <!-- keep -->\n  <text>a<tspan>b</tspan>c &e; <i> </i><i>d</i></text>\n"
        "  <text><tspan>He</tspan><tspan>llo</tspan></text>\n  <style><![CDATA[a>b{}]]></style><?p i?><x/>\n</svg>\n";
    // The entity contains markup, and the reference to it is written back as &e; and not expanded.
    const std::string preamble = "<!DOCTYPE svg [<!ENTITY e \"<b/>&#38;\">]>\n<!-- first -->\n\n";
    std::unique_ptr<XmlTree> tree = Load(preamble + root + "<!-- last -->");
    ASSERT_TRUE(tree);
    std::string saved = declaration + preamble + root + "<!-- last -->\n";
    EXPECT_EQ(Save(*tree), saved);
    // Saving a saved file again must change nothing.
    EXPECT_EQ(Save(*Load(saved)), saved);
}

TEST_F(XmlTreeTest, AlwaysWritesUtf8)
{
    auto tree = Load("<?xml version='1.0' encoding='ISO-8859-1' standalone='yes'?><a>\xE9</a>");
    ASSERT_TRUE(tree);
    EXPECT_EQ(Save(*tree), "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\n\n<a>\xC3\xA9</a>\n");
}

TEST_F(XmlTreeTest, ChangesOnePlace)
{
    std::string text = "<svg>\n  <g/>\n</svg>";
    // The first round adds meta, the later ones remove and rebuild it. The result must be the same
    // each time, so no white space may pile up.
    for (int i = 0; i < 3; i++) {
        auto tree = Load(text);
        ASSERT_TRUE(tree);
        if (XmlTreeElement* old = XmlTreeElementFindChild(*tree->root, "meta")) {
            EXPECT_EQ(XmlTreeElementFindAttribute(*old, "title")->value, "<t>");
            XmlTreeElementFree(*old);
        }
        XmlTreeElement& meta = XmlTreeElementAddChild(*tree->root, "meta");
        XmlTreeElementSetAttribute(meta, "title", "x");
        XmlTreeElementSetAttribute(meta, "artist", "y");
        // Setting title again replaces its value but keeps its place before artist. The vertical
        // tab is not allowed in XML 1.0 and is left out.
        XmlTreeElementSetAttribute(meta, "title", "<\vt>"); // as pasted from a text program
        XmlTreeElementAddChild(XmlTreeElementAddChild(meta, "words"), "w");
        text = Save(*tree);
        // The new meta is indented by two blanks like its neighbor g. Everything below it gets
        // three blanks for each level: 6 for words, 9 for w.
        EXPECT_EQ(text, declaration + "<svg>\n  <g/>\n  <meta title=\"&lt;t&gt;\" artist=\"y\">\n      <words>\n"
                                      "         <w/>\n      </words>\n   </meta>\n</svg>\n");
    }
    EXPECT_FALSE(XmlTreeElementFindChild(*Load(text)->root, "none"));
    EXPECT_EQ(Save(*Load("<a><b><c><d/></c></b></a>")),
              declaration + "<a>\n   <b>\n      <c>\n         <d/>\n      </c>\n   </b>\n</a>\n");
}

TEST_F(XmlTreeTest, FailsWithoutLoss)
{
    EXPECT_FALSE(XmlTreeParserLoad(CVX_FilePath(folder_.Path(L"missing.svg"))));
    EXPECT_FALSE(Load(""));
    EXPECT_FALSE(Load("<a><b></a>"));
    std::string deep;
    for (int i = 0; i < 100'000; i++)
        deep += "<a>";
    EXPECT_FALSE(Load(deep));

    auto tree = Load("<a/>");
    ASSERT_TRUE(tree);
    for (int i = 0; i < 10'000; i++)
        XmlTreeElementAddChild(*tree->root, "child");
    FullDisk disk(10'000);
    EXPECT_FALSE(XmlTreeWrite(*tree, path_));
    // The tree with its 10'000 children did not fit, and the file still holds what Load put there.
    EXPECT_EQ(ReadWholeFile(path_.GetPath()), "<a/>");
}
