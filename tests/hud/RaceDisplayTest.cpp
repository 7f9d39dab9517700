// What riders read stays in their own views, in every language and on every screen.

#include "ui/UiPictureTest.h"

#include "core/Format.h"
#include "core/Heap.h"
#include "core/Language.h"
#include "core/SettingsLines.h"
#include "files/DataFiles.h"
#include "gamedata/GameData.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "hud/Hud.h"
#include "hud/HudTexts.h"
#include "hud/Messages.h"
#include "hud/RaceDisplay.h"
#include "hud/ResultsPage.h"
#include "hud/RiderTable.h"
#include "net/NetGame.h"
#include "race/Race.h"
#include "ui/MenuScreen.h"
#include "view/cameras/Camera.h"

#include <algorithm>
#include <memory>
#include <set>

class RaceDisplayTest : public UiPictureTest
{
protected:
    RaceDisplayTest() { look::LoadPictures(); }
    ~RaceDisplayTest() override
    {
        ExecuteConfigLine("language = 9");
        LoadMessageFile("", 0);
    }

    static bool LiesIn(const Box2& ink, const Box2& view)
    {
        constexpr float edge = 0.002f; // a view ends within a pixel
        return ink.min.x >= view.min.x - edge && ink.max.x <= view.max.x + edge &&
               ink.min.y >= view.min.y - edge && ink.max.y <= view.max.y + edge;
    }
};

TEST_F(RaceDisplayTest, ReadingsStayInTheirView)
{
    RaceReadings most{.place = 20,
                      .riders = 20,
                      .lapTime = 60 * 600 - 1,
                      .bestLap = 60 * 600 - 1,
                      .timeLeft = 60 * 600 - 1,
                      .gear = 6,
                      .speed = 388,
                      .revs = 1,
                      .points = 12345,
                      .ahead = {"Francescantonio", 60 * 99},
                      .behind = {"van der Velde", 60 * 99},
                      .sectorGap = 60 * 59,
                      .showSectorGap = true};
    for (const bool wide : {false, true})
    {
        SetScreen(wide ? 854 : 640, 480, wide);
        for (const Language& language : AllLanguages())
        {
            ExecuteConfigLine(FormatText("language = %d", language.id).c_str());
            LoadMessageFile("", 0);
            most.lap = FormatText("%(%d%d)s", 50, 50, LookupText(textLapOf));
            const std::string fall =
                FormatText("%(%s)s", "Benedetta di Francescantonio", LookupText(textIsDown));
            for (int count = 1; count <= 4; ++count)
                for (const View& view : SplitScreen(count, wide))
                {
                    most.points =
                        count == 3 ? -1 : 12345; // quarters are as large for three players as for four
                    DrawUi([&] { DrawReadings(view, most); });
                    EXPECT_TRUE(LiesIn(Ink(), view.box)) << language.name << ", " << count << " views";
                    EXPECT_GT(Ink().Width(), view.box.Width() * (count > 2 ? 0.3f : 0.8f));
                    float end = 0;
                    DrawUi(
                        [&] {
                            end = DrawMessage(view, {look::SignWarning, fall, LookupText(textFastestLap)});
                        });
                    EXPECT_TRUE(LiesIn(Ink(), view.box))
                        << language.name << ", a message in " << count << " views";
                    DrawUi([&] { DrawStunt(view, {LookupText(textCleanSection), 12345}, end); });
                    EXPECT_TRUE(LiesIn(Ink(), {{view.box.min.x, end}, view.box.max}))
                        << language.name << ", a stunt in " << count << " views";
                }
        }
    }
}

TEST_F(RaceDisplayTest, EveryViewShowsLapTimesWhereBestLapsCount)
{
    for (int count = 1; count <= 4; ++count)
    {
        const View view = SplitScreen(count, false).back();
        const auto read = [&](int lapTime, int timeLeft)
        {
            DrawUi([&] { DrawReadings(view, {.lap = "Lap 2", .lapTime = lapTime, .timeLeft = timeLeft}); });
            return Pixels(0, 0, screenWidth, screenHeight);
        };
        const std::vector<uint32_t> before = read(60 * 10, 60 * 60);
        EXPECT_FALSE(read(60 * 20, 60 * 60) == before) << count << " views";
        EXPECT_FALSE(read(60 * 10, 60 * 50) == before) << count << " views, and the time that is left";
    }
}

