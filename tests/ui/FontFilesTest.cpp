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

TEST_F(FontFilesTest, BothFontsTakeTheSameRoom)
{
    const TextStyle style(18);
    const float width = MeasureTextWidth("Grand Prix 1:24.507", style), height = GetFontTextureHeight(style);
    LoadFont("fonts/small_eurostile_bold_26pt", true);
    EXPECT_FLOAT_EQ(MeasureTextWidth("Grand Prix 1:24.507", style), width);
    EXPECT_FLOAT_EQ(GetFontTextureHeight(style), height);
}
