#include "race/rider/Animation.h"

#include "files/Channels.h"

#include <algorithm>
#include <cstring>
#include <memory>

// Rotations

Quaternion UnpackQuaternion(const std::array<int16_t, 4>& packed)
{
    const auto component = [](int16_t value) { return float((value + 32767) * 3.05189751728137e-05 - 1); };
    return {component(packed[0]), component(packed[1]), component(packed[2]), component(packed[3])};
}

/// sin(t x angle) / sin(angle), out of the cosine less 1 (from -1 to 0): a series that needs neither sine nor arc cosine,
/// and so has the same bits on every machine.
template <int terms>
static float ShareOfArc(float t, float cosineLess1)
{
    constexpr int most = 8;
    constexpr float missingTerms = 1.90110745351730037f; // they weigh about as much as the last one again
    const float square = t * t;
    float series = 1;
#pragma GCC unroll 8 // then the factors are constants
    for (int n = terms; n > 0; --n)
    {
        const float scale = (n == most ? missingTerms : 1) / float(2 * n + 1);
        series = 1 + series * (scale / float(n) * square - scale * float(n)) * cosineLess1;
    }
    return t * series;
}

/// Cheaper than a root where the length is nearly 1 already.
static Quaternion Trim(Quaternion q)
{
    const float square = q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w;
    if (square < 0.99f || square > 1.01f)
    {
        NormaliseQuaternion(q);
        return q;
    }
    const float scale = 1.5f - 0.5f * square;
    return {q.x * scale, q.y * scale, q.z * scale, q.w * scale};
}

Quaternion QuaternionSlerp(Quaternion a, const Quaternion& b, float t)
{
    const float cosine = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
    const float less1 = std::min(std::fabs(cosine), 1.0f) - 1;
    const bool isNear = less1 > -0.01f;
    const float to = isNear ? ShareOfArc<3>(t, less1) : ShareOfArc<8>(t, less1);
    float from = isNear ? ShareOfArc<3>(1 - t, less1) : ShareOfArc<8>(1 - t, less1);
    if (cosine < 0)
        from = -from;
    return Trim({a.x * from + b.x * to, a.y * from + b.y * to, a.z * from + b.z * to, a.w * from + b.w * to});
}

// Skeletons

constexpr uint32_t maxBones = 24; ///< that a mesh can have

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

AnimClip::AnimClip(Loader& loader, const Skeleton& skeleton) : boneCount(skeleton.bones.size())
{
    const uint32_t bones = loader.ReadU32(), frames = loader.ReadU32();
    if (bones != boneCount || frames == 0 ||
        frames > size_t(loader.BytesLeft()) / (20 * std::max(boneCount, size_t(1))))
    {
        loader.Fail();
        frameCount = 1;
        samples.resize(std::max(boneCount, size_t(1)));
        return;
    }
    frameCount = int(frames);
    samples.resize(size_t(frames) * boneCount);
    static_assert(sizeof(AnimSample) == 20);
    loader.Read(samples.data(), samples.size() * sizeof(AnimSample));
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

const AnimSample* AnimPlayer::Step()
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
    return samples.data();
}

// Poses

/// What a bone does in a frame, or its partner on the other side.
static AnimPose::BonePose Unpack(const Skeleton& skeleton, const AnimSample* samples, size_t bone,
                                 bool mirror)
{
    const AnimSample& sample = samples[mirror ? size_t(skeleton.bones[bone].mirror) : bone];
    AnimPose::BonePose result{sample.position, UnpackQuaternion(sample.rotation)};
    if (mirror)
    {
        result.position.x = -result.position.x;
        result.rotation.x = -result.rotation.x;
        result.rotation.w = -result.rotation.w;
    }
    return result;
}

Matrix3 AnimPose::TurnRoot(const AnimSample* samples, bool mirror)
{
    const Matrix3 before = QuaternionToMatrix3(bones[0].rotation);
    bones[0].rotation = Unpack(*skeleton, samples, 0, mirror).rotation;
    NormaliseQuaternion(bones[0].rotation);
    return Transpose(QuaternionToMatrix3(bones[0].rotation)) * before;
}

void AnimPose::BlendSample(const AnimSample* samples, float weight, bool mirror)
{
    if (!initialised)
        weight = 1;
    initialised = true;
    for (size_t i = 0; i < bones.size(); ++i)
    {
        const auto [position, rotation] = Unpack(*skeleton, samples, i, mirror);
        BonePose& bone = bones[i];
        if (weight >= 1)
            bone = {position, rotation};
        else
            bone = {bone.position * (1 - weight) + position * weight,
                    QuaternionSlerp(bone.rotation, rotation, weight)};
    }
}

void AnimPose::PlaceBones()
{
    for (size_t i = 0; i < bones.size(); ++i)
    {
        const Skeleton::Bone& bone = skeleton->bones[i];
        const Transform local{QuaternionToMatrix3(bones[i].rotation), bones[i].position};
        world[i] = bone.parent < 0 ? local : MultiplyTransform(local, world[size_t(bone.parent)]);
    }
}

void AnimPose::FollowBones()
{
    for (size_t i = 0; i < bones.size(); ++i)
        skin[i] = MultiplyTransform(skeleton->bones[i].inverseBind, world[i]);
}
