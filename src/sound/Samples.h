#pragma once
// The wave bank: all short sounds in one file.

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

/// Places in the wave bank.
enum class Sample : int
{
    Engine, ///< the first of 14 recordings; engines name them by number (EngineTypes.h)
    RumbleGravel = 14,
    RumbleTarmac,
    RumbleCoarseTarmac,
    ScrapeConcrete,
    Thunder, ///< the first of 3
    Tannoy = 21,

    MenuRow,
    MenuChoice,
    MenuPage,
    ScrollAcross,
    ScrollDown,
    SelectFirst,
    SelectSecond,
    WholePage,
    Accept,
    Decline,

    GridLoop,  ///< engines that wait for the start
    GridStart, ///< and ride off 4 seconds into the sound
    Backfire,  ///< the first of 2

    BrringAccel = 36, ///< the voice of somebody imitating a motorcycle
    BrringDecel,
    BrringFlat,
    BrringRevs,
    BrringBeep,

    Crowd,
    CrowdCheer,
    CrowdHorn, ///< the first of 3
    CrowdGasp = 46,
    Helicopter,
    Rain,
    Wind,
    RumbleKerb,
    RumbleGrass,
    RumbleWetTarmac,
    RumbleWetCoarseTarmac,
    SkidTarmac,
    SkidGravel,
    SkidGrass,

    Lap,
    BetterLap,
    WorseLap,
    ArcadeClick,
    StepDone,
    Refused,
    ArcadePing,
    ArcadeZap,

    ImpactMetal, ///< small, medium and large
    ImpactWood = 68,
    ImpactConcrete = 71,
    ImpactGravel = 74,
    ScrapeGrass = 77,
    ScrapeGravel,
    RoadCone,
    Barrel,
    AdvertisingBoard,
    CornerMarker,

    SpeedPage,
    SpeedBang,
    SpeedBigBang,
    SpeedPing,
    SpeedZap,
    None
};
constexpr int sampleCount = int(Sample::None);

constexpr Sample operator+(Sample first, int number)
{
    return Sample(int(first) + number);
}

/// What a sample belongs to: the settings and faders that it obeys.
enum class SampleKind : uint8_t
{
    Menu,
    Place, ///< in a race, but not on a bike's channel
    Bike   ///< played on a bike's channel
};

SampleKind KindOf(Sample sample);
/// Whether it starts again at its end.
bool Loops(Sample sample);
/// Its "sound/vol/..." setting, 0 to 1.
float VolumeOf(Sample sample);

/// A sample in memory.
struct SampleData
{
    std::span<const int16_t> values; ///< left and right alternating when it is stereo
    int rate = 0;                    ///< frames a second
    bool stereo = false;

    size_t FrameCount() const { return stereo ? values.size() / 2 : values.size(); }
};
/// Empty when the bank doesn't hold it.
const SampleData& DataOf(Sample sample);

/// Reads the bank, while nothing plays. Samples that lie outside the file stay empty.
void LoadWaveBank(std::string_view path);
