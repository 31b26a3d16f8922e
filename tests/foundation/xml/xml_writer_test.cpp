/*
 * Tests the writers for XML, HTML and plain text, in memory and on disk. In memory the result is
 * compared right after the calls, while a file gets its new content only when Close succeeds, so
 * an error or a forgotten Close leaves the old file in place. The other tests cover the form of
 * numbers, colors, base64 data and paths, and check that escaped texts are the same when
 * CVX_XmlReader reads them.
 */
#include "foundation/color.h"
#include "foundation/text_writer.h"
#include "foundation/xml/reader.h"
#include "foundation/xml/writer.h"
#include "testing/disk.h"

#include <gtest/gtest.h>
#include <limits>
#include <random>

namespace {

// What the calls write into memory, without the line end of Close.
template<class Calls>
std::string Written(Calls calls)
{
    CVX_XmlWriterMemory writer;
    EXPECT_TRUE(writer.Open({}));
    calls(writer);
    return std::string(writer.GetDocument());
}

std::string Number(double value)
{
    return Written([&](auto& writer) { writer.AppendDouble(value); });
}

// "%g" with the three digits of exponent that documents have.
std::string Expected(double value)
{
    std::string text = ToUtf8(Format(L"%g", value));
    size_t e = text.find('e');
    // In 1e-05 there are four characters from the e on, so a zero goes in behind the sign and
    // makes it 1e-005. With 1e+100 there are five already and nothing is added.
    if (e != text.npos && text.size() - e == 4)
        text.insert(e + 2, "0");
    return text;
}

} // namespace

TEST(XmlWriter, HeadersAndEnds)
{
    for (bool header : {false, true}) {
        for (bool declaration : {false, true}) {
            TemporaryFolder folder;
            CVX_FilePath path(folder.Path(L"a.xml"));
            CVX_XmlWriterOptions options{.declaration = declaration, .header = header};
            CVX_XmlWriter file;
            ASSERT_TRUE(file.Open(path, options, false));
            file.AppendRaw("<a/>");
            EXPECT_TRUE(file.Close());

            // Close adds the line end in each case. A declaration has an effect only together with
            // a header, and a header without one is an xml element that Close must end as well.
            std::string expected = "<a/>\n";
            if (header && declaration)
                expected = "<?xml version=\"1.0\" encoding=\"UTF-8\" ?>\n<a/>\n";
            else if (header)
                expected = "<xml version=\"1.0\" encoding=\"UTF-8\">\n<a/>\n</xml>\n";
            EXPECT_EQ(ReadWholeFile(path.GetPath()), expected);

            CVX_XmlWriterMemory memory;
            memory.Open(options);
            memory.AppendRaw("<a/>");
            memory.Close();
            EXPECT_EQ(memory.GetDocument(), expected);
        }
    }
}

