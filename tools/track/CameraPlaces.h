#pragma once
// Cameras beside the track, in the air and for views of the empty circuit. Each stands where it sees the road that it films,
// which is tried with rays.

#include "Land.h"
#include "Rays.h"
#include "common/ByteWriter.h"

/// Three floats.
void Put(ByteWriter& file, const Vector3& place);

class CameraPlaces
{
public:
    CameraPlaces(const Circuit& circuit, const Land& land, const RayCaster& rays)
        : circuit(circuit), land(land), course(land.course), rays(rays)
    {
    }

    /// Cameras behind the barrier, about so many metres apart, that hand the bikes on; at least so high.
    ByteWriter MakeChain(double gap, double height) const;
    /// The way of a helicopter over the lap.
    ByteWriter MakeFlight() const;
    /// Views over the circuit while nobody rides.
    ByteWriter MakeShots() const;

private:
    struct View
    {
        Vector3 place;
        double score = -1e9;
    };
    bool Sees(const Vector3& from, const Vector3& to) const;
    /// How much of a stretch of road a place overlooks, from 0 to 1.
    double Overlooks(const Vector3& place, double from, double to) const;
    View ChooseBeside(double entry, double exit, double height, Side outside) const;
    View ChooseAbove(double along, Side wanted) const;

    const Circuit& circuit;
    const Land& land;
    const Course& course;
    const RayCaster& rays;
};
