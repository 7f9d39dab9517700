#include "core/Format.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(Format, Conversions)
{
    const struct
    {
        std::string result;
        const char* expected;
    } cases[] = {
        // Numbers
        {FormatText("%d|%i|%D", -7, 0, 42), "-7|0|42"},
        {FormatText("%+05d|%-5d|%5d|% d", 42, 42, -42, 42), "+0042|42   |  -42| 42"},
        {FormatText("%.3d|%6.3d|%-06d|", 7, -7, 7), "007|  -007|7     |"},
        {FormatText("%u|%x|%X|%#x|%#X|%o|%#o", -1, 255, 255, 255, 255, 8, 8),
         "4294967295|ff|FF|0xff|0xFF|10|010"},
        {FormatText("%#06x|%p", 255, 0xBEEF), "0x00ff|beef"},
        {FormatText("%hd|%hu|%lld", 0x18000, 0x18001, INT64_MIN), "-32768|32769|-9223372036854775808"},
        {FormatText("%d|%x", int64_t(1) << 40, uint64_t(-1)), "1099511627776|ffffffffffffffff"},
        {FormatText("%*d|%-*d|%*d|%.*f", 4, 7, 4, 7, -4, 7, 1, 2.25), "   7|7   |7   |2.3"},
        // Real numbers
        {FormatText("%5.2f|%f|%.1f|%.0f", 3.14159, 2.5, 9.97, 2.9), " 3.14|2.5000000|9.9|2"},
        {FormatText("%e|%g|%+.1f|%06.1f", 0.5f, 1234.5, 1.0, -1.5), "0.5000000|1234.5000|+1.0|-001.5"},
        {FormatText("%f|%f|%.1f", 123456789.75, 1e10, 3000000000.5), "123456789|10000000000|3000000000.5"},
        {FormatText("%f|%+f|%f", NAN, INFINITY, -INFINITY), "NaN|+Inf|-Inf"},
        {FormatText("%f", 1e20), "100000000000000000000"},
        // Texts
        {FormatText("%s|%.3s|%5s|%-5s|", "abc", "abcdef", "\u00E4\u00F6", "\u00E4"),
         "abc|abc|   \u00E4\u00F6|\u00E4    |"},
        {FormatText("%c%c|%3c", 'a', 0x20AC, 'b'), "a\u20AC|  b"},
        {FormatText("100%% \u00E4 %k%", 1), "100% \u00E4 k"},
        {FormatText("%s", std::string("50%1")), "50%1"},
        // What an argument of another kind gives
        {FormatText("%d|%f|%s|%s", 2.9, 3, 4, 5.5), "2|3.0000000|4|5.5000000"},
        {FormatText("[%d] [%s] [%s]", "text", static_cast<const char*>(nullptr)), "[] [] []"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.result, c.expected);
}

TEST(Format, PiecesGoWhereTheTextWantsThem)
{
    const std::string longText(300, 'x');
    const struct
    {
        std::string result;
        std::string expected;
    } cases[] = {
        {FormatText("%(d)s", 7, "Lap %1"), "Lap 7"},
        {FormatText("%(%d%02d)s", 1, 5, "%1:%2"), "1:05"},
        {FormatText("%(%d%d)s", 1, 2, "%2 before %1, %1"), "2 before 1, 1"},
        {FormatText("%(d)s", 7, "100%% %2%9|"), "100% |"},
        {FormatText("%(d)8s|%(d)-8s|", 7, "Lap %1", 8, "Lap %1"), "   Lap 7|Lap 8   |"},
        {FormatText("%((d)s)s %d", 3, "<%1>", "[%1]", 4), "[<3>] 4"},
        {FormatText("%(s)s", longText, "%1%1"), longText + longText},
        {FormatText("%(ddddd)s%d", 1, 2, 3, 4, 5, "%1%2%3%4%5", 6), "12346"},
        {FormatText("%(k)s|%(d", "a", 1), "a|"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.result, c.expected);

    std::string markers;
    for (int i = 0; i < 3000; ++i)
        markers += "%1";
    EXPECT_LT(FormatText("%(((s)s)s)s", "x", markers, markers, markers).size(), 10'000u)
        << "and not 27 000 000 000";
    std::string text = "x";
    for (int i = 0; i < 5; ++i)
        text = FormatText("%(s)s", text, markers);
    EXPECT_LT(text.size(), 100'000u) << "the same one after the other";
}

TEST(Format, EndsAtACharacterWhereTheBufferEnds)
{
    char buffer[6];
    EXPECT_EQ(FormatString(buffer, "%s", "abcdefgh"), 5);
    EXPECT_STREQ(buffer, "abcde");
    EXPECT_EQ(FormatString(buffer, "abc%sx", "\u20AC"), 3);
    EXPECT_STREQ(buffer, "abc") << "nothing may follow what did not fit";
    EXPECT_EQ(FormatString(buffer, "%08d", 12), 5);
    EXPECT_STREQ(buffer, "00000");
    EXPECT_EQ(FormatString(buffer, "\u00E4%d", 1), 2);
    EXPECT_STREQ(buffer, "\u00E41");
    EXPECT_EQ(FormatString(std::span<char>(), "x"), 0);
}
