#include "gamedata/RiderAppearance.h"

#include "gamedata/StoredValues.h"

#include <algorithm>

std::string LogoLayer::GetText() const
{
    return {text, std::find(std::begin(text), std::end(text), '\0')};
}

void LogoLayer::SetText(std::string_view newText)
{
    std::fill(std::begin(text), std::end(text), '\0');
    newText.copy(text, sizeof text);
}

void RiderAppearance::Check()
{
    // The tables that the numbers point into are never larger.
    KeepInRange(riderStyle, 0, 31, 0);
    KeepInRange(helmet, 0, 15, 0);
    KeepInRange(bikeStyle, 0, 8, 0);
    for (auto* layers : {&bikeLogos, &riderFrontLogos, &riderBackLogos, &riderEmblem})
        for (LogoLayer& layer : *layers)
        {
            KeepInRange(layer.picture, 0, 63, 0);
            if ((layer.kind & LogoLayer::KindMask) > LogoLayer::Emblem)
                layer.kind = LogoLayer::Empty;
        }
}
