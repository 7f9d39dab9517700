// Who starts in a race of a session, whose machine drives each bike, and who has won what.

#include "core/Random.h"
#include "gamedata/RaceResults.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/Riders.h"
#include "net/Session.h"

#include <algorithm>
#include <utility>

constexpr int32_t slowest = 151200; ///< ticks; who has no time is as slow

/// The same in the next race.
static int IdentityOf(const NetRider& rider)
{
    return rider.isComputer ? -1 - rider.choice.rider : rider.player;
}

bool Session::Rides(const NetPeer& peer) const
{
    return std::ranges::any_of(riders, [&](const NetRider& rider)
                               { return rider.player != 0 && (rider.player & ~3) == peer.id; });
}

bool Session::IsQualifying() const
{
    return options.qualifyingLeg || options.scoring == uint8_t(Scoring::Qualify);
}

// The grid

/// The higher, the further in front.
static int64_t GridScore(int grid, int64_t lastResult, bool hasResult, uint32_t points, bool fastIsFirst)
{
    switch (grid)
    {
    case SessionOptions::RandomGrid:
        return NextRandom(globalRandomState);
    case SessionOptions::Points:
        return points;
    case SessionOptions::PointsReversed:
        return -int64_t(points);
    default:
    {
        const int64_t score = !hasResult ? 0 : fastIsFirst ? slowest - lastResult : lastResult;
        return grid == SessionOptions::LastResultReversed ? -score : score;
    }
    }
}

void Session::OrderGrid(const std::vector<NetRider>& last, bool fastIsFirst)
{
    std::vector<std::pair<int64_t, NetRider>> scored;
    for (const NetRider& rider : riders)
    {
        const auto before = std::ranges::find(last, IdentityOf(rider), IdentityOf);
        const bool hasResult = before != last.end() && before->result >= 0;
        const NetPlayer* const player = FindPlayer(rider.player);
        scored.emplace_back(GridScore(options.grid, hasResult ? before->result : 0, hasResult,
                                      player ? player->points : 0, fastIsFirst),
                            rider);
    }
    std::ranges::stable_sort(scored, std::greater(), &std::pair<int64_t, NetRider>::first);
    std::ranges::transform(scored, riders.begin(), &std::pair<int64_t, NetRider>::second);
}

void Session::AddComputerRiders()
{
    const int places = std::min(CountPlayers() + CountFreePlaces(), mostRiders);
    for (const BuiltInRiderData* const data : ListRidersOfClass(championship))
    {
        const auto isRidden = [&](const NetRider& rider) { return rider.choice.rider == data->index; };
        if (int(riders.size()) >= places)
            return;
        if (std::ranges::any_of(riders, isRidden))
            continue;
        NetRider rider{.isComputer = true};
        rider.choice.rider = int8_t(data->index);
        riders.push_back(rider);
    }
}

std::vector<const NetPeer*> Session::FindMissingRiders() const
{
    std::vector<const NetPeer*> missing;
    for (const auto& peer : peers)
        if (peer.get() != here && peer->IsThere() && !IsRacing(peer->state) && Rides(*peer))
            missing.push_back(peer.get());
    return missing;
}

void Session::StartRace()
{
    if (!active || !hosting)
        return;
    const std::vector<NetRider> last = std::exchange(riders, {});
    departed.clear();
    spectators.clear();
    selectedRider = 0;
    for (const auto& [peer, player] : CollectRoster(WithSpectators | WithOwn))
        if (selectedPeer != 0 && peer->id == selectedPeer)
            selectedRider = selectedPeer;
        else if (peer->spectates)
            spectators.push_back(peer->id);
        else
            riders.push_back({.player = player->id,
                              .driver = player->id,
                              .colour = player->colour,
                              .choice = player->choice});
    if (options.aiDifficulty != uint8_t(AIDifficulty::Off) && !IsQualifying())
        AddComputerRiders();
    OrderGrid(last,
              lastScoring == uint8_t(Scoring::Championship) || lastScoring == uint8_t(Scoring::Qualify));
    lastScoring = IsQualifying() ? uint8_t(Scoring::Qualify) : options.scoring;
    AssignDrivers(true);
    ++raceId;
    raceSettingsVersion = versions[1];
    scoresFrozen = false;
}

