#include "view/bikes/LogoPictures.h"

#include "gamedata/Liveries.h"
#include "view/LoadTexture.h"

Texture* LogoPictures::Find(int logo)
{
    const auto logos = PixelLogos();
    if (logo < 0 || size_t(logo) >= logos.size())
        return nullptr;
    std::unique_ptr<Texture>& picture = pictures[logo];
    if (!picture)
        picture = LoadTexture("frontend/" + std::string(logos[size_t(logo)]->texture) + ".tex");
    return picture.get();
}
