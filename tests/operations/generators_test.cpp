/*
 * Checks generated shapes by their effect instead of their points. Codes are drawn into a picture
 * file and read back by the external program zbarimg, which has to find the original text. Puzzle
 * lines, duplicates and the stones that come with the program are tested by their counts, bounds
 * and closed contours.
 */
#include "document/effects/stone_shapes.h"
#include "formats/svg/importer.h"
#include "foundation/user_folders.h"
#include "imaging/graphics_context.h"
#include "operations/generators/codes.h"
#include "operations/generators/duplicates.h"
#include "operations/generators/puzzle.h"
#include "operations/measuring.h"
#include "testing/disk.h"

#include <cstdio>

namespace {

// What an independent reader makes of the drawn outlines
std::string ReadCode(CVX_VornObject& code, const std::string& options = "")
{
    // Declared before the pipe, so the folder with the picture is removed after the reader has
    // been closed.
    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"code.png"));
    CVX_GraphicsContext picture;
    // One unit becomes one pixel. The drawing is moved by 80, which leaves a white margin on all
    // sides; readers need such a quiet zone to find a code.
    picture.Create(int(code.GetBounds().right) + 160, int(code.GetBounds().bottom) + 160, SurfaceKind::Picture);
    picture.FillAll(0xFFFFFF);
    cairo_translate(picture.Cairo(), 80, 80);
    code.Draw(picture, DrawFills | DrawStrokes);
    picture.SavePng(file);

    const std::string command = "zbarimg -q --nodbus " + options + " " + NativePath(file.GetPath());
    const std::unique_ptr<FILE, int (*)(FILE*)> reader(popen(command.c_str(), "r"), pclose);
    std::string read(4000, '\0');
    // Cuts the buffer to what was read, so a longer answer would be lost after 4000 bytes.
    read.resize(std::fread(read.data(), 1, read.size(), reader.get()));
    return read;
}

} // namespace

TEST(Generators, EveryKindOfQrCodeIsReadBack)
{
    CVX_QrCodePayload code;
    code.bizcard = {L"Jo",      L"Müller", L"Dr", L"Acme; Sons", L"1",  L"2",         L"a@b.c",
                    L"Way 1,2", L"Town",   L"ST", L"99",         L"UK", L"http://b.c"};
    code.mecard = code.vcard = code.bizcard;
    code.email_address = L"a@b.c", code.email_message = L"unused";
    code.latitude = L"1.5", code.longitude = L"2.5";
    code.text = L"Grüße " + std::wstring(600, L'x');
    code.sms_number = L"12", code.sms_message = L"Hi";
    code.telephone = L"+49";
    code.web_address = L"www.b.c";
    code.width = code.height = 5;
    // The order follows the numbers of QrPayloadType, as the index is cast to the type below. The
    // commas, semicolons and colons in the fields test the escapes, which differ between the
    // formats.
    const std::wstring wanted[] = {
        L"BIZCARD:N:Jo;X:Müller;T:Dr;C:Acme\\; Sons;A:Way 1\\,2,Town,ST 99;B:1;E:a@b.c;;",
        L"MECARD:N:Jo Müller;TEL:1;ADR:Way 1\\,2,Town,ST,99,UK;EMAIL:a@b.c;URL:http\\://b.c;;",
        L"BEGIN:VCARD\nVERSION:3.0\nN:Müller;Jo;;;\nFN:Jo Müller\nORG:Acme\\; Sons\nTITLE:Dr\nTEL;TYPE=WORK,VOICE:1\n"
        L"TEL;TYPE=HOME,VOICE:2\nADR;TYPE=WORK,PREF:;;Way 1\\,2;Town;ST;99;UK\n"
        L"LABEL;TYPE=WORK,PREF:Way 1\\,2\\nTown\\,ST "
        L"99\\nUK\nEMAIL:a@b.c\nURL:http://b.c\nREV:2008-04-24T19:52:43Z\nEND:VCARD",
        L"mailto:a@b.c",
        L"geo:1.5,2.5",
        code.text,
        L"sms:12:Hi",
        L"tel:+49",
        L"http://www.b.c",
    };
    for (size_t type = 0; type < std::size(wanted); ++type) {
        code.type = static_cast<QrPayloadType>(type);
        const ShapePtr shape = code.BuildQrCode();
        ExpectBounds(*shape, {0, 0, 5, 5});
        EXPECT_EQ(ReadCode(*shape, "--raw -Sbinary"), ToUtf8(wanted[type]));
    }
    // These are 8 + 2946 = 2954 bytes, one more than the largest QR code holds, so nothing is
    // built. The scheme is recognized in capitals too and gets no second prefix, unlike the
    // address without one above.
    code.web_address = L"HTTPS://" + std::wstring(2946, L'x');
    EXPECT_EQ(code.FormatPayload(), code.web_address);
    EXPECT_EQ(code.BuildQrCode(), nullptr);
}

