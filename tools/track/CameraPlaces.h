#pragma once
// Cameras beside the track, in the air and for views of the empty circuit. Each stands where it sees the road that it films,
// which rays have tested.

#include "Land.h"
#include "Rays.h"
#include "common/ByteWriter.h"

#include <span>

/// Three floats.
void Put(ByteWriter& file, const Vector3& place);

class CameraPlaces
{
public:
    CameraPlaces(const Circuit& circuit, const Land& land, const RacingLine& line, const RayCaster& rays)
        : circuit(circuit), land(land), course(land.course), line(line), rays(rays)
    {
    }

    /// Of some chains the game keeps the first camera for the start, and films later laps from the second one on.
    enum class FirstCamera
    {
        FilmsLaps,
        FilmsStart
    };
    /// Cameras beside the road that hand the bikes on after `seconds`. They stand at one of `heights` and show
    /// `halfHeight` metres above and below the riders.
    ByteWriter MakeChain(FirstCamera first, double seconds, std::span<const double> heights,
                         double halfHeight) const;
    /// The flight of a helicopter over the lap.
    ByteWriter MakeFlight() const;
    /// Views over the circuit while nobody rides.
    ByteWriter MakeShots() const;

private:
    struct Stretch;
    struct Passing;
    struct Post;
    struct View
    {
        Vector3 place;
        double score = -1e9;
    };
    bool Sees(const Vector3& from, const Vector3& to) const;
    bool IsFenced(const Vector3& from, const Vector3& to) const;
    bool IsBehindGround(const Vector3& from, const Vector3& to) const;
    /// How much of a stretch of road a place overlooks, from 0 to 1.
    double Overlooks(const Vector3& place, double from, double to) const;
    double Openness(const Vector3& place, const Vector3& target) const;
    std::vector<Stretch> CutLap(double seconds) const;
    std::vector<Passing> RidersOn(const Stretch& stretch) const;
    double Judge(const Vector3& place, const std::vector<Passing>& riders) const;
    bool ShowsArrivals(const Vector3& place, const Stretch& stretch) const;
    Post FindPost(const Stretch& stretch, const std::vector<Passing>& riders, std::span<const double> heights,
                  const Post& last) const;
    View ChooseAbove(double along, Side wanted) const;

    const Circuit& circuit;
    const Land& land;
    const Course& course;
    const RacingLine& line;
    const RayCaster& rays;
};
