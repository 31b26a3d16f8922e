/*
 * Checks the conversions between wide text and UTF-8, UTF-16 and code page 1252, the parsing of
 * numbers, the handling of letters, and Format. Faulty input gives a replacement character, no
 * value or harmless text.
 */
#include "platform/system/format.h"
#include "platform/system/letters.h"
#include "platform/system/text.h"

#include <gtest/gtest.h>

TEST(Text, Utf8RoundTripAndFaultyBytes)
{
    // These characters take one, two, three and four bytes in UTF-8.
    const std::wstring text = L"a\u00E9\u20AC\U0001F600";
    EXPECT_EQ(ToUtf8(text), "a\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80");
    EXPECT_EQ(FromUtf8(ToUtf8(text)), text);
    // In turn: a lead byte alone, an overlong zero, a surrogate, a value above U+10FFFF and a
    // sequence cut short.
    for (const char* faulty : {"\xC3", "\xC0\x80", "\xED\xA0\x80", "\xF4\x90\x80\x80", "\xE2\x82"}) {
        EXPECT_FALSE(IsUtf8(faulty));
        EXPECT_EQ(FromUtf8(faulty)[0], 0xFFFD);
    }
}

TEST(Text, AnsiIsCodePage1252)
{
    EXPECT_EQ(FromAnsi("\x80\xE9"), L"\u20AC\u00E9");
    // \xE9 would start a three-byte sequence, but a t follows, so the text is read as code page
    // 1252.
    EXPECT_EQ(FromUtf8OrAnsi("\xE9t\xE9"), L"\u00E9t\u00E9");
    EXPECT_EQ(FromUtf8OrAnsi("\xC3\xA9"), L"\u00E9");
}

TEST(Text, Utf16SplitsHighCharacters)
{
    // The pair is D83D DE00, with the low byte of each first.
    EXPECT_EQ(ToUtf16(L"\U0001F600"), std::string("\x3D\xD8\x00\xDE", 4));
    EXPECT_EQ(FromUtf16(ToUtf16(L"x\U0001F600y")), L"x\U0001F600y");
    EXPECT_EQ(FromUtf16(std::string("\x3D\xD8", 2)), std::wstring(1, 0xFFFD));
}

TEST(Text, NumbersIgnoreTheLanguage)
{
    EXPECT_EQ(ParseNumber(L" 2.5 "), 2.5);
    EXPECT_EQ(ParseNumber(L"+3e2"), 300);
    // A number too small becomes 0, while one too large, 1e999, is refused below.
    EXPECT_EQ(ParseNumber(L"1e-999"), 0);
    for (const wchar_t* none : {L"", L"2,5", L"nan", L"inf", L"1e999", L"2.5x", L"+-1", L"\uFF11"})
        EXPECT_FALSE(ParseNumber(none)) << ToUtf8(none);
}

TEST(Text, CaseOfAllLetters)
{
    EXPECT_TRUE(EqualsIgnoreCase(L"\u00C9TUDE", L"\u00E9tude"));
    EXPECT_FALSE(EqualsIgnoreCase(L"a", L"ab"));
    // There is no single character for q with two dots, so that pair stays.
    EXPECT_EQ(ComposeLetters(L"u\u0308ber q\u0308"), L"\u00FCber q\u0308");
}

TEST(Format, FollowsTheProgramsRules)
{
    EXPECT_EQ(Format(L"%s is %d%% of %.2f", L"\u4E00", 50, 2.5), L"\u4E00 is 50% of 2.50");
    // The sign counts as part of the width: -42 in five places is -0042.
    EXPECT_EQ(Format(L"%5d|%-5d|%05d|%+d|%x|%08X", 42, 42, -42, 42, 255, 0xBEEF), L"   42|42   |-0042|+42|ff|0000BEEF");
    EXPECT_EQ(Format(L"%g %g %g %e", 0.1, 1e20, 100000.0, 1.5), L"0.1 1e+20 100000 1.500000e+00");
    // The star takes 4 as the width, and 7 is what gets printed.
    EXPECT_EQ(Format(L"%c%.3s%*d", L'A', L"Berlin", 4, 7), L"ABer   7");
    EXPECT_EQ(Format(L"%u %lld %I64d", -1, int64_t{1} << 40, int64_t{-5}), L"4294967295 1099511627776 -5");
}

TEST(Format, MismatchesAreHarmless)
{
    // What is printed follows the type of the argument where the letter doesn't fit.
    EXPECT_EQ(Format(L"%s %d %f", 5, L"text", 2), L"5 text 2.000000");
    EXPECT_EQ(Format(L"%d and %s", 1), L"1 and ");
    EXPECT_LE(Format(L"%999999999d", 1).size(), 5000u);
}
