#include "race/rider/Animation.h"

#include "files/Channels.h"

#include <algorithm>
#include <cstring>
#include <memory>

// Rotations

static float UnpackComponent(int16_t value)
{
    return float(2 * value + 1) / 65533; // -32767 is -1, 32766 is 1, exactly
}

Quaternion UnpackQuaternion(const std::array<int16_t, 4>& packed)
{
    return {UnpackComponent(packed[0]), UnpackComponent(packed[1]), UnpackComponent(packed[2]),
            UnpackComponent(packed[3])};
}

using Values = AnimFrame::Values;

// Skeletons

Skeleton::Skeleton(std::string_view path) : Skeleton(*std::make_unique<Loader>(path)) {}

Skeleton::Skeleton(Loader& loader)
{
    const uint32_t count = loader.ReadU32();
    if (count == 0 || count > maxBones)
    {
        loader.Fail();
        return;
    }
    bones.resize(count);
    for (Bone& bone : bones)
        bone.parent = int(loader.ReadU32());
    for (Bone& bone : bones)
    {
        for (Vector3& row : bone.inverseBind.rotation.row)
            row = {loader.ReadFloat(), loader.ReadFloat(), loader.ReadFloat()};
        bone.inverseBind.translation = {loader.ReadFloat(), loader.ReadFloat(), loader.ReadFloat()};
    }
    for (Bone& bone : bones)
        bone.mirror = int(loader.ReadU32());

    bool isSound = loader.Error() == ChannelError::None;
    for (int i = 0; i < BoneCount(); ++i)
        isSound &= bones[i].parent >= -1 && bones[i].parent < i && bones[i].mirror >= 0 &&
                   bones[i].mirror < BoneCount();
    if (!isSound)
    {
        loader.Fail();
        bones.clear();
    }
}

// Clips

AnimClip::AnimClip(std::string_view path, const Skeleton& skeleton)
    : AnimClip(*std::make_unique<Loader>(path), skeleton)
{
}

AnimClip::AnimClip(Loader& loader, const Skeleton& skeleton)
{
    static_assert(sizeof(AnimSample) == 20);
    std::vector<AnimSample> samples(skeleton.bones.size());
    const size_t frameSize = std::max(samples.size(), size_t(1)) * sizeof(AnimSample);
    const uint32_t bones = loader.ReadU32(), count = loader.ReadU32();
    if (bones != samples.size() || count == 0 || count > size_t(loader.BytesLeft()) / frameSize)
    {
        loader.Fail();
        frames.resize(1);
        return;
    }
    for (uint32_t i = 0; i < count; ++i)
    {
        loader.Read(samples.data(), samples.size() * sizeof(AnimSample));
        frames.emplace_back(samples);
    }
}

PackedAnimClip::PackedAnimClip(std::string_view path, const Skeleton& skeleton)
    : PackedAnimClip(*std::make_unique<Loader>(path), skeleton)
{
}

PackedAnimClip::PackedAnimClip(Loader& loader, const Skeleton& skeleton)
{
    const uint32_t bones = loader.ReadU32(), size = loader.ReadU32();
    if (int(bones) != skeleton.BoneCount() || size > uint32_t(loader.BytesLeft()))
    {
        loader.Fail();
        return;
    }
    payload.resize(size);
    loader.Read(payload.data(), size);
}

// The player. A channel's values come in runs. A run begins with a signed byte: from 0 on, one value for so many
// frames; below 0, so many values.

void AnimPlayer::Start(const PackedAnimClip* next)
{
    clip = next;
    position = 0;
    frameCounter = 0;
    for (Channel& channel : channels)
        channel.remaining = 0;
}

/// False when the clip breaks off.
bool AnimPlayer::Advance(Channel& channel, size_t size)
{
    const std::vector<std::byte>& payload = clip->payload;
    bool reads = channel.literal;
    if (channel.remaining <= 0)
    {
        if (position >= payload.size())
            return false;
        const int header = int8_t(payload[position++]);
        channel.literal = header < 0;
        channel.remaining = std::abs(header);
        reads = true;
    }
    if (reads)
    {
        if (position + size > payload.size())
            return false;
        std::memcpy(channel.value.data(), &payload[position], size);
        position += size;
    }
    --channel.remaining;
    return true;
}

const AnimFrame* AnimPlayer::Step()
{
    if (HasEnded())
        return nullptr;
    Channel* channel = channels.data();
    for (AnimSample& sample : samples)
    {
        for (int i = 0; i < 3; ++i, ++channel)
        {
            if (!Advance(*channel, 4))
                return Start(nullptr), nullptr;
            std::memcpy(&sample.position[i], channel->value.data(), 4);
        }
        for (int i = 0; i < 4; ++i, ++channel)
        {
            if (!Advance(*channel, 2))
                return Start(nullptr), nullptr;
            std::memcpy(&sample.rotation[size_t(i)], channel->value.data(), 2);
        }
    }
    ++frameCounter;
    frame = AnimFrame(samples);
    return &frame;
}

// Frames

using Values = AnimFrame::Values;

AnimFrame::AnimFrame(std::span<const AnimSample> samples)
{
    for (size_t i = 0; i < samples.size(); ++i)
    {
        x[i] = samples[i].position.x;
        y[i] = samples[i].position.y;
        z[i] = samples[i].position.z;
        SetRotation(i, UnpackQuaternion(samples[i].rotation));
    }
}

