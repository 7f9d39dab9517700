#include "view/bikes/LogoPictures.h"

#include "files/Channels.h"
#include "gamedata/Liveries.h"

Texture* LogoPictures::Find(int logo)
{
    const auto logos = PixelLogos();
    if (logo < 0 || size_t(logo) >= logos.size())
        return nullptr;
    std::unique_ptr<Texture>& picture = pictures[logo];
    if (!picture)
    {
        Loader loader("frontend/" + std::string(logos[size_t(logo)]->texture) + ".tex");
        picture = std::make_unique<Texture>(loader, false);
    }
    return picture.get();
}
