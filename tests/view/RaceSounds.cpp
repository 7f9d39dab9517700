// Races as their players hear them, rendered into memory.

#include "view/sounds/RaceSounds.h"

#include "race/WholeRace.h"
#include "sound/Listening.h"
#include "ui/Screen.h"
#include "view/cameras/Camera.h"
#include "view/sounds/Engines.h"

#include <complex>

class HeardRace : public Listening
{
protected:
    HeardRace()
    {
        LoadGame(std::getenv("BUILD_DIR"));
        InitScreens();
        SetGameStateFlags(InRace);
    }
    ~HeardRace() override
    {
        SetGameStateFlags(0);
        cameras.clear();
    }

    void Begin(const RaceChoice& choice)
    {
        ride = MakeRace(choice);
        cameras.assign(1, {});
        cameras[0].mode = CameraChase;
        cameras[0].target = ride->bikes.back().get();
        LoadRaceSounds();
    }
    /// A tick with what is heard of it. The camera stays behind its bike, if it has one and isn't television's.
    std::vector<float> Listen()
    {
        Tick(*ride);
        if (Camera& camera = cameras[0]; camera.target && camera.mode != CameraTrackside)
        {
            const BikePose& bike = camera.target->pose;
            camera.positionDelta = bike.frameMove;
            camera.forward = bike.heading;
            camera.position = bike.position - bike.heading * 5 + Vector3{0, 1.5f, 0};
        }
        UpdateRaceSounds(1);
        return Hear(1, GetSoundScene());
    }
    std::vector<float> Listen(int ticks)
    {
        std::vector<float> heard;
        for (; ticks > 0; --ticks)
        {
            const std::vector<float> more = Listen();
            heard.insert(heard.end(), more.begin(), more.end());
        }
        return heard;
    }
    /// Alone, without spectators.
    void BeginAlone()
    {
        Begin({.bikes = 1});
        raceSettings.mode = GameMode::TimeTrial;
        FindTweakVariable("sound/stream/enable")->SetFromTexts(0, "false", "false", true);
        while (ride->start.step < StartStep::Racing)
            Listen();
    }
    /// On or off, with the tyres' squeals.
    static void TurnEngine(const char* value)
    {
        for (const char* const sound : {"sound/bike/EnableEngine", "sound/bike/EnableSkid"})
            FindTweakVariable(sound)->SetFromTexts(0, value, value, true);
    }
    void TearDown() override
    {
        FindTweakVariable("sound/stream/enable")->SetFromTexts(0, "true", "true", true);
    }

    std::unique_ptr<Race> ride;
};

/// Of one side: 0 left, 1 right; dB below the loudest that there is.
static double Level(const std::vector<float>& heard, size_t side)
{
    double power = 1e-9;
    for (size_t i = side; i < heard.size(); i += 2)
        power += double(heard[i]) * heard[i];
    return 10 * std::log10(power / (double(heard.size()) / 2) / (32768.0 * 32768));
}

TEST_F(HeardRace, IsLoudButNeverTooLoud)
{
    Begin({});
    const std::vector<float> heard = Listen(60 * 40);
    EXPECT_LT(Peak(heard), 28000) << "near the peaks that the output bends";
    for (const size_t side : {0, 1})
    {
        EXPECT_NEAR(Level(heard, side), -22, 3);
        double sum = 0;
        for (size_t i = side; i < heard.size(); i += 2)
            sum += heard[i];
        EXPECT_LT(std::abs(sum / (double(heard.size()) / 2)), 5) << "direct current";
    }
}

/// How strong a pitch is in the left side.
static double Strength(std::span<const float> heard, double hertz)
{
    const std::complex<double> turn = std::polar(1.0, 2 * M_PI * hertz / OutputFormat().rate);
    std::complex<double> phase = 1, sum = 0;
    for (size_t i = 0; i < heard.size(); i += 2, phase *= turn)
    {
        const double window = 0.5 - 0.5 * std::cos(2 * M_PI * double(i) / double(heard.size()));
        sum += double(heard[i]) * window * phase;
    }
    return std::norm(sum);
}

