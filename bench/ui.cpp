// Links: ui

#include "Game.h"
#include "Ratio.h"
#include "files/Mount.h"
#include "ui/Text.h"

#include <cstring>
#include <utility>

constexpr const char* line = "GrandPrixOfTheNetherlands,1:24.507";
constexpr int glyphs = 2'000;

static void PrintPage(uint32_t flags)
{
    const TextStyle style(12);
    for (size_t printed = 0; printed < glyphs; printed += std::strlen(line))
    {
        const float y = 0.7f * float(printed) / glyphs;
        PrintText(line, style, {{0.1f, y}, {0.9f, y + 0.02f}}, flags);
    }
    End2D();
}

int main(int, char** arguments)
{
    MountChannels(BuildFolder(arguments[0]) / "game");
    if (!OpenBenchWindow())
        return 1;
    LoadFont("fonts/eurostile_bold_26pt");

    constexpr std::pair<const char*, uint32_t> pages[] = {
        {"on the left", 0}, {"on the right", AlignTopRight}, {"with a shadow", TextShadow}};
    for (const auto& [how, flags] : pages)
    {
        Shortest time;
        for (int i = 0; i < 100; ++i)
            time.Run([&] { PrintPage(flags); });
        std::printf("2,000 letters %-16s %.3f ms  (aim 1)%s\n", how, time.milliseconds,
                    time.milliseconds > 1 ? "  MISSED" : "");
    }
}
