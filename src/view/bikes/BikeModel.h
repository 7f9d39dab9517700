#pragma once
// The motorcycles of a race as they are drawn.
//
//     LoadBikeModels();               // with the race, after it
//     DrawBikes(camera, SolidBikes);  // for each view, whose bikes are ranked (BikeRanks.h)
//     DrawBikes(camera, SeeThroughBikes); // after everything solid
//     DrawBikeGlare();                // lamps
//     DrawWindscreens(camera);        // last, from far to near

#include "gamedata/BikeFiles.h"
#include "gamedata/BikeModels.h"
#include "race/bike/RaceBike.h"
#include "render/Mesh.h"
#include "view/cameras/Camera.h"

#include <array>
#include <functional>
#include <string>

/// A shape, which bikes of one name share.
struct BikeShape : BikeFiles
{
    /// Reads "NAME.mesh", ".bounds" and ".pivots". A damaged file ends the program with its name.
    BikeShape(const std::string& name, Texture* parts, Texture* windscreen);

    Mesh mesh;
    Vector3 minimum, maximum;
    std::array<Vector3, PointCount> points;
};

/// The name of the picture with the parts that all bikes of a class share, without its ending.
std::string FindPartsName(int model);

/// Where the parts of a bike are in the world.
struct BikeParts
{
    Transform body, bars, forks, swingarm, frontWheel, rearWheel;
};

/// Of every bike of the race, with what they share.
void LoadBikeModels();
const BikeShape& ShapeOf(const RaceBike& bike);
/// Rows: left, up, forward.
Transform FrameOf(const RaceBike& bike);
/// A turn about an axis through a point.
Transform RotationAboutPoint(const Vector3& point, const Vector3& axis, float angle);
BikeParts PlaceParts(const RaceBike& bike);
/// Where a wheel touches the road, or would: 0 front, 1 rear.
Vector3 GetWheelContactPoint(const RaceBike& bike, int wheel);
/// Of the brake light, up to 1.
float GetRearLightLevel(const RaceBike& bike);

enum BikeGroup
{
    SolidBikes,
    SeeThroughBikes ///< ghosts, recordings, players who are away, and whoever is right in front of the lens
};
bool IsSeeThrough(const RaceBike& bike);
/// The weather as an index into the tables of BikeSettings.h.
int WeatherNumber();
/// Of a bike and its rider, up to 255.
float GetOpacity(const RaceBike& bike);
/// The bike whose rider's eyes the camera looks through shows only its cockpit.
void DrawBikes(const Camera& camera, BikeGroup group);
/// In coarse shapes, for a wet road. `place` sets the view in which a bike is upside down; false: the road is too far
/// away.
void DrawReflectedBikes(const std::function<bool(const RaceBike&)>& place);
void DrawBikeGlare();
void DrawWindscreens(const Camera& camera);
/// Leaves 1 in the stencil where the camera looks through the windscreen of its bike, and 0 elsewhere.
void MarkWindscreen(const Camera& camera);