// Every recording holds this many frames for a cycle of its engine (tools/sounds/EngineFiles.h).
TEST_F(HeardRace, AnEngineSingsItsRevsThroughAllGears)
{
    constexpr double framesPerCycle = 1500;
    BeginAlone();
    std::vector<float> last(4 * 735 * 2);
    int clear = 0, all = 0, highestGear = 0;
    float revs[4]{}, loudestIdle = 0;
    for (int tick = 0; tick < 60 * 40; ++tick)
    {
        const std::vector<float> more = Listen();
        last.erase(last.begin(), last.begin() + ptrdiff_t(more.size()));
        last.insert(last.end(), more.begin(), more.end());
        const HeardBike& bike = heardBikes[0];
        ASSERT_TRUE(bike.Bike());
        revs[tick % 4] = bike.Revs();
        highestGear = std::max(highestGear, bike.Bike()->pose.displayGear);
        for (const EnginePart part : {AccPart, TopPart})
            if (bike.OpenThrottle() < 0.05f)
                loudestIdle = std::max(loudestIdle, bike.PartVolume(part));
        if (tick % 4 != 3)
            continue;
        const EngineSound& sound = LoadEngineSound(*GetBikeModel(bike.Bike()->data.bikeModelIndex));
        const double cycle = sound.parts[AccPart].pitch.Sample((revs[1] + revs[2]) / 2) *
                             DataOf(sound.SampleOf(AccPart)).rate / framesPerCycle;
        double on = 0, between = 0;
        for (int harmonic = 2; harmonic <= 12; ++harmonic)
        {
            on += Strength(last, harmonic * cycle);
            between += Strength(last, (harmonic + 0.5) * cycle);
        }
        clear += on > 3 * between;
        ++all;
    }
    EXPECT_LT(loudestIdle, 0.1f) << "with a closed throttle";
    EXPECT_GE(highestGear, 4);
    EXPECT_GT(clear, all * 4 / 5) << "of " << all;
}

// A rev counter may lag. What is heard may not: gears slid into one another.
TEST_F(HeardRace, AChangeOfGearIsHeardAtOnce)
{
    constexpr int ticksOfAChange = 6;
    BeginAlone();
    const RaceBike& bike = *cameras[0].target;
    for (int tick = 0; tick < 60 * 20 && bike.pose.displayGear < 3; ++tick)
        Listen();
    ASSERT_EQ(bike.pose.displayGear, 3);
    Listen(ticksOfAChange);
    const GPBike& body = bike.physics->body;
    EXPECT_NEAR(heardBikes[0].Revs(), body.engineRpm / body.torqueCurve.RangeEnd(), 0.02f);
}

TEST_F(HeardRace, BikesAreHeardWhereTheyAre)
{
    BeginAlone();
    Listen(60 * 5);
    ResetRaceSounds(); // as after the jump of a replay
    Camera& camera = cameras[0];
    RaceBike& bike = *camera.target;
    camera = {};
    camera.mode = CameraFree;
    const auto listenFrom = [&](float metresLeft)
    {
        std::vector<float> heard;
        for (int tick = 0; tick < 40; ++tick)
        {
            camera.forward = bike.pose.heading;
            camera.position = bike.pose.position + bike.Side() * metresLeft;
            camera.position.y = bike.pose.position.y; // even while it leans
            heard = Listen();
        }
        return heard;
    };
    const std::vector<float> fromLeft = listenFrom(10), fromRight = listenFrom(-10),
                             fromAfar = listenFrom(150);
    EXPECT_GT(Level(fromLeft, 1), Level(fromLeft, 0) + 10);
    EXPECT_GT(Level(fromRight, 0), Level(fromRight, 1) + 10);
    EXPECT_LT(Level(fromAfar, 1), Level(fromLeft, 1) - 10);

    // Television hears the bike that it films alike, however far away its camera stands.
    camera.mode = CameraTrackside;
    camera.target = &bike;
    double fading = 0;
    constexpr int rounds = 8; // the rider opens and shuts the throttle
    for (int i = 0; i < rounds; ++i)
        fading += (Level(listenFrom(10), 1) - Level(listenFrom(200), 1)) / rounds;
    EXPECT_NEAR(fading, 0, 3);

    bike.skipped = true;
    Listen(20);
    EXPECT_LT(Peak(Listen()), 1) << "nobody is heard who isn't there";
}

TEST_F(HeardRace, TheFieldTakesItsNoiseAlong)
{
    Begin({});
    raceSettings.mode = GameMode::TimeTrial; // without spectators
    FindTweakVariable("sound/stream/enable")->SetFromTexts(0, "false", "false", true);
    cameras[0].target = nullptr;
    cameras[0].mode = CameraFree;
    cameras[0].position.y = 10000; // away from the engines
    Listen(60);
    EXPECT_GT(Peak(Listen()), 100);
    while (ride->clock < 60 * 16)
        Listen();
    EXPECT_LT(Peak(Listen()), 100);
}

TEST_F(HeardRace, TheWindStaysWithTheBikeThatTheViewerLeaves)
{
    BeginAlone();
    TurnEngine("0");
    cameras[0].mode = CameraCockpit;
    Listen(60 * 10);
    EXPECT_GT(Peak(Listen()), 100);
    cameras[0].target = nullptr;
    cameras[0].mode = CameraFree;
    Listen(20);
    EXPECT_LT(Peak(Listen()), 1);
    TurnEngine("1");
}

TEST_F(HeardRace, AWetRoadHisses)
{
    BeginAlone();
    TurnEngine("0");
    TweakVariable& dryVolume = *FindTweakVariable("sound/bike/rumble/RoadRumbVolRange");
    dryVolume.SetFromTexts(0, "2", "2", true); // a dry road is hardly heard
    Listen(60 * 10);
    const auto hiss = [&](bool isWet) // dB
    {
        ride->bikes[0]->entry.wetWeather = isWet;
        Listen(40);
        const std::vector<float> heard = Listen(60);
        std::vector<float> changes;
        for (size_t i = 2; i < heard.size(); ++i)
            changes.push_back(heard[i] - heard[i - 2]);
        return Level(changes, 0) - Level(heard, 0);
    };
    const double dry = hiss(false);
    EXPECT_GT(hiss(true), dry + 6);
    dryVolume.SetFromTexts(0, "0", "0", true);
    TurnEngine("1");
}

