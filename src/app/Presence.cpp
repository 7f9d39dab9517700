#include "app/Presence.h"

#include "core/GameState.h"
#include "frontend/Multiplayer.h"
#include "hud/ResultsPage.h"
#include "net/Session.h"
#include "race/Race.h"

static PeerState InTheRace()
{
    if (race->start.step < StartStep::Lights)
        return PeerState::BeforeStart;
    if (IsQualifyingPageShown())
        return PeerState::Monitor;
    if (race->start.step >= StartStep::PlayersFinished)
        return PeerState::Finished;
    return race->handsOff ? PeerState::PageInRace : PeerState::Rides;
}

static PeerState InTheMenus()
{
    if (CurrentScreen(BlackLayer))
        return PeerState::EntersRace;
    return IsLobbyShown() ? PeerState::Lobby : PeerState::Menus;
}

PeerState CurrentPeerState()
{
    const uint32_t flags = GetGameStateFlags();
    if (flags & InRace && race)
        return InTheRace();
    if (flags & InFrontend)
        return InTheMenus();
    return flags & LoadingRace ? PeerState::EntersRace : PeerState::Loading;
}
