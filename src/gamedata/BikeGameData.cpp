#include "gamedata/BikeGameData.h"

#include "core/Format.h"
#include "core/Strings.h"
#include "gamedata/BikeModels.h"
#include "gamedata/RaceSettings.h"

#include <utility>

static constexpr const char* bikeTypes[] = {"off", "human", "human_net", "ai", "ai_net", "ghost"};
static_assert(std::size(bikeTypes) == size_t(BikeType::Ghost) + 1);
constinit const EnumNames bikeTypeNames = bikeTypes;

template <class Block, size_t... I>
static std::array<Block, sizeof...(I)> MakeBlocks(std::index_sequence<I...>)
{
    return {{Block(int(I))...}};
}

// In one file, since a list of all settings shows them in this order.
std::array<BikeGameData, maxRaceBikes> bikeGameData =
    MakeBlocks<BikeGameData>(std::make_index_sequence<maxRaceBikes>());
RaceSettings raceSettings;
std::array<PlayerGameData, maxLocalPlayers> playerGameData =
    MakeBlocks<PlayerGameData>(std::make_index_sequence<maxLocalPlayers>());

BikeGameData::BikeGameData(int index)
    : SettingsBlock(FormatText("gamedata/bike/%d/", index)),
      position(Key("pos"), index, 0, 20),
      wantedFinishPosition(Key("wanted_finish_pos"), index, -1, 20)
{
}

PlayerGameData::PlayerGameData(int index) : SettingsBlock(FormatText("gamedata/player/%d/", index)) {}

void BikeGameData::SetRiderName(std::string_view name, bool whole)
{
    fullName.Set(std::string(name)); // a copy, since the name may be the one that the block holds
    wholeShortName = whole;
}

const char* BikeGameData::ShortName() const
{
    const char* name = fullName.Text();
    if (wholeShortName)
        return name;
    // Each capitalised word takes the place of the one before it; "da Costa" stays together.
    while (const char* space = Utf8FindChar(name, ' '))
    {
        name = space + 1;
        if (*name < 'A' || *name > 'Z')
            break;
    }
    return name;
}

void BikeGameData::ClampSetup(const BikeSetup& setup)
{
    const auto offset = [](int level) { return float(level - BikeSetup::middleLevel) * 0.2f; };

    tyresFront.SetClamped(float(setup.frontTyre - 1));
    tyresRear.SetClamped(float(setup.rearTyre - 1));
    suspensionFront.SetClamped(offset(setup.frontSuspension));
    suspensionRear.SetClamped(offset(setup.rearSuspension));
    rakeTrail.SetClamped(offset(setup.rakeTrail));
    for (size_t i = 0; i < std::size(gearRatios); ++i)
        gearRatios[i].SetClamped(setup.gearRatios[i]);
    gearRatioMultiplier.SetClamped(setup.gearRatioMultiplier);
}

void BikeGameData::ResolveBikeModel()
{
    if (*bikeModel.Text())
        bikeModelIndex = FindBikeModel(bikeModel);
}

void BikeGameData::CopyFrom(const BikeGameData& other)
{
    manualGears.SetAllowed(other.manualGears);
    meshName.Set(other.meshName.Text());
    customBike.SetAllowed(other.customBike);
    bikeModelIndex = other.bikeModelIndex;
    riderTexture.Set(other.riderTexture.Text());
    SetRiderName(other.fullName.Text(), other.wholeShortName);
    for (IntTweakVariable BikeGameData::*field :
         {&BikeGameData::cornering, &BikeGameData::braking, &BikeGameData::throttle,
          &BikeGameData::transmission, &BikeGameData::position, &BikeGameData::wantedFinishPosition,
          &BikeGameData::powerslideSensitivity, &BikeGameData::bikeNumber})
        (this->*field).SetClamped(other.*field);
    for (FloatTweakVariable BikeGameData::*field :
         {&BikeGameData::simOffroad, &BikeGameData::simHandling, &BikeGameData::simCollision,
          &BikeGameData::tyresFront, &BikeGameData::tyresRear, &BikeGameData::suspensionFront,
          &BikeGameData::suspensionRear, &BikeGameData::rakeTrail, &BikeGameData::gearRatioMultiplier})
        (this->*field).SetClamped(other.*field);
    for (size_t i = 0; i < std::size(gearRatios); ++i)
        gearRatios[i].SetClamped(other.gearRatios[i]);
    wetWeather.SetAllowed(other.wetWeather);
    backBrakePowerslide.SetAllowed(other.backBrakePowerslide);
    appearance = other.appearance;
}

void BikeGameData::ApplyPlayerSetup(const PlayerPreferences& player, bool keepCamera)
{
    playerNumber.SetClamped(player.number);
    manualGears.SetAllowed(player.manualGears);
    type.SetAllowed(BikeType::Human);
    ClampSetup(player.setup);
    powerslideSensitivity.SetClamped(player.powerslideSensitivity);

    if (LocalPlayer() < 0)
        return;
    PlayerGameData& block = playerGameData[LocalPlayer()];
    block.rumble.SetClamped(player.rumble);
    for (int i = 0; i < PlayerGameData::bindingCount; ++i)
        block.bindings[i].SetAllowed(player.bindings[i]);
    block.playerAssist.SetAllowed(player.assist);
    block.displayHumanNames.SetAllowed(player.nameDisplay >= 1);
    block.displayAINames.SetAllowed(player.nameDisplay >= 2);
    if (!keepCamera)
    {
        block.cameraType.SetClamped(player.camera);
        block.bestLap.SetClamped(player.bestLap);
    }
}
