#pragma once
// Other bikes, as a computer rider sees them.

class RaceBike;

class cBikeObstacle
{
public:
    cBikeObstacle() = default;
    explicit cBikeObstacle(const RaceBike& bike) : bike(&bike) {}

    const RaceBike& Bike() const { return *bike; }
    /// How far ahead of the observer it is along the road, the shorter way round.
    float GetLapFraction(const RaceBike& observer) const;
    float GetLapDistance(const RaceBike& observer) const; ///< metres
    float GetLateralOffset() const;                       ///< -1 at the left edge to 1 at the right one
    float GetOffsetFromLine() const;                      ///< the same from the racing line
    float GetSpeed() const;

private:
    const RaceBike* bike = nullptr;
};
