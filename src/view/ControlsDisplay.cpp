#include "view/ControlsDisplay.h"

#include "physics/bike/BikePhysics.h"
#include "render/Batch.h"
#include "render/BikeSettings.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"

#include <algorithm>
#include <cmath>

// The picture is 1 wide and 0.75 high.
constexpr float barWidth = 0.09f, barHeight = 0.02f;
constexpr uint32_t backColour = PackColour(0, 0, 0, 128), pressedColour = PackColour(255, 200, 40),
                   valueColour = PackColour(60, 200, 90), markColour = PackColour(255, 60, 40);

static void Fill(float x, float y, float width, float height, uint32_t colour)
{
    AddBatchQuad16({{{x, y, 0}, colour},
                    {{x + width, y, 0}, colour},
                    {{x + width, y + height, 0}, colour},
                    {{x, y + height, 0}, colour}});
}

/// Filled by a value from 0 to 1.
static void DrawBar(float x, float y, float value, uint32_t colour)
{
    Fill(x, y, barWidth, barHeight, backColour);
    Fill(x, y, barWidth * std::clamp(value, 0.0f, 1.0f), barHeight, colour);
}

void DrawBikeTelemetryBars(const BikePhysics& bike)
{
    if (!bikeView.controls)
        return;
    const KeepCamera camera;
    SetOrthographicProjection(0, 1, 0, 0.75f, -1, 1);
    BindDrawTextures({}, 0, NoCulling | NoFog | NoDepth | Blended(BLEND_XLU), SHADER_GOURAUD);

    const GPBike& body = bike.body;
    const BikeInput& input = bike.owner.input;
    const struct
    {
        uint8_t pressed;
        float target;
    } levers[] = {{input.throttle, body.throttleTarget},
                  {input.brake, body.brakeTarget},
                  {input.frontBrake, body.frontBrakeTarget},
                  {input.backBrake, body.backBrakeTarget}};
    float y = 0.40f;
    for (const auto& lever : levers)
    {
        DrawBar(0.05f, y, float(lever.pressed) / 255, pressedColour);
        DrawBar(0.05f, y + 0.03f, lever.target, valueColour);
        y += 0.09f;
    }

    // Steering and the rider's weight as one point.
    constexpr float boxX = 0.75f, boxY = 0.63f, boxHeight = 0.11f, dot = 0.006f;
    Fill(boxX, boxY, barWidth, boxHeight, backColour);
    Fill(boxX + (1 - body.steer) * 0.5f * barWidth - dot / 2,
         boxY + (1 - std::clamp(body.riderPosition, -1.0f, 1.0f)) * 0.5f * boxHeight - dot / 2, dot, dot,
         markColour);

    DrawBar(0.85f, 0.63f, body.brake, valueColour);
    Fill(0.85f + float(bike.tractionLimit) * barWidth / 256, 0.63f, 0.002f, barHeight, markColour);
    const float wheelsAndEngine[] = {
        body.wheels[1].spin, body.wheels[1].lock,
        body.wheels[0].lock, body.engineRpm / body.handling.maxRevs,
        body.gearbox.clutch, std::fabs(body.groundVelocity.x) / 10,
        body.doubleTap,
    };
    y = 0.60f;
    for (const float value : wheelsAndEngine)
    {
        DrawBar(0.85f, y, value, valueColour);
        y -= 0.03f;
    }
    FlushBatch();
}
