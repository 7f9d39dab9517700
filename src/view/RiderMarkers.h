#pragma once
// Names that float over the bikes nearby, so that a player can tell who is who. A marker stays for five
// seconds; its bike gets another one after it has been out of sight.

#include "core/Maths.h"

#include <cstdint>
#include <span>

constexpr int MaxViews = 4, MaxMarkedBikes = 20;

/// For a new race.
void ResetViewCaches();

/// Sixty times a second, for every view: markers grow older,
/// and go when the camera cuts to another place or mode.
void UpdateViewCache(int view, int cameraMode, const Vector3& cameraPosition);

enum class MarkedRider : uint8_t
{
    Nobody, ///< never has a name: ghosts
    Person,
    Computer, ///< also rides the bikes of people who have finished
};

struct MarkedBike
{
    Vector3 position, forward, up;
    float distance = 0;  ///< from the camera
    bool isSeen = false; ///< was drawn in this view, in this frame, and is not the view's own
    int player = -1;     ///< at this machine, whose bikes come first; -1: none of them
    MarkedRider rider = MarkedRider::Nobody;
    const char* name = "";
};

struct MarkerOptions
{
    bool people = true, computers = true; ///< whose names the player wants to see
    int watched = -1;                     ///< the bike that the view follows; -1: none
};

/// After the scene, with its camera in force. The bikes are those of the race, in its order.
void DrawPlayerMarkers(int view, std::span<const MarkedBike> bikes, const MarkerOptions& options);
