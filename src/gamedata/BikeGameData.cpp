#include "gamedata/BikeGameData.h"

#include "core/Format.h"
#include "core/Strings.h"
#include "gamedata/BikeModels.h"
#include "gamedata/Liveries.h"
#include "gamedata/PackedBike.h"
#include "gamedata/PlayerProfile.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/Riders.h"

#include <algorithm>
#include <cmath>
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
    : SettingsBlock(FormatText("gamedata/bike/%d", index)),
      position(Key("pos"), index, 0, 20),
      wantedFinishPosition(Key("wanted_finish_pos"), index, -1, 20)
{
}

PlayerGameData::PlayerGameData(int index) : SettingsBlock(FormatText("gamedata/player/%d", index)) {}

void PlayerGameData::TakeOptions(const ProfileRecord& record)
{
    rumble.SetClamped(record.rumble);
    for (int i = 0; i < bindingCount; ++i)
        bindings[i].SetValidated(record.bindings[i]);
    playerAssist.SetValidated(record.playerAssist != 0);
    displayHumanNames.SetValidated(record.nameDisplay >= 1);
    displayAINames.SetValidated(record.nameDisplay >= 2);
}

void BikeGameData::SetRiderName(std::string_view name, bool whole)
{
    fullName.Set(std::string(name)); // a copy, since the name may be the one that the block holds
    showsFullName = whole;
}

const char* BikeGameData::ShortName() const
{
    const char* name = fullName.Text();
    if (showsFullName)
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

BikeSetup BikeGameData::GetSetup() const
{
    const auto level = [](float offset) { return BikeSetup::middleLevel + int(std::lround(offset * 5)); };

    BikeSetup setup;
    setup.frontTyre = int(std::lround(tyresFront)) + 1;
    setup.rearTyre = int(std::lround(tyresRear)) + 1;
    setup.frontSuspension = level(suspensionFront);
    setup.rearSuspension = level(suspensionRear);
    setup.rakeTrail = level(rakeTrail);
    std::copy(std::begin(gearRatios), std::end(gearRatios), setup.gearRatios.begin());
    setup.gearRatioMultiplier = gearRatioMultiplier;
    return setup;
}

void BikeGameData::ResolveBikeModel()
{
    if (*bikeModel.Text())
        bikeModelIndex = FindBikeModel(bikeModel);
}

void BikeGameData::SetModel(int index)
{
    const BikeModelData* const model = GetBikeModel(index);
    bikeModelIndex = model ? index : 0;
    bikeModel.Set(model ? model->key.Text() : "");
}

std::string BikeGameData::FindModel() const
{
    if (customBike)
    {
        const BikeLiveryData& livery = bikeLiveries[size_t(FindLivery())];
        return ClassOfModel(int(livery.model)).folder + std::string("custom/") + std::string(livery.bikeMesh);
    }
    const std::string name(meshName);
    const BuiltInRiderData* rider = GetBuiltInRider(0);
    for (int i = 0; i < BuiltInRiderCount(); ++i)
        if (const BuiltInRiderData* const other = GetBuiltInRider(i);
            other && name == std::string(other->bikeMesh))
            rider = other;
    return ClassOfModel(rider->GetBikeModel()).folder + std::string("bikes/") + std::string(rider->bikeMesh);
}

int BikeGameData::FindLivery() const
{
    const std::string name(meshName);
    for (int i = 0; i < bikeLiveryCount; ++i)
        if (const BikeLiveryData& livery = bikeLiveries[size_t(i)];
            livery.key.IsSet() && name == std::string(livery.bikeMesh))
            return i;
    return 0;
}

void BikeGameData::ResetTransientFields()
{
    ghosted.SetValidated(false);
    backBrakePowerslide.SetValidated(false);
    rider = nullptr;
}

void BikeGameData::CopyFrom(const BikeGameData& other)
{
    PackedBike packed = PackBikeGameData(other);
    packed.type = uint8_t(BikeType(type));
    packed.playerNumber = playerNumber;
    UnpackGameDataBlock(*this, packed);
    SetRiderName(other.fullName.Text(), other.showsFullName); // which may be longer than what is stored
    backBrakePowerslide.SetValidated(other.backBrakePowerslide);
}

void BikeGameData::ApplyPlayerSetup(const PlayerProfile& player, bool keepCamera)
{
    const ProfileRecord& record = player.record;
    playerNumber.SetClamped(player.pad);
    manualGears.SetValidated(record.manualGears == 1);
    type.SetValidated(BikeType::Human);
    ClampSetup(player.setup);
    powerslideSensitivity.SetClamped(record.powerslideSensitivity);

    PlayerGameData& block = playerGameData[size_t(player.pad)];
    block.TakeOptions(record);
    if (!keepCamera)
    {
        block.cameraType.SetClamped(record.camera);
        block.bestLap.SetClamped(record.bestTimes[0][raceSetup.track].time);
    }
}
