#include "document/design.h"
#include "document/style/line_style.h"
#include "foundation/encodings/bit_reader.h"
#include "foundation/encodings/bit_stream.h"

namespace {

std::string Write(const CVX_VornObject& object, uint32_t parameter = 77)
{
    CVX_BitStreamLittleEndian stream;
    object.WriteBinary(stream, parameter);
    return stream.Finish();
}

bool Read(const std::string& record, CVX_VornObject& object, uint32_t parameter = 77)
{
    CVX_BitReader reader;
    reader.OpenMemory(record);
    return object.ReadBinaryStyle(reader, parameter);
}

} // namespace

TEST(ObjectRecords, ComeBackAsTheyWere)
{
    auto square = MakeRectangle(0, 0, 1, 1);
    square->name = L"A";
    EXPECT_EQ(Write(*square).size(), 235u);

    square->name = L"Bär 熊";
    square->Path().AddEllipse({0, 0, 50, 20});
    square->RotateAboutCenter(30);
    square->SetStrokeWidth(2.5);
    square->SetFillColor(CVX_VornColor::FromColorRef(0x123456));
    square->SetStrokeCap(StrokeCap::Round);
    CVX_VornLineStyle dashes;
    dashes.lengths = {3, 1};
    dashes.stroke_custom = true;
    dashes.Normalize();
    square->SetDashStyle(&dashes, false);

    CVX_VornObjectShape read;
    ASSERT_TRUE(Read(Write(*square), read));
    EXPECT_EQ(read.name, square->name);
    ExpectBounds(read, InUnits(square->GetBounds()));
    EXPECT_EQ(read.Path().CountPoints(), square->Path().CountPoints());
    EXPECT_TRUE(read.Path().Subpaths()[1]->closed);
    double width = 0;
    CVX_VornColor color;
    read.GetStrokeWidth(width);
    read.GetFillColor(color);
    EXPECT_EQ(width, 2.5);
    EXPECT_EQ(color.ToColorRef(), 0x123456u);
    ASSERT_TRUE(read.GetDashStyle());
    EXPECT_EQ(read.GetDashStyle()->lengths, dashes.lengths);
}

TEST(ObjectRecords, DamagedOnesFailQuickly)
{
    const auto square = MakeRectangle(0, 0, 1, 1);
    const std::string record = Write(*square);
    const size_t point_count = record.size() - 5 * 18 - 4;
    std::string huge = record;
    huge.replace(point_count, 4, "\xFF\xFF\xFF\xFF");
    CVX_VornObjectShape read;
    EXPECT_FALSE(Read(huge, read));
    std::string no_number = record;
    no_number.replace(point_count + 4, 8, std::string("\0\0\0\0\0\0\xF0\x7F", 8));
    EXPECT_FALSE(Read(no_number, read));
    for (size_t size = 0; size < record.size(); ++size) {
        CVX_VornObjectShape cut;
        Read(record.substr(0, size), cut);
        EXPECT_LE(cut.Path().CountPoints(), 5u);
    }
}
