/*
 * Checks the two text decoders, and the Base64 encoder, against fixed pairs of text and bytes.
 * Base64 decoding is lenient: it skips foreign characters and drops an incomplete end. Ascii85
 * decoding is strict and returns either the byte count or an error code, while the bytes go into a
 * string that is replaced on each call.
 */
#include "foundation/encodings/ascii85.h"
#include "foundation/encodings/base64_codec.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

TEST(Base64, KnownTexts)
{
    const std::pair<std::string, std::string> known[] = {
        {"", ""},        {"f", "Zg=="},        {"fo", "Zm8="},
        {"foo", "Zm9v"}, {"foob", "Zm9vYg=="}, {"\xFB\xFF\xBF\x00"s, "+/+/AA=="},
    };
    for (const auto& [bytes, text] : known) {
        EXPECT_EQ(CVX_Base64Codec::Encode(bytes), text);
        EXPECT_EQ(CVX_Base64Codec::Decode(text), bytes);
        EXPECT_EQ(CVX_Base64Codec::DecodeWide(std::wstring(text.begin(), text.end())), bytes);
    }
}

TEST(Base64, PassesOverWhatIsNoDigit)
{
    // The padding ends the text, so the valid digits after it are ignored.
    EXPECT_EQ(CVX_Base64Codec::Decode("Zm\r\n9 vY\tg==Zm9v"), "foob");
    EXPECT_EQ(CVX_Base64Codec::DecodeWide(L"Zm\n9v\u015A"), "foo");
    EXPECT_EQ(CVX_Base64Codec::DecodeWide(L"Zm9vYg"), "foob");
    // A fifth digit brings just 6 bits, too few for a byte, and is dropped.
    EXPECT_EQ(CVX_Base64Codec::Decode("Zm9vY"), "foo");
}

TEST(Ascii85, GroupsAndErrors)
{
    const std::pair<std::string, std::string> known[] = {
        {"9jqo^", "Man "},
        {"9jqo^BlbD-", "Man is d"},
        {"zz", "\0\0\0\0\0\0\0\0"s},
        {"s8W-!", "\xFF\xFF\xFF\xFF"},
        {"9jqo^Er", "Man s"},
        {"s8W*", "\xFF\xFF\xFF"},
        {"!", ""},
    };
    std::string bytes;
    for (const auto& [digits, expected] : known) {
        EXPECT_EQ(DecodeAscii85(digits, bytes), static_cast<int>(expected.size())) << digits;
        EXPECT_EQ(bytes, expected) << digits;
    }
    // The group before this one in order, "s8W-!", is 2^32 - 1, the largest value four bytes hold.
    EXPECT_EQ(DecodeAscii85("s8W-\"", bytes), ascii85_group_too_large); // 2^32
    EXPECT_EQ(DecodeAscii85("9jqo~", bytes), ascii85_no_digit);
    // The short form z is allowed between groups but not inside one.
    EXPECT_EQ(DecodeAscii85("9jzo^", bytes), ascii85_no_digit);
    EXPECT_EQ(DecodeAscii85(std::string(0x1000000, 'z'), bytes), ascii85_too_long);
}
