#pragma once
// What the players of a machine are doing right now, as a sign beside their names.

#include "net/SessionData.h"
#include "render/Texture.h"
#include "ui/Sprites.h"

class LobbyIcons
{
public:
    LobbyIcons();
    void Draw(const NetPeer& peer, const Point2& centre, float half, const Colour& tint = NeutralTint) const;

private:
    std::vector<std::unique_ptr<Texture>> icons;
};
