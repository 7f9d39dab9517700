// The fonts as they are delivered.

#include "UiPictureTest.h"

#include "core/Format.h"
#include "core/Language.h"
#include "core/Strings.h"
#include "core/Texts.h"
#include "ui/Text.h"

class FontFilesTest : public UiPictureTest
{
protected:
    /// Names the letters that the font has no picture of.
    static void ExpectPrintable(const char* text, const std::string& where)
    {
        const AtlasFrame& missing = *GetGlyphFrame(127).frame;
        while (const int32_t code = Utf8Next(text))
        {
            const AtlasFrame& frame = *GetGlyphFrame(code).frame;
            EXPECT_TRUE(code == ' ' || code == 0xA0 || code == int32_t(ForcedBreak) ||
                        frame.left != missing.left || frame.top != missing.top)
                << where << ": U+" << std::hex << code;
        }
    }

    ~FontFilesTest() override { LoadFont("fonts/eurostile_bold_26pt"); }
};

TEST_F(FontFilesTest, EveryLetterThatCanBeTypedHasAPictureOfItsOwn)
{
    const std::string typed =
        "1234567890abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ'-+=!,()&;|.:%/\"@?"
        "àáâäèéêëìíîïòóôöùúûüýÿçßñæÀÁÂÄÈÉÊËÌÍÎÏÒÓÔÖÙÚÛÜÝŸÇÑÆ…–“”’€";
    for (const char* const name :
         {"fonts/eurostile_bold_26pt", "fonts/small_eurostile_bold_26pt", "fonts/large_eurostile_bold_26pt"})
    {
        LoadFont(name);
        ExpectPrintable(typed.c_str(), name);
    }
}

TEST_F(FontFilesTest, EveryTextOfTheGameCanBePrinted)
{
    for (const Language& language : AllLanguages())
    {
        std::ifstream file(Folder() / "pcdata" / "text" / (std::string(language.name) + ".msg"),
                           std::ios::binary);
        const std::vector<char> bytes{std::istreambuf_iterator<char>(file), {}};
        ASSERT_TRUE(InstallTextTable(0, std::as_bytes(std::span(bytes))));
        for (TextId id = 0; id < 2000; ++id)
            ExpectPrintable(LookupText(id), FormatText("%s %d", language.name, int(id)));
    }
}

TEST_F(FontFilesTest, Measures)
{
    const TextStyle style(18);
    const auto width = [&](const char* text) { return MeasureTextWidth(text, style); };
    const float spacing = style.letterSpacing * style.scaleX;
    EXPECT_EQ(width(""), 0);
    EXPECT_FLOAT_EQ(width("AB"), GlyphAdvance('A', style) + spacing + GlyphAdvance('B', style));
    EXPECT_FLOAT_EQ(width("A\xC2\x82"
                          "B"),
                    width("AB") + spacing)
        << "a sign without width";
    EXPECT_FLOAT_EQ(width("\xC2\xA0"), width(" "));
    EXPECT_FLOAT_EQ(GetGlyphFrame(U'–').scale, 1.23f);
    EXPECT_FLOAT_EQ(GlyphAdvance(0x3042, style), GlyphAdvance(127, style)) << "a letter that the font lacks";
    EXPECT_FLOAT_EQ(TextStyle(18, {}, 9).scaleY, style.scaleY / 2);
    EXPECT_EQ(ShiftCharacterCodes("1:2", 0x150), "\xC6\x81\xC6\x8A\xC6\x82");
}

TEST_F(FontFilesTest, AllFontsTakeTheSameRoom)
{
    const TextStyle style(18);
    const float width = MeasureTextWidth("Grand Prix 1:24.507", style), height = GetFontTextureHeight(style);
    LoadFont("fonts/small_eurostile_bold_26pt");
    EXPECT_FLOAT_EQ(MeasureTextWidth("Grand Prix 1:24.507", style), width);
    EXPECT_FLOAT_EQ(GetFontTextureHeight(style), height);
    LoadFont("fonts/large_eurostile_bold_26pt", 2);
    EXPECT_NEAR(MeasureTextWidth("Grand Prix 1:24.507", style), width, width * 0.01f)
        << "whole texels are smaller";
    EXPECT_FLOAT_EQ(GetFontTextureHeight(style), height);
}
