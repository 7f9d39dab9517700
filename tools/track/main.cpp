// Links: common render physics
// Makes everything that a race reads of a track, from the description in assets/tracks/NAME/circuit.txt:
//
//     track SOURCES DRAWINGS DATA       writes DATA/tracks/NAME/
//     track SOURCES PLAN.svg            draws the plan only, which takes no time
//     track DATA                        writes what all tracks share, the model of the cones
//
// SOURCES is the folder of the circuit, and its name is the track's; assets/effects/ has settings for all. DRAWINGS
// holds the textures that were made from the drawings beside the text. What makes no sense in the text stops the build,
// with its line.

#include "Plan.h"
#include "Scenery.h"
#include "TrackFiles.h"

#include <chrono>
#include <cstdio>
#include <fstream>
#include <iostream>

namespace fs = std::filesystem;

static const auto startTime = std::chrono::steady_clock::now();

/// Says how long each step takes when "TRACK_TIMES" is set.
static void Tell(const char* step)
{
    static const bool wanted = std::getenv("TRACK_TIMES");
    static auto last = startTime;
    const auto now = std::chrono::steady_clock::now();
    if (wanted)
        std::printf("%-12s %5.2f s\n", step, std::chrono::duration<double>(now - last).count());
    last = now;
}

static void Make(const Circuit& circuit, const Land& land, const RacingLine& line, const fs::path& drawings,
                 const fs::path& data)
{
    const std::string name = fs::path(circuit.path).parent_path().filename();
    const fs::path folder = data / "tracks" / name;

    Scene scene;
    std::vector<SurfaceTriangle> surfaces;
    land.Build(scene, surfaces);
    Scenery(circuit, land, line, scene, surfaces).Build();
    Tell("shapes");
    const RayCaster rays(scene);
    const Vector3 sun = SunDirection(circuit);
    const LightMaps lightMaps = MakeLightMaps(land, line, rays, sun);
    Tell("road light");
    const TrackCounts counts = WriteModel(folder, name, land, scene, rays, sun, lightMaps, drawings);
    Tell("model");
    WriteSurroundings(folder, name, circuit, land, rays);
    Tell("sky and sea");
    Save(folder / (name + ".collision"), BuildCollisionFile(surfaces));
    WriteRaceFiles(folder, name, circuit, land, line, rays);
    WriteDetailBlur(folder, name);
    Tell("race files");
    std::printf("%s: %d triangles near, %d far, %d sectors, %d textures\n", name.c_str(), counts.triangles[2],
                counts.triangles[0], counts.sectors, counts.textures);
}

int main(int count, char** words)
{
    if (count < 2 || count > 4)
    {
        std::cerr << "usage: track SOURCES DRAWINGS DATA, or track SOURCES PLAN.svg, or track DATA\n";
        return 2;
    }
    try
    {
        if (count == 2)
        {
            WriteConeModel(words[1]);
            return 0;
        }
        const Circuit circuit = ReadCircuit((fs::path(words[1]) / "circuit.txt").lexically_normal());
        isNight = circuit.night;
        const Course course(circuit);
        const RacingLine line(course);
        const Roadside roadside(circuit, course, line);
        if (count == 3)
        {
            std::ofstream(words[2]) << DrawPlan(circuit, course, line, roadside);
            std::printf("The straights gave way by up to %.0f metres; a lap takes %.1f seconds.\n",
                        course.change, line.LapTime());
            return 0;
        }
        Make(circuit, Land(circuit, course, roadside), line, words[2], words[3]);
    }
    catch (const std::exception& error)
    {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
