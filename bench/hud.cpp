// Links: hud

#include "Game.h"
#include "Ratio.h"
#include "files/Mount.h"
#include "hud/RaceDisplay.h"

#include <cmath>
#include <numbers>

static std::vector<Point2> RoundTrack()
{
    std::vector<Point2> line;
    for (int i = 0; i < 120; ++i)
    {
        const float angle = float(i) / 60 * std::numbers::pi_v<float>;
        line.push_back({std::cos(angle), std::sin(angle) * (0.7f + 0.2f * std::sin(3 * angle))});
    }
    return line;
}

static const RaceReadings readings{.place = 7,
                                   .lap = "Lap 3/5",
                                   .lapTime = 3427,
                                   .bestLap = 5651,
                                   .gear = 4,
                                   .speed = 187,
                                   .revs = 0.87f,
                                   .ahead = {"Tachikawa", 50},
                                   .behind = {"van der Velde", 81},
                                   .sectorGap = -19,
                                   .showSectorGap = true};

/// As a race draws it: readings and a message in each view; a map in each of up to two, or one for all.
static void DrawDisplay(int views, const std::vector<Point2>& line, const std::vector<MapRider>& riders)
{
    for (const View& view : SplitScreen(views, false))
    {
        DrawReadings(view, readings);
        DrawMessage(view, {look::SignWatch, "Joris van der Velde  1:34.02", "Fastest lap"});
    }
    for (int i = 0; i < (views > 2 ? 1 : views); ++i)
        DrawMap(line, 0, {0.117f, 0.62f}, 0.17f, riders);
    End2D();
}

int main(int, char** arguments)
{
    MountChannels(BuildFolder(arguments[0]) / "game");
    if (!OpenBenchWindow())
        return 1;
    LoadFont("fonts/eurostile_bold_26pt");
    look::LoadPictures();

    std::vector<MapRider> riders;
    for (int i = 0; i < 20; ++i)
        riders.push_back({0.6f - 0.02f * float(i), i == 6 ? readings.place : 0});
    const std::vector<Point2> line = RoundTrack();
    for (const int views : {1, 2, 4})
    {
        Shortest time;
        for (int i = 0; i < 300; ++i)
            time.Run([&] { DrawDisplay(views, line, riders); });
        std::printf("the race display in %d views  %.3f ms  (aim 0.5)%s\n", views, time.milliseconds,
                    time.milliseconds > 0.5 ? "  MISSED" : "");
    }
}
