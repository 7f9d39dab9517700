// Which camera beside the track films next, and the cuts of television: to another camera when one hands over, and to
// another rider after a while.

#include "view/cameras/Camera.h"

#include "core/Cheats.h"
#include "core/GameState.h"
#include "core/Random.h"
#include "input/KeyRing.h"
#include "race/Race.h"
#include "view/cameras/CameraSets.h"
#include "view/cameras/CameraSettings.h"

#include <algorithm>
#include <utility>

static uint64_t shotRandom = 0, bikeRandom = 925475;

void Camera::SetMode(int newMode)
{
    if (cameraSettings.automatic.filter)
        ResetRenderEffectCheats();
    if (renderCheats[Cheat::Toon] && newMode == CameraHelicopter)
        newMode = CameraTrackside;
    mode = newMode;
    cut = true;
    resumeMode = -1;
    mouseState.captured = false;
}

void Camera::CycleViewMode()
{
    switch (mode)
    {
    case CameraChaseNear:
    case CameraChase:
    case CameraChaseFar:
    case CameraCockpit:
        requestedMode = mode + 1;
        break;
    case CameraLeaned:
        requestedMode = CameraFrontWheel;
        break;
    case CameraFrontWheel:
        requestedMode = CameraMounted3;
        break;
    default:
        requestedMode = CameraChaseNear;
    }
}

// The next camera beside the track

/// The one whose entry the bike has passed last; -1 when none can be chosen.
static int FindLastEntry(const std::vector<CameraNode>& nodes, int first, LapPlace bike, int& distance)
{
    int best = -1;
    distance = 0x10000;
    for (int i = first; i < int(nodes.size()); ++i)
        if (const int passed = LapPlace(bike - nodes[size_t(i)].entryPlace);
            passed <= distance && !nodes[size_t(i)].Has(CameraNode::NeverChosen))
        {
            distance = passed;
            best = i;
        }
    return best;
}

/// A camera is kept until the one before it has handed over for good.
static int PickNode(const std::vector<CameraNode>& nodes, int first, int current, int previous, LapPlace bike)
{
    int distance = 0;
    const int choice = FindLastEntry(nodes, first, bike, distance);
    const CameraNode& before = nodes[size_t(previous)];
    const bool holds =
        !before.Has(CameraNode::RunsOnRail) && LapPlace(bike - LapPlace(before.successorPlace)) < distance;
    return choice < 0 || holds ? current : choice;
}

static void ResetFilter()
{
    if (cameraSettings.automatic.filter)
        ResetRenderEffectCheats();
}

void Camera::PickTrackNode()
{
    const std::vector<CameraNode>& nodes = cameraSets->trackside;
    const int count = int(nodes.size());
    if (race->clock < 60)
        startShot = true;
    if (count == 0)
        return;
    const int first = startShot ? 0 : std::min(1, count - 1);
    const int previous = trackNode > 1 && trackNode <= count ? trackNode - 1 : count - 1;
    const int choice = PickNode(nodes, first, trackNode, previous, target->cursor.place);
    if (choice == trackNode)
        return;
    trackNode = choice;
    if (mode == CameraTrackside)
    {
        cut = true;
        ResetFilter();
    }
    if (trackNode != 0)
        startShot = false;
}

void Camera::PickTolmNode()
{
    const std::vector<CameraNode>& nodes = cameraSets->tolm;
    const int count = int(nodes.size());
    if (count == 0)
        return;
    const int previous = tolmNode > 0 && tolmNode <= count ? tolmNode - 1 : count - 1;
    const int choice = PickNode(nodes, 0, tolmNode, previous, target->cursor.place);
    if (choice == tolmNode)
        return;
    tolmNode = choice;
    director.nodeChanged = true;
    if (mode == CameraTolm)
    {
        cut = true;
        ResetFilter();
    }
}

const CameraNode* Camera::Node() const
{
    if (!cameraSets || !IsBesideTrack())
        return nullptr;
    const std::vector<CameraNode>& nodes = mode == CameraTolm ? cameraSets->tolm : cameraSets->trackside;
    const size_t number = size_t(mode == CameraTolm ? tolmNode : trackNode);
    return number < nodes.size() ? &nodes[number] : nullptr;
}

// Television's cuts

static bool IsBesideTrack(int mode)
{
    return mode == CameraTrackside || mode == CameraTolm;
}
static bool IsMounted(int mode)
{
    return mode >= CameraMounted1 && mode <= CameraRearWheel;
}
static bool LooksBack(int mode)
{
    return mode == CameraRear || mode == CameraMounted1 || mode == CameraMounted4 || mode == CameraRearWheel;
}
static bool LooksAhead(int mode)
{
    return mode <= CameraLeaned || (IsMounted(mode) && !LooksBack(mode));
}

constexpr int none = -1; ///< no other mode

/// A cut must show something different from before.
static bool IsDirectorShotAcceptable(int now, int next)
{
    if ((now == CameraHelicopter) != (next == CameraHelicopter))
        return true;
    for (bool (*const isKind)(int) : {IsBesideTrack, IsMounted, LooksAhead, LooksBack})
        if (isKind(now) && isKind(next))
            return false;
    return true;
}

static int DrawShot()
{
    struct Shot
    {
        int limit, mode;
    };
    static constexpr Shot shots[] = {{16, CameraHelicopter}, {48, CameraTolm},       {64, CameraCockpit},
                                     {72, CameraLeaned},     {96, CameraFrontWheel}, {112, CameraRearWheel},
                                     {128, CameraMounted1},  {144, CameraMounted2},  {160, CameraMounted3},
                                     {176, CameraMounted4},  {192, CameraMounted5},  {208, CameraMounted6},
                                     {224, CameraCrash}};
    const int draw = NextRandom(shotRandom) % 224;
    const int mode =
        std::find_if(std::begin(shots), std::end(shots), [&](const Shot& s) { return draw < s.limit; })->mode;
    return mode == CameraHelicopter && cameraSets->flight.empty() ? CameraTolm : mode;
}

