#include "gamedata/UnlockableGoals.h"

#include "core/Format.h"
#include "gamedata/Liveries.h"
#include "gamedata/Profiles.h"
#include "gamedata/TextIds.h"

std::vector<UnlockableGoalData> unlockableGoals;

// Texts

static std::string Ordinal(int position)
{
    constexpr int ordinalCount = 20;
    return position < ordinalCount ? LookupText(textFirstOrdinal + position) : std::to_string(position + 1);
}

static std::string DescribeRequirement(UnlockableGoalData::Requirement requirement, int mark)
{
    constexpr int ticksPerMinute = 3600;
    switch (requirement)
    {
    case UnlockableGoalData::RacePosition:
        return mark == 0 ? LookupText(textGoalWinRace)
                         : FormatText("%(s)s", Ordinal(mark), LookupText(textGoalRacePosition));
    case UnlockableGoalData::LapTime:
        return FormatText("%(%d%05.2f)s", mark / ticksPerMinute, mark % ticksPerMinute / 60.0,
                          LookupText(textGoalLapTime));
    case UnlockableGoalData::ChampionshipPosition:
        return mark == UnlockableGoalData::anyPosition ? LookupText(textGoalCompleteChampionship)
               : mark == 0                             ? LookupText(textGoalWinChampionship)
                           : FormatText("%(s)s", Ordinal(mark), LookupText(textGoalChampionshipPosition));
    case UnlockableGoalData::ChampionshipPoints:
        return FormatText("%(d)s", mark, LookupText(textGoalPoints));
    case UnlockableGoalData::Seed:
        return FormatText("%(d)s", mark, LookupText(textGoalSeed));
    default:
        return {};
    }
}

std::string UnlockableGoalData::RewardName() const
{
    switch (reward)
    {
    case Track:
    case TrackInGroup1:
    case TrackInGroup2:
    case TrackInGroup3:
        return IsTrack(rewardParameter) ? tracks[rewardParameter].name.Text() : "";
    case Rider:
    {
        const BuiltInRiderData* rider = GetBuiltInRider(rewardParameter);
        return rider ? rider->GetName() : "";
    }
    case Extra:
        return UnlockableKindName(rewardParameter);
    case SingleItem:
        return rewardParameter == 0 ? LookupText(textSingleItem) : "";
    case Difficulty:
        return rewardParameter >= 1 && rewardParameter <= 4
                   ? LookupText(textFirstDifficulty + rewardParameter - 1)
                   : "";
    case Video:
        return std::string("Unknown Video? ") + LookupText(textVideo);
    case Livery:
        return rewardParameter >= 0 && rewardParameter < bikeLiveryCount
                   ? bikeLiveries[rewardParameter].shortDesc.Text()
                   : "";
    default:
        return {};
    }
}

std::string UnlockableGoalData::Describe(bool withDetails) const
{
    std::string text = DescribeRequirement(requirement, requirementParameter);
    const auto append = [&](const char* detail, TextId pattern)
    { text = FormatText("%(%s%s)s", text, detail, LookupText(pattern)); };
    if (withDetails && IsTrack(track))
        append(tracks[track].name, textGoalAtTrack);
    if (withDetails && mode != GameMode::None)
        append(LookupText(textFirstGameMode + int(mode)), textGoalInMode);
    if (difficulty != AIDifficulty::Off)
        append(LookupText(textFirstDifficulty + int(difficulty) - 1), textGoalAtDifficulty);
    append(RewardName().c_str(), textGoalReward);
    return text;
}

std::string UnlockableGoalData::DescribeShort() const
{
    if (const BuiltInRiderData* rider = GetBuiltInRider(rewardParameter); reward == Rider && rider)
        return LookupText(ClassOfModel(rider->GetBikeModel()).riderName);
    if (reward == SingleItem && rewardParameter == 0)
        return LookupText(textSingleItemShort);
    return reward == Video ? "Unknown Video?" : RewardName();
}

std::string UnlockableGoalData::DescribeUnlock(const PlayerProfile& player) const
{
    if (reward == NoReward)
        return {};
    if (ActivePlayers().size() > 1)
        return FormatText("%(%s%s)s", player.record.name, RewardName(), LookupText(textPlayerUnlocked));
    return FormatText("%(s)s", RewardName(), LookupText(textUnlocked));
}

