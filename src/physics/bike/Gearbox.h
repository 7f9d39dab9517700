#pragma once
// A gearbox that shifts by itself or on request, with its clutch. Gear 0 is neutral, and reverse.

#include <array>
#include <cstdint>
#include <span>

class cVehicle;

struct GearEntry
{
    float ratio = 0;         ///< engine turns per output turn, before the final drive
    float downShiftRpm = 0;  ///< below this the automatic goes one gear down
    float upShiftRpmMin = 0; ///< above this it goes up in a full corner
    float upShiftRpm = 0;    ///< above this it goes up on the straight
};

enum class GearMode
{
    BestPull,    ///< the gear with the most force at the wheel
    ShiftPoints, ///< by the engine speeds of the gears
    Manual,
};

enum class ShiftRequest : int32_t
{
    Drive,
    Reverse,
    Hold, ///< the clutch stays open and a pending change is called off
};

class Gearbox
{
public:
    static constexpr int maxGears = 10;

    void SetGears(std::span<const GearEntry> entries);

    /// In this gear, clutch open and held, as after a teleport (gear 1) or a crash (gear 0).
    void Reset(int gear);
    /// Opens the clutch for a change to this gear.
    void StartShift(int gear);
    /// Returns to the current gear when another one is pending.
    void CancelShift();
    void RequestShiftUp();
    void RequestShiftDown();
    void EngageReverse();
    /// Ends reverse or hold.
    void EngageDrive();

    /// Once a sub-step, with the forward speed over the ground.
    void Update(const cVehicle& vehicle, float speed, float h);

    /// How far the engine turns in one metre of road, in radians.
    float TotalRatio(int gear) const { return gears[gear].ratio * finalDrive; }

    // Settings.
    GearMode mode = GearMode::ShiftPoints;
    std::array<GearEntry, maxGears> gears{};
    int gearCount = 0;
    float finalDrive = 1;          ///< applied after every ratio
    float shiftTime = 0.1f;        ///< seconds of a gear change, and of the clutch's travel
    float minShiftInterval = 0.1f; ///< seconds between automatic changes
    float windowBelow = 0; ///< how far under the up-shift speed a manual change is still a good one, rpm
    float windowAbove = 0; ///< how far over it

    // State.
    int currentGear = 0;
    int targetGear = 0;
    float clutch = 0; ///< 1 when fully engaged
    float shiftTimer = 0;
    float timeSinceShift = 0;
    ShiftRequest shiftRequest = ShiftRequest::Drive;
    bool shifting = false;
    bool inShiftWindow = false; ///< the last manual change up came at a good moment
    bool autoShiftOff = false;  ///< the automatic keeps its gear
    float clutchCap = 1;
    float shiftBlend = 1; ///< from `upShiftRpm` at 0 to `upShiftRpmMin` at 1

private:
    void UpdateAutomatic(const cVehicle& vehicle, float speed, float h);
    void UpdateManual(const cVehicle& vehicle, float h);
    void UpdateClutch(const cVehicle& vehicle, float speed, float h);
    int ChooseByPull(const cVehicle& vehicle, float speed) const;
    int ChooseByShiftPoints(float speed) const;
    /// The engine speed that a gear gives at this speed over the ground.
    float Rpm(int gear, float speed) const;
};
