#include "core/Strings.h"

#include <gtest/gtest.h>

#include <cstring>

TEST(Strings, CharactersAndTheirBytes)
{
    const struct
    {
        int32_t codePoint;
        const char* bytes;
    } cases[] = {
        {'a', "a"},
        {0x7F, "\x7F"},
        {0x80, "\xC2\x80"},
        {0x7FF, "\xDF\xBF"},
        {0x800, "\xE0\xA0\x80"},
        {0x20AC, "\xE2\x82\xAC"},
        {0xFFFF, "\xEF\xBF\xBF"},
        {0x10000, "\xF0\x90\x80\x80"},
        {0x200000, "\xF8\x88\x80\x80\x80"},
        {0x7FFFFFFF, "\xFD\xBF\xBF\xBF\xBF\xBF"},
    };
    for (const auto& c : cases)
    {
        char encoded[8] = {};
        EXPECT_EQ(Utf8Encode(c.codePoint, encoded), int(std::strlen(c.bytes))) << c.codePoint;
        EXPECT_STREQ(encoded, c.bytes);
        EXPECT_EQ(Utf8EncodedLength(c.codePoint), int(std::strlen(c.bytes)));
        EXPECT_EQ(Utf8Decode(c.bytes), c.codePoint);
        const char* next = c.bytes;
        EXPECT_EQ(Utf8Next(next), c.codePoint);
        EXPECT_EQ(*next, 0);
    }
}

TEST(Strings, DamagedTextNeverHidesItsEnd)
{
    const char* text = "\xC3(";
    EXPECT_EQ(Utf8Next(text), '?');
    EXPECT_EQ(Utf8Next(text), '(');
    EXPECT_EQ(Utf8Next(text), 0);
    EXPECT_EQ(*text, 0);

    // A sequence cut by the end, with more text after it in memory.
    const char cut[] = "a\xF0\x9F\0secret";
    EXPECT_EQ(Utf8Length(cut), 2);
    EXPECT_EQ(Utf8ByteOffset(10, cut), 3);
    EXPECT_EQ(Utf8ToLatin1(cut), "a?");
    EXPECT_EQ(Utf8FindChar(cut, 's'), nullptr);

    // Bytes that only continue a character: low seven bits, and 0x80 is an end like any other.
    EXPECT_EQ(Utf8Decode("\xA9"), ')');
    EXPECT_EQ(Utf8Length("ab\x80"
                         "c"),
              2);
    EXPECT_EQ(Utf8ByteOffset(9, "ab\x80"
                                "c"),
              2);
}

TEST(Strings, Indices)
{
    const char* const text = "a\u00F1b";
    EXPECT_EQ(Utf8Length(text), 3);
    EXPECT_EQ(Utf8ByteOffset(-1, text), 3);
    EXPECT_EQ(Utf8ByteOffset(-9, text), 0);
    EXPECT_EQ(Utf8ByteOffset(2, text), 3);
    EXPECT_EQ(Utf8ByteOffset(10, "ab"), 2);
    EXPECT_EQ(Utf8FindChar(text, 0xF1), text + 1);
    EXPECT_EQ(Utf8FindChar(text, 0), text + 4);
    EXPECT_EQ(Utf8FindChar(text, 'x'), nullptr);
    EXPECT_EQ(Utf8FindLastChar("a/b/c", '/') - Utf8FindChar("a/b/c", 'a'), 3);
}

TEST(Strings, Editing)
{
    char text[6] = "abc";
    EXPECT_EQ(Utf8ReplaceChar(1, text, 0x20AC), 2);
    EXPECT_STREQ(text, "a\u20ACc");
    EXPECT_EQ(Utf8ReplaceChar(0, text, 0xE4), 0) << "no room";
    EXPECT_STREQ(text, "a\u20ACc");
    EXPECT_EQ(Utf8EraseChar(1, text), -3);
    EXPECT_STREQ(text, "ac");
    EXPECT_EQ(Utf8EraseChar(5, text), 0);

    char name[] = "\u00C9cole \u0178 \u00DF 7";
    Utf8ToLowerInPlace(name);
    EXPECT_STREQ(name, "\u00E9cole \u00FF \u00DF 7");
    Utf8ToUpperInPlace(name);
    EXPECT_STREQ(name, "\u00C9COLE \u0178 \u00DF 7");
}