void AnimFrame::SetRotation(size_t bone, const Quaternion& q)
{
    turnX[bone] = q.x;
    turnY[bone] = q.y;
    turnZ[bone] = q.z;
    turnW[bone] = q.w;
}

/// Each bone does what its partner on the other side did.
static AnimFrame Mirror(const AnimFrame& frame, const Skeleton& skeleton)
{
    AnimFrame mirrored;
    for (size_t i = 0; i < skeleton.bones.size(); ++i)
    {
        const auto partner = size_t(skeleton.bones[i].mirror);
        mirrored.x[i] = -frame.x[partner];
        mirrored.y[i] = frame.y[partner];
        mirrored.z[i] = frame.z[partner];
        mirrored.turnX[i] = -frame.turnX[partner];
        mirrored.turnY[i] = frame.turnY[partner];
        mirrored.turnZ[i] = frame.turnZ[partner];
        mirrored.turnW[i] = -frame.turnW[partner];
    }
    return mirrored;
}

/// What two rotations have in what lies between them: sin(t x angle) / sin(angle) out of the cosine less 1 (from -1 to 0).
/// A series needs neither sine nor arc cosine, so it has the same bits on every machine. It is off by less than 0.04 degrees.
static Values SharesOfArcs(float t, const Values& cosinesLess1)
{
    struct Term
    {
        float square, constant; // of its factor, by t
    };
    static constexpr auto terms = []
    {
        constexpr float missingTerms = 1.76f; // they weigh about as much as three quarters of the last one
        std::array<Term, 4> series{};
        for (size_t i = 0; i < series.size(); ++i)
        {
            const float n = float(series.size() - i), scale = (i == 0 ? missingTerms : 1) / (2 * n + 1);
            series[i] = {scale / n, scale * n};
        }
        return series;
    }();
    Values shares;
    shares.fill(t);
    for (const auto& [square, constant] : terms)
    {
        const float factor = square * t * t - constant;
        for (size_t i = 0; i < maxBones; ++i)
            shares[i] = t + shares[i] * factor * cosinesLess1[i];
    }
    return shares;
}

/// The shorter way from a to b. Plain loops over all bones, which the compiler works off four at a time.
static AnimFrame Blend(const AnimFrame& a, const AnimFrame& b, float weight)
{
    Values cosines, less1;
    for (size_t i = 0; i < maxBones; ++i)
    {
        cosines[i] = a.turnX[i] * b.turnX[i] + a.turnY[i] * b.turnY[i] + a.turnZ[i] * b.turnZ[i] +
                     a.turnW[i] * b.turnW[i];
        const float below1 = std::fabs(cosines[i]) - 1;
        less1[i] = 0.5f * (below1 - std::fabs(below1)); // never above 0; a comparison would part the bones
    }
    Values from = SharesOfArcs(1 - weight, less1), to = SharesOfArcs(weight, less1);
    for (size_t i = 0; i < maxBones; ++i)
        from[i] = std::copysign(from[i], cosines[i]);

    AnimFrame blend;
    const auto mix = [&](Values AnimFrame::*value)
    {
        for (size_t i = 0; i < maxBones; ++i)
            (blend.*value)[i] = (a.*value)[i] * from[i] + (b.*value)[i] * to[i];
    };
    mix(&AnimFrame::turnX);
    mix(&AnimFrame::turnY);
    mix(&AnimFrame::turnZ);
    mix(&AnimFrame::turnW);
    // Their length is nearly 1 already, so no root is needed.
    for (size_t i = 0; i < maxBones; ++i)
    {
        const float square = blend.turnX[i] * blend.turnX[i] + blend.turnY[i] * blend.turnY[i] +
                             blend.turnZ[i] * blend.turnZ[i] + blend.turnW[i] * blend.turnW[i];
        const float scale = 1.5f - 0.5f * square;
        blend.turnX[i] *= scale;
        blend.turnY[i] *= scale;
        blend.turnZ[i] *= scale;
        blend.turnW[i] *= scale;
    }
    from.fill(1 - weight);
    to.fill(weight);
    mix(&AnimFrame::x);
    mix(&AnimFrame::y);
    mix(&AnimFrame::z);
    return blend;
}

// Poses

Matrix3 AnimPose::TurnRoot(const AnimFrame& frame, bool mirror)
{
    const Matrix3 before = QuaternionToMatrix3(now.Rotation(0));
    Quaternion root = (mirror ? Mirror(frame, *skeleton) : frame).Rotation(0);
    NormaliseQuaternion(root);
    now.SetRotation(0, root);
    return Transpose(QuaternionToMatrix3(root)) * before;
}

void AnimPose::BlendSample(const AnimFrame& frame, float weight, bool mirror)
{
    if (!initialised)
        weight = 1;
    if (weight <= 0)
        return;
    initialised = true;
    if (mirror)
        now = weight < 1 ? Blend(now, Mirror(frame, *skeleton), weight) : Mirror(frame, *skeleton);
    else
        now = weight < 1 ? Blend(now, frame, weight) : frame;
}

void AnimPose::PlaceBones()
{
    for (size_t i = 0; i < world.size(); ++i)
    {
        const int parent = skeleton->bones[i].parent;
        const Transform local{QuaternionToMatrix3(now.Rotation(i)), now.Position(i)};
        world[i] = parent < 0 ? local : MultiplyTransform(local, world[size_t(parent)]);
    }
}

void AnimPose::FollowBones()
{
    for (size_t i = 0; i < skin.size(); ++i)
        skin[i] = MultiplyTransform(skeleton->bones[i].inverseBind, world[i]);
}
