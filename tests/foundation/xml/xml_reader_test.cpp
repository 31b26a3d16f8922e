/*
 * Tests two ways of reading XML: CVX_XmlReader, which takes in a whole document and then hands out
 * elements and attributes, and CVX_XmlReaderSAX, which goes through a file and stops at each start
 * tag. The tests of the first go from elements, text and converted values to documents that must
 * be refused because they are broken, grow through entities or have too many attributes. OpenOwn
 * is checked against output of the program's own writer. Small helpers wrap attributes or
 * declarations into a document, so that a test shows just what matters to it.
 */
#include "foundation/color.h"
#include "foundation/xml/attributes.h"
#include "foundation/xml/reader.h"
#include "foundation/xml/stream_reader.h"
#include "testing/disk.h"

#include <ctime>
#include <gtest/gtest.h>

namespace {

// The attributes of one element, each read as a value.
class Values {
public:
    explicit Values(const std::string& attributes) { reader_.OpenMemory("<v " + attributes + "/>"); }
    // A missing attribute is reported with its name, and the test goes on with an empty node.
    CVX_XmlNode operator[](const char* name) const
    {
        CVX_XmlNode value;
        EXPECT_TRUE(reader_.GetRoot().GetAttribute(name, value)) << name;
        return value;
    }

private:
    CVX_XmlReader reader_;
};

std::wstring TextOf(const std::string& document)
{
    CVX_XmlReader reader;
    EXPECT_TRUE(reader.OpenMemory(document)) << document;
    return CVX_XmlNode(reader.GetRoot()).GetTextString();
}

std::string Bomb(const std::string& declarations, const std::string& content)
{
    return "<!DOCTYPE r [" + declarations + "]><r>" + content + "</r>";
}

} // namespace

TEST(XmlReader, WalksElements)
{
    TemporaryFolder folder;
    CVX_FilePath path(folder.Path(L"a.xml"));
    ASSERT_TRUE(
        ReplaceWholeFile(path.GetPath(), "<?xml version='1.0'?><!-- x --><r> <a n='\xC3\xA9'/>text<b/><a/> </r>"));
    CVX_XmlReader reader;
    ASSERT_TRUE(reader.Open(path));
    CVX_XmlElement root = reader.GetRoot();

    std::wstring names;
    CVX_XmlNodeList children(root);
    for (const CVX_XmlElement& child : children)
        names += child.GetName().GetText();
    // The comment before the root and the text between the elements are not counted as children.
    EXPECT_EQ(names, L"aba");
    EXPECT_EQ(children.Count(), 3);
    EXPECT_TRUE(children.Item(2).IsNamed("a"));
    EXPECT_TRUE(children.Item(1).IsNamed("b"));
    EXPECT_FALSE(children.Item(3));
    EXPECT_FALSE(children.Item(-1));

    CVX_XmlNode value;
    EXPECT_TRUE(children.Item(0).GetAttribute("n", value));
    // The failed lookup must leave value alone, as the next line still expects the text found
    // before.
    EXPECT_FALSE(children.Item(1).GetAttribute("n", value));
    EXPECT_EQ(value.GetTextString(), L"\u00E9");
}

TEST(XmlReader, TextLeavesOutNestedElements)
{
    // The text of b and the comment are left out, while the entity, the CDATA section and the
    // character reference are joined into one string.
    EXPECT_EQ(TextOf("<r>a&amp;<b>no</b><!-- no --><![CDATA[<c>]]>&#233;</r>"), L"a&<c>\u00E9");
    // The entity e becomes m, then in, then e, so x&e;y&e; reads as x mine y mine without the
    // blanks.
    EXPECT_EQ(TextOf("<!DOCTYPE r [<!ENTITY i 'in'><!ENTITY e 'm&i;e'>]><r>x&e;y&e;</r>"), L"xmineymine");

    CVX_XmlReader reader;
    ASSERT_TRUE(reader.OpenMemory("<r/>"));
    CVX_WideBuffer text(L"before");
    EXPECT_TRUE(CVX_XmlNode(reader.GetRoot()).GetText(text));
    // An element without text counts as read, but nothing is stored, so the buffer keeps what it
    // had.
    EXPECT_EQ(text, L"before");
    // The node exists and merely has no text, so the result is 0 and not the default. An empty
    // node does give the default, as ConvertsValues shows.
    EXPECT_EQ(CVX_XmlNode(reader.GetRoot()).GetDouble(5), 0);
}

