#pragma once
// The bikes nearest to the players, five at a time: their engines, and through Noises.h all else that is heard of them.

#include "sound/EngineTypes.h"
#include "sound/Voices.h"
#include "view/sounds/Noises.h"

#include <array>

struct Camera;
struct Race;

/// One of them, as somebody hears it.
class HeardBike
{
public:
    HeardBike() = default; ///< none
    HeardBike(const RaceBike& bike, const Camera& viewer, SoundChannel& channel);

    /// Once a tick. False when a bike that `leaves` has faded out.
    bool Update(const Race& race, bool leaves);

    const RaceBike* Bike() const { return bike; }
    const Camera* Viewer() const { return viewer; }

    /// 0 at standstill to 1 at the end of the dial.
    float Revs() const { return revs; }
    /// Follows the throttle, 0 to 1.
    float OpenThrottle() const { return openThrottle; }
    /// Where the curves of the engine's parts are read.
    float CurvePlace() const;
    /// Of an engine that is mixed from all parts; 0 while this one has no voice.
    float PartVolume(EnginePart part) const;

private:
    bool UpdateFade(const Race& race, bool leaves);
    void PlaceInSpace();

    float WantedRevs() const;
    float UpdateVolume();
    void UpdateGearPitch();
    bool IsPulling() const;
    void PlayPart(EnginePart number, Sample sample, float pitch, float volume, int fadeIn);
    void ReleasePart(EnginePart number, int steps);
    bool HasAllParts() const;
    void MixAllParts();
    void MixTwoParts(const Race& race);
    void PlayBrringadingding();
    void UpdateBackfire();

    const RaceBike* bike = nullptr;
    const Camera* viewer = nullptr;
    SoundChannel* channel = nullptr;
    const EngineSound* sound = nullptr;
    BikeNoises noises;
    float fade = 0;
    int seenJumps = 0;
    float revs = 0;

    std::array<Voice*, enginePartCount> voices{};
    float pitchFlutter[enginePartCount] = {1, 1, 1, 1, 1}, volumeFlutter[enginePartCount] = {1, 1, 1, 1, 1};
    float openThrottle = 0;
    float accLevel = 0; ///< of the acc part when there are two
    float gearPitch = 1;
    int pitchGear = -1;               ///< for which `gearPitch` is; -1: none yet
    int lastGear = 0, quietTicks = 0; ///< after a change of gear

    int brakingTicks = 0, popPause = 0;
    float lastSpeed = 0, acceleration = 0; ///< metres a second, and how many more in a tick, smoothed
    float duck = 0;                        ///< the engine makes room for a backfire
};

extern std::array<HeardBike, channelCount> heardBikes;

/// Once a tick: gives the places to the nearest bikes and updates them.
void UpdateHeardBikes(const Race& race);
void ForgetHeardBikes();
/// Reads the sounds of all engines of a race.
void LoadEngineSounds(const Race& race);
