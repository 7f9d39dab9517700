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

static Quaternion UnpackQuaternion(const std::array<int16_t, 4>& packed)
{
    return {UnpackComponent(packed[0]), UnpackComponent(packed[1]), UnpackComponent(packed[2]),
            UnpackComponent(packed[3])};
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

    bool isSane = loader.Error() == ChannelError::None;
    for (int i = 0; i < BoneCount(); ++i)
        isSane &= bones[i].parent >= -1 && bones[i].parent < i && bones[i].mirror >= 0 &&
                  bones[i].mirror < BoneCount();
    if (!isSane)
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

// The player. A channel's values come in runs. A run begins with a signed byte: from 0 up, one value for that many
// frames; below 0, that many values.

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

/// The weight of one of two rotations in a blend that lies `t` of the way from the other to it: sin(t x angle) /
/// sin(angle). A series needs neither sine nor arc cosine, so it has the same bits on every machine. It is off by less
/// than 0.04 degrees.
class ShareOfArc
{
public:
    explicit ShareOfArc(float t) : t(t)
    {
        constexpr float missingTerms = 1.76f; // they weigh about as much as three quarters of the last one
        for (int i = 0; i < 4; ++i)
        {
            const float n = float(4 - i), scale = (i == 0 ? missingTerms : 1) / (2 * n + 1);
            factors[i] = scale / n * t * t - scale * n;
        }
    }
    /// Of the angle's cosine less 1, from -1 to 0.
    float At(float cosineLessOne) const
    {
        float share = t + t * factors[0] * cosineLessOne;
        share = t + share * factors[1] * cosineLessOne;
        share = t + share * factors[2] * cosineLessOne;
        return t + share * factors[3] * cosineLessOne;
    }

private:
    float t, factors[4];
};

/// The shorter way from a to b. One plain loop over all bones, which the compiler does four at a time.
static AnimFrame Blend(const AnimFrame& a, const AnimFrame& b, float weight)
{
    const float rest = 1 - weight;
    const ShareOfArc ofA(rest), ofB(weight);
    AnimFrame blend;
    for (size_t i = 0; i < maxBones; ++i)
    {
        const float cosine = a.turnX[i] * b.turnX[i] + a.turnY[i] * b.turnY[i] + a.turnZ[i] * b.turnZ[i] +
                             a.turnW[i] * b.turnW[i];
        const float below1 = std::fabs(cosine) - 1;
        const float cosineLessOne =
            0.5f * (below1 - std::fabs(below1)); // never above 0, without a comparison
        const float from = std::copysign(ofA.At(cosineLessOne), cosine), to = ofB.At(cosineLessOne);
        const float x = a.turnX[i] * from + b.turnX[i] * to, y = a.turnY[i] * from + b.turnY[i] * to,
                    z = a.turnZ[i] * from + b.turnZ[i] * to, w = a.turnW[i] * from + b.turnW[i] * to;
        const float scale = 1.5f - 0.5f * (x * x + y * y + z * z + w * w); // nearly 1: no root is needed
        blend.turnX[i] = x * scale;
        blend.turnY[i] = y * scale;
        blend.turnZ[i] = z * scale;
        blend.turnW[i] = w * scale;
        blend.x[i] = a.x[i] * rest + b.x[i] * weight;
        blend.y[i] = a.y[i] * rest + b.y[i] * weight;
        blend.z[i] = a.z[i] * rest + b.z[i] * weight;
    }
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