TEST(XmlReader, AttributesAreReadAsTheDocumentTypeSays)
{
    CVX_XmlReader reader;
    ASSERT_TRUE(reader.OpenMemory("<!DOCTYPE r [<!ENTITY i 'in'><!ENTITY e 'm&i;e'><!ATTLIST r d CDATA 'default'>]>"
                                  "<r a='x&e;&amp;y' b='&#233;&quot;' x:href='1' href='2' xmlns:s='u' s:c='3'/>"));
    // The prefix x is never declared and stays part of the name, which keeps x:href and href
    // apart. The prefix s is bound by xmlns:s, so s:c is found as c. The value of d comes from the
    // document type alone.
    const std::pair<const char*, const char*> expected[] = {{"a", "xmine&y"}, {"b", "\xC3\xA9\""}, {"d", "default"},
                                                            {"x:href", "1"},  {"href", "2"},       {"c", "3"}};
    for (const auto& [name, text] : expected) {
        CVX_XmlNode value;
        EXPECT_TRUE(reader.GetRoot().GetAttribute(name, value)) << name;
        EXPECT_EQ(value.GetUtf8(), text) << name;
    }
}

TEST(XmlReader, ConvertsValues)
{
    Values values("hex='0x10' octal='010' big='99999999999' minus='-1' half=' .5mm' comma='1,5' nan='nan' huge='1e999' "
                  "tiny='1e-999' none='' yes='TRUE' one='1' data='YWJj\n ZA=='");
    // Integers follow the prefixes of C: 0x10 is 16 and 010 is 8.
    EXPECT_EQ(values["hex"].GetInt(), 16);
    EXPECT_EQ(values["octal"].GetInt(), 8);
    // A number that is too large is held at the limit of the type, here 2147483647 and 4294967295.
    EXPECT_EQ(values["big"].GetInt(), INT32_MAX);
    EXPECT_EQ(values["big"].GetUInt(), UINT32_MAX);
    // A minus sign is no error for an unsigned value: -1 gives the largest number, not 0.
    EXPECT_EQ(values["minus"].GetUInt(), UINT32_MAX);
    EXPECT_EQ(values["none"].GetInt(7), 7);
    EXPECT_EQ(CVX_XmlNode().GetDouble(7), 7);
    // The blank before the number and the unit after it are ignored. In the next case the comma
    // ends the number, so 1,5 is read as 1.
    EXPECT_EQ(values["half"].GetDouble(), 0.5);
    EXPECT_EQ(values["comma"].GetDouble(), 1);
    // What is not a finite number gives the default, and so does 1e999, which is too large for a
    // double. The far too small 1e-999 becomes 0 instead.
    EXPECT_EQ(values["nan"].GetDouble(7), 7);
    EXPECT_EQ(values["huge"].GetDouble(7), 7);
    EXPECT_EQ(values["tiny"].GetDouble(7), 0);
    EXPECT_TRUE(values["yes"].GetBool());
    EXPECT_FALSE(values["one"].GetBool());
    // White space between the digits is skipped: YWJj gives abc and ZA== gives d.
    EXPECT_EQ(values["data"].GetBase64Data(), "abcd");
    EXPECT_FALSE(values["none"].GetBase64Data());
}

TEST(XmlReader, ConvertsColors)
{
    Values values("red='rgb;1;0;0' ink='cmyk;0;1;1;0' less='cmyk;1' bad='rgb;1;nan;0' other='gray;0.5'");
    CVX_VornColor color;
    EXPECT_TRUE(values["ink"].GetColor(color));
    EXPECT_EQ(color.mode, ColorMode::Cmyk);
    EXPECT_EQ(color.magenta, 1);
    // A color space it does not know is no failure, and the mode is still Cmyk from the ink
    // before.
    EXPECT_TRUE(values["other"].GetColor(color));
    EXPECT_EQ(color.mode, ColorMode::Cmyk);
    EXPECT_TRUE(values["red"].GetColor(color));
    EXPECT_EQ(color.mode, ColorMode::Rgb);
    EXPECT_FALSE(values["bad"].GetColor(color));
    EXPECT_EQ(color.red, 1);
    // Too few parts are a failure, yet the mode has changed from Rgb to Cmyk by then. After a
    // failure the color may thus be partly overwritten.
    EXPECT_FALSE(values["less"].GetColor(color));
    EXPECT_EQ(color.mode, ColorMode::Cmyk);
}