TEST(XmlWriter, ReplacesAFileOnlyWhenAllWasWritten)
{
    TemporaryFolder folder;
    CVX_FilePath path(folder.Path(L"a.xml"));
    ASSERT_TRUE(ReplaceWholeFile(path.GetPath(), "old"));
    CVX_XmlWriter writer;
    // The last argument permits replacing an existing file, and without it Open refuses. A folder
    // is refused in either case.
    EXPECT_FALSE(writer.Open(path, {}, false));
    EXPECT_FALSE(writer.Open(CVX_FilePath(folder.Path()), {}, true));
    {
        // Lasts until the end of the block, so that the files further down can be written again.
        FullDisk disk(200'000);
        ASSERT_TRUE(writer.Open(path, {}, true));
        for (int i = 0; i < 100'000; i++)
            writer.AppendRaw("<a/>\n");
        // The 500'000 characters do not fit. AppendRaw returns the writer for the next call and
        // not a result, so the failure is reported here.
        EXPECT_FALSE(writer.Close());
    }
    EXPECT_EQ(ReadWholeFile(path.GetPath()), "old");
    // Nothing but the old file may remain in the folder, so the unfinished one has to be gone.
    EXPECT_EQ(folder.Count(), 1);
    {
        // Destroyed without Close, which must have the same effect as a failure: the old file
        // stays and no other is left.
        CVX_XmlWriter unfinished;
        ASSERT_TRUE(unfinished.Open(path, {}, true));
        unfinished.AppendRaw("new");
    }
    EXPECT_EQ(ReadWholeFile(path.GetPath()), "old");
    EXPECT_EQ(folder.Count(), 1);
    ASSERT_TRUE(writer.Open(path, {}, true));
    EXPECT_TRUE(writer.AppendRaw("new").Close());
    EXPECT_EQ(ReadWholeFile(path.GetPath()), "new\n");
}

TEST(XmlWriter, NumbersHaveSixDigits)
{
    // An exponent is used below 0.0001 and from a million on. The number is rounded first:
    // 999999.5 becomes 1000000 and is therefore written as 1e+006.
    const std::pair<double, const char*> cases[] = {
        {0.5, "0.5"},
        {1, "1"},
        {1.0 / 3, "0.333333"},
        {1234.5678, "1234.57"},
        {2500000, "2.5e+006"},
        {0.00001, "1e-005"},
        {1e100, "1e+100"},
        {-0.00012345678, "-0.000123457"},
        {0, "0"},
        {999999.5, "1e+006"},
        {0.5000005, "0.5"},
        {2.5e-300, "2.5e-300"},
    };
    for (auto [value, text] : cases)
        EXPECT_EQ(Number(value), text);

    // The fixed seed gives the same numbers in each run, so a failure can be repeated.
    std::mt19937_64 random(1);
    // The range from 1e-6 to 1e8 passes both places where the form changes to an exponent.
    std::uniform_real_distribution<double> exponent(-6, 8);
    std::uniform_int_distribution<int> digits(-3'000'000, 3'000'000);
    for (int i = 0; i < 200'000; i++) {
        double value = std::pow(10.0, exponent(random)) * (i % 2 ? 1 : -1);
        ASSERT_EQ(Number(value), Expected(value)) << std::hexfloat << value;
        // Sixteenths have no error in binary, so 12345.25 lies exactly between 12345.2 and 12345.3
        // and shows how ties are rounded.
        value = digits(random) / 16.0; // halves that are exact
        ASSERT_EQ(Number(value), Expected(value)) << std::hexfloat << value;
        // Most millionths cannot be held exactly. A value such as 1.234565 only looks like a tie,
        // and the nearest double decides which way it goes.
        value = digits(random) / 1e6;
        ASSERT_EQ(Number(value), Expected(value)) << std::hexfloat << value;
    }
    EXPECT_EQ(Written([](auto& writer) {
                  writer.AppendInt(INT32_MIN).AppendRaw(" ").AppendUInt(UINT32_MAX).AppendRaw(" ").AppendBool(true);
              }),
              "-2147483648 4294967295 true");
}

TEST(XmlWriter, TextsComeBack)
{
    const std::wstring unwritable = L"\x01\uFFFE\uFFFF"; // one of them would make the document unreadable
    const std::wstring text = L"\ta\n\r\"&'<>\u00E9\U0001F600\u007F";
    std::string written = Written([&](auto& writer) { writer.WriteText((text + unwritable).c_str()); });
    // White space other than the blank is written as references, because a parser would turn it
    // into blanks within an attribute. The three unwritable characters are dropped.
    EXPECT_EQ(written, "&#x09;a&#x0a;&#x0d;&quot;&amp;&apos;&lt;&gt;\xC3\xA9\xF0\x9F\x98\x80\x7F");
    CVX_XmlReader reader;
    // The same escaped text has to work both in an attribute and as content.
    ASSERT_TRUE(reader.OpenMemory("<a b=\"" + written + "\">" + written + "</a>"));
    CVX_XmlNode value;
    ASSERT_TRUE(reader.GetRoot().GetAttribute("b", value));
    EXPECT_EQ(value.GetTextString(), text);
    EXPECT_EQ(CVX_XmlNode(reader.GetRoot()).GetTextString(), text);

    // With false, characters beyond ASCII become numeric references instead of UTF-8.
    EXPECT_EQ(Written([](auto& writer) { writer.WriteEscaped("\xC3\xA9<\xE4\xBA\x8C", false); }), "&#xe9;&lt;&#x4e8c;");
}

TEST(XmlWriter, ColorsBytesAndPaths)
{
    CVX_VornColor color;
    color.SetRgb(1, 0, 0.25);
    // A color in this mode is still written with its RGB parts.
    color.mode = ColorMode::Hsv;
    EXPECT_EQ(Written([&](auto& writer) { writer.WriteColor(color); }), "rgb;1.0000;0.0000;0.2500");
    color.SetCmyk(0, 1, 0.5, 0);
    color.mode = ColorMode::Cmyk;
    EXPECT_EQ(Written([&](auto& writer) { writer.WriteColor(color); }), "cmyk;0.0000;1.0000;0.5000;0.0000");

    EXPECT_EQ(Written([](auto& writer) {
                  EXPECT_EQ(writer.WriteBase64("abc", 3), 4);
                  // Without data nothing is written, whatever the length says.
                  EXPECT_EQ(writer.WriteBase64(nullptr, 3), 0);
              }),
              "YWJj");

    TemporaryFolder folder;
    CVX_FilePath path(folder.Path(L"a.xml")), image(folder.Path(L"img/p&q.png"));
    for (bool relative : {false, true}) {
        CVX_XmlWriter writer;
        ASSERT_TRUE(writer.Open(path, {.relative_paths = relative}, true));
        writer.WritePath(image);
        EXPECT_TRUE(writer.Close());
        // A relative path starts from the folder of the written file and has a leading dot and
        // backslashes. The & in the name is escaped in both forms.
        EXPECT_EQ(ReadWholeFile(path.GetPath()),
                  (relative ? ".\\img\\p&amp;q.png" : ToUtf8(folder.Path(L"img/p&amp;q.png"))) + "\n");

        ASSERT_TRUE(writer.Open(path, {.relative_paths = relative}, true));
        // In a relative path this backslash would look like a separator, so the full path is
        // written even if relative ones are asked for.
        writer.WritePath(CVX_FilePath(folder.Path(L"a\\b.png"))); // one name
        EXPECT_TRUE(writer.Close());
        EXPECT_EQ(ReadWholeFile(path.GetPath()), ToUtf8(folder.Path(L"a\\b.png")) + "\n");
    }
}

TEST(TextWriter, WritesLinesAndEscapesTexts)
{
    TemporaryFolder folder;
    CVX_FilePath path(folder.Path(L"index.html"));
    CVX_HtmlWriter writer;
    ASSERT_TRUE(writer.Open(path, false));
    writer.GetStream() << "<p>\n" << 2.5 << '\n';
    writer.WriteText(L"A&B\t\r\n\u00E9\u4E8C");
    writer.WriteText(nullptr);
    EXPECT_TRUE(writer.Close());
    // Line feeds from the stream become CR LF. In WriteText the CR and the LF each give a <br>,
    // the tab stays and null writes nothing.
    EXPECT_EQ(ReadWholeFile(path.GetPath()), "<p>\r\n2.5\r\nA&amp;B\t<br><br>&#xe9;&#x4e8c;");
    // The file exists by now, and replacing it was not permitted.
    EXPECT_FALSE(writer.Open(path, false));
}

TEST(TextWriter, KeepsTheOldFileOnAFullDisk)
{
    TemporaryFolder folder;
    CVX_FilePath path(folder.Path(L"a.txt"));
    ASSERT_TRUE(ReplaceWholeFile(path.GetPath(), "old"));
    FullDisk disk(100'000);
    CVX_FileWriter writer;
    ASSERT_TRUE(writer.Open(path, true));
    for (int i = 0; i < 100'000; i++)
        writer.GetStream() << "line\n";
    EXPECT_FALSE(writer.Close());
    EXPECT_EQ(ReadWholeFile(path.GetPath()), "old");
    EXPECT_EQ(folder.Count(), 1);
}