TEST_F(RaceDisplayTest, AGearIsMarkedWhenTheNextOneIsDue)
{
    const auto read = [this](int gear, float revs)
    {
        DrawUi([&] { DrawReadings(SplitScreen(1, false)[0], {.gear = gear, .revs = revs}); });
        return Pixels(440, 420, 640, 480); // below the revs
    };
    for (const int gear : {5, 6})
        EXPECT_EQ(read(gear, 0.5f) == read(gear, 1), gear == 6) << gear;
}

TEST_F(RaceDisplayTest, PlacesOfPlayersStayOnTheirMap)
{
    const std::vector<Point2> corners{{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
    const Box2 frame{{0.41f, 0.315f}, {0.59f, 0.435f}};
    for (const float along : {0.0f, 0.25f, 0.5f, 0.75f})
    {
        std::vector<MapRider> riders(20, {along});
        for (size_t i = 16; i < riders.size(); ++i)
            riders[i].place = int(i) + 1;
        DrawUi([&] { DrawMap(corners, 0.375f, {0.5f, 0.375f}, 0.11f, riders); });
        EXPECT_TRUE(LiesIn(Ink(), frame)) << "together at " << along;
    }
}

TEST_F(RaceDisplayTest, OnlySeveralPlayersHaveNumbersOnAMap)
{
    const auto read = [this](const std::vector<MapRider>& riders)
    {
        DrawUi([&] { DrawMap({{-1, -1}, {1, -1}, {1, 1}}, 0, {0.5f, 0.375f}, 0.3f, riders); });
        return Pixels(0, 0, screenWidth, screenHeight);
    };
    EXPECT_TRUE(read({{0.2f}, {0.1f, 2}}) == read({{0.2f}, {0.1f, 3}}));
    EXPECT_FALSE(read({{0.2f, 1}, {0.1f, 2}}) == read({{0.2f, 1}, {0.1f, 3}}));
}

/// Three riders, the second of whom is watched.
class RivalsTest : public RaceDisplayTest
{
protected:
    RivalsTest()
    {
        LoadGameTables();
        InitScreens();
        ClearGrid();
        AddAIRacers(3, 0);
        BeginHeapScope(GetGlobalHeap());
        NewInScope<Race>(tracks[size_t(FindTrackByName("lemans_2004"))]);
        race->start.step = StartStep::Racing;
        race->clock = 60 * 300;
        cameras.resize(1);
        cameras[0].target = race->order[1];
        LoadRaceDisplay();
    }
    ~RivalsTest() override
    {
        cameras.clear();
        EndHeapScope(GetGlobalHeap());
        ClearGrid();
    }

    static RaceBike& GiveToPlayer(RaceBike& bike)
    {
        bike.entry.rider = BikeEntry::Rider::Human;
        bike.data.playerNumber = 0;
        return bike;
    }
    static void Swap()
    {
        std::swap(race->order[0], race->order[1]);
        race->order[0]->position = 0;
        race->order[1]->position = 1;
    }
    void Tick(int count = 1)
    {
        for (; count > 0; --count)
        {
            ++race->ticks;
            UpdateRaceDisplay();
            for (int step = 0; step < 10; ++step) // it fades in
                FadeRaceDisplay();
            DrawUi([] { DrawRaceDisplay(); });
        }
    }
    /// Messages stand above the road.
    std::vector<uint32_t> Message() const { return Pixels(220, 0, 420, 30); }
    static bool HasInk(const std::vector<uint32_t>& part)
    {
        return std::ranges::any_of(part, [](uint32_t pixel) { return pixel & 0x808080; });
    }
    bool IsTold() const { return HasInk(Message()); }
    /// Letters are white, and so are the plates of what matters most to a player.
    static auto CountWhite(const std::vector<uint32_t>& part)
    {
        return std::ranges::count_if(part, [](uint32_t pixel) { return (pixel & 0xFF) > 200; });
    }
    /// Where place and rivals stand, a tick later.
    std::vector<uint32_t> Read()
    {
        Tick();
        return Pixels(0, 0, 200, 160);
    }
    /// Whether a sign at the top is red, between two columns.
    bool IsRed(int left, int right) const
    {
        return std::ranges::any_of(Pixels(left, 0, right, 40), [](uint32_t pixel)
                                   { return (pixel >> 16 & 255) > 2 * (pixel >> 8 & 255) + 40; });
    }
    /// What a page with a table of riders shows.
    std::vector<uint32_t> Read(const std::shared_ptr<Screen>& page)
    {
        DrawUi([&] { page->Draw(0, false); });
        return Pixels(0, 0, screenWidth, screenHeight);
    }
};

TEST_F(RivalsTest, RidersSideBySideCanBeRead)
{
    int changes = 0;
    std::vector<uint32_t> before = Read();
    for (int tick = 0; tick < 60; ++tick)
    {
        Swap();
        const std::vector<uint32_t> now = Read();
        changes += now != before;
        before = now;
    }
    EXPECT_GE(changes, 1);
    EXPECT_LE(changes, 4);
}

TEST_F(RivalsTest, ASignTellsWhoHasGainedAPlace)
{
    Tick(15);
    for (const bool gains : {true, false})
    {
        Swap();
        Tick(15);
        EXPECT_EQ(IsRed(0, 200), gains);
    }
}

TEST_F(RivalsTest, OnlyACockpitHasInstrumentsOfItsOwn)
{
    for (const int mode : {CameraChase, CameraCockpit})
    {
        cameras[0].mode = mode;
        Tick();
        EXPECT_EQ(HasInk(Pixels(440, 400, 640, 480)), mode == CameraChase);
    }
}

TEST_F(RivalsTest, TheRaceBeginsWhenAllFiveLampsGoOut)
{
    race->start.step = StartStep::Lights;
    for (const auto& [clock, lit] : {std::pair(-600, 0), std::pair(-1, 5), std::pair(0, 0)})
    {
        race->clock = clock;
        Tick();
        int lamps = 0;
        for (int x = 0; x + 1 < screenWidth; ++x)
            lamps += !IsRed(x, x + 1) && IsRed(x + 1, x + 2);
        EXPECT_EQ(lamps, lit) << clock;
    }
}

TEST_F(RivalsTest, EachHalfHasAMapOfItsOwnRider)
{
    cameras.resize(2);
    cameras[1].viewIndex = 1;
    race->order[2]->cursor.place = 0x8000; // half a lap away
    const auto read = [this](size_t rider)
    {
        cameras[1].target = race->order[rider];
        Tick();
        return Pixels(0, 380, 120, 480);
    };
    EXPECT_FALSE(read(0) == read(2));
}

TEST_F(RivalsTest, AMomentaryPassIsNotAnnounced)
{
    Tick(100);
    for (int tick = 0; tick < 100; ++tick)
    {
        if (tick % 20 == 0)
            Swap();
        Tick();
        ASSERT_FALSE(IsTold()) << tick;
    }
    Tick(100);
    EXPECT_TRUE(IsTold());
}

TEST_F(RivalsTest, MessagesTakeTurnsAndWarningsEnd)
{
    for (const char* const text : {"one", "two"})
        ShowRaceMessage({look::SignFlag, text});
    Tick(200);
    EXPECT_TRUE(IsTold()) << "the second one";
    Tick(200);
    ASSERT_FALSE(IsTold());

    RaceBike& own = *race->order[1];
    own.entry.rider = BikeEntry::Rider::Human;
    own.ridesBackwards = true;
    Tick(40);
    EXPECT_TRUE(IsTold());
    own.ridesBackwards = false;
    Tick();
    EXPECT_FALSE(IsTold());
}

/// What is said to the lobby stays there.
TEST_F(RivalsTest, OnlyNewsOfTheSessionReachesTheRiders)
{
    HostSession(Session::Kind::SplitScreen, 0);
    session->here->players[0].name = "Ann";
    session->Say("Good luck");
    Tick(20);
    EXPECT_FALSE(IsTold());
    session->Notice("Bob has left");
    Tick(20);
    EXPECT_TRUE(IsTold());
    LeaveSession();
}

/// A machine that follows a session's clock may skip the first tick.
TEST_F(RivalsTest, ScoringIsAnnouncedEvenWhenTheFirstTickIsSkipped)
{
    raceSettings.scoring = Scoring::Tag;
    race->clock = 0;
    Tick();
    EXPECT_FALSE(IsTold());
    race->clock = 2;
    Tick(20);
    EXPECT_TRUE(IsTold());
    raceSettings.scoring = Scoring::Championship;
}

TEST_F(RivalsTest, ARiderALapAheadIsNotNear)
{
    RaceBike &ahead = *race->order[0], &own = *race->order[1];
    ahead.cursor = own.cursor;
    const auto read = [&](int lapsAhead, int passedAt)
    {
        ahead.cursor.lap = own.cursor.lap + lapsAhead;
        ahead.pointClocks.assign(ahead.pointClocks.size(), passedAt);
        ResetRaceDisplay();
        return Read();
    };
    constexpr int clockBeforeStart = INT_MIN + 60;
    EXPECT_TRUE(read(0, clockBeforeStart) == read(0, 0))
        << "for late joiners he has been on the road since the start";
    const std::vector<uint32_t> hasNotPassedAgain = read(0, race->clock - 60 * 100);
    ahead.times.lastLapShown = 60 * 90;
    EXPECT_TRUE(read(1, race->clock - 60 * 10) == hasNotPassedAgain);
    const std::vector<uint32_t> isNear = read(0, race->clock - 60 * 10);
    EXPECT_FALSE(isNear == hasNotPassedAgain);
    own.pointClocks.assign(own.pointClocks.size(), race->clock - 60 * 5);
    EXPECT_FALSE(read(0, race->clock - 60 * 10) == isNear) << "the next one follows at another distance";
}

TEST_F(RivalsTest, StuntsAreRiddenAgainstTheClock)
{
    raceSettings.scoring = Scoring::Stunt;
    const auto read = [this](int seconds)
    {
        race->order[1]->times.timeLimit = race->clock + 60 * seconds;
        Tick();
        return Pixels(440, 0, 640, 100);
    };
    EXPECT_FALSE(read(20) == read(40));
    raceSettings.scoring = Scoring::Championship;
}

TEST_F(RivalsTest, ResultsTellHowEverybodyDid)
{
    for (const auto& bike : race->bikes)
        bike->cursor.highestLap = bike->laps + 1;
    LapTimes& last = race->order.back()->times;
    const auto read = [&](int lapsDown, uint32_t time)
    {
        last.lapsDown = lapsDown;
        last.race = time;
        return Read(MakeResultsPage({}));
    };
    EXPECT_FALSE(read(0, 60 * 100) == read(0, 60 * 110));
    EXPECT_TRUE(read(1, 60 * 100) == read(1, 60 * 110)) << "laps count, not seconds";

    const auto readOthers = [&](uint32_t time, uint32_t winnersLap = LapTimes::none)
    {
        for (const auto& bike : race->bikes)
            bike->times.race = time;
        race->order[0]->times.bestLapInRace = winnersLap;
        Read(MakeResultsPage({}));
        return Pixels(0, 110, screenWidth, screenHeight); // below the winner's row
    };
    EXPECT_TRUE(readOthers(60 * 100) == readOthers(60 * 200)) << "only the winner's whole time is told";
    last.bestLapInRace = 6000;
    for (const uint32_t lap : {5999, 6001})
        EXPECT_EQ(readOthers(60 * 100, lap) == readOthers(60 * 100), lap > 6000)
            << "only the fastest lap is marked";
}

TEST_F(RivalsTest, TheGridShowsWhoStandsInFront)
{
    RaceBike& own = GiveToPlayer(*race->bikes[0]);
    race->start.step = StartStep::Grid;
    ShowRaceStartScreen();
    const auto readFirstRow = [&](int position)
    {
        own.data.position = position;
        DrawUi([] { CurrentScreen(PageLayer)->Draw(0, false); });
        return Pixels(0, 90, 300, 115);
    };
    EXPECT_GT(CountWhite(readFirstRow(0)), CountWhite(readFirstRow(2)));
}

TEST_F(RivalsTest, ResultsListEveryLapOfThePlayer)
{
    RaceBike& own = GiveToPlayer(*race->order[1]);
    own.crossedLine = true;
    std::set<std::vector<uint32_t>> lists;
    while (!own.HasFinished())
    {
        own.times.lastLapShown = 6000 + uint32_t(own.cursor.highestLap++);
        Tick();
        Read(MakeResultsPage({}));
        lists.insert(Pixels(400, 80, 640, 240));
    }
    EXPECT_EQ(lists.size(), size_t(own.laps));
}

TEST_F(RivalsTest, LapsAreCountedUpToTheLast)
{
    RaceBike& own = *race->order[1];
    own.laps = 5;
    const std::string first = DescribeLap(own);
    EXPECT_NE(first.find('5', first.find('1')), std::string::npos) << first;
    own.cursor.highestLap = own.laps;
    const std::string last = DescribeLap(own);
    ++own.cursor.highestLap;
    EXPECT_EQ(DescribeLap(own), last);
}

TEST_F(RivalsTest, WhoeverReadsTheTableOfQualifyingIsInIt)
{
    RaceBike& own = GiveToPlayer(*race->order[1]);
    const std::vector<uint32_t> rides = Read(MakeQualifyingPage({}));
    own.absent = true;
    EXPECT_TRUE(Read(MakeQualifyingPage({})) == rides);
}

TEST_F(RivalsTest, AStarMarksALapThatBeatsTheBest)
{
    RaceBike& own = *race->order[1];
    const auto showsStar = [&]
    {
        Tick();
        return IsRed(420, 640);
    };
    const auto ride = [&](uint32_t lap)
    {
        own.crossedLine = true;
        ++own.cursor.highestLap;
        if (!own.HasFinished() || own.cursor.highestLap == own.laps + 1) // later ones aren't timed
        {
            own.times.lastLapShown = lap;
            own.times.bestLap = std::min(own.times.bestLap, lap);
        }
        Tick();
        own.crossedLine = false;
        return showsStar();
    };
    own.laps = 1;
    Tick();
    EXPECT_FALSE(ride(6002)) << "the first lap has nothing to beat";
    own.times.lastLapShown = own.times.bestLap = 6000;
    EXPECT_FALSE(showsStar()) << "its rider's own machine has told the exact time";
    EXPECT_FALSE(ride(0)) << "the computer rides on for those who have finished";

    ResetRaceDisplay();
    own.cursor.highestLap = 1;
    own.laps = 9;
    Tick();
    EXPECT_TRUE(ride(5999)) << "a time trial knows the best one of earlier days";
    race->ticks += 600;
    Tick();
    EXPECT_FALSE(ride(6001));
}

TEST_F(RivalsTest, TheFastestLapMustBeatThoseOfOtherMachinesToo)
{
    RaceBike &other = *race->order[0], &own = *race->order[1];
    own.entry.rider = BikeEntry::Rider::Human;
    own.cursor.highestLap = 2;
    own.crossedLine = true;
    for (const uint32_t told : {5999, 6001})
    {
        other.times.bestLap = LapTimes::none;
        ResetRaceDisplay();
        for (const uint32_t lap : {6002, 6000})
        {
            own.times.lastLap = lap;
            Tick(20);
            EXPECT_EQ(IsTold(), lap < told) << lap << " and " << told;
            other.times.bestLap = told;
        }
    }
}

TEST_F(RivalsTest, TheFasterOfTwoWhoCrossTheLineTogetherIsAnnounced)
{
    race->bikes[2]->times.bestLap = 6002;
    for (const size_t i : {0, 1})
    {
        RaceBike& bike = *race->bikes[i];
        bike.entry.rider = BikeEntry::Rider::Human;
        bike.cursor.highestLap = 2;
        bike.crossedLine = true;
        bike.times.lastLap = bike.times.bestLap = i == 0 ? 6003 : 6001;
    }
    Tick(20);
    EXPECT_TRUE(IsTold());
}

TEST_F(RivalsTest, TheFirstLapOfATimeTrialMayBeARecord)
{
    RaceBike& own = GiveToPlayer(*race->order[1]);
    own.cursor.highestLap = 2;
    for (const uint32_t lap : {6001, 5999})
    {
        own.times.bestLap = 6000;
        ResetRaceDisplay();
        own.times.lastLap = lap;
        own.crossedLine = true;
        Tick(20);
        EXPECT_EQ(IsTold(), lap < 6000);
    }
}

TEST_F(RivalsTest, ALapIsComparedWithTheBestOneThatIsShown)
{
    const auto read = [&](uint32_t bestThisEvening, uint32_t time = 60 * 99)
    {
        LapTimes& times = race->order[1]->times;
        times.bestLap = 60 * 100;
        times.bestSectors.fill(bestThisEvening);
        times.lastSector = -1;
        ResetRaceDisplay();
        Tick();
        times.lastSector = int(race->track.sectors.size());
        times.sectorTime = time;
        Tick();
        return Pixels(440, 0, 640, 100);
    };
    EXPECT_TRUE(read(60 * 110) == read(LapTimes::none));
    EXPECT_GT(CountWhite(read(60 * 110)), CountWhite(read(60 * 110, 60 * 101)))
        << "a faster lap has a white plate";
}

TEST_F(RivalsTest, TheWinnerIsAnnouncedBeforeTheLap)
{
    RaceBike& winner = GiveToPlayer(*race->order[0]);
    const auto finish = [&](uint32_t lap)
    {
        winner.cursor.highestLap = winner.laps;
        winner.times.bestLap = 6000;
        ResetRaceDisplay();
        Tick();
        winner.cursor.highestLap = winner.laps + 1;
        winner.crossedLine = true;
        winner.times.lastLap = lap;
        Tick();
        winner.crossedLine = false;
        Tick(20);
        return Message();
    };
    const std::vector<uint32_t> message = finish(6001);
    Tick(200);
    EXPECT_FALSE(IsTold()) << "once is enough";
    EXPECT_TRUE(finish(5999) == message);
}
