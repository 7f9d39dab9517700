#include "race/rider/Animation.h"

#include "files/Channels.h"

#include <algorithm>
#include <cstring>
#include <memory>

constexpr uint32_t maxBones = 24; ///< that a mesh can have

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

/// What two rotations have in what lies between them, for many at once: sin(t x angle) / sin(angle) out of the cosine less
/// 1 (from -1 to 0). A series needs neither sine nor arc cosine, so it has the same bits on every machine.
template <size_t count>
static std::array<float, count> SharesOfArcs(float t, const std::array<float, count>& cosinesLess1)
{
    constexpr int terms = 8;
    constexpr float missingTerms = 1.90110745351730037f; // they weigh about as much as the last one again
    std::array<float, terms> factors;
    for (int i = 0; i < terms; ++i)
    {
        const float n = float(terms - i), scale = (i == 0 ? missingTerms : 1) / (2 * n + 1);
        factors[size_t(i)] = scale / n * t * t - scale * n;
    }
    std::array<float, count> shares;
    for (size_t i = 0; i < count; ++i)
    {
        float series = 1;
        for (const float factor : factors)
            series = 1 + series * factor * cosinesLess1[i];
        shares[i] = t * series;
    }
    return shares;
}

static float CosineBetween(const Quaternion& a, const Quaternion& b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
}

/// With length 1, which it nearly has already; then no root is needed.
static Quaternion Mix(const Quaternion& a, float shareOfA, const Quaternion& b, float shareOfB)
{
    Quaternion q{a.x * shareOfA + b.x * shareOfB, a.y * shareOfA + b.y * shareOfB,
                 a.z * shareOfA + b.z * shareOfB, a.w * shareOfA + b.w * shareOfB};
    const float square = CosineBetween(q, q);
    if (square < 0.99f || square > 1.01f)
    {
        NormaliseQuaternion(q);
        return q;
    }
    const float scale = 1.5f - 0.5f * square;
    return {q.x * scale, q.y * scale, q.z * scale, q.w * scale};
}

Quaternion QuaternionSlerp(const Quaternion& a, const Quaternion& b, float t)
{
    const float cosine = CosineBetween(a, b);
    const std::array less1{std::min(std::fabs(cosine), 1.0f) - 1};
    const float from = SharesOfArcs(1 - t, less1)[0], to = SharesOfArcs(t, less1)[0];
    return Mix(a, cosine < 0 ? -from : from, b, to);
}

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
static void Unpack(const Skeleton& skeleton, const AnimSample* samples, size_t bone, bool mirror,
                   AnimPose::BonePose& pose)
{
    const AnimSample& sample = samples[mirror ? size_t(skeleton.bones[bone].mirror) : bone];
    const float side = mirror ? -1.0f : 1.0f;
    const auto& [x, y, z, w] = sample.rotation;
    // Value by value: a copy of the whole would wait for each of them.
    pose.position.x = sample.position.x * side;
    pose.position.y = sample.position.y;
    pose.position.z = sample.position.z;
    pose.rotation.x = UnpackComponent(x) * side;
    pose.rotation.y = UnpackComponent(y);
    pose.rotation.z = UnpackComponent(z);
    pose.rotation.w = UnpackComponent(w) * side;
}

Matrix3 AnimPose::TurnRoot(const AnimSample* samples, bool mirror)
{
    const Matrix3 before = QuaternionToMatrix3(bones[0].rotation);
    BonePose root;
    Unpack(*skeleton, samples, 0, mirror, root);
    bones[0].rotation = root.rotation;
    NormaliseQuaternion(bones[0].rotation);
    return Transpose(QuaternionToMatrix3(bones[0].rotation)) * before;
}

void AnimPose::BlendSample(const AnimSample* samples, float weight, bool mirror)
{
    if (!initialised)
        weight = 1;
    if (weight <= 0)
        return;
    initialised = true;
    std::array<BonePose, maxBones> aims;
    std::array<float, maxBones> cosines{}, less1{};
    for (size_t i = 0; i < bones.size(); ++i)
    {
        Unpack(*skeleton, samples, i, mirror, aims[i]);
        cosines[i] = CosineBetween(bones[i].rotation, aims[i].rotation);
        less1[i] = std::min(std::fabs(cosines[i]), 1.0f) - 1;
    }
    if (weight >= 1)
    {
        std::copy_n(aims.begin(), bones.size(), bones.begin());
        return;
    }
    const auto from = SharesOfArcs(1 - weight, less1), to = SharesOfArcs(weight, less1);
    for (size_t i = 0; i < bones.size(); ++i)
        bones[i] = {bones[i].position * (1 - weight) + aims[i].position * weight,
                    Mix(bones[i].rotation, cosines[i] < 0 ? -from[i] : from[i], aims[i].rotation, to[i])};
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
