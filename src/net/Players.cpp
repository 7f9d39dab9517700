#include "net/Players.h"

#include "core/Strings.h"
#include "core/Texts.h"
#include "gamedata/CareerSettings.h"
#include "gamedata/Liveries.h"
#include "gamedata/PlayerProfile.h"
#include "gamedata/StoredValues.h"
#include "gamedata/TextIds.h"

#include <algorithm>

// Rider and bike

void NetRiderChoice::Write(OutputPacket& packet) const
{
    packet.Put(rider);
    packet.Put(livery);
    packet.Put(upgrades);
    for (const int8_t value : {number, country, bikeModel, championship})
        packet.Put(value);
    if (rider == ownRider)
        packet.Put(appearance);
    packet.Put(setup);
}

static void Check(PackedBikeSetup& setup)
{
    for (float& ratio : setup.gearRatios)
        KeepInRange(ratio, -1.0f, 5.0f, -1.0f);
    KeepInRange(setup.gearRatioMultiplier, -1.0f, 50.0f, -1.0f);
}

void NetRiderChoice::Read(InputPacket& message)
{
    rider = message.Get<int8_t>();
    livery = message.Get<int8_t>();
    upgrades = message.Get<std::array<int8_t, 5>>();
    for (int8_t* value : {&number, &country, &bikeModel, &championship})
        *value = message.Get<int8_t>();
    appearance = rider == ownRider ? message.Get<RiderAppearance>() : RiderAppearance();
    setup = message.Get<PackedBikeSetup>();

    KeepInRange(rider, -1, builtInRiderCount - 1, 0);
    KeepInRange(livery, -1, bikeLiveryCount - 1, -1);
    for (int8_t& level : upgrades)
        KeepInRange(level, 0, maxUpgradeLevel, 0);
    KeepInRange(number, 0, 99, 0);
    KeepInRange(country, 0, countryCount - 1, 0);
    KeepInRange(bikeModel, 0, bikeModelCount - 1, 0);
    KeepInRange(championship, 0, championshipCount - 1, 0);
    Check(setup);
}

static void RemoveTexts(RiderAppearance& appearance)
{
    for (auto* layers : {&appearance.bikeLogos, &appearance.riderFrontLogos, &appearance.riderBackLogos,
                         &appearance.riderEmblem})
        for (LogoLayer& layer : *layers)
            layer.SetText({});
}

NetRiderChoice BuildRiderChoice(PlayerProfile& profile, int championship)
{
    NetRiderChoice choice;
    choice.setup = PackBikeSetup(profile.setup);
    const RiderChoice chosen = profile.ChoiceForClass(championship);
    if (!chosen.rider)
        return choice;
    if (!chosen.rider->IsCustom())
    {
        choice.rider = int8_t(chosen.rider->GetRiderKey());
        return choice;
    }
    choice.rider = NetRiderChoice::ownRider;
    choice.livery = int8_t(chosen.livery);
    if (chosen.garageEntry)
        std::ranges::copy(chosen.garageEntry->levels, choice.upgrades.begin());
    choice.number = int8_t(chosen.rider->GetNumber());
    choice.country = int8_t(chosen.rider->GetCountry());
    choice.bikeModel = int8_t(std::max(chosen.rider->GetBikeModel(), 0));
    choice.championship = int8_t(championship);
    choice.appearance = profile.rider.Appearance();
    RemoveTexts(choice.appearance);
    return choice;
}

// Players

std::string NetPlayer::DisplayName() const
{
    if (number < 0)
        return name;
    return name + " (" + LookupText(textGuest) + (number > 0 ? std::to_string(number) : "") + ")";
}

/// A name as it is written in a peer's description.
struct NameRecord
{
    char name[100] = {};
};

void NetPlayer::WriteRecord(OutputPacket& packet) const
{
    NameRecord record;
    CopyText(record.name, name);
    packet.Put(record);
    packet.Put(int8_t(number));
    packet.Put(key);
    packet.Put(uint8_t(notRacing));
    packet.Put(uint8_t(colour));
    packet.Put(rating);
}

void NetPlayer::ReadRecord(InputPacket& message)
{
    const auto record = message.Get<NameRecord>();
    name = CleanText({record.name, sizeof record.name}, sizeof record.name - 1);
    number = message.Get<int8_t>();
    key = message.Get<std::array<uint32_t, 2>>();
    notRacing = message.Get<uint8_t>() != 0;
    colour = std::min(int(message.Get<uint8_t>()), chatColourCount - 1);
    rating = CheckRating(message.Get<float>());
}

float CheckRating(float rating)
{
    static const CareerSettings::Elo& elo = careerSettings.elo;
    return rating >= 0 && rating <= elo.range ? rating : -1; // -1 for NaN as well
}

Colour GetChatColour(int colour)
{
    static constexpr Colour colours[chatColourCount] = {
        {64, 64, 64},    {255, 0, 0},     {0, 255, 0},     {0, 0, 255},     {255, 255, 0},
        {255, 0, 255},   {0, 255, 255},   {255, 128, 0},   {128, 255, 0},   {128, 0, 255},
        {255, 0, 128},   {0, 255, 128},   {0, 128, 255},   {255, 128, 128}, {128, 255, 128},
        {128, 128, 255}, {255, 255, 128}, {255, 128, 255}, {128, 255, 255}, {255, 255, 255}};
    return colours[std::clamp(colour, 0, chatColourCount - 1)];
}

std::string CleanText(std::string_view text, size_t maxBytes)
{
    const std::string whole(text.substr(0, text.find('\0')));
    std::string clean;
    const char* next = whole.c_str();
    while (const int32_t code = Utf8Next(next))
    {
        const bool isControl = code < ' ' || (code >= 0x7F && code < 0xA0);
        const bool isIcon = code >= 0x700 && code < 0x780; // of a key (ui/Sprites.h)
        char encoded[8];
        clean.append(encoded, size_t(Utf8Encode(isControl || isIcon ? ' ' : code, encoded)));
    }
    return std::string(TruncateText(clean, maxBytes));
}
