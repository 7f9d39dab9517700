#pragma once
// What is heard of a bike besides its engine: wind, tyres, scrapes and blows. Speeds are metres a tick, as in settings.

#include "view/sounds/SoundLoop.h"

class RaceBike;
struct Camera;

class BikeNoises
{
public:
    /// Once a tick. Wind and road are heard only from the bike that the viewer follows.
    void Update(const RaceBike& bike, const Camera& viewer, SoundChannel& channel);

    /// The bike has been put elsewhere.
    void End();

private:
    void UpdateWind(const RaceBike& bike, const Camera& viewer, SoundChannel& channel);
    void UpdateRumble(const RaceBike& bike, SoundChannel& channel);
    void UpdateSkid(const RaceBike& bike, SoundChannel& channel);
    void UpdateScrape(const RaceBike& bike, SoundChannel& channel);

    SoundLoop wind, rumble, skid, scrape;
    Sample scraped = Sample::None;
};
