/*
 * Checks the reader against bytes written by the little-endian stream, at the end of its data, and
 * on files loaded in pieces. Reads move one shared position, so the order of the calls in each
 * test matters. A failed read or seek gives zero or false and leaves the position where it was.
 * One reader is opened again and again, on paths and on a file handle the caller owns.
 */
#include "foundation/encodings/bit_reader.h"
#include "foundation/encodings/bit_stream.h"
#include "foundation/file_path.h"
#include "testing/disk.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

TEST(BitReader, ReadsWhatTheStreamWrote)
{
    CVX_BitStreamLittleEndian stream;
    stream.WriteUInt16(0x1234);
    stream.WriteUInt32(0x89ABCDEF);
    stream.WriteFloat(-0.5f);
    stream.WriteDouble(1e300);
    stream.WriteString8(L"Gr\u00FC\u00DFe \u2702");
    stream.WriteString16(L"\u4E00");
    CVX_BitReader reader;
    // The added text has the length byte 2, then 0xE9 and "!". That is not valid UTF-8, and the
    // last read expects 0xE9 to come back as U+00E9.
    reader.OpenMemory(stream.Finish() + "\x02\xE9!"); // an older file's text
    EXPECT_EQ(reader.ReadUInt16(), 0x1234);
    EXPECT_EQ(reader.ReadUInt32(), 0x89ABCDEFu);
    EXPECT_EQ(reader.ReadFloat(), -0.5f);
    EXPECT_EQ(reader.ReadDouble(), 1e300);
    EXPECT_EQ(reader.ReadString8(), L"Gr\u00FC\u00DFe \u2702");
    EXPECT_EQ(reader.ReadString16(), L"\u4E00");
    EXPECT_EQ(reader.ReadString8(), L"\u00E9!");
}

TEST(BitReader, NeverPassesTheEnd)
{
    CVX_BitReader reader;
    reader.OpenMemory("abcdef");
    EXPECT_TRUE(reader.Seek(3));
    // Only three bytes are left, so a four-byte read gives 0 and consumes nothing. The result
    // alone does not tell this from a stored zero; the position does.
    EXPECT_EQ(reader.ReadUInt32(), 0u);
    EXPECT_EQ(reader.Position(), 3u);
    // Reading bytes, unlike reading numbers, takes what is left. With SIZE_MAX, adding the count
    // to the position would overflow, so the count has to be compared with the remainder.
    EXPECT_EQ(reader.ReadBytes(SIZE_MAX), "def");
    EXPECT_EQ(reader.PeekByte(), 0);
    EXPECT_FALSE(reader.Seek(7));
    EXPECT_EQ(reader.ReadByte(), 0);
    EXPECT_EQ(reader.Position(), 6u);
}

TEST(BitReader, LoadsFilesInChunks)
{
    TemporaryFolder folder;
    CVX_FilePath path(folder.Path(L"data"));
    std::string data(25000, 'x');
    // Marks the last but one byte of the first 10240-byte chunk, so the four-byte read from there
    // takes two bytes from each chunk: 01 78, then 78 78.
    data[10238] = 1;
    data[24999] = 'z';
    ASSERT_TRUE(ReplaceWholeFile(path.GetPath(), data));

    CVX_BitReader reader;
    ASSERT_TRUE(reader.OpenPath(path, CVX_BitReader::Loading::Chunks));
    EXPECT_EQ(reader.LoadedSize(), 10240u);
    EXPECT_TRUE(reader.Seek(10238));
    EXPECT_EQ(reader.ReadUInt32(), 0x78787801u); // lies in both chunks
    EXPECT_EQ(reader.LoadedSize(), 20480u);
    EXPECT_TRUE(reader.Seek(24999));
    EXPECT_EQ(reader.ReadBytes(100), "z");
    EXPECT_FALSE(reader.Seek(25001));

    // Opening again without closing must drop the old chunks and position.
    ASSERT_TRUE(reader.OpenPath(path, CVX_BitReader::Loading::Whole));
    EXPECT_EQ(reader.ReadBytes(SIZE_MAX), data);

    std::FILE* file = std::fopen(NativePath(path.GetPath()).c_str(), "rb");
    // The size given here, not the length of the file, limits the reader: 15000 of 25000 bytes.
    ASSERT_TRUE(reader.OpenFile(file, 15000, CVX_BitReader::Loading::Whole));
    EXPECT_EQ(reader.LoadedSize(), 15000u);
    reader.CloseFile();
    EXPECT_EQ(std::fclose(file), 0); // still the caller's

    for (const std::wstring& missing : {folder.Path(L"none"), std::wstring()})
        EXPECT_FALSE(reader.OpenPath(CVX_FilePath(missing), CVX_BitReader::Loading::Chunks));
}
