#pragma once
// What a bike makes heard besides its engine: wind, tyres, scrapes and blows. Speeds are metres a tick, as in the settings.

#include "view/sounds/SoundLoop.h"

class RaceBike;
struct Camera;

class BikeNoises
{
public:
    /// Once a tick. Only from the bike that the viewer follows wind and road are heard.
    void Update(const RaceBike& bike, const Camera& viewer, SoundChannel& channel);

    /// The bike is elsewhere at once.
    void End();

private:
    void UpdateWind(const RaceBike& bike, const Camera& viewer, SoundChannel& channel);
    void UpdateRumble(const RaceBike& bike, SoundChannel& channel);
    void UpdateSkid(const RaceBike& bike, SoundChannel& channel);
    void UpdateScrape(const RaceBike& bike, SoundChannel& channel);

    SoundLoop wind, rumble, skid, scrape;
    Sample scraped = Sample::None;
};
