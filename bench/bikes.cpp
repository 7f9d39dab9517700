// Links: view

#include "../tests/race/WholeRace.h"
#include "Game.h"
#include "Ratio.h"
#include "core/Heap.h"
#include "render/PostEffects.h"
#include "render/Shaders.h"
#include "render/Transforms.h"
#include "ui/Font.h"
#include "view/bikes/BikeModel.h"
#include "view/bikes/BikeRanks.h"
#include "view/bikes/LiveryPainter.h"

static void Report(const char* what, const Shortest& time, double aim)
{
    std::printf("%-44s %.2f ms  (aim %g)%s\n", what, time.milliseconds, aim,
                time.milliseconds > aim ? "  MISSED" : "");
}

/// A field of 20 on the grid, seen from behind.
static void MeasureDrawing()
{
    const std::unique_ptr<Race> race = MakeRace({});
    BeginHeapScope(GetGlobalHeap());
    LoadBikeModels();
    const RaceBike& last = *race->order.back();
    Camera camera;
    camera.mode = CameraTrackside;
    camera.position = last.pose.position - last.pose.heading * 6 + Vector3{0, 2, 0};
    camera.forward = last.pose.heading;
    SetPerspectiveProjection(1.15f, 0.75f, false, 0.1f, 1000);
    SetCameraView(camera.position, camera.position + camera.forward, {0, 1, 0});
    Shortest time;
    for (int i = 0; i < 200; ++i)
        time.Run(
            [&]
            {
                RankBikes(camera);
                DrawBikes(camera, SolidBikes);
                DrawBikeGlare();
                DrawWindscreens(camera);
            });
    Report("20 bikes in a frame", time, 1);
    EndHeapScope(GetGlobalHeap());
}

static void MeasurePainting()
{
    LiveryPainter painter;
    RiderAppearance look;
    Shortest plain, logos, race;
    for (int i = 0; i < 20; ++i)
    {
        look.bikeColours[0].red = uint8_t(i * 10);
        plain.Run([&] { painter.PreviewBike(0, 46, look); });
    }
    look.bikeLogos[0].kind = LogoLayer::Text;
    for (int i = 0; i < 20; ++i)
        logos.Run([&] { painter.PreviewBike(0, 46, look); });
    for (int i = 0; i < 10; ++i)
        race.Run([&] { painter.PaintBike(0, 46, look); });
    Report("a livery in new colours, 512 x 512", plain, 30);
    Report("the same with another logo", logos, 16);
    Report("a livery of 1024 x 1024 for a race, with logos", race, 120);
}

/// Bikes are drawn before there are shaders.
int main(int, char** arguments)
{
    LoadGame(BuildFolder(arguments[0]));
    if (!OpenBenchWindow())
        return 1;
    MeasureDrawing();

    CreateVertexShaders();
    CreatePixelShaders();
    CreateSharedTargets();
    LoadFont("fonts/eurostile_bold_26pt");
    MeasurePainting();
}