TEST(XmlReader, RefusesWhatCannotBeRead)
{
    TemporaryFolder folder;
    CVX_XmlReader reader;
    EXPECT_FALSE(reader.Open(CVX_FilePath(folder.Path(L"missing.xml"))));
    // Trying to open a missing file for reading must not create it.
    EXPECT_EQ(folder.Count(), 0);
    EXPECT_FALSE(reader.Open(CVX_FilePath(folder.Path())));
    // In order: nothing, bare text, an element left open, a wrong end tag, an attribute given
    // twice and two roots.
    for (const char* broken : {"", "text", "<a>", "<a></b>", "<a b='1' b='2'/>", "<a/><b/>"})
        EXPECT_FALSE(reader.OpenMemory(broken)) << broken;
    EXPECT_FALSE(reader.GetRoot());
}

TEST(XmlReader, ReadsWhatTheProgramWrites)
{
    // Tab, line feed and carriage return must survive, though an XML parser turns plain ones in an
    // attribute into blanks. They come back because the writer stores them as character
    // references.
    const std::wstring text = L"<a & b> \"c'\t\nd\r é \U0001F600";
    CVX_XmlWriterMemory writer;
    writer.Open({.header = true, .exact = true});
    writer.AppendRaw("<a n=\"1\"><b/>\n<c");
    WriteAttribute(writer, "text", text);
    WriteAttribute(writer, "number", 0.1);
    // Blanks and line ends within and between tags are allowed in the program's own documents, so
    // OpenOwn has to take them too.
    writer.AppendRaw(" >\n</c><b x=\"\" /></a>");
    writer.Close();
    CVX_XmlReader reader;
    ASSERT_TRUE(reader.OpenOwn(std::string(writer.GetDocument())));
    // The header written here is an element around the whole content, so a is a child of the root
    // and not the root itself.
    const CVX_XmlElement element = FindChild(reader.GetRoot(), "a");
    EXPECT_EQ(CVX_XmlNodeList(element).Count(), 3);
    std::wstring read;
    double number = 0;
    EXPECT_TRUE(ReadAttribute(FindChild(element, "c"), "text", read) && read == text);
    EXPECT_TRUE(ReadAttribute(FindChild(element, "c"), "number", number) && number == 0.1);

    // OpenOwn takes less than OpenMemory does: a document type is refused even where the rest is
    // well-formed, and so is an entity that XML does not predefine.
    for (const char* faulty : {"", "<a>", "<a", "<a></b>", "<a/><b/>", "<a x/>", "<a x=1/>", "<a x=\"1/>", "</a>",
                               "<a/", "<a x=\"&own;\"/>", "<a =\"\"/>", "<!DOCTYPE a><a/>", "<a x=\"\""})
        EXPECT_FALSE(reader.OpenOwn(faulty)) << faulty;
}