TEST_F(HeardRace, PlayersHearWhatTheRaceTellsThem)
{
    BeginAlone();
    cameras[0].target = nullptr;
    cameras[0].mode = CameraFree;
    cameras[0].position.y = 10000; // away from the engine
    Listen(60);
    for (const Cue cue : {Cue::Lap, Cue::Success, Cue::Failure, Cue::StepDone, Cue::Mistake})
    {
        EXPECT_LT(Peak(Listen()), 100);
        ride->cues = {cue};
        PlayCues();
        EXPECT_GT(Peak(Listen(6)), 100) << int(cue);
        Listen(60 * 5);
    }
}

TEST_F(HeardRace, EveryOpenTrackHasMusic)
{
    for (const int track : openTracks)
    {
        StartRaceMusic(track);
        Hear(2);
        EXPECT_TRUE(IsStreamPlaying(StreamKind::Music)) << tracks[size_t(track)].key.Text();
    }
}

TEST_F(HeardRace, MusicBeginsWithEachStart)
{
    Begin({.bikes = 1});
    for (const bool isRestart : {false, true})
    {
        if (isRestart)
        {
            ride->Reset();
            ResetRaceSounds();
        }
        Listen(10);
        EXPECT_FALSE(IsStreamPlaying(StreamKind::Music)) << isRestart;
        while (ride->start.step < StartStep::Racing)
            Listen();
        Listen(10);
        EXPECT_TRUE(IsStreamPlaying(StreamKind::Music)) << isRestart;
    }
}

TEST_F(HeardRace, MusicFallsSilentOnlyWithAPlayer)
{
    Begin({.bikes = 1});
    RaceBike& bike = *cameras[0].target;
    for (const auto rider : {BikeEntry::Rider::Computer, BikeEntry::Rider::Human})
    {
        bike.entry.rider = rider;
        bike.pose.crashTimer = 1;
        UpdateRaceSounds(1);
        UpdateRaceSounds(1);
        EXPECT_EQ(soundFaders.music, rider == BikeEntry::Rider::Human ? 0 : 1);
    }
    bike.pose.crashTimer = 0;
    for (int tick = 0; tick < 60; ++tick)
        UpdateRaceSounds(1);
    EXPECT_EQ(soundFaders.music, 1) << "he rides again";
}

TEST_F(HeardRace, TheFiveNearestBikesAreHeard)
{
    Begin({});
    Listen(60 * 30);
    Camera& camera = cameras[0];
    for (const size_t place : {size_t(0), ride->order.size() - 1})
    {
        camera.target = ride->order[place];
        Listen(30);
        std::vector<std::pair<float, const RaceBike*>> all;
        for (const auto& bike : ride->bikes)
            all.push_back({Vec3Length(bike->pose.position - camera.position), bike.get()});
        std::sort(all.begin(), all.end());
        int found = 0;
        for (const HeardBike& heard : heardBikes)
            found += std::any_of(all.begin(), all.begin() + 5,
                                 [&](const auto& near) { return near.second == heard.Bike(); });
        EXPECT_GE(found, 4) << "one may just be on its way out";
        EXPECT_TRUE(std::any_of(heardBikes.begin(), heardBikes.end(),
                                [&](const HeardBike& heard) { return heard.Bike() == camera.target; }));
    }
}

TEST_F(HeardRace, OnASharedScreenEveryPlayerHearsTheirOwnBike)
{
    Begin({});
    Listen(60 * 20);
    cameras.assign(4, {});
    for (size_t view = 0; view < cameras.size(); ++view)
    {
        cameras[view].mode = CameraChase;
        cameras[view].target = ride->order[5 * view];
    }
    ResetRaceSounds(); // as with a race of their own
    Listen(30);
    for (const Camera& camera : cameras)
        EXPECT_TRUE(std::any_of(heardBikes.begin(), heardBikes.end(),
                                [&](const HeardBike& heard)
                                { return heard.Bike() == camera.target && heard.Viewer() == &camera; }));
}

TEST_F(HeardRace, FadesOutInAPauseAndComesBack)
{
    Begin({});
    FindTweakVariable("sound/stream/enable")->SetFromTexts(0, "false", "false", true);
    Listen(60 * 15);
    const auto pause = [&](bool paused)
    {
        ride->isPaused = paused;
        std::vector<float> heard;
        for (int step = 0; step < 30; ++step)
        {
            UpdateRaceSounds(1);
            heard = Hear(1, GetSoundScene());
        }
        return Peak(heard);
    };
    EXPECT_EQ(pause(true), 0);
    EXPECT_GT(pause(false), 500);
}
