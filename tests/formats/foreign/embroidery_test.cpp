#include "formats/foreign/embroidery/hus_expander.h"
#include "formats/foreign/embroidery/importer.h"
#include "formats/foreign/embroidery/threads.h"
#include "formats/foreign/foreign_files.h"
#include "foundation/encodings/bit_stream.h"

#include <map>
#include <sstream>

namespace {

using namespace embroidery;

class Embroidery : public ForeignFiles {
protected:
    Embroidery() { unit = UnitsPerMillimeter / 10; }

    static std::string Sample(const std::string& name)
    {
        return ReadWholeFile(FromUtf8(TEST_DATA "embroidery/" + name)).value_or("");
    }

    static std::vector<uint32_t> Colors(const ObjectPtr& design)
    {
        std::vector<uint32_t> colors;
        for (const ObjectPtr& shape : design->Children())
            colors.push_back(FromRedFirst(ColorOf(*shape, &CVX_VornObject::GetStrokeColor)));
        return colors;
    }

    // "#RRGGBB x,y x,y ...", as expected.txt counts and lists the points
    std::vector<std::string> Runs(const ObjectPtr& design) const
    {
        std::vector<std::string> runs;
        design->SetPosition(0, 0);
        for (const ObjectPtr& shape : design->Children()) {
            for (const auto& contour : shape->Path().Subpaths()) {
                runs.push_back(
                    ToUtf8(Format(L"#%06X", FromRedFirst(ColorOf(*shape, &CVX_VornObject::GetStrokeColor)))));
                for (const CVX_VornPathPoint* point : contour->Points()) {
                    if (!point->Prev() || point->Prev()->Position() != point->Position())
                        runs.back() += " " + Describe(point->Position());
                }
            }
        }
        return runs;
    }

    static std::vector<std::string> ExpectedRuns(const std::string& design, const std::string& format)
    {
        const std::string all = Sample("expected.txt");
        std::istringstream lines(all.substr(all.find('\n', all.find("design " + design)) + 1));
        std::vector<std::string> runs;
        std::string colors;
        for (std::string line; std::getline(lines, line) && !line.empty();) {
            const std::string head = line.substr(0, line.find(':')), values = line.substr(head.size() + 1);
            if (head.starts_with("colours") && head.find(format) != head.npos)
                colors = values;
            else if (head.starts_with("block"))
                runs.push_back((colors[1] == '#' ? colors.substr(1 + 8 * (head[6] - '1'), 7) : "#000000") + values);
        }
        return runs;
    }

