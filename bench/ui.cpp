// Links: ui

#include "Ratio.h"
#include "files/Mount.h"
#include "platform/Window.h"
#include "render/Device.h"
#include "ui/Text.h"

#include <cstring>
#include <filesystem>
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

/// There are no shaders, so the driver gets the vertices but no draws, and the time is ours.
int main(int, char** arguments)
{
    const std::filesystem::path build = std::filesystem::absolute(arguments[0]).parent_path().parent_path();
    MountChannels(build / "game");
    if (!platform::OpenWindow("bench"))
        return 1;
    vmode.windowed = true;
    ChooseVideoMode();
    CreateBatchBuffers();
    LoadFont("fonts/eurostile_bold_26pt", true);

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
