/*
 * Checks the exact bytes that the bit streams produce. Bits gather in a pending byte that Finish
 * pads with zeros, and whole-byte writes start at the next byte boundary. The two derived streams
 * change the byte order of numbers through virtual calls. Finish can be called repeatedly and
 * gives the same bytes.
 */
#include "foundation/encodings/bit_stream.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

TEST(BitStream, BitsFillBytesFromTheTop)
{
    CVX_BitStream stream;
    // The bits 101 are padded to 1010 0000, which is 0xA0, before the whole byte 0xFF follows.
    for (uint32_t bit : {1, 0, 1})
        stream.WriteBits(bit, 1);
    stream.WriteByte(0xFF);
    EXPECT_EQ(stream.Finish(), "\xA0\xFF");

    CVX_BitStream nine;
    nine.WriteBits(0xFF, 8);
    EXPECT_EQ(nine.ByteCount(), 0u); // full, but pending
    // Just the lowest bit of the value counts, as one bit is asked for; the others must not spill
    // into neighbouring bits. It becomes the top bit of a new byte, 0x80.
    nine.WriteBits(0x1FF, 1);
    EXPECT_EQ(nine.ByteCount(), 1u);
    EXPECT_EQ(nine.Finish(), "\xFF\x80");
}

TEST(BitStream, ByteOrders)
{
    CVX_BitStreamLittleEndian little;
    CVX_BitStreamBigEndian big;
    CVX_BitStream plain;
    for (CVX_BitStream* stream : {static_cast<CVX_BitStream*>(&little), static_cast<CVX_BitStream*>(&big), &plain}) {
        stream->WriteUInt32(0x11223344);
        stream->WriteUInt16(0x5566);
        stream->WriteFloat(1);
    }
    EXPECT_EQ(little.Finish(), "\x44\x33\x22\x11\x66\x55\x00\x00\x80\x3F"s);
    EXPECT_EQ(big.Finish(), "\x11\x22\x33\x44\x55\x66\x3F\x80\x00\x00"s);
    // The plain stream mixes orders: integers go lowest byte first, but floats highest byte first.
    // 1.0f is 0x3F800000.
    EXPECT_EQ(plain.Finish(), "\x44\x33\x22\x11\x66\x55\x3F\x80\x00\x00"s);
}

TEST(BitStream, LongTextsEndWithAWholeCharacter)
{
    CVX_BitStreamLittleEndian stream;
    stream.WriteString8(std::wstring(300, L'x'));
    EXPECT_EQ(stream.Finish(), "\xFF" + std::string(255, 'x'));

    CVX_BitStreamLittleEndian accents;
    accents.WriteString8(std::wstring(200, L'\u00E9'));
    // The letters take two bytes each in UTF-8, 400 in all, but the length byte allows 255.
    // Cutting at 255 would split a letter, so 127 letters remain: 254 bytes, 0xFE, plus the length
    // byte.
    EXPECT_EQ(accents.Finish().size(), 255u);
    EXPECT_EQ(accents.Finish()[0], '\xFE');

    CVX_BitStreamLittleEndian longer;
    longer.WriteString16(L"");
    longer.WriteString16(std::wstring(30000, L'\u20AC'));
    EXPECT_EQ(longer.Finish().substr(0, 5), "\0\0\xFF\xFF\xE2"s);
    // Two length fields of two bytes each, then 65535 bytes of text: the limit holds exactly 21845
    // signs of three bytes.
    EXPECT_EQ(longer.Finish().size(), 4u + 65535);
}

TEST(BitStream, AppendsOtherStreams)
{
    CVX_BitStream other;
    other.WriteBytes("abc");
    // This byte is still pending in the source stream, and appending must carry it over too.
    other.WriteBits('d', 8);
    CVX_BitStream whole;
    whole.AppendStream(other);
    EXPECT_EQ(whole.ByteCount(), 4u);
    EXPECT_EQ(whole.Finish(), "abcd");

    CVX_BitStream shifted;
    shifted.WriteBits(0, 4);
    shifted.AppendStream(other);
    // Four zero bits shift everything by half a byte: 61 62 63 64 becomes 06 16 26 36 4, and the
    // last half is padded with 0.
    EXPECT_EQ(shifted.Finish(), "\x06\x16\x26\x36\x40");

    CVX_BitStream part;
    part.AppendBits(other, 12);
    // Twelve bits are all of "a" (0x61) and the upper half of "b" (0x62), so the second byte is
    // 0x60.
    EXPECT_EQ(part.Finish(), "a\x60");
}