TEST(Strings, CutsAtCharacters)
{
    char buffer[5];
    EXPECT_EQ(CopyText(buffer, "abc\u20AC"), 3u);
    EXPECT_STREQ(buffer, "abc");
    EXPECT_EQ(AppendText(buffer, "\u00E4"), 0u);
    EXPECT_EQ(AppendText(buffer, "de"), 1u);
    EXPECT_STREQ(buffer, "abcd");
    EXPECT_EQ(TruncateText("\u20AC\u20AC", 5), "\u20AC");
    EXPECT_EQ(TruncateText("\u20AC\u20AC", 6), "\u20AC\u20AC");
    EXPECT_EQ(TruncateText("\u20AC", 2), "");
    const std::string stray(100, '\x80'); // no character is that long
    EXPECT_EQ(TruncateText(stray, 50).size(), 50u);
}

TEST(Strings, CaseFolding)
{
    const struct
    {
        int32_t lower, upper;
    } pairs[] = {{'a', 'A'}, {'z', 'Z'}, {0xE0, 0xC0}, {0xFE, 0xDE}, {255, 376}, {257, 256}, {311, 310},
                 {314, 313}, {328, 327}, {331, 330},   {375, 374},   {378, 377}, {382, 381}};
    for (const auto& [lower, upper] : pairs)
    {
        EXPECT_EQ(ToLowerCodePoint(upper), lower);
        EXPECT_EQ(ToUpperCodePoint(lower), upper);
        EXPECT_EQ(ToLowerCodePoint(lower), lower);
        EXPECT_EQ(ToUpperCodePoint(upper), upper);
    }
    for (const int32_t c : {int32_t('@'), int32_t('['), int32_t('`'), int32_t('{'), 191, 215, 247, 223, 312,
                            329, 383, 0x391, 0x3B1, 0x3042})
    {
        EXPECT_EQ(ToLowerCodePoint(c), c);
        EXPECT_EQ(ToUpperCodePoint(c), c);
    }
}

TEST(Strings, Comparing)
{
    EXPECT_EQ(CompareTextNoCase("\u00C9COLE", "\u00E9cole"), 0);
    EXPECT_NE(CompareTextNoCase("\u00DF", "SS"), 0);
    EXPECT_LT(CompareTextNoCase("ab", "ABC"), 0);
    EXPECT_GT(CompareTextNoCase("b", "A"), 0);
    EXPECT_EQ(CompareTextN(2, "\u00E4bc", "\u00E4bd"), 0);
    EXPECT_NE(CompareTextN(3, "\u00E4bc", "\u00E4bd"), 0);
    EXPECT_NE(CompareTextN(1, "a", "A"), 0);
    EXPECT_EQ(CompareTextNoCaseN(1, "ax", "Ay"), 0);
    EXPECT_EQ(CompareTextN(0, "a", "b"), 0);

    const char* const abc = "abc";
    EXPECT_EQ(FindSubstring(abc, "bc"), abc + 1);
    EXPECT_EQ(FindSubstring(abc, ""), abc);
    EXPECT_EQ(FindSubstring("", ""), nullptr);
    EXPECT_EQ(FindSubstring(abc, "cd"), nullptr);
}

TEST(Strings, OtherEncodings)
{
    EXPECT_EQ(Latin1ToUtf8("\xE4\x7F"), "\u00E4\x7F");
    EXPECT_EQ(Utf8ToLatin1("\u00E4\u20AC"), "\xE4\x7F");
    EXPECT_EQ(Utf8ToUtf16("a\u20AC"), u"a\u20AC");
    EXPECT_EQ(Utf16ToUtf8(u"a\u20AC"), "a\u20AC");
}
