#pragma once
// The settings of drawn bikes and riders: their parts, materials and liveries.

#include "render/DisplaySettings.h"

struct BikeViewSettings
{
    struct
    {
        BoolTweakVariable body{"display/bike/draw/body", true};
        BoolTweakVariable windscreen{"display/bike/draw/windscreen", true};
        BoolTweakVariable wheelFront{"display/bike/draw/wheel_front", true};
        BoolTweakVariable wheelRear{"display/bike/draw/wheel_rear", true};
        BoolTweakVariable swingarm{"display/bike/draw/swingarm", true};
        BoolTweakVariable handlebars{"display/bike/draw/handlebars", true};
        BoolTweakVariable forks{"display/bike/draw/forks", true};
        BoolTweakVariable lights{"display/bike/draw/lights", true};
    } draw;
    struct
    {
        FloatTweakVariable headlightGlare{"display/bike/lights/headlight_glare", 0.25f, 0, 1};
        FloatTweakVariable brakelightGlare{"display/bike/lights/brakelight_glare", 0.15f, 0, 1};
        FloatTweakVariable rearlightMinimum{"display/bike/lights/rearlight_minimum", 0.45f, 0, 1};
    } lights;
    struct
    {
        FloatTweakVariable fresnelBias{"display/bike/reflections/fresnel_bias", 0.1f, -1, 1};
        FloatTweakVariable fresnelScale{"display/bike/reflections/fresnel_scale", 1, 0, 2};
        FloatTweakVariable fresnelPower{"display/bike/reflections/fresnel_power", 2, 1, 50};
        FloatTweakVariable radiosityBias{"display/bike/reflections/radiosity_bias", 0.5f, 0, 1};
        FloatTweakVariable radiosityScale{"display/bike/reflections/radiosity_scale", 0.9f, 0, 1};
    } reflections;
    FloatTweakVariable steerFactor{"display/bike/steer_factor", 0.08f, 0, 1};
    FloatTweakVariable reverseSteerFactor{"display/bike/reverse_steer_factor", -0.4f, -1, 0};
    BoolTweakVariable cockpit{"display/bike/cockpit", false};
    FloatTweakVariable reflectiveDistance{"display/bike/reflective_dist", 10, 0, 100};
    FloatTweakVariable shinyDistance{"display/bike/shiny_dist", 20, 0, 500};
    FloatTweakVariable damagedDistance{"display/bike/damaged_dist", 15, 0, 500};
    IntTweakVariable maxReflective{"display/bike/max_reflective", 5, 0, 20};
    IntTweakVariable maxShiny{"display/bike/max_shiny", 10, 0, 20};
    IntTweakVariable maxDamaged{"display/bike/max_damaged", 3, 0, 20};
    AnisoTweakVariable aniso{"display/bike/aniso", 1};
    BoolTweakVariable controls{"display/bike/controls", false};
};

struct WindscreenSettings
{
    FloatTweakVariable alpha{"display/windscreen/alpha", 0.7f, 0, 1};
    FloatTweakVariable reflection[3] = {{"display/windscreen/sunny_reflection", 0.8f, 0, 1},
                                        {"display/windscreen/cloudy_reflection", 0.8f, 0, 1},
                                        {"display/windscreen/rainy_reflection", 1, 0, 1}}; ///< by weather
    FloatTweakVariable fresnelBias{"display/windscreen/fresnel_bias", 0.3f, 0, 1};
    FloatTweakVariable fresnelScale{"display/windscreen/fresnel_scale", 1, 0, 2};
    FloatTweakVariable fresnelPower{"display/windscreen/fresnel_power", 2, 1, 50};
};

/// The visor of a helmet.
struct VisorSettings
{
    FloatTweakVariable fresnelBias{"display/visor/fresnel_bias", 0.5f, 0, 1};
    FloatTweakVariable fresnelScale{"display/visor/fresnel_scale", 1, 0, 2};
    FloatTweakVariable fresnelPower{"display/visor/fresnel_power", 2, 1, 50};
};

struct CockpitViewSettings
{
    FloatTweakVariable windscreenAlpha{"display/cockpit/windscreen_alpha", 0.2f, 0, 1};
    FloatTweakVariable windscreenReflectivity{"display/cockpit/windscreen_reflectivity", 0.35f, 0, 1};
    FloatTweakVariable steerFactor{"display/cockpit/steer_factor", 0.05f, -2, 2};
};

struct RiderViewSettings
{
    BoolTweakVariable draw{"display/rider/draw", true};
    FloatTweakVariable shinyDistance{"display/rider/shiny_dist", 15, 0, 500};
    IntTweakVariable maxShiny{"display/rider/max_shiny", 6, 0, 20};
    FloatTweakVariable reflectiveDistance{"display/rider/reflective_dist", 7, 0, 100};
    IntTweakVariable maxReflective{"display/rider/max_reflective", 5, 0, 20};
    AnisoTweakVariable aniso{"display/rider/aniso", 1};
};

/// How much of the sky shows in paint, tyres and leather.
struct ShineSettings
{
    FloatTweakVariable bike, wheel, rider;
};

/// Where and how a livery's own colours and logos end up.
struct LiverySettings
{
    /// Degrees added to the hue, and factors for saturation and value.
    struct Tint
    {
        FloatTweakVariable hue, saturation, value;
    };
    Tint bike{{"display/livery/bike_color_h", 0, -360, 360},
              {"display/livery/bike_color_s", 1, 0, 2},
              {"display/livery/bike_color_v", 0.92f, 0, 2}};
    Tint rider{{"display/livery/rider_color_h", 0, -360, 360},
               {"display/livery/rider_color_s", 1, 0, 2},
               {"display/livery/rider_color_v", 0.76f, 0, 2}};

    /// -1: as the layer says.
    struct Side
    {
        IntTweakVariable turns, flip;
    };
    Side logoLeft{{"display/livery/logo/left/rot", -1, -1, 3}, {"display/livery/logo/left/flip", -1, -1, 1}};
    Side logoRight{{"display/livery/logo/right/rot", -1, -1, 3},
                   {"display/livery/logo/right/flip", -1, -1, 1}};
    BoolTweakVariable logoOk{"display/livery/logo/ok", true}; ///< off: only previews show logos
};

extern BikeViewSettings bikeView;
extern RiderViewSettings riderView;
extern WindscreenSettings windscreenView;
extern VisorSettings visorView;
extern CockpitViewSettings cockpitView;
extern ShineSettings shineView[3]; ///< by weather: sunny, cloudy, rainy
extern LiverySettings liveryView;