TEST(Generators, EveryKindOfBarcodeIsReadBack)
{
    // For the EAN and UPC kinds the last digit is missing from the input and has to be added as
    // the check digit: 400638133393 gives a sum of 89, so 1 follows. The brackets in the Ean128
    // text are not encoded.
    const std::tuple<BarcodeType, const wchar_t*, const char*> cases[] = {
        {BarcodeType::Code39, L"CUT-39", "CODE-39:CUT-39\n"},
        {BarcodeType::Code128, L"Cut 128", "CODE-128:Cut 128\n"},
        {BarcodeType::Code128, L"café", "CODE-128:cafi\n"}, // the reader drops the eighth bit
        {BarcodeType::Ean, L"400638133393", "EAN-13:4006381333931\n"},
        {BarcodeType::Ean128, L"[01]09501101530003", "CODE-128:0109501101530003\n"},
        {BarcodeType::UpcA, L"03600029145", "UPC-A:036000291452\n"},
        {BarcodeType::UpcE, L"0123456", "UPC-E:01234565\n"},
    };
    BarcodeError error;
    for (const auto& [type, text, read] : cases) {
        const ObjectPtr bars = RenderBarcode({type, text, 6, 1}, error);
        ASSERT_EQ(error, BarcodeError::None);
        ExpectBounds(*bars, {0, 0, 6, 1});
        EXPECT_EQ(ReadCode(*bars, "-Supca.enable -Supce.enable"), read);
    }
    EXPECT_EQ(RenderBarcode({BarcodeType::Ean, L"abc"}, error), nullptr);
    EXPECT_EQ(error, BarcodeError::InvalidData);
}

TEST(Generators, PuzzleLinesReachTheBorderAndNoTwoAreAlike)
{
    // Four columns and three rows need three upright and two level lines, which with the border
    // makes six contours. The odd sizes would reveal ends rounded to something else than the
    // border.
    const CVX_PuzzleSettings settings = {.width = 4.005, .height = 3.005, .rows = 3, .columns = 4};
    const ShapePtr puzzle = GeneratePuzzle(settings);
    const auto lines = ContoursOf(*puzzle);
    ASSERT_EQ(lines.size(), 6u);
    ExpectBounds(*puzzle, {0, 0, 4.005, 3.005});
    for (size_t i = 1; i <= 3; ++i) {
        EXPECT_NEAR(lines[i]->FirstPoint()->x / K, i, 0.06);
        EXPECT_EQ(lines[i]->LastPoint()->y, 3.005 * K);
        // A straight line would be just 3.005 long.
        EXPECT_GT(lines[i]->GetLength() / K, 4) << "with its knobs";
    }
    EXPECT_EQ(lines[5]->LastPoint()->x, 4.005 * K);
    // Equal settings give different knobs on each call.
    EXPECT_GT(FarthestApart(ShownPoints(*puzzle), ShownPoints(*GeneratePuzzle(settings))), 5);
    EXPECT_EQ(GeneratePuzzle({.rows = 0}), nullptr);
}

TEST(Generators, DuplicatesLieInAGridOrInACircle)
{
    CVX_VornObjectGroup group;
    auto& square = Add(group, MakeRectangle(0, 1, 1, 1));
    group.Translate(1, 0, StoreMatrix);
    std::vector<ObjectPtr> copies;
    // Two rows of three, with gaps of 0.25 across and 0.5 down. The last copy is moved by 2 * 1.25
    // and 1 * 1.5 from the square, whose place on the page includes the shift of its group.
    ASSERT_TRUE(DuplicateObjects({&square}, copies, {2, 3, 0.25, 0.5}));
    ASSERT_EQ(copies.size(), 6u);
    ExpectBounds(*copies[0], {1, 1, 2, 2});
    ExpectBounds(*copies[5], {3.5, 2.5, 4.5, 3.5});
    EXPECT_TRUE(copies[0]->name == L" <dup>");
    EXPECT_FALSE(DuplicateObjects({&square}, copies, {99999, 99999}));

    // The pivot lies 2 below the center of the square, at (1.5, 3.5). Quarter turns put the next
    // copy at (3.5, 3.5), and the group made of them comes last in the list.
    ASSERT_TRUE(DuplicateObjectsRotated({&square}, copies, {.copies = 4, .pivot_offset = {0, 2}, .make_group = true}));
    ExpectBounds(*copies.back(), {-1, 1, 4, 6});
    ExpectBounds(*copies.back()->GetChild(1), {3, 3, 4, 4});
}

TEST(Generators, TheProgramsStonesAreClosedShapesAndTheFirstIsRound)
{
    CVX_RhinestoneShapeSet stones;
    stones.LoadFolder(GetAppFolderFile(L"Rhinestones"),
                      [](const CVX_FilePath& file) { return CVX_VornObjectImporterSvg().Import(file); });
    ASSERT_GT(stones.shapes.size(), 5u);
    EXPECT_TRUE(stones.shapes.front()->name == L"Circle.svg");
    for (const ObjectPtr& stone : stones.shapes) {
        EXPECT_TRUE(stone->HasSingleSubpath() && ContoursOf(*stone)[0]->closed);
        EXPECT_LE(stone->GetHeight(), stone->GetWidth() + 1e-6) << "stones are sized by their width";
    }
}
