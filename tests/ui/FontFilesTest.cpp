// The fonts as they are delivered.

#include "UiPictureTest.h"

#include "core/Strings.h"

class FontFilesTest : public UiPictureTest
{
protected:
    ~FontFilesTest() override { LoadFont("fonts/eurostile_bold_26pt", true); }
};

TEST_F(FontFilesTest, EveryLetterThatCanBeTypedHasAPictureOfItsOwn)
{
    const std::string typed =
        "1234567890abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ'-+=!,()&;|.:%/\"@?"
        "àáâäèéêëìíîïòóôöùúûüýÿçßñæÀÁÂÄÈÉÊËÌÍÎÏÒÓÔÖÙÚÛÜÝŸÇÑÆ…–“”’€";
    for (const char* const name : {"fonts/eurostile_bold_26pt", "fonts/small_eurostile_bold_26pt"})
    {
        LoadFont(name, true);
        const AtlasFrame* const fallback = GetGlyphFrame(127).frame;
        const char* next = typed.c_str();
        while (const int32_t code = Utf8Next(next))
        {
            const AtlasFrame& frame = *GetGlyphFrame(code).frame;
            EXPECT_TRUE(&frame != fallback && (frame.left != fallback->left || frame.top != fallback->top))
                << name << " lacks U+" << std::hex << code;
        }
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

TEST_F(FontFilesTest, BothFontsTakeTheSameRoom)
{
    const TextStyle style(18);
    const float width = MeasureTextWidth("Grand Prix 1:24.507", style), height = GetFontTextureHeight(style);
    LoadFont("fonts/small_eurostile_bold_26pt", true);
    EXPECT_FLOAT_EQ(MeasureTextWidth("Grand Prix 1:24.507", style), width);
    EXPECT_FLOAT_EQ(GetFontTextureHeight(style), height);
}
