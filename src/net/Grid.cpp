#include "net/Grid.h"

#include "core/Random.h"
#include "gamedata/RaceResults.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/Riders.h"

#include <algorithm>
#include <utility>

/// Stays the same from race to race.
static int IdentityOf(const NetRider& rider)
{
    return rider.isComputer ? -1 - rider.choice.rider : rider.player;
}

// The grid

/// Riders without a time are slower than all others, even those whom the leader has lapped.
static int32_t TimeOf(int32_t result)
{
    return result < 0 ? INT32_MAX : result;
}

/// The higher, the further in front.
static int64_t GridScore(int grid, int32_t lastResult, bool isTimed, uint32_t points)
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
        const int32_t score = isTimed ? -TimeOf(lastResult) : std::max(lastResult, 0);
        return grid == SessionOptions::LastResultReversed ? -score : score;
    }
}

void Grid::OrderRiders(const std::vector<NetRider>& last)
{
    std::vector<std::pair<int64_t, NetRider>> scored;
    for (const NetRider& rider : session.riders)
    {
        const auto before = std::ranges::find(last, IdentityOf(rider), IdentityOf);
        const NetPlayer* const player = session.FindPlayer(rider.player);
        scored.emplace_back(GridScore(session.options.grid, before == last.end() ? -1 : before->result,
                                      isTimed, player ? player->points : 0),
                            rider);
    }
    std::ranges::stable_sort(scored, std::greater(), &std::pair<int64_t, NetRider>::first);
    std::ranges::transform(scored, session.riders.begin(), &std::pair<int64_t, NetRider>::second);
}

static void AddComputerRiders(SessionData& session)
{
    const int places = std::min(session.CountPlayers() + session.CountFreePlaces(), maxRiders);
    for (const BuiltInRiderData* const data : ListRidersOfClass(session.championship))
    {
        const auto isRidden = [&](const NetRider& rider) { return rider.choice.rider == data->index; };
        if (int(session.riders.size()) >= places)
            return;
        if (std::ranges::any_of(session.riders, isRidden))
            continue;
        NetRider rider{.isComputer = true};
        rider.choice.rider = int8_t(data->index);
        session.riders.push_back(rider);
    }
}

void Grid::Fill()
{
    const std::vector<NetRider> last = std::exchange(session.riders, {});
    session.departed.clear();
    session.spectators.clear();
    session.selectedRider = 0;
    for (const auto& [peer, player] :
         session.CollectRoster(SessionData::WithSpectators | SessionData::WithOwn))
        if (session.selectedPeer != 0 && peer->id == session.selectedPeer)
            session.selectedRider = session.selectedPeer;
        else if (peer->spectates)
            session.spectators.push_back(peer->id);
        else
            session.riders.push_back({.player = player->id,
                                      .driver = player->id,
                                      .colour = player->colour,
                                      .choice = player->choice});
    isQualifying = session.IsQualifying();
    if (session.options.aiDifficulty != uint8_t(AIDifficulty::Off) && !isQualifying)
        AddComputerRiders(session);
    OrderRiders(last);
    isTimed = isQualifying || session.options.scoring == uint8_t(Scoring::Championship);
    AssignDrivers(true);
    session.scoresFrozen =
        session.options.qualifyingLeg && session.options.scoring != uint8_t(Scoring::Qualify);
}

// Drivers

void Grid::AssignDrivers(bool forced)
{
    constexpr int maxLoad = 42;
    if (forced)
        driversPending = true;
    else if (driversPending)
    {
        const PeerState state = session.here->state;
        const bool hasLeftGrid = session.declinedRace == session.raceId;
        // The others begin together; a machine that is still loading gets its share too.
        if (hasLeftGrid ? !session.FindMissingRiders().empty()
                        : state < PeerState::Rides || state > PeerState::Monitor)
            return;
        driversPending = false;
    }
    struct Candidate
    {
        uint16_t id;
        int load;
    };
    std::vector<Candidate> candidates;
    for (const auto& peer : session.peers)
    {
        const bool rides = session.Rides(*peer);
        const bool watches = std::ranges::find(session.spectators, peer->id) != session.spectators.end();
        if (peer->id != session.selectedRider && (rides || watches) &&
            (forced ? peer->IsThere() : IsRacing(peer->state)))
            candidates.push_back({peer->id, forced && rides ? peer->playerCount : 0});
    }
    const auto find = [&](uint16_t id) { return std::ranges::find(candidates, id & ~3, &Candidate::id); };

    std::vector<NetRider*> driverless;
    for (NetRider& rider : session.riders)
        if (rider.player != 0 && find(rider.player) != candidates.end())
            rider.driver = rider.player;
        else if (const auto driver = find(rider.driver);
                 !forced && rider.driver && driver != candidates.end())
            ++driver->load;
        else if (!forced || rider.isComputer)
            driverless.push_back(&rider);
    for (NetRider* const rider : driverless)
    {
        const auto idlest = std::ranges::min_element(candidates, {}, &Candidate::load);
        if (isQualifying)
            rider->driver = 0;
        else if (idlest != candidates.end() && idlest->load < maxLoad)
        {
            rider->driver = idlest->id;
            ++idlest->load;
        }
    }
}

// Results

void Grid::Update()
{
    using Driver = RaceLink::Driver;
    RaceLink& race = *session.race;
    for (size_t i = 0; i < session.riders.size(); ++i)
    {
        NetRider& rider = session.riders[i];
        // Nobody qualifies for a player who comes late: the bike is his at once.
        const bool isHere =
            rider.IsDrivenBy(*session.here) || (rider.driver == 0 && rider.IsRiddenAt(*session.here));
        const bool isPlayer = rider.player != 0 && (rider.driver == rider.player || rider.driver == 0);
        const NetPeer* const peer = session.PeerOfPlayer(rider.player);
        const bool hasLeft = rider.player != 0 && (!peer || peer->state == PeerState::Gone);
        if (isPlayer)
            race.SetDriver(int(i), isHere ? Driver::PlayerHere : Driver::PlayerElsewhere, hasLeft);
        else
            race.SetDriver(int(i), isHere ? Driver::ComputerHere : Driver::ComputerElsewhere, hasLeft);

        const int32_t result = isHere ? race.Result(int(i)) : -1;
        if (session.hosting)
            TakeResult(rider, result);
        else if (result >= 0)
            rider.result = result;
        race.TakeResult(int(i), rider.result);
    }
}

void Grid::TakeResult(NetRider& rider, int32_t result)
{
    if (result < 0 || rider.result == result)
        return;
    rider.result = result;
    if (!session.scoresFrozen)
        AwardPoints();
}

void Grid::ForgetResults()
{
    for (NetRider& rider : session.riders)
        rider.result = -1;
    AwardPoints();
}

/// Takes back the points that this race has given, and gives them again.
void Grid::AwardPoints()
{
    std::vector<NetRider*> order;
    for (NetRider& rider : session.riders)
        order.push_back(&rider);
    std::ranges::stable_sort(order, {}, [](const NetRider* rider) { return TimeOf(rider->result); });
    for (size_t rank = 0; rank < order.size(); ++rank)
    {
        NetRider& rider = *order[rank];
        const uint32_t before = rider.points;
        const int32_t result = std::max(rider.result, 0);
        rider.points = uint32_t(!isTimed           ? result
                                : rider.result < 0 ? 0
                                                   : PointsForPosition(session.championship, int(rank)));
        if (NetPlayer* const player = session.FindPlayer(rider.player))
            player->points += rider.points - before;
    }
}
