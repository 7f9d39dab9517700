#pragma once
// Open water beside a track: the sea, a harbour.
//
// A grid lies before the viewer, its rows spaced by angle, so that near waves and the horizon get the same
// care. It mirrors the sky and what the track's model says, drawn upside down into a small target whenever
// enough water was seen in the previous frame. The pixel program water_reflect (assets/shaders/water.glsl) does
// the waves. For races with a single view.
//
//     WaterEffect::Instance().Load(path, true);     // with the track
//     WaterEffect::Instance().Update(camera, time); // in the view, before the bikes
//     WaterEffect::Instance().Draw(camera);         // after everything solid

#include "core/Singleton.h"
#include "render/Buffers.h"
#include "render/Mesh.h"
#include "view/cameras/Camera.h"
#include "view/effects/FxAmortizer.h"

#include <array>
#include <memory>
#include <string_view>

class WaterEffect : public Idiom::Singleton<WaterEffect>
{
public:
    /// Forgets the track.
    void Reset() { *this = {}; }
    /// Reads a track's ".water" file. Without `isLive` the water mirrors a picture.
    void Load(std::string_view path, bool isLive);
    bool IsThere() const { return isThere; }

    /// The textures of the water's material: its colour, and one whose scrolling the waves take over.
    void AdoptTrackTextures(std::span<Texture* const> textures);

    /// `seconds` of the race. `drawMirrored` draws what the water mirrors, with the world upside down.
    void Update(const Camera& camera, float seconds, void (*drawMirrored)());
    void Draw(const Camera& camera);
    /// For what lies on the ground below it and is drawn next.
    void SetUnderwaterConstants() const;

    float Height() const { return height; }

private:
    void SetFresnelConstants() const;
    void BuildGrid(const Camera& camera);
    void DrawReflection(void (*drawMirrored)());

    static constexpr int waveFrames = 17, columns = 29;

    bool isThere = false, isLive = false;
    float height = 0;
    std::array<Vector4, 4> vectors{};
    Texture* base = nullptr;
    std::unique_ptr<Texture> picture, fresnel; ///< `picture` is mirrored when nothing is drawn for it
    std::array<std::unique_ptr<Texture>, waveFrames> waves;
    std::unique_ptr<SingleBuffer> vertices, indices;
    int rows = 0;
    std::array<Vector4, 3> frame{}; ///< from the grid into the world

    int waveFrame = 0;
    float lastTime = 0, waveTime = 0;
    CameraSnapshot snapshot;
    uint32_t seenPixels = 0xFFFF; ///< of the water, in the previous frame
    bool isQueryPending = false;
};
