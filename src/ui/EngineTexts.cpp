#include "ui/EngineTexts.h"

#include "ui/Text.h"

void PrintEngineText(const PrintedText& text)
{
    const auto channel = [&](int shift) { return uint8_t(text.colour >> shift); };
    const TextStyle style(text.size, {channel(16), channel(8), channel(0), channel(24)});
    const Box2 box{{text.left, text.top}, {text.right, text.bottom}};
    if (box.Width() > 0)
        PrintText(text.text, style, box, AlignTop | TextWrap);
    else
        PrintTextAt(box.min, style, text.text, AlignTop | TextShadow);
    End2D();
}
