#include "view/bikes/Rumble.h"

#include "VirtualPad.h"
#include "core/GameState.h"
#include "input/KeyRing.h"
#include "input/PlayerInput.h"
#include "platform/Window.h"
#include "race/RaceDay.h"

struct PadRumble : RaceDay
{
    ~PadRumble() override { playerGameData[0].rumble.SetClamped(2); }
};

TEST_F(PadRumble, TellsTheBrakesButLeavesAnIdlePadAlone)
{
    platform::OpenWindow("rumble");
    const VirtualPad unused; // lies on the table
    VirtualPad pad;
    OpenInput();
    for (platform::Event event; platform::PollEvent(event);)
        HandleInputEvent(event);
    PlayerInputs[0].AddDevice(platform::AttachedDevices().back().id);
    lastUsedDevice = platform::DeviceKind::Pad;
    StartRace(FindTrackByName("lemans_2004"), 1);
    bikeGameData[0].type = BikeType::Human;
    bikeGameData[0].playerNumber = 0;
    race.reset();
    race = std::make_unique<Race>(tracks[size_t(raceSetup.track)]);
    StepCounter = 0; // the brakes throb with it
    const auto ride = [&](int ticks, uint8_t brake = 0)
    {
        std::pair<int, int> hardest;
        for (; ticks > 0; --ticks)
        {
            PollInput();
            PlayerInputs[0].brake = brake;
            race->Advance();
            UpdateRumble();
            race->FinishTick();
            EXPECT_EQ(unused.motors, std::pair(0, 0));
            hardest = {std::max(hardest.first, pad.motors.first),
                       std::max(hardest.second, pad.motors.second)};
        }
        return hardest;
    };
    while (race->clock < 0)
        ride(1);
    ride(700); // the start is felt for ten seconds
    playerGameData[0].rumble.SetClamped(0);
    EXPECT_EQ(ride(30, 90), std::pair(0, 0)) << "he wants none";
    int weaker = 0;
    for (const int wanted : {2, 4, 7, 10})
    {
        playerGameData[0].rumble.SetClamped(wanted);
        EXPECT_EQ(ride(60), std::pair(0, 0)) << "nothing happens at " << wanted;
        const int felt = ride(30, 90).second;
        EXPECT_GT(felt, weaker + 2000) << wanted;
        weaker = felt;
        ride(120);
    }
    ride(30, 90);
    race->replay.isPlaying = true;
    EXPECT_EQ(ride(1), std::pair(0, 0)) << "he only watches";
}