// Those of photographs take a road of their own.
TEST(XmlReader, KeepsLongValuesAsTheyAre)
{
    // Steps through the 64 base64 digits, leaving one out after every seven, and begins at another
    // digit for each start. A piece that is lost or taken from another value therefore changes the
    // text.
    const auto digits = [](size_t count, size_t start) {
        std::string text(count, 'A');
        for (size_t i = 0; i < count; i++)
            text[i] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"[(i / 7 + i + start) % 64];
        return text;
    };
    constexpr size_t part = 256 * 1024; // which the reader takes at a time
    // The blanks move the first long value across the end of the first part. The tags around them
    // have 10 characters, so with part - 10 the next tag begins exactly with the second part, and
    // with part - 11 its < is the last character of the first. With part - 30 the first 8
    // characters of the value still belong to the first part.
    for (const size_t before : {size_t(0), part - 1100, part - 30, part - 12, part - 11, part - 10, part - 9, part}) {
        // The lengths lie on both sides of 64 KiB, and one value is longer than a whole part. The
        // first value comes twice, and the blank and the apostrophe are no base64 digits but must
        // be kept as well.
        const std::vector<std::string> values = {
            digits(70'000, 1),
            "short",
            digits(part + 5, 2) + "==",
            digits(65'535, 3),
            digits(70'000, 1),
            "",
            digits(90'000, 4) + " " + digits(90'000, 5),
            digits(80'000, 6) + "'",
        };
        std::string document = "<r><t>" + std::string(before, ' ') + "</t>";
        for (const std::string& value : values)
            document += "<v a=\"1\" d=\"" + value + "\" e=\"2\"/>";
        CVX_XmlReader reader;
        ASSERT_TRUE(reader.OpenMemory(document + "</r>"));
        size_t i = 0;
        for (const CVX_XmlElement& element : CVX_XmlNodeList(reader.GetRoot())) {
            CVX_XmlNode value, next;
            // The element t has neither attribute and is passed over. A v that lost one of them
            // would leave i short of the count below.
            if (!element.GetAttribute("d", value) || !element.GetAttribute("e", next))
                continue;
            EXPECT_EQ(value.GetUtf8(), values[i++]) << before;
            EXPECT_EQ(next.GetInt(), 2);
        }
        EXPECT_EQ(i, values.size());
        // The value begins 22 characters after the count of blanks, so the cut falls behind its
        // first 39'978 digits.
        EXPECT_FALSE(reader.OpenMemory(document.substr(0, 40'000 + before))) << "cut off in a value";
    }
}

TEST(XmlReader, KeepsLongValuesThatAreNoAttributes)
{
    // Looks like a long attribute, but is also put where it is plain text: into CDATA, into the
    // content after an element that really has it, and into a value in single quotes.
    const std::string value = "=\"" + std::string(70'000, 'A') + "\"";
    const std::wstring expected(value.begin(), value.end());
    EXPECT_EQ(TextOf("<r><![CDATA[<i d" + value + "/>]]></r>"), L"<i d" + expected + L"/>");
    EXPECT_EQ(TextOf("<r><i d" + value + "/>d" + value + "</r>"), L"d" + expected);
    CVX_XmlReader reader;
    CVX_XmlNode attribute;
    ASSERT_TRUE(reader.OpenMemory("<r a='d" + value + "'/>"));
    ASSERT_TRUE(reader.GetRoot().GetAttribute("a", attribute));
    EXPECT_EQ(attribute.GetUtf8(), "d" + value);
}

TEST(XmlReader, RefusesDocumentsThatGrowWhenRead)
{
    // Each entity names the one before it twice, so e29 stands for 10 * 2^29 characters, more than
    // 5 billion, in a very short document.
    std::string nested = "<!ENTITY e0 '0123456789'>", parameters = "<!ENTITY % p0 '<!--x-->'>";
    for (int i = 1; i < 30; i++) {
        std::string inner = std::to_string(i - 1), own = std::to_string(i);
        nested += "<!ENTITY e" + own + " '&e" + inner + ";&e" + inner + ";'>";
        // The percent sign is written as &#37; because XML forbids a parameter reference inside a
        // declaration of the internal subset.
        parameters += "<!ENTITY % p" + own + " '&#37;p" + inner + ";&#37;p" + inner + ";'>";
    }
    std::string attribute = Bomb(nested, "");
    attribute.replace(attribute.find("<r>"), 3, "<r a='&e29;'>");
    std::string many;
    for (int i = 0; i < 2000; i++)
        many += "<i>&e;</i>";

    CVX_XmlReader reader;
    EXPECT_FALSE(reader.OpenMemory(Bomb(nested, "&e29;")));
    EXPECT_FALSE(reader.OpenMemory(attribute));
    EXPECT_FALSE(reader.OpenMemory(Bomb(parameters + "%p29;", "")));
    // Two entities that name each other would never come to an end.
    EXPECT_FALSE(reader.OpenMemory(Bomb("<!ENTITY e '&f;'><!ENTITY f '&e;'>", "&e;")));
    // Growth without nesting: 2000 references to 1000 characters make 2 million out of some 20 KB.
    // With three characters the same references make 6000, which is accepted.
    EXPECT_FALSE(reader.OpenMemory(Bomb("<!ENTITY e '" + std::string(1000, 'x') + "'>", many)));
    EXPECT_TRUE(reader.OpenMemory(Bomb("<!ENTITY e 'xyz'>", many)));
    // A long default for a namespace is refused even with a single element that would get it,
    // while a short one is fine.
    EXPECT_FALSE(reader.OpenMemory(Bomb("<!ATTLIST i xmlns:x CDATA '" + std::string(5000, 'x') + "'>", "<i/>")));
    EXPECT_TRUE(reader.OpenMemory(Bomb("<!ATTLIST i xmlns:x CDATA #FIXED 'http://x'>", "<i/>")));
    // With Refused, a document type is turned away even if it declares nothing.
    EXPECT_FALSE(CVX_XmlReader(DocumentType::Refused).OpenMemory("<!DOCTYPE r><r/>"));

    std::string deep;
    for (int i = 0; i < 100'000; i++)
        deep += "<a>";
    EXPECT_FALSE(reader.OpenMemory(deep));
}

TEST(XmlReader, RefusesElementsWithMoreAttributesThanItComparesQuickly)
{
    std::string some, many, defaults, some_namespaces, many_namespaces;
    for (int i = 0; i < 100'000; i++) {
        // The first 900 names must be accepted, the other 99'100 are there to go beyond the limit.
        const std::string name = "a" + std::to_string(i);
        (i < 900 ? some : many) += " " + name + "='1'";
        (i < 900 ? some_namespaces : many_namespaces) += " xmlns:" + name + "='u'";
        // Defaults count as well: here the tag itself has no attributes, and the declarations
        // would give it 100'000.
        defaults += "<!ATTLIST r " + name + " CDATA '1'>";
    }
    CVX_XmlReader reader;
    EXPECT_TRUE(reader.OpenMemory("<r" + some + some_namespaces + "/>"));
    // This is processor time, not time on the clock, so a busy machine hardly disturbs it. The
    // three refusals share the 3 seconds.
    const std::clock_t start = std::clock();
    EXPECT_FALSE(reader.OpenMemory("<r" + some + many + "/>"));
    EXPECT_FALSE(reader.OpenMemory("<r" + some_namespaces + many_namespaces + "/>"));
    EXPECT_FALSE(reader.OpenMemory(Bomb(defaults, "")));
    EXPECT_LT(std::clock() - start, 3 * CLOCKS_PER_SEC) << "4 s for each when all are compared";
}

TEST(XmlStreamReader, StopsAtEachStartTag)
{
    TemporaryFolder folder;
    CVX_FilePath path(folder.Path(L"a.xml"));
    std::string text = "<root v='5'><a data='YWJj'/><b data=''><c/></b><d/>" + std::string(100'000, ' ') + "</root>";
    ASSERT_TRUE(ReplaceWholeFile(path.GetPath(), text));

    CVX_XmlReaderSAX reader;
    ASSERT_TRUE(reader.Open(path));
    // The pointer is used again after four more elements have been read, so an element has to stay
    // valid while it is open.
    const CVX_XmlSaxElement* root = reader.NextElement();
    ASSERT_TRUE(root);
    EXPECT_TRUE(root->IsNamed("root"));
    EXPECT_STREQ(root->FindAttribute("v"), "5");
    EXPECT_FALSE(root->FindAttribute("w"));
    EXPECT_EQ(reader.NextElement()->GetBase64Attribute(), "abc");
    // Empty data gives no value at all, not an empty string.
    EXPECT_FALSE(reader.NextElement()->GetBase64Attribute());
    EXPECT_TRUE(reader.NextElement()->IsNamed("c"));
    EXPECT_TRUE(reader.NextElement()->IsNamed("d"));
    // The end tag of root follows only after the 100'000 blanks, so root still counts as open.
    EXPECT_FALSE(root->ended);
    EXPECT_FALSE(reader.NextElement());

    ASSERT_TRUE(ReplaceWholeFile(path.GetPath(), "<root><a></b></root>"));
    // The same reader starts over with a new file. The wrong end tag stops it after root and a,
    // and further calls keep returning null.
    ASSERT_TRUE(reader.Open(path));
    EXPECT_TRUE(reader.NextElement());
    EXPECT_TRUE(reader.NextElement());
    EXPECT_FALSE(reader.NextElement());
    EXPECT_FALSE(reader.NextElement());
    EXPECT_FALSE(reader.Open(CVX_FilePath(folder.Path(L"missing.xml"))));
}

TEST(XmlStreamReader, EndsWhereElementsAreNestedTooDeeply)
{
    TemporaryFolder folder;
    CVX_FilePath path(folder.Path(L"a.xml"));
    std::string deep;
    for (int i = 0; i < 5000; i++)
        deep += "<a>";
    ASSERT_TRUE(ReplaceWholeFile(path.GetPath(), deep));
    CVX_XmlReaderSAX reader;
    ASSERT_TRUE(reader.Open(path));
    int count = 0;
    while (reader.NextElement())
        ++count;
    // Of the 5000 levels 1000 are returned. After that NextElement gives null, just as it does at
    // the end of a document, so a caller cannot tell the two apart by it.
    EXPECT_EQ(count, 1000);
    EXPECT_FALSE(reader.NextElement());
}

TEST(XmlStreamReader, ReadsLargeAttributesQuickly)
{
    TemporaryFolder folder;
    CVX_FilePath path(folder.Path(L"a.xml"));
    ASSERT_TRUE(ReplaceWholeFile(path.GetPath(), "<a data='" + std::string(8 << 20, 'A') + "'/>"));
    CVX_XmlReaderSAX reader;
    ASSERT_TRUE(reader.Open(path));
    const std::clock_t start = std::clock();
    // Four base64 digits make three bytes, so 8 MiB of text become 6 MiB.
    EXPECT_EQ(reader.NextElement()->GetBase64Attribute()->size(), 6u << 20);
    EXPECT_LT(std::clock() - start, 3 * CLOCKS_PER_SEC) << "20 s when it starts anew with each KiB";
}
