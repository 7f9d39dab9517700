#include "PictureTest.h"

#include "app/LoadingState.h"
#include "core/Cheats.h"
#include "core/Heap.h"
#include "files/Channels.h"
#include "gamedata/RaceSetup.h"
#include "net/NetGame.h"
#include "platform/Clock.h"
#include "sound/Sound.h"
#include "ui/Font.h"

class LoadingStateTest : public PictureTest
{
protected:
    LoadingStateTest()
    {
        LoadFont("fonts/eurostile_bold_26pt"); // a slow load says what it does
        InstallLoadingState();
        BeginHeapScope(GetGlobalHeap());
        loads = 0;
    }
    ~LoadingStateTest() override
    {
        EndHeapScope(GetGlobalHeap());
        CurrentUpdate = CurrentDraw = LastUpdatedDraw = nullptr;
        SetGameStateFlags(0);
    }

    static void UpdateMode() {}
    static void DrawMode() {}

    static void Step()
    {
        LastUpdatedDraw = CurrentDraw;
        CurrentUpdate();
        BeginRenderFrame(false);
    }
    static int StepsToMode()
    {
        int steps = 0;
        for (; CurrentUpdate != UpdateMode && steps < 100; ++steps)
            Step();
        return steps;
    }

    /// Loads of half a second each, until one has enough pictures: a busy machine may have no time for them.
    static void ReadFiles(int enough)
    {
        framesOfLoad = 0;
        for (int tries = 0; tries < 40 && framesOfLoad < enough; ++tries)
        {
            const int64_t begin = platform::Ticks();
            const int before = FrameCounter;
            while (platform::Ticks() - begin < platform::TicksPerSecond / 2)
                ReadWholeFile("scripts/tracks.English.lua");
            framesOfLoad = FrameCounter - before;
            secondsOfLoad = double(platform::Ticks() - begin) / platform::TicksPerSecond;
        }
    }

    static inline int loads, framesOfLoad;
    static inline double secondsOfLoad;
};

TEST_F(LoadingStateTest, LeadsToTheNextModeThroughTheDark)
{
    chosenCheats[Cheat::Toon] = true;
    renderCheats[Cheat::Toon] = true;
    soundFaders.music = 0; // as a race fades
    EnterLoadingState({[] { ++loads; }, UpdateMode, DrawMode, InRace});
    EXPECT_EQ(GetGameStateFlags(), uint32_t(InLoading | LoadingRace));
    EXPECT_FALSE(renderCheats[Cheat::Toon]) << "the loading screen is no cartoon";
    EXPECT_EQ(soundFaders.music, 1) << "the next mode would be silent";
    for (int i = 0; i < 11; ++i)
        Step();
    EXPECT_EQ(loads, 0) << "the screen fades in first";
    Step();
    EXPECT_EQ(loads, 1);
    EXPECT_EQ(StepsToMode(), 11);
    EXPECT_EQ(GetGameStateFlags(), uint32_t(InRace));
    EXPECT_TRUE(renderCheats[Cheat::Toon]);
    EXPECT_EQ(loads, 1);
    chosenCheats[Cheat::Toon] = false;
    ResetCheatFlags();

    EnterLoadingState({nullptr, UpdateMode, DrawMode, InFrontend});
    EXPECT_EQ(GetGameStateFlags(), uint32_t(InLoading));
    StepsToMode();
    EXPECT_EQ(GetGameStateFlags(), uint32_t(InFrontend));
}

TEST_F(LoadingStateTest, RefusesARaceWithoutARoad)
{
    raceMode = {[] { ++loads; }, UpdateMode, DrawMode, InRace};
    raceSetup.track = 5;
    EnterLoadingState(raceMode);
    EXPECT_EQ(GetGameStateFlags(), uint32_t(InLoading)) << "back to the menus";
    raceSetup.track = openTracks[0];
    EnterLoadingState(raceMode);
    EXPECT_EQ(GetGameStateFlags(), uint32_t(InLoading | LoadingRace));
    raceMode = {};
}

TEST_F(LoadingStateTest, MovesWhileFilesAreRead)
{
    HostSession(Session::Kind::SplitScreen, 0);
    session->Say("Loading");
    EnterLoadingState({[] { ReadFiles(6); }, UpdateMode, DrawMode, InFrontend});
    StepsToMode();
    EXPECT_GE(session->LineAge(), 6) << "the others hear of us";
    LeaveSession();
    EXPECT_GE(framesOfLoad, 6);
    EXPECT_LE(framesOfLoad, secondsOfLoad * 60 + 2);
    EXPECT_EQ(FileReadHook, nullptr);

    static constexpr double drawing = 0.04; // seconds
    const auto loadWithSlowPictures = []
    {
        CurrentDraw = LastUpdatedDraw = []
        { platform::SleepUntil(platform::Ticks() + int64_t(drawing * platform::TicksPerSecond)); };
        ReadFiles(2);
    };
    EnterLoadingState({loadWithSlowPictures, UpdateMode, DrawMode, InFrontend});
    StepsToMode();
    EXPECT_GE(framesOfLoad, 2);
    EXPECT_LE(framesOfLoad * drawing, secondsOfLoad * 0.6) << "the load waits for pictures";
}
