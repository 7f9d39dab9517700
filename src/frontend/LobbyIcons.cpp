#include "frontend/LobbyIcons.h"

#include "files/Channels.h"

enum LobbyIcon
{
    InMenu,
    InRace,
    FinishedRace,
    Ready,
    Spectator,
    Commentator
};

static int IconOf(const NetPeer& peer)
{
    if (peer.lobbyMark != 0)
        return peer.lobbyMark == 3 ? Commentator : Spectator;
    switch (peer.state)
    {
    case PeerState::Lobby:
        return Ready;
    case PeerState::Menus:
    case PeerState::PageInRace:
        return InMenu;
    case PeerState::EntersRace:
    case PeerState::BeforeStart:
    case PeerState::Rides:
        return InRace;
    default:
        return FinishedRace;
    }
}

LobbyIcons::LobbyIcons()
{
    for (const char* const name :
         {"in_menu", "in_race", "finished_race", "ready", "spectator", "commentator"})
    {
        Loader file(std::string("frontend/lobbyicon_") + name + ".tex");
        icons.push_back(std::make_unique<Texture>(file, false));
    }
}

void LobbyIcons::Draw(const NetPeer& peer, const Point2& centre, float half, const Colour& tint) const
{
    DrawSpriteFull(icons[size_t(IconOf(peer))].get(),
                   {{centre.x - half, centre.y - half}, {centre.x + half, centre.y + half}}, tint);
}