// Bits

/// The bit that says that a reward was earned; -1 when it needs none.
static int UnlockBit(UnlockableGoalData::Reward reward, int parameter)
{
    switch (reward)
    {
    case UnlockableGoalData::Track:
    case UnlockableGoalData::TrackInGroup1:
    case UnlockableGoalData::TrackInGroup2:
    case UnlockableGoalData::TrackInGroup3:
        return RaceResultUnlockBit(reward - UnlockableGoalData::Track, parameter);
    case UnlockableGoalData::Rider:
        return firstRiderUnlockBit + parameter;
    case UnlockableGoalData::Extra:
        return firstExtraUnlockBit + parameter;
    case UnlockableGoalData::SingleItem:
        return firstSingleUnlockBit + parameter;
    case UnlockableGoalData::Difficulty:
        return parameter == int(AIDifficulty::Legend) ? legendUnlockBit : -1;
    case UnlockableGoalData::Video:
        return firstVideoUnlockBit + parameter;
    case UnlockableGoalData::Livery:
        return firstLiveryUnlockBit + parameter;
    default:
        return -1;
    }
}

bool UnlockableGoalData::IsMet(const PlayerProfile& player) const
{
    const UnlockBits& bits = player.record.unlockBits;
    const int bit = UnlockBit(reward, rewardParameter);
    if (reward == Rider)
        return unlockSettings.everything || IsReservedRiderIndex(rewardParameter);
    if (reward == Livery)
        return IsLiveryUnlocked(bits, rewardParameter);
    return bit >= 0 ? IsUnlocked(bits, bit) : reward == Difficulty;
}

void UnlockableGoalData::Grant(PlayerProfile& player) const
{
    // A track that is earned for one group of modes can be ridden in the first as well.
    if (reward >= TrackInGroup1 && reward <= TrackInGroup3)
        Unlock(player.record.unlockBits, RaceResultUnlockBit(0, rewardParameter));
    Unlock(player.record.unlockBits, UnlockBit(reward, rewardParameter));
}

int UnlockableGoalData::GetTrack() const
{
    return reward >= Track && reward <= TrackInGroup3 ? rewardParameter : -1;
}

// Requirements

bool UnlockableGoalData::IsAchieved(const PlayerProfile& player) const
{
    const PlayerProfile::LastRace& race = player.lastRace;
    const CareerRecord& career = player.record.career.Current();
    const bool hardEnough = race.difficulty >= difficulty;
    switch (requirement)
    {
    case RacePosition:
        return (race.mode == GameMode::QuickRace || race.mode == GameMode::GPRace) &&
               (track == -1 || race.track == track) && (mode == GameMode::None || race.mode == mode) &&
               hardEnough && race.position >= 0 && race.position <= requirementParameter;
    case LapTime:
    {
        const int time = IsTrack(track) ? player.record.bestTimes[0][track].time : -1;
        return time > 0 && time <= requirementParameter;
    }
    case ChampionshipPosition:
    {
        const int position = career.StandingsPosition(careerEventCount - 1, player.rider);
        return hardEnough && position >= 0 && position <= requirementParameter;
    }
    case ChampionshipPoints:
    {
        int points = 0;
        for (int event = 0; event < careerEventCount; ++event)
            points = std::max(points, career.StandingsPoints(event, player.rider));
        return hardEnough && points >= requirementParameter;
    }
    case Seed:
        return int(RatingToSeed(player.record.career.rating)) <= requirementParameter;
    default:
        return false;
    }
}

bool UnlockableGoalData::IsApplicable(const PlayerProfile& player, int onTrack, GameMode inMode,
                                      AIDifficulty atDifficulty, bool withFlag) const
{
    if (IsMet(player) || (inMode == GameMode::TimeTrial && requirement == RacePosition))
        return false;
    return (track == -1 || track == onTrack) && (mode == GameMode::None || mode == inMode) &&
           (difficulty == AIDifficulty::Off || difficulty == atDifficulty) && flag == withFlag;
}
