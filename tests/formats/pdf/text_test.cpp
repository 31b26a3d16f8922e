#include "formats/pdf/reader/parser_context.h"
#include "foundation/file_path.h"
#include "platform/system/files.h"
#include "testing/disk.h"
#include "testing/pdf_file.h"

#include <gtest/gtest.h>

using namespace vxpdf;

namespace {

struct TextCollector : PdfClient {
    void OnShowText(const CVX_PdfTextObject& shown) override
    {
        text += (shown.font ? FromUtf8(shown.font->baseName) : L"") + L":" + shown.text + L"|";
    }
    std::wstring text;
};

TEST(PdfText, StringsAreDecodedByTheirFonts)
{
    const std::string fonts =
        "/Font<</S<</Type/Font/Subtype/Type1/BaseFont/ABCDEF+Sans/Encoding<</Differences[1/parenleft.case 65/f_i]>>>>"
        "/U<</Type/Font/Subtype/Type0/ToUnicode 3 0 R>>"
        "/J<</Type/Font/Subtype/Type0/DescendantFonts[<</CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)>>>>]>>>>";
    const std::string cmap =
        "begincodespacerange <0000> <FFFF> endcodespacerange beginbfrange <0000> <7FFFFFFF> <0020> "
        "endbfrange beginbfchar <0002> <00660069> endbfchar";
    const std::pair<std::string, std::wstring> cases[] = {
        {"BT (a\\)\\n\\351(b)) Tj <004100> Tj () Tj ET", L":a)\n\u00E9(b)|:A|"},
        {"/S 9 Tf (x) Tj BT /S 9 Tf (A) Tj ET BT [(A) 5 <0142>] TJ ET", L"Sans:A|Sans:fi(B|"},
        {"BT /U 9 Tf <00210002> Tj ET", L":Ai|"},
        {"BT /J 9 Tf <034B> Tj ET", L":\u3042|"},
    };
    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"a.pdf").c_str());
    for (const auto& [content, text] : cases) {
        ReplaceWholeFile(file.GetPath(), MakePdf({content}, fonts, {PdfStream("", cmap)}));
        TextCollector collector;
        EXPECT_TRUE(CVX_PdfParserContext(collector).RunPage(file, 0));
        EXPECT_EQ(collector.text, text) << content;
    }
}

} // namespace