    template<class Importer>
    void ExpectSamples(const std::string& format)
    {
        for (const std::string design : {"boat", "spiral", "stairs"}) {
            const ObjectPtr read = Import<Importer>(Sample(design + "." + format));
            ASSERT_TRUE(read) << design << format;
            EXPECT_EQ(Runs(read), ExpectedRuns(design, format)) << design << format;
        }
        TryDamagedCopies<Importer>(Sample("boat." + format));
    }
};

TEST_F(Embroidery, AnotherProgramsFilesGiveTheirStitchesAndColors)
{
    ExpectSamples<CVX_VornObjectImporterPes>("pes");
    ExpectSamples<CVX_VornObjectImporterPes>("pec");
    ExpectSamples<CVX_VornObjectImporterDst>("dst");
    ExpectSamples<CVX_VornObjectImporterExp>("exp");
    ExpectSamples<CVX_VornObjectImporterJef>("jef");
    ExpectSamples<CVX_VornObjectImporterXxx>("xxx");

    const ObjectPtr boat = Import<CVX_VornObjectImporterPes>(Sample("boat-v6.pes"));
    ASSERT_TRUE(boat);
    EXPECT_EQ(Runs(boat), ExpectedRuns("boat", "pes"));
    EXPECT_EQ(boat->Children().size(), 3u);
    EXPECT_EQ(FillTypeOf(*boat), FillType::None);
    EXPECT_EQ(boat->name, L"design.ext");
    EXPECT_FALSE(Import<CVX_VornObjectImporterPes>(Sample("boat.dst")));
}

TEST_F(Embroidery, BlocksNeedTwoRecords)
{
    const std::string header = Padded("LA:a\rtc: 0x0000FF\rTC:#00FF00,x\rTC:#0000FF\r", 512), right = U8(1, 1, 3),
                      up = U8(0x80, 0x80, 3);
    const std::string change = U8(0, 0, 0xC3);
    EXPECT_EQ(Describe(Import<CVX_VornObjectImporterDst>(header + right)), "none");
    const ObjectPtr design = Import<CVX_VornObjectImporterDst>(header + right + up + change + change + right + right);
    EXPECT_EQ(Describe(design), "[4,0 4,-4 | 8,-4 12,-4 12,-4]");
    EXPECT_EQ(Colors(design), (std::vector<uint32_t>{0xFF0000, 0x0000FF}));
    // The mark at the end of a block is a record.
    EXPECT_EQ(Describe(Import<CVX_VornObjectImporterDst>(header + right + change)), "[4,0z]");
}

TEST_F(Embroidery, JefDropsItsLastEntryAndRefusesEndlessColors)
{
    const auto file = [](uint32_t colors) {
        return Padded(Padded(U32(120), 24) + U32(colors, 3), 116) + U32(79 + 42) + U8(5, 0, 0x80, 8, 5, 0, 9, 9);
    };
    const ObjectPtr design = Import<CVX_VornObjectImporterJef>(file(1));
    EXPECT_EQ(Describe(design), "[5,0 -123,-8 -118,-8 -118,-8]");
    EXPECT_EQ(Colors(design), std::vector<uint32_t>{0xB10525});
    EXPECT_FALSE(Import<CVX_VornObjectImporterJef>(file(0x7FFFFFFF)));
}

TEST_F(Embroidery, SewJumpsOverLongSteps)
{
    const std::string file = Padded(U16(2, 3, 79), 7544) + U8(5, 0, 5, 0, 127, 5, 1, 0, 2, 0, 0, 9) +
                             U8(0x80, 1, 0, 0, 0x80, 2, 10, 0, 1, 0, 1, 0, 0x80, 6, 0x80, 0x10, 9, 9);
    const ObjectPtr design = Import<CVX_VornObjectImporterSew>(file);
    EXPECT_EQ(Describe(design), "[5,0 10,0; 138,-5 140,-5 140,-14 | 151,-14 152,-14 24,-20 24,-20]");
    EXPECT_EQ(Colors(design), (std::vector<uint32_t>{0xFFFF17, 0}));
    TryDamagedCopies<CVX_VornObjectImporterSew>(file);
}

TEST_F(Embroidery, LongStitchesComeInPieces)
{
    const auto exp = [&](const std::string& bytes) { return Describe(Import<CVX_VornObjectImporterExp>(bytes)); };
    const std::string start = U8(0, 0, 5, 0), jump = U8(0x80, 4, 100, 50), other = U8(0x80, 4, 30, 0);
    EXPECT_EQ(exp(start + jump + jump + U8(99, 50, 5, 0)), "[0,0 5,0 304,-150 309,-150 309,-150]");
    EXPECT_EQ(exp(start + jump + jump + U8(20, 11, 5, 0)), "[0,0 5,0 225,-111 230,-111 230,-111]");
    EXPECT_EQ(exp(start + jump + jump + U8(20, -11, 5, 0)), "[0,0 5,0; 225,-89 230,-89 230,-89]");
    const std::string short_jump = U8(0x80, 4, 24, 8);
    EXPECT_EQ(exp(start + short_jump + short_jump + short_jump + U8(26, 10, 5, 0)),
              "[0,0 5,0 103,-34 108,-34 108,-34]");
    EXPECT_EQ(exp(start + short_jump + short_jump + U8(9, 3, 5, 0)), "[0,0 5,0; 62,-19 67,-19 67,-19]");
    EXPECT_EQ(exp(start + short_jump + short_jump + short_jump + short_jump + U8(28, 12, 5, 0)),
              "[0,0 5,0 129,-44 134,-44 134,-44]");
    EXPECT_EQ(exp(start + short_jump + short_jump + short_jump + short_jump + U8(9, 3, 5, 0)),
              "[0,0 5,0; 110,-35 115,-35 115,-35]");
    EXPECT_EQ(exp(start + other + jump + U8(100, 50, 5, 0)), "[0,0 5,0; 235,-100 240,-100 240,-100]");
    EXPECT_EQ(exp(start + U8(0x80, 0x80, 0, 0) + jump + U8(100, 50, 5, 0)), "[0,0 5,0 | 205,-100 210,-100 210,-100]");
    EXPECT_EQ(exp(start + U8(0x80, 2, 100, 50)), "[0,0 5,0 105,-50 105,-50]");
}

TEST_F(Embroidery, XxxMayLackItsEnd)
{
    std::string file = Sample("boat.xxx");
    file.replace(252, 4, U32(0));
    EXPECT_EQ(Runs(Import<CVX_VornObjectImporterXxx>(file)), ExpectedRuns("boat", "xxx"));
    TryDamagedCopies<CVX_VornObjectImporterXxx>(file);
}

// ---- HUS and VIP ----

constexpr unsigned EndOfStream = 510;

struct Token {
    unsigned symbol, position_code = 0, position_rest = 0;
};

// One block. The symbols, 17 at most, get the lengths 1, 2, 3 and so on, and so do the 15 position codes.
std::string Pack(std::vector<Token> tokens)
{
    tokens.push_back({EndOfStream});
    std::map<unsigned, unsigned> ranks;
    for (const Token& token : tokens)
        ranks[token.symbol];
    CVX_BitStream out;
    const auto write_rank = [&](unsigned rank, size_t count) {
        out.WriteBits(~0u, rank);
        out.WriteBits(0, rank + 1 < count);
    };
    const auto write_length_code = [&](unsigned code) {
        code < 13 ? out.WriteBits(code, 4) : out.WriteBits(code + 13, 5);
    };

    out.WriteBits(static_cast<uint32_t>(tokens.size()), 16);
    out.WriteBits(19, 5);
    for (unsigned code = 0; code < 19; ++code) {
        out.WriteBits(code < 13 ? 4 : 5, 3);
        out.WriteBits(0, code == 2 ? 2 : 0);
    }
    out.WriteBits(511, 9);
    unsigned next = 0, count = 0;
    for (auto& [symbol, rank] : ranks) {
        if (const unsigned zeros = symbol - next; zeros >= 20)
            write_length_code(2), out.WriteBits(zeros - 20, 9);
        else if (zeros >= 3 && zeros <= 18)
            write_length_code(1), out.WriteBits(zeros - 3, 4);
        else
            out.WriteBits(0, 2 * zeros), out.WriteBits(0, 2 * zeros);
        rank = count++;
        write_length_code(2 + std::min<unsigned>(count, static_cast<unsigned>(ranks.size()) - 1));
        next = symbol + 1;
    }
    out.WriteBits(15, 5);
    for (unsigned code = 0; code < 15; ++code) {
        const unsigned length = std::min(code + 1, 14u);
        length < 7 ? out.WriteBits(length, 3) : write_rank(length - 4, 99);
    }
    for (const Token& token : tokens) {
        write_rank(ranks[token.symbol], ranks.size());
        if (token.symbol >= 256 && token.symbol != EndOfStream) {
            write_rank(token.position_code, 15);
            out.WriteBits(token.position_rest, std::max(token.position_code, 1u) - 1);
        }
    }
    return out.Finish();
}

std::string PackBits(std::initializer_list<std::pair<uint32_t, unsigned>> fields)
{
    CVX_BitStream out;
    for (const auto& [value, bits] : fields)
        out.WriteBits(value, bits);
    return out.Finish();
}

TEST(HusExpander, TakesLongCodesAndMatchesAcrossTheWindow)
{
    std::vector<Token> tokens = {{256, 3, 0}}; // from before the start
    for (const char letter : std::string("abcdefghijklmn"))
        tokens.push_back({unsigned(letter)});
    tokens.insert(tokens.end(), 3, {509, 0});
    tokens.push_back({256, 10, 269}); // 782 back
    tokens.push_back({256, 11, 1});   // 1026 back is 2 back
    const std::string expected = std::string(3, 0) + "abcdefghijklmn" + std::string(768, 'n') + "abc" + "bcb";
    EXPECT_EQ(ExpandHusStream(Pack(tokens), 9999), expected);
    EXPECT_EQ(ExpandHusStream(Pack(tokens), 100), expected.substr(0, 100));
}

TEST(HusExpander, FaultyTablesEndTheStream)
{
    const auto single = [](uint32_t symbol) { return PackBits({{5, 16}, {0, 10}, {0, 9}, {symbol, 9}, {0, 10}}); };
    EXPECT_EQ(ExpandHusStream(single('x'), 5), "xxxxx");
    EXPECT_EQ(ExpandHusStream(single(EndOfStream), 5), "");
    for (const std::string& faulty :
         {single(511), PackBits({{1, 16}, {0, 5}, {19, 5}}),        // a single code beyond its table
          PackBits({{1, 16}, {31, 5}, {0b001001, 6}, {0, 32}}),     // more lengths than codes
          PackBits({{1, 16}, {2, 5}, {~0u, 32}}),                   // a length past 16
          PackBits({{1, 16}, {2, 5}, {1, 3}, {2, 3}}),              // no complete code
          PackBits({{1, 16}, {0, 5}, {2, 5}, {511, 9}, {511, 9}})}) // zeros past the symbols
        EXPECT_EQ(ExpandHusStream(faulty, 99), std::string(1, 0));
}

std::string HusFile(const std::string& colors, uint32_t count, const std::array<std::string, 3>& streams)
{
    const size_t start = 42 + colors.size();
    return UnusedWords(1) + U32(count, 2) + Unused(8) +
           U32(start, start + streams[0].size(), start + streams[0].size() + streams[1].size()) + Unused(10) + colors +
           streams[0] + streams[1] + streams[2];
}

TEST_F(Embroidery, HusAndVip)
{
    const std::array streams = {Pack({{0x80}, {0x80}, {0x88}, {0x80}, {0x80}, {0x84}, {0x81}, {0x80}, {0x80}, {0x90}}),
                                Pack({{10}, {262}}), Pack({{0}, {0xFB}, {261, 1}})};
    const std::string stitches = "[10,0 20,5; 40,10 50,10 | 80,20 90,20]";
    const std::string hus = HusFile(U16(9, 29), 0xFFFFFFFF, streams);
    ObjectPtr design = Import<CVX_VornObjectImporterHus>(hus);
    EXPECT_EQ(Describe(design), stitches);
    EXPECT_EQ(Colors(design), (std::vector<uint32_t>{0xFF7F00, 0}));

    std::string colors = U8(1, 2, 3, 0, 0xF0, 0x80, 0x10, 0);
    const std::string key = U8(0x2E, 0x82, 0xE4, 0x6F, 0x38, 0xA9, 0xDC, 0xC6);
    for (size_t i = 0; i < colors.size(); ++i)
        colors[i] = static_cast<char>(colors[i] ^ key[i] ^ (i > 0 ? colors[i - 1] : 0));
    const std::string vip = HusFile(UnusedWords(1) + colors, 10, streams);
    design = Import<CVX_VornObjectImporterVip>(vip);
    EXPECT_EQ(Describe(design), "[10,0 20,5; 40,10 50,10 | 80,20 90,20 100,25 100,25]"); // its end is a stitch
    EXPECT_EQ(Colors(design), (std::vector<uint32_t>{0x010203, 0xF08010}));

    EXPECT_FALSE(Import<CVX_VornObjectImporterHus>(HusFile(U16(9, 29), 10, {streams[0], "", streams[2]})));
    const std::string endless = PackBits({{0, 16}, {0, 10}, {0, 9}, {509, 9}, {0, 10}});
    EXPECT_FALSE(Import<CVX_VornObjectImporterHus>(HusFile(U16(9, 29), 0xFFFFFFFF, {endless, endless, endless})));
    TryDamagedCopies<CVX_VornObjectImporterHus>(HusFile(U16(9, 29), 10, streams));
    TryDamagedCopies<CVX_VornObjectImporterVip>(vip);
}

} // namespace