/// Some places are made for one shot.
static int ForcedMode(uint32_t flags, int otherwise)
{
    struct Force
    {
        uint32_t code;
        int mode;
    };
    static constexpr Force forces[] = {
        {0x10000, CameraHelicopter}, {0x11000, CameraCockpit},  {0x12000, CameraMounted1},
        {0x13000, CameraMounted2},   {0x14000, CameraMounted3}, {0x15000, CameraMounted4},
        {0x16000, CameraMounted5},   {0x17000, CameraMounted6}, {0x18000, CameraFrontWheel},
        {0x19000, CameraRearWheel},  {0x1A000, CameraCrash}};
    for (const Force& force : forces)
        if ((flags & 0x1FFFF) == force.code)
            return force.mode;
    return otherwise;
}

/// Changes between the places beside the track and the helicopter.
static int CrashShot(int mode)
{
    const bool flies = !cameraSets->flight.empty();
    const int otherwise = flies ? CameraHelicopter : CameraTolm;
    if (mode == CameraHelicopter)
        return CameraTrackside;
    return mode == CameraTrackside || race->clock & 4 ? otherwise : int(CameraTrackside);
}

/// When a camera has handed over: the start always looks the same; later, chance may bring another kind of shot.
static int ChooseShot(Camera& camera)
{
    if (race->clock < 100)
    {
        camera.startShot = true;
        camera.trackNode = 0;
        camera.cut = true;
        return CameraTrackside;
    }
    shotRandom += uint64_t(int64_t(StepCounter));
    if ((NextRandom(shotRandom) & 0xFF) >= 128 || race->ticks <= camera.director.switchTime + 180)
        return none;
    int next;
    do
        next = DrawShot();
    while (!IsDirectorShotAcceptable(camera.mode, next));
    return next;
}

/// The shot for which the next place beside the track is made; the view from that place follows afterwards.
static int ApplyForcedShot(Camera& camera, int next)
{
    const int shown = next == none ? camera.mode : next;
    if (!IsBesideTrack(shown))
        return next;
    const std::vector<CameraNode>& nodes = shown == CameraTolm ? cameraSets->tolm : cameraSets->trackside;
    const size_t number = size_t(shown == CameraTolm ? camera.tolmNode : camera.trackNode);
    if (number >= nodes.size() || !nodes[number].Has(CameraNode::ForcesMode))
        return next;
    camera.resumeMode = shown;
    return ForcedMode(nodes[number].flags, next);
}

/// No camera beside the track sees the pit lane.
static int FollowIntoPits(Camera& camera, int next)
{
    const int shown = next == none ? camera.mode : next;
    if (!IsBesideTrack(shown) && shown != CameraHelicopter)
        return next;
    camera.resumeMode = shown;
    return CameraChaseNear;
}

bool Camera::RunDirector()
{
    director.nodeChanged = false;
    PickTrackNode();
    PickTolmNode();

    const bool directs = cameraSettings.automatic.camera, isDown = target->pose.crashTimer > 0;
    int next = directs && isDown && !director.crashSeen ? CrashShot(mode) : none;
    director.crashSeen = isDown;
    if (director.nodeChanged || cut)
    {
        if (directs && !isDown)
            next = ChooseShot(*this);
        const int resumed = std::exchange(resumeMode, none);
        next = ApplyForcedShot(*this, next == none ? resumed : next);
    }
    if (target->inPitLane)
        next = FollowIntoPits(*this, next);
    if (next == none || next == mode)
        return false;
    const int resume = resumeMode;
    SetMode(next);
    resumeMode = resume;
    return true;
}

void Camera::Direct()
{
    const auto place = [&] { return mode == CameraTolm ? tolmNode : trackNode; };
    const int placeBefore = place();
    const bool isOtherShot = RunDirector() || (IsBesideTrack() && place() != placeBefore);
    // Another bike is shown only with another shot, so that one cut serves both.
    if (isOtherShot && AutoswitchTarget())
    {
        PickTrackNode();
        PickTolmNode();
    }
}

bool Camera::AutoswitchTarget()
{
    if (!cameraSettings.automatic.bike)
        return false;
    if (cut)
        director.nextBike = -1;
    RaceBike* next = nullptr;
    if (director.nextBike >= 0 && target->pose.crashTimer < 1)
        next = race->FindBike(std::exchange(director.nextBike, -1));
    if (race->replay.isPlaying)
        next =
            race->FindBike(race->replay.target); // who is worth watching was found out when it was recorded
    else if (target->pose.crashTimer > 300 || race->ticks > director.switchTime + director.holdTime)
    {
        // Somebody in the fight for the lead who is still riding.
        const std::vector<RaceBike*>& order = race->order;
        const int count = int(order.size()), first = NextRandom(bikeRandom) % std::min(count, 6);
        int place = first;
        do
            if (order[size_t(place)]->pose.crashTimer == 0)
                break;
        while ((place = (place + 1) % count) != first);
        director.nextBike = -1;
        next = order[size_t(place)];
    }
    if (!next || next == target)
        return false;
    cut = true;
    director.switchTime = race->ticks;
    director.holdTime = 500 + NextRandom(bikeRandom) % 500;
    target = next;
    return true;
}
