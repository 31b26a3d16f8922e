/*
 * Checks the wide text buffer: what it takes from wide, ANSI and UTF-8 input and from the language
 * module, how it compares and what it holds after a failure. A failed assignment empties the
 * buffer, while a failed resource load keeps the old text. The loaded module is shared state, so
 * the test frees it at the end.
 */
#include "foundation/wide_buffer.h"
#include "platform/system/resource.h"
#include "testing/disk.h"

#include <gtest/gtest.h>

TEST(WideBuffer, TakesTexts)
{
    CVX_WideBuffer text(L"abc");
    EXPECT_TRUE(text.Assign(L"xyz"));
    EXPECT_TRUE(text.Assign(text.GetText() + 1)); // a piece of itself
    EXPECT_EQ(text, L"yz");
    EXPECT_FALSE(text.Assign(nullptr));
    EXPECT_TRUE(text.IsEmpty());
}

TEST(WideBuffer, ConvertsAndCompares)
{
    CVX_WideBuffer text;
    // Byte 0x80 is the euro sign in Windows-1252, but a control character in Latin-1.
    EXPECT_TRUE(text.AssignAnsi("\x80 5"));
    EXPECT_EQ(text, L"\u20AC 5");
    EXPECT_TRUE(text.AssignUtf8("\xC3\x89tude"));
    EXPECT_TRUE(text.Equals(L"\u00C9TUDE", false));
    // With false, T and t count as equal, but É and é still differ.
    EXPECT_FALSE(text.Equals(L"\u00E9tude", false));
    EXPECT_EQ(text.ToUtf8(), "\xC3\x89tude");
    // A lead byte without its continuation byte fails and empties the buffer, which then equals
    // nullptr.
    EXPECT_FALSE(text.AssignUtf8("\xC3"));
    EXPECT_TRUE(text.Equals(nullptr, true));

    EXPECT_TRUE(text.Format(L"%s: %d", CVX_WideBuffer(L"\u4E00"), 7));
    EXPECT_EQ(text, L"\u4E00: 7");
}

TEST(WideBuffer, LoadsTextsOfTheLanguageModule)
{
    TemporaryFolder folder;
    const std::string module = EncodeModule({{ResourceKey(L"STRING", L"60001"), "Gr\xC3\xB6\xC3\x9F"
                                                                                "e"},
                                             {ResourceKey(L"STRING", L"60002"), std::string(300, 'x')}});
    ASSERT_TRUE(ReplaceWholeFile(folder.Path(L"de"), module));
    ASSERT_TRUE(LoadResourceModule(folder.Path(L"de")));
    EXPECT_FALSE(LoadResourceModule(folder.Path(L"missing")));

    CVX_WideBuffer text;
    EXPECT_TRUE(text.LoadResource(TextId{60001}));
    EXPECT_EQ(text, L"Gr\u00F6\u00DFe");
    EXPECT_FALSE(text.LoadResource(TextId{60003}));
    EXPECT_EQ(text, L"Gr\u00F6\u00DFe");
    EXPECT_TRUE(text.LoadResource(TextId{60002}));
    // Of the 300 characters 255 are kept, and the call still succeeds.
    EXPECT_EQ(text.GetLength(), 255u);
    FreeResourceModule();
    EXPECT_FALSE(text.LoadResource(TextId{60001}));
}

TEST(WideBuffer, TrimsOuterWhiteSpace)
{
    CVX_WideBuffer text(L"\t a b\u2003\n");
    text.Trim(static_cast<int>(text.GetLength()));
    EXPECT_EQ(text, L"a b");
    EXPECT_EQ(TrimWhitespace(L" \r\n"), L"");
    EXPECT_EQ(TrimWhitespace(nullptr), L"");
}