void Session::AdvanceSeries()
{
    if (!hosting)
        return;
    const bool hasLegs =
        options.grid == SessionOptions::Qualified && options.scoring != uint8_t(Scoring::Qualify);
    if (hasLegs && std::exchange(options.qualifyingLeg, !options.qualifyingLeg))
        return; // its race comes next
    if (++options.raceNumber >= options.raceCount)
        options.Prepare(championship == 0 ? GameType::GP : GameType::Extreme);
}

// Drivers

/// `forced`: for a new race. Else for the bikes of those who have left.
void Session::AssignDrivers(bool forced)
{
    constexpr int mostLoad = 42;
    if (forced)
        driversPending = true;
    else if (driversPending)
    {
        if (here->state < PeerState::Rides || here->state > PeerState::Monitor)
            return;
        driversPending = false;
    }
    struct Candidate
    {
        uint16_t id;
        int load;
    };
    std::vector<Candidate> candidates;
    for (const auto& peer : peers)
    {
        const bool rides = Rides(*peer);
        const bool watches = std::ranges::find(spectators, peer->id) != spectators.end();
        if (peer->id != selectedRider && (rides || watches) &&
            (forced ? peer->IsThere() : IsRacing(peer->state)))
            candidates.push_back({peer->id, forced && rides ? peer->playerCount : 0});
    }
    const auto find = [&](uint16_t id) { return std::ranges::find(candidates, id & ~3, &Candidate::id); };

    std::vector<NetRider*> needy;
    for (NetRider& rider : riders)
        if (rider.player != 0 && find(rider.player) != candidates.end())
            rider.driver = rider.player;
        else if (const auto driver = find(rider.driver);
                 !forced && rider.driver && driver != candidates.end())
            ++driver->load;
        else if (!forced || rider.isComputer)
            needy.push_back(&rider);
    for (NetRider* const rider : needy)
    {
        const auto idlest = std::ranges::min_element(candidates, {}, &Candidate::load);
        if (IsQualifying())
            rider->driver = 0;
        else if (idlest != candidates.end() && idlest->load < mostLoad)
        {
            rider->driver = idlest->id;
            ++idlest->load;
        }
    }
}

// Results

void Session::UpdateOwnResults()
{
    for (size_t i = 0; i < riders.size(); ++i)
    {
        NetRider& rider = riders[i];
        const NetPeer* const peer = PeerOfPlayer(rider.player);
        const bool isPlayer = rider.player != 0 && (rider.driver == rider.player || rider.driver == 0);
        const bool isHere = Drives(*here, rider);
        race->SetDriver(int(i),
                        isPlayer ? isHere ? RaceLink::Driver::PlayerHere : RaceLink::Driver::PlayerElsewhere
                        : isHere ? RaceLink::Driver::ComputerHere
                                 : RaceLink::Driver::ComputerElsewhere,
                        rider.player != 0 && (!peer || peer->state == PeerState::Gone));
        if (isHere)
            if (const int32_t result = race->Result(int(i)); result >= 0)
                hosting ? SetResult(rider, result, true) : void(rider.result = result);
        race->TakeResult(int(i), rider.result);
    }
}

/// On the host. What it knows itself is final.
void Session::SetResult(NetRider& rider, int32_t result, bool isOwn)
{
    if (result < 0 || rider.result == result || (rider.isFinal && !isOwn))
        return;
    rider.result = result;
    rider.isFinal = isOwn;
    if (!scoresFrozen)
        AwardPoints();
}

/// Takes back what this race has given and gives it anew.
void Session::AwardPoints()
{
    std::vector<NetRider*> order;
    for (NetRider& rider : riders)
        order.push_back(&rider);
    const bool byRank =
        lastScoring == uint8_t(Scoring::Championship) || lastScoring == uint8_t(Scoring::Qualify);
    std::ranges::stable_sort(
        order, {}, [](const NetRider* rider) { return rider->result < 0 ? INT32_MAX : rider->result; });
    for (size_t rank = 0; rank < order.size(); ++rank)
    {
        NetRider& rider = *order[rank];
        const uint32_t before = rider.points;
        const int32_t result = std::max(rider.result, 0);
        rider.points = uint32_t(!byRank            ? result
                                : rider.result < 0 ? 0
                                                   : PointsForPosition(championship, int(rank)));
        if (NetPlayer* const player = FindPlayer(rider.player))
            player->points += rider.points - before;
    }
}
