#pragma once
// How finely each bike, rider and shadow is drawn. Once for each view, all of them are ranked by how much
// they matter to the camera; each level of detail has a farthest distance and a number of places
// (DetailSettings).

#include "core/Maths.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

enum class InView : uint8_t
{
    Outside, ///< wholly beyond one plane of the view
    Inside,
    Crossing
};

/// What matters about the camera.
struct DetailCamera
{
    Vector3 position, forward, up;
    float fieldOfView = 1;   ///< radians
    float distanceScale = 1; ///< distances are divided by it
    int target = -1;         ///< the bike that the camera follows
    bool fromTarget = false; ///< it rides along or circles the target, which matters most
    bool inTarget = false;   ///< it looks out of the target, which is not drawn
};

struct DetailBox
{
    Vector3 minimum, maximum; ///< in its own frame
    Transform frame;          ///< rows: side, up, forward
};

struct DetailBike
{
    bool hidden = false;
    DetailBox body, rider;
    std::array<Vector3, 2> wheels; ///< front and rear, in the body's frame
};

struct DetailRace
{
    std::span<const DetailBike> bikes; ///< in race order
    Vector3 shadowOffset{0, 5, 0};     ///< from a thing to the end of its shadow
    bool isWatched = false;            ///< a demo or a replay, which have quotas of their own
    bool timeTrial = false;            ///< nobody is too far away for the finest level
};

/// What is drawn of a bike or a rider.
struct DetailRecord
{
    int bike = 0;              ///< its number in race order
    float priority = 0;        ///< the distance, more or less; smaller matters more
    float rank = 0;            ///< in the list, with fractions
    InView view{};             ///< of the box
    InView volume{};           ///< of the box and its shadow
    bool cameraInside = false; ///< the camera is in between the two
    int level = -1;            ///< 2 the finest; -1: not drawn
    int distanceLevel = -1;    ///< without the quotas
    int shadowLevel = -1;
    uint8_t shadowStencil = NoStencil; ///< 0x20, 0x40 and so on for shadows that are drawn as volumes
    // Bikes only
    int windscreenLevel = -1;
    std::array<int, 2> wheelLevels{-1, -1};

    /// The ground that a flat shadow has found.
    bool hasGround = false;
    Plane ground{{0, 1, 0}, 0};

    static constexpr uint8_t NoStencil = 0xE0;
};

struct DetailLists
{
    std::vector<DetailRecord> bikes, riders; ///< by priority
};
extern DetailLists detailLists;

/// Fills the lists for a view, whose projection and camera must be set (Transforms.h).
void UpdateBikeShadows(const DetailCamera& camera, const DetailRace& race);

/// 1 close by, then less and less from 3/4 of a distance to 5/4 of it
/// and beyond the first `count` of the list.
float GetShadowFade(const DetailRecord& record, float distance, float count);

/// Where points are in the view through a matrix; with an offset, `volume` also counts copies of them that
/// are moved by it.
struct FrustumPlace
{
    InView view, volume;
};
FrustumPlace ClassifyPointsInFrustum(std::span<const Vector3> points, const Matrix4& matrix,
                                     const Vector3* offset = nullptr);

/// Of a box between two corners.
std::array<Vector3, 8> CornersOf(const Vector3& minimum, const Vector3& maximum);

/// What is left of a number when several players share the screen: (100 + percent) / 2 percent of it with two
/// views, `percent` with more.
int ScaleForViewCount(int value, int percent);
